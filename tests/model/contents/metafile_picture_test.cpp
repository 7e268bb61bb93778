// Metafile pictures where devices play them, and where symbols stand in for them.
#include "model/contents/metafile_picture.h"

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "import/metafile/metafile_converter.h"
#include "model/symbol_makers.h"
#include "platform/canvas.h"
#include "styles/style_kinds.h"

#include <gtest/gtest.h>

// The programs that made them may set a window, a part of it or none, and a viewport.
TEST(MetafilePicture, FillsItsBoxWhateverWindowItSets)
{
    const CGreStartCounter engine;
    StyleRegisterKinds();
    SymMakers.convertMetafile = ImpConvertMetafile;
    constexpr struct {
        const char* name;
        void (*setWindow)(HDC dc);
        // Where a recording sets no window extents, this size can stand in for them: 40 by 80 goes
        // with a drawn height of 80. Negative numbers give just the proportions, as in
        // METAFILEPICT, and zeros tell nothing.
        SIZE extents;
        int height = 20; // of what it draws
    } cases[] = {
        {"whole window",
         [](HDC dc) {
             // Window extents have no effect in MM_TEXT, and this is the one case that records a
             // mode in which they count.
             SetMapMode(dc, MM_ANISOTROPIC);
             SetWindowOrgEx(dc, 0, 0, nullptr);
             SetWindowExtEx(dc, 40, 20, nullptr);
         },
         {400, 200}},
        {"only its extents", [](HDC dc) { SetWindowExtEx(dc, 40, 20, nullptr); }, {400, 200}},
        {"only its origin", [](HDC dc) { SetWindowOrgEx(dc, 0, 0, nullptr); }, {40, 20}},
        {"a viewport of a screen, too",
         [](HDC dc) {
             SetWindowExtEx(dc, 40, 20, nullptr);
             SetViewportOrgEx(dc, 0, 0, nullptr);
             SetViewportExtEx(dc, 80, 40, nullptr);
         },
         {400, 200}},
        {"only the origin of its viewport",
         [](HDC dc) {
             SetWindowExtEx(dc, 40, 20, nullptr);
             SetViewportOrgEx(dc, 0, 0, nullptr);
         },
         {400, 200}},
        {"none", [](HDC) {}, {40, 20}},
        {"none, and the box is stretched", [](HDC) {}, {40, 80}, 80},
        {"none, and only the proportions are known", [](HDC) {}, {-40, -20}},
        {"none, nor extents", [](HDC) {}, {0, 0}},
    };
    for (const auto& picture : cases) {
        for (const double direction : {1, -1}) { // players mirror no pictures
            SCOPED_TRACE(testing::Message() << picture.name << ' ' << direction);
            const HDC recording = CreateMetaFileA(nullptr);
            picture.setWindow(recording);
            PatBlt(recording, 0, 0, 40, picture.height, BLACKNESS);
            CMetafilePicture content(CloseMetaFile(recording), picture.extents,
                                     {200, 100, 600, 300});
            const Canvas canvas(8, 4);
            CDCRenderContext context(canvas.dc);
            // At 0.01 the box from 200 to 600 covers the columns 2 to 5, and the rows 1 and 2.
            // Mirrored, x becomes 8 - 0.01x, so 200 goes to 6 and 600 to 2: the same columns,
            // hence one expected picture for both directions.
            context.SetWorldMatrix({0.01 * direction, 0, 0, 0.01, direction < 0 ? 8.0 : 0, 0});
            EXPECT_TRUE(content.Draw(context, 0));
            EXPECT_EQ(canvas.Picture(), "........\n..####..\n..####..\n........\n");
        }
    }
}

// In groups that hand styles on, and where it was tiny.
TEST(MetafilePicture, KeepsItsStylesAndPoints)
{
    const CGreStartCounter engine;
    StyleRegisterKinds();
    SymMakers.convertMetafile = ImpConvertMetafile;
    const HDC recording = CreateMetaFileA(nullptr);
    SetWindowExtEx(recording, 4, 2, nullptr);
    PatBlt(recording, 1, 0, 2, 2, BLACKNESS);
    // The window is 4 by 2 but these extents are half of that, so a point rounded to them would
    // lose its place: x = 1 would fall on 0.5.
    CMetafilePicture content(CloseMetaFile(recording), {2, 1}, {200, 100, 600, 300});
    for (const double direction : {1, -1}) { // played, and as symbols
        const Canvas canvas(8, 4);
        CDCRenderContext context(canvas.dc);
        context.SetWorldMatrix({0.01 * direction, 0, 0, 0.01, direction < 0 ? 8.0 : 0, 0});
        // This white fill stands for a style handed on by a group; the picture must still paint
        // with its own black.
        const StyleGuard fill(context.fill, GreWhiteFill);
        EXPECT_TRUE(content.Draw(context, DRAW_NO_STYLES | DRAW_NO_FONT));
        // A window unit is 100 wide in the box, so the rectangle from 1 to 3 runs from 300 to 500,
        // which is the pixels 3 and 4, mirrored or not.
        EXPECT_EQ(canvas.Picture(), "........\n...##...\n...##...\n........\n") << direction;
    }
}
