// A single letter as text: a line for each row that has pixels, as wide as the letter.
#pragma once

#include "canvas.h"
#include "selected_font.h"

#include <algorithm>
#include <string>
#include <vector>

// Rows without black pixels are left out even inside the letter, such as the gap below the dot of
// an i. If nothing is drawn, the result is empty.
inline std::vector<std::string> DrawLetter(char letter, const LOGFONTA& record)
{
    constexpr size_t kSide = 60;
    const Canvas canvas(kSide, kSide);
    const SelectedFont font(canvas.dc, record);
    SetBkMode(canvas.dc, TRANSPARENT);
    ExtTextOutA(canvas.dc, 8, 8, 0, nullptr, &letter, 1, nullptr);
    const std::string picture = canvas.Picture();
    std::vector<std::string> rows;
    size_t left = kSide, right = 0;
    // Each line of the picture ends with a line break, hence steps of 61.
    for (size_t at = 0; at < picture.size(); at += kSide + 1) {
        const std::string row = picture.substr(at, kSide);
        if (row.find('#') == row.npos) continue;
        left = std::min(left, row.find('#'));
        right = std::max(right, row.rfind('#'));
        rows.push_back(row);
    }
    for (std::string& row : rows) {
        // All rows are cut at the same columns, so they stay aligned.
        row = row.substr(left, right + 1 - left);
    }
    return rows;
}
