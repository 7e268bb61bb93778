// Figures in device pixels, painted on a context's surface with its pen and brush. One call paints
// no pixel twice: where pen and brush meet, the pen.
#pragma once

#include "platform/platform.h"

#include <pixman.h>
#include <span>

class DeviceContext;

enum class FigureEnds : uint8_t {
    Closed,
    WithLastPixel,
    WithoutLastPixel, // open lines on displays
};

// The figures lie one after the other in `points`; each has its count and its ends, all are closed
// without `ends`. They are filled together.
void PaintPolygons(DeviceContext& context, std::span<const POINT> points,
                   std::span<const int> counts, std::span<const FigureEnds> ends = {});
void PaintPolyline(DeviceContext& context, std::span<const POINT> points, FigureEnds ends);
// As wide as a pixel, with the brush and the last pixel.
void PaintBrushLine(DeviceContext& context, std::span<const POINT> points);
// A box whose corners are cut by an ellipse of this full size.
void PaintBox(DeviceContext& context, const RECT& box, int cornerWidth, int cornerHeight);

// Whether the pen or the brush can show anything of a figure within the box.
bool CanBeSeen(DeviceContext& context, const pixman_box32_t& figure);
