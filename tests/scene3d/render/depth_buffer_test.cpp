// Faces and lines in the modes with a depth buffer, as a picture of the cells that come out.
#include "scene3d/render/depth_buffer.h"

#include "scene3d/stage.h"

#include <gtest/gtest.h>

namespace
{

// Emits faces and lines into a raster renderer and spells out what its Scan hands back, one letter
// for each cell, so that a test can compare whole rows as text. Nothing is sorted beforehand: the
// depth kept for each cell decides what shows, and a greater z is nearer. The last tests cover the
// work budget that faces use up and the size of the cells, which follows the resolution.
constexpr VEC3F kRed{1, 0, 0}, kGreen{0, 1, 0}, kBlue{0, 0, 1};

struct FIGURE { // two points are a line
    VEC3F colour;
    std::vector<VEC3F> points;
    uint32_t objectTag = 0;
};

// From -2 to 2 it fills the four rows of the stage, and its depth runs evenly from z1 on the left
// to z2 on the right.
FIGURE Panel(const VEC3F& colour, float left, float right, float z1, float z2)
{
    return {colour, {{left, -2, z1}, {right, -2, z2}, {right, 2, z2}, {left, 2, z1}}};
}

std::string Draw(const std::vector<FIGURE>& figures, S3DRENDERMODE mode, int32_t resolution = 96)
{
    Stage stage(8, 4);
    S3DRENDERSTATE state = stage.MakeState(mode);
    CS3dRasterRenderer renderer({0, 0, 7, 3}, {resolution, resolution});
    state.raster = &renderer;
    for (const FIGURE& figure : figures) {
        const CRefHandle<CPaint> paint(new CPaint(figure.colour));
        state.place.material = paint.Get();
        state.objectTag = figure.objectTag;
        EXPECT_TRUE(S3dEmitPrimitive(state, {figure.points, {0, 0, 1}, true}));
    }
    std::string picture;
    int32_t row = -1;
    EXPECT_TRUE(
        renderer.Scan(state, [&](const PIXELBOX& box, const CRaster& pixels, const PIXELBOX& part) {
            // The row starts at -1, so the first box also begins a line. A box writes its left
            // edge before its letters, which shows where a run starts.
            if (box.top != row) picture += '\n';
            row = box.top;
            EXPECT_EQ(box.right - box.left + 1,
                      (part.right - part.left + 1) * (box.bottom - box.top + 1))
                << "cells are square, and the last one whole";
            picture += std::to_string(box.left) + ':';
            for (int32_t x = part.left; x <= part.right; ++x) {
                const COLORVALUE::RGBPARTS color = ColorGetRGB(RasterGetPixel(pixels, {x, 0}));
                picture += LetterOf(RGB(color.r, color.g, color.b));
            }
            return true;
        }));
    return picture;
}

class DepthBuffer : public testing::TestWithParam<S3DRENDERMODE>
{
};

TEST_P(DepthBuffer, ShowsTheNearestFaceInEachPixel)
{
    // Red rises by 12.5 for each pixel. At the middle of the fourth it is at -1.25, behind green,
    // and at the fifth at 11.25, before it, whichever is emitted first.
    const FIGURE red = Panel(kRed, -4, 4, -45, 55), green = Panel(kGreen, -4, 2, 0, 0);
    for (const auto& figures : {std::vector{red, green}, std::vector{green, red}})
        EXPECT_EQ(Draw(figures, GetParam()).substr(0, 11), "\n0:ggggrrrr");
    EXPECT_EQ(
        Draw({Panel(kRed, -4, 0, 0, 0), Panel(kGreen, -2, 3, 0, 0)}, GetParam()).substr(0, 10),
        "\n0:rrrrggg")
        << "the first of those that are equally near";
}

TEST_P(DepthBuffer, DrawsLinesOverFaces)
{
    const FIGURE face = Panel(kRed, -4, 2, 0, 0);
    // Pixel columns are x + 4, so the line takes 1 to 7 and the face 0 to 5. At depth -9 only
    // columns 6 and 7 of the line are left.
    const FIGURE on{kGreen, {{-3, 1, 0}, {3, 1, 0}}}, below{kGreen, {{-3, 1, -9}, {3, 1, -9}}};
    EXPECT_EQ(Draw({on, face}, GetParam()), "\n0:rrrrrr\n0:rggggggg\n0:rrrrrr\n0:rrrrrr");
    EXPECT_EQ(Draw({below, face}, GetParam()), "\n0:rrrrrr\n0:rrrrrrgg\n0:rrrrrr\n0:rrrrrr");
}

INSTANTIATE_TEST_SUITE_P(Modes, DepthBuffer, testing::Values(S3DMODE_GOURAUD, S3DMODE_PIXELS));

TEST(DepthBufferBudget, IsSpentOnWhatFacesCover)
{
    // The clip counts as 100 by 100, so the huge triangle that covers it gives 10000 and not its
    // own area.
    constexpr RECT clip{0, 0, 100, 100};
    const struct {
        std::vector<POINT> corners;
        double pixels;
    } cases[] = {{{{10, 10}, {50, 10}, {50, 30}, {10, 30}}, 800},
                 {{{10, 10}, {50, 10}, {10, 30}}, 400},
                 {{{200, 10}, {5000, 10}, {300, 30}}, 0},
                 {{{-90000, -90000}, {90000, -90000}, {0, 90000}}, 10000},
                 {{{10, 10}, {50, 10}}, 0},
                 {{}, 0}};
    for (const auto& [corners, pixels] : cases) {
        EXPECT_EQ(S3dCountPixels(corners.size(), clip, [&](size_t i) { return corners[i]; }),
                  pixels);
    }

    Stage stage(8, 4);
    S3DRENDERSTATE state = stage.MakeState(S3DMODE_GOURAUD);
    CS3dRasterRenderer renderer({0, 0, 7, 3}, {96, 96});
    state.raster = &renderer;
    const FIGURE face = Panel(kRed, -4, 4, 0, 0);
    // The face covers 8 by 4 pixels. One costs 32 of the 50, and two would need 64.
    state.budget.work = 50;
    for (const bool isEnough : {true, false}) {
        S3dEmitPrimitive(state, {face.points, {0, 0, 1}, true});
        EXPECT_EQ(state.budget.TakeFaces(1), isEnough);
    }
}

TEST(DepthBufferCells, GrowWithTheResolution)
{
    const std::vector figures{Panel(kBlue, -4, 4, 0, 0)};
    // At 300 a cell is 2 pixels wide and high, which leaves 4 by 2 of them, and at 600 it is 4,
    // which leaves one row of two.
    EXPECT_EQ(Draw(figures, S3DMODE_GOURAUD, 300), "\n0:bbbb\n0:bbbb");
    EXPECT_EQ(Draw(figures, S3DMODE_GOURAUD, 600), "\n0:bb");
}

} // namespace
