#include "scene3d/render/depth_buffer.h"

#include <cstdlib>

void CS3dRasterRenderer::AddFace(const S3DRENDERSTATE& state, const S3DMESHPOINTS& points,
                                 std::span<const int32_t> indices, std::span<const VEC3F> values)
{
    const auto firstVertex = uint32_t(vertices.size());
    const auto firstEdge = uint32_t(edges.size());
    const auto addEdge = [this](uint32_t a, uint32_t b) {
        const bool isUpright = vertices[a].device.y <= vertices[b].device.y;
        edges.push_back(isUpright ? EDGE{a, b} : EDGE{b, a});
    };
    uint32_t start = firstVertex; // of the contour
    for (const int32_t index : indices) {
        const size_t i = size_t(std::abs(index));
        const auto vertex = uint32_t(vertices.size());
        vertices.push_back({points.device[i], points.world[i], values[i]});
        if (vertex > start) addEdge(vertex - 1, vertex);
        if (index < 0 || (vertex + 1 == firstVertex + indices.size() && indices.size() > 2)) {
            addEdge(vertex, start);
            start = vertex + 1;
        }
    }
    faces.push_back({firstEdge, uint32_t(edges.size()) - firstEdge, state.objectTag,
                     CRefHandle<CS3dMaterial>(state.place.material)});
}
