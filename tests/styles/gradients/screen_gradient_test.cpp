// Conical gradients on the screen itself, whose pixels are written directly.
#include "styles/gradients/angle_table.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/gradients/surface_writer.h"

#include "colour/engine_settings.h"
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/value_guard.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "platform/described_device.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace
{

// Draws conical gradients on a described screen of various colour depths and reads the pixels
// back, to compare them with the same drawing in a memory bitmap or with colours known beforehand.
// The depth has to be set before the screen's DC is taken, and the pixel writer, which is shared
// by all callers, has to be released or asked for anew so that it fits the new screen. Other tests
// use the writer and the table of directions on their own, without a gradient.
constexpr int kSide = 100;
constexpr COLORREF kWhite = RGB(255, 255, 255);

class ScreenGradients : public testing::Test
{
protected:
    // The description applies to the whole process, so it is withdrawn after each test.
    ~ScreenGradients() override { SetScreenDescription(nullptr); }

    static void SetDepth(int bits)
    {
        DEVICEDESCRIPTION screen = DescribeDevice(DT_RASDISPLAY, {kSide, kSide}, 96, bits);
        screen.rasterCaps = 1;
        EXPECT_TRUE(SetScreenDescription(&screen));
    }
    // The pixels of a context that is all white but for a conical gradient.
    static std::vector<COLORREF> Draw(HDC dc, const GRADIENTDEF& gradient)
    {
        PatBlt(dc, 0, 0, kSide, kSide, WHITENESS);
        {
            CDCRenderContext context(dc);
            context.line.Borrow(GreNoLine);
            context.fill.Own(std::make_unique<CGradientFill>(gradient));
            // The first box reaches past the right edge of the screen, to 150. The second, columns
            // 40 to 59 and rows 30 to 39, is a hole in it that has to stay white.
            context.DrawShapes({{ShapeInitBox(SHAPE_RECT, {10, 20, 150, 80}),
                                 ShapeInitBox(SHAPE_RECT, {40, 30, 60, 40})}});
        }
        std::vector<COLORREF> pixels;
        for (int i = 0; i < kSide * kSide; ++i)
            pixels.push_back(GetPixel(dc, i % kSide, i / kSide));
        return pixels;
    }

    const CGreStartCounter engine;
};

// The largest difference in any channel: for (10, 20, 30) and (12, 15, 30) it is 5. The channels
// are made signed before they are subtracted, as the result may be negative.
int GetDifference(COLORREF a, COLORREF b)
{
    int difference = 0;
    for (const int shift : {0, 8, 16})
        difference =
            std::max(difference, std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)));
    return difference;
}

} // namespace

// A row consists of runs of one direction, each up to and including its last x. Directions count
// half a turn as 255, so the diagonal, an eighth of a turn, is 63.75 and rounds to 64.
TEST(AngleTable, KnowsEveryDirection)
{
    for (const int y : {0, 1, 2, 37, 500, 999}) {
        const CAngleTable::RUN* run = CAngleTable::Get().GetRow(y);
        for (int x = 0; x < CAngleTable::kSide; ++x) {
            // One step is enough, as x grows by one and each run holds at least one x.
            if (x > run->last) ++run;
            ASSERT_EQ(run->direction, std::lround(std::atan2(y, x) * 255 / M_PI)) << x << ' ' << y;
        }
    }
}

// Covered pixels must match exactly, while colours may be off by what the depth of the screen
// costs.
TEST_F(ScreenGradients, LookLikeThoseInMemory)
{
    const GRADIENTDEF grey{.type = GRADIENT_CONICAL,
                           .angle = 300,
                           .centreX = 50,
                           .centreY = 30,
                           .start = GreBlack,
                           .end = ColorRGB(200, 200, 200)};
    for (const int bits : {8, 16, 24, 32}) {
        SetDepth(bits);
        const HDC screen = GetDC(nullptr), memory = CreateCompatibleDC(nullptr);
        const HBITMAP bitmap = CreateBitmap(kSide, kSide, 1, 32, nullptr);
        const HGDIOBJ previous = SelectObject(memory, bitmap);
        DdGetPixelWriter(); // notices that the old screen is gone
        // At 32 bits there is no writer, and the gradient has to look right without it.
        EXPECT_EQ(DdGetPixelWriter() != nullptr, bits < 32);
        const auto shown = Draw(screen, grey), expected = Draw(memory, grey);
        int different = 0;
        for (size_t i = 0; i < shown.size(); ++i) {
            EXPECT_EQ(shown[i] == kWhite, expected[i] == kWhite);
            different += GetDifference(shown[i], expected[i]) > (bits == 8 ? 25 : 16);
        }
        EXPECT_LT(different, kSide) << bits; // around the centre
        // A bitmap can't be deleted while it is selected into a DC, so the previous one goes back
        // first.
        SelectObject(memory, previous);
        DeleteObject(bitmap);
        DeleteDC(memory);
        ReleaseDC(nullptr, screen);
    }
    DdReleaseAll();
}

// In each square of eight by eight pixels, the mean is the colour that was meant.
TEST_F(ScreenGradients, MixColoursThatTheScreenLacks)
{
    SetDepth(8);
    DdReleaseAll();
    const HDC screen = GetDC(nullptr);
    const COLORVALUE color = ColorRGB(96, 176, 224);
    const auto shown =
        Draw(screen, {.type = GRADIENT_CONICAL, .centreX = 50, .start = color, .end = color});
    int red = 0, green = 0, blue = 0;
    for (int i = 0; i < 64; ++i) {
        // Rows 40 to 47 and columns 64 to 71: both begin at a multiple of eight, and the square
        // lies clear of the hole.
        const COLORREF pixel = shown[size_t((40 + i / 8) * kSide + 64 + i % 8)];
        red += pixel & 0xFF;
        green += pixel >> 8 & 0xFF;
        blue += pixel >> 16 & 0xFF;
    }
    EXPECT_NEAR(red / 64, 96, 16);
    EXPECT_NEAR(green / 64, 176, 16);
    EXPECT_NEAR(blue / 64, 224, 16);
    ReleaseDC(nullptr, screen);
    DdReleaseAll();
}

// The writer sets one colour apart as a key for pixels it leaves alone. A gradient in this very
// colour must still be seen.
TEST_F(ScreenGradients, ShowTheColourThatStandsForNothing)
{
    for (const int bits : {8, 16}) {
        SetDepth(bits);
        DdReleaseAll();
        const HDC screen = GetDC(nullptr);
        const COLORVALUE grey = ColorRGB(100, 80, 200);
        const auto shown =
            Draw(screen, {.type = GRADIENT_CONICAL, .start = grey, .end = grey, .stops = {}});
        for (size_t i = 0; i < 64; ++i)
            EXPECT_NE(shown[(41 + i / 8) * kSide + 70 + i % 8], kWhite) << bits;
        ReleaseDC(nullptr, screen);
    }
    SetDepth(24);
    DdReleaseAll();
    const HDC screen = GetDC(nullptr);
    const COLORVALUE key = ColorRGB(100, 80, 200);
    const GRADIENTDEF gradient{
        .type = GRADIENT_CONICAL, .start = key, .end = key, .stops = {{GreBlack, 0}, {key, 1}}};
    // Row 25, column 80 is in the box beside the hole; row 35, column 50 is in the hole.
    constexpr size_t kInside = 25 * kSide + 80, kInHole = 35 * kSide + 50;
    const auto shown = Draw(screen, gradient);
    // Each channel is 2 more than was asked for, so the pixel differs from the key and is shown.
    // With direct writing disabled below, the colour comes out exactly.
    EXPECT_EQ(shown[kInside], RGB(102, 82, 202));
    EXPECT_EQ(shown[kInHole], kWhite);
    const ValueGuard disabled(GreSettings.disableDirectXRendering, true);
    EXPECT_EQ(Draw(screen, gradient)[kInside], RGB(100, 80, 200));
    ReleaseDC(nullptr, screen);
    DdReleaseAll();
}

TEST_F(ScreenGradients, AreWrittenInRowsAndRuns)
{
    SetDepth(24);
    DdReleaseAll();
    CDdPixelWriter* const writer = DdGetPixelWriter();
    const HDC screen = GetDC(nullptr);
    PatBlt(screen, 0, 0, kSide, kSide, WHITENESS);
    ASSERT_TRUE(writer && writer->BeginBand({10, 20, 20, 30}, WindowFromDC(screen)));
    EXPECT_FALSE(writer->IsIndexed());
    writer->SetKeyAndFill(RGB(1, 2, 3));
    writer->MoveTo({12, 21});
    writer->FillRun(3, RGB(200, 0, 0));
    // Moves down but keeps the column after the run: columns 12 to 14 were filled on row 21, so
    // the next run takes 15 and 16 on row 22.
    writer->NextRow(); // behind the run
    writer->FillRun(2, RGB(0, 0, 200));
    EXPECT_TRUE(writer->EndBand({0, 0}));
    const auto at = [screen](int x, int y) { return GetPixel(screen, x, y); };
    // Inside the band but never filled, so it keeps what the screen showed.
    EXPECT_EQ(at(11, 21), kWhite);
    EXPECT_EQ(at(14, 21), RGB(200, 0, 0));
    EXPECT_EQ(at(14, 22), kWhite);
    EXPECT_EQ(at(16, 22), RGB(0, 0, 200));
    EXPECT_EQ(at(17, 22), kWhite);
    ReleaseDC(nullptr, screen);
    DdReleaseAll();

    const struct {
        int32_t code;
        const char* name;
    } errors[] = {{DDERR_GENERIC, "DDERR_GENERIC"},
                  {int32_t(0x887601C2), "DDERR_SURFACELOST"},
                  {1, "Unknown Error"}};
    for (const auto& [code, name] : errors) {
        EXPECT_EQ(DdFormatError(code, "a.cpp", 7),
                  std::string("DirectDraw Error ") + name + "\nin file a.cpp at line 7");
    }
}
