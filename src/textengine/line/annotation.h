// Small letters over another one, as they tell how it is read: half as large as it, in its middle.
#pragma once

#include <cstdint>

struct TEINSTANCE;
class CLineCells;

struct TEANNOTATION {
    int64_t width;    // of all small letters
    int32_t fontSize; // of theirs
    int32_t raise;    // of their baseline over that of the letter below

    // The letters take so much room in the size of their own style.
    TEANNOTATION(int64_t ownWidth, int32_t ownSize, int32_t sizeBelow)
        : width(ownSize > 0 ? ownWidth * sizeBelow / 2 / ownSize : 0), fontSize(sizeBelow / 2),
          raise(sizeBelow)
    {
    }
};

// The first letter of full size at a place of a line or behind it.
CLineCells TeLetterBelow(const CLineCells& cells);
// How far a caret between small letters stands behind the left of the one below.
int64_t TeOffsetInAnnotation(const CLineCells& cells);
