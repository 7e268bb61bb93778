// Which pixels of an image show in the pixels of its place.
#pragma once

#include "raster/raster.h"

#include <cstdlib>

struct SAMPLING { // of columns or rows; the last ones belong to both
    int32_t first, last;
    int32_t sourceFirst, sourceLast; // the higher one first: mirrored

    int64_t CountSources() const { return std::abs(int64_t(sourceLast) - sourceFirst) + 1; }
    bool IsShrunk() const { return CountSources() > int64_t(last) - first + 1; }
    // What the layer shows of a stretched image: the pixel under the middle.
    int32_t SourceOf(int64_t position) const
    {
        const auto sources = uint64_t(CountSources()), extent = uint64_t(int64_t(last) - first) + 1;
        int64_t steps = position - first;
        if (sources != extent) // most often they are as many, and a division takes long
            steps = int64_t((2 * uint64_t(steps) + 1) * sources / (2 * extent));
        return int32_t(sourceLast < sourceFirst ? sourceFirst - steps : sourceFirst + steps);
    }
};

// The pixels of these columns and rows, which lie in the image, in their order.
CRaster RasterPick(const CRaster& raster, std::span<const int32_t> columns,
                   std::span<const int32_t> rows);
// What `piece` shows while the part of the image fills the box around it.
CRaster RasterSample(const CRaster& raster, const PIXELBOX& part, const PIXELBOX& box,
                     const PIXELBOX& piece);
// No image when the box reaches out of this one. Swapped sides mirror it.
CRaster RasterCopyRect(const CRaster& raster, const PIXELBOX& box);
