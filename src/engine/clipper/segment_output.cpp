// Runs arrive in drawing order, so that only neighbours need to be compared.
#include "engine/clipper/segment_output.h"

#include "geometry/points/rectangles.h"

#include <cstdlib>

namespace
{

// Joins runs of pixels and hands them back as chains or boxes. Add keeps each run as a pair of
// points in `ends`, or lengthens the last pair, so that the length of `ends` stays even. Neither
// ForEachChain nor ForEachRect empties the collection: Clear does that before new runs are
// gathered.
constexpr size_t kMostPoints = 1 << 16;

int32_t Sign(int32_t value)
{
    return (value > 0) - (value < 0);
}

POINT StepBetween(POINT from, POINT to)
{
    return {Sign(to.x - from.x), Sign(to.y - from.y)};
}

bool IsNone(POINT step)
{
    return step.x == 0 && step.y == 0;
}

bool AreNear(int32_t a, int32_t b)
{
    return std::abs(a - b) <= 1;
}

RECT ToBox(POINT from, POINT to)
{
    RECT box{from.x, from.y, to.x, to.y};
    GeoNormalizeRect(box);
    return box;
}

// Whether a run continues the rectangle that the one before it belongs to.
bool GoesOn(const RECT& before, const RECT& run)
{
    // A run one column wide grows sideways, any other up or down. Each is compared with the run
    // before, not with the whole box.
    if (before.left == before.right)
        return run.top == before.top && run.bottom == before.bottom &&
               AreNear(run.left, before.left) && AreNear(run.right, before.right);
    return run.left == before.left && run.right == before.right && AreNear(run.top, before.top) &&
           AreNear(run.bottom, before.bottom);
}

} // namespace

void CSegmentOutput::Add(POINT from, POINT to, bool isChain)
{
    const POINT step = StepBetween(from, to);
    if (!ends.empty()) {
        POINT& last = ends.back();
        // A single pixel has no step of its own and takes the last run's. After a run ending at
        // (5,3) with step (1,0), the pixel (6,3) moves that end to (6,3).
        const POINT joint = !IsNone(step)       ? step
                            : !IsNone(lastStep) ? lastStep
                                                : StepBetween(last, from);
        const bool isStraight = IsNone(lastStep) || joint == lastStep;
        const bool isAllowed = isChain || joint.x == 0 || joint.y == 0;
        if (isStraight && isAllowed && from == POINT{last.x + joint.x, last.y + joint.y}) {
            last = to;
            lastStep = joint;
            return;
        }
    }
    ends.insert(ends.end(), {from, to});
    lastStep = step;
}

bool CSegmentOutput::IsFull() const
{
    // Counts points, so 32768 runs fill it. Add doesn't check this itself.
    return ends.size() >= kMostPoints;
}

void CSegmentOutput::Clear()
{
    // `lastStep` may stay stale: Add ignores it while `ends` is empty.
    ends.clear();
}

void CSegmentOutput::ForEachChain(FunctionRef<void(std::span<POINT> chain)> callback)
{
    for (size_t begin = 0, end; begin < ends.size(); begin = end) {
        for (end = begin + 2; end < ends.size(); end += 2) {
            const POINT last = ends[end - 1], next = ends[end];
            if (!AreNear(next.x, last.x) || !AreNear(next.y, last.y)) break;
        }
        callback(std::span(ends).subspan(begin, end - begin));
    }
}

void CSegmentOutput::ForEachRect(FunctionRef<void(const RECT& box)> callback) const
{
    for (size_t i = 0; i < ends.size();) {
        RECT box = ToBox(ends[i], ends[i + 1]);
        for (RECT last = box; (i += 2) < ends.size();) {
            const RECT run = ToBox(ends[i], ends[i + 1]);
            if (!GoesOn(last, run)) break;
            // The copy keeps the input apart from the output.
            GeoUnionRect(RECT(box), run, box);
            last = run;
        }
        callback(box);
    }
}
