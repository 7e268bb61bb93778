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

namespace
{

const AFFINEMATRIX kDoubled(2, 0, 0, 2, 0, 0);

AFFINEMATRIX Moved(double x, double y)
{
    return {1, 0, 0, 1, x, y};
}

MESHWARP Lattice(const RECT& box, uint32_t cellsX = 1, uint32_t cellsY = 1, bool curved = false)
{
    MESHWARP mesh;
    EXPECT_TRUE(MeshInit(mesh, box, cellsX, cellsY, curved));
    return mesh;
}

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

std::string ToDevice(const COORDMAP& map, POINT point)
{
    CoordMapModelToDevicePoint(map, point);
    return PointText({&point, 1});
}

} // namespace

TEST(MeshWarp, DisplacedPointsCarryTheInsideAlong)
{
    MESHWARP mesh = Lattice({0, 0, 100, 100});
    EXPECT_EQ(Warp(mesh, {{50, 50}, {-10, 50}, {100, 100}}), "50,50 0,50 100,100");
    mesh.grid[3] = {200, 200};
    EXPECT_EQ(Warp(mesh, {{50, 50}}), "75,75");
    EXPECT_EQ(Warp(mesh, {{50, 50}}, Moved(1000, 0)), "1075,75");

    const MESHWARP curved = Lattice({0, 0, 600, 300}, 2, 1, true);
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
    for (uint32_t column = 1; column <= 2; ++column)
        mesh.grid[column].y -= 150; // the upper edge bulges
    const std::vector<POINT> line{{0, 0}, {300, 0}};
    SHAPEREC shape = ShapeInitPoints(SHAPE_POLYLINE, line, false);
    MeshWarpShape(mesh, shape, {}, true);
    ASSERT_GT(shape.points.size(), 4u);
    const auto highest = std::min_element(shape.points.begin(), shape.points.end(),
                                          [](POINT a, POINT b) { return a.y < b.y; });
    EXPECT_NEAR(highest->x, 150, 15);
    EXPECT_NEAR(highest->y, -112, 3);

    // Also the side that closes a polygon.
    const std::vector<POINT> triangle{{300, 0}, {150, 300}, {0, 0}};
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
    EXPECT_EQ(stream.bytes.size(), 24u + 224u);
    EXPECT_EQ(std::vector<uint8_t>(stream.bytes.begin(), stream.bytes.begin() + 12),
              (std::vector<uint8_t>{2, 0, 1, 0, 1, 0, 7, 0, 30, 0, 0, 0}));
    MESHWARP back;
    EXPECT_TRUE(MeshRead(back, stream));
    EXPECT_TRUE(MeshIsEqual(mesh, back));

    MemoryStream record;
    MESHLIST list{{mesh, {}}};
    EXPECT_TRUE(MeshListWriteRecord(list, record));
    MESHLIST read;
    EXPECT_TRUE(MeshListReadRecord(read, record));
    ASSERT_EQ(read.meshes.size(), 2u);
    EXPECT_TRUE(MeshIsEqual(mesh, read.meshes[0]));
    record.bytes.resize(60);
    record.position = 0;
    EXPECT_FALSE(MeshListReadRecord(read, record));
    EXPECT_EQ(record.depth, 0u); // the record is closed all the same
}

TEST(MeshWarp, DamagedFilesNeitherCrashNorFillTheMemory)
{
    // Cells whose grid has more points than 32 bits can count.
    MemoryStream vast({0x55, 0x55, 0x56, 0x55, 1, 0});
    vast.bytes.resize(400);
    MESHWARP mesh;
    EXPECT_FALSE(MeshRead(mesh, vast));
    EXPECT_TRUE(mesh.grid.empty());

    for (const int32_t size : {-1, -2, -1000000, INT32_MIN, 0, INT32_MAX}) {
        for (const bool curved : {false, true}) {
            MESHWARP odd = Lattice({0, 0, 100, 100}, 3, 3, curved);
            odd.width = odd.height = size;
            std::vector<POINT> points{{0, 0}, {50, -70}, {INT32_MAX, INT32_MIN}};
            MeshWarpPoints(odd, points, {});
            for (const POINT& point : points)
                EXPECT_TRUE(point.x >= 0 && point.x <= 100) << size;
        }
    }
}

TEST(TransformStack, MatricesAfterAMeshMoveItsGrid)
{
    XFORMENTRY entry = WithMesh(Lattice({0, 0, 100, 100}));
    entry.meshes.meshes.push_back({}); // one without a grid comes last
    const XFORMENTRY both = XformEntryCompose(entry, Moved(5, 0));
    EXPECT_TRUE(XformIsIdentity(both));
    EXPECT_EQ(both.meshes.meshes[0].grid[0], (POINT{5, 0}));

    const XFORMENTRY plain = XformEntryCompose(kDoubled, entry);
    EXPECT_EQ(plain.a, 2);
    EXPECT_EQ(plain.meshes.meshes.size(), 2u);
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
    EXPECT_EQ(PointText(points), "12,0");

    XformStackPush(stack, WithMesh(Lattice({0, 0, 9, 9})));
    EXPECT_EQ(stack.meshEntries, 1u);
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
    map.SetDeviceMapping(Moved(1, 1));
    EXPECT_EQ(ToDevice(map, {10, 10}), "21,21");
    {
        const TransformLevel level(map, Moved(100, 0));
        EXPECT_EQ(ToDevice(map, {10, 10}), "221,21");
        POINT logical{10, 10};
        CoordMapModelToLogicalPoint(map, logical);
        EXPECT_EQ(logical, (POINT{220, 20}));
        map.ReplaceTransform(Moved(0, 100));
        EXPECT_EQ(ToDevice(map, {10, 10}), "21,221");
        POINT back[] = {{21, 221}};
        CoordMapDeviceToModel(map, back);
        EXPECT_EQ(back[0], (POINT{10, 10}));

        XFORMSTACK aside = map.ExchangeStack({});
        EXPECT_EQ(ToDevice(map, {10, 10}), "21,21");
        map.ExchangeStack(std::move(aside));
        EXPECT_EQ(ToDevice(map, {10, 10}), "21,221");
    }
    EXPECT_EQ(ToDevice(map, {10, 10}), "21,21");
    POINT size{10, 10};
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
    CoordMapShapeToDevice(map, shape, &rest);
    EXPECT_EQ(PointText(shape.points), "100,100"); // the matrix does it all

    map.PushTransform(WithMesh(mesh));
    EXPECT_EQ(ToDevice(map, {100, 100}), "2200,200");
    RECT box{0, 0, 100, 100};
    CoordMapModelToDeviceRect(map, box);
    EXPECT_EQ(RectText(box), "0,0 200,200");

    CoordMapShapeToDevice(map, shape, &rest);
    EXPECT_EQ(PointText(shape.points), "1100,100");
    ShapeTransform(shape, rest);
    EXPECT_EQ(PointText(shape.points), "2200,200");
}
