// Pixels written straight onto the screen. They are collected in memory, and the copy leaves out
// those that nobody wrote.
#pragma once

#include "colour/colour_value.h"
#include "geometry/geometry_types.h"

#include <array>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

template <class Interface> struct InterfaceRelease {
    void operator()(Interface* held) const { held->Release(); }
};
template <class Interface> using InterfaceRef =
    std::unique_ptr<Interface, InterfaceRelease<Interface>>;

// For screens of 8, 16 and 24 bits. Those of 8 bits mix colours in patterns.
class CDdPixelWriter
{
public:
    using PALETTE = std::array<uint8_t, 256>; // pixels that show the engine's colours

    CDdPixelWriter(const DDPIXELFORMAT& format, const PALETTE& palette)
        : format(format), palette(palette), patternMask(format.dwRGBBitCount == 8 ? 7 : 0)
    {
    }

    // Right and bottom lie outside. Others wait until the band has ended. False: it didn't begin.
    bool BeginBand(const RECT& area, HWND window);
    bool EndBand(POINT origin); // of the window on the screen

    bool SetKeyAndFill(COLORREF color); // a band shows all pixels but those of this colour
    void SetColors(std::span<const COLORVALUE> colors); // after the key, which none of them keeps
    void MoveTo(POINT point);
    void NextRow();                              // the same column, one row down
    void PutPixel(size_t color);                 // by its place among the colours
    void FillRun(int32_t count, COLORREF color); // of the key's colour, too
    bool IsIndexed() const { return patternMask != 0; }

private:
    uint32_t GetPixel(COLORREF color, POINT place) const;
    uint32_t Pack(COLORREF color) const;
    void Write(uint32_t pixel);

    const DDPIXELFORMAT format;
    const PALETTE palette;
    const uint32_t patternMask; // of the coordinates within a pattern; 0: every pixel is the same
    std::unique_lock<std::mutex> held;
    InterfaceRef<IDirectDrawSurface> surface;
    DDSURFACEDESC pixels{};
    RECT band{0, 0, 0, 0};
    uint32_t key = 0;
    std::vector<uint32_t> patterns; // one for each colour, row by row
    POINT place{0, 0};
    uint8_t* next = nullptr;
};

// Null while the screen can't be written to.
CDdPixelWriter* DdGetPixelWriter();
void DdReleaseAll();                                                 // the next writer starts anew
std::string DdFormatError(int32_t code, const char* file, int line); // surface_errors.cpp
