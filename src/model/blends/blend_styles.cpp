// Styles of one kind blend their colours and sizes, and take from the end what can't lie between. A
// plain style beside one with more to it counts as one of that kind that looks plain.
#include "model/blends/blend_styles.h"

#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "styles/gradients/gradient_fill.h"

#include <algorithm>

namespace
{

// Between this pen and one of 1176 across, step 1 of 4 from the thin end gets (3 * 176 + 1176) / 4
// = 426.
constexpr SIZE kHairlinePen{176, 176}; // what a thin line counts as beside a wide one
constexpr int32_t kWholePercent = 100;

// ---- fills ----

bool HasTwoColors(const CFillStyle& fill)
{
    return fill.kind == FILL_HATCH || fill.kind == FILL_GRADIENT;
}

// Cloning keeps the kind and pattern of the fill, so the result can go to BlendSameKind together
// with the fill it was made from.
std::unique_ptr<CFillStyle> InOneColor(const CFillStyle& fill, const COLORVALUE& color)
{
    std::unique_ptr<CFillStyle> copy = fill.Clone();
    copy->SetColor1(color);
    copy->SetColor2(color);
    return copy;
}

GRADIENTDEF BlendGradient(const GRADIENTDEF& a, const GRADIENTDEF& b, BLENDSTEP step)
{
    // The cap comes before the narrowing to a byte. A blend lies between its two values, so it
    // matters only where these are above 100 themselves: 120 and 120 give 100.
    const auto percent = [step](uint8_t from, uint8_t to) {
        return uint8_t(std::min(BlendInt(from, to, step), kWholePercent));
    };
    GRADIENTDEF blended{.type = b.type,
                        .options = b.options,
                        .angle = uint16_t(BlendAngle(ANGLE10(a.angle), ANGLE10(b.angle), step)),
                        .resolution = b.resolution,
                        .centreX = percent(a.centreX, b.centreX),
                        .centreY = percent(a.centreY, b.centreY),
                        .start = BlendColor(a.start, b.start, step),
                        .end = BlendColor(a.end, b.end, step)};
    // Stops are paired by their place in the list, not by position, and what the longer list has
    // beyond the shorter is left out: 2 stops against 5 give 2. If one side has none, start and
    // end alone make up the gradient.
    for (size_t i = 0; i < std::min(a.stops.size(), b.stops.size()); ++i) {
        blended.stops.push_back({BlendColor(a.stops[i].color, b.stops[i].color, step),
                                 BlendInt(a.stops[i].position, b.stops[i].position, step)});
    }
    return blended;
}

// Both fills must be of the same kind. Only b.kind is looked at, and the gradient case casts a to
// CGradientFill on the strength of it, so BlendKinds brings the two to one kind first.
std::unique_ptr<CFillStyle> BlendSameKind(const CFillStyle& a, const CFillStyle& b, BLENDSTEP step)
{
    switch (b.kind) {
    case FILL_SOLID:
        return std::make_unique<CSolidFill>(BlendColor(a.GetColor1(), b.GetColor1(), step));
    case FILL_GRADIENT:
        return std::make_unique<CGradientFill>(
            BlendGradient(static_cast<const CGradientFill&>(a).definition,
                          static_cast<const CGradientFill&>(b).definition, step));
    case FILL_HATCH: {
        // The clone brings along whatever else makes up the end's hatch, and only the two colours
        // are replaced.
        std::unique_ptr<CFillStyle> blended = b.Clone();
        blended->SetColor1(BlendColor(a.GetColor1(), b.GetColor1(), step));
        blended->SetColor2(BlendColor(a.GetColor2(), b.GetColor2(), step));
        return blended;
    }
    default:
        return b.Clone();
    }
}

std::unique_ptr<CFillStyle> BlendKinds(const CFillStyle& start, const CFillStyle& end,
                                       BLENDSTEP step)
{
    if (start.kind == end.kind) return BlendSameKind(start, end, step);
    // From a solid fill to a hatch, both colours of the hatch set out from the solid colour and
    // part on the way to their own. The case below is the reverse, where they run together into
    // one.
    if (start.kind == FILL_SOLID && HasTwoColors(end)) {
        return BlendSameKind(*InOneColor(end, start.GetColor1()), end, step);
    }
    if (end.kind == FILL_SOLID && HasTwoColors(start)) {
        return BlendSameKind(start, *InOneColor(start, end.GetColor1()), step);
    }
    // Kinds without a common form, such as a hatch and a gradient, aren't mixed: each step gets
    // the end's fill, whatever its index.
    return end.Clone();
}

// ---- lines ----

std::unique_ptr<CLineStyle> BlendStroked(const CStrokedLine& a, const CStrokedLine& b,
                                         BLENDSTEP step)
{
    constexpr uint8_t kUnderFill = 0x80;
    auto blended = std::make_unique<CStrokedLine>();
    blended->dashPattern = b.dashPattern;
    // The kUnderFill bit is cleared even where both lines have it. The other options are the
    // end's.
    blended->options = b.options & ~kUnderFill;
    blended->penAngle = BlendAngle(a.penAngle, b.penAngle, step);
    blended->penSize = {BlendInt(a.penSize.cx, b.penSize.cx, step),
                        BlendInt(a.penSize.cy, b.penSize.cy, step)};
    // A line without a fill of its own counts as black. Passing null on instead would make
    // BlendFill return the empty fill for the whole line.
    blended->fill =
        BlendFill(a.fill ? a.fill.get() : GreBlackFill, b.fill ? b.fill.get() : GreBlackFill, step);
    return blended;
}

// A thin line as a wide one that differs from its neighbour in nothing but the pen.
CStrokedLine AsThinAs(const CStrokedLine& neighbour)
{
    // Starting from a copy makes fill, dashes and options equal on both sides, so BlendStroked
    // changes only the pen. The thin line's own colour has no part in it.
    CStrokedLine line(neighbour);
    line.penSize = kHairlinePen;
    line.penAngle = 0;
    return line;
}

} // namespace

// The steps are filled all over, as one of the ends is, where their outlines overlap themselves.
std::unique_ptr<CFillStyle> BlendFill(const CFillStyle* start, const CFillStyle* end,
                                      BLENDSTEP step)
{
    if (!start || !end) return GreNoFill->Clone();
    std::unique_ptr<CFillStyle> blended = BlendKinds(*start, *end, step);
    const bool isWinding = start->rule == FILLRULE_WINDING || end->rule == FILLRULE_WINDING;
    // Set last, because a clone from BlendKinds comes with the rule of the fill it was made from.
    blended->rule = isWinding ? FILLRULE_WINDING : FILLRULE_ALTERNATE;
    return blended;
}

std::unique_ptr<CLineStyle> BlendLine(const CLineStyle* start, const CLineStyle* end,
                                      BLENDSTEP step)
{
    if (!start || !end) return GreNoLine->Clone();
    // Besides saving work, this keeps the options of two equal wide lines whole, which
    // BlendStroked would strip of kUnderFill.
    if (start->IsEqual(*end)) return end->Clone();
    const bool isStartWide = start->kind == LINE_STROKED, isEndWide = end->kind == LINE_STROKED;
    if (start->kind == LINE_SOLID && end->kind == LINE_SOLID) {
        return std::make_unique<CSolidLine>(static_cast<const CSolidLine*>(end)->dashPattern,
                                            BlendColor(start->GetColor1(), end->GetColor1(), step));
    }
    if (isStartWide && isEndWide) {
        return BlendStroked(static_cast<const CStrokedLine&>(*start),
                            static_cast<const CStrokedLine&>(*end), step);
    }
    if (isStartWide && end->kind == LINE_SOLID) {
        const auto& wide = static_cast<const CStrokedLine&>(*start);
        // The order of the arguments carries the direction: step.index counts from the first. Here
        // the pen shrinks towards the hairline, and in the case below it grows from it.
        return BlendStroked(wide, AsThinAs(wide), step);
    }
    if (start->kind == LINE_SOLID && isEndWide) {
        const auto& wide = static_cast<const CStrokedLine&>(*end);
        return BlendStroked(AsThinAs(wide), wide, step);
    }
    // What is left has a kind other than solid or stroked on at least one side, and takes the
    // end's line on every step.
    return end->Clone();
}

std::unique_ptr<CLineEndStyle> BlendLineEnd(const CLineEndStyle* start, const CLineEndStyle* end)
{
    if (start && !end) return start->Clone();
    // Line ends have no values in between: two different ones give none at all. A missing start is
    // caught before IsEqual is called on it.
    return start && start->IsEqual(*end) ? end->Clone() : GreNoLineEnd->Clone();
}
