// The entries are few enough to look at one after the other.
#include "engine/text/glyph_cache.h"

#include <algorithm>
#include <cstring>

// Finds a glyph by character, curve form and every byte of its font record, bytes after the face's
// NUL included, and replaces the oldest once the cache is full.
const GLYPHCACHEENTRY* CGlyphCache::Find(uint32_t character, bool asBeziers,
                                         const LOGFONTA& font) const
{
    const auto found = std::ranges::find_if(entries, [&](const GLYPHCACHEENTRY& entry) {
        return entry.character == character && entry.asBeziers == asBeziers &&
               std::memcmp(&entry.font, &font, sizeof font) == 0;
    });
    return found == entries.end() ? nullptr : &*found;
}

const GLYPHCACHEENTRY& CGlyphCache::Add(GLYPHCACHEENTRY glyph)
{
    if (entries.size() < kCapacity) return entries.emplace_back(std::move(glyph));
    GLYPHCACHEENTRY& replaced = entries[oldest];
    // The 53rd glyph replaces entry 0, the next one entry 1.
    oldest = (oldest + 1) % kCapacity;
    return replaced = std::move(glyph);
}
