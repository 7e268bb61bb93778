// Cubics are halved until they are flat: in 18.14 fixed point, or in whole units where coordinates
// are too large for that. Higher degrees are halved evenly, to a depth that follows from their
// length. All midpoints round down, so that results are the same everywhere.
#include "geometry/curves/bezier_flattening.h"

#include "geometry/curves/uniform_stepping.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/point_buffer.h"
#include "geometry/points/rounding.h"

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr int kFractionBits = 14;
constexpr int32_t kLargestFixed = 32768; // the sum of two such coordinates still fits in 18.14
constexpr int kLargeDepth = 16;          // of the halving in whole units, and of high degrees
constexpr int kMostHalvings = 20;        // more than fixed-point curves take to become flat
constexpr uint32_t kPixelFlatness = 1 << (kFractionBits - 2); // a quarter, for pixels only

struct CUBIC {
    POINT p0, p1, p2, p3;
};

// A few bytes of a damaged file can hold a curve that takes 32768 pieces to become flat. After a
// million points an outline goes on coarsely, or it would fill the memory.
int GetLargeDepth(const POINTBUF& out)
{
    return out.points.size() < 1'000'000 ? kLargeDepth : 6;
}

// Midpoints round down. Sums of two fixed-point coordinates fit in 32 bits; those of whole units
// need not, so they are never formed.
struct FIXED {
    using Product = int64_t;
    static constexpr int fractionBits = kFractionBits;
    static int32_t Halve(int32_t a, int32_t b) { return (a + b) >> 1; }
    static uint32_t Difference(int32_t a, int32_t b) { return uint32_t(std::abs(a - b)); }
    static POINT ToPoint(POINT p)
    {
        constexpr int32_t half = 1 << (fractionBits - 1);
        return {(p.x + half) >> fractionBits, (p.y + half) >> fractionBits};
    }
};
struct WHOLE {
    // Products may lose low bits, but two of them never compare the wrong way round.
    using Product = double;
    static constexpr int fractionBits = 0;
    static int32_t Halve(int32_t a, int32_t b) { return (a & b) + ((a ^ b) >> 1); }
    static uint64_t Difference(int32_t a, int32_t b) { return uint64_t(std::abs(int64_t(a) - b)); }
    static POINT ToPoint(POINT p) { return p; }
};

template <class Format> POINT Halve(POINT a, POINT b)
{
    return {Format::Halve(a.x, b.x), Format::Halve(a.y, b.y)};
}

// Leaves the first half in `piece` and answers the second.
template <class Format> CUBIC Split(CUBIC& piece)
{
    const POINT middle = Halve<Format>(piece.p1, piece.p2);
    const POINT left1 = Halve<Format>(piece.p0, piece.p1);
    const POINT right2 = Halve<Format>(piece.p2, piece.p3);
    const POINT left2 = Halve<Format>(left1, middle), right1 = Halve<Format>(middle, right2);
    const POINT joint = Halve<Format>(left2, right1), end = piece.p3;
    piece = {piece.p0, left1, left2, joint};
    return {joint, right1, right2, end};
}

// The longer side and just under half of the shorter.
template <class Format> auto OctagonalDistance(POINT a, POINT b)
{
    const auto dx = Format::Difference(a.x, b.x), dy = Format::Difference(a.y, b.y);
    const auto shorter = std::min(dx, dy);
    return std::max(dx, dy) + (shorter >> 1) - (shorter >> 4);
}

template <class Format> bool IsFlat(const CUBIC& piece, uint32_t tolerance)
{
    return OctagonalDistance<Format>(Halve<Format>(piece.p0, piece.p3),
                                     Halve<Format>(piece.p1, piece.p2)) <= tolerance;
}

// Whether the control polygon turns both ways, its legs taken in whole units.
template <class Format> bool HasInflection(const CUBIC& piece)
{
    using Product = typename Format::Product;
    const auto leg = [](int32_t from, int32_t to) {
        constexpr int64_t half = (int64_t(1) << Format::fractionBits) >> 1;
        return Product((int64_t(to) - from + half) >> Format::fractionBits);
    };
    const Product ax = leg(piece.p0.x, piece.p1.x), ay = leg(piece.p0.y, piece.p1.y);
    const Product bx = leg(piece.p1.x, piece.p2.x), by = leg(piece.p1.y, piece.p2.y);
    const Product cx = leg(piece.p2.x, piece.p3.x), cy = leg(piece.p2.y, piece.p3.y);
    const Product first = ax * by - ay * bx, second = bx * cy - by * cx;
    return first != 0 && second != 0 && (first < 0) != (second < 0);
}

// Where two flat pieces meet, the nearest pixel may lie 0.7 aside, and makes a corner. Then another
// one that the curve passes takes its place, up to a third of the way to the next joints: small
// circles have none.
POINT PlaceJoint(POINT before, POINT joint, POINT after)
{
    constexpr int32_t kOne = 1 << kFractionBits, kHalf = kOne / 2;
    const POINT nearest = FIXED::ToPoint(joint);
    const bool isFlat = std::abs(after.x - before.x) > std::abs(after.y - before.y);
    const auto turn = [isFlat](POINT p) { return isFlat ? p : POINT{p.y, p.x}; };
    const POINT from = turn(before), middle = turn(joint), to = turn(after), pixel = turn(nearest);
    const int32_t come = middle.x - from.x, go = to.x - middle.x;
    const int32_t reach = (come < 0) == (go < 0) ? std::min(std::abs(come), std::abs(go)) / 3 : 0;
    if (reach < kOne * 3 / 4) return nearest;

    const int64_t slope = int64_t(to.y - from.y) * kOne / (come + go);
    const int32_t ahead = pixel.x * kOne - middle.x;
    const int32_t row = middle.y + int32_t(slope * ahead >> kFractionBits); // there, on the curve
    uint32_t least = std::abs(pixel.y * kOne - row);
    POINT best = pixel;
    for (const int32_t step : {0, -1, 1, -2, 2}) {
        if (step <= 0 && least <= kPixelFlatness) break; // both sides count alike
        if (std::abs(ahead + step * kOne) > reach) continue;
        const int32_t exact = row + step * int32_t(slope) + kHalf;
        const uint32_t aside = std::abs((exact & (kOne - 1)) - kHalf);
        if (aside >= least) continue;
        least = aside;
        best = {pixel.x + step, exact >> kFractionBits};
    }
    return turn(best);
}

// The end points of flat pieces as pixels, each when the next one is known.
class CJoints
{
public:
    CJoints(POINTBUF& out, POINT start, bool areForPixels)
        : out(out), before(start), joint(start), areForPixels(areForPixels)
    {
    }

    void Add(POINT end)
    {
        if (!areForPixels) return GeoAppendPointMerged(out.points, FIXED::ToPoint(end));
        GeoAppendPointMerged(out.points, PlaceJoint(before, joint, end));
        before = joint;
        joint = end;
    }

    void End()
    {
        if (areForPixels) GeoAppendPointMerged(out.points, FIXED::ToPoint(joint));
    }

private:
    POINTBUF& out;
    POINT before, joint;
    const bool areForPixels;
};

// A piece that turns one way only: the end points of the flat pieces that it takes. None of them is
// halved more than depth - 1 times.
template <class Format, class Add>
void FlattenArch(CUBIC piece, uint32_t tolerance, int depth, Add add)
{
    struct PENDING {
        CUBIC piece;
        int depth;
    };
    PENDING later[kMostHalvings]; // second halves, the next one last
    for (size_t count = 0;;) {
        for (; depth > 1 && !IsFlat<Format>(piece, tolerance); --depth)
            later[count++] = {Split<Format>(piece), depth - 1};
        add(piece.p3);
        if (count == 0) return;
        --count;
        piece = later[count].piece;
        depth = later[count].depth;
    }
}

// Pieces that turn both ways are halved until none does, or until their ends are too short to
// matter.
void FlattenFixed(POINTBUF& out, CUBIC piece, uint32_t tolerance)
{
    CJoints joints(out, piece.p0, tolerance == kPixelFlatness);
    const auto add = [&](POINT end) { joints.Add(end); };
    CUBIC later[kMostHalvings];
    for (size_t count = 0;;) {
        bool negligible = false;
        while (!negligible && HasInflection<FIXED>(piece)) {
            negligible = OctagonalDistance<FIXED>(piece.p0, piece.p1) < tolerance &&
                         OctagonalDistance<FIXED>(piece.p2, piece.p3) < tolerance;
            if (!negligible) later[count++] = Split<FIXED>(piece);
        }
        if (negligible)
            add(piece.p3);
        else
            FlattenArch<FIXED>(piece, tolerance, kMostHalvings, add);
        if (count == 0) return joints.End();
        piece = later[--count];
    }
}

void FlattenLarge(POINTBUF& out, CUBIC piece, uint32_t tolerance, int depth)
{
    for (; depth > 1; --depth) {
        if (!HasInflection<WHOLE>(piece)) {
            FlattenArch<WHOLE>(piece, tolerance, depth,
                               [&](POINT end) { GeoAppendPointMerged(out.points, end); });
            return;
        }
        const CUBIC second = Split<WHOLE>(piece);
        FlattenLarge(out, piece, tolerance, depth - 1);
        piece = second;
    }
    GeoPointBufAppend(out, piece.p3);
}

bool IsLarge(std::span<const POINT> points)
{
    return std::any_of(points.begin(), points.end(), [](POINT p) {
        return p.x > kLargestFixed || p.x < -kLargestFixed || p.y > kLargestFixed ||
               p.y < -kLargestFixed;
    });
}

// The end point stands twice: as the end of the last piece, and once more by itself. The tolerance
// is in 50.14 fixed point.
void FlattenCubic(POINTBUF& out, const POINT segment[4], uint64_t tolerance)
{
    GeoPointBufAppend(out, segment[0]);
    if (IsLarge({segment, 4})) {
        FlattenLarge(out, {segment[0], segment[1], segment[2], segment[3]},
                     uint32_t(std::max<uint64_t>(tolerance >> kFractionBits, 1)),
                     GetLargeDepth(out));
    } else {
        const auto toFixed = [](POINT p) {
            return POINT{p.x * (1 << kFractionBits), p.y * (1 << kFractionBits)};
        };
        FlattenFixed(
            out,
            {toFixed(segment[0]), toFixed(segment[1]), toFixed(segment[2]), toFixed(segment[3])},
            uint32_t(std::min(tolerance, uint64_t(UINT32_MAX))));
    }
    GeoPointBufAppend(out, segment[3]);
}

// ---- segments of any degree, in 50.14 fixed point ----
struct WIDEPOINT {
    int64_t x, y;
};

POINT FromFixed(WIDEPOINT point)
{
    constexpr int64_t half = 1 << (kFractionBits - 1);
    return {int32_t((point.x + half) >> kFractionBits), int32_t((point.y + half) >> kFractionBits)};
}

class CSegmentHalver
{
public:
    CSegmentHalver(POINTBUF& out, size_t count, bool allPoints)
        : out(out), count(count), allPoints(allPoints)
    {
    }

    // Appends the end point of every piece, or all its points but the first.
    void Subdivide(WIDEPOINT* piece, uint32_t depth)
    {
        if (depth == 0) {
            for (size_t i = allPoints ? 1 : count - 1; i < count; ++i)
                GeoPointBufAppend(out, FromFixed(piece[i]));
            return;
        }
        WIDEPOINT first[kHighestDegree + 1];
        first[0] = piece[0];
        // What is left in `piece` is its second half.
        for (size_t level = 1; level < count; ++level) {
            for (size_t i = 0; i < count - level; ++i)
                piece[i] = {(piece[i].x + piece[i + 1].x) >> 1, (piece[i].y + piece[i + 1].y) >> 1};
            first[level] = piece[0];
        }
        Subdivide(first, depth - 1);
        Subdivide(piece, depth - 1);
    }

private:
    POINTBUF& out;
    const size_t count;
    const bool allPoints;
};

void SubdivideSegment(POINTBUF& out, std::span<const POINT> segment, uint32_t depth, bool allPoints)
{
    WIDEPOINT piece[kHighestDegree + 1];
    std::transform(segment.begin(), segment.end(), piece, [](POINT p) {
        return WIDEPOINT{int64_t(p.x) * (1 << kFractionBits), int64_t(p.y) * (1 << kFractionBits)};
    });
    CSegmentHalver(out, segment.size(), allPoints).Subdivide(piece, depth);
}

void FlattenHighDegree(POINTBUF& out, std::span<const POINT> segment)
{
    uint64_t length = 0;
    for (size_t i = 1; i < segment.size(); ++i)
        length += OctagonalDistance<WHOLE>(segment[i - 1], segment[i]);
    const uint32_t deepest = uint32_t(GetLargeDepth(out));
    uint32_t depth = 0;
    for (; length != 0 && depth < deepest; length >>= 2)
        ++depth;
    GeoPointBufAppend(out, segment[0]);
    SubdivideSegment(out, segment, depth, false);
}

void FlattenSegment(POINTBUF& out, std::span<const POINT> segment, bool uniform, bool raw,
                    uint64_t tolerance)
{
    if (segment.size() > 4) return FlattenHighDegree(out, segment);
    if (segment.size() < 3)
        return raw ? GeoPointBufAppend(out, segment) : GeoPointBufAppendMerged(out, segment);

    POINT raised[4];
    const POINT* cubic = segment.data();
    if (segment.size() == 3) {
        std::ranges::copy(segment, raised);
        GeoRaiseQuadratic(raised);
        cubic = raised;
    }
    if (uniform) return GeoFlattenUniform(out, cubic, raw);
    FlattenCubic(out, cubic, tolerance);
}

void FlattenRun(POINTBUF& out, std::span<const POINT> points, int32_t degree, bool uniform,
                bool raw, uint64_t tolerance)
{
    if (points.empty()) return;
    const bool closed = points.back() == points.front();
    const size_t step = degree < 1 || uint32_t(degree) > kHighestDegree ? 3 : degree;
    if (out.points.empty()) out.points.reserve(2 * points.size()); // rarely enough, never too much

    size_t start = 0; // of the last segment
    if (step == 1) {
        raw ? GeoPointBufAppend(out, points) : GeoPointBufAppendMerged(out, points);
    } else {
        for (;; start += step) {
            const size_t count = std::min(step + 1, points.size() - start);
            FlattenSegment(out, points.subspan(start, count), uniform || raw, raw, tolerance);
            if (start + count == points.size()) break;
        }
    }
    while (closed && out.points.size() < 3) // a closed outline is a polygon, however small
        GeoPointBufAppend(out, points[start]);
}

} // namespace

void GeoFlattenBezier(POINTBUF& out, std::span<const POINT> points, int32_t degree, bool uniform,
                      bool raw, uint32_t tolerance)
{
    FlattenRun(out, points, degree, uniform, raw,
               uint64_t(std::max(tolerance, 1u)) << kFractionBits);
}

void GeoFlattenForPixels(POINTBUF& out, std::span<const POINT> points, int32_t degree)
{
    FlattenRun(out, points, degree, false, false, kPixelFlatness);
}

void GeoSubdivideBezierNPolygons(POINTBUF& out, std::span<const POINT> segment, uint32_t depth)
{
    SubdivideSegment(out, segment, depth, true);
}

void GeoRaiseQuadratic(POINT segment[4])
{
    const POINT middle = segment[1], end = segment[2];
    const auto toward = [](int32_t from, int32_t to) {
        return int32_t(from + (int64_t(to) - from) / 3);
    };
    segment[1] = {toward(middle.x, segment[0].x), toward(middle.y, segment[0].y)};
    segment[2] = {toward(middle.x, end.x), toward(middle.y, end.y)};
    segment[3] = end;
}

int32_t GeoBezierCoordAt(uint32_t t, int32_t p0, int32_t p1, int32_t p2, int32_t p3)
{
    const double s = t / 1024.0, u = 1 - s;
    const double a = p0 * u + p1 * s, b = p1 * u + p2 * s, c = p2 * u + p3 * s;
    return GeoTruncate((a * u + b * s) * u + (b * u + c * s) * s);
}

POINT GeoBezierPointAt(uint32_t t, POINT p0, POINT p1, POINT p2, POINT p3)
{
    return {GeoBezierCoordAt(t, p0.x, p1.x, p2.x, p3.x),
            GeoBezierCoordAt(t, p0.y, p1.y, p2.y, p3.y)};
}

DPOINT GeoBezierPointAtD(double t, std::span<const POINT> segment)
{
    const size_t degree = segment.size() - 1;
    const double s = 1 - t;
    DPOINT sum{segment[0].x * s, segment[0].y * s};
    double power = 1;
    size_t binomial = 1;
    for (size_t i = 1; i < degree; ++i) {
        power *= t;
        binomial = binomial * (segment.size() - i) / i;
        const double weight = double(binomial) * power;
        sum = {(sum.x + weight * segment[i].x) * s, (sum.y + weight * segment[i].y) * s};
    }
    power *= t;
    return {sum.x + power * segment[degree].x, sum.y + power * segment[degree].y};
}

CUBICWEIGHTS GeoBernsteinCubic(double t)
{
    const double s = 1 - t;
    return {s * s * s, s * s * t * 3, t * t * s * 3, t * t * t};
}
