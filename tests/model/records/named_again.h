// A symbol that is only named in a record file, however much that repeats. The library writes what
// would repeat too much again in full; damaged files and others don't.
#pragma once

#include "model/symbols/symbol.h"
#include "storage/stream/document_stream.h"

class CNamedAgain final : public CSymbol
{
public:
    explicit CNamedAgain(CSymbolRef symbol) : CSymbol(SYMTYPE_OTHER), symbol(std::move(symbol)) {}

    CSymbolRef CloneSymbol() const override { return MakeRef<CNamedAgain>(*this); }
    void CalcBounds(CRenderContext&, RECT& out, int, uint32_t) override { out = kEmptyRect; }
    bool WriteRecord(CDocStream& stream) override
    {
        return stream.WriteFramed(RECORDFRAME_SYMBOL, [&] {
            return stream.WriteValue(stream.FindOrAddObject(symbol.Get())); // it has an id
        });
    }

private:
    const CSymbolRef symbol; // which stands in the file before
};
