// Texts as outlines, which are filled and stroked like any other shape.
#pragma once

#include "geometry/geometry_types.h"

#include <span>

class CFillStyle;
class CRenderContext;

// One line in the font that was selected, with the ground behind it and the lines under and through
// its letters.
bool GreDrawTextOutlines(CRenderContext& context, POINT position, std::span<const char> text,
                         const int32_t* advances, const CFillStyle* background, bool unrotated);
// All lines of a text, in page units.
bool GreTextToShapes(CRenderContext& context, SHAPELIST& out, POINT origin,
                     std::span<const char> text, const int32_t* advances, bool asBeziers,
                     bool unrotated);
