// Every outline is cut into chains that only go down. A row meets each chain once, and the chains
// in the order of their columns open and close the spans.
#include "geometry/scan/span_renderer.h"

#include "geometry/points/rounding.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <mutex>
#include <utility>

namespace
{

constexpr int Sign(int64_t value)
{
    return (value > 0) - (value < 0);
}

// The way down along an outline from one of its turns to the next.
struct Chain {
    int32_t x1, x2;  // columns on the current row
    int32_t edgeEnd; // row on which the current edge ends
    bool rising;     // the outline itself goes up here
    bool ended;      // there is no row after this one

    // The column x + rest / divisor at which the current edge enters the next row, and its change
    // from row to row.
    int64_t x, rest;
    int64_t step, stepRest, divisor;

    const POINT* points;
    uint32_t count;
    uint32_t vertex; // where the current edge ends
    uint32_t edgesLeft;

    void EnterRow(int32_t row, bool halfOpen);
    void TakeColumns(bool halfOpen);

private:
    void GoToNextVertex();
    void SetEdge(POINT top, POINT bottom, int32_t row, bool inRuns);
};

// A row that holds a vertex, or the first row: finds the edge that goes on below it. A half-open
// row belongs to that edge alone, else to all horizontal edges on the way as well.
void Chain::EnterRow(int32_t row, bool halfOpen)
{
    int32_t left = INT32_MAX, right = INT32_MIN;
    ended = true;
    for (;;) {
        const POINT from = points[vertex];
        if (from.y == row) {
            left = std::min(left, from.x);
            right = std::max(right, from.x);
        }
        if (edgesLeft == 0) break;
        GoToNextVertex();
        if (points[vertex].y <= row) continue;
        SetEdge(from, points[vertex], row, halfOpen);
        TakeColumns(halfOpen);
        ended = false;
        if (halfOpen) return;
        left = std::min(left, x1);
        right = std::max(right, x2);
        break;
    }
    x1 = left;
    x2 = right;
}

// An edge covers the pixel at which it enters the row, and when half-open also those on its way to
// the next row.
void Chain::TakeColumns(bool halfOpen)
{
    const int32_t here = int32_t(x);
    rest += stepRest;
    const bool carry = rest >= divisor;
    x += step + carry;
    rest -= carry ? divisor : 0;
    x1 = halfOpen ? int32_t(std::min<int64_t>(here, x + 1)) : here;
    x2 = halfOpen ? int32_t(std::max<int64_t>(here, x - 1)) : here;
}

void Chain::GoToNextVertex()
{
    --edgesLeft;
    if (rising) {
        vertex = (vertex == 0 ? count : vertex) - 1;
    } else if (++vertex == count) {
        vertex = 0;
    }
}

// Columns are rounded to the nearest, halves to the right on the way up and to the left on the way
// down. In runs, an edge that is wider than high spreads dx + 1 columns over dy + 1 rows.
void Chain::SetEdge(POINT top, POINT bottom, int32_t row, bool inRuns)
{
    int64_t dx = int64_t(bottom.x) - top.x, dy = int64_t(bottom.y) - top.y;
    if (inRuns && std::abs(dx) > dy) {
        dx += Sign(dx);
        ++dy;
    }
    edgeEnd = bottom.y;
    divisor = 2 * dy;
    step = 2 * dx / divisor;
    stepRest = 2 * dx % divisor;
    if (stepRest < 0) {
        stepRest += divisor;
        --step;
    }
    x = top.x;
    rest = dy - (rising ? 0 : 1);
    if (row > top.y) {
        const int64_t rows = int64_t(row) - top.y;
        const __int128 sum = __int128(stepRest) * rows + rest;
        x += step * rows + int64_t(sum / divisor);
        rest = int64_t(sum % divisor);
    }
}

class Sweep
{
public:
    struct Span {
        int32_t x1, x2;
    };

    void Start(POLYVIEW polygons, bool isWinding, bool isHalfOpen);
    int64_t FindRow(int64_t from) const; // beyond all rows when nothing is left
    std::span<const Span> ScanRow(int32_t row);

private:
    struct Beginning {
        POINT top;
        uint32_t chain;
    };

    void AddPolygon(const std::vector<POINT>& points);
    void AddChain(const std::vector<POINT>& points, uint32_t from, uint32_t to, bool rising);
    void CollectChains(int32_t row);
    void JoinSpans();

    bool winding = false, halfOpen = false;
    std::vector<Chain> chains;
    std::vector<Beginning> waiting; // by row
    size_t begun = 0;               // how many of them have begun
    std::vector<Chain*> active;     // on the current row, by their first column
    std::vector<Span> spans;
};

void Sweep::Start(POLYVIEW polygons, bool isWinding, bool isHalfOpen)
{
    winding = isWinding;
    halfOpen = isHalfOpen;
    chains.clear();
    waiting.clear();
    begun = 0;
    active.clear();
    for (const POINTLIST& polygon : polygons) {
        if (!polygon.points.empty()) AddPolygon(polygon.points);
    }
    std::sort(waiting.begin(), waiting.end(), [](const Beginning& a, const Beginning& b) {
        return a.top.y != b.top.y ? a.top.y < b.top.y : a.top.x < b.top.x;
    });
}

// Cuts the outline wherever it turns from up to down or back; horizontal edges are no turn.
void Sweep::AddPolygon(const std::vector<POINT>& points)
{
    const uint32_t count = uint32_t(points.size());
    const auto next = [&](uint32_t i) { return i + 1 == count ? 0 : i + 1; };
    const auto direction = [&](uint32_t i) {
        return Sign(int64_t(points[next(i)].y) - points[i].y);
    };

    uint32_t first = 0;
    while (first < count && direction(first) == 0)
        ++first;
    if (first == count) { // all on one row: the outline goes there and comes back
        if (halfOpen) return;
        AddChain(points, 0, 0, false);
        AddChain(points, 0, 0, true);
        return;
    }

    constexpr uint32_t kNone = UINT32_MAX;
    uint32_t firstTurn = kNone, turn = kNone;
    int going = direction(first);
    for (uint32_t i = next(first), left = count; left > 0; i = next(i), --left) {
        const int now = direction(i);
        if (now == 0 || now == going) continue;
        if (turn == kNone) {
            firstTurn = i;
        } else {
            AddChain(points, turn, i, going < 0);
        }
        turn = i;
        going = now;
    }
    AddChain(points, turn, firstTurn, going < 0);
}

// The outline runs from one turn to the other; the chain begins at the upper one.
void Sweep::AddChain(const std::vector<POINT>& points, uint32_t from, uint32_t to, bool rising)
{
    const uint32_t count = uint32_t(points.size());
    Chain& chain = chains.emplace_back();
    chain.points = points.data();
    chain.count = count;
    chain.rising = rising;
    chain.vertex = rising ? to : from;
    chain.edgesLeft = to > from ? to - from : to + count - from;
    waiting.push_back({points[chain.vertex], uint32_t(chains.size() - 1)});
}

int64_t Sweep::FindRow(int64_t from) const
{
    if (!active.empty()) return from;
    return begun == waiting.size() ? INT64_MAX : std::max<int64_t>(from, waiting[begun].top.y);
}

std::span<const Sweep::Span> Sweep::ScanRow(int32_t row)
{
    CollectChains(row);
    JoinSpans();
    return spans;
}

void Sweep::CollectChains(int32_t row)
{
    size_t kept = 0;
    for (Chain* chain : active) {
        if (chain->ended) continue;
        if (chain->edgeEnd == row) {
            chain->EnterRow(row, halfOpen);
            if (chain->ended && halfOpen) continue;
        } else {
            chain->TakeColumns(halfOpen);
        }
        active[kept++] = chain;
    }
    active.resize(kept);

    for (; begun < waiting.size() && waiting[begun].top.y <= row; ++begun) {
        Chain& chain = chains[waiting[begun].chain];
        chain.EnterRow(row, halfOpen);
        const bool endsAbove = chain.ended && (halfOpen || chain.x1 > chain.x2);
        if (!endsAbove) active.push_back(&chain);
    }

    const auto isBefore = [](const Chain* a, const Chain* b) { return a->x1 < b->x1; };
    constexpr size_t kMany = 32;
    if (active.size() - kept > kMany) {
        std::sort(active.begin(), active.end(), isBefore);
        return;
    }
    for (size_t i = 1; i < active.size(); ++i) { // nearly in order already
        Chain* const chain = active[i];
        size_t place = i;
        for (; place > 0 && isBefore(chain, active[place - 1]); --place)
            active[place] = active[place - 1];
        active[place] = chain;
    }
}

void Sweep::JoinSpans()
{
    spans.clear();
    for (size_t i = 0; i < active.size();) {
        const int32_t left = active[i]->x1;
        int32_t right = left;
        do { // areas that touch make one span
            const bool rising = active[i]->rising;
            int depth = 0;
            do {
                depth += depth == 0 || (winding && active[i]->rising == rising) ? 1 : -1;
                right = std::max(right, active[i++]->x2);
            } while (depth > 0 && i < active.size());
        } while (i < active.size() && active[i]->x1 <= right);
        if (!halfOpen) {
            spans.push_back({left, right});
        } else if (left < right) {
            spans.push_back({left, right - 1});
        }
    }
}

// The memory of one scan serves the next. Who scans meanwhile, within a scan or on another thread,
// has some of his own. It belongs to no thread: a library with such objects is never unloaded.
std::mutex spareLock;
constinit Sweep spare;

Sweep ExchangeSpare(Sweep other)
{
    const std::lock_guard guard(spareLock);
    return std::exchange(spare, std::move(other));
}

} // namespace

bool CSpanRenderer::ScanPolygons(POLYVIEW polygons, int32_t firstRow, int32_t lastRow)
{
    Sweep sweep = ExchangeSpare({});
    sweep.Start(polygons, winding, halfOpen);
    bool goOn = true;
    int64_t row = sweep.FindRow(firstRow);
    for (; goOn && row <= lastRow; row = sweep.FindRow(row + 1)) {
        for (const auto& [x1, x2] : sweep.ScanRow(int32_t(row))) {
            goOn = EmitSpan(x1, x2, int32_t(row));
            if (!goOn) break;
        }
    }
    ExchangeSpare(std::move(sweep));
    return goOn;
}

void GeoEdgeSpanOnRow(POINT from, POINT to, int32_t row, bool singlePixel, int32_t& first,
                      int32_t& last)
{
    if (from.y == to.y) {
        first = std::min(from.x, to.x);
        last = std::max(from.x, to.x);
        return;
    }
    const bool rising = to.y < from.y;
    const POINT left = from.x <= to.x ? from : to, right = from.x <= to.x ? to : from;
    const double dx = double(right.x) - left.x;
    const double dy = std::abs(double(to.y) - from.y);
    const double rows = std::abs(double(row) - (rising ? left.y : right.y));
    double near = std::floor(rows * dx / dy + 0.5), far = near; // columns from the end point
    if (dx > dy && !singlePixel) {
        near = std::floor(rows * (dx + 1) / (dy + 1) + 0.5);
        far = std::floor((rows + 1) * (dx + 1) / (dy + 1) + 0.5) - 1;
    }
    first = GeoTruncate(rising ? left.x + near : right.x - far);
    last = GeoTruncate(rising ? left.x + far : right.x - near);
}
