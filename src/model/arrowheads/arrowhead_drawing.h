// Built-in arrowheads on the page, with pens of their own width.
#pragma once

#include "styles/arrowheads/arrowhead_figures.h"

class CLineStyle;
class CRenderContext;

// The matrix that places the head is alone on the context's stack. A pen keeps its own width.
bool ArrowheadDraw(CRenderContext& context, uint32_t type, const CLineStyle& line,
                   bool usesLineStyle);
bool ArrowheadDrawOutline(CRenderContext& context, std::span<const POINT> outline, bool isClosed);
