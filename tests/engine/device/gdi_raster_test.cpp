// Images on device contexts: which pixels they cover, and what shows through them.
#include "engine/dc_render_context.h"
#include "engine/device/dc_state.h"
#include "engine/device/gdi_device.h"
#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "engine/styles/solid_fill.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "platform/canvas.h"
#include "platform/described_device.h"
#include "raster/dithering.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace
{

const CGreStartCounter engine;

// Four by two pixels: 0011 above 0101.
CRaster MakeImage()
{
    const COLORVALUE colors[] = {GreRed, GreGreen};
    // The highest bit of a byte is the leftmost pixel, so the low four bits of each row go unused.
    // Zeros are red and ones green: rrgg above rgrg.
    CRaster image = RasterMake(4, 2, 1, colors);
    *image.Row(0) = 0x30;
    *image.Row(1) = 0x50;
    return image;
}

class GdiRaster : public testing::Test
{
protected:
    GdiRaster()
    {
        device.AttachDC(canvas.dc);
        // The left half turns black and the right half stays white, so that pixels left alone can
        // be told from painted ones on either ground.
        PatBlt(canvas.dc, 0, 0, 4, 3, BLACKNESS);
    }

    Canvas canvas{8, 3};
    CGdiDevice device;
};

constexpr uint16_t kImageRecord = 0x0F43;

// The function of each record, and its first word: of images the raster operation.
std::vector<std::array<uint16_t, 2>> ListRecords(HMETAFILE metafile)
{
    std::vector<std::array<uint16_t, 2>> records;
    // The callback can't capture, as EnumMetaFile wants a plain function, so the list travels as a
    // number. Returning 1 goes on to the next record.
    const auto list = [](HDC, HANDLETABLE*, METARECORD* record, int, LPARAM to) {
        // rdSize counts words, with the three of the header, so a larger record has parameters. Of
        // a raster operation this keeps the low word: SRCCOPY, 0x00CC0020, becomes 0x0020, which
        // is why callers compare with uint16_t(SRCCOPY).
        const uint16_t word = record->rdSize > 3 ? record->rdParm[0] : 0;
        reinterpret_cast<decltype(records)*>(to)->push_back({record->rdFunction, word});
        return 1;
    };
    EnumMetaFile(Canvas(1, 1).dc, metafile, list, LPARAM(&records));
    return records;
}

} // namespace

TEST_F(GdiRaster, CoversTheSamePixelsStretchedAndPlain)
{
    // The first call copies columns 1 to 3 at their own size and leaves column 0 black. The second
    // stretches the lower row, rgrg, to eight pixels. The boxes include their last column and row:
    // 0 to 7 gives each of the four pixels exactly two.
    const CRaster image = MakeImage();
    EXPECT_TRUE(device.StretchRaster({1, 0, 3, 1}, SRCCOPY, image, {1, 0, 3, 1}, {1, 0, 3, 1}));
    EXPECT_TRUE(
        device.StretchRaster({0, 2, 7, 2}, SRCCOPY, image, {0, 1, 3, 1}, {0, 2, 7, 2})); // inside
    EXPECT_EQ(canvas.Picture(), "#rgg....\n#grg....\nrrggrrgg\n");
}

TEST_F(GdiRaster, LetsTheBackgroundShowThrough)
{
    // Two opposite conventions: ones are left out of the first image, while ones in the rows given
    // to RasterSetMaskRows are what shows of the second. So 0011 leaves the left two pixels of
    // clear and the right two of masked.
    CRaster clear = MakeImage(), masked = MakeImage();
    clear.onesAreClear = true;
    RasterSetMaskRows(masked, MakeImage());
    EXPECT_TRUE(device.StretchRaster({2, 0, 5, 1}, SRCCOPY, clear, {0, 0, 3, 1}, {2, 0, 5, 1}));
    EXPECT_EQ(canvas.Picture(), "##rr....\n##r#r...\n####....\n");
    // This lands one row lower on the same canvas. Column 2 of row 1 is masked out and keeps the
    // red of the image before.
    EXPECT_TRUE(device.StretchRaster({2, 1, 5, 2}, SRCCOPY, masked, {0, 0, 3, 1}, {2, 1, 5, 2}));
    EXPECT_EQ(canvas.Picture(), "##rr....\n##r#gg..\n###g.g..\n");
    const CRaster none;
    EXPECT_FALSE(device.StretchRaster({0, 0, 7, 2}, SRCCOPY, none, {0, 0, 3, 1}, {0, 0, 7, 2}));
}

// Scrolled views and views drawn in parts fit together, and clips only hide.
TEST_F(GdiRaster, ShowsTheSamePlaceInEveryPiece)
{
    std::mt19937 random(5);
    // Fourteen images in the end: plain, as a frame and with a mask for each of four depths, then
    // two of 16 bits. The rounds go through them in a circle.
    std::vector<CRaster> images;
    for (const uint32_t depth : {1u, 4u, 8u, 24u}) {
        std::vector<COLORVALUE> palette(RasterColorCount(depth));
        for (COLORVALUE& color : palette)
            color = ColorRGB(uint8_t(random()), uint8_t(random()), uint8_t(random()));
        CRaster image = RasterMake(13, 7, depth, palette);
        for (uint8_t& byte : image.pixels)
            byte = uint8_t(random());
        images.push_back(image);
        images.push_back(RasterToKind(image, RASTER_FRAME));
        RasterInitMask(image, true);
        for (uint8_t& byte : image.mask)
            byte = uint8_t(random());
        images.push_back(image);
    }
    images.push_back(RasterMake(13, 7, 16)); // only the layer reads these
    for (uint8_t& byte : images.back().pixels)
        byte = uint8_t(random());
    images.push_back(RasterToKind(images.back(), RASTER_FRAME));
    for (int round = 0; round < 200; ++round) {
        const CRaster& image = images[size_t(round) % images.size()];
        const auto any = [&](int from, int to) {
            return from + int(random() % unsigned(to - from));
        };
        // The box runs the right way round and may reach past the canvas on every side, while the
        // part may be mirrored.
        const PIXELBOX box{any(-20, 10), any(-20, 10), any(10, 60), any(10, 60)};
        PIXELBOX part{any(0, 13), any(0, 7), any(0, 13), any(0, 7)}; // mirrored, too
        if (round % 3 == 0) part = {12, 6, 0, 0};
        const Canvas whole(32, 32), parts(32, 32);
        // Box and part are the same in every piece and only the clip differs, so a pixel must not
        // depend on where its piece begins. Each piece has its own context, so clips don't add up.
        const auto draw = [&](HDC dc, const RECT& clip, const RECT* besideDisc) {
            CDCRenderContext context(dc);
            context.SetDeviceClipRect(clip);
            if (besideDisc) { // no device clips to two figures by itself
                // Where the rectangle surrounds the disc, the area between them shows; where it
                // lies far off the canvas, just the disc does.
                context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
                context.DrawEllipse({-3, 2, 25, 33});
                context.DrawRect(*besideDisc);
                context.EndPath(false);
            }
            // What shows through is painted again as well.
            GrePatBlt(context, GeoPixelsUnder(clip), WHITENESS);
            EXPECT_TRUE(GreDrawImage(context, box, SRCCOPY, image, &part));
        };
        const RECT around{-20, -20, 80, 80}, far{70, 70, 80, 80};
        const int x = any(1, 31);
        draw(whole.dc, {0, 0, 99, 99}, nullptr);
        // The left piece ends at x - 1 and the others start at x, as the clip includes its last
        // column.
        draw(parts.dc, {0, 0, x - 1, 99}, nullptr);
        draw(parts.dc, {x, 0, 99, 99}, &around); // all but the disc
        draw(parts.dc, {x, 0, 99, 99}, &far);    // the disc
        for (int i = 0; i < 32 * 32; ++i)
            ASSERT_EQ(GetPixel(parts.dc, i % 32, i / 32), GetPixel(whole.dc, i % 32, i / 32))
                << "round " << round << ", pixel " << i % 32 << ", " << i / 32;
    }
}

// In screenshots and maps, wherever they lie and whatever the clip cuts.
TEST(ShrunkImages, KeepTheirThinLines)
{
    // Nine black lines, one pixel wide, at 5, 15 and so on to 85. At size 30 three columns of the
    // image share one pixel, so a method that picks one column of three would lose lines.
    constexpr int32_t kSide = 90, kGap = 10, kLines = kSide / kGap;
    CRaster page = RasterMake(kSide, kSide, 24);
    RasterFillRect(page, {0, 0, kSide - 1, kSide - 1}, GreWhite);
    for (int32_t x = kGap / 2; x < kSide; x += kGap)
        RasterFillRect(page, {x, 0, x, kSide - 1}, GreBlack);
    // The mask hides nothing, so this copy must look like the page itself although it is drawn as
    // an image with a mask.
    CRaster opaque = page;
    RasterInitMask(opaque, false);
    for (int32_t size = 30; size < kSide; size += 7) {
        const int32_t slant = size / 10;
        // From the first corner to the second runs the height of the image, from the second to the
        // third its width. The places are upright, mirrored, on its side and slanted.
        const std::array<POINT, 4> places[] = {
            {{{0, 0}, {0, size}, {size, size}, {size, 0}}},
            {{{size, 0}, {size, size}, {0, size}, {0, 0}}},
            {{{0, size}, {size, size}, {size, 0}, {0, 0}}}, // on its side
            {{{0, slant}, {slant, size + slant}, {size + slant, size}, {size, 0}}},
        };
        for (const std::array<POINT, 4>& corners : places) {
            const Canvas whole(kSide, kSide), parts(kSide, kSide), masked(kSide, kSide);
            const Canvas few(kSide, kSide, 8);
            const auto draw = [&](HDC dc, const CRaster& image, int32_t left, int32_t right) {
                CDCRenderContext context(dc);
                context.SetDeviceClipRect({left, 0, right, kSide});
                EXPECT_TRUE(GreDrawImageTransformed(context, corners, SRCCOPY, image, nullptr));
            };
            draw(whole.dc, page, 0, kSide);
            // The seam after size / 3 must not show: both parts have to give the colours of one
            // drawing.
            draw(parts.dc, page, 0, size / 3);
            draw(parts.dc, page, size / 3 + 1, kSide);
            draw(masked.dc, opaque, 0, kSide);
            draw(few.dc, page, 0, kSide);
            const std::string picture = whole.Picture();
            EXPECT_EQ(masked.Picture(), picture);
            EXPECT_EQ(few.Picture().find('?'), std::string::npos); // it has no colours for mixtures
            for (int i = 0; i < kSide * kSide; ++i)
                ASSERT_EQ(GetPixel(parts.dc, i % kSide, i / kSide),
                          GetPixel(whole.dc, i % kSide, i / kSide));

            // The lines of an image on its side run across, so it is read down a column instead of
            // along a row.
            const bool isOnItsSide = corners[0].x == 0 && corners[1].x == size;
            int32_t lines = 0;
            bool wasLine = false;
            for (int32_t i = 0; i < kSide; ++i) {
                const POINT at = isOnItsSide ? POINT{size / 2, i} : POINT{i, size / 2};
                // Mixtures count as line too. A line that falls between two pixels and greys both
                // is counted once, and neighbours that run together without white between them
                // make the count too low.
                const bool isLine = GetPixel(whole.dc, at.x, at.y) != RGB(255, 255, 255);
                lines += isLine && !wasLine;
                wasLine = isLine;
            }
            EXPECT_EQ(lines, kLines) << size << '\n' << picture;
        }
    }
}

// Else their letters fall to crumbs.
TEST(ShrunkImages, ShowScansInGreysWhereThereAreNoColours)
{
    constexpr int32_t kSide = 30, kStep = 3;
    const COLORVALUE colors[] = {GreWhite, GreBlack};
    CRaster scan = RasterMake(kSide * kStep, kSide * kStep, 1, colors);
    for (int32_t i = 0; i < scan.width; ++i)
        RasterFillRect(scan, {i, i / 2, std::min(i + 1, scan.width - 1), i / 2}, GreBlack);
    // BITMAPINFO ends in a single colour, so a struct of the same layout makes room for the 256
    // that must follow the header.
    struct {
        BITMAPINFOHEADER header{
            sizeof(BITMAPINFOHEADER), kSide, kSide, 1, 8, BI_RGB, 0, 0, 0, 0, 0};
        RGBQUAD greys[256];
    } info;
    // Index i is grey i, so each mixture of black and white has an entry of its own.
    for (int i = 0; i < 256; ++i)
        info.greys[i] = {uint8_t(i), uint8_t(i), uint8_t(i), 0};
    void* bits = nullptr;
    const Canvas all(kSide, kSide), grey(1, 1);
    const UNIQUEBITMAP bitmap(CreateDIBSection(grey.dc, reinterpret_cast<BITMAPINFO*>(&info),
                                               DIB_RGB_COLORS, &bits, nullptr, 0));
    SelectObject(grey.dc, bitmap.get());
    // With clear ones the strokes are holes, and the black ground below them takes the place of
    // their ink.
    for (const bool isClear : {false, true}) {
        scan.onesAreClear = isClear;
        for (const HDC dc : {all.dc, grey.dc}) {
            PatBlt(dc, 0, 0, kSide, kSide, BLACKNESS);
            CDCRenderContext context(dc);
            context.outputFlags |= OUTPUT_DEVICE_SPACE;
            EXPECT_TRUE(
                GreDrawImage(context, {0, 0, kSide - 1, kSide - 1}, SRCCOPY, scan, nullptr));
        }
        for (int i = 0; i < kSide * kSide; ++i)
            ASSERT_EQ(GetPixel(grey.dc, i % kSide, i / kSide),
                      GetPixel(all.dc, i % kSide, i / kSide));
    }
    // The canvas gets its own bitmap back first, because GDI does not delete a bitmap while a
    // context has it selected.
    SelectObject(grey.dc, grey.bitmap);
}

// Else a box of dots would show around scanned letters.
TEST(ShrunkImages, LeaveTheGroundAsItIsWhereThereAre256Colours)
{
    constexpr int32_t kSide = 8;
    const COLORVALUE colors[] = {GreBlack, GreWhite};
    CRaster scan = RasterMake(2 * kSide, 2 * kSide, 1, colors);
    // White is the second colour, so every bit becomes a one and every pixel clear: nothing may be
    // painted at all.
    RasterFillRect(scan, {0, 0, scan.width - 1, scan.height - 1}, GreWhite);
    scan.onesAreClear = true;
    const DEVICEDESCRIPTION screen = DescribeDevice(DT_RASDISPLAY, {kSide, kSide}, 96, 8);
    const UNIQUEDC dc(CreateDescribedDC(&screen));
    constexpr COLORREF kGround = RGB(255, 255, 204);
    for (int i = 0; i < kSide * kSide; ++i)
        SetPixel(dc.get(), i % kSide, i / kSide, kGround);
    {
        CDCRenderContext context(dc.get());
        context.outputFlags |= OUTPUT_DEVICE_SPACE;
        EXPECT_TRUE(GreDrawImage(context, {0, 0, kSide - 1, kSide - 1}, SRCCOPY, scan, nullptr));
    }
    for (int i = 0; i < kSide * kSide; ++i)
        EXPECT_EQ(GetPixel(dc.get(), i % kSide, i / kSide), kGround);
}

// As if the ground had been part of them.
TEST(ShrunkImages, MixTheirHolesWithWhatLiesBelow)
{
    constexpr int32_t kSide = 40, kFull = 90;
    CSolidFill ground(ColorRGB(250, 200, 30));
    std::mt19937 random(3);
    const std::array<COLORVALUE, 16> palette{GreRed, GreBlue, GreBlack, GreWhite, GreGreen};
    constexpr struct {
        uint32_t bits;
        bool hasMask;
    } kForms[] = {{1, false}, {1, true}, {4, true}, {8, true}, {24, true}};
    for (const auto& [bits, hasMask] : kForms) {
        CRaster image = RasterMake(kFull, kFull, bits, palette);
        // The bytes of an eight-bit image are indexes and must stay within the 16 colours; with
        // four bits each half of a byte does so by itself.
        for (uint8_t& byte : image.pixels)
            byte = uint8_t(random() & (bits == 8 ? 15 : 255));
        image.onesAreClear = !hasMask;
        if (hasMask) RasterInitMask(image, true);
        // About a third of the bytes are all zeros or all ones, so that runs of eight equal pixels
        // occur beside scattered ones.
        for (uint8_t& byte : image.mask)
            byte = uint8_t(random() % 3 ? random() : random() % 2 * 255);
        // This is the model: its holes get the colour of the ground before it is shrunk, so its
        // pixels hold the right mixture at the rim of each hole.
        CRaster filled = RasterMake(kFull, kFull, 24);
        for (POINT at{0, 0}; at.y < kFull; ++at.y) {
            for (at.x = 0; at.x < kFull; ++at.x) {
                RasterSetPixel(filled, at,
                               RasterIsMaskPixel(image, at) ? ground.GetColor1()
                                                            : RasterGetPixel(image, at));
            }
        }
        constexpr std::array<POINT, 4> kPlaces[] = {
            {{{3, 2}, {3, 35}, {33, 35}, {33, 2}}},
            {{{33, 2}, {33, 35}, {3, 35}, {3, 2}}},
            {{{0, 7}, {7, 38}, {38, 31}, {31, 0}}},
        };
        for (const std::array<POINT, 4>& corners : kPlaces) {
            const Canvas expected(kSide, kSide), shown(kSide, kSide);
            for (const auto& [canvas, drawn] :
                 {std::pair(&expected, &filled), std::pair(&shown, &image)}) {
                CDCRenderContext context(canvas->dc);
                // Both canvases get the same ground, since the holes of the image mix with what
                // the canvas holds at that time.
                context.FillRect({0, 0, kSide, kSide}, &ground);
                EXPECT_TRUE(GreDrawImageTransformed(context, corners, SRCCOPY, *drawn, nullptr));
            }
            for (int i = 0; i < kSide * kSide; ++i) {
                const COLORREF a = GetPixel(shown.dc, i % kSide, i / kSide);
                const COLORREF b = GetPixel(expected.dc, i % kSide, i / kSide);
                // Red, green and blue in turn, each with room for a rounding difference of 2.
                for (const int shift : {0, 8, 16}) {
                    ASSERT_NEAR(int(a >> shift & 0xFF), int(b >> shift & 0xFF), 2)
                        << bits << ": " << i % kSide << ", " << i / kSide;
                }
            }
        }
    }
}

// Then they are enlarged in one direction and shrunk in the other.
TEST(ShrunkImages, MayBeLongAndThin)
{
    constexpr int32_t kSide = 200, kPart = 7;
    CRaster image = RasterMake(45, 40, 24);
    RasterFillRect(image, {0, 0, 44, 39}, GreRed);
    const Canvas canvas(kSide, kSide);
    for (int32_t i = 0; i < kSide; i += kPart) {
        CDCRenderContext context(canvas.dc);
        context.SetDeviceClipRect({i, 0, i + kPart - 1, kSide});
        // The corners span about 4 pixels for the 40 rows of the image and 277 for its 45 columns,
        // so rows shrink nearly tenfold while columns grow sixfold.
        const std::array<POINT, 4> corners{{{3, 0}, {0, 3}, {196, 199}, {199, 196}}};
        EXPECT_TRUE(GreDrawImageTransformed(context, corners, SRCCOPY, image, nullptr));
    }
    // Just red and white may appear: a mixture at an edge or at a seam between the strips would
    // have another letter.
    EXPECT_EQ(canvas.Picture().find_first_not_of("r.\n"), std::string::npos);
}

// Records count up to 32767 pixels. An image that begins left of the page may cover more, and still
// fewer than it has itself.
TEST(RecordedImages, ShowAllOfTheirWidth)
{
    // The place takes 40001 pixels for an image of 201, red in its first 100 columns and green in
    // the others.
    constexpr int kSide = 201, kReach = 20000;
    constexpr PIXELBOX kWhole{0, 0, kSide - 1, kSide - 1}, kPlace{-kReach, 0, kReach, 0};
    CRaster image = RasterMake(kSide, kSide, 24, {});
    RasterFillRect(image, kWhole, GreRed);
    RasterFillRect(image, {kSide / 2, 0, kSide - 1, kSide - 1}, GreGreen);
    const HDC recorder = CreateMetaFileA(nullptr);
    {
        CGdiDevice device;
        device.AttachDC(recorder);
        EXPECT_TRUE(device.StretchRaster(kPlace, SRCCOPY, image, kWhole, kPlace));
    }
    const HMETAFILE metafile = CloseMetaFile(recorder);

    const Canvas canvas(8, 1);
    // The player shrinks the page: 20000 units become four pixels, so each pixel stands for 5000.
    // The place then runs from 0 to 8, with its middle at 4, where the colour changes.
    SetMapMode(canvas.dc, MM_ANISOTROPIC);
    SetWindowOrgEx(canvas.dc, -kReach, 0, nullptr);
    SetWindowExtEx(canvas.dc, kReach, 1, nullptr);
    SetViewportExtEx(canvas.dc, canvas.width / 2, 1, nullptr);
    PlayMetaFile(canvas.dc, metafile);
    // GDI reads pixels in logical units, so the mapping must go back to plain pixels before the
    // picture is taken.
    SetMapMode(canvas.dc, MM_TEXT);
    SetWindowOrgEx(canvas.dc, 0, 0, nullptr);
    EXPECT_EQ(canvas.Picture(), "rrrrgggg\n");
    DeleteMetaFile(metafile);
}

// Some players find the mask of an image only right before it.
TEST(RecordedImages, StandNextToTheirMasks)
{
    constexpr PIXELBOX kWhole{0, 0, 3, 1};
    const HDC recorder = CreateMetaFileA(nullptr);
    DcResetSettings(recorder);
    {
        CGdiDevice device;
        device.AttachDC(recorder);
        // AND first cuts out the place and XOR then puts the image into it, so the two records
        // belong together in this order.
        for (const uint32_t rop : {SRCAND, SRCINVERT})
            EXPECT_TRUE(device.StretchRaster(kWhole, rop, MakeImage(), kWhole, kWhole));
    }
    const HMETAFILE metafile = CloseMetaFile(recorder);
    const auto records = ListRecords(metafile);
    DeleteMetaFile(metafile);
    const auto first = std::ranges::find(records, std::array{kImageRecord, uint16_t(SRCAND)});
    // Makes sure that a mask was found and that a record follows it, before the next line reads
    // that one.
    ASSERT_LT(first, records.end() - 1);
    EXPECT_EQ(first[1], (std::array{kImageRecord, uint16_t(SRCINVERT)}));
}

// Each stretch between clear pixels has a record of its own. Players show what the screen does.
TEST(RecordedImages, HoldOnlyThePixelsThatShow)
{
    constexpr int kSide = 32, kScale = 8;
    std::mt19937 random(3);
    for (const uint32_t depth : {8u, 24u}) {
        std::vector<COLORVALUE> palette(RasterColorCount(depth));
        for (COLORVALUE& color : palette)
            color = ColorRGB(uint8_t(random()), uint8_t(random()), uint8_t(random()));
        CRaster image = RasterMake(kSide, kSide, depth, palette);
        for (uint8_t& byte : image.pixels)
            byte = uint8_t(random());
        RasterInitMask(image, true);
        // One pixel of each row becomes clear, which splits the row into two stretches, or leaves
        // one if it lies at an end.
        for (int y = 0; y < kSide; ++y)
            RasterSetMaskBit(image, {int(random() % kSide), y}, false);
        constexpr int end = kSide * kScale - 1;
        constexpr struct {
            int left, right;
            bool isTile;
        } cases[] = {{0, end, false}, {end, 0, false}, {0, end, true}};
        for (const auto& [left, right, isTile] : cases) {
            const std::array<POINT, 4> corners{{{left, 0}, {left, end}, {right, end}, {right, 0}}};
            const auto draw = [&](HDC dc) {
                CDCRenderContext context(dc);
                EXPECT_TRUE(
                    isTile ? GreDrawImage(context, {0, 0, end, end}, SRCCOPY, image, nullptr)
                           : GreDrawImageTransformed(context, corners, SRCCOPY, image, nullptr));
            };
            const HDC recorder = CreateMetaFileA(nullptr);
            draw(recorder);
            const HMETAFILE metafile = CloseMetaFile(recorder);
            // Twenty full tables of 256 colours at four bytes would already take 20480 bytes, so
            // the records of the eight-bit image can't each carry all its colours.
            EXPECT_LT(GetMetaFileBitsEx(metafile, 0, nullptr), 20000u);
            const Canvas screen(end + 1, end + 1), played(end + 1, end + 1);
            draw(screen.dc);
            PlayMetaFile(played.dc, metafile);
            // Clear pixels are not recorded as a pair of mask and image, so every image record is
            // a plain copy.
            for (const auto& [function, operation] : ListRecords(metafile))
                EXPECT_TRUE(function != kImageRecord || operation == uint16_t(SRCCOPY));
            DeleteMetaFile(metafile);
            // The diagonal from the lower left to the upper right crosses each row and each column
            // once.
            for (int i = 0; i <= end; ++i)
                ASSERT_EQ(GetPixel(played.dc, i, end - i), GetPixel(screen.dc, i, end - i)) << i;
        }
    }
}

// Other players leave out pieces that are lower than a pixel of theirs. What lies below them shows
// then, but neither beside the image nor in its holes.
TEST(RecordedImages, StayWholeWithoutTheirLowPieces)
{
    constexpr int kSide = 320, kPixels = 96;
    CRaster whole = RasterMake(kPixels, kPixels, 24);
    RasterFillRect(whole, {0, 0, kPixels - 1, kPixels - 1}, GreRed);
    CRaster pierced = whole;
    RasterInitMask(pierced, false);
    // The hole covers columns 30 to 49 and rows 40 to 59 of the image.
    for (int i = 0; i < 20 * 20; ++i)
        RasterSetMaskBit(pierced, {30 + i % 20, 40 + i / 20}, false);
    constexpr std::array<POINT, 4> kUpright{{{10, 10}, {10, 310}, {310, 310}, {310, 10}}},
        kTurned{{{80, 0}, {0, 240}, {240, 319}, {319, 80}}};
    const struct {
        const CRaster& image;
        const std::array<POINT, 4>& corners;
    } cases[] = {{whole, kTurned}, {pierced, kTurned}, {pierced, kUpright}};
    for (const auto& [image, corners] : cases) {
        const Canvas screen(kSide, kSide);
        const HDC recorder = CreateMetaFileA(nullptr);
        for (const HDC dc : {screen.dc, recorder}) {
            CDCRenderContext context(dc);
            EXPECT_TRUE(GreDrawImageTransformed(context, corners, SRCCOPY, image, nullptr));
        }
        const HMETAFILE metafile = CloseMetaFile(recorder);
        const std::string expected = screen.Picture();
        for (const int pixel : {8, 64}) {
            const Canvas canvas(kSide, kSide);
            // PATCOPY paints with the selected brush, which must differ from the white of the
            // canvas.
            SelectObject(canvas.dc, GetStockObject(BLACK_BRUSH));
            // Stands in for a coarse player: it paints the place of an image record black if that
            // is higher than the given number of rows, and skips the others. The number comes as
            // the last argument, since the callback can't capture.
            const auto show = [](HDC dc, HANDLETABLE*, METARECORD* record, int, LPARAM pixel) {
                const uint16_t* const place = &record->rdParm[7]; // height, width, top and left
                if (record->rdFunction == kImageRecord && place[0] > pixel)
                    PatBlt(dc, place[3], place[2], place[1], place[0], PATCOPY);
                return 1;
            };
            EnumMetaFile(canvas.dc, metafile, show, pixel);
            const std::string shown = canvas.Picture();
            for (int x = 0; x < kSide; ++x) {
                int inside = 0; // rows of the image up to this one
                for (int y = 0; y < kSide; ++y) {
                    const auto at = [&](int row) { return size_t(row * (kSide + 1) + x); };
                    // Counts on while the column stays red and starts anew after a hole or beside
                    // the image.
                    inside = expected[at(y)] == 'r' ? inside + 1 : 0;
                    if (inside == 0) {
                        ASSERT_EQ(shown[at(y)], '.') << x << ", " << y;
                    } else if (inside > 4 * pixel) {
                        // Only the depth of the image is checked. With pixel 8 a run must exceed
                        // 32 rows, and the row tested lies 16 back: at least 16 red rows are above
                        // it and 16 below, so rims that lose low pieces don't count.
                        ASSERT_EQ(shown[at(y - 2 * pixel)], '#') << x << ", " << y;
                    }
                }
            }
        }
        DeleteMetaFile(metafile);
    }
}

// A page would hold many times the bytes of a small image that it shows large.
TEST(RecordedImages, LieOnNothingWhereTheirPiecesAreHigh)
{
    CRaster pierced = RasterMake(8, 8, 24);
    RasterInitMask(pierced, false);
    RasterSetMaskBit(pierced, {3, 3}, false);
    const HDC recorder = CreateMetaFileA(nullptr);
    {
        CDCRenderContext context(recorder);
        // Each pixel of the image becomes 100 by 100, so even a single row of it is high.
        EXPECT_TRUE(GreDrawImage(context, {0, 0, 799, 799}, SRCCOPY, pierced, nullptr));
    }
    const HMETAFILE metafile = CloseMetaFile(recorder);
    const auto images = std::ranges::count(ListRecords(metafile), kImageRecord,
                                           [](const auto& record) { return record[0]; });
    DeleteMetaFile(metafile);
    EXPECT_EQ(images, 7 + 2); // one for each row, and two beside the hole
}

// Every way to paint an area mixes the same colour from those of the display.
TEST(FewColors, MixAllOthers)
{
    const HPALETTE palette = DibCreateEnginePalette(kEngineColors);
    const COLORVALUE color = ColorRGB(100, 100, 100);
    CSolidFill fill(color);
    CRaster image = RasterMake(8, 8, 24), masked, grey = RasterMake(8, 8, 8, {}, RASTER_FRAME);
    RasterFillRect(image, {0, 0, 7, 7}, color);
    RasterFillRect(grey, {0, 0, 7, 7}, color);
    masked = image;
    RasterInitMask(masked, false);
    const CRaster frame = RasterToKind(image, RASTER_FRAME);
    const auto mixOf = [&](int32_t depth, auto paint) {
        DEVICEDESCRIPTION screen = DescribeDevice(DT_RASDISPLAY, {32, 32}, 96, depth);
        screen.paletteSize = depth == 8 ? 256 : 0;
        // The engine has the palette only while an 8-bit display is measured; the guard takes it
        // back at the end of each measurement.
        const ValueGuard<HPALETTE> shared(GreEnginePalette, depth == 8 ? palette : nullptr);
        const HDC dc = CreateDescribedDC(&screen);
        int32_t sum = 0;
        {
            CGdiDevice device;
            device.AttachDC(dc);
            device.fill = &fill;
            paint(device);
            for (int32_t i = 0; i < 64; ++i) {
                const COLORREF shown = GetPixel(dc, 5 + i % 8, 3 + i / 8);
                // No pixel may have the colour itself, else nothing was mixed and the average
                // would prove nothing.
                EXPECT_NE(shown, ColorToColorRef(color));
                sum += int32_t(shown & 0xFF);
            }
        }
        DeleteDC(dc);
        // The division drops the rest: sums from 6400 to 6463 count as 100. One channel will do,
        // as the colour is a grey.
        return sum / 64;
    };
    const PIXELBOX box{5, 3, 12, 10}, all{0, 0, 7, 7};
    const auto pixels = [&](CGdiDevice& device) {
        for (int32_t i = 0; i < 64; ++i)
            device.SetPixel({5 + i % 8, 3 + i / 8}, color);
    };
    EXPECT_EQ(mixOf(8, [&](CGdiDevice& device) { device.FillRect(box); }), 100);
    EXPECT_EQ(mixOf(8, pixels), 100);
    for (const CRaster& source : {image, masked, frame, grey}) {
        const auto stretch = [&](CGdiDevice& device) {
            EXPECT_TRUE(device.StretchRaster(box, SRCCOPY, source, all, box));
        };
        EXPECT_EQ(mixOf(8, stretch), 100) << source.kind;
        EXPECT_NEAR(mixOf(4, stretch), 100, 8) << source.kind;
        // In black and white, 25 white pixels of 64 give 99 and 26 give 103, so an exact 100 can't
        // be asked for.
        EXPECT_NEAR(mixOf(1, stretch), 100, 8) << source.kind;
    }
    DeleteObject(palette);
}

// Displays with and without a palette of their own, and metafiles that they play.
TEST(FewColors, LetTheBackgroundShowThrough)
{
    CRaster clear = MakeImage(), masked = MakeImage();
    clear.onesAreClear = true;
    RasterSetMaskRows(masked, MakeImage());
    const HPALETTE palette = DibCreateEnginePalette(kEngineColors);
    const auto draw = [&](HDC dc) {
        CGdiDevice device;
        device.AttachDC(dc);
        const PIXELBOX all{0, 0, 3, 1}, left{0, 0, 3, 1}, right{4, 0, 7, 1};
        EXPECT_TRUE(device.StretchRaster(left, SRCCOPY, clear, all, left));
        EXPECT_TRUE(device.StretchRaster(right, SRCCOPY, masked, all, right));
    };
    // Records the same calls and then plays them, so the metafile has to look like direct drawing.
    const auto play = [&](HDC dc) {
        const HDC recorder = CreateMetaFileA(nullptr);
        draw(recorder);
        const HMETAFILE metafile = CloseMetaFile(recorder);
        EXPECT_TRUE(PlayMetaFile(dc, metafile));
        DeleteMetaFile(metafile);
    };
    const auto pictureOf = [&](bool hasPalette, auto paint) {
        DEVICEDESCRIPTION screen = DescribeDevice(DT_RASDISPLAY, {8, 8}, 96, 8);
        screen.paletteSize = hasPalette ? 256 : 0;
        const ValueGuard<HPALETTE> shared(GreEnginePalette, hasPalette ? palette : nullptr);
        const HDC dc = CreateDescribedDC(&screen);
        CGdiDevice().AttachDC(dc); // gives it the palette
        PatBlt(dc, 0, 0, 8, 2, WHITENESS);
        for (int x = 0; x < 8; ++x)
            SetPixel(dc, x, 0, RGB(0, 0, 255));
        paint(dc);
        std::string picture;
        for (int i = 0; i < 16; ++i)
            picture += LetterOf(GetPixel(dc, i % 8, i / 8));
        DeleteDC(dc);
        return picture;
    };
    for (const bool hasPalette : {false, true}) {
        // Row 0 stands on blue and row 1 on white. The left image shows its zeros and the right
        // one its ones, so 0011 gives rrbb and bbgg, and 0101 gives r.r. and .g.g.
        EXPECT_EQ(pictureOf(hasPalette, draw), "rrbbbbggr.r..g.g");
        EXPECT_EQ(pictureOf(hasPalette, play), "rrbbbbggr.r..g.g");
    }
    DeleteObject(palette);
}

// Scans and screenshots stay sharp: a few greys are no photograph.
TEST(BlackInk, ShowsPhotographsInDots)
{
    constexpr int32_t kSide = 64;
    const DEVICEDESCRIPTION description = DescribeDevice(DT_RASPRINTER, {kSide, kSide}, 300, 1);
    const auto countBlack = [&](int32_t greyColumns, const std::array<POINT, 4>& corners) {
        const COLORVALUE paper = GreWhite, grey = ColorRGB(100, 100, 100);
        CRaster image = RasterMake(kSide, kSide, 24);
        RasterFillRect(image, {0, 0, kSide - 1, kSide - 1}, paper);
        RasterFillRect(image, {0, 0, greyColumns - 1, kSide - 1}, grey);
        const UNIQUEDC printer(CreateDescribedDC(&description));
        {
            CDCRenderContext context(printer.get());
            context.outputFlags |= OUTPUT_DEVICE_SPACE;
            EXPECT_TRUE(GreDrawImageTransformed(context, corners, SRCCOPY, image, nullptr));
        }
        int black = 0;
        for (int32_t i = 0; i < kSide * kSide; ++i)
            black += GetPixel(printer.get(), i % kSide, i / kSide) == RGB(0, 0, 0);
        return black * 100 / (kSide * kSide);
    };
    const std::array<POINT, 4> upright{{{0, 0}, {0, kSide}, {kSide, kSide}, {kSide, 0}}};
    const std::array<POINT, 4> turned{
        {{kSide / 2, 0}, {0, kSide / 2}, {kSide / 2, kSide}, {kSide, kSide / 2}}};
    // Grey 100 of 255 takes about 61 percent black, within 5 of the 60 asked for. The turned place
    // is a diamond over half the sheet, hence 30.
    EXPECT_NEAR(countBlack(kSide, upright), 60, 5);
    EXPECT_NEAR(countBlack(kSide, turned), 30, 5);
    // Grey in 8 of 64 columns comes out solid black: 12.5 percent, cut to 12. In dots it would be
    // near 8 and fail.
    EXPECT_NEAR(countBlack(kSide / 8, upright), 12, 1);
}
