// Rotational figures. A record holds a flag byte, the number of copies in 16 bits, the centre and
// the pattern.
#include "model/shapes/point_list_shape.h"

#include "engine/render_context.h"
#include "geometry/shapes/radial_figures.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/value_records.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/shape_storage.h"
#include "storage/stream/document_stream.h"
#include "storage/stream/format_versions.h"

namespace
{

constexpr uint64_t kMostOutlinePoints = 4'000'000; // a file can ask for 65535 copies of anything

} // namespace

bool CPointListShape::HasOutline() const
{
    return copyCount > 2 && !pattern.points.empty() &&
           uint64_t{copyCount} * pattern.points.size() <= kMostOutlinePoints;
}

CPolyCurveRef CPointListShape::ToPolyCurve() const
{
    POINTBUF outline;
    if (!HasOutline() || !GeoRotatedPoints(outline, pattern.points, centre, copyCount)) {
        return nullptr;
    }
    return MakeRef<CPolyCurveShape>(smooth ? CURVE_BSPLINE : CURVE_PLAIN, outline.points, true);
}

uint32_t CPointListShape::GetKeyPoints(std::span<POINT> points) const
{
    if (points.empty() || pattern.points.empty()) return 0;
    points[0] = pattern.points[0];
    return 1;
}

bool CPointListShape::AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t) const
{
    SHAPEREC shape;
    return HasOutline() &&
           ShapeSetRotatedPoints(shape, pattern.points, centre, copyCount, smooth) &&
           SymAppendEngineShape(list, std::move(shape), asBeziers);
}

bool CPointListShape::Render(CRenderContext& context, uint32_t)
{
    // Without an outline there is nothing to draw, and the page goes on.
    return !HasOutline() || context.DrawRotatedPoints(pattern.points, centre, copyCount, smooth);
}

void CPointListShape::Transform(const AFFINEMATRIX& matrix)
{
    XformTransformPoints(matrix, {&centre, 1});
    XformTransformPoints(matrix, pattern.points);
}

// ---- file forms ----

// What draws nothing has no outline, but must not keep the drawing from being saved.
CPolyCurveRef CPointListShape::MakeStoredOutline() const
{
    CPolyCurveRef outline = ToPolyCurve();
    return outline ? outline : MakeRef<CPolyCurveShape>();
}

bool CPointListShape::WriteChunk(CChunkStream& stream)
{
    return MakeStoredOutline()->WriteChunk(stream);
}

bool CPointListShape::ReadRecord(CDocStream& stream, uint32_t)
{
    uint8_t flag = 0;
    uint16_t copies = 0;
    if (!stream.ReadValue(flag) || !stream.ReadValue(copies)) return false;
    smooth = flag & 1;
    copyCount = copies;
    return GeoPointRead(centre, stream) && GeoPointListReadRecord(pattern, stream);
}

bool CPointListShape::WriteRecord(CDocStream& stream)
{
    if (stream.GetFormatVersion() < FORMAT_RECORDS_4)
        return MakeStoredOutline()->WriteRecord(stream);
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SHAPE, SHAPETYPE_POINTLIST, [&] {
        return stream.WriteValue(uint8_t(smooth)) && stream.WriteValue(uint16_t(copyCount)) &&
               GeoPointWrite(centre, stream) && GeoPointListWriteRecord(pattern, stream);
    });
}
