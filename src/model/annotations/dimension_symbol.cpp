// Dimension lines in both file forms, and how they are built on the page.
//
//   record  the part of labelled annotations; u8 flags (bit 0 extension lines, 1 arrowheads
//           outside), i32 extension, gap and outside length, both points, u8 snapped, i32 step; the
//           last two are missing in older files
//   chunk   the part of labelled annotations; item 182: both points, the three lengths, u16
//           extension lines, u16 arrowheads outside
#include "model/annotations/dimension_symbol.h"

#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/value_records.h"
#include "model/arrowheads/custom_arrowheads.h"
#include "model/records/chunk_items.h"
#include "model/records/object_record.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "model/shapes/line_shape.h"
#include "storage/stream/format_versions.h"

#include <algorithm>
#include <utility>

namespace
{

enum RECORDFLAG : uint8_t { RECORD_EXTENSION_LINES = 1, RECORD_OUTSIDE_ARROWS = 2 };
constexpr int32_t kRounding = 50; // page units, also in groups that enlarge it

constexpr uint32_t kLinesTag = 182;
// The kinds have start tags two apart, at 0, 2 and 4 from the first, but share this end tag.
constexpr uint32_t kEndTag = CHUNKKIND_DIMENSION_1 + 1; // of all three kinds

// Read and written as one block, so the order and sizes of the members are the file's: 16 bytes of
// points, 12 of lengths and 4 of flags, without padding.
struct CHUNKLINES {
    POINT first, second;
    int32_t extension, gap, outsideLength;
    uint16_t hasExtensionLines, hasOutsideArrows;
};
static_assert(sizeof(CHUNKLINES) == 32);

// The distances have 64 bits, so the sums can't overflow before they are saturated.
POINT MovedBy(POINT point, int64_t x, int64_t y)
{
    return {GeoSaturate(point.x + x), GeoSaturate(point.y + y)};
}

} // namespace

// ---- where everything lies ----

bool CDimensionSymbol::IsLevel() const
{
    return kind == ANNOTATION_HORIZONTAL ||
           (kind == ANNOTATION_ALIGNED && firstOnPage.y == secondOnPage.y);
}

bool CDimensionSymbol::IsUpright() const
{
    // Level goes first, so at most one of the two holds. Aligned points that coincide count as
    // level, which keeps them away from the slopes.
    return !IsLevel() && (kind == ANNOTATION_VERTICAL || firstOnPage.x == secondOnPage.x);
}

// The feet of the dimension line that runs through the label.
DIMFEET CDimensionSymbol::GetFeet() const
{
    // Needs labelPoint on the page, and outside aligned dimensions uses one coordinate of it.
    // Horizontally, from (0, 0) and (100, 20) with the label at y = 50 and an extension of 5, the
    // feet are (0, 50) and (100, 50) and the ends beyond lie at y = 55.
    const POINT a = firstOnPage, b = secondOnPage, line = labelPoint;
    if (kind == ANNOTATION_ALIGNED) return DimAlignedFeet(a, b, line, extension);
    if (kind == ANNOTATION_HORIZONTAL) {
        return {{a.x, line.y},
                {b.x, line.y},
                {a.x, DimPointBeyond(a.y, line.y, extension)},
                {b.x, DimPointBeyond(b.y, line.y, extension)}};
    }
    return {{line.x, a.y},
            {line.x, b.y},
            {DimPointBeyond(a.x, line.x, extension), a.y},
            {DimPointBeyond(b.x, line.x, extension), b.y}};
}

// From the first to the second one the way goes right, or down where that counts.
void CDimensionSymbol::OrderPoints()
{
    POINT points[] = {first, second};
    XformTransformPoints(pageMatrix, points);
    // The other coordinate settles ties, so that points right above each other run downward in
    // horizontal and aligned dimensions too.
    const auto key = [&](POINT point) {
        return kind == ANNOTATION_VERTICAL ? std::pair(point.y, point.x)
                                           : std::pair(point.x, point.y);
    };
    if (key(points[1]) < key(points[0])) {
        // The members are swapped along with their page points, so that both pairs keep matching.
        // An update can thus change the order in which the points are saved.
        std::swap(first, second);
        std::swap(points[0], points[1]);
    }
    firstOnPage = points[0];
    secondOnPage = points[1];
}

void CDimensionSymbol::PlaceLabel()
{
    // Starts from the anchor each time, so that repeated updates don't move the label further and
    // further.
    labelPoint = anchor;
    XformTransformPoints(pageMatrix, std::span(&labelPoint, 1));
    bool isFlipped = false;
    int32_t angle = 0;
    if (IsLevel()) {
        // Below the points the angle is half a turn, in tenths of a degree.
        isFlipped = labelPoint.y > firstOnPage.y;
        angle = isFlipped ? 1800 : 0;
    } else if (IsUpright()) {
        isFlipped = firstOnPage.x >= labelPoint.x;
        angle = isFlipped ? 900 : 2700;
    } else {
        const double slope = DimSlope(firstOnPage, secondOnPage);
        // The height at which a line through the label, parallel to the points, passes the x of
        // the first one. With points (0, 0) and (100, 50) and the label at (40, 60), that is 0.5 *
        // (0 - 40) + 60 = 40, which is below the first point and so flipped, unless the label is
        // to stay upright.
        const double height =
            GeoTruncate(slope * (double(firstOnPage.x) - labelPoint.x)) + double(labelPoint.y);
        isFlipped = height >= firstOnPage.y && orientation != LABEL_UPRIGHT;
        angle = GeoDirection(firstOnPage, secondOnPage) + (isFlipped ? 1800 : 0);
    }
    SetLabelAngle(angle);
    // Until here labelPoint is the transformed anchor, and GetLabelPosition needs it as such: it
    // tells how far off the dimension line runs. Other modes than LABEL_AT_ANCHOR then just slide
    // the label along that line.
    if (horizontalMode != LABEL_AT_ANCHOR) labelPoint = GetLabelPosition(isFlipped);
}

POINT CDimensionSymbol::GetLabelPosition(bool isFlipped) const
{
    if (horizontalMode == LABEL_CENTRED) {
        const POINT middle = GeoMiddle(firstOnPage, secondOnPage);
        if (IsLevel()) return {middle.x, labelPoint.y};
        if (IsUpright()) return {labelPoint.x, middle.y};
        const double slope = DimSlope(firstOnPage, secondOnPage);
        // The perpendicular through the middle of the points meets the dimension line at its own
        // middle.
        return DimIntersectLines(middle, -1 / slope, labelPoint, slope);
    }
    // From here on the flag tells at which foot the text begins, no longer how it was angled. On
    // level lines, a label that doesn't run along keeps its start at the left.
    if (IsLevel() && orientation != LABEL_ALONG) isFlipped = false;
    if (IsUpright()) {
        // For these the side of the label doesn't matter. An upright one counts as flipped, which
        // puts LABEL_AT_START at the second, lower foot; level and fixed ones start at the upper
        // foot.
        if (orientation == LABEL_UPRIGHT) isFlipped = true;
        if (orientation == LABEL_LEVEL || orientation == LABEL_FIXED) isFlipped = false;
    }
    const DIMFEET feet = GetFeet();
    // Unflipped, the start is the first foot; flipped, the end is.
    return horizontalMode == (isFlipped ? LABEL_AT_END : LABEL_AT_START) ? feet.first : feet.second;
}

// One from a point on the dimension line crosses it. Aligned ones have none there: they would have
// no direction. The gap ends at the dimension line, however near that is.
std::optional<CDimensionSymbol::SEGMENT> CDimensionSymbol::GetExtensionLine(POINT point, POINT foot,
                                                                            POINT beyond) const
{
    const int32_t distance = GeoPointDistance(point, foot);
    const bool isOnLine = distance <= kRounding;
    if (isOnLine && kind == ANNOTATION_ALIGNED) return std::nullopt;
    // A negative start lies on the far side of the point, so the line crosses it. Otherwise, with
    // a gap of 2540, a foot 5000 away lets the line start at 2540, and one 1000 away at the foot
    // itself.
    const int32_t start = isOnLine ? GeoSaturate(-int64_t{gap}) : std::min(gap, distance);
    // The direction is taken to the end beyond, since a foot on the point gives none.
    return SEGMENT{DimPointToward(point, start, point, beyond), beyond};
}

void CDimensionSymbol::UpdateLabel()
{
    // The order matters: PlaceLabel compares the label with the ordered page points, and GetFeet
    // runs the dimension line through the label that PlaceLabel has set.
    OrderPoints();
    PlaceLabel();
    const DIMFEET feet = GetFeet();
    extensionLines[0] = GetExtensionLine(firstOnPage, feet.first, feet.firstBeyond);
    extensionLines[1] = GetExtensionLine(secondOnPage, feet.second, feet.secondBeyond);

    // Whether the label lies past one of the ends. The way from the first to the second one goes
    // right or down, but that of steep aligned lines may rise.
    const int64_t width = int64_t{feet.second.x} - feet.first.x;
    const int64_t height = int64_t{feet.second.y} - feet.first.y;
    const bool runsAcross =
        kind == ANNOTATION_HORIZONTAL || (kind == ANNOTATION_ALIGNED && width >= std::abs(height));
    const auto place = [&](POINT point) {
        // Gives a number that grows from the first foot to the second. For a steep line from (0,
        // 1000) up to (400, 0), y is negated: a label at y = 1200 has -1200, less than -1000 - 50,
        // and lies before the first foot.
        return runsAcross ? int64_t{point.x} : height < 0 ? -int64_t{point.y} : int64_t{point.y};
    };
    const bool isBefore = place(labelPoint) < place(feet.first) - kRounding;
    const bool isBehind = place(labelPoint) > place(feet.second) + kRounding;

    // The piece of the last update would otherwise be drawn again when the label has come back
    // between the feet.
    secondPiece.reset();
    if (!hasOutsideArrows) {
        dimensionLine = {feet.first, feet.second};
        if (isBefore || isBehind) {
            // The dimension line keeps its length; a line of its own leads from the nearer foot to
            // the label.
            secondPiece = SEGMENT{labelPoint, isBefore ? feet.first : feet.second};
        }
        return;
    }
    POINT before, behind;
    if (kind == ANNOTATION_ALIGNED) {
        // The direction comes from the opposite foot, so the halves point away from each other.
        before = DimPointToward(feet.first, outsideLength, feet.second, feet.first);
        behind = DimPointToward(feet.second, outsideLength, feet.first, feet.second);
    } else {
        const int64_t x = runsAcross ? outsideLength : 0, y = runsAcross ? 0 : outsideLength;
        before = MovedBy(feet.first, -x, -y);
        behind = MovedBy(feet.second, x, y);
    }
    // The first half ends at its foot and the second one starts there, and GetPieces relies on
    // this when it drops heads. With feet at x = 0 and 1000 and the default length, the halves run
    // from -12700 to 0 and from 1000 to 13700; a label further out takes the place of the outer
    // end.
    dimensionLine = {isBefore ? labelPoint : before, feet.first};
    secondPiece = SEGMENT{feet.second, isBehind ? labelPoint : behind};
}

std::vector<CLabeledAnnotation::PIECE> CDimensionSymbol::GetPieces()
{
    std::vector<PIECE> pieces;
    const auto add = [&](const SEGMENT& line, std::shared_ptr<CLineEndStyle> lineEnd) {
        pieces.push_back({MakeRef<CLineShape>(line.from, line.to), std::move(lineEnd)});
    };
    for (const std::optional<SEGMENT>& line : extensionLines) {
        // The lines are worked out whether they are shown or not, so the flag is asked here.
        if (hasExtensionLines && line) add(*line, nullptr);
    }
    if (secondPiece) {
        // With arrowheads outside, each half loses the head at its outer end and keeps the one at
        // the foot. Otherwise this piece is just the way to the label and has no heads.
        add(*secondPiece, hasOutsideArrows ? WithoutHead(&CCustomArrowheads::end) : nullptr);
    }
    add(dimensionLine, hasOutsideArrows ? WithoutHead(&CCustomArrowheads::start)
                                        : std::shared_ptr(StyleCopy(styles.lineEnd.get())));
    return pieces;
}

int32_t CDimensionSymbol::Measure()
{
    // Without a pending change, the page points of the last update are measured, under the matrix
    // it was made for.
    if (needsUpdate) UpdateFor(GetMatrix());
    // OrderPoints has sorted the points by the coordinate that counts, so neither difference is
    // negative.
    const int32_t length =
        kind == ANNOTATION_HORIZONTAL ? GeoSaturate(int64_t{secondOnPage.x} - firstOnPage.x)
        : kind == ANNOTATION_VERTICAL ? GeoSaturate(int64_t{secondOnPage.y} - firstOnPage.y)
                                      : GeoPointDistance(firstOnPage, secondOnPage);
    // A step of zero can come from a file and would be divided by below.
    if (!isSnapped || step == 0) return length;
    // Rounds to the nearest multiple: with a step of 254, a length of 1000 becomes 1127 / 254 = 4
    // steps, or 1016.
    return GeoSaturate((int64_t{length} + step / 2) / step * step);
}

// ---- chunk form ----

bool CDimensionSymbol::ReadChunk(CChunkStream& stream)
{
    const auto readLines = [&] {
        CHUNKLINES lines;
        if (!stream.ReadValue(lines)) return false;
        first = lines.first;
        second = lines.second;
        extension = lines.extension;
        gap = lines.gap;
        outsideLength = lines.outsideLength;
        // The lowest bit decides; a value of 2 reads as false.
        hasExtensionLines = lines.hasExtensionLines & 1;
        hasOutsideArrows = lines.hasOutsideArrows & 1;
        return true;
    };
    const auto readItem = [&](uint32_t tag) {
        if (tag == kLabeledTag) return ReadLabeledChunk(stream);
        // Items with other tags are passed over and don't make the reading fail.
        return tag == kLinesTag ? ChunkReadFixed(stream, sizeof(CHUNKLINES), readLines)
                                : ChunkSkipUnknown(stream, tag);
    };
    // The kind is const and thus not read: the object must have been made for it, and its start
    // tag is derived from it. An aligned dimension, kind 3, has the first tag plus 4.
    return SymReadObjectBlock(stream, *this, SYMCHUNK_SYMBOL,
                              CHUNKKIND_DIMENSION_1 + 2 * (kind - 1), readItem, kEndTag);
}

bool CDimensionSymbol::WriteChunk(CChunkStream& stream)
{
    // The first chunk format gets the dimension taken apart into other symbols.
    if (stream.GetFormatVersion() == FORMAT_CHUNKS_1) return ExplodeFor(stream)->WriteChunk(stream);
    const CHUNKLINES lines{
        first, second, extension, gap, outsideLength, hasExtensionLines, hasOutsideArrows};
    const auto writeBody = [&] {
        return WriteLabeledChunk(stream) && ChunkWriteSized(stream, kLinesTag, sizeof lines, [&] {
                   return stream.WriteValue(lines);
               });
    };
    return SymWriteObjectBlock(stream, *this, SYMCHUNK_SYMBOL,
                               CHUNKKIND_DIMENSION_1 + 2 * (kind - 1), writeBody, kEndTag);
}

// ---- record form ----

bool CDimensionSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    uint32_t start = 0, position = 0;
    uint8_t flags = 0, snapped = 0;
    // What remains is counted from here, so the position is noted before the first read.
    stream.GetPosition(&start);
    if (!ReadLabeledRecord(stream) || !stream.ReadValue(flags) || !stream.ReadValue(extension) ||
        !stream.ReadValue(gap) || !stream.ReadValue(outsideLength) ||
        !GeoPointRead(first, stream) || !GeoPointRead(second, stream)) {
        return false;
    }
    hasExtensionLines = flags & RECORD_EXTENSION_LINES;
    hasOutsideArrows = flags & RECORD_OUTSIDE_ARROWS;
    stream.GetPosition(&position);
    // A record that ends here is an older one, and the last two members keep their values. With 0
    // the length isn't known, and both must follow.
    if (remaining != 0 && position - start >= remaining) return true;
    if (!stream.ReadValue(snapped) || !stream.ReadValue(step)) return false;
    isSnapped = snapped & 1;
    return true;
}

bool CDimensionSymbol::WriteRecord(CDocStream& stream)
{
    const auto flags = uint8_t((hasExtensionLines ? RECORD_EXTENSION_LINES : 0) |
                               (hasOutsideArrows ? RECORD_OUTSIDE_ARROWS : 0));
    // The class byte tells the kind, 1 to 3 counted from the first dimension class, so the body
    // doesn't repeat it.
    return SymWriteObjectRecord(
        stream, *this, RECORDFRAME_SYMBOL, uint8_t(RECORDCLASS_DIMENSION_1 + kind - 1), [&] {
            // The order has to match ReadRecord, as nothing marks the single values. The last two
            // are written every time.
            return WriteLabeledRecord(stream) && stream.WriteValue(flags) &&
                   stream.WriteValue(extension) && stream.WriteValue(gap) &&
                   stream.WriteValue(outsideLength) && GeoPointWrite(first, stream) &&
                   GeoPointWrite(second, stream) && stream.WriteValue(uint8_t(isSnapped)) &&
                   stream.WriteValue(step);
        });
}
