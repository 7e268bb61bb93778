// What rooms above this one make for it. They enter their functions when the library starts.
#pragma once

#include "model/symbols/symbol.h"
#include "model/symbols/text_object.h"
#include "platform/platform.h"

enum METAFILEUSE : uint32_t {
    METAFILE_IN_PIECES = 1, // images take in their masks
    METAFILE_RECORDED = 2,  // lines keep their widths, which others may enlarge
    METAFILE_SLANTED = 4    // what stood upright lies between the pixels
};

struct SYMBOLMAKERS {
    CTextObjectRef (*makeText)() = nullptr; // an empty one

    // A metafile for devices that can't play it: a new group in which the picture's extents are so
    // large, or null. Sizes below 0 tell that its left or top comes last where it is shown.
    CSymbolRef (*convertMetafile)(HMETAFILE metafile, SIZE extents, SIZE size,
                                  uint32_t use) = nullptr;
};
inline SYMBOLMAKERS SymMakers;
