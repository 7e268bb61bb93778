// Ten thousand random polygons cut to a star by the clipper alone, which only counts the pieces,
// beside pixman: it intersects the regions of the same polygons and the same star. Stars of more
// points show how the cost grows. Run with --benchmark_repetitions=5 and compare the medians.
#include "engine/clipper/poly_clipper.h"
#include "engine/engine_start.h"
#include "styles/basic/none_styles.h"
#include "styles/basic/solid_fill.h"
#include "styles/basic/solid_line.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <numbers>
#include <random>

namespace
{

constexpr int kWidth = 1024, kHeight = 768, kPolygons = 10'000, kPoints = 20, kRadius = 30;

// Corners uniformly in discs of the radius, whose middles are anywhere on the screen.
std::vector<POINTLIST> RandomPolygons()
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(0, 1);
    std::vector<POINTLIST> polygons(kPolygons);
    for (auto& [points] : polygons) {
        const double x = unit(random) * kWidth, y = unit(random) * kHeight;
        for (int i = 0; i < kPoints; ++i) {
            const double angle = unit(random) * 2 * std::numbers::pi;
            const double distance = kRadius * std::sqrt(unit(random));
            points.push_back({int(std::lround(x + distance * std::cos(angle))),
                              int(std::lround(y + distance * std::sin(angle)))});
        }
    }
    return polygons;
}

POINTLIST Star(int64_t count)
{
    POINTLIST star;
    for (int64_t i = 0; i < count; ++i) {
        const double angle = double(i) * 2 * std::numbers::pi / double(count);
        const double distance = i % 2 ? 350 : 250;
        star.points.push_back({int(kWidth / 2 + distance * std::cos(angle)),
                               int(kHeight / 2 + distance * std::sin(angle))});
    }
    return star;
}

class CCountingClipper final : public CPolyClipper
{
public:
    CCountingClipper() : CPolyClipper(GreScreenInfo, false) {}
    size_t pieces = 0;

private:
    void OutPolyline(std::span<const POINT>, bool) override { ++pieces; }
    void OutFillRect(const RECT&) override { ++pieces; }
    void SetOutFill(CFillStyle*) override {}
    void SetOutLine(CLineStyle*) override {}
};

void ClipWithOurs(benchmark::State& state, bool fills)
{
    const CGreStartCounter engine;
    const std::vector<POINTLIST> polygons = RandomPolygons();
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
    const std::vector<POINTLIST> polygons = RandomPolygons();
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
