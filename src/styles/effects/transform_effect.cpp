// Transform effects: u8 anchor (u16 in chunks), matrix, fill, line.
#include "styles/effects/transform_effect.h"

#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/style_factory.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "geometry/transforms/transform_stack.h"
#include "geometry/transforms/value_records.h"
#include "storage/stream/chunk_stream.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

namespace
{

// On screens, a shadow that is its shape moved lies whole pixels beside it, or equal ones would be
// of unequal width. It vanishes only where nobody would see it.
AFFINEMATRIX FitToPixels(const AFFINEMATRIX& matrix, const LINEARMATRIX& view,
                         const COutputDevice* device)
{
    constexpr double kLeast = 1.0 / 8; // pixels
    // Only pure moves are fitted. Slanted or scaled shadows, other devices and a missing device
    // get their matrix back unchanged.
    if (!device || device->info.kind != DEVKIND_DISPLAY || !XformLinearIsIdentity(matrix))
        return matrix;
    DPOINT way{matrix.tx, matrix.ty};
    XformTransformDVectors(view, {&way, 1});
    const double longest = std::max(std::abs(way.x), std::abs(way.y));
    // Such a small move stays as it is, neither enlarged nor rounded away.
    if (longest < kLeast) return matrix;
    // Moves from 1/8 up to half a pixel are enlarged until the longer part is one pixel, as
    // rounding would make them 0: (0.4, 0.1) becomes (1, 0.25) and then (1, 0). From half a pixel
    // on, rounding alone leaves at least one.
    const double scale = longest < 0.5 ? 1 / longest : 1;
    way = {std::round(way.x * scale), std::round(way.y * scale)};
    // Back from pixels to the units in which the matrix came.
    XformInverseTransformDVectors(view, {&way, 1});
    return {1, 0, 0, 1, way.x, way.y};
}

// Envelopes end where their shapes do, and press together what lies beyond. So a shadow that is
// only moved is bent in the place of its shape, and for others the envelopes go on.
XFORMSTACK MoveBehindEnvelopes(const CRenderContext& context, DPOINT way)
{
    XFORMSTACK stack = context.GetStack();
    // The way is carried from the model out to the page, last entry first. It is a distance
    // without a place, so each entry's trend stands in for its bending.
    for (auto entry = stack.entries.rbegin(); entry != stack.entries.rend(); ++entry)
        XformTransformDVectors(XformEntryGetTrend(*entry), {&way, 1});
    const AFFINEMATRIX move(1, 0, 0, 1, way.x, way.y);
    // At the front the move acts after all other entries, on shapes already bent. It is in page
    // units there, hence the matrix from page to device.
    stack.entries.insert(stack.entries.begin(),
                         FitToPixels(move, context.GetPageToDevice(), context.GetDevice()));
    return stack;
}
// The box starts as the shadow's bounds in model coordinates and is carried outward, so each entry
// grows its meshes by what the entries before it have made of the box. Only a copy of the stack
// changes.
XFORMSTACK MakeRoomInEnvelopes(const CRenderContext& context, RECT box)
{
    XFORMSTACK stack = context.GetStack();
    for (auto entry = stack.entries.rbegin(); entry != stack.entries.rend(); ++entry) {
        XformTransformRect(*entry, box);
        // The meshes grow between the two halves of the entry, where the box is in their own
        // coordinates.
        box = MeshListGrow(entry->meshes, box);
        XformTransformRect(XformEntryGetAfter(*entry), box);
    }
    return stack;
}

} // namespace

// Fill and line are cloned, so neither effect can change the other's. A missing one stays missing.
CTransformEffect::CTransformEffect(const CTransformEffect& other)
    : CEffectStyle(other), anchor(other.anchor), matrix(other.matrix),
      fill(other.fill ? other.fill->Clone() : nullptr),
      line(other.line ? other.line->Clone() : nullptr)
{
}

CFillStyle& CTransformEffect::GetFill() const
{
    // The fallback is the shared black fill itself, not a copy, so a change through this reference
    // would reach its other users.
    return fill ? *fill : *GreBlackFill;
}

CLineStyle& CTransformEffect::GetLine() const
{
    return line ? *line : *GreNoLine;
}

bool CTransformEffect::DrawEffect(CRenderContext& context, SHAPELIST& shapes)
{
    const StyleGuard filled(context.fill, &GetFill());
    const StyleGuard stroked(context.line, &GetLine());
    if (context.HasMeshes() && XformLinearIsIdentity(matrix)) {
        const ExchangedStack stack(context, MoveBehindEnvelopes(context, {matrix.tx, matrix.ty}));
        return context.DrawShapes(shapes);
    }
    RECT bounds = kEmptyRect;
    ShapeListGetBounds(shapes, bounds);
    const POINT fixed = GeoRectAnchorPoint(bounds, anchor);
    // The anchor point goes to the origin, the matrix is applied, and the point goes back, so only
    // the matrix's own shift moves it. With the anchor at y = 50 and heights halved, ty is -25 +
    // 50 = 25, and 50 lands on 25 + 25 = 50 again.
    AFFINEMATRIX moved(1, 0, 0, 1, -double(fixed.x), -double(fixed.y));
    XformConcat(moved, FitToPixels(matrix, context.GetModelToDevice(), context.GetDevice()));
    moved.tx += fixed.x;
    moved.ty += fixed.y;
    // Declared out here because the exchanged stack has to last until the shapes are drawn, though
    // only envelopes need one.
    std::optional<ExchangedStack> stack;
    if (context.HasMeshes()) {
        // From here the bounds are those of the shadow, which is what the envelopes must have room
        // for.
        XformTransformRect(moved, bounds);
        stack.emplace(context, MakeRoomInEnvelopes(context, bounds));
    }
    // Arrowheads look at this flag: without meshes they are then slanted with the shape instead of
    // keeping their form.
    const uint32_t slanted = XformLinearIsIdentity(matrix) ? 0 : uint32_t{OUTPUT_SLANTED_SHADOW};
    const ValueGuard flags(context.outputFlags, context.outputFlags | slanted);
    // The level comes after the exchange, so it lies on the enlarged stack and is gone before the
    // old one returns.
    const TransformLevel level(context, moved);
    return context.DrawShapes(shapes);
}

std::unique_ptr<CEffectStyle> CTransformEffect::Clone() const
{
    return std::make_unique<CTransformEffect>(*this);
}

// An effect without a fill and a line of its own equals none, not even itself.
bool CTransformEffect::IsEqual(const CEffectStyle& other) const
{
    if (!CEffectStyle::IsEqual(other) || !fill || !line) return false;
    const auto& effect = static_cast<const CTransformEffect&>(other);
    // Matrices are compared byte by byte, so 0.0 and -0.0 count as different.
    return anchor == effect.anchor && std::memcmp(&matrix, &effect.matrix, sizeof matrix) == 0 &&
           fill->IsEqual(effect.GetFill()) && line->IsEqual(effect.GetLine());
}

uint32_t CTransformEffect::GetDrawWeight() const
{
    constexpr uint32_t again = 10; // the shape is drawn once more
    return again + (fill ? fill->GetDrawWeight() : 0) + (line ? line->GetDrawWeight() : 0);
}

// ---- file forms ----

uint32_t CTransformEffect::GetChunkSize() const
{
    // This must add up to what WriteChunk writes. Both go through GetFill and GetLine, so a
    // missing style is counted and stored as its default.
    return CEffectStyle::GetChunkSize() + sizeof(uint16_t) + XformStreamSize(matrix) +
           GetFill().GetChunkSize() + GetLine().GetChunkSize();
}

bool CTransformEffect::ReadChunk(CChunkStream& stream)
{
    uint16_t stored = 0;
    if (!stream.ReadValue(stored)) return false;
    anchor = stored;
    // A failure here leaves the effect partly read, with the new anchor already in place.
    return XformRead(matrix, stream) && StyleReadFillChunk(stream, fill) &&
           StyleReadLineChunk(stream, line);
}

bool CTransformEffect::WriteChunk(CChunkStream& stream) const
{
    return CEffectStyle::WriteChunk(stream) && stream.WriteValue(uint16_t(anchor)) &&
           XformWrite(matrix, stream) && GetFill().WriteChunk(stream) &&
           GetLine().WriteChunk(stream);
}

bool CTransformEffect::ReadRecord(CDocStream& stream)
{
    uint8_t stored = 0;
    if (!stream.ReadValue(stored)) return false;
    anchor = stored;
    return XformReadRecord(matrix, stream) && StyleReadFillRecord(stream, fill) &&
           StyleReadLineRecord(stream, line);
}

bool CTransformEffect::WriteRecordBody(CDocStream& stream) const
{
    // The order is that of ReadRecord, and of StylePassEffect, which reads the same fields without
    // this class.
    return stream.WriteValue(uint8_t(anchor)) && XformWriteRecord(matrix, stream) &&
           GetFill().WriteRecord(stream) && GetLine().WriteRecord(stream);
}
