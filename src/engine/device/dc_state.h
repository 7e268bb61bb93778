// What is selected into a device context and how its attributes stand. Everybody who draws on the
// context shares this one record of it, so that a call is made only when something changes.
#pragma once

#include "engine/device/device_info.h"
#include "engine/device/gdi_object_cache.h"
#include "engine/text/font_record.h"
#include "engine/text/text_metrics.h"
#include "raster/raster.h"

#include <optional>

class CDCState
{
public:
    explicit CDCState(HDC dc); // borrowed
    CDCState(const CDCState&) = delete;
    CDCState& operator=(const CDCState&) = delete;
    ~CDCState();

    // Reads the attributes anew: after somebody else has changed them, or a new page has begun.
    void ForgetSelections();
    // Puts stock objects in place of ours, which go.
    void ReleaseSelections();

    // An object that can't be made leaves the one selected before.
    void SelectBrush(const LOGBRUSH& record);
    void SelectPattern(const CRaster& image); // as a brush, in its own pixels
    void SelectPen(const LOGPEN& record);
    void SelectFont(const LOGFONTA& record); // every byte after the face's NUL must be 0
    void SetBkColor(COLORREF color);
    void SetTextColor(COLORREF color);
    void SetBkMode(int32_t mode);
    void SetPolyFillMode(int32_t mode);
    void SetROP2(int32_t operation);
    void SelectClipRegion(HRGN region);            // borrowed; null: none
    void RenewClipRegion();                        // after somebody else may have changed it
    void ForgetClipRegion() { clipKnown = false; } // the next one is selected in any case

    HDC GetDC() const { return dc; }
    bool HasEnginePalette() const; // colours between its own are dithered
    const DEVICEINFO& GetInfo() const { return info; }
    const LOGBRUSH& GetBrush() const { return brush; }
    const LOGPEN& GetPen() const { return pen; }
    int32_t GetBkMode() const { return bkMode; }
    int32_t GetPolyFillMode() const { return polyFillMode; }
    COLORREF GetBkColor() const { return bkColor; }

    struct MEASUREDFONT {
        FONTREC font;
        GRETEXTMETRIC metrics;
    };
    std::optional<MEASUREDFONT> lastMeasured; // every text asks for its font's width

private:
    const HDC dc;
    DEVICEINFO info;
    CGdiPenCache pens;
    CGdiBrushCache brushes;
    CGdiBrushCache patterns{20}; // each may be large, and none is found again
    CGdiFontCache fonts;         // one for each angle of letters that follow a path
    LOGBRUSH brush;              // all bytes 0xFF: unknown; so for pen and font
    CRaster pattern;             // of the last BS_DIBPATTERN brush
    LOGPEN pen;
    LOGFONTA font;
    int32_t bkMode = 0, polyFillMode = 0, rop2 = 0;
    COLORREF bkColor = 0, textColor = 0;
    HPALETTE previousPalette = nullptr; // before the engine's own
    bool clipKnown = false;
    HRGN clipRegion = nullptr;
};

// Gives a context the settings of a new one, whatever its owner has set. Metafiles hold them from
// then on: who plays one may have set others.
void DcResetSettings(HDC dc);

// One state for each context, made when the first holder asks and gone with the last one. Holders
// let go before the context is deleted.
CDCState* DcStateAcquire(HDC dc); // null for what is no context
bool DcStateRelease(HDC dc);      // false: nobody held it
void DcStateForget(HDC dc);       // after somebody else has changed the context
