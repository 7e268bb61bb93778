/*
 * Picks the rectangle a fill is laid out in: the context's own shape bounds if model space is
 * asked for and they aren't empty, else the bounds of the device shapes mapped back through an
 * inverted matrix.
 */
#include "engine/styles/fill_area.h"

#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/transforms/affine_matrix.h"

FILLAREA StyleFindFillArea(const CRenderContext& context, const SHAPELIST& shapes,
                           bool isInModelSpace)
{
    FILLAREA area{isInModelSpace ? context.GetShapeBounds() : kEmptyRect, false};
    if (!GeoRectIsEmpty(area.box)) return area;
    area.isOnPage = !isInModelSpace || context.HasMeshes();
    // A copy, since the caller's shapes must stay in device coordinates.
    SHAPELIST back = shapes;
    ShapeListTransform(
        back, XformInvert(area.isOnPage ? context.GetPageToDevice() : context.GetModelToDevice()));
    ShapeListGetBounds(back, area.box);
    return area;
}
