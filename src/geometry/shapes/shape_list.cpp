// Operations on one shape, for all of a list; its polygons; and its stored form.
#include "geometry/shapes/shape_list.h"

#include "geometry/curves/curve_fitting.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/polygon_list.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_hit_test.h"
#include "geometry/shapes/shape_record.h"
#include "storage/stream/document_stream.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace
{

// The polygons of the shapes up to the first that can't be converted.
POLYLIST PolygonsOf(const SHAPELIST& list)
{
    POLYLIST polygons;
    ShapeListToPolygons(list, polygons);
    return polygons;
}

} // namespace

SHAPELIST ShapeListInitSingle(SHAPEREC shape)
{
    // The parameter is a copy of its own, so its points can be moved on; a caller that moves a
    // shape in pays for no copy of them.
    SHAPELIST list;
    list.shapes.push_back(std::move(shape));
    return list;
}

void ShapeListTakeAll(SHAPELIST& list, SHAPELIST& other)
{
    std::move(other.shapes.begin(), other.shapes.end(), std::back_inserter(list.shapes));
    // Moving leaves emptied shapes behind, so they are dropped here; otherwise `other` would keep
    // its old count.
    other.shapes.clear();
}

bool ShapeListIsFillable(const SHAPELIST& list)
{
    // Two open lines count as fillable, a single open one does not, and neither does an empty
    // list.
    return list.shapes.size() > 1 || (list.shapes.size() == 1 && list.shapes[0].closed);
}

bool ShapeListHasNoStraight(const SHAPELIST& list)
{
    // True for an empty list as well.
    return std::none_of(list.shapes.begin(), list.shapes.end(), [](const SHAPEREC& shape) {
        return shape.kind == SHAPE_POLYLINE || shape.kind == SHAPE_RECT;
    });
}

void ShapeListGetBounds(const SHAPELIST& list, RECT& bounds)
{
    // An empty list leaves `bounds` as it came in.
    for (const SHAPEREC& shape : list.shapes)
        ShapeGetBounds(shape, bounds);
}

void ShapeListGetCoarseBounds(const SHAPELIST& list, RECT& bounds)
{
    for (const SHAPEREC& shape : list.shapes)
        ShapeGetCoarseBounds(shape, bounds);
}

LINEENDS ShapeListGetLineEnds(const SHAPELIST& list)
{
    const auto open = std::find_if(list.shapes.begin(), list.shapes.end(),
                                   [](const SHAPEREC& shape) { return !shape.closed; });
    return open == list.shapes.end() ? LINEENDS() : ShapeGetLineEnds(*open);
}

bool ShapeListToBezier(SHAPELIST& list)
{
    // Shapes are converted in place as the test goes along, so after false the ones before the
    // failure are already Béziers and the ones behind it are untouched. An empty list gives true.
    return std::all_of(list.shapes.begin(), list.shapes.end(), ShapeToBezier);
}

bool ShapeListFlatten(SHAPELIST& list, bool uniform, bool raw)
{
    return std::all_of(list.shapes.begin(), list.shapes.end(),
                       [=](SHAPEREC& shape) { return ShapeFlatten(shape, uniform, raw); });
}

bool ShapeListFlattenBeziers(SHAPELIST& list, uint32_t tolerance, bool uniform, bool raw)
{
    return std::all_of(list.shapes.begin(), list.shapes.end(), [=](SHAPEREC& shape) {
        return ShapeFlattenBezier(shape, tolerance, uniform, raw);
    });
}

bool ShapeListNormalize(SHAPELIST& list)
{
    return std::all_of(list.shapes.begin(), list.shapes.end(), ShapeNormalize);
}

void ShapeListTransform(SHAPELIST& list, const AFFINEMATRIX& matrix)
{
    for (SHAPEREC& shape : list.shapes)
        ShapeTransform(shape, matrix);
}

void ShapeListTransformByEntry(SHAPELIST& list, const XFORMENTRY& entry, bool refit, bool refitAll)
{
    for (SHAPEREC& shape : list.shapes)
        ShapeTransformByEntry(shape, entry, refit);
    // By now each shape has been through the matrix, the meshes and the matrix after them, so the
    // tolerance applies to final coordinates. Without meshes nothing was warped, and the points
    // stay as they are.
    if (refitAll && !entry.meshes.meshes.empty()) ShapeListRefit(list, 10, 800);
}

void ShapeListRefit(SHAPELIST& list, uint32_t mode, int32_t tolerance)
{
    for (SHAPEREC& shape : list.shapes) {
        GeoRemoveDuplicatePoints(shape.points);
        // Figures that are described by their box carry no points and keep their kind.
        if (shape.points.empty()) continue;
        shape.points = GeoFitBezier(shape.points, mode, tolerance).points;
        // The new points are control points of cubic pieces, so kind and degree have to change
        // along with them. Whether the shape is closed stays as it was.
        shape.kind = SHAPE_BEZIER;
        shape.degree = 3;
    }
}

bool ShapeListToPolygons(const SHAPELIST& list, POLYLIST& out)
{
    out.polygons.reserve(out.polygons.size() + list.shapes.size());
    for (const SHAPEREC& shape : list.shapes) {
        // A fresh buffer for each shape, since the list takes over its contents.
        POINTBUF outline;
        // Polygons appended before the failure stay in `out`; PolygonsOf relies on that.
        if (!ShapeAppendPolyline(shape, outline)) return false;
        GeoPolyListAdopt(out, std::move(outline));
    }
    return true;
}

bool ShapeListHitTest(SHAPELIST& list, POINT point, uint32_t mode, bool winding, uint32_t tolerance)
{
    // The point grows into a rectangle by the tolerance, so both kinds of hit test share one path.
    return ShapeListHitTestRect(list, GeoRectAround(point, tolerance), mode, winding);
}

bool ShapeListHitTestRect(SHAPELIST& list, const RECT& rect, uint32_t mode, bool winding)
{
    // This comes before measuring, so that the bounds and the polygons are taken from the same
    // state of the shapes.
    if (mode != SHAPEHIT_BOUNDS) ShapeListFlatten(list);
    RECT bounds = kEmptyRect;
    ShapeListGetBounds(list, bounds);
    // A cheap way out before any polygon is built.
    if (!GeoRectsTouch(bounds, rect)) return false;
    return mode == SHAPEHIT_BOUNDS ||
           ShapePolygonsHitRect(PolygonsOf(list).polygons, rect, mode, winding);
}

bool ShapeListScanPixels(const SHAPELIST& list, PixelCallback callback)
{
    // The temporary list lives until the end of the full expression, so its polygons stay valid
    // for the whole walk. The same holds for the three scans below.
    return GeoPolyListWalkPixels(PolygonsOf(list).polygons, callback);
}

bool ShapeListScanRuns(const SHAPELIST& list, RunCallback callback)
{
    return GeoPolyListWalkRuns(PolygonsOf(list).polygons, callback);
}

bool ShapeListScanRects(const SHAPELIST& list, RectCallback callback, bool winding, bool halfOpen)
{
    return GeoPolyListScanRects(PolygonsOf(list).polygons, callback, winding, halfOpen);
}

bool ShapeListScanOutlines(const SHAPELIST& list, OutlineCallback callback, bool winding,
                           bool halfOpen)
{
    return GeoPolyListScanOutlines(PolygonsOf(list).polygons, callback, winding, halfOpen);
}

// ---- stored form: a 16-bit count, then the shapes ----
uint32_t ShapeListStreamSize(const SHAPELIST& list)
{
    // Has to agree with what ShapeListWrite puts out: 2 bytes for the count, then for each shape
    // 52 bytes and its point list.
    uint32_t size = sizeof(uint16_t);
    for (const SHAPEREC& shape : list.shapes)
        size += ShapeStreamSize(shape);
    return size;
}

bool ShapeListRead(SHAPELIST& list, CDocStream& stream)
{
    uint16_t count;
    if (!stream.ReadValue(count)) return false;
    for (; count > 0; --count) {
        // The shape joins the list before it is read, so a failure leaves it there as the last
        // one. The reference holds just for this pass, as the next emplace_back may move the
        // shapes.
        SHAPEREC& shape = list.shapes.emplace_back();
        // A successful ShapeRead overwrites both values; they matter after a failure, when the
        // shape is left as a polyline without points.
        shape.kind = SHAPE_POLYLINE;
        shape.degree = 3;
        if (!ShapeRead(shape, stream)) return false;
    }
    return true;
}

bool ShapeListWrite(const SHAPELIST& list, CDocStream& stream)
{
    // The count has 16 bits: 65536 shapes would be stored as 0.
    if (list.shapes.size() > UINT16_MAX) return false; // before a byte is written
    // Nothing more is written after the first failure, but what was written before it stays in the
    // stream.
    return stream.WriteValue(uint16_t(list.shapes.size())) &&
           std::all_of(list.shapes.begin(), list.shapes.end(),
                       [&](const SHAPEREC& shape) { return ShapeWrite(shape, stream); });
}
