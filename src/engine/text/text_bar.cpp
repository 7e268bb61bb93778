/*
 * Paints the bars of a text from the four corners of a cell. The thickness is rounded to whole
 * pixels where the view allows it, and the bar becomes a figure. That figure is filled as it is,
 * replaced by one at least a pixel thick, or drawn as a line along its middle with a pen as wide
 * as the bar. In the last two cases the effect is applied beforehand from the true figure and then
 * switched off, so that it doesn't come twice.
 */
#include "engine/text/text_bar.h"

#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/stroked_line.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/transforms/affine_matrix.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{

// Thin bars that slant have no pixels inside, and others may fall between the pixels where a
// metafile is played small.
bool NeedsLine(const CRenderContext& context, bool isSlanted)
{
    // False leaves the bar to be drawn as its plain figure, which is also the answer while a path
    // is recorded or when a line style is set.
    const COutputDevice* const device = context.GetDevice();
    if (!(context.outputFlags & OUTPUT_ON) || !device || context.IsRecordingPath() ||
        !context.line->IsNone()) {
        return false;
    }
    ANGLE10 angle;
    return isSlanted || context.HasMeshes() || device->info.kind == DEVKIND_METAFILE ||
           XformClassifyEx(context.GetModelToDevice(), angle) > XFORM_SCALE_TRANSLATION;
}

// The bar on the page, where nothing bends it any more, and at least one pixel thick. Empty where
// it is so by itself.
SHAPELIST MakeThinFigure(const CRenderContext& context, const TEXTCELL& bar)
{
    // Where the mapping bends lines, each edge is cut into 32 parts, which makes 33 points;
    // otherwise its two ends are enough.
    const int parts = CoordMapBendsLines(context) ? 32 : 1;
    std::vector<POINT> top, bottom;
    for (int i = 0; i <= parts; ++i) {
        const auto between = [&](POINT from, POINT to) {
            const double part = double(i) / parts;
            return POINT{GeoRound(from.x + part * (double(to.x) - from.x)),
                         GeoRound(from.y + part * (double(to.y) - from.y))};
        };
        // Both edges run in the direction of the letters, so points with the same index face each
        // other.
        top.push_back(between(bar[0], bar[1]));
        bottom.push_back(between(bar[3], bar[2]));
    }
    CoordMapModelToDevice(context, top);
    CoordMapModelToDevice(context, bottom);
    const DPOINT along = GeoToDouble(GeoPointDifference(top.back(), top.front()));
    const bool isFlat = std::abs(along.x) >= std::abs(along.y);
    // One pixel to the side where the bar's lower edge lies, if nothing is mirrored: down for a
    // bar running right, left for one running down.
    const POINT pixel = isFlat ? POINT{0, along.x < 0 ? -1 : 1} : POINT{along.y > 0 ? -1 : 1, 0};
    bool isThin = false;
    for (size_t i = 0; i < top.size(); ++i) {
        const DPOINT down = GeoToDouble(GeoPointDifference(bottom[i], top[i]));
        // This is the thickness times the length. Compared with the longer side of the direction,
        // it tells whether the bar spans a full pixel across: for {100, 20} along and {0, 1} down
        // it is 100, which just suffices. A bar without length is left alone.
        const double thickness = std::abs(along.x * down.y - along.y * down.x);
        if (thickness >= std::max(std::abs(along.x), std::abs(along.y))) continue;
        bottom[i] = GeoPointSum(top[i], pixel);
        isThin = true;
    }
    if (!isThin) return {};
    // The lower edge is added backwards, so that the points go once around the figure.
    top.insert(top.end(), bottom.rbegin(), bottom.rend());
    // The caller draws this figure in page units, so the pixels are mapped back to them.
    XformInverseTransformPoints(context.GetPageToDevice(), top);
    return ShapeListInitSingle(ShapeInitPoints(SHAPE_POLYLINE, top, true));
}

// Lines of one text are equally thick on a screen: with both edges rounded by themselves, some
// would have a pixel more than others.
TEXTCELL RoundThickness(const CRenderContext& context, const TEXTCELL& bar)
{
    const COutputDevice* const device = context.GetDevice();
    ANGLE10 angle;
    if (!(context.outputFlags & OUTPUT_ON) || !device || device->info.kind == DEVKIND_METAFILE ||
        !context.IsInputInModelSpace() || context.HasMeshes() || GeoIsSlanted(bar[0], bar[3]) ||
        XformClassifyEx(context.GetModelToDevice(), angle) > XFORM_SCALE_TRANSLATION) {
        return bar;
    }
    // The thickness is mapped as a vector, apart from its place, so equal bars get equal pixels.
    // At a tenth of a pixel per unit, rounded to the nearest, bars 14 thick from 0 and from 14
    // would get 1 and 2 pixels by their edges; as vectors both get 1.
    POINT thickness = GeoPointDifference(bar[3], bar[0]), edge = bar[0];
    CoordMapModelToDeviceVector(context, thickness);
    CoordMapModelToDevicePoint(context, edge);
    edge = GeoPointSum(edge, thickness);
    CoordMapDeviceToModel(context, {&edge, 1});
    // The thickness runs along y if the corners 0 and 3 share their x. Only the far edge moves,
    // and only in that direction.
    const auto side = bar[0].x == bar[3].x ? &POINT::y : &POINT::x;
    TEXTCELL rounded = bar;
    rounded[2].*side = rounded[3].*side = edge.*side;
    return rounded;
}

} // namespace

SHAPEREC GreGetCellFigure(const TEXTCELL& cell)
{
    // Two sides tell enough, as opposite sides of a cell are parallel. The second case is a cell
    // turned by a quarter.
    const bool isLevel = cell[0].y == cell[1].y && cell[1].x == cell[2].x;
    const bool isUpright = cell[0].x == cell[1].x && cell[1].y == cell[2].y;
    return isLevel || isUpright ? ShapeInitBox(SHAPE_RECT, GeoPointsBounds(cell))
                                : ShapeInitPoints(SHAPE_POLYLINE, cell, true);
}

bool GreDrawTextBar(CRenderContext& context, const TEXTCELL& bar, uint32_t parts)
{
    SHAPELIST figure = ShapeListInitSingle(GreGetCellFigure(RoundThickness(context, bar)));
    if (!(parts & TEXT_LETTERS)) return context.ApplyEffect(figure);
    const StyleGuard effect(context.effect,
                            parts & TEXT_EFFECT ? context.effect.Get() : GreNoEffect);
    // GreGetCellFigure answers a rectangle unless the cell is slanted, so the kind of the figure
    // tells this.
    if (!NeedsLine(context, figure.shapes[0].kind != SHAPE_RECT)) return context.DrawShapes(figure);
    context.ApplyEffect(figure);
    const StyleGuard<CEffectStyle> noEffect(context.effect, GreNoEffect);
    // A line is given only a plain fill and no meshes here; anything else needs an area to fill.
    if (context.HasMeshes() || !context.fill->IsPlain()) {
        SHAPELIST thin = MakeThinFigure(context, bar);
        if (thin.shapes.empty()) return context.DrawShapes(figure);
        // The thin figure is in page units, so this must be in force while it is drawn, but not
        // for the plain figure above.
        const ExchangedStack onPage(context);
        return context.DrawShapes(thin);
    }
    // A bar from y 10 to 14 becomes a line at 12 with a pen of 4. Flat caps keep it from reaching
    // beyond the bar's ends.
    const POINT ends[] = {GeoMiddle(bar[0], bar[3]), GeoMiddle(bar[1], bar[2])};
    const int32_t thickness = GeoPointDistance(bar[0], bar[3]);
    CStrokedLine line;
    line.SetFill(*context.fill);
    line.penSize = {thickness, thickness};
    line.options = CAP_FLAT | CStrokedLine::kScalesWithObject;
    const StyleGuard<CLineStyle> guard(context.line, &line);
    return context.DrawPolyline(ends, false);
}
