// What a host has set in its device context before it draws a page there.
#include "api/host_settings.h"
#include "platform/described_device.h"
#include "qvxrdr32.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace
{

// Draws the same page twice, on a device left as it was made and on one whose settings a host has
// changed, and expects the same pixels. The page gets there directly, through a metafile that the
// host records, or through one that the library makes. All ways share one signature, so that a
// table can run them on devices of different kinds. Another test draws from within the status
// callback while a page is being drawn.
constexpr SIZE kSize{400, 300};

int CountDifferent(HDC a, HDC b)
{
    int different = 0;
    for (int y = 0; y < kSize.cy; ++y) {
        for (int x = 0; x < kSize.cx; ++x)
            different += GetPixel(a, x, y) != GetPixel(b, x, y);
    }
    return different;
}

using Preparation = void(HDC dc);

void DrawTo(HDC dc, HDRAWING drawing, Preparation prepare)
{
    prepare(dc);
    // Taken after the preparation: the page must leave the host's settings as they are, not the
    // usual ones.
    const std::vector<uint32_t> before = SettingsOf(dc);
    const RECT page{0, 0, kSize.cx, kSize.cy};
    EXPECT_EQ(DrawPage(drawing, dc, &page, nullptr, nullptr, DRAWOPTION_OWN_STYLES,
                       VIEW_FIT | VIEW_CENTRE, 0),
              1);
    EXPECT_EQ(SettingsOf(dc), before);
}

void DrawByOwnMetafile(HDC dc, HDRAWING drawing, Preparation prepare)
{
    const HDC recording = CreateMetaFileA(nullptr);
    // The preparation is recorded together with the page, so playing the metafile changes the
    // settings of dc as well.
    DrawTo(recording, drawing, prepare);
    const HMETAFILE metafile = CloseMetaFile(recording);
    EXPECT_EQ(PlayMetaFile(dc, metafile), 1);
    DeleteMetaFile(metafile);
}

void PlayPage(HDC dc, HDRAWING drawing, Preparation prepare)
{
    prepare(dc);
    const HGLOBAL block = DrawPageAsMetafile(drawing, nullptr);
    const auto* const picture = static_cast<const METAFILEPICT*>(GlobalLock(block));
    SetMapMode(dc, picture->mm);
    // The mapping mode has to come first, since it decides whether the extents count. They stretch
    // the picture over the whole surface.
    SetViewportExtEx(dc, kSize.cx, kSize.cy, nullptr);
    EXPECT_EQ(PlayMetaFile(dc, picture->hMF), 1);
    // GetPixel takes logical units, and CountDifferent means pixels.
    SetMapMode(dc, MM_TEXT);
    // The block holds only the handle of the metafile, so that goes first, while the picture can
    // still be read.
    DeleteMetaFile(picture->hMF);
    GlobalFree(block);
}

} // namespace

// Beside the surface, so that nothing shows of it.
TEST(HostContexts, AreDrawnOnByCallbacksWithoutHarm)
{
    // Static, because the callbacks may capture nothing.
    static HDC dc;
    static HDRAWING drawing;
    static bool isBusy;
    drawing = LoadDrawing(QVX_SAMPLES "/shapes.qvx");
    const DEVICEDESCRIPTION device = DescribeDevice(DT_RASDISPLAY, kSize, 96, 24);
    const HDC alone = CreateDescribedDC(&device);
    DrawTo(alone, drawing, [](HDC) {});
    dc = CreateDescribedDC(&device);
    const auto drawMore = [](uintptr_t) -> int32_t {
        // Drawing the symbols below can ask this callback again. The flag ends that at the second
        // level.
        if (isBusy) return 1;
        isBusy = true;
        const RECT beside{-200, -200, -100, -100};
        const auto draw = [](HSYMBOL symbol, uintptr_t place) {
            DrawSymbol(drawing, symbol, dc, reinterpret_cast<const RECT*>(place),
                       DRAWOPTION_OWN_STYLES, 0, 0);
            return 0;
        };
        EnumSymbols(drawing, draw, reinterpret_cast<uintptr_t>(&beside), WALK_CURRENT_PAGE);
        isBusy = false;
        return 1;
    };
    SetDrawStatusCallback(drawMore, 0);
    DrawTo(dc, drawing, [](HDC) {});
    // The callback uses the drawing and dc, so it is taken away before they are gone.
    SetDrawStatusCallback(nullptr, 0);
    EXPECT_EQ(CountDifferent(dc, alone), 0);
    DeleteDC(alone);
    DeleteDC(dc);
    FreeDrawing(drawing);
}

TEST(HostContexts, ChangeNoPictureByTheirSettings)
{
    const struct {
        const char* name;
        int32_t technology;
        void (*draw)(HDC dc, HDRAWING drawing, Preparation prepare);
    } roads[] = {{"screen", DT_RASDISPLAY, DrawTo},
                 {"printer", DT_RASPRINTER, DrawTo},
                 {"the host's metafile", DT_RASDISPLAY, DrawByOwnMetafile},
                 {"a metafile of the page", DT_RASDISPLAY, PlayPage}};
    for (const char* const file : {"/plan.qvx", "/texts.qvx"}) {
        const HDRAWING drawing = LoadDrawing((QVX_SAMPLES + std::string(file)).c_str());
        for (const auto& road : roads) {
            const DEVICEDESCRIPTION device = DescribeDevice(road.technology, kSize, 96, 24);
            const HDC fresh = CreateDescribedDC(&device), used = CreateDescribedDC(&device);
            road.draw(fresh, drawing, [](HDC) {});
            // Only this one is prepared, so any pixel that differs comes from a setting that got
            // through to the page.
            road.draw(used, drawing, ChangeSettings);
            EXPECT_EQ(CountDifferent(fresh, used), 0) << road.name << file;
            DeleteDC(fresh);
            DeleteDC(used);
        }
        FreeDrawing(drawing);
    }
}
