// A hash of the record tells where its object was found last, which is right nearly always.
#include "engine/device/gdi_object_cache.h"

#include "raster/dithering.h"

#include <algorithm>
#include <cstring>

namespace
{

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

template <class Record> size_t CGdiObjectCache<Record>::Find(const Record& record, uint32_t hash)
{
    const auto isSame = [&](const ENTRY& entry) {
        return entry.hash == hash && std::memcmp(&entry.record, &record, sizeof record) == 0;
    };
    uint16_t& place = places[hash % places.size()];
    if (place >= entries.size() || !isSame(entries[place])) {
        place = uint16_t(std::ranges::find_if(entries, isSame) - entries.begin());
    }
    return place;
}

template <class Record> HGDIOBJ CGdiObjectCache<Record>::Acquire(const Record& record)
{
    const uint32_t hash = HashOf(record);
    const size_t place = Find(record, hash);
    if (place < entries.size()) {
        entries[place].lastUse = ++uses;
        return entries[place].object;
    }
    const bool hasRoom = entries.size() < capacity || DeleteOldest();
    const HGDIOBJ object = hasRoom ? MakeObject(record) : nullptr;
    if (object) {
        entries.push_back({record, hash, object, ++uses});
    } else {
        ReleaseData(record);
    }
    return object;
}

// Objects that are selected somewhere stay.
template <class Record> bool CGdiObjectCache<Record>::DeleteOldest()
{
    uint64_t tried = 0;
    for (;;) {
        ENTRY* oldest = nullptr;
        for (ENTRY& entry : entries) {
            if (entry.lastUse > tried && (!oldest || entry.lastUse < oldest->lastUse))
                oldest = &entry;
        }
        if (!oldest) return false;
        tried = oldest->lastUse;
        if (!DeleteObject(oldest->object)) continue;
        ReleaseData(oldest->record);
        *oldest = entries.back();
        entries.pop_back();
        return true;
    }
}

template <class Record> bool CGdiObjectCache<Record>::Clear()
{
    while (DeleteOldest()) {
    }
    return entries.empty();
}

template class CGdiObjectCache<LOGPEN>;
template class CGdiObjectCache<LOGBRUSH>;
template class CGdiObjectCache<LOGFONTA>;
