// The frame around each geometry in records: its id, for the first one of that id the byte of its
// kind, and what the kind stores.
#pragma once

#include "geometry/points/function_ref.h"
#include "model/shapes/shape.h"

// What each WriteRecord does. `body` isn't called for a geometry that the stream has already.
bool SymWriteShapeRecord(CDocStream& stream, CShape& shape, uint8_t kindByte,
                         FunctionRef<bool()> body);

// An engine record into the list, as Bezier segments or as a polyline.
bool SymAppendEngineShape(SHAPELIST& list, SHAPEREC&& shape, bool asBeziers);
