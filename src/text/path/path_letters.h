// The letters of a text in their places along its path.
#pragma once

#include "geometry/geometry_types.h"
#include "textengine/text_host.h"

class CTextStyle;

struct PATHLETTER {
    const TENODE* node = nullptr; // its paragraph, and the position behind it there
    int32_t position = 0;
    CTextStyle* style = nullptr;
    TEGLYPH glyph;
    AFFINEMATRIX place;   // of its own baseline, which lies on the path
    int32_t baseline = 0; // so far below the path
};
