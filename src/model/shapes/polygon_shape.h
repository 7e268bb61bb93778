// A regular polygon or a star about a centre.
#pragma once

#include "model/shapes/shape.h"

class CPolygonShape final : public CShape
{
public:
    CPolygonShape() : CShape(SHAPETYPE_POLYGON) {}
    CPolygonShape(POINT centre, POINT corner, uint32_t innerPercent, uint32_t cornerCount,
                  uint32_t circumscribed)
        : CShape(SHAPETYPE_POLYGON), circumscribed(circumscribed), innerPercent(innerPercent),
          cornerCount(cornerCount), centre(centre), corner(corner)
    {
    }

    CShapeRef CloneShape() const override { return MakeRef<CPolygonShape>(*this); }
    CPolyCurveRef ToPolyCurve() const override;
    uint32_t GetNodeCount() const override { return IsStar() ? 2 * cornerCount : cornerCount; }
    uint32_t GetKeyPointCount() const override { return IsStar() ? 2 : 1; }
    uint32_t GetKeyPoints(std::span<POINT> points) const override;
    bool AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t tolerance) const override;
    bool Render(CRenderContext& context, uint32_t drawFlags) override;
    void Transform(const AFFINEMATRIX& matrix) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    uint32_t circumscribed = 0; // nonzero: `corner` is the middle of an edge (polygons only)
    uint32_t innerPercent = 0;  // above 0: a star, and how far its inner corners lie out
    uint32_t cornerCount = 0;
    POINT centre{0, 0}, corner{0, 0};

private:
    bool IsStar() const { return innerPercent != 0; }
    int32_t GetInnerRadius() const;
};
