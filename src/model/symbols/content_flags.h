// What symbols, outlines and contents answer to GetContentFlags. The library asks for the first
// four flags; the words of whole kinds have others, too, for hosts.
#pragma once

#include <cstdint>

enum CONTENTFLAGS : uint32_t {
    CONTENTFLAG_KEEPS_DIRECTION = 0x4, // as an arrowhead, wherever its line goes
    CONTENTFLAG_FRAMED = 0x10,         // a text in a frame, or what has a box of its own
    CONTENTFLAG_LINE_COLOR_LOCKED = 0x100,
    CONTENTFLAG_FILL_LOCKED = 0x400,

    CONTENTFLAGS_UNKNOWN_TEXT = 0x1C, // and objects without content
    CONTENTFLAGS_SCENE = 0x1A10,
    CONTENTFLAGS_METAFILE = 0x1F1C,
    CONTENTFLAGS_PICTURE = 0x11F10,
    CONTENTFLAGS_DATA = 0x11F1F
};
