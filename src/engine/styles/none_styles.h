// The styles that draw nothing. The carried word comes from chunk files and goes back into them.
// Where a group has an invisible style, its members take the colour of the groups around from it.
#pragma once

#include "engine/styles/effect_style.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/line_end_style.h"
#include "engine/styles/line_style.h"

class CNoFill final : public CFillStyle
{
public:
    explicit CNoFill(uint32_t rule = FILLRULE_ALTERNATE, const COLORVALUE& color = GreWhite)
        : CFillStyle(FILL_NONE, rule), color(color)
    {
    }
    bool IsNone() const override { return true; }
    const COLORVALUE& GetColor1() const override { return color; }
    const COLORVALUE& GetColor2() const override { return color; }
    std::unique_ptr<CFillStyle> Clone() const override;
    void FillRect(CRenderContext& context, RECT& box, CLineStyle* line) override;
    uint32_t GetChunkSize() const override;
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;

    uint16_t carriedWord = 0;

private:
    COLORVALUE color;
};

class CNoLine final : public CLineStyle
{
public:
    explicit CNoLine(const COLORVALUE& color = GreWhite) : CLineStyle(LINE_NONE), color(color) {}
    bool IsNone() const override { return true; }
    const COLORVALUE& GetColor1() const override { return color; }
    const COLORVALUE& GetColor2() const override { return color; }
    std::unique_ptr<CLineStyle> Clone() const override;
    bool StrokeShapes(CRenderContext&, const SHAPELIST&) override { return true; }
    uint32_t GetChunkSize() const override;
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;

    uint16_t carriedWord = 0;

private:
    COLORVALUE color;
};

class CNoLineEnd final : public CLineEndStyle
{
public:
    CNoLineEnd() : CLineEndStyle(LINEEND_NONE) {}
    bool IsNone() const override { return true; }
    std::unique_ptr<CLineEndStyle> Clone() const override;
};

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
