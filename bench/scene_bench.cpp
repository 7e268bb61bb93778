// A sphere in flat colours: lit, sorted and drawn, beside cairo with antialiasing off, which only
// fills the polygons that come out. Run with --benchmark_repetitions=5 and compare the medians.
#include "cairo_page.h"
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "geometry/points/rounding.h"
#include "scene3d/geometry/mesh_builders.h"
#include "scene3d/model/shape_node.h"
#include "scene3d/render/scene_view.h"

#include <benchmark/benchmark.h>

#include <numbers>

namespace
{

constexpr int kWidth = 1000, kHeight = 1000;

// So many bands, and twice as many faces around each.
void MakeSphere(CS3dView& view, int bands)
{
    std::vector<VEC3F> profile;
    for (int i = 0; i <= bands; ++i) {
        const double angle = i * std::numbers::pi / bands;
        profile.push_back(S3dVecSet(0.5 * std::sin(angle), -0.5 * std::cos(angle), 0));
    }
    auto* const mesh = new CS3dPolyMesh;
    S3dMeshRevolve(*mesh, profile, 2 * std::numbers::pi, uint32_t(bands * 2), true);
    auto* const shape = new CS3dShapeNode;
    shape->SetGeometry(mesh);
    shape->SetMaterial(new CS3dPhongMaterial);
    S3dMatScale(shape->matrix, 900, 900, 900, true);
    S3dMatRotateAboutAxis(shape->matrix, {}, {1, 1, 0}, 0.4);
    view.SetRoot(shape);
    view.AddLight(new CS3dDirectionalLight);
    view.SetViewport({0, 0, kWidth, -kHeight});
    CS3dSceneRoot& camera = view.ChangeCamera();
    camera.SetEye({0, 0, 4000});
    camera.SetViewWidth(kWidth);
}

struct DrawingContext {
    DrawingContext() : context(screen, kWidth, kHeight)
    {
        context.SetWorldMatrix({1, 0, 0, 1, kWidth / 2.0, kHeight / 2.0});
        context.SetLineStyle(GreNoLine, false);
    }

    const CGreStartCounter engine;
    const CDCRenderContext screen{"display", nullptr, nullptr, nullptr};
    CMemoryRenderContext context;
};

void FlatWithOurs(benchmark::State& state)
{
    DrawingContext drawing;
    CS3dView view;
    MakeSphere(view, int(state.range(0)));
    for (auto _ : state) {
        view.SetChanged();
        view.Draw(drawing.context, 0, S3DMODE_FLAT);
    }
}

void FlatWithCairo(benchmark::State& state)
{
    DrawingContext drawing;
    CS3dView view;
    MakeSphere(view, int(state.range(0)));
    struct FACE {
        std::vector<POINT> points;
        VEC3F colour;
    };
    std::vector<FACE> faces;
    view.RenderToCallback(drawing.context, [&](const SHAPELIST& outlines, const VEC3F& colour) {
        faces.push_back({outlines.shapes[0].points, colour});
        return true;
    });
    const CCairoPage cairo(kWidth, kHeight);
    cairo_translate(cairo, kWidth / 2.0, kHeight / 2.0);
    for (auto _ : state) {
        for (const FACE& face : faces) {
            cairo_set_source_rgb(cairo, face.colour.x, face.colour.y, face.colour.z);
            for (const POINT& point : face.points)
                cairo_line_to(cairo, point.x, point.y);
            cairo_fill(cairo);
        }
        cairo.Finish();
    }
    state.counters["faces"] = double(faces.size());
}

void Sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgName("bands")->Arg(70)->Arg(224)->Unit(benchmark::kMillisecond);
}
BENCHMARK(FlatWithOurs)->Apply(Sizes);
BENCHMARK(FlatWithCairo)->Apply(Sizes);

} // namespace
