// Random polygons of 20 points drawn through a render context into a bitmap, whole and inside a
// clip path of 1,000 points, beside cairo with antialiasing off. Run with
// --benchmark_repetitions=5 and compare the medians.
#include "engine/dc_render_context.h"
#include "engine/engine_settings.h"
#include "engine/engine_start.h"
#include "engine/value_guard.h"
#include "styles/basic/solid_fill.h"

#include <benchmark/benchmark.h>
#include <cairo.h>
#include <cmath>
#include <numbers>
#include <random>
#include <vector>

namespace
{

constexpr int kWidth = 1024, kHeight = 768, kPoints = 20, kClipPoints = 1000;
constexpr double kUnits = 25400 / 96.0; // of the document, for each pixel

// Corners uniformly in discs of the radius, whose middles are anywhere on the screen.
std::vector<POINT> RandomPolygons(int count, int radius)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(0, 1);
    std::vector<POINT> points;
    for (int i = 0; i < count; ++i) {
        const double x = unit(random) * kWidth, y = unit(random) * kHeight;
        for (int k = 0; k < kPoints; ++k) {
            const double angle = unit(random) * 2 * std::numbers::pi;
            const double distance = radius * std::sqrt(unit(random));
            points.push_back({int(std::lround((x + distance * std::cos(angle)) * kUnits)),
                              int(std::lround((y + distance * std::sin(angle)) * kUnits))});
        }
    }
    return points;
}

// A star across the screen.
std::vector<POINT> ClipOutline()
{
    std::vector<POINT> points;
    for (int i = 0; i < kClipPoints; ++i) {
        const double angle = i * 2 * std::numbers::pi / kClipPoints;
        const double distance = i % 2 ? 350 : 250;
        points.push_back({int((kWidth / 2 + distance * std::cos(angle)) * kUnits),
                          int((kHeight / 2 + distance * std::sin(angle)) * kUnits)});
    }
    return points;
}

enum CLIP { WHOLE, DEVICE_CLIP, SOFTWARE_CLIP };

void DrawWithOurs(benchmark::State& state, CLIP clip)
{
    const CGreStartCounter engine;
    const ValueGuard forced(GreSettings.forceSoftwareClipping, clip == SOFTWARE_CLIP);
    const int count = int(state.range(0));
    const std::vector<POINT> points = RandomPolygons(count, int(state.range(1)));
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, kWidth, kHeight);
    context.SetResolution(25400);
    context.SetLineStyle(GreNoLine, false);
    if (clip != WHOLE) {
        context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
        context.DrawPolyline(ClipOutline(), true);
        context.EndPath(false);
    }
    CSolidFill fills[] = {CSolidFill(ColorRGB(200, 30, 30)), CSolidFill(ColorRGB(0, 90, 0))};
    for (auto _ : state) {
        for (int i = 0; i < count; ++i) {
            context.SetFillStyle(&fills[i % 2], false);
            context.DrawPolyline({&points[size_t(i) * kPoints], kPoints}, true);
        }
    }
    if (clip != WHOLE) context.EndClip();
}

void AddToPath(cairo_t* cairo, std::span<const POINT> points)
{
    for (const POINT& point : points)
        cairo_line_to(cairo, point.x, point.y);
}

void DrawWithCairo(benchmark::State& state, CLIP clip)
{
    const int count = int(state.range(0));
    const std::vector<POINT> points = RandomPolygons(count, int(state.range(1)));
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight);
    cairo_t* cairo = cairo_create(surface);
    cairo_scale(cairo, 1 / kUnits, 1 / kUnits);
    cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
    cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_EVEN_ODD);
    if (clip != WHOLE) {
        AddToPath(cairo, ClipOutline());
        cairo_clip(cairo);
    }
    for (auto _ : state) {
        for (int i = 0; i < count; ++i) {
            cairo_set_source_rgb(cairo, i % 2 ? 0 : 0.8, i % 2 ? 0.35 : 0.1, 0.1);
            AddToPath(cairo, {&points[size_t(i) * kPoints], kPoints});
            cairo_fill(cairo);
        }
        cairo_surface_flush(surface);
    }
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
}

void Sizes(benchmark::internal::Benchmark* benchmark)
{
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
