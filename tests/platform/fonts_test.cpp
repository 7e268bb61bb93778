// Sizes, advances, matching and enumeration of fonts.
#include "canvas.h"
#include "selected_font.h"
#include "test_fonts.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <tuple>
#include <unistd.h>
#include <vector>

namespace
{

// Flags of different enumerations can't simply be joined, so each becomes an int before they are
// combined.
constexpr int Bits(auto... flags)
{
    return (int(flags) | ...);
}

// Only the context matters here, so one pixel is enough. The font is declared after the canvas and
// therefore goes away before it.
TEXTMETRICA MetricsOf(const LOGFONTA& record)
{
    const Canvas canvas(1, 1);
    const SelectedFont font(canvas.dc, record);
    TEXTMETRICA metrics{};
    EXPECT_TRUE(GetTextMetricsA(canvas.dc, &metrics));
    return metrics;
}

// Tells which face was really chosen for the one asked for. The reported length counts the final
// zero, hence the 1 in the check.
std::string FaceOf(const char* face, uint8_t pitchAndFamily = 0)
{
    const Canvas canvas(1, 1);
    LOGFONTA record = FontRecord(face, -12);
    record.lfPitchAndFamily = pitchAndFamily;
    const SelectedFont font(canvas.dc, record);
    char name[32] = "?";
    const int length = GetTextFaceA(canvas.dc, sizeof name, name);
    EXPECT_EQ(length, int(std::strlen(name)) + 1);
    return name;
}

// The size starts at -1, so a call that fills in nothing isn't mistaken for a text of width 0.
int WidthOf(HDC dc, const std::string& text)
{
    SIZE size{-1, -1};
    EXPECT_TRUE(GetTextExtentPointA(dc, text.data(), int(text.size()), &size));
    return size.cx;
}

// Collects what an enumeration reports. Read passes its own address through the LPARAM, and Add,
// which has to be static to serve as the callback, turns it back into the object.
struct Families {
    std::vector<ENUMLOGFONTA> fonts;
    std::vector<NEWTEXTMETRICA> metrics;
    // Add asks the enumeration to stop as soon as this many fonts have been collected.
    size_t limit = 1000;

    static int Add(const ENUMLOGFONTA* font, const NEWTEXTMETRICA* metrics, uint32_t type,
                   LPARAM families)
    {
        auto& all = *reinterpret_cast<Families*>(families);
        EXPECT_EQ(type, TRUETYPE_FONTTYPE);
        all.fonts.push_back(*font);
        all.metrics.push_back(*metrics);
        // Any value but 0 means go on. The 7 is easy to recognise when the enumeration hands back
        // the last answer it got.
        return all.fonts.size() < all.limit ? 7 : 0;
    }
    int Read(const char* face)
    {
        const Canvas canvas(1, 1);
        return EnumFontFamiliesA(canvas.dc, face, Add, reinterpret_cast<LPARAM>(this));
    }
};

} // namespace

TEST(Fonts, SizesFollowTheFontsOwnMeasures)
{
    // A negative height is that of the letters alone, a positive one that of the whole cell, and 0
    // takes the default. The box font's cell is 1.25 times its letter height: -40 gives 50, with
    // 40 above the baseline and the difference of 10 as internal leading. Asking for a width of 30
    // instead of the natural 20 stretches the maximum likewise, from 50 to 75.
    const struct {
        const char* face;
        int height, width;
        int cell, ascent, internalLeading, average, maximum;
    } kCases[] = {
        {"DejaVu Sans", -1000, 0, 1164, 928, 164, 507, 1874},
        {kBoxFont, -4, 0, 5, 4, 1, 2, 5},
        {kBoxFont, -40, 0, 50, 40, 10, 20, 50},
        {kBoxFont, 50, 0, 50, 40, 10, 20, 50}, // the cell's height
        {kBoxFont, 0, 0, 16, 13, 3, 7, 16},
        {kBoxFont, -40, 30, 50, 40, 10, 30, 75}, // widened by half
        {kOddFont, -40, 0, 50, 40, 10, 25, 50},  // of letters that are 20 and 30 wide
    };
    for (const auto& test : kCases) {
        SCOPED_TRACE(std::string(test.face) + " " + std::to_string(test.height));
        LOGFONTA record = FontRecord(test.face, test.height);
        record.lfWidth = test.width;
        const TEXTMETRICA metrics = MetricsOf(record);
        EXPECT_EQ(
            std::tie(metrics.tmHeight, metrics.tmAscent, metrics.tmInternalLeading,
                     metrics.tmAveCharWidth, metrics.tmMaxCharWidth),
            std::tie(test.cell, test.ascent, test.internalLeading, test.average, test.maximum));
        EXPECT_EQ(metrics.tmDescent, test.cell - test.ascent);
    }
}

TEST(Fonts, StandInsCountTheAverageWidthOfTheirFamily)
{
    const struct {
        const char* face;
        int weight;
        bool isItalic;
        int average;
    } kCases[] = {
        {"Arial", 400, false, 441},           {"Liberation Sans", 700, false, 480},
        {"Times New Roman", 400, false, 401}, {"Times New Roman", 700, false, 427},
        {"Times New Roman", 400, true, 402},  {"Times New Roman", 700, true, 412},
        {"Courier New", 700, false, 600},
    };
    for (const auto& test : kCases) {
        SCOPED_TRACE(std::string(test.face) + " " + std::to_string(test.average));
        // At this height the average width comes out in thousandths of the letter height, fine
        // enough to tell the families and styles apart.
        LOGFONTA record = FontRecord(test.face, -1000);
        record.lfWeight = test.weight;
        record.lfItalic = test.isItalic;
        EXPECT_EQ(MetricsOf(record).tmAveCharWidth, test.average);
    }
}

TEST(Fonts, StyleAndPitchAreAnsweredAsAskedFor)
{
    LOGFONTA record = FontRecord("Courier New", -12);
    record.lfCharSet = DEFAULT_CHARSET;
    record.lfUnderline = 1;
    const TEXTMETRICA fixed = MetricsOf(record);
    // The pitch bit is set for variable pitch, so a fixed font is recognised by its absence.
    EXPECT_EQ(fixed.tmPitchAndFamily, Bits(FF_MODERN, TMPF_VECTOR, TMPF_TRUETYPE));
    EXPECT_EQ(fixed.tmWeight, 400);
    // The default character set is answered with a definite one, while one that is named, like the
    // Japanese below, comes back unchanged.
    EXPECT_EQ(fixed.tmCharSet, ANSI_CHARSET);
    EXPECT_TRUE(fixed.tmUnderlined && !fixed.tmItalic && !fixed.tmStruckOut);
    EXPECT_EQ(fixed.tmDigitizedAspectY, 96);

    record = FontRecord("Times New Roman", -12);
    record.lfWeight = 700;
    record.lfItalic = 1;
    record.lfCharSet = SHIFTJIS_CHARSET;
    const TEXTMETRICA roman = MetricsOf(record);
    EXPECT_EQ(roman.tmPitchAndFamily,
              Bits(FF_ROMAN, TMPF_VARIABLE_PITCH, TMPF_VECTOR, TMPF_TRUETYPE));
    EXPECT_EQ(roman.tmWeight, 700);
    EXPECT_EQ(roman.tmCharSet, SHIFTJIS_CHARSET);
    EXPECT_TRUE(roman.tmItalic);
}

TEST(Fonts, UnknownFacesBecomeOneOfThree)
{
    EXPECT_EQ(FaceOf("Nowhere Installed"), "Arial");
    EXPECT_EQ(FaceOf(""), "Arial");
    EXPECT_EQ(FaceOf("Nowhere Installed", Bits(VARIABLE_PITCH, FF_ROMAN)), "Times New Roman");
    // A fixed pitch counts more than the roman family that is asked for along with it.
    EXPECT_EQ(FaceOf("Nowhere Installed", Bits(FIXED_PITCH, FF_ROMAN)), "Courier New");
    EXPECT_EQ(FaceOf("times NEW roman"), "Times New Roman");
    // A leading @ is ignored when the face is looked up, and so is the case of letters.
    EXPECT_EQ(FaceOf("@dejavu sans"), "DejaVu Sans");
}

// Which of these families are installed differs from machine to machine.
TEST(Fonts, OthersWithLettersOfTheSameWidthStandInForSome)
{
    for (const auto& [face, standIn] : {std::pair{"Courier", "Courier New"},
                                        {"Times", "Times New Roman"},
                                        {"Helvetica", "Arial"},
                                        {"Arial Narrow", "Liberation Sans Narrow"},
                                        {"Calibri", "Carlito"},
                                        {"Cambria", "Caladea"}}) {
        const std::string found = FaceOf(face);
        EXPECT_TRUE(found == face || found == FaceOf(standIn)) << face << " shows in " << found;
    }
}

TEST(Fonts, WidthsAreSumsOfRoundedAdvances)
{
    const Canvas canvas(1, 1);
    const SelectedFont font(canvas.dc, FontRecord(kBoxFont, -10)); // A 7.5, g 5, space 2.5
    EXPECT_EQ(WidthOf(canvas.dc, ""), 0);
    // Each advance is rounded by itself: 7.5 becomes 8 and 2.5 becomes 3, which makes 24. Rounding
    // only the sum of 22.5 would give less.
    EXPECT_EQ(WidthOf(canvas.dc, "AAg "), 8 + 8 + 5 + 3);
    EXPECT_EQ(WidthOf(canvas.dc, "\x80"), 10); // the euro of code page 1252
    EXPECT_EQ(WidthOf(canvas.dc, "?"), 5);     // missing in the font
    SetTextCharacterExtra(canvas.dc, 2);
    // The extra space is added after every character, the last one included.
    EXPECT_EQ(WidthOf(canvas.dc, "Ag"), 8 + 5 + 2 * 2);
}

// As metafiles hold them, whose pictures are played in any size.
TEST(Fonts, KeepTheirNaturalWidthWhereTheyAreScaled)
{
    const Canvas canvas(1, 1);
    SetMapMode(canvas.dc, MM_ANISOTROPIC);
    SetWindowExtEx(canvas.dc, 1000, 1000, nullptr);
    // Returns the width in pixels. The vertical scale stays at 25 pixels for 1000 units, so only
    // the horizontal one changes between the calls.
    const auto widthAt = [&](int width, int pixelsAcross) {
        SetViewportExtEx(canvas.dc, pixelsAcross, 25, nullptr);
        LOGFONTA record = FontRecord(kBoxFont, -420); // 10.5 pixels, which become 11
        record.lfWidth = width;
        const SelectedFont font(canvas.dc, record);
        return WidthOf(canvas.dc, "A") * pixelsAcross / 1000;
    };
    // The box font's average is half its letter height, and 210 is half of 420. At equal scales
    // that is its natural width, so nothing is stretched.
    EXPECT_EQ(widthAt(210, 25), 8);  // 3/4 of 11, as without a width
    // Twice the horizontal scale, or twice the width asked for as below, makes the letter about
    // twice as wide.
    EXPECT_EQ(widthAt(210, 50), 15); // stretched
    EXPECT_EQ(widthAt(420, 25), 15);
}

TEST(Fonts, PairsAreOneLetterInDoubleByteCodePages)
{
    const Canvas canvas(1, 1);
    const SelectedFont font(canvas.dc, FontRecord(kBoxFont, -4));
    // The literal is split because the last A would otherwise be read as a further digit of the
    // \xA0 before it.
    const std::string text = "A\x82\xA0"
                             "A";
    EXPECT_EQ(WidthOf(canvas.dc, text), 3 + 2 + 2 + 3);
    SetCodePage(932);
    // In code page 932 the two middle bytes are one character as wide as the letter height, 5
    // pixels here. In 1252 they are two missing ones of 2 pixels each.
    EXPECT_EQ(WidthOf(canvas.dc, text), 3 + 5 + 3);
    EXPECT_EQ(WidthOf(canvas.dc, "A\x82"), 3 + 2); // half a pair
    SetCodePage(1252);
    EXPECT_EQ(WidthOf(canvas.dc, text), 3 + 2 + 2 + 3);
}

TEST(Fonts, BytesMeanWhatTheirCharacterSetSays)
{
    const struct {
        uint8_t characterSet;
        const char* text;
        int width;
    } kCases[] = {
        {ANSI_CHARSET, "\xD9", 2},                   // missing
        {161, "\xD9", 6},                            // the omega of code page 1253
        {161, "\x80", 4},                            // the euro
        {204, "\x80", 2},          {204, "\x88", 4}, // that of code page 1251
    };
    const Canvas canvas(1, 1);
    for (const int codePage : {1252, 932}) {
        SetCodePage(codePage);
        for (const auto& test : kCases) {
            // The ANSI case is checked under code page 1252 only; the other sets must give the
            // same widths under both.
            if (codePage == 932 && test.characterSet == ANSI_CHARSET) continue;
            SCOPED_TRACE(std::to_string(codePage) + " " + std::to_string(test.characterSet));
            LOGFONTA record = FontRecord(kBoxFont, -4);
            record.lfCharSet = test.characterSet;
            const SelectedFont font(canvas.dc, record);
            EXPECT_EQ(WidthOf(canvas.dc, test.text), test.width);
            // The letter behind must add its full 3 pixels. Under code page 932 the byte 0x88
            // could otherwise swallow it as the second half of a pair.
            EXPECT_EQ(WidthOf(canvas.dc, test.text + std::string("A")), test.width + 3);
        }
    }
    SetCodePage(1252);
}

TEST(Fonts, AnotherFontStandsInForSymbols)
{
    const auto draw = [](const char* face, uint8_t characterSet, const char* text) {
        const Canvas canvas(40, 30);
        LOGFONTA record = FontRecord(face, -20);
        record.lfCharSet = characterSet;
        const SelectedFont font(canvas.dc, record);
        SetBkMode(canvas.dc, TRANSPARENT);
        ExtTextOutA(canvas.dc, 0, 0, 0, nullptr, text, 2, nullptr);
        return canvas.Picture();
    };
    constexpr char kTimes[] = "Times New Roman";
    // In the Symbol font W and b are omega and beta, which code page 1253 has at 0xD9 and 0xE2.
    // Comparing pictures checks the shapes and not just the widths.
    EXPECT_EQ(draw("Symbol", SYMBOL_CHARSET, "Wb"), draw(kTimes, 161, "\xD9\xE2"));
    // The degree and the plus-minus sign have the same codes in both fonts.
    EXPECT_EQ(draw("Symbol", SYMBOL_CHARSET, "\xB0\xB1"), draw(kTimes, 0, "\xB0\xB1"));

    const Canvas canvas(1, 1);
    const SelectedFont font(canvas.dc, FontRecord("Symbol", -1000));
    EXPECT_NE(WidthOf(canvas.dc, "\xCE"), WidthOf(canvas.dc, "\x7F")) << "a sign that it lacks";
    EXPECT_EQ(WidthOf(canvas.dc, "\xF3"), WidthOf(canvas.dc, "\xF4")) << "pieces of an integral";
}

TEST(Fonts, SymbolFontsTakeBytesAsTheyAre)
{
    const Canvas canvas(1, 1);
    const SelectedFont font(canvas.dc, FontRecord(kSymbolFont, -4));
    EXPECT_EQ(WidthOf(canvas.dc, "A"), 4);
    EXPECT_EQ(WidthOf(canvas.dc, "B"), 2);
    EXPECT_EQ(MetricsOf(FontRecord(kSymbolFont, -4)).tmCharSet, SYMBOL_CHARSET);
}

TEST(Fonts, SlantedStylesOfVariableFontsLean)
{
    const Canvas canvas(4, 4);
    LOGFONTA record = FontRecord(kOddFont, -4);
    record.lfItalic = 1;
    const SelectedFont font(canvas.dc, record);
    ExtTextOutA(canvas.dc, 0, 0, 0, nullptr, "A", 1, nullptr);
    EXPECT_EQ(canvas.Picture(), "....\n.##.\n.##.\n.##.\n");
}

TEST(Fonts, FamiliesAreListedOnceAndSorted)
{
    Families all;
    // The enumeration returns the callback's last answer. It is 1 when nothing fits and the
    // callback never runs, as further below.
    EXPECT_EQ(all.Read(nullptr), 7);
    std::vector<std::string> names;
    for (const ENUMLOGFONTA& font : all.fonts) {
        names.push_back(font.elfLogFont.lfFaceName);
    }
    EXPECT_TRUE(std::is_sorted(names.begin(), names.end()));
    // Only neighbours are compared, so this finds every duplicate just because the names are
    // sorted.
    EXPECT_EQ(std::adjacent_find(names.begin(), names.end()), names.end());
    for (const char* name : {"Arial", "Courier New", "Times New Roman", kBoxFont, kCubicFont}) {
        EXPECT_EQ(std::count(names.begin(), names.end(), name), 1) << name;
    }

    Families some;
    some.limit = 2;
    // The callback answers 0 at the second font, which ends the listing at once.
    EXPECT_EQ(some.Read(nullptr), 0);
    EXPECT_EQ(some.fonts.size(), 2u);
    Families none;
    EXPECT_EQ(none.Read("Nowhere Installed"), 1);
    EXPECT_TRUE(none.fonts.empty());

    Families one;
    one.Read("SYMBOLS for tests");
    ASSERT_EQ(one.fonts.size(), 1u);
    EXPECT_EQ(one.fonts[0].elfLogFont.lfCharSet, SYMBOL_CHARSET);
    EXPECT_EQ(one.fonts[0].elfLogFont.lfPitchAndFamily, Bits(FIXED_PITCH, FF_MODERN));
    EXPECT_EQ(one.metrics[0].tm.tmHeight, 16);
    // These three values are in the font's own units and don't depend on the size, unlike tmHeight
    // above.
    EXPECT_EQ(one.metrics[0].ntmSizeEM, 1000u);
    EXPECT_EQ(one.metrics[0].ntmCellHeight, 1250u);
    EXPECT_EQ(one.metrics[0].ntmAvgWidth, 500u);
}

TEST(Fonts, MappedContextsMeasureInTheirOwnUnits)
{
    const Canvas canvas(1, 1);
    SetMapMode(canvas.dc, MM_ANISOTROPIC);
    SetWindowExtEx(canvas.dc, 100, 100, nullptr);
    // Ten pixels stand for 100 units, and the vertical axis points up. The measures below must
    // still be positive.
    SetViewportExtEx(canvas.dc, 10, -10, nullptr);
    const SelectedFont font(canvas.dc, FontRecord(kBoxFont, -40)); // 4 pixels
    // The letters take 3 + 2 pixels, which are 50 units.
    EXPECT_EQ(WidthOf(canvas.dc, "Ag"), 50);
    TEXTMETRICA metrics{};
    ASSERT_TRUE(GetTextMetricsA(canvas.dc, &metrics));
    EXPECT_EQ(metrics.tmHeight, 50);
    EXPECT_EQ(metrics.tmAscent, 40);
}

// A process of its own, since fonts are read once.
TEST(Fonts, OthersWithTheSameLettersStandInForTheUsualOnes)
{
    // This style starts the test program anew for the child, so no fonts have been read there yet.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto check = [] {
        const std::filesystem::path fonts =
            std::filesystem::path(getenv("FONTCONFIG_FILE")).parent_path();
        // The new configuration lists only this folder. The stream closes at the end of the
        // statement, and the variable is set before any font is used, so the first lookup already
        // sees the finished file.
        std::ofstream(fonts / "few.conf") << "<fontconfig><dir>" << fonts.string() << "</dir>"
                                          << "<cachedir>" << fonts.string() << "/few</cachedir>"
                                          << "</fontconfig>";
        setenv("FONTCONFIG_FILE", (fonts / "few.conf").c_str(), 1);
        const Canvas canvas(1, 1);
        for (const char* face : {"Arial", "Times New Roman", "Courier New"}) {
            const SelectedFont font(canvas.dc, FontRecord(face, -4));
            // Each A is 3 pixels wide, whichever of the three names is asked for.
            EXPECT_EQ(WidthOf(canvas.dc, "AA"), 6) << face;
            EXPECT_EQ(MetricsOf(FontRecord(face, -1000)).tmAveCharWidth, 486) << face;
        }
        const SelectedFont font(canvas.dc, FontRecord("Symbol", -4));
        EXPECT_EQ(WidthOf(canvas.dc, "W"), 6); // the omega

        SetCodePage(932);
        const Canvas japanese(14, 5);
        const SelectedFont latin(japanese.dc, FontRecord(kOddFont, -4));
        SetBkMode(japanese.dc, TRANSPARENT);
        // Five bytes make three characters: the A in columns 0 and 1, and the two pairs in columns
        // 3 to 6 and column 8.
        ExtTextOutA(japanese.dc, 0, 0, 0, nullptr, "A\x82\xA0\x82\xA2", 5, nullptr);
        EXPECT_EQ(japanese.Picture(), "...####.......\n"
                                      "##.####.#.....\n"
                                      "##.####.#.....\n"
                                      "##.####.#.....\n"
                                      "..............\n");
        // The parent sees only the exit code, so failed checks in the child have to be passed on
        // through it.
        std::exit(testing::Test::HasFailure());
    };
    EXPECT_EXIT(check(), testing::ExitedWithCode(0), "");
}

#ifndef __SANITIZE_ADDRESS__ // whose checks open files
// A process of its own, since fonts are read once.
TEST(Fonts, AreLookedForAgainWhereTheSystemHadNoFileToSpare)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto check = [] {
        const Canvas canvas(5, 5);
        SetBkMode(canvas.dc, TRANSPARENT);
        // True only if the call succeeded and left black pixels. Drawing and measuring must agree
        // on whether there is a font at all.
        const auto draws = [&canvas](const char* face) {
            const SelectedFont font(canvas.dc, FontRecord(face, -4));
            TEXTMETRICA metrics;
            const int isDrawn = ExtTextOutA(canvas.dc, 0, 0, 0, nullptr, "A", 1, nullptr);
            EXPECT_EQ(GetTextMetricsA(canvas.dc, &metrics), isDrawn);
            return isDrawn && canvas.Picture().find('#') != std::string::npos;
        };
        rlimit usual;
        getrlimit(RLIMIT_NOFILE, &usual);
        // No new file can be opened with a limit of 0. The upper limit is kept, so that the usual
        // one can be set again afterwards.
        const rlimit none{0, usual.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);
        EXPECT_FALSE(draws(kBoxFont)) << "no fonts are known";
        setrlimit(RLIMIT_NOFILE, &usual);
        // Fonts need not be back at once, so this waits 10 milliseconds between tries, about 2
        // seconds at most.
        for (int tries = 0; tries < 200 && !draws(kBoxFont); ++tries)
            usleep(10'000);
        EXPECT_TRUE(draws(kBoxFont));

        // Clears the letters drawn so far; their black pixels would make the later checks pass
        // without any new drawing.
        PatBlt(canvas.dc, 0, 0, 5, 5, WHITENESS);
        setrlimit(RLIMIT_NOFILE, &none);
        EXPECT_FALSE(draws(kSymbolFont)) << "its file can't be opened";
        EXPECT_EQ(Families().Read(nullptr), 0) << "nor those of others";
        setrlimit(RLIMIT_NOFILE, &usual);
        EXPECT_TRUE(draws(kSymbolFont));
        EXPECT_NE(Families().Read(nullptr), 0);
        // Ends the child at once, without running exit handlers or destroying static objects.
        _exit(testing::Test::HasFailure());
    };
    EXPECT_EXIT(check(), testing::ExitedWithCode(0), "");
}
#endif
