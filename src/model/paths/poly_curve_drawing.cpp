// A path cut into runs of one kind each: for the engine's outlines as one record, and for drawing
// with one call for each run, inside a recorded path when there are several. The two cut slightly
// differently: a drawn curve leaves out a node that belongs to the run before it.
#include "model/paths/poly_curve_shape.h"

#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/curves/bezier_flattening.h"
#include "geometry/curves/box_outlines.h"
#include "geometry/curves/curve_conversion.h"
#include "geometry/curves/spline_through_points.h"
#include "geometry/points/point_buffer.h"
#include "geometry/shapes/shape_record.h"

#include <algorithm>

namespace
{

constexpr uint32_t kCubic = 3;
constexpr uint32_t kMostDrawnSegments = 28; // of one call
constexpr uint32_t kStoredSplineParameter = 3;
constexpr uint32_t kLargeRing = 8; // points, of which the last repeats the first

enum SPLINEMODE : uint32_t { SPLINE_WHOLE = 0, SPLINE_ENDS_EARLY = 1, SPLINE_BEGINS_LATE = 2 };

} // namespace

// The last point of a run whose kind is known. The first cubic of a Bezier run is there.
uint32_t CPolyCurveShape::EndOfRun(RunKind kind, uint32_t first, uint32_t last,
                                   uint32_t mostSegments) const
{
    uint32_t end = first + 1;
    switch (kind) {
    case RunKind::BSpline:
        while (end < last && IsBSpline(end))
            ++end;
        return end;
    case RunKind::Smooth:
        while (end < last && IsSmooth(end))
            ++end;
        return end;
    case RunKind::Bezier:
        end = first + kCubic;
        for (uint32_t segments = 1;
             segments < mostSegments && end + kCubic <= last && IsBezier(end + 1); ++segments) {
            end += kCubic;
        }
        return end;
    default:
        while (end < last && !(flags[end + 1] & POINT_SEGMENT_MASK) && !IsBSpline(end + 1))
            ++end;
        return end;
    }
}

// ---- as one engine record ----

CPolyCurveShape::RUN CPolyCurveShape::FindOutlineRun(uint32_t first) const
{
    const uint32_t last = GetPointCount() - 1;
    RunKind kind = RunKind::Straight;
    if (IsBSpline(first) || IsBSpline(first + 1)) {
        kind = RunKind::BSpline;
    } else if (IsBezier(first + 1)) {
        if (first + kCubic > last) return {RunKind::Straight, first, last}; // a piece of a cubic
        kind = RunKind::Bezier;
    } else if (IsSmooth(first + 1)) {
        kind = RunKind::Smooth;
    }
    return {kind, first, EndOfRun(kind, first, last, UINT32_MAX)};
}

bool CPolyCurveShape::AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t tolerance) const
{
    if (points.points.empty()) return false;
    const uint32_t last = GetPointCount() - 1;
    const bool isClosed = HasClosingFlag();
    SHAPEREC shape =
        ShapeInitPoints(asBeziers ? SHAPE_BEZIER : SHAPE_POLYLINE, {}, isClosed, kCubic);
    std::vector<POINT>& outline = shape.points;
    POINTBUF piece;
    for (uint32_t i = 0; i < last;) {
        const RUN run = FindOutlineRun(i);
        const auto part = GetPoints().subspan(run.first, run.last - run.first + 1);
        piece.points.clear();
        if (run.kind == RunKind::Smooth) {
            GeoSmoothCurveBezier(piece, part);
        } else if (run.kind == RunKind::Bezier || !asBeziers) {
            GeoPointBufAppend(piece, part);
        } else if (run.kind == RunKind::BSpline) {
            GeoBSplineBezier(piece, part, false); // a ring closes by itself
        } else {
            GeoPolylineBezier(piece, part);
        }

        if (asBeziers) { // neighbours share their joint
            const auto rest = std::span(piece.points).subspan(outline.empty() ? 0 : 1);
            outline.insert(outline.end(), rest.begin(), rest.end());
        } else if (run.kind == RunKind::Straight) {
            GeoPointBufAppend(shape, piece.points);
        } else if (run.kind == RunKind::BSpline) {
            GeoFlattenSpline(shape, piece.points, false, SPLINE_WHOLE);
        } else {
            GeoFlattenBezier(shape, piece.points, kCubic, false, false, tolerance);
        }
        i = run.last;
    }
    if (outline.empty()) return false;
    if (isClosed && !(outline.back() == outline.front())) outline.push_back(outline.front());
    list.shapes.push_back(std::move(shape));
    return true;
}

// ---- as drawing calls ----

CPolyCurveShape::RUN CPolyCurveShape::FindDrawnRun(uint32_t first, uint32_t last) const
{
    const bool isPlain = flags[first] == POINT_PLAIN;
    RunKind kind = RunKind::Straight;
    if (IsBSpline(first) || (IsBSpline(first + 1) && isPlain)) {
        kind = RunKind::BSpline;
    } else if (IsSmooth(first + 1) || (IsSmooth(first) && !(flags[first + 1] & POINT_BEZIER))) {
        // Within a path, a smooth curve begins behind the node of another kind.
        if (first > 0 && !isPlain && !IsSmooth(first)) return {kind, first, first + 1};
        kind = RunKind::Smooth;
    } else if (IsBezier(first + 1)) {
        if (first + kCubic > last) return {RunKind::Straight, first, last}; // a piece of a cubic
        kind = RunKind::Bezier;
    }
    return {kind, first, EndOfRun(kind, first, last, kMostDrawnSegments)};
}

bool CPolyCurveShape::DrawRun(CRenderContext& context, const RUN& run, bool isClosed,
                              uint32_t splineMode) const
{
    auto part = GetPoints().subspan(run.first, run.last - run.first + 1);
    switch (run.kind) {
    case RunKind::Bezier:
        return context.DrawBezier(part, isClosed, kCubic);
    case RunKind::Smooth:
        return context.DrawCurve(part, isClosed, splineMode);
    case RunKind::BSpline:
        if (part[part.size() - 1] == part[part.size() - 2]) {
            part = part.first(part.size() - 1);
        } else if (part[0] == part[1]) {
            part = part.subspan(1);
        }
        return context.DrawBSpline(part, isClosed, kStoredSplineParameter, splineMode);
    default:
        return context.DrawPolyline(part, isClosed);
    }
}

bool CPolyCurveShape::Render(CRenderContext& context, uint32_t)
{
    if (points.points.empty()) return true;
    const uint32_t last = GetPointCount() - 1;
    const ValueGuard<uint32_t> ends(context.outputFlags, context.outputFlags | OUTPUT_LINE_ENDS);
    bool isClosed = HasClosingFlag(), isRecording = false, isDrawn = true;
    for (uint32_t i = 0; i < last;) {
        const RUN run = FindDrawnRun(i, last);
        if (!isRecording && run.last < last) {
            const uint32_t mode = PATH_OWN_FIGURES | (isClosed ? PATH_FILLED : 0u);
            isRecording = context.BeginPath(mode, false) != 0;
            isClosed = false; // the path closes itself
        }
        isDrawn = DrawRun(context, run, isClosed, SPLINE_WHOLE);
        i = run.last;
    }
    return isRecording ? context.EndPath(false) : isDrawn;
}

// ---- a part of the path ----

// Up to two points beyond each end of a curve tell where it comes from and where it goes. Answers
// its SPLINEMODE.
uint32_t CPolyCurveShape::BorrowNeighbours(RUN& run) const
{
    constexpr uint32_t kMostBorrowed = 2;
    const bool isSpline = run.kind == RunKind::BSpline;
    if (!isSpline && run.kind != RunKind::Smooth) return SPLINE_WHOLE;
    const auto isOwn = [&](uint32_t i) { return isSpline ? IsBSpline(i) : IsSmooth(i); };

    uint32_t mode = SPLINE_WHOLE;
    const uint32_t begin = run.first, end = run.last;
    while (run.first > 0 && begin - run.first < kMostBorrowed && isOwn(run.first))
        --run.first;
    if ((run.first > 0 || isSpline) && !isOwn(run.first) && flags[run.first]) {
        ++run.first; // the node isn't the curve's
    } else if (begin - run.first == kMostBorrowed) {
        mode |= SPLINE_BEGINS_LATE;
    }
    const uint32_t last = GetPointCount() - 1;
    while (run.last < last && run.last - end < kMostBorrowed && isOwn(run.last))
        ++run.last;
    if (run.last < last && isOwn(run.last)) mode |= SPLINE_ENDS_EARLY;
    return mode;
}

bool CPolyCurveShape::IsSplineRing() const
{
    const uint32_t last = GetPointCount() - 1;
    for (uint32_t i = 1; i < last; ++i)
        if (!IsBSpline(i)) return false;
    return HasClosingFlag() && last > 2;
}

// The part of a ring that touches its joint goes on beyond it. The last point repeats the first.
std::vector<POINT> CPolyCurveShape::UnrollRing(const RUN& run) const
{
    constexpr size_t kBorrowed = 3;
    const auto ring = GetPoints().first(GetPointCount() - 1);
    const bool isStart = run.first == 0;
    const auto before = isStart ? ring.last(kBorrowed) : ring.subspan(run.first);
    const auto behind =
        ring.first(isStart ? std::min<size_t>(run.last + 1, ring.size()) : kBorrowed);
    std::vector<POINT> unrolled(before.begin(), before.end());
    unrolled.insert(unrolled.end(), behind.begin(), behind.end());
    return unrolled;
}

bool CPolyCurveShape::RenderRange(CRenderContext& context, uint32_t first, uint32_t count)
{
    const uint32_t pointCount = GetPointCount();
    if (count == pointCount) return Render(context, 0);
    const ValueGuard<uint32_t> ends(context.outputFlags, context.outputFlags | OUTPUT_LINE_ENDS);
    bool isDrawn = true;
    for (uint32_t i = first; i + 1 < first + count;) {
        RUN run = FindDrawnRun(i, first + count - 1);
        const uint32_t mode = BorrowNeighbours(run);
        const bool atStart = run.first == 0, atEnd = run.last == pointCount - 1;
        // One that is whole already is drawn from its joint.
        const bool isWhole = atStart && atEnd && (first == 0 || pointCount >= kLargeRing);
        if (run.kind == RunKind::BSpline && (atStart || atEnd) && !isWhole && IsSplineRing()) {
            return context.DrawBSpline(UnrollRing(run), false, kStoredSplineParameter,
                                       SPLINE_BEGINS_LATE | SPLINE_ENDS_EARLY);
        }
        isDrawn = DrawRun(context, run, false, mode);
        i = run.last;
    }
    return isDrawn;
}
