// What a host may set in its device context, and tells whether it is still there.
#pragma once

#include "qvxplatform.h"

#include <vector>

// Puts unusual settings into a device context and reads them back as a list of numbers, which two
// calls can compare with ==. A test changes the settings, takes the list, lets the library draw,
// and takes the list again.
inline void ChangeSettings(HDC dc)
{
    SetTextAlign(dc, TA_CENTER | TA_BASELINE);
    SetTextCharacterExtra(dc, 3);
    SetTextColor(dc, RGB(255, 0, 0));
    SetBkColor(dc, RGB(0, 255, 0));
    SetBkMode(dc, TRANSPARENT);
    SetROP2(dc, R2_XORPEN);
    SetPolyFillMode(dc, WINDING);
    for (const int object : {BLACK_BRUSH, NULL_PEN, ANSI_FIXED_FONT})
        SelectObject(dc, GetStockObject(object));
}

// The clip tells of the units and origins as well.
inline std::vector<uint32_t> SettingsOf(HDC dc)
{
    RECT clip{0, 0, 0, 0};
    GetClipBox(dc, &clip);
    std::vector<uint32_t> settings{uint32_t(GetTextAlign(dc)),
                                   uint32_t(GetTextCharacterExtra(dc)),
                                   GetTextColor(dc),
                                   GetBkColor(dc),
                                   uint32_t(GetBkMode(dc)),
                                   uint32_t(GetROP2(dc)),
                                   uint32_t(GetPolyFillMode(dc)),
                                   uint32_t(clip.left),
                                   uint32_t(clip.top),
                                   uint32_t(clip.right),
                                   uint32_t(clip.bottom)};
    // Selecting any object of a kind returns the one that was there. That is how brush, pen and
    // font are read, and each is put back at once, so reading changes nothing.
    for (const int object : {WHITE_BRUSH, BLACK_PEN, SYSTEM_FONT}) {
        const HGDIOBJ selected = SelectObject(dc, GetStockObject(object));
        settings.push_back(HandleValue(selected));
        SelectObject(dc, selected);
    }
    return settings;
}
