// Faces over one another in the flat mode: which ones hide which, as a picture.
#include "scene3d/stage.h"
#include "styles/hatches/hatch_fill.h"

#include <gtest/gtest.h>

namespace
{

constexpr VEC3F kRed{1, 0, 0}, kGreen{0, 1, 0}, kBlue{0, 0, 1};

struct FACE {
    VEC3F colour;
    std::vector<VEC3F> points;
};

// The letters of the picture, row by row.
std::string Draw(const std::vector<FACE>& faces, bool exact, bool backward = false,
                 SIZE size = {8, 4}, uint32_t projection = S3DPROJ_PARALLEL,
                 CLineStyle* line = GreNoLine)
{
    Stage stage(size.cx, size.cy);
    stage.context.SetLineStyle(line, false);
    stage.camera.SetProjection(projection);
    S3DRENDERSTATE state = stage.MakeState(S3DMODE_FLAT);
    CS3dPolygonRenderer renderer;
    state.polygons = &renderer;
    for (const FACE& face : faces) {
        CPaint paint(face.colour);
        state.place.material = &paint;
        EXPECT_TRUE(S3dEmitPrimitive(state, {face.points, {0, 0, 1}, true}));
    }
    renderer.Sort(state, exact, true);
    EXPECT_TRUE(renderer.Draw(state, backward));
    return stage.canvas.Picture();
}

// A rectangle whose depth changes evenly from left to right.
FACE Panel(const VEC3F& colour, float left, float right, float bottom, float top, float z1,
           float z2)
{
    return {colour, {{left, bottom, z1}, {right, bottom, z2}, {right, top, z2}, {left, top, z1}}};
}

TEST(PaintersOrder, DrawsWhatIsFartherFirst)
{
    const std::vector<FACE> faces{Panel(kRed, -2, 2, -1, 1, 10, 10),
                                  Panel(kGreen, -4, 4, -2, 2, 0, 0)};
    EXPECT_EQ(Draw(faces, false), "gggggggg\nggrrrrgg\nggrrrrgg\ngggggggg\n");
    EXPECT_EQ(Draw(faces, false, true), "gggggggg\ngggggggg\ngggggggg\ngggggggg\n");
}

// The green one begins farther away, yet lies before the red one where they meet.
TEST(PaintersOrder, ComparesPlanesWhenItIsExact)
{
    const std::vector<FACE> faces{Panel(kRed, 0, 4, -2, 2, 0, 0),
                                  Panel(kGreen, -4, 4, -2, 2, -30, 70)};
    EXPECT_EQ(Draw(faces, false).substr(0, 8), "ggggrrrr");
    EXPECT_EQ(Draw(faces, true).substr(0, 8), "gggggggg");
}

// Rounding has moved the second point off the line between its neighbours.
TEST(PaintersOrder, FindsThePlaneOfOutlinesThatBeginOnALine)
{
    const std::vector<FACE> faces{
        Panel(kRed, 0, 4, -2, 2, 0, 0),
        {kGreen, {{-4, -2, -30}, {0, -2, 20.01f}, {4, -2, 70}, {0, 9, 20}}}};
    EXPECT_EQ(Draw(faces, true).substr(27, 8), ".ggggggg");
}

// The eye is infinitely far away: from the middle of the page it would see the wall's other side.
TEST(PaintersOrder, HidesWhatLiesBehindSteepWallsInParallelProjection)
{
    const std::vector<FACE> faces{Panel(kRed, 5, 9, -6, 6, 400, -400),
                                  Panel(kGreen, 2, 7, -6, 6, -50, -50)};
    EXPECT_EQ(Draw(faces, true, false, {20, 12}).substr(0, 20), "............gggrrrr.");
}

// The green face and the blue one, which lies farther away, share an edge.
TEST(PaintersOrder, KnowsOutlinesThatOnlyTouch)
{
    const std::vector<FACE> faces{{kRed, {{-4, -1, -400}, {0, 0, 0}, {0, 6, -200}, {-4, 5, -600}}},
                                  {kGreen, {{-4, -1, -400}, {0, 0, 0}, {4, -3, 600}, {0, -4, 200}}},
                                  {kBlue, {{0, -6, 200}, {0, 0, 0}, {4, -3, 600}, {4, -9, 800}}}};
    const std::string picture = Draw(faces, true, false, {24, 16}, S3DPROJ_PERSPECTIVE);
    EXPECT_EQ(picture.substr(size_t{25} * 12, 24), "............ggggg.......");
}

// A post that leans away, at the far end of a floor that goes on behind the eye.
TEST(PaintersOrder, KnowsWhatStandsOnTheEdgeOfAVeryLargeFace)
{
    const std::vector<FACE> faces{
        {kRed, {{-12, -6, 0}, {12, -6, 0}, {12, -6, 1100}, {-12, -6, 1100}}},
        {kGreen, {{-2, -6, 150}, {2, -6, 150}, {2, 0, -20}, {-2, 0, -20}}}};
    const std::string picture = Draw(faces, true, false, {24, 16}, S3DPROJ_PERSPECTIVE);
    EXPECT_EQ(picture.substr(size_t{25} * 14, 24), "rrrrrrrrrrggggrrrrrrrrrr");
}

// The blue ones lie over each other in a circle, by less than a cut leaves.
TEST(PaintersOrder, GoesOnWhereFacesCantBeCut)
{
    const std::vector<FACE> faces{{kBlue, {{5, 0, -50}, {-3, -1, 50}, {1, 4, 40}}},
                                  {kBlue, {{0, 0, 30}, {-1, 0, -30}, {1, 1, -10}}},
                                  {kBlue, {{-6, -3, -20}, {3, -3, 10}, {-1, 2, 20}}},
                                  Panel(kRed, 0, 4, -2, 2, 160, 160),
                                  Panel(kGreen, -4, 4, -2, 2, 130, 230)};
    EXPECT_EQ(Draw(faces, true).substr(0, 8), "gggggggg");
}

TEST(PaintersOrder, CutsFacesThatReachThroughEachOther)
{
    const std::vector<FACE> faces{Panel(kRed, -4, 4, -2, 2, -20, 20),
                                  Panel(kGreen, -4, 4, -2, 2, 20, -20)};
    EXPECT_EQ(Draw(faces, true), "ggggrrrr\nggggrrrr\nggggrrrr\nggggrrrr\n");
}

// Their sides lie outside of the picture.
TEST(PaintersOrder, DrawsNoLinesWhereItCuts)
{
    const std::vector<FACE> faces{Panel(kRed, -9, 9, -9, 9, -20, 20),
                                  Panel(kGreen, -9, 9, -9, 9, 20, -20)};
    EXPECT_EQ(Draw(faces, true, false, {8, 2}, S3DPROJ_PARALLEL, GreBlackHairline),
              "ggggrrrr\nggggrrrr\n");
}

// Further cuts put points on the edge between two pieces, and rounding moves them off it.
TEST(PaintersOrder, LeavesNoSeamsWhereItCuts)
{
    const std::vector<FACE> faces{Panel(kRed, -10, 10, -6, 6, 0, 0),
                                  {kGreen, {{8, -5, -10}, {-1, 2, 10}, {-7, 5, 10}}},
                                  {kBlue, {{6, 1, -10}, {3, 0, 10}, {-5, -2, 10}}}};
    const std::string picture = Draw(faces, true, false, {20, 12});
    EXPECT_EQ(picture.find('.'), std::string::npos) << picture;
}

// Each of three bars lies over the next, all the way round.
TEST(PaintersOrder, BreaksACircleOfFaces)
{
    const std::vector<FACE> faces{
        Panel(kRed, -6, 6, 2, 4, 10, -10),
        {kGreen, {{-4, -6, 10}, {-2, -6, 10}, {-2, 6, -10}, {-4, 6, -10}}},
        {kBlue, {{-6, -5, 0}, {-5, -6, 0}, {6, 5, 0}, {5, 6, 0}}}};
    const std::string picture = Draw(faces, true, false, {12, 12});
    const auto at = [&](int x, int y) { return picture[size_t(y * 13 + x)]; };
    EXPECT_EQ(at(3, 3), 'r') << picture;
    EXPECT_EQ(at(3, 8), 'g') << picture;
    EXPECT_EQ(at(8, 3), 'b') << picture;
}

TEST(PaintersOrder, PutsLinesBetweenFaces)
{
    const std::vector<FACE> faces{{kBlue, {{-4, 0.5f, 0}, {4, 0.5f, 0}}},
                                  Panel(kRed, -4, 0, -2, 2, 10, 10),
                                  Panel(kGreen, 0, 4, -2, 2, -10, -10)};
    EXPECT_EQ(Draw(faces, false).substr(9, 8), "rrrrbbbb");
}

// Contours that end with a negative index are holes in what lies around them.
TEST(PolygonOutput, LeavesHolesOpen)
{
    Stage stage(8, 6);
    const S3DRENDERSTATE state = stage.MakeState(S3DMODE_FLAT);
    const std::vector<VEC3F> points{{-4, -3, -9}, {4, -3, -9}, {4, 3, -9}, {-4, 3, -9},
                                    {-2, -1, -9}, {-2, 1, -9}, {2, 1, -9}, {2, -1, -9}};
    CS3dPolygonRenderer renderer;
    renderer.AddPolygon(std::array{0, 1, 2, -3, 4, 5, 6, -7}, points, kRed, 0);
    renderer.Finish(state);
    EXPECT_TRUE(renderer.Draw(state, false));
    EXPECT_EQ(stage.canvas.Picture(),
              "rrrrrrrr\nrrrrrrrr\nrr....rr\nrr....rr\nrrrrrrrr\nrrrrrrrr\n");

    size_t contours = 0;
    EXPECT_FALSE(
        renderer.HandOver(false, [&](const SHAPELIST& outlines, const VEC3F& colour, S3DPART) {
            contours = outlines.shapes.size();
            EXPECT_EQ(colour, kRed);
            return false;
        }));
    EXPECT_EQ(contours, 2u);
}

TEST(PolygonOutput, HandsOverTheSidesThatPiecesHaveOfTheirFace)
{
    Stage stage(8, 4);
    S3DRENDERSTATE state = stage.MakeState(S3DMODE_FLAT);
    CS3dPolygonRenderer renderer;
    for (const FACE& face :
         {Panel(kRed, -4, 4, -2, 2, -20, 20), Panel(kGreen, -4, 4, -2, 2, 20, -20)})
        renderer.AddPolygon(std::array{0, 1, 2, 3}, face.points, face.colour, 0);
    renderer.Sort(state, true, true);
    std::string parts;
    renderer.HandOver(false, [&](const SHAPELIST& outlines, const VEC3F&, S3DPART part) {
        const SHAPEREC& first = outlines.shapes[0];
        parts += std::to_string(part) + (first.closed ? ':' : '-') +
                 std::to_string(first.points.size()) + ' ';
        return true;
    });
    EXPECT_EQ(parts, "0:4 0:4 1:4 2-4 ");
}

// The budget that ends endless scenes leaves ordinary ones whole, however many pixels they take.
TEST(PolygonOutput, ShowsHatchedFacesOnLargePaper)
{
    constexpr int32_t side = 3000;
    constexpr float edge = side / 2;
    const struct {
        size_t families;
        COLORREF middle;
    } cases[] = {{12, RGB(255, 0, 0)}, {1000, RGB(255, 255, 255)}};
    for (const auto& [families, middle] : cases) {
        Stage stage(side, side);
        CHatchFill hatch;
        hatch.lines.assign(families, {HATCHLINE::kCustom, 0, side / 3, 0, 0, PS_DASH});
        hatch.background = GreRed;
        stage.context.SetFillStyle(&hatch, false);
        const std::vector<VEC3F> face{
            {-edge, -edge, 0}, {edge, -edge, 0}, {edge, edge, 0}, {-edge, edge, 0}};
        S3DRENDERSTATE state = stage.MakeState(S3DMODE_FLAT);
        CS3dPolygonRenderer renderer;
        state.polygons = &renderer;
        EXPECT_TRUE(S3dEmitPrimitive(state, {face, {0, 0, 1}, true}));
        renderer.Finish(state);
        EXPECT_TRUE(renderer.Draw(state, false));
        EXPECT_EQ(GetPixel(stage.canvas.dc, side / 2, side / 2), middle) << families;
    }
}

} // namespace
