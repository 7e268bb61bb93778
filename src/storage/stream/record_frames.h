// What a record holds, as its writer and its reader tell the stream. In some versions of files this
// decides whether the record has a length.
#pragma once

#include <cstdint>

enum RECORDFRAME : uint32_t {
    RECORDFRAME_VALUE = 0x1, // styles, fonts, images, meshes
    RECORDFRAME_PROPERTIES = 0x2,
    RECORDFRAME_CONTENT = 0x4, // of a drawing
    RECORDFRAME_PART = 0x8,    // pages, layers, pictures, styles that hold symbols
    RECORDFRAME_STYLES = 0x10, // all of a symbol
    RECORDFRAME_SYMBOL = 0x20,
    RECORDFRAME_SHAPE = 0x40,
    RECORDFRAME_SYMBOL_PART = 0x80, // in older files
    RECORDFRAME_TEXT = 0x100,
    RECORDFRAME_TEXT_STYLE = 0x200,
    RECORDFRAME_THUMBNAIL = 0x800
};
