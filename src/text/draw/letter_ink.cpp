/*
 * Measures how far the ink of letters reaches beyond the cells their advances span, and adds
 * painted parts to bounds. TxtAddInk hands the ink box of a text to TxtAddPainted, which moves it
 * to its corner, turns it and takes it to page space.
 */
#include "text/draw/letter_ink.h"

#include "engine/render_context.h"
#include "engine/text/text_lines.h"
#include "text/host/font_metrics_cache.h"

#include <algorithm>

int32_t TxtGetTipReach(std::span<const char> text, std::span<const int32_t> advances,
                       const FONTREC& font)
{
    // Bounds have cells of whole pixels in whole places: lines under letters may leave them, too.
    constexpr int32_t kRounding = kUnitsPerInch * 3 / 2 / kScreenResolution;
    const RECT ink = TxtGetInk(text, advances, font);
    if (GeoRectIsEmpty(ink)) return kRounding;
    const int64_t width = GreSumAdvances(advances), height = TxtGetFontMetrics(font).height;
    // The side that sticks out furthest counts. With a cell 500 wide and 300 high, ink from -20 to
    // 530 across and from 0 to 300 down gives 30, plus the rounding.
    return GeoSaturate(kRounding + std::max<int64_t>({-int64_t{ink.left}, -int64_t{ink.top},
                                                      ink.right - width, ink.bottom - height, 0}));
}

void TxtAddPainted(const CRenderContext& context, RECT& bounds, RECT part, POINT corner,
                   uint16_t escapement)
{
    if (GeoRectIsEmpty(part)) return;
    GeoMoveRect(part, corner);
    // Four corners are needed from here on, since a turned box no longer fits a RECT.
    TEXTCELL painted = GreGetTextCell(part, GreGetTextTurn(escapement, corner));
    CoordMapModelToPage(context, painted);
    GeoBoundsAddPoints(bounds, painted);
}

void TxtAddInk(CRenderContext& context, POINT corner, std::span<const char> text,
               std::span<const int32_t> advances, const FONTREC& font)
{
    if (!(context.outputFlags & OUTPUT_PIXEL_BOUNDS)) return;
    TxtAddPainted(context, context.bounds, TxtGetInk(text, advances, font), corner,
                  font.escapement);
}
