// The shapes once more behind themselves, moved, scaled or slanted, in a fill and a line of their
// own: shadows and reflections.
#pragma once

#include "engine/styles/effect_style.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/line_style.h"

class CTransformEffect final : public CEffectStyle
{
public:
    CTransformEffect() : CEffectStyle(EFFECT_TRANSFORM) {}
    CTransformEffect(const CTransformEffect& other);

    bool DrawEffect(CRenderContext& context, SHAPELIST& shapes) override;
    std::unique_ptr<CEffectStyle> Clone() const override;
    bool IsEqual(const CEffectStyle& other) const override;
    uint32_t GetDrawWeight() const override;
    uint32_t GetChunkSize() const override;
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;
    bool ReadRecord(CDocStream& stream) override;

    uint32_t anchor = 2; // the point of the bounds that stays: GeoRectAnchorPoint
    AFFINEMATRIX matrix;
    std::unique_ptr<CFillStyle> fill; // null: black
    std::unique_ptr<CLineStyle> line; // null: none

private:
    CFillStyle& GetFill() const;
    CLineStyle& GetLine() const;
    bool WriteRecordBody(CDocStream& stream) const override;
};
