// Where devices play metafile pictures.
#include "model/contents/metafile_picture.h"

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "platform/canvas.h"

#include <gtest/gtest.h>

// The programs that made them may set a window, a part of it or none.
TEST(MetafilePicture, FillsItsBoxWhateverWindowItSets)
{
    const CGreStartCounter engine;
    constexpr struct {
        const char* name;
        void (*setWindow)(HDC dc);
        SIZE extents;
    } cases[] = {
        {"whole window",
         [](HDC dc) {
             SetMapMode(dc, MM_ANISOTROPIC);
             SetWindowOrgEx(dc, 0, 0, nullptr);
             SetWindowExtEx(dc, 40, 20, nullptr);
         },
         {400, 200}},
        {"only its extents", [](HDC dc) { SetWindowExtEx(dc, 40, 20, nullptr); }, {400, 200}},
        {"only its origin", [](HDC dc) { SetWindowOrgEx(dc, 0, 0, nullptr); }, {40, 20}},
        {"none", [](HDC) {}, {40, 20}},
        {"none, and only the proportions are known", [](HDC) {}, {-40, -20}},
        {"none, nor extents", [](HDC) {}, {0, 0}}};
    for (const auto& picture : cases) {
        const HDC recording = CreateMetaFileA(nullptr);
        picture.setWindow(recording);
        PatBlt(recording, 0, 0, 40, 20, BLACKNESS);
        CMetafilePicture content(CloseMetaFile(recording), picture.extents, {200, 100, 600, 300});
        const Canvas canvas(8, 4);
        CDCRenderContext context(canvas.dc);
        context.SetWorldMatrix({0.01, 0, 0, 0.01, 0, 0});
        EXPECT_TRUE(content.Draw(context, 0));
        EXPECT_EQ(canvas.Picture(), "........\n..####..\n..####..\n........\n") << picture.name;
    }
}
