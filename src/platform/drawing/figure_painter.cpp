// From figures to spans to the surface.
#include "platform/drawing/figure_painter.h"

#include "platform/device/device_context.h"
#include "platform/drawing/line_pixels.h"
#include "platform/drawing/polygon_spans.h"
#include "platform/drawing/round_figures.h"
#include "platform/drawing/thread_memory.h"
#include "platform/pixels/raster_operations.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

namespace
{

// Turns polygons, polylines and boxes in device pixels into runs of pixels and paints these on a
// context's surface with the selected pen and brush, within its visible region. PaintPolygons and
// PaintPolyline go through PaintFigures, which decides whether brush or pen goes first and whether
// painted pixels have to be remembered. PaintBox instead splits each row into border and inside,
// so that pen and brush don't meet and nothing has to be remembered. In PaintFigures one
// PenPainter must serve the whole call, as its pixel count carries the dashes from line to line.
constexpr int kWidestPen = INT16_MAX;

// Where the result depends on what is there, a pixel painted twice shows.
constexpr bool ReadsTarget(int rop2)
{
    // Less one, the operation is a truth table of four bits: bits 0 and 1 are the results for ink
    // bit 0 over target bit 0 and 1, bits 2 and 3 those for ink bit 1. The target matters when the
    // two bits of a pair differ. R2_XORPEN is 7: the table is 6, 6 ^ 3 is 5, so true. R2_COPYPEN
    // is 13: 12 ^ 6 is 10, and 10 & 5 is 0, so false.
    const int table = rop2 - 1;
    return ((table ^ table >> 1) & 5) != 0;
}

// The pixels that a call has painted so far, one bit each.
class PaintedPixels
{
public:
    // The box must hold all that the call can paint, since Add drops whatever lies outside it. An
    // empty box takes no memory and lets nothing through.
    explicit PaintedPixels(const pixman_box32_t& box)
        : box(box), rowWords((box.x2 - box.x1 + 63) / 64)
    {
        // The vector is not the object's own. Marks left in it would hide pixels of this call, so
        // every word is set to zero.
        memory.assign(size_t(rowWords) * size_t(box.y2 - box.y1), 0);
    }

    // Calls paint(y, left, right) for those pixels of the span that are new.
    template <class Paint> void Add(int y, int left, int right, Paint&& paint)
    {
        // From here on left and right count from the box's left edge: bit 0 of a row's first word
        // is the pixel at box.x1.
        left = std::max(left, box.x1) - box.x1;
        right = std::min(right, box.x2) - box.x1;
        if (y < box.y1 || y >= box.y2 || left >= right) return;
        uint64_t* row = memory.data() + size_t(y - box.y1) * size_t(rowWords);
        for (int word = left / 64; word * 64 < right; ++word) {
            const int first = std::max(left - word * 64, 0), end = std::min(right - word * 64, 64);
            // Bits first to end - 1. For 3 and 8 this is 64 ones shifted right by 59, which leaves
            // five, then left by 3: 0xF8. The loop's condition keeps end above first, so the right
            // shift stays below 64.
            const uint64_t wanted = ~uint64_t{0} >> (64 - (end - first)) << first;
            uint64_t fresh = wanted & ~row[word];
            row[word] |= wanted;
            // One call of paint for each run of new bits. With fresh = 10110 in binary, start is 1
            // and count 2; adding the lowest bit gives 11000, and the & leaves 10000 for the next
            // round. A run that goes on into the next word is painted in two parts.
            while (fresh != 0) {
                const int start = std::countr_zero(fresh);
                const int count = std::countr_one(fresh >> start);
                const int x = box.x1 + word * 64 + start;
                paint(y, x, x + count);
                fresh &= fresh + (fresh & -fresh); // without its lowest run
            }
        }
    }

private:
    struct MEMORY {
        std::vector<uint64_t> marks;
    };
    std::vector<uint64_t>& memory = ThreadMemory<MEMORY>().marks;
    const pixman_box32_t box;
    const int rowWords;
};

// One colour of a call. With `painted`, pixels that the call has painted before are left out.
class InkPainter
{
public:
    InkPainter(DeviceContext& context, Surface& surface, Ink&& color, PaintedPixels* painted)
        : ink(std::move(color)), painter(surface, context.VisibleRegion(), ink, context.state.rop2),
          painted(painted)
    {
    }
    InkPainter(const InkPainter&) = delete;

    const pixman_box32_t& Bounds() const { return painter.Bounds(); }

    void operator()(int y, int left, int right)
    {
        if (!painted) return painter.Span(y, left, right);
        painted->Add(y, left, right,
                     [this](int y, int left, int right) { painter.Span(y, left, right); });
    }
    void Column(int x, int top, int bottom)
    {
        // Marks are kept by rows, so with them a column has to go pixel by pixel.
        if (!painted) return painter.Column(x, top, bottom);
        for (int y = top; y < bottom; ++y)
            (*this)(y, x, x + 1);
    }

private:
    // Must stand before painter: members are initialised in this order, and painter is built from
    // this ink.
    const Ink ink;
    SpanPainter painter;
    PaintedPixels* const painted;
};

// In device pixels; 0 for no pen.
int PenWidth(const DeviceContext& context)
{
    const LOGPEN& pen = context.state.pen->record;
    if (pen.lopnStyle == PS_NULL) return 0;
    // At least 1, so that a pen of width 0 still paints a hairline. The sign of the mapped width
    // doesn't count.
    return std::clamp(std::abs(context.state.mapping.WidthToDevice(pen.lopnWidth.x)), 1,
                      kWidestPen);
}

// The selected pen through all lines of one call.
class PenPainter
{
public:
    PenPainter(DeviceContext& context, Surface& surface, int width, PaintedPixels* painted)
        : width(width),
          line(context, surface, SolidInk(context, surface, context.state.pen->record.lopnColor),
               painted)
    {
        const uint32_t style = context.state.pen->record.lopnStyle;
        // Only pens of one pixel are dashed; wider ones and the remaining styles paint solid
        // lines.
        if (width > 1 || style < PS_DASH || style > PS_DASHDOTDOT) return;
        dashes.emplace(style, context.driver->Capability(LOGPIXELSX));
        if (context.state.backgroundMode != OPAQUE) return;
        gaps.emplace(context, surface, SolidInk(context, surface, context.state.backgroundColor),
                     painted);
    }

    void PaintFigure(std::span<const POINT> points, FigureEnds ends)
    {
        if (points.empty()) return;
        // If position hasn't moved after all lines, the points were all the same. A closed
        // hairline figure then still gets its one pixel below, while an open one without its last
        // pixel shows nothing.
        const int64_t start = position;
        for (size_t i = 1; i < points.size(); ++i) {
            PaintLine(points[i - 1], points[i], false);
        }
        if (ends == FigureEnds::Closed) PaintLine(points.back(), points[0], false);
        if (width > 1) return; // round ends cover the last point
        const bool isPoint = position == start;
        if (ends == FigureEnds::WithLastPixel || (ends == FigureEnds::Closed && isPoint)) {
            PaintLine(points.back(), points.back(), true);
        }
    }

    // A part of a box figure's outline, which runs clockwise.
    void PaintOutline(const BoxFigure& figure, int y, int left, int right)
    {
        if (!dashes) return line(y, left, right);
        // Clipped before the dashes are looked up, so start belongs to the first pixel that is
        // really painted.
        left = std::max(left, line.Bounds().x1);
        right = std::min(right, line.Bounds().x2);
        if (left >= right) return;
        // Clockwise means to the right in the upper half and to the left in the lower one. With
        // top 0 and bottom 10, row 4 is upper (4 > 5 fails) and row 5 lower (5 > 4).
        const bool isLower = int64_t{y} - figure.Box().top > int64_t{figure.Box().bottom} - 1 - y;
        const int64_t start = figure.OutlinePosition(isLower ? right - 1 : left, y);
        dashes->ForEachRun(start, {0, right - left}, [&](PixelRange run, bool isGap) {
            const int first = int(run.first), end = int(run.end);
            if (isLower) {
                // Runs count from the right end here: in a row from 10 to 20, the run 0 to 4
                // covers the pixels 16 to 19.
                PaintRun(isGap, y, right - end, right - first);
            } else {
                PaintRun(isGap, y, left + first, left + end);
            }
        });
    }

private:
    void PaintRun(bool isGap, int y, int left, int right)
    {
        if (!isGap) {
            line(y, left, right);
        } else if (gaps) {
            (*gaps)(y, left, right);
        }
    }

    // Hairlines leave their last pixel to the next line, so that none is painted twice.
    void PaintLine(POINT from, POINT to, bool withEnd)
    {
        if (width > 1) return WideLine(from, to, width).ForEachSpan(line.Bounds(), line);
        const int64_t dx = int64_t{to.x} - from.x, dy = int64_t{to.y} - from.y;
        // Curves consist largely of such tiny steps where they are finely divided. One pixel is
        // enough, as the end belongs to the next line, and withEnd comes only with two equal
        // points.
        if (!dashes && std::abs(dx) <= 1 && std::abs(dy) <= 1) {
            if (dx == 0 && dy == 0 && !withEnd) return;
            ++position;
            return line.Column(from.x, from.y, from.y + 1);
        }
        const Hairline hairline(from, to);
        const int64_t count = hairline.Length() + withEnd;
        PixelRange range = hairline.Visible(line.Bounds());
        // Visible counts the last pixel too. From (0, 0) to (10, 0) it gives 0 to 11 when all is
        // in view, and count 10 cuts this to 0 to 10, leaving x = 10 to the next line.
        range.end = std::min(range.end, count);
        if (!dashes) {
            hairline.ForEachSpan(range, line);
        } else {
            dashes->ForEachRun(position, range, [&](PixelRange run, bool isGap) {
                if (!isGap) {
                    hairline.ForEachSpan(run, line);
                } else if (gaps) {
                    hairline.ForEachSpan(run, *gaps);
                }
            });
        }
        // Moves on by the full count, even where the line was clipped. Otherwise the dashes would
        // shift with the visible part.
        position += count;
    }

    const int width;
    InkPainter line;
    std::optional<InkPainter> gaps; // an opaque background shows between the dashes
    std::optional<DashPattern> dashes;
    int64_t position = 0; // pixels painted so far, for the dashes
};

// Without pixels to leave out, a loop of its own spares small polygons a test at each span.
void FillPolygons(DeviceContext& context, Surface& surface, std::span<const POINT> points,
                  std::span<const int> counts, PaintedPixels* painted)
{
    std::optional<Ink> ink = BrushInk(context, surface, *context.state.brush);
    if (!ink) return;
    SpanPainter painter(surface, context.VisibleRegion(), *ink, context.state.rop2);
    PolygonScan scan(points, counts, context.state.fillMode, painter.Bounds());
    const auto paint = [&painter](int y, int left, int right) { painter.Span(y, left, right); };
    if (!painted) return scan.ForEachSpan(paint);
    scan.ForEachSpan(
        [painted, &paint](int y, int left, int right) { painted->Add(y, left, right, paint); });
}

// Nothing when the figure is invisible.
pixman_box32_t VisiblePart(DeviceContext& context, const pixman_box32_t& figure, int penWidth)
{
    const pixman_box32_t& bounds = context.VisibleRegion().Bounds();
    // The full pen width on each side is more than the half that a line needs, so the box may be
    // too large but doesn't cut off the pen.
    const pixman_box32_t part{
        std::max(figure.x1 - penWidth, bounds.x1), std::max(figure.y1 - penWidth, bounds.y1),
        std::min(figure.x2 + penWidth, bounds.x2), std::min(figure.y2 + penWidth, bounds.y2)};
    return part.x1 < part.x2 && part.y1 < part.y2 ? part : pixman_box32_t{0, 0, 0, 0};
}

void PaintFigures(DeviceContext& context, std::span<const POINT> points,
                  std::span<const int> counts, std::span<const FigureEnds> ends, bool isFilled)
{
    Surface* surface = context.Pixels();
    if (!surface) return;
    const int penWidth = PenWidth(context);
    // The pen goes over the brush. Where that would show, it goes first and its pixels are kept.
    std::optional<PaintedPixels> painted;
    // The marks are needed without a filling as well: with R2_XORPEN, a line that crosses itself
    // would otherwise restore the target at the crossing.
    if (penWidth != 0 && ReadsTarget(context.state.rop2)) {
        painted.emplace(VisiblePart(context, BoundsOf(points), penWidth));
    }
    if (isFilled && !painted) FillPolygons(context, *surface, points, counts, nullptr);
    if (penWidth == 0) return;
    PaintedPixels* const kept = painted ? &*painted : nullptr;
    // Made once, outside the loop, so that the dashes go on from one figure to the next.
    PenPainter pen(context, *surface, penWidth, kept);
    for (size_t i = 0, first = 0; i < counts.size(); ++i) {
        const std::span<const POINT> figure = points.subspan(first, size_t(counts[i]));
        pen.PaintFigure(figure, ends.empty() ? FigureEnds::Closed : ends[i]);
        first += figure.size();
    }
    // The pen's marks are in kept by now, so the brush leaves out the border.
    if (isFilled && painted) FillPolygons(context, *surface, points, counts, kept);
}

// Negative amounts shrink the box.
RECT Grow(const RECT& box, int leftTop, int rightBottom)
{
    return {box.left - leftTop, box.top - leftTop, box.right + rightBottom,
            box.bottom + rightBottom};
}

// Of a corner's ellipse, when the sides of its box move outwards and its middle stays.
int GrowCorner(int size, int growth)
{
    // Square corners stay square at any pen width. The sum is made in 64 bits, so it can't
    // overflow before it is clamped.
    return size == 0 ? 0 : int(std::clamp<int64_t>(int64_t{size} + growth, 0, INT32_MAX));
}

// Without a pen the right and lower border stay unpainted. Dots are round by themselves, and larger
// figures lie exactly under the same one with a pen.
void FillBox(DeviceContext& context, Surface& surface, const RECT& box, int cornerWidth,
             int cornerHeight)
{
    const std::optional<Ink> ink = BrushInk(context, surface, *context.state.brush);
    if (!ink) return;
    SpanPainter painter(surface, context.VisibleRegion(), *ink, context.state.rop2);
    const RECT filled{box.left, box.top, box.right - 1, box.bottom - 1};
    if (cornerWidth == 0 || cornerHeight == 0)
        return painter.Box({filled.left, filled.top, filled.right, filled.bottom});
    const int size = std::max(filled.right - filled.left, filled.bottom - filled.top);
    const bool isDot = size <= kLargestDot;
    const BoxFigure figure(isDot ? filled : box, cornerWidth, cornerHeight);
    const pixman_box32_t& bounds = painter.Bounds();
    if (box.left >= bounds.x2 || box.right <= bounds.x1) return;
    const int first = std::max(filled.top, bounds.y1), end = std::min(filled.bottom, bounds.y2);
    RowSpan row = figure.Row(first), below;
    for (int y = first; y < end; ++y, row = below) {
        below = figure.Row(y + 1);
        // A pixel of a larger figure is filled only if the figure goes on below it, and the row's
        // last pixel is dropped. That takes off the right and lower border.
        const RowSpan inner = isDot ? row : MeetRows({row.left, row.right - 1}, below);
        if (!inner.IsEmpty()) painter.Span(y, inner.left, inner.right);
    }
}

} // namespace

void PaintPolygons(DeviceContext& context, std::span<const POINT> points,
                   std::span<const int> counts, std::span<const FigureEnds> ends)
{
    PaintFigures(context, points, counts, ends, true);
}

void PaintPolyline(DeviceContext& context, std::span<const POINT> points, FigureEnds ends)
{
    // The spans passed on point to this local and to the parameter ends, which both last until
    // PaintFigures returns.
    const int count = int(points.size());
    PaintFigures(context, points, {&count, 1}, {&ends, 1}, false);
}

void PaintBrushLine(DeviceContext& context, std::span<const POINT> points)
{
    Surface* surface = context.Pixels();
    if (!surface || points.empty()) return;
    std::optional<Ink> ink = BrushInk(context, *surface, *context.state.brush);
    if (!ink) return;
    // Hairline calls this with spans for flat lines and through Column for steep ones, so it needs
    // a painter that has both.
    InkPainter brush(context, *surface, std::move(*ink), nullptr);
    for (size_t i = 0; i < points.size(); ++i) {
        const Hairline line(points[i], points[std::min(i + 1, points.size() - 1)]);
        line.ForEachSpan(line.Visible(brush.Bounds()), brush);
    }
}

// The pen paints what the brush leaves of the figure: a border of one pixel, or of the width of the
// pen.
void PaintBox(DeviceContext& context, const RECT& box, int cornerWidth, int cornerHeight)
{
    Surface* surface = context.Pixels();
    if (!surface) return;
    const int penWidth = PenWidth(context);
    if (penWidth == 0) return FillBox(context, *surface, box, cornerWidth, cornerHeight);
    const bool isWide = penWidth > 1;
    const bool staysInside = !isWide || context.state.pen->record.lopnStyle == PS_INSIDEFRAME;
    // Half the pen lies outside the box: a width of 5 grows it by 2 on each side, a width of 4 by
    // 2 at the left and top and by 1 at the right and bottom.
    const RECT outerBox = staysInside ? box : Grow(box, penWidth / 2, (penWidth - 1) / 2);
    // The corners are those of the pen's middle.
    const int outwards = isWide ? penWidth - 1 : 0, inwards = outwards - 2 * penWidth;
    // With a pen of 5 and a corner of 20, outwards is 4 and inwards -6, so the outer corner is 24
    // and the inner one 14. This matches the boxes, whose sizes differ by twice the pen width.
    const BoxFigure outer(outerBox, GrowCorner(cornerWidth, outwards),
                          GrowCorner(cornerHeight, outwards));
    const BoxFigure inner(Grow(outerBox, -penWidth, -penWidth), GrowCorner(cornerWidth, inwards),
                          GrowCorner(cornerHeight, inwards));

    std::optional<Ink> ink = BrushInk(context, *surface, *context.state.brush);
    const bool isFilled = ink.has_value();
    // Built even when there is no ink, then with an empty one, so isFilled has to be tested before
    // each use.
    InkPainter brush(context, *surface, std::move(ink).value_or(Ink()), nullptr);
    PenPainter pen(context, *surface, penWidth, nullptr);

    const pixman_box32_t& bounds = context.VisibleRegion().Bounds();
    if (outerBox.left >= bounds.x2 || outerBox.right <= bounds.x1) return;
    const int first = std::max(outerBox.top, bounds.y1), end = std::min(outerBox.bottom, bounds.y2);
    // Three neighbouring rows move down together, so that each row of the outer figure is worked
    // out only once.
    RowSpan above = outer.Row(first - 1), row = outer.Row(first), below;
    for (int y = first; y < end; ++y, above = row, row = below) {
        below = outer.Row(y + 1);
        if (row.IsEmpty()) continue;
        // For a thin pen, a pixel is inside when its neighbours on all four sides belong to the
        // figure. In a box from 0 to 10, a middle row gives 1 to 9 to the brush and leaves the
        // pixels 0 and 9 to the pen.
        const RowSpan filled =
            isWide ? inner.Row(y) : MeetRows({row.left + 1, row.right - 1}, MeetRows(above, below));
        if (isFilled && !filled.IsEmpty()) brush(y, filled.left, filled.right);
        // Nothing inside, as in the top and bottom rows: the pen takes the whole row.
        if (filled.IsEmpty()) {
            pen.PaintOutline(outer, y, row.left, row.right);
        } else {
            pen.PaintOutline(outer, y, row.left, filled.left);
            pen.PaintOutline(outer, y, filled.right, row.right);
        }
    }
}

bool CanBeSeen(DeviceContext& context, const pixman_box32_t& figure)
{
    // Without a pen the width is 0 and the box stays as it is. VisiblePart gives an empty box when
    // either direction misses the visible bounds, so testing x is enough. True is only a maybe,
    // since bounds and margin are generous.
    const pixman_box32_t part = VisiblePart(context, figure, PenWidth(context));
    return part.x1 < part.x2;
}
