// The shape calls: logical coordinates become device pixels, which are painted, or collected while
// a path is open. Metafile contexts write the calls down as they come.
#include "platform/device/device_context.h"
#include "platform/drawing/figure_painter.h"
#include "platform/drawing/polygon_spans.h"
#include "platform/drawing/round_figures.h"
#include "platform/drawing/thread_memory.h"
#include "platform/metafile/metafile_recorder.h"

#include <algorithm>
#include <climits>
#include <new>
#include <utility>

namespace
{

constexpr int kCurveMode = 2; // Polygon takes the points of Bezier segments

// Two lists, because the control points in one are still read while the curve grows in the other.
// Each thread has its own pair, and a span into either list holds only until the next use of that
// list on the same thread.
struct SCRATCHPOINTS { // of one call
    std::vector<POINT> mapped, curve;
};

// One unsigned comparison checks both ends of a range. An x of -kDeviceLimit becomes 0 and passes,
// while one less wraps around to 4294967295 and fails. The results are gathered without leaving
// early, and no points at all count as within the limit.
bool AreWithinDeviceLimit(std::span<const POINT> points)
{
    constexpr uint32_t kRange = 2 * uint32_t(kDeviceLimit);
    bool areWithin = true;
    for (const POINT& point : points) {
        areWithin &= uint32_t(point.x) + kDeviceLimit <= kRange;
        areWithin &= uint32_t(point.y) + kDeviceLimit <= kRange;
    }
    return areWithin;
}

// Mostly nothing needs mapping, and the caller's own points serve.
std::span<const POINT> ToDevice(const DeviceContext& context, std::span<const POINT> points)
{
    const CoordinateMapping& mapping = context.state.mapping;
    // Points beyond the limit go through the mapping even if it is the identity, so the caller's
    // own points are used only when both conditions hold.
    if (mapping.IsIdentity() && AreWithinDeviceLimit(points)) return points;
    std::vector<POINT>& mapped = ThreadMemory<SCRATCHPOINTS>().mapped;
    mapped.resize(points.size());
    std::transform(points.begin(), points.end(), mapped.begin(),
                   [&mapping](POINT point) { return mapping.ToDevice(point); });
    // This is a view of the thread's list, not a copy. Whoever needs the points after the next
    // mapping has to copy them, as the paths do.
    return mapped;
}

std::span<const POINT> FlattenCurve(std::span<const POINT> controls)
{
    // The controls may themselves be a view of the mapped list, so the curve must not be written
    // there. BezierPoints appends, hence the clearing first.
    std::vector<POINT>& curve = ThreadMemory<SCRATCHPOINTS>().curve;
    curve.clear();
    BezierPoints(controls, curve);
    return curve;
}

// The first point stands alone and each segment adds three, so 4, 7 and 10 are right and 5 or 6
// are not. A single point also leaves a remainder of 1, which is why the lower bound is needed.
bool IsCurveCount(size_t count)
{
    return count >= 4 && count % 3 == 1;
}

// A path is absent, open or ended. Null is returned for both of the others, so after EndPath the
// figures are painted again while the ended path waits for StrokeAndFillPath.
RecordedPath* OpenPath(DeviceContext& context)
{
    std::optional<RecordedPath>& path = context.state.path;
    return path && path->open ? &*path : nullptr;
}

// Only lines that are not closed depend on this: a raster display leaves out their last pixel,
// other devices paint it.
FigureEnds OpenEnds(const DeviceContext& context)
{
    return context.driver->Capability(TECHNOLOGY) == DT_RASDISPLAY ? FigureEnds::WithoutLastPixel
                                                                   : FigureEnds::WithLastPixel;
}

// Figures in device pixels that a path can hold.
int DrawPolygons(DeviceContext& context, std::span<const POINT> points, std::span<const int> counts)
{
    if (RecordedPath* path = OpenPath(context)) {
        for (const int count : counts) {
            // The points are copied, as they may lie in the caller's memory or in the thread's
            // list. With counts of 3 and 4 the first figure gets points 0 to 2, the span then
            // moves on by 3, and the second gets points 3 to 6. The counts must not add up to more
            // than there are points.
            path->figures.push_back({{points.begin(), points.begin() + count}, true});
            points = points.subspan(size_t(count));
        }
    } else {
        PaintPolygons(context, points, counts);
    }
    return 1;
}

int DrawPolyline(DeviceContext& context, std::span<const POINT> points)
{
    if (RecordedPath* path = OpenPath(context)) {
        path->figures.push_back({{points.begin(), points.end()}, false});
    } else {
        PaintPolyline(context, points, OpenEnds(context));
    }
    return 1;
}

// Figures within a box, which the first four arguments give. Paths don't take them.
template <class Paint>
int DrawInBox(HDC dc, uint16_t function, std::initializer_list<int> arguments, Paint&& paint)
try {
    DeviceContext* context = FindContext(dc);
    if (!context) return 0;
    if (MetafileRecorder* recorder = context->Recorder()) {
        // Metafiles get the arguments in logical coordinates, and all of them, including those
        // after the box. This comes before any mapping, and nothing is painted.
        return recorder->Record(function, arguments);
    }
    if (OpenPath(*context)) return 0;
    // At least four arguments are needed here. Further ones are left to the paint function, which
    // has to capture them itself.
    const int* side = arguments.begin();
    paint(*context, context->state.mapping.ToDevice(RECT{side[0], side[1], side[2], side[3]}));
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

// Scaled, the middle of a box and a ray through it may be rounded apart. The ray stays level or
// upright, or else the sides of slices would bend.
int KeepStraight(int ray, int first, int last, int mapped, int centre)
{
    // The sum is taken in 64 bits, so that large coordinates can't overflow. The shift rounds
    // down: a box from 0 to 9 has its middle at 4, and a ray through x = 4 gets exactly the x of
    // the mapped centre. Any other ray keeps its mapped place.
    return ray == (int64_t{first} + last) >> 1 ? centre : mapped;
}

// The last four arguments are points on the rays at which the arc starts and ends.
template <class Paint>
int DrawArc(HDC dc, uint16_t function, std::initializer_list<int> arguments, Paint&& paint)
{
    return DrawInBox(dc, function, arguments, [&](DeviceContext& context, const RECT& box) {
        // An arc out of sight still counts as drawn, as DrawInBox returns 1 whatever happens in
        // here.
        if (!CanBeSeen(context, {box.left, box.top, box.right, box.bottom})) return;
        const int* const side = arguments.begin();
        const POINT centre = ArcCenter(box);
        // Each axis is compared with the logical box on its own, so a ray may be straightened in
        // x, in y or in both.
        const auto mapRay = [&](int x, int y) {
            const POINT mapped = context.state.mapping.ToDevice(POINT{x, y});
            return POINT{KeepStraight(x, side[0], side[2], mapped.x, centre.x),
                         KeepStraight(y, side[1], side[3], mapped.y, centre.y)};
        };
        std::vector<POINT>& arc = ThreadMemory<SCRATCHPOINTS>().curve;
        // ArcPoints appends, so points of an earlier curve or arc would otherwise become part of
        // this one.
        arc.clear();
        ArcPoints(box, mapRay(side[4], side[5]), mapRay(side[6], side[7]), arc);
        // The list is handed over so that it can be changed, which Pie uses to add a corner.
        if (!arc.empty()) paint(context, box, arc);
    });
}

// Paints at once without asking for a path, because DrawInBox has already turned down contexts
// with an open one.
void PaintPolygon(DeviceContext& context, std::span<const POINT> points)
{
    const int count = int(points.size());
    PaintPolygons(context, points, {&count, 1});
}

} // namespace

int Polygon(HDC dc, const POINT* points, int count)
try {
    DeviceContext* context = FindContext(dc);
    if (!context || !points || count < 2) return 0;
    std::span<const POINT> figure(points, size_t(count));
    if (MetafileRecorder* recorder = context->Recorder()) {
        return recorder->RecordPoints(META_POLYGON, figure);
    }
    // Mapping comes before flattening, so that the curve is divided into points in device pixels.
    figure = ToDevice(*context, figure);
    if (context->driver->PolyMode() == kCurveMode) {
        if (!IsCurveCount(figure.size())) return 0;
        figure = FlattenCurve(figure);
        // The count is passed on by its address and has to match the flattened points, no longer
        // the control points that the caller counted.
        count = int(figure.size());
    }
    return DrawPolygons(*context, figure, {&count, 1});
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int Polyline(HDC dc, const POINT* points, int count)
try {
    DeviceContext* context = FindContext(dc);
    if (!context || !points || count < 2) return 0;
    const std::span<const POINT> line(points, size_t(count));
    if (MetafileRecorder* recorder = context->Recorder()) {
        return recorder->RecordPoints(META_POLYLINE, line);
    }
    return DrawPolyline(*context, ToDevice(*context, line));
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int MoveToEx(HDC dc, int x, int y, POINT* old)
{
    DeviceContext* context = FindContext(dc);
    if (!context) return 0;
    MetafileRecorder* recorder = context->Recorder();
    // If the record can't be written, the position stays as it was, so that the context and the
    // metafile agree.
    if (recorder && !recorder->Record(META_MOVETO, {x, y})) return 0;
    // The position is kept in logical coordinates. LineTo maps it when it draws, so a mapping
    // changed in between applies to the start of the line too.
    const POINT position = std::exchange(context->state.position, {x, y});
    if (old) *old = position;
    return 1;
}

int GetCurrentPositionEx(HDC dc, POINT* position)
{
    const DeviceContext* context = FindContext(dc);
    if (!context || !position) return 0;
    *position = context->state.position;
    return 1;
}

int LineTo(HDC dc, int x, int y)
try {
    DeviceContext* context = FindContext(dc);
    // With an open path nothing is drawn or collected, and the position doesn't move.
    if (!context || OpenPath(*context)) return 0;
    const POINT line[] = {context->state.position, {x, y}};
    if (MetafileRecorder* recorder = context->Recorder()) {
        if (!recorder->Record(META_LINETO, {x, y})) return 0;
    } else {
        // The last pixel is left out on every device, without asking OpenEnds. The next LineTo
        // starts on that pixel, so joined lines don't paint it twice.
        PaintPolyline(*context, ToDevice(*context, line), FigureEnds::WithoutLastPixel);
    }
    // Reached only once the line is recorded or painted. After a failure the next line still
    // starts at the old position.
    context->state.position = {x, y};
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int PolyPolygon(HDC dc, const POINT* points, const int* counts, int figures)
try {
    DeviceContext* context = FindContext(dc);
    if (!context || !points || !counts || figures < 1) return 0;
    const std::span<const int> sizes(counts, size_t(figures));
    size_t total = 0;
    for (const int count : sizes) {
        // A negative count would turn into a huge size in the sum below. A count of 0 is let
        // through.
        if (count < 0) return 0;
        total += size_t(count);
    }
    const std::span<const POINT> all(points, total);
    if (MetafileRecorder* recorder = context->Recorder()) {
        return recorder->RecordPolyPolygon(all, sizes);
    }
    return DrawPolygons(*context, ToDevice(*context, all), sizes);
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int PolyBezier(HDC dc, const POINT* points, uint32_t count)
try {
    DeviceContext* context = FindContext(dc);
    // Curves are not recorded: a metafile context gets 0, as does a number of points that doesn't
    // make whole segments.
    if (!context || context->Recorder() || !points || !IsCurveCount(count)) return 0;
    const std::span<const POINT> controls = ToDevice(*context, {points, count});
    // A Bezier curve stays within the bounds of its control points, so if these can't be seen, the
    // flattening can be spared. An open path needs the curve all the same, since it is collected
    // rather than painted.
    if (!OpenPath(*context) && !CanBeSeen(*context, BoundsOf(controls))) return 1;
    return DrawPolyline(*context, FlattenCurve(controls));
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int Rectangle(HDC dc, int left, int top, int right, int bottom)
{
    return DrawInBox(dc, META_RECTANGLE, {left, top, right, bottom},
                     [](DeviceContext& context, const RECT& box) { PaintBox(context, box, 0, 0); });
}

int Ellipse(HDC dc, int left, int top, int right, int bottom)
{
    // The same painting as for Rectangle, with the other extreme for the corners: INT_MAX instead
    // of 0, so that they take up the whole box.
    return DrawInBox(
        dc, META_ELLIPSE, {left, top, right, bottom},
        [](DeviceContext& context, const RECT& box) { PaintBox(context, box, INT_MAX, INT_MAX); });
}

int RoundRect(HDC dc, int left, int top, int right, int bottom, int width, int height)
{
    return DrawInBox(dc, META_ROUNDRECT, {left, top, right, bottom, width, height},
                     [=](DeviceContext& context, const RECT& box) {
                         const CoordinateMapping& mapping = context.state.mapping;
                         // A width or height can be negative after mapping, for instance where an
                         // axis is mirrored. Only the size of the corners matters, hence the
                         // absolute values.
                         PaintBox(context, box, std::abs(mapping.WidthToDevice(width)),
                                  std::abs(mapping.HeightToDevice(height)));
                     });
}

int Arc(HDC dc, int left, int top, int right, int bottom, int xStart, int yStart, int xEnd,
        int yEnd)
{
    return DrawArc(dc, META_ARC, {left, top, right, bottom, xStart, yStart, xEnd, yEnd},
                   [](DeviceContext& context, const RECT&, const std::vector<POINT>& arc) {
                       // The last pixel is painted on every device, whereas Polyline leaves this
                       // to OpenEnds.
                       PaintPolyline(context, arc, FigureEnds::WithLastPixel);
                   });
}

int Chord(HDC dc, int left, int top, int right, int bottom, int xStart, int yStart, int xEnd,
          int yEnd)
{
    return DrawArc(dc, META_CHORD, {left, top, right, bottom, xStart, yStart, xEnd, yEnd},
                   [](DeviceContext& context, const RECT&, const std::vector<POINT>& arc) {
                       // Only the arc's points are passed. Being a polygon, the figure closes
                       // itself with the straight line from the last point to the first.
                       PaintPolygon(context, arc);
                   });
}

int Pie(HDC dc, int left, int top, int right, int bottom, int xStart, int yStart, int xEnd,
        int yEnd)
{
    return DrawArc(dc, META_PIE, {left, top, right, bottom, xStart, yStart, xEnd, yEnd},
                   [](DeviceContext& context, const RECT& box, std::vector<POINT>& arc) {
                       // The centre follows the last point of the arc, so the polygon runs along
                       // the arc, in to the centre and back out to the start. It is the same
                       // centre that DrawArc used to keep rays straight.
                       arc.push_back(ArcCenter(box));
                       PaintPolygon(context, arc);
                   });
}

int BeginPath(HDC dc)
{
    DeviceContext* context = FindContext(dc);
    if (!context || context->Recorder()) return 0;
    // A path that is already there, open or ended, is dropped with its figures, and an empty one
    // takes its place.
    context->state.path.emplace().open = true;
    return 1;
}

int EndPath(HDC dc)
{
    DeviceContext* context = FindContext(dc);
    RecordedPath* path = context ? OpenPath(*context) : nullptr;
    if (!path) return 0;
    path->open = false;
    return 1;
}

// Uses the path up.
int StrokeAndFillPath(HDC dc)
try {
    DeviceContext* context = FindContext(dc);
    // The path must have been ended. An open one is left alone, and the call returns 0.
    if (!context || !context->state.path || context->state.path->open) return 0;
    std::vector<POINT> points;
    std::vector<int> counts;
    std::vector<FigureEnds> ends;
    // The figures are joined into one list of points, with one count and one kind of end for each
    // figure in the same order.
    for (const RecordedPath::Figure& figure : context->state.path->figures) {
        points.insert(points.end(), figure.points.begin(), figure.points.end());
        counts.push_back(int(figure.points.size()));
        ends.push_back(figure.closed ? FigureEnds::Closed : OpenEnds(*context));
    }
    // Collecting comes first, so if memory runs out there, the path is still whole. From here on
    // it is gone, even if the painting fails.
    context->state.path.reset();
    PaintPolygons(*context, points, counts, ends);
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}
