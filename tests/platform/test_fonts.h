// Small fonts with known measures, installed for this program beside those of the system. They lie
// on a grid of quarters of the em: at an em of 4 every edge meets a pixel. The cell reaches 4
// quarters above the baseline and 1 below it, the average width is 2.
#pragma once

// One regular style. Letters with their box (left, bottom, right, top) and advance:
//   A  0 0 2 3   3 | g  0 -1 1 2   2 | space  1 | euro  0 0 3 1   4
//   Greek omega  0 0 5 2   6
//   o  a box 0 0 4 4 whose corners are control points of curves   4
//   hiragana a (0x82A0 in code page 932)  0 0 4 4   5 | i (0x82A2)  0 0 1 3   5
//   missing letters  0 0 1 1   2
// The underline touches the baseline from below, the strikeout has its top 2 above it.
inline constexpr char kBoxFont[] = "Test Boxes";

// Letters at 0xF000 + byte only: A  0 0 3 3   4. First by name among these fonts.
inline constexpr char kSymbolFont[] = "Symbols for Tests";

// Cubic curves: o is a circle about (500, 300) in thousandths of the em, with radius 300.
inline constexpr char kCubicFont[] = "Test Cubics";

// Without an OS/2 table, and with an underline 3 quarters below the baseline. A has the same box as
// above, and lies a quarter further right in the slanted style of this variable font.
inline constexpr char kOddFont[] = "Test Oddities";
