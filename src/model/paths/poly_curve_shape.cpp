// Paths: their points and flags, and both file forms.
//
//   record  var-uint count, flag bytes; var-uint count, points
//   chunk   points as a typed value; tag 116, u32 count, flag bytes
#include "model/paths/poly_curve_shape.h"

#include "geometry/points/point_arrays.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/value_records.h"
#include "model/records/symbol_chunk.h"
#include "model/records/typed_value.h"
#include "model/shapes/shape_storage.h"

#include <algorithm>

namespace
{

// Keeps a path as two parallel arrays, points and one flag byte for each. The constructor derives
// the flags from a curve mode, the editing methods change both arrays over the same range, and the
// readers fit the flags to the points once both are in. Other methods index the two with the same
// number, so their lengths must never differ. A closed path repeats its first point at the end and
// marks it with POINT_CLOSING.
constexpr uint32_t kFlagsTag = 116;

} // namespace

CPolyCurveShape::CPolyCurveShape(uint8_t mode, std::span<const POINT> given, bool close)
    : CShape(SHAPETYPE_POLYCURVE)
{
    const size_t count = given.size();
    points.points.reserve(count + close);
    points.points.assign(given.begin(), given.end());
    flags.assign(count, mode == CURVE_BEZIER ? uint8_t(POINT_PLAIN) : mode);
    if (mode == CURVE_BEZIER) {
        // Seven points give two segments: 0 and 3 become nodes, 1, 2, 4 and 5 controls, and 6
        // stays plain. Points left over behind the last full segment stay plain too.
        for (size_t i = 0; i + 3 < count; i += 3) {
            flags[i] = POINT_NODE;
            flags[i + 1] = flags[i + 2] = POINT_BEZIER;
        }
    } else if (mode == CURVE_SMOOTH && count > 0) {
        flags.front() = flags.back() = POINT_PLAIN;
    }
    // One or two points are never closed, even if close is set.
    if (count <= 2) return;
    if (given.front() == given.back()) {
        flags.back() |= POINT_CLOSING;
    } else if (close) {
        points.points.push_back(given.front());
        // The repeated point takes over the first one's kind: a Bezier path ends with 0x81, a
        // B-spline with 0x83.
        flags.push_back(flags.front() | POINT_CLOSING);
    }
}

uint32_t CPolyCurveShape::GetNodeCount() const
{
    const auto controls = std::count(flags.begin(), flags.end(), POINT_BEZIER);
    // The repeated point is no node of its own: a closed path of two cubics has 7 points, less 4
    // controls, less 1, so 2 nodes.
    return uint32_t(flags.size() - size_t(controls)) - HasClosingFlag();
}

uint32_t CPolyCurveShape::GetKeyPointCount() const
{
    return GetPointCount() - IsClosed();
}

uint32_t CPolyCurveShape::GetKeyPoints(std::span<POINT> out) const
{
    // Copies no more than fits. A span with room beyond GetKeyPointCount also gets the repeated
    // last point.
    const size_t count = std::min(out.size(), points.points.size());
    std::copy_n(points.points.begin(), count, out.begin());
    return uint32_t(count);
}

bool CPolyCurveShape::HasCurves() const
{
    return std::any_of(flags.begin(), flags.end(), [](uint8_t flag) {
        return flag == POINT_BSPLINE || flag == POINT_BEZIER || flag == POINT_SMOOTH;
    });
}

void CPolyCurveShape::Transform(const AFFINEMATRIX& matrix)
{
    XformTransformPoints(matrix, points.points);
}

// ---- editing ----

void CPolyCurveShape::InsertPoints(uint32_t index, uint8_t flag, std::span<const POINT> inserted)
{
    // The inserted points must not lie in this path's own array, which may move as it grows. An
    // index equal to the count appends.
    points.points.insert(points.points.begin() + index, inserted.begin(), inserted.end());
    flags.insert(flags.begin() + index, inserted.size(), flag);
}

void CPolyCurveShape::RemovePoints(uint32_t index, uint32_t count)
{
    const auto point = points.points.begin() + index;
    points.points.erase(point, point + count);
    flags.erase(flags.begin() + index, flags.begin() + index + count);
}

void CPolyCurveShape::SetPoints(uint32_t index, uint8_t flag, std::span<const POINT> replacing)
{
    std::copy(replacing.begin(), replacing.end(), points.points.begin() + index);
    // Replaces whole flag bytes, so a range that covers the last point of a closed path drops
    // POINT_CLOSING unless flag contains it.
    std::fill_n(flags.begin() + index, replacing.size(), flag);
}

void CPolyCurveShape::OffsetRange(POINT delta, uint32_t first, uint32_t count)
{
    GeoOffsetPoints(std::span(points.points).subspan(first, count), delta.x, delta.y);
}

void CPolyCurveShape::Reverse()
{
    std::reverse(points.points.begin(), points.points.end());
    std::reverse(flags.begin(), flags.end());
    // The closing mark has to stay on the last point: 1, 0x10, 0x10, 0x80 reverses to 0x80, 0x10,
    // 0x10, 1, and the swap restores the first order.
    if (!flags.empty() && flags.front() & POINT_CLOSING) std::swap(flags.front(), flags.back());
}

// ---- file forms ----

bool CPolyCurveShape::ReadChunk(CChunkStream& stream)
{
    const bool isRead =
        SymReadObjectBlock(stream, *this, SYMCHUNK_SHAPE, CHUNKKIND_POLYCURVE, [&](uint32_t tag) {
            if (tag == RECVALUE_POINTS) return RecReadTypedValue(stream, points);
            uint32_t count = 0;
            if (tag != kFlagsTag) return ChunkSkipUnknown(stream, tag);
            return stream.ReadValue(count) && stream.ReadBytes(count, flags);
        });
    // Waits for the whole block, as either tag may come first. With 5 points and 3 flags, two
    // plain flags are added; surplus flags are cut off.
    FitFlagsToPoints();
    return isRead;
}

bool CPolyCurveShape::WriteChunk(CChunkStream& stream)
{
    if (points.points.size() > UINT16_MAX) return false; // the form's count has 16 bits
    return SymWriteObjectBlock(stream, *this, SYMCHUNK_SHAPE, CHUNKKIND_POLYCURVE, [&] {
        return RecWriteTypedValue(stream, points) &&
               ChunkWriteSized(stream, kFlagsTag, uint32_t(flags.size()),
                               [&] { return stream.Write(flags.data(), uint32_t(flags.size())); });
    });
}

bool CPolyCurveShape::ReadRecord(CDocStream& stream, uint32_t)
{
    uint32_t count = 0;
    const bool isRead = stream.ReadVarUInt(count) && stream.ReadBytes(count, flags) &&
                        GeoPointListReadRecord(points, stream);
    // Also runs after a failed read, so the arrays match even then.
    FitFlagsToPoints();
    return isRead;
}

bool CPolyCurveShape::WriteRecord(CDocStream& stream)
{
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SHAPE, SHAPETYPE_POLYCURVE, [&] {
        return stream.WriteVarUInt(uint32_t(flags.size())) &&
               stream.Write(flags.data(), uint32_t(flags.size())) &&
               GeoPointListWriteRecord(points, stream);
    });
}
