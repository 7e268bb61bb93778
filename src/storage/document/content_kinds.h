// The kinds of top-level contents: a record file has the kind as one byte, a chunk file the tag as
// the type of a list. Kinds without a tag are kept as bytes.
//
// The drawing's own properties stand before the contents, in a record file as if they were one.
#pragma once

#include "platform/platform.h"

#include <cstdint>

enum : uint32_t {
    CONTENT_RAW = 9, // bytes that the library doesn't understand
    CONTENT_PAGES = 10,
    CONTENT_THUMBNAILS = 20,
    CONTENT_PROPERTIES = 35 // of the drawing
};

FOURCC ContentTagOfKind(uint32_t kind); // 0: it has none
uint32_t ContentKindOfTag(FOURCC tag);  // CONTENT_RAW for any other tag
