// Symbols that explain a drawing. Only the points that they name follow transforms: all else is
// built on the page anew whenever something changes, and keeps its size there.
#pragma once

#include "geometry/transforms/coordinate_map.h"
#include "model/symbols/styled_symbol.h"

class CCustomArrowheads;

enum ANNOTATIONKIND : uint32_t {
    ANNOTATION_HORIZONTAL = 1, // dimension lines
    ANNOTATION_VERTICAL = 2,
    ANNOTATION_ALIGNED = 3,
    ANNOTATION_CALLOUT = 4
};

class CAnnotationSymbol : public CStyledSymbol
{
public:
    explicit CAnnotationSymbol(uint32_t kind) : CStyledSymbol(SYMTYPE_ANNOTATION), kind(kind) {}

    uint32_t GetContentFlags() const override { return CONTENTFLAG_FRAMED; }
    uint32_t GetDrawWeight() const override { return 1 + styles.GetDrawWeight(); }
    void SetLineEndStyle(const CLineEndStyle* lineEnd, uint32_t mask) override;
    void Changed() override;
    void Transform(const XFORMENTRY& after) override; // the bounds don't follow

protected:
    virtual void UpdateLabel() = 0; // and all else that lies on the page

    // Takes all transforms off the context for as long as the result lives.
    ExchangedStack EnterPageSpace(CRenderContext& context);
    void UpdateFor(const AFFINEMATRIX& toPage);
    const CCustomArrowheads* GetArrowheads() const; // null: none

    bool ReadAnnotationChunk(CChunkStream& stream); // behind kAnnotationTag
    bool WriteAnnotationChunk(CChunkStream& stream);
    bool ReadAnnotationRecord(CDocStream& stream);
    bool WriteAnnotationRecord(CDocStream& stream);

    static constexpr uint32_t kAnnotationTag = 0x800000B0;

    const uint32_t kind; // ANNOTATIONKIND
    bool needsUpdate = true;
    AFFINEMATRIX pageMatrix; // from the symbol's coordinates to the page, at the last update
};
