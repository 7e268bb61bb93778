// Symbols that are drawn, measured, moved and stored as one, and the group that shows only what
// lies inside a rectangle.
#pragma once

#include "model/lists/symbol_list.h"
#include "model/symbols/styled_symbol.h"

#include <algorithm>

class CGroupSymbol : public CStyledSymbol
{
public:
    explicit CGroupSymbol(uint32_t type = SYMTYPE_GROUP);
    explicit CGroupSymbol(const CSymbolList& list); // shares the symbols
    // Shares the children too, except texts and groups that hold some.
    CGroupSymbol(const CGroupSymbol& other);

    CSymbolRef CloneSymbol() const override { return MakeRef<CGroupSymbol>(*this); }
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool DrawGeometry(CRenderContext& context, uint32_t drawMask) override;
    bool IsEqual(const CSymbol& other) const override;
    uint32_t GetDrawCost() const override;
    uint32_t GetContentFlags() const override { return children.GetContentFlags(); }
    uint32_t GetDrawWeight() const override
    {
        return 1 + children.GetDrawWeight() + styles.GetDrawWeight();
    }

    void ForgetAllAttached() override
    {
        CSymbol::ForgetAllAttached();
        children.ForgetAllAttached();
    }

    bool VariesWithPlace(uint16_t formatVersion) override;
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    // Of a tile, which lies as far from the next one as its file tells. Only words that are wider
    // here need more room, or they would run into each other. The next file tells the same.
    RECT FindTileBounds();
    void RecolorTileLine(const CLineStyle& line);

    CSymbolList children; // who changes them calls Changed

protected:
    bool ReadItem(CChunkStream& stream, uint32_t tag); // of the chunk form

private:
    int32_t FindTipReach() override
    {
        // Members may have letters in the group's font, which lean out by less than half its size.
        const bool passesOnFont = styleMask & STYLEMASK_FONT & STYLEMASK_PASSED_ON;
        const FONTREC* const font = passesOnFont ? GetFontRecord() : nullptr;
        return std::max({CSymbol::FindTipReach(), children.GetTipReach(),
                         font ? std::max(font->height / 2, font->width) : 0});
    }
    bool UniteMembers(RECT& out, int mode) override;
};

bool SymHoldsText(const CSymbol& symbol); // or is one; also in compound paths

inline bool SymHoldsAnnotations(CSymbol& symbol) // or is one
{
    return symbol.GetType() == SYMTYPE_GROUP
               ? static_cast<CGroupSymbol&>(symbol).children.HoldsAnnotations()
               : symbol.GetType() == SYMTYPE_ANNOTATION;
}

class CClipGroupSymbol final : public CGroupSymbol
{
public:
    explicit CClipGroupSymbol(const RECT& clip = kEmptyRect) : clip(clip) {}

    CSymbolRef CloneSymbol() const override { return MakeRef<CClipGroupSymbol>(*this); }
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool DrawGeometry(CRenderContext& context, uint32_t drawMask) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    RECT clip; // in the group's own coordinates; empty: everything shows

private:
    bool UniteMembers(RECT&, int) override { return false; }
};
