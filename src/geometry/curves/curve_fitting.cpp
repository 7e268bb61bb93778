// The run is cut at its corners. A stretch between two corners becomes one cubic whose end tangents
// follow the run; if that strays too far, the stretch is cut at its worst point and both parts are
// fitted again.
#include "geometry/curves/curve_fitting.h"

#include "geometry/curves/tangent_fit.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/point_buffer.h"
#include "geometry/points/rounding.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace
{

// A point is smooth when its legs turn by more than the angle (1800: straight on, in tenths of a
// degree) and the longer is less than `ratio` times as long as the shorter (16.16 fixed point).
struct FITMODE {
    int32_t cornerAngle;
    int32_t legRatio;
};
constexpr uint32_t kNoCorners = 20;
constexpr std::array<FITMODE, kNoCorners> kFitModes{{
    {1800, 65536},  {1400, 192512}, {1380, 200704}, {1357, 208896}, {1331, 217088},
    {1301, 225280}, {1268, 233472}, {1231, 241664}, {1191, 249856}, {1147, 258048},
    {1100, 262144}, {1052, 266240}, {998, 274432},  {938, 282624},  {872, 290816},
    {800, 299008},  {722, 307200},  {638, 315392},  {548, 323584},  {452, 331776},
}};

struct EXTENT {
    int64_t longer, shorter;

    EXTENT(POINT a, POINT b)
        : longer(std::abs(int64_t(b.x) - a.x)), shorter(std::abs(int64_t(b.y) - a.y))
    {
        if (longer < shorter) std::swap(longer, shorter);
    }
};

// ---- corners ----
bool IsSmooth(POINT before, POINT point, POINT after, const FITMODE& mode)
{
    const auto length = [&](POINT to) {
        const EXTENT leg(point, to);
        return double(leg.longer + leg.shorter / 2 - leg.shorter / 16);
    };
    const int32_t turn = (GeoDirection(point, before) + 3600 - GeoDirection(point, after)) % 3600;
    const double a = length(before), b = length(after);
    return std::min(turn, 3600 - turn) > mode.cornerAngle &&
           GeoTruncate(std::max(a, b) * 65536 / std::min(a, b)) < mode.legRatio;
}

// The ends of an open run are corners. So is the closing point of a closed one, unless it is
// smooth.
std::vector<size_t> FindCorners(std::span<const POINT> points, const FITMODE& mode)
{
    const size_t last = points.size() - 1;
    std::vector<size_t> corners;
    const bool closed = points[0] == points[last];
    if (!closed || !IsSmooth(points[last - 1], points[0], points[1], mode)) corners.push_back(0);
    const bool cutAtEnds = !corners.empty();
    for (size_t i = 1; i < last; ++i)
        if (!IsSmooth(points[i - 1], points[i], points[i + 1], mode)) corners.push_back(i);
    if (cutAtEnds) corners.push_back(last);
    return corners;
}

// ---- stretches ----
DPOINT Chord(POINT from, POINT to)
{
    return {double(to.x) - from.x, double(to.y) - from.y};
}
int64_t ChordLength(POINT from, POINT to)
{
    const EXTENT leg(from, to);
    return leg.longer + leg.shorter / 2;
}

struct STRETCH {
    size_t first, last;
    DPOINT startTangent, endTangent; // both forward along the run
};

class CStretchFitter
{
public:
    CStretchFitter(POINTBUF& out, std::span<const POINT> run, double tolerance)
        : out(out), run(run), tolerance(tolerance)
    {
    }

    void Fit(const STRETCH& whole)
    {
        pending.assign(1, whole);
        while (!pending.empty()) {
            const STRETCH stretch = pending.back();
            pending.pop_back();
            const std::span<const POINT> points =
                run.subspan(stretch.first, stretch.last - stretch.first + 1);
            POINT cubic[4];
            MakeCubic(points, stretch, cubic);
            const size_t worst = FindWorstPoint(points, cubic);
            if (worst == 0) {
                GeoPointBufAppend(out, {cubic + 1, 3});
                continue;
            }
            const size_t cut = stretch.first + worst;
            const DPOINT tangent = Chord(run[cut - 1], run[cut + 1]);
            pending.push_back({cut, stretch.last, tangent, stretch.endTangent});
            pending.push_back({stretch.first, cut, stretch.startTangent, tangent});
        }
    }

private:
    static void MakeCubic(std::span<const POINT> points, const STRETCH& stretch, POINT cubic[4])
    {
        cubic[0] = points.front();
        cubic[3] = points.back();
        if (points.size() == 2) {
            cubic[1] = GeoThirdOfWay(cubic[0], cubic[3]);
            cubic[2] = GeoThirdOfWay(cubic[3], cubic[0]);
            return;
        }
        std::array<POINT, 5> refined; // three points are too few to fit
        if (points.size() == 3) {
            refined = {points[0], GeoMiddle(points[0], points[1]), points[1],
                       GeoMiddle(points[1], points[2]), points[2]};
            points = refined;
        }
        CTangentFit fit(cubic[0], cubic[3], stretch.startTangent,
                        {-stretch.endTangent.x, -stretch.endTangent.y});
        const double total = GetLength(points);
        double u = 0;
        for (size_t i = 1; i + 1 < points.size(); ++i) {
            u += double(ChordLength(points[i - 1], points[i])) / total;
            fit.AddPoint(u, {double(points[i].x), double(points[i].y)});
        }
        fit.Solve(1e-10, cubic[1], cubic[2]);
    }

    // 0 when the cubic is close enough. The two points next to either end are not asked.
    size_t FindWorstPoint(std::span<const POINT> points, const POINT (&cubic)[4]) const
    {
        if (points.size() < 5) return 0;
        const double total = GetLength(points);
        double u = double(ChordLength(points[0], points[1])) / total;
        double largest = -1;
        size_t worst = 0;
        for (size_t i = 2; i + 2 < points.size(); ++i) {
            u += double(ChordLength(points[i - 1], points[i])) / total;
            const DPOINT at = GeoBezierPointAtD(u, cubic);
            const double dx = at.x - points[i].x, dy = at.y - points[i].y;
            const double error = std::sqrt(dx * dx + dy * dy);
            if (error < largest) continue;
            largest = error;
            worst = i;
        }
        return largest >= tolerance ? worst : 0;
    }

    static double GetLength(std::span<const POINT> points)
    {
        int64_t total = 0;
        for (size_t i = 1; i < points.size(); ++i)
            total += ChordLength(points[i - 1], points[i]);
        return double(std::max<int64_t>(total, 1));
    }

    POINTBUF& out;
    const std::span<const POINT> run;
    const double tolerance;
    std::vector<STRETCH> pending; // the next one last
};

void FitRuns(POINTBUF& out, std::span<const POINT> points, std::vector<size_t> corners,
             int32_t tolerance)
{
    // Without a corner at its ends the run is a loop, and both of its ends share one tangent.
    const size_t last = points.size() - 1;
    const bool loop = corners.empty() || corners[0] != 0;
    const DPOINT loopTangent = Chord(points[last - 1], points[1]);
    if (loop) {
        corners.insert(corners.begin(), 0);
        corners.push_back(last);
    }
    CStretchFitter fitter(out, points, tolerance);
    for (size_t i = 1; i < corners.size(); ++i) {
        const size_t a = corners[i - 1], b = corners[i];
        fitter.Fit({a, b, loop && a == 0 ? loopTangent : Chord(points[a], points[a + 1]),
                    loop && b == last ? loopTangent : Chord(points[b - 1], points[b])});
    }
}

void FitPolyline(POINTBUF& out, std::span<const POINT> points)
{
    out.points.reserve(3 * points.size());
    for (size_t i = 1; i < points.size(); ++i) {
        const POINT leg[] = {GeoThirdOfWay(points[i - 1], points[i]),
                             GeoThirdOfWay(points[i], points[i - 1]), points[i]};
        GeoPointBufAppend(out, leg);
    }
}

} // namespace

POINTBUF GeoFitBezier(std::span<const POINT> points, uint32_t mode, int32_t tolerance)
{
    POINTBUF out;
    if (points.empty()) return out;
    GeoPointBufAppend(out, points[0]);
    if (points.size() == 1) return out;
    if (mode == 0) {
        FitPolyline(out, points);
    } else if (mode >= kNoCorners) {
        FitRuns(out, points, {}, tolerance);
    } else if (points.size() == 2 && points[0] == points[1]) {
        out.points.assign(4, points[0]);
    } else {
        FitRuns(out, points, FindCorners(points, kFitModes[mode]), tolerance);
    }
    return out;
}
