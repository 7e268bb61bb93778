/*
 * Compares two bitmap nodes that are drawn one after the other, and turns them into one image with
 * a mask of one bit for each pixel. The raster operations and the places must fit before any pixel
 * is read. The icon is changed only after the last test, so that it stays as it was where the
 * answer is false.
 */
#include "import/metafile/icon_mask.h"

#include "geometry/points/rectangles.h"
#include "raster/pixel_reader.h"

bool ImpTakeMask(const IMPNODE& mask, IMPNODE& icon)
{
    const bool isWhitened = mask.rasterOperation == SRCPAINT && icon.rasterOperation == SRCAND;
    const bool isBlackened = mask.rasterOperation == SRCAND && (icon.rasterOperation == SRCINVERT ||
                                                                icon.rasterOperation == SRCPAINT);
    constexpr uint8_t kHalf = 128;
    constexpr int64_t kMostShades = 4; // a quarter of the pixels
    const BGR black{0, 0, 0}, white{255, 255, 255};
    // SRCPAINT with white whitens and with black does nothing; SRCAND is the reverse. Where the
    // mask left a pixel untouched, the icon's pixel must have the prepared colour, since that
    // changes nothing under the icon's own operation.
    const BGR prepared = isWhitened ? white : black, untouched = isWhitened ? black : white;
    const auto isPlain = [](const IMPNODE& node) {
        return node.type == NODE_BITMAP && node.image.HasPlainPixels() && !node.image.IsMask();
    };
    if ((!isWhitened && !isBlackened) || !isPlain(mask) || !isPlain(icon) ||
        mask.bounds != icon.bounds)
        return false;
    const auto [left, top, right, bottom] = icon.box; // both inside their images
    const int32_t across = mask.box.left - left, down = mask.box.top - top;
    if (mask.box != RECT{left + across, top + down, right + across, bottom + down}) return false;
    const CPixelReader masks(mask.image), colors(icon.image);
    CRaster shown = RasterMake(icon.image.width, icon.image.height, 1);
    int64_t shades = 0;
    for (POINT at{0, top}; at.y <= bottom; ++at.y) {
        for (at.x = left; at.x <= right; ++at.x) {
            const BGR kept = masks.Read({at.x + across, at.y + down});
            const bool isShade = isWhitened && kept != prepared && kept != untouched;
            shades += isShade;
            if (kept == prepared || (isShade && kept.g >= kHalf)) {
                // The leftmost pixel has the highest bit: column 10 is 0x20 in byte 1.
                shown.Row(at.y)[at.x / 8] |= uint8_t(0x80 >> at.x % 8);
            } else if (!isShade && (kept != untouched || colors.Read(at) != prepared)) {
                return false;
            }
        }
    }
    // Photographs have some along their edges, and soft shadows are nothing else.
    if (kMostShades * shades > (int64_t{right} - left + 1) * (bottom - top + 1)) return false;
    RasterSetMaskRows(icon.image, shown);
    // The mask now tells what shows, so the colours no longer need a prepared ground.
    icon.rasterOperation = SRCCOPY;
    return true;
}
