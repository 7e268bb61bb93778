// Random polygons of 20 points drawn through a render context into a bitmap, whole and inside a
// clip path of 1,000 points, beside cairo with antialiasing off. Run with
// --benchmark_repetitions=5 and compare the medians.
#include "cairo_page.h"
#include "colour/engine_settings.h"
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/value_guard.h"
#include "random_polygons.h"

#include <benchmark/benchmark.h>

namespace
{

// Times how long random polygons take to fill through a memory render context and through cairo.
// Each benchmark builds its polygons, and its star-shaped clip if it has one, before the timed
// loop. Both sides get coordinates in document units: the context is told its resolution, and
// cairo a scale of 1 / kUnits. An inch of 25,400 units over 96 pixels makes about 264.6 units a
// pixel.
constexpr double kUnits = 25400 / 96.0; // of the document, for each pixel
constexpr int kClipPoints = 1000;

// DrawWithCairo only asks whether there is a clip; the two kinds of clip differ in DrawWithOurs
// alone.
enum CLIP { WHOLE, DEVICE_CLIP, SOFTWARE_CLIP };

void DrawWithOurs(benchmark::State& state, CLIP clip)
{
    const CGreStartCounter engine;
    // Given for each case, false as well as true, so that a run doesn't depend on what the setting
    // was before.
    const ValueGuard forced(GreSettings.forceSoftwareClipping, clip == SOFTWARE_CLIP);
    const std::vector<POINTLIST> polygons = RandomPolygons(state.range(0), state.range(1), kUnits);
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, kWidth, kHeight);
    context.SetResolution(25400);
    context.SetLineStyle(GreNoLine, false);
    if (clip != WHOLE) {
        // The star goes into a path, not onto the bitmap, and clips what the loop draws until
        // EndClip.
        context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
        context.DrawPolyline(Star(kClipPoints, kUnits).points, true);
        context.EndPath(false);
    }
    CSolidFill fills[] = {CSolidFill(ColorRGB(200, 30, 30)), CSolidFill(ColorRGB(0, 90, 0))};
    for (auto _ : state) {
        for (size_t i = 0; i < polygons.size(); ++i) {
            context.SetFillStyle(&fills[i % 2], false);
            context.DrawPolyline(polygons[i].points, true);
        }
    }
    if (clip != WHOLE) context.EndClip();
}

// Needs an empty path to start a new figure: cairo takes a line without a current point as a move.
// cairo_clip and cairo_fill both empty the path, so the next call begins afresh.
void AddToPath(cairo_t* cairo, std::span<const POINT> points)
{
    for (const POINT& point : points)
        cairo_line_to(cairo, point.x, point.y);
}

void DrawWithCairo(benchmark::State& state, CLIP clip)
{
    const std::vector<POINTLIST> polygons = RandomPolygons(state.range(0), state.range(1), kUnits);
    const CCairoPage cairo(kWidth, kHeight);
    cairo_scale(cairo, 1 / kUnits, 1 / kUnits);
    cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_EVEN_ODD);
    if (clip != WHOLE) {
        AddToPath(cairo, Star(kClipPoints, kUnits).points);
        cairo_clip(cairo);
    }
    for (auto _ : state) {
        for (size_t i = 0; i < polygons.size(); ++i) {
            // Close to the fills of DrawWithOurs: 200 / 255 is about 0.8, and 90 / 255 about 0.35.
            cairo_set_source_rgb(cairo, i % 2 ? 0 : 0.8, i % 2 ? 0.35 : 0.1, 0.1);
            AddToPath(cairo, polygons[i].points);
            cairo_fill(cairo);
        }
        cairo.Finish();
    }
}

void Sizes(benchmark::internal::Benchmark* benchmark)
{
    // Ten times the polygons at a third of the radius cover about the same area: 10,000 * 30² is 9
    // million, 100,000 * 10² is 10 million.
    benchmark->ArgNames({"polygons", "radius"})
        ->Args({10'000, 30})
        ->Args({100'000, 10})
        ->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(DrawWithOurs, whole, WHOLE)->Apply(Sizes);
BENCHMARK_CAPTURE(DrawWithCairo, whole, WHOLE)->Apply(Sizes);

void ClippedSizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgNames({"polygons", "radius"})->Args({10'000, 30})->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(DrawWithOurs, in_software_clip, SOFTWARE_CLIP)->Apply(ClippedSizes);
BENCHMARK_CAPTURE(DrawWithOurs, in_device_clip, DEVICE_CLIP)->Apply(ClippedSizes);
BENCHMARK_CAPTURE(DrawWithCairo, in_clip, DEVICE_CLIP)->Apply(ClippedSizes);

} // namespace
