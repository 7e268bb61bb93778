// The line walker tells runs of pixels, the dash pattern cuts them up.
#include "engine/styles/strokes/thin_line_painter.h"

#include "engine/device/output_device.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/strokes/dash_patterns.h"
#include "engine/value_guard.h"
#include "geometry/points/line_walker.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr int32_t kUsualPixelsPerInch = 96;
constexpr int32_t kDashUnitsPerInch = 24;
constexpr int32_t kReach = 1 << 20; // no device has pixels farther out

PIXELBOX GetVisibleBox(COutputDevice& device)
{
    PIXELBOX box = device.GetClipBox();
    GeoIntersectRect(box, {-kReach, -kReach, kReach, kReach}, box);
    return box;
}

} // namespace

CThinLinePainter::CThinLinePainter(COutputDevice& device, const COLORVALUE& color,
                                   uint32_t dashPattern)
    : device(device), color(color), runs(DashGetThinRuns(dashPattern)),
      visible(GetVisibleBox(device)),
      pixelsPerInch(device.info.logPixelsX > 0 ? device.info.logPixelsX : kUsualPixelsPerInch),
      drawsPieces(!runs.empty() &&
                  (device.info.kind == DEVKIND_PLOTTER || device.info.kind == DEVKIND_METAFILE))
{
    if (!runs.empty()) BeginDash(0);
}

void CThinLinePainter::Paint(std::span<const POINT> polyline)
{
    const auto paintRun = [this](int32_t first, int32_t last, int32_t fixed, bool vertical) {
        PaintRun(first, last, fixed, vertical);
        return true;
    };
    // A piece that shows in part is straight from end to end.
    const PIXELBOX walked = drawsPieces ? GeoWidenRect(visible, GeoSaturate(GetPeriod())) : visible;
    for (size_t i = 1; i < polyline.size(); ++i) {
        Finish(); // a piece never goes round a corner
        GeoWalkLineIn(walked, polyline[i - 1], polyline[i], paintRun,
                      [this](int64_t pixels) { SkipPixels(pixels); });
    }
}

void CThinLinePainter::PaintPixel(POINT pixel)
{
    Finish();
    PaintRun(pixel.x, pixel.x, pixel.y, false);
}

void CThinLinePainter::Finish()
{
    if (hasPiece) DrawPiece();
}

void CThinLinePainter::PaintRun(int32_t first, int32_t last, int32_t fixed, bool vertical)
{
    if (runs.empty()) return PaintPixels(first, last, fixed, vertical);
    const int32_t step = first <= last ? 1 : -1;
    for (int64_t left = std::abs(int64_t(last) - first) + 1; left > 0;) {
        const int32_t count = int32_t(std::min(left, pixelsLeft));
        const int32_t end = first + step * (count - 1);
        const bool isDrawn = run % 2 == 0;
        if (isDrawn && drawsPieces) {
            ExtendPiece(vertical ? POINT{fixed, first} : POINT{first, fixed},
                        vertical ? POINT{fixed, end} : POINT{end, fixed});
        } else if (isDrawn) {
            PaintPixels(first, end, fixed, vertical);
        }
        first = end + step;
        left -= count;
        pixelsLeft -= count;
        if (pixelsLeft == 0) BeginDash((run + 1) % runs.size());
    }
}

void CThinLinePainter::PaintPixels(int32_t first, int32_t last, int32_t fixed, bool vertical) const
{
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

// The dashes go on where nobody sees them.
void CThinLinePainter::SkipPixels(int64_t count)
{
    if (runs.empty()) return;
    for (count %= GetPeriod(); count >= pixelsLeft;) {
        count -= pixelsLeft;
        BeginDash((run + 1) % runs.size());
    }
    pixelsLeft -= count;
}

void CThinLinePainter::ExtendPiece(POINT from, POINT to)
{
    if (!hasPiece) pieceStart = from;
    pieceEnd = to;
    hasPiece = true;
}

void CThinLinePainter::DrawPiece()
{
    CSolidLine solid(0, device.GetLineColor());
    const ValueGuard<CLineStyle*> lineGuard(device.line, &solid);
    const POINT ends[] = {pieceStart, pieceEnd};
    device.DrawPolyline(ends, false);
    hasPiece = false;
}

// On a coarse device a short run still covers a pixel.
int64_t CThinLinePainter::GetRunPixels(size_t index) const
{
    return std::max<int64_t>(int64_t(runs[index]) * pixelsPerInch / kDashUnitsPerInch, 1);
}

int64_t CThinLinePainter::GetPeriod() const
{
    int64_t period = 0;
    for (size_t i = 0; i < runs.size(); ++i)
        period += GetRunPixels(i);
    return period;
}

void CThinLinePainter::BeginDash(size_t index)
{
    run = index;
    pixelsLeft = GetRunPixels(run);
    if (hasPiece && run % 2 != 0) DrawPiece();
}
