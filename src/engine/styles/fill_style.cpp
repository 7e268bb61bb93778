// What fills have in common: the swatch that shows one, and the fill rule in both stored forms.
#include "engine/styles/fill_style.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "geometry/transforms/affine_matrix.h"
#include "storage/stream/chunk_stream.h"

namespace
{

// Enlarges the context's world about the origin until the end of the scope, then sets the saved
// matrix again.
class ZoomedWorld
{
public:
    ZoomedWorld(CRenderContext& context, double zoom) : context(context), saved(context.GetWorld())
    {
        AFFINEMATRIX zoomed = saved;
        XformScaleAbout(zoomed, {0, 0}, zoom, zoom);
        context.SetWorldMatrix(zoomed);
    }
    ZoomedWorld(const ZoomedWorld&) = delete;
    ZoomedWorld& operator=(const ZoomedWorld&) = delete;
    ~ZoomedWorld() { context.SetWorldMatrix(saved); }

private:
    CRenderContext& context;
    const AFFINEMATRIX saved;
};

} // namespace

bool CFillStyle::IsEqual(const CFillStyle& other) const
{
    return kind == other.kind && rule == other.rule;
}

// The box is converted under the world in force at the call, and the caller gets it back in those
// model units. Both styles return to their former values at the end; a null line means a black
// hairline.
void CFillStyle::FillRect(CRenderContext& context, RECT& box, CLineStyle* line)
{
    const StyleGuard fillGuard(context.fill, this);
    const StyleGuard lineGuard(context.line, line ? line : GreBlackHairline);
    CoordMapDeviceToModelRect(context, box);
    context.DrawRect(box);
}

void CFillStyle::FillZoomedRect(CRenderContext& context, RECT& box, CLineStyle* line, double zoom)
{
    // Must be in force before the box is converted: at zoom 2 a box of 100 pixels gets half as
    // many model units and still covers 100 pixels, while the fill's own measures show doubled.
    const ZoomedWorld zoomed(context, zoom);
    // The qualified name bypasses virtual dispatch, so an override of FillRect can call this
    // method without calling itself again.
    CFillStyle::FillRect(context, box, line);
}

// Takes up after the kind code, which must have been read already. If the read fails, the old rule
// stays.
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

// Records hold the rule in one byte, chunks in two, so the two readers can't stand in for each
// other.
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
