#include "import/metafile/icon_mask.h"

#include "geometry/points/rectangles.h"
#include "raster/pixel_reader.h"

bool ImpTakeMask(const IMPNODE& mask, IMPNODE& icon)
{
    constexpr BGR black{0, 0, 0}, white{255, 255, 255};
    const bool liesOver = icon.rasterOperation == SRCINVERT || icon.rasterOperation == SRCPAINT;
    const auto isPlain = [](const IMPNODE& node) {
        return node.type == NODE_BITMAP && node.image.HasPlainPixels() && !node.image.IsMask();
    };
    if (mask.rasterOperation != SRCAND || !liesOver || !isPlain(mask) || !isPlain(icon) ||
        mask.bounds != icon.bounds)
        return false;
    const auto [left, top, right, bottom] = icon.box; // both inside their images
    const int32_t across = mask.box.left - left, down = mask.box.top - top;
    if (mask.box != RECT{left + across, top + down, right + across, bottom + down}) return false;
    const CPixelReader masks(mask.image), colors(icon.image);
    CRaster shown = RasterMake(icon.image.width, icon.image.height, 1);
    for (POINT at{0, top}; at.y <= bottom; ++at.y) {
        for (at.x = left; at.x <= right; ++at.x) {
            const BGR kept = masks.Read({at.x + across, at.y + down});
            if (kept == black) {
                shown.Row(at.y)[at.x / 8] |= uint8_t(0x80 >> at.x % 8);
            } else if (kept != white || colors.Read(at) != black) {
                return false;
            }
        }
    }
    RasterSetMaskRows(icon.image, shown);
    icon.rasterOperation = SRCCOPY;
    return true;
}
