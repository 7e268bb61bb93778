// Fills and line colours. A symbol may refuse them.
#include "api/symbols/groups_around.h"
#include "api/symbols/symbol_walk.h"
#include "engine/styles/none_styles.h"
#include "engine/styles/solid_fill.h"
#include "styles/gradients/gradient_fill.h"

#include <utility>

namespace
{

// The header repeats what the library's own types name.
static_assert(FILL_KIND_TILES == uint32_t{FILL_TILED} && FILL_KIND_SOLID == uint32_t{FILL_SOLID} &&
              FILL_KIND_HATCH == uint32_t{FILL_HATCH} &&
              FILL_KIND_PATTERN == uint32_t{FILL_PATTERN} &&
              FILL_KIND_GRADIENT == uint32_t{FILL_GRADIENT} &&
              FILL_KIND_NONE == uint32_t{FILL_NONE});
// GetGradientSymbolFill and SetGradientSymbolFill pass the type on unconverted, so numbers that
// differ must stop the build.
static_assert(GRADIENT_KIND_LINEAR == uint32_t{GRADIENT_LINEAR} &&
              GRADIENT_KIND_RADIAL == uint32_t{GRADIENT_RADIAL} &&
              GRADIENT_KIND_RECTANGULAR == uint32_t{GRADIENT_RECTANGULAR} &&
              GRADIENT_KIND_CONICAL == uint32_t{GRADIENT_CONICAL});

// Null when the symbol is not found or has no fill style. The getters below treat both alike: they
// answer 0 and leave the host's variable untouched.
const CFillStyle* FillOf(HDRAWING drawing, HSYMBOL handle)
{
    const CSymbol* symbol = ApiSymbolOf(drawing, handle);
    return symbol ? symbol->GetFillStyle() : nullptr;
}

// A symbol that shows its own style in a layer of one colour goes on to do so.
uint32_t MaskOf(const CSymbol& symbol, int32_t own, uint32_t passed)
{
    // Of the old mask only the override bits stay. The bit in `passed` is added for any `own` but
    // 0, so a call with 0 does not carry it over from an earlier call unless it is itself among
    // the overrides.
    return (symbol.GetStyleMask() & STYLEMASK_OVERRIDES) | (own ? passed : 0);
}

// By the old fill's rule, so that the new one covers the same parts of the shape.
bool SetFill(HDRAWING drawing, HSYMBOL handle, CFillStyle&& fill, int32_t own)
{
    CSymbol* symbol = ApiSymbolOf(drawing, handle);
    // Refused before anything is changed, so a locked symbol keeps both its fill and its mask.
    if (!symbol || symbol->GetContentFlags() & CONTENTFLAG_FILL_LOCKED) return false;
    // Read before SetFillStyle puts the new fill in the old one's place. Where there was no fill,
    // the new one keeps the rule it came with.
    if (const CFillStyle* const old = symbol->GetFillStyle()) fill.rule = old->rule;
    symbol->SetFillStyle(&fill, MaskOf(*symbol, own, STYLEMASK_PASSES_FILL_COLOR));
    // Only after the new fill is set, and not for a refused call.
    ApiLookChanges(drawing, *symbol);
    return true;
}

} // namespace

int32_t GetSymbolFillType(HDRAWING drawing, HSYMBOL symbol, uint32_t* fillKind)
{
    return ApiCall(0, [&] {
        const CFillStyle* fill = FillOf(drawing, symbol);
        // A missing fill style answers 0, whereas a style of kind FILL_NONE is a success and
        // reports that kind.
        if (!fill || !fillKind) return false;
        *fillKind = fill->kind;
        return true;
    });
}

int32_t GetSolidSymbolFill(HDRAWING drawing, HSYMBOL symbol, COLORREF* color)
{
    return ApiCall(0, [&] {
        const CFillStyle* fill = FillOf(drawing, symbol);
        // Other kinds are refused rather than reduced to their first colour, so a host has to ask
        // for the kind or be ready for 0.
        if (!fill || fill->kind != FILL_SOLID || !color) return false;
        *color = ColorToColorRef(fill->GetColor1());
        return true;
    });
}

int32_t SetSolidSymbolFill(HDRAWING drawing, HSYMBOL symbol, COLORREF color, int32_t own)
{
    // The host's colour is converted by ApiColor on its way in, and ColorToColorRef does the
    // reverse in the getters.
    return ApiCall(0, [&] { return SetFill(drawing, symbol, CSolidFill(ApiColor(color)), own); });
}

int32_t GetGradientSymbolFill(HDRAWING drawing, HSYMBOL symbol, GRADIENTFILLINFO* gradient)
{
    return ApiCall(0, [&] {
        const CFillStyle* fill = FillOf(drawing, symbol);
        // The kind must be tested before the cast below, which checks nothing itself: on another
        // kind of fill it would read members that are not there.
        if (!fill || fill->kind != FILL_GRADIENT || !gradient) return false;
        const GRADIENTDEF& definition = static_cast<const CGradientFill&>(*fill).definition;
        gradient->startColor = ColorToColorRef(definition.start);
        gradient->endColor = ColorToColorRef(definition.end);
        gradient->type = definition.type;
        gradient->angle = definition.angle;
        // The three parameters are resolution, centre x and centre y, in this order.
        // SetGradientSymbolFill reads them in the same order, so a host can pass back what it got.
        gradient->parameter1 = definition.resolution;
        gradient->parameter2 = definition.centreX;
        gradient->parameter3 = definition.centreY;
        return true;
    });
}

int32_t SetGradientSymbolFill(HDRAWING drawing, HSYMBOL symbol, const GRADIENTFILLINFO* gradient,
                              int32_t own)
{
    return ApiCall(0, [&] {
        if (!gradient) return false;
        // The definition holds each parameter in one byte, so only the low eight bits count: 300
        // becomes 44.
        CGradientFill fill({.type = gradient->type,
                            .angle = gradient->angle,
                            .resolution = uint8_t(gradient->parameter1),
                            .centreX = uint8_t(gradient->parameter2),
                            .centreY = uint8_t(gradient->parameter3),
                            .start = ApiColor(gradient->startColor),
                            .end = ApiColor(gradient->endColor)});
        // Moved because SetFill takes an rvalue and writes the old fill's rule into it.
        return SetFill(drawing, symbol, std::move(fill), own);
    });
}

int32_t SetInvisibleSymbolFill(HDRAWING drawing, HSYMBOL symbol, int32_t own)
{
    // Having no fill is a style like the others and takes the same path, so symbols with locked
    // fills refuse this too.
    return ApiCall(0, [&] { return SetFill(drawing, symbol, CNoFill(), own); });
}

int32_t GetSymbolLineColor(HDRAWING drawing, HSYMBOL handle, COLORREF* color)
{
    return ApiCall(0, [&] {
        const CSymbol* symbol = ApiSymbolOf(drawing, handle);
        // Null for a missing symbol as well as for one without a line style; both answer 0.
        const CLineStyle* line = symbol ? symbol->GetLineStyle() : nullptr;
        if (!line || !color) return false;
        *color = ColorToColorRef(line->GetColor1());
        return true;
    });
}

int32_t SetSymbolLineColor(HDRAWING drawing, HSYMBOL handle, COLORREF color, int32_t own)
{
    return ApiCall(0, [&] {
        CSymbol* symbol = ApiSymbolOf(drawing, handle);
        if (!symbol || symbol->GetContentFlags() & CONTENTFLAG_LINE_COLOR_LOCKED) return false;
        // Built from the mask as it is before the change, like that for fills but with the bit for
        // line colours.
        const uint32_t mask = MaskOf(*symbol, own, STYLEMASK_PASSES_LINE_COLOR);
        // The symbol can still refuse the colour here, unlike a fill in SetFill. Then the answer
        // is 0 and no change is reported.
        if (!symbol->SetLineColor(ApiColor(color), mask)) return false;
        ApiLookChanges(drawing, *symbol);
        return true;
    });
}
