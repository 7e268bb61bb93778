// Texts in the engine: where they stand, what a host reads and writes, and how they flow from frame
// to frame.
#include "text_fixture.h"

#include "engine/styles/none_styles.h"
#include "engine/styles/stroked_line.h"
#include "engine/text/text_lines.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "model/paths/compound_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/shape_symbol.h"
#include "platform/canvas.h"
#include "styles/effects/transform_effect.h"
#include "text/editor/text_editor.h"
#include "text/format/whole_text_format.h"
#include "textengine/content/character_codes.h"
#include "textengine/region/band_region.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <sstream>
#include <utility>

namespace
{

using ComposedTexts = TextTest;

TEST_F(ComposedTexts, StandWhereTheirLabelStood)
{
    // Each alignment is tried with both anchor modes, and the trace value tells them apart:
    // alignment times ten plus the mode, so an alignment of 2 with mode 1 reads 21. The label's
    // box is measured before ConvertToRich, because the text object itself is converted and its
    // old box can't be had afterwards.
    for (const uint32_t alignment : {TEXTALIGN_LEFT, TEXTALIGN_CENTRE, TEXTALIGN_RIGHT}) {
        for (const int32_t anchorMode : {0, 1}) {
            SCOPED_TRACE(alignment * 10 + uint32_t(anchorMode));
            const TextRef text = MakeText("Anchor");
            text->anchorMode = anchorMode;
            text->SetAlignment(alignment);
            const RECT label = BoundsOf(*text);
            text->ConvertToRich();
            const RECT converted = BoundsOf(*text);
            EXPECT_NEAR(converted.left, label.left, 60);
            EXPECT_NEAR(converted.right, label.right, 60);
            EXPECT_NEAR(converted.top, label.top, 60);
            EXPECT_EQ(text->GetText(), "Anchor");

            text->SetVertical();
            const RECT vertical = BoundsOf(*text);
            // Running down, the text must be about as tall as the label was wide. The 1000 units
            // of slack allow for the different advance of letters along a vertical line.
            EXPECT_GT(vertical.bottom - vertical.top, label.right - label.left - 1000);
            text->SetVertical(false);
            // Turning back must restore the box exactly and not merely nearly, so a round trip
            // through vertical may leave nothing behind in the text.
            EXPECT_EQ(BoundsOf(*text), converted);

            // New lines go below, and keep to the same edge.
            EXPECT_TRUE(text->SetText("Anchor\rmore"));
            const RECT two = BoundsOf(*text);
            EXPECT_NEAR(two.left, label.left, 60);
            EXPECT_NEAR(two.right, label.right, 60);
            // The top line stays put, so the whole growth shows at the bottom: the second line
            // adds about 4600 units there.
            EXPECT_NEAR(two.bottom - label.bottom, 4600, 200);
        }
    }
}

// At 1 << 30, which is 1073741824, the sum of two coordinates is already 2147483648 and no longer
// fits into an int32_t. A middle computed as (top + bottom) / 2 in 32 bits would overflow, and
// TEXTFIT_MIDDLE is the mode that has use for a middle.
TEST_F(ComposedTexts, StandWhereTheirLabelStoodFarOut)
{
    constexpr int32_t kFar = 1 << 30;
    const TextRef text = MakeText("Anchor", {kFar, kFar});
    text->SetFitMode(TEXTFIT_MIDDLE);
    const RECT label = BoundsOf(*text);
    text->ConvertToRich();
    EXPECT_NEAR(BoundsOf(*text).top, label.top, 60);
}

// As columns of numbers do, whoever aligned them.
TEST_F(ComposedTexts, EndBelowEachOther)
{
    constexpr int32_t kRight = 35000;
    enum KIND { LABEL, FREE, FRAMED, TABBED };
    // Draws the number in one of four ways and returns the rightmost column of the picture that
    // has ink, or 0 if there is none. Each way is meant to end the number at kRight: a label and a
    // free text by right alignment at the anchor, the framed text at the frame's right edge, and
    // the tabbed one at a tab stop.
    const auto findEnd = [](KIND kind, const char* number, uint32_t resolution) {
        const TextRef text = MakeText(number, {kRight, 5000});
        text->SetLineStyle(GreNoLine);
        text->SetAlignment(kind == TABBED ? TEXTALIGN_LEFT : TEXTALIGN_RIGHT);
        if (kind == FREE) text->ConvertToRich();
        if (kind == FRAMED || kind == TABBED) text->SetFrame(*new CRectShape({0, 0, kRight, 9000}));
        if (kind == TABBED) {
            TEXTFORMAT plain(text->format);
            plain.paragraph.tabs = {{kRight, 1, ' '}};
            TEXTFORMAT bold(plain);
            // The first number is bold and starts at the left; the second follows a tab and has to
            // end at the stop. So the text before the tab varies in width and in font, and neither
            // may shift the end of what stands behind it.
            bold.styles.font->weight = 700;
            const std::string behind = std::string("\t") + number;
            const TEXTRUN runs[] = {{number, bold}, {behind, plain}};
            text->SetRuns(runs);
        }
        const Canvas canvas(200, 50);
        CDCRenderContext view(canvas.dc);
        view.SetResolution(resolution);
        CTextSymbol(text.Get()).Draw(view, 0);
        const std::string picture = canvas.Picture();
        size_t end = 0;
        for (size_t at = 0; at < picture.size(); ++at) {
            // A row of the picture takes one character more than the canvas is wide, for its line
            // break. With a width of 200, position 415 is therefore 415 % 201 = 13, the fourteenth
            // column of the third row.
            if (picture[at] == 'b') end = std::max(end, at % (size_t(canvas.width) + 1));
        }
        return end;
    };
    for (const KIND kind : {LABEL, FREE, FRAMED, TABBED}) {
        // Seventeen resolutions from 20000 to 39744. Letters fall on other fractions of a pixel at
        // each of them, so an end that is rounded along with the letters before it would differ
        // between short and long numbers at some of them.
        for (uint32_t resolution = 20000; resolution < 40000; resolution += 1234) {
            SCOPED_TRACE(testing::Message() << kind << ' ' << resolution);
            const size_t end = findEnd(kind, "8.00", resolution);
            // Without this check, pictures with no ink would all give 0 and pass the comparisons
            // below.
            EXPECT_GT(end, 50u);
            EXPECT_EQ(findEnd(kind, "12.50", resolution), end);
            EXPECT_EQ(findEnd(kind, "1,340.50", resolution), end);
        }
    }
}

// Each word ends in the same letter, so right-aligned lines must end in the same pixel column
// whatever stands before that letter. Words with other last letters would differ by the room at
// the letter's own right side and prove nothing.
TEST_F(ComposedTexts, WrapAtStraightEdges)
{
    const TextRef text = MakeText("");
    text->SetLineStyle(GreNoLine);
    text->SetAlignment(TEXTALIGN_RIGHT);
    text->SetFrame(*new CRectShape({0, 0, 12000, 60000})); // one word to a line
    TEXTFORMAT small(text->format);
    small.styles.font->height = 2900;
    const TEXTRUN runs[] = {{"letter corner folder number either timber", small}};
    text->SetRuns(runs);
    for (uint32_t resolution = 20000; resolution < 40000; resolution += 1234) {
        SCOPED_TRACE(resolution);
        const Canvas canvas(100, 200);
        CDCRenderContext view(canvas.dc);
        view.SetResolution(resolution);
        CTextSymbol(text.Get()).Draw(view, 0);
        std::istringstream rows(canvas.Picture());
        std::set<size_t> ends;
        // Collects the rightmost ink over the rows of one line of text. A row without ink closes
        // the line.
        size_t end = 0;
        for (std::string row; std::getline(rows, row);) {
            const size_t last = row.rfind('b');
            if (last != std::string::npos) {
                end = std::max(end, last);
            } else if (end != 0) {
                // Stores the line's end and starts over at 0 in one step, so that further empty
                // rows between the lines add nothing to the set. The last line counts only because
                // empty rows follow it within the canvas.
                ends.insert(std::exchange(end, 0));
            }
        }
        EXPECT_EQ(ends.size(), 1u) << canvas.Picture();
    }
}

// Letters of four heights and one small capital share a line. Their stems must end in the same
// pixel row at each scale, though each font's ascent is rounded differently.
TEST_F(ComposedTexts, StandOnOneBaseline)
{
    TextRef text = MakeText("", {2000, 1234});
    text->SetLineStyle(GreNoLine);
    std::vector<TEXTFORMAT> formats;
    for (const int32_t height : {4000, 2800, 3300, 5000})
        formats.emplace_back(text->format).styles.font->height = height;
    // The small capital is typed as a lower-case h further down, so that it shows as an H of
    // reduced size and can be measured by its stems like the others.
    formats.emplace_back(text->format).character.flags = CHAR_SMALL_CAPITALS;
    std::vector<TEXTRUN> runs;
    for (const TEXTFORMAT& format : formats)
        runs.push_back({format.character.flags & CHAR_SMALL_CAPITALS ? "h" : "H", format});
    text->SetRuns(runs);
    // The scale goes up in small steps, so that the baseline falls on many different fractions of
    // a pixel. The text's odd y of 1234 helps to keep it off whole pixels as well.
    for (double scale = 0.003; scale < 0.006; scale += 0.0001) {
        SCOPED_TRACE(scale);
        const Canvas canvas(200, 50);
        CDCRenderContext view(canvas.dc);
        view.SetDeviceMatrix({scale, 0, 0, scale, 0, 0});
        CTextSymbol(text.Get()).Draw(view, 0);
        std::set<int> ends; // of the stems
        for (int x = 0; x < canvas.width; ++x) {
            int end = 0;
            for (int y = 0; y < canvas.height; ++y) {
                if (GetPixel(canvas.dc, x, y) != RGB(255, 255, 255)) end = y;
            }
            // Tells stems from crossbars: a stem still has ink three rows above its lowest pixel,
            // whereas a thin bar has white there and would give a wrong end. Requiring more than 3
            // also skips columns without ink, whose end stayed 0, and keeps the row that is read
            // inside the canvas.
            if (end > 3 && GetPixel(canvas.dc, x, end - 3) != RGB(255, 255, 255)) ends.insert(end);
        }
        EXPECT_EQ(ends.size(), 1u);
    }
}

// As a whole, with what lies under the letters and behind them.
TEST_F(ComposedTexts, TurnAllTheirLinesTogether)
{
    const CSolidFill paper(GreLightGrey);
    for (const uint16_t angle : {300, 900, 1800}) {
        for (const bool hasGround : {false, true}) {
            SCOPED_TRACE(testing::Message() << angle << ' ' << hasGround);
            // Builds the same three lines with a given escapement, which Windows fonts count in
            // tenths of a degree, so 300 is 30 degrees. The lines differ in length and the last
            // one starts with blanks: were each turned about a point of its own, the box of the
            // whole would come out different.
            const auto make = [&](uint16_t escapement) {
                const TextRef text = MakeText("short", {20000, 20000});
                FONTREC font = *text->GetFontRecord();
                font.escapement = escapement;
                font.flags |= FONT_UNDERLINE;
                text->SetFontRecord(&font);
                text->SetLineStyle(GreNoLine);
                if (hasGround) text->SetBackgroundFill(&paper);
                text->SetText("short\rand a longer line\r  behind blanks");
                return MakeRef<CTextSymbol>(text.Get());
            };
            const CRefHandle<CTextSymbol> turned = make(angle), level = make(0);
            // Taken before the transform is set, since its top left corner is the point that the
            // level text is turned about. The result is what the turned font has to match.
            const RECT lines = level->GetBounds();
            XFORMENTRY turn;
            // Assigns only the matrix that XFORMENTRY inherits and leaves the rest of the entry as
            // it was constructed.
            static_cast<AFFINEMATRIX&>(turn) = GreGetTextTurn(angle, {lines.left, lines.top});
            level->SetTransform(turn);
            const RECT box = turned->GetBounds(), expected = level->GetBounds();
            constexpr int32_t kPixels = 600;
            EXPECT_NEAR(box.left, expected.left, kPixels);
            EXPECT_NEAR(box.top, expected.top, kPixels);
            EXPECT_NEAR(box.right, expected.right, kPixels);
            EXPECT_NEAR(box.bottom, expected.bottom, kPixels);
        }
    }
}

// Underlays, strike-out lines and outlines are drawn for a stretch of letters, so each of them is
// switched on here for lines that have no letters. A stretch of zero length must leave no mark, be
// it for an empty text or for three empty paragraphs.
TEST_F(ComposedTexts, ShowNothingOfEmptyLines)
{
    const CSolidFill paper(GreRed);
    const TextRef text = MakeText("", {5000, 5000});
    FONTREC font = *text->GetFontRecord();
    font.flags |= FONT_STRIKEOUT;
    text->SetFontRecord(&font);
    text->SetBackgroundFill(&paper);
    text->SetLineStyle(GreBlackHairline); // such letters are drawn as outlines
    for (const char* const words : {"", "\r\r"}) {
        text->SetText(words);
        const Canvas canvas(100, 100);
        CDCRenderContext context(canvas.dc);
        context.SetResolution(kUnitsPerInch);
        text->Layout(context, 0);
        // Dots are the blank pixels of a picture and line breaks end its rows; any other character
        // is ink.
        EXPECT_EQ(canvas.Picture().find_first_not_of(".\n"), std::string::npos) << words;
    }
}

TEST_F(ComposedTexts, ShowNothingOfTheMarksInThem)
{
    // Paints \"HH.HH\" with the dot replaced by a code. The code is written straight into the
    // cell, past the conversion that SetText does with control characters, and the duplicate is
    // what gets painted, so that the lines are made with the new code in place.
    const auto pictureWith = [](uint16_t code, int32_t alignment) {
        const TextRef text = MakeText("");
        text->SetLineStyle(GreNoLine);
        text->SetFrame(*new CRectShape({0, 0, 30000, 9000}));
        TEXTFORMAT format(text->format);
        format.paragraph.alignment = alignment;
        // The object codes refer to the paragraph's object. An empty group gives them one that has
        // nothing to paint, so whatever shows up comes from the code itself.
        format.paragraph.object = MakeRef<CGroupSymbol>();
        text->SetRuns({{{"HH.HH", format}}});
        text->frame->block->content->cells[2] = {code};
        const Canvas canvas(70, 20);
        CDCRenderContext context(canvas.dc);
        context.SetResolution(kUnitsPerInch);
        text->Duplicate()->Layout(context, 0);
        return canvas.Picture();
    };
    for (const int32_t alignment : {1, int{PARAALIGN_ALL_JUSTIFIED}}) { // which spreads the letters
        // The fixed space serves as the measure: it paints nothing, and the other codes must give
        // the same picture, letter positions included.
        const std::string picture = pictureWith(TE_CH_FIXEDSPACE, alignment);
        for (const uint16_t code :
             {+TE_CH_INDENTHERE, +TXT_CH_OBJECT, +TXT_CH_OBJECT_BESIDE, +TE_CH_MARKER})
            EXPECT_EQ(pictureWith(code, alignment), picture) << code;
    }
}

// Hosts paint again what lies in the box, and fit pages to it: it holds the frame and what is
// painted of the lines, and no more.
TEST_F(ComposedTexts, AreAsLargeAsTheirFrameAndWhatLeavesIt)
{
    using Change = void (*)(TEXTFORMAT& format);
    // Each case changes one thing that makes ink leave the frame, or seem to. The first letter
    // gets the changed format, and the rest get the same with secondHeight as font height, so that
    // a line may mix sizes.
    const struct {
        const char* what;
        std::string_view words;
        Change change;
        int32_t secondHeight = 4000;
    } cases[] = {
        {"tails", "xxx gyp xxx jug xxx", [](TEXTFORMAT&) {}},
        {"no tails", "xxx xxx xxx xxx xxx", [](TEXTFORMAT&) {}},
        {"large letters", "iX", [](TEXTFORMAT&) {}, 8000},
        {"blanks", "xxxxxxxx                     \rxxx                  ",
         [](TEXTFORMAT& format) { format.paragraph.rightIndent = -1000; }},
        {"right", "xxx xxx xxx xxx xxx",
         [](TEXTFORMAT& format) { format.paragraph.rightIndent = -4000; }},
        {"first line", "xxx xxx xxx xxx xxx",
         [](TEXTFORMAT& format) {
             format.paragraph.firstLinesIndent = -4000;
             format.paragraph.firstLines = 1;
         }},
        {"filled line", "www",
         [](TEXTFORMAT& format) {
             // A negative indent lengthens the line: in a frame of 12000 units it has 16000 to
             // fill, and its letters are spread beyond the frame's edge.
             format.paragraph.rightIndent = -4000;
             format.paragraph.alignment = 6;
         }},
        {"underline", "xxx xxx xxx xxx xxx",
         [](TEXTFORMAT& format) { format.styles.font->flags |= FONT_UNDERLINE; }},
        {"struck out", "xxx xxx xxx xxx xxx",
         [](TEXTFORMAT& format) { format.styles.font->flags |= FONT_STRIKEOUT; }},
        {"background", "xxx xxx xxx xxx xxx",
         [](TEXTFORMAT& format) { format.background.fill = CSolidFill(GreRed).Clone(); }},
        {"wide lines", "xxx xxx xxx xxx xxx",
         [](TEXTFORMAT& format) {
             // Replaces the CNoLine that the loop sets before it calls the change. The broad pen
             // adds ink outside the letters' outlines, which the box must include.
             auto line = std::make_unique<CStrokedLine>();
             line->penSize = {1500, 1500};
             format.styles.line = std::move(line);
         }},
        {"nothing to see", "ggg ggg ggg ggg ggg",
         [](TEXTFORMAT& format) { format.styles.fill = std::make_unique<CNoFill>(); }},
    };
    constexpr int kSize = 200;
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    for (const auto& [what, words, change, secondHeight] : cases) {
        for (int i = 0; i < 16; ++i) {
            // The counter packs three choices: bit 0 for the direction, bit 1 for the turn, and
            // the rest for four depths. For instance, 7 is vertical and turned, with 7 / 4 = 1 and
            // so a depth of 9600. The depths run from 8700 to 11400, so the last line fits, or
            // sticks out, by varying amounts.
            const bool isVertical = i & 1, isTurned = i & 2;
            const int32_t depth = 8700 + i / 4 * 900; // of the lines
            SCOPED_TRACE(testing::Message() << what << ' ' << isVertical << isTurned << depth);
            const TextRef text = MakeText("");
            if (isVertical) text->SetVertical();
            RECT frame{20000, 20000, 20000 + (isVertical ? depth : 12000),
                       20000 + (isVertical ? 12000 : depth)};
            text->SetFrame(*new CRectShape(frame));
            TEXTFORMAT format(text->format);
            // Must come before the change, or the case that sets a wide line would lose it again.
            format.styles.line = std::make_unique<CNoLine>();
            change(format);
            TEXTFORMAT second(format);
            second.styles.font->height = secondHeight;
            const TEXTRUN runs[] = {{words.substr(0, 1), format}, {words.substr(1), second}};
            text->SetRuns(runs);
            const CRefHandle<CTextSymbol> symbol = MakeRef<CTextSymbol>(text.Get());
            if (isTurned) symbol->Rotate({25000, 25000}, 900);

            CMemoryRenderContext context(screen, kSize, kSize);
            context.SetResolution(kUnitsPerInch);
            context.FillRect({0, 0, 60000, 60000}, GreWhiteFill);
            symbol->Draw(context, 0);
            // The frame is in the text's own coordinates. It has to go through the symbol's
            // transform before it is mapped to pixels, whereas GetBounds further down gives the
            // box with the transform already in it.
            if (isTurned) XformTransformRect(symbol->GetTransform(), frame);
            CoordMapModelToDeviceRect(context, frame);
            // The expected box starts as the frame and is widened by each pixel that isn't white.
            // This checks both directions: ink outside the box makes it too small, and room
            // claimed for unpainted blanks or for letters without a fill makes it too large.
            RECT expected = frame, box = symbol->GetBounds();
            CoordMapModelToDeviceRect(context, box);
            for (int32_t y = 0; y < kSize; ++y) {
                for (int32_t x = 0; x < kSize; ++x) {
                    if (GetPixel(context.GetDC(), x, y) != RGB(255, 255, 255))
                        GeoUnionRect(expected, {x, y, x + 1, y + 1}, expected);
                }
            }
            // Two pixels of slack cover the rounding of both rectangles to the device and the soft
            // or rounded edges of the ink.
            EXPECT_NEAR(box.left, expected.left, 2);
            EXPECT_NEAR(box.top, expected.top, 2);
            EXPECT_NEAR(box.right, expected.right, 2);
            EXPECT_NEAR(box.bottom, expected.bottom, 2);
        }
    }
}

// It fills the frame, not its box.
TEST_F(ComposedTexts, AreNoLargerWithABackground)
{
    // The turn is what tells the two apart. An ellipse with half axes of 20000 and 10000, turned
    // by 45 degrees, is about 31600 wide, while its upright box turned by the same angle would be
    // about 42400 wide. A background measured by that box would enlarge the bounds.
    const TextRef text = MakeText("");
    text->SetFrame(*new CEllipseShape({0, 0, 40000, 20000}));
    const CRefHandle<CTextSymbol> symbol = MakeRef<CTextSymbol>(text.Get());
    symbol->Rotate({0, 0}, 450);
    const RECT box = symbol->GetBounds();
    const CSolidFill red(GreRed);
    text->SetBackgroundFill(&red);
    // The fill was set on the text and not through the symbol, so the symbol has to be told before
    // its bounds are asked for again.
    symbol->Changed();
    EXPECT_EQ(symbol->GetBounds(), box);
}

// The background reaches farther than the letters beside the shorter line. An envelope that pulls
// out just that corner moves background and no letters, so a box worked out from the letters alone
// would be too small.
TEST_F(ComposedTexts, AreAsLargeAsTheirBackgroundInEnvelopes)
{
    constexpr int kSize = 100;
    const CSolidFill paper(GreRed);
    const TextRef text = MakeText("a longer line\rword", {2000, 8000});
    text->SetLineStyle(GreNoLine);
    text->SetBackgroundFill(&paper);
    const CRefHandle<CGroupSymbol> group(new CGroupSymbol);
    group->children.AddTail(new CTextSymbol(text.Get()));
    MESHWARP mesh;
    // The mesh is laid over the group's untransformed bounds, so these are read before the
    // envelope is set. A single cell has four corner points, and moving one of them right and down
    // shifts the right and bottom edges, which are the two compared at the end.
    MeshInit(mesh, group->GetBounds(), 1, 1, false);
    mesh.grid[3].x += 3000; // beside the shorter line
    mesh.grid[3].y += 5000;
    XFORMENTRY envelope;
    MeshListAppend(envelope.meshes, mesh);
    group->SetTransform(envelope);

    const Canvas canvas(kSize, kSize);
    CDCRenderContext context(canvas.dc);
    context.SetResolution(kUnitsPerInch);
    group->Draw(context, 0);
    RECT box = group->GetBounds(), painted = kEmptyRect;
    CoordMapModelToDeviceRect(context, box);
    for (int i = 0; i < kSize * kSize; ++i) {
        const POINT pixel{i % kSize, i / kSize};
        if (GetPixel(canvas.dc, pixel.x, pixel.y) != RGB(255, 255, 255))
            GeoBoundsAddPoints(painted, {&pixel, 1});
    }
    EXPECT_NEAR(box.right, painted.right, 2);
    EXPECT_NEAR(box.bottom, painted.bottom, 2);
}

// Within a compound shape the text gives outlines instead of being painted. The background has to
// come first, as one shape around the whole, with the letters after it, both for free lines and
// for lines along a path.
TEST_F(ComposedTexts, AreHolesInTheirBackgroundWithinPaths)
{
    const CSolidFill paper(GreRed);
    for (const bool isOnPath : {false, true}) {
        const TextRef text = MakeText("HH\rHH", {10000, 10000});
        text->SetBackgroundFill(&paper);
        if (isOnPath) text->SetPath(*new CLineShape({10000, 20000}, {40000, 20000}), {});
        const RECT box = BoundsOf(*text);
        CCompoundShape path;
        path.members.AddTail(new CTextSymbol(text.Get()));
        SHAPELIST outline;
        ASSERT_TRUE(path.AppendToShapeList(outline, false, 1));
        // One shape for the background and one for each of the four letters, as an H has a single
        // contour: 1 + 4 = 5. The check stops the test on failure, since the next line reads the
        // first shape.
        ASSERT_EQ(outline.shapes.size(), 5u);
        EXPECT_EQ(GeoPointsBounds(outline.shapes[0].points), box);
    }
}

// Neither blanks nor the room between the letters of a line that is filled stand out.
TEST_F(ComposedTexts, AreStruckOutAndHaveABackgroundAsLongAsTheirLines)
{
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, 100, 100);
    context.SetResolution(kUnitsPerInch);
    const TextRef text = MakeText("");
    constexpr RECT kFrame{0, 0, 10000, 25000};
    text->SetFrame(*new CRectShape(kFrame));
    TEXTFORMAT format(text->format);
    format.styles.line = std::make_unique<CNoLine>();
    // Copied before the background and the alignment are set, so the struck-out case has neither
    // of them and tests the line through the words alone.
    TEXTFORMAT struckOut(format);
    struckOut.styles.font->flags |= FONT_STRIKEOUT;
    format.background.fill = std::make_unique<CSolidFill>(GreRed);
    format.paragraph.alignment = 3;
    const std::pair<const char*, const TEXTFORMAT&> cases[] = {{"word            word", format},
                                                               {"wwwwwwwwwwww", format},
                                                               {"word            word", struckOut}};
    for (const auto& [words, look] : cases) {
        const TEXTRUN runs[] = {{words, look}};
        text->SetRuns(runs);
        // The three cases share one bitmap. Without fresh white, ink from one of them would be
        // charged to the next.
        context.FillRect({0, 0, 50000, 50000}, GreWhiteFill);
        text->Layout(context, 0);
        RECT pixels = kFrame;
        CoordMapModelToDeviceRect(context, pixels);
        for (int i = 0; i < 100 * 100; ++i) {
            const bool isWhite = GetPixel(context.GetDC(), i % 100, i / 100) == RGB(255, 255, 255);
            // Only the right side matters here: ink may go as far as the frame's right edge, in
            // pixels, and no farther. Blanks that hang over at a line's end, or spacing added
            // behind its last letter, would show as ink beyond it. The assertion leaves at the
            // first bad pixel instead of reporting thousands.
            ASSERT_TRUE(isWhite || i % 100 <= pixels.right) << words << ' ' << i;
        }
    }
}

// Background and underline occupy the same pixels, so their order decides what is seen. The
// underline has to win both in plain drawing and with the software clip on, where what is in front
// gets painted first.
TEST_F(ComposedTexts, ShowTheirUnderlineOnTheirBackground)
{
    constexpr int kSize = 100;
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    const TextRef text = MakeText("", {4000, 4000});
    TEXTFORMAT format(text->format);
    format.styles.font->flags |= FONT_UNDERLINE;
    format.styles.line = std::make_unique<CNoLine>();
    format.background.fill = std::make_unique<CSolidFill>(GreRed);
    const TEXTRUN runs[] = {{"noon", format}};
    text->SetRuns(runs);
    for (const bool isFrontFirst : {false, true}) {
        CMemoryRenderContext context(screen, kSize, kSize);
        context.SetResolution(kUnitsPerInch);
        context.FillRect({0, 0, 50000, 50000}, GreWhiteFill);
        if (isFrontFirst) context.BeginSoftwareClip();
        text->Layout(context, 0);
        int longest = 0; // row of ink without a gap
        // Measures the longest stretch of pure blue, the color of the letters and their underline.
        // Any other color sets the length back to 0. The letters alone give short stretches, as
        // their stems have gaps between them, so more than 25 pixels in a row can only be the
        // underline.
        for (int i = 0, length = 0; i < kSize * kSize; ++i) {
            const COLORREF color = GetPixel(context.GetDC(), i % kSize, i / kSize);
            length = color == RGB(0, 0, 255) ? length + 1 : 0;
            longest = std::max(longest, length);
        }
        EXPECT_GT(longest, 25) << isFrontFirst;
    }
}

// Lines that stand close have letters on their neighbour's ground, and shadows may fall anywhere.
TEST_F(ComposedTexts, ShowAllOfTheirLettersOnGroundsAndShadows)
{
    constexpr int kSize = 100;
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    enum KIND { GROUND, SHADOW, SHADOW_OF_LABEL };
    for (const KIND kind : {GROUND, SHADOW, SHADOW_OF_LABEL}) {
        // Counts the blue pixels of a text that has the given fill behind it, as background or as
        // shadow. Comparing a red fill with none shows whether anything behind covers a letter:
        // each covered pixel would be missing from the count. No white ground is needed, as only
        // blue is counted.
        const auto countInk = [&](const CFillStyle& behind, bool isFrontFirst) {
            const TextRef text = MakeText("", {4000, 4000});
            text->SetLineStyle(GreNoLine);
            CTransformEffect shadow;
            shadow.matrix.tx = -1500;
            shadow.fill = behind.Clone();
            if (kind != GROUND) text->SetEffectStyle(&shadow);
            if (kind == GROUND) text->format.background.fill = behind.Clone();
            // Copied after the background has been put into the text's format, or the run would be
            // drawn without it.
            TEXTFORMAT format(text->format);
            // The line height is well below the letters' height, so the second line's ground
            // reaches into the first line's tails, and its letters stand on the first line's
            // ground.
            format.paragraph.lineHeight = 2500;
            format.character.flags = CHAR_SMALL_CAPITALS;
            if (kind == SHADOW_OF_LABEL) {
                // A text of one line without a break stays a label, which has its own way of
                // drawing a shadow to be checked.
                text->SetText("gypsy");
            } else {
                text->SetRuns({{{"Qquay\rQquay", format}}});
            }
            CMemoryRenderContext context(screen, kSize, kSize);
            context.SetResolution(kUnitsPerInch);
            if (isFrontFirst) context.BeginSoftwareClip();
            text->Layout(context, 0);
            int ink = 0;
            for (int i = 0; i < kSize * kSize; ++i)
                ink += GetPixel(context.GetDC(), i % kSize, i / kSize) == RGB(0, 0, 255);
            return ink;
        };
        for (const bool isFrontFirst : {false, true}) {
            EXPECT_EQ(countInk(CSolidFill(GreRed), isFrontFirst),
                      countInk(*GreNoFill, isFrontFirst))
                << kind << isFrontFirst;
        }
    }
}

// A text without a frame has no edges of its own to align paragraphs to. A paragraph that asks for
// another alignment than the text must therefore leave the box just as it was.
TEST_F(ComposedTexts, HaveOneAlignmentWhereNothingHoldsThem)
{
    const TextRef text = MakeText("two\rlines");
    const RECT left = BoundsOf(*text);
    TEXTFORMAT format(text->format);
    for (const int32_t alignment : {0, 2, 3, 6}) {
        SCOPED_TRACE(alignment);
        format.paragraph.alignment = alignment;
        const TEXTRUN runs[] = {{"two\r", format}, {"lines", text->format}};
        text->SetRuns(runs);
        EXPECT_EQ(BoundsOf(*text), left);
    }
    PutInFrame(*text, text->anchor.x);
    // The format still has alignment 6, the last one of the loop. Within the frame it takes
    // effect; once the frame is gone, the lines must end where the plain label's longest line did.
    text->ApplyParaFormat(format.paragraph, PARAFIELD_ALIGNMENT);
    text->LeaveFrame();
    EXPECT_EQ(BoundsOf(*text).right, left.right);
}

// Files may have fills and breaks that align their line; there is no room to do so.
TEST_F(ComposedTexts, StayTogetherWhereNothingHoldsThem)
{
    for (const bool isVertical : {false, true}) {
        for (const uint32_t alignment : {TEXTALIGN_LEFT, TEXTALIGN_CENTRE, TEXTALIGN_RIGHT}) {
            // Puts the code in place of the dot in \"lines.more\", which is cell 5 of the second
            // paragraph's node, and measures a duplicate, whose lines are made from the changed
            // cells. Writing the cell directly gives the state that a file may bring along.
            const auto boxWith = [&](uint16_t code) {
                const TextRef text = MakeText("two\rlines.more");
                text->SetLineStyle(GreNoLine);
                text->SetAlignment(alignment);
                if (isVertical) text->SetVertical();
                text->frame->block->content->next->cells[5].code = code;
                return BoundsOf(*text->Duplicate());
            };
            // Two boxes serve as measures: a mark without width leaves the line whole, and a plain
            // line break cuts it in two. A fill has to act like the first, and the breaks that
            // carry an alignment like the second. The loop below needs their codes to be
            // consecutive.
            const RECT whole = boxWith(TE_CH_INDENTHERE), broken = boxWith(TE_CH_LINEBREAK);
            EXPECT_EQ(boxWith(TE_CH_FILL), whole);
            for (uint16_t code = TE_CH_BREAK_CENTRE; code <= TE_CH_BREAK_JUSTIFY; ++code)
                EXPECT_EQ(boxWith(code), broken) << code;
        }
    }
}

TEST_F(ComposedTexts, GiveAndTakeTheirCharacters)
{
    const struct {
        // What a host sets and what it reads back. A paragraph's end is read as \\x12, whether it
        // was set as \\r, as \\r\\n or as \\x03; tabs and \\n stay as they are, and other control
        // characters become a dot. Some literals are cut in two because a hex escape takes all hex
        // digits behind it: \"\\x03b\" would be one character.
        const char *set, *read;
    } cases[] = {{"one line", "one line"}, // stays a label
                 {"two\r\nlines", "two\x12lines"},
                 {"two\x12lines", "two\x12lines"},
                 {"a\tb\nc\r", "a\tb\nc\x12"},
                 {"\x01", "."},
                 {"a\x03"
                  "b\x08"
                  "c",
                  "a\x12"
                  "b.c"},
                 {"", ""}};
    const TextRef text = MakeText("");
    for (const auto& c : cases) {
        EXPECT_TRUE(text->SetText(c.set));
        EXPECT_EQ(text->GetText(), c.read);
    }
    // Traced: the \\n behind \"a\" and the one behind \"b\" each end a line with words and stay.
    // The next two each stand on an empty line, so both come back as \\x12.
    Fill(*text, "a\nb\n\n\nc"); // in runs, an empty line ends the paragraph
    EXPECT_EQ(text->GetText(), "a\nb\n\x12\x12"
                               "c");
}

// The limit has to hold on each way in: setting, linking and typing. A refused change must leave
// the text as it was, not cut it short.
TEST_F(ComposedTexts, HaveNoMoreParagraphsThanFilesHold)
{
    const TextRef text = MakeText("label"), other = MakeText("two\rlines");
    // As many breaks as the limit make one paragraph more than it allows, since there is one
    // behind the last break. Taking one break away gives exactly the limit, which must be
    // accepted.
    std::string words(CTextEngineHost::kMostParagraphs, '\r');
    EXPECT_FALSE(text->SetText(words));
    EXPECT_EQ(text->GetText(), "label");
    words.pop_back();
    EXPECT_TRUE(text->SetText(words));
    PutInFrame(*text, 0);
    PutInFrame(*other, 40000);
    EXPECT_FALSE(text->FlowInto(*other));
    {
        CTextEditor editor(*text);
        // The typed words fit, but their break doesn't. The size compared below shows that the
        // whole input is refused and not only its end.
        EXPECT_FALSE(editor.TypeText("more\r"));
        EXPECT_FALSE(editor.OnKeyMessage(EDIT_CHAR, '\r', 1, 0));
    }
    EXPECT_EQ(text->GetText().size(), words.size());
    CSymbolList list;
    list.AddTail(new CTextSymbol(text.Get()));
    // A text that is exactly at the limit must also go through the writer.
    WriteRecordFile(0x510, [&](CRecordStream& stream) { return list.WriteRecord(stream); });
}

// Setting a property on the text reaches each of its runs, but only that property: the runs keep
// what else sets them apart. The copy is made first, to show that the styles aren't shared with
// it.
TEST_F(ComposedTexts, ChangeAllRunsAtOnce)
{
    const TextRef text = MakeText("");
    TEXTFORMAT red(text->format);
    red.styles.fill = CSolidFill(GreRed).Clone();
    red.character.flags = CHAR_SUPERSCRIPT;
    const TEXTRUN runs[] = {{"blue ", text->format}, {"red", red}};
    text->SetRuns(runs);
    const TextRef copy(static_cast<CDrawingText*>(text->Duplicate().Get()));
    const RECT before = BoundsOf(*text);

    CDCRenderContext context("display", nullptr, nullptr, nullptr);
    // Gives the fill color of each run as drawn, so the length of the result also tells how many
    // runs there are.
    const auto fillsOf = [&](CTextObject& drawn) {
        TEXTOUTLINES outlines;
        EXPECT_TRUE(drawn.GetOutlines(context, outlines));
        std::vector<uint32_t> colors;
        for (const TEXTOUTLINES::RUN& run : outlines.runs)
            colors.push_back(ColorToColorRef(run.fill->GetColor1()));
        return colors;
    };
    const uint32_t blueInk = ColorToColorRef(GreBlue), redInk = ColorToColorRef(GreRed);
    EXPECT_EQ(fillsOf(*text), (std::vector{blueInk, redInk}));

    FONTREC font = *text->GetFontRecord();
    font.height *= 2;
    const CSolidFill green(GreGreen);
    // The mask limits the change to the height. There are still two colors afterwards, one per
    // run, and the width doubles for both, the superscript included, whose size follows that of
    // the font.
    text->ApplyFont(font, FONTFIELD_HEIGHT);
    text->SetFillStyle(&green);
    const uint32_t greenInk = ColorToColorRef(GreGreen);
    EXPECT_EQ(fillsOf(*text), (std::vector{greenInk, greenInk}));
    const RECT after = BoundsOf(*text);
    EXPECT_NEAR(after.right - after.left, 2 * (before.right - before.left), 200);

    // Lines of a text without a frame have nothing to fill.
    PARAFORMATREC paragraph;
    paragraph.alignment = 3;
    // The first call leaves the indent out of its mask, so the value has no effect there. The
    // second one includes it and must cut INT32_MAX down to 250000000, which leaves room to add
    // other coordinates without overflow.
    paragraph.leftIndent = INT32_MAX;
    text->ApplyParaFormat(paragraph, PARAFIELD_ALIGNMENT);
    EXPECT_EQ(text->GetAlignment(), TEXTALIGN_LEFT);
    PutInFrame(*text, 0);
    text->ApplyParaFormat(paragraph, PARAFIELD_ALIGNMENT | PARAFIELD_LEFT_INDENT);
    EXPECT_EQ(text->GetAlignment(), 3u);
    EXPECT_EQ(text->format.paragraph.leftIndent, 250'000'000);

    EXPECT_EQ(fillsOf(*copy), (std::vector{blueInk, redInk})); // which has styles of its own
    EXPECT_EQ(BoundsOf(*copy), before);
}

// The frame breaks the words into lines. Those breaks belong to the frame and not to the text, so
// without it the words must be as wide and as low as the same words set free at the same x.
TEST_F(ComposedTexts, StandFreeOnceTheyLeaveTheirFrame)
{
    const TextRef text = MakeText("words that need three lines here"),
                  free = MakeText("", {7000, 0});
    free->SetText(text->GetText());
    PutInFrame(*text, 7000);
    text->LeaveFrame();
    EXPECT_TRUE(text->IsFrameless());
    const RECT box = BoundsOf(*text), expected = BoundsOf(*free);
    EXPECT_NEAR(box.left, expected.left, 60);
    EXPECT_NEAR(box.right, expected.right, 60);
    EXPECT_NEAR(box.bottom, expected.bottom, 60);
}

TEST_F(ComposedTexts, HaveObjectsBesideTheirParagraphs)
{
    const TextRef text = MakeText("");
    PutInFrame(*text, 0);
    const RECT frame = BoundsOf(*text);
    TEXTFORMAT format = text->format;
    const CRefHandle<CGroupSymbol> bullet = MakeRef<CGroupSymbol>();
    bullet->children.AddTail(new CShapeSymbol(new CRectShape({0, 0, 1000, 1000})));
    format.paragraph.object = bullet;
    // The bullet is 1000 wide and stands 600 away from the paragraph, so the text's box starts
    // 1600 to the left of the frame. The bottom must not move, since the bullet lies within the
    // frame's height.
    format.paragraph.objectGap = -600;
    const TEXTRUN runs[] = {{"with\r", format}, {"without", text->format}};
    text->SetRuns(runs);

    CSymbolList list;
    list.AddTail(new CTextSymbol(text.Get()));
    // Run on the text in memory and again on what was read back, so the gap and the object have to
    // survive being saved.
    const auto check = [&](CSymbolList& read) {
        const RECT box = BoundsOf(*(*read.begin()).GetTextObject());
        EXPECT_NEAR(box.left, frame.left - 1600, 60);
        EXPECT_EQ(box.bottom, frame.bottom);
    };
    check(list);
    ReadBack(list, check);
}

// Copying or writing each of them more than once would never end.
TEST_F(ComposedTexts, AreCopiedAndSavedWithTheBulletsOfTheirBullets)
{
    constexpr int kDeepest = 30;
    TextRef text = MakeText("-");
    // Each round makes the text so far the bullet of a new one, down to 30 levels. Handling a
    // bullet just twice per level would come to 2^30 visits, more than a thousand million.
    for (int depth = 0; depth < kDeepest; ++depth) {
        TEXTFORMAT format = text->format;
        const CRefHandle<CGroupSymbol> bullet = MakeRef<CGroupSymbol>();
        bullet->children.AddTail(new CTextSymbol(text.Get()));
        format.paragraph.object = bullet;
        text = MakeText("");
        text->SetRuns({{{"-", format}}});
    }
    const CTextObjectRef copy = text->Duplicate();
    // Each level sets its text beside the bullet that holds the rest, so a copy that is wide
    // enough has lost none of the levels.
    EXPECT_GT(GeoRectExtent(BoundsOf(*copy)).cx, 1000 * kDeepest);
    EXPECT_EQ(BoundsOf(*copy), BoundsOf(*text));

    CSymbolList list;
    list.AddTail(new CTextSymbol(text.Get()));
    ReadBack(list, [&](CSymbolList& read) {
        EXPECT_EQ(BoundsOf(*(*read.begin()).GetTextObject()), BoundsOf(*text));
    });
}

// Linked frames share one text. GetText gives all of it from whichever frame is asked, while Shown
// gives the part that stands in that frame, so the parts in order must add up to the whole.
TEST_F(ComposedTexts, FlowThroughLinkedFrames)
{
    CSymbolList list;
    const std::vector<TextRef> frames = MakeChain(list);
    Fill(*frames[0], kLongText);
    EXPECT_EQ(frames[2]->GetText(), kLongText);
    EXPECT_EQ(Shown(*frames[0]).substr(0, 3), "one");
    EXPECT_EQ(Shown(*frames[0]) + Shown(*frames[1]) + Shown(*frames[2]), kLongText);
    EXPECT_NE(Shown(*frames[2]), "");
    // A linked frame can't be put on a path. The refusal has to leave the chain and its text
    // intact.
    EXPECT_FALSE(frames[1]->SetPath(*new CEllipseShape({0, 0, 60000, 60000}), {}));
    EXPECT_EQ(frames[2]->GetText(), kLongText);

    // More than they have room for, in paragraphs that end inside a frame, or with no room at all:
    // the last copy has the rest.
    const std::string more = std::string(kLongText) + "\x12" + std::string(kLongText) + "\x12 end";
    Fill(*frames[0], more);
    EXPECT_TRUE(frames[0]->HasOverflow());
    EXPECT_EQ(Shown(*frames[0]) + Shown(*frames[1]) + Shown(*frames[2]), more);
    // A height of 100 units has no room for a single line. The words still have to be accounted
    // for by the last frame and not get lost; afterwards the frame gets its room back.
    frames[2]->SetFrame(*new CRectShape({0, 0, 30000, 100}));
    EXPECT_EQ(Shown(*frames[0]) + Shown(*frames[1]) + Shown(*frames[2]), more);
    PutInFrame(*frames[2], 80000);
    Fill(*frames[0], kLongText);

    // The frame whose text is set leaves the others, who keep the rest.
    const std::string first = Shown(*frames[0]), last = Shown(*frames[2]);
    EXPECT_TRUE(frames[1]->SetText("alone"));
    EXPECT_FALSE(frames[1]->IsLinked());
    EXPECT_EQ(frames[1]->GetText(), "alone");
    EXPECT_EQ(frames[0]->GetText(), first + last);
    EXPECT_EQ(frames[2]->GetText(), first + last);
}

// A following frame grows with its words, and the fit mode decides which edge stays. The text goes
// through a file first, so the setting has to be stored too.
TEST_F(ComposedTexts, TakeFramesAlongThatFollowThem)
{
    for (const uint32_t mode : {TEXTFIT_BELOW, TEXTFIT_MIDDLE, TEXTFIT_ABOVE}) {
        SCOPED_TRACE(mode);
        const TextRef text = MakeText("two\rlines"), next = MakeText("");
        PutInFrame(*text, 0);
        PutInFrame(*next, 40000);
        text->LetFrameFollow();
        text->SetFitMode(mode);
        const RECT old = BoundsOf(*text);
        CSymbolList list;
        list.AddTail(new CTextSymbol(text.Get()));
        ReadBack(list, [&](CSymbolList& read) {
            CTextObject& stored = *(*read.begin()).GetTextObject();
            stored.SetText(kLongText);
            const RECT box = BoundsOf(stored);
            // How far the box grew upwards and downwards. One of the two is 0 when the opposite
            // edge is held, and in the middle mode they must be equal, within one unit for an odd
            // height that is halved.
            const int above = old.top - box.top, below = box.bottom - old.bottom;
            EXPECT_GT(above + below, 10000);
            EXPECT_NEAR(mode == TEXTFIT_BELOW    ? above
                        : mode == TEXTFIT_MIDDLE ? above - below
                                                 : below,
                        0, 1);
            stored.SetText("two\rlines");
            // The frame must shrink back to the very same box, so growing may not change what the
            // size is worked out from.
            EXPECT_EQ(BoundsOf(stored), old);
        });
        ASSERT_TRUE(text->FlowInto(*next)); // there the rest has room now
        Fill(*text, kLongText);
        EXPECT_NE(Shown(*next), "");
    }
}

// What a paragraph has at its start doesn't come again where it only goes on.
TEST_F(ComposedTexts, HaveRoomInCopiesOfSingleFrames)
{
    using Change = void (*)(TEXTFORMAT& format);
    const std::pair<const char*, Change> cases[] = {{"indent",
                                                     [](TEXTFORMAT& format) {
                                                         format.paragraph.firstLines = 4;
                                                         format.paragraph.firstLinesIndent = 9000;
                                                     }},
                                                    {"large letter", [](TEXTFORMAT& format) {
                                                         format.character.font = format.GetFont();
                                                         format.character.font->height = 9000;
                                                     }}};
    for (const auto& [what, change] : cases) {
        CSymbolList list;
        const std::vector<TextRef> frames = MakeChain(list);
        TEXTFORMAT format(frames[0]->format);
        change(format);
        const TEXTRUN runs[] = {{kLongText, format}};
        frames[0]->SetRuns(runs);
        // Duplicating a linked frame gives a single one with the words that this frame showed.
        // They must fit again: an indent or a large letter applied anew at the second frame's
        // start would push words out at its end.
        for (const size_t i : {0, 1}) {
            const CTextObjectRef copy = frames[i]->Duplicate();
            EXPECT_FALSE(static_cast<CDrawingText&>(*copy).HasOverflow()) << what << ' ' << i;
        }
    }
}

// A paragraph with a bullet goes on in the second frame, and has a picture there, which stands out
// of it.
TEST_F(ComposedTexts, KeepThePicturesAmongTheirWordsInCopies)
{
    const auto makeObject = [](int32_t size) {
        CSymbolList objects;
        objects.AddTail(new CShapeSymbol(new CRectShape({0, 0, size, size})));
        return MakeRef<CGroupSymbol>(objects);
    };
    CSymbolList list;
    const std::vector<TextRef> frames = MakeChain(list);
    TEXTFORMAT bullet(frames[0]->format), picture(frames[0]->format);
    bullet.paragraph.object = makeObject(6000);
    picture.paragraph.object = makeObject(20000);
    picture.paragraph.objectFlags = TXT_CH_OBJECT;
    const TEXTRUN runs[] = {{"one two three four five six seven eight nine ten", bullet},
                            {"\x0E", picture},
                            {"end", frames[0]->format}};
    frames[0]->SetRuns(runs);
    // Makes sure that the picture has landed in the second frame and sticks out of it. Otherwise
    // the comparisons below wouldn't test what they are meant for.
    ASSERT_GT(BoundsOf(*frames[1]).bottom, 20000);

    TEXTCOPIES copies;
    std::vector<CTextObjectRef> copied;
    for (const TextRef& frame : frames) {
        copied.push_back(frame->Duplicate());
        // Maps each original to its copy, which LinkCopies uses to join the copies into a chain of
        // their own. The map holds plain pointers; the vector of references keeps the copies
        // alive.
        copies.emplace(frame.Get(), copied.back().Get());
        EXPECT_EQ(BoundsOf(*copied.back()), BoundsOf(*frame));
    }
    // The boxes must match while the copies stand alone and again once they are linked, when the
    // words flow through them as through the originals.
    frames[0]->LinkCopies(copies);
    for (size_t i = 0; i < frames.size(); ++i)
        EXPECT_EQ(BoundsOf(*copied[i]), BoundsOf(*frames[i])) << i;
}

// A paragraph's last line is normally not filled. A column saved alone ends in the middle of a
// paragraph, though, and its last line was filled there because more words followed. The copy has
// to keep that, here as a width of 30000.
TEST_F(ComposedTexts, FillTheLastLineOfColumnsThatAreSavedAlone)
{
    CSymbolList list;
    const std::vector<TextRef> frames = MakeChain(list);
    frames[0]->SetAlignment(3);
    Fill(*frames[0], kLongText);
    const CTextObjectRef read = frames[0]->CopyAlone(nullptr)->Duplicate(); // laid out anew
    EXPECT_EQ(static_cast<CDrawingText&>(*read).frame->block->lastLine->lineWidth, 30000);
}

// The single long word can only be broken by hyphens, at the end of a frame as well. Saved alone,
// a column has no continuation that would call for one, so the copy has to hold the hyphen as a
// character and still find room for it.
TEST_F(ComposedTexts, KeepTheHyphensOfColumnsThatAreSavedAlone)
{
    CSymbolList list;
    const std::vector<TextRef> frames = MakeChain(list);
    for (const uint32_t alignment : {0, 3, 5}) {
        frames[0]->SetAlignment(alignment);
        Fill(*frames[0], std::string(60, 'm'));
        for (const TextRef& frame : frames) {
            const CTextObjectRef read = frame->CopyAlone(nullptr)->Duplicate();
            // Only a frame that another one follows has the extra hyphen; in the last frame the
            // word simply ends.
            EXPECT_EQ(read->GetText(), Shown(*frame) + (frame->frame->block->next ? "-" : ""));
            EXPECT_FALSE(static_cast<CDrawingText&>(*read).HasOverflow());
        }
    }
}

TEST_F(ComposedTexts, KeepTheirLookWithoutTheirFirstFrame)
{
    TextRef first = MakeText("blue");
    const TextRef next = MakeText("");
    const CSolidFill red(GreRed);
    next->SetFillStyle(&red);
    PutInFrame(*first, 0);
    PutInFrame(*next, 40000);
    ASSERT_TRUE(first->FlowInto(*next));
    // Drops the first frame while the second is still in use. The shared words must live on there,
    // and in the blue they had: the red that the second frame had before it was linked must not
    // come back.
    first = {};
    EXPECT_EQ(next->GetText(), "blue");
    EXPECT_EQ(ColorToColorRef(next->GetFillStyle()->GetColor1()), ColorToColorRef(GreBlue));
}

// As in any rectangle, though they leave the shape.
TEST_F(ComposedTexts, AreFittedToSquaresThatStandOnACorner)
{
    // Once the polygon is left as it is made, and once turned by 45 degrees. Either way the fit is
    // compared, letter by letter, with a plain rectangle of the same bounds.
    for (const double turn : {0.0, M_PI / 4}) { // which makes it level
        const TextRef text = MakeText("two\rlines"), expected = MakeText("two\rlines");
        XFORMENTRY turned;
        XformLinearRotate(turned, turn);
        text->SetFrame(*new CPolygonShape({20000, 20000}, {20000, 0}, 0, 4, 0), turned);
        text->frame->block->region = std::make_shared<TEREGION>(); // others store one
        expected->SetFrame(*new CRectShape(text->frame->rect));
        for (const uint32_t mode : {TEXTFIT_ABOVE, TEXTFIT_MIDDLE}) {
            text->SetFitMode(mode);
            expected->SetFitMode(mode);
            ExpectSameLetters(*text, *expected);
        }
    }
}

// The lines of a vertical text run from the anchor point downwards, so there is no height for the
// fit modes to act on. They must change nothing, neither in memory nor after saving.
TEST_F(ComposedTexts, StandBesideTheirAnchorPointWhereTheyRunDown)
{
    const TextRef text = MakeText("down");
    CSymbolList list;
    // The symbol refers to this same text, so the changes made below reach the list without adding
    // it again.
    list.AddTail(new CTextSymbol(text.Get()));
    text->SetVertical();
    const RECT box = BoundsOf(*text);
    EXPECT_NEAR(box.right, text->anchor.x, 2000);
    EXPECT_NEAR(box.top, text->anchor.y, 500);
    for (const uint32_t mode : {TEXTFIT_MIDDLE, TEXTFIT_ABOVE}) {
        text->SetFitMode(mode);
        EXPECT_EQ(BoundsOf(*text), box);
        ReadBack(list, [&](CSymbolList& read) {
            EXPECT_EQ(BoundsOf(*(*read.begin()).GetTextObject()), box);
        });
    }
}

TEST_F(ComposedTexts, RaiseAndLowerLettersAcrossTheirLine)
{
    const TextRef text = MakeText("");
    CDCRenderContext context("display", nullptr, nullptr, nullptr);
    // Returns twice the letter's middle across the line, which saves a division and its rounding.
    // Larger means raised: y grows downwards, so the sum is negated for level lines. A box from
    // 1000 to 3000 gives -4000, and raised by 500 it gives -3000. In vertical lines raising goes
    // to the right.
    const auto middleOf = [&](uint8_t flags, bool isVertical) {
        TEXTFORMAT format(text->format);
        format.character.flags = flags;
        const TEXTRUN runs[] = {{"x", format}};
        text->SetRuns(runs);
        TEXTOUTLINES outlines;
        EXPECT_TRUE(text->GetOutlines(context, outlines));
        // Uses at() so that a text without outlines fails with an exception instead of reading
        // past the end.
        const RECT box = GeoPointsBounds(outlines.contours.shapes.at(0).points);
        return isVertical ? box.left + box.right : -(box.top + box.bottom);
    };
    for (const bool isVertical : {false, true}) {
        SCOPED_TRACE(isVertical);
        if (isVertical) text->SetVertical();
        const int32_t middle = middleOf(0, isVertical);
        EXPECT_GT(middleOf(CHAR_SUPERSCRIPT, isVertical), middle);
        EXPECT_LT(middleOf(CHAR_SUBSCRIPT, isVertical), middle);
    }
}

// Filling a line changes the room between its words, and tracking changes that between the
// letters. Together, and with negative tracking above all, they must not push letters over each
// other.
TEST_F(ComposedTexts, KeepWordsApartWhereTheyFillTheirLines)
{
    const TextRef text = MakeText("");
    text->SetFrame(*new CRectShape({0, 0, 30000, 40000}));
    TEXTFORMAT format(text->format);
    format.paragraph.alignment = 3;
    CDCRenderContext context("display", nullptr, nullptr, nullptr);
    for (const int32_t tracking : {-300, 600, 1500}) {
        SCOPED_TRACE(tracking);
        format.character.tracking = tracking;
        const TEXTRUN runs[] = {{"ll ll ll ll ll ll ll ll ll ll ll ll ll ll ll ll", format}};
        text->SetRuns(runs);
        TEXTOUTLINES outlines;
        ASSERT_TRUE(text->GetOutlines(context, outlines));
        RECT before = kEmptyRect;
        for (const SHAPEREC& letter : outlines.contours.shapes) {
            const RECT box = GeoPointsBounds(letter.points);
            // An l has one contour, so each shape is one letter, and all letters of a line have
            // the same top. A different top means that a new line has begun, where the letter may
            // start farther left again.
            EXPECT_TRUE(box.top != before.top || box.left > before.right);
            before = box;
        }
    }
}

// Such text has no blanks to break at. A line may end behind any letter, but the next must not
// start with a full stop, and no hyphen may be added.
TEST_F(ComposedTexts, BreakJapaneseLinesBetweenLetters)
{
    SetCodePage(932);
    const TextRef text = MakeText("");
    TEXTFORMAT format(text->format);
    FONTREC font = format.GetFont();
    font.charSet = SHIFTJIS_CHARSET;
    format.styles.font = StyleCopy(&font);
    text->SetFrame(*new CRectShape({0, 0, 30000, 40000}));
    std::string words;
    for (int i = 0; i < 40; ++i)
        words += i % 3 == 2 ? "\x81\x42" : "\x82\xA0"; // a full stop behind each second letter
    const TEXTRUN runs[] = {{words, format}};
    text->SetRuns(runs);
    for (const TELINE* line = text->frame->block->firstLine; line; line = line->next) {
        // A cell holds both bytes of a character with the lead byte in the lower half, so
        // \\x81\\x42 is 0x4281.
        EXPECT_NE(line->node->cells[size_t(line->firstCell)].code, 0x4281);
        EXPECT_FALSE(line->node->cells[size_t(line->endCell - 1)].flags & TE_CELL_HYPHEN);
        // There are 40 characters in all, so a line that held them all would mean that nothing was
        // broken.
        EXPECT_LT(line->endCell - line->firstCell, 40);
    }
    // Puts the usual code page back for the tests that follow. The checks above are expectations
    // and not assertions, so this line is reached even when one of them fails.
    SetCodePage(1252);
}

} // namespace
