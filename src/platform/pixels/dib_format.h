// Device-independent bitmaps as bytes: the header checked, the rows found or decoded, and a
// surface written as one.
#pragma once

#include "platform/pixels/surface.h"

#include <array>
#include <optional>
#include <span>

class Palette;

struct DibFormat {
    int width = 0, height = 0; // both above 0
    bool isTopDown = false;
    int bits = 0;
    uint32_t compression = BI_RGB;
    std::array<uint32_t, 3> masks{}; // red, green, blue of 16 and 32 bits
    std::vector<RGBQUAD> colors;     // for every pixel value up to 8 bits
    size_t headerBytes = 0;          // with masks and colours: the rows follow in packed bitmaps
    size_t imageBytes = 0;           // of all rows as stored; 0: run lengths of untold size

    bool HasPlainPixels() const; // stored as a surface holds them
    void KeepRows(int count);    // for rows that are only some of the image's
};

// Nothing for a damaged header or a form that is not known. With a palette, the colour table holds
// 16-bit indices into it.
std::optional<DibFormat> DibReadFormat(std::span<const uint8_t> header,
                                       const Palette* palette = nullptr);
// For callers that get no length and must trust the header.
std::optional<DibFormat> DibReadFormat(const BITMAPINFO* info, const Palette* palette = nullptr);

// The pixels, top row first; nothing when the rows don't lie within the bytes. Plain forms are read
// where they lie, so the bytes must outlive the surface.
std::optional<Surface> DibReadPixels(const DibFormat& format, std::span<const uint8_t> rows);

// Header, colours and rows in one piece.
std::optional<Surface> DibReadPacked(std::span<const uint8_t> dib,
                                     const Palette* palette = nullptr);

// The part of a surface within the box as a packed bitmap. One-bit bitmaps have no colours of
// their own: their pixels 0 and 1 get the two given.
std::vector<uint8_t> DibPack(const Surface& surface, const RECT& box, COLORREF zeros = RGB(0, 0, 0),
                             COLORREF ones = RGB(255, 255, 255));
