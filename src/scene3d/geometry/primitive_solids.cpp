// Each solid but the cube is stored as a block with its own kind for a tag: u32 parameter.
#include "scene3d/geometry/primitive_solids.h"

#include "scene3d/geometry/mesh_builders.h"
#include "scene3d/geometry/segment_count.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/render/face_emission.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using MESHES = std::vector<CRefHandle<CS3dPolyMesh>>;

// One row tells all that differs between solids. Where the divided angle is 0, the parameter
// itself is the number of segments; otherwise it is a tolerance from which CountSegments works
// them out.
struct S3DSOLID {
    uint32_t kind; // of the geometry; its shape has the next even number
    int32_t parameter;
    double dividedAngle; // for round solids
    void (*build)(MESHES& meshes, uint32_t segments);
    S3DESTIMATE (*estimate)(size_t segments);
};

namespace
{

constexpr double kTurn = 2 * std::numbers::pi;
constexpr uint32_t kMostSegments = 1024; // around the axis

// The reference is to the mesh and not to its handle, so it stays good when the list grows.
CS3dPolyMesh& AddMesh(MESHES& meshes)
{
    return *meshes.emplace_back(MakeRef<CS3dPolyMesh>());
}

// A point of the circle around the lower or the upper end.
VEC3F OnCircle(double step, uint32_t steps, float y)
{
    // The cosine of a quarter turn comes out near 6e-17. Such remains become exactly 0, so points
    // meant for an axis lie on it.
    constexpr double noise = 1e-6;
    const auto settle = [](double value) { return std::fabs(value) <= noise ? 0 : value; };
    const double angle = step * kTurn / steps;
    return S3dVecSet(0.5 * settle(std::cos(angle)), y, 0.5 * settle(std::sin(angle)));
}

// Below 0: clockwise. The first point is that of the first step or, with a start of 0, that before.
std::vector<VEC3F> MakeCircle(uint32_t count, int start, int direction, float y)
{
    std::vector<VEC3F> points;
    // With a count of 4, a start of 1 takes the steps 1, 2, 3, 4, or -1, -2, -3, -4 clockwise; a
    // start of 0 takes 0, 1, 2, 3.
    for (uint32_t i = 0; i < count; ++i)
        points.push_back(OnCircle(direction * (double(i) + start), count, y));
    return points;
}

// The profile runs from the rim to the tip and is turned around the y axis. The base is a mesh of
// its own: vertex normals are summed within one mesh, so the rim stays a sharp edge.
void BuildCone(MESHES& meshes, uint32_t segments)
{
    const VEC3F profile[] = {{0.5f, -0.5f, 0}, {0, 0.5f, 0}};
    S3dMeshRevolve(AddMesh(meshes), profile, kTurn, segments, false);
    S3dMeshSetPolygon(AddMesh(meshes), MakeCircle(segments, 0, 1, -0.5f));
}

// Sides of their own stay flat in every mode.
void BuildPyramid(MESHES& meshes, uint32_t sides)
{
    // The number of sides may come from a file. Outside 3 to 1024 no mesh is made, and Render
    // answers false.
    if (sides < 3 || sides > kMostSegments) return;
    for (uint32_t i = 0; i < sides; ++i) {
        // Tip, next corner, this corner: counterclockwise as seen from outside. Side 0 of 4 is (0,
        // 0.5, 0), (0, -0.5, 0.5), (0.5, -0.5, 0).
        const VEC3F side[] = {
            {0, 0.5f, 0}, OnCircle(i + 1, sides, -0.5f), OnCircle(i, sides, -0.5f)};
        S3dMeshSetPolygon(AddMesh(meshes), side);
    }
    S3dMeshSetPolygon(AddMesh(meshes), MakeCircle(sides, 1, 1, -0.5f));
}

void BuildCylinder(MESHES& meshes, uint32_t segments)
{
    const std::vector<VEC3F> ring = MakeCircle(segments, 1, 1, -0.5f);
    S3dMeshExtrude(AddMesh(meshes), ring, {.offset = {0, 1, 0}});
    S3dMeshSetPolygon(AddMesh(meshes), ring);
    // The upper circle runs the other way round, so that both ends are counterclockwise as seen
    // from outside.
    S3dMeshSetPolygon(AddMesh(meshes), MakeCircle(segments, 1, -1, 0.5f));
}

void BuildSphere(MESHES& meshes, uint32_t bands)
{
    // The profile climbs from pole to pole. Both poles are set by hand, because the computed sine
    // of a half turn isn't exactly 0 and would leave a tiny hole.
    std::vector<VEC3F> profile{{0, -0.5f, 0}};
    for (uint32_t i = 1; i < bands; ++i) {
        const double angle = i * std::numbers::pi / bands;
        profile.push_back(S3dVecSet(0.5 * std::sin(angle), -0.5 * std::cos(angle), 0));
    }
    profile.push_back({0, 0.5f, 0});
    // Twice as many segments around as bands from pole to pole make both steps the same angle: 8
    // bands and 16 segments are 22.5 degrees each.
    S3dMeshRevolve(AddMesh(meshes), profile, kTurn, bands * 2, false);
}

void BuildCube(MESHES& meshes, uint32_t)
{
    constexpr float a = -0.5f, b = 0.5f;
    // In the order -z, +y, -x, -y, +x, +z, each counterclockwise as seen from outside. Turning one
    // round would turn its normal inwards.
    static constexpr VEC3F kSides[6][4] = {
        {{b, b, a}, {b, a, a}, {a, a, a}, {a, b, a}}, {{b, b, a}, {a, b, a}, {a, b, b}, {b, b, b}},
        {{a, b, a}, {a, a, a}, {a, a, b}, {a, b, b}}, {{a, a, a}, {b, a, a}, {b, a, b}, {a, a, b}},
        {{b, a, a}, {b, b, a}, {b, b, b}, {b, a, b}}, {{b, b, b}, {a, b, b}, {a, a, b}, {b, a, b}}};
    for (const auto& side : kSides)
        S3dMeshSetPolygon(AddMesh(meshes), side);
}

// Vertices are counted for each face that uses them. A cylinder of 16 segments has 16 + 2 faces
// and 16 * 6 = 96 vertices: four for each side and one for each end.
S3DESTIMATE EstimateRound(size_t n, size_t verticesPerFace, size_t caps, size_t verticesPerSegment)
{
    return {S3dEstimateBytes(1, n) + S3dEstimateBytes(n / 2, verticesPerFace), uint32_t(n + caps),
            uint32_t(n * verticesPerSegment)};
}

constexpr S3DSOLID kSolids[] = {
    {S3DKIND_CONE, 1, kTurn, BuildCone, [](size_t n) { return EstimateRound(n, 3, 1, 4); }},
    {S3DKIND_PYRAMID, 4, 0, BuildPyramid, [](size_t n) { return EstimateRound(n, 3, 1, 4); }},
    {S3DKIND_CYLINDER, 1, kTurn, BuildCylinder, [](size_t n) { return EstimateRound(n, 4, 2, 6); }},
    {S3DKIND_SPHERE, 1, kTurn / 2, BuildSphere,
     [](size_t n) {
         // n bands of 2n faces with four corners each: 8 bands give 128 faces and 512 vertices.
         return S3DESTIMATE{S3dEstimateBytes(n * n, 4), uint32_t(2 * n * n), uint32_t(8 * n * n)};
     }},
    {S3DKIND_CUBE, 4, 0, BuildCube,
     [](size_t) { return S3DESTIMATE{S3dEstimateBytes(3, 4), 6, 24}; }},
};

// The kind must be in the table; the result is used without a test for the end.
const S3DSOLID& FindSolid(uint32_t kind)
{
    return *std::ranges::find(kSolids, kind, &S3DSOLID::kind);
}

} // namespace

CS3dSolidGeometry::CS3dSolidGeometry(uint32_t kind)
    : CS3dGeometry(true), solid(FindSolid(kind)), parameter(solid.parameter)
{
}

uint32_t CS3dSolidGeometry::GetTypeId() const
{
    return solid.kind;
}

bool CS3dSolidGeometry::GetBounds(S3DBOUNDS& bounds) const
{
    bounds = {{-0.5f, -0.5f, -0.5f}, {}, {0.5f, 0.5f, 0.5f}};
    return true;
}

// A cube answers true to any detail, so SetDetail leaves it alone.
bool CS3dSolidGeometry::HasDetail(int32_t detail) const
{
    return detail == parameter || solid.kind == S3DKIND_CUBE;
}

void CS3dSolidGeometry::SetDetail(int32_t detail)
{
    if (HasDetail(detail)) return;
    parameter = detail;
    meshes.clear();
}

uint32_t CS3dSolidGeometry::CountSegments(const S3DRENDERSTATE& state) const
{
    // A negative parameter becomes 0, for which BuildPyramid makes nothing.
    if (solid.dividedAngle == 0) return uint32_t(std::max(parameter, 0));
    const double* const m = state.place.matrix.m;
    // A row of the matrix is where an axis of the solid goes; half its length is the radius drawn,
    // as the solids are one unit wide.
    const auto getRadius = [&](int row) {
        const double* const axis = m + row * 3;
        return 0.5 * std::hypot(axis[0], axis[1], axis[2]);
    };
    double radius = std::max(getRadius(0), getRadius(2));
    const bool isSphere = solid.kind == S3DKIND_SPHERE;
    // The circles of cones and cylinders lie across the y axis, so its length matters only for
    // spheres.
    if (isSphere) radius = std::max(radius, getRadius(1));
    // A sphere counts bands over a half turn and is given twice as many segments around, so half
    // the limit keeps those within 1024.
    return S3dSegmentCount(radius, parameter * state.coarseness, solid.dividedAngle,
                           isSphere ? kMostSegments / 2 : kMostSegments);
}

bool CS3dSolidGeometry::Render(S3DRENDERSTATE& state)
{
    if (state.mode == S3DMODE_RELEASE) {
        meshes.clear();
        return true;
    }
    if (state.mode == S3DMODE_ESTIMATE) return EstimateSize(state);
    if (state.mode == S3DMODE_BOXES) return S3dDrawBoxWireframe(state, *this);
    const uint32_t wanted = CountSegments(state);
    // The estimate needs no meshes, so a solid beyond the budget is refused before memory is spent
    // on it.
    if (solid.estimate(wanted).faces > state.budget.faces) return false; // nobody would draw them
    // A change of size alone keeps the meshes as long as it leads to the same number of segments.
    if (meshes.empty() || wanted != segments) {
        MESHES built; // where memory ends, half a solid doesn't stay
        solid.build(built, wanted);
        meshes = std::move(built);
        segments = wanted;
    }
    return !meshes.empty() &&
           std::ranges::all_of(
               meshes, [&](const CRefHandle<CS3dPolyMesh>& mesh) { return mesh->Render(state); });
}

bool CS3dSolidGeometry::EstimateSize(S3DRENDERSTATE& state)
{
    *state.estimate = solid.estimate(CountSegments(state));
    return true;
}

// Any parameter is accepted here; CountSegments, S3dSegmentCount and BuildPyramid deal with values
// out of range.
bool CS3dSolidGeometry::Read(CS3dArchive& archive)
{
    return solid.kind == S3DKIND_CUBE ||
           (archive.ReadBegin() && archive.stream.ReadValue(parameter));
}

bool CS3dSolidGeometry::Write(CS3dArchive& archive)
{
    return solid.kind == S3DKIND_CUBE || (archive.WriteBegin(solid.kind, sizeof parameter) &&
                                          archive.stream.WriteValue(parameter));
}

// ---- the shapes ----

CS3dSolidShape::CS3dSolidShape(uint32_t kind)
    : CS3dShapeNode(FindSolid(kind - 2).parameter), kind(kind)
{
    SetGeometry(new CS3dSolidGeometry(kind - 2));
}

bool CS3dSolidShape::SetDetail(int32_t detail)
{
    return FindSolid(kind - 2).dividedAngle != 0 && CS3dShapeNode::SetDetail(detail);
}
