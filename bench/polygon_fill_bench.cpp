// Random polygons of 20 points, filled even-odd on a screen's worth of pixels, beside cairo with
// antialiasing off. Run with --benchmark_repetitions=5 and compare the medians.
#include "platform/platform.h"

#include <benchmark/benchmark.h>
#include <cairo.h>
#include <cmath>
#include <numbers>
#include <random>
#include <vector>

namespace
{

constexpr int kWidth = 1024, kHeight = 768, kPoints = 20;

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
            points.push_back({int(std::lround(x + distance * std::cos(angle))),
                              int(std::lround(y + distance * std::sin(angle)))});
        }
    }
    return points;
}

void FillWithOurs(benchmark::State& state)
{
    const int count = int(state.range(0));
    const std::vector<POINT> points = RandomPolygons(count, int(state.range(1)));
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(kWidth, kHeight, 1, 32, nullptr);
    SelectObject(dc, bitmap);
    SelectObject(dc, GetStockObject(NULL_PEN));
    const HBRUSH brushes[] = {CreateSolidBrush(RGB(200, 30, 30)), CreateSolidBrush(RGB(0, 90, 0))};
    for (auto _ : state) {
        for (int i = 0; i < count; ++i) {
            SelectObject(dc, brushes[i % 2]);
            Polygon(dc, &points[size_t(i) * kPoints], kPoints);
        }
    }
    DeleteDC(dc);
    DeleteObject(bitmap);
    for (const HBRUSH brush : brushes) {
        DeleteObject(brush);
    }
}

void FillWithCairo(benchmark::State& state)
{
    const int count = int(state.range(0));
    const std::vector<POINT> points = RandomPolygons(count, int(state.range(1)));
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight);
    cairo_t* cairo = cairo_create(surface);
    cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
    cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_EVEN_ODD);
    for (auto _ : state) {
        for (int i = 0; i < count; ++i) {
            cairo_set_source_rgb(cairo, i % 2 ? 0 : 0.8, i % 2 ? 0.35 : 0.1, 0.1);
            for (int k = 0; k < kPoints; ++k) {
                const POINT& point = points[size_t(i * kPoints + k)];
                cairo_line_to(cairo, point.x, point.y);
            }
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
BENCHMARK(FillWithOurs)->Apply(Sizes);
BENCHMARK(FillWithCairo)->Apply(Sizes);

} // namespace
