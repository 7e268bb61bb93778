/*
 * Turns the outer contours of an outline about the y axis into meshes. Tessellate picks a segment
 * count from the size as placed, thins each contour to a profile, joins an open one to the axis
 * and makes it counter-clockwise. The profile then goes to AddSurface, for smooth drawing by way
 * of AddSmoothSurfaces, which splits it at creases. The meshes are kept with the count and
 * smoothness they were made for, and are made anew when these no longer suit.
 */
#include "scene3d/geometry/lathe.h"

#include "geometry/points/rounding.h"
#include "scene3d/geometry/flat_polygons.h"
#include "scene3d/geometry/mesh_builders.h"
#include "scene3d/geometry/outline_contours.h"
#include "scene3d/geometry/segment_count.h"
#include "scene3d/render/render_state.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr double kOnAxis = 1e-5;
constexpr double kPi = std::numbers::pi;

// Without the points that lie less than about a unit off the chord between their neighbours.
std::vector<VEC3F> MakeProfile(std::span<const POINT> points, int32_t offset)
{
    std::vector<VEC3F> profile;
    const auto at = [&](size_t i) {
        return S3dVecSet(GeoSaturate(int64_t(points[i].x) + offset), points[i].y, 0);
    };
    profile.push_back(at(0));
    for (size_t i = 1; i + 1 < points.size(); ++i) {
        const VEC3F way = S3dVecSubtract(at(i), profile.back());
        const VEC3F chord = S3dVecSubtract(at(i + 1), profile.back());
        // The cross product is the distance from the chord times its length; comparing it with the
        // chord's longer side saves a root. For a chord of (10, 0) a point at (5, 1) gives 10 and
        // stays, one at (5, 0) gives 0 and goes.
        const double away = std::fabs(double(way.x) * chord.y - double(way.y) * chord.x);
        if (away >= std::max(std::fabs(chord.x), std::fabs(chord.y))) profile.push_back(at(i));
    }
    profile.push_back(at(points.size() - 1));
    return profile;
}

// An open profile reaches the axis at both ends, so that the surface is closed.
void JoinToAxis(std::vector<VEC3F>& profile)
{
    // Copies, since inserting moves the points. With both ends at one height only the last is
    // joined, as two discs would lie in the same plane.
    const VEC3F first = profile.front(), last = profile.back();
    if (first.x > kOnAxis && first.y != last.y) profile.insert(profile.begin(), {0, first.y, 0});
    if (last.x > kOnAxis) profile.push_back({0, last.y, 0});
}

// Whether the profile turns by more than 60 degrees there.
bool IsCrease(const VEC3F& before, const VEC3F& corner, const VEC3F& after)
{
    // Both vectors lead away from the corner, so that a straight profile gives -1, a turn of 60
    // degrees -0.5 and a right angle 0.
    VEC3F back = S3dVecSubtract(before, corner), on = S3dVecSubtract(after, corner);
    S3dVecNormalize(back);
    S3dVecNormalize(on);
    return S3dVecDot(back, on) > -0.5;
}

} // namespace

bool CS3dLatheGeometry::GetBounds(S3DBOUNDS& bounds) const
{
    if (!HasOutline()) return false;
    const double far = box.right + axisOffset, near = box.left + axisOffset;
    const double left = sweep > kPi       ? -far
                        : sweep > kPi / 2 ? far * std::cos(kPi - sweep)
                                          : near * std::cos(kPi - sweep);
    const double back = sweep > 1.5 * kPi ? -far
                        : sweep > kPi     ? -far * std::sin(1.5 * kPi - sweep)
                                          : 0;
    const double front = sweep > kPi / 2 ? far : far * std::sin(kPi - sweep);
    bounds = {};
    for (const double z : {front, back}) {
        S3dBoundsAddPoint(bounds, S3dVecSet(far, box.bottom, z));
        S3dBoundsAddPoint(bounds, S3dVecSet(left, box.top, z));
    }
    bounds.middle = S3dVecLerp(bounds.minimum, bounds.maximum, 0.5);
    return true;
}

uint32_t CS3dLatheGeometry::CountSegments(const S3DRENDERSTATE& state) const
{
    const double* const m = state.place.matrix.m;
    const double across = (double(box.right) - box.left) / 2 + axisOffset;
    const double up = (double(box.bottom) - box.top) / 2;
    // The rows of the matrix tell how long a unit along x, y and z becomes. With across 150, up 50
    // and a scale of 2 the radius is 300.
    const double radius =
        std::max({across * std::hypot(m[0], m[1], m[2]), up * std::hypot(m[3], m[4], m[5]),
                  across * std::hypot(m[6], m[7], m[8])});
    return S3dSegmentCount(radius, detail * state.coarseness, 2 * kPi, 1024);
}

void CS3dLatheGeometry::Tessellate(const S3DRENDERSTATE& state)
{
    const uint32_t wanted = CountSegments(state);
    const bool wantsSmooth = state.mode > S3DMODE_FLAT;
    // Smooth meshes serve flat drawing too, but not the other way round.
    if (!meshes.empty() && wanted == segments && (isSmooth || !wantsSmooth)) return;
    meshes.clear();
    // AddSurface reads both members, so they must be set before it is called.
    segments = wanted;
    isSmooth = wantsSmooth;
    const std::vector<S3DCONTOURSET> contours = S3dFindContours(outline, detail);
    size_t faces = 0;
    for (const S3DCONTOURSET& set : contours)
        faces += set.outer.points.size() * segments;
    if (faces > state.budget.faces) return; // they wouldn't be drawn
    for (const S3DCONTOURSET& set : contours) {
        std::vector<VEC3F> profile = MakeProfile(set.outer.points, GeoTruncate(axisOffset));
        if (!set.outer.isClosed) JoinToAxis(profile);
        // The direction is settled after the axis points are added, as these change the area.
        if (S3dSignedArea(profile) < 0) std::ranges::reverse(profile);
        if (isSmooth) {
            AddSmoothSurfaces(profile, set.outer.isClosed);
        } else {
            AddSurface(std::move(profile), set.outer.isClosed);
        }
    }
}

void CS3dLatheGeometry::AddSurface(std::vector<VEC3F> profile, bool isProfileClosed)
{
    const auto isAxis = [](const VEC3F& a, const VEC3F& b) {
        return a.x < kOnAxis && b.x < kOnAxis;
    };
    if (isSmooth && axisOffset < kOnAxis) { // what runs along the axis has no surface
        if (profile.size() > 2 && isAxis(profile[0], profile[1])) profile.erase(profile.begin());
        if (profile.size() > 2 && isAxis(profile.back(), profile[profile.size() - 2]))
            profile.pop_back();
    }
    if (profile.size() < 2) return;
    S3dMeshRevolve(*meshes.emplace_back(MakeRef<CS3dPolyMesh>()), profile, sweep, segments,
                   !isProfileClosed);
}

// A surface of its own for each run between two creases: the light doesn't blur across them.
void CS3dLatheGeometry::AddSmoothSurfaces(std::span<const VEC3F> profile, bool isProfileClosed)
{
    const size_t count = profile.size();
    // Adding count before taking 1 away keeps the unsigned index from wrapping below 0.
    const auto isCrease = [&](size_t i) {
        return IsCrease(profile[(i + count - 1) % count], profile[i % count],
                        profile[(i + 1) % count]);
    };
    size_t start = 0;
    if (isProfileClosed) { // a single crease is none
        size_t creases = 0;
        // Going backwards leaves start at the lowest crease.
        for (size_t i = count; i-- > 0;) {
            if (!isCrease(i)) continue;
            ++creases;
            start = i;
        }
        if (creases < 2) return AddSurface({profile.begin(), profile.end()}, true);
    }
    // A closed profile goes round to its first crease again: with start 1 and four points the end
    // is 5, which is point 1. An open one ends at its last point.
    const size_t end = isProfileClosed ? start + count : count - 1;
    std::vector<VEC3F> run{profile[start]};
    for (size_t i = start + 1; i <= end; ++i) {
        run.push_back(profile[i % count]);
        // The crease point ends one run and begins the next, so that each surface has it for
        // itself.
        if (i < end && !isCrease(i)) continue;
        AddSurface(run, false);
        run = {profile[i % count]};
    }
}

bool CS3dLatheGeometry::EstimateSize(S3DRENDERSTATE& state)
{
    *state.estimate = {};
    if (!HasOutline()) return false;
    // Each point counts for one face per segment: 10 points and 16 segments give 160 faces and 640
    // vertices.
    const size_t faces = CountPoints() * CountSegments(state);
    *state.estimate = {S3dEstimateBytes(faces / 2, 4), uint32_t(faces), uint32_t(4 * faces)};
    return true;
}
