// Every primitive comes through here. Its effect, fill and stroke go to the device as they are
// where the device can draw them; else the styles turn them into simpler shapes that come back.
#include "engine/device/device_clipper.h"
#include "engine/device/output_device.h"
#include "engine/device/thin_fills.h"
#include "engine/draw_record.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/value_guard.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/polygon_list.h"
#include "geometry/points/polyline_simplification.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "platform/drawing/round_figures.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

// Tiles, hatches and the like are laid out over the bounds of what they fill.
bool LaysOutByBounds(const CFillStyle& fill)
{
    return !fill.IsPlain() && !fill.IsNone();
}

// Moves the end of a segment toward its other end, and at most onto it. The points are in model
// space, the inset is measured on the page.
void PullBack(const COORDMAP& map, POINT& end, POINT toward, int32_t inset)
{
    POINT onPage[] = {end, toward};
    CoordMapModelToPage(map, onPage);
    const int32_t length = GeoPointDistance(onPage[0], onPage[1]);
    if (length < 1) return;
    const double way = std::min(inset, length);
    end.x += GeoRound((double(toward.x) - end.x) / length * way);
    end.y += GeoRound((double(toward.y) - end.y) / length * way);
}

// One by one, as lines. The fill goes through the same points then, and has an edge in its own
// colour: wherever the dashes come to lie, no ground shows before them.
bool RecordsDashes(const COutputDevice& device, const DRAWREC& record)
{
    return device.info.kind == DEVKIND_METAFILE && LineIsDashed(*record.line) &&
           !(record.native & NATIVE_LINE);
}

// Devices dash a box clockwise and arcs the other way, but metafiles get a box as a polygon.
bool IsDashedBackward(const SHAPELIST& shapes, const CLineStyle& line, COutputDevice& device)
{
    if (shapes.shapes.size() != 1 || !LineIsDashed(line)) return false;
    const SHAPEREC& shape = shapes.shapes[0];
    return (shape.kind == SHAPE_RECT || (shape.kind == SHAPE_ARC && shape.clockwise)) &&
           device.info.kind != DEVKIND_METAFILE &&
           device.CanDrawNatively(GreNoFill, &line, false) & NATIVE_LINE;
}

// From model space to the pixels that show a small letter best. False: it is a large one, or none,
// and stays where it is.
bool TraceLetter(const CRenderContext& context, SHAPELIST& shapes)
{
    if (shapes.shapes.empty() || shapes.shapes[0].groupStart == 0) return false;
    SHAPELIST fine = shapes;
    AFFINEMATRIX toDevice;
    CoordMapShapeListToDevice(context, fine, &toDevice);
    XformConcat(toDevice, {LETTER_FRACTION, 0, 0, LETTER_FRACTION, 0, 0});
    // From a quarter of a pixel on, equal letters are equal to the last point.
    constexpr double kStep = LETTER_FRACTION / 4;
    const POINT first = fine.shapes[0].points[0];
    DPOINT place{double(first.x), double(first.y)};
    XformTransformDPoints(toDevice, {&place, 1});
    toDevice.tx += std::round(place.x / kStep) * kStep - place.x;
    toDevice.ty += std::round(place.y / kStep) * kStep - place.y;
    for (SHAPEREC& contour : fine.shapes)
        ShapeTransform(contour, toDevice);
    const bool isUpright = toDevice.c == 0 && !context.HasMeshes();
    return context.GetDevice()->TraceLetter(std::move(fine), isUpright, shapes);
}

// From model space to pixels. Without a line, dots end a pixel sooner on the right and below. Lines
// that cross in the middle of an odd one would run beside its middle pixel, so it goes on by half a
// pixel: by a little less, and dots on whole pixels stay where they are. Larger discs mostly lie in
// others or in boxes, and stay in the middle of these at every scale. False: it is no round figure.
bool PlaceDot(const CRenderContext& context, SHAPELIST& shapes)
{
    constexpr double kAside = 0.45, kCrossing = 2000; // two millimetres on the page
    if (shapes.shapes.size() != 1 || shapes.shapes[0].kind != SHAPE_ELLIPSE ||
        !context.GetDevice()->KnowsPixels()) {
        return false;
    }
    SHAPEREC& dot = shapes.shapes[0];
    AFFINEMATRIX toDevice;
    CoordMapShapeToDevice(context, dot, &toDevice);
    const RECT box = dot.box;
    ShapeTransform(dot, toDevice);
    const SIZE extent = GeoRectExtent(dot.box);
    const bool isOdd = extent.cx % 2 != 0 || extent.cy % 2 != 0;
    const AFFINEMATRIX& view = context.GetPageToDevice();
    const double largest = std::min<double>(kLargestDot, kCrossing * std::hypot(view.a, view.b));
    if (dot.kind == SHAPE_ELLIPSE && isOdd && std::max(extent.cx, extent.cy) <= largest) {
        toDevice.tx += extent.cx % 2 * kAside;
        toDevice.ty += extent.cy % 2 * kAside;
        dot.box = box;
        ShapeTransform(dot, toDevice);
    }
    return true;
}

// That screens would lose. Four corners mostly make a facet of something larger, from which nothing
// may stick out.
bool MayHaveStrokes(const SHAPELIST& shapes, const COutputDevice& device)
{
    constexpr size_t kFacet = 5; // with the first corner again
    return device.info.kind == DEVKIND_DISPLAY &&
           (shapes.shapes.size() != 1 || shapes.shapes[0].points.size() > kFacet);
}

} // namespace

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

// Lines that come in device space are parts of something that is being drawn, such as a hatch.
bool CRenderContext::DrawsLineEnds() const
{
    return outputFlags & OUTPUT_LINE_ENDS && IsInputInModelSpace() && !lineEnd->IsNone();
}

CRenderContext::OPENENDS CRenderContext::FindOpenEnds(const SHAPELIST& shapes) const
{
    if (!DrawsLineEnds()) return {};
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

    const bool frontFirst = DrawsFrontFirst();
    bool drawn = !frontFirst || DrawLineEnds(ends);
    if (ends.shortened) drawn &= ShortenAtEnds(shapes.shapes[0], ends.ends);
    drawn &= ApplyEffect(shapes);
    DRAWREC record;
    PrepareDraw(record, &shapes);
    drawn &= FillAndStroke(record, frontFirst != record.line->LiesUnderFill());
    return (frontFirst || DrawLineEnds(ends)) && drawn;
}

bool CRenderContext::ShortenAtEnds(SHAPEREC& shape, const LINEENDS& ends)
{
    int32_t start = 0, end = 0;
    const bool known = lineEnd->GetShortening(*this, ends, *line, start, end);
    std::vector<POINT>& points = shape.points;
    if (!shape.closed && points.size() > 1) {
        PullBack(*this, points[0], points[1], start);
        PullBack(*this, points.back(), points[points.size() - 2], end);
    }
    return known;
}

// The line's shadow has them already; one of their own would lie on the line.
bool CRenderContext::DrawLineEnds(const OPENENDS& ends)
{
    if (!ends.drawn) return true;
    const StyleGuard withoutEffect(effect, GreNoEffect);
    return lineEnd->Draw(*this, ends.ends, *line, ends.shortened);
}

// In device space it would lie right under the shapes.
bool CRenderContext::ApplyEffect(const SHAPELIST& shapes)
{
    if (effect->IsNone() || !IsInputInModelSpace()) return true;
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
    if (line->IsWide()) {
        const bool toMetafile = asksDevice && device->info.kind == DEVKIND_METAFILE;
        record.fittedLine = line->FitToDevice(*this, toMetafile ? device : nullptr);
        if (record.fittedLine) {
            record.line = record.fittedLine.get();
            if (asksDevice && !(record.native & NATIVE_LINE))
                record.native = device->CanDrawNatively(record.fill, record.line, false);
        }
    }
    if (!shapes) return;
    const bool isBare = asksDevice && record.line->IsNone();
    if (isBare && (TraceLetter(*this, *shapes) || PlaceDot(*this, *shapes))) return;
    const bool mayHaveStrokes = isBare && MayHaveStrokes(*shapes, *device);
    const SHAPELIST exact = mayHaveStrokes ? *shapes : SHAPELIST();
    const bool onPixels =
        asksDevice ? device->KnowsPixels() : bool(outputFlags & OUTPUT_PIXEL_BOUNDS);
    if (onPixels && record.line->IsWide()) {
        record.fineLines = GreMapWideLines(*this, *shapes);
    } else {
        CoordMapShapeListToDevice(*this, *shapes);
    }
    const bool isOneColour = record.fill->IsPlain() || record.fill->IsNone();
    if (asksDevice && device->info.kind == DEVKIND_METAFILE && isOneColour &&
        CoordMapBendsLines(*this)) {
        for (SHAPEREC& shape : shapes->shapes) { // bent sides have more points than show
            if (shape.kind == SHAPE_POLYLINE) GeoSimplifyPolyline(shape, false, 1);
        }
    }
    if (mayHaveStrokes)
        GreJoinStrokes(*shapes, exact, *device, record.fill->rule == FILLRULE_WINDING);
    if (asksDevice && RecordsDashes(*device, record)) {
        for (SHAPEREC& shape : shapes->shapes)
            ShapeFlatten(shape, true);
    }
}

bool CRenderContext::FillAndStroke(DRAWREC& record, bool strokeFirst)
{
    if (record.native == NATIVE_BOTH) return DrawNatively(record);
    return strokeFirst ? Stroke(record) && Fill(record) : Fill(record) && Stroke(record);
}

bool CRenderContext::Stroke(DRAWREC& record)
{
    if (record.line->IsNone()) return true;
    if (record.native & NATIVE_LINE || (clipper && record.line->IsPlain())) {
        const ValueGuard noFill(record.fill, GreNoFill);
        return DrawNatively(record);
    }
    HandStylesToDevice(*record.fill, *record.line);
    return record.StrokeShapes(*this);
}

bool CRenderContext::Fill(DRAWREC& record)
{
    if (record.fill->IsNone() || !ShapeListIsFillable(*record.shapes)) return true;
    if (record.native & NATIVE_FILL || (clipper && record.fill->IsPlain())) {
        CSolidLine edge(0, record.fill->GetColor1());
        const bool hasEdge = record.fill->kind == FILL_SOLID && RecordsDashes(*device, record);
        const ValueGuard lineGuard(record.line, hasEdge ? &edge : GreNoLine);
        return DrawNatively(record);
    }
    HandStylesToDevice(*record.fill, *record.line);
    SHAPELIST traced;
    const bool areDashesCut = clipper && LineIsDashed(*record.line) && IsCut(record, GreNoFill);
    const PAINTEDPART part = record.line->IsNone() ? PAINTEDPART::Bare : PAINTEDPART::Under;
    // The clipper draws dashes along the shapes themselves.
    const bool isTraced = !areDashesCut && device->TracePixels(*record.shapes, part, traced);
    return record.fill->FillShapes(*this, *record.shapes, isTraced ? traced : *record.shapes);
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
    if (clipper && IsCut(record, record.fill)) return DrawClipped(record);
    return record.path ? device->DrawPath(*record.path) : device->DrawShapes(*record.shapes);
}

// What the clip doesn't touch looks as it does without one: the device's own circles differ from
// ours by a pixel here and there.
bool CRenderContext::IsCut(const DRAWREC& record, CFillStyle* fill)
{
    constexpr int32_t kMargin = 1; // figures go on to the pixels under their edges
    if (device->CanDrawNatively(fill, record.line, false) != NATIVE_BOTH) return true;
    const int32_t pen = record.line->kind == LINE_SOLID
                            ? static_cast<const CSolidLine*>(record.line)->recordedWidth
                            : 0;
    RECT box = kEmptyRect;
    ShapeListGetBounds(*record.shapes, box);
    return GeoRectIsEmpty(box) || !clipper->ShowsWhole(GeoPixelsUnder(box), kMargin + pen);
}

// Boxes and round figures with a thin line, pixel by pixel as the device shows them whole.
bool CRenderContext::DrawTracedClipped(const DRAWREC& record)
{
    SHAPELIST whole, inside;
    if (record.line->kind != LINE_SOLID || LineIsDashed(*record.line) ||
        device->info.kind == DEVKIND_PLOTTER ||
        !device->TracePixels(*record.shapes, PAINTEDPART::Whole, whole) ||
        !device->TracePixels(*record.shapes, PAINTEDPART::Inside, inside)) {
        return false;
    }
    CSolidFill pen(static_cast<const CSolidLine*>(record.line)->color);
    const std::array<POINTLIST, 2> ring{whole.shapes[0], inside.shapes[0]};
    clipper->DrawPolyPolygon(ring, pen, *GreNoLine);
    clipper->DrawPolyPolygon({&ring[1], 1}, *record.fill, *GreNoLine);
    return true;
}

// Closed figures are filled together, so that they can be holes in one another, and open ones lie
// over them.
bool CRenderContext::DrawClipped(const DRAWREC& record)
{
    if (DrawTracedClipped(record)) return true;
    SHAPELIST traced;
    const bool isTraced =
        record.line->IsNone() && device->TracePixels(*record.shapes, PAINTEDPART::Bare, traced);
    POLYLIST polygons, lines;
    for (const SHAPEREC& shape : (isTraced ? traced : *record.shapes).shapes) {
        POINTBUF outline;
        if (!device->AppendOutline(shape, outline)) return false;
        if (IsDashedBackward(*record.shapes, *record.line, *device))
            std::ranges::reverse(outline.points);
        GeoPolyListAdopt(shape.closed ? polygons : lines, std::move(outline));
    }
    const auto drawLines = [&] {
        for (const POINTLIST& open : lines.polygons)
            clipper->DrawPolyline(open.points, *record.line);
    };
    if (DrawsFrontFirst()) drawLines();
    if (!polygons.polygons.empty())
        clipper->DrawPolyPolygon(polygons.polygons, *record.fill, *record.line);
    if (!DrawsFrontFirst()) drawLines();
    return true;
}
