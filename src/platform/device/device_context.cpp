// The state of device contexts: what is selected, saving and restoring, and the plain settings.
#include "platform/device/device_context.h"

#include "platform/metafile/metafile_recorder.h"

#include <algorithm>
#include <climits>
#include <mutex>
#include <utility>

namespace
{

// Adds the change to the count of each object that one state holds. Current and saved states count
// separately: SaveDC adds 1 for its copy, and code that drops a state takes 1 off.
void CountSelections(const ContextState& state, int change)
{
    for (DrawingObject* object : std::initializer_list<DrawingObject*>{
             state.pen, state.brush, state.font, state.bitmap, state.palette}) {
        // The bitmap is null in contexts that take none.
        if (object) object->CountSelection(change);
    }
}

// What isn't set here comes from the member initialisers of ContextState. A null bitmap marks a
// context that takes none: SelectBitmap refuses on it, and Reset passes the same fact on.
ContextState InitialState(bool takesBitmaps)
{
    ContextState state;
    state.pen = StockObject<Pen>(BLACK_PEN);
    state.brush = StockObject<Brush>(WHITE_BRUSH);
    state.font = StockObject<Font>(SYSTEM_FONT);
    state.palette = StockObject<Palette>(DEFAULT_PALETTE);
    state.bitmap = takesBitmaps ? StockBitmap() : nullptr;
    return state;
}

// Must follow a change of state.bitmap, or the driver would go on painting on the surface of the
// old one. The visible region is dropped too, since it depends on the size of the surface.
void SelectPixels(DeviceContext& context)
{
    Bitmap* bitmap = context.state.bitmap;
    if (!bitmap) return;
    // The stock bitmap is passed as null, for which a memory device falls back to its own pixel.
    context.driver->SelectPixels(bitmap->isStock ? nullptr : &bitmap->surface);
    context.ClipChanged();
}

// Deleting an object must reach the metafiles that are being recorded.
struct OpenMetafiles {
    std::mutex lock;
    // Not owned: the constructor of a context adds it and its destructor takes it out, both under
    // the lock.
    std::vector<DeviceContext*> contexts;
};
OpenMetafiles& AllOpenMetafiles()
{
    // Made on first use and never destroyed, so contexts that go while the program ends still find
    // the list and its lock.
    static OpenMetafiles* const metafiles = new OpenMetafiles;
    return *metafiles;
}

HGDIOBJ SelectBitmap(DeviceContext& context, DrawingObject& bitmap)
{
    ContextState& state = context.state;
    if (!state.bitmap) return nullptr;
    // Another context may not hold the bitmap; this one's saved states may.
    if (bitmap.selections != 0) {
        // If the bitmap is in the current state and in one saved state, own is 1 and the sum is 2.
        // With 2 selections it may be chosen again; a third must come from another context, and
        // the call is refused.
        const auto own = std::ranges::count(context.saved, &bitmap, [](const ContextState& old) {
            return static_cast<const DrawingObject*>(old.bitmap);
        });
        if (bitmap.selections != own + (state.bitmap == &bitmap)) return nullptr;
    }
    // The state has to change first, because SelectPixels reads the bitmap from it.
    const HGDIOBJ old = context.Select(state.bitmap, bitmap);
    SelectPixels(context);
    return old;
}

// Sets one of the plain numbers of the state. Without a record function, metafiles don't take it.
int SetNumber(HDC dc, int ContextState::* field, int value, int first, int last, uint16_t function)
{
    DeviceContext* context = FindContext(dc);
    // The range is checked before anything is recorded, so a refused value reaches neither the
    // metafile nor the state.
    if (!context || value < first || value > last) return 0;
    if (MetafileRecorder* recorder = context->Recorder()) {
        // Recording comes before the change: if it fails, the context keeps its old value.
        if (function == 0 || !recorder->Record(function, {value})) return 0;
    }
    return std::exchange(context->state.*field, value);
}

// Works like SetNumber, but takes any value and leaves palette forms unresolved. A result of 0 can
// mean failure or that the old colour was black.
COLORREF SetColor(HDC dc, COLORREF ContextState::* field, COLORREF color, uint16_t function)
{
    DeviceContext* context = FindContext(dc);
    if (!context) return 0;
    MetafileRecorder* recorder = context->Recorder();
    if (recorder && !recorder->RecordColor(function, color)) return 0;
    return std::exchange(context->state.*field, color);
}

// An unknown context answers with zero, which for some fields is also a valid value.
template <class T> T GetField(HDC dc, T ContextState::* field)
{
    const DeviceContext* context = FindContext(dc);
    return context ? context->state.*field : T{};
}

} // namespace

// SelectPixels(nullptr) both sets the driver to no bitmap and tells whether it takes any. The call
// goes through the member, which is declared before state and so is already filled, while the
// parameter has been moved from.
DeviceContext::DeviceContext(std::shared_ptr<DeviceDriver> device)
    : HandleObject(kKind), driver(std::move(device)),
      state(InitialState(driver->SelectPixels(nullptr)))
{
    if (!Recorder()) return;
    OpenMetafiles& metafiles = AllOpenMetafiles();
    std::lock_guard guard(metafiles.lock);
    metafiles.contexts.push_back(this);
}

DeviceContext::~DeviceContext()
{
    // Leaving the list comes first, so that TellMetafilesOfDeletion can't reach a context that is
    // partly gone.
    if (Recorder()) {
        OpenMetafiles& metafiles = AllOpenMetafiles();
        std::lock_guard guard(metafiles.lock);
        std::erase(metafiles.contexts, this);
    }
    CountSelections(state, -1);
    for (const ContextState& old : saved) {
        CountSelections(old, -1);
    }
}

// Built on demand and kept until ClipChanged. On a surface of 1024 by 768, a clip from (1000, 0)
// to (2000, 50) leaves (1000, 0) to (1024, 50).
const PixelRegion& DeviceContext::VisibleRegion()
{
    if (visible) return *visible;
    const Surface* pixels = Pixels();
    // Contexts without pixels take the resolution of the device as their surface.
    const int width = pixels ? pixels->width : driver->Capability(HORZRES);
    const int height = pixels ? pixels->height : driver->Capability(VERTRES);
    PixelRegion surface(RECT{0, 0, width, height});
    if (state.clip) surface.Intersect(*state.clip);
    return visible.emplace(std::move(surface));
}

void DeviceContext::CutClip(const RECT& box, bool isExcluded)
{
    const PixelRegion cut(box);
    const RECT everywhere{-kDeviceLimit, -kDeviceLimit, kDeviceLimit, kDeviceLimit};
    // No clip means no limit, but a region is needed to cut from. The widest box of device
    // coordinates stands in, so excluding a box leaves all the rest of it.
    if (!state.clip) state.clip.emplace(everywhere);
    isExcluded ? state.clip->Subtract(cut) : state.clip->Intersect(cut);
    ClipChanged();
}

void DeviceContext::Reset()
{
    CountSelections(state, -1);
    // The argument is read before the assignment, so the old bitmap still tells whether the
    // context takes one.
    state = InitialState(state.bitmap != nullptr);
    SelectPixels(*this);
    // SelectPixels returns early when there is no bitmap, yet the clip has been reset there too.
    ClipChanged();
}

void TellMetafilesOfDeletion(DrawingObject& object)
{
    OpenMetafiles& metafiles = AllOpenMetafiles();
    std::lock_guard guard(metafiles.lock);
    for (DeviceContext* context : metafiles.contexts) {
        // Recorder() isn't null here, as only contexts with a recorder enter the list.
        context->Recorder()->ObjectDeleted(object);
    }
}

COLORREF ResolveColor(const DeviceContext& context, COLORREF color)
{
    // The top byte gives the form: 0 is plain RGB, 1 a palette index in the low 16 bits, 2 an RGB
    // to be matched. So 0x01000005 means entry 5, and an index past the end gives black.
    const uint32_t kind = color >> 24;
    if (kind == 0) return color;
    const std::vector<PALETTEENTRY>& entries = context.state.palette->entries;
    const auto colorAt = [&entries](size_t index) {
        const PALETTEENTRY& entry = entries[index];
        return RGB(entry.peRed, entry.peGreen, entry.peBlue);
    };
    if (kind == 1) return (color & 0xFFFF) < entries.size() ? colorAt(color & 0xFFFF) : 0;
    color &= 0xFFFFFF;
    // Only where colours are few does the palette stand between a colour and the device.
    if (kind != 2 || !(context.driver->Capability(RASTERCAPS) & RC_PALETTE)) return color;
    // With an empty palette the colour itself stays. Among entries equally near, the first wins,
    // because only a smaller distance replaces it.
    COLORREF nearest = color;
    int least = INT_MAX;
    for (size_t i = 0; i < entries.size(); ++i) {
        const int distance = ColorDistance(color, colorAt(i));
        if (distance < least) {
            least = distance;
            nearest = colorAt(i);
        }
    }
    return nearest;
}

HGDIOBJ SelectObject(HDC dc, HGDIOBJ object)
{
    DeviceContext* context = FindContext(dc);
    DrawingObject* chosen = context ? FindDrawingObject(object) : nullptr;
    if (!chosen) return nullptr;
    if (chosen->kind == HandleKind::Bitmap) return SelectBitmap(*context, *chosen);
    // Relies on the order of HandleKind: what passes and is neither pen nor brush is taken for a
    // font below.
    if (chosen->kind > HandleKind::Font) return nullptr;
    MetafileRecorder* recorder = context->Recorder();
    // A full one is lost, but must let go of its objects.
    if (recorder && !recorder->RecordSelect(*chosen, *context) && recorder->HasRoom())
        return nullptr;
    ContextState& state = context->state;
    if (chosen->kind == HandleKind::Pen) return context->Select(state.pen, *chosen);
    if (chosen->kind == HandleKind::Brush) return context->Select(state.brush, *chosen);
    return context->Select(state.font, *chosen);
}

int DeleteDC(HDC dc)
{
    const DeviceContext* context = FindContext(dc);
    // Contexts with a window are left to ReleaseDC.
    return context && !context->window && HandleTake(dc);
}

int SaveDC(HDC dc)
try {
    DeviceContext* context = FindContext(dc);
    if (!context) return 0;
    // The copy comes first because it may run out of memory, and then nothing has been recorded or
    // counted. If recording fails, the copy is removed again.
    context->saved.push_back(context->state);
    MetafileRecorder* recorder = context->Recorder();
    if (recorder && !recorder->Record(META_SAVEDC, {})) {
        context->saved.pop_back();
        return 0;
    }
    CountSelections(context->state, 1);
    // The level is the number of saved states, so the first save answers 1.
    return int(context->saved.size());
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int RestoreDC(HDC dc, int level)
{
    DeviceContext* context = FindContext(dc);
    if (!context) return 0;
    std::vector<ContextState>& saved = context->saved;
    // Negative levels count back from the newest state, positive ones up from the oldest. With
    // three saved, -1 gives index 2 and 2 gives index 1; level 0 gives -1 and is refused. The
    // 64-bit sum can't overflow, even for INT_MIN.
    const int64_t index = level < 0 ? int64_t(saved.size()) + level : int64_t{level} - 1;
    if (index < 0 || index >= int64_t(saved.size())) return 0;
    // A full metafile is lost, but not the settings of its context.
    if (MetafileRecorder* recorder = context->Recorder()) recorder->Record(META_RESTOREDC, {level});
    // The current state goes, and so do the saved ones above the index. The restored state keeps
    // its counts, since it only moves. Restoring level 1 of three uncounts the second and third
    // and leaves none saved.
    CountSelections(context->state, -1);
    context->state = std::move(saved[size_t(index)]);
    for (size_t i = size_t(index) + 1; i < saved.size(); ++i) {
        CountSelections(saved[i], -1);
    }
    saved.erase(saved.begin() + index, saved.end());
    SelectPixels(*context);
    context->ClipChanged();
    return 1;
}

int GetDeviceCaps(HDC dc, int index)
{
    const DeviceContext* context = FindContext(dc);
    return context ? context->driver->Capability(index) : 0;
}

int SetBkMode(HDC dc, int mode)
{
    return SetNumber(dc, &ContextState::backgroundMode, mode, TRANSPARENT, OPAQUE, META_SETBKMODE);
}

int GetBkMode(HDC dc)
{
    return GetField(dc, &ContextState::backgroundMode);
}

int SetPolyFillMode(HDC dc, int mode)
{
    return SetNumber(dc, &ContextState::fillMode, mode, ALTERNATE, WINDING, META_SETPOLYFILLMODE);
}

int GetPolyFillMode(HDC dc)
{
    return GetField(dc, &ContextState::fillMode);
}

int SetROP2(HDC dc, int operation)
{
    // The sixteen binary raster operations, from R2_BLACK to R2_WHITE.
    return SetNumber(dc, &ContextState::rop2, operation, 1, 16, META_SETROP2);
}

int GetROP2(HDC dc)
{
    return GetField(dc, &ContextState::rop2);
}

int SetStretchBltMode(HDC dc, int mode)
{
    return SetNumber(dc, &ContextState::stretchMode, mode, 1, 4, META_SETSTRETCHBLTMODE);
}

int GetStretchBltMode(HDC dc)
{
    return GetField(dc, &ContextState::stretchMode);
}

int SetTextCharacterExtra(HDC dc, int extra)
{
    // Any spacing is allowed. The 0 means that there is no record for it, so in a metafile context
    // the call fails and changes nothing.
    return SetNumber(dc, &ContextState::characterExtra, extra, INT_MIN, INT_MAX, 0);
}

int GetTextCharacterExtra(HDC dc)
{
    return GetField(dc, &ContextState::characterExtra);
}

int SetTextAlign(HDC dc, int alignment)
{
    // The flags are 1, 6 and 24, together 31, so the range from 0 to 31 admits just the
    // combinations of the five low bits.
    constexpr int kAllBits = TA_UPDATECP | TA_CENTER | TA_BASELINE;
    return SetNumber(dc, &ContextState::textAlign, alignment, 0, kAllBits, META_SETTEXTALIGN);
}

int GetTextAlign(HDC dc)
{
    return GetField(dc, &ContextState::textAlign);
}

COLORREF SetBkColor(HDC dc, COLORREF color)
{
    return SetColor(dc, &ContextState::backgroundColor, color, META_SETBKCOLOR);
}

COLORREF GetBkColor(HDC dc)
{
    return GetField(dc, &ContextState::backgroundColor);
}

COLORREF SetTextColor(HDC dc, COLORREF color)
{
    return SetColor(dc, &ContextState::textColor, color, META_SETTEXTCOLOR);
}

COLORREF GetTextColor(HDC dc)
{
    return GetField(dc, &ContextState::textColor);
}

int SetBrushOrgEx(HDC dc, int x, int y, POINT* old)
{
    DeviceContext* context = FindContext(dc);
    // The origin isn't recorded, so metafile contexts refuse it.
    if (!context || context->Recorder()) return 0;
    const POINT origin = std::exchange(context->state.brushOrigin, {x, y});
    if (old) *old = origin;
    return 1;
}

int GetBrushOrgEx(HDC dc, POINT* origin)
{
    const DeviceContext* context = FindContext(dc);
    if (!context || !origin) return 0;
    *origin = context->state.brushOrigin;
    return 1;
}
