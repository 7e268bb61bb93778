// Blits: which pixel lands where, in which colour, through which operation.
#include "canvas.h"
#include "described_device.h"

#include <gtest/gtest.h>

#include <climits>
#include <random>
#include <vector>

namespace
{

constexpr COLORREF kWhite = RGB(255, 255, 255), kBlack = 0;

// Paints letters of Canvas::Picture back.
void Draw(HDC dc, const std::vector<std::string>& rows)
{
    for (size_t y = 0; y < rows.size(); ++y) {
        for (size_t x = 0; x < rows[y].size(); ++x) {
            // Tries the eight colours whose channels are 0 or 255, with bit 0 for red, bit 1 for
            // green and bit 2 for blue: 'y' is met at bits = 3. A letter that LetterOf gives for
            // none of them leaves its pixel as it was, and so does a row that is short or empty.
            for (int bits = 0; bits < 8; ++bits) {
                const COLORREF color =
                    RGB(bits & 1 ? 255 : 0, bits & 2 ? 255 : 0, bits & 4 ? 255 : 0);
                if (LetterOf(color) == rows[y][x]) SetPixel(dc, int(x), int(y), color);
            }
        }
    }
}

struct Bytes24 { // two rows of two pixels
    BITMAPINFO info{{sizeof(BITMAPINFOHEADER), 2, 2, 1, 24, BI_RGB, 0, 0, 0, 0, 0}, {}};
    // A row of two pixels takes 2 * 3 = 6 bytes and is padded to a multiple of four, so to 8; two
    // rows make 16.
    uint8_t rows[16] = {};
};

// For BS_PATTERN the hatch field of the record carries the bitmap's handle. The brush does not
// take over the bitmap: the caller deletes both.
HBRUSH PatternBrush(HBITMAP bitmap)
{
    const LOGBRUSH brush{BS_PATTERN, 0, HandleValue(bitmap)};
    return CreateBrushIndirect(&brush);
}

// A target pixel takes the source pixel under its middle. With 3 pixels stretched to 5, the
// middles fall at 0.3, 0.9, 1.5, 2.1 and 2.7, which gives "rrgbb"; with 5 shrunk to 3 they fall at
// 0.83, 2.5 and 4.17, which gives "rbm". A negative width runs leftwards from x, so one mirrors
// the picture and two cancel out. Where the sample lies outside the source, the target stays
// white, and a source without width still counts as success.
TEST(Blit, StretchTakesOneSampleForEachPixel)
{
    constexpr struct {
        int x, width, sourceX, sourceWidth;
        const char* result;
    } kCases[] = {
        {0, 5, 0, 3, "rrgbb..."},   {0, 3, 0, 5, "rbm....."}, {5, -5, 0, 3, "bbgrr..."},
        {5, -5, 3, -3, "rrgbb..."}, {2, 5, 0, 5, "..rgbcm."}, {7, -5, 0, 5, "..mcbgr."},
        {1, 4, -2, 4, "...rg..."},  {1, 4, 3, 4, ".cm....."}, {6, -4, 3, 4, "....mc.."},
        {-3, 6, 0, 3, "gbb....."},  {0, 8, 0, 0, "........"}, {-1000000, 2000000, 0, 2, "gggggggg"},
    };
    for (const auto& test : kCases) {
        Canvas source(5, 1), target(8, 1);
        Draw(source.dc, {"rgbcm"});
        EXPECT_EQ(StretchBlt(target.dc, test.x, 0, test.width, 1, source.dc, test.sourceX, 0,
                             test.sourceWidth, 1, SRCCOPY),
                  1);
        EXPECT_EQ(target.Picture(), std::string(test.result) + "\n")
            << test.x << " " << test.width << " from " << test.sourceX << " " << test.sourceWidth;
    }
}

// Pixel i of pattern, source and target hold the bits of i: then the result spells the code.
TEST(Blit, TernaryOperationsFollowTheirTable)
{
    // The highest bit is the leftmost pixel, so 0x0F sets pixels 4 to 7, which are those with bit
    // 2 in their number. Rows of such a bitmap are padded to 16 bits, and the closing zero of the
    // string supplies the second byte.
    const HBITMAP patternBits = CreateBitmap(8, 1, 1, 1, "\x0F");
    const HBRUSH pattern = PatternBrush(patternBits);
    for (const uint32_t depth : {1u, 8u, 24u, 32u}) {
        Canvas source(8, 1, depth), target(8, 1, depth);
        Draw(source.dc, {"##..##.."});
        SelectObject(target.dc, pattern);
        for (uint32_t code = 0; code < 256; ++code) {
            // The target is an operand too and was overwritten by the previous code, so it has to
            // be painted anew each time.
            Draw(target.dc, {"#.#.#.#."});
            // The table of an operation stands in bits 16 to 23 of its code. SRCCOPY has 0xCC
            // there, binary 11001100: pixels 2, 3, 6 and 7 turn white, just those where the source
            // is white.
            ASSERT_EQ(BitBlt(target.dc, 0, 0, 8, 1, source.dc, 0, 0, code << 16), 1);
            uint32_t result = 0;
            for (int i = 0; i < 8; ++i) {
                result |= (GetPixel(target.dc, i, 0) == kWhite) << i;
            }
            ASSERT_EQ(result, code) << "at " << depth << " bits";
        }
        // GDI does not delete a brush that is selected, so a stock brush takes its place before
        // the pattern is deleted at the end.
        SelectObject(target.dc, GetStockObject(WHITE_BRUSH));
    }
    EXPECT_TRUE(DeleteObject(pattern) && DeleteObject(patternBits));
}

// A block of three by three moved by one pixel overlaps itself, so the order of copying matters.
// Going from left to right while moving right would read pixels already written and turn "rgb"
// into "rrr".
TEST(Blit, OverlappingAreasCopyCorrectly)
{
    for (const POINT by : {POINT{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {-1, -1}, {1, -1}}) {
        Canvas canvas(7, 7);
        // The two empty rows draw nothing, which puts the block at (2, 2). The moved block then
        // lies between 1 and 5 on both axes, inside the canvas.
        Draw(canvas.dc, {"", "", "..rgb", "..cmy", "..#rb"});
        BitBlt(canvas.dc, 2 + by.x, 2 + by.y, 3, 3, canvas.dc, 2, 2, SRCCOPY);
        // Cuts out the moved block alone, because the rest of the canvas still shows parts of the
        // old one.
        Canvas part(3, 3);
        BitBlt(part.dc, 0, 0, 3, 3, canvas.dc, 2 + by.x, 2 + by.y, SRCCOPY);
        EXPECT_EQ(part.Picture(), "rgb\ncmy\n#rb\n") << by.x << " " << by.y;
    }
}

// Every place within a byte, on both sides, at every depth; white frames must stay white.
TEST(Blit, CopiesAnyStretchOfARow)
{
    const std::string colors = "#.#..##...#.###.#..#";
    for (const uint32_t depth : {1u, 4u, 8u, 16u, 24u, 32u}) {
        Canvas source(20, 1, depth), target(20, 1, depth);
        Draw(source.dc, {colors});
        // The starts 0 to 8 pass through a whole byte of one-bit pixels and into the next. The
        // longest copy ends at 8 + 11 = 19, within the 20 columns.
        for (int from = 0; from < 9; ++from) {
            for (int to = 0; to < 9; ++to) {
                for (const int count : {1, 2, 7, 11}) {
                    // Without fresh white, pixels left by the previous copy could hide a stray
                    // write or a missing one.
                    PatBlt(target.dc, 0, 0, 20, 1, WHITENESS);
                    BitBlt(target.dc, to, 0, count, 1, source.dc, from, 0, SRCCOPY);
                    std::string expected(20, '.');
                    expected.replace(size_t(to), size_t(count), colors, size_t(from),
                                     size_t(count));
                    ASSERT_EQ(target.Picture(), expected + "\n")
                        << depth << " bits, " << count << " from " << from << " to " << to;
                }
            }
        }
    }
}

// The eight colours of the letters must survive at each of these depths. One bit is left out
// because it has room for two colours only.
TEST(Blit, ColorsTravelBetweenDepths)
{
    for (const uint32_t from : {4u, 8u, 16u, 24u, 32u}) {
        for (const uint32_t to : {4u, 8u, 16u, 24u, 32u}) {
            Canvas source(8, 1, from), target(8, 1, to);
            Draw(source.dc, {"#rgbcmy."});
            BitBlt(target.dc, 0, 0, 8, 1, source.dc, 0, 0, SRCCOPY);
            EXPECT_EQ(target.Picture(), "#rgbcmy.\n") << from << " to " << to;
        }
    }
}

TEST(Blit, OneBitBitmapsTakeTheColorsOfTheirTarget)
{
    Canvas mask(4, 1, 1), color(4, 1), back(4, 1, 1);
    Draw(mask.dc, {"#..#"});
    SetTextColor(color.dc, RGB(255, 0, 0));
    SetBkColor(color.dc, RGB(0, 0, 255));
    // A 0 in the mask takes the target's text colour and a 1 its background colour, so "#..#"
    // becomes red, blue, blue, red.
    BitBlt(color.dc, 0, 0, 4, 1, mask.dc, 0, 0, SRCCOPY);
    EXPECT_EQ(color.Picture(), "rbbr\n");
    // The other way, what equals the source's background colour becomes 1.
    BitBlt(back.dc, 0, 0, 4, 1, color.dc, 0, 0, SRCCOPY);
    EXPECT_EQ(back.Picture(), "#..#\n");
    Canvas shallow(4, 1, 16);
    // Sixteen bits cannot hold this colour exactly, so the stored pixel differs from it. The
    // background colour has to be brought to the same depth before the two are compared, or pixel
    // 2 would not become 1.
    SetBkColor(shallow.dc, RGB(13, 57, 200));
    SetPixel(shallow.dc, 2, 0, RGB(13, 57, 200));
    BitBlt(back.dc, 0, 0, 4, 1, shallow.dc, 0, 0, SRCCOPY);
    EXPECT_EQ(back.Picture(), "##.#\n");
    // Drawing colours count as light or dark.
    SetPixel(back.dc, 0, 0, RGB(0, 217, 0));
    // The limit lies between the two greens: 217 turns pixel 0 white and 216 turns pixel 2 black,
    // which makes ".###" out of "##.#".
    SetPixel(back.dc, 2, 0, RGB(0, 216, 0));
    EXPECT_EQ(back.Picture(), ".###\n");
}

TEST(Blit, HatchesAndPatternsLieOnTheSurface)
{
    constexpr struct {
        uint32_t hatch;
        const char* picture;
    } kHatches[] = {
        {0, "........\n........\n........\n........\n########\n........\n"},
        {1, "....#...\n....#...\n....#...\n....#...\n....#...\n....#...\n"},
        {2, "....#...\n.....#..\n......#.\n.......#\n#.......\n.#......\n"},
        {3, "....#...\n...#....\n..#.....\n.#......\n#.......\n.......#\n"},
        {4, "....#...\n....#...\n....#...\n....#...\n########\n....#...\n"},
        {5, "....#...\n...#.#..\n..#...#.\n.#.....#\n#.......\n.#.....#\n"},
    };
    for (const auto& test : kHatches) {
        Canvas canvas(8, 6);
        const LOGBRUSH record{BS_HATCHED, kBlack, test.hatch};
        const HBRUSH brush = CreateBrushIndirect(&record);
        // The canvas is filled in two parts that meet at column 3. The lines run on across the
        // seam only if the pattern is counted from the surface and not from the corner of each
        // rectangle.
        const RECT left{0, 0, 3, 6}, right{3, 0, 8, 6};
        FillRect(canvas.dc, &left, brush);
        FillRect(canvas.dc, &right, brush);
        EXPECT_EQ(canvas.Picture(), test.picture) << "hatch " << test.hatch;
        DeleteObject(brush);
    }

    Canvas canvas(7, 3), tile(3, 2);
    Draw(tile.dc, {"rgb", "cmy"});
    const HBRUSH brush = PatternBrush(tile.bitmap);
    PatBlt(tile.dc, 0, 0, 3, 2, BLACKNESS); // the brush has its own copy
    // The tile's corner goes to (4, 1) and repeats in both directions. Pixel (1, 0) lies three
    // columns left of it and one row above, so it shows column 0 of the second tile row, 'c'.
    // Remainders of negative distances must therefore be brought back into the tile.
    SetBrushOrgEx(canvas.dc, 4, 1, nullptr);
    const RECT box{1, 0, 7, 3};
    FillRect(canvas.dc, &box, brush);
    EXPECT_EQ(canvas.Picture(), ".cmycmy\n.rgbrgb\n.cmycmy\n");
    DeleteObject(brush);
}

// On finer devices all patterns would look grey. A chequer is meant to.
TEST(Blit, DotsOfBrushesAreAsLargeAsOnAUsualScreen)
{
    constexpr int kSide = 16, kFiner = 3;
    const DEVICEDESCRIPTION description =
        DescribeDevice(DT_RASPRINTER, {kFiner * kSide, kFiner * kSide}, 300, 24);
    const HDC printer = CreateDescribedDC(&description);
    const Canvas tile(11, 2), chequer(2, 2);
    Draw(tile.dc, {"rgbrgrgrrbg", "cmycyymcmyc"});
    Draw(chequer.dc, {"rb", "br"});
    const LOGBRUSH hatch{BS_HATCHED, kBlack, 5};
    const struct {
        HBRUSH brush;
        // How many printer pixels make up one pixel of the brush along each axis.
        int dot;
    } cases[] = {{CreateBrushIndirect(&hatch), kFiner},
                 {PatternBrush(tile.bitmap), kFiner},
                 {PatternBrush(chequer.bitmap), 1}};
    for (const auto& [brush, dot] : cases) {
        const Canvas screen(kFiner * kSide, kFiner * kSide);
        for (const HDC dc : {screen.dc, printer}) {
            const RECT all{0, 0, kFiner * kSide, kFiner * kSide};
            FillRect(dc, &all, brush);
        }
        for (int y = 0; y < kFiner * kSide; ++y) {
            // With a dot of 3, printer pixel (7, 4) must equal screen pixel (2, 1). The chequer
            // has a dot of 1 and is compared pixel by pixel.
            for (int x = 0; x < kFiner * kSide; ++x)
                ASSERT_EQ(GetPixel(printer, x, y), GetPixel(screen.dc, x / dot, y / dot)) << dot;
        }
        DeleteObject(brush);
    }
    DeleteDC(printer);
}

TEST(Blit, TransparentHatchesLeaveTheirGaps)
{
    Canvas canvas(8, 2);
    PatBlt(canvas.dc, 0, 0, 4, 2, BLACKNESS);
    const LOGBRUSH record{BS_HATCHED, RGB(255, 0, 0), 2};
    const HBRUSH brush = CreateBrushIndirect(&record);
    SelectObject(canvas.dc, brush);
    SetBkColor(canvas.dc, RGB(0, 0, 255));
    SetBkMode(canvas.dc, TRANSPARENT);
    // Starting at the lower right corner with negative sizes covers the whole canvas. In
    // transparent mode only the hatch line is painted, at column 4 and then column 5, and the
    // black half keeps its colour.
    PatBlt(canvas.dc, 8, 2, -8, -2, PATCOPY);
    EXPECT_EQ(canvas.Picture(), "####r...\n####.r..\n");
    SetBkMode(canvas.dc, OPAQUE);
    // In opaque mode the gaps take part with the blue background. Black with blue gives blue,
    // white with blue gives yellow, and at column 5 red on red gives black.
    PatBlt(canvas.dc, 0, 1, 8, 1, PATINVERT);
    EXPECT_EQ(canvas.Picture(), "####r...\nbbbby#yy\n");
    SelectObject(canvas.dc, GetStockObject(NULL_BRUSH));
    // The null brush makes PATCOPY succeed without painting. DSTINVERT needs no brush and works
    // all the same.
    EXPECT_EQ(PatBlt(canvas.dc, 0, 0, 8, 2, PATCOPY), 1);
    PatBlt(canvas.dc, 0, 0, 8, 1, DSTINVERT);
    EXPECT_EQ(canvas.Picture(), "....c###\nbbbby#yy\n");
    DeleteObject(brush);
}

TEST(Blit, ClearsImagesInTheColoursOfTheirTable)
{
    struct {
        BITMAPINFOHEADER header{sizeof(BITMAPINFOHEADER), 1, 1, 1, 8, BI_RGB, 0, 0, 0, 0, 0};
        // The entries are ordered blue, green, red, so index 0 is red and index 1 white. Clearing
        // must look for the colour in the table: filling the bytes with 0xFF would give black
        // here, and filling them with 0 would give red.
        RGBQUAD colors[256] = {{0, 0, 255, 0}, {255, 255, 255, 0}}; // the rest is black
    } info;
    void* bits = nullptr;
    const Canvas canvas(1, 1);
    const HBITMAP image = CreateDIBSection(canvas.dc, reinterpret_cast<const BITMAPINFO*>(&info),
                                           DIB_RGB_COLORS, &bits, nullptr, 0);
    SelectObject(canvas.dc, image);
    PatBlt(canvas.dc, 0, 0, 1, 1, WHITENESS);
    EXPECT_EQ(GetPixel(canvas.dc, 0, 0), kWhite);
    PatBlt(canvas.dc, 0, 0, 1, 1, BLACKNESS);
    EXPECT_EQ(GetPixel(canvas.dc, 0, 0), kBlack);
    // The image has to leave the context before it can be deleted, and the canvas gets its own
    // bitmap back.
    SelectObject(canvas.dc, canvas.bitmap);
    DeleteObject(image);
}

TEST(Blit, PaintsOnlyWithinTheClip)
{
    Canvas source(6, 3), target(6, 3);
    Draw(source.dc, {"rrrrrr", "gggggg", "bbbbbb"});
    // Right and bottom edges are exclusive: the clip is columns 0 and 1 of rows 0 and 1, together
    // with columns 3 and 4 of rows 1 and 2.
    const HRGN clip = CreateRectRgn(0, 0, 2, 2), other = CreateRectRgn(3, 1, 5, 3);
    CombineRgn(clip, clip, other, RGN_OR);
    SelectClipRgn(target.dc, clip);
    BitBlt(target.dc, 0, 0, 6, 3, source.dc, 0, 0, SRCCOPY);
    // GetPixel answers CLR_INVALID outside the clip, which would show as '?', so the clip is
    // lifted before the picture is read. The context works with a copy of the region, which is why
    // the same handle can be selected again below.
    SelectClipRgn(target.dc, nullptr);
    EXPECT_EQ(target.Picture(), "rr....\ngg.gg.\n...bb.\n");
    SelectClipRgn(target.dc, clip);
    // A source that starts at row 3 with height -3 is read upside down. The top row combines red
    // with blue into magenta, and the middle one green with itself into black.
    StretchBlt(target.dc, 0, 0, 6, 3, source.dc, 0, 3, 6, -3, SRCINVERT);
    SelectClipRgn(target.dc, nullptr);
    EXPECT_EQ(target.Picture(), "mm....\n##.##.\n...mm.\n");
    DeleteObject(clip);
    DeleteObject(other);
}

TEST(Blit, ScrollingTellsWhatItLaidBare)
{
    Canvas canvas(5, 3);
    Draw(canvas.dc, {"rgbcm", "gbcmy", "bcmyr"});
    const HRGN bare = CreateRectRgn(0, 0, 0, 0);
    const RECT scroll{0, 0, 4, 3};
    RECT box{};
    // Columns 0 to 3 move right and down by one, and what leaves the rectangle is dropped. Column
    // 4 stays, and so do the old pixels in row 0 and column 0, which are reported as laid bare.
    EXPECT_EQ(ScrollDC(canvas.dc, 1, 1, &scroll, nullptr, bare, &box), 1);
    EXPECT_EQ(canvas.Picture(), "rgbcm\ngrgby\nbgbcr\n");
    EXPECT_TRUE(box.left == 0 && box.top == 0 && box.right == 4 && box.bottom == 3);
    // The box around the bare strip is the whole rectangle, so the region has to be looked at as
    // well: it must share nothing with the part that received pixels.
    const HRGN corner = CreateRectRgn(1, 1, 4, 3);
    EXPECT_EQ(CombineRgn(corner, corner, bare, RGN_AND), NULLREGION);
    DeleteObject(bare);
    DeleteObject(corner);
}

// Drawings bring any number: nothing may overflow or touch a pixel outside.
TEST(Blit, TakesAnyCoordinates)
{
    constexpr int kNumbers[] = {INT_MIN, INT_MIN + 1, -(1 << 30), -9,      -1,          0,
                                1,       3,           8,          1 << 30, INT_MAX - 1, INT_MAX};
    // A fixed seed gives the same rounds in every run. No result is checked here; the rounds have
    // to come to their end.
    std::mt19937 random(3);
    const auto any = [&] { return kNumbers[random() % std::size(kNumbers)]; };
    const Bytes24 dib;
    Canvas source(9, 7, 8), target(8, 8);
    for (int round = 0; round < 20000; ++round) {
        // The extents set below count only in the anisotropic mode, so even rounds scale by them
        // and odd ones do not.
        SetMapMode(target.dc, round % 2 ? MM_TEXT : MM_ANISOTROPIC);
        SetWindowExtEx(target.dc, any(), any(), nullptr);
        SetViewportExtEx(target.dc, any(), any(), nullptr);
        SetWindowOrgEx(target.dc, any(), any(), nullptr);
        SetViewportOrgEx(source.dc, any(), any(), nullptr);
        SetBrushOrgEx(target.dc, any(), any(), nullptr);
        // Every third round copies the target onto itself, which adds overlapping areas to the
        // extreme numbers.
        const HDC from = round % 3 ? source.dc : target.dc;
        const uint32_t operation = random() % 256 << 16;
        StretchBlt(target.dc, any(), any(), any(), any(), from, any(), any(), any(), any(),
                   round % 5 ? operation : SRCCOPY);
        StretchDIBits(target.dc, any(), any(), any(), any(), any(), any(), any(), any(), dib.rows,
                      &dib.info, DIB_RGB_COLORS, SRCCOPY);
        const RECT box{any(), any(), any(), any()}, clip{any(), any(), any(), any()};
        InvertRect(target.dc, &box);
        ScrollDC(target.dc, any(), any(), &box, &clip, nullptr, nullptr);
    }
}

TEST(Blit, FailsWithoutASource)
{
    Canvas canvas(2, 1);
    // Deleting the context at once leaves a handle that no longer names anything, a different case
    // from a null handle.
    const HDC gone = CreateCompatibleDC(nullptr);
    DeleteDC(gone);
    const RECT box{0, 0, 2, 1};
    EXPECT_EQ(BitBlt(canvas.dc, 0, 0, 2, 1, nullptr, 0, 0, SRCCOPY), 0);
    EXPECT_EQ(BitBlt(canvas.dc, 0, 0, 2, 1, gone, 0, 0, SRCCOPY), 0);
    EXPECT_EQ(BitBlt(gone, 0, 0, 2, 1, canvas.dc, 0, 0, SRCCOPY), 0);
    EXPECT_EQ(PatBlt(gone, 0, 0, 2, 1, BLACKNESS), 0);
    // SRCCOPY needs a source and PatBlt has none to offer, so the call must fail instead of
    // painting.
    EXPECT_EQ(PatBlt(canvas.dc, 0, 0, 2, 1, SRCCOPY), 0);
    EXPECT_EQ(FillRect(canvas.dc, nullptr, nullptr), 0);
    EXPECT_EQ(FillRect(canvas.dc, &box, nullptr), 0);
    EXPECT_EQ(canvas.Picture(), "..\n");
    // BLACKNESS reads no source, so here a null one is no reason to fail.
    EXPECT_EQ(BitBlt(canvas.dc, 0, 0, 1, 1, nullptr, 0, 0, BLACKNESS), 1);
    EXPECT_EQ(canvas.Picture(), "#.\n");
}

} // namespace
