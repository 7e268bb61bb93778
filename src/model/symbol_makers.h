// What rooms above this one make for it. They enter their functions when the library starts.
#pragma once

#include "model/symbols/symbol.h"
#include "model/symbols/text_object.h"
#include "platform/platform.h"

struct SYMBOLMAKERS {
    CTextObjectRef (*makeText)() = nullptr; // an empty one

    // A metafile for devices that can't play it: a new group in which the picture's extents are so
    // large, or null.
    CSymbolRef (*convertMetafile)(HMETAFILE metafile, SIZE extents, SIZE size) = nullptr;
};
inline SYMBOLMAKERS SymMakers;
