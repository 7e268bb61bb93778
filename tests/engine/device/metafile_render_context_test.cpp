// Drawings recorded as metafiles: they look the same when they are played, and files say how large
// they are.
#include "engine/device/metafile_render_context.h"

#include "engine/engine_settings.h"
#include "engine/recorded_path.h"
#include "engine/text/text_canvas.h"
#include "engine/value_guard.h"
#include "platform/temporary_folder.h"
#include "styles/basic/solid_line.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace
{

const CGreStartCounter engine;

std::vector<uint16_t> WordsOf(const std::string& bytes)
{
    std::vector<uint16_t> words(bytes.size() / 2);
    std::memcpy(words.data(), bytes.data(), 2 * words.size());
    return words;
}

// Figures, text and a clip within 120 x 80 pixels.
void DrawScene(CRenderContext& context)
{
    CSolidFill red(GreRed), green(GreGreen);
    CSolidLine dotted(PS_DOT, GreBlue);
    context.SetFillStyle(&red, false);
    context.DrawRect({2, 3, 40, 25});
    context.SetLineStyle(&dotted, false);
    context.DrawRoundRect({45, 3, 80, 25}, 9, 9);
    context.SetFillStyle(&green, false);
    context.SetLineStyle(GreNoLine, false);
    context.DrawStar({100, 15}, {100, 2}, 5, 6);
    context.DrawEllipse({2, 30, 50, 70});

    context.SetFontRecord(MakeFont(kBoxFont, 12));
    context.DrawText({55, 30}, std::string_view("Ago"), nullptr, nullptr, false);
    FONTREC turned = MakeFont("Arial", 20);
    turned.escapement = 300;
    context.SetFontRecord(turned);
    context.DrawText({60, 60}, std::string_view("turned"), nullptr, nullptr, false);

    context.BeginPath(PATH_FILLED, true);
    context.DrawRect({10, 40, 30, 60});
    context.EndPath(false);
    context.SetFillStyle(&red, false);
    context.DrawRect({0, 45, 20, 80});
    context.EndClip();
    context.SetFillStyle(nullptr, false);
    context.SetLineStyle(nullptr, false);
}

} // namespace

TEST(MetafileContext, ShowsTheSameWhenPlayed)
{
    // Metafiles have no clip of their own.
    const ValueGuard clipsInSoftware(GreSettings.forceSoftwareClipping, true);
    const Canvas direct(120, 80), played(120, 80);
    CDCRenderContext onCanvas(direct.dc);
    DrawScene(onCanvas);

    CMetafileRenderContext recording(nullptr);
    SetWindowExtEx(recording.GetDC(), 120, 80, nullptr);
    DrawScene(recording);
    const HMETAFILE metafile = recording.DetachMetafile();
    ASSERT_NE(metafile, nullptr);
    EXPECT_EQ(recording.DetachMetafile(), nullptr);

    CDCRenderContext player(played.dc);
    EXPECT_TRUE(player.DrawMetafile(metafile, {0, 0, 120, 80}, 0));
    EXPECT_EQ(played.Picture(), direct.Picture());
    EXPECT_NE(direct.Picture().find('r'), std::string::npos);
    DeleteMetaFile(metafile);
}

TEST(MetafileContext, RecordsAgainAfterAClose)
{
    const int32_t before = HandleCount();
    {
        CMetafileRenderContext context(nullptr);
        for (int round = 0; round < 2; ++round) {
            context.Open(nullptr);
            context.DrawRect({2, 3, 40, 25});
            EXPECT_TRUE(context.Close());
            EXPECT_FALSE(context.Close());
        }
    }
    EXPECT_EQ(HandleCount(), before);
}

TEST(MetafileContext, WritesPlaceableFiles)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path("drawing.wmf");
    CMetafileRenderContext context(path.c_str(), 300, {0, -10, 999, 489});
    EXPECT_EQ(context.GetDevice()->info.logPixelsX, 300);
    context.DrawRect({2, 3, 40, 25});
    EXPECT_TRUE(context.Close());

    const std::vector<uint16_t> words = WordsOf(ReadWholeFile(path));
    ASSERT_GT(words.size(), 60u);
    const std::vector<uint16_t> header{0xCDD7, 0x9AC6, 0, 0, 0xFFF6, 1000, 490, 300, 0, 0};
    EXPECT_EQ(std::vector(words.begin(), words.begin() + 10), header);
    uint16_t checksum = 0;
    for (size_t i = 0; i < 11; ++i) {
        checksum ^= words[i];
    }
    EXPECT_EQ(checksum, 0) << "the last word makes it so";
    EXPECT_EQ(words[11], 2) << "a metafile in a file";
    EXPECT_EQ(words[22], 0x0626) << "who made it";
    EXPECT_EQ(words[24], 47);
    const std::vector<uint16_t> mapping{4, 0, 0x0103, MM_ANISOTROPIC, 5,   0,   0x020B, 0xFFF6,
                                        0, 5, 0,      0x020C,         500, 1000};
    EXPECT_EQ(std::vector(words.begin() + 49, words.begin() + 63), mapping);

    CMetafileRenderContext lost("/no/such/folder/drawing.wmf", 300, {0, 0, 9, 9});
    lost.DrawRect({2, 3, 4, 5});
    EXPECT_FALSE(lost.Close());
}
