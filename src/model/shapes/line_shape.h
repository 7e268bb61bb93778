// A straight line between two points.
#pragma once

#include "model/shapes/shape.h"

// Keeps a segment as two points and gives CShape what it needs to draw, move, convert and store
// it. Offset and GetBounds are inherited: the first goes through Transform, the second through
// Render. The drawn points are inherited too and equal the node count of 2.
class CLineShape final : public CShape
{
public:
    explicit CLineShape(POINT first = {0, 0}, POINT second = {0, 0})
        : CShape(SHAPETYPE_LINE), points{first, second}
    {
    }

    CShapeRef CloneShape() const override { return MakeRef<CLineShape>(*this); }
    CPolyCurveRef ToPolyCurve() const override;
    uint32_t GetNodeCount() const override { return 2; }
    uint32_t GetKeyPointCount() const override { return 2; }
    uint32_t GetKeyPoints(std::span<POINT> out) const override;
    bool AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t tolerance) const override;
    // The base class answers true, so a line has to say otherwise.
    bool IsClosed() const override { return false; }
    bool Render(CRenderContext& context, uint32_t drawFlags) override;
    void Transform(const AFFINEMATRIX& matrix) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    POINT GetStart() const { return points[0]; }
    POINT GetEnd() const { return points[1]; }

private:
    POINT points[2];
};
