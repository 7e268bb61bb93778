// A text beside its leader, a line that points at something.
#pragma once

#include "model/annotations/labeled_annotation.h"

#include <array>
#include <optional>

class CCalloutSymbol final : public CLabeledAnnotation
{
public:
    explicit CCalloutSymbol(POINT target = {0, 0}, POINT end = {0, 0}, int32_t pointCount = 2);

    CSymbolRef CloneSymbol() const override { return MakeRef<CCalloutSymbol>(*this); }
    // With three points the last part of the way is level, with four it also comes back.
    void SetLeader(POINT target, POINT end, int32_t pointCount);

    bool ReadChunk(CChunkStream&) override { return false; } // chunks have a group in its place
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    // Who changes these calls Changed. The lengths are page units.
    bool hasBar = false; // between the leader and the text
    bool hasBox = false; // around the text, filled with its background
    int32_t labelGap = 2381;
    int32_t frameMargin = 706;

private:
    void UpdateLabel() override;
    std::vector<PIECE> GetPieces() override;
    CLabelRef NewLabel() const override { return MakeRef<CLabelText>(); }
    std::span<const POINT> GetPoints(const std::array<POINT, 4>& points) const;
    POINT FindAnchor(const std::array<POINT, 4>& points) const;
    bool IsRightward(const std::array<POINT, 4>& points) const;

    std::array<POINT, 4> leader{}; // in the symbol's coordinates
    int32_t pointCount = 2;
    std::array<POINT, 4> pagePoints{};
    RECT frame{}; // of the text, on the page
};
