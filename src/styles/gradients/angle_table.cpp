// On the way along a row, a direction ends where its line crosses the row.
#include "styles/gradients/angle_table.h"

#include <algorithm>
#include <cmath>

CAngleTable::CAngleTable()
{
    constexpr int32_t kAlongColumns = 128;
    for (int32_t y = 0; y < kSide; ++y) {
        int32_t first = 0;
        for (int32_t direction = kAlongColumns; direction >= 0 && first < kSide; --direction) {
            int32_t last = kSide - 1;
            if (direction > 0) {
                const double end = y / std::tan((direction - 0.5) * 2 * M_PI / kFullTurn);
                last = int32_t(std::min(std::ceil(end), double(kSide))) - 1;
            }
            if (last < first) continue;
            rows[size_t(y)].push_back({first, last, direction});
            first = last + 1;
        }
    }
}

const CAngleTable& CAngleTable::Get()
{
    static const auto& table = *new CAngleTable; // still there when the last objects go
    return table;
}
