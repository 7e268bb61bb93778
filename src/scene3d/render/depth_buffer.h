// The faces of a scene in the modes where every pixel finds out by its depth which face is before
// the others.
#pragma once

#include "scene3d/render/face_emission.h"

#include <vector>

class CS3dRasterRenderer
{
public:
    // As S3dAddRasterFace says; two indices make a line.
    void AddFace(const S3DRENDERSTATE& state, const S3DMESHPOINTS& points,
                 std::span<const int32_t> indices, std::span<const VEC3F> values);

private:
    struct VERTEX {
        S3DDEVICEPOINT device;
        VEC3F world;
        VEC3F value;
    };
    struct EDGE {
        uint32_t upper, lower; // vertices
    };
    struct FACE {
        uint32_t firstEdge, edgeCount;
        uint32_t objectTag;
        CRefHandle<CS3dMaterial> material;
    };

    std::vector<VERTEX> vertices;
    std::vector<EDGE> edges;
    std::vector<FACE> faces;
};
