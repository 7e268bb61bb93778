// Objects that are read once, and named by their ids from then on.
#pragma once

#include "storage/stream/document_stream.h"

#include <new>

// An object that is being read, until its handle is moved on. One that nobody gets has to let go of
// what is attached to it, or they would keep each other alive; but some of that may still be being
// read.
template <class Class> class UnfinishedObject
{
public:
    UnfinishedObject(CDocStream& stream, const CRefHandle<Class>& object)
        : stream(stream), object(object)
    {
    }
    UnfinishedObject(const UnfinishedObject&) = delete;
    UnfinishedObject& operator=(const UnfinishedObject&) = delete;
    ~UnfinishedObject()
    {
        if constexpr (requires { object->ForgetAllAttached(); }) {
            if (!object) return;
            try {
                stream.AtClear([lost = object] { lost->ForgetAllAttached(); });
            } catch (const std::bad_alloc&) { // they stay until the process ends
            }
        }
    }

private:
    CDocStream& stream;
    const CRefHandle<Class>& object;
};

// Success with null: nothing has the id; or its object is still being read, would lie inside itself
// and be drawn without end. `mayBeOpen` is for symbols that are attached, and so not inside.
template <class Class>
bool SymFindKnown(CDocStream& stream, int32_t id, bool mayBeOpen, CRefHandle<Class>& object)
{
    auto* const known = stream.GetObjectAs<Class>(id);
    if (known && !stream.CountRepeated(*known)) return false;
    if (known && (mayBeOpen || !stream.IsBeingRead(known))) {
        object.Assign(known);
    } else {
        stream.SetDamaged();
    }
    return true;
}
