// Families come from fontconfig, measures from the tables of the font files:
//   head 18 unitsPerEm | hhea 4 ascender, 6 descender, 8 lineGap, 10 advanceWidthMax
//   post 8 underline position, 10 thickness | OS/2 2 xAvgCharWidth, 26 strikeout size,
//   28 position, 30 family class, 32 panose, 74 winAscent, 76 winDescent
#include "platform/text/font_faces.h"

#include "platform/system/characters.h"
#include "platform/system/descriptor.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fontconfig/fontconfig.h>
#include <new>
#include <span>

#include FT_ADVANCES_H
#include FT_MULTIPLE_MASTERS_H

namespace
{

// The families that drawings and hosts take for granted, and what stands in for them. The letters
// of the first stand-in are as wide as the family's, but its files count the average of other
// letters.
struct BaseFamily {
    const char* name;
    std::array<const char*, 2> standIns;
    std::array<int, 4> averageWidths; // in 1/1000 em: plain, bold, italic, both
};
constexpr BaseFamily kArial{"Arial", {"Liberation Sans", "DejaVu Sans"}, {441, 480, 441, 480}};
constexpr BaseFamily kTimes{
    "Times New Roman", {"Liberation Serif", "DejaVu Serif"}, {401, 427, 402, 412}};
constexpr BaseFamily kCourier{
    "Courier New", {"Liberation Mono", "DejaVu Sans Mono"}, {600, 600, 600, 600}};

// Names that aren't listed, and the families whose letters are as wide as theirs.
struct OtherName {
    const char* name;
    const char* family;
};
constexpr OtherName kOtherNames[] = {
    {"Courier", kCourier.name}, {"Times", kTimes.name},
    {"Helvetica", kArial.name}, {"Arial Narrow", "Liberation Sans Narrow"},
    {"Calibri", "Carlito"},     {"Cambria", "Caladea"}};

constexpr size_t kLongestName = sizeof(LOGFONTA::lfFaceName) - 1;

template <auto Free> struct FreeWith {
    template <class T> void operator()(T* object) const { Free(object); }
};
using ConfigurationOwner = std::unique_ptr<FcConfig, FreeWith<FcConfigDestroy>>;
using PatternOwner = std::unique_ptr<FcPattern, FreeWith<FcPatternDestroy>>;
using CharSetOwner = std::unique_ptr<FcCharSet, FreeWith<FcCharSetDestroy>>;
using ObjectSetOwner = std::unique_ptr<FcObjectSet, FreeWith<FcObjectSetDestroy>>;
using FontSetOwner = std::unique_ptr<FcFontSet, FreeWith<FcFontSetDestroy>>;
using FileOwner = std::unique_ptr<std::FILE, FreeWith<std::fclose>>;

std::span<FcPattern* const> FontsOf(const FontSetOwner& set)
{
    return set ? std::span(set->fonts, size_t(set->nfont)) : std::span<FcPattern*>();
}

const FontFamily* FindByName(const std::vector<FontFamily>& families, const char* name)
{
    const auto found = std::find_if(families.begin(), families.end(), [&](const auto& family) {
        return _stricmp(family.name.c_str(), name) == 0;
    });
    return found != families.end() ? &*found : nullptr;
}

int IntegerOf(FcPattern* font, const char* property, int otherwise)
{
    int value = 0;
    return FcPatternGetInteger(font, property, 0, &value) == FcResultMatch ? value : otherwise;
}

bool FlagOf(FcPattern* font, const char* property)
{
    FcBool value = FcFalse;
    return FcPatternGetBool(font, property, 0, &value) == FcResultMatch && value;
}

// Fontconfig lists the name that gathers all widths and weights first, and last the one whose
// styles are only bold and italic: callers can ask for no others.
std::string FamilyNameOf(FcPattern* font)
{
    FcChar8* name = nullptr;
    FcChar8* language = nullptr;
    std::string found;
    for (int i = 0; FcPatternGetString(font, FC_FAMILY, i, &name) == FcResultMatch; ++i) {
        const bool isEnglish =
            FcPatternGetString(font, FC_FAMILYLANG, i, &language) == FcResultMatch &&
            std::strcmp(reinterpret_cast<const char*>(language), "en") == 0;
        if (found.empty() || isEnglish) found = reinterpret_cast<const char*>(name);
    }
    if (found.size() > kLongestName) found.resize(kLongestName);
    return found;
}

std::shared_ptr<FontFace> FaceOf(FcPattern* font)
{
    FcChar8* path = nullptr;
    if (FcPatternGetString(font, FC_FILE, 0, &path) != FcResultMatch) return nullptr;
    auto face = std::make_shared<FontFace>();
    face->path = reinterpret_cast<const char*>(path);
    face->index = IntegerOf(font, FC_INDEX, 0);
    face->weight = FcWeightToOpenType(IntegerOf(font, FC_WEIGHT, FC_WEIGHT_REGULAR));
    face->stretch = IntegerOf(font, FC_WIDTH, FC_WIDTH_NORMAL);
    face->isItalic = IntegerOf(font, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN;
    face->isFixed = IntegerOf(font, FC_SPACING, FC_PROPORTIONAL) >= FC_MONO;
    face->isSymbol = FlagOf(font, FC_SYMBOL);
    return face;
}

// What comes nearest, as fontconfig tells.
const FontFamily& FindNearest(FcConfig* configuration, const std::vector<FontFamily>& families,
                              const PatternOwner& wanted)
{
    FcConfigSubstitute(configuration, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());
    FcResult result;
    const FontSetOwner nearest(FcFontSort(configuration, wanted.get(), FcFalse, nullptr, &result));
    for (FcPattern* const font : FontsOf(nearest)) {
        if (const FontFamily* found = FindByName(families, FamilyNameOf(font).c_str())) {
            return *found;
        }
    }
    return families.front();
}

// Where none of the usual stand-ins is there, the nearest of the fonts that have most of the
// letters, which `unicodeOf` finds for their bytes.
const FontFamily& FindStandIn(FcConfig* configuration, const std::vector<FontFamily>& families,
                              const char* name, const std::array<const char*, 2>& standIns,
                              uint32_t (*unicodeOf)(uint32_t))
{
    for (const char* const standIn : standIns) {
        if (const FontFamily* found = FindByName(families, standIn)) return *found;
    }
    const CharSetOwner letters(FcCharSetCreate());
    for (uint32_t byte = '!'; byte <= '~'; ++byte) {
        FcCharSetAddChar(letters.get(), unicodeOf(byte));
    }
    const PatternOwner wanted(FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, name, FC_CHARSET,
                                             FcTypeCharSet, letters.get(),
                                             static_cast<char*>(nullptr)));
    return FindNearest(configuration, families, wanted);
}

void AddBaseFamily(FcConfig* configuration, std::vector<FontFamily>& families,
                   const BaseFamily& base)
{
    if (const FontFamily* alike = FindByName(families, base.standIns[0])) {
        for (const auto& face : alike->faces) {
            const int style = int(IsBold(face->weight)) + 2 * int(face->isItalic);
            face->averageWidth = base.averageWidths[size_t(style)];
        }
    }
    if (FindByName(families, base.name)) return;
    const auto asItIs = [](uint32_t byte) { return byte; };
    const FontFamily& standIn =
        FindStandIn(configuration, families, base.name, base.standIns, asItIs);
    FontFamily family{base.name, {}};
    for (const auto& face : standIn.faces) {
        family.faces.emplace_back(std::make_shared<FontFace>(*face))->isStandIn = true;
    }
    families.push_back(std::move(family));
}

// Greek letters and mathematical signs are in other fonts too: nearly as wide as its own in one,
// and all of them in another.
void AddSymbolFamily(FcConfig* configuration, std::vector<FontFamily>& families)
{
    constexpr char kName[] = "Symbol";
    constexpr const char *kNarrow = "Liberation Serif", *kWhole = "DejaVu Sans";
    if (FindByName(families, kName)) return;
    const auto findStandIn = [&](const std::array<const char*, 2>& names) -> const FontFamily& {
        return FindStandIn(configuration, families, kName, names, UnicodeOfSymbol);
    };
    const auto copy = [](const FontFace& face) {
        const auto made = std::make_shared<FontFace>(face);
        made->isSymbol = made->isUnicodeSymbol = true;
        made->averageWidth = 0;
        return made;
    };
    const FontFamily &narrow = findStandIn({kNarrow, kWhole}),
                     &whole = findStandIn({kWhole, kWhole});
    FontFamily symbols{kName, {}};
    for (const auto& face : narrow.faces) {
        symbols.faces.push_back(copy(*face));
        symbols.faces.back()->otherSigns = copy(whole.Face(face->weight, face->isItalic));
    }
    families.push_back(std::move(symbols));
}

// The system may have no descriptor or memory to spare for a moment: then the call fails, and the
// next one tries again.
void ThrowIfExhausted(int error)
{
    if (error == EMFILE || error == ENFILE || error == ENOMEM) throw std::bad_alloc();
}

void CheckRoom(size_t size) // throws where there isn't so much
{
    ::operator delete(::operator new(size));
}

// fontconfig leaves out the fonts that it has no memory or descriptors for. The process would never
// know them, nor would others that share its cache. Fonts with Chinese letters take half the room,
// and blocks below 32 MB would teach the host's allocator to keep what it gets back.
void CheckRoomForFontconfig()
{
    constexpr size_t kRoom = 1 << 26;
    CheckRoom(kRoom);
    constexpr char kFile[] = "/dev/null";
    const Descriptor folder(kFile, O_RDONLY), cache(kFile, O_RDONLY), font(kFile, O_RDONLY);
    if (!font) ThrowIfExhausted(errno); // these three are open at once
}

std::vector<FontFamily> ReadFamilies()
{
    CheckRoomForFontconfig();
    const ConfigurationOwner configuration(FcInitLoadConfigAndFonts());
    const PatternOwner wanted(
        FcPatternBuild(nullptr, FC_OUTLINE, FcTypeBool, FcTrue, static_cast<char*>(nullptr)));
    const ObjectSetOwner properties(
        FcObjectSetBuild(FC_FAMILY, FC_FAMILYLANG, FC_FILE, FC_INDEX, FC_WEIGHT, FC_WIDTH, FC_SLANT,
                         FC_SPACING, FC_SYMBOL, FC_VARIABLE, static_cast<char*>(nullptr)));
    const FontSetOwner fonts(FcFontList(configuration.get(), wanted.get(), properties.get()));

    std::map<std::string, FontFamily> byName;
    for (FcPattern* const font : FontsOf(fonts)) {
        if (FlagOf(font, FC_VARIABLE)) continue; // its named styles are listed beside it
        const std::string name = FamilyNameOf(font);
        const std::shared_ptr<FontFace> face = FaceOf(font);
        if (name.empty() || !face) continue;
        FontFamily& family = byName[name];
        family.name = name;
        family.faces.push_back(face);
    }
    std::vector<FontFamily> families;
    for (auto& [name, family] : byName) {
        families.push_back(std::move(family));
    }
    if (families.empty()) return families;
    for (const BaseFamily& base : {kArial, kTimes, kCourier}) {
        AddBaseFamily(configuration.get(), families, base);
    }
    AddSymbolFamily(configuration.get(), families);
    std::sort(families.begin(), families.end(),
              [](const FontFamily& a, const FontFamily& b) { return a.name < b.name; });
    return families;
}

void CheckRoomForFile(const std::string& path)
{
    std::error_code error;
    const uintmax_t size = std::filesystem::file_size(path, error);
    if (!error) CheckRoom(size);
}

// The first bytes of a table, or of the list of tables; reading past the end gives 0.
class FontTable
{
public:
    FontTable(std::FILE* file, uint32_t offset, size_t length)
    {
        if (std::fseek(file, long(offset), SEEK_SET) != 0) return;
        size = std::fread(bytes.data(), 1, std::min(length, bytes.size()), file);
    }
    explicit operator bool() const { return size > 0; }
    int Byte(size_t at) const { return at < size ? bytes[at] : 0; }
    int Unsigned(size_t at) const { return Byte(at) << 8 | Byte(at + 1); }
    int Signed(size_t at) const { return int16_t(Unsigned(at)); }
    uint32_t Long(size_t at) const
    {
        return uint32_t(Unsigned(at)) << 16 | uint32_t(Unsigned(at + 2));
    }

private:
    size_t size = 0;
    std::array<uint8_t, 1024> bytes;
};

constexpr uint32_t Tag(const char (&text)[5])
{
    return uint32_t(text[0]) << 24 | uint32_t(text[1]) << 16 | uint32_t(text[2]) << 8 |
           uint32_t(text[3]);
}

uint8_t LetterFamily(const FontTable& os2)
{
    enum { kLatinText = 2, kSerifs = 2, kSansSerif = 11 }; // panose
    if (os2.Byte(32) == kLatinText && os2.Byte(33) >= kSerifs) {
        return os2.Byte(33) < kSansSerif ? FF_ROMAN : FF_SWISS;
    }
    const int familyClass = os2.Byte(30);
    return familyClass >= 1 && familyClass <= 7 ? FF_ROMAN : FF_SWISS;
}

// As OS/2 tables have it: that of all glyphs which take room.
int CountAverageWidth(FT_Face open)
{
    int64_t sum = 0, count = 0;
    for (FT_Long glyph = 0; open && glyph < open->num_glyphs; ++glyph) {
        FT_Fixed advance = 0;
        FT_Get_Advance(open, FT_UInt(glyph), FT_LOAD_NO_SCALE, &advance);
        sum += advance;
        count += advance != 0;
    }
    return int(sum / std::max<int64_t>(count, 1));
}

// As the base families have it: that of small letters and the space, by how often they occur. So
// letters of a given width are as wide in a stand-in as in its family.
int CountLetterWidth(FontFace& face)
{
    constexpr int kSpaces = 166;
    constexpr std::array<int, 26> kLetters{64, 14, 27, 35, 100, 20, 14, 42, 63, 3,  6, 35, 20,
                                           56, 56, 17, 4,  49,  56, 71, 31, 10, 18, 3, 18, 2};
    int64_t sum = int64_t{kSpaces} * face.FindLetter(' ', ANSI_CHARSET).advance;
    for (uint32_t i = 0; i < kLetters.size(); ++i) {
        sum += int64_t{kLetters[i]} * face.FindLetter('a' + i, ANSI_CHARSET).advance;
    }
    return int(sum / 1000);
}

// Tall brackets and integrals are put together from pieces, which fit only those of the same font.
void KeepPiecesTogether(std::array<FaceLetter, 256>& symbols)
{
    static constexpr std::array<size_t, 2> kPieces[] = {{0xE6, 0xF0}, {0xF3, 0xFF}}; // half open
    const auto forEachPiece = [&symbols](auto&& visit) {
        for (const auto& [first, end] : kPieces)
            std::for_each(&symbols[first], &symbols[end], visit);
    };
    bool areThere = true;
    forEachPiece([&](const FaceLetter& piece) { areThere &= piece.glyph != 0; });
    if (!areThere) forEachPiece([](FaceLetter& piece) { piece.glyph = 0; });
}

// Answers false for files that are no plain OpenType fonts.
bool ReadTables(FontFace& face, FaceMeasures& measures)
{
    const FileOwner file(std::fopen(face.path.c_str(), "rb"));
    if (!file) {
        ThrowIfExhausted(errno);
        return false;
    }
    std::setvbuf(file.get(), nullptr, _IONBF, 0); // a few small pieces are wanted, no more
    uint32_t start = 0;
    if (FontTable(file.get(), 0, 4).Long(0) == Tag("ttcf")) {
        const uint32_t member = uint32_t(face.index) & 0xFFFF; // above: number of the named style
        start = FontTable(file.get(), 12 + 4 * member, 4).Long(0);
    }
    const FontTable list(file.get(), start, 1024);
    const uint32_t version = list.Long(0);
    if (version != 0x00010000 && version != Tag("OTTO") && version != Tag("true")) return false;

    const auto open = [&](uint32_t tag, size_t length) {
        size_t entry = 12;
        const size_t end = entry + 16 * size_t(list.Unsigned(4));
        while (entry < end && list.Long(entry) != tag) {
            entry += 16;
        }
        return FontTable(file.get(), list.Long(entry + 8),
                         entry < end ? std::min<size_t>(length, list.Long(entry + 12)) : 0);
    };
    const FontTable head = open(Tag("head"), 54), hhea = open(Tag("hhea"), 36);
    const FontTable os2 = open(Tag("OS/2"), 96), post = open(Tag("post"), 32);
    if (!hhea || head.Unsigned(18) == 0) return false;

    measures.unitsPerEm = head.Unsigned(18);
    measures.ascent = os2.Unsigned(74);
    measures.descent = os2.Unsigned(76);
    const int lineHeight = hhea.Signed(4) - hhea.Signed(6);
    if (measures.ascent + measures.descent == 0) {
        measures.ascent = std::max(hhea.Signed(4), 1);
        measures.descent = std::max(-hhea.Signed(6), 0);
    }
    measures.externalLeading =
        std::max(0, hhea.Signed(8) - (measures.ascent + measures.descent - lineHeight));
    measures.maximumWidth = hhea.Unsigned(10);
    measures.averageWidth = os2 ? std::max(0, os2.Signed(2)) : CountAverageWidth(face.Open());
    measures.underlineTop = post.Signed(8);
    measures.underlineSize = post.Signed(10);
    measures.strikeoutTop = os2 ? os2.Signed(28) : measures.unitsPerEm / 4;
    measures.strikeoutSize = os2.Signed(26);
    measures.family = face.isFixed ? uint8_t(FF_MODERN) : LetterFamily(os2);
    return true;
}

// FreeType 2.12 takes the negative coordinates of a named style, such as its slant, for large ones.
void MendCoordinates(FT_Face open)
{
    std::array<FT_Fixed, 64> coordinates; // one for each axis
    const auto count = FT_UInt(coordinates.size());
    if (FT_Get_Var_Design_Coordinates(open, count, coordinates.data()) != 0) return;
    std::ranges::transform(coordinates, coordinates.begin(),
                           [](FT_Fixed at) { return int32_t(at); });
    FT_Set_Var_Design_Coordinates(open, count, coordinates.data());
}

FaceMeasures MeasuresOf(FT_Face open, const FontFace& face)
{
    FaceMeasures measures;
    if (!open || open->units_per_EM == 0) return measures;
    measures.unitsPerEm = open->units_per_EM;
    measures.ascent = std::max<int>(open->ascender, 1);
    measures.descent = std::max<int>(-open->descender, 0);
    measures.averageWidth = CountAverageWidth(open);
    measures.maximumWidth = std::max<int>(open->max_advance_width, 0);
    measures.underlineTop = open->underline_position + open->underline_thickness / 2;
    measures.underlineSize = measures.strikeoutSize = open->underline_thickness;
    measures.strikeoutTop = measures.unitsPerEm / 4;
    measures.family = uint8_t(face.isFixed ? FF_MODERN : FF_SWISS);
    return measures;
}

} // namespace

const FaceMeasures& FontFace::Measures()
{
    if (!measures) {
        FaceMeasures read;
        if (!ReadTables(*this, read)) read = MeasuresOf(Open(), *this);
        if (averageWidth != 0) {
            read.averageWidth = (averageWidth * read.unitsPerEm + 500) / 1000;
        } else if (isStandIn) {
            read.averageWidth = CountLetterWidth(*this);
        }
        measures = read;
    }
    return *measures;
}

void CheckRoomForFreeType()
{
    // What a letter takes. Some allocators get larger blocks from the system each time.
    constexpr size_t kRoom = 50'000;
    CheckRoom(kRoom);
}

FT_Library OpenFreeType()
{
    static FT_Library library = nullptr;
    if (library) return library;
    CheckRoomForFreeType();
    if (FT_Init_FreeType(&library) != 0) throw std::bad_alloc();
    return library;
}

FT_Face FontFace::Open()
{
    if (open) return *open;
    CheckRoomForFreeType();
    const FT_Library library = OpenFreeType();
    FT_Face face = nullptr;
    errno = 0;
    if (const FT_Error error = FT_New_Face(library, path.c_str(), index, &face); error != 0) {
        ThrowIfExhausted(error == FT_Err_Out_Of_Memory ? ENOMEM : errno);
        CheckRoomForFile(path); // without any, FreeType takes it for a file of another kind
        face = nullptr;
    }
    if (face && FT_IS_NAMED_INSTANCE(face)) MendCoordinates(face);
    if (face && isSymbol && !isUnicodeSymbol) FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL);
    open = face;
    return face;
}

FaceLetter FontFace::FindLetter(uint32_t character, uint8_t characterSet)
{
    const FT_Face face = Open();
    if (!face) return {};
    const uint32_t code = isUnicodeSymbol ? UnicodeOfSymbol(character)
                          : isSymbol      ? 0xF000 + character
                                          : UnicodeOfCharacter(character, characterSet);
    const FT_UInt glyph = FT_Get_Char_Index(face, code);
    FT_Fixed advance = 0;
    FT_Get_Advance(face, glyph, FT_LOAD_NO_SCALE, &advance);
    return {glyph, int(advance), code};
}

const std::array<FaceLetter, 256>& FontFace::SingleLetters(uint8_t characterSet)
{
    if (!HasOwnCodePage(characterSet)) characterSet = ANSI_CHARSET;
    const std::pair key(CodePage(), characterSet);
    if (const auto known = singleLetters.find(key); known != singleLetters.end()) {
        return known->second;
    }
    std::array<FaceLetter, 256> found;
    for (uint32_t byte = 0; byte < found.size(); ++byte) {
        found[byte] = FindLetter(byte, characterSet);
    }
    if (otherSigns) KeepPiecesTogether(found);
    return singleLetters.emplace(key, found).first->second;
}

FontFace& FontFamily::Face(int weight, bool italic) const
{
    weight = std::clamp(weight, 1, 1000);
    const auto distance = [&](const FontFace& face) {
        int steps = 0;
        if (face.isItalic && !italic) steps += 8;
        if (IsBold(face.weight) && !IsBold(weight)) steps += 4;
        if (!IsBold(face.weight) && IsBold(weight)) steps += 2;
        if (!face.isItalic && italic) steps += 1;
        return 10000 * steps + std::abs(face.weight - weight) + std::abs(face.stretch - 100);
    };
    return **std::min_element(faces.begin(), faces.end(), [&](const auto& a, const auto& b) {
        return distance(*a) < distance(*b);
    });
}

// Never destroyed: fonts behind handles may outlive this file's end.
const std::vector<FontFamily>& FontFamilies()
{
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::seconds kPause(1);
    static const auto& none = *new std::vector<FontFamily>;
    static std::atomic<const std::vector<FontFamily>*> known = &none;
    static std::mutex lock;
    static std::optional<Clock::time_point> lastRead;
    if (const auto* const families = known.load(); !families->empty()) return *families;

    const std::lock_guard guard(lock);
    const Clock::time_point now = Clock::now();
    if (known.load()->empty() && (!lastRead || now - *lastRead >= kPause)) {
        auto read = std::make_unique<std::vector<FontFamily>>(ReadFamilies());
        lastRead = now; // not when memory has ended: the next call tries again
        if (!read->empty()) known = read.release();
    }
    return *known;
}

const FontFamily* FindFontFamily(const char* name)
{
    if (*name == '@') ++name;
    const std::vector<FontFamily>& families = FontFamilies();
    if (const FontFamily* family = FindByName(families, name)) return family;
    const auto* const other = std::ranges::find_if(
        kOtherNames, [name](const OtherName& other) { return _stricmp(other.name, name) == 0; });
    return other != std::end(kOtherNames) ? FindByName(families, other->family) : nullptr;
}

const FontFamily* MatchFontFamily(const char* name, uint8_t pitchAndFamily)
{
    if (const FontFamily* family = FindFontFamily(name)) return family;
    const bool isFixed = (pitchAndFamily & 3) == FIXED_PITCH;
    const bool isRoman = (pitchAndFamily & 0xF0) == FF_ROMAN;
    return FindFontFamily((isFixed ? kCourier : isRoman ? kTimes : kArial).name);
}

const FontFamily& FindJapaneseFamily(bool hasSerifs)
{
    static std::array<const FontFamily*, 2> known{};
    const FontFamily*& family = known[hasSerifs];
    if (family) return *family;
    CheckRoomForFontconfig();
    const ConfigurationOwner configuration(FcInitLoadConfigAndFonts());
    const char* const wanted = // who has one Hiragana has them all
        hasSerifs ? "serif:lang=ja:charset=3042" : "sans-serif:lang=ja:charset=3042";
    family = &FindNearest(configuration.get(), FontFamilies(),
                          PatternOwner(FcNameParse(reinterpret_cast<const FcChar8*>(wanted))));
    return *family;
}

std::mutex& FontLock()
{
    static auto* const lock = new std::mutex;
    return *lock;
}
