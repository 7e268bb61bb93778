// Styles of layers and pages. Setting one stores a copy.
#include "model/pages/styled_container.h"

// Each setter puts StyleCopy's result into one slot of styles, then merges the caller's mask into
// the shared styleMask under the STYLEMASK_ constant of its kind. The five differ only in slot and
// constant, so these two must always match within a setter.
void CStyledContainer::SetStyle1(const CLineStyle* line, uint32_t mask)
{
    styles.line = StyleCopy(line);
    styleMask = SymMergeStyleMask(styleMask, mask, STYLEMASK_LINE);
}

void CStyledContainer::SetStyle2(const CLineEndStyle* lineEnd, uint32_t mask)
{
    styles.lineEnd = StyleCopy(lineEnd);
    styleMask = SymMergeStyleMask(styleMask, mask, STYLEMASK_LINE_END);
}

void CStyledContainer::SetStyle3(const CFillStyle* fill, uint32_t mask)
{
    styles.fill = StyleCopy(fill);
    styleMask = SymMergeStyleMask(styleMask, mask, STYLEMASK_FILL);
}

void CStyledContainer::SetStyle4(const CEffectStyle* effect, uint32_t mask)
{
    styles.effect = StyleCopy(effect);
    styleMask = SymMergeStyleMask(styleMask, mask, STYLEMASK_EFFECT);
}

void CStyledContainer::SetStyle5(const FONTREC* font, uint32_t mask)
{
    styles.font = StyleCopy(font);
    styleMask = SymMergeStyleMask(styleMask, mask, STYLEMASK_FONT);
}
