// The lines of a hatch, drawn inside the shapes. Standard families lie on a grid of the device, own
// ones in the rectangle of the shapes. Only lines that can show are drawn, and none that would fall
// onto the one before. Metafiles have no clip: they get standard lines cut to the shapes.
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/styles/fill_area.h"
#include "engine/styles/shape_clip.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "engine/value_guard.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/scan/span_renderer.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/transforms/affine_matrix.h"
#include "styles/hatches/hatch_fill.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace
{

constexpr int64_t kOne = 1 << 16; // positions on the device are 16.16 fixed point
constexpr int32_t kLinesPerInch = 12;

// The first place behind an edge at an odd multiple of half a pitch from the origin.
int64_t FindFirst(int32_t edge, int64_t pitch, double origin)
{
    const int64_t rest = GeoRound(origin) * kOne % pitch;
    const int64_t shift = rest > 0 ? rest - pitch : rest; // so that edges on the device stay there
    const int64_t from = edge * kOne - shift, grid = from + pitch - from % pitch;
    return shift + (from + pitch / 2 >= grid ? grid + pitch / 2 : grid - pitch / 2);
}

// Draws some rows of shapes that were slanted, or laid on their side, until their lines are level.
class CRowHatch final : public CSpanRenderer
{
public:
    CRowHatch(CRenderContext& context, bool isWinding, int32_t pitch, bool isUpright, int slant)
        : CSpanRenderer(isWinding, true), context(context), pitch(pitch), isUpright(isUpright),
          slant(slant)
    {
    }

    bool Draw(POLYLIST polygons)
    {
        constexpr int32_t kFarthestRow = 2 * INT16_MAX; // that a metafile can name, when slanted
        for (POINTLIST& polygon : polygons.polygons) {
            for (POINT& point : polygon.points)
                point = Turn(point, slant);
        }
        return ScanPolygons(polygons.polygons, -kFarthestRow, kFarthestRow);
    }

private:
    POINT Turn(POINT point, int by) const
    {
        if (isUpright) return {point.y, point.x};
        return {point.x, GeoSaturate(int64_t{point.y} + int64_t{by} * point.x)};
    }

    bool EmitSpan(int32_t x1, int32_t x2, int32_t y) override
    {
        --context.GetDevice()->rowsToClip;
        if ((y - pitch / 2) % pitch != 0) return true;
        context.DrawPolyline(std::array{Turn({x1, y}, -slant), Turn({x2 + 1, y}, -slant)}, false);
        return context.ContinueDrawing();
    }

    CRenderContext& context;
    const int32_t pitch;
    const bool isUpright;
    const int slant;
};

class CHatchPainter
{
public:
    CHatchPainter(CRenderContext& context, const CHatchFill& hatch, const RECT& box)
        : context(context), hatch(hatch), box(box),
          visible(GeoWidenRect(context.GetVisiblePixels(), 1))
    {
    }

    // All of it in device pixels. False: the drawing was stopped.
    bool DrawStandard(uint32_t style)
    {
        const COutputDevice* const device = context.GetDevice();
        if (!device) return true;
        const int64_t pitchX = device->info.logPixelsX * kOne / kLinesPerInch;
        const int64_t pitchY = device->info.logPixelsY * kOne / kLinesPerInch;
        if (pitchX <= 0 || pitchY <= 0) return true;
        CSolidLine hairline(0, hatch.lineColor);
        const StyleGuard<CLineStyle> pen(context.line, &hairline);

        // Hosts may print a page in bands: the lines go on from one to the next.
        const bool isPrinter = device->info.kind == DEVKIND_PRINTER;
        const AFFINEMATRIX page = isPrinter ? context.GetPageToDevice() : AFFINEMATRIX();
        const int64_t x = FindFirst(box.left, pitchX, page.tx);
        const int64_t y = FindFirst(box.top, pitchY, page.ty);
        const int64_t height = int64_t{box.bottom} - box.top;
        const int64_t rest = height * kOne % pitchY;
        const int64_t slanted = x - height * kOne - (rest != 0 ? pitchY - rest : 0);
        PIXELBOX shown; // lines go no farther; slanted ones are told by their place at the top
        if (!GeoIntersectRect(GeoPixelsUnder(box), visible, shown)) return true;
        const int64_t above = int64_t{shown.top} - box.top, end = int64_t{shown.bottom} - box.top;
        const auto level = [&](int64_t at) { return DrawLine(shown.left, at, shown.right, at); };
        const auto upright = [&](int64_t at) { return DrawLine(at, shown.top, at, shown.bottom); };
        const auto down = [&](int64_t at) {
            return DrawLine(at + above, shown.top, at + end, shown.bottom);
        };
        const auto up = [&](int64_t at) {
            return DrawLine(at - above, shown.top, at - end, shown.bottom);
        };
        const auto has = [&](uint32_t one, uint32_t both) { return style == one || style == both; };
        return (!has(0, 4) || Walk(y, pitchY, box.bottom, shown.top, shown.bottom, level)) &&
               (!has(1, 4) || Walk(x, pitchX, box.right, shown.left, shown.right, upright)) &&
               (!has(2, 5) ||
                Walk(slanted, pitchX, box.right, shown.left - end, shown.right - above, down)) &&
               (!has(3, 5) ||
                Walk(x, pitchX, box.right + height, shown.left + above, shown.right + end, up));
    }

    // The same within the shapes, which clip nothing.
    bool RecordStandard(uint32_t style, const SHAPELIST& shapes)
    {
        constexpr int32_t kClosest = 8; // as on screens, where the page has few units
        const DEVICEINFO& info = context.GetDevice()->info;
        const int32_t pitch =
            std::max(GeoRound(info.logPixelsX * info.pageScale / kLinesPerInch), kClosest);
        CSolidLine hairline(0, hatch.lineColor);
        const StyleGuard<CLineStyle> pen(context.line, &hairline);
        POLYLIST polygons;
        ShapeListToPolygons(shapes, polygons);
        const auto draw = [&](uint32_t one, uint32_t both, bool isUpright, int slant) {
            return (style != one && style != both) ||
                   CRowHatch(context, hatch.rule == FILLRULE_WINDING, pitch, isUpright, slant)
                       .Draw(polygons);
        };
        return draw(0, 4, false, 0) && draw(1, 4, true, 0) && draw(2, 5, false, -1) &&
               draw(3, 5, false, 1);
    }

    // In the space of the layout rectangle, which is that of the context's model now.
    bool DrawOwn(const HATCHLINE& family, const RECT& layout)
    {
        const ValueGuard mapped(context.outputFlags, context.outputFlags & ~OUTPUT_DEVICE_SPACE);
        const std::unique_ptr<CLineStyle> line = MakeLine(family);
        const StyleGuard pen(context.line, line.get());
        const int halfTurn = (family.angle % 1800 + 1800) % 1800;
        if (halfTurn == 0 || halfTurn == 900) return DrawLevel(family, layout, halfTurn != 0);

        // Level lines in a turned space, whose rectangle has to cover the layout.
        const double angle = GeoAngleToRadians(family.angle);
        AFFINEMATRIX back, turn;
        XformRotateAbout(back, GetCentre(layout), -angle);
        RECT covering = layout;
        XformTransformRect(back, covering);
        XformRotateAbout(turn, GetCentre(covering), angle);
        const TransformLevel level(context, turn);
        return DrawLevel(family, covering, false, context.HasMeshes() ? &layout : nullptr);
    }

private:
    static DPOINT GetCentre(const RECT& area)
    {
        return {double((int64_t{area.left} + area.right) / 2),
                double((int64_t{area.top} + area.bottom) / 2)};
    }

    bool DrawLine(int64_t x1, int64_t y1, int64_t x2, int64_t y2)
    {
        const POINT ends[] = {{GeoSaturate(x1), GeoSaturate(y1)},
                              {GeoSaturate(x2), GeoSaturate(y2)}};
        context.DrawPolyline(ends, false);
        return context.ContinueDrawing();
    }

    // The places before `end` that lie between the lowest and the highest that can show.
    template <class Draw> static bool Walk(int64_t at, int64_t pitch, int64_t end, int64_t lowest,
                                           int64_t highest, Draw draw)
    {
        if (at < lowest * kOne) at += (lowest * kOne - at) / pitch * pitch;
        for (; at >> 16 < end && at >> 16 <= highest; at += pitch) {
            if (!draw(at >> 16)) return false;
        }
        return true;
    }

    std::unique_ptr<CLineStyle> MakeLine(const HATCHLINE& family) const
    {
        constexpr uint8_t kScalesWithObject = 0x40;
        const auto width = int32_t(hatch.GetPenWidth(family));
        if (width == 0) return std::make_unique<CSolidLine>(family.dashPattern, hatch.lineColor);
        auto line = std::make_unique<CStrokedLine>();
        line->SetFill(CSolidFill(hatch.lineColor));
        line->penSize = {width, width};
        line->dashPattern = family.dashPattern;
        line->options = kScalesWithObject;
        return line;
    }

    // Leaves of a level line what lies in a box that was there before the last turn.
    bool CutLine(RECT& line, const RECT& box) const
    {
        const AFFINEMATRIX& turn = context.GetTopTransform();
        double from = line.left, to = line.right;
        const auto cut = [&](double slope, double start, int32_t lowest, int32_t highest) {
            const auto [first, last] =
                std::minmax({(lowest - start) / slope, (highest - start) / slope});
            from = std::max(from, first);
            to = std::min(to, last);
        };
        cut(turn.a, turn.c * line.top + turn.tx, box.left, box.right);
        cut(turn.b, turn.d * line.top + turn.ty, box.top, box.bottom);
        line.left = GeoRound(from);
        line.right = GeoRound(to);
        return from <= to;
    }

    // Envelopes would lay all that reaches out of the shape's box along their edge: slanted lines
    // end there.
    bool DrawLevel(const HATCHLINE& family, const RECT& layout, bool isUpright,
                   const RECT* bentBox = nullptr)
    {
        const LINEARMATRIX& view = context.GetModelToDevice(); // may slant the lines
        const double length = isUpright ? std::hypot(view.c, view.d) : std::hypot(view.a, view.b);
        const double area = std::abs(view.a * view.d - view.b * view.c);
        const double pixelsPerUnit = length > 0 ? area / length : 0;
        const int64_t spacing = hatch.GetSpacing(family);
        const double apart = std::max(1e-9, pixelsPerUnit * double(spacing)); // also for no number
        const int64_t step = spacing * GeoTruncate(std::ceil(std::max(0.5 / apart, 1.0)));

        RECT seen = GeoBoundsOf(visible);
        if (context.HasMeshes()) {
            seen = kInfiniteRect; // nobody knows the way back through them
        } else {
            CoordMapDeviceToModelRect(context, seen);
        }
        const int64_t pen = hatch.GetPenWidth(family);
        const int64_t first = isUpright ? layout.left : layout.top;
        const int64_t last = isUpright ? layout.right : layout.bottom;
        const int64_t lowest = (isUpright ? seen.left : seen.top) - pen;
        const int64_t highest = (isUpright ? seen.right : seen.bottom) + pen;
        int64_t at = first + int64_t{hatch.spacingScale} * family.offset / 100;
        if (at < lowest) at += (lowest - at) / step * step;
        for (; at <= last && at <= highest; at += step) {
            const auto place = int32_t(at);
            RECT line = isUpright ? RECT{place, layout.top, place, layout.bottom}
                                  : RECT{layout.left, place, layout.right, place};
            if (bentBox && !CutLine(line, *bentBox)) continue;
            if (!DrawLine(line.left, line.top, line.right, line.bottom)) return false;
        }
        return true;
    }

    CRenderContext& context;
    const CHatchFill& hatch;
    const RECT box;         // on the device
    const PIXELBOX visible; // with a pixel more on each side: lines may leave out their last one
};

} // namespace

bool CHatchFill::FillShapes(CRenderContext& context, const SHAPELIST& shapes,
                            const SHAPELIST& covered)
{
    if (lines.empty() || !(context.outputFlags & OUTPUT_ON)) return true;
    const StyleGuard noLine(context.line, GreNoLine);
    const StyleGuard noLineEnd(context.lineEnd, GreNoLineEnd);
    const StyleGuard noEffect(context.effect, GreNoEffect);

    const FILLAREA area = StyleFindFillArea(context, shapes, isInModelSpace);
    RECT box = kEmptyRect;
    ShapeListGetBounds(shapes, box);
    const ValueGuard onDevice(context.outputFlags, context.outputFlags | OUTPUT_DEVICE_SPACE);
    const COutputDevice* const device = context.GetDevice();
    const bool isRecorded =
        device && device->info.kind == DEVKIND_METAFILE && GetHatchStyle() != HATCHLINE::kCustom;
    std::optional<ShapeClip> clip;
    if (!isRecorded) clip.emplace(context, covered);
    if (GeoRectIsEmpty(context.GetVisiblePixels())) return true;
    CSolidFill paper(background, rule);
    const auto paintBackground = [&] {
        const StyleGuard<CFillStyle> filled(context.fill, &paper);
        isRecorded ? context.DrawShapes(covered) : context.DrawRect(box);
    };
    if (isOpaque && !context.DrawsFrontFirst()) paintBackground();

    const StyleGuard noFill(context.fill, GreNoFill);
    std::optional<ExchangedStack> page;
    if (area.isOnPage) page.emplace(context);
    CHatchPainter painter(context, *this, box);
    const bool isWhole =
        context.ContinueDrawing() && std::ranges::all_of(lines, [&](const HATCHLINE& family) {
            if (isRecorded) return painter.RecordStandard(family.style, covered);
            return family.style < HATCHLINE::kCustom ? painter.DrawStandard(family.style)
                                                     : painter.DrawOwn(family, area.box);
        });
    if (isOpaque && context.DrawsFrontFirst()) paintBackground();
    return isWhole;
}
