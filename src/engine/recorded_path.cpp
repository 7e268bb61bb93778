// Figures open and close like brackets while shapes come in; the finished path leaves as one shape
// for each figure.
#include "engine/recorded_path.h"

#include "engine/device/output_device.h"
#include "geometry/curves/box_outlines.h"
#include "geometry/points/function_ref.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/point_buffer.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"

#include <array>
#include <utility>

namespace
{

// A straight segment to where an arc or a Bezier begins; the other kinds bring their own.
void ConnectTo(POINTBUF& outline, const SHAPEREC& shape)
{
    // The first shape of a figure has nothing to be joined to.
    if (outline.points.empty()) return;
    const POINT end = outline.points.back();
    // Cubic points come in threes after the first. Repeating `end` gives the two control points of
    // a straight segment, and the Bezier's own first point, appended next by the caller, completes
    // it. An empty Bezier would leave the two dangling.
    if (shape.kind == SHAPE_BEZIER && !shape.points.empty()) {
        GeoPointBufAppend(outline, std::array{end, end});
    } else if (shape.kind == SHAPE_ARC) {
        // Converted into a scratch buffer just to learn where the arc starts. If that is where the
        // outline ends, no segment is needed.
        POINTBUF arc;
        ShapeAppendBezier(shape, arc);
        const POINT start = arc.points.front();
        if (start != end) GeoPointBufAppend(outline, std::array{end, end, start});
    }
}

// Circles and arcs have the pixels that they have by themselves.
bool AppendOutline(POINTBUF& outline, const SHAPEREC& shape, const COutputDevice& device,
                   bool hasLine)
{
    // Receives the traced pixels. If tracing fails, or the ellipse has a line, the device's own
    // outline is used below.
    SHAPELIST filled;
    if (shape.kind == SHAPE_ELLIPSE && !hasLine &&
        device.TracePixels(ShapeListInitSingle(shape), PAINTEDPART::Bare, filled)) {
        GeoPointBufAppend(outline, filled.shapes[0].points);
        return true;
    }
    if (shape.kind == SHAPE_ELLIPSE || shape.kind == SHAPE_ARC)
        return device.AppendOutline(shape, outline);
    return ShapeAppendFlattened(shape, outline, device.KnowsPixels() ? kPixelTolerance : 1);
}

// Answers whether the polyline is still closed.
bool DropRepeatedPoints(std::vector<POINT>& points, bool closed)
{
    // Four or more points are left untouched, repeated ones included. Of fewer, a lone remaining
    // point is dropped altogether and two can't stay closed, as they enclose nothing.
    if (points.size() >= 4) return closed;
    GeoRemoveDuplicatePoints(points);
    if (points.size() == 1) points.clear();
    return closed && points.size() != 2;
}

using ShapeAppender = FunctionRef<bool(POINTBUF& outline, const SHAPEREC& shape)>;

// The caller sets the kind and whether the shape is closed; this adds the points and may clear
// `closed`. On failure `shape` has no points yet.
bool FigureToShape(const PATHFIGURE& figure, SHAPEREC& shape, bool bake, ShapeAppender append)
{
    POINTBUF outline;
    for (const PATHSHAPE& recorded : figure.shapes) {
        if (bake && recorded.toDevice) {
            // Works on a copy, so the path keeps its units and can be converted again. Without
            // `bake` the stored transform is ignored.
            SHAPEREC mapped = recorded.shape;
            ShapeTransform(mapped, *recorded.toDevice);
            if (!append(outline, mapped)) return false;
        } else if (!append(outline, recorded.shape)) {
            return false;
        }
    }
    if (shape.kind == SHAPE_BEZIER) {
        // A figure that is one shape of two points is a mere line and stays open, even where its
        // figure would be closed.
        const bool isLine = figure.shapes.size() == 1 && figure.shapes[0].shape.points.size() == 2;
        shape.closed &= !isLine;
        if (shape.closed) GeoBezierClose(outline);
    } else {
        if (shape.closed) GeoCloseOutline(outline.points);
        shape.closed = DropRepeatedPoints(outline.points, shape.closed);
    }
    shape.points = std::move(outline.points);
    return true;
}

bool AppendFigures(const GREPATH& path, SHAPELIST& out, SHAPEKIND kind, bool bake,
                   ShapeAppender append)
{
    for (size_t i = 0; i < path.figures.size(); ++i) {
        const PATHFIGURE& figure = path.figures[i];
        // Skipped figures still count in `i`, which decides about closing.
        if (figure.shapes.empty()) continue;
        SHAPEREC shape;
        shape.kind = kind;
        shape.degree = 3;
        // Figure 0 is the one that PathInit opens, and it closes only with PATH_FILLED; later ones
        // are closed at first. With mode 0 and a triangle in figure 1 alone, the result is one
        // closed shape.
        shape.closed = i != 0 || path.mode & PATH_FILLED;
        if (!FigureToShape(figure, shape, bake, append)) return false;
        out.shapes.push_back(std::move(shape));
    }
    return true;
}

} // namespace

GREPATH PathInit(uint32_t mode, bool asClip)
{
    GREPATH path;
    path.mode = mode;
    path.asClip = asClip;
    // The first figure encloses itself, as `current` is still 0, and starts with depth and nesting
    // 1.
    PathBeginFigure(path, true);
    return path;
}

void PathBeginFigure(GREPATH& path, bool force)
{
    if (force || path.figures.empty()) {
        // The old `current` and `nesting` must be saved before they are overwritten, since
        // PathEndFigure restores them. Forced after PathInit, this stores 0 and 1, then makes
        // figure 1 current with nesting 1 and depth 2.
        path.figures.push_back({path.current, path.nesting, {}});
        path.current = uint32_t(path.figures.size() - 1);
        path.nesting = 0;
    }
    ++path.nesting;
    ++path.depth;
}

uint32_t PathEndFigure(GREPATH& path)
{
    // Needs a matching PathBeginFigure, because the counts are unsigned and would wrap below 0. A
    // call that doesn't bring nesting to 0 leaves the same figure current.
    if (--path.nesting == 0) {
        const PATHFIGURE& ended = path.figures[path.current];
        path.nesting = ended.enclosingNesting;
        path.current = ended.enclosing;
    }
    return --path.depth;
}

void PathAddShapes(GREPATH& path, const SHAPELIST& shapes, const AFFINEMATRIX* toDevice)
{
    for (const SHAPEREC& shape : shapes.shapes) {
        const bool ownFigure = path.mode & PATH_OWN_FIGURES && shape.closed;
        if (ownFigure) PathBeginFigure(path, true);
        // Taken after PathBeginFigure, which may move the figures in memory and changes `current`.
        // Open shapes go to the figure that was current before.
        std::vector<PATHSHAPE>& recorded = path.figures[path.current].shapes;
        recorded.push_back({shape, std::nullopt});
        // The transform is kept beside the shape, not applied, so that PathToShapes can still give
        // either units.
        if (toDevice) recorded.back().toDevice = *toDevice;
        if (ownFigure) PathEndFigure(path);
    }
}

void PathBakeTransforms(GREPATH& path)
{
    for (PATHFIGURE& figure : path.figures) {
        for (PATHSHAPE& recorded : figure.shapes) {
            if (recorded.toDevice) ShapeTransform(recorded.shape, *recorded.toDevice);
            // Forgetting the transform keeps a second call, or a later `bake`, from applying it
            // twice.
            recorded.toDevice.reset();
        }
    }
}

bool PathToShapes(const GREPATH& path, SHAPELIST& out, bool asBeziers, bool bake,
                  uint32_t tolerance)
{
    // The tolerance matters for polylines alone; Beziers aren't flattened.
    if (!asBeziers) {
        return AppendFigures(path, out, SHAPE_POLYLINE, bake,
                             [&](POINTBUF& outline, const SHAPEREC& shape) {
                                 return ShapeAppendFlattened(shape, outline, tolerance);
                             });
    }
    return AppendFigures(path, out, SHAPE_BEZIER, bake,
                         [](POINTBUF& outline, const SHAPEREC& shape) {
                             // Has to come before the shape's own points, as it looks at where the
                             // outline ends so far.
                             ConnectTo(outline, shape);
                             return ShapeAppendBezier(shape, outline);
                         });
}

bool PathToOutlines(const GREPATH& path, SHAPELIST& out, const COutputDevice& device, bool hasLine)
{
    // Always bakes, because the device's outlines are in its pixels.
    return AppendFigures(path, out, SHAPE_POLYLINE, true,
                         [&](POINTBUF& outline, const SHAPEREC& shape) {
                             return AppendOutline(outline, shape, device, hasLine);
                         });
}
