/*
 * Takes vertices from object space to the output that the mode asks for: lines drawn at once below
 * S3DMODE_FLAT, the polygon list in that mode, the raster above it. S3DMESHPOINTS moves the
 * vertices into the camera and fills only the further stages that the mode needs, so points and
 * mode have to belong together. Faces and edges that reach past the cut depth are cut in camera
 * space, before they are projected. A negative index marks the end of an outline within a face,
 * which is why points are looked up by its absolute value.
 */
#include "scene3d/render/face_emission.h"

#include "engine/render_context.h"
#include "geometry/points/rounding.h"
#include "scene3d/render/depth_buffer.h"
#include "scene3d/render/face_list.h"

#include <algorithm>
#include <array>

namespace
{

// A projected z of 1 becomes 1073741824, so a signed 32-bit depth has room for values up to nearly
// 2.
constexpr double kFarthestDepth = 1 << 30;

bool IsAhead(const S3DRENDERSTATE& state, const S3DMESHPOINTS& points,
             std::span<const int32_t> indices)
{
    return std::ranges::all_of(indices, [&](int32_t index) {
        return state.camera.IsAhead(points.camera[size_t(std::abs(index))]);
    });
}

// Only x and y go through the context's mapping; z is just scaled, so that 0.5 becomes 536870912.
// The order stays, and indices into the input hold for the result.
std::vector<S3DDEVICEPOINT> MapToDevice(const CRenderContext& context,
                                        std::span<const VEC3F> screen)
{
    std::vector<POINT> places;
    places.reserve(screen.size());
    for (const VEC3F& p : screen)
        places.push_back({GeoRound(p.x), GeoRound(p.y)});
    CoordMapModelToDevice(context, places);
    std::vector<S3DDEVICEPOINT> device;
    device.reserve(screen.size());
    for (size_t i = 0; i < screen.size(); ++i) {
        device.push_back({places[i].x, places[i].y, GeoRound(screen[i].z * kFarthestDepth)});
    }
    return device;
}

bool DrawOutline(S3DRENDERSTATE& state, const S3DMESHPOINTS& points)
{
    const size_t count = points.camera.size();
    if (count == 2 && state.mode != S3DMODE_OUTLINES) // else there and back
        return S3dDrawEdge(state, points, 0, 1);
    // Four points give the edges 0-1, 1-2, 2-3 and 3-0. The first edge that fails ends the
    // outline.
    for (size_t i = 0; i < count; ++i) {
        if (!S3dDrawEdge(state, points, i, i + 1 < count ? i + 1 : 0)) return false;
    }
    return true;
}

// A face with points of its own.
struct OWNFACE {
    // The index is taken before the outline grows, so it runs 0, 1, 2 in step with the other
    // arrays. The device places are not filled here: they must be mapped before the raster gets
    // the face.
    void Add(const VEC3F& camera, const VEC3F& world, const VEC3F& value)
    {
        outline.push_back(int32_t(outline.size()));
        points.camera.push_back(camera);
        points.world.push_back(world);
        values.push_back(value);
    }

    S3DMESHPOINTS points; // in the camera and the world
    std::vector<VEC3F> values;
    std::vector<int32_t> outline;
};

// How far from one point to the other that depth is; all the way is 1.
double GetWay(const VEC3F& from, const VEC3F& to, float depth)
{
    // From -4 to 0, a depth of -1 lies at 0.75. The two depths must differ, or this divides by
    // zero.
    return (double(depth) - from.z) / (double(to.z) - from.z);
}

// The point there has exactly that depth, or it might have to be cut again.
VEC3F CutEdge(const VEC3F& from, const VEC3F& to, float depth)
{
    const VEC3F point = S3dVecLerp(from, to, GetWay(from, to, depth));
    return {point.x, point.y, depth};
}

// What lies before the eye.
OWNFACE CutAtEye(const S3DRENDERSTATE& state, const S3DMESHPOINTS& points,
                 std::span<const int32_t> indices, std::span<const VEC3F> values)
{
    const float nearest = state.camera.GetCutDepth();
    OWNFACE cut;
    size_t start = 0;
    S3dForEachEdge(indices, [&](size_t from, size_t to, size_t place) {
        const VEC3F &a = points.camera[from], &b = points.camera[to];
        // Each edge adds its start if that is seen, then the crossing if just one end is. A
        // triangle with one corner behind the eye thus becomes a face of four points.
        if (a.z <= nearest) cut.Add(a, points.world[from], values[from]);
        if ((a.z <= nearest) != (b.z <= nearest)) {
            const double way = GetWay(a, b, nearest);
            cut.Add(CutEdge(a, b, nearest), S3dVecLerp(points.world[from], points.world[to], way),
                    S3dVecLerp(values[from], values[to], way));
        }
        // The mark moves to the last point kept of this outline. If nothing of it is left, there
        // is nothing to mark, and negating would take away the mark of the outline before.
        if (indices[place] < 0 && cut.outline.size() > start) {
            cut.outline.back() = -cut.outline.back();
            start = cut.outline.size();
        }
        return true;
    });
    // A segment is walked in both directions, so its crossing is found twice: a seen start gives
    // start, crossing, crossing. The first two points are the segment.
    if (indices.size() == 2 && !cut.outline.empty()) cut.outline.resize(2); // there, not back
    return cut;
}

// Curved envelopes bend the sides of faces, too: long ones get points for that. These are the same
// from either end, so that neighbours meet.
void AddBentFace(S3DRENDERSTATE& state, const S3DMESHPOINTS& points,
                 std::span<const int32_t> indices, std::span<const VEC3F> values)
{
    constexpr int32_t kPixels = 8, kMostPieces = 32; // of a side
    constexpr double kBentPoint = 150;               // nanoseconds
    OWNFACE bent;
    S3dForEachEdge(indices, [&](size_t from, size_t to, size_t place) {
        const S3DDEVICEPOINT &a = points.device[from], &b = points.device[to];
        const double length = std::max(std::abs(double(a.x) - b.x), std::abs(double(a.y) - b.y));
        // A side 100 pixels long gets 12 pieces, one below 16 stays whole, and from 256 on it is
        // always 32.
        const int32_t pieces = std::clamp(GeoTruncate(length / kPixels), 1, kMostPieces);
        for (int32_t piece = 0; piece < pieces; ++piece) {
            const auto between = [&](std::span<const VEC3F> ends) {
                // Weights rather than a step from one end: point 3 of 12 has 9/12 and 3/12, and
                // point 9 from the other end has the same two, so rounding cannot part neighbours.
                return S3dVecAdd(S3dVecScale(double(pieces - piece) / pieces, ends[from]),
                                 S3dVecScale(double(piece) / pieces, ends[to]));
            };
            bent.Add(between(points.camera), between(points.world), between(values));
        }
        if (indices[place] < 0) bent.outline.back() = -bent.outline.back();
        return true;
    });
    // A face that the budget no longer covers is left out without a word to the caller.
    if (!state.budget.TakeWork(kBentPoint * double(bent.outline.size()))) return;
    // This overwrites the camera points with projected ones, so they cannot be cut or tested
    // against the eye afterwards.
    state.camera.Project(bent.points.camera, state.viewport);
    bent.points.device = MapToDevice(state.context, bent.points.camera);
    state.raster->AddFace(state, bent.points, bent.outline, bent.values);
}

} // namespace

S3DMESHPOINTS::S3DMESHPOINTS(const S3DRENDERSTATE& state, std::span<const VEC3F> vertices)
    : normalMatrix(state.place.matrix), camera(vertices.size())
{
    const MATRIX4X3D toCamera = S3dMatMultiply(state.place.matrix, state.camera.GetViewMatrix());
    S3dXformPoints(vertices, toCamera, camera.data());
    // Normals need the inverse, as uneven scaling turns them otherwise than the points. Below this
    // mode the matrix stays as it was and the world points stay empty.
    if (state.mode >= S3DMODE_FLAT) {
        S3dMatInvert(normalMatrix);
        world.resize(vertices.size());
        S3dXformPoints(vertices, state.place.matrix, world.data());
    }
    if (state.mode == S3DMODE_FLAT) return; // sorted before they are projected

    std::vector<VEC3F> projected = camera;
    state.camera.Project(projected, state.viewport);
    if (state.mode > S3DMODE_FLAT) {
        device = MapToDevice(state.context, projected);
    } else {
        screen.reserve(projected.size());
        for (const VEC3F& p : projected)
            screen.push_back({GeoTruncate(p.x), GeoTruncate(p.y)});
    }
}

VEC3F S3dShade(const S3DRENDERSTATE& state, const VEC3F& point, const VEC3F& normal)
{
    if (!state.place.HasOwnColour()) return state.contextColour;
    // Several lights may add up to more than 1, which is cut off for each part of the colour.
    return S3dVecMin(
        state.place.material->Shade(point, normal, state.camera.GetEye(), state.lights), kS3dOne);
}

void S3dAddFlatFace(S3DRENDERSTATE& state, const S3DMESHPOINTS& points,
                    std::span<const int32_t> indices, const VEC3F& normal)
{
    if (indices.size() < 2) return;
    uint32_t flags = indices.size() == 2 ? S3DPOLY_SEGMENT : 0u;
    if (!state.place.HasOwnColour()) flags |= S3DPOLY_CONTEXT_STYLES;
    const VEC3F& lit = points.world[size_t(std::abs(indices[0]))];
    // The whole face has the colour of its first point, taken before the cut, which may put
    // another point first.
    const VEC3F colour = S3dShade(state, lit, normal);
    if (IsAhead(state, points, indices))
        return state.polygons->AddPolygon(indices, points.camera, colour, flags);
    // The colour is settled, so the world points merely stand in for the values that the cut wants
    // for each point.
    const OWNFACE cut = CutAtEye(state, points, indices, points.world);
    if (!cut.outline.empty())
        state.polygons->AddPolygon(cut.outline, cut.points.camera, colour, flags);
}

void S3dAddRasterFace(S3DRENDERSTATE& state, const S3DMESHPOINTS& points,
                      std::span<const int32_t> indices, std::span<const VEC3F> values)
{
    if (indices.size() < 2) return;
    if (!IsAhead(state, points, indices)) {
        OWNFACE cut = CutAtEye(state, points, indices, values);
        // Projected in a copy, because the call below tests the camera points again. It goes no
        // deeper as long as IsAhead accepts points at the cut depth; an empty outline returns at
        // once.
        std::vector<VEC3F> screen = cut.points.camera;
        state.camera.Project(screen, state.viewport);
        cut.points.device = MapToDevice(state.context, screen);
        S3dAddRasterFace(state, cut.points, cut.outline, cut.values);
    } else if (indices.size() > 2 && CoordMapBendsLines(state.context)) {
        AddBentFace(state, points, indices, values);
    } else {
        state.raster->AddFace(state, points, indices, values);
    }
}

bool S3dDrawSegment(S3DRENDERSTATE& state, POINT from, POINT to)
{
    const std::array ends{from, to};
    // The work is claimed before anything is drawn, and the callback is asked after each segment.
    // False from any of them means stop.
    return state.budget.TakeWork(S3dWeighLine(state.context, state.clip, ends)) &&
           state.context.DrawPolyline(ends, false) && state.context.ContinueDrawing();
}

bool S3dDrawEdge(S3DRENDERSTATE& state, const S3DMESHPOINTS& points, size_t from, size_t to)
{
    const VEC3F &a = points.camera[from], &b = points.camera[to];
    if (state.camera.IsAhead(a) && state.camera.IsAhead(b))
        return S3dDrawSegment(state, points.screen[from], points.screen[to]);
    const float nearest = state.camera.GetCutDepth();
    const bool seesA = a.z <= nearest;
    // An edge wholly out of sight counts as done, so that the caller goes on with the next. Past
    // this line at least one end is seen, and the other is replaced by the crossing.
    if (!seesA && !(b.z <= nearest)) return true;
    std::array ends{a, b};
    ends[seesA ? 1 : 0] = CutEdge(a, b, nearest);
    state.camera.Project(ends, state.viewport);
    return S3dDrawSegment(state, {GeoTruncate(ends[0].x), GeoTruncate(ends[0].y)},
                          {GeoTruncate(ends[1].x), GeoTruncate(ends[1].y)});
}

bool S3dEmitPrimitive(S3DRENDERSTATE& state, const S3DPRIMITIVE& primitive)
{
    static constexpr int32_t inOrder[4] = {0, 1, 2, 3};
    // There may be at most four points. No index is negative, so they form a single outline.
    const std::span indices(inOrder, primitive.points.size());
    if (state.mode < S3DMODE_BOXES || state.mode > S3DMODE_PIXELS) return false;

    const S3DMESHPOINTS points(state, primitive.points);
    if (state.mode < S3DMODE_FLAT) return DrawOutline(state, points);

    VEC3F normal = S3dXformNormal(primitive.normal, points.normalMatrix);
    // A face seen from behind is skipped as a success, or, if it has two sides, lit with its
    // normal turned round.
    if (!state.camera.SeesFront(points.world[0], normal)) {
        if (!primitive.isTwoSided) return true;
        normal = S3dVecScale(-1, normal);
    }
    if (state.mode == S3DMODE_FLAT) {
        S3dAddFlatFace(state, points, indices, normal);
    } else {
        std::array<VEC3F, std::size(inOrder)> values;
        // With one normal for all corners, one colour does for them too; in the other raster modes
        // the values carry the normal itself.
        values.fill(state.mode == S3DMODE_GOURAUD ? S3dShade(state, points.world[0], normal)
                                                  : normal);
        S3dAddRasterFace(state, points, indices, values);
    }
    return true;
}

void S3dUnprojectToObject(const S3DRENDERSTATE& state, std::span<const POINT> device,
                          bool areOffsets, VEC3F* out)
{
    MATRIX4X3D matrix = S3dMatMultiply(state.place.matrix, state.camera.GetViewMatrix());
    // Has to be taken before the matrix is inverted in place. Device points have no depth, so all
    // of them get that of the object's origin.
    const VEC3F origin = S3dXformPoint({}, matrix);
    S3dMatInvert(matrix);
    std::vector<POINT> places(device.begin(), device.end());
    (areOffsets ? CoordMapDeviceToModelVectors : CoordMapDeviceToModel)(state.context, places);
    for (const POINT& place : places) {
        VEC3F point{float(place.x), float(place.y), origin.z};
        state.camera.Unproject({&point, 1}, state.viewport);
        // Puts an offset at the object's origin, so that the shift in the inverse matrix cancels
        // out: a camera offset of zero gives the zero point of the object.
        if (areOffsets) point = S3dVecAdd(point, {origin.x, origin.y, 0});
        *out++ = S3dXformPoint(point, matrix);
    }
}
