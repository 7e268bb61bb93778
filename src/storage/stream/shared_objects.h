// The objects that a stream has met, found by their id and by their address in constant time.
#pragma once

#include "storage/stream/ref_object.h"

#include <cstdint>
#include <unordered_map>

class CSharedObjects
{
public:
    // Stores the object under the id, which must be above 0; answers the highest id in use.
    int32_t Add(int32_t id, CRefObject* object, bool raw);
    // Minus the object's id when it is known, else a new id above all others.
    int32_t FindOrAdd(CRefObject* object, bool raw);
    CRefObject* Get(int32_t id) const; // id: zero or negative, as stored
    void Remove(const CRefObject* object);
    void Clear(); // the next new id is 1

    // How many levels of objects lie inside a known one.
    void SetHeight(const CRefObject* object, uint32_t height);
    uint32_t GetHeight(const CRefObject* object) const;

private:
    struct Entry {
        CRefHandle<CRefObject> held;  // empty for a raw entry
        CRefObject* object = nullptr; // a raw entry's object may not be counted at all
        int32_t olderId = 0;          // another id of the same object; 0: none
        uint32_t height = 0;
    };
    void Unlink(int32_t id, const Entry& entry);

    std::unordered_map<int32_t, Entry> entries;
    std::unordered_map<const CRefObject*, int32_t> ids; // the newest id of each object
    int32_t lastId = 1;                                 // a fresh stream gives 2 first
};
