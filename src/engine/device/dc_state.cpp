// Setters compare, and call the context only for a change.
#include "engine/device/dc_state.h"

#include "engine/device/device_probe.h"
#include "engine/engine_start.h"
#include "raster/packed_dib.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <mutex>

namespace
{

// Keeps a record of what a device context has selected, and shares it among all who draw there.
// DcStateAcquire finds or makes the CDCState for a context and counts its holders; DcStateRelease
// destroys it with the last one. In between, the setters compare with the record, and the Select
// methods for pens, brushes and fonts go through caches of GDI objects. Whoever changes the
// context by other means must call DcStateForget, or later setters may skip a call that is needed.
constexpr COLORREF kNearestInPalette = 0x02000000;
constexpr size_t kKept = 250;                                   // of each kind
constexpr size_t kKeptInMetafiles = 20, kFontsInMetafiles = 10; // whoever plays it keeps them too

template <class Record> void MarkUnknown(Record& record)
{
    // No record in use should look like this, so the next comparison fails and the object is
    // selected.
    std::memset(&record, 0xFF, sizeof record);
}

template <class Record> bool IsSame(const Record& a, const Record& b)
{
    // Compares raw bytes, so leftovers behind a font's face name would make equal fonts differ.
    return std::memcmp(&a, &b, sizeof a) == 0;
}

// Memory contexts answer like the screen they were made for; a display of another make is asked.
bool IsLikeScreen(HDC dc)
{
    const auto is = [dc](int index, int32_t value) { return GetDeviceCaps(dc, index) == value; };
    return is(HORZRES, GreScreenInfo.horzRes) && is(VERTRES, GreScreenInfo.vertRes) &&
           is(BITSPIXEL, GreScreenInfo.bitsPixel) && is(PLANES, GreScreenInfo.planes) &&
           is(LOGPIXELSX, GreScreenInfo.logPixelsX) && is(LOGPIXELSY, GreScreenInfo.logPixelsY);
}

DEVICEINFO DescribeDevice(HDC dc)
{
    const int kind = GetDeviceCaps(dc, TECHNOLOGY);
    if (kind == DEVKIND_DISPLAY && IsLikeScreen(dc)) return GreScreenInfo;
    return GreGetDeviceInfo(dc, kind);
}

} // namespace

CDCState::CDCState(HDC dc)
    : dc(dc), info(DescribeDevice(dc)),
      pens(info.kind == DEVKIND_METAFILE ? kKeptInMetafiles : kKept),
      brushes(info.kind == DEVKIND_METAFILE ? kKeptInMetafiles : kKept),
      fonts(info.kind == DEVKIND_METAFILE ? kFontsInMetafiles : kKept)
{
    if (HasEnginePalette()) {
        previousPalette = SelectPalette(dc, GreEnginePalette, false);
        RealizePalette(dc);
    }
    // Also gives `brush`, `pen` and `font` their first values, as they have no initializers.
    ForgetSelections();
}

CDCState::~CDCState()
{
    // The context outlives this object, so region, palette and cached objects all leave it here.
    SelectClipRegion(nullptr);
    if (previousPalette) SelectPalette(dc, previousPalette, false);
    ReleaseSelections();
}

bool CDCState::HasEnginePalette() const
{
    return GreEnginePalette && info.kind == DEVKIND_DISPLAY;
}

void CDCState::ForgetSelections()
{
    MarkUnknown(brush);
    MarkUnknown(pen);
    MarkUnknown(font);
    // Attributes can be read back from the context, unlike the records above, which are marked
    // unknown.
    bkMode = ::GetBkMode(dc);
    polyFillMode = ::GetPolyFillMode(dc);
    rop2 = ::GetROP2(dc);
    bkColor = ::GetBkColor(dc);
    textColor = ::GetTextColor(dc);
}

void CDCState::ReleaseSelections()
{
    const auto release = [this](auto& cache, int stockObject, auto& record) {
        // With an empty cache nothing of ours can be selected, so the context is left alone.
        if (cache.IsEmpty()) return;
        // The stock object goes in first, because GDI doesn't delete a pen or brush that is still
        // selected.
        SelectObject(dc, GetStockObject(stockObject));
        cache.Clear();
        MarkUnknown(record);
    };
    release(brushes, WHITE_BRUSH, brush);
    release(patterns, WHITE_BRUSH, brush);
    release(pens, BLACK_PEN, pen);
    release(fonts, SYSTEM_FONT, font);
}

void CDCState::SelectBrush(const LOGBRUSH& record)
{
    if (IsSame(brush, record)) return;
    LOGBRUSH shown = record;
    if (record.lbStyle == BS_HATCHED && HasEnginePalette()) shown.lbColor |= kNearestInPalette;
    if (record.lbStyle == BS_SOLID && HasEnginePalette()) shown.lbHatch = kDithered;
    // Remembers the caller's record, not the altered `shown`; otherwise the same request would
    // never match under the engine's palette.
    if (brushes.Select(dc, shown)) brush = record;
}

void CDCState::SelectPattern(const CRaster& image)
{
    // `pattern` counts only while `brush` is of this style. ForgetSelections overwrites the style,
    // so the same image is then selected again.
    if (brush.lbStyle == BS_DIBPATTERN && RasterIsEqual(image, pattern)) return;
    const std::vector<uint8_t> dib = RasterToPackedDib(image);
    // A brush of this style takes a handle to global memory, not a pointer.
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, dib.size());
    if (!block) return;
    std::memcpy(GlobalLock(block), dib.data(), dib.size());
    GlobalUnlock(block);
    const LOGBRUSH record{BS_DIBPATTERN, DIB_RGB_COLORS, HandleValue(block)};
    if (!patterns.Select(dc, record)) return;
    brush = record;
    pattern = image;
}

void CDCState::SelectPen(const LOGPEN& record)
{
    if (IsSame(pen, record)) return;
    LOGPEN shown = record;
    if (HasEnginePalette()) shown.lopnColor |= kNearestInPalette;
    if (pens.Select(dc, shown)) pen = record;
}

void CDCState::SelectFont(const LOGFONTA& record)
{
    if (!IsSame(font, record) && fonts.Select(dc, record)) font = record;
}

void CDCState::SetBkColor(COLORREF color)
{
    if (color == bkColor) return;
    // Kept without the palette flag, so that it compares with what callers pass.
    bkColor = color;
    ::SetBkColor(dc, HasEnginePalette() ? color | kNearestInPalette : color);
}

void CDCState::SetTextColor(COLORREF color)
{
    if (color == textColor) return;
    textColor = color;
    ::SetTextColor(dc, HasEnginePalette() ? color | kNearestInPalette : color);
}

void CDCState::SetBkMode(int32_t mode)
{
    if (mode != bkMode) ::SetBkMode(dc, bkMode = mode);
}

void CDCState::SetPolyFillMode(int32_t mode)
{
    if (mode != polyFillMode) ::SetPolyFillMode(dc, polyFillMode = mode);
}

void CDCState::SetROP2(int32_t operation)
{
    if (operation != rop2) ::SetROP2(dc, rop2 = operation);
}

void CDCState::SelectClipRegion(HRGN region)
{
    // Compares handles, not shapes. GDI selects a copy of the region, so one altered under the
    // same handle takes effect only after RenewClipRegion or ForgetClipRegion.
    if (clipKnown && region == clipRegion) return;
    clipKnown = true;
    clipRegion = region;
    // For a metafile the region is noted but not put into the recording.
    if (info.kind != DEVKIND_METAFILE) SelectClipRgn(dc, region);
}

void CDCState::RenewClipRegion()
{
    if (clipKnown) {
        // Cleared first, or SelectClipRegion would see its own region and return. If the region is
        // unknown already, the next selection goes through anyway.
        clipKnown = false;
        SelectClipRegion(clipRegion);
    }
}

void DcResetSettings(HDC dc)
{
    // These calls go straight to GDI and bypass any CDCState held for the context.
    SetBkMode(dc, OPAQUE);
    SetPolyFillMode(dc, ALTERNATE);
    SetROP2(dc, R2_COPYPEN);
    SetTextAlign(dc, TA_LEFT | TA_TOP | TA_NOUPDATECP);
    SetTextCharacterExtra(dc, 0);
    SetBkColor(dc, RGB(255, 255, 255));
    SetTextColor(dc, RGB(0, 0, 0));
    SetBrushOrgEx(dc, 0, 0, nullptr);
    // GDI's own default, BLACKONWHITE, would combine the dropped rows and columns with those that
    // stay.
    SetStretchBltMode(dc, COLORONCOLOR);
}

// ---- the states in use ----

namespace
{

struct HELDSTATE {
    // Held by pointer, so that the addresses DcStateAcquire hands out stay good when the vector
    // grows or closes a gap.
    std::unique_ptr<CDCState> state;
    int holders;
};
// Guards the list and the counts. Holders use their CDCState without it.
std::mutex registryLock;

// Never destroyed: devices in static objects let go at the very end. Empty, it holds no memory.
union REGISTRY {
    constexpr REGISTRY() : states() {}
    // Leaves the vector undestroyed, so a release after the other statics have gone still finds a
    // valid list.
    ~REGISTRY() {}

    std::vector<HELDSTATE> states;
};
// Set up at compile time, so static objects can acquire a state before main.
constinit REGISTRY registry;

auto FindState(HDC dc)
{
    // Callers hold `registryLock`.
    return std::ranges::find(registry.states, dc,
                             [](const HELDSTATE& held) { return held.state->GetDC(); });
}

} // namespace

CDCState* DcStateAcquire(HDC dc)
{
    const std::lock_guard lock(registryLock);
    auto held = FindState(dc);
    if (held == registry.states.end()) {
        // GetROP2 answers 0 on failure, and no valid mode is 0.
        if (!::GetROP2(dc)) return nullptr; // every context has one
        // Starts at 0 holders, as the line below counts the caller. `held` is renewed because
        // inserting may move the elements.
        held = registry.states.insert(held, {std::make_unique<CDCState>(dc), 0});
    }
    ++held->holders;
    return held->state.get();
}

bool DcStateRelease(HDC dc)
{
    const std::lock_guard lock(registryLock);
    const auto held = FindState(dc);
    if (held == registry.states.end()) return false;
    // Runs ~CDCState, which still selects into the context; hence it must not be deleted earlier.
    if (--held->holders == 0) registry.states.erase(held);
    // Nothing else would free the buffer, as the vector's destructor never runs.
    if (registry.states.empty()) registry.states.shrink_to_fit();
    return true;
}

void DcStateForget(HDC dc)
{
    const std::lock_guard lock(registryLock);
    const auto held = FindState(dc);
    if (held == registry.states.end()) return;
    held->state->ForgetSelections();
    // The region can't be compared after a foreign change, so the next SelectClipRegion acts even
    // for the same handle.
    held->state->ForgetClipRegion();
}
