// Figures that the context knows are drawn by one call. The others become polygons and polylines
// within the coordinates that it takes.
#include "colour/engine_settings.h"
#include "engine/device/coordinate_clamp.h"
#include "engine/device/dc_state.h"
#include "engine/device/gdi_device.h"
#include "engine/engine_start.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/solid_line.h"
#include "engine/value_guard.h"
#include "geometry/points/covered_outline.h"
#include "geometry/points/polygon_list.h"
#include "geometry/points/polyline_simplification.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "platform/drawing/round_figures.h"

#include <algorithm>
#include <array>
#include <utility>

namespace
{

// Above both, figure sets are thinned before they are drawn.
constexpr size_t kManyPolygons = 101, kManyPoints = 20001;
constexpr int32_t kBezierPolygons = 2; // of SET_POLY_MODE

// A figure covers at least one pixel.
RECT ToCoveredBox(const RECT& box)
{
    const int64_t right = box.right == box.left ? int64_t(box.left) + 1 : box.right;
    const int64_t bottom = box.bottom == box.top ? int64_t(box.top) + 1 : box.bottom;
    return {box.left, box.top, GeoSaturate(right), GeoSaturate(bottom)};
}

// The most dots that one pixel of a screen can hide.
int32_t GetScreenPixel(const DEVICEINFO& info)
{
    return info.logPixelsX / GreScreenInfo.logPixelsX;
}

bool IsBox(const SHAPEREC& shape)
{
    return shape.kind == SHAPE_RECT || shape.kind == SHAPE_ROUNDRECT || shape.kind == SHAPE_ELLIPSE;
}

// The calls leave out right and bottom.
RECT ToDrawnBox(const RECT& box)
{
    const RECT covered = ToCoveredBox(box);
    return {covered.left, covered.top, GeoSaturate(int64_t{covered.right} + 1),
            GeoSaturate(int64_t{covered.bottom} + 1)};
}

struct ARCCALL {
    RECT box;
    POINT start, end;
};

// The calls leave out right and bottom, and run counter-clockwise. Ellipses are arcs that begin and
// end at their left.
ARCCALL ToArcCall(const SHAPEREC& arc)
{
    if (arc.kind == SHAPE_ELLIPSE) {
        const POINT left{arc.box.left, GeoRectCentre(arc.box).y};
        return {ToDrawnBox(arc.box), left, left};
    }
    const RECT& box = arc.box;
    const RECT drawn{box.left, box.top, GeoSaturate(int64_t{box.right} + 1),
                     GeoSaturate(int64_t{box.bottom} + 1)};
    if (arc.clockwise) return {drawn, arc.arcEnd, arc.arcStart};
    return {drawn, arc.arcStart, arc.arcEnd};
}

// Adds the next row to one side of an outline. Rows that end at the same column share an edge.
void AddRow(std::vector<POINT>& side, int32_t column, int32_t row)
{
    if (!side.empty() && side.back().x == column) {
        side.back().y = row + 1;
    } else {
        side.insert(side.end(), {{column, row}, {column, row + 1}});
    }
}

// Thin pens cover the pixels at the edge, and the fill the others. Without a pen it covers all but
// the last one of each row, and only those that have others below them; dots are one pixel smaller.
std::vector<POINT> TraceRoundBox(const RECT& box, SIZE corner, PAINTEDPART part)
{
    const SIZE extent = GeoRectExtent(box);
    if (part == PAINTEDPART::Bare && std::max(extent.cx, extent.cy) <= kLargestDot + 1) {
        return TraceRoundBox({box.left, box.top, box.right - 1, box.bottom - 1}, corner,
                             PAINTEDPART::Whole);
    }
    const BoxFigure figure(box, corner.cx, corner.cy);
    const size_t rows = size_t(std::max(extent.cy, 0));
    std::vector<POINT> outline, right;
    outline.reserve(4 * rows);
    right.reserve(2 * rows);
    RowSpan above{0, 0}, row = figure.Row(box.top), below;
    for (int32_t y = box.top; y < box.bottom; ++y, above = row, row = below) {
        below = figure.Row(y + 1);
        RowSpan painted = row;
        if (part == PAINTEDPART::Inside) {
            painted = MeetRows({row.left + 1, row.right - 1}, MeetRows(above, below));
        } else if (part != PAINTEDPART::Whole) {
            painted = MeetRows({row.left, row.right - 1}, below);
        }
        if (painted.IsEmpty()) continue;
        AddRow(outline, painted.left, y);
        AddRow(right, painted.right, y);
    }
    outline.insert(outline.end(), right.rbegin(), right.rend());
    return outline;
}

std::vector<POINT> TraceBox(const RECT& box, PAINTEDPART part)
{
    const int before = part == PAINTEDPART::Inside, behind = part != PAINTEDPART::Whole;
    const int32_t left = GeoSaturate(int64_t{box.left} + before);
    const int32_t top = GeoSaturate(int64_t{box.top} + before);
    const int32_t right = std::max(left, GeoSaturate(int64_t{box.right} - behind));
    const int32_t bottom = std::max(top, GeoSaturate(int64_t{box.bottom} - behind));
    return {{left, top}, {left, bottom}, {right, bottom}, {right, top}};
}

// Where a line goes on, so that its last pixel shows.
POINT GetNextPixel(POINT last)
{
    return {GeoSaturate(int64_t{last.x} + 1), last.y};
}

POINT ThirdOfWay(POINT from, POINT to)
{
    return {from.x + int32_t((int64_t(to.x) - from.x) / 3),
            from.y + int32_t((int64_t(to.y) - from.y) / 3)};
}

// A last segment that lacks points becomes a whole one: three points are a quadratic curve, two a
// straight line.
void CompleteLastSegment(std::vector<POINT>& points)
{
    const size_t count = points.size();
    if (count % 3 == 0 && count > 0) {
        const POINT from = points[count - 3], control = points[count - 2], to = points[count - 1];
        points[count - 2] = ThirdOfWay(control, from);
        points[count - 1] = ThirdOfWay(control, to);
        points.push_back(to);
    } else if (count % 3 == 2) {
        const POINT from = points[count - 2], to = points[count - 1];
        points.back() = from;
        points.insert(points.end(), 2, to);
    }
}

// Whether the alternate rule would leave holes in the figures; then also what they cover.
bool CoverTwice(const SHAPELIST& shapes, POLYLIST& covered)
{
    if (shapes.shapes.size() == 1 && IsBox(shapes.shapes[0])) return false;
    for (const SHAPEREC& shape : shapes.shapes) {
        POINTBUF outline;
        if (!shape.closed) continue;
        if (!ShapeAppendPolyline(shape, outline)) return false;
        GeoPolyListAdopt(covered, std::move(outline));
    }
    return GeoCloseHoles(covered);
}

} // namespace

bool CGdiDevice::DrawShapes(const SHAPELIST& shapes)
{
    if (!state) return false;
    const bool closed = ShapeListIsFillable(shapes);
    ApplyClipAndMode();
    const bool isDashed = line && LineIsDashed(*line);
    if (!closed || !isDashed || !fill || !fill->GetDeviceHatch().opaque) {
        ApplyBrush(closed);
        ApplyPen();
        return DrawFigures(shapes);
    }
    // The hatch needs an opaque background, the dashes a transparent one.
    const auto drawHatch = [&] {
        const ValueGuard noLine(line, GreNoLine);
        ApplyBrush(true);
        ApplyPen();
        return DrawFigures(shapes);
    };
    const auto drawDashes = [&] {
        ApplyBrush(false);
        ApplyPen();
        return DrawFigures(shapes);
    };
    return drawHatch() && drawDashes();
}

bool CGdiDevice::DrawPolyline(std::span<const POINT> points, bool closed)
{
    if (!state) return false;
    ApplyClipAndMode();
    ApplyBrush(closed);
    ApplyPen();
    return DrawPoints(points, closed);
}

bool CGdiDevice::AppendOutline(const SHAPEREC& shape, POINTBUF& line) const
{
    const bool isRound = shape.kind == SHAPE_ELLIPSE || shape.kind == SHAPE_ARC;
    if (!isRound || !KnowsPixels()) return COutputDevice::AppendOutline(shape, line);
    const ARCCALL arc = ToArcCall(shape);
    const auto first = ptrdiff_t(line.points.size());
    ArcPoints(arc.box, arc.start, arc.end, line.points);
    if (shape.pie) line.points.push_back(ArcCenter(arc.box));
    if (shape.clockwise) std::reverse(line.points.begin() + first, line.points.end());
    return true;
}

// Several figures are drawn as polygons, and those without end seem straight wherever they are
// seen.
bool CGdiDevice::TracePixels(const SHAPELIST& shapes, PAINTEDPART part, SHAPELIST& traced) const
{
    constexpr int64_t kMostRows = 1 << 14;
    if (!KnowsPixels() || shapes.shapes.size() != 1) return false;
    const SHAPEREC& shape = shapes.shapes[0];
    if (shape.kind == SHAPE_ARC && part != PAINTEDPART::Whole) {
        POINTBUF slice;
        if (!AppendOutline(shape, slice)) return false;
        traced = ShapeListInitSingle(ShapeInitPoints(SHAPE_POLYLINE, slice.points, shape.closed));
        return true;
    }
    const bool isRound = shape.kind != SHAPE_RECT;
    const RECT box = ToDrawnBox(shape.box);
    const SIZE extent = GeoRectExtent(box);
    if (!IsBox(shape) || (isRound && extent.cy > kMostRows)) return false;
    const SIZE corner = shape.kind == SHAPE_ELLIPSE ? extent : SIZE{shape.corner.x, shape.corner.y};
    SHAPEREC outline = ShapeInitPoints(SHAPE_POLYLINE, {}, true);
    outline.points = isRound ? TraceRoundBox(box, corner, part) : TraceBox(box, part);
    traced = ShapeListInitSingle(std::move(outline));
    return true;
}

// Closed figures are drawn together, so that they can be holes in one another, and open ones over
// them.
bool CGdiDevice::DrawFigures(const SHAPELIST& shapes)
{
    if (info.kind == DEVKIND_METAFILE && fillMode == WINDING && fill && fill->kind != FILL_NONE) {
        if (POLYLIST covered; CoverTwice(shapes, covered)) return RecordCovered(shapes, covered);
    }
    if (shapes.shapes.size() == 1) return DrawFigure(shapes.shapes[0]); // nearly always
    bool drawn = true;
    const auto drawEach = [&](bool closed) {
        for (const SHAPEREC& figure : shapes.shapes) {
            if (figure.closed == closed) drawn &= DrawFigure(figure);
        }
    };
    if (std::ranges::count(shapes.shapes, true, &SHAPEREC::closed) > 1) {
        drawn = DrawPolyPolygon(shapes);
    } else {
        drawEach(true);
    }
    drawEach(false);
    return drawn;
}

// Many who play metafiles know the alternate rule only. They find the outline of all that is
// covered, and lines, which show each side, by themselves.
bool CGdiDevice::RecordCovered(const SHAPELIST& shapes, const POLYLIST& covered)
{
    SHAPELIST figures;
    for (const POINTLIST& polygon : covered.polygons)
        figures.shapes.push_back(ShapeInitPoints(SHAPE_POLYLINE, polygon.points, true));
    const auto drawFill = [&] {
        const ValueGuard noLine(line, GreNoLine);
        const ValueGuard eitherRule(fillMode, uint32_t(ALTERNATE));
        ApplyPen();
        return DrawFigures(figures);
    };
    const auto drawLines = [&] {
        const ValueGuard noFill(fill, GreNoFill);
        ApplyBrush(false);
        ApplyPen();
        return DrawFigures(shapes);
    };
    return drawFill() && (!HasPen() || drawLines());
}

bool CGdiDevice::DrawFigure(const SHAPEREC& shape)
{
    const bool isPlayed = info.kind == DEVKIND_METAFILE && shape.closed;
    if (isPlayed && shape.kind != SHAPE_POLYLINE && NeedsPoints(shape)) return DrawByPoints(shape);
    switch (shape.kind) {
    case SHAPE_POLYLINE:
        return DrawPoints(shape.points, shape.closed, ReachesEnd());
    case SHAPE_ELLIPSE:
    case SHAPE_RECT:
    case SHAPE_ROUNDRECT:
        return DrawBox(shape) || DrawCurve(shape);
    case SHAPE_ARC:
        return DrawArc(shape);
    default:
        return DrawCurve(shape);
    }
}

// Whoever plays a metafile has larger or smaller pixels. The calls leave out the last of them where
// there is no pen, boxes end one before lines do, and thin figures vanish: there would be gaps
// between figures that touch, and lines would be missing.
bool CGdiDevice::NeedsPoints(const SHAPEREC& shape) const
{
    const SIZE extent = GeoRectExtent(shape.box);
    return !HasPen() || shape.kind == SHAPE_RECT ||
           (IsBox(shape) && std::min(extent.cx, extent.cy) <= GetScreenPixel(info));
}

bool CGdiDevice::DrawByPoints(const SHAPEREC& shape)
{
    SHAPEREC covering = shape;
    covering.box = ToCoveredBox(shape.box);
    // Only slices within a quadrant would take up the last unit of an odd height.
    if (shape.kind == SHAPE_ARC && GeoRectExtent(covering.box).cy % 2 != 0) --covering.box.bottom;
    const bool isDrawn = ShapeFlatten(covering, true) && DrawPoints(covering.points, true);
    if (IsBox(shape) && !HasPen() && fill && fill->kind == FILL_SOLID) ShowThinBox(covering.box);
    return isDrawn;
}

// Screens show boxes however thin they are. So does a player that finds a line along one edge: it
// covers no pixel but the first ones of the box.
void CGdiDevice::ShowThinBox(const RECT& box)
{
    const SIZE extent = GeoRectExtent(box);
    const int32_t pixel = GetScreenPixel(info);
    const bool isNarrow = extent.cx <= pixel, isFlat = extent.cy <= pixel;
    if (!isNarrow && !isFlat) return;
    state->SelectPen({PS_SOLID, {0, 0}, ColorToColorRef(fill->GetColor1())});
    const POINT from{box.left, box.top};
    const POINT to = isNarrow ? POINT{box.left, box.bottom} : POINT{box.right, box.top};
    DrawPoints(std::array{from, to}, isNarrow && isFlat); // as a closed line even a dot shows
    ApplyPen();
}

bool CGdiDevice::DrawBox(const SHAPEREC& shape)
{
    const HDC dc = GetDC();
    const RECT box = ToDrawnBox(shape.box);
    if (shape.kind == SHAPE_ELLIPSE) return Ellipse(dc, box.left, box.top, box.right, box.bottom);
    if (shape.kind == SHAPE_RECT) return Rectangle(dc, box.left, box.top, box.right, box.bottom);
    return RoundRect(dc, box.left, box.top, box.right, box.bottom, shape.corner.x, shape.corner.y);
}

bool CGdiDevice::DrawArc(const SHAPEREC& shape)
{
    const auto [box, start, end] = ToArcCall(shape);
    const auto draw = shape.pie ? Pie : shape.closed ? Chord : Arc;
    return draw(GetDC(), box.left, box.top, box.right, box.bottom, start.x, start.y, end.x, end.y);
}

bool CGdiDevice::DrawCurve(const SHAPEREC& shape)
{
    const bool canBend =
        info.caps & DEVCAPS_POLY_MODE ||
        (!shape.closed && GreSettings.enablePolyBezier && info.kind != DEVKIND_METAFILE);
    if (canBend) return DrawBezier(shape);
    outline.points.clear();
    return AppendOutline(shape, outline) && DrawPoints(outline.points, shape.closed, ReachesEnd());
}

bool CGdiDevice::DrawBezier(const SHAPEREC& shape)
{
    SHAPEREC curve = shape;
    if (!ShapeToBezier(curve)) return false;
    std::vector<POINT>& points = curve.points;
    CompleteLastSegment(points);
    const HDC dc = GetDC();
    if (!shape.closed) {
        if (points.size() < 2) return true;
        if (const POINT last = points.back(); ReachesEnd())
            points.insert(points.end(), {last, last, GetNextPixel(last)});
        return PolyBezier(dc, points.data(), uint32_t(points.size()));
    }
    if (points.size() < 3) return true;
    int32_t mode = kBezierPolygons;
    mode = Escape(dc, SET_POLY_MODE, sizeof mode, &mode, nullptr);
    const bool drawn = Polygon(dc, points.data(), int(points.size()));
    Escape(dc, SET_POLY_MODE, sizeof mode, &mode, nullptr);
    return drawn;
}

// Appends what the context takes of a figure; answers how many points that are.
size_t CGdiDevice::AppendFigure(std::span<const POINT> points, bool closed)
{
    const size_t start = clamped.size();
    size_t count = GreAppendClamped(clamped, points, closed);
    if (info.kind == DEVKIND_METAFILE && closed && count > kMostRecordedPoints) {
        count = GeoThinPolyline(std::span(clamped).subspan(start), kMostRecordedPoints);
        clamped.resize(start + count);
    }
    return count;
}

// Displays leave out the last pixel of a line, which suits dashes only.
bool CGdiDevice::ReachesEnd() const
{
    return info.kind == DEVKIND_DISPLAY && HasPen() && !LineIsDashed(*line);
}

bool CGdiDevice::DrawPoints(std::span<const POINT> points, bool closed, bool reachesEnd)
{
    clamped.clear();
    int count = int(AppendFigure(points, closed));
    if (closed) return count < 3 || Polygon(GetDC(), clamped.data(), count);
    if (reachesEnd && count > 1) {
        clamped.push_back(GetNextPixel(clamped.back()));
        ++count;
    }
    // Longer lines than a record takes go on in the next one.
    const int most = info.kind == DEVKIND_METAFILE ? int(kMostRecordedPoints) : INT32_MAX;
    bool drawn = true;
    for (int first = 0; first + 1 < count; first += std::min(most, count) - 1)
        drawn &= Polyline(GetDC(), &clamped[size_t(first)], std::min(most, count - first)) != 0;
    return drawn;
}

bool CGdiDevice::DrawPolyPolygon(const SHAPELIST& shapes)
{
    clamped.clear();
    counts.clear();
    for (const SHAPEREC& shape : shapes.shapes) {
        if (!shape.closed) continue;
        outline.points.clear();
        if (!AppendOutline(shape, outline)) return false;
        const size_t start = clamped.size();
        const size_t count = AppendFigure(outline.points, true);
        if (count > 2) {
            counts.push_back(int(count));
            continue;
        }
        if (count == 2) Polyline(GetDC(), &clamped[start], 2);
        clamped.resize(start);
    }
    if (counts.size() >= kManyPolygons && clamped.size() >= kManyPoints) ThinPolygons();
    if (counts.empty()) return true;
    if (counts.size() == 1) return Polygon(GetDC(), clamped.data(), counts[0]);
    if (info.kind == DEVKIND_METAFILE && counts.size() > kMostRecordedPoints) return RecordJoined();
    return PolyPolygon(GetDC(), clamped.data(), counts.data(), int(counts.size()));
}

// A record counts no more outlines than points. So some become one, by ways from the first to the
// others and back, which no fill shows; lines would, and are drawn alone.
bool CGdiDevice::RecordJoined()
{
    const size_t together = (counts.size() + kMostRecordedPoints - 1) / kMostRecordedPoints;
    std::vector<POINT> joined;
    std::vector<int> joinedCounts;
    const POINT* figure = clamped.data();
    for (size_t first = 0; first < counts.size(); first += together) {
        const size_t start = joined.size(), end = std::min(first + together, counts.size());
        for (size_t i = first; i < end; ++i) {
            joined.insert(joined.end(), figure, figure + counts[i]);
            figure += counts[i];
            if (i > first) joined.push_back(POINT(joined[start]));
        }
        const size_t count = GeoThinPolyline(std::span(joined).subspan(start), kMostRecordedPoints);
        joined.resize(start + count);
        joinedCounts.push_back(int(count));
    }
    state->SelectPen({PS_NULL, {0, 0}, 0});
    bool drawn = PolyPolygon(GetDC(), joined.data(), joinedCounts.data(), int(joinedCounts.size()));
    ApplyPen();
    if (!HasPen()) return drawn;
    figure = clamped.data();
    for (const int count : counts) {
        drawn &= Polyline(GetDC(), figure, count) != 0;
        figure += count;
    }
    return drawn;
}

void CGdiDevice::ThinPolygons()
{
    POINT* from = clamped.data();
    POINT* to = from;
    for (int& count : counts) {
        const size_t left = GeoSimplifyPolyline({from, size_t(count)}, false, 1);
        to = std::copy_n(from, left, to);
        from += count;
        count = int(left);
    }
}
