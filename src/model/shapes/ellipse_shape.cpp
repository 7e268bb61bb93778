// Ellipses and arcs. Both file forms hold the kind of arc (one byte in records, two in chunks),
// start, end and box.
#include "model/shapes/ellipse_shape.h"

#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/curves/arc_outlines.h"
#include "geometry/curves/box_outlines.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/value_records.h"
#include "model/paths/poly_curve_shape.h"
#include "model/records/chunk_items.h"
#include "model/records/symbol_chunk.h"
#include "model/shapes/shape_storage.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace
{

// Keeps an ellipse or arc as a box, two points and a kind, and turns it into curves, engine
// shapes, drawing calls or file data. The two points needn't lie on the curve: they give the
// directions from the centre in which an arc starts and ends. Whether an arc is mirrored is kept
// in the order of the box's left and right sides, so code that sorts the sides must carry the
// mirroring on in another way. Arcs go through GetArc, which does this for all users.
constexpr uint32_t kEllipseTag = 112, kEllipseSize = 34;

// The same ray through a point farther out: near the centre, pixels are too coarse for it.
POINT MoveOut(const RECT& box, POINT point)
{
    const POINT centre = GeoRectCentre(box);
    const SIZE extent = GeoRectExtent(box);
    const int64_t dx = int64_t{point.x} - centre.x, dy = int64_t{point.y} - centre.y;
    // The larger offset, measured against its side, sets the factor, and the point stays within
    // the box. In a box of 1000 by 1000 with its centre at 500,500, the point 510,500 gives
    // min(1000 / 20, 1000 / 1) = 50 and moves to 1000,500. The maximum with 1 avoids a division by
    // zero.
    const int64_t times = std::min(extent.cx / std::max<int64_t>(2 * std::abs(dx), 1),
                                   extent.cy / std::max<int64_t>(2 * std::abs(dy), 1));
    if (times <= 1) return point;
    return {int32_t(centre.x + times * dx), int32_t(centre.y + times * dy)};
}

} // namespace

CEllipseShape::CEllipseShape(const RECT& rect)
    : CShape(SHAPETYPE_ELLIPSE), arcKind(ARC_ELLIPSE), rect(rect)
{
    // The middle of the top side, rounded towards left: 10 and 21 give 10 + 11 / 2 = 15. The width
    // is taken in 64 bits because it may not fit in 32.
    start = {int32_t(rect.left + (int64_t{rect.right} - rect.left) / 2), rect.top};
    end = start;
}

CPolyCurveRef CEllipseShape::ToPolyCurve() const
{
    POINTBUF outline;
    // The file readers take over the kind unchecked, so a higher one can arrive here; callers must
    // be ready for null.
    if (arcKind > ARC_PIE) return nullptr;
    if (arcKind != ARC_ELLIPSE) {
        GeoArcBezier(outline, GetArc());
        return MakeRef<CPolyCurveShape>(CURVE_BEZIER, outline.points, IsChord());
    }
    GeoEllipseBezier(outline, rect);
    auto curve = MakeRef<CPolyCurveShape>(CURVE_BEZIER, outline.points, true);
    // In a Bezier outline each third point lies on the curve, with two control points between.
    // With 13 points these are 0, 3, 6, 9 and 12. They become round nodes and keep their other
    // flags.
    for (uint32_t i = 0; i < outline.points.size(); i += 3) {
        const uint8_t flags = curve->GetPointFlags(i);
        curve->SetPointFlags(i, uint8_t((flags & ~POINT_NODE) | POINT_ROUND_NODE));
    }
    return curve;
}

ARCREC CEllipseShape::GetArc() const
{
    RECT box = rect;
    GeoNormalizeRect(box);
    // Sorting the sides has just lost the mirroring, so it turns the direction round instead.
    const bool isClockwise = IsClockwise() != IsMirrored();
    return {box, MoveOut(box, start), MoveOut(box, end), IsChord(), isClockwise, IsPie()};
}

uint32_t CEllipseShape::GetNodeCount() const
{
    // A pie has one node more than the other arcs, though GetKeyPoints gives out no more than
    // start and end.
    return arcKind == ARC_ELLIPSE ? 1 : IsPie() ? 3 : 2;
}

uint32_t CEllipseShape::GetKeyPoints(std::span<POINT> points) const
{
    if (points.empty()) return 0;
    points[0] = start;
    // The end means nothing for a full ellipse. The result is the number of points filled in,
    // never more than there is room for.
    if (arcKind == ARC_ELLIPSE || points.size() < 2) return 1;
    points[1] = end;
    return 2;
}

bool CEllipseShape::AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t) const
{
    return SymAppendEngineShape(
        list, arcKind == ARC_ELLIPSE ? ShapeInitBox(SHAPE_ELLIPSE, rect) : ShapeInitArc(GetArc()),
        asBeziers);
}

void CEllipseShape::Offset(POINT delta)
{
    GeoMoveRect(rect, delta); // an arc keeps the order of its box's sides
    // Start and end are absolute positions, so they have to move with the box or the arc's
    // directions would change.
    const AFFINEMATRIX move(1, 0, 0, 1, delta.x, delta.y);
    XformTransformPoints(move, {&start, 1});
    XformTransformPoints(move, {&end, 1});
}

bool CEllipseShape::Render(CRenderContext& context, uint32_t)
{
    if (arcKind == ARC_ELLIPSE) return context.DrawEllipse(rect);
    // All arcs but chords get line ends. The guard has a name so that it lives until DrawArc has
    // returned; a temporary would be gone before.
    const ValueGuard<uint32_t> ends(context.outputFlags,
                                    context.outputFlags | (IsChord() ? 0u : OUTPUT_LINE_ENDS));
    return context.DrawArc(GetArc());
}

void CEllipseShape::Transform(const AFFINEMATRIX& matrix)
{
    // A negative determinant mirrors: a = -1, d = 1 and b = c = 0 give -1 < 0. Mirroring twice
    // cancels out, hence the comparison. It must be worked out before the box is transformed,
    // since the old order of its sides is needed.
    const bool isMirrored = IsMirrored() != (matrix.a * matrix.d < matrix.b * matrix.c);
    XformTransformRect(matrix, rect);
    // Puts the mirroring back into the order of the sides, where GetArc looks for it. A full
    // ellipse looks the same either way.
    if (isMirrored && arcKind != ARC_ELLIPSE) std::swap(rect.left, rect.right);
    XformTransformPoints(matrix, {&start, 1});
    XformTransformPoints(matrix, {&end, 1});
}

// ---- file forms ----

bool CEllipseShape::ReadChunk(CChunkStream& stream)
{
    return SymReadObjectBlock(stream, *this, SYMCHUNK_SHAPE, CHUNKKIND_ELLIPSE, [&](uint32_t tag) {
        if (tag != kEllipseTag) return ChunkSkipUnknown(stream, tag);
        // The 34 bytes are 2 for the kind, 8 each for start and end, and 16 for the box.
        return ChunkReadFixed(stream, kEllipseSize, [&] {
            uint16_t stored = 0;
            if (!stream.ReadValue(stored)) return false;
            arcKind = stored;
            return stream.ReadValue(start) && stream.ReadValue(end) && stream.ReadValue(rect);
        });
    });
}

bool CEllipseShape::WriteChunk(CChunkStream& stream)
{
    return SymWriteObjectBlock(stream, *this, SYMCHUNK_SHAPE, CHUNKKIND_ELLIPSE, [&] {
        return ChunkWriteSized(stream, kEllipseTag, kEllipseSize, [&] {
            // The cast fixes the stored width at two bytes, whatever type arcKind has; without it
            // the content might no longer fit kEllipseSize.
            return stream.WriteValue(uint16_t(arcKind)) && stream.WriteValue(start) &&
                   stream.WriteValue(end) && stream.WriteValue(rect);
        });
    });
}

bool CEllipseShape::ReadRecord(CDocStream& stream, uint32_t)
{
    // Records have a single byte here, so the local must not be widened to match the chunk form:
    // the points behind it would be read from the wrong place.
    uint8_t stored = 0;
    if (!stream.ReadValue(stored)) return false;
    arcKind = stored;
    return GeoPointRead(start, stream) && GeoPointRead(end, stream) && GeoRectRead(rect, stream);
}

bool CEllipseShape::WriteRecord(CDocStream& stream)
{
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SHAPE, SHAPETYPE_ELLIPSE, [&] {
        return stream.WriteValue(uint8_t(arcKind)) && GeoPointWrite(start, stream) &&
               GeoPointWrite(end, stream) && GeoRectWrite(rect, stream);
    });
}
