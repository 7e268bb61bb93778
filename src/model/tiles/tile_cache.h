// Tiles that take long to draw are drawn once, as an image, which is copied into all cells. That
// goes on in memory, in blocks of the area, so that the device gets many cells at once.
#pragma once

#include "engine/dc_render_context.h"
#include "geometry/points/function_ref.h"
#include "model/symbols/group_symbol.h"

#include <vector>

class CTileCache
{
public:
    static bool Serves(const CRenderContext& context); // not every device shows images as they are

    // Tiles may reach out of their bounds, by so many pixels.
    CTileCache(CRenderContext& context, CGroupSymbol& tile, const RECT& bounds, int32_t overhang,
               const PIXELBOX& area);
    CTileCache(const CTileCache&) = delete;
    CTileCache& operator=(const CTileCache&) = delete;

    // Paints the area of the device: the callback draws the cells in each block of pixels. False
    // as soon as it answers false.
    bool Paint(FunctionRef<bool(const PIXELBOX& block)> drawCells);
    bool DrawTile(const AFFINEMATRIX& place, bool isMirrored); // false: there is no image

private:
    struct RUN { // of opaque pixels
        POINT start;
        int32_t count;
        size_t first; // of its colours
    };
    // The size of cells differs by a pixel here and there: their edges meet.
    struct IMAGE {
        SIZE size;
        bool isMirrored;
        std::vector<uint32_t> colors;
        std::vector<RUN> runs;
    };
    const IMAGE* FindImage(const AFFINEMATRIX& place, const RECT& box, bool isMirrored);
    bool AddImage(const AFFINEMATRIX& place, const RECT& box, bool isMirrored);
    void Copy(const IMAGE& image, POINT corner);

    CRenderContext& context;
    CGroupSymbol& tile;
    const RECT bounds;
    const int32_t overhang;
    const PIXELBOX area;
    const SIZE blockSize;
    std::vector<IMAGE> images;
    PIXELBOX block{0, 0, 0, 0};
    uint32_t* pixels = nullptr; // of the block
    const UNIQUEBITMAP bitmap;
    const UNIQUEDC dc;
    CDCRenderContext canvas;
};
