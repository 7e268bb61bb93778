// A kept geometry in both file forms.
#include "model/extension/extension_shape.h"

#include "model/records/symbol_chunk.h"
#include "model/shapes/shape_record.h"

bool CExtDataShape::WriteChunk(CChunkStream& stream)
{
    return !data.IsBlock(SYMCHUNK_SHAPE) || data.WriteChunk(stream, this);
}

bool CExtDataShape::WriteRecord(CDocStream& stream)
{
    return SymWriteShapeRecord(stream, *this, kExtensionByte,
                               [&] { return data.WriteRecord(stream); });
}
