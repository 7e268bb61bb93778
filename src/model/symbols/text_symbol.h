// The symbol of a text. All that makes the text lives in its text object, which no two symbols
// share unless a file says so; the symbol places it.
#pragma once

#include "model/symbols/symbol.h"
#include "model/symbols/text_object.h"

class CTextSymbol : public CSymbol
{
public:
    explicit CTextSymbol(CTextObject* text = nullptr);
    CTextSymbol(const CTextSymbol& other); // has a text of its own
    ~CTextSymbol() override;

    CTextObject* GetTextObject() const override { return text.Get(); }
    bool SetTextObject(CTextObject* other); // null changes nothing

    CSymbolRef CloneSymbol() const override { return MakeRef<CTextSymbol>(*this); }
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool DrawGeometry(CRenderContext& context, uint32_t drawMask) override;
    bool IsEqual(const CSymbol& other) const override; // by their styles, not their words
    uint32_t GetContentFlags() const override;
    uint32_t GetDrawWeight() const override { return 1 + (text ? text->GetDrawWeight() : 0); }

    CLineStyle* GetLineStyle() const override { return text ? text->GetLineStyle() : nullptr; }
    CFillStyle* GetFillStyle() const override { return text ? text->GetFillStyle() : nullptr; }
    CEffectStyle* GetEffectStyle() const override
    {
        return text ? text->GetEffectStyle() : nullptr;
    }
    FONTREC* GetFontRecord() const override { return text ? text->GetFontRecord() : nullptr; }
    void SetLineStyle(const CLineStyle* line, uint32_t mask) override;
    void SetFillStyle(const CFillStyle* fill, uint32_t mask) override; // the bounds stay valid
    void SetEffectStyle(const CEffectStyle* effect, uint32_t mask) override;
    void SetFontRecord(const FONTREC* font, uint32_t mask) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

protected:
    // For the variant and the labels of annotations, which have other numbers in front.
    bool ReadTextChunk(CChunkStream& stream, uint32_t kind);
    bool WriteTextChunk(CChunkStream& stream, uint32_t kind, CTextObject* stored);
    bool WriteTextRecord(CDocStream& stream, uint8_t classByte);

private:
    int32_t FindTipReach() override;
    bool ReadTextItem(CChunkStream& stream);

    CTextObjectRef text; // may be null
};

// A text symbol that has other numbers in files, and other content flags.
class CTextSymbolG final : public CTextSymbol
{
public:
    using CTextSymbol::CTextSymbol;

    CSymbolRef CloneSymbol() const override { return MakeRef<CTextSymbolG>(*this); }
    uint32_t GetContentFlags() const override { return CONTENTFLAGS_UNKNOWN_TEXT; }

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool WriteRecord(CDocStream& stream) override;
};
