// Full turns are made of whole tenths of a degree: the first steps are one tenth longer when the
// number of steps does not divide them evenly.
#include "geometry/shapes/radial_figures.h"

#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/point_buffer.h"

namespace
{

// Builds closed outlines by stepping an angle once around a centre and placing points at given
// radii. The public functions first deal with input that makes no figure, then let a CTurn supply
// the angles, append through AppendAround and finish with Close. That order matters, because CTurn
// divides by the number of steps.
class CTurn
{
public:
    // Seven steps give 514 and a remainder of 2: two steps of 515 and five of 514 make exactly
    // 3600. Steps must not be zero.
    CTurn(int32_t start, uint32_t steps)
        : angle(start), step(int32_t(3600 / steps)), longSteps(3600 % steps)
    {
    }

    int32_t GetAngle() const { return angle; }
    int32_t GetStep() const { return step; }
    void Advance()
    {
        angle += step;
        if (longSteps == 0) return;
        ++angle;
        --longSteps;
    }

private:
    int32_t angle;
    const int32_t step;
    uint32_t longSteps;
};

void AppendAround(POINTBUF& out, POINT centre, int32_t angle, int32_t radius)
{
    GeoPointBufAppend(out, GeoPointSum(centre, {GeoMulCos(ANGLE10(angle), radius),
                                                GeoMulSin(ANGLE10(angle), radius)}));
}

// All of the buffer is one outline.
void Close(POINTBUF& out)
{
    if (out.points.size() < 3 || out.points.back() == out.points.front()) return;
    // The first point is copied before the append, which may move the buffer it lies in.
    GeoPointBufAppendMerged(out, POINT(out.points.front()));
}

bool AppendLineWithoutFigure(POINTBUF& out, POINT centre, POINT corner, uint32_t corners,
                             int32_t radius)
{
    // True tells the caller that the line is all there is. Past this test there are at least three
    // corners, so the divisions by corners are sound.
    if (corners > 2 && radius != 0) return false;
    const POINT line[] = {centre, corner};
    GeoPointBufAppendMerged(out, line);
    Close(out);
    return true;
}

} // namespace

bool GeoRotatedPoints(POINTBUF& out, std::span<const POINT> pattern, POINT centre, uint32_t copies)
{
    if (copies <= 2 || pattern.empty()) return false;
    struct RAY {
        int32_t angle, length;
    };
    // Directions and distances are worked out once; each copy then only adds its turn. The first
    // copy is turned by 0.
    std::vector<RAY> rays;
    rays.reserve(pattern.size());
    for (POINT point : pattern)
        rays.push_back({GeoDirection(centre, point), GeoPointDistance(centre, point)});
    CTurn turn(0, copies);
    for (uint32_t i = 0; i < copies; ++i, turn.Advance())
        for (const RAY& ray : rays)
            AppendAround(out, centre, turn.GetAngle() + ray.angle, ray.length);
    Close(out);
    return true;
}

void GeoRegularPolygon(POINTBUF& out, POINT centre, POINT corner, uint32_t corners, bool around)
{
    int32_t radius = GeoPointDistance(centre, corner);
    if (AppendLineWithoutFigure(out, centre, corner, corners, radius)) return;
    CTurn turn(GeoDirection(centre, corner) + (around ? int32_t(3600 / corners / 2) : 0), corners);
    // The corners lie further out than the middles of the edges, by 1 / cos of half a step: a
    // triangle with radius 100 has cos 60 degrees = 0.5 and gets 200. Two corners would divide by
    // cos 90 degrees.
    if (around) radius = GeoMulDivRound(radius, kFixedOne, GeoCos(ANGLE10(1800 / corners)));
    out.points.reserve(out.points.size() + corners + 1);
    for (uint32_t i = 0; i < corners; ++i, turn.Advance())
        AppendAround(out, centre, turn.GetAngle(), radius);
    Close(out);
}

void GeoStarPoints(POINTBUF& out, POINT centre, POINT corner, uint32_t corners, int32_t innerRadius)
{
    const int32_t radius = GeoPointDistance(centre, corner);
    if (AppendLineWithoutFigure(out, centre, corner, corners, radius)) return;
    CTurn turn(GeoDirection(centre, corner), corners);
    // Two points for each corner and one to close; size_t keeps the doubling from overflowing 32
    // bits.
    out.points.reserve(out.points.size() + 2 * size_t{corners} + 1);
    for (uint32_t i = 0; i < corners; ++i, turn.Advance()) {
        AppendAround(out, centre, turn.GetAngle(), radius);
        // Inner points lie half a step after the outer ones: with five corners, 360 after each
        // multiple of 720.
        AppendAround(out, centre, turn.GetAngle() + turn.GetStep() / 2, innerRadius);
    }
    Close(out);
}
