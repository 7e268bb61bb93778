// The 43 dash patterns of lines. Each is a row of runs, drawn and skipped in turn, that starts with
// a drawn one and repeats.
#pragma once

#include <cstdint>
#include <span>

// Empty for lines that are solid: 0, and 44 and above.
std::span<const uint8_t> DashGetWideRuns(uint32_t pattern); // in pen widths
std::span<const uint8_t> DashGetThinRuns(uint32_t pattern); // in 1/24 inch

// Record files keep the pattern's number in a byte; all the high ones are solid.
constexpr uint8_t DashGetStoredIndex(uint32_t pattern)
{
    return pattern < UINT8_MAX ? uint8_t(pattern) : UINT8_MAX;
}
