// Texts on a render context. They are bytes in the code page, and `requestedFont` of the context
// is set first.
#pragma once

#include "engine/text/font_list.h"
#include "geometry/geometry_types.h"

#include <span>

class CFillStyle;
class CRenderContext;

// From back to front.
enum TEXTPARTS : uint32_t {
    TEXT_GROUND = 1,
    TEXT_EFFECT = 2,
    TEXT_LETTERS = 4, // and the lines under and through them
    TEXT_WHOLE = 7
};

// `advances` has one number for each byte, or is null for the font's own. Pixels are counted from
// the anchor, which lies so far along the line and below its top: lines that have it at their end
// also end below each other on the screen, and letters of all sizes stand on one baseline.
bool GreDrawText(CRenderContext& context, POINT position, std::span<const char> text,
                 const int32_t* advances, const CFillStyle* background, bool unrotated,
                 POINT anchor = {0, 0}, uint32_t parts = TEXT_WHOLE);

SIZE GreMeasureText(CRenderContext& context, std::span<const char> text);
// Without `select` of the font that was selected last.
bool GreGetTextMetrics(CRenderContext& context, GRETEXTMETRIC& metrics, bool select = true);
int GreGetTextFace(CRenderContext& context, int size, char* face); // the length; 0: unknown

// Finds the font that the device gets for the requested one, and who draws in it.
TEXTROUTE GreSelectFont(CRenderContext& context, bool outlines, ANGLE10 angle);

// Shows the fonts that texts on the context can have, or those of one face, until the visitor
// answers false. Answers what it said last.
bool GreEnumFonts(const CRenderContext& context, const char* face, FontVisitor visit);
