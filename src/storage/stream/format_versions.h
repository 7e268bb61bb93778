// The versions of drawing files, and what came with each.
#pragma once

#include <cstdint>

enum FORMATVERSION : uint16_t {
    FORMAT_CHUNKS_1 = 0x100,  // RIFF chunks
    FORMAT_CHUNKS_2 = 0x200,  // linked frames, dimension lines, arrowheads of a fixed size
    FORMAT_RECORDS_3 = 0x300, // records in a compound file
    FORMAT_RECORDS_4 = 0x400, // figures as outlines, pictures in any place, images with a mask
    FORMAT_RECORDS_5 = 0x500, // blends, callouts, shape lists; parts stand without a frame
    FORMAT_PAGES = 0x510      // a plain file of nothing but pages; symbols have no frame either, so
                              // that none can be skipped
};
