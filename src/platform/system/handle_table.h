// The one table of live handles. A handle is 32 bits: 20 bits index from 16 on, 12 bits
// generation, so a stale or foreign value is told apart from a live one. Looking up takes no
// lock; making and freeing do.
#pragma once

#include "platform/platform.h"

#include <memory>

enum class HandleKind : uint8_t {
    GlobalMemory,
    Pool,
    Module,
    File,
    FileSearch,
    SettingsKey,
    RiffFile,
    Context,
    Pen,
    Brush,
    Font,
    Bitmap,
    Palette,
    Region,
    Metafile,
};

// What stands behind a handle. Each class names its kind in a constant `kKind`.
class HandleObject
{
public:
    explicit HandleObject(HandleKind kind) : kind(kind) {}
    HandleObject(const HandleObject&) = delete;
    HandleObject& operator=(const HandleObject&) = delete;
    virtual ~HandleObject() = default;

    const HandleKind kind;
    HANDLE handle = nullptr; // set by HandleMake
};

// The table owns the object from now on. Null when the table is full.
HANDLE HandleMake(std::unique_ptr<HandleObject> object);

// The live object, or null for a null, stale or foreign handle.
HandleObject* HandleFind(HANDLE handle);

// Takes the object out of the table; the handle is stale from now on.
std::unique_ptr<HandleObject> HandleTake(HANDLE handle);

template <class T> T* HandleFindAs(HANDLE handle)
{
    HandleObject* object = HandleFind(handle);
    return object && object->kind == T::kKind ? static_cast<T*>(object) : nullptr;
}

// Makes an object of class T and answers its handle in the pointer type H.
template <class H, class T> H HandleMakeAs(std::unique_ptr<T> object)
{
    return static_cast<H>(HandleMake(std::move(object)));
}
