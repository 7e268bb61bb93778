// One colour inside: span by span on devices that don't fill shapes themselves.
#include "engine/styles/solid_fill.h"

#include "engine/device/output_device.h"
#include "engine/render_context.h"
#include "geometry/shapes/shape_list.h"
#include "storage/stream/chunk_stream.h"

// The device paints with its current fill, which the drawing core has set to this one. Half-open,
// as devices fill polygons without an outline themselves.
bool CSolidFill::FillShapes(CRenderContext& context, const SHAPELIST&, const SHAPELIST& covered)
{
    COutputDevice* device = context.GetDevice();
    if (!device) return true;
    const auto fillRect = [device](const PIXELBOX& box) {
        device->FillRect(box);
        return true;
    };
    return ShapeListScanRects(covered, fillRect, rule == FILLRULE_WINDING, true);
}

std::unique_ptr<CFillStyle> CSolidFill::Clone() const
{
    return std::make_unique<CSolidFill>(*this);
}

bool CSolidFill::IsEqual(const CFillStyle& other) const
{
    return CFillStyle::IsEqual(other) &&
           ColorIsEqual(color, static_cast<const CSolidFill&>(other).color);
}

bool CSolidFill::SetColor1(const COLORVALUE& value)
{
    color = value;
    return true;
}

uint32_t CSolidFill::GetChunkSize() const
{
    return CFillStyle::GetChunkSize() + ColorGetStreamSize(color);
}

bool CSolidFill::ReadChunk(CChunkStream& stream)
{
    return CFillStyle::ReadChunk(stream) && ColorRead(color, stream);
}

bool CSolidFill::WriteChunk(CChunkStream& stream) const
{
    return CFillStyle::WriteChunk(stream) && ColorWrite(color, stream);
}

bool CSolidFill::ReadRecord(CDocStream& stream)
{
    return CFillStyle::ReadRecord(stream) && ColorReadRecord(color, stream);
}

bool CSolidFill::WriteRecordBody(CDocStream& stream) const
{
    return CFillStyle::WriteRecordBody(stream) && ColorWriteRecord(color, stream);
}
