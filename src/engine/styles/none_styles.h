// The styles that draw nothing. The carried word comes from chunk files and goes back into them.
// Where a group has an invisible style, its members take the colours of the groups around from it.
#pragma once

#include "engine/styles/effect_style.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/line_end_style.h"
#include "engine/styles/line_style.h"

// Paints nothing, yet still answers for colours: it asks the style around, which may itself be
// invisible and ask further outwards, and falls back to white at the end of the chain. The fill
// rule is kept, and equality goes by kind and rule, so a different carried word doesn't make two
// of them unequal.
class CNoFill final : public CFillStyle
{
public:
    explicit CNoFill(uint32_t rule = FILLRULE_ALTERNATE,
                     std::shared_ptr<const CStyle> around = nullptr)
        : CFillStyle(FILL_NONE, rule), around(std::move(around))
    {
    }
    bool IsNone() const override { return true; }
    const COLORVALUE& GetColor1() const override { return around ? around->GetColor1() : GreWhite; }
    const COLORVALUE& GetColor2() const override { return around ? around->GetColor2() : GreWhite; }
    const CStyle* GetColorSource() const override { return around.get(); }
    std::unique_ptr<CFillStyle> Clone() const override;
    void FillRect(CRenderContext& context, RECT& box, CLineStyle* line) override;
    uint32_t GetChunkSize() const override;
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;

    // Zero selects the old written form, so changing it also changes the chunk's size.
    uint16_t carriedWord = 0;

private:
    // Shared ownership keeps the colour references returned above valid while this style lives. It
    // isn't written to chunks.
    std::shared_ptr<const CStyle> around;
};

// IsNone makes IsWide false, so code that asks for wide lines first treats it like a thin one and
// has to check IsNone itself where that matters.
class CNoLine final : public CLineStyle
{
public:
    explicit CNoLine(std::shared_ptr<const CStyle> around = nullptr)
        : CLineStyle(LINE_NONE), around(std::move(around))
    {
    }
    bool IsNone() const override { return true; }
    const COLORVALUE& GetColor1() const override { return around ? around->GetColor1() : GreWhite; }
    const COLORVALUE& GetColor2() const override { return around ? around->GetColor2() : GreWhite; }
    const CStyle* GetColorSource() const override { return around.get(); }
    std::unique_ptr<CLineStyle> Clone() const override;
    // Having nothing to stroke counts as success, so that callers don't take it for a failed
    // drawing.
    bool StrokeShapes(CRenderContext&, const SHAPELIST&) override { return true; }
    uint32_t GetChunkSize() const override;
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;

    uint16_t carriedWord = 0;

private:
    std::shared_ptr<const CStyle> around;
};

// The base class already does what is needed: it shortens by 0 at both ends and reports success
// without drawing. There is no carried word here.
class CNoLineEnd final : public CLineEndStyle
{
public:
    CNoLineEnd() : CLineEndStyle(LINEEND_NONE) {}
    bool IsNone() const override { return true; }
    std::unique_ptr<CLineEndStyle> Clone() const override;
};

// Relies on the base's DrawEffect, which leaves the shapes alone and returns true. Unlike the fill
// and line, it has no style around to take colours from.
class CNoEffect final : public CEffectStyle
{
public:
    CNoEffect() : CEffectStyle(EFFECT_NONE) {}
    bool IsNone() const override { return true; }
    std::unique_ptr<CEffectStyle> Clone() const override;
    uint32_t GetChunkSize() const override;
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;

    uint16_t carriedWord = 0;
};
