// Sides may only meet where they end. So each is led through all ends and crossings that lie within
// half a unit of it; no others meet then. A walk from the top down learns how often the outlines go
// round what lies on either hand of each side, and joins those that have the ground on one hand.
#include "geometry/points/covered_outline.h"

#include "geometry/points/function_ref.h"
#include "geometry/points/polygon_list.h"
#include "geometry/points/rectangles.h"
#include "geometry/scan/polygon_scan.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <numeric>

namespace
{

constexpr int32_t kFarthest = (1 << 30) - 1; // areas between such points fit 64 bits

struct TURNS { // how often the outlines go round a place
    int32_t polygons = 0, others = 0;

    TURNS& operator+=(TURNS more)
    {
        polygons += more.polygons;
        others += more.others;
        return *this;
    }
};

struct SIDE {
    POINT from, to; // down, or to the right
    TURNS turns;    // on its right hand there are so many more than on its left
};

struct WALKEDSIDE {
    TURNS right;
    uint32_t next = 0; // side of the new outline
    bool isKept = false, isRightCovered = false;
};

// Orders are lambdas: sorting needs no calls for them.
constexpr auto IsBefore = [](POINT a, POINT b) { return a.y != b.y ? a.y < b.y : a.x < b.x; };

// Below 0 where the way from a point to a passes b on the left.
int64_t Cross(POINT from, POINT a, POINT b)
{
    return (int64_t{a.x} - from.x) * (int64_t{b.y} - from.y) -
           (int64_t{a.y} - from.y) * (int64_t{b.x} - from.x);
}

constexpr auto IsSideBefore = [](const SIDE& a, const SIDE& b) {
    if (a.from != b.from) return IsBefore(a.from, b.from);
    const int64_t turn = Cross(a.from, a.to, b.to);
    return turn != 0 ? turn < 0 : IsBefore(a.to, b.to);
};

int64_t WayBetween(POINT from, POINT to) // along both axes
{
    return std::abs(int64_t{to.x} - from.x) + std::abs(int64_t{to.y} - from.y);
}

void AddSide(std::vector<SIDE>& sides, POINT from, POINT to, TURNS turns)
{
    if (IsBefore(from, to)) {
        sides.push_back({from, to, turns});
    } else if (from != to) {
        sides.push_back({to, from, {-turns.polygons, -turns.others}});
    }
}

POINT Limit(POINT point)
{
    return {std::clamp(point.x, -kFarthest, kFarthest), std::clamp(point.y, -kFarthest, kFarthest)};
}

// Where polygons lie, and a unit more: in a box, and in a strip along their longest side.
struct REACH {
    RECT box = kInfiniteRect;
    POINT from{0, 0}, to{0, 0};
    int64_t most = 0, least = 0; // Cross of their points

    REACH() = default;
    explicit REACH(POLYVIEW polygons) : box(kEmptyRect), most(INT64_MIN), least(INT64_MAX)
    {
        GeoPolyListBounds(polygons, box);
        for (const POINTLIST& polygon : polygons) {
            for (size_t i = 1; i < polygon.points.size(); ++i) {
                const POINT last = Limit(polygon.points[i - 1]), next = Limit(polygon.points[i]);
                if (WayBetween(last, next) > WayBetween(from, to)) from = last, to = next;
            }
        }
        for (const POINTLIST& polygon : polygons) {
            for (const POINT& point : polygon.points) {
                const int64_t place = Cross(from, to, Limit(point));
                most = std::max(most, place);
                least = std::min(least, place);
            }
        }
        most += WayBetween(from, to);
        least -= WayBetween(from, to);
    }

    int GetEdges(POINT point) const // beyond which it lies
    {
        const int64_t place = Cross(from, to, point);
        return (point.x + 1 < box.left) | (point.x - 1 > box.right) << 1 |
               (point.y + 1 < box.top) << 2 | (point.y - 1 > box.bottom) << 3 |
               (place > most) << 4 | (place < least) << 5;
    }
};

// Only what lies in that reach matters: beyond each of its edges outlines take a short way. That
// leads by the farthest point, for many that go round the reach would else lie on one another.
std::vector<POINT> KeepNear(const std::vector<POINT>& points, const REACH& reach)
{
    std::vector<POINT> kept;
    if (points.empty()) return kept;
    POINT here = Limit(points[0]), farthest{0, 0};
    int64_t farthestWay = 0;
    int lastEdges = reach.GetEdges(Limit(points.back())), edges = reach.GetEdges(here);
    for (size_t i = 1; i <= points.size(); ++i) {
        const bool isLast = i == points.size(); // which the first way began at
        const POINT next = isLast ? here : Limit(points[i]);
        const int nextEdges = isLast ? 0 : reach.GetEdges(next);
        if (lastEdges & edges & nextEdges) {
            const int64_t way = std::abs(Cross(reach.from, reach.to, here));
            if (way > farthestWay) farthest = here, farthestWay = way;
            lastEdges &= edges;
        } else {
            if (farthestWay > 0) kept.push_back(farthest);
            kept.push_back(here);
            farthestWay = 0;
            lastEdges = edges;
        }
        here = next;
        edges = nextEdges;
    }
    if (kept.size() < 3) kept.clear(); // all of it lies beyond one edge
    return kept;
}

void AddSides(std::vector<SIDE>& sides, POLYVIEW polygons, TURNS turns, const REACH& reach)
{
    for (const POINTLIST& polygon : polygons) {
        const std::vector<POINT> points = KeepNear(polygon.points, reach);
        for (size_t i = 0; i < points.size(); ++i)
            AddSide(sides, points[i == 0 ? points.size() - 1 : i - 1], points[i], turns);
    }
}

RECT GetBox(const SIDE& side)
{
    return {std::min(side.from.x, side.to.x), side.from.y, std::max(side.from.x, side.to.x),
            side.to.y};
}

// The pixels that a side passes through. They have their points in the middle, and own their left
// and top edges.
class PassedPixels
{
public:
    explicit PassedPixels(const SIDE& side)
        : side(side), sideBox(GetBox(side)), isLeftward(side.to.x < side.from.x),
          mostLeft((WayBetween(side.from, side.to) - !isLeftward) / 2),
          mostRight((WayBetween(side.from, side.to) - 1) / 2)
    {
    }

    bool AreIn(const RECT& box) const
    {
        if (!GeoRectsTouch(box, sideBox)) return false;
        const POINT leftmost{box.left, isLeftward ? box.top : box.bottom};
        const POINT rightmost{box.right, isLeftward ? box.bottom : box.top};
        return Cross(side.from, side.to, rightmost) <= mostRight &&
               Cross(side.from, side.to, leftmost) >= -mostLeft;
    }

    // By the Cross of another side's ends: then neither passes a pixel of the other one's ends.
    bool IsBeside(int64_t from, int64_t to) const
    {
        return std::min(from, to) > mostLeft || std::max(from, to) < -mostLeft;
    }

private:
    SIDE side;
    RECT sideBox;
    bool isLeftward;
    int64_t mostLeft, mostRight;
};

// Finds what a side passes. Things that follow one another lie together: part i of the tree holds
// the parts 2 i and 2 i + 1, and the last ones hold a thing each.
class BoxTree
{
public:
    BoxTree(size_t count, FunctionRef<RECT(size_t)> getBox)
        : firstThing(std::bit_ceil(count)), parts(2 * firstThing, kEmptyRect)
    {
        for (size_t i = 0; i < count; ++i)
            parts[firstThing + i] = getBox(i);
        for (size_t i = firstThing - 1; i > 0; --i)
            GeoUnionRect(parts[2 * i], parts[2 * i + 1], parts[i]);
    }

    // From so many things on.
    template <class Visit>
    void FindPassed(const PassedPixels& pixels, size_t first, const Visit& visit) const
    {
        const auto getWidest = [](size_t part) { return part >> std::countr_zero(part); };
        size_t part = getWidest(firstThing + first); // of those that begin there
        do {
            if (!pixels.AreIn(parts[part])) {
                part = getWidest(part + 1);
            } else if (part < firstThing) {
                part *= 2;
            } else {
                visit(part - firstThing);
                part = getWidest(part + 1);
            }
        } while (part != 1);
    }

private:
    size_t firstThing;
    std::vector<RECT> parts;
};

// The point whose pixel has the place where a side crosses another, of which its ends are so far.
POINT FindPixel(const SIDE& side, int64_t fromDistance, int64_t toDistance)
{
    using Wide = __int128;
    const Wide part = std::abs(fromDistance), whole = part + std::abs(toDistance);
    const auto place = [&](int32_t from, int32_t to) {
        const Wide twice = 2 * part * (int64_t{to} - from) + whole;
        return int32_t(from + twice / (2 * whole) - (twice % (2 * whole) < 0));
    };
    return {place(side.from.x, side.to.x), place(side.from.y, side.to.y)};
}

// Where two sides cross, and ends that lie on the other one.
void AddMeetings(std::vector<POINT>& points, const SIDE& a, const PassedPixels& pixels,
                 const SIDE& b)
{
    const int64_t bFrom = Cross(a.from, a.to, b.from), bTo = Cross(a.from, a.to, b.to);
    if (pixels.IsBeside(bFrom, bTo)) return;
    const auto addEnds = [&](const SIDE& side, const PassedPixels& passed, const SIDE& other) {
        for (const POINT end : {other.from, other.to}) {
            if (end != side.from && end != side.to && passed.AreIn({end.x, end.y, end.x, end.y}))
                points.push_back(end);
        }
    };
    addEnds(a, pixels, b);
    addEnds(b, PassedPixels(b), a);
    const auto areApart = [](int64_t from, int64_t to) {
        return (from < 0 && to > 0) || (from > 0 && to < 0);
    };
    if (!areApart(bFrom, bTo)) return;
    const int64_t aFrom = Cross(b.from, b.to, a.from), aTo = Cross(b.from, b.to, a.to);
    if (areApart(aFrom, aTo)) points.push_back(FindPixel(a, aFrom, aTo));
}

// An order that keeps together what lies together: by quarters of the plane, by theirs and so on.
constexpr auto IsQuarterBefore = [](POINT a, POINT b) {
    const auto x = uint32_t(a.x ^ b.x), y = uint32_t(a.y ^ b.y);
    return x < y && x < (x ^ y) ? a.y < b.y : a.x < b.x;
};

// False: sides cross more often than that, or too many lie beside each other.
bool FindMeetings(const std::vector<SIDE>& sides, size_t mostCrossings, std::vector<POINT>& points,
                  size_t& looks)
{
    constexpr size_t kLooksPerCrossing = 256; // at sides nearby
    const size_t ends = 2 * sides.size();
    const BoxTree tree(sides.size(), [&](size_t i) { return GetBox(sides[i]); });
    for (size_t i = 0; i < sides.size(); ++i) {
        const PassedPixels pixels(sides[i]);
        tree.FindPassed(pixels, i, [&](size_t other) {
            AddMeetings(points, sides[i], pixels, sides[other]);
            ++looks;
        });
        const size_t crossings = std::max(points.size(), ends) - ends;
        if (std::max(crossings, looks / kLooksPerCrossing) > mostCrossings) return false;
    }
    return true;
}

// At their ends and at the points on them.
std::vector<SIDE> CutSides(const std::vector<SIDE>& sides, const std::vector<POINT>& points)
{
    const BoxTree tree(points.size(), [&](size_t i) {
        return RECT{points[i].x, points[i].y, points[i].x, points[i].y};
    });
    std::vector<SIDE> parts;
    parts.reserve(sides.size() + 2 * points.size());
    std::vector<POINT> passed;
    for (const SIDE& side : sides) {
        passed = {side.from, side.to};
        tree.FindPassed(PassedPixels(side), 0, [&](size_t i) { passed.push_back(points[i]); });
        std::ranges::sort(passed, {}, [&](POINT at) { return WayBetween(side.from, at); });
        for (size_t i = 1; i < passed.size(); ++i)
            AddSide(parts, passed[i - 1], passed[i], side.turns);
    }
    return parts;
}

// Sides that lie on one another become one.
void JoinSides(std::vector<SIDE>& sides)
{
    size_t count = 0;
    for (const SIDE& side : sides) {
        if (count > 0 && sides[count - 1].from == side.from && sides[count - 1].to == side.to) {
            sides[count - 1].turns += side.turns;
        } else {
            sides[count++] = side;
        }
    }
    sides.resize(count);
}

// Goes from one end of sides to the next, with those sides in order that pass beside it.
POLYLIST JoinOutlines(const std::vector<SIDE>& sides, FunctionRef<bool(TURNS)> isCovered)
{
    std::vector<POINT> ends;
    ends.reserve(sides.size());
    for (const SIDE& side : sides)
        ends.push_back(side.to);
    std::ranges::sort(ends, IsBefore);

    std::vector<WALKEDSIDE> walked(sides.size());
    std::vector<uint32_t> passing, around;
    uint32_t begun = 0;
    for (size_t ended = 0; ended < ends.size();) {
        POINT at = ends[ended];
        if (begun < sides.size() && IsBefore(sides[begun].from, at)) at = sides[begun].from;
        while (ended < ends.size() && ends[ended] == at)
            ++ended;
        const auto first = std::ranges::partition_point(
            passing, [&](uint32_t i) { return Cross(sides[i].from, sides[i].to, at) < 0; });
        const auto last =
            std::find_if(first, passing.end(), [&](uint32_t i) { return sides[i].to != at; });
        around.clear(); // the sides that stay, clockwise
        std::copy_if(first, last, std::back_inserter(around),
                     [&](uint32_t i) { return walked[i].isKept; });

        TURNS turns = first == passing.begin() ? TURNS{} : walked[first[-1]].right;
        const uint32_t firstBegun = begun;
        for (; begun < sides.size() && sides[begun].from == at; ++begun) {
            const bool isLeftCovered = isCovered(turns);
            turns += sides[begun].turns;
            const bool isRightCovered = isCovered(turns);
            walked[begun] = {turns, 0, isLeftCovered != isRightCovered, isRightCovered};
        }
        for (uint32_t i = begun; i > firstBegun; --i) {
            if (walked[i - 1].isKept) around.push_back(i - 1);
        }
        for (size_t i = 0; i + 1 < around.size(); i += 2) {
            const uint32_t a = around[i], b = around[i + 1];
            const bool isComing = walked[a].isRightCovered == (sides[a].to == at);
            walked[isComing ? a : b].next = isComing ? b : a;
        }
        const auto place = passing.erase(first, last);
        const auto added = passing.insert(place, begun - firstBegun, 0);
        std::iota(added, added + (begun - firstBegun), firstBegun);
    }

    POLYLIST outlines;
    for (uint32_t first = 0; first < sides.size(); ++first) {
        if (!walked[first].isKept) continue;
        std::vector<POINT>& points = outlines.polygons.emplace_back().points;
        for (uint32_t i = first; walked[i].isKept; i = walked[i].next) {
            points.push_back(walked[i].isRightCovered ? sides[i].from : sides[i].to);
            walked[i].isKept = false;
        }
    }
    return outlines;
}

// Whether an outline goes up and down once only, or to the left and right: most lines do.
bool CoversNothingTwice(std::span<const POINT> points)
{
    const auto turnsTwice = [&](int32_t POINT::* axis) {
        int ways = 0, going = 0; // the last way may go on in the first one
        int32_t last = points.back().*axis;
        for (const POINT& point : points) {
            const int way = (point.*axis > last) - (point.*axis < last);
            if (way != 0 && way != going) {
                going = way;
                ++ways;
            }
            last = point.*axis;
        }
        return ways <= 3;
    };
    return points.empty() || turnsTwice(&POINT::y) || turnsTwice(&POINT::x);
}

// Nothing where sides cross more often than that.
POLYLIST Outline(const std::vector<SIDE>& sides, FunctionRef<bool(TURNS)> isCovered,
                 size_t mostCrossings, size_t& looks)
{
    std::vector<POINT> points;
    if (!FindMeetings(sides, mostCrossings, points, looks)) return {};
    std::ranges::sort(points, IsQuarterBefore);
    points.erase(std::unique(points.begin(), points.end()), points.end());
    std::vector<SIDE> parts = CutSides(sides, points);
    std::ranges::sort(parts, IsSideBefore);
    JoinSides(parts);
    return JoinOutlines(parts, isCovered);
}

} // namespace

POLYLIST GeoCoveredOutline(POLYVIEW polygons, bool isWinding)
{
    constexpr size_t kMostCrossings = 300'000; // some tenths of a second
    std::vector<SIDE> sides;
    AddSides(sides, polygons, {1, 0}, REACH());
    const auto isCovered = [&](TURNS turns) {
        return isWinding ? turns.polygons != 0 : turns.polygons % 2 != 0;
    };
    size_t looks = 0;
    return Outline(sides, isCovered, kMostCrossings, looks);
}

POLYLIST GeoOutlinePixels(POLYVIEW polygons, bool isWinding)
{
    constexpr int64_t kMostRows = 1000, kMostPassed = 5'000'000; // some tenths of a second
    constexpr size_t kMostPoints = 30'000;
    RECT box = kEmptyRect;
    GeoPolyListBounds(polygons, box);
    int64_t passed = 0;
    for (const POINTLIST& polygon : polygons) {
        for (size_t i = 1; i < polygon.points.size(); ++i)
            passed += std::abs(int64_t{polygon.points[i].y} - polygon.points[i - 1].y);
    }
    const int64_t height = int64_t{box.bottom} - box.top;
    const int32_t pixel = GeoSaturate(std::max(height / kMostRows, passed / kMostPassed) + 1);
    POLYLIST pixels{{polygons.begin(), polygons.end()}}, outlines;
    GeoPolyListDivide(pixels, pixel);
    size_t points = 0;
    const auto add = [&](std::span<const POINT> outline) {
        GeoPolyListAddPoints(outlines, outline);
        points += outline.size();
        return points <= kMostPoints;
    };
    if (!GeoPolyListScanOutlines(pixels.polygons, add, isWinding, true)) return {};
    GeoPolyListMultiply(outlines, pixel);
    return outlines;
}

bool GeoCloseHoles(POLYLIST& polygons)
{
    constexpr size_t kMostCrossings = 30'000; // some hundredths of a second
    if (polygons.polygons.size() == 1 && CoversNothingTwice(polygons.polygons[0].points))
        return false;
    const auto getStart = [](const POINTLIST& polygon) {
        return polygon.points.empty() ? POINT{0, 0} : polygon.points[0];
    };
    std::ranges::sort(polygons.polygons, IsQuarterBefore, getStart);
    bool hasHoles = false;
    std::vector<SIDE> sides;
    AddSides(sides, polygons.polygons, {1, 0}, REACH());
    const auto isCovered = [&](TURNS turns) {
        hasHoles |= turns.polygons != 0 && turns.polygons % 2 == 0;
        return turns.polygons != 0;
    };
    size_t looks = 0;
    POLYLIST outlines = Outline(sides, isCovered, kMostCrossings, looks);
    if (hasHoles) polygons = std::move(outlines);
    return hasHoles;
}

POLYLIST GeoCommonOutline(POLYVIEW polygons, POLYVIEW others, int64_t* work)
{
    std::vector<SIDE> sides;
    AddSides(sides, polygons, {1, 0}, REACH(others));
    const auto own = double(sides.size());
    size_t looks = size_t(own * std::sqrt(own)); // that ordering them takes, about
    AddSides(sides, others, {0, 1}, REACH(polygons));
    const auto isCovered = [](TURNS turns) {
        return turns.polygons % 2 != 0 && turns.others % 2 != 0;
    };
    POLYLIST outlines = Outline(sides, isCovered, SIZE_MAX, looks);
    if (work) *work += int64_t(looks);
    return outlines;
}

POLYLIST GeoKeepNear(POLYVIEW polygons, POLYVIEW others)
{
    const REACH reach(others);
    POLYLIST kept;
    for (const POINTLIST& polygon : polygons)
        GeoPolyListAddPoints(kept, KeepNear(polygon.points, reach));
    return kept;
}
