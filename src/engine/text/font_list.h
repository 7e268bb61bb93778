// The font families of the screen. Font selection asks the list what kind of font a face is.
#pragma once

#include "engine/text/font_record.h"
#include "engine/text/text_metrics.h"
#include "geometry/points/function_ref.h"

#include <string>
#include <vector>

struct FONTLISTENTRY {
    FONTREC font;
    std::string fullName, style; // of faces with outlines only
    GRETEXTMETRIC metrics;
};
struct FONTLIST { // by technology
    std::vector<FONTLISTENTRY> entries;
};
using FontVisitor = FunctionRef<bool(const FONTLISTENTRY& entry)>; // false: no more

FONTLIST GreEnumScreenFonts(HDC screen);
FONTTECH FontListFind(const FONTLIST& list, const char* face); // FONTTECH_UNKNOWN: not installed

// Families of a device context, or those with one face. Answers what the visitor said last.
bool FontEnumFamilies(HDC dc, const char* face, FontVisitor visit);
