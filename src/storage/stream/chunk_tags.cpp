// The tags that make up a chunk's data, and how a reader passes over those that it doesn't know.
#include "storage/stream/chunk_stream.h"

#include <cstring>
#include <new>
#include <vector>

namespace
{

// One end closes the marker of its own form and those of two newer ones.
constexpr uint32_t kSymbolBodyEnd = 0x800000B7;
constexpr uint32_t kSymbolBodies[] = {0x800000B8, 0x800000BA};

// Values that go on behind their length.
enum : uint32_t {
    TAG_MEASURING = 176, // with two texts, each behind a length of its own
    TAG_LINE_END = 193,  // arrowheads don't count their kind
    TAG_FILL = 194,      // a pattern is an image
    TAG_IMAGE = 226      // a frame counts neither all of its head nor its palette
};
constexpr uint32_t kArrowheadsLength = 36;
constexpr uint32_t kPatternHead = 8; // before its image
constexpr uint16_t kPatternFill = 4, kFrameImage = 3;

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

uint32_t CChunkStream::PeekOverhang(uint32_t tag, uint32_t length)
{
    if (tag == TAG_LINE_END) return length == kArrowheadsLength ? sizeof(uint16_t) : 0;

    const auto peek = [this](uint32_t offset, auto value) { // 0 where the data end before
        const uint8_t* const next = Peek(offset + sizeof value);
        if (next) std::memcpy(&value, next + offset, sizeof value);
        return value;
    };
    // A frame's head: u16 kind, u32 size of the pixels, 18 bytes, u16 number of colours; with a
    // palette 7 bytes more. Its length leaves out 6 bytes of this and all of the palette.
    uint32_t image = 0;
    if (tag == TAG_FILL && peek(0, uint16_t{}) == kPatternFill) {
        image = kPatternHead;
    } else if (tag != TAG_IMAGE) {
        return 0;
    }
    if (peek(image, uint16_t{}) != kFrameImage || peek(image + 2, uint32_t{}) == 0) return 0;
    const uint32_t colors = peek(image + 24, uint16_t{});
    return 6 + (colors > 0 ? 7 + 3 * colors : 0);
}

// A value whose tag has been read.
bool CChunkStream::SkipValue(uint32_t tag)
{
    uint32_t length;
    if (!ReadValue(length)) return false;
    const uint32_t overhang = PeekOverhang(tag, length);
    if (!Skip(length) || !Skip(overhang)) return false;
    for (int texts = tag == TAG_MEASURING ? 2 : 0; texts > 0; --texts) {
        if (!ReadValue(length) || !Skip(length)) return false;
    }
    return true;
}

bool CChunkStream::SkipTag(uint32_t tag)
try {
    SetStatus(DOCSTATUS_SKIPPED);
    std::vector<uint32_t> open;
    for (;;) {
        if (tag & TAG_MARKER) {
            if (tag & TAG_MARKER_END) {
                if (!open.empty() && Closes(tag, open.back())) open.pop_back();
            } else {
                open.push_back(tag);
                if (TagHasValue(tag) && !Skip(sizeof tag)) return false;
            }
        } else if (tag & TAG_NESTED_CHUNK) {
            if (!PassNestedChunk(*this)) return false;
        } else if (!SkipValue(tag)) {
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
