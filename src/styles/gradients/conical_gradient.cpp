// A fan of wedges around the centre, under the clip of the shapes.
#include "styles/gradients/conical_gradient.h"

#include "geometry/points/fixed_angles.h"
#include "geometry/points/rectangles.h"
#include "styles/gradients/gradient_definition.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr uint32_t CountColors(int32_t bandWidth)
{
    return bandWidth < 5 ? 128 : bandWidth < 13 ? 64 : 32;
}

} // namespace

CConicalGradientRenderer::CConicalGradientRenderer(CRenderContext& context,
                                                   const GRADIENTDEF& definition,
                                                   const GRADIENTAREA& area)
    : CGradientRenderer(context, area, 0), centre(GradientDefGetCentre(definition, area.bounds)),
      startAngle((4500 - definition.angle % 3600) % 3600),
      colors(GradientDefColorRamp(definition, CountColors(area.bandWidth)))
{
}

// As many wedges as colours: each side shows every second one.
bool CConicalGradientRenderer::Render()
{
    const RECT& box = area.bounds;
    double reach = 0; // twice as far as needed, so that rounded corners hardly turn the edges
    for (const POINT corner : {POINT{box.left, box.top}, POINT{box.right, box.top},
                               POINT{box.left, box.bottom}, POINT{box.right, box.bottom}})
        reach = std::max(reach, 2.0 * GeoPointDistance(centre, corner));
    const size_t count = colors.size();
    const auto findCorner = [&](size_t wedge) {
        const double angle =
            startAngle * M_PI / 1800 + (double(wedge) - 0.5) * 2 * M_PI / double(count);
        return POINT{GeoRound(centre.x + reach * std::cos(angle)),
                     GeoRound(centre.y + reach * std::sin(angle))};
    };
    for (size_t i = 0; i < count; ++i) {
        const POINT wedge[] = {centre, findCorner(i), findCorner(i + 1)};
        const size_t color = std::min(2 * std::min(i, count - i), count - 1);
        if (!DrawBand(wedge, colors[color], i)) return false;
    }
    return true;
}
