// The direction of every point in a quarter of the plane, so that a screen full of pixels needs no
// trigonometry. It is made when somebody asks for it first.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

class CAngleTable
{
public:
    static constexpr int32_t kSide = 1000;    // columns and rows
    static constexpr int32_t kFullTurn = 510; // 0 lies along the rows, 128 along the columns
    struct RUN {
        int32_t first, last; // columns of the same direction
        int32_t direction;
    };

    static const CAngleTable& Get();

    const RUN* GetRow(int32_t row) const { return rows[size_t(row)].data(); } // from column 0

private:
    CAngleTable();

    std::array<std::vector<RUN>, kSide> rows;
};
