// Kept symbols have no part in common with others: their data stand alone in both file forms.
#include "model/symbols/opaque_symbols.h"

#include "model/records/object_record.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "storage/stream/format_versions.h"

// ---- a block of tags ----

bool CExtDataSymbol::ReadChunk(CChunkStream& stream)
{
    return data.ReadChunk(stream, this);
}

bool CExtDataSymbol::WriteChunk(CChunkStream& stream)
{
    return !data.IsBlock(SYMCHUNK_SYMBOL) || data.WriteChunk(stream, this);
}

bool CExtDataSymbol::ReadRecord(CDocStream& stream, uint32_t)
{
    return data.ReadRecord(stream);
}

bool CExtDataSymbol::WriteRecord(CDocStream& stream)
{
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SYMBOL, RECORDCLASS_EXTENSION,
                                [&] { return data.WriteRecord(stream); });
}

// ---- the bytes of a record ----

bool CRawRecordSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    return stream.ReadBytes(remaining, bytes);
}

bool CRawRecordSymbol::WriteRecord(CDocStream& stream)
{
    if (stream.GetFormatVersion() == FORMAT_PAGES) return false; // nobody could read on
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SYMBOL, classByte,
                                [&] { return stream.Write(bytes.data(), uint32_t(bytes.size())); });
}
