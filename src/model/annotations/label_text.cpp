// Labels in both file forms.
//
//   record  of a dimension: the style, var-uint length and bytes of prefix and suffix; then a text
//           symbol
//   chunk   0x800000B4, the style, u32 length and bytes of both, 0x800000B5; then a text symbol
#include "model/annotations/label_text.h"

#include "model/records/chunk_items.h"
#include "model/records/object_record.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"

namespace
{

constexpr uint32_t kMeasureTag = 0x800000B4;

// The text is replaced once all its bytes are there; if the read fails, it keeps what it held.
// Chunk streams come through here as well, since the two forms differ just in how they store the
// length.
bool ReadString(CDocStream& stream, uint32_t length, std::string& text)
{
    std::vector<uint8_t> bytes;
    if (!stream.ReadBytes(length, bytes)) return false;
    text.assign(bytes.begin(), bytes.end());
    return true;
}

bool ReadStringRecord(CDocStream& stream, std::string& text)
{
    uint32_t length = 0;
    return stream.ReadVarUInt(length) && ReadString(stream, length, text);
}

bool WriteStringRecord(CDocStream& stream, const std::string& text)
{
    // An empty text is a length of 0 with no bytes behind it.
    const auto length = uint32_t(text.size());
    return stream.WriteVarUInt(length) && stream.Write(text.data(), length);
}

bool ReadStringChunk(CChunkStream& stream, std::string& text)
{
    uint32_t length = 0;
    return stream.ReadValue(length) && ReadString(stream, length, text);
}

bool WriteStringChunk(CChunkStream& stream, const std::string& text)
{
    const auto length = uint32_t(text.size());
    return stream.WriteValue(length) && stream.Write(text.data(), length);
}

} // namespace

bool CLabelText::ReadChunk(CChunkStream& stream)
{
    uint32_t tag = 0;
    int32_t id = 0;
    // The id is looked at but left in the stream, because CTextSymbol::ReadChunk is to find it
    // there.
    if (!stream.ReadValue(tag) || tag != SYMCHUNK_SYMBOL || !ChunkPeek(stream, id)) return false;
    // A negative id stands for a symbol that isn't stored here. It is kept in referenceId, and the
    // rest of the block is skipped.
    if (id < 0) {
        referenceId = id;
        return stream.SkipTag(SYMCHUNK_SYMBOL);
    }
    // Has to live until the text is read, as it stands for the level of nesting that this object
    // opens.
    const OpenObject level(stream, this);
    return !level.IsTooDeep() && CTextSymbol::ReadChunk(stream);
}

bool CLabelText::ReadRecord(CDocStream& stream, uint32_t)
{
    return stream.ReadFramed(RECORDFRAME_SYMBOL, [&] {
        int32_t id = 0;
        uint8_t classByte = 0;
        if (!stream.ReadValue(id)) return false;
        // A reference has nothing more to read: neither class byte nor text follow.
        if (id < 0) {
            referenceId = id;
            return true;
        }
        const OpenObject level(stream, this);
        // Added under its id before the contents are read, so that whatever refers to it from
        // within can find it. An id of 0 isn't added.
        if (id > 0) stream.AddObject(id, this);
        // The depth is checked before anything further is read, and a class other than text fails.
        return !level.IsTooDeep() && stream.ReadValue(classByte) && classByte == RECORDCLASS_TEXT &&
               CTextSymbol::ReadRecord(stream, 0);
    });
}

void CDimensionText::SetValue(int32_t length)
{
    // Without a text object there is nothing to take the format from, and the value is dropped.
    if (!GetTextObject()) return;
    // A duplicate is changed and put in its place, so whoever else holds the old object keeps its
    // text. The text is built anew from prefix, measure and suffix, which replaces all that it
    // said before.
    const CTextObjectRef changed = GetTextObject()->Duplicate();
    changed->SetText(prefix + DimFormatMeasure(style, length, true) + suffix);
    SetTextObject(changed.Get());
}

bool CDimensionText::ReadChunk(CChunkStream& stream)
{
    uint32_t begin = 0, end = 0;
    // The marks are checked by hand, as the values between them have no tags and must come in just
    // this order. The text symbol follows behind the end mark, not inside the group.
    return stream.ReadValue(begin) && begin == kMeasureTag && DimStyleReadChunk(style, stream) &&
           ReadStringChunk(stream, prefix) && ReadStringChunk(stream, suffix) &&
           stream.ReadValue(end) && end == (kMeasureTag | TAG_MARKER_END) &&
           CLabelText::ReadChunk(stream);
}

bool CDimensionText::WriteChunk(CChunkStream& stream)
{
    // The group closes before the text symbol is written, just as ReadChunk expects it.
    return ChunkWriteGroup(stream, kMeasureTag,
                           [&] {
                               return DimStyleWriteChunk(style, stream) &&
                                      WriteStringChunk(stream, prefix) &&
                                      WriteStringChunk(stream, suffix);
                           }) &&
           CLabelText::WriteChunk(stream);
}

bool CDimensionText::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    // Style and strings stand before the frame of the text symbol, so CLabelText can read that as
    // if it were alone.
    return DimStyleReadRecord(style, stream) && ReadStringRecord(stream, prefix) &&
           ReadStringRecord(stream, suffix) && CLabelText::ReadRecord(stream, remaining);
}

bool CDimensionText::WriteRecord(CDocStream& stream)
{
    // The same order as in ReadRecord; the strings carry their lengths, but nothing tells prefix
    // from suffix except their place.
    return DimStyleWriteRecord(style, stream) && WriteStringRecord(stream, prefix) &&
           WriteStringRecord(stream, suffix) && CLabelText::WriteRecord(stream);
}
