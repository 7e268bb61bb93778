/*
 * Translates what a node says of its line, line ends and fill into style objects of the engine.
 * The two functions that apply styles set them on the symbol at once and don't depend on each
 * other. ImpMakeTiles only answers how a tile is repeated, and its caller adds the tile and sets
 * the fill. The fill byte holds a kind in its two high bits and an index in the other six: 0x45 is
 * a colour with index 5, thus a gradient.
 */
#include "import/node_styles.h"

#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "geometry/points/rectangles.h"
#include "model/arrowheads/custom_arrowheads.h"
#include "model/symbols/symbol.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/hatches/hatch_fill.h"
#include "styles/patterns/pattern_fill.h"

#include <algorithm>

namespace
{

// Looked up with a digit of four bits, so it must keep 16 entries.
constexpr uint8_t kArrowheads[] = {0, 1, 2, 3, 4, 5, 6, 7, 9, 10, 11, 12, 13, 14, 8, 0};
constexpr uint32_t kLastDash = 4;

uint32_t GetFillRule(const IMPNODE& node)
{
    return node.flags & NODE_WINDING ? FILLRULE_WINDING : FILLRULE_ALTERNATE;
}

void ApplyLineEnds(CSymbol& symbol, uint8_t arrowheads)
{
    constexpr uint32_t kWithStyle = 8; // a figure that is always drawn in the line's own style
    // With both digits 0 the symbol's line ends stay as they are.
    if (arrowheads == 0) return;
    CCustomArrowheads ends(kArrowheads[arrowheads >> 4], kArrowheads[arrowheads & 15]);
    ends.sizeFactor = CCustomArrowheads::kFixedSizing;
    if (ends.end.type == kWithStyle) ends.end.usesLineStyle = true;
    symbol.SetLineEndStyle(&ends, 0);
}

GRADIENTDEF MakeGradient(const OLDERGRADIENT& entry, const IMPNODE& node)
{
    constexpr uint8_t kAll = 100;
    GRADIENTDEF gradient;
    // A kind past the last one becomes rectangular, and a centre past 100 becomes 100.
    gradient.type = std::min<uint32_t>(entry.kind, GRADIENT_RECTANGULAR);
    gradient.angle = entry.angle;
    gradient.centreX = std::min(entry.centreX, kAll);
    gradient.centreY = std::min(entry.centreY, kAll);
    gradient.start = ImpToColor(node.fillColor);
    gradient.end = ImpToColor(node.secondColor);
    return gradient;
}

CRaster MakePattern(uint32_t index, const IMPNODE& node, const OLDERTABLES& tables)
{
    // An image of the node's own goes first, whatever the index. Otherwise the low indexes are
    // hatches, and those from kFirstPattern on count from 0 in the table of patterns.
    if (node.image) return node.image;
    const COLORVALUE colors[] = {ImpToColor(node.fillColor), ImpToColor(node.secondColor)};
    if (index < OLDERTABLES::kFirstPattern) return RasterMakeHatch(index, colors[0], colors[1]);
    const auto& rows = tables.patterns[index - OLDERTABLES::kFirstPattern];
    // Each byte of the table is a row of eight one-bit pixels, where 0 shows fillColor and 1
    // secondColor.
    CRaster image = RasterMake(8, 8, 1, colors);
    for (size_t y = 0; y < rows.size(); ++y) {
        *image.Row(int32_t(y)) = rows[y];
    }
    return image;
}

} // namespace

void ImpApplyLineStyle(CSymbol& symbol, const IMPNODE& node, const OLDERTABLES& tables)
{
    // Done first, because lines without a stroke and hairlines return early below.
    ApplyLineEnds(symbol, node.arrowheads);
    const uint8_t dash = node.flags & NODE_DASH_MASK;
    if (dash == kNoLine) {
        symbol.SetLineStyle(GreNoLine, 0);
        return;
    }
    // Three bits can also hold 6 and 7, which take the last pattern.
    const uint32_t pattern = std::min<uint32_t>(dash, kLastDash);
    if (node.lineWidth <= 0) {
        const CSolidLine line(pattern, ImpToColor(node.lineColor));
        symbol.SetLineStyle(&line, 0);
        return;
    }
    CStrokedLine line;
    line.SetFill(CSolidFill(ImpToColor(node.lineColor), GetFillRule(node)));
    line.dashPattern = pattern;
    // The cap stays in bits 0 to 2, while the join moves from bits 4 to 6 down to bits 3 to 5:
    // 0x21 becomes 1 + 16 = 17.
    line.options = uint8_t((node.strokeStyle & 7) | (node.strokeStyle >> 4 & 7) << 3);
    if (node.isLineScaled) line.options |= CStrokedLine::kScalesWithObject;
    line.penAngle = int16_t(node.penAngle);
    const int32_t height = node.penHeight != 0 ? node.penHeight : node.lineWidth;
    line.penSize = {tables.ToUnits(node.lineWidth), tables.ToUnits(height)};
    symbol.SetLineStyle(&line, 0);
}

void ImpApplyFill(CSymbol& symbol, const IMPNODE& node, const OLDERTABLES& tables)
{
    constexpr uint32_t kLastHatch = 5;
    const uint32_t index = node.fill & ~NODEFILL_MASK;
    const auto apply = [&](CFillStyle&& fill) {
        fill.rule = GetFillRule(node);
        symbol.SetFillStyle(&fill, 0);
    };
    // Open figures have none, though they may end where they begin.
    switch (ImpIsClosedType(node.type) ? node.fill & NODEFILL_MASK : 0) {
    case NODEFILL_COLOR:
        // Each case returns once its fill is set, since whatever leaves the switch ends without a
        // fill. Index 0 means a plain colour, so entry 0 of the gradients is not used here.
        if (index == 0) return apply(CSolidFill(ImpToColor(node.fillColor)));
        return apply(CGradientFill(MakeGradient(tables.gradients[index], node)));
    case NODEFILL_PATTERN:
        return apply(CPatternFill(MakePattern(index, node, tables), 0, true, true));
    case NODEFILL_HATCH: {
        CHatchFill hatch(std::min(index, kLastHatch));
        hatch.lineColor = ImpToColor(node.fillColor);
        hatch.background = ImpToColor(node.secondColor);
        hatch.isOpaque = !node.hasGaps;
        return apply(std::move(hatch));
    }
    }
    symbol.SetFillStyle(GreNoFill, STYLEMASK_FILL & STYLEMASK_OVERRIDES); // nor the layer's
}

// ---- tiles ----

CTiledFill ImpMakeTiles(const IMPNODE& node, RECT area, const OLDERTABLES& tables)
{
    // The node must have a tile; Convert asks for tiles only if it does.
    const IMPNODE& tile = node.tile.front();
    // Reckoned in 64 bits, as two places may lie further apart than 32 bits can tell, and then
    // held to the range of int16_t. A size of 0 gives 0.
    const auto toPercent = [](int64_t way, int64_t size) {
        return int16_t(size > 0 ? std::clamp<int64_t>(way * 100 / size, INT16_MIN, INT16_MAX) : 0);
    };
    CTiledFill fill;
    fill.recolor = 0;
    fill.rule = GetFillRule(node);
    // The tiled fill can carry a colour itself. LayTiles divides the kinds in the same way and
    // keeps patterns and hatches in a symbol below, so the two must change together.
    fill.hasBackground = (node.fill & NODEFILL_MASK) == NODEFILL_COLOR;
    if (fill.hasBackground) fill.backColor = ImpToColor(node.fillColor);
    if (node.type == NODE_TILED) { // once, where it was drawn
        area.right = GeoSaturate(int64_t{area.right} + node.widthStretch);
        area.bottom = GeoSaturate(int64_t{area.bottom} + node.heightStretch);
        const POINT from = GeoRectCentre(area), to = GeoRectCentre(tables.ToUnits(tile.bounds));
        const SIZE size = GeoRectExtent(area);
        fill.layout = TILE_SINGLE;
        // From centre to centre, in percent of the area: a tile centred 50 further right in an
        // area 200 wide gets 25.
        fill.placing.offsetX = toPercent(int64_t{to.x} - from.x, size.cx);
        fill.placing.offsetY = toPercent(int64_t{to.y} - from.y, size.cy);
        return fill;
    }
    const SIZE size = GeoRectExtent(tile.bounds);
    // Finds where in a tile the object's edge falls. An edge 130 past the start of a tile 100 long
    // lies 30 into the next one, which gives -30 percent; the remainder keeps its sign, so an edge
    // 30 before the start gives 30. All four values are in the drawing's units, and a ratio needs
    // no conversion.
    const auto phase = [&](int32_t edge, int32_t origin, int32_t inside, int32_t length) {
        const int64_t way = int64_t{edge} - origin - inside;
        return length > 0 ? toPercent(-(way % length), length) : int16_t{0};
    };
    fill.layout = TILE_ROWS;
    fill.placing.offsetX = phase(node.bounds.left, node.origin.x, tile.origin.x, size.cx);
    fill.placing.offsetY = phase(node.bounds.top, node.origin.y, tile.origin.y, size.cy);
    return fill;
}
