// What drawing and measuring text share: lines and letters, fonts on device contexts, and the way
// along a turned baseline.
#pragma once

#include "engine/text/font_record.h"
#include "engine/text/text_metrics.h"
#include "geometry/geometry_types.h"

#include <cstddef>
#include <span>

class CDCState;
class COORDMAP;

// The length of the first line, and where the next one begins. CR LF ends a line, and so do CR CR
// and CR with LF after any other byte; a lone CR or LF is a letter. The text ends at a NUL.
void GreNextTextLine(std::span<const char> text, bool doubleByte, size_t& length, size_t& next);

// Takes the next letter off the front of a text that isn't empty: lead * 256 + trail for two bytes.
uint32_t GreTakeLetter(std::span<const char>& text, bool doubleByte);

// From model units to pixels for a text that the view turns by this angle: its own directions,
// along the baseline and down, are mapped to x and y.
LINEARMATRIX GreGetTextMapping(const COORDMAP& map, ANGLE10 angle);

GRETEXTMETRIC GreConvertMetrics(const TEXTMETRICA& source);

// Where there are fonts, one can't be measured only when the system has no memory or no file to
// spare. Then whoever needs it gives up, as at the end of memory, and nobody keeps a wrong measure.
void FontCheckMeasured(bool known);

// On a context whose state is known; the font is selected there first.
void GreSelectFont(CDCState& state, const FONTREC& font);
SIZE GreGetTextExtent(CDCState& state, const FONTREC& font, std::span<const char> text);
bool GreGetTextMetrics(CDCState& state, const FONTREC& font, GRETEXTMETRIC& metrics);
