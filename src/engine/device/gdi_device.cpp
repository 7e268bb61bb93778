// The device's tie to its context, what it can draw natively, and everything that is one call.
#include "engine/device/gdi_device.h"

#include "engine/device/coordinate_clamp.h"
#include "engine/device/dc_state.h"
#include "engine/device/device_probe.h"
#include "engine/engine_start.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/strokes/dash_patterns.h"
#include "geometry/points/rectangles.h"

#include <memory>

namespace
{

// Programs that open metafiles fill with the brush's one colour: there the hatch is lines, until
// these have taken half of the room.
bool HasDeviceHatch(const CFillStyle& fill, const COutputDevice& device)
{
    constexpr int64_t kRowsForOthers = 50'000'000;
    const DEVICEHATCH hatch = fill.GetDeviceHatch();
    if (hatch.style == DEVICEHATCH::kNone) return false;
    const int32_t kind = device.info.kind;
    // Printers and plotters get no hatch brush, and displays get one only if the hatch is opaque.
    // For metafiles the count falls as clipping work is done, so the answer can change from one
    // primitive to the next.
    return kind == DEVKIND_METAFILE ? device.rowsToClip < kRowsForOthers
                                    : kind == DEVKIND_DISPLAY && hatch.opaque;
}

// Such a pattern looks like a plain fill, and ApplyBrush selects a solid brush for it.
bool HasOneColor(const CRaster& pattern)
{
    return pattern.palette.size() == 2 && ColorIsEqual(pattern.palette[0], pattern.palette[1]);
}

bool IsNativeFill(const CFillStyle* fill, const COutputDevice& device)
{
    // A missing fill counts as native, since there is nothing to draw that would need polygons.
    return !fill || fill->kind == FILL_SOLID || fill->kind == FILL_NONE ||
           HasDeviceHatch(*fill, device) || fill->GetDevicePattern();
}

// Single pixels would be lost where a metafile is played on a coarser device, so that it gets all
// solid lines as lines. Some programs lose what dashed pens draw there: where it is known how large
// the metafile will be shown, each dash is a line, unless there are too many.
bool IsNativeLine(const CLineStyle* line, const COutputDevice& device)
{
    const DEVICEINFO& info = device.info;
    if (!line || line->kind == LINE_NONE) return true;
    if (line->kind != LINE_SOLID || info.kind == DEVKIND_PLOTTER) return false;
    const uint32_t pattern = static_cast<const CSolidLine*>(line)->dashPattern;
    if (info.kind == DEVKIND_METAFILE && DashGetThinRuns(pattern).empty()) return true;
    // Patterns up to PS_DASHDOTDOT are GDI pen styles. With playedToScale set, a dashed line is
    // native only once dashesToRecord has run down to 0; until then its dashes are drawn one by
    // one.
    return pattern <= PS_DASHDOTDOT && (!info.playedToScale || device.dashesToRecord <= 0);
}

// Whether one figure without an outline of its own shows both.
bool AreOneColor(const CFillStyle* fill, const CLineStyle* line)
{
    const bool hasFill = fill && fill->kind != FILL_NONE;
    if (hasFill && fill->kind != FILL_SOLID) return false;
    // Without a line the fill alone decides, and having neither also counts as one colour.
    if (!line || line->kind == LINE_NONE) return true;
    return hasFill && line->kind == LINE_SOLID && !LineIsDashed(*line) &&
           ColorIsEqual(fill->GetColor1(), line->GetColor1());
}

} // namespace

// ---- the context ----

CGdiDevice::CGdiDevice(const CGdiDevice& other)
    : COutputDevice(other), state(DcStateAcquire(other.GetDC())), clipRegion(other.clipRegion)
{
}

CGdiDevice::~CGdiDevice()
{
    Detach();
}

// Selections are released first, while the context is still held, and state is cleared last,
// because GetDC reads it. A second call does nothing, so the destructor can follow an earlier
// detach.
void CGdiDevice::Detach()
{
    if (!state) return;
    state->ReleaseSelections();
    DcStateRelease(GetDC());
    state = nullptr;
}

COutputDevice* CGdiDevice::Clone() const
{
    std::unique_ptr<CGdiDevice> copy(new CGdiDevice(*this));
    // The copy acquires the context's state for itself. If that fails, the pointer destroys the
    // copy and the caller gets null; otherwise the caller owns the result.
    return copy->state ? copy.release() : nullptr;
}

// The old context is let go before the new one is tried, so a failure leaves the device without
// any. The clip region set earlier stays and is selected again at the next drawing.
bool CGdiDevice::AttachDC(HDC dc)
{
    Detach();
    state = DcStateAcquire(dc);
    if (!state) return false;
    info = state->GetInfo();
    state->ForgetClipRegion(); // it was another device's
    return true;
}

// What a metafile has no room for nobody will see.
bool CGdiDevice::HasRoom() const
{
    return info.kind != DEVKIND_METAFILE || (rowsToClip > 0 && GreQueryEscape(GetDC(), MFCOMMENT));
}

HDC CGdiDevice::GetDC() const
{
    return state ? state->GetDC() : nullptr;
}

// Nothing is selected here; that waits until something is drawn. The caller must keep the region
// alive as long as it is set.
void CGdiDevice::SetClipRegion(HRGN region)
{
    clipRegion = region;
    if (state) state->ForgetClipRegion();
}

uint32_t CGdiDevice::RealizePalette()
{
    if (GreEnginePalette) SelectPalette(GetDC(), GreEnginePalette, false);
    return ::RealizePalette(GetDC());
}

PIXELBOX CGdiDevice::GetClipBox()
{
    if (info.kind == DEVKIND_METAFILE) return kRecordedPixels;
    // Stays empty when there is no context to ask.
    RECT box{0, 0, 0, 0};
    if (state && clipRegion) state->SelectClipRegion(clipRegion); // it may reach beyond the pixels
    ::GetClipBox(GetDC(), &box);
    return GeoPixelsOf(box);
}

// ---- the state of the next primitive ----

uint32_t CGdiDevice::CanDrawNatively(const CFillStyle* nextFill, const CLineStyle* nextLine,
                                     bool combined)
{
    // The combined question is answered with NATIVE_BOTH or nothing; the separate one may return
    // either flag alone.
    if (combined) return AreOneColor(nextFill, nextLine) ? uint32_t(NATIVE_BOTH) : 0;
    uint32_t native = 0;
    if (IsNativeFill(nextFill, *this)) native |= NATIVE_FILL;
    if (IsNativeLine(nextLine, *this)) native |= NATIVE_LINE;
    return native;
}

// Uses state without a test, so callers have to make sure that a context is attached.
void CGdiDevice::ApplyClipAndMode()
{
    state->SelectClipRegion(clipRegion);
    state->SetROP2(int32_t(rop2));
}

void CGdiDevice::ApplyBrush(bool closed)
{
    state->SetPolyFillMode(int32_t(fillMode));
    // An open line encloses nothing, so it gets the null brush even if a fill is set.
    if (!closed || !fill || fill->kind == FILL_NONE) return state->SelectBrush({BS_NULL, 0, 0});

    const CRaster* const pattern = fill->GetDevicePattern();
    // A pattern of one colour falls through to the solid brush below.
    if (pattern && !HasOneColor(*pattern)) return state->SelectPattern(*pattern);
    const DEVICEHATCH hatch = fill->GetDeviceHatch();
    if (hatch.style == DEVICEHATCH::kNone) {
        const bool isSolid = fill->kind == FILL_SOLID || pattern; // others don't come here natively
        const COLORREF color = isSolid ? ColorToColorRef(fill->GetColor1()) : 0;
        return state->SelectBrush({BS_SOLID, color, 0});
    }
    // The gaps of a hatched brush take the background colour in OPAQUE mode and are left alone in
    // TRANSPARENT mode, so the mode has to be set along with the brush.
    if (hatch.opaque) state->SetBkColor(ColorToColorRef(fill->GetColor2()));
    state->SetBkMode(hatch.opaque ? OPAQUE : TRANSPARENT);
    state->SelectBrush({BS_HATCHED, ColorToColorRef(fill->GetColor1()), hatch.style});
}

bool CGdiDevice::HasPen() const
{
    return line && line->kind != LINE_NONE;
}

void CGdiDevice::ApplyPen()
{
    if (!HasPen()) return state->SelectPen({PS_NULL, {0, 0}, 0});
    // Lines of other kinds get a thin black pen in place of their own colour.
    if (line->kind != LINE_SOLID) return state->SelectPen({PS_SOLID, {0, 0}, 0});

    const auto& thin = static_cast<const CSolidLine&>(*line);
    // A pattern beyond the GDI styles becomes 0, which is PS_SOLID.
    const uint32_t style = thin.dashPattern <= PS_DASHDOTDOT ? thin.dashPattern : 0;
    if (style != PS_SOLID) state->SetBkMode(TRANSPARENT);
    state->SelectPen({style, {thin.recordedWidth, 0}, ColorToColorRef(thin.color)});
}

// ---- metafiles, regions, windows ----

void CGdiDevice::PlayMetafile(HMETAFILE metafile, const RECT& box, const RECT* frame)
{
    // The frame is mapped onto the box; without one, the box maps onto itself. With a frame from 0
    // to 1000 and a box from 100 to 300, x = 500 lands at 100 + 500 * 200 / 1000 = 200.
    const RECT& window = frame ? *frame : box;
    const SIZE extent = GeoRectExtent(box), windowExtent = GeoRectExtent(window);
    if (!state || extent.cx == 0 || extent.cy == 0) return;
    const HDC dc = GetDC();
    // Selected before SaveDC, so that RestoreDC brings back this very clip and state still knows
    // what is selected.
    state->SelectClipRegion(clipRegion);
    if (!SaveDC(dc)) return;
    // Has to come before the extents, which GDI ignores in its fixed mapping modes.
    SetMapMode(dc, MM_ANISOTROPIC);
    SetViewportOrgEx(dc, box.left, box.top, nullptr);
    SetViewportExtEx(dc, extent.cx, extent.cy, nullptr);
    SetWindowOrgEx(dc, window.left, window.top, nullptr);
    SetWindowExtEx(dc, windowExtent.cx, windowExtent.cy, nullptr);
    // The brush origin is read before the reset and set again after it, so that patterns keep
    // their alignment.
    POINT brushes{0, 0};
    GetBrushOrgEx(dc, &brushes);
    DcResetSettings(dc);
    SetBrushOrgEx(dc, brushes.x, brushes.y, nullptr);
    // A metafile draws with whatever is selected until it selects objects itself, so it starts
    // from stock objects and not from the last primitive's.
    for (const int object : {WHITE_BRUSH, BLACK_PEN, SYSTEM_FONT})
        SelectObject(dc, GetStockObject(object));
    PlayMetaFile(dc, metafile);
    // Also undoes what the metafile itself has changed in the context.
    RestoreDC(dc, -1);
}

bool CGdiDevice::FillRegion(const COLORVALUE& color, HRGN region)
{
    if (!state) return false;
    ApplyClipAndMode();
    const HBRUSH brush = CreateSolidBrush(ColorToColorRef(color));
    // FillRgn takes the brush as an argument, so the brush that state has selected stays in place
    // and this one can be deleted at once.
    const bool filled = FillRgn(GetDC(), region, brush);
    DeleteObject(brush);
    return filled;
}

bool CGdiDevice::Scroll(HWND window, POINT offset, const RECT* area, const RECT* clip, HRGN bare,
                        RECT& bareBox)
{
    if (!state) return false;
    ApplyClipAndMode();
    const bool scrolled = ScrollDC(GetDC(), offset.x, offset.y, area, clip, bare, &bareBox);
    RECT waiting;
    // What was waiting for a repaint has been scrolled along with the rest, so its new place needs
    // painting too: waiting from 10 to 20 and moved by 5, it adds 15 to 25. Only the box is
    // widened; the region in bare stays as ScrollDC left it.
    if (GetUpdateRect(window, &waiting, false)) {
        const RECT moved{waiting.left + offset.x, waiting.top + offset.y, waiting.right + offset.x,
                         waiting.bottom + offset.y};
        // The box is copied first because it is both an input and the result.
        GeoUnionRect(RECT(bareBox), moved, bareBox);
    }
    return scrolled;
}

// ---- print jobs ----

bool CGdiDevice::StartDoc(const char* document, const char* output)
{
    const DOCINFOA job{sizeof(DOCINFOA), document, output};
    return StartDocA(GetDC(), &job) >= 0;
}

bool CGdiDevice::StartPage()
{
    const bool started = ::StartPage(GetDC()) > 0;
    // Done even if the page didn't start, so nothing selected earlier is relied on afterwards.
    if (state) {
        state->ForgetSelections(); // a new page resets the context
        state->ForgetClipRegion();
    }
    return started;
}

bool CGdiDevice::EndPage()
{
    // The leading colons reach the Windows function, which the method of the same name hides.
    return ::EndPage(GetDC()) >= 0;
}

bool CGdiDevice::EndDoc()
{
    return ::EndDoc(GetDC()) >= 0;
}

bool CGdiDevice::AbortDoc()
{
    return ::AbortDoc(GetDC()) >= 0;
}
