// The colours of gradients, and gradients in files.
#include "styles/gradients/gradient_fill.h"

#include "engine/styles/style_factory.h"

#include "geometry/memory_stream.h"
#include "storage/chunk_memory.h"
#include "styles/style_kinds.h"

#include <gtest/gtest.h>

#include <string>

namespace
{

// Checks the colours that a gradient definition yields for a given number of steps, how two
// gradients compare, and how they are written and read back. One definition with unusual values in
// its fields serves the comparison and the files, so that a field left out shows up. The bytes are
// compared first and the gradient read from them afterwards, which catches a writer and a reader
// that are wrong in the same way. Reading needs the style kinds to be registered, which the
// fixture does before its tests.
constexpr COLORVALUE kYellow = ColorRGB(255, 255, 0);

// The numbers are other than 0, which the changes to 0 in the comparison below rely on. The stops
// are out of order, 70 before 20, and the files have to keep them so.
GRADIENTDEF MakeDefinition()
{
    return {.type = GRADIENT_RECTANGULAR,
            .options = 5,
            .angle = 450,
            .resolution = 7,
            .centreX = 30,
            .centreY = 60,
            .start = GreRed,
            .end = GreBlue,
            .stops = {{kYellow, 70}, {GreGreen, 20}}};
}

// Red alone is enough, as the ramps go between black, white and red. A space follows each number,
// so no colours give an empty text.
std::string RedsOf(const std::vector<COLORVALUE>& colors)
{
    std::string text;
    for (const COLORVALUE& color : colors)
        text += std::to_string(color.rgb.r) + ' ';
    return text;
}

class GradientFiles : public testing::Test
{
protected:
    GradientFiles() { StyleRegisterKinds(); }
};

} // namespace

TEST(GradientColors, RunFromStartToEndThroughTheStops)
{
    // Five colours lie 63.75 apart: 63.75 becomes 64, 127.5 becomes 128 and 191.25 becomes 191.
    // The falling numbers fit a half added before the fraction is dropped: -63.75 + 0.5 gives -63,
    // and 255 - 63 is 192.
    const GRADIENTDEF rising{.start = GreBlack, .end = GreWhite};
    const GRADIENTDEF falling{.start = GreWhite, .end = ColorRGB(0, 0, 0)};
    const COLORVALUE red = GreRed, black = GreBlack;
    struct {
        GRADIENTDEF definition;
        uint32_t count;
        const char* reds;
    } const cases[] = {
        {rising, 0, ""},
        {rising, 1, "0 "},
        {rising, 2, "0 255 "},
        {rising, 5, "0 64 128 191 255 "},
        {falling, 5, "255 192 128 65 0 "}, // truncated toward zero: not the same backwards
        {{.start = black, .end = black, .stops = {{red, 50}}}, 2, "0 0 "},
        {{.start = black, .end = black, .stops = {{red, 50}}}, 5, "0 128 255 128 1 "},
        // In the order of their positions; those of the same position in their own.
        {{.start = black, .end = black, .stops = {{red, 75}, {black, 25}}}, 5, "0 0 128 255 1 "},
        {{.start = red, .end = black, .stops = {{red, 50}, {black, 50}}}, 5, "255 255 255 0 0 "},
        // Those of damaged files.
        {{.start = black, .end = black, .stops = {{red, -7}, {red, INT32_MAX}}}, 3, "1 0 0 "},
    };
    for (const auto& [definition, count, reds] : cases)
        EXPECT_EQ(RedsOf(GradientDefColorRamp(definition, count)), reds);

    COLORVALUE inks;
    inks.modeByte = COLOR_CMYK;
    inks.cmyk = {0, 100, 100, 0};
    // Three colours give one in between. It is mixed in RGB, while the first comes back in the
    // inks of the definition.
    const auto ramp = GradientDefColorRamp({.start = inks, .end = GreRed}, 3);
    EXPECT_TRUE(ColorIsEqual(ramp[0], inks)); // as it was given
    EXPECT_EQ(ramp[1].GetMode(), COLOR_RGB);
}

TEST(GradientColors, DifferInEveryField)
{
    const CGradientFill fill(MakeDefinition());
    // A new field of the definition needs a line here, or nothing in this test would notice that
    // the comparison ignores it.
    void (*const changes[])(CGradientFill&) = {
        [](CGradientFill& other) { other.rule = FILLRULE_WINDING; },
        [](CGradientFill& other) { other.definition.type = GRADIENT_RADIAL; },
        [](CGradientFill& other) { other.definition.options = 0; },
        [](CGradientFill& other) { other.definition.angle = 0; },
        [](CGradientFill& other) { other.definition.resolution = 0; },
        [](CGradientFill& other) { other.definition.centreX = 0; },
        [](CGradientFill& other) { other.definition.centreY = 0; },
        [](CGradientFill& other) { other.SetColor1(GreWhite); },
        [](CGradientFill& other) { other.SetColor2(GreWhite); },
        [](CGradientFill& other) { other.definition.stops.pop_back(); },
        [](CGradientFill& other) { other.definition.stops[0].position = 71; },
        [](CGradientFill& other) { other.definition.stops[1].color = GreWhite; },
    };
    for (const auto change : changes) {
        CGradientFill other = fill;
        // The copy must be equal first, so that the difference found below can come from the
        // change alone.
        EXPECT_TRUE(other.IsEqual(fill));
        change(other);
        EXPECT_FALSE(other.IsEqual(fill));
    }
}

TEST_F(GradientFiles, ComeBackFromRecordsAndChunks)
{
    const CGradientFill fill(MakeDefinition(), FILLRULE_WINDING);
    MemoryStream record;
    std::unique_ptr<CFillStyle> back;
    EXPECT_TRUE(fill.WriteRecord(record));
    // Numbers of several bytes have the low one first: the angle 450 is 0x1C2 and stands as 0xC2,
    // 1. A colour is a byte of 0, then red, green and blue.
    const std::vector<uint8_t> expected{
        5,  2,    30, 60, 7, 2,    5,    0xC2, 1, // kind, rule, settings
        0,  0xFF, 0,  0,  0, 0,    0,    0xFF,    // start and end colour
        2,  0,    0,  0,                          // stops
        70, 0,    0,  0,  0, 0xFF, 0xFF, 0,       // yellow
        20, 0,    0,  0,  0, 0,    0xFF, 0};      // green
    EXPECT_EQ(record.bytes, expected);
    EXPECT_TRUE(StyleReadFillRecord(record, back));
    EXPECT_EQ(record.position, record.bytes.size());
    EXPECT_TRUE(back->IsEqual(fill));
    // A record cut off at any length must be refused, also where the cut falls between two stops.
    for (size_t size = 0; size < record.bytes.size(); ++size) {
        MemoryStream cut({record.bytes.begin(), record.bytes.begin() + ptrdiff_t(size)});
        EXPECT_FALSE(StyleReadFillRecord(cut, back)) << size;
    }

    const ChunkMemory chunk([&](CChunkStream& stream) { return fill.WriteChunk(stream); });
    // A chunk has the same settings in another order: the kind takes two bytes here, and the
    // centre comes last.
    const uint8_t settings[] = {5, 0, 2, 0, 2, 0, 5, 0, 0xC2, 1, 7, 2, 30, 60};
    uint8_t stored[sizeof settings];
    EXPECT_TRUE(chunk.ReadBack([&](CChunkStream& stream) { return stream.ReadValue(stored); }));
    EXPECT_EQ(std::memcmp(stored, settings, sizeof settings), 0);
    uint32_t size = 0;
    EXPECT_TRUE(chunk.ReadBack(
        [&](CChunkStream& stream) { return StyleReadFillChunk(stream, back); }, &size));
    // The size that is told beforehand has to agree with the bytes that were really written.
    EXPECT_EQ(size, fill.GetChunkSize());
    EXPECT_TRUE(back->IsEqual(fill));
}

// More stops than a gradient can have: older records tell where they end all the same.
TEST_F(GradientFiles, HaveUpTo255Stops)
{
    GRADIENTDEF definition = MakeDefinition();
    // The two stops stay and 298 are added to them.
    definition.stops.resize(300, {GreRed, 10});
    for (const uint16_t version : {0x400, 0x500}) {
        MemoryStream written({}, version);
        EXPECT_TRUE(GradientDefWriteRecord(definition, written));
        GRADIENTDEF back;
        EXPECT_EQ(GradientDefReadRecord(back, written), version == 0x400);
        // The older record is read with 300 % 256 = 44 stops, what a single byte keeps of the
        // count. The newer one is refused, and the definition stays without stops.
        EXPECT_EQ(back.stops.size(), version == 0x400 ? 300u % 256 : 0u);
    }
}
