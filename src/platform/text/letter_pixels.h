// Small letters that no font has in the form that is wanted: bent, slanted or stretched ones.
#pragma once

#include "platform/platform.h"

#pragma GCC visibility push(default)
extern "C" {

// The pixels of a letter, from its polygons in 64ths of a pixel. It lies within as many rows as are
// given, and 64 columns; the leftmost of these is the highest bit. Thin strokes stay whole, though
// they lie between the middles of pixels. 0: there are none.
enum : int { LETTER_SIDE = 64, LETTER_FRACTION = 64 };
int GetLetterPixels(const POINT* points, const int* counts, int polygons, uint64_t* rows,
                    int height) QVX_NAME(GetLetterPixels);

} // extern "C"
#pragma GCC visibility pop
