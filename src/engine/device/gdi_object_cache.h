// Pens, brushes and fonts made for one device context. The ones used last are kept and found again
// by the record that describes them, for drawing needs them at almost every primitive.
#pragma once

#include "platform/platform.h"

#include <cstddef>
#include <vector>

template <class Record> class CGdiObjectCache
{
public:
    explicit CGdiObjectCache(size_t capacity) : capacity(capacity) {}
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
        HGDIOBJ object;
    };

    HGDIOBJ Acquire(const Record& record);
    size_t Evict(size_t count); // answers how many could be deleted

    const size_t capacity;
    std::vector<ENTRY> entries; // the one used last comes last
};

// A brush record of a packed DIB (BS_DIBPATTERN) hands its memory block over to the cache.
// The hatch kDithered makes a solid one a pattern of the engine's palette.
using CGdiBrushCache = CGdiObjectCache<LOGBRUSH>;
constexpr uint32_t kDithered = 1;
using CGdiPenCache = CGdiObjectCache<LOGPEN>;
using CGdiFontCache = CGdiObjectCache<LOGFONTA>;
