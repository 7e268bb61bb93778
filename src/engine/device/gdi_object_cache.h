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
        entries.reserve(capacity + 1); // an object that found no room here would be lost
        entries.resize(1);
    }
    CGdiObjectCache(const CGdiObjectCache&) = delete;
    CGdiObjectCache& operator=(const CGdiObjectCache&) = delete;
    ~CGdiObjectCache() { Clear(); }

    // False, with nothing selected, when the object can't be made, or when there is no room because
    // all others are selected somewhere.
    bool Select(HDC dc, const Record& record);
    bool Clear(); // false: objects that are still selected somewhere stay
    bool IsEmpty() const { return entries.size() == 1; }

private:
    struct ENTRY {
        Record record; // records are compared byte for byte
        uint32_t hash; // of the record
        HGDIOBJ object;
        uint16_t alike;        // the next one whose hash has the same place
        uint16_t older, newer; // by their last use, in a ring
    };

    HGDIOBJ Acquire(const Record& record);
    uint16_t Add(const Record& record, uint32_t hash); // 0: no object, or no room
    uint16_t TakeRoom();
    bool Delete(uint16_t entry);
    void MakeNewest(uint16_t entry);
    uint16_t& PlaceOf(uint32_t hash) { return places[hash % places.size()]; }

    const size_t capacity;
    std::vector<ENTRY> entries;          // the first one only closes the ring
    std::array<uint16_t, 1024> places{}; // by hashes: the first entry; 0: none
};

// A brush record of a packed DIB (BS_DIBPATTERN) hands its memory block over to the cache.
// The hatch kDithered makes a solid one a pattern of the engine's palette.
using CGdiBrushCache = CGdiObjectCache<LOGBRUSH>;
constexpr uint32_t kDithered = 1;
using CGdiPenCache = CGdiObjectCache<LOGPEN>;
using CGdiFontCache = CGdiObjectCache<LOGFONTA>;
