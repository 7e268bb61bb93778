// Symbols of kinds that nobody here knows: they draw nothing, and a save gives back what the load
// found.
#pragma once

#include "model/extension/tagged_pair_list.h"
#include "model/symbols/symbol.h"

#include <vector>

class COpaqueSymbol : public CSymbol
{
public:
    void CalcBounds(CRenderContext&, RECT& out, int, uint32_t) override { out = kEmptyRect; }

protected:
    COpaqueSymbol() : CSymbol(SYMTYPE_OTHER) {}
    COpaqueSymbol(const COpaqueSymbol&) = default;
};

// A block of the chunk form, taken apart into its tags.
class CExtDataSymbol final : public COpaqueSymbol
{
public:
    explicit CExtDataSymbol(uint32_t beginTag) : data(beginTag) {}

    CSymbolRef CloneSymbol() const override { return MakeRef<CExtDataSymbol>(*this); }
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    CTaggedPairList data;
};

// The bytes of a record. They have no chunk form: exchanged lists go without the symbol.
class CRawRecordSymbol final : public COpaqueSymbol
{
public:
    explicit CRawRecordSymbol(uint8_t classByte) : classByte(classByte) {}

    CSymbolRef CloneSymbol() const override { return MakeRef<CRawRecordSymbol>(*this); }
    bool ReadChunk(CChunkStream&) override { return true; }
    bool WriteChunk(CChunkStream&) override { return true; }
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

private:
    const uint8_t classByte;
    std::vector<uint8_t> bytes;
};
