// What layers and pages have in common: properties, and styles for everything that is drawn inside.
#pragma once

#include "model/symbols/styled_object.h"

class CStyledContainer : public CStyledObject
{
public:
    CLineStyle* GetLineStyle() const override { return styles.line.get(); }
    CLineEndStyle* GetLineEndStyle() const override { return styles.lineEnd.get(); }
    CFillStyle* GetFillStyle() const override { return styles.fill.get(); }
    CEffectStyle* GetEffectStyle() const override { return styles.effect.get(); }
    FONTREC* GetFontRecord() const override { return styles.font.get(); }
    void SetLineStyle(const CLineStyle* line, uint32_t mask) override
    {
        StoreStyle(styles.line, line, mask, STYLEMASK_LINE);
    }
    void SetLineEndStyle(const CLineEndStyle* lineEnd, uint32_t mask) override
    {
        StoreStyle(styles.lineEnd, lineEnd, mask, STYLEMASK_LINE_END);
    }
    void SetFillStyle(const CFillStyle* fill, uint32_t mask) override
    {
        StoreStyle(styles.fill, fill, mask, STYLEMASK_FILL);
    }
    void SetEffectStyle(const CEffectStyle* effect, uint32_t mask) override
    {
        StoreStyle(styles.effect, effect, mask, STYLEMASK_EFFECT);
    }
    void SetFontRecord(const FONTREC* font, uint32_t mask) override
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
