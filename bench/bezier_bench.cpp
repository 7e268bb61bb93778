// A million random cubic segments in shapes of a hundred each: flattened, transformed and bounded,
// beside cairo. The counter is the time for one segment.
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"

#include <benchmark/benchmark.h>
#include <cairo.h>
#include <random>

namespace
{

// Builds the same curves for both contenders, because RandomCurves starts from a fixed seed. Our
// functions work straight on the SHAPELIST; for cairo, MakeCairoPaths first turns it into stored
// paths, which MeasureCairo appends to a context again in the timed loop before it calls the work.
// The curves are made outside the loops. Results go through ReportSegments, which divides by
// kShapes * kSegments, so both constants must match what RandomCurves built.
constexpr int kShapes = 10'000, kSegments = 100;

// Segments of a few dozen units each, wandering over a screen or a page.
SHAPELIST RandomCurves(int extent)
{
    std::mt19937 random(1);
    const auto pick = [&](int range) { return int(random() % uint32_t(range)); };
    SHAPELIST list;
    std::vector<POINT> points;
    for (int i = 0; i < kShapes; ++i) {
        // Drops the points of the shape before. With the 300 that follow there are 301: a start,
        // then two controls and an end for each of 100 segments.
        points.assign(1, {pick(1000), pick(1000)});
        for (int k = 0; k < 3 * kSegments; ++k) {
            const POINT last = points.back();
            // An extent of 40 gives steps of -20 to 19 each way, counted from the point before.
            points.push_back(
                {last.x + pick(extent) - extent / 2, last.y + pick(extent) - extent / 2});
        }
        list.shapes.push_back(ShapeInitPoints(SHAPE_BEZIER, points, false, 3));
    }
    return list;
}

void ReportSegments(benchmark::State& state)
{
    // Iterations times 1,000,000 over the time, inverted: an iteration of 50 ms shows as 50 ns.
    state.counters["segment"] =
        benchmark::Counter(kShapes * kSegments, benchmark::Counter::kIsIterationInvariantRate |
                                                    benchmark::Counter::kInvert);
}

void FlattenWithOurs(benchmark::State& state)
{
    const SHAPELIST curves = RandomCurves(int(state.range(0)));
    for (auto _ : state) {
        for (const SHAPEREC& shape : curves.shapes) {
            POINTBUF outline;
            ShapeAppendPolyline(shape, outline);
            benchmark::DoNotOptimize(outline);
        }
    }
    ReportSegments(state);
}

void TransformWithOurs(benchmark::State& state)
{
    SHAPELIST curves = RandomCurves(int(state.range(0)));
    // 0.8² + 0.6² = 1, so the matrix turns without scaling. The loop transforms the same curves in
    // place again and again, and they must not grow out of range.
    const AFFINEMATRIX turn(0.8, -0.6, 0.6, 0.8, 3, 4);
    for (auto _ : state) {
        ShapeListTransform(curves, turn);
        benchmark::ClobberMemory();
    }
    ReportSegments(state);
}

void BoundWithOurs(benchmark::State& state)
{
    const SHAPELIST curves = RandomCurves(int(state.range(0)));
    for (auto _ : state) {
        RECT bounds = kEmptyRect;
        ShapeListGetBounds(curves, bounds);
        benchmark::DoNotOptimize(bounds);
    }
    ReportSegments(state);
}

// One path for each shape; cairo keeps its coordinates in 24.8 fixed point.
std::vector<cairo_path_t*> MakeCairoPaths(cairo_t* cairo, const SHAPELIST& curves)
{
    std::vector<cairo_path_t*> paths;
    for (const SHAPEREC& shape : curves.shapes) {
        const POINT* p = shape.points.data();
        cairo_new_path(cairo);
        cairo_move_to(cairo, p->x, p->y);
        // Steps to the end of a segment, which starts the next; the last round reads p[3] at index
        // 300.
        for (int k = 0; k < kSegments; ++k, p += 3)
            cairo_curve_to(cairo, p[1].x, p[1].y, p[2].x, p[2].y, p[3].x, p[3].y);
        paths.push_back(cairo_copy_path(cairo));
    }
    return paths;
}

void MeasureCairo(benchmark::State& state, void (*work)(cairo_t* cairo))
{
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1);
    cairo_t* cairo = cairo_create(surface);
    // Flattens to within one unit instead of cairo's default of 0.1.
    cairo_set_tolerance(cairo, 1);
    const std::vector<cairo_path_t*> paths =
        MakeCairoPaths(cairo, RandomCurves(int(state.range(0))));
    for (auto _ : state) {
        for (const cairo_path_t* path : paths) {
            // Appending adds to the current path, so the one before must go first.
            cairo_new_path(cairo);
            cairo_append_path(cairo, path);
            work(cairo);
        }
    }
    for (cairo_path_t* path : paths)
        cairo_path_destroy(path);
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
    ReportSegments(state);
}

void FlattenWithCairo(benchmark::State& state)
{
    MeasureCairo(state, [](cairo_t* cairo) { cairo_path_destroy(cairo_copy_path_flat(cairo)); });
}

void BoundWithCairo(benchmark::State& state)
{
    MeasureCairo(state, [](cairo_t* cairo) {
        double left, top, right, bottom;
        cairo_path_extents(cairo, &left, &top, &right, &bottom);
        benchmark::DoNotOptimize(left + top + right + bottom);
    });
}

void Extents(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgName("extent")->Arg(40)->Arg(400)->Unit(benchmark::kMillisecond);
}
BENCHMARK(FlattenWithOurs)->Apply(Extents);
BENCHMARK(FlattenWithCairo)->Apply(Extents);
BENCHMARK(BoundWithOurs)->Apply(Extents);
BENCHMARK(BoundWithCairo)->Apply(Extents);
BENCHMARK(TransformWithOurs)->Apply(Extents);

} // namespace
