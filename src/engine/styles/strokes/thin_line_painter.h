// Paints thin lines pixel by pixel, with their dashes, for devices that can't.
#pragma once

#include "colour/colour_value.h"
#include "geometry/geometry_types.h"

class COutputDevice;

// The pattern goes on from one line to the next.
class CThinLinePainter
{
public:
    CThinLinePainter(COutputDevice& device, const COLORVALUE& color, uint32_t dashPattern);

    void Paint(std::span<const POINT> polyline);
    void PaintPixel(POINT pixel); // a line without length, which Paint passes over
    void Finish();                // after the last line

private:
    void PaintRun(int32_t first, int32_t last, int32_t fixed, bool vertical);
    void PaintPixels(int32_t first, int32_t last, int32_t fixed, bool vertical) const;
    void SkipPixels(int64_t count);
    void ExtendPiece(POINT from, POINT to);
    void DrawPiece();
    int64_t GetRunPixels(size_t index) const;
    int64_t GetPeriod() const;
    void BeginDash(size_t index);

    COutputDevice& device;
    const COLORVALUE& color;
    const std::span<const uint8_t> runs; // empty: solid
    const PIXELBOX visible;
    const int32_t pixelsPerInch;

    size_t run = 0; // even ones are drawn
    int64_t pixelsLeft = 0;

    // Plotters get a straight line for each dash in place of pixels, and so do metafiles, whose
    // pixels would be lost when they are played on a coarser device.
    const bool drawsPieces;
    bool hasPiece = false;
    POINT pieceStart{0, 0}, pieceEnd{0, 0};
};
