// Sizes of texts and fonts, and the fonts that are chosen for them.
#include "engine/text/text_measure.h"
#include "engine/text/text_output.h"

#include "colour/engine_settings.h"
#include "engine/value_guard.h"
#include "platform/described_device.h"
#include "text_canvas.h"

#include <gtest/gtest.h>

namespace
{

const CGreStartCounter engine;

// Writes each line followed by '|', so that empty lines show too. GreNextTextLine gives the length
// of the line and, in next, the bytes to skip including its end. next has to be at least 1 and at
// most the size of the text, or the loop wouldn't finish or remove_prefix would go too far.
std::string LinesOf(std::string_view text, bool doubleByte = false)
{
    std::string lines;
    for (size_t length, next; !text.empty(); text.remove_prefix(next)) {
        GreNextTextLine(text, doubleByte, length, next);
        lines.append(text.substr(0, length)) += '|';
    }
    return lines;
}

SIZE Measure(CRenderContext& context, std::string_view text)
{
    return GreMeasureText(context, text);
}

} // namespace

TEST(TextLines, EndWhereWritersEndThem)
{
    EXPECT_EQ(LinesOf("A\r\nB"), "A|B|");
    // \r\r\n is one end, and an end at the close of the text starts no further line.
    EXPECT_EQ(LinesOf("A\r\r\nB\r\n"), "A|B|");
    EXPECT_EQ(LinesOf("A\nB\rC\r"), "A\nB\rC\r|");
    // Ends are taken from the left: \r\r, then \r\n, which makes two empty lines; the later \r\r
    // ends AB.
    EXPECT_EQ(LinesOf("\r\r\r\nAB\r\rCD"), "||AB|CD|");
    // The length is given since the literal holds a NUL, which ends the text: CD and E are
    // dropped.
    EXPECT_EQ(LinesOf({"AB\0CD\r\nE", 8}), "AB|");
    SetCodePage(932);
    // Under 932 the byte 0x83 takes the \r after it as its second half, so no \r\n is left to end
    // a line.
    EXPECT_EQ(LinesOf("\x83\r\nA", true), "\x83\r\nA|") << "a letter of two bytes";
    SetCodePage(1252);
}

TEST(TextMeasure, TakesTheLongestLine)
{
    TextCanvas canvas(1, 1);
    canvas.context.requestedFont.height = 400;
    const SIZE size = Measure(canvas.context, "gg\r\nAA\r\ng");
    // An A is 300 wide here, 3/4 of the height, so AA gives 600. The height is that of one line,
    // 400 * 5 / 4, although the text has three.
    EXPECT_EQ(size.cx, 600);
    EXPECT_EQ(size.cy, 500);
    EXPECT_EQ(Measure(canvas.context, "").cy, 0);
}

TEST(TextMeasure, GivesModelUnitsInEveryView)
{
    const AFFINEMATRIX views[] = {{1, 0, 0, 1, 5, 5},  {0.1, 0, 0, 0.1, 0, 0}, {0, -1, 1, 0, 0, 0},
                                  {-1, 0, 0, 1, 0, 0}, {1, 0, 0.3, 1, 0, 0},   {3, 0, 0, 3, 0, 0}};
    for (const AFFINEMATRIX& view : views) {
        SCOPED_TRACE(testing::Message() << view.a << ' ' << view.b << ' ' << view.c);
        TextCanvas canvas(1, 1);
        canvas.context.SetWorldMatrix(view);
        for (const int32_t height : {400, 4000}) {
            // The same size in model units has to come back under each view: 400 gives 600 by 500
            // and 4000 gives 6000 by 5000, be the letters 40 pixels high or 12000.
            canvas.context.requestedFont.height = height;
            const SIZE size = Measure(canvas.context, "AA");
            EXPECT_EQ(size.cx, height * 3 / 2);
            EXPECT_EQ(size.cy, height * 5 / 4);
            GRETEXTMETRIC metrics;
            EXPECT_TRUE(GreGetTextMetrics(canvas.context, metrics));
            EXPECT_EQ(metrics.ascent, height);
            EXPECT_EQ(metrics.descent, height / 4);
            EXPECT_EQ(metrics.averageWidth, height / 2);
            EXPECT_TRUE(metrics.flags & METRIC_TRUETYPE);
        }
    }
}

TEST(TextMeasure, TakesAnyHeight)
{
    TextCanvas canvas(1, 1);
    GRETEXTMETRIC metrics;
    canvas.context.requestedFont = MakeFont(kBoxFont, INT32_MAX);
    GreGetTextMetrics(canvas.context, metrics);
    // 5/4 of INT32_MAX doesn't fit in int32_t, so the height stops at the largest value.
    EXPECT_EQ(metrics.height, INT32_MAX);
    canvas.context.requestedFont = MakeFont("Arial", INT32_MAX);
    canvas.Draw({0, INT32_MAX}, "A\r\nA"); // the second line stays within the numbers
    canvas.context.requestedFont = MakeFont(kBoxFont, 1'000'000, 1);
    GreGetTextMetrics(canvas.context, metrics);
    EXPECT_EQ(metrics.averageWidth, 1000) << "the narrowest that can be measured";
    canvas.context.requestedFont.height = 0;
    EXPECT_EQ(Measure(canvas.context, "A").cx, 0);
    CRenderContext without(RC_DC);
    EXPECT_FALSE(GreGetTextMetrics(without, metrics));
    EXPECT_EQ(Measure(without, "A").cx, 0);
}

TEST(FontSelection, KeepsProportionsInPixels)
{
    TextCanvas canvas(1, 1);
    CRenderContext& context = canvas.context;
    context.SetWorldMatrix({2, 0, 0, 0.5, 0, 0});
    context.requestedFont.height = 40;
    EXPECT_EQ(GreSelectFont(context, false, 0), TEXT_BY_DEVICE);
    // The view doubles x and halves y: half of 40 is 20, times 2 gives 40 pixels across, and 40 *
    // 0.5 gives 20 down.
    EXPECT_EQ(context.realisedFont.width, 40); // 20 in model units
    EXPECT_EQ(context.realisedFont.height, 20);
    context.requestedFont.width = 10;
    GreSelectFont(context, false, 0);
    EXPECT_EQ(context.realisedFont.width, 20);

    // In device space the view is left out, so the height of 40 stays.
    context.outputFlags |= OUTPUT_DEVICE_SPACE;
    GreSelectFont(context, false, 0);
    EXPECT_EQ(context.realisedFont.height, 40);

    context.outputFlags = OUTPUT_ON;
    context.requestedFont.charSet = SHIFTJIS_CHARSET;
    context.requestedFont.flags = FONT_VERTICAL;
    GreSelectFont(context, false, 0);
    EXPECT_EQ(context.realisedFont.charSet, SHIFTJIS_CHARSET) << "though the face is the same";
    // The axes change places: the width of 10 follows y, 10 * 0.5, and the height of 40 follows x,
    // 40 * 2.
    EXPECT_EQ(context.realisedFont.width, 5) << "lines run down the page";
    EXPECT_EQ(context.realisedFont.height, 80);

    // 40 * 0.01 is 0.4 of a pixel, too little for a font.
    context.SetWorldMatrix({1, 0, 0, 0.01, 0, 0});
    context.requestedFont = MakeFont(kBoxFont, 40);
    EXPECT_EQ(GreSelectFont(context, false, 0), TEXT_NOTHING);
}

TEST(FontSelection, LeavesLettersTheirWidthAtEverySize)
{
    TextCanvas canvas(1, 1);
    CRenderContext& context = canvas.context;
    context.SetWorldMatrix({0.025, 0, 0, 0.025, 0, 0});
    for (int32_t height = 100; height < 1000; height += 20) {
        context.requestedFont.height = height;
        GreSelectFont(context, false, 0);
        // Half the em, which the font rounds to whole pixels.
        EXPECT_EQ(context.realisedFont.width, (context.realisedFont.height + 1) / 2) << height;
    }
}

TEST(FontSelection, TurnsWithTheView)
{
    TextCanvas canvas(1, 1);
    CRenderContext& context = canvas.context;
    context.SetWorldMatrix({0, -3, 3, 0, 0, 0}); // a quarter turn, three times as large
    context.requestedFont.escapement = 3000;
    GreSelectFont(context, false, 900);
    // 3000 and 900 tenths of a degree make 3900, from which a full turn of 3600 is taken off.
    EXPECT_EQ(context.realisedFont.escapement, 300);
    EXPECT_EQ(context.realisedFont.height, 12);
    EXPECT_EQ(context.realisedFont.width, 6);
}

TEST(FontSelection, FindsFacesAsThePlatformDoes)
{
    TextCanvas canvas(1, 1);
    for (const char* face : {"TEST boxes", "@Test Boxes"}) {
        canvas.context.requestedFont = MakeFont(face, 4);
        GreSelectFont(canvas.context, false, 0);
        // The realised face has the font's own spelling, without the @.
        EXPECT_STREQ(canvas.context.realisedFont.face, kBoxFont);
    }
}

TEST(FontSelection, PutsTheDefaultFaceForMissingOnes)
{
    TextCanvas canvas(1, 1);
    CRenderContext& context = canvas.context;
    context.requestedFont = MakeFont("No Such Face", 4);
    EXPECT_EQ(GreSelectFont(context, false, 0), TEXT_BY_DEVICE);
    EXPECT_STREQ(context.realisedFont.face, "Arial");
    char face[FONTREC::kFaceSize];
    EXPECT_GT(GreGetTextFace(context, sizeof face, face), 0);
    EXPECT_STREQ(face, "Arial");
    context.requestedFont = MakeFont("A Missing Russian One", 4);
    context.requestedFont.charSet = 204;
    GreSelectFont(context, false, 0);
    EXPECT_STREQ(context.realisedFont.face, "Arial");
    EXPECT_EQ(context.realisedFont.charSet, 204);
    FontSetDefaultFace(kSymbolFont);
    context.requestedFont = MakeFont("Nor This One", 4);
    GreSelectFont(context, false, 0);
    EXPECT_STREQ(context.realisedFont.face, kSymbolFont);
    // This default face brings its own charset, whereas Arial kept the requested 204.
    EXPECT_EQ(context.realisedFont.charSet, SYMBOL_CHARSET);
    FontSetDefaultFace("");

    // With this setting a face that can't be found isn't replaced: it keeps its name and gets the
    // class FONT_DEVICE.
    const ValueGuard everyFace(GreSettings.dontFilterDeviceFonts, true);
    context.requestedFont = MakeFont("Perhaps The Device's", 4);
    EXPECT_EQ(GreSelectFont(context, false, 0), TEXT_BY_DEVICE);
    EXPECT_STREQ(context.realisedFont.face, "Perhaps The Device's");
    EXPECT_EQ(context.fontClass, FONT_DEVICE);
}

TEST(FontSelection, DrawsOutlinesOnPlotters)
{
    DEVICEDESCRIPTION plotter = DescribeDevice(DT_PLOTTER, {10, 10}, 96, 24);
    const HDC dc = CreateDescribedDC(&plotter);
    {
        // The inner block destroys the context before its dc is deleted.
        CDCRenderContext context(dc);
        context.SetFontRecord(MakeFont(kBoxFont, 4));
        EXPECT_EQ(GreSelectFont(context, false, 0), TEXT_AS_OUTLINES);
        context.requestedFont = MakeFont("No Such Face", 4);
        EXPECT_EQ(GreSelectFont(context, false, 0), TEXT_AS_OUTLINES);
    }
    DeleteDC(dc);
}
