// Objects as they were before lines had a pen, and before they had a width of their own.
#include "geometry/points/rectangles.h"
#include "import/nodes/object_reader.h"

#include <algorithm>

namespace
{

constexpr int32_t kLineWidths[] = {0, 15, 30, 48, 60, 120, 19, 38, 57, 76, 94};
constexpr COLORREF kWhite = 0xFFFFFF;

int32_t OldLineWidth(uint8_t flags)
{
    // The upper five bits of the flags choose the width: 0x20 is index 4, thus 60. Indexes 11 to
    // 31 have no entry and give 0.
    const size_t index = flags >> 3;
    return index < std::size(kLineWidths) ? kLineWidths[index] : 0;
}

void ShrinkSides(int32_t& low, int32_t& high, int32_t amount)
{
    low += amount;
    high -= amount;
    // Sides that cross meet in their middle: 10 and 14 shrunk by 5 become 15 and 9, then both 12.
    if (low > high) low = high = GeoMiddle(low, high);
}

RECT GetFigureBounds(const IMPNODE& node)
{
    RECT bounds = node.bounds;
    switch (node.type) {
    case NODE_ARC:
    case NODE_PIE:
    case NODE_CHORD:
    case NODE_ARC_CLOCKWISE:
    case NODE_ELLIPSE:
    case NODE_RECT:
    case NODE_ROUND_RECT:
    case NODE_GROUP:
        bounds = node.box;
        break;
    default:
        // Without points, as for text, the bounds are returned unmoved: unlike box and points,
        // they don't count from the origin.
        if (node.points.empty()) return bounds;
        bounds = GeoPointsBounds(node.points);
    }
    GeoMoveRect(bounds, node.origin);
    return bounds;
}

// A coordinate of a group that was stretched from its fixed edge.
int32_t Anchor(int32_t value, int32_t low, int32_t high, int32_t stretch)
{
    // At least 1, since a group without extent would divide by zero below.
    const int64_t size = std::max<int64_t>(1, int64_t{high} - low);
    // The product of two such distances can pass 64 bits. A value of 200 between 100 and 300,
    // stretched by 100, gives 100 * 300 / 200 = 150 and so lands at 250.
    const __int128 way = int64_t{value} - low;
    return GeoSaturate(low + int64_t(way * (size + stretch) / size));
}

void UpgradeGroup(IMPNODE& node)
{
    node.lineWidth = 0;
    node.flags = 0;
    if (node.rotation != 0) { // its members no longer tell how large it is
        node.box = node.bounds;
        return;
    }
    const RECT& old = node.bounds;
    node.origin = {Anchor(node.origin.x, old.left, old.right, node.widthStretch),
                   Anchor(node.origin.y, old.top, old.bottom, node.heightStretch)};
    RECT inside = kEmptyRect;
    for (const IMPNODE& child : node.children) {
        GeoUnionRect(inside, child.bounds, inside);
    }
    if (!node.children.empty()) {
        node.box = inside;
        // The box keeps the size before the stretch, so the stretch is taken off the united
        // bounds.
        node.box.right = GeoSaturate(int64_t{inside.right} - node.widthStretch);
        node.box.bottom = GeoSaturate(int64_t{inside.bottom} - node.heightStretch);
        GeoMoveRect(inside, node.origin);
        // Its members are stretched from the origin, which need not be where they begin.
        node.origin = {Anchor(node.origin.x, inside.left, inside.right, -node.widthStretch),
                       Anchor(node.origin.y, inside.top, inside.bottom, -node.heightStretch)};
    }
}

void UpgradeLine(IMPNODE& node)
{
    constexpr int32_t kCornerSize = 240;
    // This must come first, as the width is held in the flags, which are replaced further down.
    node.lineWidth = OldLineWidth(node.flags);
    // Half the width, rounded up: 15 gives 8.
    const int32_t margin = (node.lineWidth + 1) / 2;
    node.margins = {0, 0, 0, 0}; // the bounds are without them from here on
    ShrinkSides(node.bounds.left, node.bounds.right, margin);
    ShrinkSides(node.bounds.top, node.bounds.bottom, margin);
    if (node.type == NODE_GROUP) {
        UpgradeGroup(node);
        return;
    }
    node.flags = uint8_t((node.flags & NODE_DASH_MASK) | NODE_OPAQUE);
    if (node.type == NODE_ROUND_RECT) node.cornerSize = kCornerSize;
    // ReadFields gives each line two points, so index 1 exists. Points count from the origin, so
    // the second end now falls on it.
    if (node.type == NODE_LINE) node.points[1] = {0, 0};
}

void UpgradeFirstForm(IMPNODE& node)
{
    if (node.type == NODE_TEXT || node.type == NODE_OLD_TEXT) {
        node.type = NODE_TEXT;
        node.flags &= NODE_BOLD | NODE_ITALIC | NODE_STRIKEOUT | NODE_UNDERLINE;
        // Characters, font and height survive; the other members fall back to their defaults.
        node.text = {std::move(node.text.characters), node.text.font, node.text.height};
    } else {
        UpgradeLine(node);
    }
    const bool isFilled = ImpIsClosedType(node.type) && node.fill != 0;
    const COLORREF base = isFilled ? node.fillColor : node.lineColor;
    // The mask leaves out the top byte. White gets black beside it, and any other colour white.
    // ReadObject makes images with the result.
    node.secondColor = (base & kWhite) == kWhite ? 0 : kWhite;
    node.arrowheads = node.arrowheadExtent = node.strokeStyle = 0;
    node.offset = {0, 0};
    node.penHeight = node.penAngle = 0;
    // What was turned or stretched lies in the bounds of its file: the figure is as it was before.
    const bool isAsDrawn = node.rotation == 0 && node.widthStretch == 0 && node.heightStretch == 0;
    // This has to follow UpgradeLine, which changes the points and boxes measured here.
    if (isAsDrawn) node.bounds = GetFigureBounds(node);
}

} // namespace

void ImpUpgradeObject(IMPNODE& node, uint32_t version)
{
    // Version 4 matches neither branch and stays as it was read.
    if (version < 2) {
        UpgradeFirstForm(node);
    } else if (version < 4) {
        int32_t margin = 0;
        if (ImpIsStrokedType(node.type)) {
            const bool hasHeads = node.type == NODE_LINE && node.dimensionFormat != 0;
            const bool hasArrows = !ImpIsClosedType(node.type) && node.arrowheads != 0;
            // Here half the width is rounded down: a width of 15 with heads reaching 50 gives 7 +
            // 50 = 57.
            margin = node.lineWidth / 2 + (hasHeads || hasArrows ? node.arrowheadExtent : 0);
        }
        node.margins = {margin, margin, margin, margin};
        node.penHeight = node.penAngle = 0;
        node.strokeStyle = 0;
    }
}
