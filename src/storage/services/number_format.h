// The formatter of measurements. It differs from printf: numbers and characters are given by their
// address, integers may be shown with decimals, and the separators are the user's.
//
//   % [n] # - 0 width .precision , l letter      each part may be missing, "," may stand before "."
//
//   [n]  argument n, from 0              i  int32_t                u  uint16_t, with l uint32_t
//   #    0x before x, b behind b         x  hexadecimal, as u      b  all binary digits, as u
//   -    to the left of its field        d  double                 s  text itself, null allowed
//   0    filled with zeros               c  character              P  two int32_t: (x,y)
//   ,    digits in groups of three       R  four int32_t: [l,t,r,b] p  segment:offset, N offset
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

// All answer the number of bytes written before the NUL. Size 0: the buffer is large enough.
int32_t FmtPrintV(char* buffer, uint32_t size, const char* format,
                  std::span<const void* const> arguments);
template <class... Arguments>
int32_t FmtPrint(char* buffer, uint32_t size, const char* format, const Arguments*... arguments)
{
    const void* const slots[] = {arguments..., nullptr};
    return FmtPrintV(buffer, size, format, std::span(slots, sizeof...(arguments)));
}

char FmtGetDecimalSeparator(); // asks for the user's setting again
// The number that a text begins with, or 0. It has a point, whatever the user's separator is.
double FmtParseNumber(std::string_view text);
