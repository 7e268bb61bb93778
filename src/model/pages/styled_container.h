// What layers and pages have in common: properties, and styles for everything that is drawn inside.
#pragma once

#include "model/symbols/style_set.h"
#include "model/symbols/styled_object.h"

class CStyledContainer : public CStyledObject
{
public:
    CLineStyle* GetStyle1() const override { return styles.line.get(); }
    CLineEndStyle* GetStyle2() const override { return styles.lineEnd.get(); }
    CFillStyle* GetStyle3() const override { return styles.fill.get(); }
    CEffectStyle* GetStyle4() const override { return styles.effect.get(); }
    FONTREC* GetStyle5() const override { return styles.font.get(); }
    void SetStyle1(const CLineStyle* line, uint32_t mask) override;
    void SetStyle2(const CLineEndStyle* lineEnd, uint32_t mask) override;
    void SetStyle3(const CFillStyle* fill, uint32_t mask) override;
    void SetStyle4(const CEffectStyle* effect, uint32_t mask) override;
    void SetStyle5(const FONTREC* font, uint32_t mask) override;

    void SetVisible(bool visible) { properties.SetNumber(PROPID_VISIBLE, visible); }

protected:
    bool ReadPartChunk(CChunkStream& stream); // after its begin tag
    bool WritePartChunk(CChunkStream& stream);
    bool ReadPartRecord(CDocStream& stream);
    bool WritePartRecord(CDocStream& stream);

    uint32_t styleMask = 0;
    STYLESET styles;
};
