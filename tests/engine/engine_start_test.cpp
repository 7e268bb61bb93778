// Settings from the user's file, devices of every kind, and the engine's way up and down.
#include "colour/engine_settings.h"
#include "engine/device/dc_state.h"
#include "engine/device/device_probe.h"
#include "engine/engine_start.h"
#include "engine/styles/fill_style.h"
#include "platform/described_device.h"
#include "platform/temporary_folder.h"

#include <gtest/gtest.h>

namespace
{

// Tests settings, device probing and the nesting of engine starts against made-up files and
// devices. SettingsFile writes a file in its own temporary folder and points QVX_SETTINGS at it,
// but a test must call GreReadSettings itself before the values count. Its destructor clears the
// variable and reads again, so settings don't leak into later tests. The probe tests describe a
// device, create a DC from it and compare what GreGetDeviceInfo finds with the description.
class SettingsFile
{
public:
    explicit SettingsFile(const std::string& lines)
    {
        WriteWholeFile(folder.Path("settings"),
                       "[HKEY_CURRENT_USER\\Software\\Vantorelle\\Tavoline\\7.1\\Rezuro]\n" +
                           lines);
        setenv("QVX_SETTINGS", folder.Path("settings").c_str(), 1);
    }
    // A copy's destructor would unset the variable while the original still needs it.
    SettingsFile(const SettingsFile&) = delete;
    SettingsFile& operator=(const SettingsFile&) = delete;
    ~SettingsFile()
    {
        unsetenv("QVX_SETTINGS");
        GreReadSettings();
    }

private:
    TemporaryFolder folder;
};

// A printer that knows the given escapes.
DEVICEDESCRIPTION Printer(std::span<const int32_t> escapes)
{
    DEVICEDESCRIPTION printer = DescribeDevice(DT_RASPRINTER, {100, 100}, 600, 24);
    // Only the pointer is kept, so the array of escapes must outlive the description.
    printer.escapes = escapes.data();
    printer.escapeCount = int32_t(escapes.size());
    return printer;
}

uint32_t ProbeCaps(const DEVICEDESCRIPTION& description)
{
    const HDC dc = CreateDescribedDC(&description);
    // The device's own technology is passed as its kind, so a test changes the kind by changing
    // the description.
    const DEVICEINFO info = GreGetDeviceInfo(dc, GetDeviceCaps(dc, TECHNOLOGY));
    DeleteDC(dc);
    return info.caps;
}

} // namespace

TEST(EngineSettings, KeepLimitsAndDefaults)
{
    const SettingsFile file("CMYKBlackGeneration = 250\n"
                            "CMYKUndercolorRemoval = 0xFFFFFF00\n" // -256
                            "WMFGradientRes = 0\n"
                            "MetafileResolution = 0\n"
                            "EnablePolyBezier = 2\n"
                            "PSExcludeDrivers = \"One Driver, two,,three\"\n"
                            "DefaultFont = \"" +
                            std::string(100, 'x') + "\"\n");
    GreReadSettings();
    // Numbers out of range are pulled to the nearest limit: 250 becomes 100, and -256 becomes
    // -100.
    EXPECT_EQ(GreSettings.cmykBlackGeneration, 100);
    EXPECT_EQ(GreSettings.cmykUndercolorRemoval, -100);
    // A resolution of 0 switches to automatic gradients, while the step count still gets a usable
    // value of 100.
    EXPECT_TRUE(GreSettings.wmfAutomaticGradient);
    EXPECT_EQ(GreSettings.wmfGradientSteps, 100u);
    EXPECT_EQ(GreSettings.metafileResolution, 300u);
    // Any flag other than 0 need not be 1 to count as true; here it is 2.
    EXPECT_TRUE(GreSettings.enablePolyBezier);
    EXPECT_TRUE(GreSettings.wmfImageFill); // not in the file
    // Of the 100 characters given, 79 are kept.
    EXPECT_EQ(GreSettings.defaultFont, std::string(79, 'x'));
    // Names are split at commas and keep their leading space. The empty name between two commas
    // ends the list, so "three" is dropped.
    EXPECT_EQ(GreSettings.psExcludeDrivers, (std::vector<std::string>{"One Driver", " two"}));
}

TEST(DeviceProbe, MetafilesAreAsLargeAsTheScreen)
{
    const CGreStartCounter engine;
    const DEVICEINFO info = GreGetDeviceInfo(nullptr, DEVKIND_METAFILE);
    EXPECT_EQ(info.horzRes, 3200);
    EXPECT_EQ(info.vertRes, 2400);
    EXPECT_EQ(info.logPixelsX, 300);
    // 3200 dots at 300 to the inch are 270.9 mm, rounded to 271.
    EXPECT_EQ(info.horzSize, 271);
    // A metafile is probed without a DC, and unlike the printers and plotter below it does not
    // claim to play metafiles.
    EXPECT_FALSE(info.caps & DEVCAPS_PLAYS_METAFILES);

    const SettingsFile file("MetafileResolution = 0xFFFFFFFF\n");
    GreReadSettings();
    // Even the largest 32-bit resolution must give a sensible width, though a smaller one than the
    // 271 mm above.
    EXPECT_EQ(GreGetDeviceInfo(nullptr, DEVKIND_METAFILE).horzSize, 203);
}

TEST(DeviceProbe, AsksPrintersForTheirPage)
{
    // The page size and offset are known only through these two escapes, so the printer has to
    // list both.
    constexpr int32_t kEscapes[] = {GETPHYSPAGESIZE, GETPRINTINGOFFSET};
    DEVICEDESCRIPTION printer = Printer(kEscapes);
    printer.pageWidth = 120;
    printer.pageHeight = 130;
    printer.offsetX = 7;
    printer.offsetY = 8;
    const HDC dc = CreateDescribedDC(&printer);
    const DEVICEINFO info = GreGetDeviceInfo(dc, DEVKIND_PRINTER);
    // The info is a value of its own and stays usable after the DC is gone.
    DeleteDC(dc);
    EXPECT_EQ(info.physicalPage.cx, 120);
    EXPECT_EQ(info.physicalPage.cy, 130);
    EXPECT_EQ(info.printingOffset, (POINT{7, 8}));
    EXPECT_EQ(info.logPixelsX, 600);
}

TEST(DeviceProbe, FindsWhatDriversCanDo)
{
    constexpr int32_t kPathEscapes[] = {EXT_DEVICE_CAPS, SET_POLY_MODE, CLIP_TO_PATH};
    DEVICEDESCRIPTION printer = Printer(kPathEscapes);
    printer.curveCaps = CC_ELLIPSES;
    printer.rasterCaps = RC_BITBLT;
    printer.pathCaps = 0x5;
    // These three are expected of the printer and of the plotter alike, whatever else their
    // descriptions say.
    const uint32_t always =
        DEVCAPS_PLAYS_METAFILES | DEVCAPS_TEXT_METRICS | DEVCAPS_DRAWS_GDI_FONTS;
    const uint32_t scalable = DEVCAPS_DRAWS_TRUETYPE | DEVCAPS_DRAWS_MANAGED_FONTS;
    const uint32_t expected =
        always | scalable | DEVCAPS_ELLIPSES | DEVCAPS_BITBLT | DEVCAPS_POLY_MODE | DEVCAPS_PATHS;
    EXPECT_EQ(ProbeCaps(printer), expected | DEVCAPS_CLIP_TO_PATH);
    // The shorter count hides CLIP_TO_PATH, the last in the array. Clipping is lost, but drawing
    // paths is not.
    printer.escapeCount = 2;
    EXPECT_EQ(ProbeCaps(printer), expected);
    // Bit 0x1 alone is not enough for paths; the value 0x5 used before also had 0x4.
    printer.pathCaps = 0x1;
    EXPECT_EQ(ProbeCaps(printer), expected & ~DEVCAPS_PATHS);

    // With no escapes and no curve or raster abilities set, the plotter keeps the common three and
    // gains its own fonts from deviceFonts. It gets neither of the scalable font abilities.
    DEVICEDESCRIPTION plotter = Printer({});
    plotter.technology = DT_PLOTTER;
    plotter.deviceFonts = 1;
    EXPECT_EQ(ProbeCaps(plotter), always | DEVCAPS_OWN_FONTS);
}

TEST(DeviceProbe, KeepsExcludedDriversFromPostScript)
{
    constexpr int32_t kEscapes[] = {GETTECHNOLOGY, 513, 38, 19};
    DEVICEDESCRIPTION printer = Printer(kEscapes);
    printer.technologyText = "postscript";
    const HDC dc = CreateDescribedDC(&printer);
    const SettingsFile file("PSExcludeDrivers = \"laser\"\n");
    GreReadSettings();
    // Both calls use the same DC, so only the name decides. The technology text is matched in
    // lower case, and the excluded name "laser" also matches "LASER".
    EXPECT_TRUE(GreIsPostScriptPrinter(dc, "Other"));
    EXPECT_FALSE(GreIsPostScriptPrinter(dc, "LASER"));
    DeleteDC(dc);
}

TEST(EngineStart, NestsAndLeavesNothingBehind)
{
    // Counted before the first start and again after the block has ended, so each handle the
    // engine opens in between must be closed by then.
    const int32_t handles = HandleCount();
    {
        const CGreStartCounter outer;
        const HDC measuring = GreMeasureDC;
        {
            const CGreStartCounter inner;
            // A nested start must reuse the measuring DC, since pointers and handles taken under
            // the outer one are still in use.
            EXPECT_EQ(GreMeasureDC, measuring);
        }
        // The inner counter is gone by now. An answer other than 0 shows that its end did not
        // delete the DC that the outer one still holds.
        EXPECT_NE(GetDeviceCaps(GreMeasureDC, HORZRES), 0);
        EXPECT_EQ(GreScreenInfo.horzRes, 1024);
        EXPECT_STREQ(GreSystemFontRec.face, "System");
        EXPECT_EQ(GreSystemFontRec.height, 16);
        EXPECT_EQ(GreBlackWindingFill->rule, FILLRULE_WINDING);
    }
    EXPECT_EQ(HandleCount(), handles);
}
