// New paths are written from start to end: points that were inserted into old ones would have all
// points behind them moved each time. Coordinates are truncated toward zero.
#include "model/blends/path_splitting.h"

#include "geometry/curves/bezier_flattening.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rounding.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace
{

POINT Truncate(DPOINT point)
{
    return {GeoTruncate(point.x), GeoTruncate(point.y)};
}

DPOINT Weigh(DPOINT a, double weightA, DPOINT b, double weightB)
{
    return {a.x * weightA + b.x * weightB, a.y * weightA + b.y * weightB};
}

double MeasurePolyline(std::span<const POINT> points)
{
    double length = 0;
    for (size_t i = 1; i < points.size(); ++i) {
        length += std::hypot(double(points[i].x) - points[i - 1].x,
                             double(points[i].y) - points[i - 1].y);
    }
    return length;
}

void Append(CPolyCurveShape& out, const PATHSEGMENT& segment)
{
    if (segment.isCurve) {
        out.InsertPoints(out.GetPointCount(), POINT_BEZIER,
                         std::span(segment.points).subspan(1, 2));
    }
    out.InsertPoint(out.GetPointCount(), segment.endFlag, segment.points[3]);
}

void SetLastFlag(CPolyCurveShape& out, uint8_t flag)
{
    out.SetPointFlags(out.GetPointCount() - 1, flag);
}

// The weights are a third and two thirds to the last bit, which truncation makes visible.
void RaiseToCubic(PATHSEGMENT& line)
{
    const DPOINT start = GeoToDouble(line.points[0]), end = GeoToDouble(line.points[3]);
    line.points[1] = Truncate(Weigh(end, 0.3333333333333333, start, 0.6666666666666667));
    line.points[2] = Truncate(Weigh(end, 0.6666666666666666, start, 0.33333333333333337));
    line.isCurve = true;
}

// Answers the part before t; the segment keeps the rest.
PATHSEGMENT CutOff(PATHSEGMENT& segment, double t, uint8_t flag)
{
    const auto between = [t](DPOINT a, DPOINT b) { return Weigh(a, 1 - t, b, t); };
    PATHSEGMENT before = segment;
    before.endFlag = flag;
    DPOINT level[4];
    std::ranges::transform(segment.points, level, GeoToDouble);
    if (segment.isCurve) { // three rounds of de Casteljau, whose outer points are the new controls
        for (size_t round = 1; round <= 3; ++round) {
            for (size_t i = 0; i + round <= 3; ++i)
                level[i] = between(level[i], level[i + 1]);
            before.points[round] = Truncate(level[0]);
            segment.points[3 - round] = Truncate(level[3 - round]);
        }
    } else {
        before.points[3] = segment.points[0] = Truncate(between(level[0], level[3]));
    }
    return before;
}

// Where a segment from `start` to `end` of a piece is cut at `place`: without a length, halfway.
double FindCut(double place, double start, double end)
{
    return end > start ? std::clamp((place - start) / (end - start), 0.0, 1.0) : 0.5;
}

uint32_t CountPoints(const PATHPIECE& piece)
{
    uint32_t count = 0;
    for (const PATHSEGMENT& segment : piece)
        count += segment.GetStep();
    return count;
}

// One piece has come to its end before the other. What is left of that has no length, or stands
// beside a piece that has none: the ended one stays where it is.
void AppendRest(std::span<const PATHSEGMENT> rest, CPolyCurveShape& out, CPolyCurveShape& ended)
{
    if (rest.empty()) return;
    const POINT end = ended.GetPoint(ended.GetPointCount() - 1);
    SetLastFlag(ended, POINT_PLAIN);
    for (const PATHSEGMENT& segment : rest) {
        Append(out, segment);
        Append(ended, {{end, end, end, end}, segment.isCurve, segment.endFlag, 0});
    }
}

} // namespace

PATHPIECE BlendReadPiece(const CPolyCurveShape& path, uint32_t from, uint32_t to)
{
    PATHPIECE piece;
    POINTBUF flat;
    double length = 0;
    for (uint32_t i = from; i < to;) {
        const bool isCurve = (path.GetPointFlags(i + 1) & POINT_SEGMENT_MASK) == POINT_BEZIER &&
                             to - i >= PATHSEGMENT::kCubic; // a piece of a cubic is straight
        const uint32_t next = i + (isCurve ? PATHSEGMENT::kCubic : 1);
        const auto points = path.GetPoints().subspan(i, next - i + 1);
        PATHSEGMENT segment{{points.front(), points[1], points[points.size() - 2], points.back()},
                            isCurve,
                            path.GetPointFlags(next),
                            0};
        if (isCurve) {
            flat.points.clear();
            GeoFlattenBezier(flat, points, PATHSEGMENT::kCubic, false, false, 1);
            length += MeasurePolyline(flat.points);
        } else {
            segment.endFlag &= ~POINT_SEGMENT_MASK;
            length += MeasurePolyline(points);
        }
        segment.end = length;
        piece.push_back(segment);
        i = next;
    }
    if (length > std::numeric_limits<double>::epsilon()) {
        for (PATHSEGMENT& segment : piece)
            segment.end /= length;
    }
    return piece;
}

// Where a cut would come to lie just behind a segment's start, that start becomes the corner; but
// not twice in a row, and not where a cut has just been made.
void BlendSubdividePiece(PATHPIECE piece, uint32_t cuts, CPolyCurveShape& out)
{
    const double parts = cuts + 1.0;
    const double tolerance = 1 / std::max(4.0 * double(piece.size()), parts);
    double previous = 0;
    bool hasJustCut = true, hasSnapped = false;
    for (uint32_t i = 0, done = 0; i < piece.size();) {
        PATHSEGMENT& segment = piece[i];
        const double target = (done + 1) / parts;
        const bool isLastChance = done + 1 == cuts && i + 1 == piece.size();
        if (done == cuts || !(isLastChance || target < segment.end - tolerance)) {
            Append(out, segment);
            previous = segment.end;
            hasJustCut = hasSnapped = false;
            ++i;
            continue;
        }
        const double reference = isLastChance ? segment.end : previous;
        hasSnapped = !hasJustCut && !hasSnapped && target < reference + tolerance;
        hasJustCut = !hasSnapped;
        if (hasSnapped) {
            SetLastFlag(out, POINT_PLAIN);
        } else {
            const double t = FindCut(target, previous, segment.end);
            Append(out, CutOff(segment, t, POINT_PLAIN));
        }
        previous = target;
        ++done;
    }
}

// Segments that end at about the same length are a pair. Of others the longer one is cut where the
// shorter one ends.
void BlendAlignPieces(PATHPIECE a, CPolyCurveShape& outA, PATHPIECE b, CPolyCurveShape& outB)
{
    const double tolerance = 0.25 / double(std::min(a.size(), b.size()));
    uint32_t leftA = CountPoints(a), leftB = CountPoints(b);
    double previous = 0;
    size_t i = 0, k = 0;
    while (i < a.size() && k < b.size()) {
        PATHSEGMENT &fromA = a[i], &fromB = b[k];
        if (fromA.isCurve != fromB.isCurve) {
            (fromA.isCurve ? leftB : leftA) += PATHSEGMENT::kCubic - 1;
            RaiseToCubic(fromA.isCurve ? fromB : fromA);
        }
        const uint32_t step = fromA.GetStep();
        const bool endsAlone = leftA != leftB && step >= std::min(leftA, leftB);
        const double endA = fromA.end, endB = fromB.end;
        if (std::abs(endA - endB) <= tolerance && !endsAlone) {
            Append(outA, fromA);
            Append(outB, fromB);
            previous = std::min(endA, endB);
            ++i, ++k;
            leftA -= step;
            leftB -= step;
        } else if (endB >= endA) {
            Append(outA, fromA);
            Append(outB, CutOff(fromB, FindCut(endA, previous, endB), POINT_ROUND_NODE));
            previous = endA;
            ++i;
            leftA -= step;
        } else {
            Append(outA, CutOff(fromA, FindCut(endB, previous, endA), POINT_ROUND_NODE));
            Append(outB, fromB);
            previous = endB;
            ++k;
            leftB -= step;
        }
    }
    AppendRest(std::span(a).subspan(i), outA, outB);
    AppendRest(std::span(b).subspan(k), outB, outA);
}
