// Envelope meshes, the transform stack, and the way from model coordinates to pixels.
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/coordinate_map.h"
#include "geometry/transforms/mesh_list.h"
#include "geometry/transforms/transform_stack.h"
#include "geometry/transforms/value_records.h"

#include "geometry/memory_stream.h"
#include "geometry/point_text.h"
#include "geometry/shapes/shape_record.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <numeric>

namespace
{

const AFFINEMATRIX kDoubled(2, 0, 0, 2, 0, 0);

AFFINEMATRIX Moved(double x, double y)
{
    return {1, 0, 0, 1, x, y};
}

// An undisturbed mesh over the box leaves points inside it where they are, so the tests bend it by
// moving grid points. A failing MeshInit is reported here, but the calling test goes on.
MESHWARP Lattice(const RECT& box, uint32_t cellsX = 1, uint32_t cellsY = 1, bool curved = false)
{
    MESHWARP mesh;
    EXPECT_TRUE(MeshInit(mesh, box, cellsX, cellsY, curved));
    return mesh;
}

// The matrix of the entry stays the identity, so mapping through it shows the mesh alone.
XFORMENTRY WithMesh(const MESHWARP& mesh)
{
    XFORMENTRY entry;
    MeshListAppend(entry.meshes, mesh);
    return entry;
}

std::string Warp(const MESHWARP& mesh, std::vector<POINT> points, const AFFINEMATRIX& matrix = {})
{
    MeshWarpPoints(mesh, points, matrix);
    return PointText(points);
}

// Goes through a stack of one entry, so matrix and meshes act in the order that the stack gives
// them.
std::vector<POINT> Map(const XFORMENTRY& entry, std::vector<POINT> points)
{
    XFORMSTACK stack;
    XformStackPush(stack, entry);
    XformStackTransformPoints(stack, points);
    return points;
}

std::string MapThrough(const XFORMENTRY& entry, const std::vector<POINT>& points)
{
    return PointText(Map(entry, points));
}

std::string ToDevice(const COORDMAP& map, POINT point)
{
    CoordMapModelToDevicePoint(map, point);
    return PointText({&point, 1});
}

} // namespace

TEST(MeshWarp, DisplacedPointsCarryTheInsideAlong)
{
    MESHWARP mesh = Lattice({0, 0, 100, 100});
    // Points outside are drawn to the edge of the box, so x = -10 comes out as 0.
    EXPECT_EQ(Warp(mesh, {{50, 50}, {-10, 50}, {100, 100}}), "50,50 0,50 100,100");
    mesh.grid[3] = {200, 200};
    // The last of the four grid points is the lower right corner. In the middle the four count
    // equally: (0 + 100 + 0 + 200) / 4 is 75.
    EXPECT_EQ(Warp(mesh, {{50, 50}}), "75,75");
    // The matrix acts on the warped point, 75 and then 1000 more; moved first, the point would be
    // drawn to the edge.
    EXPECT_EQ(Warp(mesh, {{50, 50}}, Moved(1000, 0)), "1075,75");

    for (const bool isCurved : {false, true}) { // to a unit, however wide it is
        const MESHWARP wide = Lattice({0, 0, 300000, 300000}, 1, 1, isCurved);
        EXPECT_EQ(Warp(wide, {{123456, 234567}}), "123456,234567");
    }

    const MESHWARP curved = Lattice({0, 0, 600, 300}, 2, 1, true);
    // A curved cell has four points a side and shares its edge with the next one: 3 * 2 + 1
    // columns, 3 * 1 + 1 rows.
    EXPECT_EQ(curved.columns, 7u);
    EXPECT_EQ(curved.rows, 4u);
    std::vector<POINT> points{{0, 0}, {150, 100}, {450, 299}, {600, 300}};
    MeshWarpPoints(curved, points, {});
    EXPECT_TRUE(MeshIsLattice(curved, 0));
    for (size_t i = 0; i < points.size(); ++i) { // an undisturbed mesh moves nothing by much
        const POINT place[] = {{0, 0}, {150, 100}, {450, 299}, {600, 300}};
        EXPECT_NEAR(points[i].x, place[i].x, 2);
        EXPECT_NEAR(points[i].y, place[i].y, 2);
    }
}

TEST(MeshWarp, ACurvedMeshBendsStraightLines)
{
    MESHWARP mesh = Lattice({0, 0, 300, 300}, 1, 1, true);
    // Both inner control points of the upper edge go up by 150. Halfway along a cubic they weigh
    // 3/8 each, so the edge rises by 3/4 of that, 112.5, at x = 150.
    for (uint32_t column = 1; column <= 2; ++column)
        mesh.grid[column].y -= 150; // the upper edge bulges
    const std::vector<POINT> line{{0, 0}, {300, 0}};
    SHAPEREC shape = ShapeInitPoints(SHAPE_POLYLINE, line, false);
    MeshWarpShape(mesh, shape, {}, true);
    // Two points could not follow the bulge, so the line has to be divided on its way through the
    // mesh.
    ASSERT_GT(shape.points.size(), 4u);
    const auto highest = std::min_element(shape.points.begin(), shape.points.end(),
                                          [](POINT a, POINT b) { return a.y < b.y; });
    EXPECT_NEAR(highest->x, 150, 15);
    EXPECT_NEAR(highest->y, -112, 3);

    // Also the side that closes a polygon.
    const std::vector<POINT> triangle{{300, 0}, {150, 300}, {0, 0}};
    // The upper side exists through the closed flag alone, between the last point 0,0 and the
    // first 300,0, and has to be divided as well.
    SHAPEREC closed = ShapeInitPoints(SHAPE_POLYLINE, triangle, true);
    MeshWarpShape(mesh, closed, {}, true);
    EXPECT_NEAR(std::ranges::min(closed.points, {}, &POINT::y).y, -112, 3);
}

TEST(MeshWarp, PointsAndShapesGoThroughAListAlike)
{
    MESHLIST list;
    MeshListAppend(list, Lattice({0, 0, 100, 100}));
    MeshListAppend(list, Lattice({0, 0, 100, 100}));
    MeshTransformGrid(list.meshes[0], Moved(50, 0));
    MeshTransformGrid(list.meshes[1], kDoubled);
    // 20 becomes 70 in the first mesh and 140 in the second. In the opposite order it would be 90,
    // so the expected 140 also fixes the direction through the list.
    std::vector<POINT> points{{20, 20}};
    SHAPEREC shape = ShapeInitPoints(SHAPE_POLYLINE, points, false);
    MeshListWarpPoints(list, points, {});
    MeshListApplyToShape(list, shape, {}, true);
    EXPECT_EQ(PointText(points), PointText(shape.points));
    EXPECT_NEAR(points[0].x, 140, 2);
}

TEST(MeshWarp, StoredForm)
{
    MESHWARP mesh = Lattice({10, 20, 40, 60}, 2, 1, true);
    mesh.reserved = 7;
    MemoryStream stream;
    EXPECT_TRUE(MeshWrite(mesh, stream));
    // 24 bytes stand before the grid; 7 by 4 points of 8 bytes make 224.
    EXPECT_EQ(stream.bytes.size(), 24u + 224u);
    // Two bytes each, low byte first, for the cells across and down, the curved flag and the
    // reserved 7, which must not get lost; then the width 40 - 10 in four bytes.
    EXPECT_EQ(std::vector<uint8_t>(stream.bytes.begin(), stream.bytes.begin() + 12),
              (std::vector<uint8_t>{2, 0, 1, 0, 1, 0, 7, 0, 30, 0, 0, 0}));
    MESHWARP back;
    EXPECT_TRUE(MeshRead(back, stream));
    EXPECT_TRUE(MeshIsEqual(mesh, back));
    MESHWARP empty;
    // 70000 does not fit the two bytes in which the cells are stored.
    empty.cellsX = 70000;
    EXPECT_TRUE(MeshWrite(empty, stream)); // nothing is lost without a grid

    MemoryStream record;
    MESHLIST list{{mesh, {}}};
    EXPECT_TRUE(MeshListWriteRecord(list, record));
    MESHLIST read;
    EXPECT_TRUE(MeshListReadRecord(read, record));
    ASSERT_EQ(read.meshes.size(), 2u);
    EXPECT_TRUE(MeshIsEqual(mesh, read.meshes[0]));
    // Cuts the record off within the grid of the first mesh.
    record.bytes.resize(60);
    record.position = 0;
    EXPECT_FALSE(MeshListReadRecord(read, record));
    EXPECT_EQ(record.depth, 0u); // the record is closed all the same
}

TEST(MeshWarp, DamagedFilesNeitherCrashNorFillTheMemory)
{
    // Cells whose grid has more points than 32 bits can count.
    MemoryStream vast({0x55, 0x55, 0x56, 0x55, 1, 0});
    // Room for more than the header but far less than the grid calls for; the read must fail and
    // leave the grid without points.
    vast.bytes.resize(400);
    MESHWARP mesh;
    EXPECT_FALSE(MeshRead(mesh, vast));
    EXPECT_TRUE(mesh.grid.empty());

    for (const int32_t size : {-1, -2, -1000000, INT32_MIN, 0, INT32_MAX}) {
        for (const bool curved : {false, true}) {
            MESHWARP odd = Lattice({0, 0, 100, 100}, 3, 3, curved);
            // The grid stays as it was while the size that belongs to it turns zero, negative or
            // huge. Whatever position a point gets from such a size, it has to be held within the
            // cells, so the results stay from 0 to 100.
            odd.width = odd.height = size;
            std::vector<POINT> points{{0, 0}, {50, -70}, {INT32_MAX, INT32_MIN}};
            MeshWarpPoints(odd, points, {});
            for (const POINT& point : points)
                EXPECT_TRUE(point.x >= 0 && point.x <= 100) << size;
        }
    }
}

TEST(TransformStack, MatricesAfterAMeshMoveWhatItHasBent)
{
    XFORMENTRY entry = WithMesh(Lattice({0, 0, 100, 100}));
    entry.meshes.meshes.push_back({}); // one without a grid comes last
    // The movement must act behind the mesh: -10 is drawn to 0 and then moved to 5. Moved first,
    // it would be -5 and end at 0.
    const XFORMENTRY both = XformEntryCompose(entry, Moved(5, 0));
    EXPECT_EQ(XformEntryGetMatrix(both).tx, 5);
    EXPECT_EQ(MapThrough(both, {{0, 0}, {-10, 50}}), "5,0 5,50");
    // The second mesh takes what the first entry gives: 100,100 is moved to 105,100 and then drawn
    // back to the corner at 100,50.
    const XFORMENTRY bentAgain = XformEntryCompose(both, WithMesh(Lattice({0, 0, 100, 50})));
    EXPECT_EQ(MapThrough(bentAgain, {{0, 0}, {100, 100}}), "5,0 100,50");

    const XFORMENTRY plain = XformEntryCompose(kDoubled, entry);
    // A matrix in front of meshes goes into the entry's own terms, and the mesh without a grid is
    // kept in the count.
    EXPECT_EQ(plain.a, 2);
    EXPECT_EQ(plain.meshes.meshes.size(), 2u);
}

// Older programs read plain envelopes, which do nearly the same.
TEST(TransformStack, StoredEnvelopesRememberHowTheyWereTurned)
{
    MESHWARP bent = Lattice({0, 0, 40000, 10000}, 2, 1);
    bent.grid[1] = {17000, -9000};
    XFORMENTRY entry = WithMesh(bent);
    AFFINEMATRIX before(1.5, 0, 0.5, 1, 300, -200);
    XformRotateAbout(before, {20000, 5000}, 0.1);
    // Replaces the matrix alone and leaves the meshes of the entry.
    static_cast<AFFINEMATRIX&>(entry) = before;
    const std::vector<POINT> points{{0, 0}, {9000, 2500}, {20000, 0}, {12345, 9999}};
    AFFINEMATRIX turned, slanted;
    XformRotateAbout(turned, {20000, 5000}, 0.7);
    XformShearAbout(slanted, {0, 0}, 0.3, true);
    // Among these are a mirror, one that flattens x to nothing, turns and slants. The entry is
    // used again for each, so the flattening one must leave nothing behind that spoils those after
    // it.
    for (const AFFINEMATRIX& matrix :
         {AFFINEMATRIX(), XformMultiply(before, Moved(-1234, 5678)), kDoubled,
          AFFINEMATRIX(-1, 0, 0, 1, 7, 8), AFFINEMATRIX(0, 0, 0, 1, 0, 0), turned, slanted,
          XformMultiply(turned, slanted)}) {
        XformEntrySetMatrix(entry, matrix);
        // Taken from the entry in memory; the stored forms are measured against it.
        const std::vector<POINT> expected = Map(entry, points);
        const auto expectNear = [&](const XFORMENTRY& other, int32_t tolerance) {
            const std::vector<POINT> mapped = Map(other, points);
            for (size_t i = 0; i < points.size(); ++i) {
                EXPECT_NEAR(mapped[i].x, expected[i].x, tolerance);
                EXPECT_NEAR(mapped[i].y, expected[i].y, tolerance);
            }
        };
        // The form for older programs may be off by 16 units on a mesh 40000 wide, while the
        // complete one below is held to 1.
        expectNear(XformEntryToStored(entry), 16);

        XFORMENTRY read = entry;
        // Each round starts from what the last one read, as a chunk and as a record, so roundings
        // that add up would show.
        for (int i = 0; i < 3; ++i) { // however often it is saved
            MemoryStream chunk, record;
            EXPECT_TRUE(XformEntryWrite(read, chunk) && XformEntryRead(read, chunk));
            EXPECT_EQ(chunk.bytes.size(), XformEntryStreamSize(read));
            EXPECT_TRUE(XformEntryWriteRecord(read, record) && XformEntryReadRecord(read, record));
        }
        expectNear(read, 1);
        EXPECT_EQ(read.meshes.meshes.size(), 1u);
        // After reading, the entry must still tell its matrix apart from the bending, within 1e-4
        // in the linear terms and 2 units in the movement.
        const AFFINEMATRIX told = XformEntryGetMatrix(read);
        EXPECT_NEAR(told.a, matrix.a, 1e-4);
        EXPECT_NEAR(told.b, matrix.b, 1e-4);
        EXPECT_NEAR(told.tx, matrix.tx, 2);
    }
}

// What lies beside a shape neither flies away when that gets much higher nor sticks to it when the
// corners come together.
TEST(TransformStack, KnowsWhatAnEnvelopeDoesOnTheWhole)
{
    const MESHWARP flat = Lattice({0, 0, 900, 100}, 1, 1, true);
    MESHWARP high = flat, lens = flat, large = flat;
    MeshTransformGrid(high, {1, 0, 0, 10, 0, 0});
    MeshTransformGrid(large, {3, 0, 0, 3, 0, 0});
    // These are the corners of the 4 by 4 grid. Set to one height they leave no height between
    // them, yet the trend has to come out as 0.5 and not as 0.
    for (const size_t corner : {0, 3, 12, 15})
        lens.grid[corner].y = 50;
    // Ten times the height alone counts as 1.5, while three times in both directions is told in
    // full.
    EXPECT_EQ(XformEntryGetTrend(WithMesh(high)), LINEARMATRIX(1, 0, 0, 1.5));
    EXPECT_EQ(XformEntryGetTrend(WithMesh(large)), LINEARMATRIX(3, 0, 0, 3));
    EXPECT_EQ(XformEntryGetTrend(WithMesh(lens)), LINEARMATRIX(1, 0, 0, 0.5));
}

TEST(TransformStack, CountsItsMeshesAndActsFromTheTop)
{
    XFORMSTACK stack;
    EXPECT_TRUE(XformStackIsIdentity(stack));
    EXPECT_FALSE(XformStackPop(stack));
    XformStackPush(stack, Moved(10, 0));
    XformStackPush(stack, kDoubled);
    std::vector<POINT> points{{1, 0}};
    XformTransformPoints(XformStackComposite(stack), points);
    // The entry pushed last acts first: 1 is doubled to 2 and then moved to 12.
    EXPECT_EQ(PointText(points), "12,0");

    XformStackPush(stack, WithMesh(Lattice({0, 0, 9, 9})));
    EXPECT_EQ(stack.meshEntries, 1u);
    // The new top is a reference into the very stack that is changed, so the replacing must not
    // disturb it before it is copied. The number of entries with meshes has to fall with the mesh
    // that goes.
    XformStackReplaceTop(stack, stack.entries[0]);
    EXPECT_EQ(stack.meshEntries, 0u);
    XformStackReplaceTop(stack, WithMesh({})); // a mesh without a grid is none
    EXPECT_EQ(stack.meshEntries, 0u);
    EXPECT_TRUE(XformStackPop(stack));
    EXPECT_EQ(stack.entries.size(), 2u);
}

TEST(CoordinateMap, EveryChangeIsSeenAtOnce)
{
    COORDMAP map;
    EXPECT_EQ(ToDevice(map, {10, 10}), "10,10");
    map.SetWorld(kDoubled);
    EXPECT_EQ(ToDevice(map, {10, 10}), "20,20");
    // The device mapping follows the world matrix: 10 is doubled to 20 and moved to 21.
    map.SetDeviceMapping(Moved(1, 1));
    EXPECT_EQ(ToDevice(map, {10, 10}), "21,21");
    {
        // The level acts before both matrices: (10 + 100) * 2 + 1 is 221. Its transform is gone
        // when the block ends.
        const TransformLevel level(map, Moved(100, 0));
        EXPECT_EQ(ToDevice(map, {10, 10}), "221,21");
        POINT logical{10, 10};
        CoordMapModelToLogicalPoint(map, logical);
        // Logical coordinates stop before the device mapping, hence 220,20 without the last 1.
        EXPECT_EQ(logical, (POINT{220, 20}));
        map.ReplaceTransform(Moved(0, 100));
        EXPECT_EQ(ToDevice(map, {10, 10}), "21,221");
        POINT back[] = {{21, 221}};
        CoordMapDeviceToModel(map, back);
        EXPECT_EQ(back[0], (POINT{10, 10}));

        XFORMSTACK aside = map.ExchangeStack({});
        EXPECT_EQ(ToDevice(map, {10, 10}), "21,21");
        // Put back before the block ends, so that the level finds its own entry on the stack when
        // it leaves.
        map.ExchangeStack(std::move(aside));
        EXPECT_EQ(ToDevice(map, {10, 10}), "21,221");
    }
    EXPECT_EQ(ToDevice(map, {10, 10}), "21,21");
    POINT size{10, 10};
    // A vector takes the doubling but not the movement by 1,1.
    CoordMapModelToDeviceVector(map, size);
    EXPECT_EQ(size, (POINT{20, 20}));
}

TEST(CoordinateMap, OnlyPointsAndShapesFollowMeshes)
{
    MESHWARP mesh = Lattice({0, 0, 100, 100});
    MeshTransformGrid(mesh, Moved(1000, 0));
    COORDMAP map;
    map.SetWorld(kDoubled);

    const std::vector<POINT> points{{100, 100}};
    SHAPEREC shape = ShapeInitPoints(SHAPE_POLYLINE, points, false);
    AFFINEMATRIX rest;
    // Without a mesh the shape itself is left alone and rest receives the whole matrix.
    CoordMapShapeToDevice(map, shape, &rest);
    EXPECT_EQ(PointText(shape.points), "100,100"); // the matrix does it all

    map.PushTransform(WithMesh(mesh));
    // The mesh takes x from 100 to 1100 and the world matrix doubles that. The rectangle below
    // passes the mesh by and is just doubled.
    EXPECT_EQ(ToDevice(map, {100, 100}), "2200,200");
    RECT box{0, 0, 100, 100};
    CoordMapModelToDeviceRect(map, box);
    EXPECT_EQ(RectText(box), "0,0 200,200");

    // With a mesh the shape is bent at once and rest holds what comes after, here the doubling.
    // Applying rest gives the place that ToDevice found.
    CoordMapShapeToDevice(map, shape, &rest);
    EXPECT_EQ(PointText(shape.points), "1100,100");
    ShapeTransform(shape, rest);
    EXPECT_EQ(PointText(shape.points), "2200,200");
}

// Of one symbol, or of a group and one within it.
TEST(CoordinateMap, LinesBendBehindAFlatEnvelope)
{
    MESHWARP arch = Lattice({0, 0, 300, 300}, 1, 1, true);
    arch.grid[1].y = arch.grid[2].y = -150;
    const XFORMENTRY curved = WithMesh(arch), flat = WithMesh(Lattice({0, 0, 300, 300}));
    const std::vector<POINT> points{{0, 0}, {300, 0}};
    for (const bool isOneSymbol : {true, false}) {
        COORDMAP map;
        // The flat mesh acts first both ways, since in the stack the entry pushed last comes
        // first. The line has to be divided on account of the curved mesh behind it, although the
        // first mesh does not bend it.
        map.PushTransform(isOneSymbol ? XformEntryCompose(flat, curved) : curved);
        if (!isOneSymbol) map.PushTransform(flat);
        SHAPEREC line = ShapeInitPoints(SHAPE_POLYLINE, points, false);
        CoordMapShapeToDevice(map, line);
        EXPECT_TRUE(CoordMapBendsLines(map));
        EXPECT_NEAR(std::ranges::min(line.points, {}, &POINT::y).y, -112, 3);
    }
}

// Every function maps as the matrix of its two spaces does, and the way back leads back.
TEST(CoordinateMap, LeadsFromEachSpaceToEachOther)
{
    COORDMAP map;
    // Three different matrices, so a function that leaves one out gives other numbers. Their terms
    // are whole numbers: the way there needs no rounding, and the way back can return exactly to
    // the start.
    map.PushTransform(AFFINEMATRIX(3, 1, -1, 2, 50, -70));
    map.SetWorld({4, 0, 0, 5, 11, 13});
    map.SetDeviceMapping({2, 0, 0, 2, -9, 8});
    using Points = void(const COORDMAP&, std::span<POINT>);
    using Rect = void(const COORDMAP&, RECT&);
    // A row holds the functions that lead to and from one space together with its matrix, so the
    // loop can run the same checks on the three spaces.
    const struct {
        const char* name;
        const AFFINEMATRIX& matrix;
        Points *points, *vectors, *pointsBack, *vectorsBack;
        void (*vector)(const COORDMAP&, POINT&);
        Rect *rect, *sizes, *rectBack, *sizesBack;
    } spaces[] = {
        {"page", map.GetStackComposite(), CoordMapModelToPage, CoordMapModelToPageVectors,
         CoordMapPageToModel, CoordMapPageToModelVectors, CoordMapModelToPageVector,
         CoordMapModelToPageRect, CoordMapModelToPageVectorRect, CoordMapPageToModelRect,
         CoordMapPageToModelVectorRect},
        {"logical", map.GetModelToLogical(), CoordMapModelToLogical, CoordMapModelToLogicalVectors,
         CoordMapLogicalToModel, CoordMapLogicalToModelVectors, CoordMapModelToLogicalVector,
         CoordMapModelToLogicalRect, CoordMapModelToLogicalVectorRect, CoordMapLogicalToModelRect,
         CoordMapLogicalToModelVectorRect},
        {"device", map.GetModelToDevice(), CoordMapModelToDevice, CoordMapModelToDeviceVectors,
         CoordMapDeviceToModel, CoordMapDeviceToModelVectors, CoordMapModelToDeviceVector,
         CoordMapModelToDeviceRect, CoordMapModelToDeviceVectorRect, CoordMapDeviceToModelRect,
         CoordMapDeviceToModelVectorRect}};
    const std::vector<POINT> start{{100, 200}, {-30, 7}, {0, 0}};
    const RECT startBox{10, 20, 310, 90};
    for (const auto& space : spaces) {
        SCOPED_TRACE(space.name);
        const LINEARMATRIX& linear = space.matrix;
        std::vector<POINT> points = start, vectors = start, wanted = start, wantedVectors = start;
        // The wanted values come from the plain matrix functions and not from those of the map.
        XformTransformPoints(space.matrix, wanted);
        XformTransformVectors(linear, wantedVectors);
        space.points(map, points);
        space.vectors(map, vectors);
        EXPECT_EQ(PointText(points), PointText(wanted));
        EXPECT_EQ(PointText(vectors), PointText(wantedVectors));
        POINT single = start[0];
        space.vector(map, single);
        EXPECT_EQ(single, wantedVectors[0]);
        space.pointsBack(map, points);
        space.vectorsBack(map, vectors);
        EXPECT_EQ(PointText(points), PointText(start));
        EXPECT_EQ(PointText(vectors), PointText(start));

        RECT box = startBox, sizes = startBox, wantedBox = startBox, wantedSizes = startBox;
        XformTransformRect(space.matrix, wantedBox);
        XformTransformRectLinear(linear, wantedSizes);
        space.rect(map, box);
        space.sizes(map, sizes);
        EXPECT_EQ(RectText(box), RectText(wantedBox));
        EXPECT_EQ(RectText(sizes), RectText(wantedSizes));
        // The slanted matrix makes a parallelogram of the box, and the box around it is larger
        // than the original after the way back. The comparison is therefore with the inverse
        // matrix function and not with startBox.
        XformInverseTransformRect(space.matrix, wantedBox);
        XformInverseTransformRectLinear(linear, wantedSizes);
        space.rectBack(map, box);
        space.sizesBack(map, sizes);
        EXPECT_EQ(RectText(box), RectText(wantedBox));
        EXPECT_EQ(RectText(sizes), RectText(wantedSizes));
    }
}

TEST(MeshLists, ChangeAtTheirEnd)
{
    MESHLIST list;
    EXPECT_FALSE(MeshListRemoveLast(list));
    // On an empty list this adds the mesh; the second call then has one to replace, so the size
    // stays 1.
    MeshListReplaceLast(list, Lattice({0, 0, 10, 10}));
    MeshListReplaceLast(list, Lattice({0, 0, 20, 20}));
    ASSERT_EQ(list.meshes.size(), 1u);
    EXPECT_EQ(MeshListGetAt(list, 0).width, 20);
    // Asking beyond the end hands out a mesh without a grid and lengthens the list, though by one
    // and not up to index 5. MeshListTrimEmpty takes it off again.
    EXPECT_TRUE(MeshListGetAt(list, 5).grid.empty());
    EXPECT_EQ(list.meshes.size(), 2u);
    MeshListTrimEmpty(list);
    EXPECT_EQ(list.meshes.size(), 1u);

    MESHWARP mesh = Lattice({0, 0, 100, 100});
    mesh.grid[3] = {150, 120};
    // Mirrors about the middle of the box, not of the bent grid: x becomes 100 - x, so 150 goes to
    // -50.
    MeshMirror(mesh, true, false);
    EXPECT_EQ(PointText(mesh.grid), "100,0 0,0 100,100 -50,120");
    // Adds to the first mirror: y becomes 100 - y, so 120 goes to -20.
    MeshMirror(mesh, false, true);
    EXPECT_EQ(PointText(mesh.grid), "100,100 0,100 100,0 -50,-20");
}

// All that stands in records without a frame of its own comes back as it was, and takes its bytes.
TEST(ValueRecords, ComeBackAsTheyWere)
{
    MemoryStream stream;
    const std::vector<POINT> points{{1, -2}, {3, 4}};
    const POLYLIST polygons{{{points}, {{{5, 6}}}}};
    const LINEARMATRIX linear(1, 0.5, 0, -1);
    const SHAPELIST shapes{
        {ShapeInitBox(SHAPE_ELLIPSE, {0, 0, 9, 5}), ShapeInitPoints(SHAPE_POLYLINE, points, true)}};
    std::array<uint8_t, 16> few;
    std::array<uint8_t, 32> many;
    // Running numbers from different starts, so that shifted bytes are noticed.
    std::iota(few.begin(), few.end(), uint8_t(7));
    std::iota(many.begin(), many.end(), uint8_t(90));
    // The && fixes the order, which the reading below has to repeat. A value that took one byte
    // too many would spoil those behind it.
    ASSERT_TRUE(GeoPolyListWriteRecord(polygons, stream) && GeoRaw16Write(few, stream) &&
                XformLinearWriteRecord(linear, stream) && GeoRaw32Write(many, stream) &&
                ShapeListWriteRecord(shapes, stream) &&
                ShapeRecWriteRecord(shapes.shapes[0], stream));

    POLYLIST readPolygons;
    LINEARMATRIX readLinear;
    SHAPELIST readShapes;
    SHAPEREC readShape;
    std::array<uint8_t, 16> readFew;
    std::array<uint8_t, 32> readMany;
    ASSERT_TRUE(GeoPolyListReadRecord(readPolygons, stream) && GeoRaw16Read(readFew, stream) &&
                XformLinearReadRecord(readLinear, stream) && GeoRaw32Read(readMany, stream) &&
                ShapeListReadRecord(readShapes, stream) && ShapeRecReadRecord(readShape, stream));
    EXPECT_EQ(stream.position, stream.bytes.size());
    ASSERT_EQ(readPolygons.polygons.size(), 2u);
    EXPECT_EQ(PointText(readPolygons.polygons[0].points), "1,-2 3,4");
    EXPECT_TRUE(readFew == few && readMany == many);
    EXPECT_TRUE(readLinear.b == 0.5 && readLinear.d == -1);
    ASSERT_EQ(readShapes.shapes.size(), 2u);
    EXPECT_EQ(PointText(readShapes.shapes[1].points), "1,-2 3,4");
    EXPECT_EQ(RectText(readShape.box), "0,0 9,5");
}
