// Colours that run across the shapes.
#pragma once

#include "engine/styles/fill_style.h"
#include "styles/gradients/gradient_definition.h"

// Presents a gradient definition, which it owns by value, as a fill style; the base class keeps
// the fill rule beside it.
class CGradientFill final : public CFillStyle
{
public:
    explicit CGradientFill(GRADIENTDEF definition = {}, uint32_t rule = FILLRULE_ALTERNATE)
        : CFillStyle(FILL_GRADIENT, rule), definition(std::move(definition))
    {
    }
    // Colours are laid out over the bounds of shapes, but covered is what gets painted.
    // GradientDefFillShapes compares the two by address: the same list for both is turned into
    // polygons only once.
    bool FillShapes(CRenderContext& context, const SHAPELIST& shapes,
                    const SHAPELIST& covered) override;
    std::unique_ptr<CFillStyle> Clone() const override;
    bool IsEqual(const CFillStyle& other) const override;
    // Refers into the definition, as GetColor2 does: it follows later changes there and must not
    // outlive the fill.
    const COLORVALUE& GetColor1() const override { return definition.start; }
    const COLORVALUE& GetColor2() const override { return definition.end; }
    bool SetColor1(const COLORVALUE& value) override;
    bool SetColor2(const COLORVALUE& value) override;
    uint32_t GetDrawWeight() const override { return kElaborateFill; }
    uint32_t GetChunkSize() const override;
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;
    bool ReadRecord(CDocStream& stream) override;

    // Holds no fill rule: GradientDefFillShapes reads that from the context's current fill.
    GRADIENTDEF definition;

private:
    bool WriteRecordBody(CDocStream& stream) const override;
};

// What older files hold in place of a conical gradient: its start colour. Null for all other fills.
std::unique_ptr<CFillStyle> StyleReplaceConicalFill(const CFillStyle* fill);
