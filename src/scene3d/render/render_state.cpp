#include "scene3d/render/render_state.h"

#include "engine/render_context.h"
#include "engine/styles/stroked_line.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "scene3d/render/scene_colour.h"

S3DRENDERSTATE::S3DRENDERSTATE(const S3DPLACE& root, const CS3dSceneRoot& camera,
                               const S3DLIGHTS& lights, CRenderContext& context,
                               const S3DVIEWPORT& viewport, S3DRENDERMODE mode)
    : place(root), camera(camera), lights(lights), context(context), viewport(viewport), mode(mode),
      clip(context.GetVisiblePixels()),
      contextColour(S3dFromColorValue(context.fill ? context.fill->GetColor1() : GreWhite))
{
}

double S3dWeighLine(const CRenderContext& context, const PIXELBOX& clip,
                    std::span<const POINT> points)
{
    constexpr double kThinPixel = 2, kWidePixel = 0.1, kElementAtCorner = 500;
    const CLineStyle& line = *context.line;
    if (line.IsNone()) return 0;
    double width = 0; // of a pen of several pixels
    if (line.IsWide()) {
        const std::unique_ptr<CLineStyle> fitted = line.FitToDevice(context, nullptr);
        const CLineStyle& drawn = fitted ? *fitted : line;
        if (drawn.kind == LINE_STROKED) {
            const SIZE pen = static_cast<const CStrokedLine&>(drawn).penSize;
            width = std::max(pen.cx, pen.cy);
        }
    }
    const double corners = kElementAtCorner * double(points.size()) * line.GetDrawWeight();
    std::vector<POINT> places(points.begin(), points.end());
    CoordMapModelToDevice(context, places);
    const PIXELBOX reach =
        GeoWidenRect(GeoPixelsUnder(GeoPointsBounds(places)), GeoTruncate(width / 2));
    PIXELBOX shown;
    if (!GeoIntersectRect(reach, clip, shown)) return corners;
    const SIZE size = GeoCountPixels(shown);
    const double length = std::max(size.cx, size.cy);
    if (width == 0) return corners + length * kThinPixel;
    return corners + std::min(length * width, double(size.cx) * size.cy) * kWidePixel;
}
