// Paints with tiles: the shapes become a clip, in which the background and all tiles are drawn.
#include "engine/device/device_clipper.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/measuring_context.h"
#include "engine/render_context.h"
#include "engine/styles/fill_area.h"
#include "engine/styles/none_styles.h"
#include "engine/styles/shape_clip.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/symbols/silent_drawing.h"
#include "model/tiles/tile_cache.h"
#include "model/tiles/tile_grid.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>

namespace
{

// Fills inside tiles are painted once for each cell: what they draw counts with the outermost
// fill. A file of a few bytes could ask for more than anybody can wait for.
constexpr double kMostCells = 50'000'000; // within a minute
constexpr double kInnerFill = 100;        // takes as long as so many cells
thread_local double drawnCells = 0;
constexpr int32_t kHairlineReach = 2; // beyond the bounds of a tile that is shown small
// Each tile around takes 4 KB of the stack, of which threads may have 1 MB.
constexpr int kMostAround = 100;
thread_local int tilesAround = 0;

// How long a symbol in a tile takes, in cells that aren't drawn: as it was measured on printers.
// Gradients and the like weigh less than elsewhere, for they have little to fill.
double WeighInTile(const CSymbol& symbol)
{
    constexpr double kOfCost = 0.15, kOfWeight = 0.05, kSeldomSeen = 25;
    const double weight = symbol.GetDrawWeight();
    switch (symbol.GetType()) {
    case SYMTYPE_GROUP: {
        double sum = 0;
        for (const CSymbol& member : static_cast<const CGroupSymbol&>(symbol).children)
            sum += WeighInTile(member);
        return sum;
    }
    case SYMTYPE_SHAPE:
        return kOfCost * symbol.GetDrawCost() + kOfWeight * weight;
    case SYMTYPE_TEXT:
        return weight; // its letters
    default:
        return kSeldomSeen + weight;
    }
}

// Level and upright lines count as a little wide.
RECT GetCell(RECT cell)
{
    constexpr int32_t kLeastSize = 352;
    if (cell.right == cell.left) cell.right = GeoSaturate(int64_t{cell.left} + kLeastSize);
    if (cell.bottom == cell.top) cell.bottom = GeoSaturate(int64_t{cell.top} + kLeastSize);
    return cell;
}

struct ZOOM { // pixels to the unit
    explicit ZOOM(const LINEARMATRIX& toDevice)
        : x(std::hypot(toDevice.a, toDevice.b)), y(std::hypot(toDevice.c, toDevice.d))
    {
    }

    double x, y;
};

void TurnBounds(RECT& box, POINT centre, double radians)
{
    AFFINEMATRIX turn;
    XformRotateAbout(turn, GeoToDouble(centre), radians);
    XformTransformRect(turn, box);
}

// Finds the places of the tiles in an area.
class CTilePlacer
{
public:
    using DrawTile = FunctionRef<bool(const AFFINEMATRIX& place, bool isMirrored)>;

    CTilePlacer(const TILESETTINGS& settings, const RECT& tile, const RECT& area,
                const LINEARMATRIX& toDevice)
        : settings(settings), angle(SymTenthsToRadians(settings.placing.angle)),
          middle(GeoRectCentre(area)), covered(TurnBack(area)), zoom(FindZoom(toDevice)),
          single(FindTileSize(tile)), cell(FindCellSize()),
          stretches{FindStretch(tile, false), FindStretch(tile, true)}, reach(FindReach(tile))
    {
    }

    bool HasCells() const { return cell.cx > 0 && cell.cy > 0; }
    SIZE GetCellSize() const { return cell; }
    const ZOOM& GetZoom() const { return zoom; }

    CTileGrid FindCells(const RECT& visible) const
    {
        return {settings, covered, GeoWidenRect(TurnBack(visible), reach), cell};
    }

    bool DrawSingle(DrawTile draw) const
    {
        const POINT centre = GeoRectCentre(covered);
        const SIZE extent = GeoRectExtent(covered);
        const auto shift = [](int32_t from, int64_t size, int32_t percent) {
            return GeoSaturate(from + size * percent / 100);
        };
        const POINT place{shift(centre.x, extent.cx, settings.placing.offsetX),
                          shift(centre.y, extent.cy, settings.placing.offsetY)};
        const bool isMirrored = settings.flip != TILEFLIP_NONE;
        return draw(FindPlace(place, isMirrored, place), isMirrored);
    }

    bool DrawGrid(const CTileGrid& grid, DrawTile draw) const
    {
        const POINT pivot = GeoRectCentre(covered);
        return grid.ForEachCell([&](POINT corner, bool isMirrored) {
            const POINT centre{GeoSaturate(int64_t{corner.x} + cell.cx / 2),
                               GeoSaturate(int64_t{corner.y} + cell.cy / 2)};
            return draw(FindPlace(centre, isMirrored, pivot), isMirrored);
        });
    }

    AFFINEMATRIX FindPlace(POINT centre, bool isMirrored, POINT pivot) const // of the pattern
    {
        AFFINEMATRIX placed = stretches[isMirrored];
        placed.tx += centre.x;
        placed.ty += centre.y;
        if (angle != 0 && !settings.rotatesEach)
            XformRotateAbout(placed, GeoToDouble(pivot), angle);
        return placed;
    }

private:
    // The cells of a pattern that turns as a whole lie upright in an area that is turned.
    RECT TurnBack(RECT box) const
    {
        if (!settings.rotatesEach) TurnBounds(box, middle, -angle);
        return box;
    }

    ZOOM FindZoom(const LINEARMATRIX& toDevice) const // along the rows and columns
    {
        LINEARMATRIX turn;
        if (!settings.rotatesEach) XformLinearRotate(turn, angle);
        return ZOOM(XformLinearMultiply(turn, toDevice));
    }

    SIZE FindTileSize(const RECT& tile) const
    {
        RECT box = GetCell(tile);
        if (GeoRectIsEmpty(box)) return {0, 0};
        if (settings.rotatesEach) TurnBounds(box, GeoRectCentre(box), angle);
        AFFINEMATRIX scale;
        XformScaleAbout(scale, GeoToDouble(GeoRectCentre(box)), settings.placing.scaleX * 0.01,
                        settings.placing.scaleY * 0.01);
        XformTransformRect(scale, box);
        return GeoRectExtent(box);
    }

    // Corners are rounded to pixels: finer tiles would show nothing in turned shapes, change their
    // colour, or fall into beats. So they are painted larger, all at the same distance. It ends in
    // a part of a pixel whose multiples spread most evenly: what falls between the pixels in one
    // tile shows in the next ones.
    SIZE FindCellSize() const
    {
        constexpr double kFinest = 3.38; // pixels from tile to tile
        const auto enlarge = [](int32_t size, int32_t gap, double zoom) {
            const int64_t pitch = std::max<int64_t>(size + int64_t{size} * gap / 100, 1);
            const double pixels = double(pitch) * zoom;
            return pixels < kFinest ? GeoRound(size * (kFinest / pixels)) : size;
        };
        if (settings.layout == TILE_SINGLE) return single;
        return {enlarge(single.cx, settings.placing.gapX, zoom.x),
                enlarge(single.cy, settings.placing.gapY, zoom.y)};
    }

    // Larger tiles grow about their middle, which files may have put beside the origin.
    AFFINEMATRIX FindStretch(const RECT& tile, bool isMirrored) const
    {
        const auto mirror = [&](uint16_t bit) {
            return isMirrored && settings.mirror & bit ? -0.01 : 0.01;
        };
        AFFINEMATRIX stretch(settings.placing.scaleX * mirror(TILE_MIRROR_X), 0, 0,
                             settings.placing.scaleY * mirror(TILE_MIRROR_Y), 0, 0);
        if (settings.rotatesEach) XformRotateAbout(stretch, {}, angle);
        DPOINT centre = GeoToDouble(GeoRectCentre(tile));
        XformTransformDPoints(stretch, {&centre, 1});
        XformScaleAbout(stretch, centre, double(cell.cx) / single.cx, double(cell.cy) / single.cy);
        return stretch;
    }

    // How far tiles reach beyond their cells, in whose middle their origin lies.
    int32_t FindReach(const RECT& tile) const
    {
        int64_t reached = 0;
        for (const AFFINEMATRIX& stretch : stretches) {
            RECT box = tile;
            XformTransformRect(stretch, box);
            reached = std::max({reached, box.right - int64_t{cell.cx / 2},
                                box.bottom - int64_t{cell.cy / 2}, -int64_t{cell.cx / 2} - box.left,
                                -int64_t{cell.cy / 2} - box.top});
        }
        return GeoSaturate(reached);
    }

    const TILESETTINGS& settings;
    const double angle;
    const POINT middle; // of the area
    const RECT covered; // by cells
    const ZOOM zoom;
    const SIZE single, cell;
    const AFFINEMATRIX stretches[2]; // of a tile in its cell, and of one that is mirrored
    const int32_t reach;
};

// Whether an image of the tile pays, or two. Each takes two drawings. All of the area counts, and
// not only what shows: a part that is painted again has to look as it did before.
bool TakesLong(const CGroupSymbol& tile, const CTileGrid& grid, double pixels, uint16_t flip)
{
    constexpr double kLeastCost = 50, kFewestTiles = 4, kSquaredPixelsPerCost = 1e7;
    const double images = flip == TILEFLIP_CHECKER || flip == TILEFLIP_ALTERNATE ? 2 : 1;
    const double tiles = grid.GetAreaCount(), cost = tile.GetDrawCost();
    // The larger a tile is, the longer its image takes, and the fewer places show it at once.
    const bool isSmall = pixels * pixels <= kSquaredPixelsPerCost * cost;
    return isSmall && tiles > kFewestTiles * images && cost * tiles >= kLeastCost * images;
}

// Draws the tiles of an area, whose space is that of the context's model now.
class CTilePainter
{
public:
    // `pixels` are those of the device that can show something.
    CTilePainter(CRenderContext& context, const TILESETTINGS& settings, CGroupSymbol& tile,
                 const RECT& bounds, std::optional<TILEREACH>& reach, const RECT& area,
                 const PIXELBOX& pixels)
        : context(context), settings(settings), tile(tile), bounds(bounds), reach(reach),
          pixels(pixels), placer(settings, bounds, area, context.GetModelToDevice()),
          overhang(FindOverhang()), tileWeight(WeighInTile(tile) + WeighPixels())
    {
    }

    bool Paint()
    {
        if (!placer.HasCells()) return true;
        const CTileGrid grid = FindCells(pixels);
        const bool isSingle = settings.layout == TILE_SINGLE;
        drawnCells = tilesAround > 0 ? drawnCells + kInnerFill : 0;
        drawnCells += isSingle ? 1 : grid.GetCellCount();
        if (drawnCells > kMostCells || tilesAround > kMostAround) return true;
        const ValueGuard inside(tilesAround, tilesAround + 1);
        const auto drawTile = [&](const AFFINEMATRIX& place, bool) { return DrawTile(place); };
        if (isSingle) return placer.DrawSingle(drawTile);
        return grid.GetCellCount() == 0 || CopyTiles(grid) || placer.DrawGrid(grid, drawTile);
    }

private:
    CTileGrid FindCells(const PIXELBOX& shown) const
    {
        if (context.HasMeshes()) return placer.FindCells(kInfiniteRect); // no way leads back
        RECT visible = GeoWidenRect(GeoBoundsOf(shown), kHairlineReach + overhang);
        CoordMapDeviceToModelRect(context, visible);
        return placer.FindCells(visible);
    }

    // How many pixels a tile reaches out of its stretched bounds: pens keep their width where tiles
    // are shown small.
    int32_t FindOverhang() const
    {
        constexpr int32_t kRounding = 2;    // of bounds, before or after they are stretched
        constexpr double kMostPixels = 1e6; // farther than any device reaches
        AFFINEMATRIX toPage =
            XformMultiply(placer.FindPlace({0, 0}, false, {0, 0}), context.GetStackComposite());
        toPage.tx = toPage.ty = 0;
        if (!placer.HasCells() || context.HasMeshes()) return 0;
        if (!reach || !(reach->stretch == toPage)) reach = {toPage, MeasureReach(toPage)};
        if (reach->beyond <= kRounding) return 0;
        const ZOOM ofPage(context.GetPageToDevice());
        const double pixels = std::ceil(double(reach->beyond) * std::max(ofPage.x, ofPage.y));
        return GeoTruncate(std::min(pixels, kMostPixels));
    }

    int64_t MeasureReach(const AFFINEMATRIX& toPage) const
    {
        RECT stretched = bounds, drawn = kEmptyRect;
        XformTransformRect(toPage, stretched);
        GreMeasure([&](CRenderContext& measuring) {
            const TransformLevel level(measuring, toPage);
            tile.ComputeBounds(measuring, drawn, 0);
        });
        if (GeoRectIsEmpty(drawn)) return 0;
        return std::max({int64_t{stretched.left} - drawn.left, int64_t{stretched.top} - drawn.top,
                         int64_t{drawn.right} - stretched.right,
                         int64_t{drawn.bottom} - stretched.bottom});
    }

    double CountPixels() const // of a tile
    {
        const SIZE cell = placer.GetCellSize();
        const ZOOM& zoom = placer.GetZoom();
        const double around = 2.0 * overhang;
        return (cell.cx * zoom.x + around) * (cell.cy * zoom.y + around);
    }

    // Matters where many tiles lie on top of each other. Metafiles paint none.
    double WeighPixels() const
    {
        constexpr double kPixelsOfCell = 500; // take as long as one
        if (context.GetDevice()->info.kind == DEVKIND_METAFILE) return 0;
        const SIZE shown = GeoCountPixels(pixels);
        return std::min(CountPixels(), double(shown.cx) * shown.cy) / kPixelsOfCell;
    }

    // Of a grid that lies slanted on the device, or in a thin or hollow shape, few cells may show.
    bool IsSeen(const AFFINEMATRIX& place) const
    {
        if (context.HasMeshes()) return true;
        RECT box = bounds;
        XformTransformRect(XformMultiply(place, context.GetModelToDevice()), box);
        box = GeoWidenRect(box, kHairlineReach + overhang);
        const PIXELBOX reached = GeoPixelsUnder(box);
        CDeviceClipper* const clipper = context.GetClipper();
        return GeoRectsTouch(reached, pixels) && (!clipper || clipper->ShowsAny(reached));
    }

    bool DrawTile(const AFFINEMATRIX& place)
    {
        if (!IsSeen(place)) return true;
        if ((drawnCells += tileWeight) > kMostCells) return true;
        const TransformLevel level(context, place);
        return tile.Draw(context, 0);
    }

    // False where images don't pay, or can't be made.
    bool CopyTiles(const CTileGrid& grid)
    {
        if (!TakesLong(tile, grid, CountPixels(), settings.flip) || !CTileCache::Serves(context)) {
            return false;
        }
        CTileCache cache(context, tile, bounds, overhang, pixels);
        const auto copyTile = [&](const AFFINEMATRIX& place, bool isMirrored) {
            return cache.DrawTile(place, isMirrored);
        };
        return cache.Paint(
            [&](const PIXELBOX& block) { return placer.DrawGrid(FindCells(block), copyTile); });
    }

    CRenderContext& context;
    const TILESETTINGS& settings;
    CGroupSymbol& tile;
    const RECT bounds;
    std::optional<TILEREACH>& reach;
    const PIXELBOX pixels;
    const CTilePlacer placer;
    const int32_t overhang;
    const double tileWeight;
};

} // namespace

// A tile that has its colours already needn't be measured again.
void CTiledFill::RecolorTile()
{
    const CSolidFill fill(fillColor);
    const CSolidLine line(0, lineColor);
    const auto passesOn = [&](uint32_t mask, uint32_t group, const auto* style,
                              const auto& wanted) {
        const uint32_t word = tile->GetStyleMask();
        return SymMergeStyleMask(word, mask, group) == word && style && style->IsEqual(wanted);
    };
    if (recolor & TILE_RECOLOR_FILL &&
        !passesOn(STYLEMASK_PASSES_FILL_COLOR, STYLEMASK_FILL, tile->GetFillStyle(), fill)) {
        tile->SetFillStyle(&fill, STYLEMASK_PASSES_FILL_COLOR);
        reach = {};
    }
    if (recolor & TILE_RECOLOR_LINE &&
        !passesOn(STYLEMASK_PASSES_LINE_COLOR, STYLEMASK_LINE, tile->GetLineStyle(), line)) {
        tile->RecolorTileLine(line);
        tileBounds = {};
        reach = {};
    }
}

const RECT& CTiledFill::GetTileBounds()
{
    if (!tileBounds) tileBounds = tile->FindTileBounds();
    return *tileBounds;
}

bool CTiledFill::FillShapes(CRenderContext& context, const SHAPELIST& shapes,
                            const SHAPELIST& covered)
{
    if (!(context.outputFlags & OUTPUT_ON)) return true;
    const FILLAREA area = StyleFindFillArea(context, shapes, isInModelSpace);
    RECT box = kEmptyRect;
    ShapeListGetBounds(shapes, box);

    const SilentDrawing silent;
    CNoFill none(rule);
    const StyleGuard noLine(context.line, GreNoLine);
    const StyleGuard noLineEnd(context.lineEnd, GreNoLineEnd);
    const StyleGuard noEffect(context.effect, GreNoEffect);
    const StyleGuard<CFillStyle> noFill(context.fill, &none);
    const ValueGuard onDevice(context.outputFlags, context.outputFlags | OUTPUT_DEVICE_SPACE);
    const ShapeClip clip(context, covered);
    const auto paintBackground = [&] {
        CSolidFill paper(backColor);
        const StyleGuard<CFillStyle> filled(context.fill, &paper);
        context.DrawRect(box);
    };
    if (hasBackground && !context.DrawsFrontFirst()) paintBackground();
    bool isWhole = true;
    if (tile) {
        std::optional<ExchangedStack> page;
        if (area.isOnPage) page.emplace(context);
        const ValueGuard inModel(context.outputFlags, context.outputFlags & ~OUTPUT_DEVICE_SPACE);
        PIXELBOX pixels;
        if (GeoIntersectRect(GeoPixelsUnder(box), context.GetVisiblePixels(), pixels)) {
            RecolorTile();
            isWhole = CTilePainter(context, *this, *tile, GetTileBounds(), reach, area.box, pixels)
                          .Paint();
        }
    }
    if (hasBackground && context.DrawsFrontFirst()) paintBackground();
    return isWhole;
}

// The swatch shows about two by two tiles, or the single one.
void CTiledFill::FillRect(CRenderContext& context, RECT& box, CLineStyle* line)
{
    constexpr double kMostOblong = 5, kLeastZoom = 0.1;
    const RECT bounds = tile ? GetCell(GetTileBounds()) : kEmptyRect;
    if (GeoRectIsEmpty(bounds)) return CFillStyle::FillRect(context, box, line);
    const SIZE cell = GeoRectExtent(bounds);
    RECT size{0, 0, GeoSaturate(int64_t{cell.cx} * placing.scaleX / 100),
              GeoSaturate(int64_t{cell.cy} * placing.scaleY / 100)};
    CoordMapModelToDeviceVectorRect(context, size);
    double width = std::max(std::abs(double(size.right) - size.left), 1.0);
    double height = std::max(std::abs(double(size.bottom) - size.top), 1.0);
    const SIZE room = GeoRectExtent(box);
    double zoom;
    if (layout == TILE_SINGLE) {
        zoom = std::min(room.cx / width, room.cy / height);
    } else {
        width = std::min(width, kMostOblong * height);
        height = std::min(height, kMostOblong * width);
        zoom = std::min(room.cx / width, room.cy / height);
        if (zoom / 2 >= kLeastZoom) zoom /= 2;
    }
    FillZoomedRect(context, box, line, zoom);
}
