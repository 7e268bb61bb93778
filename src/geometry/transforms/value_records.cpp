// Reading and writing of geometry values in the native record stream.
#include "geometry/transforms/value_records.h"

#include "geometry/points/point_buffer.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_warp.h"
#include "geometry/transforms/transform_stack.h"
#include "storage/stream/document_stream.h"

namespace
{

// Reads and writes points, boxes, matrices, meshes and shapes, where each reader must take the
// fields in the order in which its writer puts them. Lists are a count followed by their items,
// and the lists of polygons, meshes and shapes share two templates that call the item's own
// function. Each mesh lies in a record frame, which the other functions here don't open. A
// transform entry is brought into its stored form before writing and back after reading. A failed
// step gives false, and a reader may by then have changed part of its target.
constexpr uint8_t kMeshCurved = 1;

// These bits stand in stored data: giving one another value would change the meaning of what has
// been written before.
enum SHAPERECORDFLAG : uint8_t {
    SHAPERECORD_CLOSED = 1,
    SHAPERECORD_PIE = 2,
    SHAPERECORD_SPLINE = 4,
    SHAPERECORD_CLOCKWISE = 8
};

// A count, then as many items.
template <class Item>
bool ReadItems(std::vector<Item>& items, CDocStream& stream, bool (*read)(Item&, CDocStream&))
{
    uint32_t count;
    // Emptied before the count is read, so that a failure there leaves no old items.
    items.clear();
    if (!stream.ReadVarUInt(count)) return false;
    // The list grows item by item, not by the count. If the stream ends within the third of five,
    // the answer is false and the list holds two whole items and a begun one.
    while (count-- > 0) {
        if (!read(items.emplace_back(), stream)) return false;
    }
    return true;
}

template <class Item> bool WriteItems(const std::vector<Item>& items, CDocStream& stream,
                                      bool (*write)(const Item&, CDocStream&))
{
    if (!stream.WriteVarUInt(uint32_t(items.size()))) return false;
    for (const Item& item : items) {
        if (!write(item, stream)) return false;
    }
    return true;
}

// Unlike MeshRead, this keeps `reserved` and takes cell counts of variable length, which aren't
// bound to 16 bits.
bool ReadMeshBody(MESHWARP& mesh, CDocStream& stream)
{
    uint8_t flags;
    if (!stream.ReadValue(flags) || !stream.ReadValue(mesh.reserved)) return false;
    if (!stream.ReadVarUInt(mesh.cellsX) || !stream.ReadVarUInt(mesh.cellsY)) return false;
    if (!stream.ReadValue(mesh.width) || !stream.ReadValue(mesh.height)) return false;
    if (!stream.ReadValue(mesh.left) || !stream.ReadValue(mesh.top)) return false;
    // Has to be set before the grid is read, as the number of points depends on it: two curved
    // cells have 7 grid lines, two straight ones 3. Other flag bits are ignored.
    mesh.curved = flags & kMeshCurved;
    return MeshReadGrid(mesh, stream);
}

// The number of points isn't written, since the reader derives it from the cells. Nor is `after`:
// XformEntryWriteRecord puts it into the meshes beforehand.
bool WriteMeshBody(const MESHWARP& mesh, CDocStream& stream)
{
    const uint8_t flags = mesh.curved ? kMeshCurved : 0;
    if (!stream.WriteValue(flags) || !stream.WriteValue(mesh.reserved)) return false;
    if (!stream.WriteVarUInt(mesh.cellsX) || !stream.WriteVarUInt(mesh.cellsY)) return false;
    if (!stream.WriteValue(mesh.width) || !stream.WriteValue(mesh.height)) return false;
    if (!stream.WriteValue(mesh.left) || !stream.WriteValue(mesh.top)) return false;
    return GeoWritePoints(mesh.grid, stream);
}

} // namespace

bool GeoPointRead(POINT& point, CDocStream& stream)
{
    return stream.ReadValue(point);
}

bool GeoPointWrite(POINT point, CDocStream& stream)
{
    return stream.WriteValue(point);
}

bool GeoRectRead(RECT& box, CDocStream& stream)
{
    return stream.ReadValue(box);
}

bool GeoRectWrite(const RECT& box, CDocStream& stream)
{
    return stream.WriteValue(box);
}

// No length is stored. The type of the span fixes it at 16 bytes when compiling.
bool GeoRaw16Read(std::span<uint8_t, 16> bytes, CDocStream& stream)
{
    return stream.Read(bytes.data(), 16);
}

bool GeoRaw16Write(std::span<const uint8_t, 16> bytes, CDocStream& stream)
{
    return stream.Write(bytes.data(), 16);
}

bool GeoRaw32Read(std::span<uint8_t, 32> bytes, CDocStream& stream)
{
    return stream.Read(bytes.data(), 32);
}

bool GeoRaw32Write(std::span<const uint8_t, 32> bytes, CDocStream& stream)
{
    return stream.Write(bytes.data(), 32);
}

// Also reads the points of a SHAPEREC, which is passed here as a list of points.
bool GeoPointListReadRecord(POINTLIST& list, CDocStream& stream)
{
    uint32_t count;
    list.points.clear();
    return stream.ReadVarUInt(count) && GeoReadPoints(list.points, count, stream);
}

bool GeoPointListWriteRecord(const POINTLIST& list, CDocStream& stream)
{
    const size_t count = list.points.size();
    // The limit is checked before anything is written, so a list that is too long leaves no count
    // without points in the stream.
    return count <= kMostPoints && stream.WriteVarUInt(uint32_t(count)) &&
           GeoWritePoints(list.points, stream);
}

// Each polygon brings its own count after that of the list, so an empty one takes up no more than
// its count.
bool GeoPolyListReadRecord(POLYLIST& list, CDocStream& stream)
{
    return ReadItems(list.polygons, stream, GeoPointListReadRecord);
}

bool GeoPolyListWriteRecord(const POLYLIST& list, CDocStream& stream)
{
    return WriteItems(list.polygons, stream, GeoPointListWriteRecord);
}

bool XformLinearReadRecord(LINEARMATRIX& matrix, CDocStream& stream)
{
    return XformLinearRead(matrix, stream);
}

bool XformLinearWriteRecord(const LINEARMATRIX& matrix, CDocStream& stream)
{
    return XformLinearWrite(matrix, stream);
}

// Hands over to the function that XformEntryRead uses too, so changing the fields there changes
// both stored forms.
bool XformReadRecord(AFFINEMATRIX& matrix, CDocStream& stream)
{
    return XformRead(matrix, stream);
}

bool XformWriteRecord(const AFFINEMATRIX& matrix, CDocStream& stream)
{
    return XformWrite(matrix, stream);
}

bool MeshReadRecord(MESHWARP& mesh, CDocStream& stream)
{
    uint32_t record;
    // Emptied first, so that a mesh whose frame can't be opened has no old grid.
    mesh.grid.clear();
    if (!stream.BeginReadRecord(record, RECORDFRAME_VALUE)) return false;
    const bool read = ReadMeshBody(mesh, stream);
    // EndReadRecord stands first in the condition, so the frame is closed even when the body has
    // failed. The other way round, a failure would skip it.
    return stream.EndReadRecord(record) && read;
}

bool MeshWriteRecord(const MESHWARP& mesh, CDocStream& stream)
{
    uint32_t record;
    if (!stream.BeginWriteRecord(record, RECORDFRAME_VALUE)) return false;
    const bool written = WriteMeshBody(mesh, stream);
    // As in reading, the frame is ended after a failed body too, and a failure of either gives
    // false.
    return stream.EndWriteRecord(record) && written;
}

bool MeshListReadRecord(MESHLIST& list, CDocStream& stream)
{
    return ReadItems(list.meshes, stream, MeshReadRecord);
}

bool MeshListWriteRecord(const MESHLIST& list, CDocStream& stream)
{
    return WriteItems(list.meshes, stream, MeshWriteRecord);
}

bool XformEntryReadRecord(XFORMENTRY& entry, CDocStream& stream)
{
    if (!XformReadRecord(entry, stream) || !MeshListReadRecord(entry.meshes, stream)) return false;
    // Waits until matrix and meshes are both there: the last mesh may stand for a matrix, which
    // then goes back into the `after` of the warp before it.
    XformEntryFromStored(entry);
    return true;
}

bool XformEntryWriteRecord(const XFORMENTRY& entry, CDocStream& stream)
{
    // The stored form is a copy, so writing leaves the entry as it is.
    const XFORMENTRY stored = XformEntryToStored(entry);
    return XformWriteRecord(stored, stream) && MeshListWriteRecord(stored.meshes, stream);
}

// Flags, kind, spline mode, degree, corner, arc start, arc end, box; then the points.
bool ShapeRecReadRecord(SHAPEREC& shape, CDocStream& stream)
{
    // Variables of exactly the stored widths, which the writer reaches by its casts. The fields of
    // the shape get their values from them.
    uint8_t flags, kind, splineMode;
    uint16_t degree;
    shape.points.clear();
    if (!stream.ReadValue(flags) || !stream.ReadValue(kind)) return false;
    if (!stream.ReadValue(splineMode) || !stream.ReadValue(degree)) return false;
    shape.closed = flags & SHAPERECORD_CLOSED;
    shape.pie = flags & SHAPERECORD_PIE;
    // A single bit holds this, so whatever isn't 0 when written comes back as 1.
    shape.splineParameter = flags & SHAPERECORD_SPLINE ? 1 : 0;
    shape.clockwise = flags & SHAPERECORD_CLOCKWISE;
    shape.kind = kind;
    shape.splineMode = splineMode;
    shape.degree = degree;
    // The chain fixes the order of reading and stops at the first failure. The shape then keeps
    // the fields set so far, with no points if it stops before them.
    return stream.ReadValue(shape.corner) && stream.ReadValue(shape.arcStart) &&
           stream.ReadValue(shape.arcEnd) && stream.ReadValue(shape.box) &&
           GeoPointListReadRecord(shape, stream);
}

bool ShapeRecWriteRecord(const SHAPEREC& shape, CDocStream& stream)
{
    // A closed clockwise shape that is neither pie nor has a spline parameter gives 1 + 8 = 9.
    const uint8_t flags =
        uint8_t((shape.closed ? SHAPERECORD_CLOSED : 0) | (shape.pie ? SHAPERECORD_PIE : 0) |
                (shape.splineParameter ? SHAPERECORD_SPLINE : 0) |
                (shape.clockwise ? SHAPERECORD_CLOCKWISE : 0));
    if (!stream.WriteValue(flags) || !stream.WriteValue(uint8_t(shape.kind))) return false;
    if (!stream.WriteValue(uint8_t(shape.splineMode))) return false;
    if (!stream.WriteValue(uint16_t(shape.degree))) return false;
    return stream.WriteValue(shape.corner) && stream.WriteValue(shape.arcStart) &&
           stream.WriteValue(shape.arcEnd) && stream.WriteValue(shape.box) &&
           GeoPointListWriteRecord(shape, stream);
}

bool ShapeListReadRecord(SHAPELIST& list, CDocStream& stream)
{
    return ReadItems(list.shapes, stream, ShapeRecReadRecord);
}

bool ShapeListWriteRecord(const SHAPELIST& list, CDocStream& stream)
{
    return WriteItems(list.shapes, stream, ShapeRecWriteRecord);
}
