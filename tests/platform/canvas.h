// A small white memory context to draw on, and its pixels as text: one letter for a pixel, one
// line for a row.
#pragma once

#include "platform/platform.h"

#include <string>

// Only exact matches get a letter. A colour that a shallow bitmap has rounded, or the CLR_INVALID
// of a failed GetPixel, comes out as '?' and so shows up in a compared picture.
inline char LetterOf(COLORREF color)
{
    constexpr struct {
        COLORREF color;
        char letter;
    } kLetters[] = {{RGB(255, 255, 255), '.'}, {RGB(0, 0, 0), '#'},    {RGB(255, 0, 0), 'r'},
                    {RGB(0, 255, 0), 'g'},     {RGB(0, 0, 255), 'b'},  {RGB(0, 255, 255), 'c'},
                    {RGB(255, 0, 255), 'm'},   {RGB(255, 255, 0), 'y'}};
    for (const auto& known : kLetters) {
        if (known.color == color) return known.letter;
    }
    return '?';
}

class Canvas
{
public:
    explicit Canvas(int width, int height, uint32_t bits = 32)
        : dc(CreateCompatibleDC(nullptr)), width(width), height(height),
          bitmap(CreateBitmap(width, height, 1, bits, nullptr))
    {
        // A new memory context holds a bitmap of a single pixel, so the real one must be selected
        // before anything is drawn. Its pixels are undefined until the loops paint them white.
        SelectObject(dc, bitmap);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                SetPixel(dc, x, y, RGB(255, 255, 255));
            }
        }
    }
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;
    ~Canvas()
    {
        // The context goes first, since GDI does not delete a bitmap that is still selected into
        // one.
        DeleteDC(dc);
        DeleteObject(bitmap);
    }

    std::string Picture() const
    {
        std::string picture;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                picture += LetterOf(GetPixel(dc, x, y));
            }
            picture += '\n';
        }
        return picture;
    }

    const HDC dc;
    const int width, height;
    const HBITMAP bitmap;
};
