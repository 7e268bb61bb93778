// An object that a file only names by its id, because it was read before.
#pragma once

#include "storage/stream/document_stream.h"

// Success with null: nothing has the id; or its object is still being read, would lie inside itself
// and be drawn without end. `mayBeOpen` is for symbols that are attached, and so not inside.
template <class Class>
bool SymFindKnown(CDocStream& stream, int32_t id, bool mayBeOpen, CRefHandle<Class>& object)
{
    auto* const known = stream.GetObjectAs<Class>(id);
    if (known && !stream.CountRepeated(known->GetElementCount(), known)) return false;
    if (known && (mayBeOpen || !stream.IsBeingRead(known))) {
        object.Assign(known);
    } else {
        stream.SetDamaged();
    }
    return true;
}
