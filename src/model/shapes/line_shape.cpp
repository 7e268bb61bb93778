// Lines. Both file forms hold the two points: 16 bytes.
#include "model/shapes/line_shape.h"

#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/value_records.h"
#include "model/paths/poly_curve_shape.h"
#include "model/records/chunk_items.h"
#include "model/records/symbol_chunk.h"
#include "model/shapes/shape_storage.h"

namespace
{

// Hands a two-point segment on as a path, an engine record, a drawing call and two file forms,
// with the start ahead of the end in all of them. Chunks move the array as one tagged item, while
// records go point by point. Nothing is derived or cached, so Transform only has to move the two
// points.
constexpr uint32_t kLineTag = 113, kLineSize = 16;

} // namespace

CPolyCurveRef CLineShape::ToPolyCurve() const
{
    return MakeRef<CPolyCurveShape>(CURVE_PLAIN, points, false);
}

uint32_t CLineShape::GetKeyPoints(std::span<POINT> out) const
{
    // All or nothing: with room for one point neither is written.
    if (out.size() < 2) return 0;
    out[0] = points[0];
    out[1] = points[1];
    return 2;
}

bool CLineShape::AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t) const
{
    SHAPEREC& shape = list.shapes.emplace_back(ShapeInitPoints(SHAPE_POLYLINE, points, false, 3));
    // A polyline is already flat, so only a request for Beziers needs a conversion, done in place
    // on the new list entry.
    return !asBeziers || ShapeToBezier(shape);
}

bool CLineShape::Render(CRenderContext& context, uint32_t)
{
    // Adding the flag to those already set keeps the OUTPUT_BOUNDS that CShape::GetBounds sets, so
    // a line can still be measured.
    const ValueGuard<uint32_t> ends(context.outputFlags, context.outputFlags | OUTPUT_LINE_ENDS);
    return context.DrawPolyline(points, false);
}

void CLineShape::Transform(const AFFINEMATRIX& matrix)
{
    XformTransformPoints(matrix, points);
}

// ---- file forms ----

bool CLineShape::ReadChunk(CChunkStream& stream)
{
    return SymReadObjectBlock(stream, *this, SYMCHUNK_SHAPE, CHUNKKIND_LINE, [&](uint32_t tag) {
        if (tag != kLineTag) return ChunkSkipUnknown(stream, tag);
        return ChunkReadFixed(stream, kLineSize, [&] { return stream.ReadValue(points); });
    });
}

bool CLineShape::WriteChunk(CChunkStream& stream)
{
    return SymWriteObjectBlock(stream, *this, SYMCHUNK_SHAPE, CHUNKKIND_LINE, [&] {
        return ChunkWriteSized(stream, kLineTag, kLineSize,
                               [&] { return stream.WriteValue(points); });
    });
}

bool CLineShape::ReadRecord(CDocStream& stream, uint32_t)
{
    // The second point isn't read once the first has failed.
    return GeoPointRead(points[0], stream) && GeoPointRead(points[1], stream);
}

bool CLineShape::WriteRecord(CDocStream& stream)
{
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SHAPE, SHAPETYPE_LINE, [&] {
        return GeoPointWrite(points[0], stream) && GeoPointWrite(points[1], stream);
    });
}
