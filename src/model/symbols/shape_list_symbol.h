// A list of outlines that some program keeps together with its own parameters. Here it is drawn,
// copied and stored. Only records from version 0x500 on know it: older files get a group.
#pragma once

#include "model/lists/symbol_list.h"
#include "model/symbols/style_set.h"

#include <array>
#include <optional>

class CShapeListSymbol final : public CSymbol
{
public:
    CShapeListSymbol();

    CSymbolRef CloneSymbol() const override;
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool DrawGeometry(CRenderContext& context, uint32_t drawMask) override;
    bool IsShapeList() const override { return true; }
    uint32_t GetDrawWeight() const override { return 1 + children.GetDrawWeight(); }
    CSymbolRef ToGroup() const; // for files that know no such lists

    CLineStyle* GetLineStyle() const override { return styles.line.get(); }
    CFillStyle* GetFillStyle() const override { return styles.fill.get(); }
    void SetLineStyle(const CLineStyle* line, uint32_t mask) override;
    void SetFillStyle(const CFillStyle* fill, uint32_t mask) override;

    void ForgetAllAttached() override
    {
        CSymbol::ForgetAllAttached();
        children.ForgetAllAttached();
    }

    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

    CSymbolList children;      // who changes them calls Changed
    uint32_t outlinesOnly = 0; // nonzero: only outlines, in the list's own fill, where they lie

private:
    int32_t FindTipReach() override { return children.GetTipReach(); }

    struct ENTRY {
        uint8_t kind;
        uint32_t value;
        std::array<uint8_t, 24> data;
    };
    static bool ReadEntry(CDocStream& stream, std::optional<ENTRY>& entry);
    static bool WriteEntry(CDocStream& stream, const std::optional<ENTRY>& entry);

    STYLESET styles; // line and fill
    CSymbolRef master;

    // What they mean is up to the program that makes such lists.
    std::array<uint32_t, 6> params{};
    std::array<std::optional<ENTRY>, 2> entries;
    std::array<uint8_t, 72> block72{};
    std::array<uint8_t, 20> block20{};
    uint32_t value1 = 0, value2 = 0, value3 = 0, value4 = 0;
    double scaleX = 1, scaleY = 1, offsetX = 0, offsetY = 0;
};
