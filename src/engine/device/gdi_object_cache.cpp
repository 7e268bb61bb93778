// Hashes of the records lead to their objects. These form a ring from the oldest to the newest.
#include "engine/device/gdi_object_cache.h"

#include "raster/dithering.h"

#include <cstring>
#include <utility>

namespace
{

// Turns pen, brush and font records into GDI objects and keeps them for reuse. A lookup follows
// the chain of entries that share a hash place, and on a miss an object is made and room is taken
// for it, if need be from the oldest one that GDI lets go. Entry 0 holds no object: it closes the
// ring, and so index 0 can also mean "none" in chains and results.
HGDIOBJ MakeObject(const LOGPEN& pen)
{
    return CreatePenIndirect(&pen);
}

HGDIOBJ MakeObject(const LOGBRUSH& brush)
{
    const bool isDithered = brush.lbStyle == BS_SOLID && brush.lbHatch == kDithered;
    return isDithered ? DibCreateColorBrush(brush.lbColor) : CreateBrushIndirect(&brush);
}

HGDIOBJ MakeObject(const LOGFONTA& font)
{
    return CreateFontIndirectA(&font);
}

template <class Record> uint32_t HashOf(const Record& record)
{
    uint32_t words[sizeof record / sizeof(uint32_t)], hash = 0;
    std::memcpy(words, &record, sizeof words);
    for (const uint32_t word : words)
        hash = (hash ^ word) * 0x9E3779B1u;
    // The multiplications carry differences upwards, so the upper half is the better mixed one.
    return hash >> 16;
}

template <class Record> void ReleaseData(const Record&) {}

// A brush has its own copy of the pixels. The packed DIB was handed over with the record, the
// bitmap of a BS_PATTERN brush belongs to its image.
void ReleaseData(const LOGBRUSH& brush)
{
    if (brush.lbStyle == BS_DIBPATTERN)
        GlobalFree(static_cast<HGLOBAL>(HandleFromValue(brush.lbHatch)));
}

} // namespace

template <class Record> bool CGdiObjectCache<Record>::Select(HDC dc, const Record& record)
{
    const HGDIOBJ object = Acquire(record);
    return object && SelectObject(dc, object);
}

template <class Record> HGDIOBJ CGdiObjectCache<Record>::Acquire(const Record& record)
{
    const uint32_t hash = HashOf(record);
    const auto isSame = [&](const ENTRY& entry) {
        // Bytes without meaning count too: two fonts whose names differ only behind the
        // terminating null get an entry each.
        return entry.hash == hash && std::memcmp(&entry.record, &record, sizeof record) == 0;
    };
    uint16_t found = PlaceOf(hash);
    while (found != 0 && !isSame(entries[found]))
        found = entries[found].alike;
    if (found == 0) found = Add(record, hash);
    if (found == 0) return nullptr;
    MakeNewest(found);
    return entries[found].object;
}

template <class Record> uint16_t CGdiObjectCache<Record>::Add(const Record& record, uint32_t hash)
{
    const HGDIOBJ object = MakeObject(record);
    // Room is taken only once the object exists, so a failed creation drops no other one.
    const uint16_t added = object ? TakeRoom() : 0;
    if (added == 0) {
        DeleteObject(object);
        // The record's data belongs to the cache even when nothing is kept.
        ReleaseData(record);
        return 0;
    }
    ENTRY& entry = entries[added];
    entry.record = record;
    entry.hash = hash;
    entry.object = object;
    entry.alike = std::exchange(PlaceOf(hash), added);
    return added;
}

template <class Record> uint16_t CGdiObjectCache<Record>::TakeRoom()
{
    const auto next = uint16_t(entries.size());
    // Entry 0 counts in the size: with a capacity of 2, entries 1 and 2 are appended, and at a
    // size of 3 an old one must go.
    if (next <= capacity) {
        ENTRY& alone = entries.emplace_back();
        // Linked to itself, it can be taken out of a ring by MakeNewest like any other.
        alone.older = alone.newer = next;
        return next;
    }
    uint16_t oldest = entries[0].newer;
    while (oldest != 0 && !Delete(oldest))
        oldest = entries[oldest].newer;
    return oldest;
}

// Objects that are selected somewhere stay.
template <class Record> bool CGdiObjectCache<Record>::Delete(uint16_t entry)
{
    ENTRY& deleted = entries[entry];
    // Emptied by a Clear that couldn't finish; it has already left its chain.
    if (!deleted.object) return true;
    if (!DeleteObject(deleted.object)) return false;
    ReleaseData(deleted.record);
    deleted.object = nullptr;
    uint16_t* link = &PlaceOf(deleted.hash);
    while (*link != entry)
        link = &entries[*link].alike;
    *link = deleted.alike;
    return true;
}

template <class Record> void CGdiObjectCache<Record>::MakeNewest(uint16_t entry)
{
    ENTRY &used = entries[entry], &ends = entries[0];
    entries[used.older].newer = used.newer;
    entries[used.newer].older = used.older;
    // Read after the unlinking, or an entry that was already the newest would link to itself.
    used.older = ends.older;
    used.newer = 0;
    entries[used.older].newer = ends.older = entry;
}

template <class Record> bool CGdiObjectCache<Record>::Clear()
{
    bool isEmpty = true;
    // Delete leaves the ring's links alone, so the walk can go on from a deleted entry.
    for (uint16_t entry = entries[0].newer; entry != 0; entry = entries[entry].newer)
        isEmpty &= Delete(entry);
    // By now the deletions have set all places back to 0, so no index outlives its entry.
    if (isEmpty) entries.assign(1, {});
    return isEmpty;
}

template class CGdiObjectCache<LOGPEN>;
template class CGdiObjectCache<LOGBRUSH>;
template class CGdiObjectCache<LOGFONTA>;
