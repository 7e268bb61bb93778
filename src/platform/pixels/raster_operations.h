// Spans painted through the clip with a solid colour, a hatch or a pattern, combined with what is
// there by the ROP2; and the ternary operations of blits. All painting of figures and text ends
// here.
#pragma once

#include "platform/drawing/pixel_region.h"
#include "platform/pixels/surface.h"
#include "platform/pixels/ternary_operations.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <type_traits>

class Brush;
class DeviceContext;
class PixelConversion;

// What figures are painted with: a pixel of the target surface, or a pattern laid like tiles.
struct Ink {
    uint32_t pixel = 0;
    std::shared_ptr<const Surface> pattern{};      // null: solid
    std::shared_ptr<PixelConversion> conversion{}; // null: the pattern has the target's format
    std::shared_ptr<const Surface> mask{};         // one bit: pixels with 0 stay unpainted
    POINT origin{0, 0};                            // where the tiles begin
    SIZE dot{1, 1};                                // how large a pixel of the pattern is
};
Ink SolidInk(const DeviceContext& context, const Surface& target, COLORREF color);
// Nothing for a hollow brush. Hatches and one-bit patterns take the context's colours.
std::optional<Ink> BrushInk(const DeviceContext& context, const Surface& target,
                            const Brush& brush);
// Pixels of the ink's pattern, or its solid pixel, as they lie on row y from x on.
void ReadInk(const Ink& ink, int x, int y, int count, uint32_t* pixels);

// Paints rows of pixels. One figure must not paint a pixel twice, since some operations invert.
class SpanPainter
{
public:
    // Surface, region and ink must outlive the painter.
    SpanPainter(Surface& surface, const PixelRegion& clip, const Ink& ink, int rop2 = R2_COPYPEN);

    // Nothing outside these rows and columns can be seen: callers skip it.
    const pixman_box32_t& Bounds() const { return bounds; }

    // The pixels from left to right - 1 of row y.
    void Span(int y, int left, int right)
    {
        if (!isPlain) return PaintSpan(y, left, right);
        if (y < bounds.y1 || y >= bounds.y2) return;
        left = std::max(left, bounds.x1);
        right = std::min(right, bounds.x2);
        if (left < right) CopyRun(y, left, right);
    }
    void Pixel(int x, int y) { Span(y, x, x + 1); }
    // The pixels from top to bottom - 1 of column x.
    void Column(int x, int top, int bottom)
    {
        if (x < bounds.x1 || x >= bounds.x2) return;
        top = std::max(top, bounds.y1);
        bottom = std::min(bottom, bounds.y2);
        if (!isPlain) {
            for (int y = top; y < bottom; ++y)
                PaintSpan(y, x, x + 1);
            return;
        }
        ForPixelSize([&](auto size) {
            const uint32_t pixel = ink.pixel;
            const ptrdiff_t stride = surface.stride;
            uint8_t* next = surface.Row(top) + ptrdiff_t{x} * size;
            for (int y = top; y < bottom; ++y, next += stride)
                std::memcpy(next, &pixel, size);
        });
    }
    void Box(const RECT& box); // right and bottom lie outside
    // A one-bit picture, such as a letter: a word for each row, whose lowest bit is the left pixel.
    void Picture(int left, int top, int width, std::span<const uint64_t> rows)
    {
        if (!isPlain || left < bounds.x1 || left + width > bounds.x2 || top < bounds.y1 ||
            top + int(rows.size()) > bounds.y2) {
            return PaintPicture(left, top, rows);
        }
        ForPixelSize([&](auto size) {
            const uint32_t pixel = ink.pixel;
            const ptrdiff_t stride = surface.stride;
            uint8_t* row = surface.Row(top) + ptrdiff_t{left} * size;
            for (uint64_t bits : rows) {
                for (; bits != 0; bits &= bits - 1)
                    std::memcpy(row + std::countr_zero(bits) * size, &pixel, size);
                row += stride;
            }
        });
    }

private:
    // Calls paint(size) with the bytes of a pixel as a constant: loops are compiled for each.
    template <class Paint> void ForPixelSize(Paint&& paint) const
    {
        surface.bits == 32 ? paint(std::integral_constant<int, 4>())
                           : paint(std::integral_constant<int, 3>());
    }
    // Most runs are a few pixels long: stores that overlap spare them the branches of std::fill.
    void CopyRun(int y, int left, int right)
    {
        ForPixelSize([&](auto size) {
            const uint32_t pixel = ink.pixel;
            const int count = right - left;
            uint8_t* const run = surface.Row(y) + ptrdiff_t{left} * size;
            if (count < 4) {
                for (const int i : {0, count / 2, count - 1})
                    std::memcpy(run + i * size, &pixel, size);
                return;
            }
            constexpr int kFour = 4 * size;
            const uint32_t wide[] = {pixel, pixel, pixel, pixel};
            const uint32_t narrow[] = {pixel | pixel << 24, pixel >> 8 | pixel << 16,
                                       pixel >> 16 | pixel << 8};
            const uint32_t* const four = size == 4 ? wide : narrow;
            uint8_t* const last = run + ptrdiff_t{count - 4} * size;
            std::memcpy(run, four, kFour);
            std::memcpy(last, four, kFour);
            for (uint8_t* next = run + kFour; next < last; next += kFour)
                std::memcpy(next, four, kFour);
        });
    }
    void PaintSpan(int y, int left, int right);
    void PaintPicture(int left, int top, std::span<const uint64_t> rows);
    void PaintVisible(int y, int left, int right);
    void PaintTiles(int y, int left, int right);

    Surface& surface;
    const PixelRegion& clip;
    const Ink& ink;
    const int rop2;
    const pixman_box32_t bounds;
    const bool isCopy;         // of one colour, into 24 or 32 bits
    const bool isPlain;        // the same in one clip box: nearly all drawing
    const uint32_t keep, flip; // a solid colour makes each pixel (pixel & keep) ^ flip
    size_t firstBox = 0;       // of the clip that reached below the last row
};

// Rows of pattern, source and target pixels make new target pixels, bit by bit: bits 16 to 23 of
// the operation's code are the table.
void CombineTernary(uint32_t operation, const uint32_t* patterns, const uint32_t* sources,
                    uint32_t* targets, int count);
