// First by the farthest point of each face. That is wrong where a large face reaches past a small
// one; the refinement then compares faces by their planes and outlines, exchanges them, and cuts
// those that reach through each other or lie over one another in a circle.
#include "scene3d/render/depth_sort.h"

#include "engine/render_context.h"
#include "model/lists/sort_by_key.h"
#include "scene3d/geometry/flat_polygons.h"
#include "scene3d/render/polygon_split.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

namespace
{

struct DEPTH {
    float farthest;
    uint32_t polygon;
};

struct PLACE { // in the order, for the refinement
    uint32_t polygon;
    uint32_t movedAt; // the round in which the polygon gave way
    float farthest, nearest;
    POINT2F low, high; // on the screen
};

PLACE MakePlace(const S3DPOLYGONS& list, uint32_t number)
{
    const S3DPOLYGON& polygon = list.polygons[number];
    const std::span<const POINT2F> screen = list.GetScreen(polygon);
    PLACE place{number, 0, polygon.farthest, polygon.nearest, screen[0], screen[0]};
    for (const POINT2F& point : screen) {
        place.low = {std::min(place.low.x, point.x), std::min(place.low.y, point.y)};
        place.high = {std::max(place.high.x, point.x), std::max(place.high.y, point.y)};
    }
    return place;
}

void SortByFarthest(std::vector<DEPTH>& depths)
{
    constexpr size_t kMany = 1000;               // which are sorted more quickly by their digits
    const auto getKey = [](const DEPTH& depth) { // whole numbers in their order
        constexpr uint32_t kSign = 1u << 31;
        const auto bits = std::bit_cast<uint32_t>(depth.farthest + 0.0f); // -0 is 0
        return bits & kSign ? ~bits : bits | kSign;
    };
    if (depths.size() < kMany) {
        std::ranges::stable_sort(depths, {}, &DEPTH::farthest);
    } else {
        SortByKey(depths, 32, getKey);
    }
}

bool Cross(const POINT2F& a1, const POINT2F& a2, const POINT2F& b1, const POINT2F& b2)
{
    constexpr double least = 0.001;
    const double ax = double(a2.x) - a1.x, ay = double(a2.y) - a1.y;
    const double bx = double(b1.x) - b2.x, by = double(b1.y) - b2.y;
    const double dx = double(b1.x) - a1.x, dy = double(b1.y) - a1.y;
    const double determinant = by * ax - bx * ay;
    if (std::fabs(determinant) <= least) return false;
    const double t = (by * dx - bx * dy) / determinant, s = (dy * ax - dx * ay) / determinant;
    return least < t && t < 1 && least < s && s < 1;
}

// A segment has one edge, a face one for each point.
bool OutlinesCross(std::span<const POINT2F> a, std::span<const POINT2F> b)
{
    for (size_t i = a.size() == 2 ? 1 : 0; i < a.size(); ++i) {
        const POINT2F& before = a[i > 0 ? i - 1 : a.size() - 1];
        for (size_t j = b.size() == 2 ? 1 : 0; j < b.size(); ++j) {
            if (Cross(before, a[i], b[j > 0 ? j - 1 : b.size() - 1], b[j])) return true;
        }
    }
    return false;
}

bool AnyInside(std::span<const POINT2F> points, std::span<const POINT2F> polygon)
{
    return std::ranges::any_of(
        points, [&](const POINT2F& p) { return S3dPointInPolygon(polygon, {p.x, p.y}); });
}

class CRefinement
{
public:
    CRefinement(S3DPOLYGONS& list, const S3DRENDERSTATE& state, std::vector<PLACE>& places)
        : list(list), state(state), places(places),
          tolerance(state.camera.GetDepthRange() * 0.00001), cutsLeft(places.size() * 10 + 1000)
    {
        farthestFrom.resize(places.size(), std::numeric_limits<float>::quiet_NaN());
        if (!places.empty()) RenewFarthest(0, places.size() - 1);
    }

    S3DSORTRESULT Run()
    {
        S3DSORTRESULT result = S3DSORT_DONE;
        size_t i = 0, next = 1;
        for (uint32_t step = 1; i + 1 < places.size(); ++step) {
            if (step % 100 == 0 && !state.context.ContinueDrawing()) return S3DSORT_STOPPED;
            const size_t k = FindConflict(i, next);
            if (workLeft < 0 || cutsLeft == 0) return S3DSORT_PARTLY;
            if (k == kNone) {
                ++i;
                ++round;
            } else if (places[k].movedAt != round && GivesWay(i, k)) {
                places[i].movedAt = round;
                std::swap(places[i], places[k]);
                RenewFarthest(i, k);
                RenewFarthest(i, i);
            } else if (!Cut(i, k)) { // all others still find their places
                result = S3DSORT_PARTLY;
                next = k + 1;
                continue;
            }
            next = i + 1;
        }
        return result;
    }

private:
    static constexpr size_t kNone = SIZE_MAX;

    S3DPOLYGON& GetPolygon(size_t place) { return list.polygons[places[place].polygon]; }
    bool IsSegment(size_t place) { return GetPolygon(place).flags & S3DPOLY_SEGMENT; }
    S3DPLANE GetPlane(size_t place)
    {
        return S3dPolygonPlane(list, GetPolygon(place), state.camera);
    }

    // Whether some of a's points lie behind the plane of b, or before it.
    bool ReachesBehind(size_t a, size_t b)
    {
        return S3dAnyBehindPlane(list.GetCamera(GetPolygon(a)), GetPlane(b), tolerance);
    }
    bool ReachesBefore(size_t a, size_t b)
    {
        return S3dAnyInFrontOfPlane(list.GetCamera(GetPolygon(a)), GetPlane(b), tolerance);
    }

    // The first face from `next` on that might have to be drawn before this one.
    size_t FindConflict(size_t i, size_t next)
    {
        const PLACE& p = places[i];
        const auto reach = float(p.nearest - tolerance);
        size_t found = kNone, j = next;
        for (; found == kNone && j < places.size() && farthestFrom[j] <= reach; ++j) {
            const PLACE& q = places[j];
            // Without branches, which nobody could foretell.
            const bool isNear = (q.farthest <= reach) & (p.low.x < q.high.x) &
                                (q.low.x < p.high.x) & (p.low.y < q.high.y) & (q.low.y < p.high.y);
            if (isNear && (workLeft < 0 || IsConflict(i, j))) found = j; // or it ends here
        }
        workLeft -= int64_t(j - next);
        return found;
    }

    bool IsConflict(size_t i, size_t j)
    {
        const bool isLineP = IsSegment(i), isLineQ = IsSegment(j);
        if (isLineP && isLineQ) return false;
        workLeft -= kComparedPlanes;
        if (!isLineP && !ReachesBehind(j, i)) return false;
        if (!isLineQ && !ReachesBefore(i, j)) return false;
        Shrink(i, p);
        Shrink(j, q);
        workLeft -= kComparedSides * int64_t(p.size() * q.size());
        return OutlinesCross(p, q) || (!isLineP && AnyInside(q, p)) ||
               (!isLineQ && AnyInside(p, q));
    }

    // Outlines that only touch hide nothing of each other. Floors that go on behind the eye are
    // very large: they lose no more than a face as large as the picture.
    void Shrink(size_t place, std::vector<POINT2F>& outline)
    {
        constexpr float kLess = 0.001f;
        const POINT2F &low = places[place].low, &high = places[place].high;
        const POINT2F middle{(low.x + high.x) / 2, (low.y + high.y) / 2};
        const float most = std::fabs(float(state.viewport.halfWidth));
        const auto move = [&](float from, float to) {
            return from + std::clamp(to - from, -most, most) * kLess;
        };
        outline.clear();
        for (const POINT2F& p : list.GetScreen(GetPolygon(place)))
            outline.push_back({move(p.x, middle.x), move(p.y, middle.y)});
    }

    // Whether drawing them the other way round is right.
    bool GivesWay(size_t i, size_t k)
    {
        return (!IsSegment(k) && !ReachesBehind(i, k)) || (!IsSegment(i) && !ReachesBefore(k, i));
    }

    // A segment rather than a face; else the one at i, or the one that came back to k.
    bool Cut(size_t i, size_t k)
    {
        const bool cutsFirst = IsSegment(i) || (!IsSegment(k) && places[k].movedAt != round);
        const size_t cut = cutsFirst ? i : k;
        S3DPOLYGON pieces[2];
        --cutsLeft;
        const S3DPLANE plane = GetPlane(cutsFirst ? k : i);
        if (!S3dSplitPolygon(list, state, GetPolygon(cut), plane, tolerance, pieces)) return false;
        if (pieces[1].farthest <= pieces[0].farthest) std::swap(pieces[0], pieces[1]);

        const uint32_t number = places[cut].polygon;
        if (pieces[0].whole == S3DPOLYGON::kUncut) {
            pieces[0].whole = pieces[1].whole = uint32_t(list.wholes.size());
            list.wholes.push_back(list.polygons[number]);
        }
        list.polygons[number] = pieces[0];
        list.polygons.push_back(pieces[1]);
        places[cut] = MakePlace(list, number);
        const auto next = places.begin() + ptrdiff_t(cut) + 1;
        workLeft -= places.end() - next; // they move
        places.insert(next, MakePlace(list, uint32_t(list.polygons.size() - 1)));
        farthestFrom.insert(farthestFrom.begin() + ptrdiff_t(cut) + 1, 0.0f);
        RenewFarthest(i, cut + 1);
        RenewFarthest(i, cut);
        return true;
    }

    // After a place has changed: up to the first one that it makes no difference to.
    void RenewFarthest(size_t first, size_t changed)
    {
        for (size_t j = changed + 1; j-- > first; --workLeft) {
            float farthest = places[j].farthest;
            if (j + 1 < places.size()) farthest = std::min(farthest, farthestFrom[j + 1]);
            if (farthest == farthestFrom[j]) return;
            farthestFrom[j] = farthest;
        }
    }

    S3DPOLYGONS& list;
    const S3DRENDERSTATE& state;
    std::vector<PLACE>& places;
    std::vector<float> farthestFrom; // the farthest point of each place and those after it
    std::vector<POINT2F> p, q;       // the outlines that are compared
    const double tolerance;
    uint32_t round = 1; // moves count until a face has found its place
    // Damaged scenes may never come to an end. Work is in nanoseconds: a look at a place takes one.
    static constexpr int64_t kComparedPlanes = 30, kComparedSides = 2;
    size_t cutsLeft;
    int64_t workLeft = 300'000'000;
};

} // namespace

S3DSORTRESULT S3dSortByDepth(S3DPOLYGONS& list, const S3DRENDERSTATE& state, bool exact,
                             bool contours)
{
    std::vector<DEPTH> order, last;
    order.reserve(list.polygons.size());
    for (uint32_t i = 0; i < list.polygons.size(); ++i) {
        const S3DPOLYGON& polygon = list.polygons[i];
        const bool staysOut = !contours && polygon.flags & S3DPOLY_CONTOURS;
        (staysOut ? last : order).push_back({polygon.farthest, i});
    }
    SortByFarthest(order);
    S3DSORTRESULT result = S3DSORT_DONE;
    if (exact) {
        std::vector<PLACE> places;
        for (const DEPTH& depth : order)
            places.push_back(MakePlace(list, depth.polygon));
        result = CRefinement(list, state, places).Run();
        order.clear();
        for (const PLACE& place : places)
            order.push_back({place.farthest, place.polygon});
    }

    order.insert(order.end(), last.begin(), last.end());
    std::vector<S3DPOLYGON> sorted;
    sorted.reserve(order.size());
    for (const DEPTH& depth : order)
        sorted.push_back(list.polygons[depth.polygon]);
    list.polygons = std::move(sorted);
    return result;
}
