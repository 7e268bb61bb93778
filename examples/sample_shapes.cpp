// A page with every kind of outline, each on a card of its own, and below them the lines.
#include "sample_parts.h"

#include "model/paths/compound_shape.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/point_list_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"

namespace
{

constexpr SIZE kPage{279400, 215900}; // US Letter, lying
// Seven cards and six gaps fill the width between the margins exactly: 7 * 32000 + 6 * 5000 =
// 254000 = 279400 - 2 * 12700. Change one of these and the others, or kColumns, must follow.
constexpr int32_t kMargin = 12700, kSide = 32000, kGap = 5000;
constexpr int kColumns = 7;
constexpr COLORVALUE kPaper = Ink(0xF4EFE6), kCard = Ink(0xFFFFFF), kInk = Ink(0x26374A);
constexpr COLORVALUE kColors[] = {Ink(0xE76F51), Ink(0xF4A261), Ink(0xE9C46A), Ink(0x8AB17D),
                                  Ink(0x2A9D8F), Ink(0x4A7FA5), Ink(0x7D6B91)};

// ---- outlines ----

CShape* MakeHeart(POINT c, int32_t r)
{
    // Turns shares of the radius into page points. Since y grows downwards, negative shares lie
    // above the centre.
    const auto at = [&](double x, double y) {
        return POINT{c.x + int32_t(x * r), c.y + int32_t(y * r)};
    };
    // One start and four curves of three points each, 13 in all. The last point repeats the first,
    // and the right half is mirrored on the left.
    const Points points{at(0, -0.45),   at(0.25, -1.05), at(1.1, -0.95),  at(1, -0.2),
                        at(0.95, 0.3),  at(0.35, 0.6),   at(0, 0.95),     at(-0.35, 0.6),
                        at(-0.95, 0.3), at(-1, -0.2),    at(-1.1, -0.95), at(-0.25, -1.05),
                        at(0, -0.45)};
    return new CPolyCurveShape(CURVE_BEZIER, points, true);
}

// Straight sides and a round top in one path.
CShape* MakeArch(POINT c, int32_t r)
{
    // A cubic curve whose two control points lie at the same height rises to 3/4 of it. With them
    // at r * 4 / 3 above the centre, the arch peaks at r: for 10000, 13333 * 3 / 4 is 10000.
    const int32_t left = c.x - r * 3 / 4, right = c.x + r * 3 / 4, top = c.y - r * 4 / 3;
    const Points points{{left, c.y + r}, {left, c.y},  {left, top},
                        {right, top},    {right, c.y}, {right, c.y + r}};
    auto* const path = new CPolyCurveShape(CURVE_PLAIN, points, true);
    // Points 2 and 3 steer the curve from point 1 to point 4. The other points keep straight
    // sides, and closing the path adds the bottom.
    path->SetPointFlags(1, POINT_NODE);
    path->SetPointFlags(2, POINT_BEZIER);
    path->SetPointFlags(3, POINT_BEZIER);
    return path;
}

// An outline inside another one is a hole.
CShape* MakeRing(POINT c, int32_t r)
{
    // At 0.8 of the radius the triangle's corners stay inside the circle, so the hole never cuts
    // the rim.
    const POINT corner = PointAt(c, r * 0.8, 90);
    auto* const ring = new CCompoundShape;
    ring->members.AddTail(new CShapeSymbol(new CEllipseShape(BoxAbout(c, r, r))));
    ring->members.AddTail(new CShapeSymbol(new CPolygonShape(c, corner, 0, 3, 0)));
    return ring;
}

CShape* MakeWave(POINT c, int32_t r, CURVEMODE mode)
{
    // The path modes share these five points, so that the pictures differ by the mode alone.
    const int32_t low = c.y + r / 3, high = c.y - r * 2 / 3;
    const Points points{{c.x - r, low},
                        {c.x - r / 2, high},
                        {c.x, c.y + r / 2},
                        {c.x + r / 2, high},
                        {c.x + r, low}};
    return new CPolyCurveShape(mode, points, false);
}

CShape* MakeArc(POINT c, int32_t r, double start, double end, ARCKIND kind)
{
    // The ellipse takes its ends as points, so the angles are first turned into points on the
    // circle.
    return new CEllipseShape(BoxAbout(c, r, r), PointAt(c, r, start), PointAt(c, r, end), kind);
}

// ---- the page ----

class CardPage
{
public:
    explicit CardPage(CPage& page)
        : cards(AddLayer(page, "Cards")), shapes(AddLayer(page, "Shapes")),
          lines(AddLayer(page, "Lines"))
    {
    }

    void Draw()
    {
        // The outlines and then the clipped symbols take cards from one counter: 19 + 2 = 21 fill
        // the three rows of seven. One more would fall on the cards of lines below, which have
        // fixed places.
        DrawOutlines();
        DrawClipped();
        // What the three rows leave between the margins: 215900 - 25400 - 111000 = 79500.
        const int32_t height = kPage.cy - 2 * kMargin - 3 * (kSide + kGap);
        DrawDashes(AddCard(0, 3, 3, height));
        DrawCapsAndJoins(AddCard(3, 3, 2, height));
        DrawThinLines(AddCard(5, 3, 2, height));
    }

private:
    // Answers where its content goes.
    RECT AddCard(int column, int row, int columns, int32_t height)
    {
        constexpr int32_t padding = 6000, cornerSize = 4000;
        const int32_t left = kMargin + column * (kSide + kGap);
        const int32_t top = kMargin + row * (kSide + kGap);
        // A wide card also covers the gaps between its columns, but not the one after the last:
        // three columns make 3 * 37000 - 5000 = 106000.
        const RECT card{left, top, left + columns * (kSide + kGap) - kGap, top + height};
        Add(cards, new CRectShape(card, cornerSize), Paint(kCard), kNoOutline);
        return {card.left + padding, card.top + padding, card.right - padding,
                card.bottom - padding};
    }

    // Takes the next free place, row by row, and answers the centre of its content; the radius
    // comes out as (32000 - 2 * 6000) / 2 = 10000. It also sets the colour and number that the
    // caller uses next.
    POINT AddNextCard(int32_t& radius)
    {
        const RECT box = AddCard(number % kColumns, number / kColumns, 1, kSide);
        // Each row starts two colours further on, so that cards above one another differ: the
        // first column gets colours 0, 2 and 4.
        color = kColors[(number % kColumns + number / kColumns * 2) % std::size(kColors)];
        // Counted up before the caller reads it, so the symbols' ids begin with 1.
        ++number;
        radius = (box.right - box.left) / 2;
        return {box.left + radius, box.top + radius};
    }

    template <class Make> void AddOutline(const char* name, Make make)
    {
        int32_t radius = 0;
        const POINT centre = AddNextCard(radius);
        CShape* const shape = make(centre, radius);
        // An open outline has no inside to fill, so it shows the card's colour in a broader pen
        // instead of in its fill.
        CShapeSymbol& symbol = shape->IsClosed()
                                   ? Add(shapes, shape, Paint(color), Pen(kInk, 900), name)
                                   : Add(shapes, shape, kHollow, Pen(color, 2400), name);
        SetNumber(symbol, number);
    }

    void DrawOutlines()
    {
        AddOutline("Rectangle",
                   [](POINT c, int32_t r) { return new CRectShape(BoxAbout(c, r, r * 3 / 4)); });
        AddOutline("Rounded rectangle", [](POINT c, int32_t r) {
            return new CRectShape(BoxAbout(c, r, r * 3 / 4), r * 2 / 3);
        });
        AddOutline("Ellipse",
                   [](POINT c, int32_t r) { return new CEllipseShape(BoxAbout(c, r, r * 3 / 4)); });
        AddOutline("Chord", [](POINT c, int32_t r) { return MakeArc(c, r, 150, 30, ARC_CHORD); });
        AddOutline("Pie", [](POINT c, int32_t r) { return MakeArc(c, r, 35, -35, ARC_PIE); });
        AddOutline("Arc", [](POINT c, int32_t r) { return MakeArc(c, r, 45, -45, ARC_OPEN); });
        AddOutline("Clockwise arc", [](POINT c, int32_t r) {
            // A half circle is just r high, so its centre is moved down by r / 2 to bring the arc
            // to the middle of the card.
            return MakeArc({c.x, c.y + r / 2}, r, 180, 0, ARC_CLOCKWISE);
        });
        AddOutline("Polygon", [](POINT c, int32_t r) {
            return new CPolygonShape(c, PointAt(c, r, 90), 0, 5, 0);
        });
        AddOutline("Polygon around a circle", [](POINT c, int32_t r) {
            // The sides touch the circle here, so the corners lie further out, by 1 / cos(22.5
            // degrees) = 1.082. With 0.92 they end at 0.996 of r, still inside the card's content.
            return new CPolygonShape(c, PointAt(c, r * 0.92, 90), 0, 8, 1);
        });
        AddOutline("Star", [](POINT c, int32_t r) {
            return new CPolygonShape(c, PointAt(c, r, 90), 45, 5, 0);
        });
        AddOutline("Turned points", [](POINT c, int32_t r) {
            // Twelve copies stand 30 degrees apart. A tooth spans 20 of them, from 80 to 100,
            // which leaves gaps of 10.
            const Points tooth{PointAt(c, r * 0.78, 80), PointAt(c, r, 84), PointAt(c, r, 96),
                               PointAt(c, r * 0.78, 100)};
            return new CPointListShape(tooth, c, 12, false);
        });
        AddOutline("Smooth turned points", [](POINT c, int32_t r) {
            const Points petal{PointAt(c, r * 0.45, 60), PointAt(c, r, 78), PointAt(c, r, 102)};
            return new CPointListShape(petal, c, 6, true);
        });
        AddOutline("Line", [](POINT c, int32_t r) {
            return new CLineShape({c.x - r, c.y + r * 2 / 3}, {c.x + r, c.y - r * 2 / 3});
        });
        AddOutline("Straight path", [](POINT c, int32_t r) { return MakeWave(c, r, CURVE_PLAIN); });
        AddOutline("Smooth path", [](POINT c, int32_t r) { return MakeWave(c, r, CURVE_SMOOTH); });
        AddOutline("Curve through its points",
                   [](POINT c, int32_t r) { return MakeWave(c, r, CURVE_BSPLINE); });
        AddOutline("Bezier path", MakeHeart);
        AddOutline("Path of lines and a curve", MakeArch);
        AddOutline("Compound path", MakeRing);
    }

    // Symbols that show only what lies inside a square.
    void DrawClipped()
    {
        int32_t radius = 0;
        POINT centre = AddNextCard(radius);
        // The window reaches 8000 from the centre to each side, the circle 10000. The circle is
        // thus cut flat on four sides but stays round at the corners, which are 11300 away.
        RECT window = BoxAbout(centre, radius * 4 / 5, radius * 4 / 5);
        auto* const shape =
            new CClipShapeSymbol(new CEllipseShape(BoxAbout(centre, radius, radius)), window);
        Add(shapes, shape, Paint(color), Pen(kInk, 900), "Clipped shape");
        SetNumber(*shape, number);

        centre = AddNextCard(radius);
        window = BoxAbout(centre, radius * 4 / 5, radius * 4 / 5);
        auto* const group = new CClipGroupSymbol(window);
        Add(shapes, group, kHollow, kNoOutline, "Clipped group");
        SetNumber(*group, number);
        // The largest comes first, so that the smaller ones are drawn over it. Its radius of 10000
        // * 5 * 23 / 50 = 23000 is more than the window's diagonal of about 22600, so from the
        // lower left corner it still covers the whole window.
        for (int i = 5; i > 0; --i) {
            const int32_t ring = radius * i * 23 / 50;
            Add(group->children,
                new CEllipseShape(BoxAbout({window.left, window.bottom}, ring, ring)),
                Paint(kColors[i]), kNoOutline);
        }
    }

    void DrawDashes(const RECT& box)
    {
        constexpr int patterns = 44, rows = 22;
        constexpr int32_t width = 1300, between = 6000;
        const int32_t length = (box.right - box.left - between) / 2;
        for (int i = 0; i < patterns; ++i) {
            const int32_t x = box.left + i / rows * (length + between);
            const int32_t y = box.top + (box.bottom - box.top) * (i % rows) / (rows - 1);
            // The loop's counter is itself the dash pattern. Flat caps keep the ends of the dashes
            // from reaching into the gaps.
            Add(lines, new CLineShape({x, y}, {x + length, y}), kHollow,
                Pen(Blend(kColors, double(i) / patterns), width, uint32_t(i), CAP_FLAT));
        }
    }

    void DrawCapsAndJoins(const RECT& box)
    {
        constexpr struct {
            const char* name;
            LINECAP cap;
            LINEJOIN join;
            COLORVALUE color;
        } kinds[] = {{"Round", CAP_ROUND, JOIN_ROUND, kColors[0]},
                     {"Flat", CAP_FLAT, JOIN_BEVEL, kColors[4]},
                     {"Square", CAP_SQUARE, JOIN_MITER, kColors[5]}};
        constexpr int32_t width = 6000, rise = 10000;
        // One pen width stays free on either side for caps and joins. The pitch is chosen so that
        // the third zigzag, with half its pen, ends on the lower edge: 3000 + 2 * 25750 + 10000 +
        // 3000 = 67500.
        const int32_t step = (box.right - box.left - 2 * width) / 4;
        const int32_t pitch = (box.bottom - box.top - width - rise) / 2;
        int32_t top = box.top + width / 2;
        for (const auto& kind : kinds) {
            Points points;
            for (int i = 0; i < 5; ++i)
                points.push_back({box.left + width + i * step, i % 2 ? top : top + rise});
            // Both strokes use the same points. The thin one in the card's colour comes second and
            // shows where the path runs inside the broad one.
            const auto addPath = [&](CSymbolList& list, const CLineStyle& line) {
                Add(list, new CPolyCurveShape(CURVE_PLAIN, points, false), kHollow, line);
            };
            CGroupSymbol& group = AddGroup(lines, kind.name);
            addPath(group.children, Pen(kind.color, width, 0, kind.cap, kind.join));
            addPath(group.children, ThinPen(kCard));
            top += pitch;
        }
    }

    // Thin lines are one pixel wide at every size; together they bound a curve.
    void DrawThinLines(const RECT& box)
    {
        constexpr int count = 24;
        const int32_t width = box.right - box.left, height = box.bottom - box.top;
        CSymbolList& web = AddGroup(lines, "Web").children;
        // With the end included there are 25 lines. The first runs down the left edge and the last
        // along the bottom; those between slide from one to the other.
        for (int i = 0; i <= count; ++i) {
            const double part = double(i) / count;
            Add(web,
                new CLineShape({box.left, box.top + int32_t(height * part)},
                               {box.left + int32_t(width * part), box.bottom}),
                kHollow, ThinPen(Blend(kColors, part)));
        }

        // A pen that is broad and flat, held at an angle, as for writing.
        CStrokedLine pen = Pen(kInk, 0);
        pen.penSize = {2600, 500};
        pen.penAngle = 450;
        Points loops;
        // Each point is a quarter turn on while the centre moves 2000 to the right, so 13 points
        // make three loops. They stand at the upper right, which the web leaves empty.
        for (int i = 0; i <= 12; ++i) {
            const POINT centre{box.right - 32000 + i * 2000, box.top + 9000};
            loops.push_back(PointAt(centre, 8000, 180 + i * 90));
        }
        Add(lines, new CPolyCurveShape(CURVE_BSPLINE, loops, false), kHollow, pen, "Writing pen");
    }

    // Members are initialised in the order of their declaration, so this line decides in which
    // order the constructor adds the layers. Keep the cards first, since the rest is drawn on
    // them.
    CSymbolList &cards, &shapes, &lines;
    int number = 0; // of cards with an outline, also their symbols' id
    // Of the card taken last. It is set in AddNextCard, so that must run before anything reads it.
    COLORVALUE color;
};

} // namespace

void DrawShapesSample(CPageContainer& pages)
{
    // The object lives just for this statement; what it has drawn stays in the page's layers.
    CardPage(AddPage(pages, "Shapes and lines", kPage, kPaper)).Draw();
    DrawEveningPage(pages);
    DrawFillsPage(pages);
}
