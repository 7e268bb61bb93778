// Regions and the clip, in device pixels whatever the mapping.
#include "platform/device/device_context.h"
#include "platform/drawing/polygon_spans.h"
#include "platform/metafile/metafile_recorder.h"
#include "platform/pixels/raster_operations.h"

#include <algorithm>
#include <new>

namespace
{

// A region of a polygon has boxes for each of its rows. So it ends where no surface reaches, and is
// refused when memory should not hold its boxes.
constexpr int kFarthestPixel = 1 << 16;
// At 16 bytes a box this is 256 MiB. The reach has 2^17 rows, so a figure with 128 runs in every
// one of them just fits.
constexpr size_t kMostBoxes = 1 << 24;

int KindOf(const PixelRegion& region)
{
    // Counts boxes, not shapes: an L needs two and is already complex.
    const size_t boxes = region.Boxes().size();
    return boxes == 0 ? NULLREGION : boxes == 1 ? SIMPLEREGION : COMPLEXREGION;
}

RECT BoxOf(const PixelRegion& region)
{
    // Emptiness is asked first, so that an empty region gives four zeros whatever its extents
    // hold.
    if (region.IsEmpty()) return {0, 0, 0, 0};
    const pixman_box32_t& bounds = region.Bounds();
    return {bounds.x1, bounds.y1, bounds.x2, bounds.y2};
}

HRGN MakeRegion(const PixelRegion& pixels)
{
    // Running out of memory throws here, which is why the callers that create regions catch
    // bad_alloc.
    return HandleMakeAs<HRGN>(std::make_unique<Region>(pixels));
}

Region* FindRegion(HRGN region)
{
    return HandleFindAs<Region>(region);
}

} // namespace

HRGN CreateRectRgn(int left, int top, int right, int bottom)
try {
    // Corners may come in any order: left 30 and right 10 give x1 = 10 and x2 = 30. The braces
    // matter, since minmax then returns values; with two plain arguments it would return
    // references to temporaries that are gone by the next line.
    const auto [x1, x2] = std::minmax({ClampToDevice(left), ClampToDevice(right)});
    const auto [y1, y2] = std::minmax({ClampToDevice(top), ClampToDevice(bottom)});
    return MakeRegion(PixelRegion(RECT{x1, y1, x2, y2}));
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

HRGN CreatePolygonRgn(const POINT* points, int count, int mode)
{
    constexpr RECT kReach{-kFarthestPixel, -kFarthestPixel, kFarthestPixel, kFarthestPixel};
    return CreatePolygonRgnIn(points, count, mode, &kReach);
}

HRGN CreatePolygonRgnIn(const POINT* points, int count, int mode, const RECT* box)
try {
    if (!points || count < 2 || mode < ALTERNATE || mode > WINDING) return nullptr;
    std::vector<POINT> figure(points, points + count);
    for (POINT& point : figure) {
        point = {ClampToDevice(point.x), ClampToDevice(point.y)};
    }
    std::vector<pixman_box32_t> boxes;
    // The scan keeps spans of `figure` and `count` and copies neither, so both must outlive it.
    PolygonScan scan(figure, {&count, 1}, mode, {box->left, box->top, box->right, box->bottom});
    scan.ForEachSpan([&boxes](int y, int left, int right) {
        // Stops at one box more than allowed. That bounds the memory while the scan runs on, and
        // still tells a list that is exactly full from one that is too long.
        if (boxes.size() <= kMostBoxes) boxes.push_back({left, y, right, y + 1});
    });
    if (boxes.size() > kMostBoxes) return nullptr;
    PixelRegion region;
    // init_rects overwrites the structure without freeing it, so the region made by the
    // constructor is finished first. No boxes at all give an empty region, not a null handle.
    pixman_region32_fini(&region.region);
    const bool isMade = pixman_region32_init_rects(&region.region, boxes.data(), int(boxes.size()));
    return isMade ? MakeRegion(region) : nullptr;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

int CombineRgn(HRGN out, HRGN a, HRGN b, int how)
{
    Region *target = FindRegion(out), *first = FindRegion(a), *second = FindRegion(b);
    // RGN_COPY reads only the first source, so its second handle may be null or unknown.
    if (!target || !first || (!second && how != RGN_COPY)) return RGN_ERROR;
    PixelRegion combined; // the target may be one of the others, and stays where memory ends
    pixman_region32_t* const result = &combined.region;
    int isDone = 0;
    switch (how) {
    case RGN_AND:
        isDone = pixman_region32_intersect(result, &first->pixels.region, &second->pixels.region);
        break;
    case RGN_OR:
        isDone = pixman_region32_union(result, &first->pixels.region, &second->pixels.region);
        break;
    case RGN_DIFF:
        isDone = pixman_region32_subtract(result, &first->pixels.region, &second->pixels.region);
        break;
    case RGN_COPY:
        isDone = pixman_region32_copy(result, &first->pixels.region);
        break;
    }
    // An unknown `how` matches no case and ends here as well, with the target untouched.
    if (!isDone) return RGN_ERROR;
    target->pixels = std::move(combined);
    return KindOf(target->pixels);
}

int GetRgnBox(HRGN region, RECT* box)
{
    const Region* found = FindRegion(region);
    if (!found || !box) return RGN_ERROR;
    *box = BoxOf(found->pixels);
    return KindOf(found->pixels);
}

int GetClipBox(HDC dc, RECT* box)
try {
    DeviceContext* context = FindContext(dc);
    if (!context || !box) return RGN_ERROR;
    const PixelRegion& visible = context->VisibleRegion();
    *box = BoxOf(visible);
    // Returns before the mapping, so an empty clip leaves plain zeros in the box.
    if (visible.IsEmpty()) return NULLREGION;
    const CoordinateMapping& mapping = context->state.mapping;
    // Both corners are converted before the box is overwritten, since it still holds the device
    // pixels they are read from. The kind returned below describes the region in device pixels.
    const POINT start = mapping.ToLogical({box->left, box->top});
    const POINT end = mapping.ToLogical({box->right, box->bottom});
    *box = {start.x, start.y, end.x, end.y};
    return KindOf(visible);
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return RGN_ERROR;
}

int SelectClipRgn(HDC dc, HRGN region)
try {
    DeviceContext* context = FindContext(dc);
    const Region* clip = FindRegion(region);
    // A null region is a valid request to remove the clip, while a handle that finds no region is
    // an error; testing `clip` alone would confuse the two.
    if (!context || context->Recorder() || (region && !clip)) return RGN_ERROR;
    if (clip) {
        context->state.clip = clip->pixels;
    } else {
        context->state.clip.reset();
    }
    // Comes after the new clip is in place. When copying the clip throws, this call is skipped.
    context->ClipChanged();
    return clip ? KindOf(clip->pixels) : SIMPLEREGION;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return RGN_ERROR;
}

int FillRgn(HDC dc, HRGN region, HBRUSH brush)
try {
    DeviceContext* context = FindContext(dc);
    const Region* area = FindRegion(region);
    const Brush* filling = HandleFindAs<Brush>(brush);
    if (!context || context->Recorder() || !area || !filling) return 0;
    Surface* surface = context->Pixels();
    // Having no surface or no ink counts as success with nothing painted; 0 is kept for bad
    // handles, recording contexts and lack of memory.
    if (!surface) return 1;
    const std::optional<Ink> ink = BrushInk(*context, *surface, *filling);
    if (!ink) return 1;
    SpanPainter painter(*surface, context->VisibleRegion(), *ink, context->state.rop2);
    // The boxes are already device pixels and go to the painter without the mapping. They do not
    // overlap, so a raster operation that depends on the old pixel meets each one once.
    for (const pixman_box32_t& box : area->pixels.Boxes()) {
        painter.Box({box.x1, box.y1, box.x2, box.y2});
    }
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}
