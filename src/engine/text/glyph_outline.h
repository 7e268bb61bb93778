// Letters as outlines, for text that is drawn like any other shape.
#pragma once

#include "geometry/geometry_types.h"

#include <cstdint>
#include <span>

class CRenderContext;

// The letter in the context's font, upright and at the requested size: contours from the top-left
// corner of its cell, y downward, in model units; Bezier runs or polygons. False: the font has no
// outline for it, as for a blank; its advance and the height of the cell are there all the same.
bool GlyphGetOutline(const CRenderContext& context, uint32_t character, bool asBeziers,
                     POLYLIST& outline, SIZE& advance);

// Where the lines under and through these letters lie, from the top of their cell down.
struct LETTERLINES {
    struct BAR {
        int32_t top, height;
    };
    int32_t cellHeight;
    BAR underline, strikeout;
};
LETTERLINES GlyphGetLines(const CRenderContext& context);

// Appends the contours of a GGO_NATIVE outline, up to the first damaged one.
void GlyphParseNative(std::span<const uint8_t> native, int32_t baseline, bool asBeziers,
                      POLYLIST& outline);

int32_t FixedToInt(int32_t fixed); // 16.16, half away from zero
