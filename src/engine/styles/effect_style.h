// The family of effects: drawings derived from the shapes, drawn before the shapes themselves.
#pragma once

#include "engine/styles/style.h"
#include "geometry/geometry_types.h"

#include <memory>

class CRenderContext;

enum EFFECTKIND : uint32_t { EFFECT_TRANSFORM = 2, EFFECT_NONE = 4 };

class CEffectStyle : public CStyle
{
public:
    explicit CEffectStyle(uint32_t kind) : CStyle(kind) {} // EFFECTKIND

    // Shapes in model coordinates, a copy that the effect may change.
    virtual bool DrawEffect(CRenderContext&, SHAPELIST& /*shapes*/) { return true; }
    virtual std::unique_ptr<CEffectStyle> Clone() const = 0;
    virtual bool IsEqual(const CEffectStyle& other) const { return kind == other.kind; }
};
