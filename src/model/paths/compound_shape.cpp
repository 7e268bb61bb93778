// Compound paths. A record holds a flag byte and the members as a list of symbols; a chunk the same
// list, and before it tag 115 for an open path.
#include "model/paths/compound_shape.h"

#include "engine/value_guard.h"
#include "engine/window_render_context.h"
#include "geometry/transforms/transform_stack.h"
#include "model/records/chunk_items.h"
#include "model/records/symbol_chunk.h"
#include "model/shapes/shape_storage.h"
#include "model/symbols/silent_drawing.h"

namespace
{

// Treats a list of shape symbols as one path. Questions such as the node count are answered by
// asking the members in turn, while moving and transforming change only the transforms of the
// members. Drawing and conversion to polygons share DrawMembers, which must run between BeginPath
// and EndPath so that all the members end up in one path. The closed flag decides about filling
// and line ends, and both file forms store it ahead of the members.
constexpr uint32_t kClosedTag = 115, kClosedSize = 2;

constexpr uint32_t PathMode(bool closed)
{
    return PATH_OWN_FIGURES | (closed ? PATH_FILLED : 0u);
}

} // namespace

uint32_t CCompoundShape::GetNodeCount() const
{
    uint32_t count = 0;
    for (const CSymbol& member : members) {
        // Members without a shape count nothing; two with 4 and 3 nodes give 7.
        if (const CShape* const shape = member.GetShape()) count += shape->GetNodeCount();
    }
    return count;
}

bool CCompoundShape::HasCurves() const
{
    for (const CSymbol& member : members) {
        const CShape* const shape = member.GetShape();
        if (shape && shape->HasCurves()) return true;
    }
    return false;
}

void CCompoundShape::Offset(POINT delta)
{
    for (auto* node = members.GetHead(); node; node = node->next) {
        // CloneShape shares the members, so each is made unique before it changes; otherwise a
        // clone would move along.
        CSymbol* const member = members.MakeUnique(node);
        if (!member) continue;
        XFORMENTRY moved = member->GetTransform(); // its envelopes come after the move
        moved.tx += delta.x;
        moved.ty += delta.y;
        member->SetTransform(moved);
    }
}

void CCompoundShape::Transform(const AFFINEMATRIX& matrix)
{
    for (auto* node = members.GetHead(); node; node = node->next) {
        CSymbol* member = members.MakeUnique(node);
        if (member) member->SetTransform(XformEntryCompose(member->GetTransform(), matrix));
    }
}

// The host isn't asked in between: half a path is none.
bool CCompoundShape::DrawMembers(CRenderContext& context) const
{
    // Cleared only while the members draw; the guard restores the callback on the early return
    // too.
    const ValueGuard whole(context.abortCallback, decltype(context.abortCallback){});
    const SilentDrawing silent;
    for (CSymbol& member : members) {
        if (!member.Draw(context, DRAW_PATH_MEMBER)) return false;
    }
    return true;
}

bool CCompoundShape::Render(CRenderContext& context, uint32_t)
{
    // Line ends are added for an open path only; flags that are set already stay.
    const ValueGuard<uint32_t> ends(context.outputFlags,
                                    context.outputFlags | (closed ? 0u : OUTPUT_LINE_ENDS));
    if (context.BeginPath(PathMode(closed), false) == 0) return false;
    DrawMembers(context);
    return context.EndPath(false);
}

bool CCompoundShape::AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t tolerance) const
{
    CWindowRenderContext context(GetDesktopWindow());
    if (context.BeginPath(PathMode(closed), false) == 0) return false;
    const bool isAppended =
        DrawMembers(context) && context.PathToPolygons(list, asBeziers, tolerance);
    // Reached whether or not the members could be drawn, so a path that was begun is always ended.
    context.EndPath(true);
    return isAppended;
}

// ---- file forms ----

bool CCompoundShape::ReadChunk(CChunkStream& stream)
{
    return SymReadObjectBlock(stream, *this, SYMCHUNK_SHAPE, CHUNKKIND_COMPOUND, [&](uint32_t tag) {
        if (tag == SYMCHUNK_LIST) return members.ReadChunk(stream);
        if (tag != kClosedTag) return ChunkSkipUnknown(stream, tag);
        return ChunkReadFixed(stream, kClosedSize, [&] {
            int16_t stored = 0;
            if (!stream.ReadValue(stored)) return false;
            // Without this tag, closed keeps the value the object was made with, which is true by
            // default.
            closed = stored != 0;
            return true;
        });
    });
}

bool CCompoundShape::WriteChunk(CChunkStream& stream)
{
    return SymWriteObjectBlock(stream, *this, SYMCHUNK_SHAPE, CHUNKKIND_COMPOUND, [&] {
        // A closed path skips the tag and goes straight to the members; an open one writes a
        // 16-bit 0 first.
        return (closed || ChunkWriteSized(stream, kClosedTag, kClosedSize,
                                          [&] { return stream.WriteValue(uint16_t{0}); })) &&
               members.WriteChunk(stream);
    });
}

bool CCompoundShape::ReadRecord(CDocStream& stream, uint32_t)
{
    uint8_t flag = 0;
    if (!stream.ReadValue(flag)) return false;
    // Only the lowest bit counts: 3 reads as closed, 2 as open.
    closed = flag & 1;
    return members.ReadRecord(stream);
}

bool CCompoundShape::WriteRecord(CDocStream& stream)
{
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SHAPE, SHAPETYPE_COMPOUND, [&] {
        return stream.WriteValue(uint8_t(closed)) && members.WriteRecord(stream);
    });
}
