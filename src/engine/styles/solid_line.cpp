// The thin line: a colour and a dash pattern.
#include "engine/styles/solid_line.h"

#include "engine/device/output_device.h"
#include "engine/render_context.h"
#include "engine/styles/strokes/dash_patterns.h"
#include "engine/styles/strokes/thin_line_painter.h"
#include "geometry/points/point_arrays.h"
#include "storage/stream/chunk_stream.h"

std::unique_ptr<CLineStyle> CSolidLine::Clone() const
{
    return std::make_unique<CSolidLine>(*this);
}

// The kinds are compared first because the cast is valid only for another CSolidLine. The recorded
// width doesn't count.
bool CSolidLine::IsEqual(const CLineStyle& other) const
{
    if (!CLineStyle::IsEqual(other)) return false;
    const auto& line = static_cast<const CSolidLine&>(other);
    return ColorIsEqual(color, line.color) && dashPattern == line.dashPattern;
}

bool CSolidLine::StrokeShapes(CRenderContext& context, const SHAPELIST& shapes)
{
    COutputDevice* device = context.GetDevice();
    // Without a device there is nothing to paint on, which is no failure.
    if (!device) return true;
    // One painter serves the whole list, and one buffer is emptied and reused for each outline.
    CThinLinePainter painter(*device, color, dashPattern);
    POINTBUF outline;
    for (const SHAPEREC& shape : shapes.shapes) {
        outline.points.clear();
        // A failed outline ends the loop, but Finish still runs for those already handed over, and
        // the result stays true.
        if (!device->AppendOutline(shape, outline)) break;
        if (shape.closed) GeoCloseOutline(outline.points);
        painter.Paint(outline.points);
    }
    painter.Finish();
    return true;
}

bool CSolidLine::SetColor1(const COLORVALUE& value)
{
    color = value;
    return true;
}

uint32_t CSolidLine::GetChunkSize() const
{
    // Has to match WriteChunk: what the base counts, then the colour, then 2 bytes for the dash
    // pattern.
    return CLineStyle::GetChunkSize() + ColorGetStreamSize(color) + sizeof(uint16_t);
}

// The pattern is assigned only once both reads succeed; the colour may have changed by then.
bool CSolidLine::ReadChunk(CChunkStream& stream)
{
    uint16_t pattern;
    if (!ColorRead(color, stream) || !stream.ReadValue(pattern)) return false;
    dashPattern = pattern;
    return true;
}

bool CSolidLine::WriteChunk(CChunkStream& stream) const
{
    return CLineStyle::WriteChunk(stream) && ColorWrite(color, stream) &&
           stream.WriteValue(uint16_t(dashPattern));
}

// Records have the reverse order of chunks, with the pattern first, in one byte, and then the
// colour. If the colour fails, the new pattern is already set.
bool CSolidLine::ReadRecord(CDocStream& stream)
{
    uint8_t pattern;
    if (!stream.ReadValue(pattern)) return false;
    dashPattern = pattern;
    return ColorReadRecord(color, stream);
}

bool CSolidLine::WriteRecordBody(CDocStream& stream) const
{
    // The pattern goes through DashGetStoredIndex on its way out, whereas ReadRecord takes the
    // stored byte as it is.
    return stream.WriteValue(DashGetStoredIndex(dashPattern)) && ColorWriteRecord(color, stream);
}
