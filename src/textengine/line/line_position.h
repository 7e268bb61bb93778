// Where characters lie on a line.
#pragma once

#include "textengine/text_host.h"

struct TEINSTANCE;

struct TELINEHIT {
    int32_t position = 0; // in the node
    int32_t x = 0;        // its place along the line
    double distance = 0;  // from the point, squared
};
POINT TePointOnLine(const TELINE& line, int32_t x); // at a place along it, on its baseline
TELINEHIT TeHitTestLine(TEINSTANCE& te, const TELINE& line, POINT point);
int32_t TeLineOffsetOf(TEINSTANCE& te, const TELINE& line, int32_t position);

// The part of a line between two places along it; TE_START and TE_END take in everything.
void TeHighlightLineRange(TEINSTANCE& te, const TELINE& line, int32_t from, int32_t to,
                          const TEHIGHLIGHT& highlight);
// A line across the text, as high as the letters typed there.
void TeHighlightCaret(TEINSTANCE& te, const TECARET& caret, const TEHIGHLIGHT& highlight);
