// Bounds of what is drawn or recorded, without a device: page space takes the place of device space
// meanwhile, so that wide lines, effects and line ends are measured by the code that draws them.
// Where the bounds of pixels are asked for, device space stays: sharp corners of wide lines reach
// farther on some pixels than on others.
#include "engine/draw_record.h"
#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/transform_stack.h"

// Puts the context into page space for its own lifetime: world and device mapping cleared, both
// clips opened, OUTPUT_ON off. The destructor's body sets the matrices back first and the value
// guards are destroyed after it, so the saved clips and flags have the last word over whatever the
// setters changed.
class CRenderContext::PageSpaceGuard
{
public:
    explicit PageSpaceGuard(CRenderContext& context)
        : context(context), world(context.GetWorld()), deviceMapping(context.GetDeviceMapping()),
          isDeviceClipPrimary(context.isDeviceClipPrimary),
          deviceClip(context.deviceClip, kEveryPixel),
          logicalClip(context.logicalClip, kInfiniteRect),
          flags(context.outputFlags, context.outputFlags & ~OUTPUT_ON)
    {
        // By now the initializers have opened the clips and cleared OUTPUT_ON, for pixel bounds
        // too. The destructor then merely sets matrices that are already in force.
        if (context.outputFlags & OUTPUT_PIXEL_BOUNDS) return;
        context.SetWorld({});
        context.SetDeviceMapping({});
    }
    PageSpaceGuard(const PageSpaceGuard&) = delete;
    PageSpaceGuard& operator=(const PageSpaceGuard&) = delete;
    ~PageSpaceGuard()
    {
        context.SetWorld(world);
        context.SetDeviceMapping(deviceMapping);
    }

private:
    CRenderContext& context;
    const AFFINEMATRIX world, deviceMapping;
    const ValueGuard<bool> isDeviceClipPrimary;
    const ValueGuard<RECT> deviceClip, logicalClip;
    const ValueGuard<uint32_t> flags;
};

void CRenderContext::AddMeasured(RECT box)
{
    if (GeoRectIsEmpty(box)) return;
    // Pixel bounds arrive in device units and must go back to the page; otherwise the two spaces
    // coincide and the box is added as it is.
    if (outputFlags & OUTPUT_PIXEL_BOUNDS) XformInverseTransformRect(GetPageToDevice(), box);
    GeoUnionRect(bounds, box, bounds);
}

void CRenderContext::MeasureShapes(SHAPELIST& shapes, const OPENENDS& ends)
{
    const PageSpaceGuard inPageSpace(*this);
    ApplyEffect(shapes);
    DRAWREC record;
    PrepareDraw(record, &shapes);
    if (record.line->IsWide()) {
        // No box is added here for a wide line, as its stroking code reports what it covers. Other
        // lines count as having no width.
        record.StrokeShapes(*this);
    } else {
        RECT box = kEmptyRect;
        ShapeListGetBounds(shapes, box);
        AddMeasured(box);
    }
    DrawLineEnds(ends);
}

// Model units of the place where recording began.
void CRenderContext::AddPathBounds(const SHAPELIST& shapes)
{
    if (!IsInputInModelSpace() || path->asClip) return; // only fills ask for them
    RECT box = kEmptyRect;
    ShapeListGetBounds(shapes, box);
    if (GeoRectIsEmpty(box)) return;
    const std::vector<XFORMENTRY>& entries = GetStack().entries;
    AFFINEMATRIX toStart;
    // Runs from the top entry down to the depth at which recording began: with 4 entries and a
    // depth of 2, entries[3] and then entries[2] are applied, while 1 and 0 stay out.
    for (size_t i = entries.size(); i > pathStackDepth; --i)
        XformConcat(toStart, XformEntryGetMatrix(entries[i - 1]));
    XformTransformRect(toStart, box);
    GeoUnionRect(boundsStack.back(), box, boundsStack.back());
}

bool CRenderContext::MeasurePath(const GREPATH& finished, const OPENENDS& ends)
{
    // Nested measurements add to the bounds that the outermost one started empty.
    if (nesting == 1) bounds = kEmptyRect;
    const PageSpaceGuard inPageSpace(*this);
    SHAPELIST shapes;
    // Comes after the guard, so that the pen is judged in the space being measured. The copy is
    // owned out here because drawn points to it until the end.
    const std::unique_ptr<CLineStyle> fitted = line->FitToDevice(*this, nullptr);
    CLineStyle* drawn = fitted ? fitted.get() : line.Get();
    const bool onPixels = outputFlags & OUTPUT_PIXEL_BOUNDS;
    const bool isWhole = onPixels && device
                             ? ::PathToOutlines(finished, shapes, *device, !drawn->IsNone())
                             : PathToShapes(finished, shapes, !onPixels, onPixels, 1);
    bool isMeasured = true;
    if (drawn->IsWide()) {
        const StyleGuard current(line, drawn);
        const ValueGuard flags(outputFlags, outputFlags | OUTPUT_DEVICE_SPACE);
        isMeasured = static_cast<CStrokedLine*>(drawn)->StrokeShapes(
            *this, shapes, onPixels ? GreFindFineLines(*this, finished) : FINELINES());
    } else {
        // The incomplete shapes are dropped before the second try, so that nothing of them mixes
        // with the new ones.
        if (!isWhole) {
            shapes.shapes.clear();
            PathToShapes(finished, shapes, false, onPixels, 1);
        }
        RECT box = kEmptyRect;
        ShapeListGetBounds(shapes, box);
        AddMeasured(box);
    }
    // The line ends stand first in the expression, so that they are measured even when the stroke
    // failed.
    return DrawLineEnds(ends) && isMeasured;
}
