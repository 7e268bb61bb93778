/*
 * Turns the records of an older drawing into a tree of IMPNODE objects. ReadObject passes over
 * records until one begins an object, takes its fixed fields, then the records that add to it,
 * then the nested objects it announced, by calling itself. Counts and the bitmap's layout travel
 * in PARTS from the first record to ReadAttributes and ReadChildren. Objects of earlier versions
 * are upgraded once their children are in, and an image is made last. CPolylineJoiner stands
 * apart: Join gathers the points of successive polylines in a path, which Finish must write back.
 */
#include "import/nodes/object_reader.h"

#include "geometry/points/rectangles.h"
#include "import/nodes/node_bitmap.h"
#include "import/nodes/text_block.h"

#include <algorithm>
#include <tuple>

namespace
{

enum : uint8_t {
    RECORD_NAME = 4,
    RECORD_POINTS = 6,
    RECORD_OBJECT = 7,
    RECORD_TEXT = 8,
    RECORD_PASSED_OVER = 20,
    RECORD_TEXT_BLOCK = 31,
    RECORD_PIXELS = 32,
    // Behind a text block the numbers 35 and 36 carry further text fields instead. ReadTextBlock
    // consumes such a record before ReadAttributes could take it for a colour table.
    RECORD_COLORS = 35,
    RECORD_MORE_COLORS = 36,
    RECORD_GROUP = 60
};

constexpr uint32_t kObjectSize = 83, kGroupSize = 36;
constexpr uint32_t kDeepest = 256;

bool IsImage(const IMPNODE& node)
{
    return node.type == NODE_BITMAP || node.type == NODE_DEVICE_BITMAP;
}

} // namespace

struct CObjectReader::PARTS {
    uint32_t children = 0;
    uint32_t points = 0;
    uint32_t letters = 0;
    NODEBITMAP bitmap;
    bool hasPixels = false;
};

void CObjectReader::SetObjectVersion(uint32_t version)
{
    if (version == 0) version = input.GetFormatVersion() == 1 ? 1 : kNewestVersion;
    // A number above 5 leaves the version as it was: after 3, a 7 still means 3.
    if (version <= kNewestVersion) objectVersion = version;
}

bool CObjectReader::IsAtObject() const
{
    const uint8_t type = input.NextRecord();
    // Record 60 counts as a group at exactly 36 bytes. At another length ReadObject passes over it
    // like any foreign record.
    return type == RECORD_OBJECT || (type == RECORD_GROUP && input.GetLength() == kGroupSize);
}

std::optional<IMPNODE> CObjectReader::ReadObject(uint32_t depth)
{
    // Each level of nesting is a level of recursion, so it needs a bound. The outermost object has
    // depth 0; depth 256 is still read, and 257 fails together with all objects around it.
    if (depth > kDeepest) return std::nullopt;
    while (!IsAtObject()) {
        if (input.NextRecord() == RECORD_END) return std::nullopt;
        input.SkipRecord();
    }
    const bool isGroup = input.NextRecord() == RECORD_GROUP;
    // Version 3 is recognised by its shorter record. The member keeps the 3 for the objects that
    // follow, until SetObjectVersion is called again.
    if (!isGroup && objectVersion == 4 && input.GetLength() < kObjectSize) objectVersion = 3;

    RecordBody body;
    std::optional<IMPNODE> object(std::in_place);
    IMPNODE& node = *object;
    PARTS parts;
    if (!input.ReadBody(body)) return std::nullopt;
    isGroup ? ReadGroup(body, node, parts) : ReadFields(body, node, parts);
    // The order is that of the records: what adds to the object stands before its children. A
    // failure in either drops the whole object, not just the part.
    if (!ReadAttributes(node, parts, depth) || !ReadChildren(node, parts, depth))
        return std::nullopt;
    if (isGroup) { // whose children count from the sheet's corner
        // The 64-bit steps keep negation and sum from overflowing. With the group at 100, a child
        // at 130 ends at 30, and its bounds move by the same -100.
        const POINT back{GeoSaturate(-int64_t{node.origin.x}),
                         GeoSaturate(-int64_t{node.origin.y})};
        for (IMPNODE& child : node.children) {
            child.origin = {GeoSaturate(int64_t{child.origin.x} + back.x),
                            GeoSaturate(int64_t{child.origin.y} + back.y)};
            GeoMoveRect(child.bounds, back);
        }
    }
    // Taken before the upgrade, which for version 1 sets NODE_OPAQUE in the flags of whatever is
    // neither text nor a group, bitmaps included.
    const bool isOpaque = node.flags & NODE_OPAQUE;
    // The children have been upgraded in their own ReadObject calls by now; UpgradeGroup relies on
    // that when it unites their bounds.
    if (!isGroup && objectVersion != kNewestVersion) ImpUpgradeObject(node, objectVersion);
    if (parts.hasPixels) { // whose second colour the oldest objects have only now
        node.image = ImpMakeImage(parts.bitmap, node.lineColor, node.secondColor);
        node.image.onesAreClear = node.image.IsMonochrome() && !isOpaque;
    }
    return object;
}

void CObjectReader::ReadGroup(const RecordBody& body, IMPNODE& node, PARTS& parts) const
{
    parts.children = body.Word(0);
    node.bounds = {int32_t(body.Long(4)), int32_t(body.Long(8)), int32_t(body.Long(12)),
                   int32_t(body.Long(16))};
    // The record has no origin of its own, so the corner of the bounds serves. Bounds of 100, 50,
    // 300, 150 give the origin 100, 50 and the box 0, 0, 200, 100.
    node.origin = {node.bounds.left, node.bounds.top};
    const SIZE size = GeoRectExtent(node.bounds);
    node.box = {0, 0, size.cx, size.cy};
}

// Fields before byte 34 and from byte 55 on are shared by all types. Those between depend on the
// type: at 39 an arc has a point, but a rectangle its box.
void CObjectReader::ReadFields(const RecordBody& body, IMPNODE& node, PARTS& parts) const
{
    node.type = body.Byte(0);
    node.flags = body.Byte(1);
    node.origin = body.Point(2);
    node.bounds = body.Rect(6);
    node.rotation = body.Word(14);
    node.widthStretch = body.Short(16);
    node.heightStretch = body.Short(18);
    node.lineColor = body.Long(20);
    node.number = body.Word(24);
    node.secondColorFlag = body.Byte(55);
    node.secondColor = body.Long(56);
    node.lineWidth = body.Short(60);
    node.arrowheads = body.Byte(62);
    node.arrowheadExtent = body.Byte(63);
    node.offset = body.Point(64);
    node.penHeight = body.Word(68);
    node.penAngle = body.Word(70);
    node.strokeStyle = body.Byte(72);
    node.margins = body.Rect(73);

    const auto readFill = [&] {
        node.fill = body.Byte(34);
        node.fillColor = body.Long(35);
    };
    switch (node.type) {
    case NODE_ARC:
    case NODE_PIE:
    case NODE_CHORD:
    case NODE_ARC_CLOCKWISE:
        readFill();
        node.points = {body.Point(39), body.Point(43)};
        node.box = body.Rect(47);
        break;
    case NODE_POLYGON:
    case NODE_POLYLINE:
    case NODE_CLOSED_SPLINE:
    case NODE_SPLINE:
    case NODE_BEZIER:
    case NODE_CLOSED_BEZIER:
        readFill();
        parts.points = body.Word(41);
        break;
    case NODE_GROUP:
        parts.children = body.Word(38);
        node.box = body.Rect(41);
        break;
    case NODE_ELLIPSE:
    case NODE_RECT:
    case NODE_ROUND_RECT:
        readFill();
        node.box = body.Rect(39);
        node.cornerSize = 2 * body.Word(47); // from the radius
        break;
    case NODE_TEXT:
    case NODE_OLD_TEXT:
        parts.letters = body.Word(37);
        node.text = {{},
                     body.Byte(36),
                     body.Word(39),
                     body.Short(43),
                     body.Point(45),
                     body.Short(49),
                     body.Byte(51)};
        break;
    case NODE_LINE:
        node.points = {body.Point(34), body.Point(38)};
        node.dimensionFormat = body.Byte(42);
        node.dimensionFactor = body.Word(43);
        break;
    case NODE_CLOSED_CURVE:
    case NODE_CURVE:
        readFill();
        node.points = {body.Point(39), body.Point(43), body.Point(47)};
        break;
    case NODE_COMPOUND:
    case NODE_OPEN_COMPOUND:
    case NODE_TILED:
    case NODE_TILED_IN_PLACE:
        readFill();
        parts.children = body.Word(43);
        break;
    case NODE_DEVICE_BITMAP:
    case NODE_BITMAP:
        node.box = body.Rect(36);
        parts.bitmap.bitsPerPixel = body.Word(44);
        parts.bitmap.bytesPerRow = body.Word(46);
        parts.bitmap.planes = body.Word(48);
        parts.bitmap.height = body.Word(50);
        parts.bitmap.width = body.Word(52);
        break;
    case NODE_TEXT_BLOCK:
    case NODE_PATH_TEXT:
        // Having a block is what lets ReadAttributes accept a text block record; for other types
        // that record ends the object.
        node.block = std::make_shared<NODETEXTBLOCK>();
        node.block->shift = body.Point(38);
        node.block->flags = body.Word(42);
        if (node.type == NODE_PATH_TEXT) parts.points = body.Word(46);
        break;
    }
}

// ---- the records behind the first ----

bool CObjectReader::ReadAttributes(IMPNODE& node, PARTS& parts, uint32_t depth)
{
    RecordBody body;
    // The records may come in any order. The first that can't belong to this object is left unread
    // for ReadChildren or the next ReadObject, which passes over it if it begins no object.
    for (;;) {
        switch (input.NextRecord()) {
        case RECORD_NAME:
            if (!input.ReadBody(body)) return false;
            node.name = body.Text();
            break;
        case RECORD_POINTS:
            if (parts.points == 0) return true;
            // A point takes 4 bytes, so 3 announced points need exactly 12; another length fails
            // the object.
            if (input.GetLength() != 4 * parts.points || !input.ReadBody(body)) return false;
            node.points.resize(parts.points);
            for (size_t i = 0; i < parts.points; ++i) {
                node.points[i] = body.Point(4 * i);
            }
            break;
        case RECORD_TEXT:
            if (input.GetLength() < parts.letters || !input.ReadBody(body)) return false;
            // The record may be longer than its text: of 8 bytes with 5 letters announced, 5 are
            // kept. Because of the length check above, this never pads.
            body.bytes.resize(parts.letters);
            node.text.characters = body.Text();
            break;
        case RECORD_PASSED_OVER:
            input.SkipRecord();
            break;
        case RECORD_TEXT_BLOCK:
            if (!node.block) return true;
            if (!ReadTextBlock(node, depth)) return false;
            break;
        case RECORD_PIXELS: {
            constexpr size_t kUnused = 8; // bytes in front
            if (!IsImage(node)) return true;
            if (!input.ReadBody(body)) return false;
            node.type = NODE_BITMAP;
            std::vector<uint8_t>& rows = parts.bitmap.rows;
            if (body.bytes.size() > kUnused) {
                // Rows are appended, so pixels spread over several records join in the order of
                // reading.
                rows.insert(rows.end(), body.bytes.begin() + kUnused, body.bytes.end());
            }
            parts.hasPixels = true;
            break;
        }
        case RECORD_COLORS:
        case RECORD_MORE_COLORS: {
            if (!IsImage(node)) return true;
            const uint32_t bits = parts.bitmap.bitsPerPixel * parts.bitmap.planes;
            // The test for 8 bits comes first and keeps the shift in range. 4 bits in 1 plane ask
            // for 16 colours, so 64 to 67 bytes pass, as the division drops the remainder.
            if (bits > 8 || input.GetLength() / 4 != 1u << bits || !input.ReadBody(body)) {
                return false;
            }
            std::vector<COLORVALUE>& colors = parts.bitmap.colors;
            colors.resize(body.bytes.size() / 4);
            for (size_t i = 0; i < colors.size(); ++i) {
                colors[i] = ColorRGB(body.Byte(4 * i), body.Byte(4 * i + 1), body.Byte(4 * i + 2));
            }
            break;
        }
        default:
            return true;
        }
    }
}

bool CObjectReader::ReadChildren(IMPNODE& node, const PARTS& parts, uint32_t depth)
{
    for (uint32_t left = parts.children; left > 0; --left) {
        std::optional<IMPNODE> child = ReadObject(depth + 1);
        if (!child) return false;
        // A child dropped here still counts towards the announced number, since its records have
        // been read.
        const bool isEmpty = child->type == NODE_TEXT && child->text.characters.empty();
        if (!isEmpty && !GeoRectIsEmpty(child->bounds)) node.children.push_back(std::move(*child));
    }
    if (node.type != NODE_TILED && node.type != NODE_TILED_IN_PLACE) return true;
    // Behind the counted children stands one more object, the tile itself. It is kept apart from
    // them, and without it the parent fails.
    std::optional<IMPNODE> tile = ReadObject(depth + 1);
    if (tile) node.tile.push_back(std::move(*tile));
    return tile.has_value();
}

// ---- polylines that older programs drew piece by piece ----

bool CPolylineJoiner::Join(const IMPNODE& earlier, IMPNODE& later)
{
    // Calls form a chain: Join(a, b), Join(b, c), then Finish(c). The path is kept between them,
    // so a chain must be finished before another begins.
    constexpr size_t kMostPoints = 65535;
    const auto isPlain = [](const IMPNODE& node) {
        return node.type == NODE_POLYLINE && node.rotation == 0 && node.widthStretch == 0 &&
               node.heightStretch == 0 && node.arrowheads == 0 && node.arrowheadExtent == 0 &&
               !node.points.empty();
    };
    const auto looks = [](const IMPNODE& node) {
        return std::tie(node.flags, node.lineColor, node.secondColorFlag, node.secondColor,
                        node.lineWidth, node.penAngle, node.strokeStyle, node.fill, node.fillColor);
    };
    if (!isPlain(earlier) || !isPlain(later) || looks(earlier) != looks(later)) return false;
    const auto onSheet = [](const IMPNODE& node, size_t i) -> POINT {
        return {node.points[i].x + node.origin.x, node.points[i].y + node.origin.y};
    };
    // Only the first pair fills the path from the earlier polyline. Later in the chain its points
    // are in there already.
    if (path.empty()) {
        for (size_t i = 0; i < earlier.points.size(); ++i)
            path.push_back(onSheet(earlier, i));
    }
    const size_t last = later.points.size() - 1;
    // The shared point counts once: 3 points in the path and 4 in the later polyline make 6.
    if (path.size() + last > kMostPoints) return false;
    // A polyline that ends where the path begins goes in front, walked backwards: path A B and
    // later X Y A give X Y A B. Otherwise one that starts at the path's end is appended from its
    // second point.
    if (onSheet(later, last) == path.front()) {
        for (size_t i = last; i > 0; --i)
            path.push_front(onSheet(later, i - 1));
    } else if (path.back() == onSheet(later, 0)) {
        for (size_t i = 1; i <= last; ++i)
            path.push_back(onSheet(later, i));
    } else {
        return false;
    }
    // The later node carries the union on, so the last of a chain covers them all.
    GeoUnionRect(earlier.bounds, later.bounds, later.bounds);
    return true;
}

void CPolylineJoiner::Finish(IMPNODE& last)
{
    // The path is empty if no pair got past the comparison of looks; the points then stay as they
    // are.
    if (path.empty()) return;
    last.points.clear();
    for (const POINT& point : path)
        last.points.push_back({point.x - last.origin.x, point.y - last.origin.y});
    path.clear();
}
