// Bands of colour side by side in memory: screens take an image of them far sooner than one polygon
// after the other.
#pragma once

#include "geometry/geometry_types.h"
#include "raster/raster.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

class CRenderContext;

// Some pixels of one colour. 16 bytes are written by one instruction.
inline constexpr int32_t kBandPixels = 5;
using BANDPATTERN = std::array<uint8_t, 3 * kBandPixels + 1>;
std::vector<BANDPATTERN> MakeBandPatterns(std::span<const COLORVALUE> colors);

// Shows a box of the device. Each row is filled from left to right, with colours by their number.
class CBandImage
{
public:
    CBandImage(const PIXELBOX& box, std::span<const BANDPATTERN> patterns); // borrowed

    const PIXELBOX& GetBox() const { return box; }

    // As far as this column, which lies outside. Pixels are written some at a time: what goes too
    // far is covered by the next band, or lies beside the box.
    void FillTo(int32_t row, int64_t column, size_t color)
    {
        int64_t& next = filled[size_t(row - box.top)];
        const int64_t end = std::min<int64_t>(column - box.left, width);
        if (end <= next) return;
        uint8_t* const pixels = image.Row(row - box.top);
        for (; next < end; next += kBandPixels)
            std::memcpy(pixels + 3 * next, patterns[color].data(), sizeof(BANDPATTERN));
        next = end;
    }
    // On the rows that the edge crosses, as if the device filled polygons on both sides of it. The
    // upper end comes first, though both may have been rounded to the same row.
    void FillToEdge(POINT top, POINT bottom, size_t color);
    void FillToLine(POINT top, POINT bottom, size_t color); // which goes on beyond its ends
    void FillRest(size_t color) { FillRows(box.top, box.bottom + 1, color); }

    void CopyRow(int32_t from, int32_t to)
    {
        std::memcpy(image.Row(to - box.top), image.Row(from - box.top), image.bytesPerRow);
    }

    bool Draw(CRenderContext& context, const PIXELBOX& target) const; // stretched

private:
    void FillRows(int32_t first, int32_t end, size_t color);

    const PIXELBOX box;
    const int64_t width;
    CRaster image;
    const std::span<const BANDPATTERN> patterns;
    std::vector<int64_t> filled; // columns of each row
};
