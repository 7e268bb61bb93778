/*
 * Decides, content by content, whether a load passes it over. FilterSkips goes by the first entry
 * of the kind and marks a one-time entry as done in the caller's own array, so that a second
 * content of that kind is skipped. FilterRestore takes these marks back.
 */
#include "storage/document/load_filter.h"

#include "storage/stream/chunk_stream.h"

#include <algorithm>

namespace
{

// Looks at the list's first chunk, and leaves the stream at the start of the list again.
bool BeginsWith(CChunkStream& stream, FOURCC wanted)
{
    uint32_t offset, size;
    bool isList = false;
    FOURCC id = 0;
    stream.GetChunkExtent(offset, size);
    const bool isFound = stream.Descend(isList, id) == CHUNK_ENTERED && !isList && id == wanted;
    stream.Ascend(-1);
    return mmioSeek(stream.GetFile(), int64_t{offset} + sizeof(FOURCC), FILE_BEGIN) >= 0 && isFound;
}

} // namespace

bool FilterSkips(std::span<LOADFILTER> filter, uint32_t kind, CChunkStream* chunks, bool& isDone)
{
    const auto entry = std::ranges::find(filter, kind, &LOADFILTER::kind);
    if (entry == filter.end()) {
        return std::ranges::find(filter, LOAD_EXCLUDED, &LOADFILTER::state) == filter.end();
    }
    const bool isOnce = entry->state == LOAD_ONCE;
    if (!isOnce && entry->state != LOAD_MATCHING) return entry->state != LOAD_ALWAYS;
    // Without chunks, or with another first chunk, the entry keeps its state, so that a later list
    // can still match.
    if (!isOnce && !(chunks && BeginsWith(*chunks, entry->param))) return true;
    entry->state = isOnce ? LOAD_ONCE_DONE : LOAD_MATCHING_DONE;
    // An entry for LOAD_ALWAYS or LOAD_EXCLUDED is never done, and so one of them keeps this
    // false.
    isDone = std::ranges::all_of(filter, [](const LOADFILTER& other) {
        return other.state == LOAD_ONCE_DONE || other.state == LOAD_MATCHING_DONE;
    });
    return false;
}

void FilterRestore(std::span<LOADFILTER> filter)
{
    for (LOADFILTER& entry : filter) {
        if (entry.state == LOAD_ONCE_DONE) entry.state = LOAD_ONCE;
        if (entry.state == LOAD_MATCHING_DONE) entry.state = LOAD_MATCHING;
    }
}
