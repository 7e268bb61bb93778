// Pixels of every depth as 32-bit values, and colours as pixels. Colours up to 8 bits go through
// the surface's own table.
#include "platform/pixels/surface.h"

#include <algorithm>
#include <array>
#include <climits>
#include <new>

namespace
{

constexpr RGBQUAD kSixteenColors[16] = {
    {0, 0, 0, 0},       {0, 0, 128, 0},   {0, 128, 0, 0},   {0, 128, 128, 0},
    {128, 0, 0, 0},     {128, 0, 128, 0}, {128, 128, 0, 0}, {192, 192, 192, 0},
    {128, 128, 128, 0}, {0, 0, 255, 0},   {0, 255, 0, 0},   {0, 255, 255, 0},
    {255, 0, 0, 0},     {255, 0, 255, 0}, {255, 255, 0, 0}, {255, 255, 255, 0}};

// The sixteen colours at both ends, a cube of 6 x 6 x 6 colours and 24 greys between them.
std::vector<RGBQUAD> MakeEightBitColors()
{
    std::vector<RGBQUAD> colors(kSixteenColors, kSixteenColors + 8);
    for (int i = 0; i < 216; ++i) {
        colors.push_back({uint8_t(i % 6 * 51), uint8_t(i / 6 % 6 * 51), uint8_t(i / 36 * 51), 0});
    }
    for (int i = 1; i <= 24; ++i) {
        const auto grey = uint8_t(i * 255 / 25);
        colors.push_back({grey, grey, grey, 0});
    }
    colors.insert(colors.end(), kSixteenColors + 8, kSixteenColors + 16);
    return colors;
}

std::vector<RGBQUAD> InitialColors(int bits)
{
    if (bits == 4) return {std::begin(kSixteenColors), std::end(kSixteenColors)};
    if (bits != 8) return {};
    // Still there when the last static objects go.
    static const auto& colors = *new std::vector(MakeEightBitColors());
    return colors;
}

// Rows of borrowed pixels may begin at any address.
template <class T> T Load(const uint8_t* address)
{
    T value;
    std::memcpy(&value, address, sizeof value);
    return value;
}

template <class T> void Store(uint8_t* address, uint32_t value)
{
    const T narrow = T(value);
    std::memcpy(address, &narrow, sizeof narrow);
}

// Whether bytes after the row belong to the surface too, so that its last pixel may be read as part
// of a longer word.
bool IsFollowed(const Surface& surface, int y)
{
    return surface.stride > 0 ? y + 1 < surface.height : y > 0;
}

// Pixels of three bytes, side by side: eight at a time, and as many as that gives. Reads beyond the
// last one. Not inlined, for compilers only make vector code of it alone.
[[gnu::noinline]] int ReadEights(const uint8_t* from, int count, uint32_t* pixels)
{
    const int end = count - count % 8;
    for (int i = 0; i < end; i += 8, from += 24) {
        std::array<uint64_t, 4> pairs;
        for (size_t j = 0; j < pairs.size(); ++j) {
            const auto pair = Load<uint64_t>(from + 6 * j);
            pairs[j] = (pair & 0xFFFFFF) | (pair << 8 & 0xFFFFFF00000000);
        }
        std::memcpy(pixels + i, pairs.data(), sizeof pairs);
    }
    return end;
}

// The same from anywhere in a row, four at a time: compilers leave a loop of single ones as it is.
template <class Place>
ptrdiff_t ReadFours(const uint8_t* row, ptrdiff_t count, Place place, uint32_t* pixels)
{
    const ptrdiff_t end = count - count % 4;
    for (ptrdiff_t i = 0; i < end; i += 4) {
        for (ptrdiff_t j = i; j < i + 4; ++j) {
            pixels[j] = Load<uint32_t>(row + place(j, 3)) & 0xFFFFFF;
        }
    }
    return end;
}

// The pixels of row y whose places the function names, in bytes or, where several share one, in
// pixels. It is told the size of a pixel.
template <class Place>
void ReadRow(const Surface& surface, int y, ptrdiff_t count, Place place, uint32_t* pixels)
{
    const uint8_t* row = surface.Row(y);
    switch (surface.bits) {
    case 32:
        for (ptrdiff_t i = 0; i < count; ++i) {
            pixels[i] = Load<uint32_t>(row + place(i, 4)) & 0xFFFFFF;
        }
        break;
    case 24:
        for (ptrdiff_t i = IsFollowed(surface, y) ? ReadFours(row, count, place, pixels) : 0;
             i < count; ++i) {
            const uint8_t* pixel = row + place(i, 3);
            pixels[i] = uint32_t(pixel[0] | pixel[1] << 8 | pixel[2] << 16);
        }
        break;
    case 16:
        for (ptrdiff_t i = 0; i < count; ++i) {
            pixels[i] = Load<uint16_t>(row + place(i, 2)) & 0x7FFF;
        }
        break;
    case 8:
        for (ptrdiff_t i = 0; i < count; ++i) {
            pixels[i] = row[place(i, 1)];
        }
        break;
    case 4: // the first pixel of a byte is its high half
        for (ptrdiff_t i = 0; i < count; ++i) {
            const ptrdiff_t x = place(i, 1);
            pixels[i] = row[x >> 1] >> (~x & 1) * 4 & 15;
        }
        break;
    case 1: // the first pixel of a byte is its highest bit
        for (ptrdiff_t i = 0; i < count; ++i) {
            const ptrdiff_t x = place(i, 1);
            pixels[i] = row[x >> 3] >> (~x & 7) & 1;
        }
        break;
    }
}

// Sets the bits of the mask, which begins at the shift, in one byte.
void PutBits(uint8_t& byte, uint32_t pixel, uint32_t mask, ptrdiff_t shift)
{
    byte = uint8_t((byte & ~(mask << shift)) | (pixel & mask) << shift);
}

} // namespace

Surface::Surface(int width, int height, int planes, int bits, bool bottomUp)
    : width(width), height(height), planes(planes), bits(planes == 4 ? 4 : bits),
      colors(InitialColors(this->bits))
{
    if (!HasSoundSize(width, height, this->bits)) throw std::bad_alloc();
    const int64_t rowBytes = RowBytes(width, this->bits, 4);
    memory.reset(static_cast<uint8_t*>(std::calloc(size_t(height), size_t(rowBytes))));
    if (!memory) throw std::bad_alloc();
    stride = bottomUp ? -rowBytes : rowBytes;
    top = memory.get() + (bottomUp ? rowBytes * (height - 1) : 0);
}

Surface::Surface(const Surface& other)
    : Surface(other.width, other.height, other.planes, other.bits, other.stride < 0)
{
    colors = other.colors;
    isShared = other.isShared;
    const auto rowBytes = size_t(RowBytes(width, bits, 1));
    for (int y = 0; y < height; ++y) {
        std::memcpy(Row(y), other.Row(y), rowBytes);
    }
}

Surface::Surface(int width, int height, int bits, const uint8_t* top, ptrdiff_t stride)
    : width(width), height(height), bits(bits), top(const_cast<uint8_t*>(top)), stride(stride),
      isShared(true)
{
}

uint32_t Surface::GetPixel(int x, int y) const
{
    uint32_t pixel = 0;
    ReadPixels(x, y, 1, &pixel);
    return pixel;
}

void Surface::SetPixel(int x, int y, uint32_t pixel)
{
    WritePixels(x, y, 1, &pixel);
}

void Surface::ReadPixels(int x, int y, int count, uint32_t* pixels) const
{
    if (bits == 24) {
        const int end = IsFollowed(*this, y) ? width : width - 1;
        const int done = ReadEights(Row(y) + ptrdiff_t{x} * 3, std::min(count, end - x), pixels);
        x += done;
        count -= done;
        pixels += done;
    }
    ReadRow(*this, y, count, [x](ptrdiff_t i, int size) { return (x + i) * size; }, pixels);
}

void Surface::ReadPlaces(std::span<const int> places, int y, uint32_t* pixels) const
{
    ReadRow(
        *this, y, std::ssize(places),
        [places](ptrdiff_t i, int) { return ptrdiff_t{places[size_t(i)]}; }, pixels);
}

void Surface::WritePixels(int x, int y, int count, const uint32_t* pixels)
{
    uint8_t* row = Row(y);
    switch (bits) {
    case 32:
        row += ptrdiff_t{x} * 4;
        for (int i = 0; i < count; ++i) {
            Store<uint32_t>(row + ptrdiff_t{i} * 4, pixels[i] & 0xFFFFFF);
        }
        break;
    case 24:
        row += ptrdiff_t{x} * 3;
        for (int i = 0; i < count; ++i, row += 3) {
            row[0] = uint8_t(pixels[i]);
            row[1] = uint8_t(pixels[i] >> 8);
            row[2] = uint8_t(pixels[i] >> 16);
        }
        break;
    case 16:
        row += ptrdiff_t{x} * 2;
        for (int i = 0; i < count; ++i) {
            Store<uint16_t>(row + ptrdiff_t{i} * 2, pixels[i] & 0x7FFF);
        }
        break;
    case 8:
        for (int i = 0; i < count; ++i) {
            row[x + i] = uint8_t(pixels[i]);
        }
        break;
    case 4:
        for (ptrdiff_t at = x; at < x + ptrdiff_t{count}; ++at) {
            PutBits(row[at >> 1], *pixels++, 15, (~at & 1) * 4);
        }
        break;
    case 1:
        for (ptrdiff_t at = x; at < x + ptrdiff_t{count}; ++at) {
            PutBits(row[at >> 3], *pixels++, 1, ~at & 7);
        }
        break;
    }
}

uint32_t Surface::PixelOf(COLORREF color) const
{
    const uint32_t red = color & 0xFF, green = color >> 8 & 0xFF, blue = color >> 16 & 0xFF;
    if (!colors.empty()) {
        uint32_t nearest = 0;
        int least = INT_MAX;
        for (size_t i = 0; i < colors.size() && least > 0; ++i) {
            const RGBQUAD& entry = colors[i];
            const int distance =
                ColorDistance(color, RGB(entry.rgbRed, entry.rgbGreen, entry.rgbBlue));
            if (distance < least) {
                least = distance;
                nearest = uint32_t(i);
            }
        }
        return nearest;
    }
    if (bits == 1) return (30 * red + 59 * green + 11 * blue) / 100 >= 128;
    if (bits == 16) return red >> 3 << 10 | green >> 3 << 5 | blue >> 3;
    return red << 16 | green << 8 | blue;
}

COLORREF Surface::ColorOf(uint32_t pixel) const
{
    if (bits <= 8 && !colors.empty()) {
        if (pixel >= colors.size()) return RGB(0, 0, 0);
        const RGBQUAD& entry = colors[pixel];
        return RGB(entry.rgbRed, entry.rgbGreen, entry.rgbBlue);
    }
    if (bits == 1) return pixel ? RGB(255, 255, 255) : RGB(0, 0, 0);
    if (bits == 16) {
        const auto widen = [](uint32_t value) { return (value & 31) << 3 | (value & 31) >> 2; };
        return RGB(widen(pixel >> 10), widen(pixel >> 5), widen(pixel));
    }
    return RGB(pixel >> 16, pixel >> 8, pixel);
}

bool Surface::HasFormatOf(const Surface& other) const
{
    return bits == other.bits && colors.size() == other.colors.size() &&
           std::equal(colors.begin(), colors.end(), other.colors.begin(),
                      [](const RGBQUAD& a, const RGBQUAD& b) {
                          return a.rgbRed == b.rgbRed && a.rgbGreen == b.rgbGreen &&
                                 a.rgbBlue == b.rgbBlue;
                      });
}
