// An annotation with a text, which it places and turns on the page.
#pragma once

#include "model/annotations/annotation_symbol.h"
#include "model/annotations/label_text.h"
#include "model/shapes/shape.h"
#include "model/symbols/group_symbol.h"

#include <algorithm>

enum LABELORIENTATION : int32_t {
    LABEL_UPRIGHT = 0, // along the annotation, never upside down
    LABEL_ALONG = 1,   // as the annotation runs
    LABEL_LEVEL = 2,
    LABEL_LEVEL_OR_STEEP = 3, // level, but for annotations that are upright
    LABEL_FIXED = 4
};
enum LABELPLACE : int32_t { // along the annotation
    LABEL_AT_ANCHOR = 0,
    LABEL_AT_START = 1,
    LABEL_CENTRED = 2,
    LABEL_AT_END = 3
};
enum LABELSIDE : int32_t { LABEL_ABOVE = 0, LABEL_ON_LINE = 1, LABEL_BELOW = 2 };

struct ARROWHEADEND;

class CLabeledAnnotation : public CAnnotationSymbol
{
public:
    using CAnnotationSymbol::CAnnotationSymbol;

    // The fill and the font are those of the label.
    CFillStyle* GetFillStyle() const override;
    FONTREC* GetFontRecord() const override;
    void SetFillStyle(const CFillStyle* fill, uint32_t mask) override;
    void SetFontRecord(const FONTREC* font, uint32_t mask) override;

    void SetLabel(const CLabelRef& text);
    void SetAnchor(POINT point);
    void SetOrientation(int32_t mode, ANGLE10 angle = 0); // the angle of LABEL_FIXED
    void SetHorizontalMode(int32_t mode);                 // LABELPLACE
    void SetVerticalMode(int32_t mode);                   // LABELSIDE

    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool DrawGeometry(CRenderContext& context, uint32_t drawMask) override;

    // Plain symbols that look the same inside groups with such a transform.
    CRefHandle<CGroupSymbol> Explode(const AFFINEMATRIX& around = {});

    bool isLabelShown = true;

protected:
    int32_t FindTipReach() override
    {
        return std::max(CSymbol::FindTipReach(), label ? label->GetTipReach() : 0);
    }
    CRefHandle<CGroupSymbol> ExplodeFor(const CDocStream& stream); // that knows no annotations

    struct PIECE {
        CShapeRef shape;
        std::shared_ptr<CLineEndStyle> lineEnd = nullptr; // null: none
        std::shared_ptr<CFillStyle> fill = nullptr;       // likewise
    };
    virtual std::vector<PIECE> GetPieces() = 0; // on the page, in drawing order
    virtual CLabelRef NewLabel() const = 0;

    void SetLabelAngle(int32_t angle); // as the orientation allows
    void SetLabelAlignment(uint32_t alignment);
    RECT GetLabelBounds() const; // about the label point; empty without a text
    std::unique_ptr<CFillStyle> CopyLabelBackground() const;
    AFFINEMATRIX GetLabelMatrix() const;
    // The arrowheads but for one; null: there are none.
    std::shared_ptr<CLineEndStyle> WithoutHead(ARROWHEADEND CCustomArrowheads::* dropped) const;

    bool ReadLabeledChunk(CChunkStream& stream); // behind kLabeledTag
    bool WriteLabeledChunk(CChunkStream& stream);
    bool ReadLabeledRecord(CDocStream& stream);
    bool WriteLabeledRecord(CDocStream& stream);

    static constexpr uint32_t kLabeledTag = 0x800000B2;

    POINT anchor{0, 0};     // in the symbol's coordinates
    POINT labelPoint{0, 0}; // on the page
    int32_t orientation = -1, horizontalMode = -1, verticalMode = -1;
    ANGLE10 labelAngle = 0;

private:
    CShapeRef FitToHeads(const PIECE& piece, const CRenderContext& context) const;
    void TakeLabel(const CLabelRef& text);
    template <class Change> void ChangeText(Change change);
    template <class Stream, class Read> bool ReadLabel(Stream& stream, Read read);

    CLabelRef label; // copies of the annotation share it until one of them changes it
};
