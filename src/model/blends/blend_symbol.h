// A group that makes its own children: the ends of a blend and the steps between them. Styles and
// envelopes go to the ends, and the steps follow; a matrix moves all of them, as in any group.
#pragma once

#include "model/symbols/group_symbol.h"

#include <algorithm>
#include <vector>

struct BLENDPAIR { // two ends and what lies between them
    struct SIDE {
        uint32_t index = 0;      // among the ends
        uint32_t startPoint = 0; // BLENDROUTE
        bool isShown = true;     // by this pair; others may show the same end
        CSymbolRef symbol{};     // the end that this was, should the ends change places
    };
    SIDE start, end;
    int32_t steps = 0; // none below 1, and above 32767
    bool isReversed = false;
};

class CBlendSymbol final : public CGroupSymbol
{
public:
    CBlendSymbol() : CGroupSymbol(SYMTYPE_BLEND) {}
    CBlendSymbol(std::vector<CSymbolRef> ends, std::vector<BLENDPAIR> pairs);

    CSymbolRef CloneSymbol() const override;
    void CalcStyledBounds(CRenderContext& context, RECT& out, int mode,
                          uint32_t drawFlags) override;
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool Draw(CRenderContext& context, uint32_t drawFlags) override;
    bool DrawGeometry(CRenderContext& context, uint32_t drawMask) override;
    void Changed() override;
    uint32_t GetDrawWeight() const override // the ends or all children are drawn, never both
    {
        return std::max(endWeight, CGroupSymbol::GetDrawWeight());
    }

    // The styles of the last end; what is set, all ends take.
    CLineStyle* GetLineStyle() const override;
    CLineEndStyle* GetLineEndStyle() const override;
    CFillStyle* GetFillStyle() const override;
    CEffectStyle* GetEffectStyle() const override;
    FONTREC* GetFontRecord() const override;
    void SetLineStyle(const CLineStyle* line, uint32_t mask) override;
    void SetLineEndStyle(const CLineEndStyle* lineEnd, uint32_t mask) override;
    void SetFillStyle(const CFillStyle* fill, uint32_t mask) override;
    void SetEffectStyle(const CEffectStyle* effect, uint32_t mask) override;
    void SetFontRecord(const FONTREC* font, uint32_t mask) override;
    bool SetLineColor(const COLORVALUE& color, uint32_t mask) override; // each end its own line
    void SetTransform(const XFORMENTRY& other) override; // its envelopes go on to the ends

    // Chunks and files before version 0x500 hold a plain group of the children.
    bool ReadChunk(CChunkStream&) override { return false; }
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    // Null where one could not be read. They may change places, and their looks, which `Changed` is
    // told; who adds some or takes some away gets no new steps any more, because the pairs don't
    // fit.
    std::vector<CSymbolRef> ends;

private:
    CSymbol* GetEnd(uint32_t index) const;
    CSymbol* GetLastEnd() const;
    template <class Change> void ChangeEnds(Change change);
    void MoveEnds();
    STYLESET CopyEndStyles() const;
    CSymbolList GetShown(const CRenderContext& context, uint32_t drawMask) const;

    void Rebuild(); // when something has changed
    void FollowEnds();
    void RememberEnds();
    void OrderPairs();

    bool ReadEnds(CDocStream& stream);
    bool WriteEnds(CDocStream& stream) const;
    bool ReadPairs(CDocStream& stream);
    bool WritePairs(CDocStream& stream) const;
    uint64_t CountGrowth() const; // from the file to what is drawn

    std::vector<BLENDPAIR> pairs;
    size_t endCount = 0;    // that the pairs were made for
    uint32_t endWeight = 0; // of the symbols in them
    bool needsRebuild = false;
};
