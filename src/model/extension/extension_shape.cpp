// The record of a kept geometry.
#include "model/extension/extension_shape.h"

#include "model/shapes/shape_record.h"

bool CExtDataShape::WriteRecord(CDocStream& stream)
{
    return SymWriteShapeRecord(stream, *this, kExtensionByte,
                               [&] { return data.WriteRecord(stream); });
}
