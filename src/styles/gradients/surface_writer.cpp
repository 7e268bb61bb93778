// What the process holds of the display accelerator, from its first use to the end.
#include "styles/gradients/surface_writer.h"

#include "raster/dithering.h"

#include <bit>
#include <cstring>

namespace
{

// Keeps one DirectDraw connection to the screen for the process and draws bands of pixels through
// it. DdGetPixelWriter sets it up on demand; the writer it returns belongs to accelerator and is
// gone once Release has run. A band goes from BeginBand through SetKeyAndFill, SetColors and the
// pixel methods to EndBand, which copies it to the screen without the pixels of the key. The mutex
// stays locked from a successful BeginBand to EndBand, so the same thread must not call
// DdGetPixelWriter or DdReleaseAll in between.
constexpr uint32_t kAnyServer = 7;

struct ACCELERATOR {
    std::mutex lock;
    InterfaceRef<IDirectDraw> drawing;
    InterfaceRef<IDirectDrawSurface> screen;
    InterfaceRef<IDirectDrawClipper> clipper;
    std::unique_ptr<CDdPixelWriter> writer; // null: there is none for this depth
};
ACCELERATOR accelerator;

// The identifier in wanted has to be that of Interface, for the cast from void* checks nothing. On
// failure, made stays as it was.
template <class Interface>
bool Create(const GUID& kind, const GUID& wanted, InterfaceRef<Interface>& made)
{
    void* object = nullptr;
    if (CoCreateInstance(kind, nullptr, kAnyServer, wanted, &object) != DD_OK) return false;
    made.reset(static_cast<Interface*>(object));
    return true;
}

bool CreateSurface(const DDSURFACEDESC& wanted, InterfaceRef<IDirectDrawSurface>& made)
{
    IDirectDrawSurface* surface = nullptr;
    if (accelerator.drawing->CreateSurface(&wanted, &surface, nullptr) != DD_OK) return false;
    made.reset(surface);
    return true;
}

// The screen tells by drawing them into a bitmap of its own.
CDdPixelWriter::PALETTE FindEngineColors()
{
    CDdPixelWriter::PALETTE palette{};
    const HDC screen = GetDC(nullptr), dc = CreateCompatibleDC(screen);
    const HBITMAP row = CreateCompatibleBitmap(screen, int(kEngineColors), 1);
    SelectObject(dc, row);
    for (uint32_t i = 0; i < kEngineColors; ++i)
        SetPixel(dc, int(i), 0, DibPaletteIndexToColorRef(i));
    GetBitmapBits(row, int(kEngineColors), palette.data());
    // The dc goes first, for a bitmap can't be deleted while it is selected into one.
    DeleteDC(dc);
    DeleteObject(row);
    ReleaseDC(nullptr, screen);
    return palette;
}

// Leaves drawing in place, which SetUp then uses again. The caller must hold the lock.
void Release()
{
    accelerator.writer.reset();
    accelerator.clipper.reset();
    accelerator.screen.reset();
}

// What was made before a failure stays for the next attempt.
bool SetUp()
{
    auto& [lock, drawing, screen, clipper, writer] = accelerator;
    const DDSURFACEDESC primary{DDSD_CAPS, 0, 0, 0, nullptr, DDSCAPS_PRIMARYSURFACE};
    DDPIXELFORMAT format;
    if (!(drawing || Create(CLSID_DirectDraw, IID_IDirectDraw, drawing)) ||
        drawing->SetCooperativeLevel(nullptr, DDSCL_NORMAL) != DD_OK ||
        !Create(CLSID_DirectDrawClipper, IID_IDirectDrawClipper, clipper) ||
        !CreateSurface(primary, screen) || screen->GetPixelFormat(&format) != DD_OK) {
        Release();
        return false;
    }
    const uint32_t bits = format.dwRGBBitCount;
    // Another depth, such as 32 bits, is no failure: the screen stays while the writer is null, so
    // DdGetPixelWriter doesn't repeat the setup at each call.
    if (bits == 8 || bits == 16 || bits == 24) {
        writer = std::make_unique<CDdPixelWriter>(format, bits == 8 ? FindEngineColors()
                                                                    : CDdPixelWriter::PALETTE{});
    }
    return true;
}

} // namespace

// A screen that was lost is left alone once, and set up again the next time.
CDdPixelWriter* DdGetPixelWriter()
{
    const std::lock_guard guard(accelerator.lock);
    if (!accelerator.screen) return SetUp() ? accelerator.writer.get() : nullptr;
    if (accelerator.screen->IsLost() != DD_OK) Release();
    return accelerator.writer.get();
}

void DdReleaseAll()
{
    const std::lock_guard guard(accelerator.lock);
    Release();
}

bool CDdPixelWriter::BeginBand(const RECT& area, HWND window)
{
    // Each return on failure unlocks this again; only success hands it on to held.
    std::unique_lock guard(accelerator.lock);
    const DDSURFACEDESC wanted{DDSD_CAPS | DDSD_HEIGHT | DDSD_WIDTH,
                               uint32_t(area.bottom - area.top),
                               uint32_t(area.right - area.left),
                               0,
                               nullptr,
                               DDSCAPS_OFFSCREENPLAIN | DDSCAPS_SYSTEMMEMORY};
    if (!CreateSurface(wanted, surface)) return false;
    if (accelerator.clipper->SetHWnd(0, window) != DD_OK ||
        accelerator.screen->SetClipper(accelerator.clipper.get()) != DD_OK ||
        surface->Lock(nullptr, &pixels, DDLOCK_WAIT | DDLOCK_WRITEONLY, nullptr) != DD_OK) {
        surface.reset();
        return false;
    }
    band = area;
    held = std::move(guard);
    return true;
}

bool CDdPixelWriter::EndBand(POINT origin)
{
    // Has to come before Blt, which can't read from a locked surface.
    surface->Unlock(nullptr);
    const SIZE size{band.right - band.left, band.bottom - band.top};
    const POINT place{origin.x + band.left, origin.y + band.top};
    const RECT from{0, 0, size.cx, size.cy};
    const RECT to{place.x, place.y, place.x + size.cx, place.y + size.cy};
    const bool isShown = accelerator.screen->Blt(&to, surface.get(), &from,
                                                 DDBLT_WAIT | DDBLT_KEYSRC, nullptr) == DD_OK;
    surface.reset();
    held.unlock();
    return isShown;
}

bool CDdPixelWriter::SetKeyAndFill(COLORREF color)
{
    // Has to be set before SetColors, whose patterns avoid this pixel.
    key = GetPixel(color, {0, 0});
    const DDCOLORKEY both{key, key};
    if (surface->SetColorKey(DDCKEY_SRCBLT, &both) != DD_OK) return false;
    for (int32_t y = band.top; y < band.bottom; ++y) {
        MoveTo({band.left, y});
        for (int32_t x = band.left; x < band.right; ++x)
            Write(key);
    }
    return true;
}

// The pixel next to the key takes its place.
void CDdPixelWriter::SetColors(std::span<const COLORVALUE> colors)
{
    const int32_t side = int32_t(patternMask) + 1;
    // With 16 bits, 8 is the smallest step that changes a channel of five bits: 0x40 becomes 8
    // there, and 0x48 becomes 9.
    const uint32_t step = format.dwRGBBitCount == 16 ? 8 : 2;
    patterns.clear();
    for (const COLORVALUE& value : colors) {
        const COLORREF color = ColorToColorRef(value);
        for (int32_t i = 0; i < side * side; ++i) {
            const uint32_t pixel = GetPixel(color, {i % side, i / side});
            const uint32_t other = patternMask
                                       ? (key + 1) & 0xFF
                                       : Pack(RGB((color & 0xFF) + step, (color >> 8 & 0xFF) + step,
                                                  (color >> 16 & 0xFF) + step));
            patterns.push_back(pixel == key ? other : pixel);
        }
    }
}

uint32_t CDdPixelWriter::GetPixel(COLORREF color, POINT at) const
{
    return patternMask ? palette[DibDitherColorIndex(color, at.x, at.y)] : Pack(color);
}

// The top bits of each channel, as many as the format has.
uint32_t CDdPixelWriter::Pack(COLORREF color) const
{
    const int bits = format.dwRGBBitCount == 16 ? 5 : 8;
    const auto shift = [bits](uint32_t channel, uint32_t mask) {
        // A 16-bit format gets five bits for each channel, even where the mask has six: a green
        // mask of 0x07E0 has a width of 11, so they move up by 6 and the lowest bit of the mask
        // stays 0.
        return (channel & 0xFF) >> (8 - bits) << (std::bit_width(mask) - bits);
    };
    return shift(color, format.dwRBitMask) | shift(color >> 8, format.dwGBitMask) |
           shift(color >> 16, format.dwBBitMask);
}

void CDdPixelWriter::MoveTo(POINT point)
{
    place = point;
    next = static_cast<uint8_t*>(pixels.lpSurface) + int64_t(point.y - band.top) * pixels.lPitch +
           int64_t(point.x - band.left) * format.dwRGBBitCount / 8;
}

void CDdPixelWriter::NextRow()
{
    // The column stays as it is; MoveTo leads back to the start of a row.
    next += pixels.lPitch;
    ++place.y;
}

void CDdPixelWriter::FillRun(int32_t count, COLORREF color)
{
    // Unlike PutPixel, this writes pixels that equal the key as they are, and Blt then leaves them
    // out.
    for (; count > 0; --count) {
        Write(GetPixel(color, place));
        ++place.x;
    }
}

void CDdPixelWriter::PutPixel(size_t color)
{
    const uint32_t side = patternMask + 1;
    const uint32_t row = uint32_t(place.y) & patternMask, column = uint32_t(place.x) & patternMask;
    // The same order in which SetColors stored them. With a mask of 7, colour 2 at row 3 and
    // column 5 of the pattern is entry (2 * 8 + 3) * 8 + 5 = 157.
    Write(patterns[(color * side + row) * side + column]);
    ++place.x;
}

void CDdPixelWriter::Write(uint32_t pixel)
{
    const uint32_t size = format.dwRGBBitCount / 8;
    // Copied as bytes, since a pixel of three bytes has no integer type of its own. Only next
    // moves on; place is left to the caller.
    std::memcpy(next, &pixel, size); // lowest byte first
    next += size;
}
