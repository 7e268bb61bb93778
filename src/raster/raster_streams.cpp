// Images in both stored forms.
//
//   DIB, record    u8 depth (bit 7: ones are clear, above version 0x300), u8 compression, var-uint
//                  colours used and important, u32 size, i32 x and y pixels per metre, i32 width
//                  and height, palette, pixels
//   mask, record   u8 has a plane; the DIB's record; record of u32 columns, rows and row size, bits
//   frame, record  var-uint size; u8 type, u32 row size, i32 resolution, width and height, var-uint
//                  colours, 3 bytes for each, rows
//   DIB, chunk     i32 width and height, u16 depth and compression, u32 size, i32 x and y pixels
//                  per metre, u16 colours used and important, palette, pixels
//   frame, chunk   u32 size; i32 width and height, u16 type, u32 row size, i32 resolution, u16
//                  colours, the same again, 5 bytes, 3 bytes for each colour, rows
//   older DIB      u32 is there; i32 width and height, u8 planes (bit 7: ones are clear), u8 bits,
//                  u32 row size, one more u32 in form 5, palette of 4 bytes each, rows from the top
#include "raster/raster.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/format_versions.h"

#include <algorithm>
#include <cstring>

namespace
{

// The top bit of a byte that else holds a depth or a number of planes. A byte 0x81 thus means 1
// with the flag set, and the flag has to be taken off before the number is used.
constexpr uint8_t kOnesAreClear = 0x80;
// Checked before a map is read, so that its buffer takes 768 bytes at the most.
constexpr uint32_t kMostColors = 256;
// Up to 16,777,216 bytes an image may be as empty as it likes. Above that, each stored byte
// vouches for 128: an image of 20,000,000 bytes needs at least 156,250 in the file.
constexpr uint64_t kFewBytes = 1 << 24, kMostPerByte = 128;

// ---- pixels ----

// Images may be cut short, but a few bytes must not take the memory of a huge one.
bool IsPlausible(uint64_t size, uint64_t stored)
{
    // Both come from 32-bit counts in the callers or are bounded there, so the product fits in 64
    // bits.
    return size <= std::max(kFewBytes, stored * kMostPerByte);
}

// The size that the header tells counts: older readers rely on it.
uint32_t GetStoredSize(const CRaster& raster)
{
    // With 100 bytes of pixels, a stated 90 gives 90, while 0 or 120 gives 100. Zeros that
    // ReadPixels appended to a short image therefore aren't written back.
    const uint32_t size = raster.head.imageSize;
    return size > 0 && size < raster.pixels.size() ? size : uint32_t(raster.pixels.size());
}

// Exactly the stored bytes; rows that are missing are 0.
bool ReadPixels(CRaster& raster, CDocStream& stream)
{
    // A negative width counts as 0 here and is refused below. The height is widened before its
    // sign is dropped, since the lowest 32-bit number has no positive counterpart in 32 bits.
    const uint64_t rowSize = RasterRowSize(std::max(raster.width, 0), raster.bitsPerPixel);
    const uint64_t size = rowSize * uint64_t(std::abs(int64_t{raster.height}));
    // The row size needs a test of its own: multiplied by the height, a huge one could wrap around
    // in 64 bits and look small.
    if (raster.width < 0 || rowSize > INT32_MAX || size > INT32_MAX) return false;
    raster.bytesPerRow = uint32_t(rowSize);
    // A stated size of 0 means that the rows have their full computed size.
    const uint32_t stored = raster.head.imageSize > 0 ? raster.head.imageSize : uint32_t(size);
    if (!stream.ReadBytes(stored, raster.pixels)) return false;
    // Compressed bytes stay as they are, whatever their number. Their rows can't be turned over
    // here, so a negative height is refused.
    if (raster.head.compression != 0) return raster.height >= 0;
    // Must come before the resize, which is where a tiny file could ask for much memory: 1,000
    // stored bytes don't justify 20,000,000.
    if (!IsPlausible(size, stored)) return false;
    // This only makes the buffer longer. Stored bytes beyond the computed size are kept.
    if (raster.pixels.size() < size) raster.pixels.resize(size);
    // Turned over only after the missing rows were filled in: when such an image is cut short, its
    // bottom rows are the ones that lack, and their zeros have to move along with the rest.
    if (raster.height < 0) { // top row first
        raster.height = -raster.height;
        RasterFlipRows(raster);
    }
    return true;
}

// Doing it twice restores the bytes, so readers and writers share it. One or two bytes left over
// at the end are not touched: of 8 bytes, the first 6 are swapped as two pixels.
void SwapRedAndBlue(std::span<uint8_t> bytes) // of each three
{
    for (size_t i = 2; i < bytes.size(); i += 3)
        std::swap(bytes[i - 2], bytes[i]);
}

// As ReadPixels takes the stated number of bytes, no more than that may follow the header when the
// pixels are longer.
bool WritePixels(const CRaster& raster, CDocStream& stream)
{
    return stream.Write(raster.pixels.data(), GetStoredSize(raster));
}

// The depth alone decides how many colours are read; the header's count of used colours has no
// say. So bitsPerPixel must be set, and freed of any flag, before this is called.
template <class ReadColor> bool ReadPalette(CRaster& raster, ReadColor readColor)
{
    raster.palette.resize(RasterColorCount(raster.bitsPerPixel));
    return std::ranges::all_of(raster.palette, readColor);
}

// ---- DIBs ----

bool ReadDib(CRaster& raster, CChunkStream& stream)
{
    // Read in one piece, which works because the order of the members leaves no gaps between them:
    // 28 bytes in all. A member added or moved would change what is read.
    struct {
        int32_t width, height;
        uint16_t depth, compression;
        uint32_t size;
        int32_t xPixelsPerMetre, yPixelsPerMetre;
        uint16_t colorsUsed, colorsImportant;
    } stored;
    if (!stream.ReadValue(stored)) return false;
    raster.width = stored.width;
    raster.height = stored.height;
    raster.bitsPerPixel = stored.depth;
    raster.head.compression = stored.compression;
    raster.head.imageSize = stored.size;
    raster.head.xPixelsPerMetre = stored.xPixelsPerMetre;
    raster.head.yPixelsPerMetre = stored.yPixelsPerMetre;
    raster.head.colorsUsed = stored.colorsUsed;
    raster.head.colorsImportant = stored.colorsImportant;
    // The palette lies before the pixels in the stream, and when a colour fails the pixels aren't
    // tried.
    return ReadPalette(raster, [&](COLORVALUE& color) { return ColorRead(color, stream); }) &&
           ReadPixels(raster, stream);
}

// Has to match the struct in ReadDib field by field; the casts bring the wider members down to the
// 16 bits they have there. Neither onesAreClear nor the mask has a place in this form.
bool WriteDib(const CRaster& raster, CChunkStream& stream)
{
    const RASTERHEAD& head = raster.head;
    return stream.WriteValue(raster.width) && stream.WriteValue(raster.height) &&
           stream.WriteValue(uint16_t(raster.bitsPerPixel)) &&
           stream.WriteValue(uint16_t(head.compression)) && stream.WriteValue(head.imageSize) &&
           stream.WriteValue(head.xPixelsPerMetre) && stream.WriteValue(head.yPixelsPerMetre) &&
           stream.WriteValue(uint16_t(head.colorsUsed)) &&
           stream.WriteValue(uint16_t(head.colorsImportant)) &&
           std::ranges::all_of(
               raster.palette,
               [&](const COLORVALUE& color) { return ColorWrite(color, stream); }) &&
           WritePixels(raster, stream);
}

// Holds the same facts as the chunk in another order and other widths: the size and dimensions
// come after the colour counts, and depth and compression have one byte each.
bool ReadDibRecord(CRaster& raster, CDocStream& stream)
{
    return stream.ReadFramed(RECORDFRAME_VALUE, [&] {
        uint8_t depth = 0, compression = 0;
        RASTERHEAD& head = raster.head;
        if (!(stream.ReadValue(depth) && stream.ReadValue(compression) &&
              stream.ReadVarUInt(head.colorsUsed) && stream.ReadVarUInt(head.colorsImportant) &&
              stream.ReadValue(head.imageSize) && stream.ReadValue(head.xPixelsPerMetre) &&
              stream.ReadValue(head.yPixelsPerMetre) && stream.ReadValue(raster.width) &&
              stream.ReadValue(raster.height))) {
            return false;
        }
        // Older records use the whole byte as depth. The flag must be gone before ReadPalette
        // runs, or 0x81 would be looked up as a depth of 129 instead of 1.
        if (stream.GetFormatVersion() >= FORMAT_RECORDS_4) {
            raster.onesAreClear = depth & kOnesAreClear;
            depth &= uint8_t(~kOnesAreClear);
        }
        raster.bitsPerPixel = depth;
        head.compression = compression;
        return ReadPalette(raster,
                           [&](COLORVALUE& color) { return ColorReadRecord(color, stream); }) &&
               ReadPixels(raster, stream);
    });
}

// The counterpart of ReadDibRecord, also used for the image inside a mask record.
bool WriteDibRecord(const CRaster& raster, CDocStream& stream)
{
    const RASTERHEAD& head = raster.head;
    // Below this version a reader takes the byte as a plain depth, so the flag is left out there
    // and the fact is lost.
    const bool hasFlag = raster.onesAreClear && stream.GetFormatVersion() >= FORMAT_RECORDS_4;
    const auto depth = uint8_t(raster.bitsPerPixel | (hasFlag ? kOnesAreClear : 0));
    return stream.WriteFramed(RECORDFRAME_VALUE, [&] {
        return stream.WriteValue(depth) && stream.WriteValue(uint8_t(head.compression)) &&
               stream.WriteVarUInt(head.colorsUsed) && stream.WriteVarUInt(head.colorsImportant) &&
               stream.WriteValue(head.imageSize) && stream.WriteValue(head.xPixelsPerMetre) &&
               stream.WriteValue(head.yPixelsPerMetre) && stream.WriteValue(raster.width) &&
               stream.WriteValue(raster.height) &&
               std::ranges::all_of(
                   raster.palette,
                   [&](const COLORVALUE& color) { return ColorWriteRecord(color, stream); }) &&
               WritePixels(raster, stream);
    });
}

// ---- older DIBs ----

// Four planes of one bit each: the first one gives the lowest bit of a pixel.
void JoinPlanes(std::span<const uint8_t> planes, int32_t width, uint8_t* row)
{
    // A row holds its four planes one behind the other, each a quarter of the bytes.
    const size_t planeSize = planes.size() / 4;
    // Indexed by plane. Even columns go to the upper half of a byte, odd ones to the lower half.
    constexpr uint8_t kEven[] = {0x10, 0x20, 0x40, 0x80}, kOdd[] = {0x01, 0x02, 0x04, 0x08};
    // Bits are only ever added, so the row must be 0 at the start. With 8 bytes for a row, column
    // 9 of plane 2 is bit 0x40 of byte 2 * 2 + 1 = 5; if set, it puts 0x04 into row[4].
    for (int32_t x = 0; x < width; ++x) {
        for (size_t plane = 0; plane < 4; ++plane) {
            const size_t place = plane * planeSize + size_t(x) / 8;
            // The place is compared first, so that a short row isn't read past its end; bits
            // beyond it add nothing.
            if (place < planes.size() && planes[place] & 0x80 >> x % 8)
                row[x / 2] |= (x % 2 ? kOdd : kEven)[plane];
        }
    }
}

// Reads the whole image into buffers of its own, then converts it into a new raster that replaces
// the given one at the end. `hasWord` tells the form that has one more word in its header; the
// word is read only to get past it.
bool ReadOldDib(CRaster& raster, CChunkStream& stream, bool hasWord)
{
    uint32_t isThere = 0, rowSize = 0, word = 0;
    uint8_t planes = 0, bits = 0;
    int32_t width = 0, height = 0;
    if (!stream.ReadValue(isThere)) return false;
    // Nothing follows a 0, and an absent image is no failure.
    if (isThere == 0) return true;
    if (!stream.ReadValue(width) || !stream.ReadValue(height) || !stream.ReadValue(planes) ||
        !stream.ReadValue(bits) || !stream.ReadValue(rowSize) ||
        (hasWord && !stream.ReadValue(word))) {
        return false;
    }
    // Kept in the given raster for now, since the new one doesn't exist yet; it is copied over
    // before the replacement.
    raster.onesAreClear = planes & kOnesAreClear;
    planes &= uint8_t(~kOnesAreClear);
    const bool isPlanar = planes == 4 && bits == 1;
    const uint32_t depth = uint32_t{planes} * bits;
    // Bounds the shift that gives the palette's size below: a depth of 8 makes 1,024 bytes. 24
    // bits in one plane may pass because they have no palette.
    if (depth > 8 && !(planes == 1 && bits == 24)) return false;
    // Other layouts, such as 2 planes of 2 bits, are still read to their end, so that the stream
    // stands behind them, but RasterMake gets a depth of 0 for them and not their own.
    const bool isKnown =
        (planes == 1 || bits == 1) && (RasterColorCount(depth) != 0 || depth == 24);

    std::vector<uint8_t> colors, rows;
    std::vector<COLORVALUE> palette;
    // Four bytes for each of the 2^depth colours, so 64 bytes at a depth of 4. Red comes first,
    // and the fourth byte is passed over.
    if (bits != 24) {
        if (!stream.ReadBytes(4u << depth, colors)) return false;
        for (size_t i = 0; i < colors.size(); i += 4)
            palette.push_back(ColorRGB(colors[i], colors[i + 1], colors[i + 2]));
        // With one bit the two colours are stored the other way round; the palette is swapped and
        // the pixels keep their bits.
        if (depth == 1) std::swap(palette[0], palette[1]);
    }
    // A negative height counts as no rows. In 64 bits the product can't wrap before it is
    // compared.
    const uint64_t size = uint64_t{rowSize} * uint32_t(std::max(height, 0));
    if (size > INT32_MAX || !stream.ReadBytes(uint32_t(size), rows)) return false;
    // Only now, after palette and rows have been consumed, so that whatever follows in the stream
    // is read from the right place.
    if (width < 1 || height < 1) return true;
    // Stored rows may be far shorter than the width calls for, so this is tested before RasterMake
    // takes the memory.
    if (!IsPlausible(RasterRowSize(width, depth) * uint32_t(height), size)) return false;
    CRaster made = RasterMake(width, height, isKnown ? depth : 0, palette);
    if (!made) return false;
    // The file has the top row first; Row finds the place of each in the new image.
    for (int32_t y = 0; y < height && made.HasPixels(); ++y) {
        const auto row = std::span(rows).subspan(size_t(y) * rowSize, rowSize);
        uint8_t* const to = made.Row(y);
        if (isPlanar) {
            JoinPlanes(row, width, to);
        } else {
            // The stored row size is free to differ from that of the new image: surplus bytes are
            // dropped, and a shorter row fills only the start.
            std::copy_n(row.begin(), std::min(rowSize, made.bytesPerRow), to);
            if (depth == 24) SwapRedAndBlue({to, made.bytesPerRow});
        }
    }
    made.onesAreClear = raster.onesAreClear;
    raster = std::move(made);
    return true;
}

// ---- transparency ----

bool ReadMaskRecord(CRaster& raster, CDocStream& stream)
{
    // Called after the DIB has been read, whose width and height it compares with.
    const auto readPlane = [&] {
        struct {
            uint32_t columns, rows, rowSize;
        } plane;
        std::vector<uint8_t> bits;
        // The product is checked in 64 bits first, so the 32-bit one passed to ReadBytes can't
        // wrap.
        if (!stream.ReadValue(plane) || plane.rowSize != RasterRowSize(plane.columns, 1) ||
            uint64_t{plane.rowSize} * plane.rows > INT32_MAX ||
            !stream.ReadBytes(plane.rowSize * plane.rows, bits)) {
            return false;
        }
        // A plane of another size is read but dropped, and the image remains without a mask. This
        // isn't a failure.
        const bool fits = plane.columns == uint32_t(raster.width) && raster.width > 0 &&
                          plane.rows == uint32_t(raster.height);
        if (fits) raster.mask = std::move(bits);
        return true;
    };
    // Only the lowest bit of the flags counts. The DIB must come before the plane, both for the
    // order in the stream and for the comparison of sizes.
    return stream.ReadFramed(RECORDFRAME_VALUE, [&] {
        uint8_t flags = 0;
        return stream.ReadValue(flags) && ReadDibRecord(raster, stream) &&
               (!(flags & 1) || stream.ReadFramed(RECORDFRAME_VALUE, readPlane));
    });
}

// The reader takes rows times row size bytes, so the mask has to be exactly that long for the
// image's width and height. An empty one is told by the flag 0 and no plane follows.
bool WriteMaskRecord(const CRaster& raster, CDocStream& stream)
{
    const auto size = uint32_t(raster.mask.size());
    const auto writePlane = [&] {
        return stream.WriteValue(uint32_t(raster.width)) &&
               stream.WriteValue(uint32_t(raster.height)) &&
               stream.WriteValue(uint32_t(RasterRowSize(raster.width, 1))) &&
               stream.Write(raster.mask.data(), size);
    };
    return stream.WriteFramed(RECORDFRAME_VALUE, [&] {
        return stream.WriteValue(uint8_t(size > 0)) && WriteDibRecord(raster, stream) &&
               (size == 0 || stream.WriteFramed(RECORDFRAME_VALUE, writePlane));
    });
}

// ---- frames ----

// Types that nobody here knows are told by the width of their pixels.
uint32_t DepthOfFrame(const CRaster& raster)
{
    // Needs the type, the width and the stated row size to be set already.
    if (raster.head.frameType == FRAME_COLORMAP) return 8;
    if (raster.head.frameType == FRAME_BGR) return 24;
    // Whole bytes for each pixel, rounded down: at a width of 100, rows of 400 bytes give 32 bits,
    // 300 give 24, 250 give 8 and 50 give 1.
    const uint32_t bytes = raster.width > 0 ? raster.bytesPerRow / uint32_t(raster.width) : 0;
    return bytes >= 4 ? 32 : bytes == 3 ? 24 : bytes >= 1 ? 8 : 1;
}

// Blue first, as SetMap takes it and newer records store it. Writers of forms with red first swap
// the result.
std::vector<uint8_t> MapOf(const CRaster& raster)
{
    std::vector<uint8_t> bytes;
    for (const COLORVALUE& color : raster.palette) {
        const COLORVALUE::RGBPARTS rgb = ColorGetRGB(color);
        bytes.insert(bytes.end(), {rgb.b, rgb.g, rgb.r});
    }
    return bytes;
}

// Replaces the palette, also by an empty one. Bytes with red first must have been swapped before.
void SetMap(CRaster& raster, const std::vector<uint8_t>& bytes)
{
    std::vector<COLORVALUE> colors;
    for (size_t i = 0; i + 2 < bytes.size(); i += 3)
        colors.push_back(ColorRGB(bytes[i + 2], bytes[i + 1], bytes[i]));
    raster.palette = std::move(colors);
}

// Expects type, width, height and stated row size in the raster, and sets the depth and the pixels
// from them.
bool ReadFrameRows(CRaster& raster, CDocStream& stream, bool isRedFirst)
{
    // A negative height turns into a huge number here, but it is refused in the next line before
    // the size is used.
    const uint64_t size = uint64_t{raster.bytesPerRow} * uint32_t(raster.height);
    if (raster.width < 1 || raster.height < 1 || size > INT32_MAX) return false;
    if (!stream.ReadBytes(uint32_t(size), raster.pixels)) return false;
    // Has to use the row size as stated, so it comes before the rows are widened.
    raster.bitsPerPixel = DepthOfFrame(raster);
    // The stated bytes stay; rows too short for their pixels get the rest as 0.
    const uint64_t needed = (uint64_t(raster.width) * raster.bitsPerPixel + 7) / 8;
    // A colour-mapped frame 100 pixels wide with rows of 60 bytes gets rows of 100: the 60 are
    // copied to the start of each and 40 zeros follow. Rows longer than needed stay as they are.
    if (raster.bytesPerRow < needed) {
        const uint64_t wanted = needed * uint32_t(raster.height);
        if (wanted > INT32_MAX || !IsPlausible(wanted, size)) return false;
        std::vector<uint8_t> wide(wanted);
        // With a row size of 0 there are no stored pixels to point at, so the loop must not start.
        for (size_t y = 0; y < size_t(raster.height) && raster.bytesPerRow > 0; ++y)
            std::memcpy(&wide[y * needed], &raster.pixels[y * raster.bytesPerRow],
                        raster.bytesPerRow);
        raster.pixels = std::move(wide);
        raster.bytesPerRow = uint32_t(needed);
    }
    // In other types the bytes keep their order; those of a colour-mapped frame are indices into
    // the map, not colours.
    for (int32_t y = 0; isRedFirst && raster.head.frameType == FRAME_BGR && y < raster.height; ++y)
        SwapRedAndBlue({raster.Row(y), raster.bytesPerRow});
    return true;
}

bool WriteFrameRows(const CRaster& raster, CDocStream& stream, bool isRedFirst)
{
    // Without a swap the pixels can go out in one piece, just as they lie in memory.
    if (!isRedFirst || raster.head.frameType != FRAME_BGR) {
        return stream.Write(raster.pixels.data(), uint32_t(raster.pixels.size()));
    }
    // The raster is const, so each row is swapped in a copy.
    std::vector<uint8_t> row(raster.bytesPerRow);
    // Starts with the last row, which lies first in memory, so the order matches that of the
    // unswapped case and of ReadFrameRows.
    for (int32_t y = raster.height - 1; y >= 0; --y) {
        std::memcpy(row.data(), raster.Row(y), row.size());
        SwapRedAndBlue(row);
        if (!stream.Write(row.data(), raster.bytesPerRow)) return false;
    }
    return true;
}

// The size serves only to tell whether there is a frame; the number of bytes read comes from row
// size and height.
bool ReadFrame(CRaster& raster, CChunkStream& stream)
{
    uint32_t size = 0;
    uint16_t type = 0, count = 0, again = 0;
    if (!stream.ReadValue(size)) return false;
    if (size == 0) return true;
    if (!stream.ReadValue(raster.width) || !stream.ReadValue(raster.height) ||
        !stream.ReadValue(type) || !stream.ReadValue(raster.bytesPerRow) ||
        !stream.ReadValue(raster.head.resolution) || !stream.ReadValue(count) ||
        count > kMostColors) {
        return false;
    }
    raster.head.frameType = type;
    std::vector<uint8_t> map;
    if (count > 0) {
        // The repeated count is read to get past it and not compared. The two map values are kept
        // so that WriteFrame can store them again.
        if (!stream.ReadValue(again) || !stream.ReadValue(raster.head.mapBytes) ||
            !stream.ReadValue(raster.head.mapWord) || !stream.ReadBytes(3u * count, map)) {
            return false;
        }
        SwapRedAndBlue(map);
        SetMap(raster, map);
    }
    // Chunks have red first in the pixels as in the map, whatever the version.
    return ReadFrameRows(raster, stream, true);
}

bool WriteFrame(const CRaster& raster, CChunkStream& stream)
{
    const auto size = uint32_t(raster.pixels.size());
    if (!stream.WriteValue(size) || size == 0) return size == 0;
    std::vector<uint8_t> map = MapOf(raster);
    SwapRedAndBlue(map);
    // Stored twice when there are colours. With none, the second count, the map values and the map
    // are all left out, as ReadFrame expects.
    const auto count = uint16_t(raster.palette.size());
    return stream.WriteValue(raster.width) && stream.WriteValue(raster.height) &&
           stream.WriteValue(uint16_t(raster.head.frameType)) &&
           stream.WriteValue(raster.bytesPerRow) && stream.WriteValue(raster.head.resolution) &&
           stream.WriteValue(count) &&
           (count == 0 || (stream.WriteValue(count) && stream.WriteValue(raster.head.mapBytes) &&
                           stream.WriteValue(raster.head.mapWord) &&
                           stream.Write(map.data(), uint32_t(map.size())))) &&
           WriteFrameRows(raster, stream, true);
}

bool ReadFrameRecord(CRaster& raster, CDocStream& stream)
{
    // Records changed to blue first at this version; WriteFrameRecord must draw the line at the
    // same one.
    const bool isRedFirst = stream.GetFormatVersion() < FORMAT_RECORDS_4;
    return stream.ReadFramed(RECORDFRAME_VALUE, [&] {
        uint32_t size = 0, count = 0;
        uint8_t type = 0;
        std::vector<uint8_t> map;
        if (!stream.ReadVarUInt(size)) return false;
        if (size == 0) return true;
        // The count is compared before 3 * count is used, so neither the product nor the buffer
        // can get out of hand.
        if (!stream.ReadValue(type) || !stream.ReadValue(raster.bytesPerRow) ||
            !stream.ReadValue(raster.head.resolution) || !stream.ReadValue(raster.width) ||
            !stream.ReadValue(raster.height) || !stream.ReadVarUInt(count) || count > kMostColors ||
            !stream.ReadBytes(3 * count, map)) {
            return false;
        }
        raster.head.frameType = type;
        if (isRedFirst) SwapRedAndBlue(map);
        SetMap(raster, map);
        return ReadFrameRows(raster, stream, isRedFirst);
    });
}

// An empty frame consists of its size 0 alone. Unlike in a chunk, the colour count is written
// once, even when it is 0, and the two map values are not stored.
bool WriteFrameRecord(const CRaster& raster, CDocStream& stream)
{
    const bool isRedFirst = stream.GetFormatVersion() < FORMAT_RECORDS_4;
    const auto size = uint32_t(raster.pixels.size());
    std::vector<uint8_t> map = MapOf(raster);
    if (isRedFirst) SwapRedAndBlue(map);
    return stream.WriteFramed(RECORDFRAME_VALUE, [&] {
        return stream.WriteVarUInt(size) &&
               (size == 0 || (stream.WriteValue(uint8_t(raster.head.frameType)) &&
                              stream.WriteValue(raster.bytesPerRow) &&
                              stream.WriteValue(raster.head.resolution) &&
                              stream.WriteValue(raster.width) && stream.WriteValue(raster.height) &&
                              stream.WriteVarUInt(uint32_t(raster.palette.size())) &&
                              stream.Write(map.data(), uint32_t(map.size())) &&
                              WriteFrameRows(raster, stream, isRedFirst)));
    });
}

// Without a mask in files that don't know them.
uint32_t StoredKind(const CRaster& raster, bool knowsMasks)
{
    // The caller picks the writer by this result, so a mask image goes out as a plain DIB and its
    // plane is left out.
    return raster.kind == RASTER_MASK && !knowsMasks ? uint32_t{RASTER_DIB} : raster.kind;
}

} // namespace

// ---- images of any kind ----

uint32_t RasterGetStreamSize(const CRaster& raster)
{
    // Counts the chunk form, with 2 bytes for the kind. The 28 are the fixed fields that WriteDib
    // puts before the palette.
    constexpr uint32_t kKindSize = 2, kDibSize = 28, kFrameSize = 18; // less than a frame takes
    const auto size = uint32_t(raster.pixels.size());
    switch (raster.kind) {
    case RASTER_NONE:
        return kKindSize;
    case RASTER_FRAME:
        // WriteFrame stops after the 4 bytes of the size when there are no pixels.
        return kKindSize + (size == 0 ? 4 : kFrameSize + size);
    default: {
        uint32_t colors = 0;
        for (const COLORVALUE& color : raster.palette)
            colors += ColorGetStreamSize(color);
        return kKindSize + kDibSize + colors + GetStoredSize(raster);
    }
    }
}

// Reads into a raster of its own and hands it over only on success; after a failure the caller's
// one is empty, not half filled.
bool RasterRead(CRaster& raster, CChunkStream& stream)
{
    uint16_t kind = 0;
    raster = {};
    if (!stream.ReadValue(kind)) return false;
    CRaster read;
    // The older kinds are converted while reading, so they count as DIBs from here on.
    read.kind = kind == RASTER_FRAME || kind == RASTER_MASK ? kind : uint32_t{RASTER_DIB};
    bool isRead = false;
    switch (kind) {
    case RASTER_NONE:
        return true;
    case RASTER_DIB:
    // A chunk has no room for the plane, so both kinds are read alike.
    case RASTER_MASK:
        isRead = ReadDib(read, stream);
        break;
    case RASTER_FRAME:
        isRead = ReadFrame(read, stream);
        break;
    case RASTER_OLD_DIB:
    case RASTER_OLD_DIB_WORD:
        isRead = ReadOldDib(read, stream, kind == RASTER_OLD_DIB_WORD);
        break;
    // Unknown kinds fail, since nothing tells how many bytes to pass over.
    default:
        break;
    }
    if (isRead) raster = std::move(read);
    return isRead;
}

// Chunks don't know masks, so that kind is always stored as a DIB.
bool RasterWrite(const CRaster& raster, CChunkStream& stream)
{
    const uint32_t kind = StoredKind(raster, false);
    return stream.WriteValue(uint16_t(kind)) &&
           (kind == RASTER_NONE ||
            (kind == RASTER_FRAME ? WriteFrame(raster, stream) : WriteDib(raster, stream)));
}

bool RasterReadRecord(CRaster& raster, CDocStream& stream)
{
    raster = {};
    return stream.ReadFramed(RECORDFRAME_VALUE, [&] {
        uint8_t kind = 0;
        CRaster read;
        if (!stream.ReadValue(kind)) return false;
        // In a record this kind has the same layout as a DIB, unlike in a chunk, where ReadOldDib
        // is needed.
        read.kind = kind == RASTER_OLD_DIB_WORD ? uint32_t{RASTER_DIB} : kind;
        // Stays false for a kind that none of the next lines takes, and the read fails.
        bool isRead = kind == RASTER_NONE;
        if (read.kind == RASTER_DIB) isRead = ReadDibRecord(read, stream);
        if (kind == RASTER_FRAME) isRead = ReadFrameRecord(read, stream);
        if (kind == RASTER_MASK) isRead = ReadMaskRecord(read, stream);
        if (isRead) raster = std::move(read);
        return isRead;
    });
}

bool RasterWriteRecord(const CRaster& raster, CDocStream& stream)
{
    // Every version but this one gets the mask along with the image.
    const uint32_t kind = StoredKind(raster, stream.GetFormatVersion() != FORMAT_RECORDS_3);
    return stream.WriteFramed(RECORDFRAME_VALUE, [&] {
        // One byte for the kind here, against two in a chunk.
        return stream.WriteValue(uint8_t(kind)) &&
               (kind == RASTER_NONE || (kind == RASTER_FRAME  ? WriteFrameRecord(raster, stream)
                                        : kind == RASTER_MASK ? WriteMaskRecord(raster, stream)
                                                              : WriteDibRecord(raster, stream)));
    });
}
