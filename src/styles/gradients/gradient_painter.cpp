// Gradients paint in whole bands where the device clips them to the shapes, on screens as an image.
// Where it can't, they scan the shapes themselves, or are composed in memory. Metafiles get bands
// that are cut to the shapes.
#include "styles/gradients/gradient_painter.h"

#include "colour/engine_settings.h"
#include "engine/dc_render_context.h"
#include "engine/device/coordinate_clamp.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "engine/styles/shape_clip.h"
#include "geometry/points/covered_outline.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/polygon_list.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "styles/gradients/conical_gradient.h"
#include "styles/gradients/gradient_definition.h"
#include "styles/gradients/linear_gradient.h"
#include "styles/gradients/radial_gradient.h"
#include "styles/gradients/rectangular_gradient.h"

#include <algorithm>
#include <array>
#include <optional>

namespace
{

// Metafiles have a setting of their own.
int32_t ChooseBandWidth(const GRADIENTDEF& definition, const DEVICEINFO& info)
{
    constexpr int32_t kUsual = 4;
    uint8_t width = 0;
    if (info.caps & DEVCAPS_METAFILE) {
        if (GreSettings.wmfAutomaticGradient) return kUsual;
        width = uint8_t(GreSettings.wmfGradientSteps);
    }
    if (width == 0) width = definition.resolution;
    return width ? width : kUsual;
}

// Small shapes would show their start colour only, which may be that of the paper.
int32_t CountFewestBands(const GRADIENTDEF& definition, const DEVICEINFO& info)
{
    constexpr int32_t kWithMiddle = 3;
    const bool isWidthOurs = info.caps & DEVCAPS_METAFILE ? GreSettings.wmfAutomaticGradient
                                                          : definition.resolution == 0;
    return isWidthOurs ? kWithMiddle : 1;
}

// How far the drawing is turned on the device, 0 to 3599.
ANGLE10 FindTurn(const AFFINEMATRIX& toDevice)
{
    ANGLE10 turn = 0;
    const uint32_t kind = XformClassifyMirror(toDevice, turn);
    const bool isHalfTurn = kind == XFORMEX_MIRROR && toDevice.a < 0 && toDevice.d < 0;
    return isHalfTurn ? 1800 : GeoAngleAdd(turn, 0);
}

// A linear gradient along an axis is nothing but rectangles, which need no clip.
bool IsLinearAlongAxis(const GRADIENTDEF& definition, const GRADIENTAREA& area)
{
    return definition.type == GRADIENT_LINEAR && (definition.angle + area.turn) % 900 == 0;
}

// Of displays with few colours, images are dithered.
bool TakesImages(const CRenderContext& context, const DEVICEINFO& info)
{
    return (info.kind == DEVKIND_DISPLAY || context.kind == RC_RASTER) &&
           info.caps & DEVCAPS_BITBLT && int64_t(info.bitsPixel) * info.planes > 8 &&
           context.rop2 == R2_COPYPEN && !context.GetClipper();
}

// Of any angle, and wherever its centre is.
bool IsSurelyAnImage(const GRADIENTDEF& definition, const GRADIENTAREA& area)
{
    RECT reached = area.bounds;
    GeoBoundsAddPoints(reached, std::array{GradientDefGetCentre(definition, area.bounds)});
    const auto& [left, top, right, bottom] = reached;
    const int32_t length = GeoPointDistance({left, top}, {right, bottom});
    const int64_t around = 2 * int64_t{std::max(area.ToRows(length), area.ToColumns(length))} + 4;
    return area.takesImages && definition.type != GRADIENT_RECTANGULAR &&
           area.IsWithinReach({GeoSaturate(left - around), GeoSaturate(top - around),
                               GeoSaturate(right + around), GeoSaturate(bottom + around)});
}

// Along slanted edges the rectangles differ from what a solid fill covers, by a pixel here and
// there.
bool HasSlantedEdges(POLYVIEW polygons)
{
    return std::ranges::any_of(
        polygons, [](const POINTLIST& polygon) { return GeoHasSlantedEdge(polygon.points); });
}

// Whether shapes that can't clip are composed. Rings and rectangles can also be painted row by row;
// rectangles are where the drawing is bent or mirrored.
bool IsComposed(const GRADIENTDEF& definition, const CRenderContext& context)
{
    const AFFINEMATRIX& innermost = context.GetTopTransform();
    switch (definition.type) {
    case GRADIENT_LINEAR:
    case GRADIENT_CONICAL:
        return true;
    case GRADIENT_RECTANGULAR:
        return !context.HasMeshes() && innermost.a >= 0 && innermost.d >= 0;
    default:
        return false;
    }
}

// The outlines as one, which a device can clip to: ways from the first to the others and back show
// in no fill.
std::vector<POINT> JoinOutlines(POLYVIEW polygons)
{
    if (polygons.size() == 1) return polygons[0].points;
    std::vector<POINT> joined;
    for (const POINTLIST& polygon : polygons) {
        if (polygon.points.empty()) continue;
        joined.insert(joined.end(), polygon.points.begin(), polygon.points.end());
        joined.push_back(polygon.points[0]);
        joined.push_back(POINT(joined[0]));
    }
    return joined;
}

SHAPELIST ShapesOf(POLYVIEW polygons)
{
    SHAPELIST shapes;
    for (const POINTLIST& polygon : polygons)
        shapes.shapes.push_back(ShapeInitPoints(SHAPE_POLYLINE, polygon.points, true));
    return shapes;
}

size_t CountPoints(POLYVIEW polygons)
{
    size_t points = 0;
    for (const POINTLIST& polygon : polygons)
        points += polygon.points.size();
    return points;
}

constexpr uint32_t kClipMode = PATH_FILLED | PATH_OWN_FIGURES;

// What has another way than a clip in software asks the device only.
uint32_t GetClipMode(const GRADIENTDEF& definition, const DEVICEINFO& info)
{
    const bool hasOtherWay = info.kind == DEVKIND_DISPLAY ||
                             (definition.type == GRADIENT_RADIAL && info.kind != DEVKIND_PLOTTER);
    return hasOtherWay && !GreSettings.forceSoftwareClipping ? kClipMode | PATH_DEVICE_CLIP
                                                             : kClipMode;
}

std::unique_ptr<CGradientRenderer>
MakeRenderer(CRenderContext& context, const GRADIENTDEF& definition, const GRADIENTAREA& area)
{
    switch (definition.type) {
    case GRADIENT_LINEAR:
        return std::make_unique<CLinearGradientRenderer>(context, definition, area);
    case GRADIENT_RADIAL:
        return std::make_unique<CRadialGradientRenderer>(context, definition, area);
    case GRADIENT_RECTANGULAR:
        return std::make_unique<CRectGradientRenderer>(context, definition, area);
    case GRADIENT_CONICAL:
        return std::make_unique<CConicalGradientRenderer>(context, definition, area);
    default:
        return nullptr;
    }
}

// Painted twice by exclusive-or, the bands leave no trace outside the shapes. Inside, the shapes
// are black when the bands come for the second time, and keep them.
bool PaintByXor(CRenderContext& context, const GRADIENTDEF& definition, const GRADIENTAREA& area,
                const SHAPELIST& shapes)
{
    const ValueGuard xorPen(context.rop2, uint32_t(R2_XORPEN));
    const auto renderer = MakeRenderer(context, definition, area);
    if (!renderer->Render()) return false;
    {
        const ValueGuard copyPen(context.rop2, uint32_t(R2_COPYPEN));
        const StyleGuard black(context.fill, area.isWinding ? GreBlackWindingFill : GreBlackFill);
        context.DrawShapes(shapes);
    }
    return renderer->Render();
}

// Under a clip of the device where it takes one, else in passes.
bool PaintOnce(CRenderContext& context, const GRADIENTDEF& definition, GRADIENTAREA& area,
               const SHAPELIST& shapes)
{
    if (!area.IsWithinReach(area.bounds)) return PaintByXor(context, definition, area, shapes);
    const StyleGuard rule(context.fill, area.isWinding ? GreBlackWindingFill : GreBlackFill);
    const POINTLIST joined{JoinOutlines(area.polygons)};
    const ShapeClip clip(context, ShapesOf({&joined, 1}), kClipMode | PATH_DEVICE_CLIP);
    area.takesImages = clip.IsSet() && TakesImages(context, context.GetDevice()->info);
    return clip.IsSet() ? MakeRenderer(context, definition, area)->Render()
                        : PaintByXor(context, definition, area, shapes);
}

// In memory, so that nobody sees the passes.
bool PaintInMemory(CRenderContext& context, const GRADIENTDEF& definition, GRADIENTAREA& area,
                   const SHAPELIST& shapes)
{
    area.isClipped = true;
    area.takesImages = false;
    RECT box;
    if (!GeoIntersectRect(area.bounds, GeoRectOf(area.clipBox), box)) return true;
    const POINT origin{box.left, box.top};
    const SIZE size = GeoRectExtent(box);
    if (size.cx == 0 || size.cy == 0) return true; // fills end before the last column and row

    CMemoryRenderContext memory(context, uint32_t(size.cx), uint32_t(size.cy));
    const bool hasPixels =
        memory.HasBitmap() &&
        memory.GetDevice()->BitBlt({0, 0, size.cx, size.cy}, SRCCOPY, context.GetDevice(), &origin);
    if (!hasPixels) return PaintByXor(context, definition, area, shapes);
    memory.SetWorldMatrix({1, 0, 0, 1, -double(origin.x), -double(origin.y)});
    memory.line.Borrow(GreNoLine);
    memory.abortCallback = context.abortCallback;
    return PaintOnce(memory, definition, area, shapes) &&
           GreBlitFromContext(context, box, SRCCOPY, &memory, &origin);
}

// Bands are cut to the outline of what is covered. Where sides cross too often to find that, the
// figure itself is recorded in one colour; with more points than a record takes, it would lose its
// form.
bool FillInMetafile(CRenderContext& context, const GRADIENTDEF& definition, GRADIENTAREA& area,
                    const SHAPELIST& covered)
{
    POLYLIST whole = GeoCoveredOutline(area.polygons, area.isWinding);
    if (whole.polygons.empty() && CountPoints(area.polygons) > kMostRecordedPoints)
        whole = GeoOutlinePixels(area.polygons, area.isWinding);
    if (whole.polygons.empty()) {
        CSolidFill average(area.average, context.fill->rule);
        const StyleGuard fillGuard(context.fill, static_cast<CFillStyle*>(&average));
        return context.DrawShapes(covered);
    }
    area.polygons = whole.polygons;
    area.isWinding = false;
    area.isClipped = true;
    const auto renderer = MakeRenderer(context, definition, area);
    return !renderer || renderer->Render();
}

} // namespace

bool GradientDefFillShapes(const GRADIENTDEF& definition, CRenderContext& context,
                           const SHAPELIST& shapes, const SHAPELIST& covered)
{
    COutputDevice* const device = context.GetDevice();
    if (!device) return true;
    const DEVICEINFO& info = device->info;
    const StyleGuard lineGuard(context.line, GreNoLine);
    const StyleGuard lineEndGuard(context.lineEnd, GreNoLineEnd);
    const StyleGuard effectGuard(context.effect, GreNoEffect); // it is on the whole shapes
    const ValueGuard flagGuard(context.outputFlags, context.outputFlags | OUTPUT_DEVICE_SPACE);
    device->line = GreNoLine;
    device->rop2 = R2_COPYPEN;

    const bool costsRoom = info.caps & DEVCAPS_METAFILE && GreSettings.wmfAutomaticGradient;
    POLYLIST outlines, traced;
    ShapeListToPolygons(shapes, outlines);
    if (&covered != &shapes) ShapeListToPolygons(covered, traced);
    GRADIENTAREA area{.outlines = outlines.polygons,
                      .polygons = &covered == &shapes ? outlines.polygons : traced.polygons,
                      .isWinding = context.fill->rule == FILLRULE_WINDING,
                      .isClipped = false,
                      .bounds = kEmptyRect,
                      .clipBox = device->GetClipBox(),
                      .turn = FindTurn(context.GetModelToDevice()),
                      .aspectX = info.aspectX ? info.aspectX : 1,
                      .aspectY = info.aspectY ? info.aspectY : 1,
                      .bandWidth = ChooseBandWidth(definition, info),
                      .contrast = costsRoom ? std::max(GradientDefGetContrast(definition), 1) : 0,
                      .fewestBands = CountFewestBands(definition, info),
                      .takesImages = TakesImages(context, info),
                      .average = GradientDefGetAverage(definition)};
    GeoPolyListBounds(area.outlines, area.bounds);
    constexpr PIXELBOX kEveryPixel{kLowestCoordinate, kLowestCoordinate, kHighestCoordinate,
                                   kHighestCoordinate}; // that a metafile can name
    if (!GeoIntersectRect(area.clipBox, kEveryPixel, area.clipBox) ||
        !GeoRectsTouch(GeoPixelsUnder(area.bounds), area.clipBox)) {
        return true;
    }

    if (definition.type == GRADIENT_CONICAL && ConicalPaintOnScreen(definition, context, area))
        return true;

    if (info.caps & DEVCAPS_METAFILE) return FillInMetafile(context, definition, area, covered);
    std::optional<ShapeClip> clip;
    const bool isAlongAxis = IsLinearAlongAxis(definition, area);
    const bool isSingle = area.polygons.size() == 1;
    const bool isBox = isSingle && GeoIsUprightBox(area.polygons[0].points);
    const bool cutsRectangles = isAlongAxis && info.kind == DEVKIND_DISPLAY && !isBox &&
                                ((isSingle && area.takesImages) || HasSlantedEdges(area.polygons));
    if (isBox && !isAlongAxis && IsSurelyAnImage(definition, area)) { // which the box itself cuts
        const PIXELBOX pixels = GeoPixelsOf(GeoPointsBounds(area.polygons[0].points));
        if (!GeoIntersectRect(area.clipBox, pixels, area.clipBox)) return true;
        area.isClipped = true;
    } else if (!isAlongAxis || cutsRectangles || info.caps & DEVCAPS_CLIP_TO_PATH) {
        clip.emplace(context, covered, GetClipMode(definition, info));
        area.isClipped = clip->IsSet();
        if (!area.isClipped && !isAlongAxis && IsComposed(definition, context))
            return PaintInMemory(context, definition, area, covered);
    }
    POINTLIST box;
    if (cutsRectangles && area.isClipped) { // which the clip does alone
        RECT bounds = kEmptyRect;
        GeoPolyListBounds(area.polygons, bounds);
        const auto& [left, top, right, bottom] = bounds;
        box.points = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
        area.polygons = {&box, 1};
        area.isClipped = false;
    }
    const auto renderer = MakeRenderer(context, definition, area);
    return !renderer || renderer->Render();
}

bool GRADIENTAREA::IsWithinReach(const RECT& corners) const
{
    return corners.left >= int64_t{kLowestCoordinate} + std::max(clipBox.left, bounds.left) &&
           corners.top >= int64_t{kLowestCoordinate} + std::max(clipBox.top, bounds.top) &&
           std::max(corners.right, corners.bottom) <= kHighestCoordinate;
}

// As many as look smooth, also enlarged: small steps between their colours, and smaller ones where
// the bands are wide.
int64_t GRADIENTAREA::CountBands(int64_t length, int32_t percent) const
{
    constexpr int64_t kFewest = 16, kStep = 8, kSmallStep = 2, kWide = 16;
    const int64_t wanted = (length + bandWidth - 1) / bandWidth;
    if (contrast == 0) return wanted;
    const int64_t whenWide = std::min(length * percent / 100 / kWide, contrast / kSmallStep);
    return std::min(wanted, std::max({kFewest, contrast / kStep, whenWide}) * 100 / percent);
}

// ---- what renderers paint with ----

CGradientRenderer::CGradientRenderer(CRenderContext& context, const GRADIENTAREA& area,
                                     uint32_t boxesPerPoll)
    : CSpanRenderer(area.isWinding, true), context(context), device(*context.GetDevice()),
      area(area), bandsOverlap(device.info.caps & DEVCAPS_METAFILE),
      bandOfContext(context.fill, &band), bandOfDevice(device.fill, &band),
      boxesPerPoll(boxesPerPoll)
{
}

bool CGradientRenderer::ScanPolygons(POLYVIEW polygons, const PIXELBOX& clipBox)
{
    if (polygons.size() == 1 && GeoIsUprightBox(polygons[0].points)) {
        PIXELBOX box;
        return !GeoIntersectRect(GeoPixelsOf(GeoPointsBounds(polygons[0].points)), clipBox, box) ||
               PaintRect(box);
    }
    return CSpanRenderer::ScanPolygons(polygons, clipBox.top, clipBox.bottom) && FlushRects();
}

void CGradientRenderer::SetColor(const COLORVALUE& color)
{
    band.color = color;
    device.fill = &band;
}

bool CGradientRenderer::FillBox(const PIXELBOX& box)
{
    if (context.GetClipper()) {
        context.DrawRect(GeoRectOf(box));
    } else {
        device.FillRect(box);
    }
    if (++boxes <= boxesPerPoll) return true;
    boxes = 0;
    return context.ContinueDrawing();
}

std::span<const BANDPATTERN> CGradientRenderer::GetPatterns(std::span<const COLORVALUE> colors)
{
    if (patterns.empty()) patterns = MakeBandPatterns(colors);
    return patterns;
}

bool CGradientRenderer::DrawImage(const PIXELBOX& box, std::span<const COLORVALUE> colors)
{
    PIXELBOX shown;
    if (!GeoIntersectRect(box, area.clipBox, shown)) return true;
    constexpr int64_t kPixelsAtOnce = 1 << 18;
    const int64_t rowsAtOnce = std::max<int64_t>(kPixelsAtOnce / GeoCountPixels(shown).cx, 1);
    for (int64_t top = shown.top; top <= shown.bottom; top += rowsAtOnce) {
        const int64_t bottom = std::min<int64_t>(top + rowsAtOnce - 1, shown.bottom);
        CBandImage image({shown.left, int32_t(top), shown.right, int32_t(bottom)},
                         GetPatterns(colors));
        PaintBands(image);
        if (!image.Draw(context, image.GetBox())) return false;
    }
    return true;
}

bool CGradientRenderer::DrawBands(std::span<const COLORVALUE> colors)
{
    if (bandsOverlap) return DrawCutBands(colors);
    for (size_t i = 0; i < colors.size(); ++i) {
        if (!DrawBand(i, colors[i])) return false;
    }
    return true;
}

bool CGradientRenderer::DrawBand(size_t number, const COLORVALUE& color)
{
    const std::vector<POINT> outline = JoinOutlines(GetBands(number, number + 1).polygons);
    if (!GeoRectsTouch(GeoPixelsUnder(GeoPointsBounds(outline)), area.clipBox)) return true;
    SetColor(color);
    if (context.GetClipper() || !(context.outputFlags & OUTPUT_DEVICE_SPACE)) {
        context.DrawPolyline(outline, true);
    } else { // by the shortest way, for there are many bands
        device.line = GreNoLine;
        device.rop2 = context.rop2;
        device.fillMode = band.rule;
        device.DrawPolyline(outline, true);
    }
    return number % 8 != 0 || context.ContinueDrawing();
}

// Metafiles have no clip. Where there isn't enough room to cut the shapes to all bands, several of
// these become one, and where hardly any would be left, all do.
bool CGradientRenderer::DrawCutBands(std::span<const COLORVALUE> colors)
{
    constexpr int64_t kRowsForOthers = 25'000'000;
    constexpr size_t kSamples = 8, kFewest = 8;
    const size_t count = colors.size(), apart = count / kSamples + 1;
    const int64_t before = device.rowsToClip;
    const int64_t room = std::max<int64_t>((before - kRowsForOthers) / 4, 1);
    const auto points = int64_t(CountPoints(area.polygons));
    size_t together = before > kRowsForOthers ? 1 : count;
    if (points * points > room / int64_t(count)) { // all sides may lie beside each other
        for (size_t i = apart / 2; i < count && count / together >= kFewest; i += apart) {
            Cut(area.polygons, i, i + 1, count);
            together = size_t((before - device.rowsToClip) * int64_t(apart) / room) + 1;
        }
    }
    if (together == 1 || count / together >= kFewest)
        return DrawCut(area.polygons, colors, 0, count, together);
    SetColor(area.average);
    context.DrawShapes(ShapesOf(area.polygons));
    return context.ContinueDrawing();
}

POLYLIST CGradientRenderer::Cut(POLYVIEW shapes, size_t first, size_t end, size_t count)
{
    constexpr int64_t kWorkPerRow = 4; // that it would take as long to clip
    int64_t work = 0;
    const POLYLIST bands = GetOverlappingBands(first, end, count);
    POLYLIST pieces = GeoCommonOutline(shapes, bands.polygons, &work);
    device.rowsToClip -= work / kWorkPerRow;
    return pieces;
}

// Played at another size, neighbours would leave gaps between them: each band goes on under the
// next one. In the smallest shapes, where a unit shows, the first lies under all.
POLYLIST CGradientRenderer::GetOverlappingBands(size_t first, size_t end, size_t count) const
{
    return GetBands(first, count <= size_t(area.fewestBands) ? count : std::min(end + 1, count));
}

// Those who play metafiles may smooth edges, and would see through many small pieces: a band
// becomes one polygon, or a few. Each half of the bands looks only at the points near it.
bool CGradientRenderer::DrawCut(POLYVIEW shapes, std::span<const COLORVALUE> colors, size_t first,
                                size_t end, size_t together)
{
    constexpr size_t kFewPoints = 100;
    const size_t middle = first + (end - first) / 2, count = colors.size();
    const bool isWhole = first >= wholeBands;
    if (end - first > together) {
        POLYLIST near;
        if (!isWhole && CountPoints(shapes) > kFewPoints) {
            near = GeoKeepNear(shapes, GetOverlappingBands(first, end, count).polygons);
            shapes = near.polygons;
        }
        return DrawCut(shapes, colors, first, middle, together) &&
               DrawCut(shapes, colors, middle, end, together);
    }
    const POLYLIST shown =
        isWhole ? GetOverlappingBands(first, end, count) : Cut(shapes, first, end, count);
    RECT bounds = kEmptyRect;
    GeoPolyListBounds(shown.polygons, bounds);
    if (GeoRectsTouch(GeoPixelsUnder(bounds), area.clipBox)) {
        SetColor(colors[middle]);
        context.DrawShapes(ShapesOf(shown.polygons));
    }
    return first % 8 != 0 || context.ContinueDrawing();
}

RECT CGradientRenderer::GetLevelBounds(ANGLE10 turn) const
{
    const RECT& box = area.bounds;
    const POINT centre = GeoRectCentre(box);
    if (turn % 1800 == 0) return box;
    if (turn % 900 == 0 && area.aspectX == area.aspectY) {
        const int64_t across = int64_t(centre.x) - centre.y, down = int64_t(centre.x) + centre.y;
        return {GeoSaturate(across + box.top), GeoSaturate(down - box.right),
                GeoSaturate(across + box.bottom), GeoSaturate(down - box.left)};
    }
    RECT level = kEmptyRect;
    std::vector<POINT> points;
    for (const POINTLIST& outline : area.outlines) {
        points = outline.points;
        GeoRotatePointsAbout(points, centre, ANGLE10(3600 - turn), area.aspectX, area.aspectY);
        GeoBoundsAddPoints(level, points);
    }
    return level;
}

POINT CGradientRenderer::TurnOntoDevice(POINT level) const
{
    return GeoRotatePointAbout(level, GeoRectCentre(area.bounds), area.turn, area.aspectX,
                               area.aspectY);
}
