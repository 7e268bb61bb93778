// How spans reach the surface. Solid colours change each pixel by one "and" and one "xor",
// whatever the operation and the depth; patterns go through short rows of 32-bit pixels.
#include "platform/pixels/raster_operations.h"

#include "platform/device/device_context.h"
#include "platform/pixels/pixel_conversion.h"

#include <array>
#include <cmath>

namespace
{

// Sizes the three stack arrays in PaintTiles, 1 KB each, so PaintVisible must cut longer runs into
// pieces of this length.
constexpr int kChunk = 256; // pixels of a pattern handled at a time

// Lies in 0 to size - 1 for negative values too, as left of or above a pattern's origin: for -3
// and 8, % gives -3 and the result is 5. Size must be above 0.
int Modulo(int64_t value, int size)
{
    const auto rest = int(value % size);
    return rest < 0 ? rest + size : rest;
}

// All ones when the table has this bit.
uint32_t MaskOf(uint32_t table, int bit)
{
    return 0u - (table >> bit & 1);
}

uint32_t Rop2Result(int rop2, uint32_t color, uint32_t target)
{
    // ROP2 codes start at 1, so the code less one is a truth table, indexed by 2 * colour bit +
    // target bit. R2_COPYPEN is 13: 12 has bits 2 and 3 set, which yields the colour whatever the
    // target. R2_XORPEN is 7: 6 has bits 1 and 2, where the two differ.
    const auto table = uint32_t(rop2 - 1);
    return (~color & ~target & MaskOf(table, 0)) | (~color & target & MaskOf(table, 1)) |
           (color & ~target & MaskOf(table, 2)) | (color & target & MaskOf(table, 3));
}

template <class T> void FillWide(T* row, int left, int right, uint32_t keep, uint32_t flip)
{
    // With nothing kept, the old pixels need not be read and flip is the new pixel itself.
    if (keep == 0) {
        std::fill(row + left, row + right, T(flip));
        return;
    }
    for (int x = left; x < right; ++x) {
        row[x] = T((row[x] & keep) ^ flip);
    }
}

void FillTriples(uint8_t* row, int left, int right, uint32_t keep, uint32_t flip)
{
    uint8_t* pixel = row + ptrdiff_t{left} * 3;
    uint8_t* const end = row + ptrdiff_t{right} * 3;
    for (; pixel < end; pixel += 3) {
        // The lowest byte of a pixel comes first in memory. Shifts bind tighter than & and ^, so
        // keep and flip are moved down before use, and the cast drops the bytes above.
        pixel[0] = uint8_t((pixel[0] & keep) ^ flip);
        pixel[1] = uint8_t((pixel[1] & keep >> 8) ^ flip >> 8);
        pixel[2] = uint8_t((pixel[2] & keep >> 16) ^ flip >> 16);
    }
}

// One- and four-bit pixels: whole bytes in the middle, parts of bytes at both ends.
void FillPacked(uint8_t* row, int bits, int left, int right, uint32_t keep, uint32_t flip)
{
    // Repeats one pixel's value across a byte: 1 * 0xFF is 0xFF, and 0xA * 0x11 is 0xAA. Both
    // values must fit into one pixel, or the copies would run into each other.
    const uint32_t spread = bits == 1 ? 0xFF : 0x11;
    keep *= spread;
    flip *= spread;
    const auto change = [&](int64_t byte, uint32_t mask) {
        // Outside the mask, keep is all ones and flip all zeros, so neighbouring pixels in the
        // same byte come through unchanged.
        row[byte] = uint8_t((row[byte] & (keep | ~mask)) ^ (flip & mask));
    };
    const int64_t first = int64_t{left} * bits, end = int64_t{right} * bits;
    // Bits count from the high end of a byte. One-bit pixels 3 to 12 give first 3 and end 13: mask
    // 0x1F takes the last five pixels of byte 0, and 0xF8 the first five of byte 1.
    const uint32_t firstMask = 0xFFu >> first % 8;
    const uint32_t lastMask = ~(0xFFu >> end % 8);
    // A run inside one byte needs both masks in a single change: in two steps, pixels beyond
    // either end would be altered, and inverted ones inverted back.
    if (first / 8 == end / 8) return change(first / 8, firstMask & lastMask);
    change(first / 8, firstMask);
    for (int64_t byte = first / 8 + 1; byte < end / 8; ++byte) {
        change(byte, 0xFF);
    }
    // A run that ends on a byte boundary has no part left, and the next byte may lie outside the
    // row.
    if (end % 8 != 0) change(end / 8, lastMask);
}

void FillSolid(Surface& surface, int y, int left, int right, uint32_t keep, uint32_t flip)
{
    uint8_t* row = surface.Row(y);
    switch (surface.bits) {
    case 32:
        return FillWide(reinterpret_cast<uint32_t*>(row), left, right, keep, flip);
    case 24:
        return FillTriples(row, left, right, keep, flip);
    case 16:
        return FillWide(reinterpret_cast<uint16_t*>(row), left, right, keep, flip);
    case 8:
        return FillWide(row, left, right, keep, flip);
    default:
        return FillPacked(row, surface.bits, left, right, keep, flip);
    }
}

// Counted in pixels of the tile, from the corner of one.
void ReadTiles(const Surface& tile, PixelConversion* conversion, int64_t x, int64_t y, int count,
               uint32_t* pixels)
{
    const int row = Modulo(y, tile.height);
    int column = Modulo(x, tile.width);
    int done = 0;
    // Takes two reads at most: the rest of the tile from the starting column, then a whole width
    // or what remains. With width 8, column 6 and count 20, these are 2 and 8 pixels.
    while (done < count && done < tile.width) {
        const int run = std::min(count - done, tile.width - column);
        tile.ReadPixels(column, row, run, pixels + done);
        done += run;
        column = 0;
    }
    // Converting before the repeats are copied means that long runs cost no more conversion than a
    // short one.
    if (conversion) conversion->Convert({pixels, size_t(done)});
    for (int i = tile.width; i < count; ++i) {
        pixels[i] = pixels[i - tile.width];
    }
}

// Reads the dots and spreads them over their pixels, the last one first.
void ReadDots(const Surface& tile, PixelConversion* conversion, const Ink& ink, int x, int y,
              int count, uint32_t* pixels)
{
    const int64_t left = int64_t{x} - ink.origin.x, top = int64_t{y} - ink.origin.y;
    const auto [width, height] = ink.dot;
    // Subtracting the remainder first makes the division round down on both sides of the origin:
    // with width 3, pixel -1 belongs to dot (-1 - 2) / 3 = -1, not 0.
    const int64_t first = (left - Modulo(left, width)) / width;
    const int64_t last = (left + count - 1 - Modulo(left + count - 1, width)) / width;
    ReadTiles(tile, conversion, first, (top - Modulo(top, height)) / height, int(last - first) + 1,
              pixels);
    if (width == 1) return;
    // Rest counts the pixels of the last dot inside the span. Left 4, count 5 and width 3 cover
    // dots 1 and 2, with rest 4 + 5 - 6 = 3. Dots and pixels share the array; going backwards, a
    // dot is overwritten only once no pixel to its left needs a later one.
    int dot = int(last - first), rest = int(left + count - last * width);
    for (int i = count; i-- > 0;) {
        pixels[i] = pixels[dot];
        if (--rest > 0) continue;
        --dot;
        rest = width;
    }
}

// Greys are meant to look so.
bool IsChequer(const Surface& pattern)
{
    constexpr int kLargest = 8;
    if (std::max(pattern.width, pattern.height) > kLargest) return false;
    for (int y = 0; y < pattern.height; ++y) {
        for (int x = 0; x < pattern.width; ++x) {
            // The first two pixels of row 0 stand for even and odd places, and each pixel must
            // equal the one of its parity.
            if (pattern.GetPixel(x, y) != pattern.GetPixel((x + y) % 2, 0)) return false;
        }
    }
    return true;
}

// As on a usual screen: the finer dots of printers would make a grey of every pattern.
SIZE FindDotSize(const DeviceContext& context, const Surface& pattern)
{
    constexpr double kUsualScreen = 96; // dots to the inch
    const auto find = [&](int resolution) {
        const double screens = context.driver->Capability(resolution) / kUsualScreen;
        // 600 dots to the inch make 6.25 screens, so a dot of 6 pixels. The lower limit of 1 also
        // keeps ReadDots from dividing by zero.
        return std::max(int(std::lround(screens)), 1);
    };
    const SIZE dot{find(LOGPIXELSX), find(LOGPIXELSY)};
    return std::max(dot.cx, dot.cy) > 1 && !IsChequer(pattern) ? dot : SIZE{1, 1};
}

// Hatches stand 8 pixels apart: here the pixels of their lines.
bool IsHatchLine(uint32_t hatch, int u, int v)
{
    switch (hatch) {
    case 0:
        return v == 4;
    case 1:
        return u == 4;
    case 2:
        // u - v may go down to -7; adding 8 keeps the remainder positive, so the line goes on
        // across the tile's edge: u 0 and v 4 give 4.
        return (u - v + 8) % 8 == 4;
    case 3:
        return (u + v) % 8 == 4;
    case 4:
        return u == 4 || v == 4;
    default:
        return (u - v + 8) % 8 == 4 || (u + v) % 8 == 4;
    }
}

Ink HatchInk(const DeviceContext& context, const Surface& target, const LOGBRUSH& brush)
{
    const ContextState& state = context.state;
    const uint32_t line = target.PixelOf(ResolveColor(context, brush.lbColor));
    const uint32_t gap = target.PixelOf(ResolveColor(context, state.backgroundColor));
    // Holds finished pixel values of the target, so the ink needs no conversion.
    auto pattern = std::make_shared<Surface>(8, 8, 1, target.bits);
    // Unless the background is opaque, the gaps must leave the target alone: the mask has 1 only
    // on the lines.
    auto mask = state.backgroundMode == OPAQUE ? nullptr : std::make_shared<Surface>(8, 8, 1, 1);
    for (int v = 0; v < 8; ++v) {
        for (int u = 0; u < 8; ++u) {
            const bool isLine = IsHatchLine(brush.lbHatch, u, v);
            pattern->SetPixel(u, v, isLine ? line : gap);
            if (mask) mask->SetPixel(u, v, isLine);
        }
    }
    // Must come before the return, whose first initializer moves the pattern away.
    const SIZE dot = FindDotSize(context, *pattern);
    return {.pattern = std::move(pattern),
            .mask = std::move(mask),
            .origin = state.brushOrigin,
            .dot = dot};
}

// Pattern pixels are converted as they are painted: patterns may be far larger than figures.
Ink PatternInk(const DeviceContext& context, const Surface& target, const Brush& brush)
{
    const ContextState& state = context.state;
    auto conversion = std::make_shared<PixelConversion>(
        *brush.pattern, target, ResolveColor(context, state.textColor),
        ResolveColor(context, state.backgroundColor));
    // A null conversion lets ReadTiles skip the step. No mask is set either: the zeros of a
    // one-bit pattern are painted even with a transparent background.
    if (conversion->IsIdentity()) conversion = nullptr;
    return {.pattern = brush.pattern,
            .conversion = std::move(conversion),
            .origin = state.brushOrigin,
            .dot = FindDotSize(context, *brush.pattern)};
}

} // namespace

Ink SolidInk(const DeviceContext& context, const Surface& target, COLORREF color)
{
    // The pixel is worked out for this target's depth and colour table, so the ink does not suit
    // surfaces of another format.
    return {.pixel = target.PixelOf(ResolveColor(context, color))};
}

std::optional<Ink> BrushInk(const DeviceContext& context, const Surface& target, const Brush& brush)
{
    switch (brush.record.lbStyle) {
    case BS_SOLID:
        return SolidInk(context, target, brush.record.lbColor);
    case BS_NULL:
        return std::nullopt;
    case BS_HATCHED:
        return HatchInk(context, target, brush.record);
    // Every remaining style is taken as a pattern, so such a brush must hold one.
    default:
        return PatternInk(context, target, brush);
    }
}

// The mask is not looked at: callers must leave out hidden pixels themselves, as PaintTiles does.
void ReadInk(const Ink& ink, int x, int y, int count, uint32_t* pixels)
{
    if (ink.pattern) {
        return ReadDots(*ink.pattern, ink.conversion.get(), ink, x, y, count, pixels);
    }
    std::fill_n(pixels, count, ink.pixel);
}

// Trying the operation on a target of all zeros and one of all ones tells everything about it: the
// first result is flip, and the bits where the two differ depend on the target and form keep.
// Copying gives keep 0 and flip the colour; R2_XORPEN gives keep all ones and flip the colour.
// Members are initialized in the order of their declaration, so bounds and isCopy must stay ahead
// of those that use them.
SpanPainter::SpanPainter(Surface& surface, const PixelRegion& clip, const Ink& ink, int rop2)
    : surface(surface), clip(clip), ink(ink), rop2(rop2), bounds(clip.Bounds()),
      isCopy(surface.bits >= 24 && !ink.pattern && rop2 == R2_COPYPEN),
      isPlain(isCopy && clip.Boxes().size() == 1),
      keep((Rop2Result(rop2, ink.pixel, 0) ^ Rop2Result(rop2, ink.pixel, ~0u)) &
           surface.ColorBits()),
      flip(Rop2Result(rop2, ink.pixel, 0) & surface.ColorBits())
{
}

void SpanPainter::Box(const RECT& box)
{
    // Only rows are cut here; Span cuts the columns.
    const int end = std::min(box.bottom, bounds.y2);
    for (int y = std::max(box.top, bounds.y1); y < end; ++y) {
        Span(y, box.left, box.right);
    }
}

// Spans mostly come row by row: then the clip's boxes for the next one are near.
void SpanPainter::PaintSpan(int y, int left, int right)
{
    constexpr size_t kNear = 8;
    // Within the bounds some box ends below the row, so the steps and the search below cannot run
    // past the last box.
    if (y < bounds.y1 || y >= bounds.y2) return;
    const std::span<const pixman_box32_t> boxes = clip.Boxes();
    const auto isAbove = [y](const pixman_box32_t& box) { return box.y2 <= y; };
    // The row went up again: the remembered box may lie too far down, so the search starts over.
    if (firstBox > 0 && !isAbove(boxes[firstBox - 1])) firstBox = 0;
    // A few steps suffice for neighbouring rows; after a longer jump the binary search takes over.
    // Both rely on the boxes being sorted from top to bottom.
    for (size_t i = 0; i < kNear && isAbove(boxes[firstBox]); ++i)
        ++firstBox;
    auto box = boxes.begin() + ptrdiff_t(firstBox);
    if (isAbove(*box)) {
        box = std::partition_point(box, boxes.end(), isAbove);
        firstBox = size_t(box - boxes.begin());
    }
    // Boxes of one band are sorted from left to right, so the first that starts below the row or
    // beyond the span ends the search.
    for (; box != boxes.end() && box->y1 <= y && box->x1 < right; ++box) {
        const int from = std::max(left, box->x1), to = std::min(right, box->x2);
        if (from < to) PaintVisible(y, from, to);
    }
}

void SpanPainter::PaintPicture(int left, int top, std::span<const uint64_t> rows)
{
    for (uint64_t bits : rows) {
        int x = left;
        while (bits != 0) {
            // Set bits are painted as whole runs: 0b0110 has gap 1 and run 2, so x + 1 and x + 2
            // go out as one span.
            const int gap = std::countr_zero(bits), run = std::countr_one(bits >> gap);
            Span(top, x + gap, x + gap + run);
            x += gap + run;
            // Shifting a 64-bit word by 64 is undefined, and that happens when a run reaches the
            // highest bit.
            bits = gap + run < 64 ? bits >> (gap + run) : 0;
        }
        ++top;
    }
}

void SpanPainter::PaintVisible(int y, int left, int right)
{
    // The span already lies within one box of the clip, so nothing below tests the clip again. The
    // quickest way that fits is taken first.
    if (isCopy) return CopyRun(y, left, right);
    if (!ink.pattern) return FillSolid(surface, y, left, right, keep, flip);
    for (; left < right; left += kChunk) {
        PaintTiles(y, left, std::min(right, left + kChunk));
    }
}

void SpanPainter::PaintTiles(int y, int left, int right)
{
    const int count = right - left;
    std::array<uint32_t, kChunk> colors, targets, visible;
    ReadInk(ink, left, y, count, colors.data());
    // Nothing of the old pixels survives a plain copy without a mask, so reading them is spared.
    if (rop2 == R2_COPYPEN && !ink.mask) {
        return surface.WritePixels(left, y, count, colors.data());
    }
    surface.ReadPixels(left, y, count, targets.data());
    if (ink.mask) {
        // Uses the same origin and dot size as the colours, so that mask and pattern stay aligned.
        ReadDots(*ink.mask, nullptr, ink, left, y, count, visible.data());
    } else {
        visible.fill(1);
    }
    for (int i = 0; i < count; ++i) {
        // Hidden pixels keep the value just read and are written back unchanged.
        if (visible[size_t(i)] == 0) continue;
        // Inverting operations may set bits above the surface's depth; WritePixels drops them.
        targets[size_t(i)] = Rop2Result(rop2, colors[size_t(i)], targets[size_t(i)]);
    }
    surface.WritePixels(left, y, count, targets.data());
}

void CombineTernary(uint32_t operation, const uint32_t* patterns, const uint32_t* sources,
                    uint32_t* targets, int count)
{
    // The table is indexed by 4 * pattern + 2 * source + target bit, so each pair i owns bit 2i
    // for a target of 0 and 2i + 1 for 1. SRCCOPY has 0xCC: pairs 1 and 3, those with a source
    // bit, get flip all ones, and keep is 0 throughout, which leaves the source.
    const uint32_t table = operation >> 16;
    // For each pair of pattern and source bits: what is kept and what is flipped of the target.
    uint32_t keep[4], flip[4];
    for (int i = 0; i < 4; ++i) {
        flip[i] = MaskOf(table, 2 * i);
        keep[i] = MaskOf(table, 2 * i + 1) ^ flip[i];
    }
    for (int i = 0; i < count; ++i) {
        const uint32_t p = patterns[i], s = sources[i];
        // These four masks share no bit and together cover all 32, so each bit position follows
        // exactly one pair, without branches.
        const uint32_t neither = ~p & ~s, source = ~p & s, pattern = p & ~s, both = p & s;
        const uint32_t kept =
            (neither & keep[0]) | (source & keep[1]) | (pattern & keep[2]) | (both & keep[3]);
        const uint32_t flipped =
            (neither & flip[0]) | (source & flip[1]) | (pattern & flip[2]) | (both & flip[3]);
        targets[i] = (targets[i] & kept) ^ flipped;
    }
}
