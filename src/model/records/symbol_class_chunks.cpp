// What each class of symbols adds to its block in the chunk form, in any order: styles, children or
// an outline, a clip rectangle.
#include "geometry/points/rectangles.h"
#include "model/chunks/styles_chunk.h"
#include "model/chunks/typed_value.h"
#include "model/records/symbol_chunk.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/opaque_symbols.h"
#include "model/symbols/shape_symbol.h"

namespace
{

// Saves and loads what groups, shapes and kept blocks add to a symbol's block. Each class hands
// SymReadSymbolBlock or SymWriteSymbolBlock a callback; the reading one gets a tag and must
// consume that item or skip it, so no order of items is assumed. The clipped classes take the
// rectangle themselves and leave the other tags to ReadItem. Writers leave out empty styles, empty
// clips and missing outlines, so on reading those members simply keep the values they had.
bool WriteStyles(CChunkStream& stream, const STYLESET& styles)
{
    return styles.IsEmpty() || SymWriteStylesChunk(stream, styles);
}

// An empty rectangle counts as written: the result is true although nothing goes to the stream.
bool WriteClip(CChunkStream& stream, const RECT& clip)
{
    return GeoRectIsEmpty(clip) || RecWriteTypedValue(stream, clip);
}

} // namespace

// ---- groups ----

bool CGroupSymbol::ReadItem(CChunkStream& stream, uint32_t tag)
{
    switch (tag) {
    case kStylesTag:
        return SymReadStylesChunk(stream, STYLE_ALL, styles);
    case SYMCHUNK_LIST:
        return children.ReadChunk(stream);
    default:
        // A tag of no use here still has to be passed over, or the next tag would be looked for
        // inside its data.
        return stream.SkipTag(tag);
    }
}

bool CGroupSymbol::ReadChunk(CChunkStream& stream)
{
    return SymReadSymbolBlock(stream, *this, CHUNKKIND_GROUP,
                              [&](uint32_t tag) { return ReadItem(stream, tag); });
}

bool CGroupSymbol::WriteChunk(CChunkStream& stream)
{
    return SymWriteSymbolBlock(stream, *this, CHUNKKIND_GROUP, [&] {
        return WriteStyles(stream, styles) && children.WriteChunk(stream);
    });
}

bool CClipGroupSymbol::ReadChunk(CChunkStream& stream)
{
    return SymReadSymbolBlock(stream, *this, CHUNKKIND_CLIP_GROUP, [&](uint32_t tag) {
        // The rectangle has to be caught before ReadItem, whose default case would skip it and
        // lose the clip.
        return tag == RECVALUE_RECT ? RecReadTypedValue(stream, clip) : ReadItem(stream, tag);
    });
}

bool CClipGroupSymbol::WriteChunk(CChunkStream& stream)
{
    return SymWriteSymbolBlock(stream, *this, CHUNKKIND_CLIP_GROUP, [&] {
        return WriteStyles(stream, styles) && children.WriteChunk(stream) &&
               WriteClip(stream, clip);
    });
}

// ---- shapes ----

bool CShapeSymbol::ReadItem(CChunkStream& stream, uint32_t tag)
{
    switch (tag) {
    case kStylesTag:
        return SymReadStylesChunk(stream, STYLE_ALL, styles);
    case SYMCHUNK_SHAPE:
        return SymReadShapeChunk(stream, shape); // directly: the bounds that were read stay valid
    default:
        return stream.SkipTag(tag);
    }
}

bool CShapeSymbol::ReadChunk(CChunkStream& stream)
{
    return SymReadSymbolBlock(stream, *this, CHUNKKIND_SHAPE,
                              [&](uint32_t tag) { return ReadItem(stream, tag); });
}

bool CShapeSymbol::WriteChunk(CChunkStream& stream)
{
    return SymWriteSymbolBlock(stream, *this, CHUNKKIND_SHAPE, [&] {
        // A null outline is no failure: the block is then written with the styles alone, or with
        // nothing from the class.
        return WriteStyles(stream, styles) && (!shape || shape->WriteChunk(stream));
    });
}

bool CClipShapeSymbol::ReadChunk(CChunkStream& stream)
{
    return SymReadSymbolBlock(stream, *this, CHUNKKIND_CLIP_SHAPE, [&](uint32_t tag) {
        return tag == RECVALUE_RECT ? RecReadTypedValue(stream, clip) : ReadItem(stream, tag);
    });
}

bool CClipShapeSymbol::WriteChunk(CChunkStream& stream)
{
    return SymWriteSymbolBlock(stream, *this, CHUNKKIND_CLIP_SHAPE, [&] {
        // The test for null comes inside its own brackets, so that a missing outline doesn't keep
        // the clip from being written.
        return WriteStyles(stream, styles) && (!shape || shape->WriteChunk(stream)) &&
               WriteClip(stream, clip);
    });
}

// ---- kept blocks: everything between their tags is in the list ----

bool CExtDataSymbol::ReadChunk(CChunkStream& stream)
{
    return data.ReadChunk(stream, this);
}

bool CExtDataSymbol::WriteChunk(CChunkStream& stream)
{
    // Kept data that isn't a symbol block is left out, and the result is still true, so the rest
    // of the list gets saved.
    return !data.IsBlock(SYMCHUNK_SYMBOL) || data.WriteChunk(stream, this);
}
