// Palette libraries beside the program: this test puts copies of a small one there.
#include "colour/spot_palettes.h"

#include "colour/colour_value.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <vector>

namespace
{

// Puts palette libraries beside the test program while it exists, and checks how they're found,
// numbered and asked for colours. Each copy tells its palettes from its own file name, so one
// small library serves as four. The destructor unloads them before it removes the files, so no
// palettes stay behind for another test.
class Libraries
{
public:
    Libraries()
    {
        for (const char* name : {"QVXSPTC3.DLL", "QVXSPTC5.DLL", "QVXSPTC0.DLL", "QVXSPTCP.DLL"})
            std::filesystem::copy_file(QVX_PALETTE_LIBRARY, Add(name));
        std::ofstream(Add("qvxsptcx.dll")) << "no library";
    }
    ~Libraries()
    {
        SpotPalUnloadAll();
        for (const auto& path : paths)
            std::filesystem::remove(path);
    }

private:
    // Removes a leftover first, because copy_file fails if the target exists. The reference is
    // good only until the next call, which may move the vector's elements.
    const std::filesystem::path& Add(const char* name)
    {
        const auto program = std::filesystem::read_symlink("/proc/self/exe");
        paths.push_back(program.parent_path() / name);
        std::filesystem::remove(paths.back());
        return paths.back();
    }
    std::vector<std::filesystem::path> paths;
};

COLORVALUE Spot(uint8_t palette, uint32_t index, uint8_t tint)
{
    COLORVALUE color;
    color.modeByte = palette;
    color.spot = {index, tint, {}};
    return color;
}

} // namespace

TEST(SpotPalettes, LibrariesAreFoundNumberedAndAsked)
{
    SpotPalUnloadAll();
    EXPECT_EQ(SpotPalCount(), 0);
    EXPECT_EQ(SpotPalIndexFromGREId(31), -1);
    uint32_t value;
    EXPECT_EQ(SpotPalGetColor(-1, SPOTMODEL_CMYK, 0, value), 0);
    // Without a palette the answer is 0 and the value is black: 0x64 is 100 percent in the top
    // byte.
    EXPECT_EQ(value, 0x64000000u);

    const Libraries libraries;
    EXPECT_EQ(SpotPalCount(), 0); // looked for once
    // Unloading makes the next call search again. It counts 3 + 5 + 0 palettes; the special
    // library's two aren't counted, yet answer at 8 and 9.
    SpotPalUnloadAll();
    EXPECT_EQ(SpotPalCount(), 8);

    struct {
        int32_t palette;
        const char* name;
        uint32_t engineId;
        int32_t colors;
    } const cases[] = {
        {0, "3/0", 31, 4}, {2, "3/2", 33, 6}, {3, "5/0", 51, 4}, {7, "5/4", 55, 8},
        {9, "P/1", 61, 5}, {10, "", 0, 0},    {-1, "", 0, 0},
    };
    for (const auto& c : cases) {
        EXPECT_STREQ(SpotPalGetName(c.palette), c.name);
        EXPECT_EQ(SpotPalGetGREId(c.palette), c.engineId);
        EXPECT_EQ(SpotPalGetColorCount(c.palette), c.colors);
        EXPECT_STREQ(SpotPalGetColorName(c.palette, 0, 0), ""); // these libraries have none
        if (c.engineId) {
            EXPECT_EQ(SpotPalIndexFromGREId(c.engineId), c.palette);
        }
    }
    EXPECT_EQ(SpotPalIndexFromGREId(32), 1); // the special library's comes later

    // The mode byte holds the engine's id, not the index in the list. The tint mixes with white: 3
    // + 126 = 129.
    const auto rgb = ColorGetRGB(Spot(31, 3, 50));
    EXPECT_EQ(rgb.r, 3 + 50 * 252 / 100);
    EXPECT_EQ(rgb.g, 100 + 50 * 155 / 100);
    EXPECT_EQ(rgb.b, 200 + 50 * 55 / 100);
    const auto inks = ColorGetCMYK(Spot(61, 4, 50));
    EXPECT_EQ(inks.c, 2);
    EXPECT_EQ(inks.k, 20);
    // An index out of a damaged file is black, and the library never hears of it.
    EXPECT_EQ(ColorGetCMYK(Spot(31, 4, 100)).k, 100);
    EXPECT_EQ(ColorGetRGB(Spot(31, UINT32_MAX, 100)).b, 0);

    COLORVALUE color = Spot(31, 0, 100);
    EXPECT_TRUE(ColorSetSpotIndex(color, 3));
    EXPECT_FALSE(ColorSetSpotIndex(color, 4));
    EXPECT_FALSE(ColorSetSpotIndex(color, -1));
}
