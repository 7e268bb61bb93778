// Whoever clips, the device or the software: the picture inside the clip is the same.
#include "colour/engine_settings.h"
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "engine/value_guard.h"
#include "geometry/shapes/shape_record.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <utility>

namespace
{

// The same drawing calls go to two memory contexts of equal size, one clipped by the device and
// the other by the engine's own clipper, and their pixels are compared as text. The fixture sets
// both clips before a test starts, and each test then draws in both and compares. Red stands for
// fills and green for lines, on black, so a picture also tells which of the two won a pixel. Most
// tests go through the contexts on both sides; the one for lines and outlined fills draws its
// reference with plain GDI calls.
const CGreStartCounter engine;
constexpr int kSize = 60;
constexpr RECT kClip{10, 12, 44, 47}; // its right and bottom show; those of regions don't

class SameWhoeverClips : public testing::Test
{
protected:
    SameWhoeverClips()
    {
        // Regions leave out their right and bottom, so the reference gets one more on both sides:
        // columns 10 to 44 and rows 12 to 47 show in either context.
        ClipTo(reference, {kClip.left, kClip.top, kClip.right + 1, kClip.bottom + 1});
        // Has to stand between the two clips: the setting is read while a clip is made, and the
        // reference must already have its region. The checks below confirm that each context took
        // its own way.
        const ValueGuard forced(GreSettings.forceSoftwareClipping, true);
        ClipTo(clipped, kClip);
        EXPECT_NE(clipped.GetClipper(), nullptr);
        EXPECT_EQ(reference.GetClipper(), nullptr);
        for (CDCRenderContext* context : {&clipped, &reference}) {
            context->SetFillStyle(&red, false);
            context->SetLineStyle(&green, false);
        }
    }

    static void ClipTo(CRenderContext& context, const RECT& box)
    {
        context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
        context.DrawRect(box);
        EXPECT_TRUE(context.EndPath(false));
    }
    static std::string GetPicture(const CDCRenderContext& context)
    {
        std::string picture;
        for (int y = 0; y < kSize; ++y) {
            for (int x = 0; x < kSize; ++x) {
                // Outside its region the reference answers CLR_INVALID, while the other context
                // still has its black background there. Both become a dot, so anything the
                // software lets through outside the clip shows as a difference.
                const COLORREF color = GetPixel(context.GetDC(), x, y);
                picture += color == 0 || color == CLR_INVALID ? '.' // regions hide what they clip
                           : color == RGB(255, 0, 0)          ? 'r'
                                                              : 'g';
            }
            picture += '\n';
        }
        return picture;
    }
    std::vector<POINT> GetPoints(size_t count)
    {
        std::vector<POINT> points(count);
        // From -10 to 69 on a canvas of 0 to 59, so figures stick out of the canvas as well as of
        // the clip.
        for (POINT& point : points)
            point = {int(random() % 80) - 10, int(random() % 80) - 10};
        return points;
    }

    // Must stay ahead of the two contexts made from it, as members are built in the order of their
    // declaration.
    CDCRenderContext screen{"display", nullptr, nullptr, nullptr};
    CMemoryRenderContext clipped{screen, kSize, kSize}, reference{screen, kSize, kSize};
    CSolidFill red{GreRed};
    CSolidLine green{0, GreGreen};
    // Starts from its default seed for each test, so the same figures come up in every run.
    std::mt19937 random;
};

} // namespace

TEST_F(SameWhoeverClips, LinesAndOutlinedFills)
{
    const HDC dc = reference.GetDC();
    const LOGPEN thin{PS_SOLID, {0, 0}, RGB(0, 255, 0)};
    const HPEN pen = CreatePenIndirect(&thin);
    const HBRUSH brush = CreateSolidBrush(RGB(255, 0, 0));
    for (int i = 0; i < 300; ++i) {
        SCOPED_TRACE(i);
        std::vector<POINT> points = GetPoints(2 + random() % 5);
        // Two points can't make an area, so those stay open even when their turn is to be closed.
        const bool closed = i % 2 && points.size() > 2;
        clipped.FillRect({0, 0, kSize, kSize}, GreBlackFill);
        reference.FillRect({0, 0, kSize, kSize}, GreBlackFill);

        clipped.DrawPolyline(points, closed);
        // A copy, not a reference: push_back may move the points while its argument still needs
        // them.
        const POINT last = points.back(); // the context leaves out the end of an open line
        // Polyline doesn't paint its final point. A line ending at (7, 5) goes on to (8, 5), so
        // that (7, 5) is painted and only the added point is missing.
        if (!closed) points.push_back({last.x + 1, last.y});
        // Pen and brush are selected behind the context's back, so they are taken out again before
        // it draws next. This also leaves them free to be deleted at the end.
        SaveDC(dc);
        SelectObject(dc, pen);
        SelectObject(dc, brush);
        (closed ? Polygon : Polyline)(dc, points.data(), int(points.size()));
        RestoreDC(dc, -1);
        ASSERT_EQ(GetPicture(clipped), GetPicture(reference));
    }
    DeleteObject(pen);
    DeleteObject(brush);
}

// Letters and wide lines are such fills: a pixel more on each side makes them bold.
TEST_F(SameWhoeverClips, FillsWithoutOutline)
{
    CStrokedLine wide;
    wide.SetFill(red);
    wide.penSize = {3, 3};
    for (int i = 0; i < 300; ++i) {
        SCOPED_TRACE(i);
        const std::vector<POINT> points = GetPoints(3 + random() % 5);
        for (CDCRenderContext* context : {&clipped, &reference}) {
            context->FillRect({0, 0, kSize, kSize}, GreBlackFill);
            // Two figures in three are closed red areas without a line. The third is an open line
            // three wide whose stroke is filled red, so nothing green can turn up in this test.
            context->SetFillStyle(i % 3 ? &red : static_cast<CFillStyle*>(GreNoFill), false);
            context->SetLineStyle(i % 3 ? GreNoLine : static_cast<CLineStyle*>(&wide), false);
            context->DrawPolyline(points, i % 3);
        }
        ASSERT_EQ(GetPicture(clipped), GetPicture(reference));
    }
}

// The clip cuts some of them and leaves others whole.
TEST_F(SameWhoeverClips, BoxesAndRoundFigures)
{
    // Only the second ellipse lies wholly within the clip; the others cross at least one of its
    // sides.
    SHAPEREC figures[] = {ShapeInitBox(SHAPE_ELLIPSE, {0, 3, 37, 58}),
                          ShapeInitBox(SHAPE_ELLIPSE, {14, 16, 33, 41}),
                          ShapeInitBox(SHAPE_ROUNDRECT, {20, 20, 59, 59}),
                          ShapeInitBox(SHAPE_RECT, {5, 20, 30, 30}),
                          ShapeInitBox(SHAPE_RECT, {5, 20, 58, 20}), // thinner than a pixel
                          ShapeInitBox(SHAPE_RECT, {20, 5, 20, 58})};
    figures[2].corner = {17, 23};
    CLineStyle* const lines[] = {GreNoLine, &green};
    for (const SHAPEREC& figure : figures) {
        for (CLineStyle* const line : lines) {
            for (CDCRenderContext* context : {&clipped, &reference}) {
                context->FillRect({0, 0, kSize, kSize}, GreBlackFill);
                context->SetLineStyle(line, false);
                context->DrawShapes(SHAPELIST{{figure}});
            }
            EXPECT_EQ(GetPicture(clipped), GetPicture(reference));
        }
    }
}

// Open lines stay open beside closed figures.
TEST_F(SameWhoeverClips, FiguresOfAllKindsTogether)
{
    SHAPELIST mixed;
    for (const bool closed : {false, true, true}) {
        mixed.shapes.push_back(ShapeInitPoints(SHAPE_POLYLINE, GetPoints(4), closed));
        // The background isn't cleared between rounds: the list grows from one figure to three and
        // is drawn over the earlier picture, which was the same in both contexts.
        clipped.DrawShapes(std::as_const(mixed));
        reference.DrawShapes(std::as_const(mixed));
        EXPECT_EQ(GetPicture(clipped), GetPicture(reference));
    }
}

// They stand where they do on the whole line, which begins outside, turns and may go backwards.
TEST_F(SameWhoeverClips, Dashes)
{
    std::vector<POINT> box = {{3, 15}, {40, 15}, {40, 50}, {21, 50},
                              {21, 5}, {14, 5},  {14, 40}, {3, 40}};
    for (const uint32_t pattern : {2, 9, 43}) { // known to the device, and painted by the line
        CSolidLine dashed(pattern, GreGreen);
        for (const bool closed : {false, true}) {
            // Turned round twice for each pattern, so the open line always runs backwards from (3,
            // 40) and the closed one forwards from (3, 15).
            std::ranges::reverse(box);
            for (CDCRenderContext* context : {&clipped, &reference}) {
                context->FillRect({0, 0, kSize, kSize}, GreBlackFill);
                context->SetFillStyle(GreNoFill, false);
                context->SetLineStyle(&dashed, false);
                context->DrawPolyline(box, closed);
            }
            EXPECT_EQ(GetPicture(clipped), GetPicture(reference)) << pattern << closed;
        }
        // Drawn over the last picture without clearing, as both contexts hold the same one by now.
        clipped.DrawRect({2, 7, 43, 45});
        reference.DrawRect({2, 7, 43, 45});
        EXPECT_EQ(GetPicture(clipped), GetPicture(reference)) << pattern;
    }
}

// Lines of the line's own dashes may lie a pixel beside the clipped ones.
TEST_F(SameWhoeverClips, DashesOfSlantedLines)
{
    CSolidLine dashed(9, GreGreen);
    const POINT lines[][2] = {
        {{-10, 15}, {70, 40}}, {{70, 40}, {-10, 15}}, {{15, -10}, {40, 70}}, {{40, 70}, {15, -10}}};
    for (const auto& line : lines) {
        std::string dashes[2]; // along the longer axis
        for (CDCRenderContext* context : {&clipped, &reference}) {
            context->FillRect({0, 0, kSize, kSize}, GreBlackFill);
            context->SetLineStyle(&dashed, false);
            context->DrawPolyline(line, false);
            const std::string picture = GetPicture(*context);
            // The first two lines are 80 wide and 25 high, so they are read column by column; the
            // other two are steep and read row by row.
            const bool isFlat = std::abs(line[1].x - line[0].x) > std::abs(line[1].y - line[0].y);
            for (size_t i = 0; i < kSize; ++i) {
                bool isPainted = false;
                // One green pixel anywhere across the line is enough. A dash lying a row lower
                // gives the same string, but one that begins a column later doesn't.
                for (size_t j = 0; j < kSize; ++j)
                    isPainted |= picture[isFlat ? j * (kSize + 1) + i : i * (kSize + 1) + j] == 'g';
                // The reference fills entry 0 and the clipped context entry 1.
                dashes[context == &clipped] += isPainted ? 'g' : '.';
            }
        }
        EXPECT_EQ(dashes[0], dashes[1]);
    }
}

TEST_F(SameWhoeverClips, Images)
{
    CMemoryRenderContext source(screen, 20, 20);
    // A pixel more on all sides, so that no edge of the source stays black whichever sides the
    // fill leaves out.
    source.FillRect({-1, -1, 21, 21}, &red);
    // The first box crosses the clip's upper left corner, the second lies inside it and the third
    // crosses the lower right one.
    for (const RECT& box : {RECT{0, 0, 20, 20}, RECT{15, 20, 30, 33}, RECT{40, 40, 59, 50}}) {
        const PIXELBOX pixels = GeoPixelsUnder(box);
        for (int operation = 0; operation < 4; ++operation) {
            for (CDCRenderContext* context : {&clipped, &reference}) {
                context->FillRect({0, 0, kSize, kSize}, GreBlackFill);
                if (operation == 0) GreBlitFromContext(*context, box, SRCCOPY, &source, nullptr);
                if (operation == 1)
                    GreStretchBlitFromContext(*context, pixels, SRCCOPY, source, {0, 0, 9, 9});
                if (operation == 2) GrePatBlt(*context, pixels, PATCOPY);
                // For the first two boxes this pixel, at (20, 20) and (30, 33), is inside the
                // clip; for the third, at (59, 50), it must not appear.
                if (operation == 3) GreFillPixel(*context, {box.right, box.bottom}, GreGreen);
            }
            EXPECT_EQ(GetPicture(clipped), GetPicture(reference)) << operation;
        }
    }
}
