// Lines of text as pixels: the background of the line's cell, its letters, and the lines under and
// through them.
#include "platform/drawing/polygon_spans.h"
#include "platform/drawing/thread_memory.h"
#include "platform/metafile/metafile_recorder.h"
#include "platform/pixels/raster_operations.h"
#include "platform/text/letter_spacing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <new>

namespace
{

POINT Sum(POINT a, POINT b)
{
    return {ClampToDevice(int64_t{a.x} + b.x), ClampToDevice(int64_t{a.y} + b.y)};
}

// Where the parts of a line of text lie: u counts pixels along the line, v downwards, both from the
// top-left corner of the pixel that the line is drawn at. Turned lines turn about its middle, and
// may lie a little further right and down.
class TextFrame
{
public:
    TextFrame(POINT at, GlyphShift shift, double turn)
        : at(at), shift(shift), isTurned(turn != 0), cosine(std::cos(turn)), sine(std::sin(turn))
    {
    }

    POINT Corner(int u, int v) const
    {
        if (!isTurned) return Sum(at, {u, v});
        const Place corner = Turn(u, v);
        return {RoundToPixel(corner.x), RoundToPixel(corner.y)};
    }

    struct LetterPlace {
        POINT pixel;
        GlyphShift shift;
    };
    // On whole pixels, turned letters would dance about their line.
    LetterPlace PlaceLetter(double u, int v) const
    {
        if (!isTurned) return {Sum(at, {int(u), v}), {}};
        const Place origin = Turn(u, v);
        const int x = RoundToPixel(origin.x * 4), y = RoundToPixel(origin.y * 4);
        return {{x >> 2, y >> 2}, {uint8_t(x & 3), uint8_t(y & 3)}};
    }

    // The pixel that lies this far along the line.
    POINT PixelAlong(int u) const
    {
        return {RoundToPixel(at.x + u * cosine), RoundToPixel(at.y - u * sine)};
    }

    void Fill(SpanPainter& painter, int u, int v, int width, int height) const
    {
        if (width <= 0) return;
        const POINT start = Corner(u, v), end = Corner(ClampToDevice(int64_t{u} + width), v);
        // Both ends take the same step down: a turned line of one pixel keeps its thickness.
        const POINT down{RoundToPixel(height * sine), RoundToPixel(height * cosine)};
        const std::array corners{start, end, Sum(end, down), Sum(start, down)};
        if (!isTurned) return painter.Box({start.x, start.y, corners[2].x, corners[2].y});
        PolygonScan(corners, std::array{int(corners.size())}, WINDING, painter.Bounds())
            .ForEachSpan([&](int y, int left, int right) { painter.Span(y, left, right); });
    }

private:
    struct Place {
        double x, y;
    };
    Place Turn(double u, double v) const
    {
        const double x = u - 0.5, y = v - 0.5;
        return {at.x + shift.x / 4.0 + 0.5 + x * cosine + y * sine,
                at.y + shift.y / 4.0 + 0.5 - x * sine + y * cosine};
    }

    const POINT at;
    const GlyphShift shift;
    const bool isTurned;
    const double cosine, sine;
};

// The pixels from the beginning of a line that is turned by quarters, or not at all, to a place
// along it. Both are rounded where they lie on the page: so columns have straight edges in
// metafiles that are played small, too.
int CountPixels(const CoordinateMapping& mapping, POINT start, int quarterTurns, int along)
{
    constexpr POINT kWays[] = {{1, 0}, {0, -1}, {-1, 0}, {0, 1}};
    const POINT way = kWays[quarterTurns];
    const POINT begin = mapping.ToDevice(start);
    const POINT end = mapping.ToDevice(Sum(start, {way.x * along, way.y * along}));
    const int pixels = ClampToDevice(std::abs(int64_t{end.x} - begin.x + end.y - begin.y));
    return along < 0 ? -pixels : pixels;
}

// Letters are as wide as the page is stretched across, also in lines that run up and down. There
// words hold together only where their advances are so, too.
bool IsStretched(const CoordinateMapping& mapping)
{
    constexpr int kLong = 1 << 12, kSlight = 32;
    const int across = std::abs(mapping.WidthToDevice(kLong));
    const int down = std::abs(mapping.HeightToDevice(kLong));
    return std::abs(across - down) > across / kSlight;
}

struct PlacedLine {
    std::vector<PlacedLetter> letters;
    int steps; // that their starts count to a pixel
    int width;
};

// There is an advance for each byte, in these steps, or none: then the font's own hold.
PlacedLine& PlaceLetters(const DeviceContext& context, RealizedFont& font, POINT position,
                         std::span<const char> text, const int32_t* advances, int steps)
{
    PlacedLine& line = ThreadMemory<PlacedLine>();
    line.letters.clear();
    line.steps = steps;
    const int extra = WidthInPixels(context, context.state.characterExtra);
    int start = 0;
    int64_t given = 0;
    const CoordinateMapping& mapping = context.state.mapping;
    std::optional<int> quarterTurns =
        advances && mapping.mode != MM_TEXT ? font.style.QuarterTurns() : std::nullopt;
    if (quarterTurns.value_or(0) % 2 != 0 && IsStretched(mapping)) quarterTurns.reset();
    for (std::span<const char> rest = text; !rest.empty();) {
        size_t byte = text.size() - rest.size();
        FontLetter& letter = font.Letter(font.TakeCharacter(rest));
        line.letters.push_back({&letter, letter.code, start});
        if (!advances) {
            start = ClampToDevice(start + (int64_t{letter.advance} + extra) * steps);
            continue;
        }
        for (; byte < text.size() - rest.size(); ++byte) {
            given = ClampToDevice(given + advances[byte]);
        }
        start = quarterTurns ? CountPixels(mapping, position, *quarterTurns, int(given))
                             : WidthInPixels(context, int(given));
    }
    line.width = start / steps;
    return line;
}

void DrawGlyph(SpanPainter& painter, const GlyphImage& image, POINT origin)
{
    const pixman_box32_t& visible = painter.Bounds();
    const int64_t x = origin.x, y = origin.y;
    if (x + image.box.left >= visible.x2 || x + image.box.right <= visible.x1 ||
        y + image.box.top >= visible.y2 || y + image.box.bottom <= visible.y1) {
        return;
    }
    if (!image.points.empty()) {
        const pixman_box32_t about{visible.x1 - origin.x, visible.y1 - origin.y,
                                   visible.x2 - origin.x, visible.y2 - origin.y};
        PolygonScan(image.points, image.counts, WINDING, about)
            .ForEachSpan([&](int y, int left, int right) {
                painter.Span(origin.y + y, origin.x + left, origin.x + right);
            });
        return;
    }
    const auto height = size_t(image.box.bottom - image.box.top);
    const uint64_t* strip = image.strips.data();
    for (int left = image.box.left; left < image.box.right; left += 64, strip += height) {
        painter.Picture(origin.x + left, origin.y + image.box.top,
                        std::min(image.box.right - left, 64), {strip, height});
    }
}

struct LineCell {
    int left, top, width, height; // in the directions of the frame
    int baseline;
    int next; // where the current position goes
};

LineCell AlignCell(int align, int width, const FontSizes& sizes)
{
    const int across = align & TA_CENTER, down = align & TA_BASELINE;
    const int left = across == TA_RIGHT ? -width : across == TA_CENTER ? -width / 2 : 0;
    const int top = down == TA_BASELINE ? -sizes.ascent : down == TA_BOTTOM ? -sizes.Height() : 0;
    const int next = across == TA_RIGHT ? -width : across == TA_CENTER ? 0 : width;
    return {left, top, width, sizes.Height(), top + sizes.ascent, next};
}

// Forms have lines of underscores, between which rounding may leave a gap.
bool MakeUpLine(const PlacedLetter& left, const PlacedLetter& right)
{
    return left.character == '_' && right.character == '_' &&
           right.start - left.start <= left.letter->advance + 1;
}

void PaintLetters(SpanPainter& painter, RealizedFont& font, const PlacedLine& line,
                  const TextFrame& frame, const LineCell& cell)
{
    const double step = 1.0 / line.steps;
    const PlacedLetter* before = nullptr;
    const auto draw = [&](FontLetter& letter, int start) {
        const auto [pixel, shift] = frame.PlaceLetter(cell.left + start * step, cell.baseline);
        DrawGlyph(painter, font.Image(letter, shift), pixel);
    };
    for (const PlacedLetter& placed : line.letters) {
        draw(*placed.letter, placed.start);
        if (before && MakeUpLine(*before, placed)) { // a third one between them closes it
            draw(*placed.letter, (before->start + placed.start) / 2);
        }
        before = &placed;
    }
    const auto drawLine = [&](int top, int size) {
        frame.Fill(painter, cell.left, ClampToDevice(int64_t{cell.baseline} - font.InPixels(top)),
                   cell.width, std::max(font.InPixels(size), 1));
    };
    const FaceMeasures& measures = font.measures;
    if (font.record.lfUnderline) drawLine(measures.underlineTop, measures.underlineSize);
    if (font.record.lfStrikeOut) drawLine(measures.strikeoutTop, measures.strikeoutSize);
}

} // namespace

int ExtTextOutA(HDC dc, int x, int y, uint32_t options, const RECT* box, const char* text,
                uint32_t count, const int32_t* advances)
try {
    DeviceContext* context = FindContext(dc);
    const bool isFilled = (options & ETO_OPAQUE) != 0, isClipped = (options & ETO_CLIPPED) != 0;
    if (!context || (!text && count != 0) || ((isFilled || isClipped) && !box)) return 0;
    ContextState& state = context->state;
    if (state.path && state.path->open) return 0; // paths hold no text
    const std::span letters(text, count);
    MetafileRecorder* recorder = context->Recorder();
    const std::shared_ptr<RealizedFont> font = RealizeFont(*context);
    if (recorder && !recorder->RecordText(x, y, options, box, letters, advances)) return 0;
    if (!font) return recorder != nullptr;

    const bool isFine = (options & ETO_QUARTERS) != 0;
    GlyphShift shift;
    if (isFine) {
        shift = {uint8_t(x & 3), uint8_t(y & 3)};
        x >>= 2;
        y >>= 2;
    }
    const bool movesPosition = (state.textAlign & TA_UPDATECP) != 0;
    const POINT position = movesPosition ? state.position : POINT{x, y};
    PlacedLine& line = PlaceLetters(*context, *font, position, letters, advances, isFine ? 4 : 1);
    const int align = options & ETO_BASELINE ? state.textAlign | TA_BASELINE : state.textAlign;
    const LineCell cell = AlignCell(align, line.width, font->sizes);
    const TextFrame frame(state.mapping.ToDevice(position), shift, font->style.turn);
    if (movesPosition) {
        state.position = state.mapping.ToLogical(frame.PixelAlong(cell.next));
    }
    Surface* surface = context->Pixels();
    if (!surface) return 1;

    const RECT area = box ? state.mapping.ToDevice(*box) : RECT{};
    PixelRegion clip = context->VisibleRegion();
    if (isClipped) clip.Intersect(PixelRegion(area));
    if (clip.IsEmpty()) return 1;
    const bool isOpaque = state.backgroundMode == OPAQUE;
    if (isFilled || isOpaque) {
        const Ink background = SolidInk(*context, *surface, state.backgroundColor);
        SpanPainter painter(*surface, clip, background);
        if (isFilled) painter.Box(area);
        if (isOpaque) frame.Fill(painter, cell.left, cell.top, cell.width, cell.height);
    }
    const Ink ink = SolidInk(*context, *surface, state.textColor);
    SpanPainter painter(*surface, clip, ink);
    if (options & ETO_EVEN) SpaceEvenly(*font, line.letters, line.width);
    PaintLetters(painter, *font, line, frame, cell);
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}
