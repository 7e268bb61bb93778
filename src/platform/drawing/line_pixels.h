// Lines to rows of pixels: hairlines, dashes and wide pens.
#pragma once

#include "platform/platform.h"

#include <algorithm>
#include <pixman.h>

// Pixels of a line by their numbers, counted from its start; the end lies outside.
struct PixelRange {
    int64_t first, end;
};

// A line of one pixel's width. The pixels along its longer axis are shared out evenly among the
// rows (columns, when it is steep) that it meets, from its upper (left) end on, so that it looks
// the same drawn forwards and backwards.
class Hairline
{
public:
    Hairline(POINT from, POINT to);

    int64_t Length() const { return length; } // the number of the last pixel

    PixelRange Visible(const pixman_box32_t& box) const;

    // Calls paint(y, left, right) for the pixels of a range, or paint.Column(x, top, bottom) where
    // the line is steep.
    template <class Paint> void ForEachSpan(PixelRange range, Paint&& paint) const
    {
        if (range.first >= range.end) return;
        if (isBackwards) range = {length + 1 - range.end, length + 1 - range.first};
        const int64_t majors = length + 1, minors = breadth + 1;
        const int64_t average = majors / minors, rest = majors % minors;
        int64_t line = 0, lineEnd = average, surplus = rest; // row or column, and where it ends
        if (range.first >= lineEnd) {
            line = ((range.first + 1) * minors - 1) / majors;
            lineEnd = (line + 1) * majors / minors;
            surplus = (line + 1) * majors % minors;
        }
        for (int64_t pixel = range.first; pixel < range.end; ++line) {
            const int64_t end = std::min(lineEnd, range.end);
            PaintRun(line, pixel, end, paint);
            pixel = end;
            lineEnd += average;
            surplus += rest;
            if (surplus >= minors) {
                surplus -= minors;
                ++lineEnd;
            }
        }
    }

private:
    template <class Paint>
    void PaintRun(int64_t line, int64_t first, int64_t end, Paint& paint) const
    {
        if (!isSteep) {
            const int left = int(direction > 0 ? start.x + first : start.x - end + 1);
            return paint(int(start.y + line), left, left + int(end - first));
        }
        const int top = int(direction > 0 ? start.y + first : start.y - end + 1);
        paint.Column(int(start.x + line), top, top + int(end - first));
    }

    POINT start; // the upper end, or the left one of a steep line
    int64_t length, breadth;
    int direction = 1; // along the longer axis
    bool isSteep, isBackwards = false;
};

// The runs that a pen draws and skips in turn. They go on through all lines of a call.
class DashPattern
{
public:
    DashPattern(uint32_t penStyle, int dotsPerInch);

    // Calls run(range, isGap) for the runs of a line within the range. The line's first pixel is
    // the pattern's pixel `position`.
    template <class Run> void ForEachRun(int64_t position, PixelRange range, Run&& run) const
    {
        int64_t at = (position + range.first) % period;
        int index = 0;
        while (at >= runs[index])
            at -= runs[index++];
        for (int64_t pixel = range.first; pixel < range.end; at = 0) {
            const int64_t end = std::min(pixel + runs[index] - at, range.end);
            run(PixelRange{pixel, end}, index % 2 != 0);
            pixel = end;
            index = index + 1 < runCount ? index + 1 : 0;
        }
    }

private:
    int64_t runs[6];
    int runCount = 0;
    int64_t period = 0;
};

// A line of a wide pen with round ends: the pixels nearer than half the width to it. With an even
// width a pixel's middle counts as half a pixel further right and down.
class WideLine
{
public:
    WideLine(POINT from, POINT to, int width);

    template <class Paint> void ForEachSpan(const pixman_box32_t& visible, Paint&& paint) const
    {
        const PixelRange rows = FindRows(visible);
        for (int y = int(rows.first); y < rows.end; ++y) {
            int64_t left, right;
            if (!FindRow(y, left, right)) continue;
            left = std::max<int64_t>(left, visible.x1);
            right = std::min<int64_t>(right, visible.x2);
            if (left < right) paint(y, int(left), int(right));
        }
    }

private:
    PixelRange FindRows(const pixman_box32_t& visible) const;
    bool FindRow(int y, int64_t& left, int64_t& right) const;

    POINT from, to;
    int width;
    int64_t dx, dy;
    int64_t reach; // the largest cross product within the width, in half pixels
};
