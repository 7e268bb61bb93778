// Shapes pixel by pixel: the rules as pictures, then what must hold for any figure.
#include "canvas.h"
#include "described_device.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <cmath>
#include <random>
#include <span>
#include <vector>

namespace
{

// Draws figures on small canvases and compares them as text, with one letter for each pixel. What
// is expected comes from three sources: pictures written by hand, the same figure painted in
// another way, and a rule worked out for each pixel apart from the drawing code. RandomFigure and
// the fixed seeds make a failing round repeatable. SelectedPen must be declared after its canvas,
// so that it goes first: it selects the stock pen and only then deletes its own, while the context
// still lives.
class SelectedPen
{
public:
    SelectedPen(HDC dc, uint32_t style, int width, COLORREF color = RGB(255, 0, 0)) : dc(dc)
    {
        const LOGPEN record{style, {width, 0}, color};
        pen = CreatePenIndirect(&record);
        SelectObject(dc, pen);
    }
    SelectedPen(const SelectedPen&) = delete;
    ~SelectedPen()
    {
        SelectObject(dc, GetStockObject(BLACK_PEN));
        DeleteObject(pen);
    }

private:
    const HDC dc;
    HPEN pen;
};

// On a display the pixel at the end is left out, so a line from a point to itself paints nothing.
void Line(HDC dc, POINT from, POINT to)
{
    const POINT points[] = {from, to};
    Polyline(dc, points, 2);
}

// A polygon of two points paints both ends on every device.
void WholeLine(HDC dc, POINT from, POINT to)
{
    const POINT points[] = {from, to};
    Polygon(dc, points, 2);
}

// The pen is red, the brush black.
struct PictureCase {
    const char* name;
    uint32_t penStyle;
    // 0 asks for the thinnest line, one pixel wide.
    int penWidth;
    int width, height;
    // The lambdas capture nothing, so they convert to plain function pointers and the table can be
    // constexpr.
    void (*draw)(HDC dc);
    // Rows from the top, each closed by a line break: 'r' is red, 'b' blue, '#' black and '.' the
    // white ground.
    const char* picture;
};

constexpr POINT kTriangle[] = {{0, 0}, {4, 0}, {0, 4}};
// Without a pen, row 1 has its left edge at x = 2 and its right edge at x = 4. The left one
// belongs to the figure and the right one does not, so pixels 2 and 3 are painted.
constexpr POINT kDiamond[] = {{3, 0}, {6, 3}, {3, 6}, {0, 3}};
// Both boxes run the same way round, so the inner one has winding 2. That is not zero and fills,
// but it is an even number of crossings and leaves a hole when alternate.
constexpr POINT kTwoBoxes[] = {{0, 0}, {7, 0}, {7, 5}, {0, 5}, {2, 1}, {5, 1}, {5, 4}, {2, 4}};
constexpr int kTwoBoxCounts[] = {4, 4};
constexpr POINT kBend[] = {{1, 1}, {1, 4}, {5, 4}};
// The control points lie above the canvas, but the curve only reaches y = (6 - 3 * 2 - 3 * 2 + 6)
// / 8 = 0 at its middle, where x is 4.
constexpr POINT kCurve[] = {{0, 6}, {0, -2}, {8, -2}, {8, 6}};

constexpr PictureCase kPictures[] = {
    {"polygon", PS_NULL, 0, 6, 5, [](HDC dc) { Polygon(dc, kTriangle, 3); },
     "####..\n###...\n##....\n#.....\n......\n"},
    {"diamond", PS_NULL, 0, 8, 6, [](HDC dc) { Polygon(dc, kDiamond, 4); },
     "........\n..##....\n.####...\n######..\n.####...\n..##....\n"},
    {"diamond with pen", PS_SOLID, 0, 8, 7, [](HDC dc) { Polygon(dc, kDiamond, 4); },
     "...r....\n..r#r...\n.r###r..\nr#####r.\n.r###r..\n..r#r...\n...r....\n"},
    {"a hole by alternate filling", PS_NULL, 0, 8, 5,
     [](HDC dc) { PolyPolygon(dc, kTwoBoxes, kTwoBoxCounts, 2); },
     "#######.\n##...##.\n##...##.\n##...##.\n#######.\n"},
    {"no hole by winding", PS_NULL, 0, 8, 5,
     [](HDC dc) {
         SetPolyFillMode(dc, WINDING);
         PolyPolygon(dc, kTwoBoxes, kTwoBoxCounts, 2);
     },
     "#######.\n#######.\n#######.\n#######.\n#######.\n"},

    {"rectangle", PS_SOLID, 0, 6, 5, [](HDC dc) { Rectangle(dc, 0, 0, 5, 4); },
     "rrrrr.\nr###r.\nr###r.\nrrrrr.\n......\n"},
    {"rectangle without pen", PS_NULL, 0, 6, 5, [](HDC dc) { Rectangle(dc, 5, 4, 0, 0); },
     "####..\n####..\n####..\n......\n......\n"},
    {"ellipse", PS_SOLID, 1, 8, 6, [](HDC dc) { Ellipse(dc, 0, 0, 8, 6); },
     "..rrrr..\n.r####r.\nr######r\nr######r\n.r####r.\n..rrrr..\n"},
    {"ellipse without pen", PS_NULL, 0, 8, 6, [](HDC dc) { Ellipse(dc, 0, 0, 8, 6); },
     ".#####..\n#######.\n#######.\n#######.\n.#####..\n........\n"},
    {"rounded box", PS_SOLID, 0, 12, 6, [](HDC dc) { RoundRect(dc, 0, 0, 12, 6, 8, 6); },
     "..rrrrrrrr..\n.r########r.\nr##########r\nr##########r\n.r########r.\n..rrrrrrrr..\n"},

    {"hairline down", PS_SOLID, 0, 5, 2, [](HDC dc) { WholeLine(dc, {0, 0}, {4, 1}); },
     "rr...\n..rrr\n"},
    {"hairline up", PS_SOLID, 0, 5, 2, [](HDC dc) { WholeLine(dc, {0, 1}, {4, 0}); },
     "...rr\nrrr..\n"},
    {"steep hairline", PS_SOLID, 0, 2, 5, [](HDC dc) { WholeLine(dc, {0, 4}, {1, 0}); },
     ".r\n.r\n.r\nr.\nr.\n"},
    {"polyline without its end", PS_SOLID, 0, 7, 5, [](HDC dc) { Polyline(dc, kBend, 3); },
     ".......\n.r.....\n.r.....\n.r.....\n.rrrr..\n"},
    {"lines of one pixel, closed or not", PS_SOLID, 0, 5, 1,
     [](HDC dc) {
         // Paints pixel 0 alone. The next line starts where it ends and paints nothing, while the
         // closed one at 4 paints its single pixel.
         Line(dc, {0, 0}, {1, 0});
         Line(dc, {2, 0}, {2, 0});
         WholeLine(dc, {4, 0}, {4, 0});
     },
     "r...r\n"},

    {"dashes with gaps in the background colour", PS_DOT, 0, 13, 2,
     [](HDC dc) {
         SetBkColor(dc, RGB(0, 0, 255));
         // Dashes and gaps are 4 pixels each and are counted from the first point: 0 to 3 red, 4
         // to 7 blue, 8 to 11 red, and 12 is the end left out.
         Line(dc, {0, 0}, {12, 0});
         SetBkMode(dc, TRANSPARENT);
         // Drawn from the right, so the dashes count from 12 downwards: 12 to 9 and 4 to 1 are
         // red. The gaps stay white because the background is transparent now.
         Line(dc, {12, 1}, {0, 1});
     },
     "rrrrbbbbrrrr.\n.rrrr....rrrr\n"},
    {"dashes go on around corners", PS_DOT, 0, 7, 7,
     [](HDC dc) {
         SetBkMode(dc, TRANSPARENT);
         SelectObject(dc, GetStockObject(NULL_BRUSH));
         // The outline has 24 pixels, three times a dash and a gap. It runs clockwise from the top
         // left: 4 red, then a gap that takes the corner and one pixel below it, then red from row
         // 2 to row 5.
         Rectangle(dc, 0, 0, 7, 7);
     },
     "rrrr...\n.......\n......r\n......r\n......r\nr.....r\nrrr....\n"},

    {"wide pen", PS_SOLID, 4, 11, 8, [](HDC dc) { Line(dc, {3, 4}, {8, 4}); },
     "...........\n...........\n..rrrrrrr..\n.rrrrrrrrr.\n.rrrrrrrrr.\n..rrrrrrr..\n"
     "...........\n...........\n"},
    {"wide pen aslant", PS_SOLID, 3, 7, 6, [](HDC dc) { Line(dc, {1, 1}, {5, 4}); },
     "rrr....\nrrrr...\nrrrrr..\n..rrrrr\n...rrrr\n....rrr\n"},
    {"wide pen around a box", PS_SOLID, 2, 9, 7, [](HDC dc) { Rectangle(dc, 1, 1, 8, 6); },
     "rrrrrrrr.\nrrrrrrrr.\nrr####rr.\nrr####rr.\nrrrrrrrr.\nrrrrrrrr.\n.........\n"},
    {"wide pen inside a box", PS_INSIDEFRAME, 2, 9, 7, [](HDC dc) { Rectangle(dc, 1, 1, 8, 6); },
     ".........\n.rrrrrrr.\n.rrrrrrr.\n.rr###rr.\n.rrrrrrr.\n.rrrrrrr.\n.........\n"},
    {"wide pen around a box with round corners", PS_SOLID, 3, 16, 12,
     [](HDC dc) { RoundRect(dc, 1, 1, 15, 11, 8, 8); },
     "...rrrrrrrrrr...\n.rrrrrrrrrrrrrr.\n.rrrrrrrrrrrrrr.\nrrrr########rrrr\n"
     "rrr##########rrr\nrrr##########rrr\nrrr##########rrr\nrrr##########rrr\n"
     "rrrr########rrrr\n.rrrrrrrrrrrrrr.\n.rrrrrrrrrrrrrr.\n...rrrrrrrrrr...\n"},
    {"wide pen inside a box with round corners", PS_INSIDEFRAME, 3, 16, 12,
     [](HDC dc) { RoundRect(dc, 1, 1, 15, 11, 8, 8); },
     "................\n....rrrrrrrr....\n..rrrrrrrrrrrr..\n..rrrrrrrrrrrr..\n"
     ".rrrr######rrrr.\n.rrr########rrr.\n.rrr########rrr.\n.rrrr######rrrr.\n"
     "..rrrrrrrrrrrr..\n..rrrrrrrrrrrr..\n....rrrrrrrr....\n................\n"},

    {"arc", PS_SOLID, 0, 9, 9, [](HDC dc) { Arc(dc, 0, 0, 9, 9, 20, 4, 4, -20); },
     "....rrr..\n.......r.\n........r\n........r\n........r\n.........\n.........\n.........\n"
     ".........\n"},
    {"chord", PS_SOLID, 0, 9, 9, [](HDC dc) { Chord(dc, 0, 0, 9, 9, 20, 4, 4, -20); },
     "....rrr..\n.....r#r.\n......r#r\n.......rr\n........r\n.........\n.........\n.........\n"
     ".........\n"},
    {"pie", PS_SOLID, 0, 9, 9, [](HDC dc) { Pie(dc, 0, 0, 9, 9, 4, -20, 20, 4); },
     "..rrr....\n.r##r....\nr###r....\nr###r....\nr###rrrrr\nr#######r\nr#######r\n.r#####r.\n"
     "..rrrrr..\n"},
    {"whole ellipse", PS_SOLID, 0, 9, 9, [](HDC dc) { Arc(dc, 0, 0, 9, 9, 9, 9, 7, 7); },
     "..rrrrr..\n.r.....r.\nr.......r\nr.......r\nr.......r\nr.......r\nr.......r\n.r.....r.\n"
     "..rrrrr..\n"},
    {"flat arc", PS_SOLID, 0, 5, 2, [](HDC dc) { Arc(dc, 0, 1, 5, 2, 9, 9, 7, 7); },
     ".....\nrrrrr\n"},
    {"curve", PS_SOLID, 0, 9, 7, [](HDC dc) { PolyBezier(dc, kCurve, 4); },
     "...rrr...\n..r...r..\n.r.....r.\n.r.....r.\n.r......r\nr.......r\nr........\n"},
};

TEST(Shapes, PaintExactPixels)
{
    for (const PictureCase& test : kPictures) {
        // Each case has a canvas of its own, so a mode set by one lambda does not reach the next
        // case.
        const Canvas canvas(test.width, test.height);
        const SelectedPen pen(canvas.dc, test.penStyle, test.penWidth);
        SelectObject(canvas.dc, GetStockObject(BLACK_BRUSH));
        test.draw(canvas.dc);
        EXPECT_EQ(canvas.Picture(), test.picture) << test.name;
    }
}

// A random figure for all calls, partly outside of a 40 x 40 canvas.
class RandomFigure
{
public:
    // Number uses the generator, so random must be declared before kind, as members are
    // initialised in the order of their declaration. The order of the draws below fixes what
    // figure a seed gives.
    explicit RandomFigure(uint32_t seed) : random(seed), kind(Number(0, 9))
    {
        for (POINT& point : points) {
            point = {Number(-15, 55), Number(-15, 55)};
        }
        // The range takes in all styles between these two, so PS_NULL occurs as well and some
        // figures have no outline.
        penStyle = uint32_t(Number(PS_SOLID, PS_INSIDEFRAME));
        // One in three pens is wide, from 2 to 9 pixels; the others are one pixel wide, where
        // dashes can show.
        penWidth = Number(0, 2) == 0 ? Number(2, 9) : 1;
        fillMode = Number(ALTERNATE, WINDING);
    }

    // Changes nothing in the figure, so a test can draw the same one on two contexts and compare
    // them.
    void Draw(HDC dc) const
    {
        // Three polygons that use up all 10 points.
        constexpr int kCounts[] = {3, 5, 2};
        // Names the first four points for the figures made from a box and up to two more points.
        // The box may have its corners in any order.
        const auto& [a, b, c, d] = reinterpret_cast<const POINT(&)[4]>(points);
        SetPolyFillMode(dc, fillMode);
        switch (kind) {
        case 0:
            Polygon(dc, points, 10);
            break;
        case 1:
            PolyPolygon(dc, points, kCounts, 3);
            break;
        case 2:
            Polyline(dc, points, 6);
            break;
        case 3:
            // One start and two curves of three points each.
            PolyBezier(dc, points, 7);
            break;
        case 4:
            Rectangle(dc, a.x, a.y, b.x, b.y);
            break;
        case 5:
            Ellipse(dc, a.x, a.y, b.x, b.y);
            break;
        case 6:
            RoundRect(dc, a.x, a.y, b.x, b.y, c.x, c.y);
            break;
        case 7:
            Arc(dc, a.x, a.y, b.x, b.y, c.x, c.y, d.x, d.y);
            break;
        case 8:
            Chord(dc, a.x, a.y, b.x, b.y, c.x, c.y, d.x, d.y);
            break;
        default:
            Pie(dc, a.x, a.y, b.x, b.y, c.x, c.y, d.x, d.y);
        }
    }

    // Also serves the tests: a number drawn after construction varies the surroundings without
    // changing the figure of that seed.
    int Number(int first, int last) { return std::uniform_int_distribution(first, last)(random); }

    std::mt19937 random;
    int kind;
    POINT points[10];
    uint32_t penStyle;
    int penWidth, fillMode;
};

TEST(Shapes, PaintNoPixelTwiceWhenInverting)
{
    for (uint32_t seed = 0; seed < 1000; ++seed) {
        const RandomFigure figure(seed);
        const Canvas copied(40, 40), inverted(40, 40);
        // XOR with red turns white into cyan, and a second time turns it back into white. A pixel
        // painted twice would therefore be missing from the inverted picture.
        SetROP2(inverted.dc, R2_XORPEN);
        const HBRUSH brush = CreateSolidBrush(RGB(255, 0, 0));
        for (const HDC dc : {copied.dc, inverted.dc}) {
            const SelectedPen pen(dc, figure.penStyle, figure.penWidth);
            // Pen, brush and the gaps of dashes are all red, so the copied picture has only red
            // and white and can be translated letter by letter.
            SetBkColor(dc, RGB(255, 0, 0));
            SelectObject(dc, brush);
            figure.Draw(dc);
            // Takes the shared brush out of the context before it is deleted at the end of the
            // round.
            SelectObject(dc, GetStockObject(WHITE_BRUSH));
        }
        std::string expected = copied.Picture();
        std::ranges::replace(expected, 'r', 'c');
        ASSERT_EQ(inverted.Picture(), expected) << "seed " << seed << ", kind " << figure.kind;
        DeleteObject(brush);
    }
}

TEST(Shapes, ClippingChangesNoPixelWithinTheClip)
{
    for (uint32_t seed = 0; seed < 1000; ++seed) {
        RandomFigure figure(seed);
        const Canvas whole(40, 40), clipped(40, 40);
        // Left and top are at most 20, right and bottom at least 20, so the corners never change
        // sides. The clip can still be empty, as with 20 and 20.
        const HRGN clip = CreateRectRgn(figure.Number(0, 20), figure.Number(0, 20),
                                        figure.Number(20, 40), figure.Number(20, 40));
        const HRGN hole = CreateRectRgn(15, 12, 27, 25);
        // Odd seeds cut a hole, so a single row of a figure can be split into two visible parts.
        if (seed % 2 != 0) CombineRgn(clip, clip, hole, RGN_DIFF);
        // The context takes a copy, so the region itself can still be used to work out what is
        // hidden.
        SelectClipRgn(clipped.dc, clip);
        for (const HDC dc : {whole.dc, clipped.dc}) {
            const SelectedPen pen(dc, figure.penStyle, figure.penWidth);
            SelectObject(dc, GetStockObject(BLACK_BRUSH));
            // Blue gaps differ from the red pen, so a dash that shifts because of the clip shows
            // up.
            SetBkColor(dc, RGB(0, 0, 255));
            figure.Draw(dc);
        }
        // What the clip hides is white on both from now on.
        const HRGN hidden = CreateRectRgn(0, 0, 40, 40);
        // All of the canvas that the clip leaves out.
        CombineRgn(hidden, hidden, clip, RGN_DIFF);
        FillRgn(whole.dc, hidden, HBRUSH(GetStockObject(WHITE_BRUSH)));
        SelectClipRgn(clipped.dc, nullptr);
        ASSERT_EQ(clipped.Picture(), whole.Picture())
            << "seed " << seed << ", kind " << figure.kind;
        for (const HRGN region : {clip, hole, hidden}) {
            DeleteObject(region);
        }
    }
}

// The rule itself, asked of every single pixel: which edges cross its row at its middle or left
// of it.
bool IsInPolygon(std::span<const POINT> points, int mode, int64_t x, int64_t y)
{
    int winding = 0, crossings = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        // The last point is joined to the first, so callers need not repeat it.
        POINT from = points[i], to = points[(i + 1) % points.size()];
        const int direction = from.y < to.y ? 1 : -1;
        // From here on the edge runs downwards, and only direction remembers which way it went.
        if (direction < 0) std::swap(from, to);
        // The upper end counts and the lower one does not, so a corner between two edges that both
        // go down is met once. Level edges drop out here too, which keeps height above zero below.
        if (y < from.y || y >= to.y) continue;
        const int64_t width = int64_t{to.x} - from.x, height = int64_t{to.y} - from.y;
        // Compares x with the edge's place on this row without dividing. For the edge {3, 0} to
        // {0, 3} at y = 1, x = 2 gives -3 against -3 and counts, while x = 1 gives -6 and does
        // not. With coordinates up to 1 << 30, the products stay within 64 bits.
        if ((x - from.x) * height < (y - from.y) * width) continue;
        winding += direction;
        ++crossings;
    }
    return mode == WINDING ? winding != 0 : crossings % 2 != 0;
}

TEST(Shapes, FillWhatPolygonsEnclose)
{
    std::mt19937 random(7);
    for (int round = 0; round < 600; ++round) {
        const int mode = round % 2 != 0 ? WINDING : ALTERNATE;
        // Takes turns between huge, middling and small figures. The huge ones mostly cross the
        // canvas with edges whose ends are far away.
        const int reach = round % 3 == 0 ? 1 << 30 : round % 3 == 1 ? 3000 : 40;
        std::uniform_int_distribution<int> number(-reach, reach + 30);
        std::vector<POINT> points(size_t(3 + round % 12));
        for (POINT& point : points) {
            // The range ends 30 above reach, so the largest one is cut back to 1 << 30.
            point = {std::min(number(random), 1 << 30), std::min(number(random), 1 << 30)};
        }
        // In four of every eight rounds each second point takes the x of the one before it.
        for (size_t i = 1; i < points.size() && round % 8 > 3; i += 2) // with upright edges
            points[i].x = points[i - 1].x;
        // Two in twenty rounds use a long, low canvas, where an edge can run far along a single
        // row.
        const bool isWide = round % 20 < 2;
        const Canvas canvas(isWide ? 2200 : 70, isWide ? 2 : 9);
        SelectObject(canvas.dc, GetStockObject(NULL_PEN));
        SelectObject(canvas.dc, GetStockObject(BLACK_BRUSH));
        SetPolyFillMode(canvas.dc, mode);
        Polygon(canvas.dc, points.data(), int(points.size()));
        std::string expected;
        for (int y = 0; y < canvas.height; ++y) {
            for (int x = 0; x < canvas.width; ++x) {
                expected += IsInPolygon(points, mode, x, y) ? '#' : '.';
            }
            expected += '\n';
        }
        ASSERT_EQ(canvas.Picture(), expected) << "round " << round;
    }
}

// The rule again: nearer than half the width. All lengths are in half pixels.
bool IsInWideLine(POINT from, POINT to, int width, int64_t x, int64_t y)
{
    using Wide = __int128;
    // An even width has no middle pixel, so the line lies half a pixel to the upper left. With
    // width 4 and y = 4, rows 2 to 5 are -3, -1, 1 and 3 half pixels away and are painted, while
    // row 6 is 5 away and is not.
    const int even = width % 2 == 0 ? 1 : 0;
    const int64_t u = 2 * (x - from.x) + even, v = 2 * (y - from.y) + even;
    const int64_t dx = 2 * (int64_t{to.x} - from.x), dy = 2 * (int64_t{to.y} - from.y);
    const auto square = [](int64_t a, int64_t b) { return Wide{a} * a + Wide{b} * b; };
    // Measures the pixel along the line and across it, both multiplied by the line's length. With
    // ends near 1 << 28 the square of across goes far beyond 64 bits, hence the wider type.
    const Wide along = Wide{u} * dx + Wide{v} * dy, across = Wide{u} * dy - Wide{v} * dx;
    const Wide length = square(dx, dy), nearest = Wide{width} * width;
    // Before the start, the distance to that end counts, which makes the ends round. A line of no
    // length always returns here, as along is 0.
    if (along <= 0) return square(u, v) < nearest;
    if (along >= length) return square(u - dx, v - dy) < nearest;
    // The distance squared is across * across / length; multiplying the other side instead keeps
    // the test exact.
    return across * across < nearest * length;
}

// Slices that touch leave no gap and lie over no other one, and arcs are parts of the circle.
TEST(Shapes, PutArcsTogetherToCircles)
{
    std::mt19937 random(5);
    const auto number = [&](int first, int last) {
        return std::uniform_int_distribution(first, last)(random);
    };
    for (int round = 0; round < 300; ++round) {
        const int left = number(0, 20), top = number(0, 20);
        const int right = left + number(3, 20), bottom = top + number(3, 20);
        std::vector<POINT> rays;
        // Angles grow by 0.1 to 3 and stay below 6, less than a full turn, so the rays go round
        // once and in order. The sine is negated because y grows downwards.
        for (double at = number(0, 9); at < 6; at += number(1, 30) / 10.0)
            rays.push_back({int(1000 * std::cos(at)), int(-1000 * std::sin(at))});
        // A single ray would start and end the same slice, which leaves nothing to put together.
        if (rays.size() < 2) continue;
        const Canvas whole(40, 40), slices(40, 40), circle(40, 40), arcs(40, 40);
        const auto drawAll = [&](const Canvas& canvas, auto draw) {
            for (size_t i = 0; i < rays.size(); ++i) {
                // The last slice runs from the last ray back to the first and closes the circle.
                const POINT from = rays[i], to = rays[(i + 1) % rays.size()];
                draw(canvas.dc, left, top, right, bottom, from.x, from.y, to.x, to.y);
            }
        };
        for (const HDC dc : {whole.dc, slices.dc}) {
            SelectObject(dc, GetStockObject(NULL_PEN));
            // Each painting inverts the pixel, so one covered by two slices turns white again and
            // one in a gap never turns black.
            SetROP2(dc, R2_NOT);
        }
        // The same ray as start and end gives the whole ellipse.
        Chord(whole.dc, left, top, right, bottom, 1000, 0, 1000, 0);
        drawAll(slices, Pie);
        EXPECT_EQ(slices.Picture(), whole.Picture()) << "round " << round;
        SelectObject(circle.dc, GetStockObject(NULL_BRUSH));
        Ellipse(circle.dc, left, top, right, bottom);
        drawAll(arcs, Arc);
        EXPECT_EQ(arcs.Picture(), circle.Picture()) << "round " << round;
    }
}

TEST(Shapes, PaintOnlyTheSliceOfFlatEllipses)
{
    const Canvas canvas(17, 3);
    SelectObject(canvas.dc, GetStockObject(BLACK_BRUSH));
    const SelectedPen pen(canvas.dc, PS_SOLID, 0);
    // The rays leave the centre {8.5, 1.5} almost level, one just below and one just above the
    // right side. Only the thin slice between them may appear, from x = 8 to 15, and not the rest
    // of the ellipse.
    Pie(canvas.dc, 1, 0, 16, 3, 1008, 9, 1008, 1);
    EXPECT_EQ(canvas.Picture(), ".................\n........rrrrrrrr.\n.................\n");
}

TEST(Shapes, KeepTheSidesOfSlicesStraightAtAnyScale)
{
    for (int size = 20; size < 40; ++size) {
        const Canvas canvas(40, 40);
        SetMapMode(canvas.dc, MM_ANISOTROPIC);
        // 192 logical units become size pixels, so most sizes do not divide evenly and rounding
        // could bend the sides.
        SetWindowExtEx(canvas.dc, 192, 192, nullptr);
        SetViewportExtEx(canvas.dc, size, size, nullptr);
        // The upper right quarter: one side runs from the middle to the right, the other from the
        // middle up.
        Pie(canvas.dc, 0, 0, 192, 192, 191, 96, 96, 0);
        // Back to one unit for each pixel before the picture is read.
        SetMapMode(canvas.dc, MM_TEXT);
        const std::string picture = canvas.Picture();
        const int middle = size / 2;
        for (int at = 1; at < middle; ++at) {
            // A row is 40 letters and a line break, so the next one starts 41 further on.
            const auto read = [&](int x, int y) { return picture[size_t(y * 41 + x)]; };
            EXPECT_EQ(read(middle, at), '#') << size << ' ' << at;
            EXPECT_EQ(read(middle + at, middle), '#') << size << ' ' << at;
        }
    }
}

TEST(Shapes, PaintWideLinesFromNearAndFar)
{
    std::mt19937 random(7);
    for (int round = 0; round < 600; ++round) {
        const int reach = round % 3 == 0 ? 1 << 28 : round % 3 == 1 ? 3000 : 40;
        std::uniform_int_distribution<int> number(-reach, reach + 30);
        const POINT line[] = {{number(random), number(random)}, {number(random), number(random)}};
        // At least 2, as IsInWideLine does not describe hairlines, which leave out their end. Even
        // rounds stay below 10 pixels, while odd ones can be wider than the whole canvas.
        const int width = 2 + round * round % (round % 2 == 0 ? 9 : 3000);
        const Canvas canvas(30, 20);
        const SelectedPen pen(canvas.dc, PS_SOLID, width);
        Polyline(canvas.dc, line, 2);
        std::string expected;
        for (int y = 0; y < canvas.height; ++y) {
            for (int x = 0; x < canvas.width; ++x)
                expected += IsInWideLine(line[0], line[1], width, x, y) ? 'r' : '.';
            expected += '\n';
        }
        ASSERT_EQ(canvas.Picture(), expected) << "round " << round;
    }
}

TEST(Shapes, TakeAnyCoordinates)
{
    // The distance between these ends does not fit into an int, so any difference taken in 32 bits
    // would overflow.
    constexpr POINT kEnds[] = {{INT_MIN, INT_MIN}, {INT_MAX, INT_MAX}, {INT_MIN, INT_MAX}};
    constexpr POINT kCorners[] = {
        {INT_MIN, INT_MIN}, {INT_MAX, INT_MIN}, {INT_MAX, INT_MAX}, {INT_MIN, INT_MAX}};
    const Canvas canvas(4, 4);
    SelectObject(canvas.dc, GetStockObject(BLACK_BRUSH));
    for (const int width : {1, 3, INT_MAX}) {
        for (const uint32_t style : {PS_SOLID, PS_DASHDOT}) {
            const SelectedPen pen(canvas.dc, style, width);
            // Copying comes last, so the polygon at the end of the final pass covers whatever the
            // other figures left and makes the canvas black.
            for (const int operation : {R2_XORPEN, R2_COPYPEN}) {
                SetROP2(canvas.dc, operation);
                EXPECT_EQ(Polyline(canvas.dc, kEnds, 3), 1);
                EXPECT_EQ(PolyBezier(canvas.dc, kCorners, 4), 1);
                EXPECT_EQ(Ellipse(canvas.dc, INT_MIN, INT_MIN, INT_MAX, INT_MAX), 1);
                EXPECT_EQ(RoundRect(canvas.dc, INT_MIN, -9, INT_MAX, INT_MAX, INT_MIN, 9), 1);
                EXPECT_EQ(Pie(canvas.dc, INT_MIN, INT_MIN, INT_MAX, INT_MAX, 0, 1, INT_MIN, 1), 1);
                EXPECT_EQ(Rectangle(canvas.dc, INT_MAX, INT_MAX, INT_MIN, INT_MIN), 1);
                EXPECT_EQ(Polygon(canvas.dc, kCorners, 4), 1);
            }
        }
    }
    EXPECT_EQ(canvas.Picture(), "####\n####\n####\n####\n");
    const SelectedPen pen(canvas.dc, PS_SOLID, 0);
    // Runs through all pixels where x equals y, and it must hit them exactly although its ends are
    // some four billion apart.
    Polyline(canvas.dc, kEnds, 2);
    EXPECT_EQ(canvas.Picture(), "r###\n#r##\n##r#\n###r\n");
}

TEST(Shapes, FollowTheDevice)
{
    constexpr int32_t kEscapes[] = {SET_POLY_MODE};
    DEVICEDESCRIPTION printer = DescribeDevice(DT_RASPRINTER, {9, 7}, 96, 24);
    printer.escapes = kEscapes;
    printer.escapeCount = 1;
    const HDC dc = CreateDescribedDC(&printer);
    // The context belongs to a printer, where pixel 3, the end, is painted too.
    Line(dc, {1, 0}, {3, 0});
    EXPECT_EQ(GetPixel(dc, 3, 0), RGB(0, 0, 0)) << "only displays leave out the end of a line";
    EXPECT_EQ(GetPixel(dc, 4, 0), RGB(255, 255, 255));

    const int32_t curves = 2;
    ExtEscape(dc, SET_POLY_MODE, sizeof curves, &curves, 0, nullptr);
    SelectObject(dc, GetStockObject(BLACK_BRUSH));
    // Once the mode is set, the points of a polygon are read as a curve: three are refused, and
    // four are a start and one curve.
    EXPECT_EQ(Polygon(dc, kCurve, 3), 0);
    EXPECT_EQ(Polygon(dc, kCurve, 4), 1);
    EXPECT_EQ(GetPixel(dc, 4, 3), RGB(0, 0, 0));
    // Straight edges would run along x = 0 from y = 6 up to -2 and blacken this pixel.
    EXPECT_EQ(GetPixel(dc, 0, 1), RGB(255, 255, 255)) << "a control point pulls the curve";
    DeleteDC(dc);
}

TEST(Shapes, LinesGoOnFromTheCurrentPosition)
{
    const Canvas canvas(6, 3);
    POINT position{-1, -1};
    EXPECT_EQ(MoveToEx(canvas.dc, 1, 0, &position), 1);
    // The old position is handed back, here the origin of a new context, in place of the -1 set
    // above.
    EXPECT_EQ(position.x, 0);
    EXPECT_EQ(LineTo(canvas.dc, 4, 0), 1);
    // Starts at {4, 0}, the pixel that the line before left out, so the corner is painted after
    // all.
    EXPECT_EQ(LineTo(canvas.dc, 4, 2), 1);
    EXPECT_EQ(canvas.Picture(), ".####.\n....#.\n......\n") << "each leaves out its end";
    BeginPath(canvas.dc);
    // An open path refuses this call, and the position stays at {4, 2}.
    EXPECT_EQ(LineTo(canvas.dc, 0, 0), 0);
    EXPECT_EQ(GetCurrentPositionEx(canvas.dc, &position), 1);
    EXPECT_EQ(position.y, 2);
    EXPECT_EQ(GetCurrentPositionEx(canvas.dc, nullptr), 0);
}

TEST(Shapes, WaitInAPathUntilItIsPainted)
{
    const Canvas canvas(9, 6);
    const SelectedPen pen(canvas.dc, PS_SOLID, 0);
    SelectObject(canvas.dc, GetStockObject(BLACK_BRUSH));
    EXPECT_EQ(EndPath(canvas.dc), 0);
    EXPECT_EQ(BeginPath(canvas.dc), 1);
    // The path must be ended before it can be painted, and this early try leaves it open for what
    // follows.
    EXPECT_EQ(StrokeAndFillPath(canvas.dc), 0);
    // A rectangle is not taken into a path, while the polygon and the polyline below are.
    EXPECT_EQ(Rectangle(canvas.dc, 0, 0, 9, 6), 0);
    constexpr POINT kOuter[] = {{0, 0}, {8, 0}, {8, 5}, {0, 5}};
    constexpr POINT kInner[] = {{2, 1}, {6, 1}, {6, 4}, {2, 4}};
    EXPECT_EQ(Polygon(canvas.dc, kOuter, 4), 1);
    // Stays open: no line is drawn from its last point back to the first. For filling it counts as
    // closed and, with the alternate mode, cuts a hole.
    EXPECT_EQ(Polyline(canvas.dc, kInner, 4), 1);
    EXPECT_EQ(EndPath(canvas.dc), 1);
    EXPECT_EQ(canvas.Picture().find_first_not_of(".\n"), std::string::npos);
    EXPECT_EQ(StrokeAndFillPath(canvas.dc), 1);
    EXPECT_EQ(canvas.Picture(),
              "rrrrrrrrr\nr#rrrrr#r\nr#....r#r\nr#....r#r\nr##rrrr#r\nrrrrrrrrr\n");
    // Painting used the path up, so there is nothing left for a second time.
    EXPECT_EQ(StrokeAndFillPath(canvas.dc), 0);
}

TEST(Shapes, RefuseWhatTheyCannotDraw)
{
    const Canvas canvas(2, 2);
    constexpr int kCounts[] = {2, -1};
    EXPECT_EQ(Polygon(canvas.dc, kDiamond, 1), 0);
    EXPECT_EQ(Polygon(canvas.dc, nullptr, 3), 0);
    EXPECT_EQ(Polygon(nullptr, kDiamond, 4), 0);
    EXPECT_EQ(Polyline(canvas.dc, kDiamond, -1), 0);
    // A curve needs a start and a multiple of three points after it, so at least four.
    EXPECT_EQ(PolyBezier(canvas.dc, kDiamond, 3), 0);
    EXPECT_EQ(PolyPolygon(canvas.dc, kDiamond, kCounts, 2), 0);
    // A handle of another kind, a bitmap, is not taken for a context.
    EXPECT_EQ(Rectangle(HDC(canvas.bitmap), 0, 0, 2, 2), 0);
    const HDC information = CreateICA("DISPLAY", nullptr, nullptr, nullptr);
    // An information context has no surface to paint on, yet the calls succeed.
    EXPECT_EQ(Polygon(information, kDiamond, 4), 1);
    EXPECT_EQ(Ellipse(information, 0, 0, 5, 5), 1);
    DeleteDC(information);
}

} // namespace
