// Keeps the rectangles that the next row may still extend.
#include "geometry/scan/rect_collector.h"

#include <algorithm>
#include <utility>

// Takes the rectangle out of the list, then paints it.
bool CRectCollector::PaintAndRemove(uint32_t index)
{
    // Copied first, because closing the gap overwrites its place. The count also drops before
    // painting, so a rectangle whose painting stops the scan is not painted again.
    const PIXELBOX box = pending[index];
    std::copy(pending.begin() + index + 1, pending.begin() + count, pending.begin() + index);
    --count;
    return PaintRect(box);
}

bool CRectCollector::AddSpan(int32_t x1, int32_t x2, int32_t y)
{
    uint32_t place = 0;
    // Spans must come row by row and from left to right. A rectangle left of this span that has
    // not reached row y was missed by the row and is finished. Its removal moves the next one into
    // `place`, which therefore stays.
    while (place < count && pending[place].right < x1) {
        if (pending[place].bottom == y) {
            ++place;
        } else if (!PaintAndRemove(place)) {
            return false;
        }
    }
    if (place < count) {
        PIXELBOX& above = pending[place];
        // Only the very same columns on the row just above extend it: 3 to 7 on rows 4 to 5 grows
        // to rows 4 to 6.
        if (above.left == x1 && above.right == x2 && above.bottom == y - 1) {
            above.bottom = y;
            return true;
        }
    }
    while (place < count && pending[place].left <= x2) { // covered in part: it can't grow
        if (!PaintAndRemove(place)) return false;
    }
    if (count == pending.size()) {
        // A full list gives up its rightmost rectangle. If the new one was to go behind all ten,
        // its place moves from 10 to 9.
        if (!PaintAndRemove(count - 1)) return false;
        place = std::min(place, count);
    }
    std::copy_backward(pending.begin() + place, pending.begin() + count,
                       pending.begin() + count + 1);
    pending[place] = {x1, y, x2, y};
    ++count;
    return true;
}

bool CRectCollector::FlushRects()
{
    // Zeroed first, so that a stop halfway leaves nothing pending.
    const uint32_t last = std::exchange(count, 0);
    return std::all_of(pending.begin(), pending.begin() + last,
                       [this](const PIXELBOX& box) { return PaintRect(box); });
}
