// What a device can do, asked once when a context is bound to it.
#pragma once

#include "platform/platform.h"

#include <cstdint>

enum DEVKIND : int32_t { // the TECHNOLOGY code
    DEVKIND_PLOTTER = 0,
    DEVKIND_DISPLAY = 1,
    DEVKIND_PRINTER = 2,
    DEVKIND_METAFILE = 5
};

enum DEVCAPS : uint32_t {
    DEVCAPS_CHORDS = 0x1,
    DEVCAPS_POLY_MODE = 0x2, // polygons of Bezier points
    DEVCAPS_ELLIPSES = 0x8,
    DEVCAPS_POLYLINES = 0x10,
    DEVCAPS_RECTANGLES = 0x40,
    DEVCAPS_ROUNDRECTS = 0x80,
    DEVCAPS_PATHS = 0x100,
    DEVCAPS_CLIP_TO_PATH = 0x200,
    DEVCAPS_METAFILE = 0x400,
    DEVCAPS_LINE_ESCAPES = 0x2000,
    DEVCAPS_PLAYS_METAFILES = 0x4000,
    DEVCAPS_BITBLT = 0x8000,
    DEVCAPS_PALETTE = 0x10000,
    DEVCAPS_DISPLAY = 0x40000,
    DEVCAPS_TEXT_METRICS = 0x80000,
    DEVCAPS_DRAWS_TRUETYPE = 0x100000,
    DEVCAPS_DRAWS_MANAGED_FONTS = 0x200000,
    DEVCAPS_DRAWS_GDI_FONTS = 0x400000,
    DEVCAPS_OWN_FONTS = 0x800000,
    DEVCAPS_ROTATES_OWN_FONTS = 0x1000000
};

struct DEVICEINFO {
    int32_t kind = 0;                       // DEVKIND
    int32_t horzSize = 0, vertSize = 0;     // millimetres
    int32_t horzRes = 0, vertRes = 0;       // pixels
    int32_t logPixelsX = 0, logPixelsY = 0; // per inch
    int32_t bitsPixel = 0, planes = 0, numColors = 0;
    int32_t aspectX = 0, aspectY = 0;
    int32_t sizePalette = 0, numReserved = 0, colorRes = 0;
    bool postScript = false;
    bool playedToScale = false; // a metafile whose resolution tells how large it will be shown
    double pageScale = 1;       // of one that a page was fitted into: how much larger that is
    SIZE physicalPage{0, 0};
    POINT printingOffset{0, 0};
    uint32_t caps = 0; // DEVCAPS
};
