// A symbol with five styles of its own: what groups and shapes have in common.
#pragma once

#include "model/symbols/style_set.h"
#include "model/symbols/symbol.h"

class CStyledSymbol : public CSymbol
{
public:
    explicit CStyledSymbol(uint32_t type) : CSymbol(type) {}

    CLineStyle* GetStyle1() const override { return styles.line.get(); }
    CLineEndStyle* GetStyle2() const override { return styles.lineEnd.get(); }
    CFillStyle* GetStyle3() const override { return styles.fill.get(); }
    CEffectStyle* GetStyle4() const override { return styles.effect.get(); }
    FONTREC* GetStyle5() const override { return styles.font.get(); }
    void SetStyle1(const CLineStyle* line, uint32_t mask) override;
    void SetStyle2(const CLineEndStyle* lineEnd, uint32_t mask) override;
    void SetStyle3(const CFillStyle* fill, uint32_t mask) override; // the bounds stay valid
    void SetStyle4(const CEffectStyle* effect, uint32_t mask) override;
    void SetStyle5(const FONTREC* font, uint32_t mask) override;

protected:
    CStyledSymbol(const CStyledSymbol&) = default;

    STYLESET styles;
};
