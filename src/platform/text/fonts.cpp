// Realised fonts, shared by equal records, and the calls that make, measure and list fonts.
#include "platform/text/fonts.h"

#include "platform/system/characters.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <list>
#include <new>
#include <string_view>
#include <type_traits>

namespace
{

constexpr int kDefaultCell = 16;      // height of a font that asks for none
constexpr int kLargestEm = 1 << 20;   // pixels
constexpr size_t kRecentFonts = 1024; // kept for records that come again
// 1800 / pi: escapements count in tenths of a degree, so 900 / 572.96 is 1.5708, a quarter turn.
constexpr double kTenthsPerRadian = 572.957795130823;

int Scaled(double units, double scale)
{
    return RoundToPixel(units * scale);
}

// Records are compared byte for byte: nothing may follow the face's NUL.
LOGFONTA CleanRecord(const LOGFONTA& font)
{
    LOGFONTA record = font;
    // The search stops one byte short of the array, so the memset clears at least the last byte: a
    // name without a NUL is cut and terminated.
    const size_t length = strnlen(record.lfFaceName, sizeof record.lfFaceName - 1);
    std::memset(record.lfFaceName + length, 0, sizeof record.lfFaceName - length);
    return record;
}

// Thickening and shearing make up for what the chosen face lacks: a weight of 700 thickens a face
// of 400, but leaves one of 600 as it is, since IsBold begins above 550.
GlyphStyle StyleOf(const LOGFONTA& record, FontFace& face, const FontSizes& sizes)
{
    // The remainder keeps its sign: 4500 becomes 900, and -900 stays a quarter turn the other way.
    const int tenths = record.lfEscapement % 3600;
    return {.face = &face,
            .em = sizes.em,
            .widthScale = sizes.widthScale,
            .turn = tenths / kTenthsPerRadian,
            .isThickened = IsBold(record.lfWeight) && !IsBold(face.weight),
            .isSheared = record.lfItalic != 0 && !face.isItalic};
}

int WeightOf(const LOGFONTA& record)
{
    return record.lfWeight == 0 ? FW_NORMAL : record.lfWeight;
}

// But for what rounding to whole pixels makes of a picture's size.
bool KeepsProportions(const CoordinateMapping& mapping)
{
    // A long stretch, so that rounding hardly counts. With 5000 pixels across, heights from 4900
    // to 5100 still pass.
    constexpr int kLength = 10'000;
    const int width = std::abs(mapping.WidthToDevice(kLength));
    return std::abs(std::abs(mapping.HeightToDevice(kLength)) - width) <= width / 50;
}

// The record in device pixels. The natural width stays that: scaled and rounded again, it would
// squeeze or stretch small letters. Callers hold FontLock.
LOGFONTA ScaleRecord(const LOGFONTA& record, const CoordinateMapping& mapping)
{
    LOGFONTA scaled = record;
    if (mapping.mode == MM_TEXT) return scaled;
    // At least 1: a height rounded to 0 would ask for the default cell instead of a tiny font.
    const int height = std::max(1, std::abs(mapping.HeightToDevice(record.lfHeight)));
    // The sign is kept, because FontSizes reads a negative height as the em and a positive one as
    // the whole cell. A height of 0 stays 0 and so means the default cell in device pixels,
    // whatever the mapping.
    if (record.lfHeight != 0) scaled.lfHeight = record.lfHeight < 0 ? -height : height;
    if (record.lfWidth != 0) {
        // Both widths are in logical units here, as NaturalWidth gets the record before scaling. A
        // program that passes back the average width it has measured thus gets 0, which FontSizes
        // takes as unstretched.
        const bool isNatural = KeepsProportions(mapping) && NaturalWidth(record) == record.lfWidth;
        scaled.lfWidth =
            isNatural ? 0 : std::max(1, std::abs(mapping.WidthToDevice(record.lfWidth)));
    }
    return scaled;
}

// Tells whether a font realised earlier still serves. A new scale changes the record's sizes, and
// a new code page changes which letters the bytes stand for.
bool Fits(const RealizedFont& font, const LOGFONTA& record, int codePage)
{
    return font.codePage == codePage && std::memcmp(&font.record, &record, sizeof record) == 0;
}

// Where the system's code page has Japanese letters, another face may have to stand in for them.
FontFace& FindJapaneseFace(const LOGFONTA& record, FontFace& face)
{
    // One letter is the test for all: a face with a glyph for it counts as having the Japanese
    // ones.
    constexpr uint32_t kHiragana = 0x82A0;
    const auto hasLetters = [](FontFace& face) {
        return face.FindLetter(kHiragana, SHIFTJIS_CHARSET).glyph != 0;
    };
    if (!IsDBCSLeadByte(kHiragana >> 8) || hasLetters(face)) return face;
    const bool hasSerifs =
        face.Measures().family == FF_ROMAN || std::strstr(record.lfFaceName, "Mincho");
    FontFace& other = FindJapaneseFamily(hasSerifs).Face(WeightOf(record), record.lfItalic != 0);
    // The substitute may lack the letters too. Then the face stands in for itself, so callers get
    // a usable face in either case.
    return hasLetters(other) ? other : face;
}

// The record alone is not enough as a key: the same bytes are other letters under another code
// page.
struct FontKey {
    LOGFONTA record;
    int codePage;

    bool operator==(const FontKey& other) const
    {
        return std::memcmp(this, &other, sizeof other) == 0;
    }
};
// Comparison and hash read the raw bytes. Padding between the members could differ in equal keys,
// which would then miss each other in the map.
static_assert(std::has_unique_object_representations_v<FontKey>);

// Hashes just the bytes that operator== compares, so equal keys have equal hashes.
struct FontKeyHash {
    size_t operator()(const FontKey& key) const
    {
        const auto* const bytes = reinterpret_cast<const char*>(&key);
        return std::hash<std::string_view>()({bytes, sizeof key});
    }
};

// Letters that follow a path need a font for each angle. All of them know what the upright one
// does.
std::shared_ptr<RealizedFont> FindOrMakeFont(const LOGFONTA& record, int codePage)
{
    // Never destroyed: fonts behind handles may outlive this file's end.
    using RecentFonts = std::list<std::shared_ptr<RealizedFont>>;
    // The list owns the fonts in order of use, and the map finds their places in it. Both change
    // together, under the FontLock that the caller holds.
    static auto& recent = *new RecentFonts; // the one used last comes first
    static auto& places = *new std::unordered_map<FontKey, RecentFonts::iterator, FontKeyHash>;
    const FontKey key{record, codePage};
    if (const auto known = places.find(key); known != places.end()) {
        // Splicing moves the node without copying it, so the iterator kept in the map stays valid.
        recent.splice(recent.begin(), recent, known->second);
        return recent.front();
    }
    std::shared_ptr<RealizedFont> made;
    // The upright record has both angles at 0, so the call below goes no deeper than one level. It
    // also puts the upright font into the list, where the next angle of the same record finds it.
    if (record.lfEscapement != 0 || record.lfOrientation != 0) {
        LOGFONTA upright = record;
        upright.lfEscapement = upright.lfOrientation = 0;
        const std::shared_ptr<RealizedFont> known = FindOrMakeFont(upright, codePage);
        if (known) made = std::make_shared<RealizedFont>(record, *known);
    } else if (const FontFamily* family =
                   MatchFontFamily(record.lfFaceName, record.lfPitchAndFamily)) {
        made = std::make_shared<RealizedFont>(record, codePage, *family);
    }
    // A failure is not remembered: once a font can be found, the same record succeeds.
    if (!made) return nullptr;
    if (recent.size() >= kRecentFonts) {
        // The key is put together again from the font itself, so its record and code page must be
        // the very ones it was entered under. Dropping it gives up only this list's share: whoever
        // still holds the font keeps it alive.
        places.erase({recent.back()->record, recent.back()->codePage});
        recent.pop_back();
    }
    recent.push_front(made);
    places.emplace(key, recent.begin());
    return made;
}

// All sizes here are device pixels; GetTextMetricsA turns them into logical units afterwards and
// adds the resolution.
TEXTMETRICA MetricsOf(const LOGFONTA& record, const FontFace& face, const FaceMeasures& measures,
                      const FontSizes& sizes)
{
    TEXTMETRICA metrics{};
    metrics.tmHeight = sizes.Height();
    metrics.tmAscent = sizes.ascent;
    metrics.tmDescent = sizes.descent;
    // What the cell has beyond the em: a cell of 24 with an em of 20 leaves 4. It is negative
    // where the em is larger than the cell.
    metrics.tmInternalLeading = sizes.Height() - sizes.em;
    metrics.tmExternalLeading =
        Scaled(measures.externalLeading, double(sizes.em) / measures.unitsPerEm);
    metrics.tmAveCharWidth = sizes.averageWidth;
    metrics.tmMaxCharWidth = sizes.maximumWidth;
    metrics.tmWeight = WeightOf(record);
    metrics.tmFirstChar = 32;
    metrics.tmLastChar = 255;
    metrics.tmDefaultChar = 31;
    metrics.tmBreakChar = 32;
    metrics.tmItalic = record.lfItalic;
    metrics.tmUnderlined = record.lfUnderline;
    metrics.tmStruckOut = record.lfStrikeOut;
    metrics.tmPitchAndFamily = uint8_t((face.isFixed ? 0 : TMPF_VARIABLE_PITCH) | TMPF_VECTOR |
                                       TMPF_TRUETYPE | measures.family);
    // The default set is only a request, so a definite one is reported in its place.
    metrics.tmCharSet =
        record.lfCharSet == DEFAULT_CHARSET ? uint8_t(ANSI_CHARSET) : record.lfCharSet;
    // Comes last, since a symbol face has its signs whatever character set was asked for.
    if (face.isSymbol) metrics.tmCharSet = SYMBOL_CHARSET;
    return metrics;
}

// The resolution of the device; metafiles are measured like the screen.
POINT ResolutionOf(HDC dc)
{
    if (GetDeviceCaps(dc, TECHNOLOGY) != DT_METAFILE) {
        return {GetDeviceCaps(dc, LOGPIXELSX), GetDeviceCaps(dc, LOGPIXELSY)};
    }
    // The screen is no metafile, so the call below returns at once from the branch above.
    const HDC screen = GetDC(nullptr);
    const POINT resolution = ResolutionOf(screen);
    ReleaseDC(nullptr, screen);
    return resolution;
}

// Widths and heights in pixels as the context's mapping counts them.
SIZE ToLogicalSize(const CoordinateMapping& mapping, int width, int height)
{
    if (mapping.mode == MM_TEXT) return {width, height};
    CoordinateMapping scale = mapping;
    // Without the origins, the converted point is a distance and not a position.
    scale.windowOrigin = scale.viewportOrigin = {0, 0};
    const POINT corner = scale.ToLogical({width, height});
    // An axis may run backwards, hence the absolute values. The lower bound keeps INT_MIN out,
    // whose absolute value does not fit an int.
    return {std::abs(std::max(corner.x, -INT_MAX)), std::abs(std::max(corner.y, -INT_MAX))};
}

struct ListedFamily {
    ENUMLOGFONTA font{};
    NEWTEXTMETRICA metrics{};
};

// Describes a family by its regular upright face at the default cell height. Callers hold
// FontLock, which Measures needs.
ListedFamily Describe(const FontFamily& family)
{
    FontFace& face = family.Face(FW_NORMAL, false);
    const FaceMeasures& measures = face.Measures();
    ListedFamily listed;
    LOGFONTA& record = listed.font.elfLogFont;
    record.lfHeight = kDefaultCell;
    record.lfWeight = FW_NORMAL;
    record.lfCharSet = face.isSymbol ? SYMBOL_CHARSET : ANSI_CHARSET;
    record.lfPitchAndFamily =
        uint8_t((face.isFixed ? FIXED_PITCH : VARIABLE_PITCH) | measures.family);
    // std::string::copy writes no NUL. The zeroed struct and the byte left free at the end
    // terminate the name.
    family.name.copy(record.lfFaceName, sizeof record.lfFaceName - 1);
    family.name.copy(listed.font.elfFullName, sizeof listed.font.elfFullName - 1);
    std::strcpy(listed.font.elfStyle, "Regular");

    listed.metrics.tm = MetricsOf(record, face, measures, FontSizes(record, measures));
    // These three stay in font units, unlike the pixels in tm.
    listed.metrics.ntmSizeEM = uint32_t(measures.unitsPerEm);
    listed.metrics.ntmCellHeight = uint32_t(measures.ascent + measures.descent);
    listed.metrics.ntmAvgWidth = uint32_t(measures.averageWidth);
    return listed;
}

std::vector<ListedFamily> ListFamilies(const char* face)
{
    std::span<const FontFamily> families = FontFamilies();
    if (face) {
        const FontFamily* const only = FindFontFamily(face);
        // A span of one family, or an empty one when the name finds none; so a null face lists all
        // families and an unknown name none.
        families = {only, size_t(only != nullptr)};
    }
    std::vector<ListedFamily> list;
    // Held only while the list is made. It is returned by value, so that EnumFontFamiliesA can run
    // the callback without the lock: a callback that measures text takes it again through
    // RealizeFont, and a std::mutex can't be locked twice by one thread.
    const std::lock_guard guard(FontLock());
    std::ranges::transform(families, std::back_inserter(list), Describe);
    return list;
}

} // namespace

// The em is found first and the rest follows from it. With 1000 units per em, an ascent of 900 and
// a descent of 300, a height of 24 gives an em of 24 x 1000 / 1200 = 20, so 18 pixels above the
// baseline and 6 below. A height of -24 gives an em of 24 and a cell of 29.
FontSizes::FontSizes(const LOGFONTA& record, const FaceMeasures& measures)
{
    // As a double, even the lowest int can be negated below.
    const double cell = record.lfHeight == 0 ? kDefaultCell : record.lfHeight;
    const double wanted =
        cell < 0 ? -cell : cell * measures.unitsPerEm / (measures.ascent + measures.descent);
    em = std::clamp(RoundToPixel(wanted), 1, kLargestEm);
    const double scale = double(em) / measures.unitsPerEm;
    // Each part gets at most half the limit, so that Height() stays within the whole.
    ascent = std::min(Scaled(measures.ascent, scale), kDeviceLimit / 2);
    descent = std::min(Scaled(measures.descent, scale), kDeviceLimit / 2);
    averageWidth = Scaled(measures.averageWidth, scale);
    widthScale = 1;
    if (record.lfWidth != 0) {
        const double width = std::min(std::abs(double(record.lfWidth)), double(kLargestEm));
        // Measured against the natural average just computed: 12 asked for where 8 is natural
        // stretches by 1.5. An average that rounds to 0 counts as 1, to divide by.
        widthScale = width / std::max(averageWidth, 1);
        averageWidth = int(width);
    }
    maximumWidth = Scaled(measures.maximumWidth, scale * widthScale);
}

int NaturalWidth(const LOGFONTA& record)
{
    const FontFamily* family = MatchFontFamily(record.lfFaceName, record.lfPitchAndFamily);
    if (!family) return 0;
    LOGFONTA natural = record;
    // Otherwise FontSizes would return the width asked for as the average.
    natural.lfWidth = 0;
    FontFace& face = family->Face(WeightOf(record), record.lfItalic != 0);
    return FontSizes(natural, face.Measures()).averageWidth;
}

// Members are initialised in the order the class declares them, and each builds on those before:
// the face gives the measures, these the sizes, these the style, and hasPairs decides which kind
// of substitute otherFace is. Keep that order when adding one.
RealizedFont::RealizedFont(const LOGFONTA& record, int codePage, const FontFamily& family)
    : record(record), codePage(codePage), family(family),
      face(family.Face(WeightOf(record), record.lfItalic != 0)), measures(face.Measures()),
      sizes(record, measures), style(StyleOf(record, face, sizes)),
      hasPairs(!face.isSymbol && !HasOwnCodePage(record.lfCharSet)),
      otherFace(hasPairs          ? FindJapaneseFace(record, face)
                : face.otherSigns ? *face.otherSigns
                                  : face)
{
    constexpr size_t kFirstKatakana = 0xA1; // narrow ones have a single byte
    // With pairs, only bytes from 0xA1 are looked for in the other face; lower ones that are
    // missing stay the face's own missing glyph. Without pairs, any byte may come from the face
    // with the other signs.
    const size_t first = hasPairs ? kFirstKatakana : 0;
    const std::array<FaceLetter, 256>& found = face.SingleLetters(record.lfCharSet);
    const std::array<FaceLetter, 256>& others = otherFace.SingleLetters(record.lfCharSet);
    for (size_t byte = 0; byte < letters.size(); ++byte) {
        // Must be set before SetLetter, which picks the face to scale by from it.
        letters[byte].isElsewhere = byte >= first && found[byte].glyph == 0;
        SetLetter(letters[byte], (letters[byte].isElsewhere ? others : found)[byte]);
    }
}

// Here the parameter is the font already made, usually the upright one. Sizes and advances don't
// depend on the angle, so no face is searched again.
RealizedFont::RealizedFont(const LOGFONTA& record, const RealizedFont& turned)
    : record(record), codePage(turned.codePage), family(turned.family), face(turned.face),
      measures(turned.measures), sizes(turned.sizes), style(StyleOf(record, face, sizes)),
      hasPairs(turned.hasPairs), otherFace(turned.otherFace)
{
    // Field by field, because the atomic in a letter can't be copied. The images are left out on
    // purpose, as they are drawn at the other angle; pairs are looked up anew when met.
    for (size_t i = 0; i < letters.size(); ++i) {
        letters[i].glyph = turned.letters[i].glyph;
        letters[i].advance = turned.letters[i].advance;
        letters[i].code = turned.letters[i].code;
        letters[i].isElsewhere = turned.letters[i].isElsewhere;
    }
}

GlyphStyle RealizedFont::LetterStyle(const FontLetter& letter) const
{
    // The other face may have another weight or slant: a bold record may need thickening there
    // though its own face is bold.
    GlyphStyle own = letter.isElsewhere ? StyleOf(record, otherFace, sizes) : style;
    own.code = letter.code;
    own.standsUp = letter.standsUp;
    return own;
}

void RealizedFont::SetLetter(FontLetter& letter, FaceLetter found) const
{
    letter.glyph = found.glyph;
    letter.code = found.code;
    // Each face counts in its own units: at an em of 20, an advance of 500 in 1000 and one of 1024
    // in 2048 are both 10 pixels.
    const double scale = double(sizes.em) / FaceOf(letter).Measures().unitsPerEm;
    letter.advance = Scaled(found.advance, scale * sizes.widthScale);
}

// Takes FontLock itself, so callers of Letter must not hold it. The returned reference lasts as
// long as the font: an unordered_map leaves its elements in place when it grows.
FontLetter& RealizedFont::PairLetter(uint32_t character)
{
    std::lock_guard guard(FontLock());
    const auto [pair, isNew] = pairs.try_emplace(character);
    if (isNew) {
        // All pairs come from otherFace, which is the face itself where that has Japanese letters
        // or no better one was found.
        pair->second.isElsewhere = true;
        SetLetter(pair->second, otherFace.FindLetter(character, record.lfCharSet));
        pair->second.standsUp = record.lfFaceName[0] == '@';
    }
    return pair->second;
}

const GlyphImage& RealizedFont::MakeImage(FontLetter& letter, GlyphShift shift)
{
    std::lock_guard guard(FontLock());
    // Looked for again under the lock: another thread may have made the image since Image()
    // searched without it.
    if (const GlyphImage* image = letter.FindImage(shift)) return *image;
    GlyphStyle shifted = LetterStyle(letter);
    shifted.shift = shift;
    auto made = std::make_unique<GlyphImage>(MakeGlyphImage(shifted, letter.glyph));
    made->shift = shift;
    // The new image goes to the head of the letter's chain and points to the old head, so readers
    // on their way along the chain are not disturbed.
    made->next = letter.images.load();
    // The vector owns the images through pointers, so they keep their addresses when it grows.
    // Owning comes before publishing: if memory runs out here, the letter does not point to a lost
    // image.
    images.push_back(std::move(made));
    // Pairs with the acquire in FindImage: a thread that sees this pointer also sees the finished
    // image and its next.
    letter.images.store(images.back().get(), std::memory_order_release);
    return *images.back();
}

std::shared_ptr<RealizedFont> RealizeFont(const DeviceContext& context)
{
    Font* font = context.state.font;
    if (!font) return nullptr;
    const int codePage = CodePage();
    std::lock_guard guard(FontLock());
    const LOGFONTA record = ScaleRecord(font->record, context.state.mapping);
    // The Font keeps the result last used, so that drawing again at the same scale skips the
    // search. The caller's own share keeps that font alive when another context replaces it here.
    if (!font->realized || !Fits(*font->realized, record, codePage)) {
        font->realized = FindOrMakeFont(record, codePage);
    }
    return font->realized;
}

// The direction of the axis is dropped but the sign of the width kept, so that a negative extra
// between letters still draws them together.
int MapTextWidth(const CoordinateMapping& mapping, int width)
{
    const int pixels = std::abs(mapping.WidthToDevice(width));
    return width < 0 ? -pixels : pixels;
}

HFONT CreateFontIndirectA(const LOGFONTA* font)
try {
    // Cleaned once here; Fits and the font keys rely on it for every later comparison.
    return font ? HandleMakeAs<HFONT>(std::make_unique<Font>(CleanRecord(*font))) : nullptr;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

HFONT CreateFontA(int height, int width, int escapement, int orientation, int weight,
                  uint32_t italic, uint32_t underline, uint32_t strikeout, uint32_t charset,
                  uint32_t outPrecision, uint32_t clipPrecision, uint32_t quality, uint32_t pitch,
                  const char* face)
{
    LOGFONTA record{height,
                    width,
                    escapement,
                    orientation,
                    weight,
                    uint8_t(italic),
                    uint8_t(underline),
                    uint8_t(strikeout),
                    uint8_t(charset),
                    uint8_t(outPrecision),
                    uint8_t(clipPrecision),
                    uint8_t(quality),
                    uint8_t(pitch),
                    {}};
    // The last byte stays 0 from the initialiser, so a longer name is cut and still ends.
    if (face) std::strncpy(record.lfFaceName, face, sizeof record.lfFaceName - 1);
    return CreateFontIndirectA(&record);
}

int GetTextMetricsA(HDC dc, TEXTMETRICA* metrics)
try {
    const DeviceContext* context = FindContext(dc);
    if (!context || !metrics) return 0;
    const std::shared_ptr<RealizedFont> font = RealizeFont(*context);
    if (!font) return 0;
    *metrics = MetricsOf(font->record, font->face, font->measures, font->sizes);
    const POINT resolution = ResolutionOf(dc);
    metrics->tmDigitizedAspectX = resolution.x;
    metrics->tmDigitizedAspectY = resolution.y;

    // The font was realised in device pixels. Where a logical unit is two pixels, a height of 24
    // is reported as 12.
    const CoordinateMapping& mapping = context->state.mapping;
    for (int32_t* height : {&metrics->tmHeight, &metrics->tmAscent, &metrics->tmDescent,
                            &metrics->tmInternalLeading, &metrics->tmExternalLeading}) {
        *height = ToLogicalSize(mapping, 0, *height).cy;
    }
    for (int32_t* width : {&metrics->tmAveCharWidth, &metrics->tmMaxCharWidth}) {
        *width = ToLogicalSize(mapping, *width, 0).cx;
    }
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int GetTextLineMetrics(HDC dc, TEXTLINEMETRICS* metrics)
try {
    const DeviceContext* context = FindContext(dc);
    const std::shared_ptr<RealizedFont> font = context ? RealizeFont(*context) : nullptr;
    if (!font || !metrics) return 0;
    // These stay in device pixels, unlike the results of GetTextMetricsA. At an em of 20 in 1000
    // units, an underline top of -100 is -2, below the baseline.
    const FaceMeasures& measures = font->measures;
    *metrics = {font->InPixels(measures.underlineTop), font->InPixels(measures.underlineSize),
                font->InPixels(measures.strikeoutTop), font->InPixels(measures.strikeoutSize)};
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int GetTextFaceA(HDC dc, int size, char* face)
try {
    const DeviceContext* context = FindContext(dc);
    const std::shared_ptr<RealizedFont> font = context ? RealizeFont(*context) : nullptr;
    if (!font || !face || size <= 0) return 0;
    // This is the family found, which may differ from the one asked for. One byte is kept for the
    // NUL, which the result counts: a size of 1 yields an empty name and returns 1.
    const size_t length = font->family.name.copy(face, size_t(size) - 1);
    face[length] = 0;
    return int(length) + 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int GetTextExtentPointA(HDC dc, const char* text, int count, SIZE* size)
try {
    const DeviceContext* context = FindContext(dc);
    if (!context || (!text && count != 0) || count < 0 || !size) return 0;
    const std::shared_ptr<RealizedFont> font = RealizeFont(*context);
    if (!font) return 0;
    const CoordinateMapping& mapping = context->state.mapping;
    // Converted once and added after each letter, the last included; a pair gets it once. Three
    // letters of 7 pixels with an extra of 1 make 24.
    const int64_t extra = WidthInPixels(*context, context->state.characterExtra);
    // In 64 bits, so that long texts don't overflow before the sum is clamped.
    int64_t width = 0;
    for (std::span rest(text, size_t(count)); !rest.empty();) {
        // FontLock must be free here, as a pair met for the first time takes it.
        width += font->Letter(font->TakeCharacter(rest)).advance + extra;
    }
    *size = ToLogicalSize(mapping, ClampToDevice(width), font->sizes.Height());
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int EnumFontFamiliesA(HDC dc, const char* face, FONTENUMPROCA callback, LPARAM value)
try {
    if (!FindContext(dc) || !callback) return 0;
    const POINT resolution = ResolutionOf(dc);
    // The answer when no family is listed; otherwise the callback's last one is returned, and 0
    // ends the listing early.
    int answer = 1;
    for (const ListedFamily& family : ListFamilies(face)) {
        // A copy, since the listed metrics know nothing of this context's resolution.
        NEWTEXTMETRICA metrics = family.metrics;
        metrics.tm.tmDigitizedAspectX = resolution.x;
        metrics.tm.tmDigitizedAspectY = resolution.y;
        answer = callback(&family.font, &metrics, TRUETYPE_FONTTYPE, value);
        if (answer == 0) break;
    }
    return answer;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

uint32_t GetFontLanguageInfo(HDC dc)
{
    enum : uint8_t { kHangul = 129, kJohab = 130, kSimplified = 134, kTraditional = 136 };
    const DeviceContext* context = FindContext(dc);
    if (!context || !context->state.font) return 0;
    // Goes by the character set asked for, not by the face found or the system's code page, so no
    // font needs to be realised. The default set counts as none of these.
    switch (context->state.font->record.lfCharSet) {
    case SHIFTJIS_CHARSET:
    case kHangul:
    case kJohab:
    case kSimplified:
    case kTraditional:
        return 1;
    default:
        return 0;
    }
}
