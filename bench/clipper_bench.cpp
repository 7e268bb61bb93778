// Ten thousand random polygons cut to a star by the clipper alone, which only counts the pieces,
// beside pixman: it intersects the regions of the same polygons and the same star. Stars of more
// points show how the cost grows. Run with --benchmark_repetitions=5 and compare the medians.
#include "engine/clipper/poly_clipper.h"
#include "engine/engine_start.h"
#include "engine/styles/none_styles.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "random_polygons.h"

#include <benchmark/benchmark.h>

namespace
{

constexpr int kPolygons = 10'000, kRadius = 30;

class CCountingClipper final : public CPolyClipper
{
public:
    CCountingClipper() : CPolyClipper(GreScreenInfo, false) {}
    size_t pieces = 0;

private:
    void OutPolyline(std::span<const POINT>, bool) override { ++pieces; }
    void OutFillRect(const PIXELBOX&) override { ++pieces; }
    void SetOutFill(CFillStyle*) override {}
    void SetOutLine(CLineStyle*) override {}
};

void ClipWithOurs(benchmark::State& state, bool fills)
{
    const CGreStartCounter engine;
    const std::vector<POINTLIST> polygons = RandomPolygons(kPolygons, kRadius);
    const POINTLIST star = Star(state.range(0));
    CFillStyle& fill = fills ? *GreBlackFill : *GreNoFill;
    CLineStyle& line = fills ? *GreNoLine : *GreBlackHairline;
    size_t pieces = 0;
    for (auto _ : state) {
        CCountingClipper clipper;
        clipper.SetCurrentClip(clipper.AddClipPolygons({&star, 1}, false));
        for (const POINTLIST& polygon : polygons)
            clipper.DrawPolyPolygon({&polygon, 1}, fill, line);
        pieces = clipper.pieces;
    }
    state.counters["pieces"] = double(pieces);
}

void ClipWithPixman(benchmark::State& state)
{
    const std::vector<POINTLIST> polygons = RandomPolygons(kPolygons, kRadius);
    const POINTLIST star = Star(state.range(0));
    const auto toRegion = [](const POINTLIST& polygon) {
        return CreatePolygonRgn(polygon.points.data(), int(polygon.points.size()), ALTERNATE);
    };
    for (auto _ : state) {
        const HRGN clip = toRegion(star);
        for (const POINTLIST& polygon : polygons) {
            const HRGN region = toRegion(polygon);
            benchmark::DoNotOptimize(CombineRgn(region, region, clip, RGN_AND));
            DeleteObject(region);
        }
        DeleteObject(clip);
    }
}

void Sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgName("clip points")->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(ClipWithOurs, fills, true)->Apply(Sizes);
BENCHMARK_CAPTURE(ClipWithOurs, outlines, false)->Apply(Sizes);
BENCHMARK(ClipWithPixman)->Apply(Sizes);

} // namespace
