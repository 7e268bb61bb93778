// Polygons to rows of pixels. Every edge marks the pixel at which it crosses a row in a map of one
// bit per pixel, where the marks of a row then stand in order: nothing needs sorting, and the map's
// memory is reused.
#pragma once

#include "platform/platform.h"

#include <bit>
#include <pixman.h>
#include <span>
#include <utility>
#include <vector>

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
            if (changes) {
                PaintRowsWithRepeats(paint);
                continue;
            }
            if (rowWords == 1 && fillMode != WINDING) {
                PaintSmallRows(paint);
                continue;
            }
            for (int y = rowsTop; y < rowsBottom; ++y)
                PaintRow(y, paint);
        }
    }

private:
    // Calls take(column, bits) for the words of a row that may have marks.
    template <class Take> void ForEachWord(int y, Take&& take) const
    {
        const size_t rowIndex = size_t(y - rowsTop);
        const uint64_t* row = marks + rowIndex * size_t(rowWords);
        if (!isWide) {
            for (int word = 0; word < rowWords; ++word) {
                take(word * 64, row[word]);
            }
            return;
        }
        const uint64_t* rowUsed = used + rowIndex * size_t(rowUsedWords);
        for (int i = 0; i < rowUsedWords; ++i) {
            for (uint64_t bits = rowUsed[i]; bits != 0; bits &= bits - 1) {
                const int word = i * 64 + std::countr_zero(bits);
                take(word * 64, row[word]);
            }
        }
    }

    template <class Paint> void PaintRow(int y, Paint& paint) const
    {
        if (fillMode == WINDING) {
            PaintWindingRow(y, paint);
        } else {
            PaintAlternateRow(y, paint);
        }
    }

    // As PaintAlternateRow does: most figures are small, and have one word in each row.
    template <class Paint> void PaintSmallRows(Paint& paint) const
    {
        const uint64_t* row = marks;
        for (int y = rowsTop; y < rowsBottom; ++y, ++row) {
            for (uint64_t bits = *row; bits != 0; bits &= bits - 1) {
                const int left = box.x1 + std::countr_zero(bits);
                bits &= bits - 1;
                paint(y, left, box.x1 + std::countr_zero(bits));
            }
        }
    }

    template <class Paint> void PaintRowsWithRepeats(Paint& paint)
    {
        const auto keepAndPaint = [&](int y, int left, int right) {
            lastRow.push_back({left, right});
            paint(y, left, right);
        };
        for (int y = rowsTop; y < rowsBottom; ++y) {
            if (changes[y - rowsTop]) {
                lastRow.clear();
                PaintRow(y, keepAndPaint);
                continue;
            }
            for (const auto& [left, right] : lastRow)
                paint(y, left, right);
        }
    }

    // Marks come in pairs, since figures are closed.
    template <class Paint> void PaintAlternateRow(int y, Paint& paint) const
    {
        int start = 0;
        bool isOpen = false; // a run goes on from the last word
        ForEachWord(y, [&](int column, uint64_t bits) {
            const int x = box.x1 + column;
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
        });
    }

    template <class Paint> void PaintWindingRow(int y, Paint& paint) const
    {
        const int* rowTurns = turns + size_t(y - rowsTop) * size_t(rowWords) * 64;
        int start = 0, winding = 0;
        ForEachWord(y, [&](int column, uint64_t bits) {
            for (; bits != 0; bits &= bits - 1) {
                const int x = column + std::countr_zero(bits), before = winding;
                winding += rowTurns[x];
                if (before == 0) start = x;
                if (before != 0 && winding == 0) paint(y, box.x1 + start, box.x1 + x);
            }
        });
    }

    template <class Take> void ForEachEdge(Take&& take) const
    {
        const POINT* figure = points.data();
        for (const int count : counts) {
            if (count <= 0) continue;
            POINT from = figure[count - 1];
            for (int i = 0; i < count; ++i) {
                take(from, figure[i]);
                from = figure[i];
            }
            figure += count;
        }
    }

    bool TraceNextRows();
    bool HasTallBoxes() const;
    void FindChanges();
    template <bool isWinding, bool isWide> void TraceFigures();
    template <bool isWinding, bool isWide> void TraceEdge(POINT from, POINT to);

    const std::span<const POINT> points;
    const std::span<const int> counts;
    const int fillMode;
    pixman_box32_t box;              // where the figures and the visible box meet
    int rowsTop = 0, rowsBottom = 0; // the rows in the map
    int rowsAtOnce = 0;              // as many as the map holds
    int rowWords = 0;                // a row of marks has one bit more than the box is wide
    uint64_t* marks = nullptr;
    // For figures with tall boxes: 0 for the rows that are like the one above, since only upright
    // edges run there. They are neither traced nor searched.
    int* changes = nullptr;
    std::vector<std::pair<int, int>> lastRow; // its runs
    int* turns = nullptr; // for winding: the sum of the edges' directions, valid where a mark is
    // Wide rows are mostly empty: here each of their words has a bit, and is valid where it is set.
    bool isWide = false;
    int rowUsedWords = 0;
    uint64_t* used = nullptr;
};
