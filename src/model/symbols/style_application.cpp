// An object's five styles on a render context and off again. The caller may ask that a style stay
// away, take the context's colours or be simple; the object's mask word may refuse that, and may
// keep what lies inside from using styles of its own. Nothing is copied unless a style really
// changes.
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/none_styles.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "model/symbols/styled_object.h"
#include "styles/gradients/gradient_fill.h"

namespace
{

constexpr uint32_t kStyleRequests = 0x7F; // the draw flags that the mask word knows too
constexpr uint32_t kOverrideShift = 16;
constexpr uint32_t kPassOnShift = 24;

bool IsAskedSolid(const CFillStyle& fill, uint32_t drawFlags)
{
    switch (fill.kind) {
    case FILL_TILED:
        return drawFlags & DRAW_SOLID_TILED;
    case FILL_HATCH:
        return drawFlags & DRAW_SOLID_HATCH;
    case FILL_PATTERN:
        return drawFlags & DRAW_SOLID_PATTERN;
    case FILL_GRADIENT:
        return drawFlags & DRAW_SOLID_GRADIENT;
    default:
        return false;
    }
}

bool IsInvisible(const CLineStyle& line)
{
    return line.IsNone() || (line.GetFill() && line.GetFill()->IsNone());
}

// The colours between change with the others, or go.
std::unique_ptr<CFillStyle> Recolor(const CFillStyle& fill, const CStyle& from)
{
    std::unique_ptr<CFillStyle> copy = fill.Clone();
    copy->SetColor2(from.GetColor2()); // first: a fill of one colour keeps the last
    copy->SetColor1(from.GetColor1());
    const CStyle* const source = from.GetColorSource();
    if (copy->kind == FILL_GRADIENT && source) {
        const auto* const gradient = dynamic_cast<const CGradientFill*>(source);
        static_cast<CGradientFill&>(*copy).definition.stops =
            gradient ? gradient->definition.stops : std::vector<GRADIENTSTOP>();
    }
    return copy;
}

// What an invisible style hands on from around.
std::unique_ptr<CFillStyle> KeepColors(const CStyle& from)
{
    return from.GetColorSource() ? Recolor(CGradientFill(), from) : nullptr;
}

std::unique_ptr<CLineStyle> Recolor(const CLineStyle& line, const CStyle& from)
{
    std::unique_ptr<CLineStyle> copy = line.Clone();
    if (const CFillStyle* const fill = line.GetFill()) {
        copy->SetFill(*Recolor(*fill, from));
    } else {
        copy->SetColor1(from.GetColor1());
    }
    return copy;
}

// The line that stands in for the object's own, or null.
std::unique_ptr<CLineStyle> FitLine(const CLineStyle& line, const CLineStyle* current,
                                    uint32_t drawFlags, uint32_t requests)
{
    switch (requests & DRAW_NO_LINE) {
    case DRAW_LINE_CONTEXT_COLOR:
        if (!current) return nullptr;
        if (IsInvisible(line)) return std::make_unique<CNoLine>(KeepColors(*current));
        return Recolor(line, *current);
    case DRAW_LINE_SIMPLE:
        if (!line.IsWide()) return nullptr;
        if (IsInvisible(line)) return GreNoLine->Clone();
        return std::make_unique<CSolidLine>(0, line.GetColor1());
    default:
        break;
    }
    const CFillStyle* const fill = line.GetFill();
    if (!fill || requests & DRAW_NO_FILL || !IsAskedSolid(*fill, drawFlags)) return nullptr;
    std::unique_ptr<CLineStyle> copy = line.Clone();
    copy->SetFill(CSolidFill(fill->GetColor1()));
    return copy;
}

std::unique_ptr<CFillStyle> FitFill(const CFillStyle& fill, const CFillStyle* current,
                                    uint32_t drawFlags, uint32_t requests)
{
    const bool isAskedSimple =
        (requests & DRAW_NO_FILL) == DRAW_FILL_SIMPLE && !fill.IsPlain() && !fill.IsNone();
    if (isAskedSimple || IsAskedSolid(fill, drawFlags)) {
        return std::make_unique<CSolidFill>(fill.GetColor1(), fill.rule);
    }
    if ((requests & DRAW_NO_FILL) != DRAW_FILL_CONTEXT_COLOR || !current) return nullptr;
    if (fill.IsNone()) return std::make_unique<CNoFill>(fill.rule, KeepColors(*current));
    return Recolor(fill, *current);
}

// What the things inside are asked for besides. An invisible line has no colour for them.
uint32_t GetPassedOn(uint32_t maskWord, const CLineStyle* line)
{
    const uint32_t passedOn = maskWord >> kPassOnShift & kStyleRequests;
    const bool isColorless =
        (passedOn & DRAW_NO_LINE) == DRAW_LINE_CONTEXT_COLOR && line && IsInvisible(*line);
    return isColorless ? passedOn & ~uint32_t{DRAW_NO_LINE} : passedOn;
}

template <class Style> void Exchange(StyleSlot<Style>& slot, StyleSlot<Style>& saved, Style* style)
{
    saved = std::exchange(slot, StyleSlot<Style>(style));
}

} // namespace

uint32_t CStyledObject::ApplyStyles(CRenderContext& context, uint32_t drawFlags, uint32_t maskWord,
                                    uint32_t& restoreSet, STYLESTATE& state) const
{
    return SymApplyStyles(context, drawFlags, maskWord, restoreSet, state, GetLineStyle(),
                          GetLineEndStyle(), GetFillStyle(), GetEffectStyle(), GetFontRecord());
}

uint32_t SymApplyStyles(CRenderContext& context, uint32_t drawFlags, uint32_t maskWord,
                        uint32_t& restoreSet, STYLESTATE& state, CLineStyle* line,
                        CLineEndStyle* lineEnd, CFillStyle* fill, CEffectStyle* effect,
                        const FONTREC* font)
{
    uint32_t requests = drawFlags & ~(maskWord >> kOverrideShift) & kStyleRequests;
    // A missing style is not passed on as a request: things inside have their own.
    const uint32_t drawMask =
        (drawFlags & ~kStyleRequests) | requests | GetPassedOn(maskWord, line);

    if (!line && requests & DRAW_NO_LINE) requests |= DRAW_NO_LINE;
    if ((requests & DRAW_NO_LINE) != DRAW_NO_LINE) {
        if (line) {
            state.temporaryLine = FitLine(*line, context.line.Get(), drawFlags, requests);
            if (state.temporaryLine) line = state.temporaryLine.get();
        }
        Exchange(context.line, state.line, line ? line : GreBlackHairline);
    }
    if (!(requests & DRAW_NO_LINE_END)) {
        Exchange(context.lineEnd, state.lineEnd, lineEnd ? lineEnd : GreNoLineEnd);
    }
    if (!fill) requests |= DRAW_NO_FILL;
    if ((requests & DRAW_NO_FILL) != DRAW_NO_FILL) {
        state.temporaryFill = FitFill(*fill, context.fill.Get(), drawFlags, requests);
        if (state.temporaryFill) fill = state.temporaryFill.get();
        Exchange(context.fill, state.fill, fill);
    }
    if (!(requests & DRAW_NO_EFFECT)) {
        Exchange(context.effect, state.effect, effect ? effect : GreNoEffect);
    }
    state.hasFont = font && !(requests & DRAW_NO_FONT);
    if (state.hasFont) state.font = std::exchange(context.requestedFont, *font);
    restoreSet = requests;
    return drawMask;
}

void SymRestoreStyles(CRenderContext& context, uint32_t restoreSet, STYLESTATE& state)
{
    if ((restoreSet & DRAW_NO_LINE) != DRAW_NO_LINE) context.line = std::move(state.line);
    if (!(restoreSet & DRAW_NO_LINE_END)) context.lineEnd = std::move(state.lineEnd);
    if ((restoreSet & DRAW_NO_FILL) != DRAW_NO_FILL) context.fill = std::move(state.fill);
    if (!(restoreSet & DRAW_NO_EFFECT)) context.effect = std::move(state.effect);
    if (state.hasFont) context.requestedFont = state.font;
    state.temporaryLine.reset();
    state.temporaryFill.reset();
}
