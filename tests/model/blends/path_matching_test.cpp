// Outlines taken apart into paths, and pairs of them that get the same points and keep their looks.
#include "model/blends/path_matching.h"

#include "geometry/points/rectangles.h"
#include "geometry/transforms/mesh_list.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/shape_symbol.h"
#include "model/symbols/text_symbol.h"
#include "text/object/drawing_text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

namespace
{

using SymbolRef = CRefHandle<CShapeSymbol>;

// Null is allowed and gives a symbol without a shape, which the joiner has to refuse.
SymbolRef MakeSymbol(CShape* shape)
{
    return MakeRef<CShapeSymbol>(shape);
}

// Whoever gets the path has to take it over. The list is read while the path is made, so a braced
// list in the call lives long enough.
CShape* MakePath(uint8_t mode, std::initializer_list<POINT> points, bool close = false)
{
    return new CPolyCurveShape(mode, std::span(points.begin(), points.size()), close);
}

// Members are joined in the order given here, so it decides the points that come out.
CCompoundShape* MakeCompound(std::initializer_list<CShape*> members, bool closed = true)
{
    auto* const compound = new CCompoundShape(closed);
    for (CShape* const member : members)
        compound->members.AddTail(new CShapeSymbol(member));
    return compound;
}

// Copies the points, so the result can still be compared after the joiner has been built again.
// The outline has to be a path: GetPath gives null for a shape that isn't one.
std::vector<POINT> PointsOf(const CPathJoiner& outline, uint32_t index = 0)
{
    const auto points = outline.GetPath(index)->GetPoints();
    return {points.begin(), points.end()};
}

TEST(PathJoiner, SharesWhatItNeedNotChange)
{
    const SymbolRef symbol = MakeSymbol(new CRectShape({0, 0, 100, 50}));
    CPathJoiner outline;
    ASSERT_TRUE(outline.Build(*symbol, false));
    // Without a transform the symbol's own shape is used, the same object and not an equal one.
    // Moved, it is still a rectangle, but a new one, as the symbol's must not change.
    EXPECT_EQ(outline.GetResult().Get(), symbol->GetShape());

    symbol->MoveBy({7, 0});
    ASSERT_TRUE(outline.Build(*symbol, false));
    EXPECT_EQ(outline.GetShape(0).GetKind(), SHAPETYPE_RECT);
    EXPECT_NE(&outline.GetShape(0), symbol->GetShape());

    symbol->Rotate({0, 0}, 450);
    ASSERT_TRUE(outline.Build(*symbol, false));
    ASSERT_TRUE(outline.GetPath(0));
    // A turned rectangle needs a path. The corner moved to (7, 0) turns by 45 degrees to (4.95,
    // -4.95), which rounds to (5, -5).
    EXPECT_EQ(outline.GetPath(0)->GetPoint(0), (POINT{5, -5}));

    EXPECT_FALSE(outline.Build(*MakeSymbol(nullptr), true));
    EXPECT_FALSE(outline.Build(*MakeSymbol(new CCompoundShape), true));
    // The joiner held a good outline before, so a failed build must not leave that behind.
    EXPECT_FALSE(outline.GetResult());
}

TEST(PathJoiner, JoinsTheOpenMembersOfCompoundPaths)
{
    CPathJoiner outline;
    // The rectangle is closed and stays an outline of its own, though it stands between the two
    // open members. Those share (99, 99), which is written once: 4 + 3 - 1 points.
    const SymbolRef ring = MakeSymbol(MakeCompound(
        {MakePath(CURVE_BEZIER, {{0, 0}, {0, 50}, {50, 99}, {99, 99}}),
         new CRectShape({1, 1, 2, 2}), MakePath(CURVE_PLAIN, {{99, 99}, {99, 0}, {0, 0}})}));
    ASSERT_TRUE(outline.Build(*ring, true));
    ASSERT_EQ(outline.GetCount(), 2u);
    EXPECT_EQ(PointsOf(outline),
              (std::vector<POINT>{{0, 0}, {0, 50}, {50, 99}, {99, 99}, {99, 0}, {0, 0}}));
    EXPECT_TRUE(outline.GetPath(0)->IsClosed());
    ASSERT_TRUE(outline.GetResult()->AsCompound());
    EXPECT_EQ(outline.GetResult()->AsCompound()->members.GetCount(), 2u);

    // A gap becomes a straight line, and a spline ends with a node of its own there.
    const SymbolRef open = MakeSymbol(MakeCompound(
        {MakePath(CURVE_BSPLINE, {{0, 0}, {5, 5}, {9, 0}}), new CLineShape({20, 0}, {30, 0})},
        false));
    ASSERT_TRUE(outline.Build(*open, true));
    ASSERT_EQ(outline.GetCount(), 1u);
    EXPECT_EQ(PointsOf(outline),
              (std::vector<POINT>{{0, 0}, {5, 5}, {9, 0}, {9, 0}, {20, 0}, {30, 0}}));
    // The compound was made as an open one, so its ends aren't joined.
    EXPECT_FALSE(outline.GetPath(0)->IsClosed());
}

TEST(PathJoiner, AppliesTransformsFromTheInsideOut)
{
    CCompoundShape* const compound = MakeCompound({new CLineShape({0, 0}, {10, 0})}, false);
    compound->members.GetHead()->symbol->Scale({0, 0}, 2, 2);
    const SymbolRef symbol = MakeSymbol(compound);
    symbol->MoveBy({100, 0});
    CPathJoiner outline;
    ASSERT_TRUE(outline.Build(*symbol, true));
    // The member's scale comes first and the symbol's move second: 10 becomes 20 and then 120. The
    // other way round it would be 220.
    EXPECT_EQ(PointsOf(outline), (std::vector<POINT>{{100, 0}, {120, 0}}));
    EXPECT_EQ(outline.GetResult()->GetKind(), SHAPETYPE_LINE);
    outline.SetShape(0, MakePath(CURVE_PLAIN, {{3, 3}, {3, 3}}));
    EXPECT_FALSE(outline.GetResult()); // a point is no outline

    // Building again starts from the symbol and forgets the shape set above. Asked for curves, it
    // puts the handles of a straight line on its nodes.
    ASSERT_TRUE(outline.Build(*symbol, true, true));
    EXPECT_EQ(PointsOf(outline), (std::vector<POINT>{{100, 0}, {100, 0}, {120, 0}, {120, 0}}));
    EXPECT_EQ(outline.GetPath(0)->GetPointFlags(1), POINT_BEZIER);
}

TEST(PathJoiner, TakesTheLettersOfTexts)
{
    auto* const text = new CDrawingText;
    const CRefHandle<CTextSymbol> word(new CTextSymbol(text));
    FONTREC font;
    font.height = 4000;
    std::strcpy(font.face, "Liberation Sans");
    text->SetFontRecord(&font);
    text->SetText("io");
    word->Scale({0, 0}, 2, 1);
    word->MoveBy({5000, 3000});
    // The text has a transform of its own and lies inside a compound, so its letters must be both
    // found and placed.
    auto* const compound = new CCompoundShape;
    compound->members.AddTail(word.Get());
    const SymbolRef symbol = MakeSymbol(compound);
    CPathJoiner outline;
    ASSERT_TRUE(outline.Build(*symbol, true));
    ASSERT_EQ(outline.GetCount(), 4u); // a stroke and its dot, a ring and its hole
    // Has to start empty: the letters begin near 5000, and a rectangle at the origin would stretch
    // back to 0.
    RECT letters = kEmptyRect;
    for (uint32_t i = 0; i < 4; ++i)
        GeoBoundsAddPoints(letters, outline.GetPath(i)->GetPoints());
    const RECT shown = symbol->GetGeometryBounds();
    EXPECT_NEAR(letters.left, shown.left, 100);
    EXPECT_NEAR(letters.right, shown.right, 100);
    EXPECT_NEAR(letters.bottom, shown.bottom, 100);
}

// Curved cells bend the straight side, too. Others only move the points, and curves stay curves.
TEST(PathJoiner, BendsOutlinesThroughEnvelopes)
{
    const SymbolRef arch =
        MakeSymbol(MakePath(CURVE_BEZIER, {{0, 9000}, {0, 0}, {9000, 0}, {9000, 9000}}, true));
    // The outline's points are the corners of the mesh, so moving one corner of the grid moves
    // just the fourth of them. The first is repeated at the end, as the path is closed.
    const std::vector<POINT> moved{{0, 9000}, {0, 0}, {9000, 0}, {9000, 27000}, {0, 9000}};
    CPathJoiner outline;
    for (const bool curved : {false, true}) {
        SCOPED_TRACE(curved);
        XFORMENTRY entry;
        MESHWARP& mesh = MeshListGetAt(entry.meshes, 0);
        MeshInit(mesh, {0, 0, 9000, 9000}, 1, 1, curved);
        // The mesh is a reference into the entry, so it must be complete before the entry is
        // handed to the symbol.
        mesh.grid.back().y = 27000;
        arch->SetTransform(entry);
        ASSERT_TRUE(outline.Build(*arch, false));
        ASSERT_TRUE(outline.GetPath(0));
        EXPECT_TRUE(outline.GetPath(0)->IsClosed());
        // With straight cells the points are exactly the moved ones. With curved cells they must
        // differ, as the straight side gets bent, but the lowest point is the same in both.
        EXPECT_EQ(PointsOf(outline) == moved, !curved);
        EXPECT_NEAR(GeoPointsBounds(PointsOf(outline)).bottom, 27000, 100);
    }
}

// ---- matching ----

std::vector<POINT> Flatten(const CPolyCurveShape& path)
{
    SHAPELIST list;
    EXPECT_TRUE(path.AppendToShapeList(list, false, 1));
    return list.shapes.at(0).points;
}

// Finds the nearest point on the line through a and b and keeps it between them. For (5, 3) and a
// line from (0, 0) to (4, 0), t is 20 / 16, cut to 1, and the distance is taken from (4, 0). A
// line of no length uses a, which avoids dividing by zero.
double Distance(POINT point, POINT a, POINT b)
{
    const double dx = double(b.x) - a.x, dy = double(b.y) - a.y, length = dx * dx + dy * dy;
    const double t = length > 0 ? ((point.x - a.x) * dx + (point.y - a.y) * dy) / length : 0;
    const double near = std::min(std::max(t, 0.0), 1.0);
    return std::hypot(a.x + near * dx - point.x, a.y + near * dy - point.y);
}

// Works one way: it tells how far the points stray from the line, not whether they cover all of
// it. A line with fewer than two points leaves 1e9 and so fails the check.
double FarthestPoint(const std::vector<POINT>& points, const std::vector<POINT>& line)
{
    double farthest = 0;
    for (const POINT point : points) {
        double nearest = 1e9;
        for (size_t i = 1; i < line.size(); ++i)
            nearest = std::min(nearest, Distance(point, line[i - 1], line[i]));
        farthest = std::max(farthest, nearest);
    }
    return farthest;
}

TEST(PathMatching, GivesBothOutlinesTheSamePointsAndKeepsTheirLooks)
{
    // A named list keeps its points alive until the end of the test, so several paths can be made
    // from it.
    const std::initializer_list<POINT> zigzag{{0, 0},       {9000, 3000}, {2000, 5000},
                                              {8000, 8000}, {4000, 9000}, {500, 7000}};
    CShape* const made[] = {
        new CRectShape({0, 0, 9000, 6000}),
        new CRectShape({0, 0, 9000, 6000}, 1000),
        new CEllipseShape({0, 0, 9000, 9000}),
        new CEllipseShape({0, 0, 9000, 3000}, {0, 0}, {9000, 0}, ARC_OPEN),
        new CLineShape({0, 0}, {9000, 100}),
        MakePath(CURVE_PLAIN, zigzag, true),
        MakePath(CURVE_PLAIN, zigzag),
        MakePath(CURVE_BSPLINE, zigzag, true),
        MakePath(CURVE_BSPLINE, zigzag),
        MakePath(CURVE_SMOOTH, zigzag),
        MakePath(CURVE_BEZIER, {{0, 0}, {0, 9000}, {9000, 9000}, {9000, 0}, {8000, 0}}),
        MakePath(CURVE_PLAIN, {{5, 5}, {5, 5}, {5, 5}}),
    };
    // Holds the shapes for the whole test. The symbols below are temporary, and each shape is
    // needed again in later rounds.
    const std::vector<CShapeRef> outlines(std::begin(made), std::end(made));
    for (size_t i = 0; i < outlines.size(); ++i) {
        for (size_t k = 0; k < outlines.size(); ++k) {
            SCOPED_TRACE(std::to_string(i) + " to " + std::to_string(k));
            CPathJoiner a, b;
            ASSERT_TRUE(a.Build(*MakeSymbol(outlines[i].Get()), true));
            ASSERT_TRUE(b.Build(*MakeSymbol(outlines[k].Get()), true));
            // Taken before the matching, which replaces the paths.
            const auto looksA = Flatten(*a.GetPath(0)), looksB = Flatten(*b.GetPath(0));
            // Both sides need the same number of subpaths before these can be matched one to one,
            // so the order matters.
            ASSERT_TRUE(BlendEqualiseSubpaths(a, b) && BlendMatchSubpaths(a, b));

            const CPolyCurveShape &matchedA = *a.GetPath(0), &matchedB = *b.GetPath(0);
            ASSERT_EQ(matchedA.GetPointCount(), matchedB.GetPointCount());
            for (uint32_t p = 0; p < matchedA.GetPointCount(); ++p) {
                // The kind of segment must agree, or a step couldn't mix the points. Other flags
                // may differ.
                EXPECT_EQ(matchedA.GetPointFlags(p) & POINT_SEGMENT_MASK,
                          matchedB.GetPointFlags(p) & POINT_SEGMENT_MASK);
            }
            for (const auto& [before, matched] :
                 {std::pair(&looksA, &matchedA), std::pair(&looksB, &matchedB)}) {
                const auto after = Flatten(*matched);
                // Both directions are needed: a path that lost its second half would still lie on
                // the old one, and just the first check would notice.
                EXPECT_LT(FarthestPoint(*before, after), 12);
                EXPECT_LT(FarthestPoint(after, *before), 12);
            }
        }
    }
}

TEST(PathMatching, RaisesLinesToCubicsAtThirds)
{
    CPathJoiner a, b;
    a.Append(MakePath(CURVE_PLAIN, {{0, 0}, {900, -300}}));
    b.Append(MakePath(CURVE_BEZIER, {{0, 0}, {0, 50}, {50, 99}, {99, 99}}));
    ASSERT_TRUE(BlendMatchSubpaths(a, b));
    // The new handles lie at a third and two thirds of (900, -300), so the line keeps its look.
    // The curve already has four points and isn't touched.
    EXPECT_EQ(PointsOf(a), (std::vector<POINT>{{0, 0}, {300, -100}, {600, -200}, {900, -300}}));
    EXPECT_EQ(PointsOf(b), (std::vector<POINT>{{0, 0}, {0, 50}, {50, 99}, {99, 99}}));
}

TEST(PathMatching, CutsPiecesEvenlyAndSnapsToNearbyNodes)
{
    CPathJoiner few, many;
    few.Append(MakePath(CURVE_PLAIN, {{0, 0}, {10, 0}, {10, 300}}));
    many.Append(MakePath(CURVE_PLAIN, {{0, 0}, {50, 0}, {50, 1}, {50, 2}, {50, 3}, {50, 4}}));
    ASSERT_TRUE(BlendMatchSubpaths(few, many));
    // Five pieces are wanted where there are two, and they are shared out by number and not by
    // length: the side of 10 gets three, the one of 300 gets two.
    EXPECT_EQ(PointsOf(few),
              (std::vector<POINT>{{0, 0}, {3, 0}, {6, 0}, {10, 0}, {10, 150}, {10, 300}}));

    // Lines that both begin and end with stay pairs, and the curve between takes the cut: at the
    // node that is near.
    const auto makeCurve = [](uint8_t middle) {
        auto* const path = static_cast<CPolyCurveShape*>(
            MakePath(CURVE_BEZIER, {{0, 0}, {0, 3}, {0, 6}, {0, 9}, {0, 12}, {0, 16}, {0, 19}}));
        path->SetPointFlags(0, POINT_PLAIN);
        // The flags go first, as the point inserted at the front moves this node from 3 to 4,
        // where it is checked at the end. By then there are eight points, so inserting at 8 adds
        // one behind the last.
        path->SetPointFlags(3, middle);
        path->InsertPoint(0, POINT_PLAIN, {-900, 0});
        path->InsertPoint(8, POINT_PLAIN, {900, 19});
        return path;
    };
    CPathJoiner whole, halves;
    whole.Append(makeCurve(POINT_ROUND_NODE));
    halves.Append(makeCurve(POINT_PLAIN));
    ASSERT_TRUE(BlendMatchSubpaths(whole, halves));
    // A cut anywhere else would add points to the curve, and the two wouldn't be equal any more.
    EXPECT_EQ(PointsOf(whole), PointsOf(halves));
    EXPECT_EQ(whole.GetPath(0)->GetPointFlags(4), POINT_PLAIN);
}

TEST(PathMatching, FurtherSubpathsGrowOutOfPoints)
{
    CPathJoiner one, two;
    one.Append(MakePath(CURVE_PLAIN, {{0, 0}, {100, 0}, {100, 100}}, true));
    two.Append(MakePath(CURVE_PLAIN, {{0, 0}, {1000, 0}, {1000, 1000}}, true));
    two.Append(MakePath(CURVE_PLAIN, {{400, 700}, {600, 700}, {600, 900}}, true));
    ASSERT_TRUE(BlendEqualiseSubpaths(one, two));
    // The further triangle has its middle at (500, 800), halfway across its bounds. The first
    // outlines are 100 and 1000 wide, so the point goes to a tenth of that, (50, 80). It is there
    // four times, for three corners and the closing one.
    EXPECT_EQ(PointsOf(one, 1), std::vector<POINT>(4, {50, 80}));
}

} // namespace
