// Colours made lighter or darker.
#include "raster/tone_curves.h"

#include <gtest/gtest.h>

#include <vector>

// Applies curves to rows of 1, 3 and 4 bytes a pixel and to a palette; plain curves must leave all
// 256 values as they are.
TEST(ToneCurves, ReachEveryFormOfColor)
{
    using Bytes = std::vector<uint8_t>;
    const CToneCurves plain(CToneCurves::kPlain, 0, CToneCurves::kPlain);
    const CToneCurves light(2 * CToneCurves::kPlain, 0, 0); // the red ones
    for (int value = 0; value < 256; ++value) {
        Bytes row(3, uint8_t(value));
        plain.Apply(row, 3);
        EXPECT_EQ(row, Bytes(3, uint8_t(value)));
    }
    // Three bytes are blue, green and red, so the third one changes, from 26 to 81. With four the
    // first one falls from 229 to 174, the same step counted from 255. Single bytes stay.
    const struct {
        size_t bytesPerPixel;
        Bytes row, expected;
    } kCases[] = {{1, {26, 0, 255}, {26, 0, 255}},
                  {3, {26, 26, 26, 9, 9, 0}, {26, 26, 81, 9, 9, 0}},
                  {4, {229, 229, 229, 229}, {174, 229, 229, 229}}};
    for (const auto& [bytesPerPixel, row, expected] : kCases) {
        Bytes changed = row;
        light.Apply(changed, bytesPerPixel);
        EXPECT_EQ(changed, expected);
    }

    // LOGPALETTE has room for one entry, so the second follows it directly. Its flag 1 is
    // PC_RESERVED, without which an entry cannot be animated.
    const struct {
        LOGPALETTE head;
        PALETTEENTRY second;
    } colors{{0x300, 2, {{26, 26, 26, 0}}}, {0, 1, 2, 1}};
    const HPALETTE palette = CreatePalette(&colors.head);
    const PALETTEENTRY white[] = {{255, 255, 255, 1}, {255, 255, 255, 1}};
    PALETTEENTRY shown[2];
    light.SetPalette(palette, {}, false);
    light.SetPalette(palette, white, true); // only the second one may be animated
    EXPECT_EQ(GetPaletteEntries(palette, 0, 2, shown), 2u);
    EXPECT_EQ(shown[0].peRed, 81);
    EXPECT_EQ(shown[0].peGreen, 26);
    EXPECT_EQ(shown[1].peRed, 255);
    DeleteObject(palette);
}
