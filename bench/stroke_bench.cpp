// Ten thousand wide lines of each kind, outlined and filled, beside cairo with antialiasing off:
// whole and dashed ones, with pens wider than their curves, and with the elliptic pens of stretched
// drawings. Their bounds are measured alone, too: the first draw of a page does that. The counter
// is the time for one line. Long lines have thousands of points, of which the page shows a
// sixteenth.
#include "cairo_page.h"
#include "engine/styles/strokes/wide_line_stroker.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_record.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace
{

// Times wide lines in stages: outlined and filled, only outlined, only measured, and stroked by
// cairo. RandomLines makes the same lines for each of them, because its generator starts from a
// fixed seed, and does so before the timed loop. PolygonStroker receives the outlines and fills
// them or drops them. ReportLines then turns the total into the time for one line, so that cases
// with different numbers of lines can be compared.
constexpr int kLines = 10'000, kSide = 1000;

// The long kinds must stay last: RandomLines takes everything from LONG_LINES on as long.
enum KIND { RECTANGLES, ELLIPSES, POLYLINES, LONG_LINES, LONG_CURVES };

// With different width and height the pen is an ellipse; no dashes means 0.
struct PEN {
    SIZE size;
    uint32_t dashes;
};
constexpr PEN kWhole{{4, 4}, 0}, kBroad{{30, 30}, 0}, kStretched{{4, 8}, 0}, kDashed{{4, 4}, 1};

// A curve has its start and then three points for each Bézier piece, two controls and a node, so 1
// + 3n in all.
struct LINE {
    std::vector<POINT> points;
    bool closed, isCurve;
};

// Each wanders over a plane four times as wide and high as the page.
std::vector<LINE> LongLines(bool areCurves)
{
    // 4,000 is 1 + 3 * 1,333, as curves need. Another count has to keep this form, since
    // StrokeWithCairo reads three points at a time.
    constexpr int kLongLines = 40, kPoints = 4000; // a third of a curve's are nodes
    std::mt19937 random(1);
    std::vector<LINE> lines(kLongLines);
    for (LINE& line : lines) {
        double angle = 0, x = kSide / 2.0, y = x;
        for (int i = 0; i < kPoints; ++i) {
            // Turns by up to half a radian either way, then goes 15 on, so the line bends
            // smoothly. Clamping holds it between -1,500 and 2,500.
            angle += double(random() % 1000) / 1000 - 0.5;
            x = std::clamp(x + 15 * std::cos(angle), -1.5 * kSide, 2.5 * kSide);
            y = std::clamp(y + 15 * std::sin(angle), -1.5 * kSide, 2.5 * kSide);
            line.points.push_back({int(x), int(y)});
        }
        // closed stays false, the value that the vector gives its new elements.
        line.isCurve = areCurves;
    }
    return lines;
}

std::vector<LINE> RandomLines(int64_t kind, int extent)
{
    if (kind >= LONG_LINES) return LongLines(kind == LONG_CURVES);
    std::mt19937 random(1);
    const auto pick = [&](int range) { return int(random() % uint32_t(range)); };
    std::vector<LINE> lines;
    for (int i = 0; i < kLines; ++i) {
        const int x = pick(kSide), y = pick(kSide);
        // Each side is from half to one and a half times the extent: for 20, from 10 to 29, which
        // is less than the broad pen's 30.
        const RECT box{x, y, x + extent / 2 + pick(extent), y + extent / 2 + pick(extent)};
        if (kind == POLYLINES) {
            LINE& line = lines.emplace_back(LINE{{}, false, false});
            for (int k = 0; k < 20; ++k)
                line.points.push_back({x + pick(extent), y + pick(extent)});
            continue;
        }
        SHAPEREC shape = ShapeInitBox(kind == ELLIPSES ? SHAPE_ELLIPSE : SHAPE_RECT, box);
        // Both change the shape in place: ellipses become Bézier curves, rectangles plain corner
        // points.
        kind == ELLIPSES ? ShapeToBezier(shape) : ShapeFlatten(shape);
        lines.push_back({shape.points, true, kind == ELLIPSES});
    }
    return lines;
}

// Inverting a rate gives seconds for each line: 100 iterations over 10,000 lines in 2 s make 2 µs.
void ReportLines(benchmark::State& state, size_t count)
{
    state.counters["line"] = benchmark::Counter(
        double(count), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

// Without a device context the polygons are dropped, which leaves the cost of making them. With
// collect false the stroker is used for measuring alone.
class PolygonStroker final : public CWideLineStroker
{
public:
    PolygonStroker(HDC dc, const PEN& pen, bool collect = true)
        : CWideLineStroker(pen.size, 0, CAP_ROUND, JOIN_ROUND, pen.dashes, collect, true), dc(dc)
    {
    }
    using CStrokeOutline::ShowOnly;
    bool EmitPolygon(std::span<const POINT> outline) override
    {
        // Reports success if there is nothing to draw on, or else what Polygon answers.
        return !dc || Polygon(dc, outline.data(), int(outline.size()));
    }

private:
    HDC dc;
};

void StrokeWithOurs(benchmark::State& state, const PEN& pen)
{
    const std::vector<LINE> lines = RandomLines(state.range(0), int(state.range(1)));
    const HDC screen = GetDC(nullptr);
    const HDC dc = CreateCompatibleDC(screen);
    const HBITMAP bitmap = CreateCompatibleBitmap(screen, kSide, kSide);
    SelectObject(dc, bitmap);
    // No pen, so that only the stroker's outline is filled and no edge is added to it.
    SelectObject(dc, GetStockObject(NULL_PEN));
    SelectObject(dc, GetStockObject(BLACK_BRUSH));
    // An outline may cross itself at bends; winding keeps the parts covered twice filled, where
    // the alternate mode would leave holes.
    SetPolyFillMode(dc, WINDING);
    for (auto _ : state) {
        for (const LINE& line : lines) {
            PolygonStroker stroker(dc, pen);
            // Has to come before Stroke. The rectangle is the page, pixels 0 to 999, beyond which
            // most of a long line lies.
            stroker.ShowOnly({0, 0, kSide - 1, kSide - 1});
            stroker.Stroke(line.points, line.closed, line.isCurve);
        }
    }
    // The bitmap can only be deleted once no device context has it selected, so the context goes
    // first.
    DeleteDC(dc);
    DeleteObject(bitmap);
    ReleaseDC(nullptr, screen);
    ReportLines(state, lines.size());
}

void OutlineWithOurs(benchmark::State& state, const PEN& pen)
{
    const std::vector<LINE> lines = RandomLines(state.range(0), int(state.range(1)));
    for (auto _ : state) {
        // Not limited by ShowOnly, so long lines are outlined over their full length.
        for (const LINE& line : lines)
            PolygonStroker(nullptr, pen).Stroke(line.points, line.closed, line.isCurve);
    }
    ReportLines(state, lines.size());
}

void MeasureWithOurs(benchmark::State& state, const PEN& pen)
{
    const std::vector<LINE> lines = RandomLines(state.range(0), int(state.range(1)));
    for (auto _ : state) {
        for (const LINE& line : lines)
            PolygonStroker(nullptr, pen, false).Stroke(line.points, line.closed, line.isCurve);
    }
    ReportLines(state, lines.size());
}

void StrokeWithCairo(benchmark::State& state, const PEN& pen)
{
    const std::vector<LINE> lines = RandomLines(state.range(0), int(state.range(1)));
    const CCairoPage cairo(kSide, kSide);
    cairo_set_line_width(cairo, pen.size.cx);
    cairo_set_line_join(cairo, CAIRO_LINE_JOIN_ROUND);
    cairo_set_line_cap(cairo, CAIRO_LINE_CAP_ROUND);
    // For a width of 4, runs of 6 and gaps of 8. The round caps add 2 at each end, so 10 are seen
    // and 4 left open.
    const double runs[] = {1.5 * pen.size.cx, 2.0 * pen.size.cx};
    if (pen.dashes) cairo_set_dash(cairo, runs, 2, 0);
    for (auto _ : state) {
        for (const LINE& line : lines) {
            const POINT* p = line.points.data();
            cairo_move_to(cairo, p->x, p->y);
            for (size_t i = 1; i < line.points.size(); i += line.isCurve ? 3 : 1) {
                if (line.isCurve) {
                    cairo_curve_to(cairo, p[i].x, p[i].y, p[i + 1].x, p[i + 1].y, p[i + 2].x,
                                   p[i + 2].y);
                } else {
                    cairo_line_to(cairo, p[i].x, p[i].y);
                }
            }
            if (line.closed) cairo_close_path(cairo);
            cairo_save(cairo);
            // The path is already fixed, so the scale changes only the pen: 4 by 8 for kStretched.
            // cairo_restore undoes it before the next line's points are added.
            cairo_scale(cairo, 1, double(pen.size.cy) / pen.size.cx);
            cairo_stroke(cairo);
            cairo_restore(cairo);
        }
    }
    ReportLines(state, lines.size());
}

void Cases(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgNames({"kind", "extent"})->Unit(benchmark::kMillisecond);
    for (const int kind : {RECTANGLES, ELLIPSES, POLYLINES}) {
        for (const int extent : {20, 100})
            benchmark->Args({kind, extent});
    }
    // The extent is only a label here, since LongLines doesn't take one.
    for (const int kind : {LONG_LINES, LONG_CURVES})
        benchmark->Args({kind, 4 * kSide});
}
// The last line has no semicolon; the one after each use supplies it.
#define FOR_EACH_PEN(function)                                                                     \
    BENCHMARK_CAPTURE(function, whole, kWhole)->Apply(Cases);                                      \
    BENCHMARK_CAPTURE(function, broad, kBroad)->Apply(Cases);                                      \
    BENCHMARK_CAPTURE(function, stretched, kStretched)->Apply(Cases);                              \
    BENCHMARK_CAPTURE(function, dashed, kDashed)->Apply(Cases)
FOR_EACH_PEN(StrokeWithOurs);
FOR_EACH_PEN(StrokeWithCairo);
BENCHMARK_CAPTURE(OutlineWithOurs, whole, kWhole)->Apply(Cases);
BENCHMARK_CAPTURE(MeasureWithOurs, whole, kWhole)->Apply(Cases);
BENCHMARK_CAPTURE(MeasureWithOurs, dashed, kDashed)->Apply(Cases);

} // namespace
