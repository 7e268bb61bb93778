// Device-independent bitmaps painted from bytes whose length is known, such as those of a record.
#pragma once

#include "platform/platform.h"

#include <span>

class DeviceContext;

struct DibPlace {
    int x, y, width, height; // logical
    // Rows count from the bottom, and from the top in images that are stored so.
    int sourceX, sourceY, sourceWidth, sourceHeight;
    uint32_t usage = DIB_RGB_COLORS;
    uint32_t operation = SRCCOPY;
    bool countsFromTop = false; // in all images, as in device contexts
    bool isPlayed = false;      // by a metafile: shown smaller, its pixels are merged
};

// Does what StretchDIBits does, with header, colours and rows in one piece, for metafiles. False
// when they are damaged.
bool StretchPackedDib(DeviceContext& context, DibPlace place, std::span<const uint8_t> dib);

// Pixel by pixel whatever the mapping; the size of the source counts. The bitmap holds only some
// rows of the image that its header describes.
bool PaintDibRows(DeviceContext& context, const DibPlace& place, std::span<const uint8_t> dib,
                  int firstRow, int rows);
