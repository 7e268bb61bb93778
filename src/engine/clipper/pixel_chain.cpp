// A step in the direction of the one before moves the end of the chain; any other adds a point.
#include "engine/clipper/pixel_chain.h"

#include "geometry/points/polyline_simplification.h"

#include <cstdlib>
#include <utility>

bool CPixelChain::GoesOnTo(POINT pixel) const
{
    return !points.empty() && std::abs(pixel.x - points.back().x) <= 1 &&
           std::abs(pixel.y - points.back().y) <= 1;
}

void CPixelChain::AddRun(POINT from, POINT to)
{
    AddPoint(from);
    if (to != from) AddPoint(to);
}

void CPixelChain::AddPoint(POINT point)
{
    if (points.empty()) {
        points.push_back(point);
        return;
    }
    const POINT last = points.back();
    const POINT step{(point.x > last.x) - (point.x < last.x),
                     (point.y > last.y) - (point.y < last.y)};
    // With a single point, `direction` says nothing about this chain yet, hence the test of the
    // size. The runs (0, 0) to (3, 0) and (4, 0) to (6, 0) leave just two points, (0, 0) and (6,
    // 0).
    if (points.size() > 1 && step == direction) {
        points.back() = point;
    } else {
        points.push_back(point);
    }
    direction = step;
}

std::span<const POINT> CPixelChain::Finish(bool straighten)
{
    if (points.size() == 1) points.push_back(POINT(points[0]));
    if (straighten) {
        points.resize(GeoSimplifyPolyline(points, true, 1));
        points.resize(GeoSimplifyPolyline(points, false, 1));
    }
    // The result moves to `finished`, so the view that is returned holds while the next chain
    // grows, until the next Finish.
    std::swap(points, finished);
    points.clear();
    return finished;
}
