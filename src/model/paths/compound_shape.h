// Several outlines that are filled and stroked as one path. They are shape symbols, each with its
// own transform; the styles are those of the symbol that holds the path.
#pragma once

#include "model/lists/symbol_list.h"
#include "model/shapes/shape.h"

class CCompoundShape final : public CShape
{
public:
    explicit CCompoundShape(bool closed = true) : CShape(SHAPETYPE_COMPOUND), closed(closed) {}

    // Shares the members.
    CShapeRef CloneShape() const override { return MakeRef<CCompoundShape>(*this); }
    uint32_t GetNodeCount() const override;
    uint32_t GetKeyPointCount() const override { return 0; }
    uint32_t GetKeyPoints(std::span<POINT>) const override { return 0; }
    bool AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t tolerance) const override;
    uint32_t GetContentFlags() const override { return members.GetContentFlags(); }
    uint32_t GetDrawWeight() const override { return members.GetDrawWeight(); }
    bool HasCurves() const override;
    bool IsClosed() const override { return closed; }
    void Offset(POINT delta) override;
    bool Render(CRenderContext& context, uint32_t drawFlags) override;
    void Transform(const AFFINEMATRIX& matrix) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    CSymbolList members;
    bool closed;

private:
    bool DrawMembers(CRenderContext& context) const;
};
