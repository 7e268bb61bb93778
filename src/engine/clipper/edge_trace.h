// The pixels of a straight edge, row by row. Thin lines of device contexts cover the same ones.
#pragma once

#include "geometry/geometry_types.h"

struct SCANEDGE {
    POINT top, bottom;
    int32_t winding; // 1: the outline goes down here, -1: up
};

// An edge that is wider than high shares its columns out among its rows, from the top. A steep one
// has a pixel on each row, and its rows are shared out among its columns, from the left.
//
// As a border it covers none: it stands at the first pixel that lies to its right or on it, like
// the edges of a polygon that a device fills without an outline.
class CEdgeTrace
{
public:
    enum KIND {
        Line,
        Border,
        BorderByColumns // x and y changed places: a pixel on it still lies to its right
    };

    CEdgeTrace(const SCANEDGE& edge, int32_t row, KIND kind = Line); // a row that it meets

    void GoToNextRow()
    {
        const int64_t here = column;
        rest += fraction;
        const bool carry = rest >= rows;
        rest -= carry ? rows : 0;
        column += whole + (carry ? direction : 0);
        const int64_t end = isWide ? column - direction : here;
        first = int32_t(direction > 0 ? here : end);
        last = int32_t(direction > 0 ? end : here);
    }

    int32_t first, last; // columns on the current row
    int32_t bottom;      // the last row
    int32_t winding;
    int32_t direction; // 1: to the right on the way down, -1: to the left

private:
    bool isWide;
    int64_t column; // where the next row begins, and the rest of a column: rest / rows
    int64_t rest, rows;
    int64_t whole, fraction; // columns for each row
};
