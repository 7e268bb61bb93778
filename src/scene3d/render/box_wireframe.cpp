// A geometry as the box around it: the quickest picture of a scene.
#include "scene3d/geometry/geometry_base.h"
#include "scene3d/render/face_emission.h"

#include <array>

namespace
{

// Corners as in S3dBoundsCorners; the sides go round counter-clockwise as seen from outside.
constexpr uint8_t kSides[6][4] = {{0, 1, 2, 3}, {7, 6, 5, 4}, {0, 4, 5, 1},
                                  {1, 5, 6, 2}, {2, 6, 7, 3}, {3, 7, 4, 0}};

} // namespace

bool S3dDrawBoxWireframe(S3DRENDERSTATE& state, const CS3dGeometry& geometry)
{
    S3DBOUNDS box;
    if (!geometry.GetBounds(box)) return false;
    const auto corners = S3dBoundsCorners(box);
    const S3DMESHPOINTS points(state, corners);
    std::array<VEC3F, 8> world;
    S3dXformPoints(corners, state.place.matrix, world.data());

    std::array<std::array<bool, 8>, 8> isDrawn{};
    constexpr uint8_t farSide = 4; // the bit that tells the corners with the smaller z
    for (const auto& side : kSides) {
        const VEC3F& first = world[side[0]];
        const VEC3F normal = S3dVecCross(S3dVecSubtract(world[side[1]], first),
                                         S3dVecSubtract(world[side[2]], first));
        if (!state.camera.SeesFront(first, normal)) continue;
        for (int i = 0; i < 4; ++i) {
            uint8_t a = side[i], b = side[(i + 1) % 4];
            if ((a ^ farSide) < (b ^ farSide)) std::swap(a, b); // b's pixel is left out
            if (isDrawn[a][b]) continue;
            isDrawn[a][b] = true;
            if (!S3dDrawEdge(state, points, a, b)) return false;
        }
    }
    return true;
}
