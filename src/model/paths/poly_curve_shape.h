// The general path: points with a flag byte each, which tells what kind of line or curve a point
// belongs to. Kinds may follow one another in one path. All other outlines but compound ones can
// become such a path.
#pragma once

#include "model/shapes/shape.h"

#include <vector>

enum POINTFLAG : uint8_t {
    POINT_PLAIN = 0,      // the line that ends here is straight
    POINT_NODE = 1,       // a cubic segment begins here
    POINT_ROUND_NODE = 2, // the same, on an ellipse
    POINT_BSPLINE = 3,    // both bits: the curve passes through all points of the run
    POINT_BEZIER = 0x10,  // control point; each segment has two between its nodes
    POINT_SMOOTH = 0x20,  // control point of a smooth curve
    POINT_SEGMENT_MASK = 0x30,
    POINT_CLOSING = 0x80 // on the last point, which repeats the first
};
enum CURVEMODE : uint8_t { // what a path is made of when it is made from points
    CURVE_PLAIN = POINT_PLAIN,
    CURVE_BSPLINE = POINT_BSPLINE,
    CURVE_BEZIER = POINT_BEZIER,
    CURVE_SMOOTH = POINT_SMOOTH
};

class CPolyCurveShape final : public CShape
{
public:
    CPolyCurveShape() : CShape(SHAPETYPE_POLYCURVE) {}
    // `close` repeats the first point at the end unless the points do so themselves.
    CPolyCurveShape(uint8_t mode, std::span<const POINT> points, bool close);

    CShapeRef CloneShape() const override { return MakeRef<CPolyCurveShape>(*this); }
    CPolyCurveRef ToPolyCurve() const override { return MakeRef<CPolyCurveShape>(*this); }
    uint32_t GetNodeCount() const override;
    uint32_t GetKeyPointCount() const override;
    uint32_t GetKeyPoints(std::span<POINT> out) const override;
    bool AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t tolerance) const override;
    bool HasCurves() const override;
    bool IsClosed() const override { return GetPointCount() > 2 && HasClosingFlag(); }
    void Offset(POINT delta) override { OffsetRange(delta, 0, GetPointCount()); }
    bool Render(CRenderContext& context, uint32_t drawFlags) override;
    // Some of the points. Curves run as they do in the whole path.
    bool RenderRange(CRenderContext& context, uint32_t first, uint32_t count);
    void Transform(const AFFINEMATRIX& matrix) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    // Indices and ranges must lie within the points.
    uint32_t GetPointCount() const { return uint32_t(points.points.size()); }
    std::span<const POINT> GetPoints() const { return points.points; }
    POINT GetPoint(uint32_t index) const { return points.points[index]; }
    void SetPoint(uint32_t index, POINT point) { points.points[index] = point; }
    uint8_t GetPointFlags(uint32_t index) const { return flags[index]; }
    void SetPointFlags(uint32_t index, uint8_t flag) { flags[index] = flag; }
    void InsertPoints(uint32_t index, uint8_t flag, std::span<const POINT> inserted);
    void InsertPoint(uint32_t index, uint8_t flag, POINT point)
    {
        InsertPoints(index, flag, {&point, 1});
    }
    void RemovePoints(uint32_t index, uint32_t count);
    void SetPoints(uint32_t index, uint8_t flag, std::span<const POINT> replacing);
    void OffsetRange(POINT delta, uint32_t first, uint32_t count);
    void Reverse();
    bool HasClosingFlag() const { return !flags.empty() && flags.back() & POINT_CLOSING; }

private:
    enum class RunKind { Straight, Bezier, Smooth, BSpline };
    struct RUN { // points first to last of one kind; the next run begins with the last
        RunKind kind;
        uint32_t first, last;
    };

    bool IsBSpline(uint32_t index) const { return (flags[index] & POINT_BSPLINE) == POINT_BSPLINE; }
    bool IsSmooth(uint32_t index) const
    {
        return (flags[index] & POINT_SEGMENT_MASK) == POINT_SMOOTH;
    }
    bool IsBezier(uint32_t index) const
    {
        return (flags[index] & POINT_SEGMENT_MASK) == POINT_BEZIER;
    }
    uint32_t EndOfRun(RunKind kind, uint32_t first, uint32_t last, uint32_t mostSegments) const;
    RUN FindOutlineRun(uint32_t first) const;
    RUN FindDrawnRun(uint32_t first, uint32_t last) const;
    uint32_t BorrowNeighbours(RUN& run) const;
    bool IsSplineRing() const;
    std::vector<POINT> UnrollRing(const RUN& run) const;
    bool DrawRun(CRenderContext& context, const RUN& run, bool isClosed, uint32_t splineMode) const;
    void FitFlagsToPoints() { flags.resize(points.points.size()); }

    POINTBUF points;
    std::vector<uint8_t> flags; // one for each point
};
