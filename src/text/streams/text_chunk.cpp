// Texts in the chunk form: 0xC0000080, i32 id, and for an id of 0 or above the items.
//
//   128         characters and a closing 0
//   136         anchor point
//   137         u16 alignment, u16 fit mode
//   140         i16 anchor mode
//   0x800000C0  styles; a block with nothing but a fill holds the one behind the text
#include "model/records/chunk_items.h"
#include "model/records/styles_chunk.h"
#include "text/object/drawing_text.h"

#include <algorithm>

namespace
{

constexpr uint32_t kTextTag = 0xC0000080;
enum ITEM : uint32_t {
    ITEM_CHARACTERS = 128,
    ITEM_ANCHOR = 136,
    ITEM_PLACE = 137,
    ITEM_ANCHOR_MODE = 140
};

bool ReadCharacters(CChunkStream& stream, std::string& text)
{
    return ChunkReadSized(stream, [&](uint32_t length) {
        std::vector<uint8_t> bytes;
        if (!stream.ReadBytes(length, bytes)) return false;
        text.assign(bytes.begin(), std::ranges::find(bytes, 0));
        return true;
    });
}

} // namespace

bool CDrawingText::ReadChunk(CChunkStream& stream)
{
    int32_t id = 0;
    if (!stream.ReadValue(id)) return false;
    if (id > 0) stream.AddObject(id, this);

    const auto readPlace = [&] {
        uint16_t values[2];
        if (!stream.ReadValue(values)) return false;
        alignment = values[0];
        fitMode = values[1];
        return true;
    };
    const auto readAnchorMode = [&] {
        int16_t mode = 0;
        if (!stream.ReadValue(mode)) return false;
        anchorMode = mode;
        return true;
    };
    return ChunkReadGroup(stream, kTextTag, [&](uint32_t tag) {
        switch (tag) {
        case ITEM_CHARACTERS:
            return ReadCharacters(stream, text);
        case ITEM_ANCHOR:
            return ChunkReadFixed(stream, sizeof anchor, [&] { return stream.ReadValue(anchor); });
        case ITEM_PLACE:
            return ChunkReadFixed(stream, 2 * sizeof(uint16_t), readPlace);
        case ITEM_ANCHOR_MODE:
            return ChunkReadFixed(stream, sizeof(int16_t), readAnchorMode);
        case kStylesTag: {
            STYLESET read;
            if (!SymReadStylesChunk(stream, STYLE_ALL & ~STYLE_LINE_END, read)) return false;
            const bool isBackground = read.fill && !read.line && !read.effect && !read.font;
            (isBackground ? background : styles) = std::move(read);
            return true;
        }
        default:
            return stream.SkipTag(tag);
        }
    });
}

bool CDrawingText::WriteChunk(CChunkStream& stream)
{
    const int32_t id = stream.GetIdToWrite(this);
    const auto writePlace = [&] {
        return stream.WriteValue(uint16_t(alignment)) && stream.WriteValue(uint16_t(fitMode));
    };
    return stream.WriteValue(kTextTag) && stream.WriteValue(id) &&
           (id < 0 ||
            (ChunkWriteSized(
                 stream, ITEM_CHARACTERS, uint32_t(text.size()) + 1,
                 [&] { return stream.Write(text.c_str(), uint32_t(text.size()) + 1); }) &&
             ChunkWriteSized(stream, ITEM_ANCHOR, sizeof anchor,
                             [&] { return stream.WriteValue(anchor); }) &&
             ChunkWriteSized(stream, ITEM_PLACE, 2 * sizeof(uint16_t), writePlace) &&
             ChunkWriteSized(stream, ITEM_ANCHOR_MODE, sizeof(int16_t),
                             [&] { return stream.WriteValue(int16_t(anchorMode)); }) &&
             SymWriteStylesChunk(stream, styles) && SymWriteStylesChunk(stream, background))) &&
           stream.WriteValue(kTextTag | TAG_MARKER_END);
}
