// Blits, filled boxes, scrolling and single pixels.
#include "platform/pixels/blits.h"

#include "platform/device/device_context.h"
#include "platform/metafile/metafile_recorder.h"
#include "platform/pixels/dib_format.h"
#include "platform/pixels/pixel_transfer.h"
#include "platform/pixels/raster_operations.h"

#include <new>

namespace
{

// Takes device pixels, so callers map their point first. GetPixel and SetPixel ask this before
// they touch the surface.
bool IsVisible(DeviceContext& context, POINT point)
{
    return pixman_region32_contains_point(&context.VisibleRegion().region, point.x, point.y,
                                          nullptr);
}

// The part that is read travels as a device-independent bitmap.
int RecordBlit(DeviceContext& context, int x, int y, int width, int height, const Surface& source,
               const RECT& box, uint32_t operation)
{
    // Only pixels that exist can be packed. InOrder is for mirrored boxes, whose sides are
    // swapped.
    const RECT part = Intersect(InOrder(box), {0, 0, source.width, source.height});
    // A box that misses the source altogether adds no record and still counts as success.
    if (IsEmpty(part)) return 1;
    const ContextState& state = context.state;
    // The source box is given relative to the packed part but keeps its full size, so the scale
    // stays right when it was cut. A box from -5 to 20 packs the columns 0 to 20 and is recorded
    // as starting at -5 with a width of 25. The target stays in logical units. For a monochrome
    // source, zeros get the text colour and ones the background colour.
    return context.Recorder()->RecordDib(
        META_DIBSTRETCHBLT, operation,
        {x, y, width, height, box.left - part.left, box.top - part.top, box.right - box.left,
         box.bottom - box.top},
        DibPack(source, part, ResolveColor(context, state.textColor),
                ResolveColor(context, state.backgroundColor)));
}

// Records hold 16-bit numbers, so an operation or a colour goes in as two halves. PATCOPY,
// 0x00F00021, becomes 240 and 33.
int16_t LowWord(uint32_t value)
{
    return int16_t(value);
}

} // namespace

// The box is in device pixels already. A context without pixels counts as success, as there is
// nothing to paint.
int FillBox(DeviceContext& context, const RECT& box, const Brush& brush, uint32_t operation)
try {
    Surface* pixels = context.Pixels();
    if (!pixels) return 1;
    // With a table of colours, pixels of all ones or all zeros needn't be white or black. A solid
    // brush looks the colour up instead. The call goes just one level deep, since PATCOPY doesn't
    // meet this condition.
    if (!pixels->colors.empty() && (operation == WHITENESS || operation == BLACKNESS)) {
        const COLORREF color = operation == WHITENESS ? RGB(255, 255, 255) : RGB(0, 0, 0);
        return FillBox(context, box, Brush({BS_SOLID, color, 0}), PATCOPY); // wherever that stands
    }
    // Operations without a pattern, such as DSTINVERT, take an empty ink, which is not the same as
    // none: only a brush that yields no ink ends the call below.
    const std::optional<Ink> ink =
        UsesPattern(operation) ? BrushInk(context, *pixels, brush) : Ink{};
    if (!ink) return 1;
    SpanPainter(*pixels, context.VisibleRegion(), *ink, Rop2OfTernary(operation)).Box(InOrder(box));
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

// The sizes are equal in logical units only. If the two contexts map them differently, this
// stretches as well.
int BitBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
           uint32_t operation)
{
    return StretchBlt(dc, x, y, width, height, source, sourceX, sourceY, width, height, operation);
}

int StretchBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
               int sourceWidth, int sourceHeight, uint32_t operation)
try {
    // Without a use for the source, its handle isn't even looked up, so it may be null. PatBlt
    // refuses the operations that do use one, so the two never call each other in circles.
    if (!UsesSource(operation)) return PatBlt(dc, x, y, width, height, operation);
    DeviceContext* context = FindContext(dc);
    DeviceContext* from = FindContext(source);
    const Surface* pixels = from ? from->Pixels() : nullptr;
    if (!context || !pixels) return 0;
    // The source box goes through the mapping of the source context, the target box below through
    // that of the target.
    const RECT sourceBox =
        from->state.mapping.BoxToDevice(sourceX, sourceY, sourceWidth, sourceHeight);
    // Comes before the question for pixels, since a recording context takes logical units and
    // needs no surface.
    if (context->Recorder()) {
        return RecordBlit(*context, x, y, width, height, *pixels, sourceBox, operation);
    }
    if (!context->Pixels()) return 1;
    // The key is the background colour of the source context, and is resolved there too, not in
    // the target.
    TransferPixels(*context, context->VisibleRegion(),
                   {.source = *pixels,
                    .sourceBox = sourceBox,
                    .box = context->state.mapping.BoxToDevice(x, y, width, height),
                    .operation = operation,
                    .key = ResolveColor(*from, from->state.backgroundColor)});
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int PatBlt(HDC dc, int x, int y, int width, int height, uint32_t operation)
{
    DeviceContext* context = FindContext(dc);
    if (!context || UsesSource(operation)) return 0;
    if (MetafileRecorder* recorder = context->Recorder()) {
        // The operation's high word goes before its low word, as SetPixel does with its colour.
        return recorder->Record(
            META_PATBLT, {x, y, width, height, LowWord(operation >> 16), LowWord(operation)});
    }
    return FillBox(*context, context->state.mapping.BoxToDevice(x, y, width, height),
                   *context->state.brush, operation);
}

int FillRect(HDC dc, const RECT* box, HBRUSH brush)
{
    DeviceContext* context = FindContext(dc);
    const auto* chosen = HandleFindAs<Brush>(brush);
    // These boxes aren't recorded: on a metafile the call fails.
    if (!context || !box || !chosen || context->Recorder()) return 0;
    return FillBox(*context, context->state.mapping.ToDevice(*box), *chosen, PATCOPY);
}

int InvertRect(HDC dc, const RECT* box)
{
    DeviceContext* context = FindContext(dc);
    if (!context || !box || context->Recorder()) return 0;
    // DSTINVERT uses no pattern, so the selected brush is passed only because FillBox wants one,
    // and its colour has no effect.
    return FillBox(*context, context->state.mapping.ToDevice(*box), *context->state.brush,
                   DSTINVERT);
}

int ScrollDC(HDC dc, int dx, int dy, const RECT* scroll, const RECT* clip, HRGN bare, RECT* bareBox)
try {
    DeviceContext* context = FindContext(dc);
    auto* bareRegion = HandleFindAs<Region>(bare);
    // `bare` may be null, but a handle that is given must be that of a region.
    if (!context || context->Recorder() || (bare && !bareRegion)) return 0;
    const CoordinateMapping& mapping = context->state.mapping;
    dx = mapping.WidthToDevice(dx);
    dy = mapping.HeightToDevice(dy);
    // A copy, since it is cut down below and the context's own region must stay as it is.
    PixelRegion scrolled = context->VisibleRegion();
    for (const RECT* limit : {scroll, clip}) {
        if (!limit) continue;
        scrolled.Intersect(PixelRegion(mapping.ToDevice(*limit)));
    }
    // Pixels move only from and to places within the scrolled region.
    PixelRegion reached = scrolled;
    // Shifted and cut again, this is where pixels arrive. With columns 0 to 100 and a `dx` of 10,
    // `reached` covers 10 to 100, and 0 to 10 remain bare.
    pixman_region32_translate(&reached.region, dx, dy);
    reached.Intersect(scrolled);
    if (Surface* pixels = context->Pixels()) {
        // The whole surface is copied onto itself at an offset. Both boxes have the same size, so
        // nothing is stretched, and `reached` limits what is written.
        const RECT all{0, 0, pixels->width, pixels->height};
        const RECT moved{dx, dy, dx + all.right, dy + all.bottom};
        TransferPixels(*context, reached, {.source = *pixels, .sourceBox = all, .box = moved});
    }
    // Must follow the transfer's region being settled: from here on `scrolled` means the places
    // that no pixel was moved to, which both results report.
    scrolled.Subtract(reached);
    const pixman_box32_t& bounds = scrolled.Bounds();
    if (bareBox) *bareBox = {bounds.x1, bounds.y1, bounds.x2, bounds.y2};
    if (bareRegion) bareRegion->pixels = scrolled;
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

COLORREF GetPixel(HDC dc, int x, int y)
try {
    DeviceContext* context = FindContext(dc);
    const Surface* pixels = context ? context->Pixels() : nullptr;
    if (!pixels) return CLR_INVALID;
    const POINT point = context->state.mapping.ToDevice(POINT{x, y});
    if (!IsVisible(*context, point)) return CLR_INVALID;
    // What the surface holds is an index or a packed value, so it is turned into a colour for the
    // caller.
    return pixels->ColorOf(pixels->GetPixel(point.x, point.y));
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return CLR_INVALID;
}

COLORREF SetPixel(HDC dc, int x, int y, COLORREF color)
try {
    DeviceContext* context = FindContext(dc);
    if (!context) return CLR_INVALID;
    if (MetafileRecorder* recorder = context->Recorder()) {
        const int done =
            recorder->Record(META_SETPIXEL, {x, y, LowWord(color >> 16), LowWord(color)});
        // No surface can say which colour would result, so the wanted one is returned without its
        // highest byte, which may hold flags.
        return done ? color & 0xFFFFFF : CLR_INVALID;
    }
    Surface* pixels = context->Pixels();
    const POINT point = context->state.mapping.ToDevice(POINT{x, y});
    if (!pixels || !IsVisible(*context, point)) return CLR_INVALID;
    const uint32_t pixel = pixels->PixelOf(ResolveColor(*context, color));
    pixels->SetPixel(point.x, point.y, pixel);
    // Returns the colour that was really stored, which may differ from the wanted one on surfaces
    // with few colours.
    return pixels->ColorOf(pixel);
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return CLR_INVALID;
}

COLORREF GetNearestColor(HDC dc, COLORREF color)
{
    DeviceContext* context = FindContext(dc);
    if (!context) return CLR_INVALID;
    const COLORREF wanted = ResolveColor(*context, color) & 0xFFFFFF;
    const Surface* pixels = context->Pixels();
    // Going to a pixel value and back gives the colour that SetPixel would leave. Without a
    // surface, any colour counts as available.
    return pixels ? pixels->ColorOf(pixels->PixelOf(wanted)) : wanted;
}
