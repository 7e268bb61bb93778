// Regular polygons and stars. Both file forms hold the flag (one byte in records, two in chunks),
// inner percentage and number of corners in 16 bits each, centre and corner.
#include "model/shapes/polygon_shape.h"

#include "engine/render_context.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/radial_figures.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/value_records.h"
#include "model/paths/poly_curve_shape.h"
#include "model/records/chunk_items.h"
#include "model/records/symbol_chunk.h"
#include "model/shapes/shape_storage.h"

namespace
{

// Builds regular polygons and stars from a centre, one corner, a corner count and a percentage. A
// percentage of 0 selects the polygon and any other the star, whose inner radius is worked out
// anew for each use, so path, engine record and drawing agree. Transform moves just the two
// points, and the other corners follow from them. The chunk item takes 22 bytes: three 16-bit
// numbers and two points of 8 bytes.
constexpr uint32_t kPolygonTag = 114, kPolygonSize = 22;

// Half away from zero.
constexpr int32_t PercentOf(int32_t value, uint32_t percent)
{
    // Division cuts towards zero, so 50 goes in first with the sign of the product: -5 at 50
    // percent gives -250, then -300 / 100 = -3. In 32 bits the product could overflow.
    const int64_t product = int64_t{value} * percent;
    return GeoSaturate((product + (product > 0 ? 50 : -50)) / 100);
}

} // namespace

int32_t CPolygonShape::GetInnerRadius() const
{
    // Cut down, not rounded: a distance of 25 at 50 percent gives 12. Above 100 percent the inner
    // corners lie farther out than the outer ones.
    return GeoSaturate(int64_t{GeoPointDistance(centre, corner)} * innerPercent / 100);
}

CPolyCurveRef CPolygonShape::ToPolyCurve() const
{
    POINTBUF outline;
    if (IsStar()) {
        GeoStarPoints(outline, centre, corner, cornerCount, GetInnerRadius());
    } else {
        GeoRegularPolygon(outline, centre, corner, cornerCount, circumscribed != 0);
    }
    return MakeRef<CPolyCurveShape>(CURVE_PLAIN, outline.points, true);
}

uint32_t CPolygonShape::GetKeyPoints(std::span<POINT> points) const
{
    if (points.empty()) return 0;
    points[0] = corner;
    // A star with room for one point still gets its corner, so the result can be below
    // GetKeyPointCount.
    if (!IsStar() || points.size() < 2) return 1;
    points[1] = {PercentOf(corner.x, innerPercent), PercentOf(corner.y, innerPercent)};
    return 2;
}

bool CPolygonShape::AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t) const
{
    SHAPEREC shape;
    if (IsStar()) {
        ShapeSetStar(shape, centre, corner, cornerCount, GetInnerRadius());
    } else {
        ShapeSetRegularPolygon(shape, centre, corner, cornerCount, circumscribed != 0);
    }
    // The conversion comes before the append, so a failed one leaves the list as it was.
    return SymAppendEngineShape(list, std::move(shape), asBeziers);
}

bool CPolygonShape::Render(CRenderContext& context, uint32_t)
{
    return IsStar() ? context.DrawStar(centre, corner, cornerCount, GetInnerRadius())
                    : context.DrawRegularPolygon(centre, corner, cornerCount, circumscribed != 0);
}

void CPolygonShape::Transform(const AFFINEMATRIX& matrix)
{
    // The figure is rebuilt from the two mapped points and stays regular: doubling x alone takes
    // centre (0, 0) and corner (10, 0) to a figure twice the size, not to a stretched one.
    XformTransformPoints(matrix, {&centre, 1});
    XformTransformPoints(matrix, {&corner, 1});
}

// ---- file forms ----

bool CPolygonShape::ReadChunk(CChunkStream& stream)
{
    return SymReadObjectBlock(stream, *this, SYMCHUNK_SHAPE, CHUNKKIND_POLYGON, [&](uint32_t tag) {
        if (tag != kPolygonTag) return ChunkSkipUnknown(stream, tag);
        return ChunkReadFixed(stream, kPolygonSize, [&] {
            // A local array, since the file has 16 bits for each number and the fields have 32; if
            // this read fails, no field has changed.
            uint16_t numbers[3] = {};
            if (!stream.ReadValue(numbers)) return false;
            circumscribed = numbers[0];
            innerPercent = numbers[1];
            cornerCount = numbers[2];
            return stream.ReadValue(centre) && stream.ReadValue(corner);
        });
    });
}

bool CPolygonShape::WriteChunk(CChunkStream& stream)
{
    return SymWriteObjectBlock(stream, *this, SYMCHUNK_SHAPE, CHUNKKIND_POLYGON, [&] {
        return ChunkWriteSized(stream, kPolygonTag, kPolygonSize, [&] {
            const uint16_t numbers[3] = {uint16_t(circumscribed), uint16_t(innerPercent),
                                         uint16_t(cornerCount)};
            return stream.WriteValue(numbers) && stream.WriteValue(centre) &&
                   stream.WriteValue(corner);
        });
    });
}

bool CPolygonShape::ReadRecord(CDocStream& stream, uint32_t)
{
    uint8_t flag = 0;
    uint16_t numbers[2] = {};
    if (!stream.ReadValue(flag) || !stream.ReadValue(numbers)) return false;
    // Only bit 0 counts here, whereas the chunk form keeps the whole number.
    circumscribed = flag & 1;
    innerPercent = numbers[0];
    cornerCount = numbers[1];
    return GeoPointRead(centre, stream) && GeoPointRead(corner, stream);
}

bool CPolygonShape::WriteRecord(CDocStream& stream)
{
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SHAPE, SHAPETYPE_POLYGON, [&] {
        const uint16_t numbers[2] = {uint16_t(innerPercent), uint16_t(cornerCount)};
        // The comparison matters: a chunk can bring in 256, which a plain cast to a byte would
        // turn into 0.
        return stream.WriteValue(uint8_t(circumscribed != 0)) && stream.WriteValue(numbers) &&
               GeoPointWrite(centre, stream) && GeoPointWrite(corner, stream);
    });
}
