// Every primitive comes through here. Its effect, fill and stroke go to the device as they are
// where the device can draw them; else the styles turn them into simpler shapes that come back.
#include "engine/device/device_clipper.h"
#include "engine/device/output_device.h"
#include "engine/draw_record.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/polygon_list.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/transforms/affine_matrix.h"
#include "styles/basic/solid_line.h"
#include "styles/basic/stroked_line.h"
#include "styles/basic/strokes/dash_patterns.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

class BoundsLevel
{
public:
    BoundsLevel(std::vector<RECT>& stack, const RECT& box) : stack(stack) { stack.push_back(box); }
    BoundsLevel(const BoundsLevel&) = delete;
    BoundsLevel& operator=(const BoundsLevel&) = delete;
    ~BoundsLevel() { stack.pop_back(); }

private:
    std::vector<RECT>& stack;
};

// Tiles, hatches and the like are laid out over the bounds of what they fill.
bool LaysOutByBounds(const CFillStyle& fill)
{
    return fill.kind != FILL_SOLID && fill.kind != FILL_NONE;
}

// Moves the end of a segment toward its other end, and at most onto it.
void PullBack(POINT& end, POINT toward, int32_t inset)
{
    const int32_t length = GeoPointDistance(end, toward);
    if (length < 1) return;
    const double way = std::min(inset, length);
    end.x += GeoRound((double(toward.x) - end.x) / length * way);
    end.y += GeoRound((double(toward.y) - end.y) / length * way);
}

bool HasDashes(const CStrokedLine& line)
{
    return !DashGetWideRuns(line.dashPattern).empty();
}

struct PENFORM {
    SIZE size;
    ANGLE10 angle;
};

// The view makes another ellipse of the pen. Its axes lie between the images of the old ones, each
// next to its own.
PENFORM MapPen(const PENFORM& pen, const LINEARMATRIX& view)
{
    const double turn = GeoAngleToRadians(pen.angle), c = std::cos(turn), s = std::sin(turn);
    const double width = pen.size.cx, height = pen.size.cy;
    std::array<DPOINT, 2> images{{{width * c, -width * s}, {height * s, height * c}}};
    XformTransformDVectors(view, images);
    const auto& [u, v] = images;
    const double slant = u.x * v.x + u.y * v.y;
    const double excess = u.x * u.x + u.y * u.y - v.x * v.x - v.y * v.y;
    const double between = slant == 0 ? 0 : std::atan(2 * slant / excess) / 2;
    const double near = std::cos(between), far = std::sin(between);
    const DPOINT across{u.x * near + v.x * far, u.y * near + v.y * far};
    const DPOINT down{v.x * near - u.x * far, v.y * near - u.y * far};
    return {{GeoRound(std::hypot(across.x, across.y)), GeoRound(std::hypot(down.x, down.y))},
            ANGLE10(GeoRound(std::atan2(-across.y, across.x) * 1800 / M_PI))};
}

} // namespace

std::unique_ptr<CLineStyle> GreFitLineToDevice(const COORDMAP& map, const CStrokedLine& line,
                                               bool toMetafile)
{
    const PENFORM pen =
        MapPen({line.penSize, line.penAngle},
               line.ScalesWithObject() ? map.GetModelToDevice() : map.GetPageToDevice());
    const int32_t width = std::max(pen.size.cx, pen.size.cy);
    const bool growsWithItsDashes = toMetafile && width > 0 && HasDashes(line);
    const bool isImage = line.fill && line.fill->kind == FILL_TILED; // has no colour of its own
    if (width < 2 && !growsWithItsDashes && !isImage) {
        if (line.fill && line.fill->kind == FILL_NONE) return GreNoLine->Clone();
        const COLORVALUE& color = line.fill ? line.fill->GetColor1() : GreBlack;
        auto hairline = std::make_unique<CSolidLine>(line.dashPattern, color);
        if (toMetafile) hairline->recordedWidth = width;
        return hairline;
    }
    if (pen.size.cx == line.penSize.cx && pen.size.cy == line.penSize.cy &&
        pen.angle == line.penAngle)
        return nullptr;
    auto fitted = std::make_unique<CStrokedLine>(line);
    fitted->penSize = pen.size;
    fitted->penAngle = pen.angle;
    return fitted;
}

bool CRenderContext::DrawShapes(const SHAPELIST& shapes)
{
    SHAPELIST copy = shapes;
    return DrawShapes(copy);
}

bool CRenderContext::DrawShapes(SHAPELIST& shapes)
{
    const ValueGuard level(nesting, nesting + 1);
    if (path) {
        AddPathBounds(shapes);
        return AppendToPath(shapes);
    }
    const OPENENDS ends = FindOpenEnds(shapes);
    const bool draws = outputFlags & OUTPUT_ON && device;
    if (!(outputFlags & OUTPUT_BOUNDS)) return !draws || OutputShapes(shapes, ends);

    if (nesting == 1) bounds = kEmptyRect;
    if (!draws) {
        MeasureShapes(shapes, ends);
        return true;
    }
    SHAPELIST measured = shapes;
    MeasureShapes(measured, ends);
    const ValueGuard flags(outputFlags, outputFlags & ~OUTPUT_BOUNDS);
    return OutputShapes(shapes, ends);
}

CRenderContext::OPENENDS CRenderContext::FindOpenEnds(const SHAPELIST& shapes) const
{
    if (!(outputFlags & OUTPUT_LINE_ENDS) || lineEnd->kind == LINEEND_NONE) return {};
    const bool polyline = !shapes.shapes.empty() && shapes.shapes[0].kind == SHAPE_POLYLINE;
    return {true, shortenAtLineEnds && polyline, ShapeListGetLineEnds(shapes)};
}

// From back to front; from front to back when a software clip hides what lies under the things
// drawn before.
bool CRenderContext::OutputShapes(SHAPELIST& shapes, const OPENENDS& ends)
{
    RECT box = kEmptyRect;
    if (IsInputInModelSpace() && LaysOutByBounds(*fill)) ShapeListGetBounds(shapes, box);
    const BoundsLevel level(boundsStack, box);

    const bool frontFirst = outputFlags & OUTPUT_SOFTWARE_CLIP;
    bool drawn = !frontFirst || DrawLineEnds(ends);
    if (ends.shortened) drawn &= ShortenAtEnds(shapes.shapes[0], ends.ends);
    drawn &= ApplyEffect(shapes);
    DRAWREC record;
    PrepareDraw(record, &shapes);
    drawn &= FillAndStroke(record, frontFirst != line->LiesUnderFill());
    return (frontFirst || DrawLineEnds(ends)) && drawn;
}

bool CRenderContext::ShortenAtEnds(SHAPEREC& shape, const LINEENDS& ends)
{
    int32_t start = 0, end = 0;
    const bool known = lineEnd->GetShortening(*this, ends, *line, start, end);
    std::vector<POINT>& points = shape.points;
    if (!shape.closed && points.size() > 1) {
        PullBack(points[0], points[1], start);
        PullBack(points.back(), points[points.size() - 2], end);
    }
    return known;
}

bool CRenderContext::DrawLineEnds(const OPENENDS& ends)
{
    return !ends.drawn || lineEnd->Draw(*this, ends.ends, *line, ends.shortened);
}

bool CRenderContext::ApplyEffect(const SHAPELIST& shapes)
{
    if (effect->kind == EFFECT_NONE) return true;
    SHAPELIST copy = shapes;
    CEffectStyle* current = effect.Get();
    const StyleGuard withoutEffect(effect, GreNoEffect); // it draws shapes itself
    return current->DrawEffect(*this, copy);
}

void CRenderContext::PrepareDraw(DRAWREC& record, SHAPELIST* shapes)
{
    const bool asksDevice = device && !(shapes && outputFlags & OUTPUT_BOUNDS);
    record.shapes = shapes;
    record.fill = fill.Get();
    record.line = line.Get();
    if (asksDevice) record.native = device->CanDrawNatively(record.fill, record.line, false);
    if (!IsInputInModelSpace()) return;
    if (line->kind == LINE_STROKED) {
        const bool toMetafile = asksDevice && device->info.kind == DEVKIND_METAFILE;
        record.fittedLine =
            GreFitLineToDevice(*this, static_cast<CStrokedLine&>(*line), toMetafile);
        if (record.fittedLine) {
            record.line = record.fittedLine.get();
            if (asksDevice && !(record.native & NATIVE_LINE))
                record.native = device->CanDrawNatively(record.fill, record.line, false);
        }
    }
    if (shapes) CoordMapShapeListToDevice(*this, *shapes);
}

bool CRenderContext::FillAndStroke(DRAWREC& record, bool strokeFirst)
{
    if (record.native == NATIVE_BOTH) return DrawNatively(record);
    return strokeFirst ? Stroke(record) && Fill(record) : Fill(record) && Stroke(record);
}

bool CRenderContext::Stroke(DRAWREC& record)
{
    if (record.line->kind == LINE_NONE) return true;
    if (record.native & NATIVE_LINE || (clipper && record.line->kind == LINE_SOLID)) {
        const ValueGuard noFill(record.fill, GreNoFill);
        return DrawNatively(record);
    }
    HandStylesToDevice(*record.fill, *record.line);
    return record.line->StrokeShapes(*this, *record.shapes);
}

bool CRenderContext::Fill(DRAWREC& record)
{
    if (record.fill->kind == FILL_NONE || !ShapeListIsFillable(*record.shapes)) return true;
    if (record.native & NATIVE_FILL || (clipper && record.fill->kind == FILL_SOLID)) {
        const ValueGuard noLine(record.line, GreNoLine);
        return DrawNatively(record);
    }
    HandStylesToDevice(*record.fill, *record.line);
    return record.fill->FillShapes(*this, *record.shapes);
}

void CRenderContext::HandStylesToDevice(CFillStyle& with, CLineStyle& around)
{
    device->fill = &with;
    device->line = &around;
    device->rop2 = rop2;
    device->fillMode = with.rule;
    device->context = this;
}

bool CRenderContext::DrawNatively(const DRAWREC& record)
{
    if (!(outputFlags & OUTPUT_ON) || !device) return true;
    HandStylesToDevice(*record.fill, *record.line);
    if (clipper) return DrawClipped(record);
    return record.path ? device->DrawPath(*record.path) : device->DrawShapes(*record.shapes);
}

// Closed figures are filled together, so that they can be holes in one another.
bool CRenderContext::DrawClipped(const DRAWREC& record)
{
    const std::vector<SHAPEREC>& shapes = record.shapes->shapes;
    const bool areClosed = std::ranges::all_of(shapes, &SHAPEREC::closed);
    POLYLIST polygons;
    for (const SHAPEREC& shape : shapes) {
        POINTBUF outline;
        if (!ShapeAppendPolyline(shape, outline)) return false;
        if (areClosed) {
            GeoPolyListAdopt(polygons, std::move(outline));
        } else if (shape.closed) {
            const POINTLIST& polygon = outline;
            clipper->DrawPolyPolygon({&polygon, 1}, *record.fill, *record.line);
        } else {
            clipper->DrawPolyline(outline.points, *record.line);
        }
    }
    if (areClosed) clipper->DrawPolyPolygon(polygons.polygons, *record.fill, *record.line);
    return true;
}
