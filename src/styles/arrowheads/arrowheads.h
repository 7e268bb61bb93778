// Built-in figures at the ends of open lines. They grow with the width of the line.
#pragma once

#include "engine/styles/line_end_style.h"
#include "styles/arrowheads/arrow_ends.h"

class CArrowheads final : public CLineEndStyle
{
public:
    explicit CArrowheads(uint32_t startType = 0, uint32_t endType = 0);

    std::unique_ptr<CLineEndStyle> Clone() const override;
    bool IsEqual(const CLineEndStyle& other) const override; // whatever their sizing
    bool Draw(CRenderContext& context, const LINEENDS& ends, const CLineStyle& line,
              bool shortened) override;
    uint32_t GetChunkSize() const override { return kArrowEndsChunkSize; } // without the kind
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;
    bool ReadRecord(CDocStream& stream) override;

    ARROWEND start, end;
    ARROWSIZING sizing;

private:
    bool WriteRecordBody(CDocStream& stream) const override;
};
