// Outlines of the letters used last, at one size for all: they are scaled when they are drawn.
#pragma once

#include "geometry/geometry_types.h"

#include <vector>

struct GLYPHCACHEENTRY {
    uint32_t character = 0; // of two bytes: lead * 256 + trail
    bool asBeziers = false; // else polygons
    LOGFONTA font{};        // as it was measured: at the size of all entries, upright
    int32_t averageWidth = 0;
    SIZE advance{0, 0}; // and the height of the cell
    POLYLIST outline;   // from the top-left corner of the cell, y downward
};

// Letters leave in the order in which they came; being used does not keep them.
class CGlyphCache
{
public:
    static constexpr size_t kCapacity = 52;

    const GLYPHCACHEENTRY* Find(uint32_t character, bool asBeziers, const LOGFONTA& font) const;
    const GLYPHCACHEENTRY& Add(GLYPHCACHEENTRY glyph);

private:
    std::vector<GLYPHCACHEENTRY> entries;
    size_t oldest = 0;
};
