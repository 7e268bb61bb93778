// The tags that make up a chunk's data, and how a reader passes over those that it doesn't know.
#include "storage/stream/chunk_stream.h"

#include <bit>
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
    TAG_LINE = 192,      // a wide one holds a fill
    TAG_LINE_END = 193,  // arrowheads don't count their kind
    TAG_FILL = 194,      // a pattern is an image
    TAG_EFFECT = 196,    // one that draws the shapes again holds a fill
    TAG_IMAGE = 226      // a frame counts neither all of its head nor its palette
};
constexpr uint32_t kArrowheadsLength = 36;
constexpr uint32_t kPatternHead = 8;  // before its image
constexpr uint32_t kCountedHead = 20; // of a frame
constexpr uint16_t kPatternFill = 4, kFrameImage = 3;
constexpr uint16_t kWideLine = 4, kOldWideLine = 3, kTransformEffect = 2;

bool Closes(uint32_t endMarker, uint32_t marker)
{
    return endMarker == (marker | TAG_MARKER_END) ||
           ChunkIsMarkerLike(endMarker, marker | TAG_MARKER_END) ||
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

// 0 where the data end before.
template <class Value> Value CChunkStream::PeekAt(uint32_t offset)
{
    Value value{};
    const uint8_t* const next = Peek(offset + sizeof value);
    if (next) std::memcpy(&value, next + offset, sizeof value);
    return value;
}

// Where a style's fill begins; false: it has none.
bool CChunkStream::PeekFill(uint32_t tag, uint32_t& offset)
{
    const auto kind = PeekAt<uint16_t>(0);
    switch (tag) {
    case TAG_FILL:
        offset = 0;
        return true;
    case TAG_LINE: // behind the kind, newer ones tell whether there is a fill
        offset = kind == kWideLine ? 4 : 2;
        return kind == kOldWideLine || (kind == kWideLine && PeekAt<uint16_t>(2) == 0);
    case TAG_EFFECT: // behind a word and a matrix: a flag for each number that is there
        offset = 5 + 8 * uint32_t(std::popcount(PeekAt<uint8_t>(4)));
        return kind == kTransformEffect;
    default:
        return false;
    }
}

uint32_t CChunkStream::PeekOverhang(uint32_t tag, uint32_t length)
{
    if (tag == TAG_LINE_END) return length == kArrowheadsLength ? sizeof(uint16_t) : 0;

    uint32_t image = 0;
    if (tag != TAG_IMAGE) {
        uint32_t fill;
        if (!PeekFill(tag, fill) || PeekAt<uint16_t>(fill) != kPatternFill) return 0;
        image = fill + kPatternHead;
    }
    // A frame's head: u16 kind, u32 size of the pixels, 18 bytes, u16 number of colours; with a
    // palette 7 bytes more. Its length leaves out 6 bytes of this and all of the palette.
    const auto size = PeekAt<uint32_t>(image + 2);
    if (PeekAt<uint16_t>(image) != kFrameImage || size == 0) return 0;
    const uint32_t colors = PeekAt<uint16_t>(image + 24);
    const uint32_t overhang = 6 + (colors > 0 ? 7 + 3 * colors : 0);
    // Data that were kept and saved again count all; behind the images of others more may follow.
    const bool countsAll = length == image + kCountedHead + size + overhang;
    return countsAll && (tag == TAG_IMAGE || tag == TAG_FILL) ? 0 : overhang;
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
    SetNoMemory();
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
