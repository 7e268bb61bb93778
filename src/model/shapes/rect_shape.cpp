// Rectangles. Both file forms hold the corner size, then the rectangle: 20 bytes.
#include "model/shapes/rect_shape.h"

#include "engine/render_context.h"
#include "geometry/curves/box_outlines.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/value_records.h"
#include "model/paths/poly_curve_shape.h"
#include "model/records/chunk_items.h"
#include "model/records/symbol_chunk.h"
#include "model/shapes/shape_storage.h"

#include <algorithm>

namespace
{

// Describes a rectangle by its sides and one corner size, where 0 means square corners. Path and
// drawing choose between the plain and the round outline by that size, while the engine record
// takes the round form with the size passed on, even 0. Both file forms put the size before the
// sides, 4 + 16 = 20 bytes.
constexpr uint32_t kRectTag = 117, kRectSize = 20;

} // namespace

POINT CRectShape::GetCornerPoint() const
{
    // Added in 64 bits, as a side near the end of the 32-bit range would overflow: left 100 and
    // top 200 with size 20 give (120, 220).
    return {GeoSaturate(int64_t{rect.left} + cornerSize),
            GeoSaturate(int64_t{rect.top} + cornerSize)};
}

CPolyCurveRef CRectShape::ToPolyCurve() const
{
    POINTBUF outline;
    if (cornerSize != 0) {
        GeoRoundRectBezier(outline, rect, cornerSize, cornerSize);
        return MakeRef<CPolyCurveShape>(CURVE_BEZIER, outline.points, false);
    }
    GeoRectPolyline(outline, rect);
    return MakeRef<CPolyCurveShape>(CURVE_PLAIN, outline.points, false);
}

uint32_t CRectShape::GetKeyPoints(std::span<POINT> points) const
{
    if (points.empty()) return 0;
    points[0] = GetCornerPoint();
    return 1;
}

bool CRectShape::AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t) const
{
    return SymAppendEngineShape(list, ShapeInitRoundRect(rect, {cornerSize, cornerSize}),
                                asBeziers);
}

void CRectShape::Offset(POINT delta)
{
    // The inherited way through Transform would work out the corner size again, which a plain
    // shift doesn't change.
    GeoMoveRect(rect, delta);
}

bool CRectShape::Render(CRenderContext& context, uint32_t)
{
    return cornerSize != 0 ? context.DrawRoundRect(rect, cornerSize, cornerSize)
                           : context.DrawRect(rect);
}

void CRectShape::Transform(const AFFINEMATRIX& matrix)
{
    // The box of one corner goes along: it keeps its size where a mirror or a turn swaps the sides.
    const POINT end = GetCornerPoint();
    RECT corner{rect.left, rect.top, end.x, end.y};
    // GetCornerPoint reads rect, so the corner box has to be taken before this changes it.
    XformTransformRect(matrix, rect);
    XformTransformRect(matrix, corner);
    // One number serves both directions, so the smaller side wins: size 10 with x scaled by 2 and
    // y by 3 makes a box of 20 by 30 and a size of 20.
    cornerSize = GeoSaturate(
        std::min(int64_t{corner.right} - corner.left, int64_t{corner.bottom} - corner.top));
}

// ---- file forms ----

bool CRectShape::ReadChunk(CChunkStream& stream)
{
    return SymReadObjectBlock(stream, *this, SYMCHUNK_SHAPE, CHUNKKIND_RECT, [&](uint32_t tag) {
        if (tag != kRectTag) return ChunkSkipUnknown(stream, tag);
        return ChunkReadFixed(stream, kRectSize, [&] {
            return stream.ReadValue(cornerSize) && stream.ReadValue(rect);
        });
    });
}

bool CRectShape::WriteChunk(CChunkStream& stream)
{
    return SymWriteObjectBlock(stream, *this, SYMCHUNK_SHAPE, CHUNKKIND_RECT, [&] {
        return ChunkWriteSized(stream, kRectTag, kRectSize, [&] {
            return stream.WriteValue(cornerSize) && stream.WriteValue(rect);
        });
    });
}

bool CRectShape::ReadRecord(CDocStream& stream, uint32_t)
{
    // Has to match the order in WriteRecord: with the two swapped the byte count would still be
    // right, and the wrong values would go unnoticed.
    return stream.ReadValue(cornerSize) && GeoRectRead(rect, stream);
}

bool CRectShape::WriteRecord(CDocStream& stream)
{
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SHAPE, SHAPETYPE_RECT, [&] {
        return stream.WriteValue(cornerSize) && GeoRectWrite(rect, stream);
    });
}
