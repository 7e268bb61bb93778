#include "text/path/path_placement.h"

#include "geometry/points/point_algebra.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

namespace
{

constexpr int32_t kLeastAdvance = 100; // of letters without a width, which need a direction too

double ExactDistance(POINT a, POINT b)
{
    const double dx = double(b.x) - a.x, dy = double(b.y) - a.y;
    return std::sqrt(dx * dx + dy * dy);
}

// Takes no root, and is never too short.
int64_t ApproxDistance(POINT a, POINT b)
{
    const int64_t dx = std::abs(int64_t{b.x} - a.x), dy = std::abs(int64_t{b.y} - a.y);
    return std::max(dx, dy) + std::min(dx, dy) / 2;
}

class CTextPath
{
public:
    struct PLACE {
        POINT point;
        size_t segment; // from the point of this number to the next
    };

    CTextPath(std::span<const POINT> points, uint32_t mode)
        : points(points), lastSegment(points.size() - 2), mode(mode)
    {
        double length = 0;
        ends.reserve(points.size() - 1);
        for (size_t i = 0; i <= lastSegment; ++i)
            ends.push_back(length += ExactDistance(points[i], points[i + 1]));
    }

    // Where the text begins, ends or has its middle.
    PLACE FindAnchor(POINT start) const
    {
        if (start != kNoPathStart) {
            const size_t segment = FindNearest(start);
            return StepInto(segment, ExactDistance(points[segment], start));
        }
        switch (mode & TEXTPATH_ALIGNMENT) {
        case TEXTPATH_TO_END:
            return {points.back(), lastSegment};
        case TEXTPATH_CENTRED:
            return FindAlong(ends.back() / 2);
        default:
            return {points[0], 0};
        }
    }

    // The place so far away as the crow flies. Behind both ends the path goes on straight.
    PLACE Step(PLACE from, double distance, bool isForward) const
    {
        const auto reach = int64_t(distance + 0.5);
        size_t i = from.segment;
        if (isForward) {
            while (i < lastSegment && ApproxDistance(from.point, points[i + 1]) < reach)
                ++i;
        } else {
            while (i > 0 && ApproxDistance(from.point, points[i]) < reach)
                --i;
        }
        // Where the line through the segment meets a circle: the crossing that lies further on.
        const POINT a = points[isForward ? i : i + 1], b = points[isForward ? i + 1 : i];
        const double dx = double(b.x) - a.x, dy = double(b.y) - a.y;
        const double px = double(from.point.x) - a.x, py = double(from.point.y) - a.y;
        const double square = dx * dx + dy * dy;
        const double foot = (dx * px + dy * py) / square;
        const double rest = (px * px + py * py - distance * distance) / square;
        const double t = foot + std::sqrt(std::max(foot * foot - rest, 0.0));
        return {GeoPointSum(a, {GeoRound(t * dx), GeoRound(t * dy)}), i};
    }

    // The matrix of a letter whose baseline runs between two points.
    AFFINEMATRIX Place(POINT from, POINT& to) const
    {
        if (to.x == from.x) to.x = GeoSaturate(int64_t{to.x} + 1);
        const double distance = std::max(ExactDistance(from, to), 1.0);
        const double c = (double(to.x) - from.x) / distance, s = (double(to.y) - from.y) / distance;
        switch (mode & TEXTPATH_PLACEMENT) {
        case TEXTPATH_TURNED:
            return {c, s, -s, c, double(from.x), double(from.y)};
        case TEXTPATH_SKEWED:
            return {1, s, 0, 1, double(from.x), double(from.y)};
        case TEXTPATH_LEANING:
            return {1, 0, -s, 1, double(from.x), double(from.y)};
        default:
            return {1, 0, 0, 1, double(from.x), double(from.y)};
        }
    }

    // How far along the path each letter begins where they fill it: with equal gaps between them,
    // or pressed together. On a closed path another gap follows the last one.
    std::vector<double> Spread(std::span<const int32_t> lengths) const
    {
        const bool isClosed = points.front() == points.back();
        const double ofEnds = double(int64_t{lengths.front()} + lengths.back()) / 2;
        const double room = isClosed ? ends.back() : std::max(ends.back() - ofEnds, 0.0);
        const std::span before = lengths.first(lengths.size() - !isClosed);
        const auto taken = double(std::accumulate(before.begin(), before.end(), int64_t{0}));
        const double gap = std::max(room - taken, 0.0) / double(std::max<size_t>(before.size(), 1));
        std::vector<double> begins{0};
        for (const int32_t length : before)
            begins.push_back(begins.back() + length * std::min(room / taken, 1.0) + gap);
        return begins;
    }

    PLACE FindAlong(double distance) const
    {
        const auto end = std::lower_bound(ends.begin(), ends.end() - 1, distance);
        return StepInto(size_t(end - ends.begin()),
                        end == ends.begin() ? distance : distance - end[-1]);
    }

private:
    PLACE StepInto(size_t segment, double distance) const
    {
        const PLACE begin{points[segment], segment};
        return distance > 0 ? Step(begin, distance, true) : begin;
    }

    // The segment on which the point is the smallest detour.
    size_t FindNearest(POINT point) const
    {
        size_t nearest = 0;
        int64_t least = INT64_MAX;
        for (size_t i = 0; i <= lastSegment; ++i) {
            const int64_t detour = ApproxDistance(points[i], point) -
                                   ApproxDistance(points[i], points[i + 1]) +
                                   ApproxDistance(points[i + 1], point);
            if (detour >= least) continue;
            least = detour;
            nearest = i;
        }
        return nearest;
    }

    const std::span<const POINT> points;
    const size_t lastSegment;
    const uint32_t mode;
    std::vector<double> ends; // of the segments, along the path
};

// The letter in the middle of the text, and how much of it lies before the middle.
size_t FindMiddle(std::span<const int32_t> advances, int64_t& before)
{
    const int64_t half = std::accumulate(advances.begin(), advances.end(), int64_t{0}) / 2;
    size_t middle = 0;
    int64_t sum = advances[0];
    while (sum < half && middle + 1 < advances.size())
        sum += advances[++middle];
    before = advances[middle] - (sum - half);
    return middle;
}

} // namespace

std::vector<AFFINEMATRIX> PathTextPlace(std::span<const POINT> points, uint32_t mode, POINT start,
                                        std::span<const int32_t> advances)
{
    const CTextPath path(points, mode);
    const size_t count = advances.size();
    std::vector<AFFINEMATRIX> letters(count);
    if (count == 0) return letters;
    std::vector<int32_t> lengths(advances.begin(), advances.end());
    std::ranges::replace_if(lengths, [](int32_t length) { return length <= 0; }, kLeastAdvance);

    if ((mode & TEXTPATH_ALIGNMENT) == TEXTPATH_SPREAD) {
        const std::vector<double> begins = path.Spread(lengths);
        for (size_t i = 0; i < count; ++i) {
            const CTextPath::PLACE begin = path.FindAlong(begins[i]);
            CTextPath::PLACE end = path.Step(begin, lengths[i], true);
            letters[i] = path.Place(begin.point, end.point);
        }
        return letters;
    }

    CTextPath::PLACE anchor = path.FindAnchor(start);
    size_t first = 0; // letter behind the anchor
    if ((mode & TEXTPATH_ALIGNMENT) == TEXTPATH_TO_END) first = count;
    if ((mode & TEXTPATH_ALIGNMENT) == TEXTPATH_CENTRED) {
        int64_t before = 0;
        first = FindMiddle(advances, before);
        if (before > 0) anchor = path.Step(anchor, double(before), false);
    }
    CTextPath::PLACE end = anchor;
    for (size_t i = first; i-- > 0;) {
        const CTextPath::PLACE begin = path.Step(end, lengths[i], false);
        letters[i] = path.Place(begin.point, end.point);
        end = begin;
    }
    for (size_t i = first; i < count; ++i) {
        end = path.Step(anchor, lengths[i], true);
        letters[i] = path.Place(anchor.point, end.point);
        anchor = end;
    }
    return letters;
}
