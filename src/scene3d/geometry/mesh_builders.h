// Meshes out of outlines: drawn out along a way, or turned about an axis. They add to what a mesh
// has already, but for S3dMeshSetPolygon.
#pragma once

#include "scene3d/geometry/poly_mesh.h"

void S3dMeshSetPolygon(CS3dPolyMesh& mesh, std::span<const VEC3F> points);

struct S3DEXTRUSION {
    VEC3F offset; // from the first outline to the last
    uint32_t steps = 1;
    bool isOutlineClosed = true;
    bool hasCaps = false;
    S3DNORMALRULE capRule = S3DNORMAL_FIRST_THREE;
    bool isTriangulated = false;   // for sides that aren't flat
    double scaleX = 1, scaleY = 1; // of each outline to the one before
};
void S3dMeshExtrude(CS3dPolyMesh& mesh, std::span<const VEC3F> outline,
                    const S3DEXTRUSION& extrusion);

// Both ends of an extrusion, each a face with all contours of the outline. `ends` are the numbers
// of their last points.
void S3dMeshAddCaps(CS3dPolyMesh& mesh, std::span<const VEC3F> outline,
                    std::span<const uint32_t> ends, const VEC3F& offset, double scaleX,
                    double scaleY);

// About the y axis. An open profile doesn't return to its first point. The last segment always
// joins the first.
void S3dMeshRevolve(CS3dPolyMesh& mesh, std::span<const VEC3F> profile, double sweep,
                    uint32_t segments, bool isOpen);
