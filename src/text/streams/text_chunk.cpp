// Texts in the chunk form: 0xC0000080, i32 id, and for an id of 0 or above the items.
//
//   128         characters and a closing 0
//   136         anchor point
//   137         u16 alignment, u16 fit mode
//   140         i16 anchor mode
//   0x800000C0  styles; a block with nothing but a fill holds the one behind the text
//
// Text in the engine has in place of the first four:
//
//   0x80000084  frame (frame_record.cpp)       0x80000080, 0x80000086  paragraph, character format
//   0x80000088  layout (block_layout.cpp)      0x8000008A  style of a run (run_style.cpp)
//   0xC0000082  linked frames: i32 id; the first one also item 135: u32 how many, and what follows
//   129         the text in the engine's own form
#include "model/records/chunk_items.h"
#include "text/object/drawing_text.h"
#include "text/streams/text_styles.h"

#include <algorithm>

namespace
{

constexpr uint32_t kChainTag = 0xC0000082, kLayoutTag = 0x80000088;
enum ITEM : uint32_t {
    ITEM_CHARACTERS = 128,
    ITEM_ENGINE_DATA = 129,
    ITEM_FRAME_COUNT = 135,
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
        format.paragraph.alignment = values[0];
        fitMode = values[1];
        return true;
    };
    const auto readAnchorMode = [&] {
        int16_t mode = 0;
        if (!stream.ReadValue(mode)) return false;
        anchorMode = mode;
        return true;
    };
    const bool isRead = ChunkReadGroup(stream, kTextTag, [&](uint32_t tag) {
        switch (tag) {
        case ITEM_CHARACTERS:
            return ReadCharacters(stream, text);
        case ITEM_ANCHOR:
            return ChunkReadFixed(stream, sizeof anchor, [&] { return stream.ReadValue(anchor); });
        case ITEM_PLACE:
            return ChunkReadFixed(stream, 2 * sizeof(uint16_t), readPlace);
        case ITEM_ANCHOR_MODE:
            return ChunkReadFixed(stream, sizeof(int16_t), readAnchorMode);
        case kStylesTag:
            return TxtReadStylesChunk(stream, format);
        default:
            return ReadRichItem(stream, tag);
        }
    });
    if (isRead) EndRead(stream);
    return isRead;
}

// Any item that labels don't have makes the text one of the engine.
bool CDrawingText::ReadRichItem(CChunkStream& stream, uint32_t tag)
{
    const bool isKnown = tag == TEXTFRAMEREC::kChunkTag || tag == kLayoutTag || tag == kChainTag ||
                         tag == CTextStyle::kChunkTag || tag == ITEM_ENGINE_DATA;
    if (isKnown && !host) StartRich();
    const CRefHandle<CTextEngineHost> entered = host; // which linked frames leave for another
    const OpenObject level(stream, entered.Get());    // no text inside its own styles
    if (level.IsTooDeep()) return false;
    switch (tag) {
    case PARAFORMATREC::kBeginTag:
        return format.paragraph.ReadChunk(stream);
    case CHARFORMATREC::kBeginTag:
        return format.character.ReadChunk(stream);
    case TEXTFRAMEREC::kChunkTag:
        return frame->ReadChunk(stream);
    case kLayoutTag:
        return ReadLayoutChunk(stream);
    case kChainTag: {
        int32_t id = 0;
        if (!stream.ReadValue(id)) return false;
        if (id < 0) JoinStored(stream, id);
        if (id > 0) stream.AddObject(id, host.Get());
        return ChunkReadGroup(stream, kChainTag, [&](uint32_t item) {
            uint32_t& count = host->announcedMembers;
            return item == ITEM_FRAME_COUNT
                       ? ChunkReadFixed(stream, sizeof count,
                                        [&] { return stream.ReadValue(count); })
                       : ChunkSkipUnknown(stream, item);
        });
    }
    case CTextStyle::kChunkTag: {
        auto style = std::make_unique<CTextStyle>();
        uint32_t id = 0;
        if (!style->ReadChunk(stream, id, format)) return false;
        host->AddStoredStyle(std::move(style), id);
        return true;
    }
    case ITEM_ENGINE_DATA:
        return ChunkReadSized(
            stream, [&](uint32_t length) { return stream.ReadBytes(length, host->stored); });
    default:
        return ChunkSkipUnknown(stream, tag);
    }
}

bool CDrawingText::WriteChunk(CChunkStream& stream)
{
    const int32_t id = stream.GetIdToWrite(this);
    const auto writePlace = [&] {
        return stream.WriteValue(uint16_t(GetAlignment())) && stream.WriteValue(uint16_t(fitMode));
    };
    const auto writeLabel = [&] {
        return ChunkWriteSized(
                   stream, ITEM_CHARACTERS, uint32_t(text.size()) + 1,
                   [&] { return stream.Write(text.c_str(), uint32_t(text.size()) + 1); }) &&
               ChunkWriteSized(stream, ITEM_ANCHOR, sizeof anchor,
                               [&] { return stream.WriteValue(anchor); }) &&
               ChunkWriteSized(stream, ITEM_PLACE, 2 * sizeof(uint16_t), writePlace) &&
               ChunkWriteSized(stream, ITEM_ANCHOR_MODE, sizeof(int16_t),
                               [&] { return stream.WriteValue(int16_t(anchorMode)); });
    };
    return stream.WriteValue(kTextTag) && stream.WriteValue(id) &&
           (id < 0 || ((host || writeLabel()) && SymWriteStylesChunk(stream, format.styles) &&
                       SymWriteStylesChunk(stream, format.background) &&
                       (!host || WriteRichChunk(stream)))) &&
           stream.WriteValue(kTextTag | TAG_MARKER_END);
}

// The first frame that is written brings the whole text.
bool CDrawingText::WriteRichChunk(CChunkStream& stream)
{
    Engine();
    host->NumberFrames();
    if (!frame->WriteChunk(stream) || !format.paragraph.WriteChunk(stream) ||
        !format.character.WriteChunk(stream) || !WriteLayoutChunk(stream)) {
        return false;
    }
    if (IsLinked()) {
        const int32_t id = stream.GetIdToWrite(host.Get());
        const auto count = uint32_t(host->members.size());
        const bool isWritten = ChunkWriteGroup(stream, kChainTag, [&] {
            return stream.WriteValue(id) &&
                   (id < 0 || ChunkWriteSized(
                                  stream, ITEM_FRAME_COUNT, sizeof count,
                                  [&] { return stream.WriteValue(count); }));
        });
        if (!isWritten || id < 0) return isWritten;
    }
    const auto writeStyle = [&](const CTextStyle& style, uint32_t styleId) {
        return style.WriteChunk(stream, styleId);
    };
    std::vector<uint8_t> bytes;
    if (!host->Write(writeStyle, bytes)) return false;
    const auto size = uint32_t(bytes.size());
    return ChunkWriteSized(stream, ITEM_ENGINE_DATA, size,
                           [&] { return stream.Write(bytes.data(), size); });
}
