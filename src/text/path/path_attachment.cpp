// The path of a text: an outline with a direction, and the point where the text begins.
#include "geometry/points/point_arrays.h"
#include "text/object/drawing_text.h"

#include <algorithm>

namespace
{

double SignedArea(std::span<const POINT> points) // above 0: clockwise on the page
{
    double area = 0;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        area += double(points[i].x) * points[i + 1].y - double(points[i + 1].x) * points[i].y;
    }
    return area / 2;
}

int64_t DistanceFromCorner(POINT point) // of the page, about
{
    const int64_t least = std::min(point.x, point.y);
    return std::max(point.x, point.y) + (least >> 1) - (least >> 4);
}

// Simple closed shapes are drawn counter-clockwise.
bool RunsForward(const CShape& shape, const SHAPEREC& outline)
{
    if (!outline.closed) {
        return DistanceFromCorner(outline.points.back()) >
               DistanceFromCorner(outline.points.front());
    }
    const bool isFree =
        shape.GetKind() == SHAPETYPE_POLYCURVE || shape.GetKind() == SHAPETYPE_COMPOUND;
    return isFree && SignedArea(outline.points) >= 0;
}

// The closing point repeats the first one, wherever that is.
void StartClosedAt(std::vector<POINT>& points, int64_t first)
{
    if (first < 1 || first >= int64_t(points.size()) - 1) return;
    points.pop_back();
    std::rotate(points.begin(), points.begin() + first, points.end());
    points.push_back(POINT(points.front()));
}

} // namespace

int32_t TEXTPATHREC::GetLift() const
{
    if (!IsBeside() || distance == 0) return distance;
    return IsAbove() ? GeoSaturate(int64_t{distance} + 100) : GeoSaturate(-int64_t{distance});
}

bool CDrawingText::SetPath(CShape& shape, const TEXTPATHREC& path, const XFORMENTRY& transform)
{
    const CShapeRef held(&shape);
    if (IsLinked()) return false;
    ConvertToRich();
    Engine();
    frameShape.Assign(&shape);
    frameTransform = transform;
    frame->path = path;
    frame->path.transform = transform;
    frame->path.isOnPath = true;
    const bool hasPath = !GetPathOutline().empty();
    if (!hasPath) LeavePath();
    PlaceFrameless();
    return hasPath;
}

void CDrawingText::LeavePath()
{
    frameShape.Release();
    frame->path = {};
}

bool CDrawingText::PathRunsForward() const
{
    const SHAPELIST outline = GetFrameOutline();
    return !outline.shapes.empty() && !outline.shapes[0].points.empty() &&
           RunsForward(*frameShape, outline.shapes[0]);
}

// The start vertex tells a segment: the text begins or ends at that end of it which lies behind or
// before the text.
std::vector<POINT> CDrawingText::GetPathOutline() const
{
    SHAPELIST outline = GetFrameOutline();
    if (outline.shapes.empty() || outline.shapes[0].points.size() < 2) return {};
    const TEXTPATHREC& path = frame->path;
    SHAPEREC& line = outline.shapes[0];
    std::vector<POINT>& points = line.points;
    if (line.closed) GeoCloseOutline(points);

    const uint32_t alignment = path.mode & TEXTPATH_ALIGNMENT;
    const bool isReversed =
        alignment != TEXTPATH_SPREAD && RunsForward(*frameShape, line) == (path.flag == 0);
    const auto count = int64_t(points.size()), vertex = int64_t{int32_t(path.startVertex)};
    const int64_t half = (count + 1) / 2;
    int64_t first = 0;
    switch (alignment) {
    case TEXTPATH_FROM_START:
        first = isReversed ? count - vertex - 2 : vertex;
        break;
    case TEXTPATH_TO_END:
        first = isReversed ? (vertex == 0 ? 1 : count - vertex - 1) : vertex + 1;
        break;
    case TEXTPATH_CENTRED: // counted before the points are turned round
        first = vertex >= half ? vertex - half : vertex + count / 2;
        if (isReversed) first = count - 1 - first;
        break;
    }
    if (isReversed) std::ranges::reverse(points);
    if (line.closed) StartClosedAt(points, first);
    GeoRemoveDuplicatePoints(points);
    if (points.size() < 2) points.clear();
    return std::move(points);
}

// ---- the oldest files ----
// One value tells side and distance: up to 100 how far the tops of the letters lie over the path,
// in hundredths of their height; from there on how far the letters stand above it. The flag turns
// the path round, while ours tells where the text goes.

TEXTPATHREC CDrawingText::GetOldestPath() const
{
    TEXTPATHREC path = frame->path;
    if (path.IsBeside() && path.distance == 0) {
        path.side = path.IsAbove() ? TEXTPATHREC::SIDE_OUTER : TEXTPATHREC::SIDE_INNER;
    } else if (path.side != TEXTPATHREC::SIDE_BASELINE) {
        path.distance = path.GetLift();
        path.side = TEXTPATHREC::SIDE_LIFTED;
    }
    if (PathRunsForward()) path.flag = path.flag == 0;
    return path;
}

void CDrawingText::TakeOldestPath()
{
    TEXTPATHREC& path = frame->path;
    if (PathRunsForward()) path.flag = path.flag == 0;
    if (path.side == TEXTPATHREC::SIDE_BASELINE) return;
    bool isAbove = path.side == TEXTPATHREC::SIDE_OUTER;
    if (path.side == TEXTPATHREC::SIDE_LIFTED || path.distance != 0) {
        isAbove = path.distance >= 100;
        path.distance = isAbove ? path.distance - 100 : -path.distance;
    }
    path.side = isAbove == (path.flag != 0) ? TEXTPATHREC::SIDE_OUTER : TEXTPATHREC::SIDE_INNER;
}
