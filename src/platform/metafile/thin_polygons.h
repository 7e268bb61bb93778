// Lines that come as filled polygons, about a pixel thick: many programs draw slanted and curved
// ones so. Filled, they fall to dashes. Strips of gradients and patches of surfaces are as thin,
// but share their long sides with others and leave no gaps.
#pragma once

#include "platform/metafile/record_arguments.h"

#include <bit>
#include <cmath>

class ThinPolygons
{
public:
    struct PLACE {
        double x, y;
    };
    struct LINE {
        std::vector<PLACE> middle;
        double length, thickness;
    };

    // All records of a metafile, which must outlive this.
    explicit ThinPolygons(std::span<const uint8_t> records) : records(records) {}

    // Some programs draw a hairline first, and around it the polygon, which stays one.
    void NoteHairline(std::span<const POINT> points)
    {
        if (points.empty()) return;
        std::rotate(hairlines.begin(), hairlines.end() - 1, hairlines.end());
        hairlines[0] = {points.front(), points.back()};
    }

    // The line that a polygon stands for, which goes somewhere and comes back beside its way: in
    // pixels, of which a unit has so many across and down, and until the next call. Null: the
    // polygon is thicker, or part of an area.
    const LINE* FindLine(std::span<const POINT> polygon, PLACE scale, double mostThickness)
    {
        const bool isLine = FollowMiddle(polygon, scale, mostThickness) &&
                            !IsAroundHairline(scale) && !IsPartOfArea(polygon, scale);
        return isLine ? &line : nullptr;
    }

private:
    struct SIDE {
        uint32_t name;    // made of its ends
        uint32_t polygon; // that has it, by its name: 0 none, kSeveral more than one
    };
    static constexpr uint32_t kSeveral = 1;

    static uint64_t MixBits(uint64_t value)
    {
        value *= 0x9E3779B97F4A7C15;
        return value ^ value >> 32;
    }
    static uint64_t NameSide(POINT from, POINT to)
    {
        const auto [low, high] = std::minmax({JoinWords(from.x, from.y), JoinWords(to.x, to.y)});
        return MixBits(uint64_t{high} << 32 | low);
    }
    bool FollowMiddle(std::span<const POINT> polygon, PLACE scale, double mostThickness);
    bool IsAroundHairline(PLACE scale) const;
    bool IsPartOfArea(std::span<const POINT> polygon, PLACE scale);
    void CollectSides();
    size_t FirstPlace(uint64_t name) const { return size_t(name >> 32) & (sides.size() - 1); }
    SIDE& FindSide(uint64_t name);

    const std::span<const uint8_t> records;
    std::array<std::array<POINT, 2>, 3> hairlines{}; // the ends of the last ones
    std::vector<SIDE> sides;                         // of all polygons, once one is thin
    std::vector<bool> areShared; // by the first place of a side: few are, and bits are quick to ask
    LINE line;
    std::vector<double> progress; // along the line, of each point
};

// From the first point on, one goes there and another one back, side by side until they meet.
inline bool ThinPolygons::FollowMiddle(std::span<const POINT> polygon, PLACE scale,
                                       double mostThickness)
{
    struct STEP {
        PLACE to, beside;
        double distance; // squared
    };
    const auto placeOf = [&](size_t i) {
        return PLACE{polygon[i].x * scale.x, polygon[i].y * scale.y};
    };
    const auto makeStep = [](PLACE to, PLACE start, PLACE end) { // beside a side
        const double x = end.x - start.x, y = end.y - start.y, length = x * x + y * y;
        const double part = ((to.x - start.x) * x + (to.y - start.y) * y) / std::max(length, 1e-9);
        const double within = std::clamp(part, 0.0, 1.0);
        const PLACE beside{start.x + within * x, start.y + within * y};
        const double dx = to.x - beside.x, dy = to.y - beside.y;
        return STEP{to, beside, dx * dx + dy * dy};
    };
    const auto measure = [](PLACE a, PLACE b) {
        const double x = b.x - a.x, y = b.y - a.y;
        return std::sqrt(x * x + y * y);
    };
    constexpr size_t kCurve = 16; // points at least: only curves may swell, as resized ones do
    const double swollen = polygon.size() < kCurve ? mostThickness : mostThickness * 4 / 3;
    if (polygon.size() < 3) return false;
    PLACE there = placeOf(0), back = there;
    line.middle.assign(1, there);
    line.length = 0;
    progress.assign(polygon.size(), 0);
    double thickest = 0; // squared
    for (size_t first = 1, last = polygon.size() - 1; first <= last;) {
        const PLACE nextThere = placeOf(first), nextBack = placeOf(last);
        const STEP forwards = makeStep(nextThere, back, nextBack);
        const STEP backwards = makeStep(nextBack, there, nextThere);
        const bool isForwards = forwards.distance <= backwards.distance;
        const STEP& step = isForwards ? forwards : backwards;
        if (step.distance > swollen * swollen) return false;
        thickest = std::max(thickest, step.distance);

        // Across an end, the middle goes half as far as the side, and to its last corner.
        constexpr double kAlong = 0.6;
        PLACE& from = isForwards ? there : back;
        const PLACE middle{(step.to.x + step.beside.x) / 2, (step.to.y + step.beside.y) / 2};
        const double way = measure(line.middle.back(), middle);
        if (way > (first < last ? kAlong * measure(from, step.to) : mostThickness)) {
            line.middle.push_back(middle);
            line.length += way;
        } else if (line.middle.size() == 1) {
            line.middle[0] = middle;
        }
        progress[isForwards ? first++ : last--] = line.length;
        from = step.to;
    }
    line.thickness = std::sqrt(thickest);
    if (line.thickness <= mostThickness) return true;
    double area = 0; // twice
    PLACE before = placeOf(polygon.size() - 1);
    for (size_t i = 0; i < polygon.size(); ++i) {
        const PLACE at = placeOf(i);
        area += before.x * at.y - at.x * before.y;
        before = at;
    }
    constexpr double kLeastLength = 16; // in thicknesses: letters are shorter
    constexpr double kMean = 0.8;       // of the thickness, against the most
    return line.length >= kLeastLength * line.thickness &&
           std::abs(area) / 2 <= kMean * mostThickness * line.length;
}

inline bool ThinPolygons::IsAroundHairline(PLACE scale) const
{
    const auto isNear = [&](POINT end, PLACE place) {
        return std::abs(end.x * scale.x - place.x) <= line.thickness &&
               std::abs(end.y * scale.y - place.y) <= line.thickness;
    };
    const PLACE first = line.middle.front(), last = line.middle.back();
    return std::ranges::any_of(hairlines, [&](const auto& ends) {
        return (isNear(ends[0], first) && isNear(ends[1], last)) ||
               (isNear(ends[1], first) && isNear(ends[0], last));
    });
}

// Lines share their ends, where other lines go on. Dots share nothing.
inline bool ThinPolygons::IsPartOfArea(std::span<const POINT> polygon, PLACE scale)
{
    if (sides.empty()) CollectSides();
    const bool isDot = line.length <= line.thickness;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const size_t next = i + 1 < polygon.size() ? i + 1 : 0;
        const POINT from = polygon[i], to = polygon[next];
        const double x = (to.x - from.x) * scale.x, y = (to.y - from.y) * scale.y;
        const double way = 2 * (progress[next] - progress[i]);
        const bool isEnd = !isDot && way * way <= x * x + y * y;
        if (isEnd) continue;
        const uint64_t name = NameSide(from, to);
        if (areShared[FirstPlace(name)] && FindSide(name).polygon == kSeveral) return true;
    }
    return false;
}

inline ThinPolygons::SIDE& ThinPolygons::FindSide(uint64_t name)
{
    for (size_t at = FirstPlace(name);; ++at) {
        SIDE& side = sides[at & (sides.size() - 1)];
        if (side.polygon == 0) side.name = uint32_t(name);
        if (side.name == uint32_t(name)) return side;
    }
}

// A polygon that is drawn twice counts once.
inline void ThinPolygons::CollectSides()
{
    constexpr size_t kMostSides = 1 << 20;
    const auto forEachPolygon = [this](auto&& visit) {
        std::span<const uint8_t> rest = records;
        while (const std::optional<MetafileRecord> record = MetafileRecord::Take(rest)) {
            if (record->Function() == META_POLYGON) visit(*record);
        }
    };
    size_t count = 0;
    forEachPolygon([&](const MetafileRecord& record) { count += record.Words() / 2; });
    size_t room = std::min(count, kMostSides);
    sides.resize(std::bit_ceil(room + room / 4 + 1));
    areShared.resize(sides.size());
    std::vector<POINT> polygon;
    forEachPolygon([&](const MetafileRecord& record) {
        if (!ReadFigureRecord(record, polygon) || polygon.size() > room) return;
        room -= polygon.size();
        uint64_t sum = 0;
        for (const POINT& point : polygon)
            sum += MixBits(JoinWords(point.x, point.y));
        const uint32_t name = uint32_t(sum) | (kSeveral + 1);
        for (size_t i = 0; i < polygon.size(); ++i) {
            const uint64_t side = NameSide(polygon[i], polygon[i + 1 < polygon.size() ? i + 1 : 0]);
            uint32_t& owner = FindSide(side).polygon;
            const bool isShared = owner != 0 && owner != name;
            owner = isShared ? kSeveral : name;
            if (isShared) areShared[FirstPlace(side)] = true;
        }
    });
}
