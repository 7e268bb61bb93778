// Pixels brought from one surface to another, stretched and combined: what all blits and
// device-independent bitmaps end in.
#pragma once

#include "platform/drawing/pixel_region.h"
#include "platform/pixels/surface.h"

#include <optional>

class DeviceContext;

struct PixelTransfer {
    const Surface& source;
    RECT sourceBox; // boxes in device pixels; the sides of one swapped: mirrored
    RECT box;
    uint32_t operation = SRCCOPY;
    std::optional<COLORREF> key{}; // what becomes 1 on one-bit bitmaps; else light colours do
};

// The target must have pixels. Those whose sample lies outside the source stay.
void TransferPixels(DeviceContext& target, const PixelRegion& clip, const PixelTransfer& transfer);

RECT InOrder(const RECT& box);
RECT Intersect(const RECT& a, const RECT& b); // may be empty: test with IsEmpty
constexpr bool IsEmpty(const RECT& box)
{
    return box.left >= box.right || box.top >= box.bottom;
}
