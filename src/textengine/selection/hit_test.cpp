#include "textengine/selection/hit_test.h"

#include "textengine/arithmetic.h"
#include "textengine/engine_instance.h"
#include "textengine/line/line_box.h"
#include "textengine/line/line_position.h"
#include "textengine/line/line_record.h"
#include "textengine/selection/caret_resolution.h"

#include <algorithm>
#include <utility>

namespace
{

int64_t DistanceTo(int64_t start, int64_t end, int64_t place)
{
    return std::max({start - place, place - end, int64_t(0)});
}

// Across the lines, at the least: a quick look, for most lines of a long text are far away.
int64_t LeastDistance(const TELINE& line, POINT point)
{
    const TERECT rect = TeLineRect(line);
    return line.mode.IsVertical() ? DistanceTo(rect.x, TeRight(rect), point.x)
                                  : DistanceTo(rect.y, TeBottom(rect), point.y);
}

} // namespace

// The line at the height of the point, however short it is. Only where several lie side by side, or
// beside a large first letter, does it matter how far they go.
bool TeHitTest(TEINSTANCE& te, TEBLOCK& block, POINT point, TECARET& caret, double& distance)
{
    distance = 1e38;
    if (!block.firstLine) return false;
    TeSetOrientation(te, block);
    const bool isVertical = block.mode.IsVertical();
    const int64_t along = isVertical ? point.y : point.x;
    const int64_t across = isVertical ? int64_t(block.width) - point.x : point.y;
    TELINE* nearest = block.firstLine;
    for (TELINE* line = nearest; line; line = line->next) {
        if (LeastDistance(*line, point) < LeastDistance(*nearest, point)) nearest = line;
    }
    std::pair least{INT64_MAX, INT64_MAX};
    const auto compare = [&](TELINE& line, const TELINEBOX& box) {
        const std::pair away{DistanceTo(box.top, box.bottom, across),
                             DistanceTo(box.start, box.end, along)};
        if (away >= least) return;
        least = away;
        nearest = &line;
    };
    compare(*nearest, TeLineBox(*nearest));
    for (TELINE* line = block.firstLine; line; line = line->next) {
        if (LeastDistance(*line, point) > least.first) continue;
        compare(*line, TeLineBox(*line));
        TELINE& first = *line->node->firstLine; // whose large letter may stand beside this one
        const TELINEBOX letter =
            first.block == &block ? TeInitialLetterBox(te, first) : TELINEBOX();
        if (letter.start < letter.end) compare(first, letter);
    }
    const TELINEBOX last = TeLineBox(*block.lastLine);
    const bool isFarBehind = least.first > 0 && across - last.bottom > last.bottom - last.top;
    if (isFarBehind) nearest = block.lastLine;
    TELINEHIT hit = TeHitTestLine(te, *nearest, point);
    distance = hit.distance;
    if (isFarBehind) hit = TeHitTestLine(te, *nearest, TePointOnLine(*nearest, TE_END));
    TePlaceOnLine(caret, *nearest, hit.position, hit.x);
    return true;
}
