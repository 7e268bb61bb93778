// Short ways to make styles, symbols, layers and pages, for the programs that draw the samples.
// Lengths are in document units: a millimetre has a thousand of them.
#pragma once

#include "engine/styles/none_styles.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "model/pages/page.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/shape_symbol.h"

#include <vector>

using Points = std::vector<POINT>;

void DrawShapesSample(CPageContainer& pages); // three pages
void DrawEveningPage(CPageContainer& pages);
void DrawFillsPage(CPageContainer& pages);
void DrawPlanSample(CPageContainer& pages);
void DrawSymbolsSample(CPageContainer& pages);
void DrawTextsSample(CPageContainer& pages);
void DrawScenesSample(CPageContainer& pages);

// In the older format, which the library only reads.
bool WriteOlderSample(const char* file);

// ---- styles ----
constexpr COLORVALUE Ink(uint32_t rgb)
{
    return ColorRGB(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb));
}
COLORVALUE Blend(std::span<const COLORVALUE> colors, double part); // 0: the first, 1: the last
inline CSolidFill Paint(const COLORVALUE& color)
{
    return CSolidFill(color);
}
CStrokedLine Pen(const COLORVALUE& color, int32_t width, uint32_t dashPattern = 0,
                 LINECAP cap = CAP_ROUND, LINEJOIN join = JOIN_ROUND);
inline CSolidLine ThinPen(const COLORVALUE& color, uint32_t dashPattern = 0)
{
    return CSolidLine(dashPattern, color);
}
inline const CNoFill kHollow;
inline const CNoLine kNoOutline;

// ---- structure; the names are what a host finds the parts by ----
// With a first layer that has the paper, so that a host that fits what is drawn shows the margins.
CPage& AddPage(CPageContainer& pages, const char* name, SIZE size, const COLORVALUE& paper);
CSymbolList& AddLayer(CPage& page, const char* name);
CGroupSymbol& AddGroup(CSymbolList& list, const char* name = nullptr);
CShapeSymbol& Add(CSymbolList& list, CShape* shape, const CFillStyle& fill, const CLineStyle& line,
                  const char* name = nullptr);
void Add(CSymbolList& list, CSymbol* symbol, const CFillStyle& fill, const CLineStyle& line,
         const char* name);
void SetNumber(CSymbol& symbol, int number); // the symbol's id

// ---- points ----
constexpr RECT BoxAbout(POINT centre, int32_t halfWidth, int32_t halfHeight)
{
    return {centre.x - halfWidth, centre.y - halfHeight, centre.x + halfWidth,
            centre.y + halfHeight};
}
POINT PointAt(POINT centre, double radius, double degrees); // counter-clockwise from the right
