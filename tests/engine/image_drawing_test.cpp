// Which part of an image reaches which pixels of the device.
#include "engine/dc_render_context.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "geometry/transforms/mesh_list.h"
#include "platform/canvas.h"
#include "raster/raster_sampling.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace
{

// Checks which image pixels land where, by attaching a test device to a render context and calling
// the drawing functions on it. One device keeps the boxes it was handed, so tests compare numbers;
// the other samples the image onto a small page, so tests compare pixels. The charts drawn there
// carry their own column and row as colours, so a page can be read back. Later tests compare two
// routes to the same picture, such as whole and in tiles, or work out the source pixel themselves,
// and the last ones bend the image through an envelope.
const CGreStartCounter engine;

// Draws nothing and keeps the boxes of the latest call. Each call overwrites the one before, so a
// drawing that arrives in fragments shows up as a wrong box.
struct BlitDevice : COutputDevice {
    BlitDevice()
    {
        info.kind = DEVKIND_DISPLAY;
        info.caps = DEVCAPS_BITBLT;
    }
    bool StretchRaster(const PIXELBOX& box, uint32_t, const CRaster&, const PIXELBOX& from,
                       const PIXELBOX& visible) override
    {
        target = GeoBoundsOf(box);
        part = GeoBoundsOf(from);
        piece = GeoBoundsOf(visible);
        return true;
    }
    bool PatBlt(const PIXELBOX& box, uint32_t) override
    {
        target = GeoBoundsOf(box);
        return fill != nullptr;
    }
    // Gets a source point but no source box, so the part becomes a rectangle of that single point,
    // such as {6, 8, 6, 8}.
    bool BitBlt(const RECT& box, uint32_t, COutputDevice*, const POINT* from) override
    {
        target = box;
        part = {from->x, from->y, from->x, from->y};
        return true;
    }
    // Boxes include their last column and row, so one pixel at (10, 12) is {10, 12, 10, 12}.
    // GetPixel returns this colour whatever point it is asked for.
    void SetPixel(POINT point, const COLORVALUE& color) override
    {
        target = {point.x, point.y, point.x, point.y};
        painted = color;
    }
    COLORVALUE GetPixel(POINT) override { return painted; }

    // They start empty so that a call that doesn't reach the device can be told from one that
    // does.
    RECT target = kEmptyRect, part = kEmptyRect, piece = kEmptyRect;
    COLORVALUE painted;
};

// Shows images as a device context does.
struct PaintDevice : COutputDevice {
    explicit PaintDevice(uint32_t caps)
    {
        info.kind = DEVKIND_DISPLAY;
        info.caps = DEVCAPS_BITBLT | caps;
    }
    // The mapping spans the full box and part, while the loops visit just the piece. Built from
    // the piece, it would rescale the image into the clip instead of cutting it.
    bool StretchRaster(const PIXELBOX& box, uint32_t, const CRaster& image, const PIXELBOX& part,
                       const PIXELBOX& piece) override
    {
        const SAMPLING columns{box.left, box.right, part.left, part.right};
        const SAMPLING rows{box.top, box.bottom, part.top, part.bottom};
        for (POINT at{0, piece.top}; at.y <= piece.bottom; ++at.y) {
            for (at.x = piece.left; at.x <= piece.right; ++at.x) {
                // Clear pixels leave the page as it was, so for charts black on the page means a
                // hole or a place outside the image.
                const POINT source{columns.SourceOf(at.x), rows.SourceOf(at.y)};
                if (!RasterIsMaskPixel(image, source))
                    RasterSetPixel(page, at, RasterGetPixel(image, source));
            }
        }
        return true;
    }

    CRaster page = RasterMake(64, 64, 24);
};

// Each pixel tells its column and row; some are clear.
CRaster MakeChart(int32_t width, int32_t height, bool hasHoles)
{
    // Colours count from 1, so the pixel at (0, 0) is (1, 1, 0) and black stays free to mean
    // unpainted. A channel ends at 255, which limits the size of a chart.
    CRaster image = RasterMake(width, height, 24);
    if (hasHoles) RasterInitMask(image, false);
    for (POINT at{0, 0}; at.y < height; ++at.y) {
        for (at.x = 0; at.x < width; ++at.x) {
            RasterSetPixel(image, at, ColorRGB(uint8_t(at.x + 1), uint8_t(at.y + 1), 0));
            // Holes form diagonals, for example (5, 0), (4, 1) and (3, 2).
            if (hasHoles && (at.x + at.y) % 5 == 0) RasterSetMaskBit(image, at, false);
        }
    }
    return image;
}

using CORNERS = std::array<POINT, 4>;

// The corners say where the top left, bottom left, bottom right and top right pixels of the image
// go, in that order. With a tile of 16 the same image is drawn sixteen times, each time under
// another clip. The page is copied out while the context and its device still exist.
CRaster DrawTurned(const CORNERS& corners, const CRaster& image, uint32_t caps, int32_t tile = 64,
                   const PIXELBOX* part = nullptr)
{
    CRenderContext context(RC_DC);
    auto* const device = new PaintDevice(caps);
    context.AttachDevice(device);
    for (int32_t y = 0; y < 64; y += tile) {
        for (int32_t x = 0; x < 64; x += tile) {
            // Clip boxes include their last pixel: the first tile of 16 is {0, 0, 15, 15} and the
            // next starts at 16, without gap or overlap.
            context.SetDeviceClipRect({x, y, x + tile - 1, y + tile - 1});
            EXPECT_TRUE(GreDrawImageTransformed(context, corners, SRCCOPY, image, part));
        }
    }
    return device->page;
}

// Columns and rows of the image that the pixels show, as digits from 1 on.
std::string Describe(const CRaster& page, int32_t width, int32_t height)
{
    std::string text;
    for (POINT at{0, 0}; at.y < height; ++at.y) {
        for (at.x = 0; at.x < width; ++at.x) {
            const COLORVALUE color = RasterGetPixel(page, at);
            // Colour (3, 2, 0) becomes "32" and an unpainted pixel "00". Above 9 the characters
            // are no longer digits, so this suits small charts.
            text += char('0' + color.rgb.r);
            text += char('0' + color.rgb.g);
            text += at.x + 1 < width ? ' ' : '\n';
        }
    }
    return text;
}

class ImageDrawing : public testing::Test
{
protected:
    // The context is given the device, and the fixture keeps the pointer to read what arrived.
    ImageDrawing() { context.AttachDevice(device); }

    BlitDevice* device = new BlitDevice;
    CRenderContext context{RC_DC};
};

constexpr int32_t kArchUnits = 100; // of a pixel
// At 100 units to a pixel this is the device box from (10, 25) to (50, 55).
constexpr RECT kArchBox{1000, 2500, 5000, 5500};
constexpr CORNERS kArchCorners{{{kArchBox.left, kArchBox.top},
                                {kArchBox.left, kArchBox.bottom},
                                {kArchBox.right, kArchBox.bottom},
                                {kArchBox.right, kArchBox.top}}};

// One mesh cell has 4 by 4 control points. Raising the two middle ones of each row bends the box
// into an arch whose left and right ends stay in place.
XFORMENTRY MakeArch()
{
    XFORMENTRY envelope;
    MESHWARP mesh;
    MeshInit(mesh, kArchBox, 1, 1, true);
    // At the middle of a cubic curve the inner two points weigh 3/8 each, so lifting both by 2000
    // lifts the curve by 0.75 * 2000 = 1500.
    for (const size_t middle : {1, 2, 5, 6, 9, 10, 13, 14})
        mesh.grid[middle].y -= 2000;
    MeshListAppend(envelope.meshes, mesh);
    return envelope;
}

} // namespace

TEST_F(ImageDrawing, StretchesTheVisiblePart)
{
    const CRaster image = RasterMake(100, 50, 24), none;
    // Reaches past the image on all sides and must be trimmed to its 100 by 50 pixels, {0, 0, 99,
    // 49}.
    const PIXELBOX all{-5, -5, 1000, 1000};
    context.SetWorldMatrix({0.5, 0, 0, 0.5, 0, 0});
    EXPECT_TRUE(GreDrawImage(context, {0, 0, 198, 198}, SRCCOPY, image, &all));
    EXPECT_EQ(device->target, (RECT{0, 0, 99, 99}));
    EXPECT_EQ(device->part, (RECT{0, 0, 99, 49}));

    // Only the piece may change under a clip: rows 50 to 99 remain of a box that ends at row 99.
    context.SetDeviceClipRect({0, 50, 200, 200});
    GreDrawImage(context, {0, 0, 198, 198}, SRCCOPY, image, nullptr);
    EXPECT_EQ(device->target, (RECT{0, 0, 99, 99})); // the clip doesn't move the image
    EXPECT_EQ(device->part, (RECT{0, 0, 99, 49}));
    EXPECT_EQ(device->piece, (RECT{0, 50, 99, 99}));

    // The part still holds {0, 0, 99, 49} from the call before, so zeros prove that the device was
    // reached even with an empty image.
    GreDrawImage(context, {4, 100, 4, 198}, SRCCOPY, none, nullptr); // one pixel wide, of nothing
    EXPECT_EQ(device->part, (RECT{0, 0, 0, 0}));
}

TEST_F(ImageDrawing, CopiesFromWhereTheOtherContextHasThePoint)
{
    // The source context doubles coordinates, so (3, 4) must arrive as (6, 8), while the target
    // box follows the other context, which has no scale.
    const POINT origin{3, 4};
    CRenderContext source(RC_DC);
    source.SetWorldMatrix({2, 0, 0, 2, 0, 0});
    GreBlitFromContext(context, {0, 0, 100, 50}, SRCCOPY, &source, &origin);
    EXPECT_EQ(device->target, (RECT{0, 0, 100, 50}));
    EXPECT_EQ(device->part, (RECT{6, 8, 6, 8}));
}

TEST_F(ImageDrawing, PaintsOnlyWhereItCan)
{
    // The device gets doubled coordinates, 1 to 4 becoming 2 to 8, whereas the bounds stay in the
    // units of the caller.
    context.SetWorldMatrix({2, 0, 0, 2, 0, 0});
    context.outputFlags |= OUTPUT_BOUNDS;
    EXPECT_TRUE(GrePatBlt(context, {1, 1, 4, 4}, PATCOPY));
    EXPECT_EQ(device->target, (RECT{2, 2, 8, 8}));
    EXPECT_EQ(context.bounds, (RECT{1, 1, 4, 4}));
    EXPECT_TRUE(GreFillPixel(context, {5, 6}, GreRed));
    EXPECT_EQ(device->target, (RECT{10, 12, 10, 12}));
    EXPECT_TRUE(ColorIsEqual(GreGetPixel(context, {0, 0}), GreRed));

    // Without the capability both calls still report success but leave the device alone, so the
    // emptied target stays empty.
    device->info.caps = 0;
    device->target = kEmptyRect;
    EXPECT_TRUE(GrePatBlt(context, {1, 1, 4, 4}, PATCOPY));
    EXPECT_TRUE(GreFillPixel(context, {5, 6}, GreRed));
    EXPECT_EQ(device->target, kEmptyRect);
    // With no device to ask, the answer is white and not the red painted last.
    context.DetachDevice();
    EXPECT_TRUE(ColorIsEqual(GreGetPixel(context, {0, 0}), GreWhite));
}

TEST_F(ImageDrawing, TakesClippedPiecesFromTheirPlaceInTheImage)
{
    const CRaster image = RasterMake(50, 50, 24);
    // The second argument makes the recorded path a clip, which takes effect when EndPath is
    // called.
    context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
    context.DrawRect({10, 10, 29, 29});
    ASSERT_TRUE(context.EndPath(false));

    // The image keeps its full box and part, and the clip shows in the piece alone. A pattern has
    // no source to keep in step, so for PatBlt the box itself shrinks.
    GreDrawImage(context, {0, 0, 99, 99}, SRCCOPY, image, nullptr);
    EXPECT_EQ(device->target, (RECT{0, 0, 99, 99}));
    EXPECT_EQ(device->part, (RECT{0, 0, 49, 49}));
    EXPECT_EQ(device->piece, (RECT{10, 10, 29, 29}));
    GrePatBlt(context, {0, 0, 99, 99}, PATCOPY);
    EXPECT_EQ(device->target, (RECT{10, 10, 29, 29}));
}

TEST(TurnedImages, ShowEachPixelInItsPlace)
{
    const CRaster image = MakeChart(3, 2, false);
    // A box whose left exceeds its right, or top its bottom, reads the image backwards in that
    // direction.
    constexpr PIXELBOX kWhole{0, 0, 2, 1}, kMirrored{2, 0, 0, 1}, kUpsideDown{0, 1, 2, 0};
    // In the third case the top left pixel goes to (1, 0) and the bottom left one to (0, 0), a
    // quarter turn clockwise. The page's first row thus reads 12 11: column 1 of row 2, then of
    // row 1. Corners are pixels, so 0 to 2 covers three of them.
    const struct {
        CORNERS corners;
        PIXELBOX part;
        const char* picture;
    } kCases[] = {
        {{{{0, 1}, {0, 0}, {2, 0}, {2, 1}}}, kWhole, "12 22 32\n11 21 31\n00 00 00\n"},
        {{{{0, 1}, {0, 0}, {2, 0}, {2, 1}}}, kUpsideDown, "11 21 31\n12 22 32\n00 00 00\n"},
        {{{{1, 0}, {0, 0}, {0, 2}, {1, 2}}}, kWhole, "12 11 00\n22 21 00\n32 31 00\n"},
        {{{{1, 0}, {0, 0}, {0, 2}, {1, 2}}}, kMirrored, "32 31 00\n22 21 00\n12 11 00\n"},
        {{{{2, 0}, {2, 1}, {0, 1}, {0, 0}}}, kWhole, "31 21 11\n32 22 12\n00 00 00\n"},
        {{{{0, 0}, {0, 1}, {2, 1}, {2, 0}}}, kMirrored, "31 21 11\n32 22 12\n00 00 00\n"},
    };
    for (const auto& [corners, part, picture] : kCases)
        EXPECT_EQ(Describe(DrawTurned(corners, image, DEVCAPS_DISPLAY, 64, &part), 3, 3), picture);
}

// Whatever the clip cuts, and whether the device knows masks or gets single runs.
TEST(TurnedImages, LookTheSameOnEveryDeviceAndInEveryPart)
{
    // The fixed seed repeats the same cases on each run, so the number in a failure message leads
    // back to its case.
    std::mt19937 random(7);
    // The upper end is left out: pick(1, 60) gives 1 to 59, so no chart is empty.
    const auto pick = [&](int32_t from, int32_t to) {
        return from + int32_t(random() % uint32_t(to - from));
    };
    for (int i = 0; i < 200; ++i) {
        const CRaster image = MakeChart(pick(1, 60), pick(1, 60), i % 2);
        const POINT origin{pick(0, 64), pick(0, 64)};
        POINT along{pick(-60, 60), pick(-60, 60)}, down{pick(-60, 60), pick(-60, 60)};
        // These cases have odd numbers and so have holes too; the ones at i % 4 == 3 are turned
        // and have holes.
        if (i % 4 == 1) { // upright
            along = {std::abs(along.x), 0};
            down = {0, std::abs(down.y)};
        }
        const auto corner = [&](int a, int b) {
            return POINT{origin.x + a * along.x + b * down.x, origin.y + a * along.y + b * down.y};
        };
        const CORNERS corners{corner(0, 0), corner(0, 1), corner(1, 1), corner(1, 0)};
        // The whole page, the page made of 16 pixel tiles and the one from a device without
        // DEVCAPS_DISPLAY must agree in each byte.
        const CRaster page = DrawTurned(corners, image, DEVCAPS_DISPLAY);
        EXPECT_EQ(page.pixels, DrawTurned(corners, image, DEVCAPS_DISPLAY, 16).pixels) << i;
        EXPECT_EQ(page.pixels, DrawTurned(corners, image, 0).pixels) << i;

        // Cross product of the two sides, the signed area in pixels. Slivers under 400 stop here,
        // since dividing by a small area makes the tolerance below meaningless.
        const double area = double(along.x) * down.y - double(along.y) * down.x;
        if (std::abs(area) < 400) continue;
        // For these only the covered area is compared, and not even that with holes, where black
        // can also lie inside the image.
        const bool isEnlarged = image.width < 20 || image.height < 20; // pixels share colours then
        CRenderContext context(RC_DC);
        for (POINT at{0, 0}; at.y < 64; ++at.y) {
            for (at.x = 0; at.x < 64; ++at.x) {
                // Black like the unpainted page, so that a pixel which the call leaves alone
                // compares as equal.
                COLORVALUE color = GreBlack;
                const bool isCovered =
                    GreGetTransformedImagePixel(context, corners, image, nullptr, at, color);
                const COLORVALUE shown = RasterGetPixel(page, at);
                if (isEnlarged) {
                    ASSERT_TRUE(image.IsMask() || isCovered == (shown.rgb.r > 0)) << i;
                    continue;
                }
                ASSERT_TRUE(ColorIsEqual(color, shown)) << i << ": " << at.x << ", " << at.y;
                if (!shown.rgb.r) continue;
                // Half a pixel of the image; and, at slanted edges, one and a half of the device.
                const double x = at.x - origin.x, y = at.y - origin.y;
                // Solves (x, y) = a * along + b * down for the share of each side. With along (50,
                // 0), down (0, 40) and x = 25, a is 25 * 40 / 2000 = 0.5, which is column 10 of 21
                // and shows as red 11.
                const double a = (x * down.y - y * down.x) / area * (image.width - 1);
                const double b = (y * along.x - x * along.y) / area * (image.height - 1);
                // For those same sides it is 1.5 * 90 / 2000 = 0.0675, so an image 40 wide may be
                // off by 0.5 + 2.7 columns.
                const double reach =
                    1.5 *
                    (std::abs(along.x) + std::abs(along.y) + std::abs(down.x) + std::abs(down.y)) /
                    std::abs(area);
                EXPECT_NEAR(shown.rgb.r - 1, a, 0.5 + reach * image.width);
                EXPECT_NEAR(shown.rgb.g - 1, b, 0.5 + reach * image.height);
            }
        }
    }
}

// In any corners that an envelope gives them.
TEST(TurnedImages, KeepTheirShapeWhenEnlarged)
{
    const CRaster few = MakeChart(8, 8, false);
    // The same chart with each pixel repeated 8 by 8 times, so (20, 9) repeats (2, 1). Drawn at
    // about its own size, it is the reference for the enlarged small one.
    CRaster many = RasterMake(64, 64, 24);
    for (POINT at{0, 0}; at.y < 64; ++at.y) {
        for (at.x = 0; at.x < 64; ++at.x)
            RasterSetPixel(many, at, RasterGetPixel(few, {at.x / 8, at.y / 8}));
    }
    // The first is no parallelogram: its top edge runs by (20, 10) but its bottom edge by (63,
    // -10).
    constexpr CORNERS kCases[] = {
        {{{20, 0}, {0, 60}, {63, 50}, {40, 10}}},
        {{{3, 0}, {0, 60}, {60, 63}, {63, 3}}}, // by a few degrees: rows end far from each other
        {{{60, 0}, {63, 60}, {3, 63}, {0, 3}}},
    };
    for (const CORNERS& corners : kCases) {
        const CRaster expected = DrawTurned(corners, many, 0), shown = DrawTurned(corners, few, 0);
        for (POINT at{0, 0}; at.y < 64; ++at.y) {
            for (at.x = 0; at.x < 64; ++at.x) {
                const COLORVALUE a = RasterGetPixel(shown, at), b = RasterGetPixel(expected, at);
                ASSERT_NEAR(a.rgb.r, b.rgb.r, 1) << at.x << ", " << at.y;
                ASSERT_NEAR(a.rgb.g, b.rgb.g, 1) << at.x << ", " << at.y;
            }
        }
    }
}

// Rows at such an edge hold half of it.
TEST(TurnedImages, KeepTheirColumnsAlongEdgesThatAreHardlySlanted)
{
    constexpr int32_t kColumns = 16, kLast = 63;
    for (const int32_t slant : {1, 2, -1}) {
        // Moves one side down so that no corner lies above row 0. A slant of -1 gives left 1 and
        // right 0; the lowest corner is at row 42, within the 44 rows checked.
        const int32_t left = std::max(-slant, 0), right = std::max(slant, 0);
        const CORNERS corners{{{0, left}, {0, 40 + left}, {kLast, 40 + right}, {kLast, right}}};
        const CRaster page = DrawTurned(corners, MakeChart(kColumns, 4, false), 0);
        for (POINT at{0, 0}; at.y < 44; ++at.y) {
            for (at.x = 0; at.x <= kLast; ++at.x) {
                const int32_t shown = RasterGetPixel(page, at).rgb.r; // from 1 on
                if (shown == 0) continue;
                // Column 21 of the page should show 21 * 15 / 63 = 5, give or take one, in
                // whatever row it is.
                EXPECT_NEAR(shown - 1, double(at.x) * (kColumns - 1) / kLast, 1) << at.y;
            }
        }
    }
}

// Nothing is compared; each call must return true and come to an end. The first corners lie up to
// 4294967295 apart, more than 32 signed bits hold.
TEST(TurnedImages, SurviveAnyCorners)
{
    const CRaster image = MakeChart(9, 9, true);
    const CORNERS kCases[] = {
        {{{INT32_MIN, INT32_MIN}, {INT32_MAX, 0}, {INT32_MAX, INT32_MAX}, {0, INT32_MAX}}},
        {{{0, 5}, {9, 5}, {60, 5}, {30, 5}}},         // on one row
        {{{0, 0}, {40, 40}, {40, 0}, {0, 40}}},       // crossed
        {{{100, 0}, {120, 20}, {100, 40}, {80, 20}}}, // beside the page
    };
    for (const CORNERS& corners : kCases)
        DrawTurned(corners, image, 0);
}

// As far up as its frame goes, and no farther.
TEST(BentImages, ShowEachPixelWhereTheEnvelopePutsIt)
{
    constexpr int32_t kSide = 30;
    CRenderContext context(RC_DC);
    auto* const device = new PaintDevice(0);
    context.AttachDevice(device);
    context.SetDeviceMatrix({1.0 / kArchUnits, 0, 0, 1.0 / kArchUnits, 0, 0});
    context.outputFlags |= OUTPUT_BOUNDS;
    // The envelope has to stay in force for the mapping of points below as well as for the
    // drawing.
    const TransformLevel level(context, MakeArch());
    EXPECT_TRUE(GreDrawImageTransformed(context, kArchCorners, SRCCOPY,
                                        MakeChart(kSide, kSide, false), nullptr));
    // Leaves out the outermost pixels of the image, where rounding could end up beside it.
    for (int32_t row = 1; row < kSide - 1; ++row) {
        for (int32_t column = 1; column < kSide - 1; ++column) {
            // Finds the pixel's place in the flat box, then sends it through the same envelope as
            // the image. Column 1 is at 1000 + 4000 / 29 = 1137 before bending.
            POINT place{kArchBox.left + (kArchBox.right - kArchBox.left) * column / (kSide - 1),
                        kArchBox.top + (kArchBox.bottom - kArchBox.top) * row / (kSide - 1)};
            CoordMapModelToDevicePoint(context, place);
            const COLORVALUE shown = RasterGetPixel(device->page, place);
            EXPECT_NEAR(shown.rgb.r, column + 1, 1) << column << ' ' << row;
            EXPECT_NEAR(shown.rgb.g, row + 1, 1) << column << ' ' << row;
        }
    }
    // The middle of the top edge rises by 1500, checked to half a pixel. The lower corners don't
    // move, so the bottom stays exact.
    EXPECT_NEAR(context.bounds.top, kArchBox.top - 1500, kArchUnits / 2);
    EXPECT_EQ(context.bounds.bottom, kArchBox.bottom);
}

// They are drawn in parts, which overlap.
TEST(BentImages, ChangeEachPixelOnce)
{
    // One image pixel covers the whole arch, so the raster operation alone decides the colours.
    const auto draw = [](uint32_t rop, const COLORVALUE& color) {
        const Canvas canvas(64, 64);
        CDCRenderContext context(canvas.dc);
        context.SetDeviceMatrix({1.0 / kArchUnits, 0, 0, 1.0 / kArchUnits, 0, 0});
        const TransformLevel level(context, MakeArch());
        CRaster image = RasterMake(1, 1, 24);
        RasterSetPixel(image, {0, 0}, color);
        EXPECT_TRUE(GreDrawImageTransformed(context, kArchCorners, rop, image, nullptr));
        return canvas.Picture();
    };
    // Inverting white paper with white gives black, and doing so twice gives white again. The
    // pictures match only if no pixel is hit a second time.
    EXPECT_EQ(draw(SRCINVERT, GreWhite), draw(SRCCOPY, GreBlack));
}

// However fine its units are.
TEST(BentImages, LeaveRoomInMetafiles)
{
    // With one unit to a pixel the box is 4000 by 3000, which stored at 24 bits would take 36
    // million bytes.
    constexpr uint32_t kMostBytes = 8 << 20;
    for (const uint32_t rop : {SRCCOPY, SRCAND}) {
        const HDC recording = CreateMetaFileA(nullptr);
        {
            // The context has to be gone before the recording is closed, because closing ends the
            // device context it draws into.
            CDCRenderContext context(recording);
            context.SetDeviceMatrix({1, 0, 0, 1, 0, 0});
            const TransformLevel level(context, MakeArch());
            EXPECT_TRUE(GreDrawImageTransformed(context, kArchCorners, rop,
                                                MakeChart(100, 100, false), nullptr));
        }
        const HMETAFILE metafile = CloseMetaFile(recording);
        // Without a buffer the call returns the size needed, or 0 when it fails.
        const uint32_t size = GetMetaFileBitsEx(metafile, 0, nullptr);
        EXPECT_TRUE(size > 0 && size < kMostBytes) << size;
        DeleteMetaFile(metafile);
    }
}
