// The texts of annotations. They lie in records of their own inside those of their annotation, and
// two annotations may share one.
#pragma once

#include "model/annotations/measurement_text.h"
#include "model/symbols/text_symbol.h"

class CLabelText : public CTextSymbol
{
public:
    using CTextSymbol::CTextSymbol;
    CLabelText(const CLabelText& other) : CTextSymbol(other) {}

    CSymbolRef CloneSymbol() const override { return MakeRef<CLabelText>(*this); }

    // The whole record or block. What holds only an id below 0 leaves it in `referenceId`: the
    // label was read before.
    bool ReadChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;

    int32_t referenceId = 0;
};

// Tells a length.
class CDimensionText final : public CLabelText
{
public:
    using CLabelText::CLabelText;

    CSymbolRef CloneSymbol() const override { return MakeRef<CDimensionText>(*this); }
    void SetValue(int32_t length); // into the text, which keeps it until the next call

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    DIMSTYLE style = DimLoadUnit(UNIT_INCHES);
    std::string prefix, suffix;
};

using CLabelRef = CRefHandle<CLabelText>;
