// Texts in the record form. The record holds an i32 id, and for an id of 0 or above:
//
//   u8 flags (bit 0 label, bit 1 has a fill behind it), styles, the fill behind it
//   label: record of u8 has an anchor mode, u8 alignment, u8 fit mode, anchor point, var-uint
//          length, characters
#include "model/records/style_list_record.h"
#include "storage/stream/document_stream.h"
#include "text/object/drawing_text.h"

namespace
{

constexpr uint32_t kTextFraming = 256;
enum RECORDFLAG : uint8_t { RECORD_IS_SIMPLE = 1, RECORD_HAS_BACKGROUND = 2 };

} // namespace

bool CDrawingText::ReadRecord(CDocStream& stream, int32_t id)
{
    uint8_t flags = 0;
    if (id > 0) stream.AddObject(id, this);
    if (!stream.ReadValue(flags) ||
        !SymReadStylesRecord(stream, STYLE_ALL & ~STYLE_LINE_END, styles) ||
        (flags & RECORD_HAS_BACKGROUND && !SymReadStylesRecord(stream, STYLE_FILL, background))) {
        return false;
    }
    if (!(flags & RECORD_IS_SIMPLE)) return false;
    return stream.ReadFramed(kTextFraming, [&] {
        uint8_t hasAnchorMode = 0, kind = 0, fit = 0;
        uint32_t size = 0;
        std::vector<uint8_t> bytes;
        if (!stream.ReadValue(hasAnchorMode) || !stream.ReadValue(kind) || !stream.ReadValue(fit) ||
            !stream.ReadValue(anchor) || !stream.ReadVarUInt(size) ||
            !stream.ReadBytes(size, bytes)) {
            return false;
        }
        anchorMode = hasAnchorMode != 0;
        alignment = kind;
        fitMode = fit;
        text.assign(bytes.begin(), bytes.end());
        return true;
    });
}

bool CDrawingText::WriteRecord(CDocStream& stream)
{
    const int32_t id = stream.GetIdToWrite(this);
    const auto flags = uint8_t(RECORD_IS_SIMPLE | (background.fill ? RECORD_HAS_BACKGROUND : 0));
    const auto size = uint32_t(text.size());
    const auto writeLabel = [&] {
        return stream.WriteValue(uint8_t(anchorMode != 0)) &&
               stream.WriteValue(uint8_t(alignment)) && stream.WriteValue(uint8_t(fitMode)) &&
               stream.WriteValue(anchor) && stream.WriteVarUInt(size) &&
               stream.Write(text.data(), size);
    };
    return stream.WriteFramed(kTextFraming, [&] {
        return stream.WriteValue(id) &&
               (id < 0 || (stream.WriteValue(flags) && SymWriteStylesRecord(stream, styles) &&
                           (!background.fill || SymWriteStylesRecord(stream, background)) &&
                           stream.WriteFramed(kTextFraming, writeLabel)));
    });
}
