// Dashes of wide lines: the centre line is cut where runs end, and each drawn run becomes an open
// line with an outline of its own.
#include "engine/styles/strokes/centre_line.h"
#include "engine/styles/strokes/wide_line_stroker.h"

#include <cmath>

namespace
{

// Nobody can tell more dashes from a solid line, and a damaged file may ask for billions.
constexpr double kMostDashes = 100'000;

double GetDistance(DPOINT from, DPOINT to)
{
    const double dx = to.x - from.x, dy = to.y - from.y;
    return std::sqrt(dx * dx + dy * dy);
}

} // namespace

void CWideLineStroker::BeginRuns()
{
    part.assign(1, line.front());
    partCap = cap;
    run = 0;
    isDashed = false;
    if (runs.empty() || IsMeasuring()) return;

    double period = 0, length = 0;
    for (size_t i = 0; i < runs.size(); ++i)
        period += double(GetRunLength(i));
    for (size_t i = 1; i < line.size(); ++i)
        length += GetDistance(line[i - 1], line[i]);
    isDashed = length / period * double(runs.size() / 2) <= kMostDashes;
    runLeft = double(GetRunLength(0));
}

// Round caps reach into the gaps beside them, so these are longer.
int64_t CWideLineStroker::GetRunLength(size_t index) const
{
    const int64_t width = pen.GetWidth(), units = runs[index];
    const bool isDrawn = index % 2 == 0;
    switch (cap) {
    case CAP_ROUND:
        return isDrawn ? (width * (units - 1) + 1) / 2 : 2 * width * units;
    case CAP_SQUARE:
        return width * (isDrawn ? units + 1 : units);
    default:
        return width * units;
    }
}

// Bounds serve all scales, and at each of them dashes end at other places. So they are those of the
// line without gaps, and of the ends that a dash may have anywhere on it.
void CWideLineStroker::MeasureDashes(uint8_t endCap)
{
    const size_t last = part.size() - 1;
    const DPOINT reach = pen.GetExtent();
    for (size_t i = 0; i < last; ++i) {
        if (!MayWiden(part[i], reach) && !MayWiden(part[i + 1], reach)) continue;
        const bool hasStartCap = i == 0 && partCap != kNoCap;
        const bool hasEndCap = i + 1 == last && endCap != kNoCap;
        const STROKEDIRECTION along = pen.Look(part[i], part[i + 1]);
        if (!hasStartCap) DrawCap(part[i], along, true, GetDashCap());
        if (!hasEndCap) DrawCap(part[i + 1], along, false, GetDashCap());
    }
}

// Draws the dashes that end on the vertices' line. The last one, or all of a solid line, is left in
// `part`: only the caller knows how it goes on.
void CWideLineStroker::Follow(bool smooth)
{
    if (!isDashed) {
        part.insert(part.end(), vertices.begin() + 1, vertices.end());
        return;
    }
    const uint8_t dashCap = GetDashCap();
    for (size_t i = 1; i < vertices.size() && !IsStopped(); ++i) {
        const DPOINT from = vertices[i - 1], to = vertices[i];
        const double length = GetDistance(from, to);
        double at = 0;
        while (runLeft <= length - at) {
            at += runLeft;
            const DPOINT cut{from.x + (to.x - from.x) * at / length,
                             from.y + (to.y - from.y) * at / length};
            const bool isDrawn = run % 2 == 0;
            if (isDrawn) {
                StrokeAddPoint(part, cut);
                DrawPart(dashCap, smooth);
                FinishOpen();
            }
            run = (run + 1) % runs.size();
            runLeft = double(GetRunLength(run));
            part.assign(1, cut);
            partCap = dashCap;
        }
        runLeft -= length - at;
        if (run % 2 == 0) StrokeAddPoint(part, to);
    }
}
