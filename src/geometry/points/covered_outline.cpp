// Sides may only meet where they end. So each is led through all ends and crossings that lie within
// half a unit of it; no others meet then. A walk from the top down learns how often the outlines go
// round what lies on either hand of each side, and joins those that have the ground on one hand.
#include "geometry/points/covered_outline.h"

#include "geometry/points/function_ref.h"
#include "geometry/points/polygon_list.h"
#include "geometry/points/rectangles.h"

#include <algorithm>
#include <bit>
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

bool IsBefore(POINT a, POINT b)
{
    return a.y != b.y ? a.y < b.y : a.x < b.x;
}

// Below 0 where the way from a point to a passes b on the left.
int64_t Cross(POINT from, POINT a, POINT b)
{
    return (int64_t{a.x} - from.x) * (int64_t{b.y} - from.y) -
           (int64_t{a.y} - from.y) * (int64_t{b.x} - from.x);
}

bool IsSideBefore(const SIDE& a, const SIDE& b)
{
    if (a.from != b.from) return IsBefore(a.from, b.from);
    const int64_t turn = Cross(a.from, a.to, b.to);
    return turn != 0 ? turn < 0 : IsBefore(a.to, b.to);
}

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

// Only what lies in that reach matters: beyond each of its edges outlines take the shortest way.
void AddSides(std::vector<SIDE>& sides, POLYVIEW polygons, TURNS turns, const REACH& reach)
{
    for (const POINTLIST& polygon : polygons) {
        const std::vector<POINT>& points = polygon.points;
        if (points.empty()) continue;
        POINT last = Limit(points.back()), here = Limit(points[0]);
        int lastEdges = reach.GetEdges(last), edges = reach.GetEdges(here);
        for (size_t i = 1; i <= points.size(); ++i) {
            const POINT next = i < points.size() ? Limit(points[i]) : last;
            const int nextEdges = i < points.size() ? reach.GetEdges(next) : 0;
            if (!(lastEdges & edges & nextEdges)) {
                AddSide(sides, last, here, turns);
                last = here;
                lastEdges = edges;
            }
            here = next;
            edges = nextEdges;
        }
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
        if (box.left > sideBox.right || box.right < sideBox.left || box.top > sideBox.bottom ||
            box.bottom < sideBox.top)
            return false;
        const POINT leftmost{box.left, isLeftward ? box.top : box.bottom};
        const POINT rightmost{box.right, isLeftward ? box.bottom : box.top};
        return Cross(side.from, side.to, rightmost) <= mostRight &&
               Cross(side.from, side.to, leftmost) >= -mostLeft;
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

    void FindPassed(const PassedPixels& pixels, FunctionRef<void(size_t)> visit,
                    size_t part = 1) const
    {
        if (!pixels.AreIn(parts[part])) return;
        if (part >= firstThing) return visit(part - firstThing);
        FindPassed(pixels, visit, 2 * part);
        FindPassed(pixels, visit, 2 * part + 1);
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

void AddCrossing(std::vector<POINT>& points, const SIDE& a, const SIDE& b)
{
    const auto areApart = [](int64_t from, int64_t to) {
        return (from < 0 && to > 0) || (from > 0 && to < 0);
    };
    const int64_t bFrom = Cross(a.from, a.to, b.from), bTo = Cross(a.from, a.to, b.to);
    if (!areApart(bFrom, bTo)) return;
    const int64_t aFrom = Cross(b.from, b.to, a.from), aTo = Cross(b.from, b.to, a.to);
    if (areApart(aFrom, aTo)) points.push_back(FindPixel(a, aFrom, aTo));
}

// An order that keeps together what lies together: by quarters of the plane, by theirs and so on.
bool IsQuarterBefore(POINT a, POINT b)
{
    const auto x = uint32_t(a.x ^ b.x), y = uint32_t(a.y ^ b.y);
    return x < y && x < (x ^ y) ? a.y < b.y : a.x < b.x;
}

// Ends and crossings, or more than so many.
std::vector<POINT> FindMeetings(const std::vector<SIDE>& sides, size_t most)
{
    std::vector<POINT> points;
    const BoxTree tree(sides.size(), [&](size_t i) { return GetBox(sides[i]); });
    for (size_t i = 0; i < sides.size() && points.size() <= most; ++i) {
        points.insert(points.end(), {sides[i].from, sides[i].to});
        tree.FindPassed(PassedPixels(sides[i]), [&](size_t other) {
            if (other > i) AddCrossing(points, sides[i], sides[other]);
        });
    }
    return points;
}

std::vector<SIDE> CutSides(const std::vector<SIDE>& sides, const std::vector<POINT>& points)
{
    const BoxTree tree(points.size(), [&](size_t i) {
        return RECT{points[i].x, points[i].y, points[i].x, points[i].y};
    });
    std::vector<SIDE> parts;
    std::vector<POINT> passed;
    for (const SIDE& side : sides) {
        passed.clear();
        tree.FindPassed(PassedPixels(side), [&](size_t i) { passed.push_back(points[i]); });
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
    const auto turnsTwice = [&](int32_t POINT::*axis) {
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

// Nothing where the sides meet more often than that.
POLYLIST Outline(const std::vector<SIDE>& sides, FunctionRef<bool(TURNS)> isCovered,
                 size_t mostMeetings = SIZE_MAX)
{
    std::vector<POINT> points = FindMeetings(sides, mostMeetings);
    if (points.size() > mostMeetings) return {};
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
    return Outline(sides, isCovered, 2 * sides.size() + kMostCrossings);
}

bool GeoCloseHoles(POLYLIST& polygons)
{
    constexpr size_t kMostCrossings = 30'000; // some hundredths of a second
    if (polygons.polygons.size() == 1 && CoversNothingTwice(polygons.polygons[0].points))
        return false;
    bool hasHoles = false;
    std::vector<SIDE> sides;
    AddSides(sides, polygons.polygons, {1, 0}, REACH());
    const auto isCovered = [&](TURNS turns) {
        hasHoles |= turns.polygons != 0 && turns.polygons % 2 == 0;
        return turns.polygons != 0;
    };
    POLYLIST outlines = Outline(sides, isCovered, 2 * sides.size() + kMostCrossings);
    if (hasHoles) polygons = std::move(outlines);
    return hasHoles;
}

POLYLIST GeoCommonOutline(POLYVIEW polygons, POLYVIEW others)
{
    std::vector<SIDE> sides;
    AddSides(sides, polygons, {1, 0}, REACH(others));
    AddSides(sides, others, {0, 1}, REACH(polygons));
    return Outline(sides,
                   [](TURNS turns) { return turns.polygons % 2 != 0 && turns.others % 2 != 0; });
}
