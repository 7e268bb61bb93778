// The styles of one step of a blend, between those of its two ends. A missing style makes one that
// draws nothing.
#pragma once

#include "engine/styles/fill_style.h"
#include "engine/styles/line_end_style.h"
#include "engine/styles/line_style.h"
#include "model/blends/blend_values.h"

std::unique_ptr<CFillStyle> BlendFill(const CFillStyle* start, const CFillStyle* end,
                                      BLENDSTEP step);
std::unique_ptr<CLineStyle> BlendLine(const CLineStyle* start, const CLineStyle* end,
                                      BLENDSTEP step);
// Line ends are the same on every step, or there are none.
std::unique_ptr<CLineEndStyle> BlendLineEnd(const CLineEndStyle* start, const CLineEndStyle* end);
