// What a device does that can only set pixels: shapes become outlines, outlines become rectangles,
// and rectangles pixels.
#include "engine/device/output_device.h"

#include "engine/recorded_path.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/line_style.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"

// Draws by default steps that end in SetPixel. DrawPath turns a path into shapes, DrawShapes
// passes their outlines to DrawPolyline, and closed ones are scanned into boxes for FillRect.
// These steps are virtual, so a device can replace one and keep the others. Fill, line and context
// are borrowed and have to be set before drawing; a copy starts without them.
COutputDevice::COutputDevice(const COutputDevice& other)
    : info(other.info), rop2(other.rop2), fillMode(other.fillMode), silhouette(other.silhouette)
{
}

COutputDevice* COutputDevice::Clone() const
{
    return new COutputDevice(*this);
}

const COLORVALUE& COutputDevice::GetFillColor() const
{
    return fill ? fill->GetColor1() : GreWhite;
}

const COLORVALUE& COutputDevice::GetLineColor() const
{
    return line ? line->GetColor1() : GreWhite;
}

bool COutputDevice::DrawShapes(const SHAPELIST& shapes)
{
    const auto drawOutline = [this](std::span<const POINT> outline) {
        return DrawPolyline(outline, true);
    };
    return ShapeListScanOutlines(shapes, drawOutline, fillMode == WINDING, true);
}

bool COutputDevice::DrawPolyline(std::span<const POINT> points, bool closed)
{
    const SHAPELIST shapes = ShapeListInitSingle(ShapeInitPoints(SHAPE_POLYLINE, points, closed));
    if (closed) {
        const auto fillRect = [this](const PIXELBOX& box) {
            FillRect(box);
            return true;
        };
        return ShapeListScanRects(shapes, fillRect, fillMode == WINDING, true);
    }
    // An open line has no inside to fill. Without a solid line style or a context there is nothing
    // to stroke, which counts as success.
    return !line || line->kind != LINE_SOLID || !context || line->StrokeShapes(*context, shapes);
}

bool COutputDevice::AppendOutline(const SHAPEREC& shape, POINTBUF& outline) const
{
    const bool isCurve =
        shape.kind == SHAPE_BEZIER || (shape.kind == SHAPE_CURVE && shape.splineMode == 0);
    // The tolerance is in pixels, so it only suits devices whose coordinates are pixels.
    if (isCurve && KnowsPixels()) return ShapeAppendFlattened(shape, outline, kPixelTolerance);
    return ShapeAppendPolyline(shape, outline);
}

bool COutputDevice::DrawPath(GREPATH& path)
{
    SHAPELIST shapes;
    const bool hasLine = line && !line->IsNone();
    return PathToOutlines(path, shapes, *this, hasLine) && DrawShapes(shapes);
}

void COutputDevice::FillRect(const PIXELBOX& box)
{
    if (!fill) return;
    const COLORVALUE& color = fill->GetColor1();
    // The box includes its last row and column, which may be 2147483647; a 32-bit counter would
    // overflow in stepping past it.
    for (int64_t y = box.top; y <= box.bottom; ++y) {
        for (int64_t x = box.left; x <= box.right; ++x)
            SetPixel({int32_t(x), int32_t(y)}, color);
    }
}
