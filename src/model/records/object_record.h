// The frame around symbols and shapes in records:
//
//   length  var-uint, not in files of version 0x510
//   id      i32: 0 not shared, above 0 the first one, below 0 the one that was read before
//   class   u8, and all that the class stores, only for an id of 0 or above
#pragma once

#include "geometry/points/function_ref.h"
#include "storage/stream/document_stream.h"

// What each WriteRecord does. `body` isn't called for an object that the stream has already.
bool SymWriteObjectRecord(CDocStream& stream, CRefObject& object, RECORDFRAME frame,
                          uint8_t classByte, FunctionRef<bool()> body);
