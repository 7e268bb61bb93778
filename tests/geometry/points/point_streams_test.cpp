// The stored forms of points and polygons, and what damaged ones may not do.
#include "geometry/points/point_buffer.h"
#include "geometry/points/polygon_list.h"

#include "geometry/memory_stream.h"
#include "geometry/point_text.h"

#include <gtest/gtest.h>

// Writes points and polygon lists to a stream in memory and reads them back, then tries counts
// that do not fit and streams that end too early. A point list is a count of two bytes followed by
// four bytes for each coordinate, low byte first. A failed write leaves the stream empty and a
// failed read leaves the list empty.
TEST(PointStreams, CountThenPoints)
{
    MemoryStream stream;
    EXPECT_TRUE(GeoPointListWrite({{{1, -2}}}, stream));
    EXPECT_EQ(stream.bytes, (std::vector<uint8_t>{1, 0, 1, 0, 0, 0, 0xFE, 0xFF, 0xFF, 0xFF}));

    POLYLIST list;
    GeoPolyListAddPoints(list, std::vector<POINT>{{1, 2}, {3, 4}});
    // Adding no points adds no polygon, whereas the empty polygon pushed directly must survive the
    // round trip; hence two below.
    GeoPolyListAddPoints(list, {});
    list.polygons.push_back({});
    MemoryStream polygons;
    EXPECT_TRUE(GeoPolyListWrite(list, polygons));
    EXPECT_EQ(polygons.bytes.size(), GeoPolyListStreamSize(list));
    POLYLIST back;
    EXPECT_TRUE(GeoPolyListRead(back, polygons));
    ASSERT_EQ(back.polygons.size(), 2u);
    EXPECT_EQ(PointText(back.polygons[0].points), "1,2 3,4");
    EXPECT_TRUE(back.polygons[1].points.empty());
}

TEST(PointStreams, RefuseWhatTheCountCannotTell)
{
    POINTLIST list{std::vector<POINT>(65536)};
    MemoryStream stream;
    EXPECT_FALSE(GeoPointListWrite(list, stream));
    EXPECT_TRUE(stream.bytes.empty());
    list.points.pop_back();
    EXPECT_TRUE(GeoPointListWrite(list, stream));
    EXPECT_TRUE(GeoPointListRead(list, stream));
    EXPECT_EQ(list.points.size(), 65535u);
}

TEST(PointStreams, ShortStreamsLeaveNoPoints)
{
    // The count promises two points, but the bytes end after the first x.
    MemoryStream stream({2, 0, 1, 0, 0, 0});
    POINTLIST list{{{9, 9}}};
    EXPECT_FALSE(GeoPointListRead(list, stream));
    EXPECT_TRUE(list.points.empty());
    std::vector<POINT> points;
    EXPECT_FALSE(GeoReadPoints(points, uint64_t(1) << 33, stream));
    EXPECT_FALSE(GeoReadPoints(points, kMostPoints, stream));
    // A large count alone must not reserve memory.
    EXPECT_LT(points.capacity(), 100000u);
}
