// The one window there is: the desktop, as large as the screen. Nothing is ever to be repainted.
#include "platform/device/device_context.h"

namespace
{

// Opens an information context for each question and deletes it again, so no size is remembered
// between calls.
int ScreenCapability(int index)
{
    const HDC screen = CreateICA("display", nullptr, nullptr, nullptr);
    const int value = GetDeviceCaps(screen, index);
    DeleteDC(screen);
    return value;
}

} // namespace

HWND GetDesktopWindow(void)
{
    return static_cast<HWND>(HandleFromValue(8)); // below the handles of the table
}

int GetClientRect(HWND window, RECT* box)
{
    if (window != GetDesktopWindow() || !box) return 0;
    *box = {0, 0, ScreenCapability(HORZRES), ScreenCapability(VERTRES)};
    return 1;
}

int GetWindowRect(HWND window, RECT* box)
{
    // The desktop has no frame and starts at 0, 0, so both boxes are the same.
    return GetClientRect(window, box);
}

int GetUpdateRgn(HWND window, HRGN region, int /*erase*/)
{
    Region* target = HandleFindAs<Region>(region);
    if (window != GetDesktopWindow() || !target) return RGN_ERROR;
    // Reached for the desktop alone: with another window the region keeps its pixels.
    target->pixels = PixelRegion();
    return NULLREGION;
}

int GetUpdateRect(HWND, RECT* box, int /*erase*/)
{
    if (box) *box = {0, 0, 0, 0};
    return 0;
}

HDC BeginPaint(HWND window, PAINTSTRUCT* paint)
{
    // The context is from GetDC, so EndPaint has to get this structure to release it.
    if (window != GetDesktopWindow() || !paint) return nullptr;
    *paint = {.hdc = GetDC(window), .fErase = 0, .rcPaint = {0, 0, 0, 0}};
    return paint->hdc;
}

int EndPaint(HWND window, const PAINTSTRUCT* paint)
{
    return paint && ReleaseDC(window, paint->hdc);
}

int GetSystemMetrics(int index)
{
    switch (index) {
    case SM_CXSCREEN:
        return ScreenCapability(HORZRES);
    case SM_CYSCREEN:
        return ScreenCapability(VERTRES);
    case SM_CXBORDER:
    case SM_CYBORDER:
        return 1;
    case SM_DBCSENABLED:
        // 0x81 begins a two-byte letter in the Japanese, Chinese and Korean code pages, so it
        // tells whether the current one is of that kind.
        return IsDBCSLeadByte(0x81);
    default:
        return 0;
    }
}
