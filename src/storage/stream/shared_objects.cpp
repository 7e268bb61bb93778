// Two maps that mirror each other: entries by id, and for each object the newest of its ids, from
// which its entries lead on to the older ones.
#include "storage/stream/shared_objects.h"

#include <algorithm>

int32_t CSharedObjects::Add(int32_t id, CRefObject* object, bool raw)
{
    if (id <= 0) return 0;
    // Held first: the entry that it replaces may be all that keeps it.
    CRefHandle<CRefObject> held(raw ? nullptr : object);
    Entry& entry = entries[id];
    Unlink(id, entry);
    entry = Entry{};
    int32_t& newestId = ids[object];
    entry.held = std::move(held);
    entry.object = object;
    entry.olderId = std::exchange(newestId, id);
    lastId = std::max(lastId, id);
    return lastId;
}

int32_t CSharedObjects::FindOrAdd(CRefObject* object, bool raw)
{
    if (const auto known = ids.find(object); known != ids.end()) return -known->second;
    if (lastId == INT32_MAX) return 0;
    return Add(lastId + 1, object, raw);
}

CRefObject* CSharedObjects::Get(int32_t id) const
{
    if (id >= 0 || id == INT32_MIN) return nullptr;
    const auto found = entries.find(-id);
    return found == entries.end() ? nullptr : found->second.object;
}

void CSharedObjects::Remove(const CRefObject* object)
{
    for (auto known = ids.find(object); known != ids.end(); known = ids.find(object)) {
        const auto entry = entries.find(known->second);
        Unlink(entry->first, entry->second);
        entries.erase(entry);
    }
}

void CSharedObjects::Clear()
{
    entries.clear();
    ids.clear();
    lastId = 0;
}

void CSharedObjects::SetHeight(const CRefObject* object, uint32_t height)
{
    if (const auto known = ids.find(object); known != ids.end()) {
        entries[known->second].height = height;
    }
}

uint32_t CSharedObjects::GetHeight(const CRefObject* object) const
{
    const auto known = ids.find(object);
    return known == ids.end() ? 0 : entries.at(known->second).height;
}

void CSharedObjects::Unlink(int32_t id, const Entry& entry)
{
    const auto known = ids.find(entry.object);
    if (known == ids.end()) return;
    int32_t* link = &known->second;
    while (*link != id && *link != 0)
        link = &entries[*link].olderId;
    if (*link == id) *link = entry.olderId;
    if (known->second == 0) ids.erase(known);
}
