// A pattern of points repeated about a centre: a polygon or a smooth closed curve.
#pragma once

#include "model/shapes/shape.h"

// Stores one pattern, a centre and a number of copies, and lets the whole figure be worked out
// from them on demand. Drawing and conversion first ask HasOutline, so an unusable figure draws
// nothing and has no path. Transform moves the centre and the pattern together, which keeps the
// copies in place around it.
class CPointListShape final : public CShape
{
public:
    CPointListShape() : CShape(SHAPETYPE_POINTLIST) {}
    CPointListShape(std::span<const POINT> pattern, POINT centre, uint32_t copyCount, bool smooth)
        : CShape(SHAPETYPE_POINTLIST), copyCount(copyCount), centre(centre), smooth(smooth)
    {
        this->pattern.points.assign(pattern.begin(), pattern.end());
    }

    CShapeRef CloneShape() const override { return MakeRef<CPointListShape>(*this); }
    CPolyCurveRef ToPolyCurve() const override;
    uint32_t GetNodeCount() const override { return copyCount; }
    // Six copies of a 5-point pattern have 6 nodes but 30 drawn points.
    uint32_t GetDrawnPointCount() const override
    {
        return copyCount * uint32_t(pattern.points.size());
    }
    uint32_t GetKeyPointCount() const override { return 1; }
    uint32_t GetKeyPoints(std::span<POINT> points) const override;
    bool AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t tolerance) const override;
    bool HasCurves() const override { return smooth; }
    bool Render(CRenderContext& context, uint32_t drawFlags) override;
    void Transform(const AFFINEMATRIX& matrix) override;

    // Neither chunk files nor the oldest records know this kind: they get its outline.
    bool ReadChunk(CChunkStream&) override { return false; }
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    uint32_t copyCount = 0;
    POINT centre{0, 0};
    POINTBUF pattern;
    bool smooth = false;

private:
    // Needs three copies or more and a limited total: 65535 copies of 61 points pass, of 62 they
    // don't.
    bool HasOutline() const;
    CPolyCurveRef MakeStoredOutline() const;
};
