// Figures that mix with what lies below them hide it: nodes have no raster operations, but for
// images.
#include "import/metafile/metafile_reader.h"

#include "engine/text/text_measure.h"
#include "geometry/curves/box_outlines.h"
#include "geometry/points/rectangles.h"
#include "import/metafile/icon_mask.h"
#include "import/metafile/inverted_areas.h"
#include "import/metafile/metafile_state.h"
#include "import/older_tables.h"
#include "model/symbol_makers.h"
#include "platform/metafile/thin_polygons.h"
#include "platform/pixels/ternary_operations.h"
#include "raster/packed_dib.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

namespace
{

constexpr COLORREF kWhite = RGB(255, 255, 255);
constexpr int kDeviceUnits = 2540;                                        // to an inch
// One and a half pixels of the screen, in device units.
constexpr double kMostThickness = 1.5 * kDeviceUnits / kScreenResolution; // of lines that are areas

// What a raster operation does to the bits of the colours below: some stay, and then some flip.
struct PAINTING {
    // The third byte of a ternary operation has the result for the eight cases of brush, image and
    // target bit. The colour that comes out over black is what flips, and the bits that come out
    // differently over white are those that stay, so that the result is (below & kept) ^ flipped.
    // PATCOPY gives the brush over both: kept is 0 and flipped the brush. PATINVERT gives the
    // brush over black and its inverse over white: kept is white and flipped the brush.
    PAINTING(uint32_t operation, COLORREF brush, COLORREF image = 0)
    {
        const auto paintOver = [&](uint32_t target) {
            COLORREF painted = 0;
            for (uint32_t bits = 0; bits < 8; bits += 2) { // the brush's and the image's
                if ((operation >> 16 >> (bits + target) & 1) == 0) continue;
                painted |= (bits & 4 ? brush : ~brush) & (bits & 2 ? image : ~image);
            }
            // The inversions also set the highest byte, which is no part of the colour.
            return painted & kWhite;
        };
        flipped = paintOver(0);
        kept = flipped ^ paintOver(1);
    }

    COLORREF kept, flipped;
};

// Measures and moves on with this font for as long as it lives.
class SelectedFont
{
public:
    // The members are set in the order of their declaration, so the font exists before it is
    // selected.
    SelectedFont(HDC dc, const LOGFONTA& font)
        : dc(dc), font(CreateFontIndirectA(&font)), before(SelectObject(dc, this->font))
    {
    }
    // A copy would delete the same font a second time.
    SelectedFont(const SelectedFont&) = delete;
    SelectedFont& operator=(const SelectedFont&) = delete;
    ~SelectedFont()
    {
        // GDI doesn't delete a font properly while it is selected, so the former one goes back
        // first.
        SelectObject(dc, before);
        DeleteObject(font);
    }

private:
    const HDC dc;
    const HFONT font;
    const HGDIOBJ before;
};

void SetBox(IMPNODE& node, const RECT& box)
{
    // At least one unit each way: a box from 5 to 5 becomes one from 5 to 6.
    node.box = {box.left, box.top, std::max(box.right, box.left + 1),
                std::max(box.bottom, box.top + 1)};
}

// One pixel that fills the box, and shows from any distance.
IMPNODE MakePixel(const RECT& box, COLORREF color, uint32_t operation = SRCCOPY)
{
    IMPNODE node;
    node.type = NODE_BITMAP;
    node.image = RasterMake(1, 1, 24);
    RasterSetPixel(node.image, {0, 0}, ImpToColor(color));
    node.origin = {box.left, box.top};
    node.bounds = box;
    node.rasterOperation = operation;
    return node;
}

// Points in device units. Two make a line, fewer nothing.
bool MakeFigure(std::span<const POINT> points, NODETYPE type, IMPNODE& node)
{
    if (points.size() < 2) return false;
    // A line has its place in the origin and its points relative to that: (10, 20) and (15, 18)
    // give the origin (10, 20) and the points (0, 0) and (5, -2). The type asked for doesn't
    // matter then. Other figures keep their points in device units and leave the origin alone.
    if (points.size() == 2) {
        node.type = NODE_LINE;
        node.origin = points[0];
        node.points = {{0, 0}, {points[1].x - points[0].x, points[1].y - points[0].y}};
        return true;
    }
    node.type = type;
    node.points.assign(points.begin(), points.end());
    return true;
}

// The part of an image that a call takes. Swapped sides mirror it.
RECT GetImagePart(const MetafileRecord::Arguments& a, size_t words)
{
    // Only these two layouts have a size for the image besides that of its place. The others draw
    // it unscaled, so the size of the place serves for both.
    const bool isStretched = words == kStretchWords || words == kDibWords;
    const SIZE size = isStretched ? SIZE{a[6], a[7]} : SIZE{a[2], a[3]};
    return {a[4], a[5], a[4] + size.cx, a[5] + size.cy};
}

// Of each side the part's beginning and end, and those of its place. What the image doesn't have
// leaves its place free. False: it has nothing.
bool CutToImage(int32_t size, int32_t& from, int32_t& to, int32_t& placeFrom, int32_t& placeTo)
{
    // A mirrored part is put in order and its place swapped instead, so that the mirroring
    // survives in the place.
    if (from > to) {
        std::swap(from, to);
        std::swap(placeFrom, placeTo);
    }
    const int32_t first = std::max(from, 0), last = std::min(to, size);
    // This also returns for a part without width, before the division by it.
    if (first >= last) return false;
    const double scale = (double(placeTo) - placeFrom) / (to - from);
    // The end is worked out first, because both need the old beginning. An image of 100 with a
    // part from -20 to 80 on a place from 0 to 200 has the scale 2: the end stays 200, the
    // beginning becomes 40, and the part runs from 0 to 80.
    placeTo = GeoRound(placeFrom + (last - from) * scale);
    placeFrom = GeoRound(placeFrom + (first - from) * scale);
    from = first;
    to = last;
    return true;
}

// An image of one pixel has one colour throughout, so its operation and colour decide alone, as
// white with SRCAND does. Larger images are not tested.
bool IsIdleImage(const IMPNODE& node)
{
    const CRaster& image = node.image;
    return node.type == NODE_BITMAP && image.HasPlainPixels() && image.width == 1 &&
           image.height == 1 &&
           ChangesNothing(node.rasterOperation, ColorToColorRef(RasterGetPixel(image, {0, 0})));
}

// Makes the pixels clear whose middle lies in a hole.
void CutHoles(std::span<const RECT> holes, IMPNODE& node)
{
    CRaster& image = node.image;
    if (holes.empty() || !image.HasPlainPixels()) return;
    const RECT& place = node.bounds;
    const PIXELBOX part = GeoPixelsUnder(node.box);
    const double across = (part.right + 1.0 - part.left) / (double(place.right) - place.left);
    const double down = (part.bottom + 1.0 - part.top) / (double(place.bottom) - place.top);
    // From device units to columns of the image, kept within it. With 50 columns on a place from 0
    // to 100, a hole from 10 to 20 takes the columns from 5 up to 10. On a mirrored place the
    // results come in reverse, so the loop below sorts them.
    const auto toColumn = [&](int32_t x) {
        return std::clamp(GeoRound(part.left + (double(x) - place.left) * across), 0, image.width);
    };
    const auto toRow = [&](int32_t y) {
        return std::clamp(GeoRound(part.top + (double(y) - place.top) * down), 0, image.height);
    };
    CRaster shown = RasterMake(image.width, image.height, 1);
    // The mask begins with all pixels shown, and holes are then cleared in it.
    RasterInvertRect(shown, {0, 0, image.width - 1, image.height - 1});
    // The holes may cover four times the image's pixels in total. Once that is used up, the rest
    // of them stay uncut, so that many large holes can't make this take too long.
    int64_t room = 4 * int64_t{image.width} * image.height; // for holes that overlap
    for (const RECT& hole : holes) {
        const auto [left, right] = std::minmax({toColumn(hole.left), toColumn(hole.right)});
        const auto [top, bottom] = std::minmax({toRow(hole.top), toRow(hole.bottom)});
        room -= int64_t{right - left} * (bottom - top);
        if (room < 0) break;
        if (left < right && top < bottom)
            RasterFillRect(shown, {left, top, right - 1, bottom - 1}, ColorRGB(0, 0, 0));
    }
    RasterSetMaskRows(image, shown);
}

// As strips of gradients do, and no lines.
bool LieSideBySide(const RECT& a, const RECT& b)
{
    RECT common;
    if (!GeoIntersectRect(a, b, common)) return false;
    // Measured along the longer side of the second box, of which more than half must be common:
    // for one 100 wide and 2 high, 51 are enough and 50 are not.
    const auto [width, height] = GeoRectExtent(b);
    return width > height ? 2 * (common.right - common.left) > width
                          : 2 * (common.bottom - common.top) > height;
}

// Whether players fill the gaps of its line, with the colour that lies behind texts.
bool HasFilledGaps(const IMPNODE& node)
{
    const uint8_t dash = node.flags & NODE_DASH_MASK;
    return ImpIsStrokedType(node.type) && dash != 0 && dash != kNoLine && node.flags & NODE_OPAQUE;
}

// Turns records into nodes, one at a time. Read first offers a record to the state, which takes
// changes of tools, clip and the like; from the others MakeNode fills a node, SetLook gives it
// pen, brush and colours, and AddNode sends it through invertedAreas to PlaceNode, which appends
// it to the result. Several methods add nodes themselves and return false to tell that nothing is
// left to add. Finish must follow the last record, or areas that still wait are lost.
class CMetafileReader
{
public:
    CMetafileReader(std::span<const uint8_t> records, SIZE extents, SIZE units,
                    uint16_t objectLimit, std::vector<LOGFONTA>& fonts, std::vector<IMPNODE>& nodes,
                    uint32_t use)
        : state(records, extents, units, objectLimit, fonts,
                use & METAFILE_RECORDED ? 0 : kDeviceUnits / kScreenResolution),
          dc(state.GetDC()), isLeftLast(units.cx < 0), isTopLast(units.cy < 0), use(use),
          nodes(nodes), thinPolygons(records),
          invertedAreas(units, [this](IMPNODE&& node, const CMetafileClip& clip) {
              // Called when invertedAreas lets a node go, which may be several records later. That
              // is why the clip comes along with the node and isn't taken from the state. The
              // function holds this object's address, so a reader must stay where it was made.
              PlaceNode(std::move(node), clip);
          })
    {
    }

    void Read(const MetafileRecord& record)
    {
        if (state.Change(record)) return;
        IMPNODE node;
        // The box of an earlier text would clip this node too.
        textBox.reset();
        if (!MakeNode(record, node)) return;
        if (ImpIsStrokedType(node.type) && GetROP2(dc) == R2_NOP) return; // changes nothing
        if (IsIdleImage(node)) return;
        SetLook(node);
        if (ImpIsStrokedType(node.type)) MoveToFirstPixel(node);
        const CMetafileClip& clip = state.GetTools().clip;
        if (node.type == NODE_BITMAP) {
            // Holes are cut before the brush is mixed in, because that copies the image for its
            // mask, and both need the same clear pixels.
            CutHoles(clip.GetHoles(), node);
            if (UsesPattern(node.rasterOperation)) MixInBrush(node);
        }
        if (HasFilledGaps(node)) {
            // A solid line in the background's colour goes below the dashes. It takes the fill
            // with it.
            IMPNODE ground = node;
            ground.flags &= uint8_t(~NODE_DASH_MASK);
            ground.lineColor = node.secondColor;
            AddNode(std::move(ground), clip);
            // A second fill would cover the inner half of the solid line below.
            node.fill = 0;
        }
        textBox ? AddNode(std::move(node), clip.Within(*textBox)) : AddNode(std::move(node), clip);
    }
    void Finish() { invertedAreas.Finish(); }

private:
    void AddNode(IMPNODE&& node, const CMetafileClip& clip)
    {
        invertedAreas.Add(std::move(node), clip);
    }
    void PlaceNode(IMPNODE&& node, const CMetafileClip& clip);
    bool MakeNode(const MetafileRecord& record, IMPNODE& node);
    // Such figures have no outline and simply replace what lies below, so they can be exchanged
    // for boxes or lines of the same colour.
    bool IsPlainFill() const // of figures
    {
        const METAFILETOOLS& tools = state.GetTools();
        return tools.pen.lopnStyle == PS_NULL && tools.brush.lbStyle == BS_SOLID &&
               GetROP2(dc) == R2_COPYPEN;
    }
    bool MakeCall(uint16_t function, const MetafileRecord::Arguments& a, IMPNODE& node);
    bool MakeCompound(const MetafileRecord& record, IMPNODE& node);
    bool MakeText(const MetafileRecord& record, IMPNODE& node);
    void PlaceLetters(const RecordedText& text, NODETEXT& to);
    void AddFill(const MetafileRecord& record, size_t words);
    void AddFilledBox(const RECT& box, const LOGBRUSH& brush);
    void AddLineOrBox(const RECT& box, LOGBRUSH brush);
    void AddMiddle(const RECT& box, COLORREF color);
    void AddLine(std::span<const POINT> points, double thickness, COLORREF color);
    bool AddPlainPolygon();
    bool AddThinPolygon();
    bool MakeDib(const MetafileRecord& record, size_t words, IMPNODE& node) const;
    bool MakeBitmap(const MetafileRecord& record, size_t words, IMPNODE& node) const;
    void MixInBrush(IMPNODE& node);
    bool PlaceImage(const MetafileRecord::Arguments& a, RECT part, IMPNODE& node) const;
    void SetLook(IMPNODE& node) const;
    void MoveToFirstPixel(IMPNODE& node) const;
    void SetFill(IMPNODE& node, const LOGBRUSH& brush) const;

    // Declared before dc, which the constructor takes from it.
    CMetafileState state;
    const HDC dc;
    const bool isLeftLast, isTopLast; // where the picture is shown
    const uint32_t use;               // METAFILEUSE
    std::vector<IMPNODE>& nodes;
    std::vector<RECT> groupClip; // of the last node; none: it is no clipped group
    ThinPolygons thinPolygons;
    CInvertedAreas invertedAreas;
    FlatBoxes flatBoxes;
    struct {
        RECT box = kEmptyRect;
        LOGBRUSH brush{};
        bool isLine = false;
    } lastBox; // in a slanted picture
    // Counted over the whole metafile, not for one text.
    size_t placedLetters = 0;
    // Of the record at hand:
    std::vector<POINT> points;
    std::optional<RECT> textBox; // that clips a text
};

// What is drawn through the same clip stands in one group.
void CMetafileReader::PlaceNode(IMPNODE&& node, const CMetafileClip& clip)
{
    // Forgetting the group's clip makes the next clipped node open a new group. Otherwise it would
    // be added to the last node, which is no group now.
    if (clip.HidesNothing()) {
        groupClip.clear();
        nodes.push_back(std::move(node));
        return;
    }
    // Mirrored images have swapped sides, with which the comparison and the parts below would
    // fail.
    RECT image = node.bounds, shown;
    GeoNormalizeRect(image);
    const bool isWhole = clip.GetBoxes().size() == 1 &&
                         GeoIntersectRect(clip.GetBoxes()[0], image, shown) && shown == image;
    // The pieces of a mask that is cut would come apart from those of its image.
    if (!isWhole && !groupClip.empty() && clip.GetBoxes() == groupClip &&
        ImpTakeMask(nodes.back().children.back(), node))
        nodes.back().children.pop_back();
    std::vector<RECT> parts;
    // Twice would be as before.
    const bool isInverted = node.type == NODE_BITMAP && node.rasterOperation == SRCINVERT;
    if (isInverted) parts = clip.GetPartsFor(image);
    const std::vector<RECT>& boxes = isInverted ? parts : clip.GetBoxes();
    if (boxes.empty()) return;
    // A group opens only where the boxes differ from those of the last one, so that nodes keep
    // their order and a run with the same clip stays together.
    if (boxes != groupClip) nodes.emplace_back().clip = groupClip = boxes;
    nodes.back().children.push_back(std::move(node));
}

bool CMetafileReader::MakeNode(const MetafileRecord& record, IMPNODE& node)
{
    const uint16_t function = record.Function();
    // The high byte of a function is the count of its argument words: META_LINETO is 0x0213 and
    // has 2.
    const size_t words = function >> 8;
    const bool isBlit = function == META_DIBBITBLT || function == META_DIBSTRETCHBLT ||
                        function == META_BITBLT || function == META_STRETCHBLT;
    if (function == META_PATBLT || (isBlit && record.Words() == words)) { // without a bitmap
        AddFill(record, words);
        return false;
    }
    switch (function) {
    case META_POLYGON:
    case META_POLYLINE:
        if (!ReadFigureRecord(record, points)) return false;
        // This and AddPlainPolygon need the points as the record has them, so both come before
        // MapPoints, which changes them in place.
        if (function == META_POLYLINE) thinPolygons.NoteHairline(points);
        if (function == META_POLYGON && AddPlainPolygon()) return false;
        state.MapPoints(points);
        return MakeFigure(points, function == META_POLYGON ? NODE_POLYGON : NODE_POLYLINE, node);
    case META_POLYPOLYGON:
        return MakeCompound(record, node);
    case META_TEXTOUT:
    case META_EXTTEXTOUT:
        return MakeText(record, node);
    case META_DIBBITBLT:
        return MakeDib(record, kBlitWords, node);
    case META_DIBSTRETCHBLT:
        return MakeDib(record, kStretchWords, node);
    case META_STRETCHDIB:
        return MakeDib(record, kDibWords, node);
    case META_SETDIBTODEV:
        return MakeDib(record, kDibRowsWords, node);
    case META_BITBLT:
        return MakeBitmap(record, kBlitWords, node);
    case META_STRETCHBLT:
        return MakeBitmap(record, kStretchWords, node);
    }
    // The length is checked first, so that no arguments are taken from a record that is too short
    // for them.
    return record.Words() >= words && MakeCall(function, record.ArgumentsOf(words), node);
}

// ---- figures ----

bool CMetafileReader::MakeCall(uint16_t function, const MetafileRecord::Arguments& a, IMPNODE& node)
{
    RECT box = state.MapBox(a);
    switch (function) {
    case META_LINETO:
        points.resize(2);
        // The line starts at the position the state's device context holds, so that is read before
        // MoveToEx replaces it. Both are in logical units and mapped together afterwards.
        GetCurrentPositionEx(dc, &points[0]);
        points[1] = {a[0], a[1]};
        MoveToEx(dc, a[0], a[1], nullptr);
        state.MapPoints(points);
        return MakeFigure(points, NODE_POLYLINE, node);
    case META_ARC:
    case META_PIE:
    case META_CHORD:
        node.type = function == META_ARC ? NODE_ARC : function == META_PIE ? NODE_PIE : NODE_CHORD;
        node.points = {{a[4], a[5]}, {a[6], a[7]}};
        state.MapPoints(node.points);
        node.box = box;
        return true;
    case META_ELLIPSE:
        node.type = NODE_ELLIPSE;
        break;
    case META_ROUNDRECT:
        node.type = NODE_ROUND_RECT;
        break;
    case META_RECTANGLE: // whose last column and row lie outside
        node.type = NODE_RECT;
        --box.right;
        --box.bottom;
        // Without an outline it may be meant as a line, which AddLineOrBox decides. It adds its
        // own nodes, hence the false.
        if (!IsPlainFill()) break;
        AddLineOrBox(box, state.GetTools().brush);
        return false;
    case META_SETPIXEL:
        node = MakePixel(state.MapBox({a[0], a[1], a[0], a[1]}), JoinWords(a[2], a[3]));
        return true;
    default:
        return false;
    }
    const LOGPEN& pen = state.GetTools().pen;
    if (pen.lopnStyle == PS_INSIDEFRAME) {
        // Lines lie astride the edge of their box. With a pen of 80 units the box shrinks by 40 on
        // each side, and the outer edge of the line lies where the record has the box.
        box = GeoWidenRect(box, -state.MapSize({pen.lopnWidth.x, 0}).cx / 2);
    }
    const SIZE corner = state.MapSize({a[4], a[5]});
    // The outline then consists of curves, and box and corner size are not needed.
    if (node.type == NODE_ROUND_RECT && corner.cx != corner.cy) { // which nodes don't have
        POINTBUF outline;
        GeoRoundRectBezier(outline, box, corner.cx, corner.cy);
        node.type = NODE_CLOSED_BEZIER;
        node.points = std::move(outline.points);
        return true;
    }
    node.cornerSize = corner.cx;
    SetBox(node, box);
    return true;
}

// Paints with the brush, or changes the colours that are there.
void CMetafileReader::AddFill(const MetafileRecord& record, size_t words)
{
    const uint32_t operation = record.Long(0);
    const METAFILETOOLS& tools = state.GetTools();
    const bool isHollow = tools.brush.lbStyle == BS_NULL && UsesPattern(operation);
    if (record.Words() < words || UsesSource(operation) || isHollow) return;
    MetafileRecord::Arguments a = record.ArgumentsOf(words);
    // The test for empty sides comes afterwards, so that it sees them as this call leaves them.
    if (operation == PATCOPY) flatBoxes.Widen(a[2], a[3]);
    if (a[2] == 0 || a[3] == 0) return;
    const RECT box = state.MapBox({a[0], a[1], a[0] + a[2], a[1] + a[3]});
    if (operation == PATCOPY) return AddLineOrBox(box, tools.brush);
    // If no bit stays, the fill is opaque and can be an ordinary box. Otherwise up to two images
    // of one pixel do it: SRCAND leaves the bits that stay, then SRCINVERT flips some. DSTINVERT
    // keeps all bits and flips all, so only the second is added. They must come in this order, or
    // the flipped bits would be cut by the first.
    const PAINTING painting(operation, tools.brush.lbColor);
    if (painting.kept == 0) return AddLineOrBox(box, {BS_SOLID, painting.flipped, 0});
    if (painting.kept != kWhite) AddNode(MakePixel(box, painting.kept, SRCAND), tools.clip);
    if (painting.flipped != 0) AddNode(MakePixel(box, painting.flipped, SRCINVERT), tools.clip);
}

void CMetafileReader::AddFilledBox(const RECT& box, const LOGBRUSH& brush) // in device units
{
    IMPNODE node;
    node.type = NODE_RECT;
    SetBox(node, box);
    // Set before SetFill, which adds the winding flag to what is there.
    node.flags = kNoLine;
    SetFill(node, brush);
    // SetLook isn't called for these boxes, so the background's colour is set here.
    node.secondColor = GetBkColor(dc);
    AddNode(std::move(node), state.GetTools().clip);
}

// Many programs draw lines, and the corners between them, as boxes. Those thinner than a pixel have
// gaps when they are turned, and vanish when they are recorded, but a hairline always shows. It
// lies along the edge that comes first where the picture is shown: boxes own the pixels there. In
// slanted pictures it takes their place, but for strips of areas. Of patterns such lines have one
// colour.
void CMetafileReader::AddLineOrBox(const RECT& box, LOGBRUSH brush)
{
    constexpr int32_t kPixel = kDeviceUnits / kScreenResolution + 1;
    constexpr int64_t kLeastLength = 8; // of lines, in widths
    const auto [width, height] = GeoRectExtent(box);
    // The length is never below a pixel, so that it equals kPixel just where both sides are at
    // most that long: then the box is a corner.
    const int32_t thickness = std::min(width, height), length = std::max({width, height, kPixel});
    if (brush.lbStyle == BS_PATTERN && thickness <= kPixel) brush.lbStyle = BS_SOLID;
    // A box 20 units thick is a line from a length of 160 on.
    const bool isCorner = length == kPixel, isLine = length >= kLeastLength * thickness;
    if (use & METAFILE_SLANTED) {
        const bool isStrip = LieSideBySide(lastBox.box, box);
        // The box before was drawn as a line, but this one beside it shows that both are strips of
        // an area. It is therefore drawn again in full, or there would be a gap.
        if (isStrip && lastBox.isLine) AddFilledBox(lastBox.box, lastBox.brush);
        const bool isThin = thickness <= kMostThickness && brush.lbStyle == BS_SOLID;
        // A strip is never noted as a line, so the next one beside it doesn't have it drawn a
        // second time.
        lastBox = {box, brush, isThin && isLine && !isStrip};
        if (lastBox.isLine) return AddMiddle(box, brush.lbColor);
    }
    AddFilledBox(box, brush);
    // Broad areas show without help, and a hairline can't have a pattern.
    if ((!isCorner && !isLine) || brush.lbStyle != BS_SOLID) return;
    const POINT start{isLeftLast ? box.right : box.left, isTopLast ? box.bottom : box.top};
    // The pen covers a pixel of its own at the end, so the line stops that much earlier. A corner
    // would have no length then and gets one unit.
    const int32_t toLastPixel = std::max(length - kPixel, 1);
    POINT end = start;
    if (width > height) {
        end.x += isLeftLast ? -toLastPixel : toLastPixel;
    } else {
        end.y += isTopLast ? -toLastPixel : toLastPixel;
    }
    IMPNODE edge;
    MakeFigure(std::array{start, end}, NODE_POLYLINE, edge);
    edge.lineColor = brush.lbColor;
    AddNode(std::move(edge), state.GetTools().clip);
}

// Many programs draw lines as polygons, too, and fill them alone. False: it is another polygon.
bool CMetafileReader::AddPlainPolygon()
{
    if (!IsPlainFill()) return false;
    // The points are still in logical units here, and both ways below map them on their own.
    const std::optional<RECT> box = GetPolygonBox(points);
    if (!box) return AddThinPolygon();
    AddLineOrBox(state.MapBox({box->left, box->top, box->right, box->bottom}),
                 state.GetTools().brush);
    return true;
}

// As a line, where it is one and no dot; with the winding rule it is part of an area.
bool CMetafileReader::AddThinPolygon()
{
    constexpr int32_t kFar = 1 << 15;
    if (GetPolyFillMode(dc) == WINDING) return false;
    // Two points far apart give the scale with little loss from rounding. If 0 is mapped to 100
    // and 32768 to 65636, the scale is 2 and the shift 100.
    POINT ends[] = {{0, 0}, {kFar, kFar}};
    state.MapPoints(ends);
    const double across = (double(ends[1].x) - ends[0].x) / kFar;
    const double down = (double(ends[1].y) - ends[0].y) / kFar;
    const ThinPolygons::LINE* const line =
        thinPolygons.FindLine(points, {across, down}, kMostThickness);
    // What is no longer than it is thick would be a dot, and stays a polygon.
    if (!line || line->length <= line->thickness) return false;
    std::vector<POINT> middle;
    // The places are scaled but not shifted, so the mapped zero point is added before rounding.
    for (const ThinPolygons::PLACE& place : line->middle)
        middle.push_back({GeoRound(place.x + ends[0].x), GeoRound(place.y + ends[0].y)});
    AddLine(middle, line->thickness, state.GetTools().brush.lbColor);
    return true;
}

void CMetafileReader::AddMiddle(const RECT& box, COLORREF color)
{
    const auto [width, height] = GeoRectExtent(box);
    POINT ends[] = {{box.left, box.top}, {box.right, box.bottom}};
    if (width > height) {
        // A box from 0 to 400 across and from 0 to 20 down gives a line at 10 over its full width,
        // 20 thick.
        ends[0].y = ends[1].y = std::midpoint(box.top, box.bottom);
    } else {
        ends[0].x = ends[1].x = std::midpoint(box.left, box.right);
    }
    AddLine(ends, std::min(width, height), color);
}

void CMetafileReader::AddLine(std::span<const POINT> points, double thickness, COLORREF color)
{
    IMPNODE node;
    MakeFigure(points, NODE_POLYLINE, node);
    node.lineColor = color;
    // Only recorded pictures get the thickness. Elsewhere the node keeps the width it starts with.
    if (use & METAFILE_RECORDED) node.lineWidth = GeoRound(thickness);
    node.isLineScaled = true;
    AddNode(std::move(node), state.GetTools().clip);
}

bool CMetafileReader::MakeCompound(const MetafileRecord& record, IMPNODE& node)
{
    std::vector<int> counts;
    if (!ReadFiguresRecord(record, points, counts)) return false;
    // A single polygon may be a box or line like those of META_POLYGON, and is tried before its
    // points are mapped.
    if (counts.size() == 1 && AddPlainPolygon()) return false;
    state.MapPoints(points);
    node.type = NODE_COMPOUND;
    std::span<const POINT> rest = points;
    for (const int count : counts) {
        IMPNODE child;
        if (MakeFigure(rest.first(size_t(count)), NODE_POLYGON, child)) {
            node.children.push_back(std::move(child));
        }
        // Moves on even where a polygon had too few points to be added, or the later ones would
        // begin at the wrong place: with counts of 4, 1 and 3 the last one starts at point 5.
        rest = rest.subspan(size_t(count));
    }
    return !node.children.empty();
}

// ---- texts ----

bool CMetafileReader::MakeText(const MetafileRecord& record, IMPNODE& node)
{
    const std::optional<RecordedText> text = ReadTextRecord(record);
    if (!text) return false;
    const RECT& corners = text->box;
    const RECT box = state.MapBox({corners.left, corners.top, corners.right, corners.bottom});
    // Added before the text, so that it lies below, and even where the text turns out to be empty.
    if (text->options & ETO_OPAQUE) AddLineOrBox(box, {BS_SOLID, GetBkColor(dc), 0});
    if (text->options & ETO_CLIPPED) textBox = box;
    const LOGFONTA& font = state.GetFont();
    // Needed until the end of the method: both the metrics and the way that Write moves the
    // position depend on the font.
    const SelectedFont selected(dc, font);
    const int align = GetTextAlign(dc);
    node.origin = text->place;
    if (align & TA_UPDATECP) {
        // With TA_UPDATECP the record's own place doesn't count. The position must be read before
        // Write moves it on for the next text.
        GetCurrentPositionEx(dc, &node.origin);
        text->Write(dc); // shows nothing here, but moves the position on
    }
    state.MapPoints({&node.origin, 1});
    node.type = NODE_TEXT;
    node.text.characters.assign(text->letters.begin(), std::ranges::find(text->letters, '\0'));
    // Comes after the position has moved, which an empty text may need as well.
    if (node.text.characters.empty()) return false;
    // Players break no lines: they show their ends like other letters that no font has.
    constexpr char kNoLetter = 127;
    // Without the cast, letters from 128 on are negative where char is signed, and would count as
    // signs.
    const auto isSign = [](char letter) { return uint8_t(letter) < ' '; };
    std::ranges::replace_if(node.text.characters, isSign, kNoLetter);

    TEXTMETRICA metrics{};
    FontCheckMeasured(GetTextMetricsA(dc, &metrics) != 0);
    // A negative height is that of the letters already. Otherwise the space above them is taken
    // off the cell: 16 with an internal leading of 3 gives 13, as a height of -13 does.
    const int32_t height =
        font.lfHeight < 0 ? -font.lfHeight : metrics.tmHeight - metrics.tmInternalLeading;
    constexpr int kFullTurn = 3600;
    // Between 0 and 3599 for turns in either direction: -900 becomes 2700.
    const int turn = (font.lfEscapement % kFullTurn + kFullTurn) % kFullTurn;
    const int across = align & TA_CENTER;
    node.text.alignment = across == TA_CENTER ? 1 : across == TA_RIGHT ? 2 : 0;
    // TA_BASELINE contains the bit of TA_BOTTOM, so both align from the bottom here. The descent
    // then makes up the difference.
    if (align & TA_BOTTOM) node.text.alignment |= 8;
    // Nodes have their baseline a letter's height below their place, or their cell there where they
    // are aligned and turned, or from the bottom. A baseline becomes the lower edge of the cell.
    const bool isByLetters = node.text.alignment == 0 || (turn == 0 && !(align & TA_BOTTOM));
    // With an ascent of 14 and letters 13 high, a text placed by its top moves down by 1.
    const int32_t lower = (align & TA_BASELINE) == TA_BASELINE ? metrics.tmDescent
                          : isByLetters                        ? metrics.tmAscent - height
                                                               : 0;
    // The distance gets the sign of lower again, whatever sign the mapped size has.
    const double down = std::copysign(state.MapSize({0, lower}).cy, lower);
    const double angle = turn * std::numbers::pi / (kFullTurn / 2);
    // Down means across the text, not down the page: without a turn only y changes, and at a
    // quarter turn only x.
    node.origin.x += GeoRound(down * std::sin(angle));
    node.origin.y += GeoRound(down * std::cos(angle));
    node.text.height = state.MapSize({0, height}).cy;
    node.text.letterWidth = state.MapSize({font.lfWidth, 0}).cx;
    node.text.font = state.GetTools().font;
    if (GetBkMode(dc) != TRANSPARENT) node.text.ground = GetBkColor(dc);
    PlaceLetters(*text, node.text);
    node.rotation = uint16_t(turn);
    if (font.lfWeight > FW_NORMAL) node.flags |= NODE_BOLD;
    if (font.lfItalic) node.flags |= NODE_ITALIC;
    if (font.lfStrikeOut) node.flags |= NODE_STRIKEOUT;
    if (font.lfUnderline) node.flags |= NODE_UNDERLINE;
    return true;
}

// Each letter may become a text of its own. Where there would be too many, lines stay whole.
void CMetafileReader::PlaceLetters(const RecordedText& text, NODETEXT& to)
{
    constexpr size_t kMostLetters = 100'000;
    const int32_t space = state.MapWidth(GetTextCharacterExtra(dc));
    // The letters then stand at the widths of their font and need no places.
    if (text.advances.empty() && space == 0) return;
    // Texts count even if they stay whole. After one of 60,000 letters a second of 50,000 goes
    // over the limit, and so do those with such places that follow.
    placedLetters += text.letters.size();
    if (placedLetters > kMostLetters) return;
    to.letterSpace = space;
    for (const int32_t advance : text.advances)
        to.advances.push_back(state.MapWidth(advance));
}

// ---- images ----

// Swapped sides stay swapped: they mirror the image.
bool CMetafileReader::PlaceImage(const MetafileRecord::Arguments& a, RECT part, IMPNODE& node) const
{
    // Mapped as corners, since their order tells whether the image is mirrored.
    POINT corners[] = {{a[0], a[1]}, {a[0] + a[2], a[1] + a[3]}};
    state.MapPoints(corners);
    RECT place{corners[0].x, corners[0].y, corners[1].x, corners[1].y};
    if (!CutToImage(node.image.width, part.left, part.right, place.left, place.right) ||
        !CutToImage(node.image.height, part.top, part.bottom, place.top, place.bottom))
        return false;
    node.type = NODE_BITMAP;
    node.origin = {place.left, place.top};
    node.bounds = place;
    // The box includes its last column and row, while bounds end before theirs: a part from 0 to
    // 32 becomes 0 to 31.
    node.box = {part.left, part.top, part.right - 1, part.bottom - 1};
    return true;
}

bool CMetafileReader::MakeDib(const MetafileRecord& record, size_t words, IMPNODE& node) const
{
    constexpr size_t kHeight = 4; // its word in the header
    node.image = RasterFromPackedDib(record.From(words));
    if (!node.image) return false;
    const MetafileRecord::Arguments a = record.ArgumentsOf(words);
    RECT part = GetImagePart(a, words);
    const bool isBlit = words == kBlitWords || words == kStretchWords;
    const bool isTopDown = int32_t(record.Long(words + kHeight)) < 0;
    // In an image 100 high, rows 10 to 30 from the bottom are those from 70 to 90. The subtraction
    // reverses their order, so they are swapped back, or the image would be upside down.
    if (!isBlit && !isTopDown) { // rows count from the bottom
        part.top = node.image.height - part.top;
        part.bottom = node.image.height - part.bottom;
        std::swap(part.top, part.bottom);
    }
    // META_SETDIBTODEV has no operation in its record, and the node keeps the one it starts with.
    if (words != kDibRowsWords) node.rasterOperation = record.Long(0);
    return PlaceImage(a, part, node);
}

bool CMetafileReader::MakeBitmap(const MetafileRecord& record, size_t words, IMPNODE& node) const
{
    // The head of the bitmap follows the arguments, and its bits follow the head.
    node.image = state.ReadBitmap(record, words, words + kBitmapHeadWords);
    if (!node.image) return false;
    node.rasterOperation = record.Long(0);
    const MetafileRecord::Arguments a = record.ArgumentsOf(words);
    return PlaceImage(a, GetImagePart(a, words), node);
}

// Symbols have no brush for their images. Two of them do what one does with it.
void CMetafileReader::MixInBrush(IMPNODE& node)
{
    // Copied before the colours change, so that it has the same place, size and clear pixels.
    IMPNODE mask = node;
    // The second argument goes in as the image's colour and comes out as what flips. The first is
    // only written.
    const auto mix = [&](COLORVALUE& kept, COLORVALUE& flipped) {
        const PAINTING painting(node.rasterOperation, state.GetTools().brush.lbColor,
                                ColorToColorRef(flipped));
        kept = ImpToColor(painting.kept);
        flipped = ImpToColor(painting.flipped);
    };
    // With a palette the pixels can stay, as only the colours they refer to change. Without one,
    // each pixel is mixed.
    for (size_t i = 0; i < node.image.palette.size(); ++i)
        mix(mask.image.palette[i], node.image.palette[i]);
    if (node.image.palette.empty()) {
        for (POINT at{0, 0}; at.y < node.image.height; ++at.y) {
            for (at.x = 0; at.x < node.image.width; ++at.x) {
                COLORVALUE kept, flipped = RasterGetPixel(node.image, at);
                mix(kept, flipped);
                RasterSetPixel(mask.image, at, kept);
                RasterSetPixel(node.image, at, flipped);
            }
        }
    }
    mask.rasterOperation = SRCAND;
    node.rasterOperation = SRCINVERT;
    // The mask goes first. The caller adds the node itself afterwards, and the two together give
    // (below & kept) ^ flipped.
    AddNode(std::move(mask), state.GetTools().clip);
}

// ---- colours and lines ----

void CMetafileReader::SetFill(IMPNODE& node, const LOGBRUSH& brush) const
{
    node.fillColor = brush.lbColor;
    if (brush.lbStyle == BS_SOLID) node.fill = NODEFILL_COLOR;
    // The kind of hatching goes into the low bits. A brush of style BS_NULL matches none of these
    // cases and leaves the figure without a fill.
    if (brush.lbStyle == BS_HATCHED) node.fill = uint8_t(NODEFILL_HATCH | brush.lbHatch);
    if (brush.lbStyle == BS_PATTERN) {
        node.fill = NODEFILL_PATTERN;
        // The pattern takes the place of the node's image, which closed figures don't use
        // otherwise.
        node.image = state.GetPattern(brush);
    }
    node.hasGaps = GetBkMode(dc) == TRANSPARENT;
    if (GetPolyFillMode(dc) == WINDING) node.flags |= NODE_WINDING;
}

void CMetafileReader::SetLook(IMPNODE& node) const
{
    constexpr uint8_t kMiteredJoin = 0x20;
    const LOGPEN& pen = state.GetTools().pen;
    const bool isStroked = ImpIsStrokedType(node.type);
    if (ImpIsClosedType(node.type)) SetFill(node, state.GetTools().brush);
    if (isStroked && (node.flags & NODE_DASH_MASK) != kNoLine) {
        const int32_t width = state.MapSize({pen.lopnWidth.x, 0}).cx;
        // The width in pixels is width * kScreenResolution / kDeviceUnits. More than 1.5 rounds to
        // two.
        const bool isWide =
            2 * int64_t{kScreenResolution} * width > 3 * kDeviceUnits; // two pixels at least
        // Players draw dashes by hairlines, and wide pens solid.
        const bool hasDashes = pen.lopnStyle >= PS_DASH && pen.lopnStyle <= PS_DASHDOTDOT;
        const bool isSolid = pen.lopnStyle == PS_INSIDEFRAME || (hasDashes && isWide);
        if (!isSolid) node.flags |= uint8_t(pen.lopnStyle);
        if (!hasDashes || isWide) node.lineWidth = width;
        node.isLineScaled = true;
        if (node.type == NODE_RECT && node.lineWidth != 0) node.strokeStyle = kMiteredJoin;
    }
    // Other drawing modes are worked out below for one colour, which a pattern doesn't have.
    if (node.fill == NODEFILL_PATTERN && GetROP2(dc) != R2_COPYPEN) node.fill = NODEFILL_COLOR;
    if (GetBkMode(dc) != TRANSPARENT) node.flags |= NODE_OPAQUE;
    node.secondColor = GetBkColor(dc);
    node.lineColor = isStroked ? pen.lopnColor : GetTextColor(dc);
    if (!isStroked) return;
    for (COLORREF* const color : {&node.fillColor, &node.lineColor}) {
        const PAINTING painting(TernaryOfRop2(GetROP2(dc)), *color);
        // Only modes that ignore what lies below can be put into a colour: R2_BLACK gives black
        // and R2_NOTCOPYPEN the inverse. Under the others the colour stays as it is.
        if (painting.kept == 0) *color = painting.flipped;
    }
    // By this invertedAreas knows the areas that programs invert and invert back.
    if (GetROP2(dc) == R2_XORPEN) node.rasterOperation = SRCINVERT;
}

// A pen covers the unit behind each point, as a box does that lies there. Where the picture is
// mirrored or turned, that unit comes first.
void CMetafileReader::MoveToFirstPixel(IMPNODE& node) const
{
    if (state.GetTools().pen.lopnStyle == PS_NULL) return;
    // The size of one logical unit in device units, by which the origin moves. Lines and figures
    // with absolute points both follow their origin.
    const SIZE unit = state.MapSize({1, 1});
    if (isLeftLast) node.origin.x += unit.cx;
    if (isTopLast) node.origin.y += unit.cy;
}

} // namespace

bool ImpReadMetafile(HMETAFILE metafile, SIZE extents, SIZE units, std::vector<LOGFONTA>& fonts,
                     std::vector<IMPNODE>& nodes, uint32_t use)
{
    // The first call only asks for the size, and the second fills the bytes.
    std::vector<uint8_t> bytes(GetMetaFileBitsEx(metafile, 0, nullptr));
    GetMetaFileBitsEx(metafile, uint32_t(bytes.size()), bytes.data());
    const std::optional<METAHEADER> header = ReadMetafileHeader(bytes);
    if (!header) return false;
    std::span<const uint8_t> rest = std::span(bytes).subspan(sizeof *header);
    // Made before the loop, since Take shortens rest with each record and the reader needs them
    // all from the start.
    CMetafileReader reader(rest, extents, units, header->mtNoObjects, fonts, nodes, use);
    // Where a record is damaged, players stop too.
    while (const std::optional<MetafileRecord> record = MetafileRecord::Take(rest)) {
        if (record->Function() == META_EOF) break;
        reader.Read(*record);
    }
    // Also after a damaged record, so that the areas read until then still get placed.
    reader.Finish();
    return true;
}
