// Both forms hold the same 16-bit values.
#include "styles/arrowheads/arrow_ends.h"

#include "storage/stream/chunk_stream.h"

namespace
{

// Reads and writes both ends of a line and their sizing, as a chunk or in a record. Both forms
// share SIZES and finish with the sizing; type, mirror and line style take 16 bits each in a
// chunk, but 8 bits, 8 bits and one flag bit in a record. Writing narrows values without a check,
// so high bits that don't fit are lost.
struct SIZES {
    uint16_t lengthPercent, widthPercent;
    int16_t offsetX, offsetY;
    uint16_t angle;
};

struct CHUNKEND {
    int16_t type;
    SIZES sizes;
    int16_t mirror, usesLineStyle;
};
static_assert(2 * sizeof(CHUNKEND) + 2 * sizeof(uint16_t) == kArrowEndsChunkSize);

SIZES SizesOf(const ARROWEND& end)
{
    return {uint16_t(end.lengthPercent), uint16_t(end.widthPercent), int16_t(end.offsetX),
            int16_t(end.offsetY), end.angle};
}

void SetSizes(ARROWEND& end, const SIZES& sizes)
{
    end.lengthPercent = sizes.lengthPercent;
    end.widthPercent = sizes.widthPercent;
    end.offsetX = sizes.offsetX;
    end.offsetY = sizes.offsetY;
    end.angle = sizes.angle;
}

bool ReadSizing(CDocStream& stream, ARROWSIZING& sizing)
{
    uint16_t least = 0, factor = 0;
    if (!stream.ReadValue(least) || !stream.ReadValue(factor)) return false;
    // Set only when both values came, so a failed read leaves sizing as it was. A stored FFFF
    // stays 65535 and thus equals kFixedSizing.
    sizing = {least, factor};
    return true;
}

bool WriteSizing(CDocStream& stream, const ARROWSIZING& sizing)
{
    return stream.WriteValue(uint16_t(sizing.minSize)) &&
           stream.WriteValue(uint16_t(sizing.sizeFactor));
}

} // namespace

bool ArrowEndsRead(CChunkStream& stream, ARROWEND& start, ARROWEND& end, ARROWSIZING& sizing)
{
    CHUNKEND stored[2];
    if (!stream.ReadValue(stored)) return false;
    ARROWEND* const ends[] = {&start, &end};
    for (int i = 0; i < 2; ++i) {
        // Widened with its sign: a stored -1 becomes FFFFFFFF, which writing narrows back to -1.
        ends[i]->type = uint32_t(int32_t{stored[i].type});
        SetSizes(*ends[i], stored[i].sizes);
        ends[i]->mirror = uint32_t(int32_t{stored[i].mirror});
        ends[i]->usesLineStyle = stored[i].usesLineStyle != 0;
    }
    return ReadSizing(stream, sizing);
}

bool ArrowEndsWrite(CChunkStream& stream, const ARROWEND& start, const ARROWEND& end,
                    const ARROWSIZING& sizing)
{
    const auto toStored = [](const ARROWEND& from) {
        return CHUNKEND{int16_t(from.type), SizesOf(from), int16_t(from.mirror),
                        int16_t(from.usesLineStyle)};
    };
    return stream.WriteValue(toStored(start)) && stream.WriteValue(toStored(end)) &&
           WriteSizing(stream, sizing);
}

bool ArrowEndsReadRecord(CDocStream& stream, uint8_t& flags, ARROWEND& start, ARROWEND& end,
                         ARROWSIZING& sizing)
{
    uint8_t types[2], mirrors[2];
    SIZES sizes[2];
    // flags may have changed even if a later read fails; the ends are touched only after all four
    // succeed.
    if (!stream.ReadValue(flags) || !stream.ReadValue(types) || !stream.ReadValue(mirrors) ||
        !stream.ReadValue(sizes)) {
        return false;
    }
    ARROWEND* const ends[] = {&start, &end};
    for (int i = 0; i < 2; ++i) {
        ends[i]->type = types[i];
        ends[i]->mirror = mirrors[i];
        // The shift binds first: flags of 2 give false for the start and true for the end.
        ends[i]->usesLineStyle = flags & 1 << i;
        SetSizes(*ends[i], sizes[i]);
    }
    return ReadSizing(stream, sizing);
}

bool ArrowEndsWriteRecord(CDocStream& stream, uint8_t flags, const ARROWEND& start,
                          const ARROWEND& end, const ARROWSIZING& sizing)
{
    // Five bytes, in the order in which ArrowEndsReadRecord takes flags, types and mirrors. Bits
    // are only added to flags, so an end is stored without the line's style only if its bit comes
    // in clear.
    const uint8_t front[] = {
        uint8_t(flags | (start.usesLineStyle ? 1 : 0) | (end.usesLineStyle ? 2 : 0)),
        uint8_t(start.type), uint8_t(end.type), uint8_t(start.mirror), uint8_t(end.mirror)};
    return stream.WriteValue(front) && stream.WriteValue(SizesOf(start)) &&
           stream.WriteValue(SizesOf(end)) && WriteSizing(stream, sizing);
}
