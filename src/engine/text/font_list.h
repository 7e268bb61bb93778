// The font families of the screen. Font selection asks the list what kind of font a face is.
#pragma once

#include "engine/text/font_record.h"

#include <vector>

struct FONTLISTENTRY {
    char face[FONTREC::kFaceSize];
    FONTTECH technology;
};
struct FONTLIST {
    std::vector<FONTLISTENTRY> entries;
};

FONTLIST GreEnumScreenFonts(HDC screen);
FONTTECH FontListFind(const FONTLIST& list, const char* face); // FONTTECH_UNKNOWN: not installed
