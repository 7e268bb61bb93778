// Numbers, paths, settings and memory: the small services that everybody uses.
#include "platform/platform.h"
#include "platform/temporary_folder.h"
#include "qvxrdr32.h"
#include "storage/services/memory_pool.h"
#include "storage/services/number_format.h"
#include "storage/services/path_name.h"
#include "storage/services/settings.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

namespace
{

// FmtPrint takes the addresses of its arguments, not their values, so their types must match the
// format exactly: int32_t for %i, double for %d. Each use also checks that the returned length is
// that of the text.
template <class... Values> std::string Formatted(const char* format, const Values&... values)
{
    char text[200];
    const int32_t length = FmtPrint(text, sizeof text, format, &values...);
    EXPECT_EQ(size_t(length), std::strlen(text));
    return text;
}

TEST(FmtPrint, ShowsIntegers)
{
    // A precision sets a decimal point into the integer: 12345 with .2 is 123.45, and 5 is filled
    // up to 0.05. Without l the unsigned forms show the low 16 bits, so -1 is 65535 and 0x12345678
    // is 5678. Zeros go between sign and digits, and the width counts the sign. An unknown letter
    // stands for itself, and a lone % at the end vanishes.
    const struct {
        const char* format;
        int32_t value;
        const char* text;
    } cases[] = {
        {"%i", -42, "-42"},
        {"%i", INT32_MIN, "-2147483648"},
        {"%5i|", -42, "  -42|"},
        {"%05i|", -42, "-0042|"},
        {"%-5i|", -42, "-42  |"},
        {"%.2i", 12345, "123.45"},
        {"%.2i", 5, "0.05"},
        {"%.2i", -5, "-0.05"},
        {"%8.2i", 12345, "  123.45"},
        {"%.40i", 7, "0.0000000000000000000000000000000000000007"},
        {"%,i", 1234567, "1,234,567"},
        {"%,i", 123, "123"},
        {"%,.2i", 1234567, "12,345.67"},
        {"%.2,i", 1234567, "12,345.67"},
        {"%12,i", 1234567, "   1,234,567"},
        {"%x", 0xABCD, "ABCD"},
        {"%#x", 255, "0xFF"},
        {"%x", 0x12345678, "5678"},
        {"%lx", 0x12345678, "12345678"},
        {"%u", -1, "65535"},
        {"%lu", -1, "4294967295"},
        {"%b", 5, "0000000000000101"},
        {"%#b", 5, "0000000000000101b"},
        {"%18b", 5, "  0000000000000101"},
        {"%-b|", 5, "101             |"},
        {"%lb", INT32_MIN, "10000000000000000000000000000000"},
        {"%q%%", 1, "%q%"},
        {"100%", 1, "100"},
    };
    for (const auto& [format, value, text] : cases) {
        EXPECT_EQ(Formatted(format, value), text) << format;
    }
}

TEST(FmtPrint, ShowsDoubles)
{
    // Here d means double. With a precision and no zero padding, a value below 1 loses its leading
    // 0. Halves round away from zero, so 0.125 gives .13, and a carry may add a digit: 9.999 gives
    // 10.00. 1e20 doesn't fit a 64-bit integer and must still show all its digits.
    const struct {
        const char* format;
        double value;
        const char* text;
    } cases[] = {
        {"%d", 2, "2.000000"},
        {"%5.2d", 3.14159, " 3.14"},
        {"%.2d", 0.5, ".50"},
        {"%.2d", 0, ".00"},
        {"%.2d", 0.125, ".13"},
        {"%.2d", 0.005, ".01"},
        {"%.2d", 0.001, ".00"},
        {"%.2d", 9.999, "10.00"},
        {"%.2d", 0.996, "1.00"},
        {"%7.1d|", -2.5, "   -2.5|"},
        {"%07.1d|", -2.5, "-0002.5|"},
        {"%-7.1d|", -2.5, "-2.5   |"},
        {"%.2,d", 1234567.891, "1,234,567.89"},
        {"%.1d", 1e20, "100000000000000000000.0"},
    };
    for (const auto& [format, value, text] : cases) {
        EXPECT_EQ(Formatted(format, value), text) << format;
    }
}

TEST(FmtPrint, TakesTextsRecordsAndArgumentsByNumber)
{
    char text[100];
    const char* const name = "abcdef";
    const char* const none = nullptr;
    // A text is passed as its own pointer, while numbers and records go in by address. That is why
    // this call can't use Formatted.
    FmtPrint(text, sizeof text, "%.3s|%8s|%-8s|%s", name, name, name, none);
    EXPECT_STREQ(text, "abc|  abcdef|abcdef  |(NULL)");

    const POINT point{-1, 20};
    const RECT box{1, 2, 3, -4};
    EXPECT_EQ(Formatted("%P %R %#P", point, box, point), "(-1,20) [1,2,3,-4] (0xFFFFFFFF,0x14)");

    const int32_t one = 1, two = 2;
    const char letter = 'x';
    // Numbers in brackets count from 0. The %c after %[0] takes the third argument and not the
    // second, so going back doesn't rewind the order of the rest.
    EXPECT_EQ(Formatted("%[1]i%[0]i%c%i", one, two, letter), "21x0") << "the fourth is missing";

    EXPECT_EQ(FmtPrint(text, 4, "%i", &(const int32_t&)INT32_MAX), 3);
    EXPECT_STREQ(text, "214");
    SetCodePage(932);
    // In code page 932 the bytes 0x83 0x5C are one character. Beside the final zero just one more
    // byte would fit, and half a character must not be left behind, so the text ends after "ab".
    // The literal is split because the c would otherwise count as a hex digit.
    EXPECT_EQ(FmtPrint(text, 4,
                       "ab\x83\x5C"
                       "c"),
              2);
    EXPECT_STREQ(text, "ab");
    SetCodePage(1252);
}

TEST(NumberText, ReadsAndWritesDecimalNumbers)
{
    // Reading stops before the digit that would overflow: 2147483648 gives 214748364 and leaves
    // "8". A plus sign isn't accepted. The number starts as 7 to show that it becomes 0 when
    // nothing is read.
    const struct {
        const char* text;
        int32_t value;
        const char* rest;
    } cases[] = {{"  -42x", -42, "x"},
                 {"2147483647", 2147483647, ""},
                 {"2147483648", 214748364, "8"},
                 {"+5", 0, "+5"},
                 {"", 0, ""}};
    for (const auto& [text, value, rest] : cases) {
        int32_t number = 7;
        EXPECT_STREQ(StrToInt(text, &number), rest);
        EXPECT_EQ(number, value) << text;
    }
    EXPECT_EQ(StrToInt(nullptr, nullptr), nullptr);

    char text[20];
    // A positive width aligns to the right, a negative one to the left, and 0 adds no blanks. The
    // result is the length with the blanks.
    EXPECT_EQ(IntToStr(5, text, 3), 3);
    EXPECT_STREQ(text, "  5");
    EXPECT_EQ(LongToStr(-5, text, -4), 4);
    EXPECT_STREQ(text, "-5  ");
    EXPECT_EQ(IntToStr(42, text, 0), 2);
    EXPECT_STREQ(text, "42");
}

TEST(PathName, SplitsAndJoins)
{
    // Slashes become backslashes, and the last dot starts the extension. A share without a
    // directory counts as the file name, and its drive keeps the backslash, so that joining the
    // parts gives the whole path again.
    const struct {
        const char *path, *drive, *directory, *name, *extension;
    } cases[] = {
        {"C:/Prog/lib/x.dll", "C:", "\\Prog\\lib\\", "x", ".dll"},
        {"\\\\srv\\share\\dir\\f.txt", "\\\\srv\\share", "\\dir\\", "f", ".txt"},
        {"\\\\srv\\share", "\\\\srv\\", "", "share", ""},
        {"/usr/lib/libqvx.so.1", "", "\\usr\\lib\\", "libqvx.so", ".1"},
        {"", "", "", "", ""},
    };
    for (const auto& [path, drive, directory, name, extension] : cases) {
        CPathName split;
        split.fullPath = path;
        EXPECT_EQ(split.Update(PATH_SPLIT), PATH_OK);
        EXPECT_EQ(split.drive, drive);
        EXPECT_EQ(split.directory, directory);
        EXPECT_EQ(split.fileName, name);
        EXPECT_EQ(split.extension, extension);
        EXPECT_EQ(split.GetParts(true, true, false, false), std::string(drive) + directory);
        EXPECT_EQ(split.Update(5), PATH_BAD_ARGUMENT);
        split.Join();
        std::string expected = path;
        std::ranges::replace(expected, '/', '\\');
        EXPECT_EQ(split.fullPath, expected);
    }
}

TEST(Settings, LieWhereTheirSectionSays)
{
    const TemporaryFolder folder;
    // Quoted values are texts and bare ones numbers, and neither is converted: asking for the
    // number "Text" or the text "Size" gives the default. The section name alone decides which of
    // these keys is searched.
    WriteWholeFile(folder.Path("settings"), R"(
[HKEY_LOCAL_MACHINE\Software\Vantorelle\User]
Name = "somebody"
[HKEY_LOCAL_MACHINE\Software\Vantorelle\Shared Tools\Rendering Engine]
Size = 5
[HKEY_CURRENT_USER\Software\Vantorelle\Tavoline\7.1\Import]
Size = 6
Text = "6"
[HKEY_LOCAL_MACHINE\Software\Vantorelle\Tavoline\7.1\Rendering Engine]
Size = 7
)");
    setenv("QVX_SETTINGS", folder.Path("settings").c_str(), 1);
    EXPECT_EQ(CSettings::GetString("user", "Name"), "somebody");
    EXPECT_EQ(CSettings::GetDword("Rendering Engine", "Size", 0), 5);
    EXPECT_EQ(CSettings::GetDword("Import", "Size", 0), 6);
    EXPECT_EQ(CSettings::GetDword("Import", "Text", 9), 9);
    EXPECT_EQ(CSettings::GetDword("Import", "Other", 9), 9);
    EXPECT_EQ(CSettings::GetString("Import", "Size", "none"), "none");
    EXPECT_EQ(CSettings::GetValueNames("Import"), (std::vector<std::string>{"Size", "Text"}));
    EXPECT_TRUE(CSettings::GetValueNames("Nowhere").empty());

    HKEY key = CSettings::OpenSectionKey("Rendering Engine"); // always the product's own
    EXPECT_EQ(SettingsQueryDword(key, "Size", 0), 7);
    EXPECT_EQ(SettingsQueryString(key, "Other", "none"), "none");
    RegCloseKey(key);
    EXPECT_EQ(CSettings::OpenSectionKey("Nowhere"), nullptr);
    // A null key, which OpenSectionKey returns for a missing section, just yields the default, so
    // callers needn't test for it.
    EXPECT_EQ(SettingsQueryDword(nullptr, "Size", 3), 3);
    unsetenv("QVX_SETTINGS");
}

TEST(MemoryPool, KnowsItsBlocks)
{
    EXPECT_EQ(GrePoolAlloc(0), nullptr);
    EXPECT_EQ(GrePoolRealloc(nullptr, 0), nullptr);
    EXPECT_EQ(GrePoolFree(nullptr), 1);
    void* block = GrePoolRealloc(nullptr, 10);
    std::memcpy(block, "0123456789", 10);
    block = GrePoolRealloc(block, 100000);
    EXPECT_EQ(std::memcmp(block, "0123456789", 10), 0);
    // The block survives this call: freeing it afterwards still gives 1. The second free gives 0,
    // as the pool no longer knows the pointer.
    EXPECT_EQ(GrePoolFreeAll(), 1);
    EXPECT_EQ(GrePoolFree(block), 1);
    EXPECT_EQ(GrePoolFree(block), 0);
}

} // namespace
