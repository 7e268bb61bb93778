/*
 * Turns the nodes of older drawings and metafiles into symbols of the document. Convert first
 * makes a symbol in the object's own space, measured from its origin, then lets LayTiles put tiles
 * over its fill, and last gives one transform to whatever came of it. Groups, compounds and tiles
 * go back to ConvertAll for their members, so the work follows the nesting of the nodes, and
 * members that give no symbol are left out. Between calls a converter keeps one count,
 * repeatedBytes, which limits how often ConvertForText makes the same objects anew.
 */
#include "import/node_converter.h"

#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "import/node_styles.h"
#include "import/nodes/text_block.h"
#include "import/texts/block_text.h"
#include "import/texts/text_nodes.h"
#include "model/paths/compound_shape.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/picture_symbol.h"
#include "model/symbols/shape_symbol.h"
#include "storage/services/settings.h"

#include <algorithm>
#include <cmath>

namespace
{

// A tenth of a degree, as the programs of older drawings turned by it.
constexpr double kRadians = 0.0017453292519444444;

// What a copy of the object takes, about.
size_t CountBytes(const IMPNODE& node)
{
    // Children, tiles and the objects of a text block are counted down to the innermost, so a
    // small group around a large image counts as large.
    size_t bytes = sizeof node + node.points.size() * sizeof(POINT) + node.text.characters.size() +
                   node.image.pixels.size();
    const auto add = [&bytes](const std::vector<IMPNODE>& nodes) {
        for (const IMPNODE& inside : nodes) {
            bytes += CountBytes(inside);
        }
    };
    add(node.children);
    add(node.tile);
    if (node.block) {
        add(node.block->objects);
        for (const NODETEXTENTRY& entry : node.block->entries) {
            bytes += entry.runs.bytes.size();
        }
    }
    return bytes;
}

// How large a picture was before it was turned: its bounds lie around it as it is now.
std::pair<double, double> GetPictureSize(const IMPNODE& node)
{
    constexpr double kLeastLean = 0.1;
    const SIZE size = GeoRectExtent(node.bounds);
    const double width = double(size.cx) + node.widthStretch;
    const double height = double(size.cy) + node.heightStretch;
    if (node.rotation == 0) return {width, height};
    // A picture of w by h has turned bounds of w*cos + h*sin by w*sin + h*cos. Their sum is (w +
    // h)(cos + sin) and their difference (w - h)(cos - sin), and both sides follow from these.
    // Bounds of 310 by 237 at 30 degrees give a sum of about 400 and a difference of about 200, so
    // the picture was 300 by 100.
    const double cosine = std::abs(std::cos(node.rotation * kRadians));
    const double sine = std::abs(std::sin(node.rotation * kRadians));
    const double sum = (width + height) / (cosine + sine);
    double difference = (width - height) / (cosine - sine);
    // Near 45 degrees the bounds are square, whatever lies in them; others may fit no picture.
    if (std::abs(cosine - sine) < kLeastLean || std::abs(difference) > sum) {
        // The sides then share the sum as the pixels do: 300 by 100 pixels and a sum of 400 give a
        // difference of 200 again. The added 1 also keeps the divisor above 0 when the box is
        // empty or reversed.
        const SIZE pixels = GeoRectExtent(node.box); // from the first to the last
        const double columns = std::max(pixels.cx, 0) + 1.0;
        const double rows = std::max(pixels.cy, 0) + 1.0;
        difference = sum * (columns - rows) / (columns + rows);
    }
    return {std::round((sum + difference) / 2), std::round((sum - difference) / 2)};
}

} // namespace

// The tables are kept by reference, so they must outlive the converter. Texts are measured only if
// the setting is there and 0, since 1 is the default.
CNodeConverter::CNodeConverter(const OLDERTABLES& tables)
    : measuresTexts(CSettings::GetDword("Import", "LXRDeferTextPositioning", 1) == 0),
      tables(tables)
{
}

CNodeConverter::SYMBOLS CNodeConverter::Convert(const IMPNODE& node)
{
    SYMBOLS symbols{MakeSymbol(node)};
    if (!symbols[0]) return symbols;
    // Tiles are placed by the outline in its own space, so they are laid before a transform is
    // set. A cover then gets the same transform as the symbol below it, which keeps the two
    // together.
    if (!node.tile.empty()) symbols[1] = LayTiles(node, *symbols[0]);
    const XFORMENTRY transform = MakeTransform(node, *symbols[0]);
    for (const CSymbolRef& symbol : symbols) {
        if (symbol) symbol->SetTransform(transform);
    }
    return symbols;
}

void CNodeConverter::ConvertAll(const std::vector<IMPNODE>& nodes, CSymbolList& list)
{
    for (const IMPNODE& node : nodes) {
        for (const CSymbolRef& symbol : Convert(node)) {
            if (!symbol) continue;
            // A cover follows its symbol in the list and takes the same name.
            Name(*symbol, node);
            list.AddTail(symbol.Get());
        }
    }
}

CRefHandle<CGroupSymbol> CNodeConverter::ConvertForText(const IMPNODE& node, bool isRepeated)
{
    constexpr size_t kMostRepeated = 64 << 20;
    // The count only grows: once it has passed 64 MB, each later repeated node is refused as well,
    // however small. Nodes that aren't repeated neither count nor are refused.
    if (isRepeated && (repeatedBytes += CountBytes(node)) > kMostRepeated) return {};
    auto group = MakeRef<CGroupSymbol>();
    for (const CSymbolRef& symbol : Convert(node)) {
        if (!symbol) continue;
        // Both symbols go to the same point, so a cover stays on what it covers.
        symbol->MoveTo({0, 0});
        group->children.AddTail(symbol.Get());
    }
    return group;
}

void CNodeConverter::Name(CSymbol& symbol, const IMPNODE& node)
{
    // The flag wins over a name, and the number is stored as a number, not as text. A node with
    // neither leaves the symbol's properties alone.
    if (node.flags & NODE_NUMBER_AS_NAME) {
        symbol.ChangeProperties().SetNumber(PROPID_NAME, node.number);
    } else if (!node.name.empty()) {
        symbol.ChangeProperties().SetText(PROPID_NAME, node.name.c_str());
    }
}

CSymbolRef CNodeConverter::MakeSymbol(const IMPNODE& node)
{
    switch (node.type) {
    case NODE_GROUP:
        return MakeGroup(node);
    case NODE_TEXT:
        return ImpMakeText(node, tables);
    case NODE_TEXT_BLOCK:
    case NODE_PATH_TEXT:
        return ImpMakeBlockText(node, tables, *this);
    case NODE_DEVICE_BITMAP:
    case NODE_BITMAP:
        return MakePicture(node);
    }
    // Types that MakeShape doesn't know either, such as NODE_OLD_TEXT, end as null here, and
    // Convert then answers two nulls.
    const CShapeRef shape = MakeShape(node);
    if (!shape) return {};
    CSymbolRef symbol = MakeRef<CShapeSymbol>(shape.Get());
    ImpApplyLineStyle(*symbol, node, tables);
    ImpApplyFill(*symbol, node, tables);
    return symbol;
}

CSymbolRef CNodeConverter::MakeGroup(const IMPNODE& node)
{
    if (node.children.empty()) return {};
    if (!node.clip.empty()) return MakeClippedGroup(node);
    const auto group = MakeRef<CGroupSymbol>();
    ConvertAll(node.children, group->children);
    return group;
}

// The same members in one group for each box. No box is much larger than they are: devices take
// long over large clips.
CSymbolRef CNodeConverter::MakeClippedGroup(const IMPNODE& node)
{
    constexpr int32_t kMargin = 4 * kUnitsPerInch; // for pixels beside fine lines, however small
    auto clipped = MakeRef<CClipGroupSymbol>();
    ConvertAll(node.children, clipped->children);
    const RECT reach = GeoWidenRect(clipped->children.UniteBounds(true), kMargin);
    const auto group = MakeRef<CGroupSymbol>();
    for (const RECT& box : node.clip) {
        RECT shown;
        // A box that misses the members adds nothing. When all of them do, the answer is an empty
        // group, not null.
        if (!GeoIntersectRect(tables.ToUnits(box), reach, shown)) continue;
        // One such box makes the others needless, so the clipped groups gathered until now are
        // dropped for a plain one.
        if (shown == reach) return MakeRef<CGroupSymbol>(clipped->children); // nothing is hidden
        // The group already holds the one made last, and a new clip would change it there too. So
        // the first box that shows something takes the original, and each later one a copy.
        if (group->children.GetCount() != 0) clipped = MakeRef<CClipGroupSymbol>(*clipped);
        clipped->clip = shown;
        group->children.AddTail(clipped.Get());
    }
    return group;
}

CSymbolRef CNodeConverter::MakePicture(const IMPNODE& node) const
{
    if (!node.image) return {};
    const auto [width, height] = GetPictureSize(node);
    // The box is upright and begins at the origin, with the size from before the object was
    // stretched. Turning, scaling and moving it is left to MakeTransform; doing any of it here
    // would do it twice.
    const RECT box{0, 0, tables.ToUnits(width), tables.ToUnits(height)};
    return MakeRef<CPictureSymbol>(MakeRef<CPictureHandle>(node.image).Get(),
                                   GeoPixelsUnder(node.box), box, node.rasterOperation);
}

// The fill of the object itself shows between the tiles: a solid one as their background, any other
// below a second symbol, which is answered.
CSymbolRef CNodeConverter::LayTiles(const IMPNODE& node, CSymbol& symbol)
{
    const auto tile = MakeRef<CGroupSymbol>();
    ConvertAll(node.tile, tile->children);
    // Without a tile to show or a shape to fill, the symbol keeps the fill that it has.
    if (tile->children.GetCount() == 0 || !symbol.GetShape()) return {};
    const CSymbolRef outline = MakeRef<CShapeSymbol>(symbol.GetShape());
    CTiledFill tiles = ImpMakeTiles(node, outline->GetGeometryBounds(), tables);
    tiles.SetTile(tile);
    const uint8_t kind = node.fill & NODEFILL_MASK;
    const bool isCovered = kind == NODEFILL_PATTERN || kind == NODEFILL_HATCH;
    CSymbolRef cover;
    // Cloned before the tiles are set, so that the first symbol keeps its pattern or hatch and
    // only the clone is tiled. ImpMakeTiles gives no background for these two kinds, which lets
    // the fill below show through.
    if (isCovered) cover = symbol.CloneSymbol();
    (isCovered ? *cover : symbol).SetFillStyle(&tiles, 0);
    return cover;
}

// ---- outlines ----

CShapeRef CNodeConverter::MakeShape(const IMPNODE& node)
{
    const RECT box = tables.ToUnits(node.box);
    // The box is that of the whole ellipse, and the points are where the arc starts and ends.
    // Nodes of these four types must therefore bring two points, as those of lines must.
    const auto makeArc = [&](ARCKIND kind) -> CShapeRef {
        return MakeRef<CEllipseShape>(box, tables.ToUnits(node.points[0]),
                                      tables.ToUnits(node.points[1]), kind);
    };
    switch (node.type) {
    case NODE_ARC:
        return makeArc(ARC_OPEN);
    case NODE_ARC_CLOCKWISE:
        return makeArc(ARC_CLOCKWISE);
    case NODE_CHORD:
        return makeArc(ARC_CHORD);
    case NODE_PIE:
        return makeArc(ARC_PIE);
    case NODE_ELLIPSE:
        return MakeRef<CEllipseShape>(box);
    case NODE_RECT:
        return MakeRef<CRectShape>(box);
    case NODE_ROUND_RECT:
        return MakeRef<CRectShape>(box, tables.ToUnits(node.cornerSize));
    case NODE_LINE:
        return MakeRef<CLineShape>(tables.ToUnits(node.points[0]), tables.ToUnits(node.points[1]));
    case NODE_POLYGON:
    case NODE_POLYLINE:
        return MakeCurve(node, CURVE_PLAIN, node.type == NODE_POLYGON);
    case NODE_CLOSED_SPLINE:
    case NODE_SPLINE:
        return MakeCurve(node, CURVE_BSPLINE, node.type == NODE_CLOSED_SPLINE);
    case NODE_CLOSED_CURVE:
    case NODE_CURVE:
        return MakeCurve(node, CURVE_BSPLINE, node.type == NODE_CLOSED_CURVE);
    case NODE_CLOSED_BEZIER:
    case NODE_BEZIER:
        return MakeCurve(node, CURVE_BEZIER, node.type == NODE_CLOSED_BEZIER);
    case NODE_COMPOUND:
    case NODE_OPEN_COMPOUND:
    case NODE_TILED:
    case NODE_TILED_IN_PLACE:
        return MakeCompound(node);
    }
    return {};
}

CShapeRef CNodeConverter::MakeCurve(const IMPNODE& node, uint8_t mode, bool isClosed) const
{
    if (node.points.empty()) return {};
    std::vector<POINT> points;
    points.reserve(node.points.size() + 3);
    for (const POINT point : node.points) {
        points.push_back(tables.ToUnits(point));
    }
    // The last segment of a Bezier path may lack points.
    while (mode == CURVE_BEZIER && points.size() % 3 != 1) {
        // A path takes one point and then three for each segment, so 5 points become 7 by
        // repeating the last, and 4 stay 4. There is a last one to repeat, as a node without
        // points has left above.
        points.push_back(points.back());
    }
    return MakeRef<CPolyCurveShape>(mode, points, isClosed);
}

CShapeRef CNodeConverter::MakeCompound(const IMPNODE& node)
{
    if (node.children.empty()) return {};
    const auto shape = MakeRef<CCompoundShape>(ImpIsClosedType(node.type));
    // Members become whole symbols, with names, styles and transforms of their own, not bare
    // outlines.
    ConvertAll(node.children, shape->members);
    return shape;
}

// ---- places ----

XFORMENTRY CNodeConverter::MakeTransform(const IMPNODE& node, CSymbol& symbol) const
{
    XFORMENTRY transform;
    // A move is added to the translation alone, so it acts after all that the transform holds by
    // then. The order of the steps below matters for that reason: the origin comes last, so that
    // the object's place is neither turned nor scaled.
    const auto move = [&transform](POINT by) {
        transform.tx += by.x;
        transform.ty += by.y;
    };
    if (node.type == NODE_TEXT) {
        move(ImpGetTextShift(node, symbol, measuresTexts));
        move(tables.ToUnits(node.text.offset));
    }
    if (node.block) move(ImpGetBlockShift(node, tables, symbol, measuresTexts));
    if (node.rotation != 0) XformRotateAbout(transform, {0, 0}, node.rotation * kRadians);
    move(tables.ToUnits(node.offset));
    if (node.widthStretch != 0 || node.heightStretch != 0) {
        const SIZE size = GeoRectExtent(node.type == NODE_GROUP ? node.box : node.bounds);
        // What the line adds to the bounds is no part of the figure's own size: bounds of 110 with
        // margins of 5 on both sides leave 100.
        const RECT margins = ImpIsStrokedType(node.type) ? node.margins : RECT{0, 0, 0, 0};
        // The stretch is what the object lost, so one that is 100 wide with a stretch of 25 was
        // drawn 125 wide and is scaled by 100 / 125 = 0.8. The divisor is held at 1 or more, so a
        // stretch that cancels the size can't lead to a division by 0.
        const auto factor = [](double natural, int16_t stretch) {
            return natural / std::max(1.0, natural + stretch);
        };
        XformScaleAbout(transform, {0, 0},
                        factor(double(size.cx) - margins.left - margins.right, node.widthStretch),
                        factor(double(size.cy) - margins.top - margins.bottom, node.heightStretch));
    }
    move(tables.ToUnits(node.origin));
    return transform;
}
