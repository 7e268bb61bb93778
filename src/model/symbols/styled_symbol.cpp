// How symbols compare and change their five styles.
#include "model/symbols/styled_symbol.h"

namespace
{

template <class Style> bool IsSame(const Style& a, const Style& b)
{
    return a.IsEqual(b);
}
// A plain function wins over the template where both fit, so fonts, compared here with ==, never
// reach the IsEqual() above.
bool IsSame(const FONTREC& a, const FONTREC& b)
{
    return a == b;
}

template <class Style>
bool IsSameOrMissing(const std::unique_ptr<Style>& a, const std::unique_ptr<Style>& b)
{
    // Two missing styles are the same, one missing and one present are not, and a null is never
    // dereferenced.
    return a && b ? IsSame(*a, *b) : !a && !b;
}

} // namespace

bool STYLESET::IsEqualButEffect(const STYLESET& other) const
{
    return IsSameOrMissing(fill, other.fill) && IsSameOrMissing(line, other.line) &&
           IsSameOrMissing(lineEnd, other.lineEnd) && IsSameOrMissing(font, other.font);
}

void CStyledSymbol::SetLineStyle(const CLineStyle* line, uint32_t mask)
{
    StoreStyle(styles.line, line, mask, STYLEMASK_LINE);
    Changed();
}

void CStyledSymbol::SetLineEndStyle(const CLineEndStyle* lineEnd, uint32_t mask)
{
    StoreStyle(styles.lineEnd, lineEnd, mask, STYLEMASK_LINE_END);
    Changed();
}

void CStyledSymbol::SetFillStyle(const CFillStyle* fill, uint32_t mask)
{
    // Unlike its neighbours, this calls no Changed(): neither the cached bounds nor the tip reach
    // depend on the fill, so both stay valid and needn't be found again.
    StoreStyle(styles.fill, fill, mask, STYLEMASK_FILL);
}

void CStyledSymbol::SetEffectStyle(const CEffectStyle* effect, uint32_t mask)
{
    StoreStyle(styles.effect, effect, mask, STYLEMASK_EFFECT);
    Changed();
}

void CStyledSymbol::SetFontRecord(const FONTREC* font, uint32_t mask)
{
    StoreStyle(styles.font, font, mask, STYLEMASK_FONT);
    Changed();
}
