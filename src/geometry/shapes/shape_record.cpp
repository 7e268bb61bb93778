// Making, measuring, transforming and storing one shape. Boxes and arcs stay what they are as long
// as the transform keeps their axes; otherwise they turn into points first.
#include "geometry/shapes/shape_record.h"

#include "geometry/curves/bezier_flattening.h"
#include "geometry/points/point_buffer.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/curve_bounds.h"
#include "geometry/shapes/line_ends.h"
#include "geometry/shapes/radial_figures.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "geometry/transforms/transform_stack.h"
#include "storage/stream/document_stream.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace
{

uint32_t RoundRectKind(POINT corner)
{
    return corner.x == 0 || corner.y == 0 ? SHAPE_RECT : SHAPE_ROUNDRECT;
}

// The points may be the shape's own: they are copied before the old ones go.
void SetPoints(SHAPEREC& shape, uint32_t kind, std::span<const POINT> points, bool closed)
{
    shape.points = std::vector<POINT>(points.begin(), points.end());
    shape.kind = kind;
    shape.closed = closed;
}

void SetBox(SHAPEREC& shape, uint32_t kind, const RECT& box)
{
    shape.points.clear();
    shape.kind = kind;
    shape.closed = true;
    shape.box = box;
}

} // namespace

SHAPEREC ShapeInitArc(const ARCREC& arc)
{
    SHAPEREC shape;
    ShapeSetArc(shape, arc);
    return shape;
}

SHAPEREC ShapeInitPoints(SHAPEKIND kind, std::span<const POINT> points, bool closed,
                         uint32_t degree, uint32_t splineMode)
{
    SHAPEREC shape;
    SetPoints(shape, kind, points, closed);
    shape.degree = degree;
    shape.splineMode = splineMode;
    return shape;
}

SHAPEREC ShapeInitBox(SHAPEKIND kind, const RECT& box)
{
    SHAPEREC shape;
    SetBox(shape, kind, box);
    return shape;
}

SHAPEREC ShapeInitSpline(SHAPEKIND kind, std::span<const POINT> points, bool closed,
                         uint32_t splineParameter, uint32_t splineMode)
{
    SHAPEREC shape = ShapeInitPoints(kind, points, closed, 2, splineMode);
    shape.splineParameter = splineParameter;
    return shape;
}

SHAPEREC ShapeInitRoundRect(const RECT& box, POINT corner)
{
    SHAPEREC shape;
    ShapeSetRoundRect(shape, box, corner);
    return shape;
}

void ShapeSetArc(SHAPEREC& shape, const ARCREC& arc)
{
    SetBox(shape, SHAPE_ARC, arc.box);
    shape.arcStart = arc.start;
    shape.arcEnd = arc.end;
    shape.closed = arc.closed;
    shape.clockwise = arc.clockwise;
    shape.pie = arc.pie;
}

void ShapeSetBezier(SHAPEREC& shape, std::span<const POINT> points, bool closed, uint32_t degree)
{
    SetPoints(shape, SHAPE_BEZIER, points, closed);
    shape.degree = degree;
}

void ShapeSetCurve(SHAPEREC& shape, std::span<const POINT> points, bool closed, uint32_t splineMode)
{
    SetPoints(shape, SHAPE_CURVE, points, closed);
    shape.splineMode = splineMode;
}

void ShapeSetEllipse(SHAPEREC& shape, const RECT& box)
{
    SetBox(shape, SHAPE_ELLIPSE, box);
}

void ShapeSetPolyline(SHAPEREC& shape, std::span<const POINT> points, bool closed)
{
    SetPoints(shape, SHAPE_POLYLINE, points, closed);
}

void ShapeSetSpline(SHAPEREC& shape, std::span<const POINT> points, bool closed,
                    uint32_t splineParameter, uint32_t splineMode)
{
    POINTBUF merged;
    GeoPointBufAppendMerged(merged, points);
    shape.points = std::move(merged.points);
    shape.kind = SHAPE_BSPLINE;
    shape.closed = closed;
    shape.degree = 2;
    shape.splineParameter = splineParameter;
    shape.splineMode = splineMode;
}

void ShapeSetRect(SHAPEREC& shape, const RECT& box)
{
    SetBox(shape, SHAPE_RECT, box);
}

void ShapeSetRoundRect(SHAPEREC& shape, const RECT& box, POINT corner)
{
    SetBox(shape, RoundRectKind(corner), box);
    shape.corner = corner;
}

bool ShapeSetRotatedPoints(SHAPEREC& shape, std::span<const POINT> pattern, POINT centre,
                           uint32_t copies, bool smooth)
{
    POINTBUF figure;
    const bool hasPoints = GeoRotatedPoints(figure, pattern, centre, copies);
    shape.points = std::move(figure.points);
    shape.kind = smooth ? SHAPE_BSPLINE : SHAPE_POLYLINE;
    shape.closed = true;
    shape.splineMode = 0;
    return hasPoints;
}

void ShapeSetRegularPolygon(SHAPEREC& shape, POINT centre, POINT corner, uint32_t corners,
                            bool around)
{
    SetPoints(shape, SHAPE_POLYLINE, {}, true);
    GeoRegularPolygon(shape, centre, corner, corners, around);
}

void ShapeSetStar(SHAPEREC& shape, POINT centre, POINT corner, uint32_t corners,
                  int32_t innerRadius)
{
    SetPoints(shape, SHAPE_POLYLINE, {}, true);
    GeoStarPoints(shape, centre, corner, corners, innerRadius);
}

void ShapeGetBounds(const SHAPEREC& shape, RECT& bounds)
{
    POINTBUF outline;
    switch (shape.kind) {
    case SHAPE_BEZIER:
        if (shape.points.size() >= 4) {
            GeoUnionRect(bounds, GeoBezierRunBounds(shape.points), bounds);
            return;
        }
        GeoFlattenBezier(outline, shape.points, 3, false, false, 1);
        break;
    case SHAPE_BSPLINE:
        GeoUnionRect(bounds, GeoBSplineBounds(shape.points), bounds);
        return;
    case SHAPE_ARC:
    case SHAPE_CURVE:
        ShapeAppendFlattened(shape, outline, 1);
        break;
    default:
        ShapeGetCoarseBounds(shape, bounds);
        return;
    }
    GeoBoundsAddPoints(bounds, outline.points);
}

void ShapeGetCoarseBounds(const SHAPEREC& shape, RECT& bounds)
{
    switch (shape.kind) {
    case SHAPE_ARC:
    case SHAPE_ELLIPSE:
    case SHAPE_RECT:
    case SHAPE_ROUNDRECT:
        GeoUnionRect(bounds, shape.box, bounds);
        break;
    case SHAPE_BEZIER:
    case SHAPE_CURVE:
    case SHAPE_POLYLINE:
    case SHAPE_BSPLINE:
        GeoBoundsAddPoints(bounds, shape.points);
        break;
    }
}

LINEENDS ShapeGetLineEnds(const SHAPEREC& shape)
{
    if (shape.closed) return {};
    switch (shape.kind) {
    case SHAPE_ARC:
        return GeoArcEnds(shape.box, shape.arcStart, shape.arcEnd, shape.clockwise);
    case SHAPE_BEZIER:
    case SHAPE_CURVE:
        return GeoBezierEnds(shape.points);
    case SHAPE_POLYLINE:
        return GeoPolylineEnds(shape.points);
    case SHAPE_BSPLINE:
        return GeoBSplineEnds(shape.points);
    case SHAPE_RECT:
        return GeoRectEnds(shape.box);
    case SHAPE_ROUNDRECT:
        return GeoRoundRectEnds(shape.box, shape.corner.x, shape.corner.y);
    default:
        return {};
    }
}

// ---- transforms ----
namespace
{

// The sines of half and quarter turns are slightly off. Without that boxes stay boxes, and level
// lines level.
AFFINEMATRIX StraightenTurn(AFFINEMATRIX matrix)
{
    constexpr double kOff = 1e-9; // beside the largest term: shows on no device
    double* const terms[] = {&matrix.a, &matrix.b, &matrix.c, &matrix.d};
    double largest = 0;
    for (const double* term : terms)
        largest = std::max(largest, std::abs(*term));
    const auto isOff = [&](double term) { return std::abs(term) <= largest * kOff; };
    if (isOff(matrix.b) && isOff(matrix.c)) matrix.b = matrix.c = 0;
    if (isOff(matrix.a) && isOff(matrix.d)) matrix.a = matrix.d = 0;
    return matrix;
}

// By a quarter turn, also of what is mirrored.
bool SwapsAxes(const AFFINEMATRIX& matrix)
{
    return matrix.a == 0 && matrix.d == 0;
}

bool StaysUpright(const AFFINEMATRIX& matrix)
{
    return XformClassify(matrix) != XFORM_GENERAL || SwapsAxes(matrix);
}

bool IsMirrored(const AFFINEMATRIX& matrix)
{
    return matrix.a * matrix.d < matrix.b * matrix.c;
}

// Twice the area between the centre and the ends: positive for the shorter way round, 0 for arcs
// whose ends lie on one ray, which are whole ellipses.
double GetTurn(const SHAPEREC& arc)
{
    const POINT centre = GeoRectCentre(arc.box);
    const double sx = double(arc.arcStart.x) - centre.x, sy = double(arc.arcStart.y) - centre.y;
    const double ex = double(arc.arcEnd.x) - centre.x, ey = double(arc.arcEnd.y) - centre.y;
    return arc.clockwise ? ey * sx - sy * ex : sy * ex - ey * sx;
}

// An arc that has shrunk to a unit or less becomes a line, or a box that is a single point.
void CollapseArc(SHAPEREC& shape)
{
    const POINT start = shape.arcStart, end = shape.arcEnd;
    if (start == end) {
        shape.box = {start.x, end.y, start.x, end.y};
        return;
    }
    shape.points.clear();
    const POINT line[] = {start, end};
    GeoPointBufAppendMerged(shape, line);
    if (shape.pie) GeoPointBufAppendMerged(shape, GeoRectCentre(shape.box));
    if (shape.closed) GeoPointBufAppendMerged(shape, start);
    shape.kind = SHAPE_POLYLINE;
    shape.pie = false;
}

// Whether the matrix turns this circle into another one.
bool KeepsCircle(const SHAPEREC& shape, const AFFINEMATRIX& matrix)
{
    constexpr double kNearly = 0.001; // boxes are whole numbers
    if (shape.kind != SHAPE_ELLIPSE && shape.kind != SHAPE_ARC) return false;
    const double width = std::abs(double(shape.box.right) - shape.box.left);
    const double height = std::abs(double(shape.box.bottom) - shape.box.top);
    const double sign = IsMirrored(matrix) ? -1 : 1;
    const double off = kNearly * (std::abs(matrix.a) + std::abs(matrix.b));
    return std::abs(width - height) <= kNearly * width &&
           std::abs(matrix.a - sign * matrix.d) <= off &&
           std::abs(matrix.b + sign * matrix.c) <= off;
}

// Of round figures the middle and the size are rounded, not each edge: so circles stay round, and
// equal ones look equal wherever they lie. They are circles, or the matrix leaves them upright.
void TransformRoundBox(const AFFINEMATRIX& matrix, RECT& box)
{
    // Equal figures may differ by a unit, as their edges are whole numbers, and where units are as
    // long as pixels, in their last digits.
    const double unit = std::hypot(matrix.a, matrix.b);
    const double half = 0.5 + (unit < 0.125 ? unit : 1e-6);
    const double width = double(box.right) - box.left, height = double(box.bottom) - box.top;
    DPOINT middle{box.left + width / 2, box.top + height / 2};
    XformTransformDPoints(matrix, {&middle, 1});
    const auto place = [half](double middle, double exactSize, int32_t& first, int32_t& last) {
        const double size = std::floor(exactSize + half);
        const double start = std::floor(middle - size / 2 + half);
        first = GeoTruncate(start);
        last = GeoTruncate(start + size);
    };
    place(middle.x, std::hypot(matrix.a * width, matrix.c * height), box.left, box.right);
    place(middle.y, std::hypot(matrix.b * width, matrix.d * height), box.top, box.bottom);
}

DPOINT GetMiddle(const RECT& box)
{
    return {(double(box.left) + box.right) / 2, (double(box.top) + box.bottom) / 2};
}

// Whether it is a quarter or a half of an upright ellipse, which mostly leads from one level or
// upright line to another. Its ends lie on the ellipse.
bool JoinsLines(const SHAPEREC& arc)
{
    const DPOINT middle = GetMiddle(arc.box);
    const auto isOnAxis = [middle](POINT end) {
        return std::abs(end.x - middle.x) < 1 || std::abs(end.y - middle.y) < 1;
    };
    const double threeQuarters = (middle.x - arc.box.left) * (arc.box.top - middle.y);
    return !arc.closed && !arc.pie && arc.arcStart != arc.arcEnd && isOnAxis(arc.arcStart) &&
           isOnAxis(arc.arcEnd) && GetTurn(arc) > threeQuarters / 2;
}

// The ends of arcs become whole numbers. Along flat ellipses that leads them far astray.
bool IsFlat(const RECT& box)
{
    constexpr double kFlat = 4; // times as wide as high, or as high as wide
    const auto [shorter, longer] =
        std::minmax({double(box.right) - box.left, double(box.bottom) - box.top});
    return longer > kFlat * shorter;
}

// Flat, and a unit high or wide: there the ends of a half would meet, and make a whole of it.
bool IsThread(const RECT& box)
{
    const SIZE extent = GeoRectExtent(box);
    return IsFlat(box) && std::min(extent.cx, extent.cy) <= 1;
}

// The matrix leaves the axes upright, or the arc is one of a circle. The ends of slices follow the
// middle, so that level sides stay level. Other arcs end where lines do that go on there.
void TransformArc(SHAPEREC& shape, const AFFINEMATRIX& matrix)
{
    constexpr double kHalf = 0.51; // devices round the centre up, and ends may be half a unit off
    const bool canCollapse = GetTurn(shape) > 0;
    GeoSnapArcEnds(shape.box, shape.arcStart, shape.arcEnd); // rounding would turn rays from afar
    const bool joinsLines = JoinsLines(shape);
    RECT box = shape.box;
    if (StaysUpright(matrix) && joinsLines) {
        XformTransformRect(matrix, box);
    } else {
        TransformRoundBox(matrix, box);
    }
    const bool staysArc = joinsLines || shape.closed || shape.pie;
    if (staysArc ? IsThread(box) : IsFlat(shape.box)) {
        ShapeNormalize(shape);
        return XformTransformPoints(matrix, shape.points);
    }
    POINT points[] = {shape.arcStart, shape.arcEnd};
    const DPOINT before = GetMiddle(std::exchange(shape.box, box));
    const DPOINT middle = GetMiddle(shape.box);
    const auto follow = [&](POINT end) {
        const double x = end.x - before.x, y = end.y - before.y;
        return POINT{GeoTruncate(std::floor(middle.x + matrix.a * x + matrix.c * y + kHalf)),
                     GeoTruncate(std::floor(middle.y + matrix.b * x + matrix.d * y + kHalf))};
    };
    if (shape.pie) {
        std::ranges::transform(points, points, follow);
    } else {
        XformTransformPoints(matrix, points);
    }
    shape.clockwise ^= IsMirrored(matrix);
    shape.arcStart = points[0];
    shape.arcEnd = points[1];

    const int64_t dx = int64_t(points[1].x) - points[0].x, dy = int64_t(points[1].y) - points[0].y;
    if (!canCollapse || std::abs(dx) > 1 || std::abs(dy) > 1) return;
    // The arcs and slices beside a thin one end exactly where it does as long as it stays one.
    // Devices take the centre half a unit aside: what turns less than this might become a whole
    // ellipse there, and so might the ends of flat ones.
    constexpr double kClearTurn = 1;
    const bool isAstray = !shape.pie && IsFlat(shape.box);
    if (isAstray || GetTurn(shape) <= kClearTurn) CollapseArc(shape);
}

} // namespace

void ShapeTransform(SHAPEREC& shape, const AFFINEMATRIX& given)
{
    const bool mayTurn = given.b != 0 || given.c != 0;
    const AFFINEMATRIX matrix = mayTurn ? StraightenTurn(given) : given;
    const bool hasBox = shape.kind == SHAPE_ARC || shape.kind == SHAPE_ELLIPSE ||
                        shape.kind == SHAPE_RECT || shape.kind == SHAPE_ROUNDRECT;
    if (mayTurn && hasBox) {
        if (!StaysUpright(matrix) && !KeepsCircle(shape, matrix)) ShapeNormalize(shape);
    }

    switch (shape.kind) {
    case SHAPE_BEZIER:
    case SHAPE_CURVE:
    case SHAPE_POLYLINE:
    case SHAPE_BSPLINE:
        XformTransformPoints(matrix, shape.points);
        break;
    case SHAPE_ELLIPSE:
        if (XformClassify(matrix) != XFORM_IDENTITY) TransformRoundBox(matrix, shape.box);
        break;
    case SHAPE_RECT:
        XformTransformRect(matrix, shape.box);
        break;
    case SHAPE_ROUNDRECT:
        XformTransformRect(matrix, shape.box);
        XformTransformVectors(matrix, {&shape.corner, 1});
        shape.corner = {GeoSaturate(std::abs(int64_t(shape.corner.x))),
                        GeoSaturate(std::abs(int64_t(shape.corner.y)))};
        shape.kind = RoundRectKind(shape.corner);
        break;
    case SHAPE_ARC:
        TransformArc(shape, matrix);
        break;
    }
}

void ShapeTransformByEntry(SHAPEREC& shape, const XFORMENTRY& entry, bool refit)
{
    ShapeTransform(shape, entry);
    if (entry.meshes.meshes.empty()) return;
    MeshListApplyToShape(entry.meshes, shape, AFFINEMATRIX(), refit);
    ShapeTransform(shape, XformEntryGetAfter(entry));
}

// ---- stored form ----
//  0  six 16-bit numbers: kind, closed, spline mode, degree, spline parameter, pie
// 12  box
// 28  corner size
// 36  arc start, arc end
// 52  points: a 16-bit count, then x and y of each
namespace
{

struct STOREDSHAPE {
    uint16_t kind, closed, splineMode, degree, splineParameter, pie;
    RECT box;
    POINT corner, arcStart, arcEnd;
};
static_assert(sizeof(STOREDSHAPE) == 52);

} // namespace

uint32_t ShapeStreamSize(const SHAPEREC& shape)
{
    return uint32_t(sizeof(STOREDSHAPE)) + GeoPointListStreamSize(shape);
}

bool ShapeRead(SHAPEREC& shape, CDocStream& stream)
{
    STOREDSHAPE stored;
    shape.points.clear();
    if (!stream.ReadValue(stored) || !GeoPointListRead(shape, stream)) return false;
    shape.kind = stored.kind;
    shape.closed = stored.closed != 0;
    shape.splineMode = stored.splineMode;
    shape.degree = stored.degree;
    shape.splineParameter = stored.splineParameter;
    shape.pie = stored.pie != 0;
    shape.box = stored.box;
    shape.corner = stored.corner;
    shape.arcStart = stored.arcStart;
    shape.arcEnd = stored.arcEnd;
    return true;
}

bool ShapeWrite(const SHAPEREC& shape, CDocStream& stream)
{
    const STOREDSHAPE stored{uint16_t(shape.kind),
                             shape.closed,
                             uint16_t(shape.splineMode),
                             uint16_t(shape.degree),
                             uint16_t(shape.splineParameter),
                             shape.pie,
                             shape.box,
                             shape.corner,
                             shape.arcStart,
                             shape.arcEnd};
    if (shape.points.size() > UINT16_MAX) return false; // before a byte is written
    return stream.WriteValue(stored) && GeoPointListWrite(shape, stream);
}
