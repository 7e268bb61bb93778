// Rim points and directions. Both lie between pixels: a curve's short steps, rounded, would point
// anywhere.
#include "engine/styles/strokes/stroke_pen.h"

#include "geometry/points/rounding.h"

#include <cmath>

namespace
{

constexpr double kFixedUnit = 1.0 / kFixedOne;
constexpr double kOnEdge = 1.0 / 128; // what lies there is outside, on all sides

int32_t GetHalf(int32_t size, int32_t least)
{
    const int32_t half = int32_t((int64_t(size) + 1) / 2);
    return half < 1 ? least : half;
}

// Off by less than a hundredth of a tenth of a degree.
double EstimateAngle(double dx, double dy)
{
    const double across = std::abs(dx), up = std::abs(dy);
    const double slope = std::min(across, up) / std::max(across, up), square = slope * slope;
    constexpr double kArcTangent[] = {11.9376, -48.7776, 103.2132, -189.2477, 572.881};
    double octant = 0;
    for (const double term : kArcTangent)
        octant = octant * square + term;
    octant *= slope;
    const double quarter = up > across ? 900 - octant : octant;
    const double half = dx < 0 ? 1800 - quarter : quarter;
    return dy > 0 ? 3600 - half : half;
}

// Angles are taken between whole numbers, so vectors of any length become numbers of 28 bits. That
// takes long, and matters only where an estimate lies near the border between two angles.
int32_t GetVectorAngle(double dx, double dy, int32_t rx = 1, int32_t ry = 1)
{
    if (dy == 0) return dx < 0 ? 1800 : 0; // most lines of plans and tables are level or upright
    if (dx == 0) return dy < 0 ? 900 : 2700;
    const double estimate = EstimateAngle(dx * ry, dy * rx) + 0.5;
    const int32_t nearest = GeoTruncate(estimate);
    if (std::abs(estimate - nearest - 0.5) < 0.48) return nearest % 3600;
    const double scale = std::ldexp(1.0, 28 - std::ilogb(std::max(std::abs(dx), std::abs(dy))));
    return GeoVectorAngle(GeoRound(dx * scale), GeoRound(dy * scale), rx, ry) % 3600;
}

} // namespace

CStrokePen::CStrokePen(SIZE size, ANGLE10 angle, bool keepsWidth)
    : halfWidth(GetHalf(size.cx, 1)), halfHeight(GetHalf(size.cy, halfWidth)),
      width(keepsWidth && IsRound() ? std::max({size.cx, size.cy, 1})
                                    : GeoSaturate(2 * int64_t{std::max(halfWidth, halfHeight)})),
      radius(width / 2.0 - (keepsWidth ? kOnEdge : 0)),
      turn(IsRound() ? ANGLE10(0) : GeoAngleAdd(angle, 0)), cosine(GeoCos(turn) * kFixedUnit),
      sine(GeoSin(turn) * kFixedUnit)
{
}

DPOINT CStrokePen::GetRimPoint(int32_t angle) const
{
    const ANGLE10 at = ANGLE10(angle % 3600);
    const double x = (IsRound() ? radius : halfWidth) * (GeoCos(at) * kFixedUnit);
    const double y = (IsRound() ? radius : halfHeight) * (GeoSin(at) * kFixedUnit);
    if (turn == 0) return {x, y};
    return {x * cosine - y * sine, y * cosine + x * sine};
}

// Half the box around the ellipse. Sines and cosines of 14 bits put some rim points beyond it.
DPOINT CStrokePen::GetExtent() const
{
    constexpr double kBeyond = 1.0001;
    return {kBeyond * std::hypot(halfWidth * cosine, halfHeight * sine),
            kBeyond * std::hypot(halfWidth * sine, halfHeight * cosine)};
}

DPOINT CStrokePen::Turn(DPOINT vector) const
{
    if (turn == 0) return vector;
    return {vector.x * cosine + vector.y * sine, vector.y * cosine - vector.x * sine};
}

// Without a way to go, as seen by the pen: to the right.
STROKEDIRECTION CStrokePen::Look(DPOINT from, DPOINT to) const
{
    const DPOINT vector{to.x - from.x, to.y - from.y};
    if (vector.x == 0 && vector.y == 0) return {{1, 0}, {1, 0}, 0, 0};
    const DPOINT seen = Turn(vector);
    const double length = std::sqrt(vector.x * vector.x + vector.y * vector.y);
    return {vector, seen, GetVectorAngle(seen.x, seen.y), length};
}

int32_t CStrokePen::GetLeftRim(const STROKEDIRECTION& along) const
{
    if (IsRound()) return (along.angle + 900) % 3600;
    return GetVectorAngle(along.seen.y, -along.seen.x, halfHeight, halfWidth);
}

int32_t CStrokePen::GetRightRim(const STROKEDIRECTION& along) const
{
    if (IsRound()) return (along.angle + 2700) % 3600;
    return GetVectorAngle(-along.seen.y, along.seen.x, halfHeight, halfWidth);
}

DPOINT CStrokePen::FindRightRim(DPOINT along) const
{
    const DPOINT seen = Turn(along);
    return GetRimPoint(GetVectorAngle(-seen.y, seen.x, halfHeight, halfWidth));
}

// Half a pixel of an odd line lies before its end. One right on the end belongs to what goes on
// there. Pixels count along the longer axis.
DPOINT CStrokePen::GetPixelEdge(DPOINT end, const STROKEDIRECTION& along) const
{
    if (along.length == 0) return end;
    const DPOINT way{along.vector.x / along.length, along.vector.y / along.length};
    const double back =
        (0.5 + GetMiddle() + kOnEdge) * (std::abs(way.x) > std::abs(way.y) ? way.x : way.y);
    return {end.x - back * way.x, end.y - back * way.y};
}

STROKEEDGES CStrokePen::FindEdges(const STROKEDIRECTION& along) const
{
    constexpr double kShortest = 16; // of lines that are seen to be diagonal
    const DPOINT way = along.vector;
    const double x = std::abs(way.y), y = std::abs(way.x), off = y - x;
    DPOINT edge;
    double aside = 0;
    if (off == 0 || (std::abs(off) <= 1 && x >= kShortest)) {
        // A diagonal line has whole rows of pixels, each half a pixel farther both ways. An odd
        // number has a middle one, and is taken where the width comes out right.
        const double rows = width * M_SQRT2, odd = 2 * std::floor(rows / 2) + 1;
        const bool isOdd = std::abs(odd - rows) < M_SQRT1_2;
        const double half = (isOdd ? odd : std::round(rows)) / 4;
        edge = {half, half};
        // Where rounded ends turn it by a pixel, the step lies at an end: halfway it would show.
        if (off != 0) aside = ((way.x < 0 ? off : -off) - (isOdd ? 0 : 1)) / 2 + kOnEdge;
    } else if (width == 2) { // fine lines look even where both edges lie a whole step apart
        const auto getHalf = [](double a, double b) { return a > b ? 1 : 3 * a > b ? 0.5 : 0; };
        edge = {getHalf(x, y), getHalf(y, x)};
    } else {
        double scale = radius / std::max(along.length, y); // a point has no length
        // A nearly diagonal line has whole rows, too: else it would be wider over long stretches.
        const double longer = std::max(x, y);
        if (std::abs(x - y) < longer / 8) {
            const double rows = width * along.length / longer;
            scale *= std::round(rows) / rows;
        }
        edge = {x * scale, y * scale};
    }
    edge = {std::copysign(edge.x, -way.y), std::copysign(edge.y, way.x)};
    return {{aside - edge.x, -edge.y}, {aside + edge.x, edge.y}};
}
