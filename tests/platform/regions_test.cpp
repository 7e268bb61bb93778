// Regions, how they combine, and what they let through as a clip.
#include "canvas.h"
#include "memory_end.h"

#include <gtest/gtest.h>

#include <climits>
#include <cstring>

namespace
{

std::string PictureOf(HRGN region, int width, int height)
{
    const Canvas canvas(width, height);
    // The region is filled in black, so a # in the picture is a pixel of the region, with one line
    // of text to a row.
    FillRgn(canvas.dc, region, HBRUSH(GetStockObject(BLACK_BRUSH)));
    return canvas.Picture();
}

TEST(Regions, Combine)
{
    // Right and bottom edges do not belong to a region: the first covers columns 0 to 3 and rows 0
    // to 2. The two share columns 2 and 3 of rows 1 and 2.
    const HRGN a = CreateRectRgn(0, 0, 4, 3), b = CreateRectRgn(2, 1, 6, 4);
    constexpr struct {
        int how, kind;
        RECT box;
        const char* picture;
    } kCases[] = {
        {RGN_AND, SIMPLEREGION, {2, 1, 4, 3}, "......\n..##..\n..##..\n......\n"},
        {RGN_OR, COMPLEXREGION, {0, 0, 6, 4}, "####..\n######\n######\n..####\n"},
        {RGN_DIFF, COMPLEXREGION, {0, 0, 4, 3}, "####..\n##....\n##....\n......\n"},
        {RGN_COPY, SIMPLEREGION, {0, 0, 4, 3}, "####..\n####..\n####..\n......\n"},
    };
    for (const auto& test : kCases) {
        // A fresh copy of the first region for each case, because it is both a source and the
        // place for the result.
        const HRGN out = CreateRectRgn(0, 0, 4, 3);
        EXPECT_EQ(CombineRgn(out, out, b, test.how), test.kind) << test.how;
        RECT box{};
        EXPECT_EQ(GetRgnBox(out, &box), test.kind);
        EXPECT_EQ(memcmp(&box, &test.box, sizeof box), 0) << test.how;
        EXPECT_EQ(PictureOf(out, 6, 4), test.picture);
        DeleteObject(out);
    }
    // The box starts with ones, so the zeros below prove that an empty region writes its box as
    // well.
    RECT box{1, 1, 1, 1};
    EXPECT_EQ(CombineRgn(a, b, b, RGN_DIFF), NULLREGION);
    EXPECT_EQ(GetRgnBox(a, &box), NULLREGION);
    EXPECT_TRUE(box.left == 0 && box.top == 0 && box.right == 0 && box.bottom == 0);
    // Copying uses the first source alone, so the second may be null. Other modes need both, as
    // the next line shows.
    EXPECT_EQ(CombineRgn(a, b, nullptr, RGN_COPY), SIMPLEREGION);
    EXPECT_EQ(CombineRgn(a, b, nullptr, RGN_AND), RGN_ERROR);
    EXPECT_EQ(CombineRgn(a, a, b, 3), RGN_ERROR);
    DeleteObject(a);
    // The first region has been deleted, so its old handle must be refused as a source.
    EXPECT_EQ(CombineRgn(b, a, b, RGN_OR), RGN_ERROR);
    DeleteObject(b);
}

TEST(Regions, OfPolygonsHoldWhatAFillPaints)
{
    // The star's lines cross, so the middle is left out by ALTERNATE and filled by WINDING.
    constexpr POINT kStar[] = {{10, 0}, {16, 19}, {0, 7}, {20, 7}, {4, 19}};
    for (const int mode : {ALTERNATE, WINDING}) {
        const Canvas canvas(21, 20);
        // A pen would paint the outline too, and those pixels are not part of the region.
        SelectObject(canvas.dc, GetStockObject(NULL_PEN));
        SelectObject(canvas.dc, GetStockObject(BLACK_BRUSH));
        SetPolyFillMode(canvas.dc, mode);
        Polygon(canvas.dc, kStar, 5);
        const HRGN region = CreatePolygonRgn(kStar, 5, mode);
        EXPECT_EQ(PictureOf(region, 21, 20), canvas.Picture());

        constexpr RECT kBox{3, 4, 12, 15};
        const HRGN box = CreateRectRgn(kBox.left, kBox.top, kBox.right, kBox.bottom);
        // Making just the part within the box must give the same as making the whole region and
        // cutting it afterwards.
        const HRGN part = CreatePolygonRgnIn(kStar, 5, mode, &kBox);
        CombineRgn(region, region, box, RGN_AND);
        EXPECT_EQ(PictureOf(part, 21, 20), PictureOf(region, 21, 20));
        for (const HRGN made : {region, box, part})
            DeleteObject(made);
    }
    // The sides are 2^32 - 1 long, which overflows 32-bit differences. The long side is the
    // diagonal through 0, 0, so each row of the picture starts one pixel further right.
    constexpr POINT kHuge[] = {{INT_MIN, INT_MIN}, {INT_MAX, INT_MIN}, {INT_MAX, INT_MAX}};
    const HRGN region = CreatePolygonRgn(kHuge, 3, ALTERNATE);
    EXPECT_EQ(PictureOf(region, 3, 3), "###\n.##\n..#\n");
    DeleteObject(region);
    EXPECT_EQ(CreatePolygonRgn(kStar, 5, 0), nullptr);
    EXPECT_EQ(CreatePolygonRgn(nullptr, 5, ALTERNATE), nullptr);
}

TEST(Regions, ClipWhatIsDrawn)
{
    const Canvas canvas(6, 4);
    SelectObject(canvas.dc, GetStockObject(BLACK_BRUSH));
    const HRGN clip = CreateRectRgn(-5, 1, 3, 9), empty = CreateRectRgn(2, 2, 2, 2);
    // An empty region lets nothing through, so the rectangle below must leave no mark in the
    // picture checked later.
    EXPECT_EQ(SelectClipRgn(canvas.dc, empty), NULLREGION);
    Rectangle(canvas.dc, 0, 0, 6, 4);
    // From here on logical x 10 is pixel 0.
    SetWindowOrgEx(canvas.dc, 10, 0, nullptr);
    RECT box;
    EXPECT_EQ(GetClipBox(canvas.dc, &box), NULLREGION);
    EXPECT_TRUE(box.left == 0 && box.right == 0) << "whatever the origin";

    // The region is taken in pixels and is not moved by the window origin.
    EXPECT_EQ(SelectClipRgn(canvas.dc, clip), SIMPLEREGION);
    // The context keeps a copy, so the clip goes on working without the region.
    DeleteObject(clip);
    EXPECT_EQ(SelectClipRgn(canvas.dc, clip), RGN_ERROR) << "a stale region is no null region";
    EXPECT_EQ(GetClipBox(canvas.dc, &box), SIMPLEREGION);
    // Clipped to the canvas, the region is columns 0 to 2 and rows 1 to 3. The box gives them in
    // logical units, so 10 is added to left and right.
    EXPECT_TRUE(box.left == 10 && box.top == 1 && box.right == 13 && box.bottom == 4);
    Rectangle(canvas.dc, 10, 0, 16, 4);
    SetWindowOrgEx(canvas.dc, 0, 0, nullptr);
    EXPECT_EQ(SelectClipRgn(canvas.dc, nullptr), SIMPLEREGION);
    EXPECT_EQ(canvas.Picture(), "......\n###...\n###...\n###...\n");

    // The corners are given in reverse and are put in order: columns 2 and 3, rows 0 to 2.
    const HRGN column = CreateRectRgn(4, 3, 2, 0);
    // The fill follows the raster operation: black pixels in the column turn white and white ones
    // black, whatever the brush.
    SetROP2(canvas.dc, R2_NOT);
    EXPECT_EQ(FillRgn(canvas.dc, column, HBRUSH(GetStockObject(BLACK_BRUSH))), 1);
    EXPECT_EQ(canvas.Picture(), "..##..\n##.#..\n##.#..\n###...\n");
    EXPECT_EQ(FillRgn(canvas.dc, column, nullptr), 0);
    DeleteObject(column);
    DeleteObject(empty);
}

#ifndef __SANITIZE_ADDRESS__
TEST(Regions, KeepTheOldClipWhereMemoryEnds)
{
    const Canvas canvas(4, 1);
    const HRGN clip = CreateRectRgn(1, 0, 3, 1), edges = CreateRectRgn(0, 0, 4, 1);
    // Taking out the middle leaves two separate pixels, a region that one rectangle cannot
    // describe.
    CombineRgn(edges, edges, clip, RGN_DIFF);
    const auto withoutMemory = [](const auto& call) {
        allocationsLeft = 0;
        const int answer = call();
        // The limit is lifted before anything is checked, since the test library needs memory of
        // its own.
        allocationsLeft = -1;
        return answer;
    };
    SelectClipRgn(canvas.dc, clip);
    EXPECT_EQ(withoutMemory([&] { return SelectClipRgn(canvas.dc, edges); }), RGN_ERROR);
    EXPECT_EQ(withoutMemory([&] { return CombineRgn(clip, edges, clip, RGN_COPY); }), RGN_ERROR);
    // The failed copy must have left its destination as it was.
    EXPECT_EQ(PictureOf(clip, 4, 1), ".##.\n");
    // This paints through the old clip, so the two middle pixels show that the failed selection
    // did not replace it.
    PatBlt(canvas.dc, 0, 0, 4, 1, BLACKNESS);
    SelectClipRgn(canvas.dc, edges);
    // Painting through the two pixels needs memory here. Without it the call must fail and paint
    // nothing, which the picture below confirms.
    EXPECT_EQ(withoutMemory([&] { return PatBlt(canvas.dc, 0, 0, 4, 1, BLACKNESS); }), 0);
    EXPECT_EQ(withoutMemory([&] { return SaveDC(canvas.dc); }), 0);
    SelectClipRgn(canvas.dc, nullptr);
    EXPECT_EQ(canvas.Picture(), ".##.\n");
    DeleteObject(clip);
    DeleteObject(edges);
}
#endif

} // namespace
