#include "engine/text/text_bar.h"

#include "engine/device/output_device.h"
#include "engine/render_context.h"
#include "engine/styles/stroked_line.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"

#include <array>

namespace
{

// Thin bars that slant have no pixels inside, and others may fall between the pixels where a
// metafile is played small. Lines always show.
bool NeedsLine(const CRenderContext& context)
{
    const COutputDevice* const device = context.GetDevice();
    if (!(context.outputFlags & OUTPUT_ON) || !device || context.IsRecordingPath() ||
        context.HasMeshes() || !context.fill->IsPlain() || !context.line->IsNone()) {
        return false;
    }
    ANGLE10 angle;
    return device->info.kind == DEVKIND_METAFILE ||
           XformClassifyEx(context.GetModelToDevice(), angle) > XFORM_SCALE_TRANSLATION;
}

} // namespace

bool GreDrawTextBar(CRenderContext& context, const RECT& bar, bool isVertical)
{
    if (!NeedsLine(context)) return context.DrawRect(bar);
    const SIZE extent = GeoRectExtent(bar);
    const int32_t thickness = isVertical ? extent.cx : extent.cy;
    CStrokedLine line;
    line.SetFill(*context.fill);
    line.penSize = {thickness, thickness};
    line.options = CAP_FLAT | CStrokedLine::kScalesWithObject;
    const POINT middle = GeoRectCentre(bar);
    const std::array ends{isVertical ? POINT{middle.x, bar.top} : POINT{bar.left, middle.y},
                          isVertical ? POINT{middle.x, bar.bottom} : POINT{bar.right, middle.y}};
    const StyleGuard<CLineStyle> guard(context.line, &line);
    return context.DrawPolyline(ends, false);
}
