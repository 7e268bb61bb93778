// The line walker tells runs of pixels, the dash pattern cuts them up.
#include "engine/styles/strokes/thin_line_painter.h"

#include "engine/device/output_device.h"
#include "engine/styles/solid_line.h"
#include "engine/value_guard.h"
#include "geometry/points/line_walker.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr int32_t kReach = 1 << 20; // no device has pixels farther out

PIXELBOX GetVisibleBox(COutputDevice& device)
{
    PIXELBOX box = device.GetClipBox();
    GeoIntersectRect(box, {-kReach, -kReach, kReach, kReach}, box);
    return box;
}

} // namespace

// The colour is kept by reference, so it must outlive the painter. drawsPieces is worked out from
// dashes, which is declared, and so built, before it.
CThinLinePainter::CThinLinePainter(COutputDevice& device, const COLORVALUE& color,
                                   uint32_t dashPattern)
    : device(device), color(color), visible(GetVisibleBox(device)),
      dashes(dashPattern, device.info.logPixelsX),
      drawsPieces(!dashes.IsSolid() &&
                  (device.info.kind == DEVKIND_PLOTTER || device.info.kind == DEVKIND_METAFILE))
{
}

void CThinLinePainter::Paint(std::span<const POINT> polyline)
{
    // Only PaintDashes moves the position on; a solid line needs none. With fewer than two points
    // nothing is painted.
    const auto paintRun = [this](int32_t first, int32_t last, int32_t fixed, bool vertical) {
        dashes.IsSolid() ? PaintPixels(first, last, fixed, vertical)
                         : PaintDashes(first, last, fixed, vertical);
        return true;
    };
    // A piece that shows in part is straight from end to end.
    const PIXELBOX walked =
        drawsPieces ? GeoWidenRect(visible, GeoSaturate(dashes.GetPeriod())) : visible;
    for (size_t i = 1; i < polyline.size(); ++i) {
        // This also ends a piece left over from the previous Paint, so only the very last one
        // waits for the caller's Finish.
        Finish(); // a piece never goes round a corner
        // Pixels told to the second callback are counted but not painted, which keeps the dashes
        // after them in place.
        GeoWalkLineIn(walked, polyline[i - 1], polyline[i], paintRun,
                      [this](int64_t pixels) { position += pixels; });
    }
}

void CThinLinePainter::Finish()
{
    if (hasPiece) DrawPiece();
}

void CThinLinePainter::PaintDashes(int32_t first, int32_t last, int32_t fixed, bool vertical)
{
    const int32_t step = first <= last ? 1 : -1;
    // A run from 10 back to 3 has 8 pixels. At position 4, in a dash that ends at 7, the first
    // turn takes 3 of them, 10 to 8, and goes on at 7 with 5 left.
    for (int64_t left = std::abs(int64_t(last) - first) + 1; left > 0;) {
        const CDashRuler::RUN& run = dashes.FindRun(position);
        const int32_t count = int32_t(std::min(left, run.end - position));
        const int32_t end = first + step * (count - 1);
        position += count;
        if (run.isDrawn && drawsPieces) {
            ExtendPiece(vertical ? POINT{fixed, first} : POINT{first, fixed},
                        vertical ? POINT{fixed, end} : POINT{end, fixed});
            // Otherwise the dash goes on in the next run of pixels, and its piece stays open for
            // that.
            if (position == run.end) DrawPiece();
        } else if (run.isDrawn) {
            PaintPixels(first, end, fixed, vertical);
        }
        first = end + step;
        left -= count;
    }
}

void CThinLinePainter::PaintPixels(int32_t first, int32_t last, int32_t fixed, bool vertical) const
{
    // Runs may come backwards, while the loops below only count up.
    if (first > last) std::swap(first, last);
    if (vertical) {
        if (fixed < visible.left || fixed > visible.right) return;
        last = std::min(last, visible.bottom);
        for (int32_t y = std::max(first, visible.top); y <= last; ++y)
            device.SetPixel({fixed, y}, color);
    } else {
        if (fixed < visible.top || fixed > visible.bottom) return;
        last = std::min(last, visible.right);
        for (int32_t x = std::max(first, visible.left); x <= last; ++x)
            device.SetPixel({x, fixed}, color);
    }
}

void CThinLinePainter::ExtendPiece(POINT from, POINT to)
{
    // Later runs of the same dash move only the end, so a dash over several steps becomes one
    // straight line.
    if (!hasPiece) pieceStart = from;
    pieceEnd = to;
    hasPiece = true;
}

void CThinLinePainter::DrawPiece()
{
    // Declared before the guard, the solid style outlives the time in which the device points to
    // it.
    CSolidLine solid(0, device.GetLineColor());
    const ValueGuard<CLineStyle*> lineGuard(device.line, &solid);
    const POINT ends[] = {pieceStart, pieceEnd};
    device.DrawPolyline(ends, false);
    --device.dashesToRecord;
    hasPiece = false;
}
