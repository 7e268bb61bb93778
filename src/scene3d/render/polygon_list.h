// The faces of a scene in painter's order. They come lit and in camera space, are sorted by depth,
// and go out as plain polygons on the screen: drawing the list again costs no more than that.
#pragma once

#include "geometry/points/function_ref.h"
#include "scene3d/geometry/vectors.h"
#include "scene3d/render/render_state.h"

#include <span>
#include <vector>

struct POINT2F {
    float x, y;
};

enum S3DPOLYFLAG : uint32_t {
    S3DPOLY_MOVED = 1,    // while the order is refined
    S3DPOLY_CONTOURS = 2, // several closed outlines: holes and islands
    S3DPOLY_SEGMENT = 4,  // a line
    S3DPOLY_HAS_PLANE = 8,
    S3DPOLY_CONTEXT_STYLES = 16 // no colour of its own
};

struct S3DPOLYGON {
    uint32_t firstPoint, pointCount;     // in the renderer's lists
    uint32_t firstContour, contourCount; // ends of contours, by their last point
    uint32_t flags;                      // S3DPOLYFLAG
    float farthest, nearest;             // camera z
    VEC3F colour;
    VEC3F plane; // its normal in camera space, of any length
};

// A face's outlines in document units around the middle of the scene; false stops.
using S3dPolygonCallback = FunctionRef<bool(SHAPELIST& outlines, const VEC3F& colour)>;

class CS3dPolygonRenderer
{
public:
    void Clear();
    bool IsEmpty() const { return polygons.empty(); }

    // The vertices that the indices name. A negative index ends a contour at the vertex -index.
    void AddPolygon(std::span<const int32_t> indices, std::span<const VEC3F> camera,
                    const VEC3F& colour, uint32_t flags);

    // After the last face, one of these two. `exact` cuts faces that reach through each other;
    // without `contours`, faces of several contours stay out and are drawn last. False: stopped.
    bool Sort(const S3DRENDERSTATE& state, bool exact, bool contours);
    void Finish(const S3DRENDERSTATE& state); // in the order of their coming

    bool Draw(const S3DRENDERSTATE& state, bool backward) const;
    bool HandOver(bool backward, S3dPolygonCallback callback) const;

private:
    std::vector<S3DPOLYGON> polygons; // in drawing order
    std::vector<VEC3F> cameraPoints;  // until they are sorted
    std::vector<POINT2F> screenPoints;
    std::vector<uint32_t> contourEnds;
};
