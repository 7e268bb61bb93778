// Pens, brushes and fonts made for one device context. The ones used last are kept and found again
// by the record that describes them, for drawing needs them at almost every primitive.
#pragma once

#include "platform/platform.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

template <class Record> class CGdiObjectCache
{
public:
    explicit CGdiObjectCache(size_t capacity) : capacity(capacity)
    {
        entries.reserve(capacity); // an object that found no room here would be lost
    }
    CGdiObjectCache(const CGdiObjectCache&) = delete;
    CGdiObjectCache& operator=(const CGdiObjectCache&) = delete;
    ~CGdiObjectCache() { Clear(); }

    // False, with nothing selected, when the object can't be made, or when there is no room because
    // all others are selected somewhere.
    bool Select(HDC dc, const Record& record);
    bool Clear(); // false: objects that are still selected somewhere stay
    bool IsEmpty() const { return entries.empty(); }

private:
    struct ENTRY {
        Record record; // records are compared byte for byte
        uint32_t hash; // of the record
        HGDIOBJ object;
        uint64_t lastUse;
    };

    HGDIOBJ Acquire(const Record& record);
    size_t Find(const Record& record, uint32_t hash); // the number of entries: there is none
    bool DeleteOldest();

    const size_t capacity;
    std::vector<ENTRY> entries;
    std::array<uint16_t, 1024> places{}; // by hashes: where a record was found last
    uint64_t uses = 0;
};

// A brush record of a packed DIB (BS_DIBPATTERN) hands its memory block over to the cache.
// The hatch kDithered makes a solid one a pattern of the engine's palette.
using CGdiBrushCache = CGdiObjectCache<LOGBRUSH>;
constexpr uint32_t kDithered = 1;
using CGdiPenCache = CGdiObjectCache<LOGPEN>;
using CGdiFontCache = CGdiObjectCache<LOGFONTA>;
