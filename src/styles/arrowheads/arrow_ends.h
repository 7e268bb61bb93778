// What files say of both ends of a line, whatever is drawn there.
//
//   record  u8 flags (bits 0 and 1: start and end use the line's style; others are the caller's),
//           u8 types, u8 mirrors, five u16 of the start and of the end, u16 minSize and sizeFactor
//   chunk   18 u16: of each end type, lengths, offsets, angle, mirror, line style; then the last
//           two
#pragma once

#include <cstdint>

class CChunkStream;
class CDocStream;

struct ARROWEND {
    uint32_t type = 0;                                // a built-in figure, 1 to 14; 0: none
    uint32_t lengthPercent = 100, widthPercent = 100; // of the base size, along the line and across
    int32_t offsetX = 0, offsetY = 0;                 // percent of the head's own box
    uint16_t angle = 0;                               // ANGLE10, added to the line's direction
    uint32_t mirror = 0;                              // bit 0: across the line, bit 1: along it
    bool usesLineStyle = true;                        // else black

    bool operator==(const ARROWEND&) const = default;
};

struct ARROWSIZING {
    static constexpr uint32_t kFixedSizing = 0xFFFF; // a sizeFactor: twice the width and kFixedSize
    static constexpr uint32_t kWithoutMinimum = 3175; // a minSize
    static constexpr double kFixedSize = 2381;        // 3/32 inch

    // Of a head at 100 percent.
    double GetHeadSize(double lineWidth) const
    {
        return sizeFactor == kFixedSizing ? 2 * lineWidth + kFixedSize : sizeFactor * lineWidth;
    }

    uint32_t minSize = 1587; // 1/16 inch
    // Widths of the line; what is thinner than minSize / sizeFactor counts so.
    uint32_t sizeFactor = 4;
};

inline constexpr uint32_t kArrowEndsChunkSize = 36;

bool ArrowEndsRead(CChunkStream& stream, ARROWEND& start, ARROWEND& end, ARROWSIZING& sizing);
bool ArrowEndsWrite(CChunkStream& stream, const ARROWEND& start, const ARROWEND& end,
                    const ARROWSIZING& sizing);
bool ArrowEndsReadRecord(CDocStream& stream, uint8_t& flags, ARROWEND& start, ARROWEND& end,
                         ARROWSIZING& sizing);
bool ArrowEndsWriteRecord(CDocStream& stream, uint8_t flags, const ARROWEND& start,
                          const ARROWEND& end, const ARROWSIZING& sizing);
