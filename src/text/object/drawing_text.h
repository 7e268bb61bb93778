// The text of a drawing. In its simple form it is a label: one string in one set of styles.
#pragma once

#include "model/symbols/text_object.h"

#include <span>

class CDrawingText final : public CTextObject
{
public:
    CDrawingText() = default; // an empty label

    CTextObjectRef Duplicate() const override { return new CDrawingText(*this); }
    CTextObjectRef CopyAlone(CSymbol* newOwner) const override;

    CLineStyle* GetLineStyle() const override { return styles.line.get(); }
    CFillStyle* GetFillStyle() const override { return styles.fill.get(); }
    CFillStyle* GetBackgroundFill() const override { return background.fill.get(); }
    CEffectStyle* GetEffectStyle() const override { return styles.effect.get(); }
    FONTREC* GetFontRecord() const override { return styles.font.get(); }
    void SetLineStyle(const CLineStyle* line) override { styles.line = StyleCopy(line); }
    void SetFillStyle(const CFillStyle* fill) override { styles.fill = StyleCopy(fill); }
    void SetBackgroundFill(const CFillStyle* fill) override { background.fill = StyleCopy(fill); }
    void SetEffectStyle(const CEffectStyle* effect) override { styles.effect = StyleCopy(effect); }
    void SetFontRecord(const FONTREC* font) override { styles.font = StyleCopy(font); }

    std::string GetText() const override { return text; }
    bool SetText(std::string_view characters) override;
    uint32_t GetAlignment() const override { return alignment; }
    void SetAlignment(uint32_t kind) override { alignment = kind; }
    uint32_t GetFitMode() const override { return fitMode; }
    void SetFitMode(uint32_t mode) override { fitMode = mode; }

    bool IsFrameless() const override { return true; }
    bool IsOnPath() const override { return false; }
    bool IsLinked() const override { return false; }
    CShape* GetFrameShape() const override { return nullptr; }
    const XFORMENTRY& GetFrameTransform() const override { return frameTransform; }

    bool Layout(CRenderContext& context, uint32_t drawMask) override;
    void GetBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool GetOutlines(CRenderContext& context, TEXTOUTLINES& outlines) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, int32_t id) override;
    bool WriteRecord(CDocStream& stream) override;

    POINT anchor{0, 0};
    int32_t anchorMode = 0; // 0: letters hang below the anchor point; else it is where they start

private:
    CDrawingText(const CDrawingText&) = default;

    struct PLACEDLINE; // a label as it is drawn
    PLACEDLINE PlaceSimple(bool withBox) const;

    STYLESET styles;     // without a line end
    STYLESET background; // a fill behind the text, or none
    std::string text;
    uint32_t alignment = TEXTALIGN_LEFT;
    uint32_t fitMode = TEXTFIT_BELOW;
    XFORMENTRY frameTransform;
};

// Says that this room makes the texts of drawings.
void TxtRegisterTexts();
