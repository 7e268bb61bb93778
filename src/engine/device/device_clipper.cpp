// Pieces become the device's own primitives.
#include "engine/device/device_clipper.h"

#include "engine/device/output_device.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"

namespace
{

// The source pixel that a target pixel, counted from the target's edge, belongs to.
int32_t Scale(int64_t pixels, int64_t sourceExtent, int64_t targetExtent)
{
    return GeoTruncate(double(pixels) * double(sourceExtent) /
                       double(targetExtent == 0 ? 1 : targetExtent));
}

} // namespace

CDeviceClipper::CDeviceClipper(COutputDevice& device)
    : CPolyClipper(device.info), device(device),
      rect(ShapeListInitSingle(ShapeInitBox(SHAPE_RECT, {0, 0, 0, 0})))
{
}

int32_t CDeviceClipper::PopClipNode()
{
    if (outerNodes.empty()) return 0;
    const int32_t node = outerNodes.back();
    outerNodes.pop_back();
    return node;
}

// Only displays get lines that lead beyond their last pixel. Elsewhere a single one has no length,
// and devices would leave it out.
void CDeviceClipper::OutPolyline(std::span<const POINT> points, bool closed)
{
    if (!closed && points.size() == 2 && points[0] == points[1]) {
        device.SetPixel(points[0], device.GetLineColor());
    } else {
        device.DrawPolyline(points, closed);
    }
}

void CDeviceClipper::OutFillRect(const RECT& box)
{
    rect.shapes[0].box = box;
    device.DrawShapes(rect);
}

void CDeviceClipper::OutBlit(const RECT& box, POINT from, uint32_t rop)
{
    if (source.image) {
        device.DrawRaster(box, rop, *source.image, from);
    } else if (source.device) {
        device.BitBlt(box, rop, source.device, &from);
    } else if (source.color) {
        device.SetPixel({box.left, box.top}, *source.color);
    } else {
        device.PatBlt({box.left, box.top, box.right - 1, box.bottom - 1}, rop);
    }
}

void CDeviceClipper::OutStretchBlit(const RECT& box, uint32_t rop)
{
    const RECT &target = source.target, &part = source.part;
    const int64_t targetWidth = int64_t(target.right) - target.left;
    const int64_t targetHeight = int64_t(target.bottom) - target.top;
    const int64_t partWidth = int64_t(part.right) - part.left;
    const int64_t partHeight = int64_t(part.bottom) - part.top;
    const auto getColumn = [&](int64_t from, int64_t pixels) {
        return GeoSaturate(from + Scale(pixels, partWidth, targetWidth));
    };
    const auto getRow = [&](int64_t from, int64_t pixels) {
        return GeoSaturate(from + Scale(pixels, partHeight, targetHeight));
    };
    RECT seen;
    seen.left = getColumn(part.left, int64_t(box.left) - target.left);
    seen.top = getRow(part.top, int64_t(box.top) - target.top);
    seen.right = getColumn(seen.left, box.right - box.left);
    seen.bottom = getRow(seen.top, box.bottom - box.top);
    const RECT inside{box.left, box.top, box.right - 1, box.bottom - 1};
    if (source.image) {
        device.StretchRaster(inside, rop, *source.image, seen);
    } else {
        device.StretchBlt(inside, rop, source.device, seen);
    }
}

void CDeviceClipper::SetOutFill(CFillStyle* fill)
{
    device.fill = fill;
}

void CDeviceClipper::SetOutLine(CLineStyle* line)
{
    device.line = line;
}
