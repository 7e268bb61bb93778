// A shape is hit when the rectangles of its area, or the pixels of its outline, touch the rectangle
// that is asked for. Only what lies near that rectangle is looked at, however large the shape is.
#include "geometry/shapes/shape_hit_test.h"

#include "geometry/points/point_buffer.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_record.h"

#include <algorithm>

namespace
{

// A polyline is taken as it stands; a flattened copy of any other closed shape returns to its
// start.
class CPolylineView
{
public:
    explicit CPolylineView(const SHAPEREC& shape) : polygon(&shape)
    {
        if (shape.kind == SHAPE_POLYLINE) return;
        polygon = &copy;
        ShapeAppendPolyline(shape, copy);
        if (shape.closed && copy.points.size() > 2)
            GeoPointBufAppendMerged(copy, POINT(copy.points.front()));
    }
    operator POLYVIEW() const { return {polygon, 1}; }

private:
    const POINTLIST* polygon;
    POINTBUF copy;
};

} // namespace

bool ShapeHitTest(SHAPEREC& shape, POINT point, uint32_t mode, bool winding, uint32_t tolerance)
{
    return ShapeHitTestRect(shape, GeoRectAround(point, tolerance), mode, winding);
}

bool ShapeHitTestRect(SHAPEREC& shape, const RECT& rect, uint32_t mode, bool winding)
{
    if (mode != SHAPEHIT_BOUNDS) ShapeFlatten(shape);
    RECT bounds = kEmptyRect;
    ShapeGetBounds(shape, bounds);
    if (!GeoRectsTouch(bounds, rect)) return false;
    const POINTLIST* outline = &shape;
    return ShapePolygonsHitRect({outline, 1}, rect, mode, winding);
}

bool ShapePolygonsHitRect(POLYVIEW polygons, const RECT& rect, uint32_t mode, bool winding)
{
    const auto misses = [&](const PIXELBOX& covered) {
        return !GeoRectsTouch(GeoBoundsOf(covered), rect);
    };
    const auto isOnOutline = [&](const POINTLIST& polygon) {
        return std::adjacent_find(polygon.points.begin(), polygon.points.end(),
                                  [&](POINT from, POINT to) {
                                      return GeoLineTouchesRect(from, to, rect);
                                  }) != polygon.points.end();
    };
    switch (mode) {
    case SHAPEHIT_BOUNDS:
        return true;
    case SHAPEHIT_AREA: // where no edge is near, all rows are alike
        return std::any_of(polygons.begin(), polygons.end(), isOnOutline) ||
               !GeoPolyListScanRects(polygons, misses, winding, false, rect.top, rect.top) ||
               !GeoPolyListScanRects(polygons, misses, winding, false, rect.bottom, rect.bottom);
    case SHAPEHIT_OUTLINE:
        return std::any_of(polygons.begin(), polygons.end(), isOnOutline);
    default:
        return false;
    }
}

bool ShapeScanPixels(const SHAPEREC& shape, PixelCallback callback)
{
    return GeoPolyListWalkPixels(CPolylineView(shape), callback);
}

bool ShapeScanRuns(const SHAPEREC& shape, RunCallback callback)
{
    return GeoPolyListWalkRuns(CPolylineView(shape), callback);
}

bool ShapeScanRects(const SHAPEREC& shape, RectCallback callback, bool winding, bool halfOpen)
{
    return GeoPolyListScanRects(CPolylineView(shape), callback, winding, halfOpen);
}

bool ShapeScanOutlines(const SHAPEREC& shape, OutlineCallback callback, bool winding, bool halfOpen)
{
    return GeoPolyListScanOutlines(CPolylineView(shape), callback, winding, halfOpen);
}
