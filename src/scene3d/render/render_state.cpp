/*
 * Sets up the state of a walk, and weighs what a fill or a line costs on the context's device, in
 * the nanoseconds of the work budget. The weight of a line builds on that of a fill: S3dWeighLine
 * charges for the corners, finds what the pen covers within the clip, and has S3dWeighFill price
 * the pixels of a wide pen. Both ask whether the device is a metafile, which is charged for
 * records or corners rather than for painted pixels.
 */
#include "scene3d/render/render_state.h"

#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/stroked_line.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "scene3d/render/scene_colour.h"

namespace
{

bool IsMetafile(const CRenderContext& context)
{
    const COutputDevice* const device = context.GetDevice();
    return device && device->info.kind == DEVKIND_METAFILE;
}

} // namespace

S3DRENDERSTATE::S3DRENDERSTATE(const S3DPLACE& root, const CS3dSceneRoot& camera,
                               const S3DLIGHTS& lights, CRenderContext& context,
                               const S3DVIEWPORT& viewport, S3DRENDERMODE mode)
    : place(root), camera(camera), lights(lights), context(context), viewport(viewport), mode(mode),
      clip(context.GetVisiblePixels()),
      contextColour(S3dFromColorValue(context.fill ? context.fill->GetColor1() : GreWhite)),
      widestLine(context.line.Get())
{
    constexpr double kForPixel = 150; // large pictures may take longer
    if (IsMetafile(context)) return;  // it has as many pixels as coordinates, and paints none
    const SIZE size = GeoCountPixels(clip);
    // A clip of 1000 by 1000 pixels adds 150 million to the 2e9 that each budget starts with. The
    // constant is a double and comes first, so that the product can't overflow an integer.
    budget.work += kForPixel * size.cx * size.cy;
}

double S3dGetPixelsOfUnit(const CRenderContext& context)
{
    const AFFINEMATRIX& toDevice = context.GetModelToDevice();
    // The determinant; its absolute value, because a mirroring matrix has a negative one. Scales
    // of 2 and 3 give 6.
    return std::abs(toDevice.a * toDevice.d - toDevice.b * toDevice.c);
}

int32_t S3dGetPenSize(const CLineStyle& line)
{
    if (line.kind != LINE_STROKED) return 0;
    const SIZE pen = static_cast<const CStrokedLine&>(line).penSize;
    return std::max(pen.cx, pen.cy);
}

double S3dWeighFill(const CRenderContext& context, const CFillStyle& fill, double pixels,
                    double rows)
{
    constexpr double kPlainPixel = 0.1, kHatchedPixel = 0.5, kElaboratePixel = 3, kFace = 5000;
    // Metafiles take a plain face as one record. Others are clipped row by row, in bands of colour.
    constexpr double kPlainRecord = 1000, kBand = 10, kMostBands = 300;
    const bool isMetafile = IsMetafile(context);
    if (fill.IsNone()) return 0;
    if (fill.IsPlain()) return isMetafile ? kPlainRecord : kPlainPixel * pixels;
    const double times = double(fill.GetDrawWeight()) / kElaborateFill; // a hatch has many lines
    // Grows with the square of the rows up to 300, then in proportion: at full weight 100 rows
    // cost 100,000, and 400 rows cost 10 * 300 * 400 = 1,200,000.
    if (isMetafile) return kBand * std::min(rows, kMostBands) * rows * times;
    return kFace + (fill.kind == FILL_HATCH ? kHatchedPixel : kElaboratePixel) * pixels * times;
}

double S3dWeighLine(const CRenderContext& context, const PIXELBOX& clip,
                    std::span<const POINT> points)
{
    constexpr double kThinCorner = 100, kThinPixel = 2, kWideCorner = 500;
    constexpr double kWidePixel = 3; // as many of a face: what a pen covers has a long outline
    const CLineStyle& line = *context.line;
    if (line.IsNone()) return 0;
    // The root turns the factor of areas into one of lengths: with 4 pixels in a square unit, a
    // pen of 10 units is 20 pixels wide.
    const double width = S3dGetPenSize(line) * std::sqrt(S3dGetPixelsOfUnit(context));
    std::vector<POINT> places(points.begin(), points.end());
    CoordMapModelToDevice(context, places);
    const RECT reach = GeoWidenRect(GeoPointsBounds(places), GeoTruncate(width / 2));
    const bool isWide = width > 1;
    const double corners = double(points.size()) * (isWide ? kWideCorner : kThinCorner);
    PIXELBOX shown;
    if (!GeoIntersectRect(GeoPixelsUnder(reach), clip, shown)) return corners;
    const SIZE size = GeoCountPixels(shown);
    const double length = std::max(size.cx, size.cy), area = double(size.cx) * size.cy;
    if (!isWide) return corners + (IsMetafile(context) ? 0 : length * kThinPixel);
    // What isn't plain is painted in the whole box, through a clip.
    const CFillStyle& fill = line.GetFill() ? *line.GetFill() : *GreBlackFill;
    // The longer side of the box stands for the length of the line. In a box of 200 by 50, a pen
    // 20 wide covers 4000 pixels, and never more than the 10,000 of the box.
    const double pixels = fill.IsPlain() ? std::min(length * width, area) : area;
    return corners + S3dWeighFill(context, fill, kWidePixel * pixels, size.cy);
}
