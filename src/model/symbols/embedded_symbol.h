// A foreign object in a drawing. It has no styles and no outline: all is up to its content, which
// copies of the symbol share.
#pragma once

#include "model/contents/object_content.h"
#include "model/symbols/symbol.h"

class CEmbeddedSymbol final : public CSymbol
{
public:
    explicit CEmbeddedSymbol(CObjectContent* content = nullptr)
        : CSymbol(SYMTYPE_OBJECT), content(content)
    {
    }
    CEmbeddedSymbol(const CEmbeddedSymbol&) = default;

    void SetContent(CObjectContent* other);
    CObjectContent* GetContent() const { return content.Get(); }

    CSymbolRef CloneSymbol() const override { return MakeRef<CEmbeddedSymbol>(*this); }
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool DrawGeometry(CRenderContext& context, uint32_t drawMask) override;
    uint32_t GetContentFlags() const override
    {
        return content ? content->GetContentFlags() : CONTENTFLAGS_UNKNOWN_TEXT;
    }
    uint32_t GetDrawWeight() const override { return 1 + (content ? content->GetDrawWeight() : 0); }

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

private:
    bool ReadContentChunk(CChunkStream& stream, uint32_t tag);
    bool WriteContentChunk(CChunkStream& stream);

    CObjectContentRef content; // may be null
};
