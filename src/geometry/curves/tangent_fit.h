// The cubic that comes closest to given points while its inner control points stay on its end
// tangents. Curves of high degree and fitted outlines both become cubics this way.
#pragma once

#include "geometry/curves/bezier_flattening.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rounding.h"

#include <cmath>
#include <utility>

class CTangentFit
{
public:
    // Both tangents point into the curve; their lengths do not matter.
    CTangentFit(POINT start, POINT end, DPOINT startTangent, DPOINT endTangent)
        : start(start), end(end), v1(startTangent), v2(endTangent), v11(Dot(v1, v1)),
          v12(Dot(v1, v2)), v22(Dot(v2, v2))
    {
    }

    void AddPoint(double t, DPOINT point)
    {
        const CUBICWEIGHTS w = GeoBernsteinCubic(t);
        const double w1 = w.b0 + w.b1, w2 = w.b2 + w.b3;
        const DPOINT miss{start.x * w1 + end.x * w2 - point.x, start.y * w1 + end.y * w2 - point.y};
        c11 += w.b1 * w.b1 * v11;
        c12 += w.b1 * w.b2 * v12;
        c22 += w.b2 * w.b2 * v22;
        x1 -= Dot(miss, v1) * w.b1;
        x2 -= Dot(miss, v2) * w.b2;
    }

    // `tiny` is what counts as zero. Points that say nothing about the curve leave it straight.
    void Solve(double tiny, POINT& control1, POINT& control2) const
    {
        double a = c11, b = c12, x = x1, c = c12, d = c22, y = x2; // rows a b = x and c d = y
        if (a == 0) {
            std::swap(a, c);
            std::swap(b, d);
            std::swap(x, y);
        }
        const double determinant = d * a - c * b;
        if (std::abs(determinant) < tiny || std::abs(a) < tiny) {
            control1 = GeoThirdOfWay(start, end);
            control2 = GeoThirdOfWay(end, start);
            return;
        }
        const double along2 = (y * a - c * x) / determinant, along1 = (x - along2 * b) / a;
        control1 = Follow(start, v1, along1);
        control2 = Follow(end, v2, along2);
    }

private:
    static double Dot(DPOINT a, DPOINT b) { return a.x * b.x + a.y * b.y; }
    static POINT Follow(POINT from, DPOINT tangent, double length)
    {
        if (length < 0) return from;
        return GeoPointSum(from,
                           {GeoTruncate(length * tangent.x), GeoTruncate(length * tangent.y)});
    }

    const POINT start, end;
    const DPOINT v1, v2;
    const double v11, v12, v22;
    double c11 = 0, c12 = 0, c22 = 0, x1 = 0, x2 = 0;
};
