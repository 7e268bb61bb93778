// What rooms above this one make for it. They enter their functions when the library starts.
#pragma once

#include "model/symbols/symbol.h"
#include "model/symbols/text_object.h"
#include "platform/platform.h"

struct SYMBOLMAKERS {
    CTextObjectRef (*makeText)() = nullptr; // an empty one

    // A metafile for devices that can't play it: a new group in which the picture's extents are so
    // large, or null. Sizes below 0 tell that its left or top comes last where it is shown. Images
    // that will be drawn in pieces take in their masks.
    CSymbolRef (*convertMetafile)(HMETAFILE metafile, SIZE extents, SIZE size,
                                  bool inPieces) = nullptr;
};
inline SYMBOLMAKERS SymMakers;
