// Pixels of every depth: read, set, filled, inverted and compared. Rows are whole bytes, most
// significant bit first.
#include "raster/raster.h"

#include "geometry/points/rounding.h"
#include "raster/packed_dib.h"
#include "raster/pixel_reader.h"

#include <algorithm>
#include <cstring>

namespace
{

// Makes images, turns them from one stored form into another, and changes their pixels and
// transparency plane in place. Rectangles are first clamped to the image; then a colour becomes a
// palette place, and WalkBytes applies it to whole bytes, with masks at both ends of a row.
// Setting one pixel takes the same path as filling a box. The plane has rows of its own length,
// bottom row first like the pixels, and its functions find their bytes without the pixel rows.
constexpr uint64_t kMostBytes = INT32_MAX;

// One byte is one row of eight pixels, which RasterMakeHatch copies unchanged: set bits take the
// colour for ones, the others that for zeros.
constexpr uint8_t kHatches[kHatchPatterns][8] = {
    // top row first
    {0xbb, 0x77, 0xee, 0xdd, 0xbb, 0x77, 0xee, 0xdd},
    {0xf9, 0xf3, 0xe7, 0xcf, 0x9f, 0x3f, 0x7e, 0xfc},
    {0xcf, 0xcf, 0xcf, 0xcf, 0xcf, 0xcf, 0xcf, 0xcf},
    {0xcc, 0xcc, 0xcc, 0xcc, 0xcc, 0xcc, 0xcc, 0xcc},
    {0x9f, 0x9f, 0x9f, 0x9f, 0x9f, 0x00, 0x9f, 0x9f},
    {0x00, 0xbb, 0xbb, 0xbb, 0x00, 0xbb, 0xbb, 0xbb},
    {0x44, 0x00, 0x11, 0x00, 0x44, 0x00, 0x11, 0x00},
    {0x01, 0xff, 0xff, 0xff, 0x00, 0xff, 0xff, 0xff},
    {0x44, 0x11, 0x44, 0x11, 0x44, 0x11, 0x44, 0x11},
    {0x44, 0x88, 0x11, 0x22, 0x44, 0x88, 0x11, 0x22},
    {0xaa, 0xaa, 0xaa, 0xaa, 0xaa, 0xaa, 0xaa, 0xaa},
    {0xaa, 0xff, 0xaa, 0xff, 0xaa, 0xff, 0xaa, 0xff},
    {0xee, 0xbb, 0xee, 0xbb, 0xee, 0xbb, 0xee, 0xbb},
    {0xbb, 0xff, 0xee, 0xff, 0xbb, 0xff, 0xee, 0xff},
    {0xbf, 0xff, 0xfb, 0xff, 0xbf, 0xff, 0xfb, 0xff},
    {0x7f, 0xfb, 0xdf, 0xfd, 0xbf, 0xf7, 0xfe, 0xef},
    {0x9f, 0x9f, 0xf9, 0x39, 0x27, 0xe7, 0x7e, 0x72},
    {0x9f, 0xff, 0xff, 0xff, 0x9f, 0xff, 0xff, 0xff},
    {0x33, 0xff, 0x3f, 0xff, 0x33, 0xff, 0x3f, 0xff},
    {0xfc, 0xf9, 0xf3, 0xff, 0x9f, 0xcf, 0xe7, 0xff},
    {0xf0, 0xf0, 0xf0, 0xf0, 0x0f, 0x0f, 0x0f, 0x0f},
    {0x80, 0x9f, 0x9f, 0x9f, 0x00, 0xf9, 0xf9, 0xf9},
    {0x9f, 0x3f, 0x7e, 0xfc, 0xf9, 0xf0, 0x66, 0x0f},
    {0xf9, 0xfe, 0x7f, 0x7f, 0x7e, 0xbd, 0xdb, 0xe7},
    {0xf1, 0xf1, 0xe4, 0x0e, 0x1f, 0x1f, 0x4e, 0xe0},
    {0x1e, 0x3e, 0x7e, 0x3e, 0x1e, 0xcc, 0xe0, 0xcc},
    {0xc9, 0xe3, 0xf7, 0xff, 0x00, 0xff, 0x3e, 0x9c},
    {0xff, 0x7e, 0x3c, 0x99, 0xe7, 0xc3, 0x99, 0xff},
    {0x55, 0xea, 0xf5, 0xfa, 0xfd, 0xff, 0xfd, 0xfa},
    {0x38, 0x74, 0xee, 0x47, 0x87, 0xc5, 0xce, 0x5c},
    {0x88, 0x76, 0x70, 0x70, 0x88, 0x67, 0x0f, 0x0f},
    {0x00, 0xfe, 0xfd, 0xfb, 0xf7, 0xef, 0xd5, 0xaa},
};

// One bit per pixel shows light and dark, whatever the palette holds.
bool IsLight(const COLORVALUE& color)
{
    const COLORVALUE::RGBPARTS rgb = ColorGetRGB(color);
    // The division drops the remainder, so a weighted sum below 100 is dark and all else is light:
    // red 3 alone gives 90 and is dark, while 1, 1, 1 gives 100 and is light.
    return (30 * rgb.r + 59 * rgb.g + 11 * rgb.b) / 100 > 0;
}

// Knows depths of 1, 4 and 8 bits only, and needs x inside the row. With 4 bits the left pixel is
// the high half: byte 0xA3 holds place 10, then place 3.
uint32_t GetPlace(const uint8_t* row, int32_t x, uint32_t bitsPerPixel)
{
    switch (bitsPerPixel) {
    case 1:
        return row[x / 8] >> (7 - x % 8) & 1;
    case 4:
        return x % 2 ? row[x / 2] & 0xF : row[x / 2] >> 4;
    default:
        return row[x];
    }
}

void SetBits(uint8_t& byte, uint8_t which, uint8_t value)
{
    // Bits outside `which` keep their value, which protects the neighbours that share a byte with
    // the edge of a box.
    byte = uint8_t((byte & ~which) | (value & which));
}

// The bytes of a row between two columns, the first and the last one under a mask. `change` gets
// each byte and the bits that it may change.
template <class Change>
void WalkBytes(uint8_t* row, int32_t left, int32_t right, uint32_t bitsPerPixel, Change change)
{
    const int32_t perByte = int32_t(8 / bitsPerPixel);
    const int32_t first = left / perByte, last = right / perByte;
    // With 4 bits and columns 1 to 4, the bytes are 0 to 2, begin is 0x0F and end is 0xF0: the
    // right half of the first byte, all of the second, the left half of the third. Columns must be
    // in order and not negative.
    const auto begin = uint8_t(0xFF >> (left % perByte * int32_t(bitsPerPixel)));
    const auto end = uint8_t(0xFF << ((perByte - 1 - right % perByte) * int32_t(bitsPerPixel)));
    if (first == last) {
        // Both edges lie in one byte, so only bits under both masks may change. One-bit columns 2
        // to 4 give 0x3F & 0xF8 = 0x38.
        change(row[first], uint8_t(begin & end));
        return;
    }
    change(row[first], begin);
    for (int32_t i = first + 1; i < last; ++i)
        change(row[i], uint8_t(0xFF));
    change(row[last], end);
}

// Sides that lie outside are pressed into the image; false when none of the box meets it.
bool ClampBox(const CRaster& raster, PIXELBOX& box)
{
    const int32_t width = raster.width, height = raster.height;
    // A box is refused only if it lies wholly past one side; one that merely overlaps goes on to
    // be cut.
    if (!raster.HasPixels() || box.right < 0 || box.bottom < 0 ||
        (box.left >= width && box.right >= width) || (box.top >= height && box.bottom >= height)) {
        return false;
    }
    // Right and bottom come first, because left and top are then capped by them. Afterwards left
    // <= right and top <= bottom hold, as WalkBytes needs. In an image 10 wide, a box from 12 to 5
    // shrinks to column 5.
    box.right = std::min(box.right, width - 1);
    box.bottom = std::min(box.bottom, height - 1);
    box.left = std::min(std::max(box.left, 0), box.right);
    box.top = std::min(std::max(box.top, 0), box.bottom);
    return true;
}

// The byte that shows a palette entry in each of its pixels.
uint8_t Repeated(uint32_t place, uint32_t bitsPerPixel)
{
    // Place 3 of 4 bits becomes 0x33, so any mask from WalkBytes picks the right bits out of the
    // same byte.
    return uint8_t(bitsPerPixel == 1 ? place * 0xFF : bitsPerPixel == 4 ? place * 0x11 : place);
}

// What a frame says of a DIB, and a DIB of a frame.
RASTERHEAD ConvertHead(const CRaster& raster)
{
    // Only the resolution crosses over, and the frame code is derived from the depth; all other
    // fields start at their defaults. 96 dots per inch are about 3779.5 per metre before rounding.
    constexpr double kInchesPerMetre = 1 / 0.0254;
    RASTERHEAD head;
    if (raster.kind == RASTER_FRAME) {
        head.xPixelsPerMetre = head.yPixelsPerMetre =
            GeoRound(raster.head.resolution * kInchesPerMetre);
    } else {
        head.frameType = raster.bitsPerPixel == 8 ? FRAME_COLORMAP : FRAME_BGR;
        head.resolution = GeoRound(raster.head.xPixelsPerMetre / kInchesPerMetre);
    }
    return head;
}

// Padded to four bytes and independent of bytesPerRow: a plane 33 pixels wide has rows of 8 bytes.
size_t MaskRowSize(const CRaster& raster)
{
    return size_t(RasterRowSize(raster.width, 1));
}

} // namespace

// ---- making images ----

CRaster RasterMake(int32_t width, int32_t height, uint32_t bitsPerPixel,
                   std::span<const COLORVALUE> palette, uint32_t kind)
{
    // A negative width would turn into a huge unsigned number, so it counts as 0 here and is
    // refused below. The sizes are 64 bits wide so that the product is compared before it could
    // wrap. Three pixels of 24 bits need 9 bytes and get 12.
    const uint64_t rowSize = RasterRowSize(std::max(width, 0), bitsPerPixel);
    if (width < 1 || height < 1 || rowSize * uint64_t(height) > kMostBytes) return {};
    CRaster raster;
    raster.kind = kind;
    raster.width = width;
    raster.height = height;
    raster.bitsPerPixel = bitsPerPixel;
    raster.bytesPerRow = uint32_t(rowSize);
    raster.pixels.resize(size_t(rowSize) * size_t(height));
    if (kind == RASTER_FRAME)
        raster.head.frameType = bitsPerPixel == 8 ? FRAME_COLORMAP : FRAME_BGR;
    // With no colours given the palette stays empty, which is not the same as black: a frame then
    // shows greys.
    if (!palette.empty()) RasterSetPalette(raster, palette);
    return raster;
}

CRaster RasterMakeHatch(uint32_t index, const COLORVALUE& zeros, const COLORVALUE& ones)
{
    if (index >= kHatchPatterns) return {};
    const COLORVALUE colors[] = {zeros, ones};
    CRaster raster = RasterMake(8, 8, 1, colors);
    // Eight rows of four bytes make 32. Only the first byte of each row holds pixels; the rest is
    // padding.
    raster.head.imageSize = uint32_t(raster.pixels.size());
    for (int32_t y = 0; y < raster.height; ++y)
        *raster.Row(y) = kHatches[index][y];
    return raster;
}

void RasterSetPalette(CRaster& raster, std::span<const COLORVALUE> colors)
{
    // Depths without a palette have a count of 0, so setting one on 24 bits leaves it empty. The
    // colours must not be a view of this image's own palette, since assign may not read from the
    // vector that it overwrites.
    const uint32_t count = RasterColorCount(raster.bitsPerPixel);
    raster.palette.assign(colors.begin(), colors.begin() + std::min<size_t>(colors.size(), count));
    raster.palette.resize(count, GreBlack);
}

void RasterFlipRows(CRaster& raster)
{
    if (!raster.HasPixels()) return;
    // Stopping at half the height swaps each pair once; going on would swap them back. The middle
    // row of an odd height stays where it is.
    for (int32_t y = 0; y < raster.height / 2; ++y) {
        uint8_t* const row = raster.Row(y);
        std::swap_ranges(row, row + raster.bytesPerRow, raster.Row(raster.height - 1 - y));
    }
}

CRaster RasterToKind(const CRaster& raster, uint32_t kind)
{
    if (!raster || raster.kind == kind) return raster;
    // Only plain pixels can be copied or read below, so others are unpacked first. If that yields
    // no image, the check above returns it as it is.
    if (kind == RASTER_FRAME && !raster.HasPlainPixels())
        return RasterToKind(RasterUnpack(raster), kind);
    CRaster other = raster;
    const bool wasFrame = raster.kind == RASTER_FRAME;
    other.kind = kind;
    if (kind != RASTER_MASK) other.mask.clear();
    // DIBs with and without a mask share one kind of head, so it is converted only on the way into
    // or out of a frame.
    if (wasFrame || kind == RASTER_FRAME) other.head = ConvertHead(raster);
    if (wasFrame && !raster.palette.empty()) {
        // A frame may have brought fewer colours than its depth allows; this fills up with black.
        RasterSetPalette(other, raster.palette);
    } else if (wasFrame) {
        // The greys that a frame shows by rule must become real entries, because a DIB without a
        // palette has none. With 4 bits they are 17 apart, from 0 to 255.
        for (uint32_t i = 0; i < RasterColorCount(raster.bitsPerPixel); ++i) {
            const uint8_t grey = RasterGreyOf(i, raster.bitsPerPixel);
            other.palette.push_back(ColorRGB(grey, grey, grey));
        }
    }
    // Frames take no pixels below 8 bits, and the inks of a 32-bit frame mean nothing in a DIB.
    // Both are rewritten as 24-bit colours.
    const bool needsColors = (kind == RASTER_FRAME && raster.bitsPerPixel < 8) ||
                             (wasFrame && raster.bitsPerPixel == 32);
    const uint64_t rowSize = RasterRowSize(raster.width, raster.bitsPerPixel);
    // If depth and row length already fit, the copy with its new head is enough.
    if (!raster.HasPixels() || (!needsColors && rowSize == raster.bytesPerRow)) return other;

    // Frames have 8 or 24 bits, and rows of their own length.
    const uint32_t bits = needsColors ? 24 : raster.bitsPerPixel;
    // With 24 bits RasterMake leaves the palette empty, as the colours now stand in the pixels.
    CRaster made = RasterMake(raster.width, raster.height, bits, other.palette, kind);
    made.head = other.head;
    // The stored size belonged to the old rows; 0 lets the new rows decide.
    made.head.imageSize = 0;
    for (int32_t y = 0; y < made.height; ++y) {
        if (!needsColors) {
            // The shorter length keeps the copy inside both rows; whatever a longer new row has
            // left stays 0.
            std::memcpy(made.Row(y), raster.Row(y), std::min(made.bytesPerRow, raster.bytesPerRow));
            continue;
        }
        for (int32_t x = 0; x < made.width; ++x)
            RasterSetPixel(made, {x, y}, RasterGetPixel(raster, {x, y}));
    }
    // The plane does not depend on the depth, so it moves over unchanged. It was emptied above
    // unless the new kind keeps one.
    made.mask = std::move(other.mask);
    return made;
}

// ---- pixels ----

COLORVALUE RasterGetPixel(const CRaster& raster, POINT point)
{
    if (!raster.HasPixels() || !raster.Contains(point)) return GreWhite;
    const uint8_t* const row = raster.Row(point.y);
    switch (raster.bitsPerPixel) {
    case 1:
    case 4:
    case 8: {
        const uint32_t place = GetPlace(row, point.x, raster.bitsPerPixel);
        // A value past the end of a palette is black. Only when there is no palette does the kind
        // decide: grey for a frame, white for a DIB.
        if (place < raster.palette.size()) return raster.palette[place];
        if (!raster.palette.empty()) return GreBlack;
        const uint8_t grey = RasterGreyOf(place, raster.bitsPerPixel);
        return raster.kind == RASTER_FRAME ? ColorRGB(grey, grey, grey) : GreWhite;
    }
    case 24: {
        // Bytes lie in the order blue, green, red.
        const uint8_t* const pixel = row + 3 * size_t(point.x);
        return ColorRGB(pixel[2], pixel[1], pixel[0]);
    }
    case 32: {
        if (raster.kind != RASTER_FRAME) return {};
        const BGR color = InksToBgr(row + 4 * size_t(point.x));
        return ColorRGB(color.r, color.g, color.b);
    }
    default:
        return {};
    }
}

uint32_t RasterNearestColor(std::span<const COLORVALUE> palette, COLORREF color)
{
    const BGR wanted = ToBgr(color);
    uint32_t best = 0;
    // The greatest possible distance is 3 * 255 * 255 = 195075, so an int holds it and the first
    // entry always replaces this start value. An empty palette answers 0.
    int least = INT32_MAX;
    for (uint32_t i = 0; i < palette.size(); ++i) {
        const BGR entry = ToBgr(ColorToColorRef(palette[i]));
        const int r = wanted.r - entry.r, g = wanted.g - entry.g, b = wanted.b - entry.b;
        const int distance = r * r + g * g + b * b;
        if (distance > least) continue; // among equals the last one wins
        least = distance;
        best = i;
    }
    return best;
}

void RasterSetPixel(CRaster& raster, POINT point, const COLORVALUE& color)
{
    // Each call looks for the nearest colour anew; for an area, one RasterFillRect does that
    // search once.
    if (raster.Contains(point)) RasterFillRect(raster, {point.x, point.y, point.x, point.y}, color);
}

void RasterFillRect(CRaster& raster, const PIXELBOX& area, const COLORVALUE& color)
{
    PIXELBOX box = area;
    if (!ClampBox(raster, box)) return;
    const uint32_t bits = raster.bitsPerPixel;
    if (bits == 24) {
        const BGR pixel = ToBgr(ColorToColorRef(color));
        for (int32_t y = box.top; y <= box.bottom; ++y) {
            uint8_t* to = raster.Row(y) + 3 * size_t(box.left);
            for (int32_t x = box.left; x <= box.right; ++x, to += 3)
                std::memcpy(to, &pixel, sizeof pixel);
        }
        return;
    }
    // Other depths, such as inks, are left untouched.
    if (bits != 1 && bits != 4 && bits != 8) return;
    // Without a palette there is nothing to match the colour against, except in a frame, whose
    // values are greys themselves.
    if (bits != 1 && raster.palette.empty() && raster.kind != RASTER_FRAME) return;
    uint32_t place;
    if (bits == 1) {
        // One bit does not ask the palette: light sets the bit, dark clears it.
        place = IsLight(color);
    } else if (raster.palette.empty()) { // greys
        const COLORVALUE::RGBPARTS rgb = ColorGetRGB(color);
        // The weights sum to 100. In a frame of 8 bits, full red gives 7650 / 100 = place 76.
        place = uint32_t((30 * rgb.r + 59 * rgb.g + 11 * rgb.b) / 100);
    } else {
        place = RasterNearestColor(raster.palette, ColorToColorRef(color));
    }
    const uint8_t value = Repeated(place, bits);
    for (int32_t y = box.top; y <= box.bottom; ++y) {
        WalkBytes(raster.Row(y), box.left, box.right, bits,
                  [&](uint8_t& byte, uint8_t which) { SetBits(byte, which, value); });
    }
}

void RasterInvertRect(CRaster& raster, const PIXELBOX& area)
{
    PIXELBOX box = area;
    if (raster.kind == RASTER_FRAME || !ClampBox(raster, box)) return;
    const uint32_t bits = raster.bitsPerPixel;
    if (bits == 24) {
        for (int32_t y = box.top; y <= box.bottom; ++y) {
            uint8_t* const row = raster.Row(y);
            // Flipping all bits of a byte turns v into 255 - v, so a second call restores the
            // pixels.
            for (size_t i = 3 * size_t(box.left); i < 3 * (size_t(box.right) + 1); ++i)
                row[i] ^= 0xFF;
        }
        return;
    }
    if (bits != 1 && raster.palette.empty()) return;
    // Worked out once per call, so the palette is not searched for each pixel.
    std::array<uint8_t, 256> inverse{}; // of places in the palette
    for (uint32_t i = 0; bits != 1 && i < raster.palette.size(); ++i) {
        // The mask drops the top byte, which is no colour: 0x0000FF becomes 0xFFFF00. The nearest
        // entry may be a poor match, so with a palette a second inversion need not restore the
        // picture.
        const COLORREF opposite = ~ColorToColorRef(raster.palette[i]) & 0xFFFFFF;
        inverse[i] = uint8_t(RasterNearestColor(raster.palette, opposite));
    }
    for (int32_t y = box.top; y <= box.bottom; ++y) {
        WalkBytes(raster.Row(y), box.left, box.right, bits, [&](uint8_t& byte, uint8_t which) {
            // The whole byte is inverted, both halves separately with 4 bits; SetBits then takes
            // over only the pixels inside the box.
            const auto opposite = uint8_t(bits == 1   ? ~byte
                                          : bits == 4 ? inverse[byte >> 4] << 4 | inverse[byte & 15]
                                                      : inverse[byte]);
            SetBits(byte, which, opposite);
        });
    }
}

bool RasterIsEqual(const CRaster& a, const CRaster& b)
{
    const bool isFrame = a.kind == RASTER_FRAME;
    if (isFrame ? b.kind != RASTER_FRAME : b.kind != RASTER_DIB || !a) return false;
    // Stored data is compared, with heads and row padding, so the same picture at another depth or
    // resolution is different.
    return a.width == b.width && a.height == b.height && a.bitsPerPixel == b.bitsPerPixel &&
           a.bytesPerRow == b.bytesPerRow && a.head == b.head && a.pixels == b.pixels &&
           std::ranges::equal(a.palette, b.palette, ColorIsEqual);
}

// ---- transparency ----

bool RasterIsMaskPixel(const CRaster& raster, POINT point)
{
    if (!raster.Contains(point)) return false;
    if (raster.mask.empty()) {
        // Without a plane, only an image of one bit can have clear pixels, and there a set bit is
        // clear.
        return raster.onesAreClear && raster.IsMonochrome() && raster.HasPixels() &&
               GetPlace(raster.Row(point.y), point.x, 1);
    }
    const size_t row = size_t(raster.height - 1 - point.y) * MaskRowSize(raster);
    // In the plane a set bit is opaque, hence the negation.
    return !GetPlace(&raster.mask[row], point.x, 1);
}

CRaster RasterGetOpacity(const CRaster& raster)
{
    const bool clearBit = raster.mask.empty();
    // The bits are not changed; the palette gives them their sense. Ones are opaque in a plane, so
    // white, but clear in one-bit pixels, so black.
    const COLORVALUE colors[]{clearBit ? GreWhite : GreBlack, clearBit ? GreBlack : GreWhite};
    CRaster made = RasterMake(raster.width, raster.height, 1, colors);
    // Taken over byte for byte, so the image needs a plane or else one-bit pixels, with rows of
    // the length that RasterMake gives.
    if (made) made.pixels = clearBit ? raster.pixels : raster.mask;
    return made;
}

void RasterInitMask(CRaster& raster, bool isClear)
{
    // Replaces any earlier plane, so marks set before are lost.
    raster.mask.assign(MaskRowSize(raster) * size_t(raster.height), isClear ? 0 : 0xFF);
    // A frame keeps its kind even with a plane.
    if (raster.kind == RASTER_DIB) raster.kind = RASTER_MASK;
}

void RasterSetMaskBit(CRaster& raster, POINT point, bool isOpaque)
{
    if (raster.mask.empty() || !raster.Contains(point)) return;
    const size_t row = size_t(raster.height - 1 - point.y) * MaskRowSize(raster);
    // Column 10 is bit 0x20 of the second byte.
    const auto bit = uint8_t(0x80 >> point.x % 8);
    SetBits(raster.mask[row + size_t(point.x) / 8], bit, isOpaque ? bit : 0);
}

void RasterSetMaskRows(CRaster& raster, const CRaster& oneBit)
{
    // Starts clear, so what the other image does not cover stays transparent.
    RasterInitMask(raster, true);
    const int32_t rows = std::min(raster.height, oneBit.height); // bottom-up, like the plane's
    // Whole bytes are copied: a width of 10 takes 2. The two images may have rows of different
    // lengths, so each offset below uses its own.
    const size_t size = (size_t(std::min(raster.width, oneBit.width)) + 7) / 8;
    for (size_t row = 0; oneBit.HasPixels() && row < size_t(rows); ++row) {
        std::memcpy(&raster.mask[row * MaskRowSize(raster)],
                    &oneBit.pixels[row * oneBit.bytesPerRow], size);
    }
}

void RasterMarkColorRange(CRaster& raster, COLORREF low, COLORREF high, bool isClear)
{
    // A new plane starts as the opposite of the mark. An existing one keeps its bits outside the
    // range, so several ranges can be added by one call each.
    if (raster.mask.empty()) RasterInitMask(raster, !isClear);
    const BGR from = ToBgr(low), to = ToBgr(high);
    for (POINT at{0, 0}; at.y < raster.height; ++at.y) {
        for (at.x = 0; at.x < raster.width; ++at.x) {
            const COLORVALUE::RGBPARTS rgb = ColorGetRGB(RasterGetPixel(raster, at));
            // Both limits belong to the range, and each channel must lie within its own.
            if (rgb.r >= from.r && rgb.r <= to.r && rgb.g >= from.g && rgb.g <= to.g &&
                rgb.b >= from.b && rgb.b <= to.b) {
                RasterSetMaskBit(raster, at, !isClear);
            }
        }
    }
}

void RasterBuildMask(CRaster& raster, COLORREF low, COLORREF high, bool isClear)
{
    // The fresh plane forgets earlier ranges, unlike a call of RasterMarkColorRange alone.
    RasterInitMask(raster, !isClear);
    RasterMarkColorRange(raster, low, high, isClear);
}
