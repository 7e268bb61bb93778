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

constexpr uint32_t kSmallestWholeRing = 8; // smaller closed curves are drawn across their seam

enum SPLINEMODE : uint32_t { REACHES_BOTH_ENDS = 0, BORROWED_END = 1, BORROWED_START = 2 };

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
            GeoFlattenSpline(shape, piece.points, false, REACHES_BOTH_ENDS);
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
    RunKind kind = RunKind::Straight;
    if (IsBSpline(first) || (IsBSpline(first + 1) && flags[first] == POINT_PLAIN)) {
        kind = RunKind::BSpline;
    } else if (IsSmooth(first + 1) || (IsSmooth(first) && !(flags[first + 1] & POINT_BEZIER))) {
        kind = RunKind::Smooth;
    } else if (IsBezier(first + 1)) {
        if (first + kCubic > last) return {RunKind::Straight, first, last}; // a piece of a cubic
        kind = RunKind::Bezier;
    }
    return {kind, first, EndOfRun(kind, first, last, kMostDrawnSegments)};
}

// Up to two of the curve's own points on either side of what is drawn give its ends the right
// direction. A node of another kind stays with the run that it ends.
uint32_t CPolyCurveShape::BorrowNeighbours(RUN& run) const
{
    constexpr uint32_t kMostBorrowed = 2;
    const bool isBSpline = run.kind == RunKind::BSpline;
    const auto isOwn = [&](uint32_t i) { return isBSpline ? IsBSpline(i) : IsSmooth(i); };
    const uint32_t end = GetPointCount() - 1;
    uint32_t mode = REACHES_BOTH_ENDS, steps = 0;

    for (; steps < kMostBorrowed && run.first > 0; ++steps) {
        if (flags[run.first] != (isBSpline ? POINT_BSPLINE : POINT_SMOOTH)) break;
        --run.first;
    }
    const bool isNode = flags[run.first] != POINT_PLAIN;
    if (isBSpline && isNode && !IsBSpline(run.first)) {
        ++run.first;
    } else if (steps == kMostBorrowed) {
        mode |= BORROWED_START;
    } else if (!isBSpline && isNode && run.first > 0) {
        ++run.first;
    }

    for (steps = 0; steps < kMostBorrowed && run.last < end && isOwn(run.last); ++steps)
        ++run.last;
    if (run.last < end && isOwn(run.last)) mode |= BORROWED_END;
    return mode;
}

bool CPolyCurveShape::DrawRun(CRenderContext& context, const RUN& run, uint32_t splineMode,
                              bool isClosed) const
{
    auto part = GetPoints().subspan(run.first, run.last - run.first + 1);
    switch (run.kind) {
    case RunKind::Bezier:
        return context.DrawBezier(part, isClosed, kCubic);
    case RunKind::Smooth:
        return context.DrawCurve(part, isClosed, splineMode);
    case RunKind::BSpline:
        if (part.size() > 1 && part[part.size() - 1] == part[part.size() - 2]) {
            part = part.first(part.size() - 1);
        } else if (part.size() > 1 && part[0] == part[1]) {
            part = part.subspan(1);
        }
        return context.DrawBSpline(part, isClosed, kStoredSplineParameter, splineMode);
    default:
        return context.DrawPolyline(part, isClosed);
    }
}

// Whether a piece of a closed curve reaches the place where the whole one closes.
bool CPolyCurveShape::CrossesSeam(const RUN& run, uint32_t rangeFirst) const
{
    const uint32_t count = GetPointCount();
    if (run.kind != RunKind::BSpline || !HasClosingFlag() || count < 4) return false;
    if (run.first > 0 && run.last < count - 1) return false;
    const bool isWhole = run.first == 0 && run.last == count - 1;
    if (isWhole && (rangeFirst == 0 || count >= kSmallestWholeRing)) return false;
    for (uint32_t i = 1; i < count - 1; ++i) {
        if (!IsBSpline(i)) return false;
    }
    return true;
}

// The points beyond the seam are borrowed from the curve's other end.
bool CPolyCurveShape::DrawAcrossSeam(CRenderContext& context, const RUN& run) const
{
    constexpr uint32_t kBorrowed = 3;
    const uint32_t seam = GetPointCount() - 1; // the same point as the first
    const auto all = GetPoints();
    std::vector<POINT> drawn;
    const auto add = [&](std::span<const POINT> part) {
        drawn.insert(drawn.end(), part.begin(), part.end());
    };
    if (run.first == 0) {
        add(all.subspan(seam - kBorrowed, kBorrowed));
        add(all.first(std::min(run.last + 1, seam)));
    } else {
        add(all.subspan(run.first, seam - run.first));
        add(all.first(kBorrowed));
    }
    return context.DrawBSpline(drawn, false, kStoredSplineParameter, BORROWED_START | BORROWED_END);
}

bool CPolyCurveShape::RenderRange(CRenderContext& context, uint32_t first, uint32_t count) const
{
    if (count == 0) return true;
    const uint32_t last = first + count - 1;
    const bool isPart = count < GetPointCount();
    const ValueGuard<uint32_t> ends(context.outputFlags, context.outputFlags | OUTPUT_LINE_ENDS);
    bool isClosed = !isPart && HasClosingFlag(), isRecording = false, isDrawn = true;
    for (uint32_t i = first; i < last;) {
        RUN run = FindDrawnRun(i, last);
        const bool isCurve = run.kind == RunKind::BSpline || run.kind == RunKind::Smooth;
        const uint32_t splineMode = isCurve ? BorrowNeighbours(run) : REACHES_BOTH_ENDS;
        if (isPart && CrossesSeam(run, first)) return DrawAcrossSeam(context, run);
        if (!isRecording && !isPart && run.last < last) {
            const uint32_t mode = PATH_OWN_FIGURES | (isClosed ? PATH_FILLED : 0u);
            isRecording = context.BeginPath(mode, false) != 0;
            isClosed = false; // the path closes itself
        }
        isDrawn = DrawRun(context, run, splineMode, isClosed);
        i = run.last;
    }
    return isRecording ? context.EndPath(false) : isDrawn;
}
