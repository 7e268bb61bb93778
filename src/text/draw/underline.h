// Lines under texts. They run through the spaces of justified text, which those of fonts don't.
#pragma once

#include "engine/text/font_record.h"
#include "geometry/geometry_types.h"

struct TEXTDRAWING;

// A font flag that asks for a thin dashed line in place of the bar.
constexpr uint16_t TXT_LINE_CODE = 0x30;

// Below letters that start at `pen` on the baseline and are so long, or at the right of vertical
// text. False: the font has none.
bool TxtDrawUnderline(TEXTDRAWING& drawing, const FONTREC& font, POINT pen, int32_t length,
                      bool isVertical);
