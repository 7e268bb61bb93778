// Both stored forms of a font.
//
//   record file: a nested record    chunk file: 49 bytes
//   u8  flags                       i32 width, i32 height
//   u8  character set               u16 weight
//   u8  technology                  u16 escapement
//   u16 weight                      u8  character set
//   u16 escapement                  u16 flags
//   i32 width, i32 height           32 bytes face; "@" before it tells a vertical font
//   var length, then the face       u16 technology
#include "engine/text/font_record.h"

#include "engine/engine_start.h"
#include "storage/stream/chunk_stream.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr uint16_t kStoredFlags = FONT_ITALIC | FONT_UNDERLINE | FONT_STRIKEOUT | FONT_VERTICAL;

template <class Stored, class Value> bool ReadAs(Value& value, CDocStream& stream)
{
    Stored stored;
    if (!stream.ReadValue(stored)) return false;
    value = stored;
    return true;
}

// There is always a NUL, and only zeros follow it.
void SetFace(FONTREC& font, const char* face, size_t size)
{
    const size_t length = strnlen(face, std::min(size, FONTREC::kFaceSize - 1));
    std::memmove(font.face, face, length);
    std::fill(font.face + length, std::end(font.face), '\0');
}

// A name that doesn't fit is cut, and the rest read over.
bool ReadFace(FONTREC& font, CDocStream& stream)
{
    uint32_t length;
    if (!stream.ReadVarUInt(length)) return false;
    char face[FONTREC::kFaceSize - 1];
    const uint32_t kept = std::min<uint32_t>(length, sizeof face);
    if (!stream.Read(face, kept)) return false;
    SetFace(font, face, kept);
    return length == kept || stream.Skip(length - kept);
}

bool ReadBody(FONTREC& font, CDocStream& stream)
{
    return ReadAs<uint8_t>(font.flags, stream) && stream.ReadValue(font.charSet) &&
           ReadAs<uint8_t>(font.technology, stream) && stream.ReadValue(font.weight) &&
           stream.ReadValue(font.escapement) && stream.ReadValue(font.width) &&
           stream.ReadValue(font.height) && ReadFace(font, stream);
}

} // namespace

bool FontReadRecord(CDocStream& stream, std::unique_ptr<FONTREC>& font)
{
    font.reset();
    uint32_t record;
    if (!stream.BeginReadRecord(record, RECORDFRAME_VALUE)) return false;
    font = std::make_unique<FONTREC>(GreSystemFontRec);
    const bool isRead = ReadBody(*font, stream);
    font->flags &= kStoredFlags;
    return stream.EndReadRecord(record) && isRead;
}

bool FontWriteRecord(const FONTREC& font, CDocStream& stream)
{
    const uint32_t length = uint32_t(strnlen(font.face, FONTREC::kFaceSize - 1));
    uint32_t record;
    return stream.BeginWriteRecord(record, RECORDFRAME_VALUE) &&
           stream.WriteValue(uint8_t(font.flags & kStoredFlags)) &&
           stream.WriteValue(font.charSet) && stream.WriteValue(uint8_t(font.technology)) &&
           stream.WriteValue(font.weight) && stream.WriteValue(font.escapement) &&
           stream.WriteValue(font.width) && stream.WriteValue(font.height) &&
           stream.WriteVarUInt(length) && stream.Write(font.face, length) &&
           stream.EndWriteRecord(record);
}

uint32_t FontGetChunkSize()
{
    return 49;
}

bool FontReadChunk(FONTREC& font, CChunkStream& stream)
{
    char face[FONTREC::kFaceSize];
    if (!stream.ReadValue(font.width) || !stream.ReadValue(font.height) ||
        !stream.ReadValue(font.weight) || !stream.ReadValue(font.escapement) ||
        !stream.ReadValue(font.charSet) || !stream.ReadValue(font.flags) ||
        !stream.Read(face, sizeof face) || !ReadAs<uint16_t>(font.technology, stream)) {
        return false;
    }
    const bool isVertical = face[0] == '@';
    SetFace(font, face + isVertical, sizeof face - isVertical);
    font.flags = (font.flags & kStoredFlags) | (isVertical ? FONT_VERTICAL : 0);
    return true;
}

bool FontWriteChunk(const FONTREC& font, CChunkStream& stream)
{
    return stream.WriteValue(font.width) && stream.WriteValue(font.height) &&
           stream.WriteValue(font.weight) && stream.WriteValue(font.escapement) &&
           stream.WriteValue(font.charSet) &&
           stream.WriteValue(uint16_t(font.flags & kStoredFlags)) &&
           stream.Write(font.face, FONTREC::kFaceSize) &&
           stream.WriteValue(uint16_t(font.technology));
}
