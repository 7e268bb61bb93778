// Pixels written straight onto the screen. They are collected in memory, and the copy leaves out
// those that nobody wrote.
#pragma once

#include "geometry/geometry_types.h"

#include <memory>
#include <mutex>
#include <string>

template <class Interface> struct InterfaceRelease {
    void operator()(Interface* held) const { held->Release(); }
};
template <class Interface> using InterfaceRef =
    std::unique_ptr<Interface, InterfaceRelease<Interface>>;

// For screens of 16 and 24 bits.
class CDdPixelWriter
{
public:
    explicit CDdPixelWriter(const DDPIXELFORMAT& format) : format(format) {}

    // Right and bottom lie outside. Others wait until the band has ended. False: it didn't begin.
    bool BeginBand(const RECT& area, HWND window);
    bool EndBand(POINT origin); // of the window on the screen

    bool SetKeyAndFill(COLORREF color);      // a band shows all pixels but those of this colour
    uint32_t GetPixel(COLORREF color) const; // one that shows
    void MoveTo(POINT point);
    void PutPixel(uint32_t pixel);

private:
    uint32_t Pack(uint32_t red, uint32_t green, uint32_t blue) const;

    const DDPIXELFORMAT format;
    std::unique_lock<std::mutex> held;
    InterfaceRef<IDirectDrawSurface> surface;
    DDSURFACEDESC pixels{};
    RECT band{0, 0, 0, 0};
    uint32_t key = 0;
    uint8_t* next = nullptr;
};

// Null while the screen can't be written to.
CDdPixelWriter* DdGetPixelWriter();
void DdReleaseAll(); // the next writer starts anew
std::string DdFormatError(int32_t code, const char* file, int line);
