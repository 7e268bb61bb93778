/*
 * Builds surfaces by appending vertices, mostly ring after ring, and then faces that name them by
 * number. The numbers are computed from the order in which the points were appended, so a change
 * to that order has to reach the faces too. Except in S3dMeshSetPolygon, they count on from the
 * vertices that the mesh already holds.
 */
#include "scene3d/geometry/mesh_builders.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace
{

// The numbers of a ring's points, forward or backward.
std::vector<int32_t> CountRing(size_t first, size_t count, bool isReversed)
{
    std::vector<int32_t> ring(count);
    std::iota(ring.begin(), ring.end(), int32_t(first));
    if (isReversed) std::ranges::reverse(ring);
    return ring;
}

} // namespace

void S3dMeshSetPolygon(CS3dPolyMesh& mesh, std::span<const VEC3F> points)
{
    mesh.vertices.assign(points.begin(), points.end());
    mesh.AddFace(CountRing(0, points.size(), false));
}

void S3dMeshExtrude(CS3dPolyMesh& mesh, std::span<const VEC3F> outline,
                    const S3DEXTRUSION& extrusion)
{
    const size_t count = outline.size(), first = mesh.vertices.size();
    // An open outline has one side less than it has points; without any points, count - 1 would
    // wrap round to a huge number.
    const size_t sides = extrusion.isOutlineClosed || count == 0 ? count : count - 1;
    const bool hasCaps = extrusion.hasCaps && count >= 3;
    const VEC3F step = S3dVecScale(1.0 / extrusion.steps, extrusion.offset);
    // `outline` must not be a part of mesh.vertices, whose memory may move here.
    mesh.vertices.insert(mesh.vertices.end(), outline.begin(), outline.end());
    if (hasCaps) mesh.AddFace(CountRing(first, count, false), extrusion.capRule);
    // Each ring is made from the one before, so the scaling builds up, but z is only moved. With 2
    // steps, scaleX 0.5 and the offset (0, 0, 10), the point (8, 0, 0) gets x 4 at z 5, then x 2
    // at z 10.
    for (uint32_t ring = 0; ring < extrusion.steps; ++ring) {
        const size_t below = mesh.vertices.size() - count;
        for (size_t i = 0; i < count; ++i) {
            // This reference holds only until push_back, which may move the vertices.
            const VEC3F& p = mesh.vertices[below + i];
            const VEC3F scaled = S3dVecSet(p.x * extrusion.scaleX, p.y * extrusion.scaleY, p.z);
            mesh.vertices.push_back(S3dVecAdd(scaled, step));
        }
        for (size_t i = 0; i < sides; ++i) {
            // The modulo closes the ring: with 4 points, `below` 0 and i 3, the undivided face is
            // 3, 7, 4, 0.
            const auto a = int32_t(below + i), b = int32_t(below + (i + 1) % count);
            const auto up = int32_t(count);
            if (extrusion.isTriangulated) {
                mesh.AddFace(std::array{a, a + up, b + up});
                mesh.AddFace(std::array{a, b + up, b});
            } else {
                mesh.AddFace(std::array{a, a + up, b + up, b});
            }
        }
    }
    // Reversed, so that this cap faces away from the first one and walks its edges against the
    // direction of the sides.
    if (hasCaps)
        mesh.AddFace(CountRing(mesh.vertices.size() - count, count, true), extrusion.capRule);
}

// The first three points may turn either way: the ends look away from each other.
void S3dMeshAddCaps(CS3dPolyMesh& mesh, std::span<const VEC3F> outline,
                    std::span<const uint32_t> ends, const VEC3F& offset, double scaleX,
                    double scaleY)
{
    for (const bool isBack : {false, true}) {
        const size_t first = mesh.vertices.size();
        for (const VEC3F& p : outline) {
            const VEC3F scaled = S3dVecSet(p.x * scaleX, p.y * scaleY, p.z);
            mesh.vertices.push_back(isBack ? S3dVecAdd(scaled, offset) : p);
        }
        std::vector<int32_t> face = CountRing(first, outline.size(), false);
        // A negated number marks the last point of a contour. With `first` 8 and the ends 3 and 6
        // of seven points, the face reads 8, 9, 10, -11, 12, 13, -14.
        for (const uint32_t end : ends)
            face[end] = -face[end];
        mesh.AddFace(face);
        VEC3F& normal = mesh.faceNormals.back();
        if (offset.z != 0) normal.z = std::copysign(normal.z, isBack ? offset.z : -offset.z);
    }
}

void S3dMeshRevolve(CS3dPolyMesh& mesh, std::span<const VEC3F> profile, double sweep,
                    uint32_t segments, bool isOpen)
{
    constexpr double onAxis = 1e-5, noise = 1e-6;
    // Points on the axis are there once, the others in every ring.
    struct PLACE {
        int32_t vertex;
        bool isShared;
    };
    const size_t first = mesh.vertices.size();
    std::vector<PLACE> places;
    int32_t shared = 0, turning = 0;
    for (const VEC3F& p : profile) {
        // The profile has to lie at z 0 with x from 0 up: a negative x would count as on the axis,
        // and the rings after the first use only x and y.
        const bool isShared = p.x < onAxis && p.z < onAxis;
        places.push_back({isShared ? shared++ : turning++, isShared});
        if (isShared) mesh.vertices.push_back({0, p.y, 0});
    }
    for (uint32_t ring = 0; ring < segments; ++ring) {
        const double angle = ring * sweep / segments;
        double c = std::cos(angle), s = std::sin(angle);
        if (std::fabs(c) < noise) c = 0;
        if (std::fabs(s) < noise) s = 0;
        for (size_t i = 0; i < profile.size(); ++i) {
            const VEC3F& p = profile[i];
            if (places[i].isShared) continue;
            mesh.vertices.push_back(ring == 0 ? p : S3dVecSet(p.x * c, p.y, -p.x * s));
        }
    }

    // The shared vertices come first, then the turning ones of each ring. With 2 shared and 2
    // turning, the second turning point in ring 3 is first + 2 + 3 * 2 + 1 = first + 9.
    const auto getVertex = [&](size_t point, uint32_t ring) {
        const PLACE& place = places[point];
        return int32_t(first) +
               (place.isShared ? place.vertex : shared + int32_t(ring) * turning + place.vertex);
    };
    // A point on the axis is the same vertex in both rings, so the quad shrinks to a triangle, or
    // to nothing if both points are there.
    const auto addStrip = [&](size_t from, size_t to, uint32_t ring) {
        const uint32_t next = (ring + 1) % segments;
        const int32_t a = getVertex(from, ring), b = getVertex(from, next);
        const int32_t c = getVertex(to, next), d = getVertex(to, ring);
        if (places[from].isShared && places[to].isShared) return;
        if (places[from].isShared) return mesh.AddFace(std::array{a, c, d});
        if (places[to].isShared) return mesh.AddFace(std::array{a, b, c});
        mesh.AddFace(std::array{a, b, c, d});
    };
    // A single line up to the axis needs no way back.
    const bool returns =
        !isOpen && (places.size() > 2 || (places.size() == 2 && !places[1].isShared));
    for (uint32_t ring = 0; ring < segments; ++ring) {
        for (size_t i = 0; i + 1 < places.size(); ++i)
            addStrip(i, i + 1, ring);
        // For a profile of two points off the axis, this lays a second face on each quad, wound
        // the other way.
        if (returns) addStrip(places.size() - 1, 0, ring);
    }
}
