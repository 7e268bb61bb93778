// A rectangle, upright in its symbol's space, with square or round corners.
#pragma once

#include "model/shapes/shape.h"

class CRectShape final : public CShape
{
public:
    explicit CRectShape(const RECT& rect = {0, 0, 0, 0}, int32_t cornerSize = 0)
        : CShape(SHAPETYPE_RECT), cornerSize(cornerSize), rect(rect)
    {
    }

    CShapeRef CloneShape() const override { return MakeRef<CRectShape>(*this); }
    CPolyCurveRef ToPolyCurve() const override;
    uint32_t GetNodeCount() const override { return cornerSize == 0 ? 4 : 8; }
    uint32_t GetKeyPointCount() const override { return 1; }
    uint32_t GetKeyPoints(std::span<POINT> points) const override;
    bool AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t tolerance) const override;
    void Offset(POINT delta) override;
    bool Render(CRenderContext& context, uint32_t drawFlags) override;
    void Transform(const AFFINEMATRIX& matrix) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    int32_t cornerSize; // width and height of the ellipse that rounds each corner; 0: square
    RECT rect;

private:
    POINT GetCornerPoint() const; // where the rounding of the top left corner has its centre
};
