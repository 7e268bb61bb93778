// How geometries hand over what they draw. Meshes bring their vertices through all spaces at once
// and then give one face after the other; lines and single faces come as primitives.
#pragma once

#include "scene3d/render/render_state.h"

#include <cstdlib>
#include <span>
#include <vector>

class CS3dGeometry;

struct S3DDEVICEPOINT {
    int32_t x, y;
    int32_t depth; // 0 near, 2 to the 30th far
};

// The vertices of a mesh on their way to the screen, as far as the state's mode needs them.
struct S3DMESHPOINTS {
    S3DMESHPOINTS() = default;
    S3DMESHPOINTS(const S3DRENDERSTATE& state, std::span<const VEC3F> vertices);

    MATRIX4X3D normalMatrix; // for S3dXformNormal
    std::vector<VEC3F> world;
    std::vector<VEC3F> camera;
    std::vector<POINT> screen;          // wireframes: document units around the middle
    std::vector<S3DDEVICEPOINT> device; // modes with a depth buffer
};

// Calls `use` with both ends of each edge and the place of its start in the face, until it answers
// false. Every outline closes itself.
template <class Use> bool S3dForEachEdge(std::span<const int32_t> face, Use use)
{
    size_t start = 0;
    for (size_t i = 0; i < face.size(); ++i) {
        const bool isLast = face[i] < 0 || i + 1 == face.size();
        const auto from = size_t(std::abs(face[i]));
        const auto to = size_t(std::abs(face[isLast ? start : i + 1]));
        if (!use(from, to, i)) return false;
        if (isLast) start = i + 1;
    }
    return true;
}

// The colour of a point in the world, 0 to 1. Without a material, or with one that has no colour,
// it is that of the context's fill.
VEC3F S3dShade(const S3DRENDERSTATE& state, const VEC3F& point, const VEC3F& normal);

// Faces with fewer than three vertices are left out, and what lies behind the eye is cut off. A
// negative index ends a contour at the vertex -index.
// S3DMODE_FLAT: a face that the eye sees, lit at its first vertex. The normal is one of the world
// and rises toward the eye.
void S3dAddFlatFace(S3DRENDERSTATE& state, const S3DMESHPOINTS& points,
                    std::span<const int32_t> indices, const VEC3F& normal);
// Modes with a depth buffer: one value for each vertex of the mesh, a colour (S3DMODE_GOURAUD) or a
// normal (S3DMODE_PIXELS).
void S3dAddRasterFace(S3DRENDERSTATE& state, const S3DMESHPOINTS& points,
                      std::span<const int32_t> indices, std::span<const VEC3F> values);

// A line with the context's styles, in document units around the middle of the screen; false when
// drawing should stop.
bool S3dDrawSegment(S3DRENDERSTATE& state, POINT from, POINT to);
// The same between two vertices, as far as it lies before the eye.
bool S3dDrawEdge(S3DRENDERSTATE& state, const S3DMESHPOINTS& points, size_t from, size_t to);

// A single face of up to four points, or a line of two, in the node's space and in any mode.
struct S3DPRIMITIVE {
    std::span<const VEC3F> points;
    VEC3F normal;
    bool isTwoSided = false;
};
bool S3dEmitPrimitive(S3DRENDERSTATE& state, const S3DPRIMITIVE& primitive);

// S3DMODE_BOXES: the edges of the geometry's box that can be seen.
bool S3dDrawBoxWireframe(S3DRENDERSTATE& state, const CS3dGeometry& geometry);

// Device pixels, or offsets in them, in the node's space at the depth of its origin.
void S3dUnprojectToObject(const S3DRENDERSTATE& state, std::span<const POINT> device,
                          bool areOffsets, VEC3F* out);
