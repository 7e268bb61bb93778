// Pixels of one surface made into those of another: by colour, unless the formats are equal.
#pragma once

#include "platform/pixels/surface.h"

#include <optional>
#include <span>

class PixelConversion
{
public:
    // Pixels 0 and 1 of a one-bit bitmap become the text and the background colour. On a one-bit
    // bitmap, pixels of the key colour become 1 and all others 0; without a key, light ones do.
    // For an "and", black becomes no bits and white all bits, wherever the target's table has them:
    // that is how images cut out their shape.
    PixelConversion(const Surface& from, const Surface& to, COLORREF text, COLORREF background,
                    std::optional<COLORREF> key = {}, bool cutsOut = false);

    bool IsIdentity() const { return way == Way::Same; }
    void Convert(std::span<uint32_t> pixels);

private:
    enum class Way { Same, Table, Widen, Narrow, Search };
    uint32_t PixelOf(COLORREF color) const;
    uint32_t Find(uint32_t pixel);

    const Surface& from;
    const Surface& to;
    std::optional<COLORREF> key;
    const bool cutsOut;
    Way way;
    std::vector<uint32_t> table; // of all pixel values up to 8 bits
    struct Found {
        uint32_t pixel = ~0u, result = 0;
    };
    std::vector<Found> found; // pixels converted before, by their low bits
};
