// Which contents a caller wants of a drawing. The array serves several loads: what one load has
// marked as read is wanted again in the next.
#pragma once

#include "platform/platform.h"

#include <cstdint>
#include <span>

class CChunkStream;

enum LOADSTATE : uint32_t {
    LOAD_EXCLUDED = 0, // with one such entry, all kinds without an entry are read
    LOAD_ALWAYS = 1,
    LOAD_ONCE = 2,
    LOAD_ONCE_DONE = 3,
    LOAD_MATCHING = 4, // once, and only a list whose first chunk is `param`; never from records
    LOAD_MATCHING_DONE = 5
};

struct LOADFILTER {
    uint32_t kind;
    uint32_t state;
    FOURCC param = 0;
};

// Whether a content is passed over. `chunks` stands in its list, null in a record file. `isDone`
// becomes true when nothing else is wanted.
bool FilterSkips(std::span<LOADFILTER> filter, uint32_t kind, CChunkStream* chunks, bool& isDone);
void FilterRestore(std::span<LOADFILTER> filter);
