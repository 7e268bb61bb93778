// A photograph's worth of pixels drawn 1:1, brought to screen size and turned, through a render
// context and by cairo. Both mix the pixels of smaller pictures and take the nearest of others.
#include "cairo_page.h"
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "raster/raster.h"

#include <benchmark/benchmark.h>

#include <array>
#include <cmath>
#include <numbers>

namespace
{

// Times one square picture of 2000 pixels a side in three placements, chosen by the argument. Our
// side picks a drawing call inside the loop; cairo gets a transformation and a filter once before
// it, and then fills the same rectangle of image units in each round. The engine starts before
// main and outlives both benchmarks.
const CGreStartCounter engine;

// Turned by 30 degrees the picture needs 2000 * (0.866 + 0.5) = 2732 pixels each way, so 2800
// holds it.
constexpr int kSide = 2000, kPage = 2800;
constexpr double kTurn = std::numbers::pi / 6;

enum PLACE { AS_IT_IS, ON_SCREEN, TURNED };

void DrawWithOurs(benchmark::State& state)
{
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, kPage, kPage);
    const CRaster image = RasterMake(kSide, kSide, 24);
    // Turns about the origin, then moves right by 1000, since the lower left corner (0, 2000)
    // would otherwise land at x = -1000.
    const auto at = [](double x, double y) {
        return POINT{int32_t(1000 + std::cos(kTurn) * x - std::sin(kTurn) * y),
                     int32_t(std::sin(kTurn) * x + std::cos(kTurn) * y)};
    };
    const std::array<POINT, 4> corners{at(0, 0), at(0, kSide), at(kSide, kSide), at(kSide, 0)};
    for (auto _ : state) {
        if (state.range(0) == TURNED) {
            GreDrawImageTransformed(context, corners, SRCCOPY, image, nullptr);
        } else if (state.range(0) == ON_SCREEN) {
            // The box names its last pixel: 1023 and 767 stand for 1024 by 768.
            GreDrawImage(context, {0, 0, 1023, 767}, SRCCOPY, image, nullptr);
        } else {
            GreDrawImage(context, {0, 0, kSide - 1, kSide - 1}, SRCCOPY, image, nullptr);
        }
    }
}

void DrawWithCairo(benchmark::State& state)
{
    const CCairoPage page(kPage, kPage);
    cairo_surface_t* const image = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kSide, kSide);
    if (state.range(0) == TURNED) {
        cairo_translate(page, 1000, 0);
        cairo_rotate(page, kTurn);
    } else if (state.range(0) == ON_SCREEN) {
        cairo_scale(page, 1024.0 / kSide, 768.0 / kSide);
    }
    // cairo ties the source to the transformation in force at this call, so scaling and turning
    // come first.
    cairo_set_source_surface(page, image, 0, 0);
    cairo_pattern_set_filter(cairo_get_source(page), state.range(0) == ON_SCREEN
                                                         ? CAIRO_FILTER_GOOD
                                                         : CAIRO_FILTER_NEAREST);
    for (auto _ : state) {
        cairo_rectangle(page, 0, 0, kSide, kSide);
        cairo_fill(page);
        page.Finish();
    }
    cairo_surface_destroy(image);
}

BENCHMARK(DrawWithOurs)->DenseRange(AS_IT_IS, TURNED)->Unit(benchmark::kMillisecond);
BENCHMARK(DrawWithCairo)->DenseRange(AS_IT_IS, TURNED)->Unit(benchmark::kMillisecond);

} // namespace
