// Paints thin lines pixel by pixel, with their dashes, for devices that can't.
#pragma once

#include "colour/colour_value.h"
#include "engine/styles/strokes/dash_ruler.h"
#include "geometry/geometry_types.h"

class COutputDevice;

// The pattern goes on from one line to the next.
class CThinLinePainter
{
public:
    CThinLinePainter(COutputDevice& device, const COLORVALUE& color, uint32_t dashPattern);

    void Paint(std::span<const POINT> polyline);
    void Finish(); // after the last line

private:
    void PaintDashes(int32_t first, int32_t last, int32_t fixed, bool vertical);
    void PaintPixels(int32_t first, int32_t last, int32_t fixed, bool vertical) const;
    void ExtendPiece(POINT from, POINT to);
    void DrawPiece();

    COutputDevice& device;
    const COLORVALUE& color;
    const PIXELBOX visible;

    CDashRuler dashes;
    int64_t position = 0; // of the next pixel, for the dashes

    // Plotters get a straight line for each dash in place of pixels, and so do metafiles, whose
    // pixels would be lost when they are played on a coarser device.
    const bool drawsPieces;
    bool hasPiece = false;
    POINT pieceStart{0, 0}, pieceEnd{0, 0};
};
