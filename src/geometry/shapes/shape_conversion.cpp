// One table of cases for each target; what paths do differently stands beside it.
#include "geometry/shapes/shape_conversion.h"

#include "geometry/curves/arc_outlines.h"
#include "geometry/curves/bezier_flattening.h"
#include "geometry/curves/box_outlines.h"
#include "geometry/curves/curve_conversion.h"
#include "geometry/curves/spline_through_points.h"
#include "geometry/points/point_buffer.h"

#include <utility>

namespace
{

// Inner control points that sit on the ends of their segment say only that it is straight.
void SpreadStraightSegments(std::span<POINT> points)
{
    // Neighbouring segments share an end, so i is the last point of a segment and moves by three.
    // Points after the last complete segment are left alone.
    for (size_t i = 3; i < points.size(); i += 3) {
        POINT* p = &points[i - 3];
        if ((p[1] == p[0] && (p[2] == p[0] || p[2] == p[3])) || (p[1] == p[3] && p[2] == p[3]))
            GeoStraightenSegment(p);
    }
}

// Conversions write to a buffer of their own while they read the shape, and only then replace its
// points. The degree is left to the caller.
void SetConverted(SHAPEREC& shape, SHAPEKIND kind, POINTBUF& converted)
{
    shape.points = std::move(converted.points);
    shape.kind = kind;
}

ARCREC ArcOf(const SHAPEREC& shape)
{
    return {shape.box, shape.arcStart, shape.arcEnd, shape.closed, shape.clockwise, shape.pie};
}

} // namespace

// Beziers up to degree 3, or with a degree above kHighestDegree, keep their points as cubics,
// apart from straight segments. Degrees between are reduced, and other kinds are converted by
// ShapeAppendBezier. On false the shape is unchanged, since kind, points and degree are set only
// after success.
bool ShapeToBezier(SHAPEREC& shape)
{
    if (shape.kind == SHAPE_BEZIER && (shape.degree <= 3 || shape.degree > kHighestDegree)) {
        SpreadStraightSegments(shape.points);
    } else {
        POINTBUF outline;
        // The count passed is that of the control points of one segment: degree 4 has 5.
        if (shape.kind == SHAPE_BEZIER)
            GeoReduceBezierRun(outline, shape.points, shape.degree + 1);
        else if (!ShapeAppendBezier(shape, outline))
            return false;
        SetConverted(shape, SHAPE_BEZIER, outline);
    }
    shape.degree = 3;
    return true;
}

bool ShapeFlatten(SHAPEREC& shape, bool uniform, bool raw)
{
    // Polylines keep their points, whatever uniform and raw say.
    if (shape.kind == SHAPE_POLYLINE) return true;
    POINTBUF outline;
    if (!ShapeAppendPolyline(shape, outline, uniform, raw)) return false;
    SetConverted(shape, SHAPE_POLYLINE, outline);
    return true;
}

bool ShapeFlattenBezier(SHAPEREC& shape, uint32_t tolerance, bool uniform, bool raw)
{
    if (shape.kind != SHAPE_BEZIER) return false;
    POINTBUF outline;
    // The caller's tolerance counts here, where ShapeFlatten always uses 1.
    GeoFlattenBezier(outline, shape.points, int32_t(shape.degree), uniform, raw, tolerance);
    SetConverted(shape, SHAPE_POLYLINE, outline);
    return true;
}

bool ShapeNormalize(SHAPEREC& shape)
{
    switch (shape.kind) {
    case SHAPE_ARC:
    case SHAPE_ELLIPSE:
    case SHAPE_ROUNDRECT:
        return ShapeToBezier(shape);
    case SHAPE_RECT:
        return ShapeFlatten(shape);
    default:
        // Kinds up to SHAPE_ROUNDRECT that are not boxes have their points already and stay
        // unchanged. This rests on the order of the kinds: one numbered higher answers false.
        return shape.kind <= SHAPE_ROUNDRECT;
    }
}

// Uniform matters only to arcs, Beziers, smooth curves and ellipses, raw only to Beziers and
// splines; the other kinds ignore both. An unknown kind answers false and leaves the buffer
// untouched.
bool ShapeAppendPolyline(const SHAPEREC& shape, POINTBUF& out, bool uniform, bool raw)
{
    switch (shape.kind) {
    case SHAPE_ARC:
        GeoFlattenArc(out, ArcOf(shape), uniform);
        return true;
    case SHAPE_BEZIER:
        GeoFlattenBezier(out, shape.points, int32_t(shape.degree), uniform, raw, 1);
        return true;
    case SHAPE_CURVE:
        GeoFlattenSmoothCurve(out, shape.points, uniform, shape.splineMode);
        return true;
    case SHAPE_ELLIPSE:
        GeoFlattenEllipse(out, shape.box, uniform);
        return true;
    case SHAPE_POLYLINE:
        GeoPointBufAppend(out, shape.points);
        return true;
    case SHAPE_BSPLINE:
        GeoFlattenSpline(out, shape.points, raw, shape.splineMode);
        return true;
    case SHAPE_RECT:
        GeoRectPolyline(out, shape.box);
        return true;
    case SHAPE_ROUNDRECT:
        GeoFlattenRoundRect(out, shape.box, shape.corner);
        return true;
    default:
        return false;
    }
}

bool ShapeAppendBezier(const SHAPEREC& shape, POINTBUF& out)
{
    switch (shape.kind) {
    case SHAPE_ARC:
        GeoArcBezier(out, ArcOf(shape));
        return true;
    case SHAPE_BEZIER:
        // Only the points are handed over, not their degree. ShapeToBezier therefore deals with
        // Beziers itself and does not come here with them.
        GeoPointBufAppend(out, shape.points);
        return true;
    case SHAPE_CURVE:
        GeoSmoothCurveBezier(out, shape.points);
        return true;
    case SHAPE_ELLIPSE:
        GeoEllipseBezier(out, shape.box);
        return true;
    case SHAPE_POLYLINE:
        GeoPolylineBezier(out, shape.points);
        return true;
    case SHAPE_BSPLINE:
        GeoBSplineBezier(out, shape.points, shape.closed);
        return true;
    case SHAPE_RECT:
        GeoRectBezier(out, shape.box);
        return true;
    case SHAPE_ROUNDRECT:
        GeoRoundRectBezier(out, shape.box, shape.corner.x, shape.corner.y);
        return true;
    default:
        return false;
    }
}

bool ShapeAppendFlattened(const SHAPEREC& shape, POINTBUF& out, uint32_t tolerance)
{
    const auto flatten = [&](std::span<const POINT> points, int32_t degree) {
        // Zero is a marker and not a tolerance, so it must not reach GeoFlattenBezier.
        if (tolerance == kPixelTolerance) return GeoFlattenForPixels(out, points, degree);
        GeoFlattenBezier(out, points, degree, false, false, tolerance);
    };
    switch (shape.kind) {
    case SHAPE_BEZIER:
        flatten(shape.points, int32_t(shape.degree));
        return true;
    case SHAPE_CURVE: {
        // The cubics go into a buffer of their own, so that out receives just the polyline. The
        // detour lets the tolerance apply, which GeoFlattenSmoothCurve does not take.
        POINTBUF curve;
        GeoSmoothCurveBezier(curve, shape.points);
        flatten(curve.points, 3);
        return true;
    }
    case SHAPE_BSPLINE:
        // A fixed mode of 0 stands in place of the shape's splineMode, which ShapeAppendPolyline
        // would use.
        GeoFlattenSpline(out, shape.points, false, 0);
        return true;
    default:
        // Arcs, ellipses, boxes and polylines do not use the tolerance; unknown kinds get their
        // false from here.
        return ShapeAppendPolyline(shape, out);
    }
}
