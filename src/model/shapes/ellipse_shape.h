// An ellipse in a box, or a piece of it.
#pragma once

#include "model/shapes/shape.h"

enum ARCKIND : uint32_t {
    ARC_ELLIPSE = 0,
    ARC_CLOCKWISE = 1, // open, like the next one, but the other way round
    ARC_OPEN = 2,
    ARC_CHORD = 3, // closed by a straight line
    ARC_PIE = 4    // closed through the centre
};

class CEllipseShape final : public CShape
{
public:
    explicit CEllipseShape(const RECT& rect = {0, 0, 0, 0});
    CEllipseShape(const RECT& rect, POINT start, POINT end, uint32_t arcKind)
        : CShape(SHAPETYPE_ELLIPSE), arcKind(arcKind), start(start), end(end), rect(rect)
    {
    }

    CShapeRef CloneShape() const override { return MakeRef<CEllipseShape>(*this); }
    CPolyCurveRef ToPolyCurve() const override;
    uint32_t GetNodeCount() const override;
    uint32_t GetKeyPointCount() const override { return arcKind == ARC_ELLIPSE ? 1 : 2; }
    uint32_t GetKeyPoints(std::span<POINT> points) const override;
    bool AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t tolerance) const override;
    bool HasCurves() const override { return true; }
    bool IsClosed() const override { return arcKind == ARC_ELLIPSE || IsChord(); }
    void Offset(POINT delta) override;
    bool Render(CRenderContext& context, uint32_t drawFlags) override;
    void Transform(const AFFINEMATRIX& matrix) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    uint32_t arcKind;
    POINT start, end; // the arc begins and ends on the rays from the centre through these
    RECT rect;        // of the whole ellipse; with one side swapped, arcs run the other way

private:
    bool IsChord() const { return arcKind == ARC_CHORD || arcKind == ARC_PIE; }
    bool IsClockwise() const { return arcKind == ARC_CLOCKWISE; }
    bool IsPie() const { return arcKind == ARC_PIE; }
    bool IsMirrored() const { return (rect.right < rect.left) != (rect.bottom < rect.top); }
    ARCREC GetArc() const;
};
