// Paths: how flags follow from points, and the runs into which drawing and outlines cut them.
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "model/shapes/path_device.h"
#include "model/shapes/stored_shapes.h"

namespace
{
// Checks paths in which each point carries a flag: how the constructor derives flags from a mode,
// how edits keep points and flags together, and how both are cut into runs of lines and curves.
// The tables give flags, from which WithFlags builds a path over zigzag points. A device notes the
// drawing calls as text and names the points in them by number, so a row shows at once which
// points went into which run.
const CGreStartCounter engine;

// Points in a zigzag; x tells which one it is.
std::vector<POINT> Zigzag(size_t count)
{
    std::vector<POINT> points(count);
    // Three points are 0,0 1,10 2,0. No two are alike, so a path over them isn't closed by its
    // points and needs a flag for that.
    for (size_t i = 0; i < count; ++i)
        points[i] = {int32_t(i), int32_t(i % 2 * 10)};
    return points;
}

CPolyCurveShape WithFlags(std::initializer_list<uint8_t> flags)
{
    // The path starts out plain and open, and the loop then sets the flags one by one. The points
    // stay as they are, so a last flag of 128 closes a path whose last point differs from its
    // first.
    CPolyCurveShape path(CURVE_PLAIN, Zigzag(flags.size()), false);
    uint32_t i = 0;
    for (const uint8_t flag : flags)
        path.SetPointFlags(i++, flag);
    return path;
}

class PathDrawing : public testing::Test
{
protected:
    PathDrawing()
    {
        context.AttachDevice(device);
        context.SetFillStyle(&green, false);
    }

    CPathDevice* device = new CPathDevice;
    CRenderContext context{RC_DC};
    CSolidFill green{GreGreen};
};
} // namespace

TEST(PolyCurve, GetsItsFlagsFromItsPoints)
{
    const std::vector<POINT> ring{{0, 0}, {5, 5}, {0, 0}};
    // A ring whose last point equals its first gets the closing flag, 128, without being asked.
    // Otherwise closing adds a point, unless there are just two. Cubics need four points: with
    // six, the first four make one and the last two stay plain. The closing flag is added to the
    // flag of the mode, so 3 becomes 131.
    const struct {
        uint8_t mode;
        std::vector<POINT> points;
        bool close;
        const char* flags;
        // The closing point stands for the first one and isn't counted: the flags 0 0 0 128 belong
        // to four points, of which three are key points.
        uint32_t keyPoints;
    } cases[] = {
        {CURVE_PLAIN, {}, true, "", 0},
        {CURVE_PLAIN, ring, false, "0 0 128", 2},
        {CURVE_PLAIN, Zigzag(3), true, "0 0 0 128", 3},
        {CURVE_PLAIN, Zigzag(2), true, "0 0", 2},
        {CURVE_BEZIER, Zigzag(3), false, "0 0 0", 3},
        {CURVE_BEZIER, Zigzag(4), false, "1 16 16 0", 4},
        {CURVE_BEZIER, Zigzag(6), false, "1 16 16 0 0 0", 6},
        {CURVE_BEZIER, Zigzag(4), true, "1 16 16 0 129", 4},
        {CURVE_SMOOTH, Zigzag(5), false, "0 32 32 32 0", 5},
        {CURVE_BSPLINE, Zigzag(3), true, "3 3 3 131", 3},
    };
    for (const auto& test : cases) {
        const CPolyCurveShape path(test.mode, test.points, test.close);
        EXPECT_EQ(FlagText(path), test.flags);
        EXPECT_EQ(path.GetKeyPointCount(), test.keyPoints) << test.flags;
    }
    // Two points enclose nothing, so the flag alone doesn't close them.
    CPolyCurveShape two = WithFlags({0, POINT_CLOSING});
    EXPECT_FALSE(two.IsClosed());
}

TEST(PolyCurve, IsEdited)
{
    CPolyCurveShape path = WithFlags({1, 16, 16, 1, 16, 16, 128});
    // Flags can't simply be mirrored in a closed path: 128 has to stay at the end and the 1 that
    // starts a cubic at the front. The points do change places, hence 6 comes first.
    path.Reverse();
    EXPECT_EQ(FlagText(path), "1 16 16 1 16 16 128");
    EXPECT_EQ(path.GetPoint(0).x, 6);
    CPolyCurveShape open = WithFlags({1, 16, 16, 0});
    open.Reverse();
    EXPECT_EQ(FlagText(open), "0 16 16 1");

    open.InsertPoint(1, 32, {9, 9});
    // Index 5 is the current number of points, so these two go to the end, both with flag 3.
    open.InsertPoints(5, 3, Zigzag(2));
    EXPECT_EQ(PointText(open.GetPoints()), "3,10 9,9 2,0 1,10 0,0 0,0 1,10");
    EXPECT_EQ(FlagText(open), "0 32 16 16 1 3 3");
    // Four points go, from index 2 on, which leaves 3,10 9,9 1,10. Then point 1 becomes 0,0 with
    // flag 2, and the first two points move.
    open.RemovePoints(2, 4);
    open.SetPoints(1, 2, Zigzag(1));
    // The sum stops at the largest value instead of wrapping around: 10 + 2147483647 stays
    // 2147483647.
    open.OffsetRange({1, INT32_MAX}, 0, 2);
    EXPECT_EQ(PointText(open.GetPoints()), "4,2147483647 1,2147483647 1,10");
    EXPECT_EQ(FlagText(open), "0 2 3");
}

TEST(PolyCurve, GivesOneOutline)
{
    // An outline of n cubic pieces has 1 + 3n points: flags 0 0 0 make two straight pieces, hence
    // 7, and 0 1 16 16 0 0 make line, cubic, line, hence 10. A closed path such as 0 0 128 has its
    // first point once more at the end, so 7 becomes 8.
    const struct {
        std::initializer_list<uint8_t> flags;
        size_t beziers, lines; // points; 0: no outline
    } cases[] = {
        {{0}, 0, 0},
        {{0, 0, 0}, 7, 3},
        {{0, 1, 16, 16, 0, 0}, 10, 0},
        {{1, 16, 16}, 7, 3}, // a piece of a cubic is straight
        {{1, 16, 16, 1, 16}, 7, 0},
        {{0, 0, 128}, 8, 4}, // closed by its first point
        {{3, 3, 3, 3}, 10, 0},
        {{0, 32, 32, 0}, 10, 0},
        {{0, 0, 3, 3, 0, 0}, 16, 0},
    };
    for (const auto& test : cases) {
        const CPolyCurveShape path = WithFlags(test.flags);
        SHAPELIST outline;
        EXPECT_EQ(path.AppendToShapeList(outline, true, 1), test.beziers > 0) << FlagText(path);
        ASSERT_EQ(outline.shapes.size(), test.beziers > 0) << FlagText(path);
        if (test.beziers == 0) continue;
        EXPECT_EQ(outline.shapes[0].points.size(), test.beziers) << FlagText(path);
        EXPECT_TRUE(path.AppendToShapeList(outline, false, 1));
        // The second call adds its outline behind the first one, hence index 1.
        const SHAPEREC& lines = outline.shapes[1];
        EXPECT_EQ(lines.kind, SHAPE_POLYLINE);
        EXPECT_EQ(lines.points.front(), path.GetPoint(0)) << FlagText(path);
        // However a curve is divided into lines, its ends have to be exact. A closed path comes
        // back to its first point, not to the one with the closing flag.
        EXPECT_EQ(lines.points.back(),
                  path.GetPoint(path.HasClosingFlag() ? 0 : path.GetPointCount() - 1))
            << FlagText(path);
        // Zero in this column means that the number isn't checked, which goes for the rows with
        // curves.
        if (test.lines > 0) {
            EXPECT_EQ(lines.points.size(), test.lines) << FlagText(path);
        }
    }
}

TEST_F(PathDrawing, DrawsEachRunWithOneCall)
{
    // A single run is drawn directly, several are put into one path. Neighbouring runs share the
    // point where they meet: in 0 1 16 16 0 0 the lines end at point 1, where the cubic starts,
    // and go on from point 4, where it ends.
    const struct {
        std::initializer_list<uint8_t> flags;
        const char* calls;
    } cases[] = {
        {{0}, ""},
        {{0, 0, 0}, "polyline 0,1,2"},
        {{0, 0, 128}, "closed polyline 0,1,2"},
        {{0, 1, 16, 16, 0, 0}, "(path polyline 0,1 bezier 1,2,3,4 polyline 4,5)"},
        {{0, 1, 16, 16, 0, 128}, "(closed path polyline 0,1 bezier 1,2,3,4 polyline 4,5)"},
        {{1, 16, 16}, "polyline 0,1,2"},
        {{3, 3, 3, 131}, "closed bspline 0,1,2,3"},
        {{0, 32, 32, 32, 32, 0}, "curve 0,1,2,3,4,5"},
        {{0, 3, 3, 0, 0}, "(path bspline 0,1,2,3 polyline 3,4)"},
        {{1, 3, 3, 3}, "(path polyline 0,1 bspline 1,2,3)"}, // the node isn't the curve's
        {{1, 16, 16, 1, 32, 0}, "(path bezier 0,1,2,3 polyline 3,4 curve 4,5)"},
    };
    for (const auto& test : cases) {
        CPolyCurveShape path = WithFlags(test.flags);
        device->calls.clear();
        EXPECT_TRUE(path.Render(context, 0));
        EXPECT_EQ(device->calls, test.calls) << FlagText(path);
    }

    // A part of a curve needs the neighbours that shape it: points 3 and 4 of the long curve are
    // drawn from points 1 to 6. In a ring the neighbours are taken across the joint, where the
    // closing point counts as point 0, so the part 0,1 is drawn from 3,4,5,0,1,2,3. A single point
    // draws nothing.
    const struct {
        std::initializer_list<uint8_t> flags;
        uint32_t first, count;
        const char* calls;
    } parts[] = {
        {{0, 0, 0, 0, 0}, 1, 2, "polyline 1,2"},
        {{0, 0, 0, 0, 0}, 4, 1, ""},
        {{1, 16, 16, 1, 16, 16, 0}, 3, 4, "bezier 3,4,5,6"},
        {{0, 32, 32, 32, 32, 32, 32, 0}, 3, 2, "curve/3 1,2,3,4,5,6"}, // as in the whole curve
        {{1, 3, 3, 3, 3, 3, 0}, 2, 2, "bspline/1 1,2,3,4,5"},
        {{3, 3, 3, 3, 3, 3, 131}, 0, 2, "bspline/3 3,4,5,0,1,2,3"}, // around the joint
        {{3, 3, 3, 3, 3, 3, 131}, 5, 2, "bspline/3 3,4,5,0,1,2"},
        {{3, 3, 3, 3, 131}, 0, 3, "bspline 0,1,2,3,4"}, // the whole ring
        {{3, 3, 3, 3, 131}, 1, 3, "bspline/3 1,2,3,0,1,2,3"},
        {{3, 3, 3, 3, 3, 3, 3, 131}, 1, 6, "bspline 0,1,2,3,4,5,6,7"},
    };
    for (const auto& test : parts) {
        CPolyCurveShape path = WithFlags(test.flags);
        device->calls.clear();
        EXPECT_TRUE(path.RenderRange(context, test.first, test.count));
        EXPECT_EQ(device->calls, test.calls) << FlagText(path);
    }

    // These 94 points make 31 cubics, too many for one call. The cut at 84 = 3 * 28 lies between
    // two cubics, and point 84 stands on both sides of it so that the pieces join.
    CPolyCurveShape longPath(CURVE_BEZIER, Zigzag(3 * 31 + 1), false);
    device->calls.clear();
    longPath.Render(context, 0);
    EXPECT_NE(device->calls.find(",83,84 bezier 84,85,"), std::string::npos) << device->calls;
}
