// The lines under and through letters, and the ground behind them, where the library draws these
// itself.
#pragma once

#include "engine/text/text_lines.h"
#include "engine/text/text_output.h"
#include "geometry/shapes/shape_record.h"

// A cell as a figure, which is a rectangle where it isn't turned.
SHAPEREC GreGetCellFigure(const TEXTCELL& cell);

// Paints the bar with the current fill, however thin it is. Its first side runs along the letters.
// Without TEXT_LETTERS only its effect.
bool GreDrawTextBar(CRenderContext& context, const TEXTCELL& bar, uint32_t parts);
