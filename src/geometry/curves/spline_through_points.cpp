// Parameters are 1024ths of a parabola through three points: the middle one stands at 512. The step
// is the same for every span, however long it is.
#include "geometry/curves/spline_through_points.h"

#include "geometry/points/point_buffer.h"
#include "geometry/points/rounding.h"

namespace
{

constexpr int32_t kStep = 11;
constexpr size_t kSpanPoints = (512 + kStep - 1) / kStep;

// In exact integers; halves go upward.
int32_t ParabolaCoord(int64_t u, int64_t p0, int64_t p1, int64_t p2)
{
    const int64_t sum =
        (512 - u) * (1024 - u) * p0 + 2 * u * (1024 - u) * p1 - u * (512 - u) * p2 + 4;
    return GeoSaturate(((sum >> 3) + 32768) >> 16);
}

// Between p1 (t = 0.5) and p2 (t = 1): from the parabola through p0, p1, p2 over to the one through
// p1, p2, p3.
int32_t BlendCoord(double t, double p0, double p1, double p2, double p3)
{
    const double before = p1 * (1 - t) * t * 2 - p2 * t * (0.5 - t) + p0 * (1 - t) * (0.5 - t);
    const double after =
        p2 * (t - 0.5) * (1.5 - t) * 2 - p3 * (t - 0.5) * (1 - t) + p1 * (1.5 - t) * (1 - t);
    return GeoRound((after * (t - 0.5) + before * (1 - t)) / 0.25);
}

class CSplineStepper
{
public:
    CSplineStepper(POINTBUF& out, bool raw) : out(out), raw(raw) {}

    void Append(std::span<const POINT> points)
    {
        if (raw)
            GeoPointBufAppend(out, points);
        else
            GeoPointBufAppendMerged(out, points);
    }
    void Append(POINT point) { Append({&point, 1}); }

    // One half of a parabola, up to just before its end.
    void AppendHalf(const POINT points[3], int32_t start)
    {
        POINT span[kSpanPoints];
        for (size_t i = 0; i < kSpanPoints; ++i)
            span[i] = GeoParabolaPointOf(points, start + int32_t(i) * kStep);
        Append(span);
    }
    // From p1 up to just before p2.
    void AppendBlend(POINT p0, POINT p1, POINT p2, POINT p3)
    {
        POINT span[kSpanPoints];
        for (size_t i = 0; i < kSpanPoints; ++i) {
            const double t = (512 + int32_t(i) * kStep) / 1024.0;
            span[i] = {BlendCoord(t, p0.x, p1.x, p2.x, p3.x),
                       BlendCoord(t, p0.y, p1.y, p2.y, p3.y)};
        }
        Append(span);
    }

private:
    POINTBUF& out;
    const bool raw;
};

} // namespace

POINT GeoParabolaPointOf(const POINT points[3], int32_t u)
{
    return {ParabolaCoord(u, points[0].x, points[1].x, points[2].x),
            ParabolaCoord(u, points[0].y, points[1].y, points[2].y)};
}

void GeoFlattenSpline(POINTBUF& out, std::span<const POINT> points, bool raw, uint32_t splineMode)
{
    const size_t n = points.size();
    if (n < 3) return GeoPointBufAppendMerged(out, points);

    const bool ring = splineMode == 0 && n > 3 && points[n - 1] == points[0];
    const bool fromFirst = !ring && splineMode <= 1;
    const bool toLast = !ring && (splineMode == 0 || splineMode == 2);

    CSplineStepper stepper(out, raw);
    if (ring) stepper.AppendBlend(points[n - 2], points[0], points[1], points[2]);
    if (fromFirst) stepper.AppendHalf(&points[0], 0);
    for (size_t i = 3; i < n; ++i)
        stepper.AppendBlend(points[i - 3], points[i - 2], points[i - 1], points[i]);
    if (ring) stepper.AppendBlend(points[n - 3], points[n - 2], points[n - 1], points[1]);
    if (toLast) stepper.AppendHalf(&points[n - 3], 512);
    stepper.Append(points[ring || toLast ? n - 1 : n - 2]);
}
