// Letters lean and hang out of their cells: what they really paint.
#pragma once

#include "engine/text/font_record.h"
#include "geometry/geometry_types.h"

#include <span>

class CRenderContext;

// How far letters may lean or hang out of their cells, as bounds have these.
int32_t TxtGetTipReach(std::span<const char> text, std::span<const int32_t> advances,
                       const FONTREC& font);

// Adds a part of letters, measured from the corner of their first cell, to bounds in page space.
void TxtAddPainted(const CRenderContext& context, RECT& bounds, RECT part, POINT corner,
                   uint16_t escapement);
// Adds the letters to the context's bounds where those of pixels are asked for.
void TxtAddInk(CRenderContext& context, POINT corner, std::span<const char> text,
               std::span<const int32_t> advances, const FONTREC& font);
