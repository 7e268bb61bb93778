// The distance between two points: from left to right, from top to bottom, or along the line
// between them.
#pragma once

#include "model/annotations/dimension_geometry.h"
#include "model/annotations/labeled_annotation.h"

#include <optional>

class CDimensionSymbol final : public CLabeledAnnotation
{
public:
    explicit CDimensionSymbol(uint32_t kind, POINT first = {0, 0}, POINT second = {0, 0})
        : CLabeledAnnotation(kind), first(first), second(second)
    {
    }

    CSymbolRef CloneSymbol() const override { return MakeRef<CDimensionSymbol>(*this); }
    int32_t Measure(); // in page units; snapped to the step where that is asked for

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    // Who changes these calls Changed. The lengths are page units.
    int32_t extension = 3175;      // of the extension lines over the dimension line
    int32_t gap = 2540;            // between them and the points
    int32_t outsideLength = 12700; // of the halves that carry arrowheads outside
    bool hasExtensionLines = true;
    bool hasOutsideArrows = false;
    bool isSnapped = false;
    int32_t step = 254;

private:
    struct SEGMENT {
        POINT from, to;
    };

    void UpdateLabel() override;
    std::vector<PIECE> GetPieces() override;
    CLabelRef NewLabel() const override { return MakeRef<CDimensionText>(); }

    void OrderPoints();
    void PlaceLabel();
    POINT GetLabelPosition(bool isFlipped) const;
    bool IsLevel() const;
    bool IsUpright() const;
    DIMFEET GetFeet() const;
    std::optional<SEGMENT> GetExtensionLine(POINT point, POINT foot, POINT beyond) const;

    POINT first, second; // in the symbol's coordinates
    POINT firstOnPage{0, 0}, secondOnPage{0, 0};
    std::optional<SEGMENT> extensionLines[2]; // these three on the page
    SEGMENT dimensionLine{};                  // with arrowheads outside its first half
    std::optional<SEGMENT> secondPiece;       // the other half, or the way to a label outside
};
