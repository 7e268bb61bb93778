// A sphere and an extruded word in flat colours: lit, sorted and drawn, beside cairo with
// antialiasing off, which only fills the polygons that come out. Run with
// --benchmark_repetitions=5 and compare the medians.
#include "cairo_page.h"
#include "engine/dc_render_context.h"
#include "scene_solids.h"

#include <benchmark/benchmark.h>

namespace
{

// Times a whole flat drawing of the scene against cairo's mere filling of its polygons.
// FlatWithOurs marks the view as changed before each drawing; FlatWithCairo has the view hand over
// its polygons once, before the loop, and then fills the kept ones. Both draw around the middle of
// the picture, which the matrix here makes the origin. The members are made in the order they
// stand in, so the engine starts before the contexts and outlives them.
struct DrawingContext {
    DrawingContext() : context(screen, kSceneSize, kSceneSize)
    {
        context.SetWorldMatrix({1, 0, 0, 1, kSceneSize / 2.0, kSceneSize / 2.0});
        context.SetLineStyle(GreNoLine, false);
    }

    const CGreStartCounter engine;
    const CDCRenderContext screen{"display", nullptr, nullptr, nullptr};
    CMemoryRenderContext context;
};

void FlatWithOurs(benchmark::State& state)
{
    DrawingContext drawing;
    CSceneSolids solids(size_t(state.range(0)));
    for (auto _ : state) {
        solids.view.SetChanged();
        solids.view.Draw(drawing.context, 0, S3DMODE_FLAT);
    }
    state.counters["faces"] = double(solids.CountFaces());
}

void FlatWithCairo(benchmark::State& state)
{
    DrawingContext drawing;
    CSceneSolids solids(size_t(state.range(0)));
    struct FACE {
        SHAPELIST outlines;
        VEC3F colour;
    };
    std::vector<FACE> faces;
    // Outlines and colours are kept by value, in the order in which they come, and cairo paints
    // them in that order.
    solids.view.RenderToCallback(drawing.context, 0, S3DMODE_FLAT,
                                 [&](const SHAPELIST& outlines, const VEC3F& colour, S3DPART part) {
                                     if (part != S3DPART_SIDES) faces.push_back({outlines, colour});
                                     return true;
                                 });
    const CCairoPage cairo(kSceneSize, kSceneSize);
    cairo_translate(cairo, kSceneSize / 2.0, kSceneSize / 2.0);
    cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_EVEN_ODD);
    for (auto _ : state) {
        for (const FACE& face : faces) {
            cairo_set_source_rgb(cairo, face.colour.x, face.colour.y, face.colour.z);
            for (const SHAPEREC& outline : face.outlines.shapes) {
                // Without a new sub-path the line would run on from the last outline; with it, the
                // even-odd rule leaves holes open.
                cairo_new_sub_path(cairo);
                for (const POINT& point : outline.points)
                    cairo_line_to(cairo, point.x, point.y);
            }
            cairo_fill(cairo);
        }
        cairo.Finish();
    }
    // Counts the polygons cairo fills, while "faces" counts all those of the meshes.
    state.counters["seen"] = double(faces.size());
}

void Sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgName("faces")->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
}
BENCHMARK(FlatWithOurs)->Apply(Sizes);
BENCHMARK(FlatWithCairo)->Apply(Sizes);

} // namespace
