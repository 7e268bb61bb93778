#include "import/metafile/metafile_converter.h"

#include "geometry/points/rectangles.h"
#include "import/metafile/metafile_reader.h"
#include "import/node_converter.h"
#include "model/symbols/group_symbol.h"
#include "raster/pixel_reader.h"

#include <algorithm>

namespace
{

// Whether the mask blackens what lies below the icon's colours, and nothing else. The icon has its
// own clear pixels then.
bool TakeMask(const IMPNODE& mask, IMPNODE& icon)
{
    constexpr BGR black{0, 0, 0}, white{255, 255, 255};
    const bool liesOver = icon.rasterOperation == SRCINVERT || icon.rasterOperation == SRCPAINT;
    const auto isPlain = [](const IMPNODE& node) {
        return node.type == NODE_BITMAP && node.image.HasPlainPixels() && !node.image.IsMask();
    };
    const auto [left, top, right, bottom] = icon.box;
    const int32_t across = mask.box.left - left, down = mask.box.top - top;
    if (mask.rasterOperation != SRCAND || !liesOver || !isPlain(mask) || !isPlain(icon) ||
        mask.bounds != icon.bounds ||
        mask.box != RECT{left + across, top + down, right + across, bottom + down})
        return false;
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

// Icons are two images, one upon the other: a mask and the colours in it.
void JoinMasks(std::vector<IMPNODE>& nodes)
{
    for (size_t i = 0; i < nodes.size(); ++i) {
        JoinMasks(nodes[i].children);
        if (i > 0 && TakeMask(nodes[i - 1], nodes[i])) nodes[i - 1].image = {};
    }
}

} // namespace

CSymbolRef ImpConvertMetafile(HMETAFILE metafile, SIZE extents, SIZE size, bool inPieces)
{
    constexpr double kSize = 480.0 / 2540; // objects come as if a unit were 1/480 inch
    std::vector<LOGFONTA> fonts;
    std::vector<IMPNODE> nodes;
    if (!ImpReadMetafile(metafile, extents, size, fonts, nodes)) return {};
    if (inPieces) JoinMasks(nodes);
    OLDERTABLES tables;
    for (const LOGFONTA& font : fonts) {
        const char* const face = font.lfFaceName;
        tables.fonts.push_back(
            {{face, std::find(face, face + sizeof font.lfFaceName, 0)}, font.lfCharSet, true});
    }
    const auto group = MakeRef<CGroupSymbol>();
    CNodeConverter(tables).ConvertAll(nodes, group->children);
    group->Scale({0, 0}, kSize, kSize);
    return group;
}
