// The kind in front of both stored forms.
#include "engine/styles/style.h"

#include "storage/stream/chunk_stream.h"

// Writes the kind as 16 bits in a chunk, but as 8 in a record, framed and followed by what
// WriteRecordBody adds.
bool CStyle::WriteChunk(CChunkStream& stream) const
{
    return stream.WriteValue(uint16_t(kind));
}

bool CStyle::WriteRecord(CDocStream& stream) const
{
    uint32_t record;
    return stream.BeginWriteRecord(record, RECORDFRAME_VALUE) && stream.WriteValue(uint8_t(kind)) &&
           WriteRecordBody(stream) && stream.EndWriteRecord(record);
}
