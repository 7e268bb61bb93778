// Both stored forms of a colour.
//
//   chunk file     record file
//   u8 mode byte   u8 mode byte
//   u8, u16        -             reserved
//   u8 u8 u8       the same      RGB
//   u8 u8 u8 u8    the same      CMYK
//   u16 u8 u8      var u8 u8     HLS: hue, lightness, saturation
//   u16 u8         var u8        spot colour: index, tint
//
// Where a spot colour can't be read back, its inks are written in its place.
#include "colour/colour_value.h"

#include "storage/stream/chunk_stream.h"
#include "storage/stream/format_versions.h"

namespace
{

constexpr uint8_t kFirstNewSpot = 9; // older programs don't know the palettes from here on

// Readers of chunk files take these two for black, without index and tint.
constexpr bool IsBareSpot(uint8_t mode)
{
    return mode == 5 || mode == 6;
}

constexpr bool IsChunkSpot(uint8_t mode)
{
    return mode >= COLOR_FIRST_SPOT && mode < kFirstNewSpot && !IsBareSpot(mode);
}

COLORVALUE ToInks(const COLORVALUE& color)
{
    COLORVALUE inks;
    inks.modeByte = COLOR_CMYK;
    inks.cmyk = ColorGetCMYK(color);
    return inks;
}

// A colour that is read starts from its mode alone; what a short read leaves out stays 0.
void Begin(COLORVALUE& color, uint8_t modeByte)
{
    color = {};
    color.modeByte = modeByte & ~COLORVALUE::kPaletteRelative;
}

// Hues and indexes are what the two forms store differently.
bool ReadShort(uint32_t& value, CDocStream& stream)
{
    int16_t stored;
    if (!stream.ReadValue(stored)) return false;
    value = uint32_t(int32_t(stored));
    return true;
}

bool WriteShort(uint32_t value, CDocStream& stream)
{
    return stream.WriteValue(uint16_t(value));
}

bool ReadVar(uint32_t& value, CDocStream& stream)
{
    return stream.ReadVarUInt(value);
}

bool WriteVar(uint32_t value, CDocStream& stream)
{
    return stream.WriteVarUInt(value);
}

bool ReadParts(COLORVALUE& color, CDocStream& stream, bool (*readNumber)(uint32_t&, CDocStream&))
{
    switch (color.GetMode()) {
    case COLOR_RGB:
        return stream.Read(color.bytes, 3);
    case COLOR_CMYK:
        return stream.ReadValue(color.cmyk);
    case COLOR_HLS:
        return readNumber(color.hls.hue, stream) && stream.ReadValue(color.hls.lightness) &&
               stream.ReadValue(color.hls.saturation);
    default:
        return readNumber(color.spot.index, stream) && stream.ReadValue(color.spot.tint);
    }
}

bool WriteParts(const COLORVALUE& color, CDocStream& stream,
                bool (*writeNumber)(uint32_t, CDocStream&))
{
    switch (color.GetMode()) {
    case COLOR_RGB:
        return stream.Write(color.bytes, 3);
    case COLOR_CMYK:
        return stream.WriteValue(color.cmyk);
    case COLOR_HLS:
        return writeNumber(color.hls.hue, stream) && stream.WriteValue(color.hls.lightness) &&
               stream.WriteValue(color.hls.saturation);
    default:
        return writeNumber(color.spot.index, stream) && stream.WriteValue(color.spot.tint);
    }
}

} // namespace

uint32_t ColorGetStreamSize(const COLORVALUE& color)
{
    const uint8_t mode = color.GetMode();
    return mode == COLOR_RGB || IsChunkSpot(mode) ? 7 : 8;
}

bool ColorRead(COLORVALUE& color, CChunkStream& stream)
{
    uint8_t modeByte;
    if (!stream.ReadValue(modeByte)) return false;
    Begin(color, modeByte);
    if (!stream.ReadValue(color.reserved1) || !stream.ReadValue(color.reserved2)) return false;

    if (IsBareSpot(color.GetMode())) {
        color.modeByte &= ~COLORVALUE::kModeMask;
        return true;
    }
    return ReadParts(color, stream, ReadShort);
}

bool ColorWrite(const COLORVALUE& color, CChunkStream& stream)
{
    const uint8_t mode = color.GetMode();
    if (mode >= COLOR_FIRST_SPOT && !IsChunkSpot(mode)) return ColorWrite(ToInks(color), stream);
    return stream.WriteValue(color.modeByte) && stream.WriteValue(color.reserved1) &&
           stream.WriteValue(color.reserved2) && WriteParts(color, stream, WriteShort);
}

bool ColorReadRecord(COLORVALUE& color, CDocStream& stream)
{
    uint8_t modeByte;
    if (!stream.ReadValue(modeByte)) return false;
    Begin(color, modeByte);
    return ReadParts(color, stream, ReadVar);
}

bool ColorWriteRecord(const COLORVALUE& color, CDocStream& stream)
{
    const uint16_t version = stream.GetFormatVersion();
    if (color.GetMode() >= kFirstNewSpot && (version < FORMAT_RECORDS_4 || version == FORMAT_PAGES))
        return ColorWriteRecord(ToInks(color), stream);
    return stream.WriteValue(color.modeByte) && WriteParts(color, stream, WriteVar);
}
