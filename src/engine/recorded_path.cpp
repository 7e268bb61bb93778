// Figures open and close like brackets while shapes come in; the finished path leaves as one shape
// for each figure.
#include "engine/recorded_path.h"

#include "geometry/curves/box_outlines.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/point_buffer.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_record.h"

#include <array>
#include <utility>

namespace
{

// A straight segment to where an arc or a Bezier begins; the other kinds bring their own.
void ConnectTo(POINTBUF& outline, const SHAPEREC& shape)
{
    if (outline.points.empty()) return;
    const POINT end = outline.points.back();
    if (shape.kind == SHAPE_BEZIER && !shape.points.empty()) {
        GeoPointBufAppend(outline, std::array{end, end});
    } else if (shape.kind == SHAPE_ARC) {
        POINTBUF arc;
        ShapeAppendBezier(shape, arc);
        const POINT start = arc.points.front();
        if (start != end) GeoPointBufAppend(outline, std::array{end, end, start});
    }
}

bool AppendShape(POINTBUF& outline, const SHAPEREC& shape, bool asBeziers, uint32_t tolerance)
{
    if (!asBeziers) return ShapeAppendFlattened(shape, outline, tolerance);
    ConnectTo(outline, shape);
    return ShapeAppendBezier(shape, outline);
}

// Answers whether the polyline is still closed.
bool DropRepeatedPoints(std::vector<POINT>& points, bool closed)
{
    if (points.size() >= 4) return closed;
    GeoRemoveDuplicatePoints(points);
    if (points.size() == 1) points.clear();
    return closed && points.size() != 2;
}

bool FigureToShape(const PATHFIGURE& figure, SHAPEREC& shape, bool asBeziers, bool bake,
                   uint32_t tolerance)
{
    POINTBUF outline;
    for (const PATHSHAPE& recorded : figure.shapes) {
        if (bake && recorded.toDevice) {
            SHAPEREC mapped = recorded.shape;
            ShapeTransform(mapped, *recorded.toDevice);
            if (!AppendShape(outline, mapped, asBeziers, tolerance)) return false;
        } else if (!AppendShape(outline, recorded.shape, asBeziers, tolerance)) {
            return false;
        }
    }
    if (asBeziers) {
        if (shape.closed) GeoBezierClose(outline);
    } else {
        if (shape.closed) GeoCloseOutline(outline.points);
        shape.closed = DropRepeatedPoints(outline.points, shape.closed);
    }
    shape.points = std::move(outline.points);
    return true;
}

} // namespace

GREPATH PathInit(uint32_t mode, bool asClip)
{
    GREPATH path;
    path.mode = mode;
    path.asClip = asClip;
    PathBeginFigure(path, true);
    return path;
}

void PathBeginFigure(GREPATH& path, bool force)
{
    if (force || path.figures.empty()) {
        path.figures.push_back({path.current, path.nesting, {}});
        path.current = uint32_t(path.figures.size() - 1);
        path.nesting = 0;
    }
    ++path.nesting;
    ++path.depth;
}

uint32_t PathEndFigure(GREPATH& path)
{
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
        std::vector<PATHSHAPE>& recorded = path.figures[path.current].shapes;
        recorded.push_back({shape, std::nullopt});
        if (toDevice) recorded.back().toDevice = *toDevice;
        if (ownFigure) PathEndFigure(path);
    }
}

void PathBakeTransforms(GREPATH& path)
{
    for (PATHFIGURE& figure : path.figures) {
        for (PATHSHAPE& recorded : figure.shapes) {
            if (recorded.toDevice) ShapeTransform(recorded.shape, *recorded.toDevice);
            recorded.toDevice.reset();
        }
    }
}

bool PathToShapes(const GREPATH& path, SHAPELIST& out, bool asBeziers, bool bake,
                  uint32_t tolerance)
{
    for (size_t i = 0; i < path.figures.size(); ++i) {
        const PATHFIGURE& figure = path.figures[i];
        if (figure.shapes.empty()) continue;
        SHAPEREC shape;
        shape.kind = asBeziers ? SHAPE_BEZIER : SHAPE_POLYLINE;
        shape.degree = 3;
        shape.closed = i != 0 || path.mode & PATH_FILLED;
        if (!FigureToShape(figure, shape, asBeziers, bake, tolerance)) return false;
        out.shapes.push_back(std::move(shape));
    }
    return true;
}
