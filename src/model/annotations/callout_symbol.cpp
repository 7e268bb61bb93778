// Callouts, and their record: the part of labelled annotations; u8 flags (bit 0 box, 1 bar), four
// points, i32 how many of them count, i32 gap and margin.
#include "model/annotations/callout_symbol.h"

#include "engine/engine_start.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/value_records.h"
#include "model/arrowheads/custom_arrowheads.h"
#include "model/paths/poly_curve_shape.h"
#include "model/records/object_record.h"
#include "model/records/symbol_record.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/rect_shape.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/format_versions.h"

#include <algorithm>

namespace
{

enum RECORDFLAG : uint8_t { RECORD_BOX = 1, RECORD_BAR = 2 };
// The upper limit is the size of the point arrays, the lower one leaves IsRightward a point before
// the last.
constexpr int32_t kFewestPoints = 2, kMostPoints = 4;

} // namespace

CCalloutSymbol::CCalloutSymbol(POINT target, POINT end, int32_t pointCount)
    : CLabeledAnnotation(ANNOTATION_CALLOUT)
{
    orientation = LABEL_UPRIGHT;
    horizontalMode = LABEL_AT_ANCHOR;
    verticalMode = LABEL_ABOVE;
    SetLeader(target, end, pointCount);
}

// From (0, 0) to (20000, 8000), three points put the corner at (10000, 8000). Four lead by (32700,
// 4000) and (32700, 8000) back to the end, so that the leader arrives leftward and the anchor lies
// at x = 17619 with the default gap. Entries behind the count keep what they held.
void CCalloutSymbol::SetLeader(POINT target, POINT end, int32_t count)
{
    constexpr int32_t kWayBack = 12700;
    pointCount = std::clamp(count, kFewestPoints, kMostPoints);
    leader[0] = target;
    if (pointCount == 3) leader[1] = {GeoMiddle(target.x, end.x), end.y};
    if (pointCount == 4) {
        const int32_t x = GeoSaturate(int64_t{end.x} + (end.x > target.x ? kWayBack : -kWayBack));
        leader[1] = {x, GeoMiddle(target.y, end.y)};
        leader[2] = {x, end.y};
    }
    leader[size_t(pointCount - 1)] = end;
    SetAnchor(FindAnchor(leader));
}

// ---- on the page ----

std::span<const POINT> CCalloutSymbol::GetPoints(const std::array<POINT, 4>& points) const
{
    return std::span(points).first(size_t(pointCount));
}

// Turned by a quarter, the last points of a leader with corners lie above each other.
bool CCalloutSymbol::IsRightward(const std::array<POINT, 4>& points) const
{
    const int32_t end = GetPoints(points).back().x;
    // Starts at the point before the last, which exists as the count is at least 2, and goes back
    // past points right above or below the end. If all lie above each other, the comparison is
    // between equals and the leader counts as rightward.
    auto before = size_t(pointCount - 2);
    while (before > 0 && points[before].x == end)
        --before;
    return end >= points[before].x;
}

POINT CCalloutSymbol::FindAnchor(const std::array<POINT, 4>& points) const
{
    const POINT end = GetPoints(points).back();
    // The text continues the way the leader arrives. The sum is made in 64 bits, so that it
    // saturates at the edge of the range and doesn't overflow.
    const int64_t gap = IsRightward(points) ? labelGap : -int64_t{labelGap};
    return {GeoSaturate(end.x + gap), end.y};
}

void CCalloutSymbol::UpdateLabel()
{
    pagePoints = leader;
    XformTransformPoints(pageMatrix, pagePoints);
    // A rotation tilts the parts that should be level or upright, so the corners are aligned again
    // on the page, starting from the end point. A corner at (10, 5) before an end at (20, 9) moves
    // to (10, 9).
    if (pointCount == 3) pagePoints[1].y = pagePoints[2].y;
    if (pointCount == 4) {
        pagePoints[1].x = pagePoints[2].x;
        pagePoints[2].y = pagePoints[3].y;
    }
    // Point and alignment are set before the bounds are asked for. The text is aligned on the side
    // of the leader and grows away from it.
    anchor = labelPoint = FindAnchor(pagePoints);
    const bool isRightward = IsRightward(pagePoints);
    SetLabelAlignment(isRightward ? TEXTALIGN_LEFT : TEXTALIGN_RIGHT);

    frame = GetLabelBounds();
    // The frame stays empty then, by which GetPieces knows that there is no text.
    if (GeoRectIsEmpty(frame)) return;
    const int64_t margin = frameMargin;
    // The side away from the leader gets twice the margin. With 706, a frame from 1000 to 5000
    // behind a rightward leader then reaches from 294 to 6412.
    frame = {GeoSaturate(frame.left - (isRightward ? margin : 2 * margin)),
             GeoSaturate(frame.top - margin),
             GeoSaturate(frame.right + (isRightward ? 2 * margin : margin)),
             GeoSaturate(frame.bottom + margin)};
    // The matrix comes last, so it applies to the margins too.
    XformTransformRect(GetLabelMatrix(), frame);
}

// An empty text has neither bar nor box.
std::vector<CLabeledAnnotation::PIECE> CCalloutSymbol::GetPieces()
{
    std::vector<PIECE> pieces;
    // The points run from the target to the text, so it is the head beside the text that is left
    // out.
    pieces.push_back({MakeRef<CPolyCurveShape>(CURVE_PLAIN, GetPoints(pagePoints), false),
                      WithoutHead(&CCustomArrowheads::end)});
    if (GeoRectIsEmpty(frame)) return pieces;
    // The bar stands where the leader ends, not at the edge of the frame, and is as high as the
    // frame with its margins.
    const int32_t x = GetPoints(pagePoints).back().x;
    if (hasBar)
        pieces.push_back({MakeRef<CLineShape>(POINT{x, frame.top}, POINT{x, frame.bottom})});
    if (hasBox) pieces.push_back({MakeRef<CRectShape>(frame), nullptr, CopyLabelBackground()});
    return pieces;
}

// ---- file forms ----

bool CCalloutSymbol::WriteChunk(CChunkStream& stream)
{
    return ExplodeFor(stream)->WriteChunk(stream);
}

bool CCalloutSymbol::ReadRecord(CDocStream& stream, uint32_t)
{
    uint8_t flags = 0;
    // The reads follow the order of WriteRecord and stop at the first that fails; what was read by
    // then stays in the members. All four points are in the record, however many count.
    if (!ReadLabeledRecord(stream) || !stream.ReadValue(flags) ||
        !std::ranges::all_of(leader, [&](POINT& point) { return GeoPointRead(point, stream); }) ||
        !stream.ReadValue(pointCount) || !stream.ReadValue(labelGap) ||
        !stream.ReadValue(frameMargin)) {
        return false;
    }
    // A file can hold any number here, and GetPoints would reach past the array with a larger one:
    // 9 becomes 4, and 0 becomes 2.
    pointCount = std::clamp(pointCount, kFewestPoints, kMostPoints);
    hasBox = flags & RECORD_BOX;
    hasBar = flags & RECORD_BAR;
    return true;
}

bool CCalloutSymbol::WriteRecord(CDocStream& stream)
{
    // Older formats get the callout taken apart into other symbols instead of this record.
    if (stream.GetFormatVersion() < FORMAT_RECORDS_5)
        return ExplodeFor(stream)->WriteRecord(stream);
    const auto flags = uint8_t((hasBox ? RECORD_BOX : 0) | (hasBar ? RECORD_BAR : 0));
    const auto writePoint = [&](POINT point) { return GeoPointWrite(point, stream); };
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SYMBOL, RECORDCLASS_CALLOUT, [&] {
        return WriteLabeledRecord(stream) && stream.WriteValue(flags) &&
               std::ranges::all_of(leader, writePoint) && stream.WriteValue(pointCount) &&
               stream.WriteValue(labelGap) && stream.WriteValue(frameMargin);
    });
}
