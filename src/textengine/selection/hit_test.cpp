#include "textengine/selection/hit_test.h"

#include "textengine/arithmetic.h"
#include "textengine/engine_instance.h"
#include "textengine/line/line_position.h"
#include "textengine/line/line_record.h"
#include "textengine/selection/caret_resolution.h"

#include <algorithm>

namespace
{

// The search widens the lines' rectangles until one of them holds the point: so much at a time
// along the lines, and so much across.
constexpr int64_t kStepAlong = 2808, kStepAcross = 351;

int64_t StepsTo(int64_t place, int64_t start, int64_t length, int64_t step)
{
    const int64_t distance = std::max({start - place, place - start - length, int64_t(0)});
    return (distance + step - 1) / step;
}

int64_t StepsTo(const TELINE& line, POINT point)
{
    const TERECT rect = TeLineRect(line);
    const bool isVertical = line.mode.IsVertical();
    return std::max(StepsTo(point.x, rect.x, rect.width, isVertical ? kStepAcross : kStepAlong),
                    StepsTo(point.y, rect.y, rect.height, isVertical ? kStepAlong : kStepAcross));
}

bool LiesFarBehind(const TELINE& last, POINT point)
{
    const TERECT rect = TeLineRect(last);
    return last.mode.IsVertical() ? point.x < int64_t(rect.x) - rect.width
                                  : point.y > rect.y + 2 * int64_t(rect.height);
}

} // namespace

bool TeHitTest(TEINSTANCE& te, TEBLOCK& block, POINT point, TECARET& caret, double& distance)
{
    distance = 1e38;
    if (!block.firstLine) return false;
    TeSetOrientation(te, block);
    int64_t fewestSteps = INT64_MAX;
    for (const TELINE* line = block.firstLine; line; line = line->next) {
        fewestSteps = std::min(fewestSteps, StepsTo(*line, point));
    }
    if (fewestSteps > 0 && LiesFarBehind(*block.lastLine, point)) {
        TELINE& last = *block.lastLine;
        const TELINEHIT end = TeHitTestLine(te, last, TePointOnLine(last, TE_END));
        distance = TeHitTestLine(te, last, point).distance;
        TePlaceOnLine(caret, last, end.position, end.x);
        return true;
    }
    for (TELINE* line = block.firstLine; line; line = line->next) {
        if (StepsTo(*line, point) > fewestSteps) continue;
        const TELINEHIT hit = TeHitTestLine(te, *line, point);
        if (hit.distance >= distance) continue;
        distance = hit.distance;
        TePlaceOnLine(caret, *line, hit.position, hit.x);
    }
    return true;
}
