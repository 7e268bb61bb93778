// Every outline is cut into chains that only go down. A row meets each chain once, and the chains
// in the order of their columns open and close the spans.
#include "geometry/scan/span_renderer.h"

#include "geometry/points/fixed_angles.h"
#include "geometry/points/rounding.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace
{

using Wide = __int128;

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

    // The column where the current edge enters the row, as x + rest / divisor, and its change
    // from row to row.
    int64_t x, rest;
    int64_t step, stepRest, divisor;

    const POINT* points;
    uint32_t count;
    uint32_t vertex; // where the current edge ends
    uint32_t edgesLeft;

    POINT GetVertex() const { return points[vertex]; }
    void GoToNextVertex()
    {
        --edgesLeft;
        if (rising) {
            vertex = (vertex == 0 ? count : vertex) - 1;
        } else if (++vertex == count) {
            vertex = 0;
        }
    }

    // Columns are rounded to the nearest, and halves to the right on the way up, to the left on
    // the way down. A wide edge spreads its dx + 1 columns over dy + 1 rows.
    void SetEdge(POINT top, POINT bottom, int32_t row, bool inRuns)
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
            const Wide sum = Wide(stepRest) * rows + rest;
            x += step * rows + int64_t(sum / divisor);
            rest = int64_t(sum % divisor);
        }
    }

    void GoToNextRow()
    {
        rest += stepRest;
        const bool carry = rest >= divisor;
        x += step + carry;
        rest -= carry ? divisor : 0;
    }
};

struct Start {
    int32_t row;
    uint32_t chain;
};

} // namespace

struct CSpanRenderer::Scratch {
    std::vector<Chain> chains;
    std::vector<Start> starts;  // by row
    std::vector<Chain*> active; // on the current row, by their first column

    void AddChain(const POINTLIST& polygon, uint32_t from, uint32_t to, bool rising);
    void AddChains(const POINTLIST& polygon, bool halfOpen);
    void StartChains(size_t& next, int32_t row, bool halfOpen);
    void MoveToRow(int32_t row, bool halfOpen);
};

namespace
{

// Enters a row that holds a vertex, or the first row: finds the edge that goes on below it. A row
// belongs to that edge alone when half-open, else to all horizontal edges on the way as well.
void PassVertices(Chain& chain, int32_t row, bool halfOpen)
{
    chain.x1 = INT32_MAX;
    chain.x2 = INT32_MIN;
    chain.ended = true;
    for (;;) {
        const POINT from = chain.GetVertex();
        if (from.y == row) {
            chain.x1 = std::min(chain.x1, from.x);
            chain.x2 = std::max(chain.x2, from.x);
        }
        if (chain.edgesLeft == 0) return;
        chain.GoToNextVertex();
        if (chain.GetVertex().y <= row) continue;
        chain.SetEdge(from, chain.GetVertex(), row, halfOpen);
        chain.ended = false;
        return;
    }
}

// The columns of the current edge; afterwards its position is that of the next row.
void TakeColumns(Chain& chain, bool halfOpen)
{
    const int32_t here = int32_t(chain.x);
    chain.GoToNextRow();
    chain.x1 = chain.x2 = here;
    if (halfOpen) {
        chain.x1 = int32_t(std::min<int64_t>(here, chain.x + 1));
        chain.x2 = int32_t(std::max<int64_t>(here, chain.x - 1));
    }
}

// False when a half-open chain ends above the row.
bool EnterRow(Chain& chain, int32_t row, bool halfOpen)
{
    PassVertices(chain, row, halfOpen);
    if (chain.ended) return !halfOpen;
    const int32_t x1 = chain.x1, x2 = chain.x2;
    TakeColumns(chain, halfOpen);
    if (!halfOpen) {
        chain.x1 = std::min(chain.x1, x1);
        chain.x2 = std::max(chain.x2, x2);
    }
    return true;
}

} // namespace

// The outline runs from one turn to the other; the chain begins at the upper one.
void CSpanRenderer::Scratch::AddChain(const POINTLIST& polygon, uint32_t from, uint32_t to,
                                      bool rising)
{
    const uint32_t count = uint32_t(polygon.points.size());
    Chain& chain = chains.emplace_back();
    chain.points = polygon.points.data();
    chain.count = count;
    chain.rising = rising;
    chain.vertex = rising ? to : from;
    chain.edgesLeft = to > from ? to - from : to + count - from;
    starts.push_back({chain.GetVertex().y, uint32_t(chains.size() - 1)});
}

void CSpanRenderer::Scratch::AddChains(const POINTLIST& polygon, bool halfOpen)
{
    const std::vector<POINT>& points = polygon.points;
    const uint32_t count = uint32_t(points.size());
    const auto next = [&](uint32_t i) { return i + 1 == count ? 0 : i + 1; };
    const auto direction = [&](uint32_t i) {
        return (points[next(i)].y > points[i].y) - (points[next(i)].y < points[i].y);
    };

    uint32_t first = 0;
    while (first < count && direction(first) == 0)
        ++first;
    if (first == count) { // all on one row: the outline goes there and comes back
        if (halfOpen || count == 0) return;
        AddChain(polygon, 0, 0, false);
        AddChain(polygon, 0, 0, true);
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
            AddChain(polygon, turn, i, going < 0);
        }
        turn = i;
        going = now;
    }
    AddChain(polygon, turn, firstTurn, going < 0);
}

void CSpanRenderer::Scratch::StartChains(size_t& next, int32_t row, bool halfOpen)
{
    for (; next < starts.size() && starts[next].row <= row; ++next) {
        Chain& chain = chains[starts[next].chain];
        if (EnterRow(chain, row, halfOpen) && chain.x1 <= chain.x2) active.push_back(&chain);
    }
}

void CSpanRenderer::Scratch::MoveToRow(int32_t row, bool halfOpen)
{
    size_t kept = 0;
    for (Chain* chain : active) {
        if (chain->ended) continue;
        if (chain->edgeEnd != row) {
            TakeColumns(*chain, halfOpen);
        } else if (!EnterRow(*chain, row, halfOpen)) {
            continue;
        }
        active[kept++] = chain;
    }
    active.resize(kept);
}

bool CSpanRenderer::ScanPolygons(POLYVIEW polygons, int32_t firstRow, int32_t lastRow)
{
    // Kept from scan to scan. A scan that begins within another one gets vectors of its own.
    static thread_local Scratch idle;
    Scratch scratch = std::exchange(idle, {});
    scratch.chains.clear();
    scratch.starts.clear();
    scratch.active.clear();

    for (const POINTLIST& polygon : polygons)
        scratch.AddChains(polygon, halfOpen);
    std::sort(scratch.starts.begin(), scratch.starts.end(),
              [](const Start& a, const Start& b) { return a.row < b.row; });

    bool goOn = true;
    size_t next = 0;
    int64_t row = firstRow;
    while (goOn) {
        if (scratch.active.empty()) {
            if (next == scratch.starts.size()) break;
            row = std::max<int64_t>(row, scratch.starts[next].row);
        }
        if (row > lastRow) break;
        scratch.MoveToRow(int32_t(row), halfOpen);
        scratch.StartChains(next, int32_t(row), halfOpen);

        std::vector<Chain*>& active = scratch.active;
        for (size_t i = 1; i < active.size(); ++i) { // nearly in order already
            Chain* const chain = active[i];
            size_t place = i;
            for (; place > 0 && active[place - 1]->x1 > chain->x1; --place)
                active[place] = active[place - 1];
            active[place] = chain;
        }
        goOn = EmitRow(scratch, int32_t(row));
        ++row;
    }
    idle = std::move(scratch);
    return goOn;
}

bool CSpanRenderer::EmitRow(const Scratch& scratch, int32_t row)
{
    const std::vector<Chain*>& active = scratch.active;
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
        if (halfOpen) --right;
        if (left <= right && !EmitSpan(left, right, row)) return false;
    }
    return true;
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
    const int32_t dx = GeoSaturate(int64_t(right.x) - left.x);
    const int32_t dy = GeoSaturate(std::abs(int64_t(to.y) - from.y));
    const int32_t rows = GeoSaturate(std::abs(int64_t(row) - (rising ? left.y : right.y)));
    int32_t near = GeoMulDivRound(rows, dx, dy), far = near;
    if (dx > dy && !singlePixel) {
        near = GeoMulDivRound(rows, dx + 1, dy + 1);
        far = GeoMulDivRound(rows + 1, dx + 1, dy + 1) - 1;
    }
    first = GeoSaturate(rising ? int64_t(left.x) + near : int64_t(right.x) - far);
    last = GeoSaturate(rising ? int64_t(left.x) + far : int64_t(right.x) - near);
}
