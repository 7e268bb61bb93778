// A kept shape in both file forms.
#include "model/extension/extension_shape.h"

#include "model/records/symbol_chunk.h"
#include "model/shapes/shape_storage.h"

// Pairs that don't make one whole shape block are left out, yet the result is true, so that the
// save goes on.
bool CExtDataShape::WriteChunk(CChunkStream& stream)
{
    return !data.IsBlock(SYMCHUNK_SHAPE) || data.WriteChunk(stream, this);
}

bool CExtDataShape::WriteRecord(CDocStream& stream)
{
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SHAPE, kExtensionByte,
                                [&] { return data.WriteRecord(stream); });
}
