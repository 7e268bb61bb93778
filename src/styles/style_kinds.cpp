// One line for each class.
#include "styles/style_kinds.h"

#include "engine/styles/style_factory.h"
#include "styles/arrowheads/arrowheads.h"
#include "styles/effects/transform_effect.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/hatches/hatch_fill.h"
#include "styles/patterns/pattern_fill.h"

namespace
{

template <class Style, class Class> std::unique_ptr<Style> Make()
{
    return std::make_unique<Class>();
}

} // namespace

void StyleRegisterKinds()
{
    StyleRegisterFill(FILL_HATCH, Make<CFillStyle, CHatchFill>);
    StyleRegisterFill(FILL_PATTERN, Make<CFillStyle, CPatternFill>);
    StyleRegisterFill(FILL_GRADIENT, Make<CFillStyle, CGradientFill>);
    StyleRegisterLineEnd(LINEEND_ARROWHEADS, Make<CLineEndStyle, CArrowheads>);
    StyleRegisterEffect(EFFECT_TRANSFORM, Make<CEffectStyle, CTransformEffect>);
}
