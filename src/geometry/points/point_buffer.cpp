// Appending points, and the stored form of a point list.
#include "geometry/points/point_buffer.h"

#include "geometry/points/point_arrays.h"
#include "storage/stream/document_stream.h"

#include <algorithm>

void GeoPointBufAppend(POINTBUF& buffer, std::span<const POINT> points)
{
    // The span must not look into this same buffer, because growing it may move the points.
    buffer.points.insert(buffer.points.end(), points.begin(), points.end());
}

void GeoPointBufAppendMerged(POINTBUF& buffer, std::span<const POINT> points)
{
    // Merging reaches across the seam to points already there: (9,0) after (0,0), (5,0) replaces
    // (5,0).
    for (const POINT& point : points)
        GeoAppendPointMerged(buffer.points, point);
}

void GeoPointBufAppendMerged(POINTBUF& buffer, POINT point)
{
    GeoAppendPointMerged(buffer.points, point);
}

bool GeoReadPoints(std::vector<POINT>& points, uint64_t count, CDocStream& stream)
{
    // The list grows only as the stream delivers, so a false count on a short stream does not
    // claim all its memory at once. 20000 points come as 8192, 8192 and 3616.
    constexpr uint64_t kPortion = 8192;

    points.clear();
    if (count > kMostPoints) return false;
    while (points.size() < count) {
        const size_t done = points.size();
        const size_t portion = size_t(std::min(count - done, kPortion));
        points.resize(done + portion);
        if (!stream.Read(&points[done], uint32_t(portion * sizeof(POINT)))) {
            // A failed read leaves no half-filled list behind.
            points = {};
            return false;
        }
    }
    return true;
}

bool GeoWritePoints(std::span<const POINT> points, CDocStream& stream)
{
    // An empty list succeeds without touching the stream.
    return points.empty() || stream.Write(points.data(), uint32_t(points.size_bytes()));
}

uint32_t GeoPointListStreamSize(const POINTLIST& list)
{
    return uint32_t(sizeof(uint16_t) + list.points.size() * sizeof(POINT));
}

bool GeoPointListRead(POINTLIST& list, CDocStream& stream)
{
    uint16_t count;
    list.points.clear();
    // The count comes first, in 16 bits, as GeoPointListWrite puts it.
    return stream.ReadValue(count) && GeoReadPoints(list.points, count, stream);
}

bool GeoPointListWrite(const POINTLIST& list, CDocStream& stream)
{
    const size_t count = list.points.size();
    // Longer lists are refused before anything is written, as their count would not fit: 65535
    // points pass, 65536 do not.
    return count <= UINT16_MAX && stream.WriteValue(uint16_t(count)) &&
           GeoWritePoints(list.points, stream);
}
