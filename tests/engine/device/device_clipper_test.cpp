// Displays and printers end lines differently. Clips of several figures, which neither of them
// knows, must not change that.
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "platform/described_device.h"

#include <gtest/gtest.h>

#include <random>

namespace
{

const CGreStartCounter engine;

constexpr int kSize = 64;

// A device context with a white surface of its own.
class CSheet
{
public:
    explicit CSheet(int32_t technology)
    {
        DEVICEDESCRIPTION device = DescribeDevice(technology, {kSize, kSize}, 96, 32);
        device.rasterCaps = 1;
        device.polygonalCaps = 2;
        dc = CreateDescribedDC(&device);
    }
    CSheet(const CSheet&) = delete;
    CSheet& operator=(const CSheet&) = delete;
    ~CSheet() { DeleteDC(dc); }

    std::vector<COLORREF> GetPixels() const
    {
        std::vector<COLORREF> pixels;
        // Pixels come row by row: index 130 is x = 2, y = 2.
        for (int i = 0; i < kSize * kSize; ++i)
            pixels.push_back(GetPixel(dc, i % kSize, i / kSize));
        return pixels;
    }

    // Owned here, hence no copies, which would delete it twice. Sheets are declared before the
    // render contexts that draw on them, so a context ends before its device context is deleted.
    HDC dc;
};

std::vector<POINT> RandomPoints(std::mt19937& random)
{
    // Two to seven points, so that a caller may read the first two without a check. Coordinates
    // run from -32 to 95 and thus reach past all four edges of the sheet.
    std::vector<POINT> points(2 + random() % 6);
    for (POINT& point : points)
        point = {int(random() % (2 * kSize)) - kSize / 2, int(random() % (2 * kSize)) - kSize / 2};
    if (random() % 2) points.push_back(POINT(points.back()));
    if (random() % 4 == 0) points.push_back(POINT(points[0]));
    return points;
}

// Two figures: no device clips to these by itself.
void ClipToTwoFigures(CRenderContext& context)
{
    const POINT figure[] = {{5, 3}, {60, 20}, {30, 30}, {50, 60}, {8, 50}};
    context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
    context.DrawPolyline(figure, true);
    context.DrawRect({20, 25, 28, 45});
    EXPECT_TRUE(context.EndPath(false));
    // Without this check the test could pass with a clip that the device made itself.
    EXPECT_NE(context.GetClipper(), nullptr);
}

} // namespace

// The clip alone is painted black first and serves as a map. Each round then draws the same
// figures on two sheets, one of them clipped: where the map is black both must agree, elsewhere
// the clipped one must still be white.
TEST(DeviceClipper, ShowsWhatTheDeviceDrawsWithoutAClip)
{
    // One generator serves both technologies, so the printer gets other figures than the display.
    std::mt19937 random(3);
    CSolidFill green(GreGreen, FILLRULE_WINDING);
    for (const int32_t technology : {DEVKIND_DISPLAY, DEVKIND_PRINTER}) {
        const CSheet mask(technology);
        CDCRenderContext all(mask.dc);
        ClipToTwoFigures(all);
        all.SetFillStyle(GreBlackFill, false);
        all.DrawRect({-9, -9, 99, 99});
        const std::vector<COLORREF> shows = mask.GetPixels();
        for (int round = 0; round < 100; ++round) {
            const std::vector<POINT> points = RandomPoints(random);
            const bool closed = round % 2;
            // Neighbouring rounds share a style, once with an open line and once with a closed
            // one: rounds 6 and 7 both take 3.
            CSolidLine blue(uint32_t(round / 2 % 5), GreBlue); // solid, and all dashes of devices
            const CSheet whole(technology), part(technology);
            CDCRenderContext unclipped(whole.dc), clipped(part.dc);
            ClipToTwoFigures(clipped);
            for (CRenderContext* context : {static_cast<CRenderContext*>(&unclipped),
                                            static_cast<CRenderContext*>(&clipped)}) {
                context->SetFillStyle(&green, false);
                context->SetLineStyle(&blue, false);
                context->DrawPolyline(points, closed);
                if (!closed) continue;
                // Every second closed round draws the arc and the ellipse without an outline, so
                // that the edge of the filling is compared as well.
                if (round % 4 == 1) context->SetLineStyle(GreNoLine, false);
                const POINT from = points[0], to = points[1];
                context->DrawArc({{10, 12, 44, 50}, from, to, true, round % 3 == 0, round % 8 < 4});
                if (!LineIsDashed(*context->line))
                    context->DrawEllipse({from.x, from.y, from.x + 15, from.y + round % 30});
            }
            const std::vector<COLORREF> expected = whole.GetPixels(), pixels = part.GetPixels();
            for (size_t i = 0; i < pixels.size(); ++i)
                ASSERT_EQ(pixels[i], shows[i] == 0 ? expected[i] : RGB(255, 255, 255))
                    << "technology " << technology << ", round " << round << ", pixel " << i % kSize
                    << ", " << i / kSize;
        }
    }
}

TEST(JoinedFigures, AreAsRoundAsSingleOnes)
{
    CSolidFill green(GreGreen), white(GreWhite);
    // The largest disc ends at 20 + 39 = 59, still on the sheet. The hole lies off the centre, 4
    // pixels from the left and 8 from the right.
    for (int32_t size = 3; size < 40; ++size) {
        const RECT hole{12, 12, 12 + size, 12 + size}, disc{8, 8, 20 + size, 20 + size};
        const CSheet joined(DEVKIND_DISPLAY), single(DEVKIND_DISPLAY);
        CDCRenderContext path(joined.dc), circles(single.dc);
        for (CRenderContext* context : {&path, &circles}) {
            context->SetFillStyle(&green, false);
            context->SetLineStyle(GreNoLine, false);
        }
        path.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, false);
        path.DrawEllipse(disc);
        path.DrawEllipse(hole);
        path.EndPath(false);
        circles.DrawEllipse(disc);
        // White is the colour of the untouched sheet, so a hole painted over looks like one left
        // open.
        circles.SetFillStyle(&white, false);
        circles.DrawEllipse(hole);
        EXPECT_EQ(joined.GetPixels(), single.GetPixels()) << size;
    }
}

// What lies below shows between the dashes.
TEST(DeviceClipper, ShowsTheSameFromFrontToBack)
{
    CSolidFill green(GreGreen), red(GreRed);
    CSolidLine dotted(PS_DOT, GreBlue);
    const auto draw = [&](CRenderContext& context, CFillStyle& fill, POINT at) {
        context.SetFillStyle(&fill, false);
        context.SetLineStyle(&dotted, false);
        const POINT figure[] = {at, {at.x + 30, at.y + 7}, {at.x + 12, at.y + 35}};
        context.DrawPolyline(figure, true);
    };
    const CSheet backFirst(DEVKIND_DISPLAY), frontFirst(DEVKIND_DISPLAY);
    CDCRenderContext usual(backFirst.dc), hiding(frontFirst.dc);
    draw(usual, green, {5, 5});
    draw(usual, red, {20, 10});
    // From here on what is drawn first stays in front, so the second figure must spare both the
    // filling and the dashes of the first.
    hiding.BeginSoftwareClip();
    draw(hiding, red, {20, 10});
    draw(hiding, green, {5, 5});
    EXPECT_EQ(frontFirst.GetPixels(), backFirst.GetPixels());
}
