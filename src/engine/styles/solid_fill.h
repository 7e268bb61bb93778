// One colour inside.
#pragma once

#include "engine/styles/fill_style.h"

// Both colours are one field: after setting the first to red and the second to blue, both are
// blue. Files hold the rule before the colour, and readers and writers must keep that order.
class CSolidFill final : public CFillStyle
{
public:
    explicit CSolidFill(const COLORVALUE& color = GreBlack, uint32_t rule = FILLRULE_ALTERNATE)
        : CFillStyle(FILL_SOLID, rule), color(color)
    {
    }
    // Works from the covered shapes alone; one colour has no layout, so the first list goes
    // unused.
    bool FillShapes(CRenderContext& context, const SHAPELIST& shapes,
                    const SHAPELIST& covered) override;
    bool IsPlain() const override { return true; }
    std::unique_ptr<CFillStyle> Clone() const override;
    bool IsEqual(const CFillStyle& other) const override;
    const COLORVALUE& GetColor1() const override { return color; }
    const COLORVALUE& GetColor2() const override { return color; }
    bool SetColor1(const COLORVALUE& value) override;
    bool SetColor2(const COLORVALUE& value) override { return SetColor1(value); }
    uint32_t GetChunkSize() const override;
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;
    bool ReadRecord(CDocStream& stream) override;

    // Part of equality, together with kind and rule.
    COLORVALUE color;

private:
    bool WriteRecordBody(CDocStream& stream) const override;
};
