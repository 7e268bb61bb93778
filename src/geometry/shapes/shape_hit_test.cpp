// A shape is hit when the rectangles of its area, or the pixel runs of its outline, touch the
// rectangle that is asked for.
#include "geometry/shapes/shape_hit_test.h"

#include "geometry/points/point_buffer.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_record.h"

#include <algorithm>

namespace
{
bool Touches(const RECT& a, const RECT& b)
{
    RECT common;
    return GeoIntersectRect(a, b, common);
}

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
    return ShapeHitTestRect(shape, ShapeHitRect(point, tolerance), mode, winding);
}

bool ShapeHitTestRect(SHAPEREC& shape, const RECT& rect, uint32_t mode, bool winding)
{
    if (mode != SHAPEHIT_BOUNDS) ShapeFlatten(shape);
    RECT bounds = kEmptyRect;
    ShapeGetBounds(shape, bounds);
    if (!Touches(bounds, rect)) return false;
    const POINTLIST* outline = &shape;
    return ShapePolygonsHitRect({outline, 1}, rect, mode, winding);
}

bool ShapePolygonsHitRect(POLYVIEW polygons, const RECT& rect, uint32_t mode, bool winding)
{
    const auto missesRect = [&](const RECT& covered) { return !Touches(covered, rect); };
    const auto missesRun = [&](int32_t first, int32_t last, int32_t fixed, bool vertical) {
        const auto [low, high] = std::minmax(first, last);
        return missesRect(vertical ? RECT{fixed, low, fixed, high} : RECT{low, fixed, high, fixed});
    };
    switch (mode) {
    case SHAPEHIT_BOUNDS:
        return true;
    case SHAPEHIT_AREA:
        return !GeoPolyListScanRects(polygons, missesRect, winding, false);
    case SHAPEHIT_OUTLINE:
        return !GeoPolyListWalkRuns(polygons, missesRun);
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
