// Points that outline builders append to, and the stored form of a point list: a 16-bit count,
// then x and y of each point in 32 bits.
#pragma once

#include "geometry/geometry_types.h"

class CDocStream;

void GeoPointBufAppend(POINTBUF& buffer, std::span<const POINT> points);
inline void GeoPointBufAppend(POINTBUF& buffer, POINT point)
{
    buffer.points.push_back(point);
}
void GeoPointBufAppendMerged(POINTBUF& buffer, std::span<const POINT> points);
void GeoPointBufAppendMerged(POINTBUF& buffer, POINT point);

inline constexpr uint64_t kMostPoints = (uint64_t(1) << 28) - 1; // fewer than 2 GB of them

// Reads as many points as a file says. The count may be anything: memory grows only with the points
// that arrive. Without points after a failure.
bool GeoReadPoints(std::vector<POINT>& points, uint64_t count, CDocStream& stream);
bool GeoWritePoints(std::span<const POINT> points, CDocStream& stream);

uint32_t GeoPointListStreamSize(const POINTLIST& list);
bool GeoPointListRead(POINTLIST& list, CDocStream& stream);
// False, with nothing written, for more than 65535 points.
bool GeoPointListWrite(const POINTLIST& list, CDocStream& stream);
