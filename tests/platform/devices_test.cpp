// Devices made to order: what they answer, their escapes and jobs, palettes, and the screen.
#include "canvas.h"
#include "described_device.h"
#include "platform/turkish_locale.h"

#include <gtest/gtest.h>

#include <cstring>

namespace
{

// Turns device descriptions into contexts and checks that capabilities, escapes, print jobs and
// palettes answer as described. Printer and PaletteScreen supply the descriptions, which tests
// copy and alter to get refusals. Most tests own their contexts, but the screen is shared: the
// test that replaces it has to put the default back, since others expect 1024 by 768. The last
// tests cover palettes without a device and the desktop window.
constexpr int32_t kEscapes[] = {GETPHYSPAGESIZE, GETPRINTINGOFFSET, GETTECHNOLOGY,   19,
                                BEGIN_PATH,      END_PATH,          EXT_DEVICE_CAPS, SET_POLY_MODE};

DEVICEDESCRIPTION Printer()
{
    // Both axes differ in size, resolution and offset, so a mix-up of x and y shows. The page is
    // the printable area plus a margin on each side: 10 + 100 + 10 = 120 and 5 + 50 + 5 = 60.
    DEVICEDESCRIPTION printer{};
    printer.technology = DT_RASPRINTER;
    printer.width = 100;
    printer.height = 50;
    printer.dpiX = 300;
    printer.dpiY = 150;
    printer.planes = 1;
    printer.bitsPerPixel = 24;
    printer.rasterCaps = RC_BITBLT;
    printer.pageWidth = 120;
    printer.pageHeight = 60;
    printer.offsetX = 10;
    printer.offsetY = 5;
    printer.technologyText = "PostScript";
    // The description only points to this table, which is static and so outlives every copy.
    printer.escapes = kEscapes;
    printer.escapeCount = int32_t(std::size(kEscapes));
    printer.pathCaps = 0x77;
    return printer;
}

DEVICEDESCRIPTION PaletteScreen()
{
    DEVICEDESCRIPTION screen = DescribeDevice(DT_RASDISPLAY, {640, 480}, 96, 8);
    screen.paletteSize = 256;
    screen.reservedColors = 20;
    return screen;
}

TEST(Devices, AnswerAsDescribed)
{
    const DEVICEDESCRIPTION description = Printer();
    const HDC printer = CreateDescribedDC(&description);
    const HDC memory = CreateCompatibleDC(printer), screen = GetDC(nullptr);
    // Sizes in millimetres follow from pixels and resolution: 100 / 300 * 25.4 = 8.47 gives 8, and
    // 1024 / 96 * 25.4 = 270.9 gives 271. The printer has half as many dots per inch down as
    // across, so its pixels are twice as tall as wide, as 36 and 72 say.
    constexpr struct {
        int index, printer, screen;
    } kCapabilities[] = {
        {TECHNOLOGY, DT_RASPRINTER, DT_RASDISPLAY},
        {HORZSIZE, 8, 271},
        {VERTSIZE, 8, 203},
        {HORZRES, 100, 1024},
        {VERTRES, 50, 768},
        {BITSPIXEL, 24, 32},
        {PLANES, 1, 1},
        {NUMCOLORS, -1, -1},
        {RASTERCAPS, RC_BITBLT, RC_BITBLT},
        {ASPECTX, 36, 36},
        {ASPECTY, 72, 36},
        {LOGPIXELSX, 300, 96},
        {SIZEPALETTE, 0, 0},
    };
    for (const auto& test : kCapabilities) {
        EXPECT_EQ(GetDeviceCaps(printer, test.index), test.printer) << test.index;
        // A memory context answers for the device it was made from.
        EXPECT_EQ(GetDeviceCaps(memory, test.index), test.printer) << test.index;
        EXPECT_EQ(GetDeviceCaps(screen, test.index), test.screen) << test.index;
    }
    EXPECT_EQ(GetPixel(printer, 99, 49), RGB(255, 255, 255));
    EXPECT_EQ(GetPixel(printer, 100, 49), CLR_INVALID);
    ReleaseDC(nullptr, screen);
    DeleteDC(memory);
    DeleteDC(printer);

    DEVICEDESCRIPTION broken = description;
    // Each refusal starts from a fresh copy, so just one field is wrong at a time.
    broken.planes = 3;
    EXPECT_EQ(CreateDescribedDC(&broken), nullptr);
    broken = description;
    broken.height = 0;
    EXPECT_EQ(CreateDescribedDC(&broken), nullptr);
}

TEST(Devices, CopyPixelsUnlessDescribedOtherwise)
{
    for (const int32_t technology : {DT_PLOTTER, DT_RASDISPLAY, DT_RASPRINTER}) {
        const DEVICEDESCRIPTION description = DescribeDevice(technology, {10, 10}, 96, 24);
        const HDC dc = CreateDescribedDC(&description);
        // DescribeDevice leaves rasterCaps at 0, so the answer comes from the technology.
        EXPECT_EQ(GetDeviceCaps(dc, RASTERCAPS), technology == DT_PLOTTER ? 0 : RC_BITBLT);
        DeleteDC(dc);
    }
}

TEST(Devices, EscapesAnswerAndAreLogged)
{
    const DEVICEDESCRIPTION description = Printer();
    const HDC dc = CreateDescribedDC(&description);
    const auto isSupported = [dc](int32_t code) {
        return Escape(dc, QUERYESCSUPPORT, sizeof code, &code, nullptr);
    };
    EXPECT_EQ(isSupported(GETTECHNOLOGY), 1);
    // CLIP_TO_PATH is not in kEscapes, so both the query and the escape itself answer 0.
    EXPECT_EQ(isSupported(CLIP_TO_PATH), 0);
    EXPECT_EQ(Escape(dc, CLIP_TO_PATH, 0, nullptr, nullptr), 0);
    char text[16] = "";
    EXPECT_GT(Escape(dc, GETTECHNOLOGY, 0, nullptr, text), 0);
    EXPECT_STREQ(text, "PostScript");
    // The text has 10 characters and needs an eleventh byte for its terminator.
    EXPECT_LT(ExtEscape(dc, GETTECHNOLOGY, 0, nullptr, 10, text), 0) << "no room for the end";
    POINT point;
    EXPECT_GT(Escape(dc, GETPHYSPAGESIZE, 0, nullptr, &point), 0);
    EXPECT_EQ(point.x, 120);
    EXPECT_GT(Escape(dc, GETPRINTINGOFFSET, 0, nullptr, &point), 0);
    EXPECT_EQ(point.y, 5);
    const int32_t pathQuery = 3, bezier = 2, plain = 1;
    uint32_t caps = 0;
    EXPECT_GT(ExtEscape(dc, EXT_DEVICE_CAPS, 4, &pathQuery, 4, &caps), 0);
    EXPECT_EQ(caps, 0x77u);
    // The escape returns the mode it replaces: 1 at first, then the 2 set here.
    EXPECT_EQ(Escape(dc, SET_POLY_MODE, 4, &bezier, nullptr), 1);
    EXPECT_EQ(Escape(dc, SET_POLY_MODE, 4, &plain, nullptr), 2);

    const char data[100] = "setup";
    EXPECT_GT(Escape(dc, 19, sizeof data, data, nullptr), 0);
    EXPECT_GT(Escape(dc, BEGIN_PATH, 0, nullptr, nullptr), 0);
    EXPECT_EQ(Rectangle(dc, 0, 0, 9, 9), 1) << "into the path, not onto the paper";
    EXPECT_GT(Escape(dc, END_PATH, 0, nullptr, nullptr), 0);
    EXPECT_EQ(GetPixel(dc, 0, 0), RGB(255, 255, 255));
    ESCAPELOGENTRY log[2];
    // The result counts all logged escapes, even though the buffer takes two. Logged are 19,
    // BEGIN_PATH and END_PATH; the queries and SET_POLY_MODE above are not among them.
    EXPECT_EQ(ReadEscapeLog(dc, log, 2), 3);
    EXPECT_EQ(log[0].code, 19);
    EXPECT_EQ(log[0].size, 100);
    EXPECT_EQ(std::memcmp(log[0].input, data, sizeof log[0].input), 0);
    EXPECT_EQ(log[1].code, BEGIN_PATH);
    DeleteDC(dc);
}

TEST(Devices, PagesBeginWhiteAndInTheFirstState)
{
    const DEVICEDESCRIPTION description = Printer();
    const HDC dc = CreateDescribedDC(&description), memory = CreateCompatibleDC(nullptr);
    const DOCINFOA document{sizeof(DOCINFOA), "page", nullptr};
    EXPECT_GT(StartDocA(dc, &document), 0);
    const HBRUSH brush = CreateSolidBrush(0);
    SelectObject(dc, brush);
    SetROP2(dc, R2_XORPEN);
    // Blackens the whole page and leaves a changed state behind, so that StartPage has something
    // to reset.
    PatBlt(dc, 0, 0, 100, 50, PATCOPY);
    EXPECT_EQ(GetPixel(dc, 3, 3), 0u);
    EXPECT_GT(StartPage(dc), 0);
    EXPECT_EQ(GetPixel(dc, 3, 3), RGB(255, 255, 255));
    EXPECT_EQ(GetROP2(dc), R2_COPYPEN);
    // This works only because StartPage put the default brush back; a selected brush could not be
    // deleted.
    EXPECT_EQ(DeleteObject(brush), 1);
    EXPECT_GT(EndPage(dc), 0);
    EXPECT_GT(EndDoc(dc), 0);
    // Jobs need a printer, and a memory context made for the screen is none.
    EXPECT_EQ(StartDocA(memory, &document), -1);
    EXPECT_EQ(StartPage(memory), -1);
    DeleteDC(memory);
    DeleteDC(dc);
}

TEST(Devices, TheScreenCanBeReplaced)
{
    const DEVICEDESCRIPTION description = PaletteScreen();
    ASSERT_EQ(SetScreenDescription(&description), 1);
    EXPECT_EQ(GetSystemMetrics(SM_CXSCREEN), 640);
    RECT client;
    EXPECT_EQ(GetClientRect(GetDesktopWindow(), &client), 1);
    EXPECT_EQ(client.bottom, 480);
    const HDC screen = GetDC(nullptr), info = CreateICA("DISPLAY", nullptr, nullptr, nullptr);
    EXPECT_EQ(GetDeviceCaps(info, RASTERCAPS) & RC_PALETTE, int{RC_PALETTE});
    EXPECT_EQ(GetDeviceCaps(info, NUMCOLORS), 256);
    // Drawing on an information context succeeds without touching any pixel.
    EXPECT_EQ(PatBlt(info, 0, 0, 9, 9, WHITENESS), 1);
    EXPECT_EQ(GetPixel(info, 0, 0), CLR_INVALID) << "it only measures";

    // All contexts of the screen share its pixels, and a palette changes what is on it.
    const HDC other = CreateDCA("Display", nullptr, nullptr, nullptr);
    SetPixel(other, 5, 5, 0);
    EXPECT_EQ(GetPixel(screen, 5, 5), RGB(0, 0, 0));
    LOGPALETTE one{0x300, 1, {{10, 20, 30, 0}}};
    const HPALETTE palette = CreatePalette(&one);
    SelectPalette(screen, palette, 0);
    // The result is the number of entries that changed, so a second call with the same palette
    // gives 0.
    EXPECT_EQ(RealizePalette(screen), 1u);
    EXPECT_EQ(RealizePalette(screen), 0u);
    // A pixel stores an index, not a colour. Realizing the palette recolours it with no new
    // drawing, and the other context sees that too.
    EXPECT_EQ(GetPixel(other, 5, 5), RGB(10, 20, 30));
    // The palette is still selected here, so the context goes before the palette is deleted.
    ReleaseDC(nullptr, screen);
    EXPECT_EQ(DeleteObject(palette), 1);
    DeleteDC(other);
    DeleteDC(info);
    // Null brings back the default screen that the other tests count on.
    EXPECT_EQ(SetScreenDescription(nullptr), 1);
    EXPECT_EQ(GetSystemMetrics(SM_CXSCREEN), 1024);
    EXPECT_EQ(CreateDCA("winspool", nullptr, nullptr, nullptr), nullptr);
}

TEST(Devices, TheScreenIsThereInEveryLocale)
{
    const TurkishLocale locale;
    ASSERT_TRUE(locale.isSet);
    const HDC screen = CreateDCA("DISPLAY", nullptr, nullptr, nullptr);
    EXPECT_NE(screen, nullptr);
    DeleteDC(screen);
}

TEST(Devices, PalettesKeepTheirEntries)
{
    LOGPALETTE one{0x300, 1, {{1, 2, 3, 1}}};
    const HPALETTE palette = CreatePalette(&one);
    PALETTEENTRY entries[2] = {{9, 9, 9, 0}, {8, 8, 8, 0}};
    // Only entries flagged as reserved may be animated. Two are offered but one exists, and the
    // new value has no flag, so the next call changes nothing.
    EXPECT_EQ(AnimatePalette(palette, 0, 2, entries), 1u);
    EXPECT_EQ(AnimatePalette(palette, 0, 2, entries + 1), 0u) << "no longer flagged";
    // Asks for five but gets the one that exists, which is all that fits behind entries + 1. Its 9
    // shows that the 8s were never taken.
    EXPECT_EQ(GetPaletteEntries(palette, 0, 5, entries + 1), 1u);
    EXPECT_EQ(entries[1].peRed, 9);
    EXPECT_EQ(GetPaletteEntries(palette, 1, 1, entries), 0u);
    // Start plus count wraps to 1 in 32 bits, so a check of the sum alone would let this through.
    EXPECT_EQ(SetPaletteEntries(palette, 0xFFFFFFFF, 2, entries), 0u);
    EXPECT_EQ(DeleteObject(palette), 1);
    one.palVersion = 0x200;
    EXPECT_EQ(CreatePalette(&one), nullptr);
    // The struct has room for one entry, so the count must be refused before the entries are read.
    one = {0x300, 1025, {}};
    EXPECT_EQ(CreatePalette(&one), nullptr);
}

TEST(Windows, OnlyTheDesktopExists)
{
    const HWND desktop = GetDesktopWindow();
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(desktop, &paint);
    EXPECT_EQ(WindowFromDC(dc), desktop);
    EXPECT_EQ(paint.fErase, 0);
    EXPECT_EQ(EndPaint(desktop, &paint), 1);
    // The context belongs to the window only until EndPaint.
    EXPECT_EQ(WindowFromDC(dc), nullptr);
    const HRGN region = CreateRectRgn(0, 0, 5, 5);
    // Nothing needs painting, so the 5 by 5 region is emptied, as its box confirms below.
    EXPECT_EQ(GetUpdateRgn(desktop, region, 0), NULLREGION);
    RECT box{1, 1, 1, 1};
    EXPECT_EQ(GetRgnBox(region, &box), NULLREGION);
    DeleteObject(region);
    // A context handle is not taken for a window.
    EXPECT_EQ(GetDC(reinterpret_cast<HWND>(dc)), nullptr);
}

} // namespace
