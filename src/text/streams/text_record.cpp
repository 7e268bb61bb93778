// Texts in the record form. The record holds an i32 id, and for an id of 0 or above:
//
//   u8 flags (bit 0 label, bit 1 has a fill behind it), styles, the fill behind it
//   label: record of u8 has an anchor mode, u8 alignment, u8 fit mode, anchor point, var-uint
//          length, characters
//   engine: record of u8 is linked, frame (frame_record.cpp), paragraph, character format, layout
//          (block_layout.cpp), and when linked a record of i32 id and, for one of 0 or above, u32
//          how many frames; unless that id is below 0 the styles of the runs (run_style.cpp), each
//          behind a u8 1, then a u8 0, var-uint size and the text in the engine's own form
//
// Before version 0x500 each style has a record, and an empty one ends them.
#include "model/records/style_list_record.h"
#include "model/records/symbol_record.h"
#include "storage/stream/document_stream.h"
#include "storage/stream/format_versions.h"
#include "text/object/drawing_text.h"

namespace
{

enum RECORDFLAG : uint8_t { RECORD_IS_SIMPLE = 1, RECORD_HAS_BACKGROUND = 2 };

} // namespace

bool CDrawingText::ReadRecord(CDocStream& stream, int32_t id)
{
    uint8_t flags = 0;
    if (id > 0) stream.AddObject(id, this);
    if (!stream.ReadValue(flags) ||
        !SymReadStylesRecord(stream, STYLE_ALL & ~STYLE_LINE_END, format.styles) ||
        (flags & RECORD_HAS_BACKGROUND &&
         !SymReadStylesRecord(stream, STYLE_FILL, format.background))) {
        return false;
    }
    if (!(flags & RECORD_IS_SIMPLE)) {
        StartRich();
        if (!stream.ReadFramed(RECORDFRAME_TEXT, [&] { return ReadRichRecord(stream); })) {
            return false;
        }
        EndRead(stream);
        return true;
    }
    return stream.ReadFramed(RECORDFRAME_TEXT, [&] {
        uint8_t hasAnchorMode = 0, kind = 0, fit = 0;
        uint32_t size = 0;
        std::vector<uint8_t> bytes;
        if (!stream.ReadValue(hasAnchorMode) || !stream.ReadValue(kind) || !stream.ReadValue(fit) ||
            !stream.ReadValue(anchor) || !stream.ReadVarUInt(size) ||
            !stream.ReadBytes(size, bytes)) {
            return false;
        }
        anchorMode = hasAnchorMode != 0;
        format.paragraph.alignment = kind;
        fitMode = fit;
        text.assign(bytes.begin(), bytes.end());
        return true;
    });
}

bool CDrawingText::WriteRecord(CDocStream& stream)
{
    const int32_t id = stream.GetIdToWrite(this);
    const auto flags = uint8_t((host ? 0 : RECORD_IS_SIMPLE) |
                               (format.background.fill ? RECORD_HAS_BACKGROUND : 0));
    const auto size = uint32_t(text.size());
    const auto writeLabel = [&] {
        return stream.WriteValue(uint8_t(anchorMode != 0)) &&
               stream.WriteValue(uint8_t(GetAlignment())) && stream.WriteValue(uint8_t(fitMode)) &&
               stream.WriteValue(anchor) && stream.WriteVarUInt(size) &&
               stream.Write(text.data(), size);
    };
    return stream.WriteFramed(RECORDFRAME_TEXT, [&] {
        return stream.WriteValue(id) &&
               (id < 0 ||
                (stream.WriteValue(flags) && SymWriteStylesRecord(stream, format.styles) &&
                 (!format.background.fill || SymWriteStylesRecord(stream, format.background)) &&
                 stream.WriteFramed(
                     RECORDFRAME_TEXT,
                     [&] { return host ? WriteRichRecord(stream) : writeLabel(); })));
    });
}

// ---- text in the engine ----

bool CDrawingText::ReadRichRecord(CDocStream& stream)
{
    uint8_t isLinked = 0;
    int32_t chainId = 0;
    if (!stream.ReadValue(isLinked) || !frame->ReadRecord(stream) ||
        !format.paragraph.ReadRecord(stream) || !format.character.ReadRecord(stream) ||
        !ReadLayoutRecord(stream)) {
        return false;
    }
    const auto readChain = [&] {
        if (!stream.ReadValue(chainId)) return false;
        if (chainId < 0) return JoinStored(stream, chainId);
        if (chainId > 0) stream.AddObject(chainId, host.Get());
        return stream.ReadValue(host->announcedMembers);
    };
    if (isLinked && !stream.ReadFramed(RECORDFRAME_TEXT, readChain)) return false;
    if (chainId < 0) return true;

    const OpenObject level(stream, host.Get()); // no text inside its own styles
    if (level.IsTooDeep()) return false;
    const bool isFramed = stream.GetFormatVersion() < FORMAT_RECORDS_5;
    for (;;) {
        uint32_t record = 0, length = 0, id = 0;
        uint8_t follows = 1;
        if (isFramed ? !stream.BeginReadRecord(record, RECORDFRAME_TEXT_STYLE, &length)
                     : !stream.ReadValue(follows)) {
            return false;
        }
        const bool isEnd = isFramed ? length == 0 : follows == 0;
        if (!isEnd) {
            auto style = std::make_unique<CTextStyle>();
            if (!style->ReadRecord(stream, id)) return false;
            host->AddStoredStyle(std::move(style), id);
        }
        if (isFramed && !stream.EndReadRecord(record)) return false;
        if (isEnd) break;
    }
    uint32_t size = 0;
    return stream.ReadVarUInt(size) && stream.ReadBytes(size, host->stored);
}

bool CDrawingText::WriteRichRecord(CDocStream& stream)
{
    Engine();
    host->NumberFrames();
    if (!stream.WriteValue(uint8_t(IsLinked())) || !frame->WriteRecord(stream) ||
        !format.paragraph.WriteRecord(stream) || !format.character.WriteRecord(stream) ||
        !WriteLayoutRecord(stream)) {
        return false;
    }
    if (IsLinked()) {
        const int32_t id = stream.GetIdToWrite(host.Get());
        const bool isWritten = stream.WriteFramed(RECORDFRAME_TEXT, [&] {
            return stream.WriteValue(id) &&
                   (id < 0 || stream.WriteValue(uint32_t(host->members.size())));
        });
        if (!isWritten || id < 0) return isWritten;
    }
    const bool isFramed = stream.GetFormatVersion() < FORMAT_RECORDS_5;
    const auto writeStyle = [&](const CTextStyle& style, uint32_t id) {
        const auto body = [&] { return style.WriteRecord(stream, id); };
        return isFramed ? stream.WriteFramed(RECORDFRAME_TEXT_STYLE, body)
                        : stream.WriteValue(uint8_t(1)) && body();
    };
    std::vector<uint8_t> bytes;
    if (!host->Write(writeStyle, bytes)) return false;
    const auto size = uint32_t(bytes.size());
    return (isFramed ? stream.WriteFramed(RECORDFRAME_TEXT_STYLE, [] { return true; })
                     : stream.WriteValue(uint8_t(0))) &&
           stream.WriteVarUInt(size) && stream.Write(bytes.data(), size);
}
