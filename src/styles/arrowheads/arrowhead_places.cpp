#include "styles/arrowheads/arrowhead_places.h"

#include "engine/render_context.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"

#include <algorithm>
#include <cmath>

namespace
{

// How much longer a line in that direction is on the page.
double GetStretch(const LINEARMATRIX& toPage, ANGLE10 direction)
{
    DPOINT way{double(GeoCos(direction)), double(GeoSin(direction))};
    XformTransformDVectors(toPage, {&way, 1});
    return std::hypot(way.x, way.y) / kFixedOne;
}

} // namespace

// Lines that grow across their direction alone stay as short as they are.
double ArrowheadGetScale(const CRenderContext& context, ANGLE10 direction)
{
    const LINEARMATRIX& toPage = context.GetStackComposite();
    return std::min(std::sqrt(std::abs(XformGetDeterminant(toPage))),
                    GetStretch(toPage, direction));
}

ARROWPLACE ArrowheadFindPlace(const CRenderContext& context, POINT end, ANGLE10 direction,
                              double headLength)
{
    constexpr double kShortest = 100; // of which whole units tell the direction
    double way = kFixedOne;
    if (context.HasMeshes()) {
        const double stretch = GetStretch(context.GetStackComposite(), direction);
        way = std::max(stretch > 0 ? headLength / stretch : 0, kShortest);
    }
    const auto behind = [&](int32_t place, int32_t part) {
        return GeoTruncate(place - part * way / kFixedOne);
    };
    POINT points[] = {end, {behind(end.x, GeoCos(direction)), behind(end.y, GeoSin(direction))}};
    CoordMapModelToPage(context, points);
    return {points[0], GeoDirection(points[1], points[0])};
}
