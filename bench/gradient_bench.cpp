// Boxes and stars filled with gradients, 200 large ones or 20,000 small ones: through a render
// context and, where it draws the same, by cairo with antialiasing off. Our bands are four pixels
// wide, cairo's colours run from pixel to pixel. Then the same in metafiles, where the unit is a
// tenth of a pixel.
#include "cairo_page.h"
#include "engine/dc_render_context.h"
#include "engine/device/metafile_render_context.h"
#include "engine/engine_start.h"
#include "styles/gradients/gradient_fill.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>
#include <random>

namespace
{

// The engine is started before main runs the benchmarks and lasts until the program ends. ShapesOf
// makes the same boxes or stars for each contender, from a fixed seed. Fill draws them through
// whichever render context it gets, one in memory or one that records a metafile; FillWithCairo
// builds a matching pattern for each shape with MakePattern. Type, angle, form and side are read
// by position, 0 to 3, so the order in CommonCases must stay that of ArgNames.
const CGreStartCounter engine;

constexpr int kWidth = 1024, kHeight = 768, kAngle = 300;
constexpr double kPi = std::numbers::pi;

enum FORM { BOXES, STARS };

std::vector<POINTLIST> ShapesOf(const benchmark::State& state)
{
    const int side = int(state.range(3));
    std::mt19937 random(1);
    // 200 boxes of 400 by 400 cover 32 million pixels, 20,000 of 30 by 30 cover 18 million.
    std::vector<POINTLIST> shapes(side < 100 ? 20000 : 200);
    for (auto& [points] : shapes) {
        // Keeps the shape on the page: with a side of 400, x is at most 623 and the right edge
        // 1023.
        const int x = int(random() % uint32_t(kWidth - side));
        const int y = int(random() % uint32_t(kHeight - side));
        if (state.range(2) == BOXES) {
            points = {{x, y}, {x + side, y}, {x + side, y + side}, {x, y + side}};
            continue;
        }
        for (int i = 0; i < 10; ++i) {
            // Ten points 36 degrees apart, even ones at a fifth of the side and odd ones at half:
            // 80 and 200 for a side of 400.
            const double radius = side / (i % 2 ? 2.0 : 5.0), angle = i * kPi / 5;
            points.push_back({x + int(side / 2.0 + radius * std::sin(angle)),
                              y + int(side / 2.0 + radius * std::cos(angle))});
        }
    }
    return shapes;
}

void Fill(const benchmark::State& state, CRenderContext& context,
          const std::vector<POINTLIST>& shapes)
{
    CGradientFill fill({.type = uint32_t(state.range(0)),
                        .angle = uint16_t(state.range(1)),
                        .centreX = 50,
                        .centreY = uint8_t(state.range(0) == GRADIENT_LINEAR ? 100 : 50),
                        .start = GreRed,
                        .end = GreBlue});
    context.fill.Borrow(&fill);
    context.line.Borrow(GreNoLine);
    for (const POINTLIST& shape : shapes)
        context.DrawPolyline(shape.points, true);
    // The context was handed the address of a local fill, so another must take its place before
    // this function returns.
    context.fill.Borrow(GreNoFill);
}

void FillWithOurs(benchmark::State& state)
{
    const std::vector<POINTLIST> shapes = ShapesOf(state);
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, kWidth, kHeight);
    for (auto _ : state)
        Fill(state, context, shapes);
}

void RecordWithOurs(benchmark::State& state)
{
    constexpr int32_t kUnitsPerPixel = 10;
    std::vector<POINTLIST> shapes = ShapesOf(state);
    for (POINTLIST& shape : shapes) {
        // The largest coordinate becomes 10,230, which still fits the 16 bits of a metafile
        // record.
        for (POINT& point : shape.points)
            point = {point.x * kUnitsPerPixel, point.y * kUnitsPerPixel};
    }
    for (auto _ : state) {
        CMetafileRenderContext context(nullptr);
        Fill(state, context, shapes);
        DeleteMetaFile(context.DetachMetafile());
    }
}

cairo_pattern_t* MakePattern(const POINTLIST& shape, int64_t type, int64_t angle)
{
    const RECT box = GeoPointsBounds(shape.points);
    const double x = (box.left + box.right) / 2.0, y = (box.top + box.bottom) / 2.0;
    const double width = box.right - box.left, height = box.bottom - box.top;
    const double turn = double(angle) * kPi / 1800;
    // Half the length of the box along the gradient's direction, so the end colours fall on its
    // outermost corners. Angles are in tenths of a degree: 300 is 30 degrees, and a box of 400
    // gives (200 + 346.4) / 2 = 273.2.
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
            // After a fill cairo's path is empty, and the first line_to then acts as a move_to.
            for (const POINT& point : shape.points)
                cairo_line_to(cairo, point.x, point.y);
            cairo_fill(cairo);
            // cairo_set_source took a reference of its own, so this gives up ours.
            cairo_pattern_destroy(pattern);
        }
        cairo.Finish();
    }
}

void CommonCases(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgNames({"type", "angle", "form", "side"})->Unit(benchmark::kMillisecond);
    for (const int side : {400, 30}) {
        for (const int angle : {0, 900, kAngle})
            benchmark->Args({GRADIENT_LINEAR, angle, BOXES, side});
        benchmark->Args({GRADIENT_RADIAL, 0, BOXES, side});
        for (const int angle : {900, kAngle})
            benchmark->Args({GRADIENT_LINEAR, angle, STARS, side});
    }
}

void OurCases(benchmark::internal::Benchmark* benchmark)
{
    // The two types added below have no counterpart in MakePattern, which would draw them as
    // radial.
    CommonCases(benchmark);
    for (const int side : {400, 30}) {
        for (const int type : {GRADIENT_RECTANGULAR, GRADIENT_CONICAL})
            benchmark->Args({type, kAngle, BOXES, side});
    }
}
BENCHMARK(FillWithOurs)->Apply(OurCases);
BENCHMARK(FillWithCairo)->Apply(CommonCases);
BENCHMARK(RecordWithOurs)->Apply(OurCases);

} // namespace
