// Displays are trusted to draw every figure; other devices tell what they can.
#include "engine/device/device_probe.h"

#include "colour/engine_settings.h"
#include "engine/engine_start.h"
#include "geometry/points/rounding.h"

#include <algorithm>

namespace
{

// Collects what a device is and can do into one DEVICEINFO. GreGetDeviceInfo sends metafiles to
// DescribeMetafile, which derives the answer from the screen and the settings; other kinds are
// asked through GetDeviceCaps and then through driver escapes. Each helper returns its own set of
// DEVCAPS flags, and these are joined with OR, so the helpers don't depend on each other's order.
// An escape is queried for support before its answer is used, and one that is missing or fails
// counts as a capability that isn't there. The PostScript tests at the end use the same queries
// and also obey the user's list of drivers.
enum ESCAPECODE : int32_t {
    PASSTHROUGH = 19,
    SETLINECAP = 21,
    SETLINEJOIN = 22,
    SETMITERLIMIT = 23,
    POSTSCRIPT_IGNORE = 38,
    GETFACENAME = 513
};
constexpr int32_t kPathCaps = 3;            // the query of EXT_DEVICE_CAPS
constexpr uint32_t kDrawsPaths = 0x1 | 0x4; // its answer
constexpr SIZE kFallbackPage{203, 152};     // millimetres
constexpr SIZE kFallbackInches{8, 6};       // the same page
constexpr uint32_t kTextCaps = DEVCAPS_TEXT_METRICS | DEVCAPS_DRAWS_TRUETYPE |
                               DEVCAPS_DRAWS_MANAGED_FONTS | DEVCAPS_DRAWS_GDI_FONTS;

// Pairs an index of GetDeviceCaps with the field that takes its answer, so that a plain value
// needs just a row in the table below.
struct CAPABILITY {
    int index;
    int32_t DEVICEINFO::* field;
};
constexpr CAPABILITY kCapabilities[] = {
    {HORZSIZE, &DEVICEINFO::horzSize},       {VERTSIZE, &DEVICEINFO::vertSize},
    {HORZRES, &DEVICEINFO::horzRes},         {VERTRES, &DEVICEINFO::vertRes},
    {LOGPIXELSX, &DEVICEINFO::logPixelsX},   {LOGPIXELSY, &DEVICEINFO::logPixelsY},
    {BITSPIXEL, &DEVICEINFO::bitsPixel},     {PLANES, &DEVICEINFO::planes},
    {NUMCOLORS, &DEVICEINFO::numColors},     {ASPECTX, &DEVICEINFO::aspectX},
    {ASPECTY, &DEVICEINFO::aspectY},         {SIZEPALETTE, &DEVICEINFO::sizePalette},
    {NUMRESERVED, &DEVICEINFO::numReserved}, {COLORRES, &DEVICEINFO::colorRes},
};

// One question to GetDeviceCaps: when the answer to index contains bit, the device gains the flags
// in caps.
struct DRIVERBIT {
    int index;
    int32_t bit;
    uint32_t caps;
};
// Displays get all of these flags without being asked, so a new row here also changes what
// displays are taken to draw.
constexpr DRIVERBIT kFigures[] = {
    {CURVECAPS, CC_CHORD, DEVCAPS_CHORDS},
    {CURVECAPS, CC_ELLIPSES, DEVCAPS_ELLIPSES},
    {CURVECAPS, CC_ROUNDRECT, DEVCAPS_ROUNDRECTS},
    {LINECAPS, LC_POLYLINE, DEVCAPS_POLYLINES},
    {POLYGONALCAPS, PC_RECTANGLE, DEVCAPS_RECTANGLES},
};
constexpr DRIVERBIT kRasters[] = {
    {RASTERCAPS, RC_BITBLT, DEVCAPS_BITBLT},
    {RASTERCAPS, RC_PALETTE, DEVCAPS_PALETTE},
};

uint32_t AskDriver(HDC dc, std::span<const DRIVERBIT> bits)
{
    uint32_t caps = 0;
    for (const DRIVERBIT& known : bits) {
        if (GetDeviceCaps(dc, known.index) & known.bit) caps |= known.caps;
    }
    return caps;
}

// Line escapes count only as a set: a driver that knows SETLINECAP and SETLINEJOIN but not
// SETMITERLIMIT gets no DEVCAPS_LINE_ESCAPES.
uint32_t AskForEscapes(HDC dc)
{
    uint32_t caps = 0;
    if (GreQueryEscape(dc, SET_POLY_MODE)) caps |= DEVCAPS_POLY_MODE;
    if (GreQueryEscape(dc, SETLINECAP) && GreQueryEscape(dc, SETLINEJOIN) &&
        GreQueryEscape(dc, SETMITERLIMIT)) {
        caps |= DEVCAPS_LINE_ESCAPES;
    }
    // Both bits of kDrawsPaths must be in the answer; one alone isn't enough. Clipping to paths is
    // asked only inside, so DEVCAPS_CLIP_TO_PATH never appears without DEVCAPS_PATHS.
    if (GreQueryExtEscape(dc, EXT_DEVICE_CAPS) &&
        (GreExtDeviceCaps(dc, kPathCaps) & kDrawsPaths) == kDrawsPaths) {
        caps |= DEVCAPS_PATHS;
        if (GreQueryEscape(dc, CLIP_TO_PATH)) caps |= DEVCAPS_CLIP_TO_PATH;
    }
    return caps;
}

// Works the other way round from the other helpers: it starts with all of kTextCaps and takes away
// what the kind or technology can't do.
uint32_t AskForText(HDC dc, int32_t kind)
{
    uint32_t caps = kTextCaps;
    if (GetDeviceCaps(dc, NUMFONTS)) caps |= DEVCAPS_OWN_FONTS;
    if (GreIsWpsTechnology(dc)) caps &= ~DEVCAPS_DRAWS_MANAGED_FONTS;
    if (kind == DEVKIND_PLOTTER) caps &= ~(DEVCAPS_DRAWS_TRUETYPE | DEVCAPS_DRAWS_MANAGED_FONTS);
    return caps;
}

POINT AskForPoint(HDC dc, int32_t escape)
{
    POINT answer{0, 0};
    // A failed escape may have written to the answer already, so the result is zero unless the
    // call reported success.
    const bool known = GreQueryEscape(dc, escape) && Escape(dc, escape, 0, nullptr, &answer) > 0;
    return known ? answer : POINT{0, 0};
}

// Keeps the screen's size in inches and changes its pixels to the resolution of the settings. A
// screen of 1920 pixels at 96 per inch becomes 1920 * 600 / 96 = 12000 pixels at a resolution of
// 600.
DEVICEINFO DescribeMetafile()
{
    const uint32_t resolution = GreSettings.metafileResolution;
    const auto scaled = [resolution](int pixels, int perInch) {
        return GeoTruncate(double(GetDeviceCaps(GreMeasureDC, pixels)) * resolution /
                           GetDeviceCaps(GreMeasureDC, perInch));
    };
    DEVICEINFO info;
    info.kind = DEVKIND_METAFILE;
    info.horzRes = scaled(HORZRES, LOGPIXELSX);
    info.vertRes = scaled(VERTRES, LOGPIXELSY);
    // A size that reaches INT32_MAX no longer fits the millimetres of the screen. The fallback
    // page then gives both: at 600 per inch, 8 by 6 inches are 4800 by 3600 pixels. The product is
    // formed in 64 bits and saturated afterwards.
    if (std::max(info.horzRes, info.vertRes) < INT32_MAX) {
        info.horzSize = GetDeviceCaps(GreMeasureDC, HORZSIZE);
        info.vertSize = GetDeviceCaps(GreMeasureDC, VERTSIZE);
    } else {
        info.horzSize = kFallbackPage.cx;
        info.vertSize = kFallbackPage.cy;
        info.horzRes = GeoSaturate(int64_t(kFallbackInches.cx) * resolution);
        info.vertRes = GeoSaturate(int64_t(kFallbackInches.cy) * resolution);
    }
    info.logPixelsX = info.logPixelsY = GeoSaturate(resolution);
    info.bitsPixel = info.planes = 1;
    info.aspectX = info.aspectY = 1;
    // No driver is asked, so the flags for figures, paths and line escapes stay clear.
    info.caps = DEVCAPS_METAFILE | DEVCAPS_BITBLT | kTextCaps;
    return info;
}

// Compares the whole name without regard to case, so a longer text that merely begins with the
// name doesn't match.
bool IsTechnology(HDC dc, const char* name)
{
    char technology[80] = "";
    return GreQueryExtEscape(dc, GETTECHNOLOGY) &&
           ExtEscape(dc, GETTECHNOLOGY, 0, nullptr, sizeof technology, technology) > 0 &&
           _stricmp(technology, name) == 0;
}

} // namespace

// For a metafile the context isn't used at all. The fields playedToScale and pageScale keep their
// defaults here for every kind.
DEVICEINFO GreGetDeviceInfo(HDC dc, int32_t kind)
{
    if (kind == DEVKIND_METAFILE) return DescribeMetafile();

    DEVICEINFO info;
    info.kind = kind;
    for (const CAPABILITY& known : kCapabilities)
        info.*known.field = GetDeviceCaps(dc, known.index);
    info.postScript = GreIsPostScriptTechnology(dc);
    const POINT page = AskForPoint(dc, GETPHYSPAGESIZE);
    info.physicalPage = {page.x, page.y};
    info.printingOffset = AskForPoint(dc, GETPRINTINGOFFSET);

    info.caps = DEVCAPS_PLAYS_METAFILES | AskDriver(dc, kRasters) | AskForEscapes(dc) |
                AskForText(dc, kind);
    if (kind == DEVKIND_DISPLAY) {
        info.caps |= DEVCAPS_DISPLAY;
        for (const DRIVERBIT& figure : kFigures)
            info.caps |= figure.caps;
    } else {
        info.caps |= AskDriver(dc, kFigures);
    }
    return info;
}

bool GreQueryEscape(HDC dc, int32_t escape)
{
    return Escape(dc, QUERYESCSUPPORT, sizeof escape, &escape, nullptr) != 0;
}

bool GreQueryExtEscape(HDC dc, int32_t escape)
{
    return ExtEscape(dc, QUERYESCSUPPORT, sizeof escape, &escape, 0, nullptr) != 0;
}

// A driver that answers 0 can't be told from one that fails, which suits callers that test for
// bits.
uint32_t GreExtDeviceCaps(HDC dc, int32_t query)
{
    uint32_t answer = 0;
    const int done = ExtEscape(dc, EXT_DEVICE_CAPS, sizeof query, &query, sizeof answer, &answer);
    return done > 0 ? answer : 0;
}

bool GreIsPostScriptTechnology(HDC dc)
{
    return IsTechnology(dc, "PostScript");
}

bool GreIsWpsTechnology(HDC dc)
{
    return IsTechnology(dc, "WPS");
}

bool GreIsExcludedDriver(const char* driver)
{
    return std::ranges::any_of(GreSettings.psExcludeDrivers, [driver](const std::string& name) {
        return _stricmp(name.c_str(), driver) == 0;
    });
}

// The tests stop at the first that fails, so the list of excluded drivers is searched only for
// drivers that have passed all the queries.
bool GreIsPostScriptPrinter(HDC dc, const char* driver)
{
    return GreIsPostScriptTechnology(dc) && GreQueryExtEscape(dc, GETFACENAME) &&
           GreQueryEscape(dc, POSTSCRIPT_IGNORE) && GreQueryEscape(dc, PASSTHROUGH) &&
           !GreIsExcludedDriver(driver);
}
