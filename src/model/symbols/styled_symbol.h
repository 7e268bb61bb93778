// A symbol with five styles of its own: what groups and shapes have in common.
#pragma once

#include "model/symbols/style_set.h"
#include "model/symbols/symbol.h"

class CStyledSymbol : public CSymbol
{
public:
    explicit CStyledSymbol(uint32_t type) : CSymbol(type) {}

    CLineStyle* GetLineStyle() const override { return styles.line.get(); }
    CLineEndStyle* GetLineEndStyle() const override { return styles.lineEnd.get(); }
    CFillStyle* GetFillStyle() const override { return styles.fill.get(); }
    CEffectStyle* GetEffectStyle() const override { return styles.effect.get(); }
    FONTREC* GetFontRecord() const override { return styles.font.get(); }
    void SetLineStyle(const CLineStyle* line, uint32_t mask) override;
    void SetLineEndStyle(const CLineEndStyle* lineEnd, uint32_t mask) override;
    void SetFillStyle(const CFillStyle* fill, uint32_t mask) override; // the bounds stay valid
    void SetEffectStyle(const CEffectStyle* effect, uint32_t mask) override;
    void SetFontRecord(const FONTREC* font, uint32_t mask) override;

protected:
    CStyledSymbol(const CStyledSymbol&) = default;

    STYLESET styles;
};
