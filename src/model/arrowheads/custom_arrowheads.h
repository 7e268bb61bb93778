// Line ends of built-in figures or of symbols. They grow with the width of the line.
#pragma once

#include "model/symbols/owned_group.h"
#include "styles/basic/line_end_style.h"

struct ARROWHEADEND {
    uint32_t type = 0;                                // a built-in figure, 1 to 14; 0: none
    OwnedGroup symbol;                                // in place of the figure
    uint32_t lengthPercent = 100, widthPercent = 100; // of the base size, along the line and across
    int32_t offsetX = 0, offsetY = 0;                 // percent of the head's own box
    uint16_t angle = 0;                               // ANGLE10, added to the line's direction
    uint32_t mirror = 0;                              // bit 0: across the line, bit 1: along it
    bool usesLineStyle = true;                        // else black, or as the symbol is

    bool IsThere() const
    {
        return (symbol || type != 0) && lengthPercent != 0 && widthPercent != 0;
    }
};

class CCustomArrowheads final : public CLineEndStyle
{
public:
    static constexpr uint32_t kFixedSizing = 0xFFFF;  // a sizeFactor: twice the width and 3/32 inch
    static constexpr uint32_t kWithoutMinimum = 3175; // a minSize

    explicit CCustomArrowheads(uint32_t startType = 0, uint32_t endType = 0);

    std::unique_ptr<CLineEndStyle> Clone() const override;
    bool IsEqual(const CLineEndStyle& other) const override;
    uint32_t GetElementCount() const override;
    bool GetShortening(CRenderContext& context, const LINEENDS& ends, const CLineStyle& line,
                       int32_t& atStart, int32_t& atEnd) override;
    bool Draw(CRenderContext& context, const LINEENDS& ends, const CLineStyle& line,
              bool shortened) override;
    // By how much dimension lines and callouts pull their own lines back, so that the tip of a wide
    // head ends where the line should. False: not at all.
    bool GetJoinAdjust(const CLineStyle& line, const CRenderContext& context, int32_t& atStart,
                       int32_t& atEnd) const;

    bool ReadChunk(CChunkStream& stream) override; // behind the begin tag and the creator's code
    bool WriteChunk(CChunkStream& stream) const override;
    bool ReadRecord(CDocStream& stream) override; // inside the frame, behind the kind
    bool WriteRecord(CDocStream& stream) const override;

    ARROWHEADEND start, end;
    uint32_t minSize = 1587; // 1/16 inch
    uint32_t sizeFactor =
        4; // widths of the line; what is thinner than minSize / sizeFactor counts so

private:
    double GetLineWidth(const CLineStyle& line, const CRenderContext& context) const;
    int32_t GetPullBack(const ARROWHEADEND& head, const CLineStyle& line, double width) const;
};

// Moves both ends of a segment toward each other.
void SymShortenSegment(POINT& a, int32_t fromA, POINT& b, int32_t fromB);
