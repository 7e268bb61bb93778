// A font selected into a window's device context, to be asked about, as long as this object lives.
#pragma once

#include "platform/platform.h"

class CWindowFont
{
public:
    CWindowFont(HWND window, const LOGFONTA& record)
        : window(window), font(CreateFontIndirectA(&record)), dc(font ? ::GetDC(window) : nullptr)
    {
        if (dc) previous = SelectObject(dc, font);
    }
    CWindowFont(const CWindowFont&) = delete;
    CWindowFont& operator=(const CWindowFont&) = delete;
    ~CWindowFont()
    {
        if (dc) {
            SelectObject(dc, previous);
            ReleaseDC(window, dc);
        }
        if (font) DeleteObject(font);
    }

    HDC GetDC() const { return dc; } // null: there is no such font, or no context

private:
    const HWND window;
    const HFONT font;
    const HDC dc;
    HGDIOBJ previous = nullptr;
};
