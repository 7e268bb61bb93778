// Outlines and pixels of single glyphs, made by FreeType once for each font and letter.
#include "platform/text/glyph_shapes.h"

#include "platform/device/coordinate_mapping.h"
#include "platform/text/accents.h"
#include "platform/text/stem_fitting.h"

#include <algorithm>
#include <bit>
#include <climits>
#include <cmath>
#include <functional>
#include <utility>

#include FT_OUTLINE_H

namespace
{

constexpr int kThickening = 24;   // bold adds this part of the em
constexpr double kShearing = 0.2; // italic leans by this part of the height

void ThickenOutline(FT_Outline& outline, int em)
{
    FT_Outline_Embolden(&outline, em / kThickening);
}

// A quarter counter-clockwise about the middle of the glyph's cell. The em and the advance are in
// the outline's units.
void StandUp(FT_Outline& outline, const FaceMeasures& measures, FT_Pos em, FT_Pos advance)
{
    constexpr FT_Matrix kQuarter{0, -0x10000, 0x10000, 0};
    const FT_Pos y = (measures.ascent - measures.descent) * em / measures.unitsPerEm / 2;
    FT_Outline_Transform(&outline, &kQuarter);
    FT_Outline_Translate(&outline, advance / 2 + y, y - advance / 2);
}

// Collects the contours that FT_Outline_Decompose walks along.
class OutlineReader
{
public:
    std::vector<GlyphContour> Read(const FT_Outline& outline)
    {
        FT_Outline_Funcs calls{};
        calls.move_to = [](const FT_Vector* start, void* reader) {
            static_cast<OutlineReader*>(reader)->Start(*start);
            return 0;
        };
        calls.line_to = [](const FT_Vector* end, void* reader) {
            static_cast<OutlineReader*>(reader)->Add({*end, *end, true});
            return 0;
        };
        calls.conic_to = [](const FT_Vector* control, const FT_Vector* end, void* reader) {
            static_cast<OutlineReader*>(reader)->Add({*control, *end, false});
            return 0;
        };
        calls.cubic_to = [](const FT_Vector* first, const FT_Vector* second, const FT_Vector* end,
                            void* reader) {
            static_cast<OutlineReader*>(reader)->AddCubic(*first, *second, *end);
            return 0;
        };
        const FT_Error error =
            FT_Outline_Decompose(const_cast<FT_Outline*>(&outline), &calls, this);
        FinishContour();
        if (error != 0) contours.clear();
        return std::move(contours);
    }

private:
    void Start(FT_Vector start)
    {
        FinishContour();
        contours.push_back({start, {}});
    }

    void Add(const GlyphSegment& segment) { contours.back().segments.push_back(segment); }

    // Equal steps of the parameter, each replaced by the quadratic curve through its ends whose
    // middle it shares. That one strays by sqrt(3)/36 of the third difference at most, which falls
    // with the cube of the number of steps.
    void AddCubic(FT_Vector b, FT_Vector c, FT_Vector d)
    {
        constexpr double kTolerance = kOutlineUnits / 4.0 - 1; // the last one is for rounding
        const GlyphContour& contour = contours.back();
        const FT_Vector a = contour.segments.empty() ? contour.start : contour.segments.back().end;
        const double third = std::hypot(double(d.x - a.x) - 3.0 * double(c.x - b.x),
                                        double(d.y - a.y) - 3.0 * double(c.y - b.y));
        const int steps =
            std::max(1, int(std::ceil(std::cbrt(third * std::sqrt(3.0) / 36 / kTolerance))));
        const auto at = [&](double t, auto coordinate) {
            const double s = 1 - t;
            return s * s * s * double(a.*coordinate) + 3 * s * s * t * double(b.*coordinate) +
                   3 * s * t * t * double(c.*coordinate) + t * t * t * double(d.*coordinate);
        };
        for (int i = 0; i < steps; ++i) {
            const double from = double(i) / steps, to = double(i + 1) / steps;
            const auto control = [&](auto coordinate) {
                return FT_Pos(std::floor(2 * at((from + to) / 2, coordinate) -
                                         (at(from, coordinate) + at(to, coordinate)) / 2 + 0.5));
            };
            const auto end = [&](auto coordinate) {
                return FT_Pos(std::floor(at(to, coordinate) + 0.5));
            };
            Add({{control(&FT_Vector::x), control(&FT_Vector::y)},
                 {end(&FT_Vector::x), end(&FT_Vector::y)},
                 false});
        }
    }

    void FinishContour()
    {
        if (contours.empty()) return;
        const GlyphContour& contour = contours.back();
        std::vector<GlyphSegment>& segments = contours.back().segments;
        if (!segments.empty() && segments.back().isLine &&
            segments.back().end.x == contour.start.x && segments.back().end.y == contour.start.y) {
            segments.pop_back();
        }
        if (segments.empty()) contours.pop_back();
    }

    std::vector<GlyphContour> contours;
};

// Polygons of whole pixels, y downwards.
void FlattenOutline(const GlyphStyle& style, uint32_t glyph, GlyphImage& image)
{
    const double scale = double(style.em) / style.face->Measures().unitsPerEm / kOutlineUnits;
    const double cosine = std::cos(style.turn), sine = std::sin(style.turn);
    struct Place {
        double x, y;
    };
    const auto place = [&](FT_Vector point) {
        const double x = double(point.x) * scale * style.widthScale, y = double(point.y) * scale;
        return Place{x * cosine - y * sine, -(x * sine + y * cosine)};
    };
    const auto add = [&](Place at) {
        image.points.push_back({RoundToPixel(at.x), RoundToPixel(at.y)});
    };
    for (const GlyphContour& contour : ReadGlyphOutline(style, glyph)) {
        const size_t first = image.points.size();
        Place from = place(contour.start);
        add(from);
        for (const GlyphSegment& segment : contour.segments) {
            const Place control = place(segment.control), end = place(segment.end);
            const double bend = std::max(std::abs(from.x - 2 * control.x + end.x),
                                         std::abs(from.y - 2 * control.y + end.y));
            const int steps =
                segment.isLine ? 1 : int(std::clamp(std::ceil(std::sqrt(bend)), 1.0, 4096.0));
            for (int i = 1; i < steps; ++i) {
                const double t = double(i) / steps, s = 1 - t;
                add({s * s * from.x + 2 * s * t * control.x + t * t * end.x,
                     s * s * from.y + 2 * s * t * control.y + t * t * end.y});
            }
            add(end);
            from = end;
        }
        image.counts.push_back(int(image.points.size() - first));
    }
    for (const POINT& point : image.points) {
        image.box = {std::min(image.box.left, point.x), std::min(image.box.top, point.y),
                     std::max(image.box.right, point.x), std::max(image.box.bottom, point.y)};
    }
}

// FreeType's leftmost pixel is the highest bit of a byte.
uint8_t Mirror(uint8_t byte)
{
    byte = uint8_t((byte & 0xF0) >> 4 | (byte & 0x0F) << 4);
    byte = uint8_t((byte & 0xCC) >> 2 | (byte & 0x33) << 2);
    return uint8_t((byte & 0xAA) >> 1 | (byte & 0x55) << 1);
}

void CollectPixels(const FT_GlyphSlotRec& slot, GlyphImage& image)
{
    const FT_Bitmap& bitmap = slot.bitmap;
    const int width = int(bitmap.width), height = int(bitmap.rows);
    image.box = {slot.bitmap_left, -slot.bitmap_top, slot.bitmap_left + width,
                 height - slot.bitmap_top};
    image.strips.assign(size_t((width + 63) / 64) * size_t(height), 0);
    for (int y = 0; y < height; ++y) {
        const uint8_t* row = bitmap.buffer + ptrdiff_t{y} * bitmap.pitch;
        for (int x = 0; x < width; x += 8) {
            image.strips[size_t(x / 64 * height + y)] |= uint64_t{Mirror(row[x / 8])} << (x & 63);
        }
    }
}

LetterSides MeasureSides(const GlyphImage& image)
{
    LetterSides sides;
    sides.before.fill(LetterSides::kEmpty);
    sides.behind.fill(LetterSides::kEmpty);
    const auto columns = [](int count) {
        return uint8_t(std::clamp(count + LetterSides::kZero, 0, LetterSides::kEmpty - 1));
    };
    const int top = image.box.top + LetterSides::kAbove;
    const int height = std::min(image.box.bottom - image.box.top, LetterSides::kRows - top);
    for (int y = std::max(-top, 0); y < height; ++y) {
        const uint64_t pixels = image.strips[size_t(y)];
        if (pixels == 0) continue;
        sides.before[size_t(top + y)] = columns(image.box.left + std::countr_zero(pixels));
        sides.behind[size_t(top + y)] =
            columns(image.advance - image.box.left - int(std::bit_width(pixels)));
    }
    return sides;
}

FT_Fixed ToFixed(double value)
{
    return FT_Fixed(std::floor(value * 65536 + 0.5));
}

bool IsHinted(const GlyphStyle& style)
{
    const int fewestColumns = style.IsBold() ? 12 : 10; // in narrower letters is no room for hints
    return style.turn == 0 && !style.standsUp &&
           (style.widthScale == 1 || style.Columns() >= fewestColumns);
}

// Small kana would lose the marks that make others of them.
bool IsFitted(FT_Face face, const GlyphStyle& style)
{
    constexpr char32_t kFirstEastAsian = 0x2E80;
    return IsHinted(style) && style.code < kFirstEastAsian && HasLooseStems(*style.face, face);
}

// Serifs, and the bar of a t, are shorter than a pixel: without hints, many would fall between the
// middles of pixels. Dots do without, or they would look like commas.
bool KeepsShortStrokes(const GlyphStyle& style, const FT_Outline& outline)
{
    if (IsHinted(style)) return false;
    FT_BBox box;
    FT_Outline_Get_CBox(&outline, &box);
    return (box.xMax - box.xMin) * 5 > style.em * 64;
}

// Hints make some letters of headlines narrower by several pixels, but leave them their room in the
// line: these do without. In small ones, stems would become uneven.
FT_Error LoadGlyph(FT_Face face, uint32_t glyph, FT_Int32 flags)
{
    constexpr int kSmallestEm = 18;
    constexpr FT_Pos kMostLost = 96; // 64ths of a pixel
    const FT_GlyphSlot slot = face->glyph;
    const FT_Error error = FT_Load_Glyph(face, glyph, flags);
    const FT_Pos width = slot->metrics.width;
    const FT_Pos lost = (slot->linearHoriAdvance >> 10) - slot->advance.x;
    if (error != 0 || face->size->metrics.y_ppem < kSmallestEm || lost <= kMostLost) return error;
    const FT_Error unhinted = FT_Load_Glyph(face, glyph, flags | FT_LOAD_NO_HINTING);
    if (unhinted != 0 || slot->metrics.width - width > kMostLost) return unhinted;
    return FT_Load_Glyph(face, glyph, flags);
}

FT_Error LoadHinted(FT_Face face, const GlyphStyle& style, uint32_t glyph, FT_Int32 flags)
{
    return IsFitted(face, style) ? LoadFitted(style, face, glyph, flags)
                                 : LoadGlyph(face, glyph, flags);
}

// With the columns of the letter that is as wide, and the rows of the one that is as high: hints
// for both at once make other letters of bold ones.
FT_Error LoadStretched(FT_Face face, GlyphStyle style, uint32_t glyph, FT_Int32 flags)
{
    const int em = std::exchange(style.em, style.Columns());
    style.widthScale = 1;
    const FT_GlyphSlot slot = face->glyph;
    std::vector<FT_Vector> wide;
    FT_Pos advance = 0, linearAdvance = 0;
    {
        const OtherSize size(face, style.em, style.em);
        if (const FT_Error error = LoadHinted(face, style, glyph, flags)) return error;
        wide.assign(slot->outline.points, slot->outline.points + slot->outline.n_points);
        advance = slot->advance.x;
        linearAdvance = slot->linearHoriAdvance;
    }
    style.em = em;
    const FT_Error error = LoadHinted(face, style, glyph, flags);
    if (error != 0 || size_t(slot->outline.n_points) != wide.size()) return error;
    for (size_t i = 0; i < wide.size(); ++i) {
        slot->outline.points[i].x = wide[i].x;
    }
    slot->advance.x = advance;
    slot->linearHoriAdvance = linearAdvance;
    return 0;
}

// Leaves the pixels in the face's slot.
bool RenderGlyph(FT_Face face, const GlyphStyle& style, uint32_t glyph, int outlineFlags)
{
    const bool isHinted = IsHinted(style);
    const FT_Int32 flags =
        FT_LOAD_TARGET_MONO | FT_LOAD_NO_BITMAP | (isHinted ? FT_LOAD_DEFAULT : FT_LOAD_NO_HINTING);
    const bool isStretched = isHinted && style.Columns() != style.em;
    const FT_Error error = isStretched ? LoadStretched(face, style, glyph, flags)
                                       : LoadHinted(face, style, glyph, flags);
    if (!Succeeds(error)) return false;
    FT_Outline& outline = face->glyph->outline;
    if (face->glyph->format != FT_GLYPH_FORMAT_OUTLINE || outline.n_contours == 0) return false;

    outline.flags |= outlineFlags;
    if (KeepsShortStrokes(style, outline)) {
        outline.flags |= FT_OUTLINE_SMART_DROPOUTS | FT_OUTLINE_INCLUDE_STUBS;
    }
    if (style.isThickened) ThickenOutline(outline, style.em * 64);
    if (style.standsUp) {
        StandUp(outline, style.face->Measures(), style.em * 64, face->glyph->metrics.horiAdvance);
    }
    if (!isHinted || style.isSheared) {
        const double cosine = std::cos(style.turn), sine = std::sin(style.turn);
        const double lean = style.isSheared ? kShearing : 0;
        const double width = isHinted ? 1 : style.widthScale;
        const FT_Matrix matrix{ToFixed(width * cosine), ToFixed(width * lean * cosine - sine),
                               ToFixed(width * sine), ToFixed(width * lean * sine + cosine)};
        FT_Outline_Transform(&outline, &matrix);
    }
    constexpr int kQuarter = 16; // of FreeType's 64ths
    FT_Outline_Translate(&outline, style.shift.x * kQuarter, -style.shift.y * kQuarter);
    return Succeeds(FT_Render_Glyph(face->glyph, FT_RENDER_MODE_MONO));
}

GlyphImage RenderImage(FT_Face face, const GlyphStyle& style, uint32_t glyph)
{
    GlyphImage image;
    const bool isFitted = IsFitted(face, style);
    // A dot between the middles of pixels covers none of them, but shows all the same. So do tips.
    for (const int flags : {0, FT_OUTLINE_INCLUDE_STUBS}) {
        const bool hasPixels = RenderGlyph(face, style, glyph, flags);
        const double scale = IsHinted(style) ? 1 : style.widthScale;
        image.advance = RoundToPixel(double(face->glyph->advance.x) / 64 * scale);
        if (!hasPixels) break;
        CollectPixels(*face->glyph, image);
        const bool isBlank = std::ranges::none_of(image.strips, std::identity());
        if (!isBlank && !(isFitted && LacksTips(face->glyph->outline, image))) break;
    }
    return image;
}

const SmallHints& FindHints(FT_Face face, GlyphStyle style)
{
    constexpr FT_Fixed kTolerance = 0x1000;
    std::map<std::array<int, 3>, SmallHints>& known = style.face->smallHints;
    const std::array key{style.em, style.Columns(), style.isThickened + 2 * style.isSheared};
    if (const auto found = known.find(key); found != known.end()) return found->second;
    style.code = 'l'; // whichever letter asks
    const GlyphImage stem = RenderImage(face, style, FT_Get_Char_Index(face, 'l'));
    const size_t height = stem.strips.size();
    const bool isThin = height > 0 && std::popcount(stem.strips[height / 2]) == 1;
    const int left = RenderImage(face, style, FT_Get_Char_Index(face, '0')).box.left;
    const int advance = int((face->glyph->linearHoriAdvance + kTolerance) >> 16);
    return known[key] = {isThin, left, left + advance};
}

// Joins the two columns that differ least, but for those of a stem that is two pixels wide.
void TakeColumn(GlyphImage& image)
{
    const int width = image.box.right - image.box.left;
    int seam = 0, least = INT_MAX;
    for (int x = 0; x + 1 < width; ++x) {
        int differing = 0;
        for (const uint64_t row : image.strips) {
            const uint64_t stem = row & row >> 1 & ~(row << 1) & ~(row >> 2);
            differing += int(((row ^ row >> 1) | stem) >> x & 1);
        }
        if (differing < least) {
            least = differing;
            seam = x;
        }
    }
    const uint64_t kept = (uint64_t{2} << seam) - 1;
    for (uint64_t& row : image.strips) {
        row = (row & kept) | (row >> 1 & ~(kept >> 1));
    }
    --image.box.right;
}

// Stems grow to the left, where most letters have some room, or else into the letter. What is open
// stays open. The arches of fitted letters follow their stems.
void ThickenStems(bool isFitted, GlyphImage& image)
{
    const int room = image.box.left > 0;
    image.box.left -= room;
    image.box.right = std::max(image.box.right, image.box.left + 2);
    for (uint64_t& row : image.strips) {
        row <<= room;
        const uint64_t edge = room == 0 ? 0 : isFitted ? row & -row : row & 2;
        const uint64_t thin = edge | (row & ~(row << 1) & ~(row >> 1));
        row |= (thin & 1) << 1 & ~(row >> 1);
        row |= thin >> 1 & ~(row << 1);
    }
}

// An A of five columns grows to both sides, or it would read as an R. False: it is wider, or leans.
bool ThickenSmallestA(std::vector<uint64_t>& rows)
{
    constexpr uint64_t kMiddle = 0b00100, kTip = 0b01110, kLegs = 0b11011;
    if (std::bit_width(rows.back()) != 5 || (rows.front() & kMiddle) == 0) return false;
    for (uint64_t& row : rows) {
        const bool isTip = (row & kMiddle) != 0 && std::popcount(row) < 3;
        row |= (row << 1 | row >> 1) & (isTip ? kTip : kLegs);
    }
    return true;
}

// The stem of a 4 grows over the end of its bar, or the 4 would read as a 0. False: the bar ends at
// the stem, or this leans.
bool ThickenFour(std::vector<uint64_t>& rows)
{
    const uint64_t stem = rows.back();
    const bool isUpright = std::has_single_bit(stem) && (rows.front() & stem) != 0;
    if (!isUpright || std::ranges::max(rows) < 2 * stem) return false;
    for (uint64_t& row : rows) {
        row |= (row & stem) << 1;
    }
    return true;
}

void ThickenLetter(char32_t letter, bool isFitted, GlyphImage& image)
{
    constexpr std::u32string_view kBrackets = U"()[]{}", kLettersLikeA = U"A\u0391\u0410";
    if (letter == '4' && ThickenFour(image.strips)) return;
    if (IsOneOf(letter, kLettersLikeA) && ThickenSmallestA(image.strips)) return;
    // Brackets of two columns would become bars: they take the room behind them, or stay thin.
    if (IsOneOf(letter, kBrackets) && image.box.left == 0 && image.box.right == 2) {
        if (image.advance <= 2) return;
        ++image.box.left;
        ++image.box.right;
    }
    ThickenStems(isFitted, image);
}

// Into the place that all digits of a font share, with a free column behind. False: it is wider.
bool FitDigit(const SmallHints& hints, RECT& box)
{
    const int width = box.right - box.left, last = hints.digitRight - 1 - width;
    if (last < hints.digitLeft) return false;
    box.left = std::clamp(box.left, hints.digitLeft, last);
    box.right = box.left + width;
    return true;
}

// Digits stay where they belong, so that those of a column stand under each other. Where their
// hints leave no gap to the next one, their pixels move aside or become narrower. False: these are
// of the next smaller size, which is as high.
bool KeepDigitApart(const GlyphStyle& style, const SmallHints& hints, uint32_t glyph,
                    GlyphImage& image)
{
    constexpr int kNarrowest = 3;
    if (FitDigit(hints, image.box) || image.box.right - image.box.left <= kNarrowest) return true;
    GlyphStyle smaller = style;
    --smaller.em;
    GlyphImage other = MakeGlyphImage(smaller, glyph);
    if (other.strips.size() == image.strips.size()) {
        other.advance = image.advance;
        image = std::move(other);
        FitDigit(hints, image.box);
        return false;
    }
    do
        TakeColumn(image);
    while (!FitDigit(hints, image.box) && image.box.right - image.box.left > kNarrowest);
    return true;
}

// Fonts for columns have a dot in their zeros, which makes eights of small ones.
void OpenZero(const GlyphStyle& style, std::vector<uint64_t>& rows)
{
    constexpr int kLargestEm = 14;
    if (!style.face->isFixed || style.em > kLargestEm || rows.size() < 4) return;
    for (size_t y = rows.size() / 2 - 1; y <= rows.size() / 2; ++y) {
        const uint64_t above = rows[y - 1];
        if ((rows[y] & ~above & MiddleOf(above)) != 0) rows[y] = above;
    }
}

// The hints of small letters may forget their neighbours and their weight.
void AdjustHinted(FT_Face face, const GlyphStyle& style, uint32_t glyph, GlyphImage& image)
{
    constexpr int kSmallestEm = 9, kLargestEm = 16; // below them there is no room for anything
    const int width = image.box.right - image.box.left;
    const bool isWide = width >= 64; // its strips have no column free
    const int em = style.Columns();
    if (em < kSmallestEm || em > kLargestEm || isWide) return;
    const bool isBold = style.IsBold();
    const bool isDigit = style.code >= '0' && style.code <= '9';
    const bool isSlash = style.code == '/' || style.code == '\\';
    if (isSlash && width == 2) return; // thicker, it would stand upright
    if (!isBold && !isDigit) return;
    const SmallHints& hints = FindHints(face, style);
    if (!hints.hasThinStems) {
        constexpr int kSmallestThick = 12; // smaller digits would lose what is open in them
        const bool isSlanted = style.face->isItalic || style.isSheared; // such may overlap
        if (!isDigit || isSlanted || em < kSmallestThick) return;
    }
    const bool isOwn = !isDigit || KeepDigitApart(style, hints, glyph, image);
    if (isBold && isOwn && hints.hasThinStems) {
        ThickenLetter(style.code, IsFitted(face, style), image);
    }
}

// By a quarter to the left, about the corner of the pixel where it begins.
void TurnImage(GlyphImage& image)
{
    const RECT box = image.box;
    const auto width = size_t(box.bottom - box.top), height = size_t(box.right - box.left);
    std::vector<uint64_t> turned((width + 63) / 64 * height);
    for (size_t x = 0; x < height; ++x) {
        for (size_t y = 0; y < width; ++y) {
            const uint64_t pixel = image.strips[x / 64 * width + y] >> (x & 63) & 1;
            turned[y / 64 * height + height - 1 - x] |= pixel << (y & 63);
        }
    }
    image.box = {box.top, -box.right, box.bottom, -box.left};
    image.strips = std::move(turned);
}

} // namespace

std::vector<GlyphContour> ReadGlyphOutline(const GlyphStyle& style, uint32_t glyph)
{
    const FT_Face face = style.face->Open();
    if (!face || !Succeeds(FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE))) return {};
    if (face->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return {};
    FT_Outline& outline = face->glyph->outline;
    const FT_Matrix fine{kOutlineUnits * 0x10000, 0, 0, kOutlineUnits * 0x10000};
    FT_Outline_Transform(&outline, &fine);
    if (style.isThickened) {
        ThickenOutline(outline, style.face->Measures().unitsPerEm * kOutlineUnits);
    }
    if (style.standsUp) {
        const FaceMeasures& measures = style.face->Measures();
        StandUp(outline, measures, measures.unitsPerEm * kOutlineUnits,
                face->glyph->metrics.horiAdvance * kOutlineUnits);
    }
    if (style.isSheared) {
        const FT_Matrix lean{0x10000, ToFixed(kShearing), 0, 0x10000};
        FT_Outline_Transform(&outline, &lean);
    }
    return OutlineReader().Read(outline);
}

GlyphImage MakeGlyphImage(const GlyphStyle& style, uint32_t glyph)
{
    GlyphImage image;
    if (style.em > kLargestImageEm || style.em * style.widthScale > kWidestImageEm) {
        FlattenOutline(style, glyph, image);
        return image;
    }
    if (const int quarters = style.QuarterTurns().value_or(0); quarters != 0) {
        GlyphStyle upright = style;
        upright.turn = 0;
        image = MakeGlyphImage(upright, glyph);
        for (int i = 0; i < quarters; ++i) {
            TurnImage(image);
        }
        return image;
    }
    const FT_Face face = style.face->Open();
    if (!face) return image;
    CheckRoomForFreeType();
    if (face->size->metrics.y_ppem != style.em && FT_Set_Pixel_Sizes(face, 0, FT_UInt(style.em))) {
        return image;
    }
    const bool isUpright = style.turn == 0 && !style.standsUp;
    const auto accented = isUpright && glyph != 0 ? FindAccentedLetter(style) : std::nullopt;
    const FT_UInt plain = accented ? FT_Get_Char_Index(face, accented->plain) : 0;
    GlyphStyle drawn = style;
    if (plain != 0) drawn.code = accented->plain;
    image = RenderImage(face, drawn, plain != 0 ? plain : glyph);
    if (glyph != 0 && IsFitted(face, drawn)) MendFitted(drawn, face, image);
    if (isUpright && drawn.code == '0') OpenZero(drawn, image.strips);
    if (IsHinted(drawn) && !image.strips.empty()) AdjustHinted(face, drawn, glyph, image);
    if (plain != 0) AddAccent(*accented, style.IsBold(), image);
    image.sides = MeasureSides(image);
    image.left = image.box.left;
    image.right = image.box.right;
    return image;
}
