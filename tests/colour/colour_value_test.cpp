// Colours in every model, and their record form.
#include "colour/colour_value.h"

#include "colour/engine_settings.h"
#include "engine/value_guard.h"

#include "geometry/memory_stream.h"
#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

#include <random>

namespace
{

// Checks how colours convert between RGB, inks, hue and spot palettes, how they compare, and how
// they come back from records and chunks. Make builds a value, and Text turns one into a string
// that names its mode, so a single comparison covers the mode and its numbers. Tables of cases run
// through the same calls, with flags or stale numbers set beforehand to show what a read or a
// conversion keeps and drops.
COLORVALUE Make(uint8_t mode, uint32_t first, int second = 0, int third = 0, int fourth = 0)
{
    COLORVALUE color;
    color.modeByte = mode;
    if (mode <= COLOR_CMYK) {
        color.cmyk = {uint8_t(first), uint8_t(second), uint8_t(third), uint8_t(fourth)};
    } else {
        // Spot palettes are filled through hls as well: hue and lightness lie where Text reads the
        // index and the tint from spot. The palette cases depend on the two layouts agreeing.
        color.hls = {first, uint8_t(second), uint8_t(third), {}};
    }
    return color;
}

std::string Text(const COLORVALUE& color)
{
    const auto join = [](uint32_t a, int b, int c) {
        return std::to_string(a) + ',' + std::to_string(b) + ',' + std::to_string(c);
    };
    switch (color.GetMode()) {
    case COLOR_RGB:
        return "rgb " + join(color.rgb.r, color.rgb.g, color.rgb.b);
    case COLOR_CMYK:
        return "cmyk " + join(color.cmyk.c, color.cmyk.m, color.cmyk.y) + ',' +
               std::to_string(color.cmyk.k);
    case COLOR_HLS:
        return "hls " + join(color.hls.hue, color.hls.lightness, color.hls.saturation);
    default:
        // Other modes count as spot palettes, and the last number is only filler: palette 8 with
        // index 300 and tint 5 gives "8 300,5,0".
        return std::to_string(color.GetMode()) + ' ' + join(color.spot.index, color.spot.tint, 0);
    }
}

} // namespace

TEST(ColourValue, ConvertsBetweenModels)
{
    // An RGB grey goes to black alone: 128 is 50 percent. Inks may pass 100 percent and are kept
    // so. For RGB each is added to black and the sum stops at 100, so 60,10,200,60 leaves only
    // green, at 30 percent or 77.
    struct {
        COLORVALUE color;
        const char *rgb, *cmyk, *hls;
    } const cases[] = {
        {ColorRGB(128, 128, 128), "rgb 128,128,128", "cmyk 0,0,0,50", "hls 0,50,0"},
        {ColorRGB(255, 0, 0), "rgb 255,0,0", "cmyk 0,100,100,0", "hls 0,50,100"},
        {ColorRGB(0, 255, 0), "rgb 0,255,0", "cmyk 100,0,100,0", "hls 120,50,100"},
        {ColorRGB(0, 0, 255), "rgb 0,0,255", "cmyk 100,100,0,0", "hls 240,50,100"},
        {ColorRGB(255, 0, 1), "rgb 255,0,1", "cmyk 0,100,100,0", "hls 359,50,100"},
        {ColorRGB(200, 100, 50), "rgb 200,100,50", "cmyk 22,61,80,0", "hls 20,49,60"},
        {Make(COLOR_CMYK, 0, 0, 0, 100), "rgb 0,0,0", "cmyk 0,0,0,100", "hls 0,0,0"},
        {Make(COLOR_CMYK, 60, 10, 200, 60), "rgb 0,77,0", "cmyk 60,10,200,60", "hls 120,15,100"},
        {Make(COLOR_HLS, 120, 50, 100), "rgb 0,255,0", "cmyk 100,0,100,0", "hls 120,50,100"},
        {Make(COLOR_HLS, 77, 30, 0), "rgb 77,77,77", "cmyk 0,0,0,70", "hls 77,30,0"},
        {Make(COLOR_HLS, 200, 70, 40), "rgb 148,189,209", "cmyk 42,26,18,0", "hls 200,70,40"},
        // No library has this palette: black, then mixed with white by the tint.
        {Make(12, 3, 40), "rgb 153,153,153", "cmyk 0,0,0,40", "hls 0,60,0"},
        {Make(12, UINT32_MAX, 255), "rgb 0,0,0", "cmyk 0,0,0,100", "hls 0,0,0"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Text(ColorGetInMode(c.color, COLOR_RGB)), c.rgb);
        EXPECT_EQ(Text(ColorGetInMode(c.color, COLOR_HLS)), c.hls);
        // ColorGetCMYK gives bare inks, and Text goes by the mode byte, so the mode is set by
        // hand.
        COLORVALUE inks;
        inks.modeByte = COLOR_CMYK;
        inks.cmyk = ColorGetCMYK(c.color);
        EXPECT_EQ(Text(inks), c.cmyk);
        // 12 is a palette, not a model to convert to, so the colour comes back unchanged.
        EXPECT_EQ(Text(ColorGetInMode(c.color, 12)), Text(c.color));
    }
    // On its way to inks a spot colour goes through its RGB.
    EXPECT_EQ(Text(ColorGetInMode(Make(12, 3, 50), COLOR_CMYK)), "cmyk 0,0,0,50");

    COLORVALUE flagged = ColorRGB(9, 8, 7);
    // The mode is in the low six bits. A conversion leaves the two flags above it alone: 0xC0
    // becomes 0xC1.
    flagged.modeByte |= 0xC0;
    EXPECT_TRUE(ColorConvertMode(flagged, COLOR_CMYK));
    EXPECT_EQ(flagged.modeByte, 0xC1);
    EXPECT_FALSE(ColorConvertMode(flagged, 5));
}

TEST(ColourValue, HueAndInksComeBackNearly)
{
    // One percent is about 2.55 of 255, so rounding to whole percentages keeps a colour from
    // coming back exactly.
    constexpr int kFarthest = 8; // of all colours
    std::mt19937 random(7);
    for (int i = 0; i < 5000; ++i) {
        const COLORVALUE color = ColorRGB(uint8_t(random()), uint8_t(random()), uint8_t(random()));
        for (const uint8_t mode : {COLOR_CMYK, COLOR_HLS}) {
            const auto back = ColorGetRGB(ColorGetInMode(color, mode));
            ASSERT_NEAR(back.r, color.rgb.r, kFarthest) << Text(color) << ' ' << int(mode);
            ASSERT_NEAR(back.g, color.rgb.g, kFarthest) << Text(color) << ' ' << int(mode);
            ASSERT_NEAR(back.b, color.rgb.b, kFarthest) << Text(color) << ' ' << int(mode);
        }
    }
}

TEST(ColourValue, BlackIsTakenOutOfInksWhenAskedFor)
{
    const auto getInks = [](bool generateBlack) {
        COLORVALUE inks;
        inks.modeByte = COLOR_CMYK;
        inks.cmyk = ColorRGBToCMYK(100, 50, 0, generateBlack); // 61, 80 and 100 percent
        return Text(inks);
    };
    EXPECT_EQ(getInks(true), "cmyk 61,80,100,0");
    const ValueGuard optimise(GreSettings.enableCmykBlackOpt, true);
    // The smallest ink, 61, is the grey that all three share. It moves to black whole: 80 - 61 =
    // 19 and 100 - 61 = 39.
    EXPECT_EQ(getInks(false), "cmyk 0,19,39,61");
    // 85 percent of 61 is 52, which leaves 9, 28 and 48; 125 percent of 61 is 76.
    EXPECT_EQ(getInks(true), "cmyk 9,28,48,76"); // 15 percent less removed, 25 more black
    // Both settings are percentages added to 100: twice 61 is more than any of the inks, which
    // stop at 0, and black becomes 0 percent of 61.
    const ValueGuard removeAll(GreSettings.cmykUndercolorRemoval, 100);
    const ValueGuard noBlack(GreSettings.cmykBlackGeneration, -100);
    EXPECT_EQ(getInks(true), "cmyk 0,0,0,0");
}

TEST(ColourValue, ColorRefsAndEquality)
{
    COLORVALUE color = Make(COLOR_HLS | COLORVALUE::kCarriedBit, 200, 70, 40);
    // A top byte of 2 sets one flag beside the carried bit, which stays. A top byte of 1 clears
    // that flag again and isn't kept itself.
    ColorFromColorRef(color, 0x02030201);
    EXPECT_EQ(color.modeByte, 0xC0);
    EXPECT_EQ(ColorToColorRef(color), 0x02030201u);
    EXPECT_TRUE(ColorIsEqual(color, ColorRGB(1, 2, 3))); // whatever the flags
    ColorFromColorRef(color, 0x01030201);
    EXPECT_EQ(ColorToColorRef(color), 0x030201u);
    EXPECT_FALSE(ColorIsEqual(color, Make(COLOR_CMYK, 1, 2, 3)));
    color.reserved1 = 1;
    EXPECT_FALSE(ColorIsEqual(color, ColorRGB(1, 2, 3)));
    EXPECT_FALSE(ColorIsEqual(Make(7, 1, 50), Make(7, 1, 51)));
}

TEST(ColourValue, RecordsHoldWhatTheirVersionKnows)
{
    // Palette 12 stays a palette at version 0x500 only; at 0x300 and 0x510 it's written as inks.
    // An index of 70000 shows that records hold more than 16 bits of it.
    struct {
        COLORVALUE color;
        uint16_t version;
        const char* readBack;
        size_t size;
    } const cases[] = {
        {ColorRGB(1, 2, 3), 0x300, "rgb 1,2,3", 4},
        {Make(COLOR_CMYK, 1, 2, 3, 4), 0x510, "cmyk 1,2,3,4", 5},
        {Make(COLOR_HLS, 300, 5, 6), 0x400, "hls 300,5,6", 7},
        {Make(8, 70000, 5), 0x300, "8 70000,5,0", 6},
        {Make(12, 70000, 5), 0x500, "12 70000,5,0", 6},
        {Make(12, 70000, 100), 0x510, "cmyk 0,0,0,100", 5},
        {Make(12, 70000, 100), 0x300, "cmyk 0,0,0,100", 5},
    };
    for (const auto& c : cases) {
        MemoryStream stream({}, c.version);
        // The stale values would show up in Text if the read left a field unset.
        COLORVALUE flagged = c.color, read = Make(COLOR_HLS, UINT32_MAX, 255, 255);
        flagged.modeByte |= COLORVALUE::kPaletteRelative;
        ASSERT_TRUE(ColorWriteRecord(flagged, stream));
        EXPECT_EQ(stream.bytes.size(), c.size);
        ASSERT_TRUE(ColorReadRecord(read, stream));
        EXPECT_EQ(Text(read), c.readBack);
        EXPECT_EQ(read.modeByte & COLORVALUE::kPaletteRelative, 0);

        // One byte short, the record must be refused. The first read moved the position, so it has
        // to go back to the start.
        stream.bytes.pop_back();
        stream.position = 0;
        EXPECT_FALSE(ColorReadRecord(read, stream));
    }
}

TEST(ColourValue, ChunksHoldWhatTheirReadersTake)
{
    // A chunk takes four bytes for the mode and what goes with it, then the numbers: three for
    // RGB, four for inks, and a 16-bit hue or index before the single bytes.
    struct {
        COLORVALUE color;
        const char* readBack;
        uint32_t size;
    } const cases[] = {
        {ColorRGB(1, 2, 3), "rgb 1,2,3", 7},
        {Make(COLOR_CMYK, 1, 2, 3, 4), "cmyk 1,2,3,4", 8},
        {Make(COLOR_HLS, 300, 5, 6), "hls 300,5,6", 8},
        {Make(8, 300, 5), "8 300,5,0", 7},
        {Make(5, 300, 100), "cmyk 0,0,0,100", 8}, // its index would never be read
        {Make(12, 300, 100), "cmyk 0,0,0,100", 8},
    };
    for (const auto& c : cases) {
        COLORVALUE color = c.color, read = Make(COLOR_HLS, UINT32_MAX, 255, 255);
        color.modeByte |= 0xC0;
        color.reserved2 = 77;
        const ChunkMemory chunk([&](CChunkStream& stream) { return ColorWrite(color, stream); });
        uint32_t size;
        EXPECT_TRUE(
            chunk.ReadBack([&](CChunkStream& stream) { return ColorRead(read, stream); }, &size));
        EXPECT_EQ(Text(read), c.readBack);
        EXPECT_EQ(size, c.size);
        // The size has to be foretold for the form that's written: palette 12 takes 8 bytes as
        // inks, not 7.
        EXPECT_EQ(size, ColorGetStreamSize(color));
        const bool isConverted = read.GetMode() != color.GetMode();
        // Of the two flags only 0x40 goes into a chunk, and a colour turned into inks loses that
        // and the reserved byte too.
        EXPECT_EQ(read.modeByte >> 6, isConverted ? 0 : 1);
        EXPECT_EQ(read.reserved2, isConverted ? 0 : 77);
    }
    // Old files hold the bare palettes 5 and 6, which are black, and signed numbers.
    COLORVALUE read;
    const ChunkMemory bare([](CChunkStream& stream) { return stream.WriteValue(uint32_t(0x46)); });
    EXPECT_TRUE(bare.ReadBack([&](CChunkStream& stream) { return ColorRead(read, stream); }));
    EXPECT_EQ(Text(read), "rgb 0,0,0");
    EXPECT_EQ(read.modeByte, 0x40);
    // The index is 0xFFFE, low byte first, so -2. It's widened with its sign, to 0xFFFFFFFE and
    // not to 65534.
    const uint8_t negative[] = {7, 0, 0, 0, 0xFE, 0xFF, 50};
    const ChunkMemory index(
        [&](CChunkStream& stream) { return stream.Write(negative, sizeof negative); });
    EXPECT_TRUE(index.ReadBack([&](CChunkStream& stream) { return ColorRead(read, stream); }));
    EXPECT_EQ(read.spot.index, uint32_t(-2));
}
