// Names of faces, and faces for fonts without one.
#include "engine/text/face_matching.h"

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/text/font_list.h"
#include "engine/text/text_output.h"
#include "platform/test_fonts.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

namespace
{

// The family is in the upper bits of the byte and the pitch in the lowest ones, as LOGFONT has
// them in lfPitchAndFamily.
constexpr uint8_t kFixedModern = uint8_t(FF_MODERN) | FIXED_PITCH;

} // namespace

TEST(FaceNames, TellVerticalForms)
{
    char face[32] = "Mincho";
    // The result tells whether the name was changed. A Western character set gets no prefix, a
    // second call finds it there already, and false as the last argument takes it away again.
    EXPECT_FALSE(FontSetVerticalPrefix(face, ANSI_CHARSET, true));
    EXPECT_TRUE(FontSetVerticalPrefix(face, SHIFTJIS_CHARSET, true));
    EXPECT_STREQ(face, "@Mincho");
    EXPECT_FALSE(FontSetVerticalPrefix(face, SHIFTJIS_CHARSET, true));
    EXPECT_TRUE(FontSetVerticalPrefix(face, SHIFTJIS_CHARSET, false));
    EXPECT_STREQ(face, "Mincho");
    // 31 characters and the NUL fill the array. The prefix moves the name along by one, so its
    // last character, a 1, is dropped and the NUL stays in place.
    char longest[32] = "1234567890123456789012345678901";
    FontSetVerticalPrefix(longest, SHIFTJIS_CHARSET, true);
    EXPECT_STREQ(longest, "@123456789012345678901234567890");
}

TEST(FaceNames, MakeEqualFontsOfEqualNames)
{
    FONTREC font, same;
    // The longer name leaves " longer name" behind the NUL of "Arial". The memcmp below looks at
    // those bytes too, so the conversion may copy the name just up to its end and must clear the
    // rest.
    std::strcpy(font.face, "A much longer name");
    std::strcpy(font.face, "Arial");
    std::strcpy(same.face, "Arial");
    const LOGFONTA a = FontRecToLogFont(font), b = FontRecToLogFont(same);
    EXPECT_EQ(std::memcmp(&a, &b, sizeof a), 0);
}

TEST(FontList, KnowsInstalledFaces)
{
    const CGreStartCounter engine;
    EXPECT_EQ(FontListFind(GreGetFontList(), kBoxFont), FONTTECH_TRUETYPE);
    // A name that isn't in the list is told by this value.
    EXPECT_EQ(FontListFind(GreGetFontList(), "test boxes"), FONTTECH_UNKNOWN);
}

TEST(FontList, ShowsWhatTextsCanHave)
{
    const CGreStartCounter engine;
    CDCRenderContext screen("DISPLAY", nullptr, nullptr, nullptr);
    // Collects the names for one face, or for the whole list if face is null. Returning true from
    // the callback asks for the next entry.
    const auto list = [&screen](const char* face) {
        std::vector<std::string> shown;
        EXPECT_TRUE(GreEnumFonts(screen, face, [&shown](const FONTLISTENTRY& entry) {
            EXPECT_GT(entry.metrics.height, 0);
            shown.push_back(entry.font.face);
            return true;
        }));
        return shown;
    };
    const std::vector<std::string> all = list(nullptr);
    // A face is listed once, however many sizes or styles it comes in.
    EXPECT_EQ(std::ranges::count(all, kBoxFont), 1);
    EXPECT_GT(all.size(), 1u);
    EXPECT_EQ(list(kBoxFont), std::vector<std::string>{kBoxFont});
    // Finding nothing is a success too: the lambda expects true from the call, and the result is
    // empty.
    EXPECT_TRUE(list("No Such Face").empty());
    // A callback that returns false ends the listing, and GreEnumFonts passes that on as its own
    // result.
    EXPECT_FALSE(GreEnumFonts(screen, nullptr, [](const FONTLISTENTRY&) { return false; }));
}

TEST(FaceMatching, FindsFacesByKind)
{
    char face[32];
    EXPECT_TRUE(FontFaceForFamily(kFixedModern, ANSI_CHARSET, face));
    EXPECT_STREQ(face, "Courier New");
    EXPECT_TRUE(FontFaceForFamily(0, SYMBOL_CHARSET, face));
    EXPECT_STREQ(face, "Symbol");
    // A failed search also clears the name; otherwise "Symbol" from the call before would still be
    // there.
    EXPECT_FALSE(FontFaceForFamily(0, SHIFTJIS_CHARSET, face));
    EXPECT_STREQ(face, "");
}

TEST(FaceMatching, CompletesFonts)
{
    LOGFONTA font{};
    // A negative height is that of the characters, without the space above them. It comes back as
    // the height of the whole cell, thus positive and more than 40. Characters of Courier New are
    // 0.6 of that size wide: 40 * 0.6 = 24.
    font.lfHeight = -40;
    font.lfPitchAndFamily = kFixedModern;
    EXPECT_TRUE(FontMatchLogFont(GetDesktopWindow(), font));
    EXPECT_STREQ(font.lfFaceName, "Courier New");
    EXPECT_GT(font.lfHeight, 40);
    EXPECT_EQ(font.lfWidth, 24);
    EXPECT_EQ(font.lfWeight, FW_NORMAL);

    LOGFONTA other{};
    other.lfCharSet = SYMBOL_CHARSET;
    // No bits are left to tell a family or pitch by, and without a window there is no device to
    // ask either.
    other.lfPitchAndFamily = 0xFF;
    EXPECT_FALSE(FontMatchLogFont(nullptr, other)) << "without a window only the list helps";
}
