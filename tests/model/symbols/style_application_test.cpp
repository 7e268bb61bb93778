// What is current on a context while an object draws, what it hands on to the things inside, and
// that everything is back afterwards.
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/none_styles.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "model/symbols/styled_object.h"
#include "styles/gradients/gradient_fill.h"

#include <gtest/gtest.h>

#include <optional>

namespace
{

// Applies an object's styles to a context, looks at what is then current, and checks that the old
// styles return. Context starts with a red line, a red fill and a font height of 7, so that
// whatever comes from around can be told from the object's own. SymApplyStyles notes what it
// replaces in a state and a restore set, which have to go to SymRestoreStyles together;
// AppliedStyles does the same for the length of a scope. The later tests ask by draw flags for
// simpler styles or for the colours from around, also through several nested objects.
bool IsColor(const COLORVALUE& a, const COLORVALUE& b)
{
    return ColorIsEqual(a, b);
}

struct Context : CRenderContext {
    Context() : CRenderContext(RC_DC)
    {
        // Owned styles let a test see that ownership, too, is back after restoring.
        line.Own(std::make_unique<CSolidLine>(0, GreRed));
        fill.Own(std::make_unique<CSolidFill>(GreRed));
        requestedFont.height = 7;
    }
};

TEST(StyleApplication, RequestsOverridesAndPassedOnStyles)
{
    enum Fill { Own, ContextsOwn };
    // DRAW_NO_FILL alone leaves the context's fill in place, and the bit in the restore set marks
    // it as untouched. With 0x00300000 the object overrides the request: the flag disappears and
    // its own fill applies. With 0x30000000 its fill applies too, but DRAW_NO_FILL is added for
    // the things inside, so that they keep it. In the last row only the font is overridden, so
    // DRAW_NO_FONT goes and DRAW_NO_LINE stays.
    const struct {
        // The first two are what goes in, the others what has to come out.
        uint32_t drawFlags, maskWord;
        uint32_t drawMask, restoreSet;
        Fill fill;
    } cases[] = {
        {0, 0, 0, 0, Own},
        {DRAW_NO_FILL, 0, DRAW_NO_FILL, DRAW_NO_FILL, ContextsOwn},
        {DRAW_NO_FILL, 0x00300000, 0, 0, Own},
        {0, 0x30000000, DRAW_NO_FILL, 0, Own},
        {DRAW_NO_FILL | DRAW_HIDDEN | DRAW_TEXT_OUTLINE, STYLEMASK_FILL,
         DRAW_NO_FILL | DRAW_HIDDEN | DRAW_TEXT_OUTLINE, 0, Own},
        {DRAW_NO_LINE | DRAW_NO_FONT, STYLEMASK_FONT & STYLEMASK_OVERRIDES, DRAW_NO_LINE,
         DRAW_NO_LINE, Own},
    };
    for (const auto& test : cases) {
        Context context;
        CSolidLine line;
        CSolidFill fill(GreBlue);
        FONTREC font;
        STYLESTATE state;
        uint32_t restoreSet = 0;
        const CFillStyle* const before = context.fill.Get();
        EXPECT_EQ(SymApplyStyles(context, test.drawFlags, test.maskWord, restoreSet, state, &line,
                                 nullptr, &fill, nullptr, &font),
                  test.drawMask);
        EXPECT_EQ(restoreSet, test.restoreSet);
        // The context points to the very fill it was given, not to a copy, so that fill has to
        // live until the styles are restored.
        EXPECT_EQ(context.fill.Get(), test.fill == Own ? &fill : before);
        SymRestoreStyles(context, restoreSet, state);
        EXPECT_EQ(context.fill.Get(), before);
        // The same pointer isn't enough: a handle that no longer owned its fill would not free it.
        EXPECT_TRUE(context.fill.IsOwned());
        EXPECT_TRUE(IsColor(context.line->GetColor1(), GreRed));
        EXPECT_EQ(context.requestedFont.height, 7);
    }
}

TEST(StyleApplication, MissingStyles)
{
    const CStyledObject bare;
    Context context;
    const CLineStyle* const line = context.line.Get();
    const CFillStyle* const fill = context.fill.Get();
    {
        const AppliedStyles styles(bare, context, 0);
        // A missing line is replaced by a black hairline, but a missing fill leaves the one from
        // around.
        EXPECT_EQ(context.line.Get(), GreBlackHairline);
        EXPECT_EQ(context.lineEnd.Get(), GreNoLineEnd);
        EXPECT_EQ(context.fill.Get(), fill);
        EXPECT_EQ(styles.GetDrawMask(), 0u);
    }
    {
        // When the colour from around is asked for, a missing line leaves that line as it is.
        const AppliedStyles styles(bare, context, DRAW_LINE_CONTEXT_COLOR);
        EXPECT_EQ(context.line.Get(), line);
    }
    // Both scopes have ended, and each has to put back what it found.
    EXPECT_EQ(context.line.Get(), line);
}

// They have no colour for the things inside, but hand on the one from around.
TEST(StyleApplication, InvisibleStyles)
{
    CStrokedLine unpainted;
    // A stroked line that is painted with no fill has to count as invisible, just like GreNoLine.
    unpainted.SetFill(*GreNoFill);
    for (CLineStyle* const line : {GreNoLine, static_cast<CLineStyle*>(&unpainted)}) {
        for (const uint32_t asked : {0u, DRAW_LINE_CONTEXT_COLOR | DRAW_FILL_CONTEXT_COLOR}) {
            Context context;
            STYLESTATE state;
            uint32_t restoreSet = 0;
            EXPECT_EQ(SymApplyStyles(context, asked, STYLEMASK_PASSES_LINE_COLOR, restoreSet, state,
                                     line, nullptr, GreNoFill, nullptr, nullptr),
                      asked);
            // Unless something is asked for, an invisible style reports white. Otherwise it
            // reports the red that Context started with.
            EXPECT_TRUE(IsColor(context.line->GetColor1(), asked ? GreRed : GreWhite));
            EXPECT_TRUE(IsColor(context.fill->GetColor1(), asked ? GreRed : GreWhite));
            // The colour is only carried along. The fill must still paint nothing.
            EXPECT_TRUE(context.fill->IsNone());
            SymRestoreStyles(context, restoreSet, state);
        }
    }
}

// Also through a group that is invisible itself. Where none around has a colour, the old ones stay
// in the middle.
TEST(StyleApplication, GradientsTakeAllColoursHandedOn)
{
    // Line and fill get the same paint, so one expectation serves for both. Clones are stored
    // because `line` ends with this call.
    const auto paintAll = [](const CFillStyle& fill) {
        CStrokedLine line;
        line.SetFill(fill);
        STYLESET styles;
        styles.line = line.Clone();
        styles.fill = fill.Clone();
        return styles;
    };
    // The black stop of `own` is the mark to look for: it has to vanish when a colour comes from
    // around, and to stay when none does.
    const CGradientFill own({.stops = {{GreBlack, 50}}});
    const CGradientFill rainbow({.start = GreRed, .end = GreBlue, .stops = {{GreGreen, 30}}});
    const STYLESET inside = paintAll(own), invisible = paintAll(*GreNoFill);
    // A gradient is taken over whole, with its green stop at 30. A solid white gives two white
    // ends and no stops. No fill at all gives white ends too, but there the black stop at 50
    // remains.
    const std::pair<const CFillStyle&, const GRADIENTDEF> cases[] = {
        {rainbow, rainbow.definition},
        {*GreWhiteFill, {.start = GreWhite, .end = GreWhite}},
        {*GreNoFill, {.start = GreWhite, .end = GreWhite, .stops = own.definition.stops}}};
    for (const auto& [around, expected] : cases) {
        for (const bool isThroughAnother : {false, true}) {
            SCOPED_TRACE(testing::Message() << around.kind << ' ' << isThroughAnother);
            constexpr uint32_t kAsked = DRAW_LINE_CONTEXT_COLOR | DRAW_FILL_CONTEXT_COLOR;
            Context context;
            const STYLESET outside = paintAll(around);
            const AppliedStyles outer(outside, nullptr, context, 0);
            // Declared before `inner` even when it stays empty, so that the scopes end from the
            // inside out and each one restores the state it met.
            std::optional<AppliedStyles> between;
            if (isThroughAnother) between.emplace(invisible, nullptr, context, kAsked);
            const AppliedStyles inner(inside, nullptr, context, kAsked);
            for (const CStyle* const style :
                 {context.line->GetColorSource(), context.fill->GetColorSource()}) {
                // The result has to remain a gradient even where a solid fill or none lies around.
                const auto* const shown = dynamic_cast<const CGradientFill*>(style);
                ASSERT_TRUE(shown);
                EXPECT_TRUE(GradientDefIsEqual(shown->definition, expected));
            }
        }
    }
}

TEST(StyleApplication, SimplerAndRecolouredStyles)
{
    CGradientFill gradient({.start = GreBlue, .end = GreGreen, .stops = {{GreBlack, 50}}});
    CStrokedLine wide;
    wide.SetFill(gradient);
    wide.penSize = {100, 100};
    // Requests for the fill leave the line alone, and the other way round. DRAW_LINE_SIMPLE makes
    // the line solid but keeps its blue. DRAW_SOLID_GRADIENT turns both the fill and the line's
    // own fill solid, while DRAW_SOLID_HATCH leaves gradients as they are. In the last row the
    // solid fill stays blue although the context's colour is asked for as well.
    const struct {
        uint32_t drawFlags;
        uint32_t fillKind, lineKind, lineFillKind;
        COLORVALUE fillColor, lineColor;
    } cases[] = {
        {0, FILL_GRADIENT, LINE_STROKED, FILL_GRADIENT, GreBlue, GreBlue},
        {DRAW_FILL_SIMPLE, FILL_SOLID, LINE_STROKED, FILL_GRADIENT, GreBlue, GreBlue},
        {DRAW_FILL_CONTEXT_COLOR, FILL_GRADIENT, LINE_STROKED, FILL_GRADIENT, GreRed, GreBlue},
        {DRAW_LINE_SIMPLE, FILL_GRADIENT, LINE_SOLID, 0, GreBlue, GreBlue},
        {DRAW_LINE_CONTEXT_COLOR, FILL_GRADIENT, LINE_STROKED, FILL_GRADIENT, GreBlue, GreRed},
        {DRAW_SOLID_GRADIENT, FILL_SOLID, LINE_STROKED, FILL_SOLID, GreBlue, GreBlue},
        {DRAW_SOLID_HATCH, FILL_GRADIENT, LINE_STROKED, FILL_GRADIENT, GreBlue, GreBlue},
        // The line's own fill stays as soon as something is asked of the fill.
        {DRAW_SOLID_GRADIENT | DRAW_FILL_CONTEXT_COLOR, FILL_SOLID, LINE_STROKED, FILL_GRADIENT,
         GreBlue, GreBlue},
    };
    // A new colour leaves no old one in the middle.
    const auto expectColor = [](const CFillStyle& fill, const COLORVALUE& color) {
        EXPECT_TRUE(IsColor(fill.GetColor1(), color));
        if (fill.kind != FILL_GRADIENT) return;
        const GRADIENTDEF& shown = static_cast<const CGradientFill&>(fill).definition;
        // This holds both ways: red comes from the context and must have cleared the black stop,
        // while a gradient that is still blue must have kept it.
        EXPECT_EQ(shown.stops.empty(), IsColor(color, GreRed));
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.drawFlags);
        Context context;
        STYLESTATE state;
        uint32_t restoreSet = 0;
        SymApplyStyles(context, test.drawFlags, 0, restoreSet, state, &wide, nullptr, &gradient,
                       nullptr, nullptr);
        EXPECT_EQ(context.fill->kind, test.fillKind);
        expectColor(*context.fill, test.fillColor);
        // The kind has to be right before the line's fill is looked into.
        ASSERT_EQ(context.line->kind, test.lineKind);
        EXPECT_TRUE(IsColor(context.line->GetColor1(), test.lineColor));
        // A solid line is not asked for a fill, so the 0 in its row is not compared with anything.
        if (test.lineKind == LINE_STROKED) {
            EXPECT_EQ(context.line->GetFill()->kind, test.lineFillKind);
            expectColor(*context.line->GetFill(), test.lineColor);
        }
        SymRestoreStyles(context, restoreSet, state);
        // Recolouring has to work on a copy, because the object's own gradient must come out of
        // the drawing unchanged.
        EXPECT_TRUE(IsColor(gradient.GetColor1(), GreBlue));
        EXPECT_TRUE(IsColor(context.fill->GetColor1(), GreRed));
    }
}

} // namespace
