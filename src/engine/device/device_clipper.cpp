// Hands the pieces on, and finds the part of an image that belongs to a piece.
#include "engine/device/device_clipper.h"

#include "engine/device/output_device.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "raster/raster_sampling.h"

#include <algorithm>

namespace
{

// The source pixel that belongs to the first pixel of a piece.
POINT FindOrigin(POINT origin, const RECT& box, const PIXELBOX& piece)
{
    return {GeoSaturate(int64_t(origin.x) + piece.left - box.left),
            GeoSaturate(int64_t(origin.y) + piece.top - box.top)};
}

// What a piece of a target shows of the source that the whole target shows.
PIXELBOX FindPart(const PIXELBOX& piece, const PIXELBOX& target, const PIXELBOX& source)
{
    const SAMPLING columns{target.left, target.right, source.left, source.right};
    const SAMPLING rows{target.top, target.bottom, source.top, source.bottom};
    return {columns.SourceOf(piece.left), rows.SourceOf(piece.top), columns.SourceOf(piece.right),
            rows.SourceOf(piece.bottom)};
}

} // namespace

CDeviceClipper::CDeviceClipper(COutputDevice& device, bool frontToBack)
    : CPolyClipper(device.info, frontToBack), device(device),
      rectangle(ShapeListInitSingle(ShapeInitBox(SHAPE_RECT, {0, 0, 0, 0})))
{
}

void CDeviceClipper::PushClip(POLYVIEW polygons, bool winding, SCANAREA area)
{
    const int32_t added = AddClipPolygons(polygons, winding, area);
    const int32_t outer = SetCurrentClip(added);
    outerClips.push_back(outer);
    if (outer != kNoClip) SetCurrentClip(CombineClip(outer, added, CLIP_INTERSECTION));
}

bool CDeviceClipper::PopClip()
{
    if (outerClips.empty()) return false;
    SetCurrentClip(outerClips.back());
    ForgetClipsAfter(outerClips.back());
    outerClips.pop_back();
    return true;
}

// ---- images and pixels ----

bool CDeviceClipper::BitBlt(const RECT& box, uint32_t rop, COutputDevice* source,
                            const POINT* origin)
{
    return Blit(GeoPixelsOf(box), [&](const PIXELBOX& piece) {
        const POINT from = FindOrigin(origin ? *origin : POINT{0, 0}, box, piece);
        return device.BitBlt(GeoRectOf(piece), rop, source, &from);
    });
}

bool CDeviceClipper::StretchBlt(const PIXELBOX& box, uint32_t rop, COutputDevice* source,
                                const PIXELBOX& part)
{
    return Blit(box, [&](const PIXELBOX& piece) {
        return device.StretchBlt(piece, rop, source, FindPart(piece, box, part));
    });
}

bool CDeviceClipper::StretchRaster(const PIXELBOX& box, uint32_t rop, const CRaster& image,
                                   const PIXELBOX& part, const PIXELBOX& piece)
{
    return Blit(piece, [&](const PIXELBOX& visible) {
        return device.StretchRaster(box, rop, image, part, visible);
    });
}

bool CDeviceClipper::PatBlt(const PIXELBOX& box, uint32_t rop)
{
    return Blit(box, [&](const PIXELBOX& piece) { return device.PatBlt(piece, rop); });
}

void CDeviceClipper::SetPixel(POINT point, const COLORVALUE& color)
{
    Blit({point.x, point.y, point.x, point.y}, [&](const PIXELBOX&) {
        device.SetPixel(point, color);
        return true;
    });
}

// ---- pieces of fills and lines ----

void CDeviceClipper::OutPolyline(std::span<const POINT> points, bool closed)
{
    if (closed) {
        device.DrawPolyline(points, true);
    } else if (device.info.kind == DEVKIND_DISPLAY) {
        DrawLengthened(points);
    } else if (points.size() == 2 && points[0] == points[1]) {
        device.SetPixel(points[0], device.GetLineColor()); // a line without length would be lost
    } else {
        device.DrawPolyline(points, false);
    }
}

bool CDeviceClipper::KnowsDashes(const CLineStyle& line) const
{
    return device.CanDrawNatively(device.fill, &line, false) & NATIVE_LINE;
}

// Displays leave out the last pixel of a line, so that this one goes on for one pixel more.
void CDeviceClipper::DrawLengthened(std::span<const POINT> points)
{
    lengthened.assign(points.begin(), points.end());
    POINT& last = lengthened.back();
    const POINT before = lengthened[lengthened.size() - 2];
    const bool isPoint = last == before;
    last.x += isPoint ? 1 : (last.x > before.x) - (last.x < before.x);
    last.y += (last.y > before.y) - (last.y < before.y);
    device.DrawPolyline(lengthened, false);
}

// Figures without a line end before their right and bottom.
void CDeviceClipper::OutFillRect(const PIXELBOX& piece)
{
    rectangle.shapes[0].box = GeoRectOf(piece);
    device.DrawShapes(rectangle);
}

void CDeviceClipper::SetOutFill(CFillStyle* fill)
{
    device.fill = fill;
}

void CDeviceClipper::SetOutLine(CLineStyle* line)
{
    device.line = line;
}

PIXELBOX CDeviceClipper::GetDeviceBox() const
{
    return device.GetClipBox();
}

void CDeviceClipper::CountWork(size_t columns)
{
    constexpr size_t kColumnsPerRow = 16; // that take as long as the row itself
    device.rowsToClip -= int64_t(1 + columns / kColumnsPerRow);
}
