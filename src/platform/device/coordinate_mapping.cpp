// Map modes, origins and extents, and the calls that set them.
#include "platform/device/coordinate_mapping.h"

#include "platform/device/device_context.h"
#include "platform/metafile/metafile_recorder.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <utility>

namespace
{

// a x b / c, halves away from zero. A difference of two 32-bit numbers times a third one fits.
int64_t Scale(int64_t a, int64_t b, int64_t c)
{
    // Adding half the divisor, with the sign of the product, before a division that truncates
    // gives the rounding: 7 x 1 / 2 becomes 8 / 2 = 4, and -7 becomes -8 / 2 = -4. The divisor
    // must not be zero.
    const int64_t product = a * b, half = std::abs(c) / 2;
    return (product < 0 ? product - half : product + half) / c;
}

int32_t ClampToInt(int64_t value)
{
    return int32_t(std::clamp<int64_t>(value, INT_MIN, INT_MAX));
}

// Logical units to an inch in the modes MM_LOMETRIC to MM_TWIPS.
constexpr int kUnitsPerInch[] = {254, 2540, 100, 1000, 1440};

// Shrinks the larger side of the viewport until both directions have the same scale.
void MakeIsotropic(CoordinateMapping& mapping)
{
    const SIZE window = mapping.windowExtent;
    SIZE& viewport = mapping.viewportExtent;
    // Compares the scales viewport / window of both directions by multiplying crosswise, which
    // avoids fractions. Window 100 x 50 and viewport 400 x 100 give 20000 against 10000, so cx
    // shrinks to 10000 / 50 = 200 and both scales are 2.
    const int64_t across = std::abs(int64_t{viewport.cx} * window.cy);
    const int64_t down = std::abs(int64_t{viewport.cy} * window.cx);
    const auto shrink = [](int32_t& side, int64_t size) {
        // At least 1, since ToLogical divides by the viewport's extent. The sign is kept below, so
        // an axis that runs backwards goes on doing so.
        const int32_t shrunk = ClampToInt(std::max<int64_t>(size, 1));
        side = side < 0 ? -shrunk : shrunk;
    };
    if (across > down) {
        shrink(viewport.cx, Scale(down, 1, std::abs(int64_t{window.cy})));
    } else if (down > across) {
        shrink(viewport.cy, Scale(across, 1, std::abs(int64_t{window.cx})));
    }
}

int SetOrigin(HDC dc, POINT CoordinateMapping::* field, POINT origin, POINT* old, uint16_t function)
{
    DeviceContext* context = FindContext(dc);
    if (!context) return 0;
    POINT& place = context->state.mapping.*field;
    // Filled before the recorder's branch, so a metafile context reports its old origin as well.
    if (old) *old = place;
    // What a metafile context measures is always in pixels: it only writes the mapping down.
    if (MetafileRecorder* recorder = context->Recorder()) {
        return recorder->Record(function, {origin.x, origin.y});
    }
    place = origin;
    return 1;
}

int SetExtent(HDC dc, SIZE CoordinateMapping::* field, SIZE extent, SIZE* old, uint16_t function)
{
    DeviceContext* context = FindContext(dc);
    if (!context) return 0;
    CoordinateMapping& mapping = context->state.mapping;
    if (old) *old = mapping.*field;
    if (MetafileRecorder* recorder = context->Recorder()) {
        return recorder->Record(function, {extent.cx, extent.cy});
    }
    // In the other modes the extents belong to the mode itself. The call then counts as successful
    // but changes nothing.
    if (mapping.mode < MM_ISOTROPIC) return 1;
    // Either extent can become a divisor in ToDevice or ToLogical, so zero is refused before
    // anything is stored.
    if (extent.cx == 0 || extent.cy == 0) return 0;
    mapping.*field = extent;
    // Runs for the window's extent too, and only ever shrinks the viewport, so the window should
    // be set first. Starting from 1 x 1, viewport 400 x 100 is cut to 100 x 100; a window of 100 x
    // 50 set afterwards makes it 100 x 50, a scale of 1 instead of 2.
    if (mapping.mode == MM_ISOTROPIC) MakeIsotropic(mapping);
    return 1;
}

int GetOrigin(HDC dc, POINT CoordinateMapping::* field, POINT* origin)
{
    const DeviceContext* context = FindContext(dc);
    if (!context || !origin) return 0;
    *origin = context->state.mapping.*field;
    return 1;
}

int OffsetOrigin(HDC dc, POINT CoordinateMapping::* field, POINT by, POINT* old)
{
    DeviceContext* context = FindContext(dc);
    // Unlike SetOrigin, this records nothing: a metafile context gets 0 and old stays untouched.
    if (!context || context->Recorder()) return 0;
    POINT& place = context->state.mapping.*field;
    if (old) *old = place;
    place = {ClampToInt(int64_t{place.x} + by.x), ClampToInt(int64_t{place.y} + by.y)};
    return 1;
}

int ScaleExtent(HDC dc, SIZE CoordinateMapping::* field, SIZE factor, SIZE divisor, SIZE* old)
{
    DeviceContext* context = FindContext(dc);
    if (!context || context->Recorder() || divisor.cx == 0 || divisor.cy == 0) return 0;
    const SIZE extent = context->state.mapping.*field;
    // Truncates towards zero, where Scale would round: 5 x 1 / 2 gives 2. An extent of 1 halved
    // becomes 0, which SetExtent refuses in the modes with free extents.
    const SIZE scaled{ClampToInt(int64_t{extent.cx} * factor.cx / divisor.cx),
                      ClampToInt(int64_t{extent.cy} * factor.cy / divisor.cy)};
    // The function code 0 is never recorded, because metafile contexts have already been turned
    // away above.
    return SetExtent(dc, field, scaled, old, 0);
}

} // namespace

POINT CoordinateMapping::ToDevice(POINT logical) const
{
    // Subtracts in 64 bits, as two 32-bit coordinates can lie further apart than 32 bits hold.
    // With window origin 10, extents 100 to 200 and viewport origin 5, logical 60 becomes 50 x 200
    // / 100 + 5 = 105.
    int64_t x = int64_t{logical.x} - windowOrigin.x, y = int64_t{logical.y} - windowOrigin.y;
    if (mode != MM_TEXT) {
        x = Scale(x, viewportExtent.cx, windowExtent.cx);
        y = Scale(y, viewportExtent.cy, windowExtent.cy);
    }
    return {ClampToDevice(x + viewportOrigin.x), ClampToDevice(y + viewportOrigin.y)};
}

RECT CoordinateMapping::ToDevice(const RECT& logical) const
{
    const POINT a = ToDevice(POINT{logical.left, logical.top});
    const POINT b = ToDevice(POINT{logical.right, logical.bottom});
    // Sorted, because extents of opposite sign swap the sides; in the metric modes the logical top
    // can land below the bottom.
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

RECT CoordinateMapping::BoxToDevice(int x, int y, int width, int height) const
{
    // Maps both corners instead of scaling the size, so boxes that touch share the same device
    // edge despite rounding. The corners are not sorted: a negative width or a turned axis gives
    // right less than left.
    const POINT corner = ToDevice(POINT{x, y});
    const POINT opposite =
        ToDevice(POINT{ClampToInt(int64_t{x} + width), ClampToInt(int64_t{y} + height)});
    return {corner.x, corner.y, opposite.x, opposite.y};
}

POINT CoordinateMapping::ToLogical(POINT device) const
{
    int64_t x = int64_t{device.x} - viewportOrigin.x, y = int64_t{device.y} - viewportOrigin.y;
    if (mode != MM_TEXT) {
        // The inverse of ToDevice, with the extents exchanged. Rounding can lose the way back: at
        // 254 units to 96 pixels, logical 1 maps to pixel 0, which returns as 0.
        x = Scale(x, windowExtent.cx, viewportExtent.cx);
        y = Scale(y, windowExtent.cy, viewportExtent.cy);
    }
    return {ClampToInt(x + windowOrigin.x), ClampToInt(y + windowOrigin.y)};
}

int CoordinateMapping::WidthToDevice(int width) const
{
    // A distance, so the origins stay out of it. The sign follows the extents and can turn
    // negative, as heights do in the metric modes.
    return ClampToDevice(mode == MM_TEXT ? width
                                         : Scale(width, viewportExtent.cx, windowExtent.cx));
}

int CoordinateMapping::HeightToDevice(int height) const
{
    return ClampToDevice(mode == MM_TEXT ? height
                                         : Scale(height, viewportExtent.cy, windowExtent.cy));
}

int SetMapMode(HDC dc, int mode)
{
    DeviceContext* context = FindContext(dc);
    if (!context || mode < MM_TEXT || mode > MM_ANISOTROPIC) return 0;
    CoordinateMapping& mapping = context->state.mapping;
    if (MetafileRecorder* recorder = context->Recorder()) {
        // The recorded mode is not applied, so the result remains the mode the context itself has.
        return recorder->Record(META_SETMAPMODE, {mode}) ? mapping.mode : 0;
    }
    if (mode == MM_TEXT) {
        mapping.windowExtent = mapping.viewportExtent = {1, 1};
    } else if (mode < MM_ISOTROPIC) {
        // The branches leave only MM_LOMETRIC to MM_TWIPS here, so the index runs from 0 to 4.
        const int units = kUnitsPerInch[mode - MM_LOMETRIC];
        // Both extents describe one inch, in logical units and in pixels. At 96 pixels to the inch
        // MM_LOMETRIC maps 254 units to 96 pixels; the minus below makes y grow upwards.
        mapping.windowExtent = {units, units};
        mapping.viewportExtent = {context->driver->Capability(LOGPIXELSX),
                                  -context->driver->Capability(LOGPIXELSY)};
    } else if (mode == MM_ISOTROPIC) {
        // Starts from the extents the previous mode left behind. MM_ANISOTROPIC takes them over
        // without any change.
        MakeIsotropic(mapping);
    }
    return std::exchange(mapping.mode, mode);
}

int SetWindowOrgEx(HDC dc, int x, int y, POINT* old)
{
    return SetOrigin(dc, &CoordinateMapping::windowOrigin, {x, y}, old, META_SETWINDOWORG);
}

int SetViewportOrgEx(HDC dc, int x, int y, POINT* old)
{
    return SetOrigin(dc, &CoordinateMapping::viewportOrigin, {x, y}, old, META_SETVIEWPORTORG);
}

int SetWindowExtEx(HDC dc, int x, int y, SIZE* old)
{
    return SetExtent(dc, &CoordinateMapping::windowExtent, {x, y}, old, META_SETWINDOWEXT);
}

int SetViewportExtEx(HDC dc, int x, int y, SIZE* old)
{
    return SetExtent(dc, &CoordinateMapping::viewportExtent, {x, y}, old, META_SETVIEWPORTEXT);
}

int GetWindowOrgEx(HDC dc, POINT* origin)
{
    return GetOrigin(dc, &CoordinateMapping::windowOrigin, origin);
}

int GetViewportOrgEx(HDC dc, POINT* origin)
{
    return GetOrigin(dc, &CoordinateMapping::viewportOrigin, origin);
}

int OffsetWindowOrgEx(HDC dc, int dx, int dy, POINT* old)
{
    return OffsetOrigin(dc, &CoordinateMapping::windowOrigin, {dx, dy}, old);
}

int OffsetViewportOrgEx(HDC dc, int dx, int dy, POINT* old)
{
    return OffsetOrigin(dc, &CoordinateMapping::viewportOrigin, {dx, dy}, old);
}

int ScaleWindowExtEx(HDC dc, int xFactor, int xDivisor, int yFactor, int yDivisor, SIZE* old)
{
    // Callers pass factor and divisor by axis; here they are regrouped into one pair of factors
    // and one of divisors.
    return ScaleExtent(dc, &CoordinateMapping::windowExtent, {xFactor, yFactor},
                       {xDivisor, yDivisor}, old);
}

int ScaleViewportExtEx(HDC dc, int xFactor, int xDivisor, int yFactor, int yDivisor, SIZE* old)
{
    return ScaleExtent(dc, &CoordinateMapping::viewportExtent, {xFactor, yFactor},
                       {xDivisor, yDivisor}, old);
}

int LPtoDP(HDC dc, POINT* points, int count)
{
    const DeviceContext* context = FindContext(dc);
    // A null array is accepted only with a count of 0, which succeeds without doing anything.
    if (!context || count < 0 || (!points && count != 0)) return 0;
    for (int i = 0; i < count; ++i) {
        // Converts in place, each point on its own, so the logical values are gone afterwards.
        points[i] = context->state.mapping.ToDevice(points[i]);
    }
    return 1;
}
