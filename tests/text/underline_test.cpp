// Lines under the letters of texts in the engine.
#include "text_fixture.h"

#include "engine/device/metafile_render_context.h"
#include "engine/image_drawing.h"
#include "geometry/transforms/mesh_list.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/rect_shape.h"
#include "platform/canvas.h"
#include "styles/effects/transform_effect.h"
#include "styles/gradients/gradient_fill.h"

#include <algorithm>
#include <set>

namespace
{

using Underlines = TextTest;

// Blanks where a line is wrapped stand behind it. Others are seen up to the edge of the frame.
TEST_F(Underlines, EndWithTheirLines)
{
    CDCRenderContext context("display", nullptr, nullptr, nullptr);
    for (const bool isVertical : {false, true}) {
        const TextRef text = MakeText("");
        // Flags are changed in a copy, which takes effect when it is set again below.
        FONTREC font = *text->GetFontRecord();
        font.flags |= FONT_UNDERLINE;
        text->SetFontRecord(&font);
        if (isVertical) text->SetVertical();
        text->SetFrame(*new CRectShape({0, 0, 20000, 20000}));
        // Fills the same text anew and gives the furthest edge of its contours in the direction of
        // the line. The underline is a contour, too, so it counts even where no letter stands
        // above it.
        const auto endOf = [&](std::string_view words) {
            Fill(*text, words);
            TEXTOUTLINES outlines;
            EXPECT_TRUE(text->GetOutlines(context, outlines));
            int32_t end = 0;
            for (const SHAPEREC& contour : outlines.contours.shapes) {
                const RECT box = GeoPointsBounds(contour.points);
                end = std::max(end, isVertical ? box.bottom : box.right);
            }
            return end;
        };
        // The second word does not fit into the 20000 of the frame behind the blanks and wraps, so
        // both lines end with a word, before the middle. With no word to follow, the line under
        // the blanks reaches the edge exactly and goes no further.
        EXPECT_LT(endOf("word             word"), 10000);
        EXPECT_EQ(endOf("word             "), 20000);
        EXPECT_EQ(endOf("word             \nword"), 20000); // where the line is ended on purpose
    }
}

// Of raised, lowered and small letters, too; at the right of vertical text.
TEST_F(Underlines, LieBesideTheirLetters)
{
    CDCRenderContext context("display", nullptr, nullptr, nullptr);
    // The plus signs turn single flags into int, as the 0 and the combined flags already are. The
    // list needs one type for all its values.
    for (const int flags : {0, +CHAR_SUPERSCRIPT, +CHAR_SUBSCRIPT, +CHAR_SMALL_CAPITALS,
                            CHAR_SUPERSCRIPT | CHAR_SMALL_CAPITALS}) {
        for (const bool isVertical : {false, true}) {
            SCOPED_TRACE(testing::Message() << flags << ' ' << isVertical);
            const TextRef text = MakeText("");
            TEXTFORMAT format(text->format);
            format.styles.font->flags |= FONT_UNDERLINE;
            format.character.flags = uint8_t(flags);
            text->SetRuns({{{"H", format}}});
            if (isVertical) text->SetVertical();
            TEXTOUTLINES outlines;
            ASSERT_TRUE(text->GetOutlines(context, outlines));
            // An "H" is one contour and its underline another, in this order. The indices below
            // depend on it.
            ASSERT_EQ(outlines.contours.shapes.size(), 2u);
            const RECT letter = GeoPointsBounds(outlines.contours.shapes[0].points);
            const RECT line = GeoPointsBounds(outlines.contours.shapes[1].points);
            // Measured from the letter towards the line, so a line that touches or crosses the
            // letter gives zero or less. The upper limit of 800 is a fifth of the font height of
            // 4000 that MakeText sets.
            const int32_t gap = isVertical ? line.left - letter.right : line.top - letter.bottom;
            EXPECT_GT(gap, 0);
            EXPECT_LT(gap, 800);
        }
    }
}

TEST_F(Underlines, AreEquallyThickWhereverTheyLie)
{
    constexpr int kSize = 100, kInside = 60;
    for (const bool isVertical : {false, true}) {
        std::set<int> thicknesses;
        // Steps of 40 give 25 places, so the line meets the pixels at different fractions.
        // Rounding its two edges separately would make it thicker at some places than at others.
        for (int32_t place = 12000; place < 13000; place += 40) {
            const TextRef text = MakeText("", {place, place});
            FONTREC font = *text->GetFontRecord();
            font.height = 7000;
            font.flags |= FONT_UNDERLINE;
            text->SetFontRecord(&font);
            text->SetLineStyle(GreNoLine);
            // Blanks have no ink of their own, so all blue pixels belong to the underline.
            text->SetText("      ");
            text->ConvertToRich();
            if (isVertical) text->SetVertical();
            const Canvas canvas(kSize, kSize);
            CDCRenderContext view(canvas.dc);
            view.SetResolution(kUnitsPerInch);
            CTextSymbol(text.Get()).Draw(view, 0);
            int thickness = 0;
            // Walks across the underline, down a column for horizontal text and along a row for
            // vertical text, and counts the pixels that are fully blue.
            for (int i = 0; i < kSize; ++i) {
                const COLORREF color =
                    isVertical ? GetPixel(canvas.dc, i, kInside) : GetPixel(canvas.dc, kInside, i);
                thickness += color == RGB(0, 0, 255);
            }
            thicknesses.insert(thickness);
        }
        // A set keeps each thickness once. A line missing at one place would add a 0, a doubled
        // one a 2, and either makes the sets differ.
        EXPECT_EQ(thicknesses, std::set{1});
    }
}

// Wherever they come to lie between the pixels.
TEST_F(Underlines, StayInMetafilesThatArePlayedSmall)
{
    constexpr int kSize = 80, kRecorded = 400;
    for (const bool isVertical : {false, true}) {
        for (int32_t place = 10000; place < 14000; place += 900) {
            SCOPED_TRACE(testing::Message() << isVertical << ' ' << place);
            const TextRef text = MakeText("", {place, place});
            FONTREC font = *text->GetFontRecord();
            font.flags |= FONT_UNDERLINE;
            text->SetFontRecord(&font);
            text->SetLineStyle(GreNoLine);
            text->SetText("underlined");
            text->ConvertToRich();
            if (isVertical) text->SetVertical();
            CMetafileRenderContext recording(nullptr);
            // The extent has to be in the recording before anything is drawn, so that playing can
            // fit the picture into its rectangle.
            SetWindowExtEx(recording.GetDC(), kRecorded, kRecorded, nullptr);
            recording.SetResolution(kUnitsPerInch);
            CTextSymbol(text.Get()).Draw(recording, 0);
            // Once detached, the metafile belongs to this test, which deletes it after playing.
            const HMETAFILE metafile = recording.DetachMetafile();
            const Canvas played(kSize, kSize);
            CDCRenderContext view(played.dc);
            GreDrawMetafile(view, metafile, {0, 0, kSize, kSize}, 0);
            DeleteMetaFile(metafile);
            int longest = 0; // row or column of ink without a gap
            for (int line = 0; line < kSize; ++line) {
                int length = 0;
                for (int i = 0; i < kSize; ++i) {
                    const COLORREF color =
                        isVertical ? GetPixel(played.dc, line, i) : GetPixel(played.dc, i, line);
                    // A pixel of another colour starts the count again, so a line broken in the
                    // middle yields its longer part and not the sum of both.
                    length = color == RGB(0, 0, 255) ? length + 1 : 0;
                    longest = std::max(longest, length);
                }
            }
            EXPECT_GT(longest, 30);
        }
    }
}

// However thin they are, between letters that stand apart, too.
TEST_F(Underlines, StayWholeWhereTheySlant)
{
    constexpr int kSize = 100;
    enum KIND { BENT, TURNED, ALONG_A_LINE };
    for (const KIND kind : {BENT, TURNED, ALONG_A_LINE}) {
        const TextRef text = MakeText("", {2000, 8000});
        TEXTFORMAT format(text->format);
        format.styles.font->height = 2000;
        format.styles.font->flags |= FONT_UNDERLINE;
        format.styles.line = GreNoLine->Clone();
        // With a gradient the ink has no single colour, which is why the columns below are tested
        // for anything that is not white.
        if (kind == TURNED) format.styles.fill = std::make_unique<CGradientFill>();
        // Blanks again, so that no letter can hide a gap in the line.
        text->SetRuns({{{"                    ", format}}});
        TEXTPATHREC path;
        path.mode = TEXTPATH_SPREAD | TEXTPATH_TURNED;
        // The path falls by 6000 over a length of 20000, so the line slants without the symbol
        // being turned.
        if (kind == ALONG_A_LINE)
            text->SetPath(*new CLineShape({2000, 8000}, {22000, 14000}), path);
        CTextSymbol symbol(text.Get());
        if (kind == TURNED) symbol.Rotate({2000, 8000}, -200);
        if (kind == BENT) {
            MESHWARP mesh;
            // The mesh is laid over the bounds as they are before the transform. Two of its points
            // are then lowered by 5000 each while the others stay, which makes the line slant.
            MeshInit(mesh, symbol.GetBounds(), 1, 1, false);
            mesh.grid[1].y += 5000;
            mesh.grid[3].y += 5000;
            XFORMENTRY envelope;
            MeshListAppend(envelope.meshes, mesh);
            symbol.SetTransform(envelope);
        }
        const Canvas canvas(kSize, kSize);
        CDCRenderContext context(canvas.dc);
        context.SetResolution(kUnitsPerInch);
        symbol.Draw(context, 0);
        // Starting from opposite ends lets the first column with ink set both limits.
        int first = kSize, last = 0, columns = 0;
        for (int x = 0; x < kSize; ++x) {
            bool hasInk = false;
            for (int y = 0; y < kSize; ++y)
                hasInk |= GetPixel(canvas.dc, x, y) != RGB(255, 255, 255);
            if (!hasInk) continue;
            first = std::min(first, x);
            last = x;
            ++columns;
        }
        EXPECT_GT(columns, 30) << kind;
        // Columns with ink must fill the whole span. From 10 to 50 that is 41; if one between them
        // were empty, 40 would be counted and the test would fail. The limit before this also
        // catches a picture without ink.
        EXPECT_EQ(columns, last + 1 - first) << kind;
    }
}

// Where thin bars are painted as lines.
TEST_F(Underlines, ShowTheirShadows)
{
    constexpr int kSize = 100, kRecorded = 400;
    CTransformEffect shadow;
    // The shadow lies 1500 below its line and is red, so it can be told from the blue of the text.
    shadow.matrix.ty = 1500;
    shadow.fill = std::make_unique<CSolidFill>(GreRed);
    for (const uint16_t flag : {FONT_UNDERLINE, FONT_STRIKEOUT}) {
        // Once straight and once slanting, as the two may be painted in different ways.
        for (const uint16_t escapement : {0, 300}) {
            const TextRef text = MakeText("", {2000, 12000});
            FONTREC font = *text->GetFontRecord();
            font.flags |= flag;
            font.escapement = escapement;
            text->SetFontRecord(&font);
            text->SetLineStyle(GreNoLine);
            text->SetEffectStyle(&shadow);
            text->SetText("            ");
            text->ConvertToRich();
            CMetafileRenderContext recording(nullptr);
            SetWindowExtEx(recording.GetDC(), kRecorded, kRecorded, nullptr);
            recording.SetResolution(kUnitsPerInch);
            const Canvas direct(kSize, kSize), played(kSize, kSize);
            CDCRenderContext view(direct.dc), player(played.dc);
            view.SetResolution(kUnitsPerInch);
            // The casts give both pointers the base type that the list needs. The same text is
            // drawn into the recording and straight onto a canvas, so both ways are held to the
            // same counts.
            for (CRenderContext* const context :
                 {static_cast<CRenderContext*>(&recording), static_cast<CRenderContext*>(&view)}) {
                CTextSymbol(text.Get()).Draw(*context, 0);
            }
            // Detached after the loop has drawn, and played at a quarter of the recorded size, 400
            // to 100.
            const HMETAFILE metafile = recording.DetachMetafile();
            GreDrawMetafile(player, metafile, {0, 0, kSize, kSize}, 0);
            DeleteMetaFile(metafile);
            for (const Canvas* const canvas : {&direct, &played}) {
                const std::string picture = canvas->Picture();
                // Counts blue pixels for the line and red ones for the shadow. Fewer red ones are
                // enough, but a picture without a shadow fails.
                EXPECT_GT(std::ranges::count(picture, 'b'), 30) << flag << ' ' << escapement;
                EXPECT_GT(std::ranges::count(picture, 'r'), 8) << flag << ' ' << escapement;
            }
        }
    }
}

} // namespace
