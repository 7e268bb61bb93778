// Frames of the engine in both file forms.
//
//   record  u32 flags (bit 0 gathers bounds), two u32, u32 place, width, height, box of the text,
//           frame, box of the text on the page, drawn bounds
//   chunk   0x80000084, item 132: the same with flags as i16 before the drawn bounds, and width and
//           height before the flags
//
// The place among linked frames was an address once, which says nothing to others.
#include "geometry/transforms/value_records.h"
#include "model/records/chunk_items.h"
#include "text/host/engine_frame.h"

#include <algorithm>

namespace
{

constexpr uint32_t kFrameItem = 132, kFrameChunkSize = 86;

struct CHUNKFRAME { // of item 132, up to the flags
    uint32_t words[2], place;
    RECT rect, textRect;
    TERECT textBox; // from the frame's corner
    SIZE size;
};
static_assert(sizeof(CHUNKFRAME) + sizeof(int16_t) + sizeof(RECT) == kFrameChunkSize);

RECT OnPage(const TERECT& box, const RECT& frame)
{
    RECT moved{box.x, box.y, GeoSaturate(int64_t{box.x} + box.width),
               GeoSaturate(int64_t{box.y} + box.height)};
    GeoMoveRect(moved, {frame.left, frame.top});
    return moved;
}

// The far edges of wide frames may have left the numbers. Then the stored size tells where they
// are, or the frame has none.
void PlaceEdges(RECT& frame, SIZE size)
{
    const auto place = [](int32_t& far, int32_t near, int32_t length) {
        if (far < near) far = GeoSaturate(int64_t{near} + std::max(length, 0));
    };
    place(frame.right, frame.left, size.cx);
    place(frame.bottom, frame.top, size.cy);
}

} // namespace

bool TEXTFRAMEREC::ReadChunk(CChunkStream& stream)
{
    return ChunkReadGroup(stream, kChunkTag, [&](uint32_t tag) {
        if (tag != kFrameItem) return ChunkSkipUnknown(stream, tag);
        return ChunkReadFixed(stream, kFrameChunkSize, [&] {
            CHUNKFRAME stored;
            int16_t flags = 0;
            if (!stream.ReadValue(stored) || !stream.ReadValue(flags) ||
                !stream.ReadValue(drawnBounds)) {
                return false;
            }
            words[0] = stored.words[0];
            words[1] = stored.words[1];
            storedPlace = stored.place;
            isOfChunks = true;
            rect = stored.rect;
            PlaceEdges(rect, stored.size);
            collectsBounds = uint32_t(int32_t{flags});
            return true;
        });
    });
}

bool TEXTFRAMEREC::WriteChunk(CChunkStream& stream) const
{
    const TERECT& text = block->textBounds;
    const CHUNKFRAME stored{{words[0], words[1]}, storedPlace, rect,
                            OnPage(text, rect),   text,        GeoRectExtent(rect)};
    return ChunkWriteGroup(stream, kChunkTag, [&] {
        return ChunkWriteSized(stream, kFrameItem, kFrameChunkSize, [&] {
            return stream.WriteValue(stored) && stream.WriteValue(int16_t(collectsBounds)) &&
                   stream.WriteValue(drawnBounds);
        });
    });
}

bool TEXTFRAMEREC::ReadRecord(CDocStream& stream)
{
    return stream.ReadFramed(RECORDFRAME_TEXT, [&] {
        SIZE size;
        TERECT text;
        RECT textRect;
        if (!(stream.ReadValue(collectsBounds) && stream.ReadValue(words) &&
              stream.ReadValue(storedPlace) && stream.ReadValue(size) && stream.ReadValue(text) &&
              GeoRectRead(rect, stream) && GeoRectRead(textRect, stream) &&
              GeoRectRead(drawnBounds, stream))) {
            return false;
        }
        collectsBounds &= 1;
        PlaceEdges(rect, size);
        return true;
    });
}

bool TEXTFRAMEREC::WriteRecord(CDocStream& stream) const
{
    const TERECT& text = block->textBounds;
    return stream.WriteFramed(RECORDFRAME_TEXT, [&] {
        return stream.WriteValue(uint32_t(collectsBounds != 0)) && stream.WriteValue(words) &&
               stream.WriteValue(storedPlace) && stream.WriteValue(GeoRectExtent(rect)) &&
               stream.WriteValue(text) && GeoRectWrite(rect, stream) &&
               GeoRectWrite(OnPage(text, rect), stream) && GeoRectWrite(drawnBounds, stream);
    });
}
