// The frame that all styles share in record files: a nested record that begins with the kind.
#pragma once

#include "storage/stream/document_stream.h"

inline constexpr uint32_t kStyleFraming = 1; // with a length only in older files than these:
inline constexpr uint16_t kUnframedStyles = 0x500;

template <class Body> bool StyleWriteRecord(CDocStream& stream, uint32_t kind, Body writeBody)
{
    uint32_t record;
    return stream.BeginWriteRecord(record, kStyleFraming) && stream.WriteValue(uint8_t(kind)) &&
           writeBody() && stream.EndWriteRecord(record);
}
