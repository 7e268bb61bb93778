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

namespace
{

constexpr uint32_t kCubic = 3;
constexpr uint32_t kMostDrawnSegments = 28; // of one call
constexpr uint32_t kStoredSplineParameter = 3;
constexpr uint32_t kReachesBothEnds = 0; // the spline mode of a whole curve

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
            GeoFlattenSpline(shape, piece.points, false, kReachesBothEnds);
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

CPolyCurveShape::RUN CPolyCurveShape::FindDrawnRun(uint32_t first) const
{
    const uint32_t last = GetPointCount() - 1;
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

bool CPolyCurveShape::DrawRun(CRenderContext& context, const RUN& run, bool isClosed) const
{
    auto part = GetPoints().subspan(run.first, run.last - run.first + 1);
    switch (run.kind) {
    case RunKind::Bezier:
        return context.DrawBezier(part, isClosed, kCubic);
    case RunKind::Smooth:
        return context.DrawCurve(part, isClosed, kReachesBothEnds);
    case RunKind::BSpline:
        if (part[part.size() - 1] == part[part.size() - 2]) {
            part = part.first(part.size() - 1);
        } else if (part[0] == part[1]) {
            part = part.subspan(1);
        }
        return context.DrawBSpline(part, isClosed, kStoredSplineParameter, kReachesBothEnds);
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
        const RUN run = FindDrawnRun(i);
        if (!isRecording && run.last < last) {
            const uint32_t mode = PATH_OWN_FIGURES | (isClosed ? PATH_FILLED : 0u);
            isRecording = context.BeginPath(mode, false) != 0;
            isClosed = false; // the path closes itself
        }
        isDrawn = DrawRun(context, run, isClosed);
        i = run.last;
    }
    return isRecording ? context.EndPath(false) : isDrawn;
}
