// A white canvas with a render context on it, one unit for each pixel, that writes in a test font.
#pragma once

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/text/text_output.h"
#include "geometry/points/rectangles.h"
#include "platform/canvas.h"
#include "platform/test_fonts.h"

#include <cstring>
#include <string_view>

// A width of 0 leaves letters their natural width, on average half the height for kBoxFont.
inline FONTREC MakeFont(const char* face, int32_t height, int32_t width = 0)
{
    FONTREC font;
    font.width = width;
    font.height = height;
    // Copies one byte less than the field holds, so a longer name is cut.
    std::strncpy(font.face, face, sizeof font.face - 1);
    return font;
}

class TextCanvas
{
public:
    TextCanvas(int width, int height) : canvas(width, height), context(canvas.dc)
    {
        context.SetLineStyle(GreNoLine, false);
        context.SetFillStyle(&red, false);
        context.SetFontRecord(MakeFont(kBoxFont, 4));
    }

    void Draw(POINT position, std::string_view text, const int32_t* advances = nullptr)
    {
        GreDrawText(context, position, text, advances, nullptr, false);
    }
    void DrawAsOutlines(POINT position, std::string_view text, const int32_t* advances = nullptr)
    {
        // The path has to be open while Draw runs, so that the text adds its outlines to it;
        // EndPath then fills them.
        context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, false);
        Draw(position, text, advances);
        context.EndPath(false);
    }

    // Of what isn't white; right and bottom inclusive.
    RECT GetInkBox() const
    {
        // On a blank canvas no point is added and the result stays kEmptyRect, which tests compare
        // with.
        RECT box = kEmptyRect;
        for (int y = 0; y < canvas.height; ++y) {
            for (int x = 0; x < canvas.width; ++x) {
                const POINT pixel{x, y};
                if (GetPixel(canvas.dc, x, y) != RGB(255, 255, 255))
                    GeoBoundsAddPoints(box, {&pixel, 1});
            }
        }
        return box;
    }

    // Members are destroyed in reverse, so the context goes before the fill and the canvas that it
    // was given.
    Canvas canvas;
    CSolidFill red{GreRed};
    CDCRenderContext context;
};
