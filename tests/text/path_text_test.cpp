// Texts along paths: where each letter stands, and on which side of the path the text runs.
#include "text_fixture.h"

#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "textengine/content/character_codes.h"

#include <cmath>

namespace
{

using PathTexts = TextTest;

TEST(PathPlacement, PutsEachLetterOnThePath)
{
    // 1000 to the right, then 3000 down.
    constexpr POINT path[] = {{0, 0}, {1000, 0}, {1000, 3000}};
    constexpr int32_t advances[] = {400, 400, 201};
    // Without a start point the alignment has the whole length of 4000. The advances add up to
    // 1001, so a text to the end begins at 2999, which is 1999 down the second leg. With a start
    // point the text begins, ends or is centred there: ending at {1000, 2000}, 3000 along the
    // path, it begins at 1999, hence y = 999. The point may lie beside the path, as {1040, 500}
    // does.
    const struct {
        uint32_t alignment;
        POINT start;
        POINT letters[3];
    } cases[] = {
        {TEXTPATH_FROM_START, kNoPathStart, {{0, 0}, {400, 0}, {800, 0}}},
        {TEXTPATH_TO_END, kNoPathStart, {{1000, 1999}, {1000, 2399}, {1000, 2799}}},
        // The middle letter begins 100 before the middle of the path.
        {TEXTPATH_CENTRED, kNoPathStart, {{1000, 500}, {1000, 900}, {1000, 1300}}},
        {TEXTPATH_SPREAD, kNoPathStart, {{0, 0}, {1000, 850}, {1000, 2700}}},
        {TEXTPATH_FROM_START, {1040, 500}, {{1000, 502}, {1000, 902}, {1000, 1302}}},
        {TEXTPATH_TO_END, {1000, 2000}, {{1000, 999}, {1000, 1399}, {1000, 1799}}},
        {TEXTPATH_CENTRED, {1000, 2000}, {{1000, 1500}, {1000, 1900}, {1000, 2300}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.alignment << " from " << c.start.x);
        const std::vector<AFFINEMATRIX> letters =
            PathTextPlace(path, c.alignment | TEXTPATH_TURNED, c.start, advances);
        ASSERT_EQ(letters.size(), 3u);
        for (size_t i = 0; i < 3; ++i) {
            EXPECT_NEAR(letters[i].tx, c.letters[i].x, 3);
            EXPECT_NEAR(letters[i].ty, c.letters[i].y, 3);
            // Only letters on the downward leg are checked for their direction, where the sine is
            // 1. For the others the value is compared with itself.
            EXPECT_NEAR(letters[i].b, c.letters[i].x == 1000 ? 1 : letters[i].b, 0.01);
        }
    }
    // Over the corner a letter takes the shortest way.
    const AFFINEMATRIX last =
        PathTextPlace(path, TEXTPATH_TURNED, kNoPathStart, std::vector{400, 400, 400})[2];
    // The third letter begins at 800 and is 400 wide, with 200 left before the corner. Its far end
    // is the point of the second leg at a straight distance of 400, so the cosine is 200 / 400 and
    // the sine the root of 1 - 0.25.
    EXPECT_NEAR(last.a, 0.5, 0.01);
    EXPECT_NEAR(last.b, std::sqrt(0.75), 0.01);
}

TEST(PathPlacement, SpreadsLettersWithEqualGaps)
{
    constexpr int32_t advances[] = {900, 200, 300};
    // On an open path the last letter's centre is as far from the end as the first one's from the
    // start, here 450. So the last begins at 10000 - 450 - 150 = 9400, with gaps of 4150. A path
    // back to its start has a third gap, behind the last letter: (10000 - 1400) / 3 = 2867. On the
    // short path the last letter begins at 400, and the offsets 900 and 1100 shrink in proportion
    // to 327 and 400.
    const struct {
        std::vector<POINT> path;
        int32_t letters[3];
    } cases[] = {{{{0, 0}, {10000, 0}}, {0, 5050, 9400}},
                 {{{0, 0}, {5000, 0}, {0, 0}}, {0, 3767, 3167}}, // the last one on the way back
                 {{{0, 0}, {1000, 0}}, {0, 327, 400}}};          // too short
    for (const auto& c : cases) {
        const std::vector<AFFINEMATRIX> letters =
            PathTextPlace(c.path, TEXTPATH_SPREAD, kNoPathStart, advances);
        for (size_t i = 0; i < 3; ++i)
            EXPECT_EQ(letters[i].tx, c.letters[i]);
    }
}

TEST(PathPlacement, ShapesLettersByMode)
{
    constexpr POINT path[] = {{0, 0}, {3000, 4000}};
    // The path rises 4 for every 3 across, so its cosine is 0.6 and its sine 0.8. Turning uses
    // both. Skewing slopes only the baseline (b), leaning tilts only the uprights (c), and both
    // take the sine, not the tangent of 4 / 3.
    const struct {
        uint32_t mode;
        double a, b, c, d;
    } cases[] = {{TEXTPATH_MOVED, 1, 0, 0, 1},
                 {TEXTPATH_TURNED, 0.6, 0.8, -0.8, 0.6},
                 {TEXTPATH_SKEWED, 1, 0.8, 0, 1},
                 {TEXTPATH_LEANING, 1, 0, -0.8, 1}};
    for (const auto& c : cases) {
        const AFFINEMATRIX letter =
            PathTextPlace(path, c.mode, kNoPathStart, std::vector{500, 500})[1];
        EXPECT_NEAR(letter.a, c.a, 0.01);
        EXPECT_NEAR(letter.b, c.b, 0.01);
        EXPECT_NEAR(letter.c, c.c, 0.01);
        EXPECT_NEAR(letter.d, c.d, 0.01);
        // The place is the same in every mode: 500 along the path, so 0.6 * 500 across and 0.8 *
        // 500 down.
        EXPECT_EQ(letter.tx, 300);
        EXPECT_EQ(letter.ty, 400);
    }
}

TEST_F(PathTexts, KeepToTheirSideOfACircle)
{
    constexpr POINT centre{100000, 100000};
    constexpr double radius = 50000, height = 4000;
    // The range from-to is the distance from the circle in letter heights, positive outside. Outer
    // and inner hold for both directions of the path, while on the baseline the direction decides
    // the side. A distance of 100 moves the letters outwards by about one height.
    const struct {
        int32_t side, distance;
        uint32_t flag; // clockwise
        double from, to;
    } cases[] = {
        {TEXTPATHREC::SIDE_OUTER, 0, 1, 0, 1.2},   {TEXTPATHREC::SIDE_OUTER, 0, 0, 0, 1.2},
        {TEXTPATHREC::SIDE_INNER, 0, 1, -1.2, 0},  {TEXTPATHREC::SIDE_INNER, 0, 0, -1.2, 0},
        {TEXTPATHREC::SIDE_OUTER, 100, 1, 0.8, 2}, {TEXTPATHREC::SIDE_INNER, 100, 1, -2.2, -0.8},
        {TEXTPATHREC::SIDE_BASELINE, 0, 1, 0, 1},  {TEXTPATHREC::SIDE_BASELINE, 0, 0, -1, 0},
    };
    CDCRenderContext context("display", nullptr, nullptr, nullptr);
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.side << ' ' << c.distance << ' ' << c.flag);
        const TextRef text = MakeText("HHHHHHHHHHHHHHHHHHHH");
        TEXTPATHREC path;
        path.mode = TEXTPATH_TURNED;
        path.side = c.side;
        path.distance = c.distance;
        path.flag = c.flag;
        path.startVertex = TEXTPATHREC::kNoVertex;
        ASSERT_TRUE(
            text->SetPath(*new CEllipseShape(GeoRectAround(centre, int64_t(radius))), path));
        TEXTOUTLINES outlines;
        ASSERT_TRUE(text->GetOutlines(context, outlines));
        // An H has a single contour, so contours count as letters here.
        ASSERT_EQ(outlines.contours.shapes.size(), 20u);
        ASSERT_EQ(outlines.runs.size(), 1u);
        EXPECT_EQ(outlines.runs[0].end, 20u);
        double last = 0;
        for (const SHAPEREC& letter : outlines.contours.shapes) {
            for (const POINT& point : letter.points) {
                const double away = std::hypot(point.x - centre.x, point.y - centre.y) - radius;
                EXPECT_GT(away, c.from * height - 150);
                EXPECT_LT(away, c.to * height + 150);
            }
            // Letters follow one another from the left end of the circle.
            const POINT middle = GeoRectCentre(GeoPointsBounds(letter.points));
            // Measured from the left end of the circle, with x mirrored and y growing downwards,
            // so clockwise angles are negative and change sign below. Twenty steps of less than
            // 0.1 stay under 2, well before atan2 jumps at pi.
            const double angle = std::atan2(middle.y - centre.y, centre.x - middle.x);
            const double turned = c.flag ? -angle : angle;
            EXPECT_GT(turned, last);
            EXPECT_LT(turned, last + 0.1);
            last = turned;
        }
    }
}

TEST_F(PathTexts, ReadFromTheLeftWhateverWayALineWasDrawn)
{
    for (const bool isTurned : {false, true}) {
        const POINT left{10000, 50000}, right{60000, 50000};
        const TextRef text = MakeText("words");
        const RECT straight = BoundsOf(*text);
        text->SetText("words "); // with a space that takes no part
        TEXTPATHREC path;
        path.flag = 1;
        path.side = TEXTPATHREC::SIDE_BASELINE;
        path.mode = TEXTPATH_TURNED;
        ASSERT_TRUE(
            text->SetPath(*new CLineShape(isTurned ? right : left, isTurned ? left : right), path));
        const RECT box = BoundsOf(*text);
        EXPECT_NEAR(box.left, left.x, 200);
        EXPECT_NEAR(box.right - box.left, straight.right - straight.left, 200);
        // As y grows downwards, this is above the line: letters turned upside down would hang
        // below it.
        EXPECT_LT(box.top, left.y - 2000);
    }
    // A point is no path.
    const TextRef text = MakeText("words");
    const RECT before = BoundsOf(*text);
    // A line without length has no direction for letters to follow. SetPath refuses it, and the
    // text stays a straight label in its place.
    EXPECT_FALSE(text->SetPath(*new CLineShape({5, 5}, {5, 5}), {}));
    EXPECT_FALSE(text->IsOnPath());
    EXPECT_NEAR(BoundsOf(*text).left, before.left, 60);
}

// Nor is there anywhere else for the text behind them to go.
TEST_F(PathTexts, HaveNoRoomForTabsAndBreaks)
{
    const auto boxWith = [](uint16_t code) {
        const TextRef text = MakeText("");
        TEXTFORMAT format(text->format);
        format.paragraph.tabs = {{30000, 0, ' '}};
        text->SetRuns({{{"two words\rmore", format}}});
        EXPECT_TRUE(text->SetPath(*new CLineShape({10000, 50000}, {90000, 50000}), {}));
        // Cell 3 is the space behind "two". The code is put straight into the content, and the box
        // is then taken from a copy made after the change.
        text->frame->block->content->cells[3].code = code;
        return BoundsOf(*text->Duplicate());
    };
    const RECT box = boxWith(TE_CH_SPACE);
    for (const uint16_t code : {TE_CH_TAB, TE_CH_LINEBREAK, TE_CH_FRAMEBREAK, TE_CH_BREAK_CENTRE})
        EXPECT_EQ(boxWith(code), box) << code;
}

TEST_F(PathTexts, RunAlongTheNextFrame)
{
    const TextRef moved = MakeText("words"), expected = MakeText("words");
    TEXTPATHREC path;
    path.mode = TEXTPATH_TURNED | TEXTPATH_CENTRED;
    path.flag = 1;
    CShape& second = *new CEllipseShape({20000, 0, 90000, 40000});
    expected->SetPath(second, path);
    moved->SetPath(*new CLineShape({0, 0}, {50000, 50000}), path);
    // SetFrame gets no path record, so direction, turning and centring must come from the SetPath
    // before it. Both texts then run along the same ellipse.
    moved->SetFrame(second);
    EXPECT_TRUE(moved->IsOnPath());
    ExpectSameLetters(*moved, *expected);
}

} // namespace
