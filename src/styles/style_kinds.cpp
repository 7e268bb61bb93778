// One line for each class.
#include "styles/style_kinds.h"

#include "engine/styles/style_makers.h"
#include "styles/arrowheads/arrowheads.h"
#include "styles/effects/transform_effect.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/hatches/hatch_fill.h"
#include "styles/patterns/pattern_fill.h"

// Enters the makers for hatch, pattern and gradient fills, arrowheads and the transform effect in
// the tables of StyleMakers, each at the index of its kind and in the table of its base class.
void StyleRegisterKinds()
{
    StyleMakers.fills[FILL_HATCH] = StyleMake<CFillStyle, CHatchFill>;
    StyleMakers.fills[FILL_PATTERN] = StyleMake<CFillStyle, CPatternFill>;
    StyleMakers.fills[FILL_GRADIENT] = StyleMake<CFillStyle, CGradientFill>;
    StyleMakers.lineEnds[LINEEND_ARROWHEADS] = StyleMake<CLineEndStyle, CArrowheads>;
    StyleMakers.effects[EFFECT_TRANSFORM] = StyleMake<CEffectStyle, CTransformEffect>;
}
