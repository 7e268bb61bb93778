// From logical to device coordinates: map modes, origins and extents.
#pragma once

#include "platform/platform.h"

#include <algorithm>

// Device coordinates stay within these, so that 64-bit products of two of them are safe.
inline constexpr int32_t kDeviceLimit = 1 << 30;
constexpr int32_t ClampToDevice(int64_t value)
{
    return int32_t(std::clamp<int64_t>(value, -kDeviceLimit, kDeviceLimit));
}

struct CoordinateMapping {
    int mode = MM_TEXT;
    POINT windowOrigin{0, 0}, viewportOrigin{0, 0};
    SIZE windowExtent{1, 1}, viewportExtent{1, 1};

    // Most contexts map nothing: callers test this once and leave their points as they are.
    bool IsIdentity() const
    {
        return mode == MM_TEXT && windowOrigin.x == 0 && windowOrigin.y == 0 &&
               viewportOrigin.x == 0 && viewportOrigin.y == 0;
    }
    POINT ToDevice(POINT logical) const;      // rounded like MulDiv, within +-kDeviceLimit
    RECT ToDevice(const RECT& logical) const; // sides put in order after mapping
    // From a corner and extents that may be negative; sides may stay swapped, which mirrors.
    RECT BoxToDevice(int x, int y, int width, int height) const;
    POINT ToLogical(POINT device) const;
    int WidthToDevice(int width) const; // by the extents alone; keeps the sign
    int HeightToDevice(int height) const;
};
