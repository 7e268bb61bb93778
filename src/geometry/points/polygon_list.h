// The polygons that fills, clips and hit tests take as their input: building the list, changing
// all its points, and its stored form. Copying and clearing are those of the vector.
#pragma once

#include "geometry/geometry_types.h"

class CDocStream;

void GeoPolyListAddPoints(POLYLIST& list, std::span<const POINT> points); // none: no polygon
void GeoPolyListAdopt(POLYLIST& list, POINTBUF&& buffer);                 // leaves it empty
void GeoPolyListAppendCopies(POLYLIST& list, const POLYLIST& other);      // of polygons with points

void GeoPolyListOffset(POLYLIST& list, POINT delta);
inline void GeoPolyListOffsetXY(POLYLIST& list, int32_t dx, int32_t dy)
{
    GeoPolyListOffset(list, {dx, dy});
}
void GeoPolyListSubtract(POLYLIST& list, POINT delta);
void GeoPolyListMultiply(POLYLIST& list, int32_t factor);
void GeoPolyListDivide(POLYLIST& list, int32_t divisor); // toward zero
void GeoPolyListSwapXY(POLYLIST& list);
void GeoPolyListReverse(POLYLIST& list);
void GeoPolyListSimplify(POLYLIST& list, bool walkSteps, uint32_t tolerance);
void GeoPolyListBounds(POLYVIEW polygons, RECT& box); // widens the box

uint32_t GeoPolyListStreamSize(const POLYLIST& list);
bool GeoPolyListRead(POLYLIST& list, CDocStream& stream);
bool GeoPolyListWrite(const POLYLIST& list, CDocStream& stream);
