// Random polygons of 20 points on a screen's worth of pixels, even-odd: filled by the layer and by
// cairo with antialiasing off, and cut into spans by our scan conversion. Run with
// --benchmark_repetitions=5 and compare the medians.
#include "cairo_page.h"
#include "geometry/scan/span_renderer.h"
#include "platform/platform.h"
#include "random_polygons.h"

#include <benchmark/benchmark.h>

namespace
{

// Times the same random polygons on three paths: Polygon on a memory bitmap, cairo_fill, and a
// CSpanRenderer that only counts pixels and paints nothing. Sizes gives each benchmark the same
// pairs of count and radius, from which PolygonsOf makes the polygons before the timed loop
// starts. The generator behind it has a fixed seed, so all three get identical shapes.
std::vector<POINTLIST> PolygonsOf(const benchmark::State& state)
{
    return RandomPolygons(state.range(0), state.range(1));
}

void FillWithOurs(benchmark::State& state)
{
    const std::vector<POINTLIST> polygons = PolygonsOf(state);
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(kWidth, kHeight, 1, 32, nullptr);
    SelectObject(dc, bitmap);
    // Without a pen only the interior is painted, as with cairo_fill.
    SelectObject(dc, GetStockObject(NULL_PEN));
    const HBRUSH brushes[] = {CreateSolidBrush(RGB(200, 30, 30)), CreateSolidBrush(RGB(0, 90, 0))};
    for (auto _ : state) {
        for (size_t i = 0; i < polygons.size(); ++i) {
            SelectObject(dc, brushes[i % 2]);
            Polygon(dc, polygons[i].points.data(), int(polygons[i].points.size()));
        }
    }
    // GDI objects must not be deleted while a DC has them selected, so the DC goes first.
    DeleteDC(dc);
    DeleteObject(bitmap);
    for (const HBRUSH brush : brushes) {
        DeleteObject(brush);
    }
}

void FillWithCairo(benchmark::State& state)
{
    const std::vector<POINTLIST> polygons = PolygonsOf(state);
    const CCairoPage cairo(kWidth, kHeight);
    cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_EVEN_ODD);
    for (auto _ : state) {
        for (size_t i = 0; i < polygons.size(); ++i) {
            cairo_set_source_rgb(cairo, i % 2 ? 0 : 0.8, i % 2 ? 0.35 : 0.1, 0.1);
            // cairo_fill leaves the path empty, so the first cairo_line_to of a polygon acts as a
            // move and no edge joins it to the polygon before.
            for (const POINT& point : polygons[i].points)
                cairo_line_to(cairo, point.x, point.y);
            cairo_fill(cairo);
        }
        cairo.Finish();
    }
}

class CPixelCounter final : public CSpanRenderer
{
public:
    CPixelCounter() : CSpanRenderer(false, true) {}
    int64_t pixels = 0;

private:
    bool EmitSpan(int32_t x1, int32_t x2, int32_t) override
    {
        // Both ends belong to the span: 3 to 7 is 5 pixels.
        pixels += x2 - x1 + 1;
        return true;
    }
};

void ScanIntoSpans(benchmark::State& state)
{
    const std::vector<POINTLIST> polygons = PolygonsOf(state);
    for (auto _ : state) {
        CPixelCounter counter;
        for (const POINTLIST& polygon : polygons)
            counter.ScanPolygons({&polygon, 1}, 0, kHeight - 1);
        benchmark::DoNotOptimize(counter.pixels);
    }
}

void Sizes(benchmark::internal::Benchmark* benchmark)
{
    // The discs of both sizes have much the same total area, 10,000 * 30² = 9 million against
    // 100,000 * 10² = 10 million, each times pi, so the second shows mainly the cost per polygon.
    benchmark->ArgNames({"polygons", "radius"})
        ->Args({10'000, 30})
        ->Args({100'000, 10})
        ->Unit(benchmark::kMillisecond);
}
BENCHMARK(FillWithOurs)->Apply(Sizes);
BENCHMARK(FillWithCairo)->Apply(Sizes);
BENCHMARK(ScanIntoSpans)->Apply(Sizes);

} // namespace
