// Embedded objects. In chunk files the content interrupts the symbol's tags: it stands in a chunk
// 'drbb' of its own, and the tags go on in a chunk 'drad' behind it. In records it follows a byte
// of flags.
#include "model/symbols/embedded_symbol.h"

#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/contents/data_block.h"
#include "model/records/chunk_items.h"
#include "model/records/known_object.h"
#include "model/records/object_record.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "storage/services/hook_registry.h"

namespace
{

enum CONTENTTAG : uint32_t { TAG_CONTENT = 0x20000052, TAG_TAGGED_CONTENT = 0x28000052 };
enum CONTENTFLAG : uint8_t { CONTENT_IS_TAGGED = 1, CONTENT_IS_MISSING = 2 };
constexpr FOURCC kContentChunk = MakeFourCC('d', 'r', 'b', 'b');
constexpr FOURCC kGoesOnChunk = MakeFourCC('d', 'r', 'a', 'd');

// What a registered creator makes, or null when there is none or it makes something else.
CObjectContentRef CreateContent(CDocStream& stream, HOOKCODE code)
{
    const auto create = HookLookupCreator<ObjectCreator>(code);
    if (!create) return {};
    return RefAs<CObjectContent>(create(stream));
}

// The chunk of the content has been entered and the code of its creator read. Null: it is lost.
CObjectContentRef ReadNewContent(CChunkStream& stream, HOOKCODE code, uint32_t tag, int32_t id)
{
    uint32_t offset = 0, size = 0;
    stream.GetChunkExtent(offset, size);
    const uint32_t operation = code & 0xFFFF;
    const bool isRead = operation == HOOKOP_READ_CHUNK; // by its creator
    CObjectContentRef read;
    if (isRead || operation == HOOKOP_CREATE_CHUNK) read = CreateContent(stream, code);
    if (read && isRead) return read;

    if (!read && tag == TAG_TAGGED_CONTENT) read = MakeRef<CTaggedDataBlock>(code);
    if (!read) {
        const auto raw = MakeRef<CDataBlock>(code);
        read = raw;
        raw->SetExtent(offset, size);
        // Its bytes may carry an old id, which another object has by now.
        if (id > 0 && !stream.GetObject(-id)) stream.AddObject(id, raw.Get());
    }
    const OpenObject level(stream, read.Get());
    if (!level.IsTooDeep() && read->ReadChunk(stream)) return read;
    stream.RemoveObject(read.Get());
    return {};
}

} // namespace

void CEmbeddedSymbol::SetContent(CObjectContent* other)
{
    content.Assign(other);
    Changed();
}

void CEmbeddedSymbol::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    out = kEmptyRect;
    if (content) content->GetBounds(context, out, mode, drawMask);
}

bool CEmbeddedSymbol::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    if (!content) return true;
    if (drawMask & DRAW_OUTLINE_ONLY) {
        RECT box;
        {
            const ExchangedStack untransformed(context);
            content->GetBounds(context, box, BOUNDS_GEOMETRY, drawMask);
        }
        if (GeoRectIsEmpty(box)) { // only the file told where on the page it is
            box = GetGeometryBounds();
            XformInverseTransformRect(GetMatrix(), box);
        }
        context.DrawRect(box);
    } else {
        content->Draw(context, drawMask);
    }
    return true;
}

// ---- chunk form ----

// Behind its tag. What can't be read leaves the symbol without a content, and the tags go on.
bool CEmbeddedSymbol::ReadContentChunk(CChunkStream& stream, uint32_t tag)
{
    bool isList = false;
    FOURCC chunk = 0;
    HOOKCODE code = 0;
    int32_t id = 0;
    if (!stream.Ascend(-1) || stream.Descend(isList, chunk) != CHUNK_ENTERED || isList ||
        chunk != kContentChunk || !stream.ReadValue(code) || !ChunkPeek(stream, id)) {
        return true;
    }
    CObjectContentRef read;
    if (id < 0) {
        if (!SymFindKnown(stream, id, false, read)) return false;
    } else {
        read = ReadNewContent(stream, code, tag, id);
        if (!read) stream.SetStatus(DOCSTATUS_EMBED_WARNING);
    }
    if (read) content = std::move(read); // directly: the bounds that were read stay valid
    isList = false;
    if (stream.Ascend(-1)) stream.Descend(isList, chunk);
    return true;
}

bool CEmbeddedSymbol::WriteContentChunk(CChunkStream& stream)
{
    const auto enter = [&](FOURCC chunk) {
        bool isList = false;
        return stream.Descend(isList, chunk) == CHUNK_ENTERED;
    };
    return stream.WriteValue(uint32_t(content->IsTagged() ? TAG_TAGGED_CONTENT : TAG_CONTENT)) &&
           stream.Ascend(-1) && enter(kContentChunk) && content->WriteChunk(stream) &&
           stream.Ascend(-1) && enter(kGoesOnChunk);
}

bool CEmbeddedSymbol::ReadChunk(CChunkStream& stream)
{
    return SymReadSymbolBlock(stream, *this, CHUNKKIND_EMBEDDED, [&](uint32_t tag) {
        return tag == TAG_CONTENT || tag == TAG_TAGGED_CONTENT ? ReadContentChunk(stream, tag)
                                                               : ChunkSkipUnknown(stream, tag);
    });
}

bool CEmbeddedSymbol::WriteChunk(CChunkStream& stream)
{
    return SymWriteSymbolBlock(stream, *this, CHUNKKIND_EMBEDDED,
                               [&] { return !content || WriteContentChunk(stream); });
}

// ---- record form ----

bool CEmbeddedSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    uint8_t flags = 0, kind = 0;
    int32_t id = 0;
    if (!CSymbol::ReadRecord(stream, remaining) || !stream.ReadValue(flags)) return false;
    if (flags & CONTENT_IS_MISSING) return true;
    if (!stream.ReadValue(kind) || !stream.ReadValue(id)) return false;
    if (id < 0) return SymFindKnown(stream, id, false, content);

    const HOOKCODE code = MakeHookCode(kind, HOOKOP_CREATE_PICTURE);
    CObjectContentRef read = CreateContent(stream, code);
    if (!read && flags & CONTENT_IS_TAGGED) read = MakeRef<CTaggedDataBlock>(code);
    if (!read) read = MakeRef<CDataBlock>(code);
    const OpenObject level(stream, read.Get());
    if (level.IsTooDeep() || !read->ReadRecord(stream)) return false;
    if (id > 0) stream.AddObject(id, read.Get());
    content = std::move(read);
    return true;
}

bool CEmbeddedSymbol::WriteRecord(CDocStream& stream)
{
    const uint8_t flags = !content              ? CONTENT_IS_MISSING
                          : content->IsTagged() ? CONTENT_IS_TAGGED
                                                : 0;
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SYMBOL, RECORDCLASS_EMBEDDED, [&] {
        return CSymbol::WriteRecord(stream) && stream.WriteValue(flags) &&
               (!content || content->WriteRecord(stream));
    });
}
