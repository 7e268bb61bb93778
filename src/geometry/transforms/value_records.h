// Points, rectangles, matrices, meshes and shapes as the native record stream stores them. Only a
// mesh opens a record of its own; all others stand where their owner puts them.
#pragma once

#include "geometry/geometry_types.h"

class CDocStream;

bool GeoPointRead(POINT& point, CDocStream& stream);
bool GeoPointWrite(POINT point, CDocStream& stream);
bool GeoRectRead(RECT& box, CDocStream& stream);
bool GeoRectWrite(const RECT& box, CDocStream& stream);

// Bytes as they stand.
bool GeoRaw16Read(std::span<uint8_t, 16> bytes, CDocStream& stream);
bool GeoRaw16Write(std::span<const uint8_t, 16> bytes, CDocStream& stream);
bool GeoRaw32Read(std::span<uint8_t, 32> bytes, CDocStream& stream);
bool GeoRaw32Write(std::span<const uint8_t, 32> bytes, CDocStream& stream);

// A POINTBUF is read and written as the POINTLIST it is.
bool GeoPointListReadRecord(POINTLIST& list, CDocStream& stream);
bool GeoPointListWriteRecord(const POINTLIST& list, CDocStream& stream);
bool GeoPolyListReadRecord(POLYLIST& list, CDocStream& stream);
bool GeoPolyListWriteRecord(const POLYLIST& list, CDocStream& stream);

bool XformLinearReadRecord(LINEARMATRIX& matrix, CDocStream& stream);
bool XformLinearWriteRecord(const LINEARMATRIX& matrix, CDocStream& stream);
bool XformReadRecord(AFFINEMATRIX& matrix, CDocStream& stream);
bool XformWriteRecord(const AFFINEMATRIX& matrix, CDocStream& stream);
bool MeshReadRecord(MESHWARP& mesh, CDocStream& stream);
bool MeshWriteRecord(const MESHWARP& mesh, CDocStream& stream);
bool MeshListReadRecord(MESHLIST& list, CDocStream& stream);
bool MeshListWriteRecord(const MESHLIST& list, CDocStream& stream);
bool XformEntryReadRecord(XFORMENTRY& entry, CDocStream& stream);
bool XformEntryWriteRecord(const XFORMENTRY& entry, CDocStream& stream);

bool ShapeRecReadRecord(SHAPEREC& shape, CDocStream& stream);
bool ShapeRecWriteRecord(const SHAPEREC& shape, CDocStream& stream);
bool ShapeListReadRecord(SHAPELIST& list, CDocStream& stream);
bool ShapeListWriteRecord(const SHAPELIST& list, CDocStream& stream);
