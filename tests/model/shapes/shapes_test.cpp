// Simple geometries: their outlines as paths, what moves and turns leave of them, and their bounds.
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/point_list_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"
#include "path_device.h"
#include "platform/canvas.h"
#include "stored_shapes.h"

namespace
{
const CGreStartCounter engine;

// Centred on the origin with a radius of 100, so {100, 0} and {0, 100} lie on the axes and arcs
// between them are whole quarters.
constexpr RECT kBox{-100, -100, 100, 100};

// Gives points and flags of the outline, or "none" if the shape has no path. The reference keeps
// the new path alive while its text is built.
std::string PathText(const CShape& shape)
{
    const CShapeRef path(shape.ToPolyCurve());
    if (!path) return "none";
    return PointText(path->AsPolyCurve()->GetPoints()) + " | " + FlagText(*path->AsPolyCurve());
}
} // namespace

TEST(Shapes, BecomePaths)
{
    // A closed outline repeats its first point at the end, where the flag 128 closes it: four
    // corners give five points. A polygon of two corners stays an open line.
    EXPECT_EQ(PathText(CRectShape({0, 10, 20, 30})), "0,10 0,30 20,30 20,10 0,10 | 0 0 0 0 128");
    EXPECT_EQ(PathText(CLineShape({1, 2}, {3, 4})), "1,2 3,4 | 0 0");
    EXPECT_EQ(PathText(CPolygonShape({0, 0}, {100, 0}, 0, 2, 0)), "0,0 100,0 | 0 0");
    EXPECT_EQ(PathText(CPolygonShape({0, 0}, {100, 0}, 0, 4, 0)),
              "100,0 0,-100 -100,0 0,100 100,0 | 0 0 0 0 128");

    // Each curved piece is a node followed by two control points flagged 16. From {100, 0} to {0,
    // 100} the open arc covers three quarters and has four nodes, while clockwise it is one
    // quarter with two. The chord adds one side to its quarter, the pie two sides through the
    // centre. The repeated end of a closed path is not counted as a node.
    const struct {
        const char* name;
        CShapeRef shape;
        const char* flags;
        uint32_t nodes;
    } cases[] = {
        {"ellipse", CShapeRef(new CEllipseShape(kBox)), "2 16 16 2 16 16 2 16 16 2 16 16 130", 4},
        {"open arc", CShapeRef(new CEllipseShape(kBox, {100, 0}, {0, 100}, ARC_OPEN)),
         "1 16 16 1 16 16 1 16 16 0", 4},
        {"the other way", CShapeRef(new CEllipseShape(kBox, {100, 0}, {0, 100}, ARC_CLOCKWISE)),
         "1 16 16 0", 2},
        {"chord", CShapeRef(new CEllipseShape(kBox, {100, 0}, {0, -100}, ARC_CHORD)),
         "1 16 16 1 16 16 128", 2},
        {"pie", CShapeRef(new CEllipseShape(kBox, {100, 0}, {0, -100}, ARC_PIE)),
         "1 16 16 1 16 16 1 16 16 128", 3},
        {"unknown arc", CShapeRef(new CEllipseShape(kBox, {100, 0}, {0, -100}, 5)), nullptr, 0},
    };
    for (const auto& test : cases) {
        const CShapeRef path(test.shape->ToPolyCurve());
        // Null flags mean that no path may come back, as for the arc kind 5.
        ASSERT_EQ(bool(path), test.flags != nullptr) << test.name;
        if (!path) continue;
        EXPECT_EQ(FlagText(*path->AsPolyCurve()), test.flags) << test.name;
        EXPECT_EQ(path->GetNodeCount(), test.nodes) << test.name;
        EXPECT_EQ(path->IsClosed(), test.shape->IsClosed()) << test.name;
    }
}

TEST(Shapes, MoveAndTurn)
{
    CRectShape rect({0, 0, 100, 100}, 10);
    // The corner grows from 10 to 20, following the factor 2 and not the 3.
    rect.Transform(AFFINEMATRIX(2, 0, 0, 3, 0, 0));
    EXPECT_EQ(rect.rect, (RECT{0, 0, 200, 300}));
    EXPECT_EQ(rect.cornerSize, 20);
    // Here x becomes 200 - x, which swaps left and right; the sides have to be put back in order,
    // and the corner must stay positive.
    rect.Transform(AFFINEMATRIX(-1, 0, 0, -1, 200, 300)); // half a turn about its centre
    EXPECT_EQ(rect.rect, (RECT{0, 0, 200, 300}));
    EXPECT_EQ(rect.cornerSize, 20);
    // The right side would be 200 + INT32_MAX; it stops at the limit instead of wrapping to a
    // negative number.
    rect.Offset({INT32_MAX, -5});
    EXPECT_EQ(rect.rect, (RECT{INT32_MAX, -5, INT32_MAX, 295}));

    CEllipseShape ellipse({0, 0, 100, 100});
    // The corners go to {0,0}, {50,50}, {-50,50} and {0,100}; the new rectangle is the box around
    // them.
    ellipse.Transform(AFFINEMATRIX(0.5, 0.5, -0.5, 0.5, 0, 0));
    EXPECT_EQ(ellipse.rect, (RECT{-50, 0, 50, 100}));

    // Left lies beyond right on purpose: swapped sides carry meaning for an arc, so a move must
    // not sort them.
    CEllipseShape mirrored({100, 0, 0, 50}, {100, 0}, {0, 0}, ARC_OPEN);
    mirrored.Offset({1, 2});
    EXPECT_EQ(mirrored.rect, (RECT{101, 2, 1, 52}));
    EXPECT_EQ(mirrored.start, (POINT{101, 2}));

    const POINT pattern[] = {{10, 0}};
    CPointListShape figure(pattern, {1, 1}, 5, false);
    figure.Offset({5, 5});
    EXPECT_EQ(figure.centre, (POINT{6, 6}));
    EXPECT_EQ(figure.pattern.points[0], (POINT{15, 5}));
}

TEST(Shapes, ArcsShowTheSamePieceHoweverTheyAreStored)
{
    // Draws at 0.01 pixels per unit, so 6000 units fill the 60 pixels, and returns the picture for
    // comparison.
    const auto draw = [](CShape& shape, const AFFINEMATRIX& matrix) {
        const Canvas canvas(60, 60);
        CDCRenderContext context(canvas.dc);
        context.SetDeviceMatrix({0.01, 0, 0, 0.01, 0, 0});
        const StyleGuard fill(context.fill, GreBlackFill);
        const TransformLevel level(context, matrix);
        shape.Render(context, 0);
        return canvas.Picture();
    };
    // The mirror maps x to 6000 - x and so the box from 1000 to 5000 onto itself. Only the
    // position of the arc can make the pictures differ.
    const AFFINEMATRIX upright, mirrored(-1, 0, 0, 1, 6000, 0);
    const RECT box{1000, 1000, 5000, 4000};
    for (const uint32_t kind : {ARC_CLOCKWISE, ARC_OPEN, ARC_CHORD, ARC_PIE}) {
        SCOPED_TRACE(kind);
        CEllipseShape arc(box, {4500, 3500}, {1500, 3400}, kind);
        const std::string picture = draw(arc, upright), mirrorImage = draw(arc, mirrored);
        // If both pictures were alike, the comparisons with the mirror image below would prove
        // nothing.
        EXPECT_NE(picture, mirrorImage);
        // Start and end only give directions from the centre {3000, 2500}: {1500, 1000} and {15,
        // 10} are the same ray, as are {-1500, 900} and {-15, 9}.
        CEllipseShape narrow(box, {3015, 2510}, {2985, 2509}, kind); // the same rays
        EXPECT_EQ(draw(narrow, upright), picture);
        // Swapping both pairs of sides is a half turn, not a mirroring, so the piece stays the
        // same.
        CEllipseShape turned({5000, 4000, 1000, 1000}, arc.start, arc.end, kind);
        EXPECT_EQ(draw(turned, upright), picture);

        // One swapped side means the rest of the ellipse.
        CEllipseShape rest(box, arc.end, arc.start, kind);
        // Exchanging the ends and reversing the direction cancel out in the piece shown, but
        // change the end at which drawing starts.
        if (!rest.IsClosed()) { // and is drawn from the same end
            std::swap(rest.start, rest.end);
            rest.arcKind = kind == ARC_OPEN ? ARC_CLOCKWISE : ARC_OPEN;
        }
        for (const RECT& swapped : {RECT{5000, 1000, 1000, 4000}, {1000, 4000, 5000, 1000}}) {
            CEllipseShape other(swapped, arc.start, arc.end, kind);
            EXPECT_EQ(draw(other, upright), draw(rest, upright));
            EXPECT_EQ(draw(*other.ToPolyCurve(), mirrored), draw(*rest.ToPolyCurve(), mirrored));
        }
        // Turning the stored shape must match turning the context while drawing.
        arc.Transform(mirrored);
        EXPECT_EQ(draw(arc, upright), mirrorImage);
    }
}

TEST(Shapes, NameTheirKeyPoints)
{
    // room is the space offered and all the full number of key points. The ellipse 101 wide gives
    // 50 for its middle, and the polygon's inner corner, half of 1001, becomes 501. A pie with
    // room for one point gives its first, but a line gives none unless both fit.
    const struct {
        CShapeRef shape;
        size_t room;
        const char* points;
        uint32_t all;
    } cases[] = {
        {CShapeRef(new CRectShape({1, 2, 100, 50}, 20)), 1, "21,22", 1},
        {CShapeRef(new CRectShape({1, 2, 100, 50})), 0, "", 1},
        {CShapeRef(new CEllipseShape({0, 0, 101, 50})), 2, "50,0", 1},
        {CShapeRef(new CEllipseShape(kBox, {1, 2}, {3, 4}, ARC_PIE)), 3, "1,2 3,4", 2},
        {CShapeRef(new CEllipseShape(kBox, {1, 2}, {3, 4}, ARC_PIE)), 1, "1,2", 2},
        {CShapeRef(new CLineShape({1, 2}, {3, 4})), 1, "", 2},
        {CShapeRef(new CLineShape({1, 2}, {3, 4})), 2, "1,2 3,4", 2},
        {CShapeRef(new CPolygonShape({0, 0}, {1001, -1001}, 50, 5, 0)), 2, "1001,-1001 501,-501",
         2},
        {CShapeRef(new CPointListShape), 1, "", 1},
    };
    for (const auto& test : cases) {
        POINT points[3];
        const uint32_t count = test.shape->GetKeyPoints(std::span(points).first(test.room));
        EXPECT_EQ(PointText({points, count}), test.points);
        EXPECT_EQ(test.shape->GetKeyPointCount(), test.all);
    }
}

TEST(Shapes, AreEqualByKindAndCounts)
{
    // Position and size do not count, so the small ellipse equals the large one. A rounded
    // rectangle still differs from a sharp one, although both have one key point.
    const CEllipseShape small({0, 0, 1, 1}), large(kBox), arc(kBox, {0, 1}, {1, 0}, ARC_PIE);
    EXPECT_TRUE(small.IsEqual(large));
    EXPECT_FALSE(large.IsEqual(arc));
    EXPECT_FALSE(CRectShape(kBox).IsEqual(large));
    EXPECT_FALSE(CRectShape(kBox).IsEqual(CRectShape(kBox, 5)));
}

TEST(Shapes, DrawThemselvesWithOneCall)
{
    // An arc is handed over with the box of its whole ellipse, but its bounds cover only the
    // quarter shown. The last figure has no outline: it draws nothing and still reports success.
    const POINT pattern[] = {{10, 0}, {20, 5}};
    const struct {
        CShapeRef shape;
        const char* calls;
        RECT bounds;
    } cases[] = {
        {CShapeRef(new CRectShape({1, 2, 30, 40})), "closed rect 1,2 30,40", {1, 2, 30, 40}},
        {CShapeRef(new CRectShape({1, 2, 30, 40}, 4)),
         "closed roundrect 1,2 30,40",
         {1, 2, 30, 40}},
        {CShapeRef(new CEllipseShape({1, 2, 31, 42})), "closed ellipse 1,2 31,42", {1, 2, 31, 42}},
        {CShapeRef(new CEllipseShape(kBox, {100, 0}, {0, -100}, ARC_OPEN)),
         "arc -100,-100 100,100",
         {0, -100, 100, 0}},
        {CShapeRef(new CEllipseShape(kBox, {100, 0}, {0, -100}, ARC_CHORD)),
         "closed arc -100,-100 100,100",
         {0, -100, 100, 0}},
        {CShapeRef(new CLineShape({1, 2}, {30, 4})), "polyline 1,30", {1, 2, 30, 4}},
        {CShapeRef(new CPolygonShape({0, 0}, {10, 0}, 0, 4, 0)),
         "closed polyline 10,0,-10,0,10",
         {-10, -10, 10, 10}},
        {CShapeRef(new CPointListShape(pattern, {0, 0}, 2, false)), "", kEmptyRect},
    };
    CRenderContext context(RC_DC);
    CSolidFill green(GreGreen);
    context.SetFillStyle(&green, false);
    // The pointer is kept to read and clear the text after the device is attached.
    auto* const device = new CPathDevice;
    context.AttachDevice(device);
    RECT before;
    CRectShape({-500, -500, 500, 500}).GetBounds(context, before, 0, 0);
    for (const auto& test : cases) {
        device->calls.clear();
        EXPECT_TRUE(test.shape->Render(context, 0)); // or the page ends here
        EXPECT_EQ(device->calls, test.calls);
        // Starts with sevens, so a measurement that leaves the rectangle untouched is noticed even
        // where empty bounds are expected.
        RECT bounds{7, 7, 7, 7};
        device->calls.clear();
        test.shape->GetBounds(context, bounds, 0, 0);
        EXPECT_EQ(RectText(bounds), RectText(test.bounds)) << test.calls;
        EXPECT_EQ(device->calls, ""); // measuring draws nothing
        // Measuring must leave the output state as it found it, or the next shape would not be
        // drawn.
        EXPECT_EQ(context.outputFlags, uint32_t(OUTPUT_ON));
    }
    static_assert(sizeof(CRectShape) < 100); // drawings have millions
}
