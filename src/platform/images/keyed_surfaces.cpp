// The screen and pixels in memory as surfaces, by the calls of a display accelerator. Their copies
// can leave out the pixels of one colour, and so need no mask.
#include "platform/device/device_context.h"
#include "platform/pixels/surface.h"

#include <algorithm>
#include <new>
#include <optional>

namespace
{

// Its caller holds it, and lets go once.
template <class Interface> class Held : public Interface
{
public:
    // There is no counting of references: the first call deletes the object, so it must come from
    // new, and its pointer is dead afterwards. The 0 says that no reference is left.
    uint32_t Release() final
    {
        const std::unique_ptr<Held> last(this);
        return 0;
    }
};

// Comes in two kinds: one draws on the screen through a device context that it holds for its
// lifetime, the other owns its pixels. Everything after construction goes through the same
// pointer, and so copies work between both kinds in either direction.
class KeyedSurface final : public Held<IDirectDrawSurface>
{
public:
    // The context has to be there before its pixels can be looked up, which holds because screen
    // is declared before pixels.
    KeyedSurface() : screen(GetDC(nullptr)), pixels(FindContext(screen)->Pixels()) {}
    KeyedSurface(uint32_t width, uint32_t height, const Surface& like)
        : own(std::in_place, int(width), int(height), 1, like.bits), pixels(&*own)
    {
        // The new surface has the depth of the given one and takes over its colours as well, so
        // that pixel values can be copied between them without conversion.
        own->colors = like.colors;
    }
    // A copy would point to the pixels within the other object, and would release the same screen
    // context a second time.
    KeyedSurface(const KeyedSurface&) = delete;
    KeyedSurface& operator=(const KeyedSurface&) = delete;
    ~KeyedSurface() override
    {
        if (screen) ReleaseDC(nullptr, screen);
    }
    const Surface& GetPixels() const { return *pixels; }

    int32_t GetPixelFormat(DDPIXELFORMAT* format) override;
    int32_t IsLost() override
    {
        // Pixels of its own can't get lost. For the screen, a second surface is made for a moment
        // to see where the screen's pixels are now. If that is another place, this surface still
        // points to the former ones and counts as lost.
        return !screen || KeyedSurface().pixels == pixels ? DD_OK : DDERR_GENERIC;
    }
    int32_t SetClipper(IDirectDrawClipper*) override { return DD_OK; } // its window is the screen
    int32_t SetColorKey(uint32_t, const DDCOLORKEY* color) override
    {
        // The key is a pixel value, compared as it is. Only the low end of the range is used, and
        // it matters when this surface is the source of a copy.
        key = color->dwLow;
        return DD_OK;
    }
    int32_t Lock(const RECT*, DDSURFACEDESC* surface, uint32_t, HANDLE) override;
    int32_t Unlock(void*) override { return DD_OK; }
    int32_t Blt(const RECT* to, IDirectDrawSurface* source, const RECT* from, uint32_t flags,
                void*) override;

private:
    void CopyRow(int y, int left, std::span<const uint32_t> row, const uint32_t* leftOut);

    const HDC screen = nullptr; // keeps its pixels; null: they are the surface's own
    std::optional<Surface> own;
    Surface* const pixels;
    uint32_t key = 0;
};

int32_t KeyedSurface::GetPixelFormat(DDPIXELFORMAT* format)
{
    *format = {uint32_t(pixels->bits), 0, 0, 0};
    // With up to 8 bits the masks stay 0. Above that, the pixel value of a pure red, green or blue
    // has just the bits of that part, and so serves as its mask.
    if (pixels->bits > 8) {
        format->dwRBitMask = pixels->PixelOf(RGB(255, 0, 0));
        format->dwGBitMask = pixels->PixelOf(RGB(0, 255, 0));
        format->dwBBitMask = pixels->PixelOf(RGB(0, 0, 255));
    }
    return DD_OK;
}

int32_t KeyedSurface::Lock(const RECT*, DDSURFACEDESC* surface, uint32_t, HANDLE)
{
    pixels->isShared = true;
    surface->lPitch = int32_t(pixels->stride);
    // The rectangle is ignored, so the address is that of the whole surface, whatever part was
    // asked for.
    surface->lpSurface = pixels->top;
    return DD_OK;
}

int32_t KeyedSurface::Blt(const RECT* to, IDirectDrawSurface* source, const RECT* from,
                          uint32_t flags, void*)
try {
    // Sources must come from CreateSurface here, as the cast doesn't check what they are.
    const auto& other = static_cast<const KeyedSurface&>(*source);
    // Added to a place in the target, this gives the place in the source. Only the top left corner
    // of the source rectangle is used, and the size comes from the target's, so nothing is
    // stretched.
    const POINT way{from->left - to->left, from->top - to->top};
    // Cuts the copy to both surfaces at once. If the target starts at -5 and the source at 0, the
    // way is 5 and the copy starts at 0, reading from 5. With a source 20 wide it ends at 15 at
    // the latest.
    const int left = std::max({to->left, 0, -way.x});
    const int top = std::max({to->top, 0, -way.y});
    const int right = std::min({to->right, pixels->width, other.pixels->width - way.x});
    const int bottom = std::min({to->bottom, pixels->height, other.pixels->height - way.y});
    // Without the lower bound, rectangles that don't meet would give a negative width and thus a
    // huge size. An empty row ends the loop below at once.
    std::vector<uint32_t> row(size_t(std::max(right - left, 0)));
    for (int y = top; y < bottom && !row.empty(); ++y) {
        other.pixels->ReadPixels(left + way.x, y + way.y, int(row.size()), row.data());
        // The key is that of the source, not of the surface that is painted on.
        CopyRow(y, left, row, flags & DDBLT_KEYSRC ? &other.key : nullptr);
    }
    return DD_OK;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return DDERR_GENERIC;
}

void KeyedSurface::CopyRow(int y, int left, std::span<const uint32_t> row, const uint32_t* leftOut)
{
    if (!leftOut) return pixels->WritePixels(left, y, int(row.size()), row.data());
    for (auto from = row.begin(); from != row.end();) {
        // Skips to the next pixel to keep, then finds where that run ends. With key 0, the row 0 7
        // 7 0 9 gives two pixels written at left + 1 and one at left + 4. If the row ends with the
        // key, the last run has no pixels.
        from = std::find_if(from, row.end(), [&](uint32_t pixel) { return pixel != *leftOut; });
        const auto to = std::find(from, row.end(), *leftOut);
        pixels->WritePixels(left + int(from - row.begin()), y, int(to - from),
                            std::to_address(from));
        from = to;
    }
}

class Clipper final : public Held<IDirectDrawClipper>
{
public:
    int32_t SetHWnd(uint32_t, HWND window) override
    {
        return window == GetDesktopWindow() ? DD_OK : DDERR_GENERIC;
    }
};

class Accelerator final : public Held<IDirectDraw>
{
public:
    int32_t SetCooperativeLevel(HWND, uint32_t) override { return DD_OK; }
    int32_t CreateSurface(const DDSURFACEDESC* wanted, IDirectDrawSurface** surface, void*) override
    try {
        // The screen's surface is made in any case: it is either the answer itself or the model
        // for depth and colours.
        auto made = std::make_unique<KeyedSurface>();
        if (!(wanted->dwCaps & DDSCAPS_PRIMARYSURFACE)) {
            // The new surface is complete before the assignment deletes the one for the screen, so
            // the model lives as long as it is read.
            made = std::make_unique<KeyedSurface>(wanted->dwWidth, wanted->dwHeight,
                                                  made->GetPixels());
        }
        *surface = made.release();
        return DD_OK;
    } catch (const std::bad_alloc&) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return DDERR_GENERIC;
    }
};

} // namespace

int32_t CoCreateInstance(const GUID& kind, void*, uint32_t, const GUID& wanted, void** made)
{
    if (kind.id == CLSID_DirectDraw.id && wanted.id == IID_IDirectDraw.id) {
        *made = static_cast<IDirectDraw*>(new (std::nothrow) Accelerator);
    } else if (kind.id == CLSID_DirectDrawClipper.id && wanted.id == IID_IDirectDrawClipper.id) {
        *made = static_cast<IDirectDrawClipper*>(new (std::nothrow) Clipper);
    } else {
        *made = nullptr;
    }
    // An unknown kind and a lack of memory look the same to the caller: the pointer is null and
    // the result is an error.
    return *made ? DD_OK : DDERR_GENERIC;
}
