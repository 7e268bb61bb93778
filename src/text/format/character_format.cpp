// Character formats in both file forms.
//
//   record  u8 has a font, u8 flags, u8 kind of tracking, two u32, word space, tracking, font
//   chunk   0x80000086, item 133: u8 flags, two u32, word space, tracking, i16 kind of tracking;
//           the font
#include "text/format/character_format.h"

#include "model/records/chunk_items.h"
#include "model/records/style_list_record.h"
#include "model/records/styles_chunk.h"

namespace
{

// Reads and writes a character format as a tagged chunk and as a framed record, with the same
// values in another order and width. The chunk item has a fixed size, 1 + 4 * 4 + 2 = 19 bytes, so
// a new value would change the form. In both forms the font comes last and is written only where
// the format has one.
constexpr uint32_t kFormatItem = 133, kFormatChunkSize = 19;

} // namespace

// A font on either side makes the answer false, so a format with its own font isn't even equal to
// itself.
bool CHARFORMATREC::IsEqual(const CHARFORMATREC& other) const
{
    return flags == other.flags && value2 == other.value2 && value3 == other.value3 &&
           wordSpace == other.wordSpace && tracking == other.tracking &&
           trackingKind == other.trackingKind && !font && !other.font;
}

bool CHARFORMATREC::ReadChunk(CChunkStream& stream)
{
    // Reads straight into the members, so a stream that ends early leaves some of them changed
    // though the result is false.
    const auto readFormat = [&] {
        int16_t kind = 0;
        if (!stream.ReadValue(flags) || !stream.ReadValue(value2) || !stream.ReadValue(value3) ||
            !stream.ReadValue(wordSpace) || !stream.ReadValue(tracking) ||
            !stream.ReadValue(kind)) {
            return false;
        }
        trackingKind = kind;
        return true;
    };
    return ChunkReadGroup(stream, kBeginTag, [&](uint32_t tag) {
        if (tag == kFormatItem) return ChunkReadFixed(stream, kFormatChunkSize, readFormat);
        // Other tags are skipped, not refused, so a chunk with further items still reads.
        if (tag != kStylesTag) return ChunkSkipUnknown(stream, tag);
        STYLESET styles;
        if (!SymReadStylesChunk(stream, STYLE_FONT, styles)) return false;
        // Without a font in the stream the member keeps what it had; read into a fresh record.
        if (styles.font) font = *styles.font;
        return true;
    });
}

bool CHARFORMATREC::WriteChunk(CChunkStream& stream) const
{
    const auto writeFormat = [&] {
        return stream.WriteValue(flags) && stream.WriteValue(value2) && stream.WriteValue(value3) &&
               stream.WriteValue(wordSpace) && stream.WriteValue(tracking) &&
               stream.WriteValue(int16_t(trackingKind));
    };
    return ChunkWriteGroup(stream, kBeginTag, [&] {
        return ChunkWriteSized(stream, kFormatItem, kFormatChunkSize, writeFormat) &&
               (!font || SymWriteStylesChunk(stream, nullptr, nullptr, nullptr, nullptr, &*font));
    });
}

bool CHARFORMATREC::ReadRecord(CDocStream& stream)
{
    return stream.ReadFramed(RECORDFRAME_TEXT, [&] {
        uint8_t hasFont = 0, kind = 0;
        STYLESET styles;
        // The flag for the font stands first, but the font follows all the values. Its style
        // record is read only if announced, as what comes next would otherwise be taken for it.
        if (!(stream.ReadValue(hasFont) && stream.ReadValue(flags) && stream.ReadValue(kind) &&
              stream.ReadValue(value2) && stream.ReadValue(value3) && stream.ReadValue(wordSpace) &&
              stream.ReadValue(tracking) &&
              (!hasFont || SymReadStylesRecord(stream, STYLE_FONT, styles)))) {
            return false;
        }
        trackingKind = kind;
        if (styles.font) font = *styles.font;
        return true;
    });
}

bool CHARFORMATREC::WriteRecord(CDocStream& stream) const
{
    return stream.WriteFramed(RECORDFRAME_TEXT, [&] {
        return stream.WriteValue(uint8_t(font.has_value())) && stream.WriteValue(flags) &&
               stream.WriteValue(uint8_t(trackingKind)) && stream.WriteValue(value2) &&
               stream.WriteValue(value3) && stream.WriteValue(wordSpace) &&
               stream.WriteValue(tracking) &&
               (!font || SymWriteStylesRecord(stream, nullptr, nullptr, nullptr, nullptr, &*font));
    });
}
