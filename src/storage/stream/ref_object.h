// The counted root of everything that several holders may share: symbols, their geometries,
// texts, pictures. Holders keep it through a CRefHandle and make it unique before they change it.
// Whoever makes a new one answers a handle, so that it always has a holder.
#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <utility>

class CRefObject;
template <class T> class CRefHandle;
using CObjectRef = CRefHandle<CRefObject>;

class CRefObject
{
public:
    CRefObject() = default;
    CRefObject(const CRefObject&) {} // the count is never copied
    CRefObject& operator=(const CRefObject&) { return *this; }
    virtual ~CRefObject()
    {
        if (isLinked) CutLinks();
    }

    // A new object that equals this one; or this object itself, where every holder must go on
    // seeing its changes. Null when no copy can be made.
    virtual CObjectRef Clone() = 0;

    // What drawing it costs, in symbols: files repeat no more than can be drawn in seconds.
    virtual uint32_t GetDrawWeight() const { return 0; }
    // Whether others know this very object, so that a second one wouldn't do in a file.
    virtual bool IsOnlyOne() const { return false; }
    // Whether files of a version hold it otherwise in each of the groups that share it.
    virtual bool VariesWithPlace(uint16_t /*formatVersion*/) { return false; }

    uint32_t GetRefCount() const { return refCount; }

    static void AddRef(CRefObject* object)
    {
        if (object) ++object->refCount;
    }
    // Deletes the object when this was the last reference, or when nobody holds it.
    static void Release(CRefObject* object)
    {
        if (!object) return;
        if (object->refCount > 1) {
            --object->refCount;
            return;
        }
        object->refCount = 0;
        delete object;
    }

private:
    friend class CWeakRef;
    void CutLinks();

    uint32_t refCount : 31 = 0;
    uint32_t isLinked : 1 = 0; // by a CWeakRef
};

// A link that doesn't keep its object alive, and is null when the object is gone.
class CWeakRef
{
public:
    explicit CWeakRef(CRefObject* object);
    CRefObject* Get() const { return link ? *link : nullptr; }

private:
    std::shared_ptr<CRefObject*> link; // shared by all links to the object
};

template <class T> class CRefHandle
{
public:
    CRefHandle() = default;
    CRefHandle(std::nullptr_t) {}
    explicit CRefHandle(T* object) : object(object) { CRefObject::AddRef(object); }
    CRefHandle(const CRefHandle& other) : CRefHandle(other.object) {}
    CRefHandle(CRefHandle&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    template <std::derived_from<T> Other> CRefHandle(const CRefHandle<Other>& other)
        : CRefHandle(other.Get())
    {
    }
    ~CRefHandle() { CRefObject::Release(object); }

    CRefHandle& operator=(const CRefHandle& other)
    {
        Assign(other.object);
        return *this;
    }
    CRefHandle& operator=(CRefHandle&& other) noexcept
    {
        std::swap(object, other.object);
        return *this;
    }

    T* Get() const { return object; }
    T* operator->() const { return object; }
    T& operator*() const { return *object; }
    explicit operator bool() const { return object != nullptr; }

    void Assign(T* other)
    {
        if (other == object) return;
        CRefObject::AddRef(other); // first: the old object may be all that holds the new one
        CRefObject::Release(std::exchange(object, other));
    }
    void Release() { CRefObject::Release(std::exchange(object, nullptr)); }

    // Replaces an object that others hold too by an own copy; the caller may change the result.
    T* MakeUnique()
    {
        if (object && object->GetRefCount() > 1) {
            if (const CObjectRef clone = object->Clone()) Assign(static_cast<T*>(clone.Get()));
        }
        return object;
    }

private:
    T* object = nullptr;
};

template <class T, class... Arguments> CRefHandle<T> MakeRef(Arguments&&... arguments)
{
    return CRefHandle<T>(new T(std::forward<Arguments>(arguments)...));
}

template <class T> CRefHandle<T> CloneRef(T& object)
{
    return CRefHandle<T>(static_cast<T*>(object.Clone().Get()));
}

template <class T> CRefHandle<T> RefAs(const CObjectRef& object) // null: of another class
{
    return CRefHandle<T>(dynamic_cast<T*>(object.Get()));
}
