// Polygons to rows of pixels. Every edge marks the pixel at which it crosses a row in a map of one
// bit per pixel, where the marks of a row then stand in order: nothing needs sorting, and the map's
// memory is reused.
#pragma once

#include "platform/platform.h"

#include <bit>
#include <pixman.h>
#include <span>

// The smallest box with all points on it or in it; nothing for no points.
pixman_box32_t BoundsOf(std::span<const POINT> points);

class PolygonScan
{
public:
    // `points` holds the figures one after the other, `counts` their sizes. Each figure closes
    // itself, and all count together. Coordinates lie within +-2^30. A thread has one scan at a
    // time, since they share the map.
    PolygonScan(std::span<const POINT> points, std::span<const int> counts, int fillMode,
                const pixman_box32_t& visible);

    // Calls paint(y, left, right) for every run of inner pixels within the visible box, from top to
    // bottom and from left to right; `right` lies outside.
    template <class Paint> void ForEachSpan(Paint&& paint)
    {
        while (TraceNextRows()) {
            const uint64_t* row = marks;
            for (int y = rowsTop; y < rowsBottom; ++y, row += rowWords) {
                if (fillMode == WINDING) {
                    PaintWindingRow(y, row, paint);
                } else {
                    PaintAlternateRow(y, row, paint);
                }
            }
        }
    }

private:
    // Marks come in pairs, since figures are closed.
    template <class Paint> void PaintAlternateRow(int y, const uint64_t* row, Paint& paint) const
    {
        int start = 0;
        bool isOpen = false; // a run goes on from the last word
        for (int word = 0, x = box.x1; word < rowWords; ++word, x += 64) {
            uint64_t bits = row[word];
            if (isOpen && bits != 0) {
                paint(y, start, x + std::countr_zero(bits));
                bits &= bits - 1;
                isOpen = false;
            }
            while (bits != 0) {
                start = x + std::countr_zero(bits);
                bits &= bits - 1;
                isOpen = bits == 0;
                if (isOpen) break;
                paint(y, start, x + std::countr_zero(bits));
                bits &= bits - 1;
            }
        }
    }

    template <class Paint> void PaintWindingRow(int y, const uint64_t* row, Paint& paint) const
    {
        const int* rowTurns = turns + (row - marks) * 64;
        int start = 0, winding = 0;
        for (int word = 0; word < rowWords; ++word) {
            for (uint64_t bits = row[word]; bits != 0; bits &= bits - 1) {
                const int column = word * 64 + std::countr_zero(bits);
                const int before = winding;
                winding += rowTurns[column];
                if (before == 0) start = column;
                if (before != 0 && winding == 0) paint(y, box.x1 + start, box.x1 + column);
            }
        }
    }

    bool TraceNextRows();
    template <bool isWinding> void TraceFigures();
    template <bool isWinding> void TraceEdge(POINT from, POINT to);

    const std::span<const POINT> points;
    const std::span<const int> counts;
    const int fillMode;
    pixman_box32_t box;              // where the figures and the visible box meet
    int rowWords = 0;                // a row of marks has one bit more than the box is wide
    int rowsAtOnce = 0;              // as many as the map holds
    int rowsTop = 0, rowsBottom = 0; // the rows in the map
    uint64_t* marks = nullptr;
    int* turns = nullptr; // for winding: the sum of the edges' directions, valid where a mark is
};
