// Many newer fonts have hints for rows only. Their upright strokes may be one and a half pixels
// wide, and would show as one or two by where they happen to lie: so they are fitted into whole
// columns, and the other strokes become as wide.
#pragma once

#include "platform/text/glyph_shapes.h"

// Whether the hints of a face leave its upright strokes where they are.
bool HasLooseStems(FontFace& font, FT_Face face);

// Gives a face another size as long as it lives.
class OtherSize
{
public:
    OtherSize(FT_Face face, FT_Pos width, FT_Pos height)
        : face(face), usual(face->size->metrics.y_ppem)
    {
        FT_Set_Pixel_Sizes(face, FT_UInt(width), FT_UInt(height));
    }
    OtherSize(const OtherSize&) = delete;
    OtherSize& operator=(const OtherSize&) = delete;
    ~OtherSize() { FT_Set_Pixel_Sizes(face, 0, usual); }

private:
    const FT_Face face;
    const FT_UInt usual;
};

// Loads a glyph of such a face into its slot.
FT_Error LoadFitted(const GlyphStyle& style, FT_Face face, uint32_t glyph, FT_Int32 flags);

// Whether the first or last row of the outline got no pixels, as the tip of a thin V may.
bool LacksTips(const FT_Outline& outline, const GlyphImage& image);

// Mends single letters that lost a tail or a stroke, closed a gap, came apart, or became too wide
// or too dark. The face has the letter in its slot.
void MendFitted(const GlyphStyle& style, FT_Face face, GlyphImage& image);
