// What a scene is drawn with. One state lives for one walk through the nodes, which find in it
// where they stand, who sees them, and where their faces go.
#pragma once

#include "geometry/geometry_types.h"
#include "scene3d/geometry/matrix.h"
#include "scene3d/model/materials.h"
#include "scene3d/render/camera.h"

#include <algorithm>
#include <cmath>
#include <span>

class CFillStyle;
class CLineStyle;
class CRenderContext;
class CS3dLineAttribute;
class CS3dPolygonRenderer;
class CS3dRasterRenderer;
class CS3dShapeBase;

enum S3DRENDERMODE : int32_t {
    S3DMODE_ESTIMATE = -2, // geometries tell how much they would draw
    S3DMODE_RELEASE = -1,  // and give back what they keep for drawing
    S3DMODE_BOXES = 0,
    S3DMODE_WIREFRAME = 1,
    S3DMODE_OUTLINES = 2, // of lines only
    S3DMODE_FLAT = 3,     // faces of one colour, sorted by depth
    S3DMODE_GOURAUD = 4,  // colours between those of the vertices, with a depth buffer
    S3DMODE_PIXELS = 5    // every pixel lit by itself
};

// Scenes may repeat what they hold, and repeat that again: a small file could keep a walk busy for
// ever. When the budget is spent the walk ends. Faces count by themselves and by the work of
// painting them: in nanoseconds as they were measured once, so that a scene always ends alike.
struct S3DBUDGET {
    bool TakeNode() { return nodes > 0 && nodes--; }
    bool TakeFaces(size_t count)
    {
        const bool isEnough = count <= faces && work > 0;
        faces = isEnough ? faces - count : 0;
        return isEnough;
    }
    bool TakeWork(double nanoseconds) { return (work -= nanoseconds) > 0; }

    uint32_t nodes = 1'000'000;
    size_t faces = 1'000'000;
    double work = 2e9;
};

// How many pixels a face covers within the clip, or a few more.
template <class GetCorner>
double S3dCountPixels(size_t corners, const RECT& clip, GetCorner getCorner)
{
    if (corners == 0) return 0;
    const auto first = getCorner(0);
    double left = first.x, top = first.y, right = left, bottom = top, area = 0, x = 0, y = 0;
    for (size_t i = 1; i < corners; ++i) {
        const auto corner = getCorner(i);
        const double dx = double(corner.x) - first.x, dy = double(corner.y) - first.y;
        area += std::abs(x * dy - y * dx) / 2;
        x = dx;
        y = dy;
        left = std::min<double>(left, corner.x);
        top = std::min<double>(top, corner.y);
        right = std::max<double>(right, corner.x);
        bottom = std::max<double>(bottom, corner.y);
    }
    const double width = std::min<double>(right, clip.right) - std::max<double>(left, clip.left);
    const double height = std::min<double>(bottom, clip.bottom) - std::max<double>(top, clip.top);
    return width < 0 || height < 0 ? 0 : std::min(area, width * height);
}

// Pixels of the device in a square unit of the context's model.
double S3dGetPixelsOfUnit(const CRenderContext& context);

int32_t S3dGetPenSize(const CLineStyle& line); // in document units; 0: a hairline, or none

// The work of painting so many pixels of the context's device with a fill, which lie in so many
// rows, and that of a line through these points in the context's style.
double S3dWeighFill(const CRenderContext& context, const CFillStyle& fill, double pixels,
                    double rows);
double S3dWeighLine(const CRenderContext& context, const PIXELBOX& clip,
                    std::span<const POINT> points);

struct S3DESTIMATE {
    uint32_t bytes = 0, faces = 0, vertices = 0;
};

// Where a node stands, and what it takes over from those around it.
struct S3DPLACE {
    void Enter(const CS3dShapeBase& shape);
    bool HasOwnColour() const { return material && !material->TakesContextStyles(); }

    MATRIX4X3D matrix;                 // from the node to the world
    CS3dMaterial* material = nullptr;  // the nearest; null: nobody has one
    CS3dLineAttribute* line = nullptr; // likewise
};

struct S3DRENDERSTATE {
    S3DRENDERSTATE(const S3DPLACE& root, const CS3dSceneRoot& camera, const S3DLIGHTS& lights,
                   CRenderContext& context, const S3DVIEWPORT& viewport, S3DRENDERMODE mode);

    S3DPLACE place;
    const CS3dSceneRoot& camera;
    const S3DLIGHTS& lights;
    CRenderContext& context;
    const S3DVIEWPORT viewport;
    const S3DRENDERMODE mode;
    const PIXELBOX clip;
    const VEC3F contextColour;               // for materials without one
    CS3dPolygonRenderer* polygons = nullptr; // takes the faces of S3DMODE_FLAT
    CS3dRasterRenderer* raster = nullptr;    // those of the two modes above it
    S3DESTIMATE* estimate = nullptr;         // filled in S3DMODE_ESTIMATE
    uint64_t askedFaces = 0;                 // by all shapes so far, in the same mode
    CLineStyle* widestLine;                  // of theirs and the context's, likewise
    double coarseness = 1;                   // times the tolerance that round solids have
    S3DBUDGET budget;
    uint32_t objectTag = 0;   // lines of one object show through its own faces
    bool drawsAtOnce = false; // something was drawn before the faces: it has to be drawn each time
};

// A child that is being drawn: as long as the guard lives, the state is its place.
class S3dNestedPlace
{
public:
    S3dNestedPlace(S3DRENDERSTATE& state, const CS3dShapeBase& child)
        : state(state), saved(state.place)
    {
        state.place.Enter(child);
    }
    ~S3dNestedPlace() { state.place = saved; }
    S3dNestedPlace(const S3dNestedPlace&) = delete;
    S3dNestedPlace& operator=(const S3dNestedPlace&) = delete;

private:
    S3DRENDERSTATE& state;
    const S3DPLACE saved;
};
