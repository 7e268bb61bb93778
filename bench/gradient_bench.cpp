// A thousand shapes filled with gradients, through a render context and by cairo with antialiasing
// off. Our bands are four pixels wide, cairo's colours run from pixel to pixel.
#include "cairo_page.h"
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "geometry/points/rectangles.h"
#include "random_polygons.h"
#include "styles/gradients/gradient_fill.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace
{

const CGreStartCounter engine;

constexpr int kShapes = 1000, kAngle = 300;

enum FORM { POLYGONS, BOXES };

std::vector<POINTLIST> ShapesOf(const benchmark::State& state)
{
    std::vector<POINTLIST> shapes = RandomPolygons(kShapes, state.range(3));
    if (state.range(2) == POLYGONS) return shapes;
    for (POINTLIST& shape : shapes) {
        const RECT box = GeoPointsBounds(shape.points);
        shape.points = {{box.left, box.top},
                        {box.right, box.top},
                        {box.right, box.bottom},
                        {box.left, box.bottom}};
    }
    return shapes;
}

void FillWithOurs(benchmark::State& state)
{
    const std::vector<POINTLIST> shapes = ShapesOf(state);
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, kWidth, kHeight);
    CGradientFill fill({.type = uint32_t(state.range(0)),
                        .angle = uint16_t(state.range(1)),
                        .centreX = 50,
                        .centreY = uint8_t(state.range(0) == GRADIENT_LINEAR ? 100 : 50),
                        .start = GreRed,
                        .end = GreBlue});
    context.fill.Borrow(&fill);
    context.line.Borrow(GreNoLine);
    for (auto _ : state) {
        for (const POINTLIST& shape : shapes)
            context.DrawPolyline(shape.points, true);
    }
}

cairo_pattern_t* MakePattern(const POINTLIST& shape, int64_t type, int64_t angle)
{
    const RECT box = GeoPointsBounds(shape.points);
    const double x = (box.left + box.right) / 2.0, y = (box.top + box.bottom) / 2.0;
    const double width = box.right - box.left, height = box.bottom - box.top;
    const double turn = double(angle) * M_PI / 1800;
    const double half = (std::abs(width * std::sin(turn)) + std::abs(height * std::cos(turn))) / 2;
    cairo_pattern_t* const pattern =
        type == GRADIENT_LINEAR
            ? cairo_pattern_create_linear(x + half * std::sin(turn), y + half * std::cos(turn),
                                          x - half * std::sin(turn), y - half * std::cos(turn))
            : cairo_pattern_create_radial(x, y, 0, x, y, std::hypot(width, height) / 2);
    cairo_pattern_add_color_stop_rgb(pattern, 0, 1, 0, 0);
    cairo_pattern_add_color_stop_rgb(pattern, 1, 0, 0, 1);
    return pattern;
}

void FillWithCairo(benchmark::State& state)
{
    const std::vector<POINTLIST> shapes = ShapesOf(state);
    const CCairoPage cairo(kWidth, kHeight);
    cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_EVEN_ODD);
    for (auto _ : state) {
        for (const POINTLIST& shape : shapes) {
            cairo_pattern_t* const pattern = MakePattern(shape, state.range(0), state.range(1));
            cairo_set_source(cairo, pattern);
            for (const POINT& point : shape.points)
                cairo_line_to(cairo, point.x, point.y);
            cairo_fill(cairo);
            cairo_pattern_destroy(pattern);
        }
        cairo.Finish();
    }
}

void Cases(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgNames({"type", "angle", "form", "radius"})->Unit(benchmark::kMillisecond);
    for (const int form : {POLYGONS, BOXES}) {
        for (const int radius : {20, 100}) {
            benchmark->Args({GRADIENT_LINEAR, 0, form, radius});
            benchmark->Args({GRADIENT_LINEAR, kAngle, form, radius});
            benchmark->Args({GRADIENT_RADIAL, 0, form, radius});
        }
    }
}
BENCHMARK(FillWithOurs)->Apply(Cases);
BENCHMARK(FillWithCairo)->Apply(Cases);

} // namespace
