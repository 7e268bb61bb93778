// Line ends of built-in figures or of symbols. They grow with the width of the line.
#pragma once

#include "model/symbols/owned_group.h"
#include "styles/arrowheads/arrowheads.h"

struct ARROWHEADEND : ARROWEND {
    OwnedGroup symbol; // in place of the figure

    bool IsThere() const
    {
        return (symbol || type != 0) && lengthPercent != 0 && widthPercent != 0;
    }
};

class CCustomArrowheads final : public CLineEndStyle, public ARROWSIZING
{
public:
    explicit CCustomArrowheads(uint32_t startType = 0, uint32_t endType = 0);
    explicit CCustomArrowheads(const CArrowheads& plain);

    std::unique_ptr<CLineEndStyle> Clone() const override;
    bool IsEqual(const CLineEndStyle& other) const override;
    uint32_t GetDrawWeight() const override;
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

private:
    double GetLineWidth(const CLineStyle& line, const CRenderContext& context) const;
    int32_t GetPullBack(const ARROWHEADEND& head, const CLineStyle& line, double width) const;
};

// Moves both ends of a segment toward each other.
void SymShortenSegment(POINT& a, int32_t fromA, POINT& b, int32_t fromB);
