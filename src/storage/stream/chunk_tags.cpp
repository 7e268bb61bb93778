// The tags that make up a chunk's data, and how a reader passes over those that it doesn't know.
#include "storage/stream/chunk_stream.h"

#include <new>
#include <vector>

namespace
{

// One end closes the marker of its own form and those of two newer ones.
constexpr uint32_t kSymbolBodyEnd = 0x800000B7;
constexpr uint32_t kSymbolBodies[] = {0x800000B8, 0x800000BA};

bool Closes(uint32_t endMarker, uint32_t marker)
{
    return endMarker == (marker | TAG_MARKER_END) ||
           (endMarker == kSymbolBodyEnd &&
            (marker == kSymbolBodies[0] || marker == kSymbolBodies[1]));
}

// The owner's data go on in the chunk behind that of the nested object.
bool PassNestedChunk(CChunkStream& stream)
{
    bool isList = false;
    FOURCC id = 0;
    if (!stream.Ascend(-1) || stream.Descend(isList, id) != CHUNK_ENTERED) return false;
    if (isList) return true;
    return stream.Ascend(-1) && stream.Descend(isList, id) == CHUNK_ENTERED;
}

} // namespace

bool CChunkStream::SkipTag(uint32_t tag)
try {
    SetStatus(DOCSTATUS_SKIPPED);
    std::vector<uint32_t> open;
    for (;;) {
        uint32_t size;
        if (tag & TAG_MARKER) {
            if (tag & TAG_MARKER_END) {
                if (!open.empty() && Closes(tag, open.back())) open.pop_back();
            } else {
                open.push_back(tag);
                if (TagHasValue(tag) && !Skip(sizeof size)) return false;
            }
        } else if (tag & TAG_NESTED_CHUNK) {
            if (!PassNestedChunk(*this)) return false;
        } else if (!ReadValue(size) || !Skip(size)) {
            return false;
        }
        if (open.empty()) return true;
        if (!ReadValue(tag)) return false;
    }
} catch (const std::bad_alloc&) {
    SetStatus(DOCSTATUS_NO_MEMORY);
    return false;
}

bool CChunkStream::ReadSizedBlock(void* data, uint32_t size, bool skipRest)
{
    uint32_t stored;
    if (!ReadValue(stored)) return false;
    if (stored > 0 && size <= stored) {
        if (!Read(data, size)) return false;
        stored -= size;
    }
    return !skipRest || stored == 0 || Skip(stored);
}
