// What fills have in common: the swatch that shows one, and the fill rule in both stored forms.
#include "engine/styles/fill_style.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "storage/stream/chunk_stream.h"

bool CFillStyle::IsEqual(const CFillStyle& other) const
{
    return kind == other.kind && rule == other.rule;
}

void CFillStyle::FillRect(CRenderContext& context, RECT& box, CLineStyle* line)
{
    const StyleGuard fillGuard(context.fill, this);
    const StyleGuard lineGuard(context.line, line ? line : GreBlackHairline);
    CoordMapDeviceToModelRect(context, box);
    context.DrawRect(box);
}

bool CFillStyle::ReadChunk(CChunkStream& stream)
{
    uint16_t stored;
    if (!stream.ReadValue(stored)) return false;
    rule = stored;
    return true;
}

bool CFillStyle::WriteChunk(CChunkStream& stream) const
{
    return CStyle::WriteChunk(stream) && stream.WriteValue(uint16_t(rule));
}

bool CFillStyle::ReadRecord(CDocStream& stream)
{
    uint8_t stored;
    if (!stream.ReadValue(stored)) return false;
    rule = stored;
    return true;
}

bool CFillStyle::WriteRecordBody(CDocStream& stream) const
{
    return stream.WriteValue(uint8_t(rule));
}
