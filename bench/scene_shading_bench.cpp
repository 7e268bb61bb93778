// The sphere and the word with colours that change smoothly over each face, and with a depth
// buffer: ours beside Mesa's software renderer, which gets the faces as triangles. Both light them.
// Run with --benchmark_repetitions=5 and compare the medians.
#include "engine/dc_render_context.h"
#include "scene_solids.h"

#include <GL/glu.h>
#include <GL/osmesa.h>
#include <benchmark/benchmark.h>

#include <cstdlib>

namespace
{

// Compares two ways of smooth shading with Mesa's, and adds a case of very thin faces.
// ShadedWithOurs and ThinBars time only the view's Draw, in the mode they are registered with. For
// Mesa, MakeTriangles first turns the same solids into one list of world vertices, summed normals
// and triangle indices, and ShadedWithMesa sets up an eye, a light and a material before its loop.
// The loop there clears, draws and waits for the end.
void ShadedWithOurs(benchmark::State& state, S3DRENDERMODE mode)
{
    const CGreStartCounter engine;
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, kSceneSize, kSceneSize);
    context.SetWorldMatrix({1, 0, 0, 1, kSceneSize / 2.0, kSceneSize / 2.0});
    CSceneSolids solids(size_t(state.range(0)));
    for (auto _ : state)
        solids.view.Draw(context, 0, mode);
    state.counters["faces"] = double(solids.CountFaces());
}

// As high as the picture, leaning, and so thin that they miss most pixels.
void ThinBars(benchmark::State& state, S3DRENDERMODE mode)
{
    const CGreStartCounter engine;
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, kSceneSize, kSceneSize);
    context.SetWorldMatrix({1, 0, 0, 1, kSceneSize / 2.0, kSceneSize / 2.0});
    // Lends its view, eye and light; SetRoot below replaces its solids with the bars.
    CSceneSolids solids(0);
    auto* const mesh = new CS3dPolyMesh;
    const auto bars = int32_t(state.range(0));
    for (int32_t i = 0; i < bars; ++i) {
        // The feet start at -450 and stay below 400, and the tops are 50 further right. With
        // 10,000 bars each starts 0.085 after the last, and is 0.1 wide.
        const double left = -450 + 850.0 * i / bars, lean = 50;
        const VEC3F corners[] = {S3dVecSet(left, -450, 0), S3dVecSet(left + 0.1, -450, 0),
                                 S3dVecSet(left + lean + 0.1, 450, 0),
                                 S3dVecSet(left + lean, 450, 0)};
        mesh->vertices.insert(mesh->vertices.end(), std::begin(corners), std::end(corners));
        // Each bar has four vertices of its own, so bar 2 has the corners 8, 9, 10 and 11.
        const int32_t face[] = {4 * i, 4 * i + 1, 4 * i + 2, 4 * i + 3};
        mesh->AddFace(face);
    }
    const CRefHandle<CS3dShapeNode> shape(new CS3dShapeNode);
    shape->SetGeometry(mesh);
    shape->SetMaterial(new CS3dPhongMaterial);
    solids.view.SetRoot(shape.Get());
    for (auto _ : state)
        solids.view.Draw(context, 0, mode);
}

// Each vertex has its normal at the same index, and three indices make a triangle.
struct TRIANGLES {
    std::vector<VEC3F> vertices, normals; // in the world
    std::vector<GLuint> indices;
};

// Faces of several contours are cut into triangles by the library beside Mesa.
void AddFace(TRIANGLES& out, const CS3dPolyMesh& mesh, std::span<const int32_t> face, GLuint first)
{
    GLUtesselator* const cutter = gluNewTess();
    // The plus sign turns the lambda into a plain function pointer, which GLU needs. It can't
    // capture anything, so the list arrives as the polygon's data, given to gluTessBeginPolygon.
    const auto append = +[](void* vertex, void* data) {
        static_cast<TRIANGLES*>(data)->indices.push_back(GLuint(size_t(vertex)));
    };
    const auto ignoreEdges = +[](GLboolean) {}; // makes it answer triangles only
    gluTessCallback(cutter, GLU_TESS_VERTEX_DATA, _GLUfuncptr(append));
    gluTessCallback(cutter, GLU_TESS_EDGE_FLAG, _GLUfuncptr(ignoreEdges));
    gluTessBeginPolygon(cutter, &out);
    gluTessBeginContour(cutter);
    for (const int32_t index : face) {
        const VEC3F& p = mesh.vertices[size_t(std::abs(index))];
        double place[3] = {p.x, p.y, p.z};
        // The pointer is no address but the number of the vertex in the whole list, which append
        // casts back.
        gluTessVertex(cutter, place, reinterpret_cast<void*>(size_t(std::abs(index)) + first));
        // A negative index marks the last vertex of a contour: 4, 5, 6, -7, 8, 9, -10 are the
        // contours 4 to 7 and 8 to 10. Vertex 0 can't be marked, having no sign. After the last
        // mark an empty contour is begun, which the call below the loop ends.
        if (index >= 0) continue;
        gluTessEndContour(cutter);
        gluTessBeginContour(cutter);
    }
    gluTessEndContour(cutter);
    gluTessEndPolygon(cutter);
    gluDeleteTess(cutter);
}

// Relies on meshes and the group's children being in the same order, since mesh i takes the matrix
// of child i.
TRIANGLES MakeTriangles(const CSceneSolids& solids)
{
    TRIANGLES out;
    for (size_t i = 0; i < solids.meshes.size(); ++i) {
        const CS3dPolyMesh& mesh = *solids.meshes[i];
        const MATRIX4X3D toWorld =
            S3dMatMultiply(solids.group->GetChildren()[i]->matrix, solids.group->matrix);
        // Normals are transformed by way of the inverse, so that they stay at right angles to
        // their faces; S3dMatInvert works in place, hence the copy.
        MATRIX4X3D inverse = toWorld;
        S3dMatInvert(inverse);
        // Taken before the mesh's vertices are added: its indices count from 0 and are shifted by
        // this much.
        const auto first = GLuint(out.vertices.size());
        for (const VEC3F& vertex : mesh.vertices)
            out.vertices.push_back(S3dXformPoint(vertex, toWorld));
        out.normals.resize(out.vertices.size());
        for (size_t number = 0; number < mesh.GetFaceCount(); ++number) {
            const std::span<const int32_t> face = mesh.GetFace(number);
            const VEC3F normal = S3dXformNormal(mesh.faceNormals[number], inverse);
            for (const int32_t index : face) {
                // A vertex shared by several faces collects the normals of all of them, which
                // makes the shading smooth. Faces towards (1, 0, 0) and (0, 1, 0) give it about
                // (0.71, 0.71, 0) once normalised.
                VEC3F& sum = out.normals[first + size_t(std::abs(index))];
                sum = S3dVecAdd(sum, normal);
            }
            if (face.back() < 0) {
                AddFace(out, mesh, face, first);
                continue;
            }
            // A fan from the first corner, right for convex faces only: corners 0, 1, 2, 3 give
            // the triangles 0, 1, 2 and 0, 2, 3.
            for (size_t k = 2; k < face.size(); ++k) {
                for (const int32_t corner : {face[0], face[k - 1], face[k]})
                    out.indices.push_back(first + GLuint(corner));
            }
        }
    }
    // Comes last, when each sum is complete. OpenGL is not asked to normalise, so it needs unit
    // normals from here.
    for (VEC3F& normal : out.normals)
        S3dVecNormalize(normal);
    return out;
}

void ShadedWithMesa(benchmark::State& state)
{
    const CGreStartCounter engine;
    const CSceneSolids solids{size_t(state.range(0))};
    const TRIANGLES triangles = MakeTriangles(solids);
    // Mesa draws straight into this memory, so it has to outlive the context.
    std::vector<uint32_t> pixels(kSceneSize * kSceneSize);
    // The last 0 keeps a value that the environment already has.
    setenv("LP_NUM_THREADS", "0", 0); // one processor, as ours has
    const OSMesaContext mesa = OSMesaCreateContextExt(OSMESA_BGRA, 24, 0, 0, nullptr);
    OSMesaMakeCurrent(mesa, pixels.data(), GL_UNSIGNED_BYTE, kSceneSize, kSceneSize);

    // At the near plane, 2,000 from the eye, the view is 500 wide, so at 4,000, where the scene's
    // origin lies, it is 1,000 wide: one unit for each pixel.
    constexpr double nearest = kEyeDistance / 2, half = kSceneSize / 4.0;
    glMatrixMode(GL_PROJECTION);
    glFrustum(-half, half, -half, half, nearest, kEyeDistance * 2);
    glMatrixMode(GL_MODELVIEW);
    // The last 0 of the light makes it a direction, not a place.
    const GLfloat light[] = {1, 1, 1, 0}, base[] = {0.25f, 0.25f, 0.25f, 1},
                  diffuse[] = {0.78f, 0.78f, 0.78f, 1}, specular[] = {1, 1, 1, 1};
    glLightfv(GL_LIGHT0, GL_POSITION, light);
    glMaterialfv(GL_FRONT, GL_AMBIENT, base);
    glMaterialfv(GL_FRONT, GL_DIFFUSE, diffuse);
    glMaterialfv(GL_FRONT, GL_SPECULAR, specular);
    glMaterialf(GL_FRONT, GL_SHININESS, 20);
    // OpenGL's eye stays at the origin and looks along -z, so the scene is moved away instead.
    glTranslatef(0, 0, -kEyeDistance);
    for (const GLenum feature : {GL_LIGHTING, GL_LIGHT0, GL_DEPTH_TEST, GL_CULL_FACE})
        glEnable(feature);
    glEnableClientState(GL_VERTEX_ARRAY);
    glEnableClientState(GL_NORMAL_ARRAY);
    // OpenGL keeps only the addresses and reads the vectors at each draw, so triangles must stay
    // unchanged until the loop ends.
    glVertexPointer(3, GL_FLOAT, 0, triangles.vertices.data());
    glNormalPointer(GL_FLOAT, 0, triangles.normals.data());
    for (auto _ : state) {
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        glDrawElements(GL_TRIANGLES, GLsizei(triangles.indices.size()), GL_UNSIGNED_INT,
                       triangles.indices.data());
        // Waits until the picture is done, so that its whole cost falls within the iteration.
        glFinish();
    }
    OSMesaDestroyContext(mesa);
}

void Sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgName("faces")->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(ShadedWithOurs, Colours, S3DMODE_GOURAUD)->Apply(Sizes);
BENCHMARK_CAPTURE(ShadedWithOurs, Pixels, S3DMODE_PIXELS)->Apply(Sizes);
BENCHMARK(ShadedWithMesa)->Apply(Sizes);
BENCHMARK_CAPTURE(ThinBars, Colours, S3DMODE_GOURAUD)->Apply(Sizes);
BENCHMARK_CAPTURE(ThinBars, Pixels, S3DMODE_PIXELS)->Apply(Sizes);

} // namespace
