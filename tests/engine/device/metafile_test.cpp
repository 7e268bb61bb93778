// Drawings that become metafiles, and metafiles that become drawings again.
#include "engine/device/gdi_device.h"
#include "engine/device/metafile_render_context.h"
#include "engine/engine_start.h"
#include "platform/canvas.h"
#include "platform/temporary_folder.h"
#include "styles/basic/solid_fill.h"

#include <gtest/gtest.h>

namespace
{

// Checks metafiles both as bytes and as pixels. A context records what is drawn, DetachMetafile
// hands over the handle, and CGdiDevice plays it into a box on the attached canvas, whose pixels
// are compared as text. Whoever detaches a metafile owns it and must delete it. This counter lives
// as long as the test program, so the engine stays up for the tests here.
const CGreStartCounter engine;
constexpr size_t kPlaceableHeader = 22, kMetafileHeader = 18;

std::string GetBits(HMETAFILE metafile)
{
    // Asked without a buffer, the call returns the size needed, which sizes the string for the
    // second call.
    std::string bits(GetMetaFileBitsEx(metafile, 0, nullptr), 0);
    GetMetaFileBitsEx(metafile, uint32_t(bits.size()), bits.data());
    return bits;
}

// A red figure of 10 by 5 units in device space.
void DrawFigure(CMetafileRenderContext& context)
{
    CSolidFill red(GreRed);
    context.SetFillStyle(&red, false);
    context.SetLineStyle(GreNoLine, false);
    context.DrawRect({0, 0, 10, 5});
}

} // namespace

TEST(MetafileRenderContext, RecordsItsCreatorFirst)
{
    CMetafileRenderContext context(nullptr);
    const HMETAFILE metafile = context.DetachMetafile();
    const std::string bits = GetBits(metafile);
    // An escape of 47 bytes, padded to words.
    EXPECT_EQ(bits.substr(kMetafileHeader, 10), std::string("\x1D\0\0\0\x26\x06\x0F\0\x2F\0", 10));
    // The 47 bytes are 46 characters and the closing zero. The record size 0x1D is 29 words, or 58
    // bytes: 10 before the text, the text itself and one of padding.
    EXPECT_EQ(bits.substr(kMetafileHeader + 10, 47),
              std::string("QVXI: created by Vantorelle, Inc. Rezuro v1.00", 47));
    // No length is given to substr, so an extra record after the end record would fail the
    // comparison too.
    EXPECT_EQ(bits.substr(kMetafileHeader + 58),
              std::string("\4\0\0\0\3\1\x08\0"                  // map mode
                          "\5\0\0\0\x0B\2\0\0\0\0"              // window origin
                          "\5\0\0\0\x0C\2\1\0\1\0\3\0\0\0\0\0", // window extent, end
                          34));
    // The handle is given away once; a second call has nothing left to return.
    EXPECT_EQ(context.DetachMetafile(), nullptr);
    EXPECT_TRUE(DeleteMetaFile(metafile));
}

TEST(MetafileRenderContext, PlaysBackAtAnySize)
{
    CMetafileRenderContext context(nullptr);
    SetWindowExtEx(context.GetDC(), 10, 10, nullptr); // of the picture that follows
    DrawFigure(context);
    const HMETAFILE metafile = context.DetachMetafile();
    const Canvas canvas(8, 6);
    CGdiDevice device;
    device.AttachDC(canvas.dc);
    // The window is 10 by 10 and the box 5 by 6, its right and bottom edges excluded. The figure
    // fills the width and half the height, so it covers columns 1 to 5 and rows 1 to 3.
    device.PlayMetafile(metafile, {1, 1, 6, 7}, nullptr);
    EXPECT_EQ(canvas.Picture(), "........\n.rrrrr..\n.rrrrr..\n.rrrrr..\n........\n........\n");
    device.PlayMetafile(metafile, {3, 3, 3, 5}, nullptr); // has no width
    // A row of the picture takes 9 characters, 8 pixels and a line break, so this reads rows 3 and
    // 4.
    EXPECT_EQ(canvas.Picture().substr(3 * 9, 18), ".rrrrr..\n........\n");
    device.fill = GreBlackFill;
    // Unlike the box of PlayMetafile, this rectangle includes its right edge: 0 to 7 fills all 8
    // pixels.
    device.FillRect({0, 0, 7, 0}); // its state is its own again
    EXPECT_EQ(canvas.Picture().substr(0, 9), "########\n");
    DeleteMetaFile(metafile);
}

TEST(MetafilePlaying, FitsTheFrameOfAMetafileIntoTheBox)
{
    const HDC recording = CreateMetaFileA(nullptr);
    PatBlt(recording, 0, 0, 10, 5, BLACKNESS);
    const HMETAFILE metafile = CloseMetaFile(recording);
    const Canvas canvas(8, 6);
    CGdiDevice device;
    device.AttachDC(canvas.dc);
    const RECT frame{0, 0, 10, 10};
    // The recording sets no window, so the frame gives the scale. The figure is half as high as
    // the frame and gets 2 of the 4 rows; left 7 and right 2 cover columns 2 to 6.
    device.PlayMetafile(metafile, {7, 1, 2, 5}, &frame); // mirrored
    EXPECT_EQ(canvas.Picture(), "........\n..#####.\n..#####.\n........\n........\n........\n");
    DeleteMetaFile(metafile);
}

TEST(MetafileRenderContext, WritesPlaceableFiles)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path("page.wmf");
    CMetafileRenderContext context(path.c_str(), 300, {0, 0, 999, 499});
    EXPECT_EQ(context.GetDevice()->info.horzRes, 999);
    // 999 dots at 300 to the inch are 84.58 mm, cut to 84.
    EXPECT_EQ(context.GetDevice()->info.horzSize, 84); // millimetres
    DrawFigure(context);
    EXPECT_TRUE(context.Close());
    const std::string file = ReadWholeFile(path);
    // The inclusive corner 999, 499 is stored as 1000 by 500 (0x03E8, 0x01F4), followed by 300
    // dots per inch (0x012C). The last word, 0x5421, is the XOR of the ten words before it.
    EXPECT_EQ(file.substr(0, kPlaceableHeader),
              std::string("\xD7\xCD\xC6\x9A\0\0\0\0\0\0\xE8\3\xF4\1\x2C\1\0\0\0\0\x21\x54",
                          kPlaceableHeader));
    const HMETAFILE metafile = context.DetachMetafile();
    // The first word of a metafile header tells a metafile in memory from one on disk, so it is
    // left out of the comparison.
    EXPECT_EQ(file.substr(kPlaceableHeader + 2), GetBits(metafile).substr(2));
    DeleteMetaFile(metafile);

    // The folder does not exist, and the failure is reported by Close.
    CMetafileRenderContext nowhere(folder.Path("missing/page.wmf").c_str(), 300, {0, 0, 9, 9});
    EXPECT_FALSE(nowhere.Close());
}
