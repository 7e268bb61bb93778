// Patterns are short, so that a run is looked up from the start of its period.
#include "engine/styles/strokes/dash_ruler.h"

#include "engine/styles/strokes/dash_patterns.h"
#include "geometry/geometry_types.h"

#include <algorithm>

CDashRuler::CDashRuler(uint32_t pattern, int32_t pixelsPerInch)
    : runs(DashGetThinRuns(pattern)),
      pixelsPerInch(pixelsPerInch > 0 ? pixelsPerInch : kScreenResolution)
{
    for (size_t i = 0; i < runs.size(); ++i)
        period += GetLength(i);
}

// On a coarse device a short run still covers a pixel.
int64_t CDashRuler::GetLength(size_t index) const
{
    constexpr int32_t kUnitsPerInch = 24;
    return std::max<int64_t>(int64_t(runs[index]) * pixelsPerInch / kUnitsPerInch, 1);
}

void CDashRuler::Find(int64_t pixel)
{
    size_t index = 0;
    run.first = pixel - pixel % period;
    run.end = run.first + GetLength(0);
    while (pixel >= run.end) {
        run.first = run.end;
        run.end += GetLength(++index);
    }
    run.isDrawn = index % 2 == 0;
}
