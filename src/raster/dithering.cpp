// A colour between two levels takes the upper one in as many pixels of an 8 by 8 square as its
// share of the step. Everything that can be known before is in tables.
#include "raster/dithering.h"

#include "raster/pixel_reader.h"

#include <algorithm>

namespace
{

// Colours become places in small palettes by ordered dithering. Tables or plain arithmetic give
// the share of each part of a colour in the step between two levels, in 64ths; the position of the
// pixel gives a threshold from 0 to 63, and a larger share takes the upper level. DibConvertRows
// gathers a row of colours, single ones or averages, and hands it to DitherRow, which uses the
// same pickers as the functions for single pixels. The pickers compute places from the order of
// the palettes, so neither can change without the other.
constexpr COLORREF kNearestInPalette = 0x02000000;
constexpr uint32_t kMostColors = 1024; // of a palette
constexpr uint8_t kMayBeAnimated = 1;  // flag of an entry

constexpr uint8_t kCubeLevels[] = {0, 64, 128, 160, 192, 255};
constexpr uint8_t kGreyLevels[] = {0,   16,  32,  48,  64,  80,  96,  112, 120, 128, 136, 144, 152,
                                   160, 168, 176, 184, 192, 200, 208, 216, 224, 232, 240, 248, 255};
constexpr uint8_t kFourGreyLevels[] = {0, 128, 192, 255};
constexpr uint32_t kCubeColors = 216;

// Red is the slowest to change. The greys that the cube lacks come last.
constexpr auto kEnginePalette = [] {
    // The cube fills 6 x 6 x 6 = 216 places. Of the 26 grey levels it holds 6 already, so 20
    // follow and the array is exactly full at 236. Another level in either list needs another
    // kEngineColors.
    std::array<COLORVALUE, kEngineColors> palette;
    for (uint32_t i = 0; i < kCubeColors; ++i)
        palette[i] = ColorRGB(kCubeLevels[i / 36], kCubeLevels[i / 6 % 6], kCubeLevels[i % 6]);
    uint32_t place = kCubeColors;
    for (const uint8_t grey : kGreyLevels) {
        if (std::ranges::find(kCubeLevels, grey) == std::end(kCubeLevels))
            palette[place++] = ColorRGB(grey, grey, grey);
    }
    return palette;
}();

constexpr auto kGreyPlaces = [] { // of the grey levels in the palette
    // Greys lie in two parts of the palette, so their places are looked up once: 64 is in the cube
    // at 36 + 6 + 1 = 43, while 16 is the first of the added ones, at 216.
    std::array<uint8_t, std::size(kGreyLevels)> places{};
    for (size_t i = 0; i < places.size(); ++i) {
        const auto* const entry =
            std::ranges::find_if(kEnginePalette, [&](const COLORVALUE& color) {
                return std::ranges::all_of(std::span(color.bytes).first(3),
                                           [&](uint8_t part) { return part == kGreyLevels[i]; });
            });
        places[i] = uint8_t(entry - kEnginePalette.begin());
    }
    return places;
}();

// Black, dark greys, a cube of five levels with blue the fastest to change, light greys, black.
constexpr auto kHalftones = [] {
    // 5 blacks, 50 dark greys, 125 colours and the 51 greys from 50 to 100 percent make 231
    // entries. The last 5 are never added and stay black.
    constexpr int kBlacks = 5, kDarkGreys = 50, kLevels = 5;
    std::array<PALETTEENTRY, kEngineColors> entries{};
    size_t place = kBlacks;
    const auto add = [&](int red, int green, int blue) {
        entries[place++] = {uint8_t(red), uint8_t(green), uint8_t(blue), 0};
    };
    const auto addGrey = [&](int percent) {
        const int grey = (percent * 255 + 50) / 100;
        add(grey, grey, grey);
    };
    // The fifth level would be 4 * 64 = 256, which a byte can't hold, hence the limit.
    const auto levelOf = [](int i) { return std::min(i % kLevels * 64, 255); };
    for (int i = 0; i < kDarkGreys; ++i)
        addGrey(i);
    for (int i = 0; i < kLevels * kLevels * kLevels; ++i)
        add(levelOf(i / (kLevels * kLevels)), levelOf(i / kLevels), levelOf(i));
    for (int i = kDarkGreys; i <= 100; ++i)
        addGrey(i);
    for (PALETTEENTRY& entry : entries)
        entry.peFlags = kMayBeAnimated;
    return entries;
}();

constexpr COLORVALUE kTwoColors[] = {GreBlack, GreWhite};
constexpr COLORVALUE kSixteenColors[] = {
    GreBlack,
    ColorRGB(128, 0, 0),
    ColorRGB(0, 128, 0),
    ColorRGB(128, 128, 0),
    ColorRGB(0, 0, 128),
    ColorRGB(128, 0, 128),
    ColorRGB(0, 128, 128),
    GreGrey,
    GreLightGrey,
    GreRed,
    GreGreen,
    ColorRGB(255, 255, 0),
    GreBlue,
    ColorRGB(255, 0, 255),
    ColorRGB(0, 255, 255),
    GreWhite,
};

// Which level lies below each value, and how far above it the value is, in 64ths of the step.
struct STEPS {
    // A value that is itself a level counts as the end of the step below it, with a full share: in
    // the cube, 128 has level 1 below it and a share of 64. This also keeps level + 1 inside the
    // array at 255. Levels must begin with 0, rise, and end with 255; the entries of 0 stay 0.
    template <size_t kCount> constexpr explicit STEPS(const uint8_t (&levels)[kCount])
    {
        for (uint32_t value = 1, level = 0; value < 256; ++value) {
            if (value > levels[level + 1]) ++level;
            const uint32_t step = uint32_t(levels[level + 1] - levels[level]);
            below[value] = uint8_t(level);
            share[value] = uint8_t((value - levels[level]) * 64 / step);
        }
    }

    // Thresholds end at 63, so a share of 64 takes the upper level everywhere and 0 nowhere. In
    // the cube, 96 is halfway from 64 to 128: its share of 32 exceeds 32 of the 64 thresholds.
    constexpr uint32_t Pick(uint8_t value, uint32_t threshold) const
    {
        return below[value] + uint32_t(share[value] > threshold);
    }
    constexpr bool IsLevel(uint8_t value) const { return value == 0 || share[value] == 64; }

    std::array<uint8_t, 256> below{}, share{};
};

constexpr STEPS kCube(kCubeLevels), kGreys(kGreyLevels);
constexpr STEPS kFourGreys = [] {
    STEPS steps(kFourGreyLevels);
    // A value of 1 gets a share of 1 instead of 0, and 128 still gets 64, a full step.
    for (uint32_t value = 0; value <= kFourGreyLevels[1]; ++value) // rounded up on the first step
        steps.share[value] = uint8_t((value + 1) / 2);
    return steps;
}();

constexpr auto kThresholds = [] { // neighbours differ as much as they can
    // Each number from 0 to 63 occurs once, so a share of n is exceeded by exactly n pixels. The
    // lowest bits of the position weigh most: row 0, column 0 has 0, and the next row has 16 * 3 =
    // 48.
    constexpr uint8_t kSquare[2][2] = {{0, 2}, {3, 1}};
    std::array<std::array<uint8_t, 8>, 8> thresholds{};
    for (size_t row = 0; row < 8; ++row) {
        for (size_t column = 0; column < 8; ++column) {
            thresholds[row][column] =
                uint8_t(16 * kSquare[row % 2][column % 2] +
                        4 * kSquare[row / 2 % 2][column / 2 % 2] + kSquare[row / 4][column / 4]);
        }
    }
    return thresholds;
}();

uint8_t PickOf256(const BGR& color, uint32_t threshold)
{
    if (color.r == color.g && color.g == color.b)
        return kGreyPlaces[kGreys.Pick(color.r, threshold)];
    return uint8_t(kCube.Pick(color.r, threshold) * 36 + kCube.Pick(color.g, threshold) * 6 +
                   kCube.Pick(color.b, threshold));
}

uint8_t PickOf16(const BGR& color, uint32_t threshold)
{
    // Nearly equal parts are taken as grey, judged by red alone, and use the four greys at places
    // 0, 7, 8 and 15. Without this they would break up into coloured dots.
    const auto [least, most] = std::minmax({color.r, color.g, color.b});
    if (most - least < 6) {
        constexpr uint8_t kPlaces[] = {0, 7, 8, 15};
        return kPlaces[kFourGreys.Pick(color.r, threshold)];
    }
    // Dark colours are mixed from parts of 128, others from parts of 255. Red of 200 is shown by
    // 201 / 4 = 50 of 64 pixels, red of 100 by 101 / 2 = 50 of the darker red.
    const bool isDark = most <= 128;
    const auto shows = [&](uint8_t part) {
        return uint32_t((part + 1u) / (isDark ? 2 : 4) > threshold);
    };
    const uint32_t parts = shows(color.r) + 2 * shows(color.g) + 4 * shows(color.b);
    // The bits of `parts` are places among the dark colours; the bright ones lie 8 further. No
    // part at all must stay 0, since place 8 is light grey and not black.
    return uint8_t(isDark || parts == 0 ? parts : parts + 8);
}

bool IsWhite(const BGR& color, uint32_t threshold)
{
    // The sum of white gives 771 / 12 = 64, above every threshold, and that of black gives 0,
    // above none. A grey of 128 gives 32, so half of the pixels are white.
    return uint32_t(color.r + color.g + color.b + 6) / 12 > threshold;
}

// Into bytes that are 0.
void DitherRow(std::span<const BGR> colors, uint32_t bits, POINT place, uint8_t* to)
{
    for (size_t i = 0; i < colors.size(); ++i) {
        const uint32_t threshold = DibThresholdAt(place.x + int32_t(i), place.y);
        if (bits == 8) {
            to[i] = PickOf256(colors[i], threshold);
        } else if (bits == 4) {
            // The left pixel of a byte takes its upper half; with one bit for each, the leftmost
            // takes the highest bit.
            to[i / 2] |= uint8_t(PickOf16(colors[i], threshold) << (i % 2 ? 0 : 4));
        } else {
            to[i / 8] |= uint8_t(IsWhite(colors[i], threshold) << (7 - i % 8));
        }
    }
}

HPALETTE MakePalette(std::span<const PALETTEENTRY> entries)
{
    // Laid out as a LOGPALETTE, whose own array has room for one entry only. There may be at most
    // kMostColors entries, which the callers have to see to.
    struct {
        uint16_t version = 0x300, count = 0;
        std::array<PALETTEENTRY, kMostColors> entries{};
    } palette;
    palette.count = uint16_t(entries.size());
    std::ranges::copy(entries, palette.entries.begin());
    return CreatePalette(reinterpret_cast<const LOGPALETTE*>(&palette));
}

BGR Average(const CPixelReader& reader, POINT first, SIZE size)
{
    uint64_t b = 0, g = 0, r = 0;
    for (int32_t y = 0; y < size.cy; ++y) {
        for (int32_t x = 0; x < size.cx; ++x) {
            const BGR color = reader.Read({first.x + x, first.y + y});
            b += color.b;
            g += color.g;
            r += color.r;
        }
    }
    // Neither side may be 0, or this divides by it. The means are rounded down.
    const uint64_t count = uint64_t(size.cx) * uint64_t(size.cy);
    return {uint8_t(b / count), uint8_t(g / count), uint8_t(r / count)};
}

} // namespace

// ---- palettes ----

HPALETTE DibCreateEnginePalette(uint32_t count)
{
    if (count < kEngineColors || count > kMostColors) return nullptr;
    std::array<PALETTEENTRY, kMostColors> entries{};
    std::ranges::transform(kEnginePalette, entries.begin(), [](const COLORVALUE& color) {
        return PALETTEENTRY{color.rgb.r, color.rgb.g, color.rgb.b, 0};
    });
    return MakePalette(std::span(entries).first(count));
}

HPALETTE DibCreateHalftonePalette()
{
    return MakePalette(kHalftones);
}

std::span<const COLORVALUE> DibGetDefaultColors(uint32_t bitsPerPixel)
{
    switch (bitsPerPixel) {
    case 1:
        return kTwoColors;
    case 4:
        return kSixteenColors;
    case 8:
        return kEnginePalette;
    default:
        return {};
    }
}

COLORREF DibPaletteIndexToColorRef(uint32_t index)
{
    return index < kEngineColors ? ColorToColorRef(kEnginePalette[index]) : 0;
}

// ---- single pixels ----

uint32_t DibThresholdAt(int32_t x, int32_t y)
{
    // The mask also serves negative positions: -1 becomes 7, so the pattern goes on across the
    // origin without a seam.
    return kThresholds[size_t(x & 7)][size_t(y & 7)];
}

uint8_t DibDitherColorIndex(COLORREF color, int32_t x, int32_t y)
{
    return PickOf256(ToBgr(color), DibThresholdAt(x, y));
}

uint8_t DibDither4ColorIndex(COLORREF color, int32_t x, int32_t y)
{
    return PickOf16(ToBgr(color), DibThresholdAt(x, y));
}

bool DibDitherMono(COLORREF color, int32_t x, int32_t y)
{
    return IsWhite(ToBgr(color), DibThresholdAt(x, y));
}

// ---- areas ----

HBRUSH DibCreateColorBrush(COLORREF color)
{
    const BGR wanted = ToBgr(color);
    const bool isGrey = wanted.r == wanted.g && wanted.g == wanted.b;
    // Colours that the palette holds need no pattern. Greys are tested against their own, finer
    // levels: 16 is solid as a grey, but not as a part of a colour.
    if (isGrey ? kGreys.IsLevel(wanted.r)
               : kCube.IsLevel(wanted.r) && kCube.IsLevel(wanted.g) && kCube.IsLevel(wanted.b))
        return CreateSolidBrush((color & 0xFFFFFF) | kNearestInPalette);

    std::array<BGR, 64> pixels;
    for (int32_t i = 0; i < 64; ++i) {
        // Taking a threshold from 63 only reverses their order. Each still occurs once, so the
        // shares of the colours are the same.
        const uint32_t threshold = 63 - DibThresholdAt(i % 8, 7 - i / 8);
        pixels[size_t(i)] = ToBgr(DibPaletteIndexToColorRef(PickOf256(wanted, threshold)));
    }
    const HBITMAP pattern = CreateBitmap(8, 8, 1, 24, pixels.data());
    const LOGBRUSH record{BS_PATTERN, 0, HandleValue(pattern)};
    const HBRUSH brush = CreateBrushIndirect(&record);
    // The brush has its own copy of the pattern by now.
    DeleteObject(pattern);
    return brush;
}

CRaster DibConvertRows(const CRaster& image, const PIXELBOX& part, SIZE size, uint32_t bitsPerPixel,
                       POINT place, bool average)
{
    // Right and bottom belong to the part, so they must lie in the image themselves, and 1 is
    // added for the sizes below.
    const bool isInside = part.left <= part.right && part.top <= part.bottom &&
                          image.Contains({part.left, part.top}) &&
                          image.Contains({part.right, part.bottom});
    if (!image.HasPlainPixels() || !isInside ||
        (bitsPerPixel != 24 && !RasterColorCount(bitsPerPixel)))
        return {};
    CRaster made = RasterMake(size.cx, size.cy, bitsPerPixel, DibGetDefaultColors(bitsPerPixel));
    if (!made) return {};
    const int64_t width = int64_t(part.right) - part.left + 1;
    const int64_t height = int64_t(part.bottom) - part.top + 1;
    // How many source pixels are averaged, rounded down, so that no block leaves the part: with
    // 100 columns shown in 30, blocks are 3 wide and the last begins at 2900 / 30 = 96, ending at
    // 98. When enlarging, 1 is left and pixels repeat.
    const SIZE merged{average ? std::max(int32_t(width / size.cx), 1) : 1,
                      average ? std::max(int32_t(height / size.cy), 1) : 1};
    const CPixelReader reader(image);
    std::vector<BGR> colors(size_t(made.width));
    for (int32_t y = 0; y < made.height; ++y) {
        const int32_t top = part.top + int32_t(height * y / made.height);
        for (int32_t x = 0; x < made.width; ++x) {
            const POINT first{part.left + int32_t(width * x / made.width), top};
            colors[size_t(x)] = merged.cx == 1 && merged.cy == 1 ? reader.Read(first)
                                                                 : Average(reader, first, merged);
        }
        if (bitsPerPixel == 24) {
            std::memcpy(made.Row(y), colors.data(), colors.size() * sizeof(BGR));
        } else {
            DitherRow(colors, bitsPerPixel, {place.x, place.y + y}, made.Row(y));
        }
    }
    return made;
}
