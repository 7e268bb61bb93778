// Everything that the engine shares is made here, in one order, and goes in the opposite one.
#include "engine/engine_start.h"

#include "colour/device_guards.h"
#include "colour/engine_settings.h"
#include "engine/device/dc_state.h"
#include "engine/device/device_probe.h"
#include "engine/styles/none_styles.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/text/font_list.h"
#include "engine/text/glyph_cache.h"
#include "raster/dithering.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <new>

// Static objects may start the engine before this file is initialised.
constinit FONTREC GreSystemFontRec, GreSystemFixedFontRec, GreOemFixedFontRec, GreAnsiFixedFontRec,
    GreAnsiVarFontRec, GreDeviceDefaultFontRec;

CLineStyle *GreNoLine, *GreBlackHairline, *GreWhiteHairline;
CLineEndStyle* GreNoLineEnd;
CFillStyle *GreNoFill, *GreBlackFill, *GreBlackWindingFill, *GreDarkGreyFill, *GreGreyFill,
    *GreLightGreyFill, *GreWhiteFill;
CEffectStyle* GreNoEffect;

constinit DEVICEINFO GreScreenInfo;
HPALETTE GreEnginePalette;
HDC GreMeasureDC;
CDCState* GreMeasureState;
CGlyphCache* GreGlyphCache;

namespace
{

FONTREC DescribeStockFont(int stockFont)
{
    // Stock fonts belong to the system, so nothing is deleted here.
    LOGFONTA source{};
    GetObjectA(GetStockObject(stockFont), sizeof source, &source);
    return FontRecFromLogFont(source);
}

void DescribeStockFonts()
{
    GreSystemFontRec = DescribeStockFont(SYSTEM_FONT);
    GreSystemFixedFontRec = DescribeStockFont(SYSTEM_FIXED_FONT);
    GreOemFixedFontRec = DescribeStockFont(OEM_FIXED_FONT);
    GreAnsiFixedFontRec = DescribeStockFont(ANSI_FIXED_FONT);
    GreAnsiVarFontRec = DescribeStockFont(ANSI_VAR_FONT);
    GreDeviceDefaultFontRec = DescribeStockFont(DEVICE_DEFAULT_FONT);
}

// The global pointers lead to members of this object, so it must stay in its place: it is part of
// CEngine, which is made on the heap and can't be copied.
struct SHAREDSTYLES {
    SHAREDSTYLES()
    {
        GreNoLine = &noLine;
        GreNoLineEnd = &noLineEnd;
        GreNoFill = &noFill;
        GreNoEffect = &noEffect;
        GreBlackHairline = &blackHairline;
        GreWhiteHairline = &whiteHairline;
        GreBlackFill = &blackFill;
        GreBlackWindingFill = &blackWindingFill;
        GreDarkGreyFill = &darkGreyFill;
        GreGreyFill = &greyFill;
        GreLightGreyFill = &lightGreyFill;
        GreWhiteFill = &whiteFill;
    }

    CNoLine noLine;
    CNoLineEnd noLineEnd;
    CNoFill noFill;
    CNoEffect noEffect;
    CSolidLine blackHairline{0, GreBlack}, whiteHairline{0, GreWhite};
    CSolidFill blackFill{GreBlack}, blackWindingFill{GreBlack, FILLRULE_WINDING};
    CSolidFill darkGreyFill{GreDarkGrey}, greyFill{GreGrey}, lightGreyFill{GreLightGrey};
    CSolidFill whiteFill{GreWhite};
};

class CEngine
{
public:
    CEngine()
    {
        // Comes first, as the default font and the choice of a palette are read from GreSettings
        // further down.
        GreReadSettings();
        DescribeStockFonts();
        FontSetDefaultFace(GreSettings.defaultFont);
        GreGlyphCache = &glyphs;
        // Serves the start only; the memory DC that is made to match it stays for measuring.
        const UNIQUEDC screen(CreateDCA("display", nullptr, nullptr, nullptr));
        measureDC.reset(CreateCompatibleDC(screen.get()));
        if (!screen || !measureDC) throw std::bad_alloc(); // there is always a display
        GreMeasureDC = measureDC.get();
        GreScreenInfo = GreGetDeviceInfo(screen.get(), DEVKIND_DISPLAY);
        if (GreSettings.enableSweepingPalette && GreScreenInfo.caps & DEVCAPS_PALETTE) {
            // A palette of 256 with 20 reserved leaves 236. A negative rest has to become 0 before
            // the cast, which would make it huge.
            const int32_t free = GreScreenInfo.sizePalette - GreScreenInfo.numReserved;
            palette.reset(DibCreateEnginePalette(uint32_t(std::max(free, 0))));
        }
        GreEnginePalette = palette.get();
        measureState = std::make_unique<CDCState>(GreMeasureDC);
        GreMeasureState = measureState.get();
    }
    CEngine(const CEngine&) = delete;
    CEngine& operator=(const CEngine&) = delete;

    const FONTLIST& GetFonts()
    {
        // Put off until somebody asks, so a start doesn't wait for it. The reference leads into
        // the engine and ends with it.
        if (fonts.entries.empty()) fonts = GreEnumScreenFonts(GreMeasureDC);
        return fonts;
    }

private:
    // Members go in the opposite order: the state before the DC it was made for, and the styles
    // last.
    SHAREDSTYLES styles;
    FONTLIST fonts;
    CGlyphCache glyphs;
    UNIQUEPALETTE palette;
    UNIQUEDC measureDC;
    std::unique_ptr<CDCState> measureState;
};

// Its constructor is constexpr, so it is ready for static objects that start the engine early.
std::mutex startLock;
int starts = 0;
CEngine* engine; // belongs to the starts: static objects may hold one until the very end

} // namespace

const FONTLIST& GreGetFontList()
{
    return engine->GetFonts();
}

void GreEngineInit()
{
    // The lock isn't recursive: nothing that CEngine makes or destroys may start or stop the
    // engine itself.
    const std::lock_guard lock(startLock);
    // Counted only once the engine stands: if its constructor throws, starts stays 0 and the next
    // call tries again.
    if (starts == 0) engine = std::make_unique<CEngine>().release();
    ++starts;
}

void GreEngineTerm()
{
    const std::lock_guard lock(startLock);
    // The temporary deletes the engine at the end of this statement, still under the lock, so a
    // start on another thread waits until all is down.
    if (--starts == 0) std::unique_ptr<CEngine>{engine};
}
