#include "platform/text/stem_fitting.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

#include FT_OUTLINE_H

namespace
{

constexpr FT_Pos kPixel = 64;

FT_BBox BoxOf(const FT_Outline& outline)
{
    FT_BBox box;
    FT_Outline_Get_CBox(&outline, &box);
    return box;
}

// Where the outline crosses so many sixths of its height, from left to right.
std::vector<FT_Pos> FindSides(const FT_Outline& outline, int sixths)
{
    const FT_BBox box = BoxOf(outline);
    const FT_Pos height = box.yMin + (box.yMax - box.yMin) * sixths / 6;
    std::vector<FT_Pos> sides;
    for (int contour = 0, i = 0; contour < outline.n_contours; ++contour) {
        const int last = outline.contours[contour];
        for (FT_Vector from = outline.points[last]; i <= last; ++i) {
            const FT_Vector to = outline.points[i];
            if ((from.y <= height) != (to.y <= height)) {
                sides.push_back(from.x + (to.x - from.x) * (height - from.y) / (to.y - from.y));
            }
            from = to;
        }
    }
    std::ranges::sort(sides);
    return sides;
}

// The stroke of an l, halfway between its serifs; 0 where there is none.
FT_Pos MeasureStem(FT_Face face, FT_Int32 flags)
{
    const FT_UInt letter = FT_Get_Char_Index(face, 'l');
    if (letter == 0 || !Succeeds(FT_Load_Glyph(face, letter, flags))) return 0;
    const std::vector<FT_Pos> sides = FindSides(face->glyph->outline, 3);
    return sides.size() == 2 ? sides[1] - sides[0] : 0;
}

// In font units, or 0 where hints for columns are at work: they round it, or, in some italics, only
// where the letter begins and ends.
int FindLooseStem(FT_Face face)
{
    constexpr FT_Pos kTolerance = kPixel / 8; // leaning ones change with their rows
    const FT_Pos stem = MeasureStem(face, FT_LOAD_NO_SCALE), unitsPerEm = face->units_per_EM;
    if (stem == 0 || unitsPerEm == 0) return 0;
    const FT_Pos em = unitsPerEm * 3 / (stem * 2); // where it is one and a half pixels wide
    const OtherSize size(face, em, em);
    const FT_Pos hinted = MeasureStem(face, FT_LOAD_TARGET_MONO | FT_LOAD_NO_BITMAP);
    const FT_BBox box = BoxOf(face->glyph->outline);
    const bool isRounded = std::abs(hinted - stem * em * kPixel / unitsPerEm) > kTolerance;
    const bool isPlaced = (box.xMin | box.xMax) % kPixel == 0;
    return isRounded || isPlaced ? 0 : int(stem);
}

// How wide upright strokes are where letters take `em` pixels, before they are fitted.
FT_Pos GetNaturalStem(const GlyphStyle& style, FT_Face face, FT_Pos em)
{
    return *style.face->looseStem * em * kPixel / face->units_per_EM;
}
constexpr FT_Pos kThickStem = kPixel * 3 / 2;

// Whether strokes touch each other all along, as those of a bold m do where it has no room.
bool IsClosed(const FT_Outline& outline)
{
    const auto isClosedAt = [&](int sixths) {
        const std::vector<FT_Pos> sides = FindSides(outline, sixths);
        for (size_t i = 2; i < sides.size(); i += 2) {
            if (sides[i] - sides[i - 1] > kPixel / 2) return false;
        }
        return sides.size() > 2;
    };
    return isClosedAt(2) && isClosedAt(3) && isClosedAt(4);
}

// FreeType fits stems into whole pixels, but leaves strokes that lean as they are. All grow by what
// the latter lack: a stem still covers as many columns as it should, for its middle comes to lie in
// the middle of these.
void EvenStrokes(const GlyphStyle& style, FT_Face face, FT_Pos natural, FT_Pos stem)
{
    constexpr FT_Pos kHalfUp = 38;  // from 0.4 on: bold strokes stay wider than others
    constexpr FT_Pos kCleaner = 16; // bends of thin strokes would have knots
    constexpr int kSmallEight = 16; // none of its strokes leans, and its waist would break:
    constexpr FT_Pos kWaist = 10;   // so it is thinned less
    FT_Outline& outline = face->glyph->outline;
    const bool isFitted = stem >= kPixel && stem % kPixel == 0; // not in italics
    const bool isThin = natural < kThickStem || IsClosed(outline);
    const FT_Pos thick = isFitted ? stem : (natural + kHalfUp) & -kPixel;
    const FT_Pos wanted = isThin ? kPixel : thick;
    const FT_Pos excess = isFitted ? stem - wanted : 0;
    FT_Pos lean = isFitted ? std::max(natural, kPixel) : natural;
    const bool isSmallEight = style.code == '8' && style.em <= kSmallEight && !style.IsBold();
    if (isFitted && isSmallEight) lean = std::max(lean - kWaist, kPixel);
    const FT_Pos growth = wanted - lean - kCleaner * kPixel / wanted - excess / 2;
    FT_Outline_EmboldenXY(&outline, growth, 0);
    FT_Outline_Translate(&outline, -(growth + excess) / 2, 0);
}

// The three stems of a small m may stand a column too far apart. Those of the next smaller size
// don't.
bool HasWideGaps(const GlyphStyle& style, const FT_Outline& outline, const FT_BBox& place)
{
    constexpr int kLargestEm = 16;
    constexpr FT_Pos kMostWider = kPixel * 3 / 2;
    const bool hasThreeStems = IsOneOf(style.code, U"mш");
    if (!hasThreeStems || style.face->isItalic || style.em > kLargestEm) return false;
    const FT_BBox box = BoxOf(outline);
    return box.xMax - box.xMin - (place.xMax - place.xMin) > kMostWider;
}

// Letters of a few pixels may have come to stand almost a whole one beside their place.
void PutBack(const FT_BBox& place, FT_Outline& outline)
{
    const auto round = [](FT_Pos value) { return (value + kPixel / 2) & -kPixel; };
    const FT_BBox box = BoxOf(outline);
    const FT_Pos off = round(box.xMin) + round(box.xMax) - place.xMin - place.xMax; // twice
    if (std::abs(off) <= kPixel * 3 / 2) return;
    FT_Outline_Translate(&outline, off > 0 ? -kPixel : kPixel, 0);
}

int CountRuns(uint64_t row)
{
    return std::popcount(row & ~(row << 1));
}

// Serifs that meet between two legs leave a pixel free: the one on the left of a leg goes.
void OpenFeet(uint64_t& feet, uint64_t legs)
{
    const uint64_t between = feet & ~legs & -(legs & -legs);
    if (CountRuns(feet) == 1) feet &= ~(between & between << 1 & legs >> 1);
}

void BendTail(GlyphImage& image)
{
    std::vector<uint64_t>& rows = image.strips;
    if (rows.back() != *(rows.end() - 2)) return;
    for (auto row = rows.begin(); row + 1 != rows.end(); ++row) {
        *row <<= 1;
    }
    --image.box.left;
}

// The thin stroke of an ł, where it got no pixels.
void CrossStem(GlyphImage& image)
{
    std::vector<uint64_t>& rows = image.strips;
    const size_t middle = rows.size() / 2;
    const uint64_t stem = rows[middle];
    const auto isPlain = [stem](uint64_t row) { return row == stem; };
    if (!std::all_of(rows.begin() + 1, rows.end() - 1, isPlain)) return; // without its serifs
    for (uint64_t& row : rows) {
        row <<= 1;
    }
    rows[middle] |= stem;
    rows[middle - 1] |= stem << 2;
    --image.box.left;
    image.box.right =
        std::max(image.box.right, image.box.left + int(std::bit_width(rows[middle - 1])));
}

// From a dot that touches it on one side.
void FreeRing(std::vector<uint64_t>& rows)
{
    for (size_t y = rows.size() / 2 - 1; rows.size() > 4 && y <= rows.size() / 2 + 1; ++y) {
        const uint64_t ring = rows[y - 1], dot = rows[y] & ~ring;
        const bool touches = CountRuns(dot) == 1 && CountRuns(rows[y]) == 2;
        if (touches && std::popcount(dot) > 1) rows[y] = ring;
    }
}

// Bold dots may grow together into a bar.
void PartDots(std::vector<uint64_t>& rows)
{
    const uint64_t bar = rows[0], middle = MiddleOf(bar);
    const bool isOneDot = rows[1] != bar; // it may begin a row above the other
    if (isOneDot || CountRuns(bar) != 1 || bar == middle) return;
    for (size_t y = 0; y < rows.size() && rows[y] == bar; ++y) {
        rows[y] -= middle;
    }
}

// The foot of an a that is wider than its advance would touch the next letter: with a comma it
// would read as an ą.
void ShortenFoot(FT_Pos advance, GlyphImage& image)
{
    constexpr FT_Pos kMostBeyond = kPixel * 3 / 4;
    std::vector<uint64_t>& rows = image.strips;
    const uint64_t end = std::bit_floor(rows.back());
    const bool isLong = (rows.back() & end >> 1) != 0;
    const bool isAlone =
        std::ranges::count_if(rows, [end](uint64_t row) { return row >= end; }) == 1;
    if (!isLong || !isAlone || image.box.right * kPixel - advance < kMostBeyond) return;
    rows.back() -= end;
    --image.box.right;
}

// The diagonal of an N has two pixels in many rows, which would be darker than thin stems. The one
// that the next row has, too, goes. An И is mirrored.
void ThinDiagonal(bool isMirrored, std::vector<uint64_t>& rows)
{
    for (size_t y = 1; y + 1 < rows.size(); ++y) {
        if (rows[y - 1] == 0) continue; // below an accent
        const uint64_t between = rows[y] & (rows[y] - 1) & ~std::bit_floor(rows[y]);
        const uint64_t wide = between & (isMirrored ? between >> 1 : between << 1);
        rows[y] &= ~(wide & rows[y + 1]);
    }
}

// Thick bowls of an 8 that touch at corners only would come apart.
void JoinBowls(std::vector<uint64_t>& rows)
{
    for (size_t y = 1; y < rows.size(); ++y) {
        const uint64_t bowl = rows[y - 1], waist = rows[y];
        const uint64_t ends = std::bit_floor(bowl) | (bowl & -bowl);
        if ((waist & bowl) == 0) rows[y] |= (waist << 1 | waist >> 1) & bowl & ~ends;
    }
}

} // namespace

bool HasLooseStems(FontFace& font, FT_Face face)
{
    if (!font.looseStem) font.looseStem = FindLooseStem(face);
    return *font.looseStem != 0;
}

// FreeType's own hinter knows where strokes belong, but takes small serifs away: so only columns
// are its work, and rows that of the font.
FT_Error LoadFitted(const GlyphStyle& style, FT_Face face, uint32_t glyph, FT_Int32 flags)
{
    constexpr FT_Pos kSmallestEm = 8; // nobody can read smaller letters,
    constexpr FT_Pos kLargestEm = 32; // or see how wide the leaning strokes of larger ones are
    const FT_Pos em = face->size->metrics.y_ppem;
    if (em < kSmallestEm) return FT_Load_Glyph(face, glyph, flags);
    const FT_Int32 fitting = flags | FT_LOAD_FORCE_AUTOHINT;
    const bool hasEvenStrokes = em <= kLargestEm;
    FT_Error error = FT_Load_Glyph(face, glyph, flags);
    if (error != 0) return error;
    FT_Outline& outline = face->glyph->outline;
    const std::vector<FT_Vector> hinted(outline.points, outline.points + outline.n_points);
    const FT_BBox place = BoxOf(outline);
    // Dashes have no strokes to fit, and rows of them must not come apart.
    const bool isDash =
        outline.n_points == 4 && place.xMax - place.xMin > 2 * (place.yMax - place.yMin);
    if (isDash) return 0;
    FT_Pos width = em, stem = 0;
    const auto fitColumns = [&] {
        if (hasEvenStrokes) stem = MeasureStem(face, fitting);
        return FT_Load_Glyph(face, glyph, fitting);
    };
    error = fitColumns();
    if (error == 0 && HasWideGaps(style, outline, place)) {
        width = em - 1;
        const OtherSize narrower(face, width, em);
        error = fitColumns();
    }
    if (error != 0) return error;
    if (size_t(outline.n_points) != hinted.size()) return FT_Load_Glyph(face, glyph, flags);
    for (size_t i = 0; i < hinted.size(); ++i) {
        outline.points[i].y = hinted[i].y;
    }
    if (hasEvenStrokes) {
        EvenStrokes(style, face, GetNaturalStem(style, face, width), stem);
        PutBack(place, outline);
    }
    return 0;
}

bool LacksTips(const FT_Outline& outline, const GlyphImage& image)
{
    constexpr FT_Pos kNearly = kPixel / 8;
    if (image.box.right - image.box.left > 64) return false; // it has more than one strip
    const FT_BBox box = BoxOf(outline);
    return (image.strips.front() == 0 && box.yMax >= -image.box.top * kPixel - kNearly) ||
           (image.strips.back() == 0 && box.yMin <= -image.box.bottom * kPixel + kNearly);
}

void MendFitted(const GlyphStyle& style, FT_Face face, GlyphImage& image)
{
    if (image.box.right - image.box.left >= 64) return; // its strips have no column free
    std::vector<uint64_t>& rows = image.strips;
    while (!rows.empty() && rows.back() == 0) {
        rows.pop_back();
        --image.box.bottom;
    }
    if (rows.size() < 2) return;
    const char32_t letter = style.code;
    if (IsOneOf(letter, U"hmn")) OpenFeet(rows.back(), *(rows.end() - 2));
    if (letter == U'ш') OpenFeet(rows[0], rows[1]);
    if (IsOneOf(letter, U",;")) BendTail(image);
    if (letter == U'\u0142') CrossStem(image);
    if (IsOneOf(letter, U"ÄäËëÏïÖöÜüŸÿΪϊΫϋЁёЇї")) PartDots(rows);
    if (IsOneOf(letter, U"aàáâãäåāăа") && !style.IsBold()) {
        ShortenFoot(face->glyph->linearHoriAdvance >> 10, image);
    }
    const bool isThin =
        !style.IsBold() && GetNaturalStem(style, face, style.Columns()) < kThickStem;
    if (IsOneOf(letter, U"NÑŃŇŅΝ") && isThin) ThinDiagonal(false, rows);
    if (IsOneOf(letter, U"ИЙий") && isThin) ThinDiagonal(true, rows);
    if (letter == '0') FreeRing(rows);
    if (letter == '8') JoinBowls(rows);
}
