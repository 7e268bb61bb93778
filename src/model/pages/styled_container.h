// What layers and pages have in common: properties, and styles for everything that is drawn inside.
#pragma once

#include "model/symbols/styled_object.h"

class CStyledContainer : public CStyledObject
{
public:
    CLineStyle* GetStyle1() const override { return styles.line.get(); }
    CLineEndStyle* GetStyle2() const override { return styles.lineEnd.get(); }
    CFillStyle* GetStyle3() const override { return styles.fill.get(); }
    CEffectStyle* GetStyle4() const override { return styles.effect.get(); }
    FONTREC* GetStyle5() const override { return styles.font.get(); }
    void SetStyle1(const CLineStyle* line, uint32_t mask) override
    {
        StoreStyle(styles.line, line, mask, STYLEMASK_LINE);
    }
    void SetStyle2(const CLineEndStyle* lineEnd, uint32_t mask) override
    {
        StoreStyle(styles.lineEnd, lineEnd, mask, STYLEMASK_LINE_END);
    }
    void SetStyle3(const CFillStyle* fill, uint32_t mask) override
    {
        StoreStyle(styles.fill, fill, mask, STYLEMASK_FILL);
    }
    void SetStyle4(const CEffectStyle* effect, uint32_t mask) override
    {
        StoreStyle(styles.effect, effect, mask, STYLEMASK_EFFECT);
    }
    void SetStyle5(const FONTREC* font, uint32_t mask) override
    {
        StoreStyle(styles.font, font, mask, STYLEMASK_FONT);
    }

protected:
    bool ReadPartChunk(CChunkStream& stream); // after its begin tag
    bool WritePartChunk(CChunkStream& stream);
    bool ReadPartRecord(CDocStream& stream);
    bool WritePartRecord(CDocStream& stream);

    STYLESET styles;
};
