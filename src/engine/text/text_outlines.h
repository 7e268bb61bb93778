// Texts as outlines, which are filled and stroked like any other shape.
#pragma once

#include "geometry/geometry_types.h"

#include <span>

class CFillStyle;
class CRenderContext;

// TEXTPARTS of one line in the font that was selected.
bool GreDrawTextOutlines(CRenderContext& context, POINT position, std::span<const char> text,
                         const int32_t* advances, const CFillStyle* background, bool unrotated,
                         uint32_t parts);
// The lines under and through the letters of one line, as the font's flags say.
void GreDrawLetterLines(CRenderContext& context, POINT position, std::span<const char> text,
                        const int32_t* advances, uint16_t fontFlags, bool unrotated);
// All lines of a text, in page units.
bool GreTextToShapes(CRenderContext& context, SHAPELIST& out, POINT origin,
                     std::span<const char> text, const int32_t* advances, bool asBeziers,
                     bool unrotated);
