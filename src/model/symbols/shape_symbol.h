// The symbol of everything drawn from an outline, and the one that shows only what lies inside a
// rectangle. The outline itself is a CShape, which copies of the symbol share.
#pragma once

#include "model/shapes/shape.h"
#include "model/symbols/styled_symbol.h"

class CShapeSymbol : public CStyledSymbol
{
public:
    explicit CShapeSymbol(CShape* shape = nullptr);
    CShapeSymbol(const CShapeSymbol&) = default;

    CShape* GetShape() const override { return shape.Get(); }
    void SetShape(CShape* other);

    CSymbolRef CloneSymbol() const override { return MakeRef<CShapeSymbol>(*this); }
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool DrawGeometry(CRenderContext& context, uint32_t drawMask) override;
    bool IsEqual(const CSymbol& other) const override;
    uint32_t GetContentFlags() const override;
    uint32_t GetDrawWeight() const override;

    // A closed outline refuses line ends and an open one fills, but the mask bits are taken over.
    void SetLineEndStyle(const CLineEndStyle* lineEnd, uint32_t mask) override;
    void SetFillStyle(const CFillStyle* fill, uint32_t mask) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

protected:
    bool ReadItem(CChunkStream& stream, uint32_t tag); // of the chunk form

    CShapeRef shape; // may be null

private:
    bool KeepsStoredBounds() const override;
};

class CClipShapeSymbol final : public CShapeSymbol
{
public:
    explicit CClipShapeSymbol(CShape* shape = nullptr, const RECT& clip = kEmptyRect)
        : CShapeSymbol(shape), clip(clip)
    {
    }

    CSymbolRef CloneSymbol() const override { return MakeRef<CClipShapeSymbol>(*this); }
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool DrawGeometry(CRenderContext& context, uint32_t drawMask) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    RECT clip; // in the symbol's own coordinates; empty: everything shows
};
