// Text helpers that go by the code page alone, whatever locale the host has set. Texts are bytes;
// only code page 932 has characters of two bytes, whose second one may look like a backslash. The
// letters of a font may have a code page of their own.
#include "platform/system/characters.h"

#include "platform/platform.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <iconv.h>
#include <iterator>
#include <span>
#include <vector>

namespace
{

std::atomic<int> codePage{1252};

// 0x80 to 0x9F; all other bytes of code page 1252 are their own Unicode values.
constexpr uint16_t kWestern[32] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                   0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                   0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                   0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};

// What a code page makes of each byte, or of lead x 256 + trail; 0 for what it lacks.
void ReadCodePage(const char* name, std::span<uint16_t> table)
{
    const iconv_t converter = iconv_open("UTF-16LE", name);
    if (converter == iconv_t(-1)) return;
    for (uint32_t character = 0; character < table.size(); ++character) {
        char bytes[2] = {char(character >> 8), char(character)};
        size_t inLeft = character < 0x100 ? 1 : 2;
        char* in = bytes + 2 - inLeft;
        uint16_t unicode = 0;
        char* out = reinterpret_cast<char*>(&unicode);
        size_t outLeft = sizeof unicode;
        const bool isKnown = iconv(converter, &in, &inLeft, &out, &outLeft) == 0;
        // Letters that could still get an accent come only now.
        iconv(converter, nullptr, nullptr, &out, &outLeft);
        if (isKnown) table[character] = unicode;
    }
    iconv_close(converter);
}

uint32_t UnicodeInSystemPage(uint32_t character)
{
    if (CodePage() == 932) {
        static const auto& table = *new std::vector([] { // still there when the last objects go
            std::vector<uint16_t> all(0x10000);
            ReadCodePage("CP932", all);
            return all;
        }());
        return character < table.size() ? table[character] : 0;
    }
    if (character >= 0x80 && character < 0xA0) return kWestern[character - 0x80];
    return character < 0x100 ? character : 0;
}

// Character sets with a code page of their own, whatever that of the system is.
constexpr struct {
    uint8_t number;
    const char* codePage;
} kCharacterSets[] = {
    {161, "CP1253"}, // Greek
    {162, "CP1254"}, // Turkish
    {163, "CP1258"}, // Vietnamese
    {177, "CP1255"}, // Hebrew
    {178, "CP1256"}, // Arabic
    {186, "CP1257"}, // Baltic
    {204, "CP1251"}, // Russian
    {222, "CP874"},  // Thai
    {238, "CP1250"}, // Central European
};

const auto* FindCharacterSet(uint8_t number)
{
    const auto* const found = std::ranges::find(
        kCharacterSets, number, [](const auto& characterSet) { return characterSet.number; });
    return found == std::end(kCharacterSets) ? nullptr : found;
}

// The signs of the font Symbol at the bytes 0x20 to 0x7E and 0xA0 to 0xFE. Its large brackets are
// put together from pieces.
constexpr char16_t kSymbols[][0x61] = {
    u" !∀#∃%&∋()∗+,−./0123456789:;<=>?"
    u"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
    u"‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼",
    u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…│─↵"
    u"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
    u"◊⟨®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪\0⟩∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭",
};

constexpr char Lower(char letter)
{
    return letter >= 'A' && letter <= 'Z' ? char(letter + ('a' - 'A')) : letter;
}

// The other case of a letter, which the code page may lack: then the letter itself.
constexpr uint8_t kOddCapitals[][2] = {{0x8A, 0x9A}, {0x8C, 0x9C}, {0x8E, 0x9E}, {0x9F, 0xFF}};
constexpr uint8_t kLoneSmallLetters[] = {0x83, 0xAA, 0xB5, 0xBA, 0xDF};

uint8_t SmallLetter(uint8_t character)
{
    if (character < 0x80) return uint8_t(Lower(char(character)));
    if (CodePage() == 932) return character;
    for (const auto& [capital, small] : kOddCapitals) {
        if (character == capital) return small;
    }
    const bool isCapital = character >= 0xC0 && character <= 0xDE && character != 0xD7;
    return isCapital ? uint8_t(character + 0x20) : character;
}

uint8_t CapitalLetter(uint8_t character)
{
    if (character < 0x80) {
        return character >= 'a' && character <= 'z' ? uint8_t(character - 0x20) : character;
    }
    if (CodePage() == 932) return character;
    for (const auto& [capital, small] : kOddCapitals) {
        if (character == small) return capital;
    }
    const bool isSmall = character >= 0xE0 && character <= 0xFE && character != 0xF7;
    return isSmall ? uint8_t(character - 0x20) : character;
}

// Changes the letters of a text, but not the second bytes of pairs.
char* ConvertLetters(char* text, uint8_t (*convert)(uint8_t))
{
    for (char* at = text; at && *at; at = CharNextA(at)) {
        if (!IsDBCSLeadByte(uint8_t(*at))) *at = char(convert(uint8_t(*at)));
    }
    return text;
}

// The value's first significant digits, correctly rounded (ties to even), and the power of ten of
// the first one.
int SignificantDigits(double value, int count, char* digits)
{
    char text[800];
    const auto end =
        std::to_chars(text, std::end(text), value, std::chars_format::scientific, count - 1).ptr;
    *end = 0;
    digits[0] = text[0];
    if (count == 1) return std::atoi(text + 2);
    std::copy_n(text + 2, count - 1, digits + 1);
    return std::atoi(text + 2 + count);
}

// True when the value lies exactly between two neighbours of so many digits.
bool IsTie(double value, int count)
{
    constexpr int kAllDigits = 767; // no double has more
    char digits[kAllDigits];
    SignificantDigits(value, count + 1, digits);
    if (digits[count] != '5') return false;
    SignificantDigits(value, kAllDigits, digits);
    return digits[count] == '5' && std::all_of(digits + count + 1, std::end(digits),
                                               [](char digit) { return digit == '0'; });
}

// One field of wsprintfA, from behind its percent sign.
struct FieldFormat {
    bool isLeft = false, isZeroed = false;
    int width = 0, precision = -1;
    char conversion = 0;
};

int ReadNumber(const char*& at)
{
    int number = 0;
    for (; *at >= '0' && *at <= '9'; ++at) {
        number = std::min(number * 10 + (*at - '0'), 1024);
    }
    return number;
}

FieldFormat ReadField(const char*& at)
{
    FieldFormat field;
    for (; *at == '-' || *at == '0'; ++at) {
        (*at == '-' ? field.isLeft : field.isZeroed) = true;
    }
    field.width = ReadNumber(at);
    if (*at == '.') field.precision = ReadNumber(++at);
    if (*at == 'l') ++at; // long and int have 32 bits alike
    field.conversion = *at;
    if (*at) ++at;
    return field;
}

// Answers the length that the field has or, without enough space, would have.
template <class T> int PrintField(char* out, size_t space, const FieldFormat& field, T value)
{
    char plain[] = "%*.*d", zeroed[] = "%0*.*d";
    plain[4] = zeroed[5] = field.conversion;
    return std::snprintf(out, space, field.isZeroed ? zeroed : plain,
                         field.isLeft ? -field.width : field.width, field.precision, value);
}

} // namespace

int CodePage()
{
    return codePage.load(std::memory_order_relaxed);
}

void SetCodePage(int page)
{
    codePage = page;
}

bool HasOwnCodePage(uint8_t characterSet)
{
    return FindCharacterSet(characterSet) != nullptr;
}

uint32_t UnicodeOfCharacter(uint32_t character, uint8_t characterSet)
{
    const auto* const found = FindCharacterSet(characterSet);
    if (!found || character > 0xFF) return UnicodeInSystemPage(character);
    static const auto tables = [] {
        std::array<std::array<uint16_t, 0x100>, std::size(kCharacterSets)> all{};
        for (size_t i = 0; i < all.size(); ++i) {
            ReadCodePage(kCharacterSets[i].codePage, all[i]);
        }
        return all;
    }();
    const uint32_t own = tables[size_t(found - kCharacterSets)][character];
    return own != 0 ? own : UnicodeInSystemPage(character);
}

uint32_t UnicodeOfSymbol(uint32_t character)
{
    const uint32_t place = character & 0x7F;
    return character > 0xFF || place < 0x20 ? 0 : kSymbols[character >> 7][place - 0x20];
}

int IsDBCSLeadByte(uint8_t byte)
{
    return CodePage() == 932 && ((byte >= 0x81 && byte <= 0x9F) || (byte >= 0xE0 && byte <= 0xFC));
}

char* CharNextA(const char* text)
{
    if (!text) return nullptr;
    const int size = !text[0] ? 0 : text[1] && IsDBCSLeadByte(uint8_t(text[0])) ? 2 : 1;
    return const_cast<char*>(text + size);
}

int IsCharUpperA(uint8_t character)
{
    return SmallLetter(character) != character;
}

int IsCharLowerA(uint8_t character)
{
    return CapitalLetter(character) != character ||
           (CodePage() != 932 && std::ranges::count(kLoneSmallLetters, character) > 0);
}

int IsCharAlphaA(uint8_t character)
{
    return IsCharUpperA(character) || IsCharLowerA(character);
}

int IsCharAlphaNumericA(uint8_t character)
{
    return IsCharAlphaA(character) || (character >= '0' && character <= '9');
}

char* CharUpperA(char* text)
{
    return ConvertLetters(text, CapitalLetter);
}

char* CharLowerA(char* text)
{
    return ConvertLetters(text, SmallLetter);
}

char* lstrcpynA(char* out, const char* text, int size)
{
    if (!out || !text) return nullptr;
    if (size <= 0) return out;
    const size_t length = strnlen(text, size_t(size) - 1);
    std::memmove(out, text, length);
    out[length] = 0;
    return out;
}

int wsprintfA(char* out, const char* format, ...)
{
    if (!out || !format) return 0;
    constexpr int kMostCharacters = 1024; // with the NUL
    va_list values;
    va_start(values, format);
    int length = 0;
    while (*format && length < kMostCharacters - 1) {
        if (*format != '%') {
            out[length++] = *format++;
            continue;
        }
        const FieldFormat field = ReadField(++format);
        char* const at = out + length;
        const size_t space = size_t(kMostCharacters - length);
        switch (field.conversion) {
        case 'd':
        case 'i':
        case 'u':
        case 'x':
        case 'X':
        case 'c':
            length += PrintField(at, space, field, va_arg(values, int));
            break;
        case 's':
            length += PrintField(at, space, field, va_arg(values, const char*));
            break;
        case 0:
            break;
        default:
            *at = field.conversion; // "%%", too
            ++length;
        }
    }
    va_end(values);
    length = std::min(length, kMostCharacters - 1);
    out[length] = 0;
    return length;
}

int _stricmp(const char* a, const char* b)
{
    if (!a || !b) return int(a != nullptr) - int(b != nullptr);
    while (*a && Lower(*a) == Lower(*b)) {
        ++a;
        ++b;
    }
    return int(uint8_t(Lower(*a))) - int(uint8_t(Lower(*b)));
}

int lstrcmpA(const char* a, const char* b)
{
    if (!a || !b) return int(a != nullptr) - int(b != nullptr);
    return std::strcmp(a, b);
}

void _splitpath(const char* path, char* drive, char* folder, char* name, char* extension)
{
    if (!path) path = "";
    const auto copy = [](char* out, const char* from, const char* to) {
        if (out) *std::copy(from, to, out) = 0;
    };
    const bool hasDrive = Lower(path[0]) >= 'a' && Lower(path[0]) <= 'z' && path[1] == ':';
    const char* const afterDrive = hasDrive ? path + 2 : path;
    const char* afterFolder = afterDrive;
    const char* dot = nullptr;
    const char* end = afterDrive;
    for (; *end; end = CharNextA(end)) {
        if (*end == '\\' || *end == '/') {
            afterFolder = end + 1;
            dot = nullptr;
        } else if (*end == '.') {
            dot = end;
        }
    }
    if (!dot) dot = end;
    copy(drive, path, afterDrive);
    copy(folder, afterDrive, afterFolder);
    copy(name, afterFolder, dot);
    copy(extension, dot, end);
}

char* _ecvt(double value, int digits, int* point, int* sign)
{
    constexpr int kMostDigits = 18;
    thread_local char text[kMostDigits + 1];
    digits = std::clamp(digits, 1, kMostDigits);
    std::fill_n(text, digits, '0');
    text[digits] = 0;
    if (sign) *sign = value < 0;
    if (point) *point = 0;
    if (value == 0 || !std::isfinite(value)) return text;

    value = std::fabs(value);
    int exponent = SignificantDigits(value, digits, text);
    if (IsTie(value, digits)) {
        // Up, where the digits may have gone down to an even one.
        char longer[kMostDigits + 1];
        exponent = SignificantDigits(value, digits + 1, longer);
        std::copy_n(longer, digits, text);
        int last = digits - 1;
        while (last >= 0 && text[last] == '9')
            text[last--] = '0';
        if (last >= 0) {
            ++text[last];
        } else {
            text[0] = '1';
            ++exponent;
        }
    }
    if (point) *point = exponent + 1;
    return text;
}
