// The fill around a gradient's definition.
#include "styles/gradients/gradient_fill.h"

#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "storage/stream/chunk_stream.h"
#include "styles/gradients/gradient_painter.h"

// Makes a gradient's definition usable as a fill: painting, comparing and storing are passed on to
// the functions for definitions. In both stored forms the part of the base class comes first, for
// reading as for writing, and a failure there leaves the definition untouched. Without OUTPUT_ON
// nothing is painted, which counts as success.
bool CGradientFill::FillShapes(CRenderContext& context, const SHAPELIST& shapes,
                               const SHAPELIST& covered)
{
    return !(context.outputFlags & OUTPUT_ON) ||
           GradientDefFillShapes(definition, context, shapes, covered);
}

std::unique_ptr<CFillStyle> CGradientFill::Clone() const
{
    return std::make_unique<CGradientFill>(*this);
}

bool CGradientFill::IsEqual(const CFillStyle& other) const
{
    // The cast holds only for another gradient fill, so the base class has to compare first.
    return CFillStyle::IsEqual(other) &&
           GradientDefIsEqual(definition, static_cast<const CGradientFill&>(other).definition);
}

bool CGradientFill::SetColor1(const COLORVALUE& value)
{
    // Only the end of the ramp changes; stops keep their own colours.
    definition.start = value;
    return true;
}

bool CGradientFill::SetColor2(const COLORVALUE& value)
{
    definition.end = value;
    return true;
}

uint32_t CGradientFill::GetChunkSize() const
{
    return CFillStyle::GetChunkSize() + GradientDefGetChunkSize(definition);
}

bool CGradientFill::ReadChunk(CChunkStream& stream)
{
    return CFillStyle::ReadChunk(stream) && GradientDefReadChunk(definition, stream);
}

bool CGradientFill::WriteChunk(CChunkStream& stream) const
{
    return CFillStyle::WriteChunk(stream) && GradientDefWriteChunk(definition, stream);
}

bool CGradientFill::ReadRecord(CDocStream& stream)
{
    return CFillStyle::ReadRecord(stream) && GradientDefReadRecord(definition, stream);
}

bool CGradientFill::WriteRecordBody(CDocStream& stream) const
{
    return CFillStyle::WriteRecordBody(stream) && GradientDefWriteRecord(definition, stream);
}

std::unique_ptr<CFillStyle> StyleReplaceConicalFill(const CFillStyle* fill)
{
    // The kind is checked before the cast. Null means that nothing needs replacing: no fill,
    // another kind, or a gradient that is not conical.
    if (!fill || fill->kind != FILL_GRADIENT) return nullptr;
    const bool isConical =
        static_cast<const CGradientFill*>(fill)->definition.type == GRADIENT_CONICAL;
    return isConical ? std::make_unique<CSolidFill>(fill->GetColor1(), fill->rule) : nullptr;
}
