// What the shapes have in common when they are stored and turned into engine records.
#pragma once

#include "model/records/object_record.h"
#include "model/shapes/shape.h"

// An engine record into the list, as Bezier segments or as a polyline.
bool SymAppendEngineShape(SHAPELIST& list, SHAPEREC&& shape, bool asBeziers);
