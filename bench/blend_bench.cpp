// Steps between two outlines: the time is to grow with their number and with the points, and not
// with the squares of these.
#include "engine/engine_start.h"
#include "model/blends/blend_engine.h"
#include "model/paths/poly_curve_shape.h"
#include "model/symbols/shape_symbol.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <malloc.h>
#include <numbers>

namespace
{

// A closed outline with so many waves around it; curved ones have a node at every third point.
CSymbolRef MakeWaves(int64_t count, int waves, uint8_t mode)
{
    std::vector<POINT> points;
    for (int64_t i = 0; i < count; ++i) {
        const double angle = 2 * std::numbers::pi * double(i) / double(count);
        const double radius = 50000 + 10000 * std::sin(waves * angle);
        points.push_back({int32_t(radius * std::cos(angle)), int32_t(radius * std::sin(angle))});
    }
    points.push_back(points.front());
    return MakeRef<CShapeSymbol>(new CPolyCurveShape(mode, points, true));
}

void Blend(benchmark::State& state, const CSymbolRef& start, const CSymbolRef& end)
{
    // What one round frees serves the next: else the system's fresh pages are what is measured.
    mallopt(M_TRIM_THRESHOLD, INT32_MAX);
    mallopt(M_MMAP_THRESHOLD, INT32_MAX / 2);
    for (auto _ : state) {
        CSymbolList list;
        if (!BlendRun(*start, *end, {}, uint32_t(state.range(0)), list)) {
            state.SkipWithError("no steps");
        }
    }
    state.SetItemsProcessed(state.iterations() * state.range(0) * state.range(1));
}

void BM_BlendLines(benchmark::State& state)
{
    const CGreStartCounter engine;
    Blend(state, MakeWaves(state.range(1), 5, CURVE_PLAIN),
          MakeWaves(state.range(1), 9, CURVE_PLAIN));
}

// Every piece is cut, and every line becomes a curve.
void BM_BlendLinesWithCurves(benchmark::State& state)
{
    const CGreStartCounter engine;
    Blend(state, MakeWaves(state.range(1) / 3 * 2, 5, CURVE_PLAIN),
          MakeWaves(state.range(1) / 3 * 3, 9, CURVE_BEZIER));
}

void Sizes(benchmark::internal::Benchmark* bench) // steps and points
{
    bench->Args({100, 1000})->Args({1000, 1000})->Args({100, 10000})->Args({1, 100000});
    bench->Unit(benchmark::kMillisecond);
}

BENCHMARK(BM_BlendLines)->Apply(Sizes);
BENCHMARK(BM_BlendLinesWithCurves)->Apply(Sizes);

} // namespace
