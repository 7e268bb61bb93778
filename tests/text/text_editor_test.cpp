// Typing, deleting and selecting in texts, as the keys and the mouse of a window do it.
#include "text/editor/text_editor.h"
#include "text_fixture.h"

#include "engine/dc_render_context.h"
#include "engine/styles/none_styles.h"
#include "engine/text/text_lines.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/shape_symbol.h"
#include "text/format/whole_text_format.h"

#include <algorithm>
#include <optional>
#include <random>

namespace
{

// Tests here drive an editor through its public calls and compare what comes out: the words with
// the caret marked, the boxes of selections, or the pixels of a window. Press turns a short string
// into key messages, Place puts a text into one of several layouts, and Show writes text and
// selection as one string. For painting, CTextWindow holds a small bitmap, gives the editor a
// repaint callback and compares the result with a picture painted whole. The state lies in the
// text and its editor, so keys pressed one after another build on what the earlier ones left.
class TextEditing : public TextTest
{
protected:
    // Keys as letters, and others in braces: {S-C-Left}, {Home}, {Back}, {Enter}...
    static void Press(CTextEditor& editor, std::string_view keys)
    {
        // Back, Enter and Tab go as characters with their ASCII codes 8, 13 and 9, like typed
        // letters. The other names go as key-down messages, so a new name needs the right one of
        // the two kinds.
        constexpr struct {
            std::string_view name;
            uint32_t message, key;
        } kNamed[] = {{"End", EDIT_KEY_DOWN, EDITKEY_END},
                      {"Home", EDIT_KEY_DOWN, EDITKEY_HOME},
                      {"Left", EDIT_KEY_DOWN, EDITKEY_LEFT},
                      {"Up", EDIT_KEY_DOWN, EDITKEY_UP},
                      {"Right", EDIT_KEY_DOWN, EDITKEY_RIGHT},
                      {"Down", EDIT_KEY_DOWN, EDITKEY_DOWN},
                      {"Insert", EDIT_KEY_DOWN, EDITKEY_INSERT},
                      {"Delete", EDIT_KEY_DOWN, EDITKEY_DELETE},
                      {"Back", EDIT_CHAR, 8},
                      {"Enter", EDIT_CHAR, 13},
                      {"Tab", EDIT_CHAR, 9}};
        // The string is used up from the front, so an empty one sends nothing. Callers rely on
        // this to check a window before the first key, or after a change that came from no key.
        while (!keys.empty()) {
            if (keys[0] != '{') {
                // Letters above 127, such as \x92, may be negative as char. Without the cast to
                // uint8_t they would be widened to huge codes.
                editor.OnKeyMessage(EDIT_CHAR, uint8_t(keys[0]), 1, 0);
                keys.remove_prefix(1);
                continue;
            }
            // For "{S-C-Left}" the brace closes at 9, so the name has 8 characters and 10 are
            // taken off with both braces. Each opening brace needs its closing one, since both
            // counts depend on it.
            std::string_view name = keys.substr(1, keys.find('}') - 1);
            keys.remove_prefix(name.size() + 2);
            uint32_t modifiers = 0;
            // Each turn takes a letter and a dash off the name: "S-C-Left" gives shift, then
            // control, and stops at "Left", whose second character is no dash. Any letter other
            // than S counts as control.
            for (; name.size() > 2 && name[1] == '-'; name.remove_prefix(2))
                modifiers |= name[0] == 'S' ? EDIT_SHIFT : EDIT_CTRL;
            // An unknown name ends Press with a failure. The ASSERT returns from this function
            // only, so the calling test goes on unless it looks for itself.
            const auto* const key =
                std::ranges::find(kNamed, name, [](const auto& k) { return k.name; });
            ASSERT_NE(key, std::end(kNamed)) << name;
            editor.OnKeyMessage(key->message, key->key, 0x10001, modifiers);
        }
    }

    // The values serve as plain numbers in messages and loops. A new one has to be added to
    // kPlaces as well, because the tests that go through all places read that array and its size.
    enum PLACE { FREE, VERTICAL, FRAMED, ON_PATH, VERTICAL_IN_FRAME, TURNED, TURNED_IN_FRAME };
    static constexpr PLACE kPlaces[] = {FREE,   VERTICAL,       FRAMED, ON_PATH, VERTICAL_IN_FRAME,
                                        TURNED, TURNED_IN_FRAME};
    static constexpr size_t kPlaceCount = std::size(kPlaces);

    static void Place(CDrawingText& text, PLACE place)
    {
        // The combined places pass through two of these branches: VERTICAL_IN_FRAME is first made
        // vertical and then framed. FREE passes through none and leaves the text as it was made.
        if (place == VERTICAL || place == VERTICAL_IN_FRAME) text.SetVertical();
        if (place == FRAMED || place == VERTICAL_IN_FRAME)
            text.SetFrame(*new CRectShape({5000, 5000, 30000, 40000}));
        if (place == ON_PATH) {
            TEXTPATHREC path;
            path.mode = TEXTPATH_TURNED;
            path.flag = 1;
            text.SetPath(*new CEllipseShape({8000, 10000, 38000, 40000}), path);
        }
        if (place == TURNED || place == TURNED_IN_FRAME) {
            if (place == TURNED_IN_FRAME)
                text.SetFrame(*new CRectShape({15000, 20000, 40000, 40000}));
            // Just the field named in the mask counts, so the other members of this FONTREC can
            // stay at their defaults. The angles are tenths of a degree, as in GDI fonts: 3300 is
            // 330 degrees, and 300 is 30.
            FONTREC font;
            font.escapement = place == TURNED ? 3300 : 300;
            text.ApplyFont(font, FONTFIELD_ESCAPEMENT);
        }
    }

    // A host's window. It paints again what the editor tells it to, and nothing else.
    class CTextWindow
    {
    public:
        // The window comes from the screen context, which is declared before it and so exists
        // already. The callback set below captures this, so the object has to stay where it was
        // built.
        explicit CTextWindow(CDrawingText& text, bool isBent = false)
            : symbol(new CTextSymbol(&text)), window(screen, kWidth, kHeight)
        {
            // The shift makes text units differ from places on the page. An editor that forgot the
            // symbol's transform would draw its caret and ask for repaints 3000 and 2000 units
            // off.
            XFORMENTRY transform(AFFINEMATRIX(1, 0, 0, 1, 3000, -2000));
            if (isBent) {
                MESHWARP mesh;
                // The bounds are read before any transform is set, so the mesh fits the text as it
                // lies untransformed.
                MeshInit(mesh, symbol->GetBounds(), 1, 1, true);
                // With four points to a row, these indexes are the middle two of each row: 1 and
                // 2, 5 and 6, and so on. Moving them by 6000 while the outer ones stay bends the
                // lines, so that level areas are level no more.
                for (const size_t middle : {1, 2, 5, 6, 9, 10, 13, 14})
                    mesh.grid[middle].y += 6000;
                MeshListAppend(transform.meshes, mesh);
            }
            symbol->SetTransform(transform);
            // The whole picture has to be there before the editor opens, since afterwards only the
            // areas that the callback is given are painted again.
            Paint(window, kEverything);
            editor.emplace(text, &window);
            // The area comes in the text's own units. Wrapped as a rectangle in a symbol with the
            // same transform, it yields the bounds on the page, and this holds for a bent mesh
            // too, where moving the corners alone would not be enough.
            editor->repaint = [this](CDrawingText&, const RECT& area) {
                const auto shown = MakeRef<CShapeSymbol>(new CRectShape(area));
                shown->SetTransform(symbol->GetTransform());
                Paint(window, shown->GetBounds());
            };
        }

        std::vector<uint32_t> GetPixels() const { return PixelsOf(window); }

        // Whether it shows what a painted whole shows, without the highlight, which comes back.
        bool IsTrue()
        {
            // Two things are compared. The window with its highlight hidden must equal a picture
            // painted from nothing, which shows any area the editor did not report. Shown again,
            // the highlight must give the same pixels as before, which also leaves the editor as
            // it was found for the next key.
            CMemoryRenderContext whole(screen, kWidth, kHeight);
            Paint(whole, kEverything);
            const std::vector<uint32_t> highlighted = GetPixels();
            editor->HideSelection();
            const std::vector<uint32_t> plain = GetPixels();
            editor->ShowSelection();
            return plain == PixelsOf(whole) && highlighted == GetPixels();
        }

    private:
        // The bitmap is kept small because pixels are read one by one. One picture takes 160 * 160
        // = 25600 reads, and a successful IsTrue reads four pictures.
        static constexpr int32_t kWidth = 160, kHeight = 160;
        static constexpr RECT kEverything{0, 0, 100000, 100000};

        // Both the window and the comparison picture go through here, so they differ in nothing
        // but the clipping area. The resolution is set first, because the clip is worked out from
        // the page-to-device transform.
        void Paint(CDCRenderContext& context, const RECT& area)
        {
            context.SetResolution(kUnitsPerInch);
            RECT pixels = area;
            XformTransformRect(context.GetPageToDevice(), pixels);
            // One pixel is added on each side for what rounding cuts off. A region leaves out its
            // right and bottom edge, so an area from 10 to 20 covers the pixels 9 to 20.
            const UNIQUEREGION clip(CreateRectRgn(pixels.left - 1, pixels.top - 1, pixels.right + 1,
                                                  pixels.bottom + 1));
            // GDI takes a copy of the region, so the clip object may go at the end of the
            // function.
            SelectClipRgn(context.GetDC(), clip.get());
            CSolidFill paper(GreWhite);
            // The fill names the whole page, but the clip keeps it to the area. Without it the old
            // letters would stay under the new ones.
            context.FillRect(kEverything, &paper);
            symbol->Draw(context, 0);
            // The editor draws its caret and highlight into the same context later, and a clip
            // left behind would cut them off.
            SelectClipRgn(context.GetDC(), nullptr);
        }

        static std::vector<uint32_t> PixelsOf(const CDCRenderContext& context)
        {
            std::vector<uint32_t> pixels;
            for (POINT at{0, 0}; at.y < kHeight; ++at.y) {
                for (at.x = 0; at.x < kWidth; ++at.x)
                    pixels.push_back(GetPixel(context.GetDC(), at.x, at.y));
            }
            return pixels;
        }

        // The order of the members matters: the window is made from this context, and the editor
        // draws into the window. Members are destroyed in reverse, so the editor closes while the
        // window and the symbol still exist.
        const CDCRenderContext screen{"display", nullptr, nullptr, nullptr};
        const CRefHandle<CTextSymbol> symbol;
        CMemoryRenderContext window;

    public:
        // Optional, because it can be made only after the constructor body has set the transform
        // and painted the first picture.
        std::optional<CTextEditor> editor;
    };

    // The text with | at the caret, and [ where the selection began.
    static std::string Show(CTextObject& text, CTextEditor& editor)
    {
        std::string shown = text.GetText();
        const TEXTSELECTION at = editor.GetSelectionPosition();
        // Turns a paragraph and a position in it into an index of the whole string, by stepping
        // over one \x12 for each paragraph before. In "ab\x12cd", paragraph 1 and position 2 give
        // 3 + 2 = 5.
        const auto find = [&](int32_t paragraph, int32_t position) {
            size_t start = 0;
            for (; paragraph > 0; --paragraph)
                start = shown.find('\x12', start) + 1;
            return start + size_t(position);
        };
        // Both indexes are found before anything is inserted, since the marks would shift them.
        const size_t anchor = find(at.anchorParagraph, at.anchorPosition);
        const size_t caret = find(at.caretParagraph, at.caretPosition);
        shown.insert(caret, "|");
        // The caret mark already stands in the string and pushes a later anchor on by one. With
        // "abcd", the anchor at 4 and the caret at 2, the result is "ab|cd[". Without a selection
        // there is no bracket.
        if (anchor != caret) shown.insert(anchor + (anchor > caret), "[");
        std::ranges::replace(shown, '\x12', '/');
        return shown;
    }
};

// An envelope is a fixed shape which the text is stretched to fill. Typing may therefore change
// the letters, but hardly the bounds of the symbol.
TEST_F(TextEditing, FillsTheEnvelopeWithWhatIsTyped)
{
    for (const PLACE place : {FREE, VERTICAL, ON_PATH}) {
        SCOPED_TRACE(place);
        const TextRef text = MakeText("word");
        Place(*text, place);
        const CRefHandle<CTextSymbol> symbol(new CTextSymbol(text.Get()));
        MESHWARP mesh;
        MeshInit(mesh, symbol->GetBounds(), 1, 1, false);
        mesh.grid[1].x += 9000;
        mesh.grid[3].x += 9000;
        XFORMENTRY envelope;
        MeshListAppend(envelope.meshes, mesh);
        symbol->SetTransform(envelope);
        const RECT old = symbol->GetBounds();
        CTextEditor editor(*text);
        // The four steps build on each other: "words and words", then nothing, then "more" and "of
        // them" in two paragraphs. The last deletes the second line, joins it to the first,
        // deletes that too and types "word" again.
        for (const char* const keys :
             {"{End}s and words", "{Home}{S-End}{Delete}", "more{Enter}of them",
              "{S-Home}{Back}{Back}{S-Home}{Back}word"}) {
            Press(editor, keys);
            // An empty text has no extent that could be compared with the envelope.
            if (text->GetText().empty()) continue;
            EXPECT_NEAR(symbol->GetBounds().left, old.left, 1000) << keys;
            EXPECT_NEAR(symbol->GetBounds().right, old.right, 1000) << keys;
        }
        EXPECT_EQ(text->GetText(), "word");
        // While the words differ, 1000 units of tolerance are allowed. With the first word back
        // the bounds have to be exactly the old ones, so nothing may add up over the edits.
        EXPECT_EQ(symbol->GetBounds(), old);
    }
}

TEST_F(TextEditing, FollowsTheKeys)
{
    // The caret starts before the first letter. Paragraphs are given with \r and shown with a
    // slash. Control with an arrow stops at the first letters of words and passes over signs: two
    // steps right in "(one). \"two!\" ..." reach the t of two, and two steps left from the end
    // reach the o of one.
    const struct {
        const char *text, *keys, *shown;
    } cases[] = {
        {"", "ab{Enter}c", "ab/c|"},
        {"abc", "{Right}x{Back}{Back}", "|bc"},
        {"abc", "{End}{Back}{Home}{Delete}", "|b"},
        {"ab\rcd", "{Down}{Back}", "ab|cd"},
        {"ab\rcd", "{End}{Delete}", "ab|cd"},
        {"abcd", "{Right}{S-Right}{S-Right}", "a[bc|d"},
        {"abcd", "{Right}{S-Right}{S-Right}{Back}", "a|d"}, // and not the a
        {"abcd", "{Right}{S-Right}{S-Right}{Delete}", "a|d"},
        {"abcd", "{Right}{S-Right}{S-Right}xy", "axy|d"},
        {"abcd", "{End}{S-Left}{S-Left}{S-Left}{S-Right}", "ab|cd["},
        {"ab\rcd\ref", "{Right}{S-Down}{S-Down}", "a[b/cd/e|f"},
        {"ab\rcd\ref", "{Right}{S-Down}{S-Down}{Enter}", "a/|f"},
        {"ab\rcd", "{C-End}{S-C-Home}", "|ab/cd["},
        {"one two three", "{C-Right}{C-Right}", "one two |three"},
        {"one two three", "{C-Right}{C-Right}{C-Right}{C-Left}{C-Left}", "one |two three"},
        {"one two three", "{C-Right}{S-C-Right}", "one [two |three"},
        {"one two three", "{C-Right}{C-Delete}", "one |three"},
        {"one two three", "{C-Right}{Right}{C-Delete}", "one t| three"},
        {"one two three", "{C-End}{C-Delete}{C-Left}{C-Delete}", "one two |"},
        {"one two three", "{C-End}{C-Back}{C-Back}", "one |"},
        {"one two\rthree", "{C-End}{C-Back}{C-Back}", "one two|"}, // the word, then the line end
        {"(one). \"two!\" ...", "{C-Right}{C-Right}", "(one). \"|two!\" ..."},
        {"(one). \"two!\" ...", "{C-Right}{C-Right}{C-Right}{C-Right}", "(one). \"two!\" ...|"},
        {"(one). \"two!\" ...", "{C-End}{C-Left}{C-Left}", "(|one). \"two!\" ..."},
        {"(one). \"two!\" ...", "{C-End}{C-Left}{S-C-Left}{S-C-Left}", "|(one). \"[two!\" ..."},
        {"one\r- two", "{C-End}{C-Back}{C-Back}", "one/|"}, // and no word of the line before
        {"I don't know", "{C-End}{C-Left}{C-Back}", "I |know"},
        {"I don\x92t know", "{C-Right}{C-Right}", "I don\x92t |know"},
        {"the dogs' 'own'", "{C-End}{C-Left}{S-C-Left}", "the |dogs' '[own'"},
        {"ab\rcd\ref", "{C-Down}{Right}{C-Up}{C-Up}", "|ab/cd/ef"},
        {"ab\rcd", "{C-Down}{C-Down}", "ab/cd|"},
        {"abcd", "{Insert}xy{Back}{Insert}z", "xz|cd"},
        {"ab\rcd", "{Insert}xyz", "xyz|/cd"}, // no further than the paragraph
        {"ab", "{Tab}c", "c|ab"},             // without tab stops
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.text) + " " + c.keys);
        // A new text and editor for each row, so that neither the caret nor the overwriting
        // switched on by {Insert} reaches the next one.
        const TextRef text = MakeText(c.text);
        CTextEditor editor(*text);
        Press(editor, c.keys);
        EXPECT_EQ(Show(*text, editor), c.shown);
    }
}

// The same byte is a letter in one character set and a sign in another. Were a byte of the word
// taken for a sign, the caret would stop within the word.
TEST_F(TextEditing, FindsWordsByTheLettersOfTheirFont)
{
    const struct {
        uint8_t charSet;
        const char* word;
    } cases[] = {
        {0, "c\x9Cur"},                // oe in one letter
        {204, "\xEE\xE1\xFA\xB8\xEC"}, // Russian, with its e with two dots
        {238, "\xB3\xF3\x9C\xE6"},     // Polish, with l and s of its own
        {161, "\xA2\xED\xF9"},         // Greek, with an accent on its capital
    };
    for (const auto& [charSet, word] : cases) {
        SCOPED_TRACE(int(charSet));
        // The word stands twice with a comma and a blank between, so the second begins at length +
        // 2. For the four letters of the first case that is 6, reached both from the start and,
        // backwards, from the end at 10.
        const std::string words = std::string(word) + ", " + word;
        const auto length = int32_t(std::strlen(word));
        const TextRef text = MakeText(words);
        FONTREC font = *text->GetFontRecord();
        font.charSet = charSet;
        // The character set is in place before the editor opens, and the record is a copy, so the
        // rest of the font stays as MakeText set it.
        text->SetFontRecord(&font);
        CTextEditor editor(*text);
        Press(editor, "{C-Right}");
        EXPECT_EQ(editor.GetCaretPosition(), length + 2);
        Press(editor, "{C-End}{C-Left}");
        EXPECT_EQ(editor.GetCaretPosition(), length + 2);
    }
}

TEST_F(TextEditing, FindsTheLineBesideTheMouse)
{
    for (const PLACE place : {FREE, FRAMED, VERTICAL_IN_FRAME}) {
        const TextRef text = MakeText("a longer line\rto\ra long line");
        Place(*text, place);
        CTextEditor editor(*text);
        // The caret goes to the end of "to", the short middle line. The longer lines above and
        // below reach further, so a search by the nearest letter could end in one of them.
        editor.SetSelectionPosition({1, 2, 1, 2});
        const RECT end = editor.GetSelectionBox();
        const bool isVertical = place == VERTICAL_IN_FRAME;
        // Three to seven tenths keep clear of the edges, where the neighbouring line might rightly
        // be found.
        for (const int32_t part : {3, 4, 5, 6, 7}) { // of ten, from the line's top
            // Vertical lines run downwards and follow each other to the left, so a line's top is
            // its right side. With a box from 6000 to 10000 and part 3, x is 10000 - 1200 = 8800,
            // and the point lies below the line's end instead of to the right of it.
            const POINT beside{
                isVertical ? end.right - (end.right - end.left) * part / 10 : end.right + 15000,
                isVertical ? end.bottom + 15000 : end.top + (end.bottom - end.top) * part / 10};
            editor.OnMouseDown(beside);
            EXPECT_EQ(Show(*text, editor), "a longer line/to|/a long line") << place << part;
        }
    }
}

// The letter is 12000 high, and several ordinary lines of the frame run beside it. A click at any
// height of it has to find the letter, though it belongs to the first line.
TEST_F(TextEditing, FindsALargeFirstLetterBesideAllOfItsLines)
{
    const TextRef text = MakeText("Once upon a time");
    Place(*text, FRAMED);
    CHARFORMATREC initial;
    initial.font = *text->GetFontRecord();
    initial.font->height = 12000;
    CTextEditor editor(*text);
    editor.SetSelectionPosition({0, 0, 0, 1});
    editor.ApplyCharFormat(initial, CHARFIELD_FONT);
    const RECT letter = editor.GetSelectionBox();
    EXPECT_GT(letter.bottom - letter.top, 10000);
    // One point near the letter's top and one near its bottom. Pressing at its left side and
    // letting go at its right side selects just the letter, whichever of the lines lies beside
    // that height.
    for (const int32_t y : {letter.top + 1000, letter.bottom - 1000}) {
        editor.OnMouseDown({letter.left + 1000, y});
        editor.OnMouseUp({letter.right - 1000, y});
        EXPECT_EQ(Show(*text, editor), "[O|nce upon a time");
    }
}

// As a level text, but turned about the corner of its first letter.
TEST_F(TextEditing, TurnsItsCaretWithTheLines)
{
    for (const uint16_t angle : {300, 900, 1800, 2700}) {
        for (const bool isFramed : {false, true}) {
            SCOPED_TRACE(testing::Message() << angle << ' ' << isFramed);
            // The level text supplies the expected places. Both begin at the same point, so one
            // turn about that point carries each place of the one to that of the other.
            const TextRef level = MakeText("one\rlonger", {20000, 20000});
            const TextRef turned = MakeText("one\rlonger", {20000, 20000});
            FONTREC font;
            font.escapement = angle;
            turned->ApplyFont(font, FONTFIELD_ESCAPEMENT);
            if (isFramed) {
                for (const TextRef& text : {level, turned})
                    text->SetFrame(*new CRectShape({20000, 20000, 40000, 35000}));
            }
            CTextEditor expected(*level), editor(*turned);
            // Read before the selection is moved, as this box has to be that of the first letter,
            // whose upper left corner is the centre of the turn.
            const RECT first = expected.GetSelectionBox();
            const AFFINEMATRIX turn = GreGetTextTurn(angle, {first.left, first.top});
            for (const TEXTSELECTION& place :
                 {TEXTSELECTION{0, 2, 0, 2}, TEXTSELECTION{1, 4, 1, 4}}) {
                expected.SetSelectionPosition(place);
                // The middle of the level caret is turned and then clicked in the turned text. The
                // click has to find the same position, and the caret drawn there has to lie where
                // the click was, so both directions of the conversion are tested.
                POINT middle = GeoRectCentre(expected.GetSelectionBox());
                XformTransformPoints(turn, {&middle, 1});
                editor.OnMouseDown(middle);
                EXPECT_EQ(editor.GetSelectionPosition(), place);
                constexpr int32_t kNear = 600; // the highlight begins a little below the corner
                const POINT caret = GeoRectCentre(editor.GetSelectionBox());
                EXPECT_NEAR(caret.x, middle.x, kNear);
                EXPECT_NEAR(caret.y, middle.y, kNear);
            }
        }
    }
}

// The same words in the same place as a text that was set, and a label is one again.
TEST_F(TextEditing, LeavesTheTextAsIfItHadBeenSet)
{
    for (const uint32_t alignment : {TEXTALIGN_LEFT, TEXTALIGN_CENTRE}) {
        for (const char* words : {"label", "two\rlines"}) {
            const TextRef typed = MakeText("old"), set = MakeText("old");
            typed->SetAlignment(alignment);
            set->SetAlignment(alignment);
            {
                // The block closes the editor before anything is compared, since closing is what
                // may make the text a label again.
                CTextEditor editor(*typed);
                editor.SelectParagraph(0, false);
                EXPECT_TRUE(editor.TypeText(words));
            }
            set->SetText(words);
            EXPECT_EQ(typed->GetText(), set->GetText());
            const RECT a = BoundsOf(*typed), b = BoundsOf(*set);
            EXPECT_NEAR(a.left, b.left, 60);
            EXPECT_NEAR(a.bottom, b.bottom, 60);
            // A label is a left-aligned text of one line. Only "label" begins with an l, so of the
            // four combinations one ends without a frame, and the centred or two-line texts keep
            // theirs.
            const bool isLabel = alignment == TEXTALIGN_LEFT && words[0] == 'l';
            EXPECT_EQ(typed->frame == nullptr, isLabel);
        }
    }
}

TEST_F(TextEditing, MeasuresLabelsAsTheyLookWhileItIsOpen)
{
    const TextRef label = MakeText("label");
    FONTREC font = *label->GetFontRecord();
    font.flags |= FONT_UNDERLINE;
    label->SetFontRecord(&font);
    CTextSymbol symbol(label.Get());
    // The second turn goes on with the same label, now right-aligned and with another fit mode, so
    // the measures are compared for both settings.
    for (const bool isAligned : {false, true}) {
        if (isAligned) {
            label->SetAlignment(TEXTALIGN_RIGHT);
            label->SetFitMode(TEXTFIT_ABOVE);
            symbol.Changed();
        }
        const RECT closed = symbol.GetBounds();
        {
            // Opening changes the bounds, and Changed must not bring back the closed ones while
            // the editor is there. After the block they have to be the old ones again, with no
            // frame left on the label.
            const CTextEditor editor(*label);
            const RECT open = symbol.GetBounds();
            symbol.Changed();
            EXPECT_EQ(symbol.GetBounds(), open);
            EXPECT_NE(open, closed);
        }
        EXPECT_EQ(symbol.GetBounds(), closed);
        EXPECT_FALSE(label->frame);
    }
    // Here something is edited before closing. The doubled height is applied to all five letters,
    // and the bounds measured while the editor is open have to stay when it goes.
    std::optional<CTextEditor> editor(*label);
    editor->SetSelectionPosition({0, 0, 0, 5});
    font.height *= 2;
    EXPECT_TRUE(editor->ApplyFont(font, FONTFIELD_HEIGHT));
    const RECT larger = symbol.GetBounds();
    editor.reset();
    EXPECT_EQ(symbol.GetBounds(), larger);
}

TEST_F(TextEditing, LeavesTheWordsOfALabelInTheirPlace)
{
    CDCRenderContext context("display", nullptr, nullptr, nullptr);
    // Takes the bounds of the letters' contours, not those that the text reports. Opening an
    // editor may change the measured box, and this shows whether the ink itself moved.
    const auto inkOf = [&](CDrawingText& text) {
        TEXTOUTLINES outlines;
        RECT box = kEmptyRect;
        EXPECT_TRUE(text.GetOutlines(context, outlines));
        for (const SHAPEREC& contour : outlines.contours.shapes)
            GeoBoundsAddPoints(box, contour.points);
        return box;
    };
    for (const uint32_t fitMode : {TEXTFIT_MIDDLE, TEXTFIT_BELOW, TEXTFIT_ABOVE}) {
        for (const uint32_t alignment : {TEXTALIGN_CENTRE, TEXTALIGN_LEFT, TEXTALIGN_RIGHT}) {
            for (const int32_t anchorMode : {0, 1}) {
                const TextRef label = MakeText("label "); // whose blank counts, too
                label->SetFitMode(fitMode);
                label->SetAlignment(alignment);
                label->anchorMode = anchorMode;
                const RECT before = inkOf(*label);
                // The editor is the whole body of the loop, so it is opened and closed twice
                // without an edit. A shift that one opening leaves would show, and so would one
                // that comes from opening a text already opened once.
                for (int opened = 0; opened < 2; ++opened)
                    const CTextEditor editor(*label);
                EXPECT_EQ(inkOf(*label), before) << fitMode << ' ' << alignment << anchorMode;
            }
        }
    }
}

TEST_F(TextEditing, KeepsLinesApartWhateverFontIsChosenNext)
{
    for (const uint32_t fitMode : {1, 2, 3, 4, 5}) {
        const TextRef text = MakeText("one\rtwo\rthree");
        text->SetFitMode(fitMode);
        CTextEditor editor(*text);
        // A letter is typed and deleted before the bounds are taken, so that both measurements are
        // of a text that has been edited.
        Press(editor, "x{Back}");
        const RECT before = BoundsOf(*text);
        FONTREC large = *text->GetFontRecord();
        large.height *= 3;
        // Nothing is selected, so the tripled height is for letters typed next. Once such a letter
        // is typed and deleted, the lines have to stand as before, in each of the five fit modes.
        EXPECT_TRUE(editor.ApplyFont(large, FONTFIELD_HEIGHT));
        Press(editor, "{Home}x{Back}");
        EXPECT_EQ(BoundsOf(*text), before) << fitMode;
    }
}

// A host that paints again what the editor tells it to has the picture of the whole text. The
// highlight comes and goes without a trace.
TEST_F(TextEditing, KeepsTheWindowTrue)
{
    for (const PLACE place : kPlaces) {
        SCOPED_TRACE(place);
        // A vertical text adds its lines to the left, so it begins further to the right to leave
        // room for them within the window.
        const TextRef text = MakeText("one two", {place == VERTICAL ? 30000 : 5000, 5000});
        Place(*text, place);
        CTextWindow window(*text);
        CTextEditor& editor = *window.editor;
        // The empty string checks the window as the opened editor leaves it. The later ones go on
        // from there, and the window is compared after each.
        for (const char* keys : {"", "{End} three four", "{Home}{S-C-Right}", "{S-Down}",
                                 "{Delete}x", "{Enter}", "{Down}{Enter}yy{Up}{Up}{Insert}",
                                 "{Insert}{Delete}", "{C-End}W", "{Back}", "{Enter}second line"}) {
            SCOPED_TRACE(keys);
            Press(editor, keys);
            EXPECT_TRUE(window.IsTrue());
        }
        // From a line's start to the line before, and back over where it began.
        editor.SelectParagraph(editor.GetParagraphCount() - 1, false);
        const RECT line = editor.GetSelectionBox();
        editor.OnMouseDown({line.left, line.bottom - 1000});
        // The first point lies in the line above, the second in the line where the button went
        // down. The selection thus turns about its anchor, and what was highlighted on the way has
        // to be cleared.
        for (const POINT point : {POINT{line.left + 3000, line.top - 2000},
                                  POINT{line.left + 3000, line.bottom - 1000}}) {
            editor.OnMouseMove(point);
            EXPECT_TRUE(window.IsTrue());
        }
        editor.OnMouseUp({line.right, line.bottom});
        editor.SelectParagraph(0, false);
        const std::vector<uint32_t> selected = window.GetPixels();
        editor.HideSelection();
        // IsTrue would also hold for an editor that never draws a highlight. Here hiding it has to
        // change the picture.
        EXPECT_NE(window.GetPixels(), selected);
        editor.ShowSelection();
        // Dragging shows a mark of its own at the place of the drop. When the drag leaves, the
        // mark has to go, and the selection has to be what it was during the drag.
        EXPECT_TRUE(editor.OnDragEnter({6000, 6000}) && editor.OnDragOver({9000, 12000}));
        const TEXTSELECTION kept = editor.GetSelectionPosition();
        const std::vector<uint32_t> dragged = window.GetPixels();
        editor.OnDragLeave();
        EXPECT_NE(window.GetPixels(), dragged);
        EXPECT_EQ(editor.GetSelectionPosition(), kept);
    }
}

// Letters that hang over into others, underlined blanks, bullets beside the lines, tabs of all
// kinds, and letters and paragraphs of several formats.
TEST_F(TextEditing, PaintsAllThatAnEditChanges)
{
    // The seed is fixed and the numbers are reduced with %, not by a distribution of the library,
    // so each run makes the same edits.
    std::mt19937 random(8);
    // Makes one random change of format at the selection and returns a name for the log of keys.
    // About half of the calls set a height of 4000, 7000 or 10000. The others set the alignment,
    // the indent and two tab stops of random kinds.
    const auto changeFormat = [&](CTextEditor& editor) {
        if (random() % 2) {
            FONTREC font;
            font.height = 4000 + int32_t(random() % 3) * 3000;
            editor.ApplyFont(font, FONTFIELD_HEIGHT);
            return "(font)";
        }
        PARAFORMATREC paragraph;
        paragraph.alignment = int32_t(random() % 7);
        paragraph.leftIndent = int32_t(random() % 2) * 3000;
        paragraph.tabs = {{9000, int32_t(random() % 4), '.'}, {18000, int32_t(random() % 4), '-'}};
        editor.ApplyParaFormat(paragraph,
                               PARAFIELD_ALIGNMENT | PARAFIELD_LEFT_INDENT | PARAFIELD_TABS);
        return "(paragraph)";
    };
    // 8 * 7 = 56 rounds give each place all eight mixtures of underline, bullet and missing line
    // style. Round 37 has place 37 % 7 = 2, FRAMED. 37 / 7 = 5 then makes it underlined, without a
    // bullet, and with CNoLine.
    for (size_t round = 0; round < 8 * kPlaceCount; ++round) {
        const PLACE place = kPlaces[round % kPlaceCount];
        SCOPED_TRACE(std::to_string(round) + " place " + std::to_string(place));
        const TextRef text = MakeText("", {place == VERTICAL ? 30000 : 8000, 8000});
        TEXTFORMAT format(text->format);
        format.styles.font->height = 8000;
        std::strcpy(format.styles.font->face, "Liberation Serif");
        format.styles.font->flags |= FONT_ITALIC | (round / kPlaceCount % 2 ? FONT_UNDERLINE : 0);
        if (round / kPlaceCount / 4 % 2)
            format.styles.line = std::make_unique<CNoLine>(); // the device's letters
        if (round / kPlaceCount / 2 % 2) {
            const CRefHandle<CGroupSymbol> bullet(new CGroupSymbol);
            bullet->children.AddTail(new CShapeSymbol(new CRectShape({0, 0, 2000, 1000})));
            format.paragraph.object = bullet;
        }
        const TEXTRUN runs[] = {{"jolly", format}};
        // The runs bring the format into the text before Place turns it, frames it or sets it on a
        // path.
        text->SetRuns(runs);
        Place(*text, place);
        CTextWindow window(*text);
        std::string typed = "{End}";
        Press(*window.editor, typed);
        for (int edit = 0; edit < 12; ++edit) {
            // Four of the 24 entries are empty, so about one edit in six changes a format instead
            // of pressing a key.
            constexpr const char* kKeys[] = {
                "f",        "j",         "y",      ".",        "W",      " ",
                "{Tab}",    "{Tab}",     "{Back}", "{Delete}", "{Home}", "{End}",
                "{Enter}",  "{C-Right}", "{Up}",   "{Left}",   "{Down}", "{Insert}",
                "{S-Left}", "{S-Up}",    "",       "",         "",       ""};
            const char* const key = kKeys[random() % std::size(kKeys)];
            // An empty key makes the change of format right here, while its name is added to the
            // log. Press then has nothing to send.
            typed += *key ? key : changeFormat(*window.editor);
            Press(*window.editor, key);
            // The first difference ends the test, as all later pictures would carry it along. The
            // message lists every key and format change since the text was made.
            ASSERT_TRUE(window.IsTrue()) << typed;
        }
    }
}

// Each new letter may move others of its line by a pixel.
TEST_F(TextEditing, PaintsSmallLettersThatMove)
{
    const TextRef text = MakeText("");
    TEXTFORMAT format(text->format);
    format.styles.font->height = 2900;
    format.styles.line = std::make_unique<CNoLine>(); // the device's letters
    const TEXTRUN runs[] = {{"A", format}};
    text->SetRuns(runs);
    Place(*text, FRAMED);
    CTextWindow window(*text);
    Press(*window.editor, "{End}");
    for (const char letter : std::string(" letter received in the middle of a line")) {
        // One letter at a time, with a comparison after each. Typed all at once, a later repaint
        // could cover what an earlier one had missed.
        Press(*window.editor, std::string(1, letter));
        EXPECT_TRUE(window.IsTrue()) << text->GetText();
    }
}

TEST_F(TextEditing, PaintsAllThatAnEditChangesInAnEnvelope)
{
    for (const PLACE place : kPlaces) {
        SCOPED_TRACE(place);
        const TextRef text = MakeText("one two\rthree", {place == VERTICAL ? 30000 : 5000, 5000});
        Place(*text, place);
        // The mesh is made from the first words and stays while the text grows and shrinks, so the
        // areas to repaint pass through a bent transform at each edit.
        CTextWindow window(*text, true);
        for (const char* const keys : {"{End}", " three four", "{Home}{S-C-Right}", "{Delete}",
                                       "{C-End}{Enter}and more words", "{Back}", "{Enter}last"}) {
            Press(*window.editor, keys);
            EXPECT_TRUE(window.IsTrue()) << keys;
        }
    }
}

TEST_F(TextEditing, GoesOnInLinkedFrames)
{
    const TextRef first = MakeText("a b c d"), second = MakeText("");
    // With two lines in each frame the chain holds four. The numbers of lines below are chosen
    // against that.
    first->SetFrame(*new CRectShape({0, 0, 20000, 10000})); // two lines
    second->SetFrame(*new CRectShape({30000, 0, 50000, 10000}));
    ASSERT_TRUE(first->FlowInto(*second));
    CTextEditor editor(*first);
    std::vector<const CDrawingText*> painted;
    // The callback names the frame to be painted. Its area is of no interest here, just which
    // members of the chain were asked for.
    editor.repaint = [&](CDrawingText& member, const RECT&) { painted.push_back(&member); };
    const auto paints = [&](const TextRef& text) {
        return std::ranges::find(painted, text.Get()) != painted.end();
    };
    EXPECT_EQ(&editor.GetCaretMember(), first.Get());
    // Three paragraphs in all: the first two fill the first frame, and "f" goes to the second,
    // taking the caret with it.
    Press(editor, "{C-End}{Enter}e{Enter}f");
    EXPECT_TRUE(paints(first) && paints(second));
    EXPECT_EQ(&editor.GetCaretMember(), second.Get());
    EXPECT_GE(editor.GetSelectionBox().left, 30000);
    EXPECT_FALSE(first->HasOverflow());

    // From a letter of the first frame to one of the second.
    EXPECT_TRUE(editor.OnMouseDown({100, 1000}));
    EXPECT_TRUE(editor.OnMouseUp({30100, 1000}));
    EXPECT_EQ(Show(*first, editor), "[a b c d/e/|f");
    painted.clear();
    // The letter replaces everything up to "f" and leaves "xf" in the first frame. The second has
    // lost its line and needs painting too, although the caret is no longer there.
    Press(editor, "x");
    EXPECT_TRUE(paints(first) && paints(second));
    EXPECT_EQ(&editor.GetCaretMember(), first.Get());
    // Five more paragraph ends make six lines, two more than both frames hold.
    Press(editor, "{Enter}{Enter}{Enter}{Enter}{Enter}");
    EXPECT_TRUE(first->HasOverflow());
}

// Two frames on one page, the second moved and turned, and one on the next page where the first is
// on its own.
TEST_F(TextEditing, FindsTheLinkedFrameUnderTheMouse)
{
    std::vector<TextRef> frames;
    std::vector<CRefHandle<CTextSymbol>> symbols;
    // The second matrix maps x, y to 50000 - y, x. The frame of 20000 by 5000 thus lies from 45000
    // to 50000 across and from 0 to 20000 down. The third has the place of the first, as it would
    // on a page of its own.
    for (const AFFINEMATRIX& place :
         {AFFINEMATRIX(), AFFINEMATRIX(0, 1, -1, 0, 50000, 0), AFFINEMATRIX()}) {
        frames.push_back(MakeText(frames.empty() ? "one\rtwo\rthree" : ""));
        frames.back()->SetFrame(*new CRectShape({0, 0, 20000, 5000})); // one line
        if (frames.size() > 1) frames[frames.size() - 2]->FlowInto(*frames.back());
        symbols.push_back(MakeRef<CTextSymbol>(frames.back().Get()));
        symbols.back()->SetTransform(place);
    }
    // Taken back into the second frame, 47000, 100 is the point 100, 3000 at its first letter.
    // 42000, -5000 becomes -5000, 8000, which is outside, but nearer to that frame than to the
    // first.
    const POINT atFirst{100, 3000}, inSecond{47000, 100}, besideSecond{42000, -5000};
    CTextEditor editor(*frames[0]);
    const auto click = [&](POINT point) {
        editor.OnMouseDown(point);
        editor.OnMouseUp(point);
        return Show(*frames[0], editor);
    };
    EXPECT_EQ(click(inSecond), "one/|two/three");
    EXPECT_EQ(click(atFirst), "|one/two/three");
    EXPECT_EQ(click(besideSecond), "one/|two/three");
    Press(editor, "{C-End}");
    // The same point found "one" before. With the caret in the third frame it finds "three", as
    // the first and third lie on top of each other and the caret tells which is meant.
    EXPECT_EQ(click(atFirst), "one/two/|three");
    // An editor can be opened with a point, which sets its caret without a click.
    CTextEditor onNextPage(*frames[2], nullptr, &atFirst);
    EXPECT_EQ(Show(*frames[0], onNextPage), "one/two/|three");
    frames[0]->SetText("one");
    // The text was replaced behind the editor's back, and the second frame is now empty. The click
    // there has to end at the last letter that exists.
    EXPECT_EQ(click(inSecond), "one|");
}

// A host removes what its users edit. The text flows into the frames that are left, and whoever
// edits one that is gone does so without a place on the page.
TEST_F(TextEditing, GoesOnWhenAHostRemovesItsFrames)
{
    constexpr size_t kFrames = 3;
    // All nine pairs of an edited and a removed frame, among them those where the two are the
    // same.
    for (size_t edited = 0; edited < kFrames; ++edited) {
        for (size_t removed = 0; removed < kFrames; ++removed) {
            SCOPED_TRACE(testing::Message() << edited << " edited, without " << removed);
            const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
            CMemoryRenderContext window(screen, 100, 100);
            // From here on the symbols hold the texts, as the reference in the loop below ends
            // with each turn. This also keeps the plain pointer called last valid.
            std::vector<CRefHandle<CTextSymbol>> symbols;
            CDrawingText* last = nullptr;
            for (size_t i = 0; i < kFrames; ++i) {
                const TextRef text = MakeText(i == 0 ? "one two three four\rfive six" : "");
                const auto left = int32_t(i) * 20000;
                text->SetFrame(*new CRectShape({left, 0, left + 10000, 10000})); // two lines
                if (last) last->FlowInto(*text);
                last = text.Get();
                symbols.push_back(MakeRef<CTextSymbol>(text.Get()));
            }
            const auto textOf = [&](size_t i) -> CDrawingText& {
                return static_cast<CDrawingText&>(*symbols[i]->GetTextObject());
            };
            CTextEditor editor(textOf(edited), &window);
            editor.SetSelectionPosition({1, 0, 1, 0});
            // Lets go of the symbol, and its text with it, while the editor is open and its caret
            // stands in the second paragraph.
            symbols[removed] = {};
            const size_t left = removed == 0 ? 1 : 0;
            // The string is in two pieces because \x12f would be read as one longer hexadecimal
            // number, f being a digit.
            EXPECT_EQ(textOf(left).GetText(), "one two three four\x12"
                                              "five six");
            // Back joins the two paragraphs, x goes between them, and a third paragraph with y
            // follows. An editor whose own frame is gone takes the same keys, but nothing of this
            // may reach the frames that are left.
            Press(editor, "{Back}x{C-End}{Enter}y");
            editor.HideSelection();
            editor.ShowSelection();
            if (edited == removed) {
                EXPECT_EQ(textOf(left).GetText(), "one two three four\x12"
                                                  "five six");
            } else {
                EXPECT_EQ(textOf(left).GetText(), "one two three fourxfive six\x12y");
            }
            std::string shown;
            for (const auto& symbol : symbols) {
                // A duplicate holds just the words shown in its own frame. Put together they have
                // to be the whole text, with none lost or shown twice. Paragraph ends are taken
                // out of both, as the parts need not carry those at which they were divided.
                if (symbol) shown += symbol->GetTextObject()->Duplicate()->GetText();
            }
            std::erase(shown, '\x12');
            std::string whole = textOf(left).GetText();
            std::erase(whole, '\x12');
            EXPECT_EQ(shown, whole);
        }
    }
}

TEST_F(TextEditing, TypesInFramesLowerThanALine)
{
    const TextRef text = MakeText(""), next = MakeText("");
    // 1000 units are less than the height of one line, so no line has its full room in any of
    // these frames.
    text->SetFrame(*new CRectShape({0, 0, 20000, 1000}));
    next->SetFrame(*new CRectShape({0, 0, 20000, 1000}));
    const TextRef copy(static_cast<CDrawingText*>(text->Duplicate().Get()));
    ASSERT_TRUE(copy->FlowInto(*next));
    // Three cases: a frame on its own, the first of a chain and the last of one.
    for (CDrawingText* edited : {text.Get(), copy.Get(), next.Get()}) {
        CTextEditor editor(*edited);
        editor.HideSelection();
        editor.ShowSelection();
        Press(editor, "ab{Left}{Back}");
        EXPECT_EQ(edited->GetText(), "b");
        // The copy and the next frame share one text, so it has to be emptied again, or the next
        // turn would not end with just "b".
        editor.SelectParagraph(0, false);
        Press(editor, "{Back}");
    }
}

TEST_F(TextEditing, ShowsACaretWhereNoParagraphIsLeft)
{
    const TextRef first = MakeText("all"), second = MakeText("");
    FONTREC font = *second->GetFontRecord();
    first->SetFrame(*new CRectShape({0, 0, 20000, 10000}));
    second->SetFrame(*new CRectShape({30000, 0, 50000, 10000}));
    ASSERT_TRUE(first->FlowInto(*second));
    first->SetText("taken along");
    // The words have gone with the chain, and the frame that leaves it keeps no paragraph. The
    // caret then has to take its size from the text's own font, set to 30000 below.
    second->LeaveFrame();
    font.height = 30000;
    second->SetFontRecord(&font);
    CTextEditor editor(*second);
    EXPECT_GT(GeoRectExtent(editor.GetSelectionBox()).cy, 20000);
}

TEST_F(TextEditing, TellsAHostThatListens)
{
    const TextRef first = MakeText("one two"), second = MakeText("");
    first->SetFrame(*new CRectShape({0, 0, 20000, 5000})); // one line each
    second->SetFrame(*new CRectShape({0, 60000, 20000, 65000}));
    ASSERT_TRUE(first->FlowInto(*second));
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext window(screen, 100, 100);
    window.SetResolution(kUnitsPerInch);
    CTextEditor editor(*first, &window);
    std::vector<uint32_t> told;
    uint32_t answer = 0;
    // The callback writes bold and an indent into the notice each time, but these count only if
    // the answer asks for them. With 0 the letters stay at 400. The member is set for NOTICE_FRAME
    // alone.
    editor.notify = [&](const EDITNOTICE& notice) {
        told.push_back(notice.kind);
        EXPECT_EQ(notice.member, notice.kind == NOTICE_FRAME ? &editor.GetCaretMember() : nullptr);
        notice.format.styles.font->weight = 700;
        notice.format.paragraph.leftIndent = 500;
        return answer;
    };
    using KINDS = std::vector<uint32_t>;
    const auto toldBy = [&](const char* keys) {
        told.clear();
        Press(editor, keys);
        return told;
    };
    EXPECT_EQ(toldBy("{Right}"), KINDS{NOTICE_FORMAT});
    EXPECT_EQ(toldBy("x"), KINDS{});
    // The second line belongs to the second frame, which begins at 60000, outside the small
    // window. Hence one notice for the new frame and one for a caret that cannot be seen.
    EXPECT_EQ(toldBy("{End}{Enter}"), (KINDS{NOTICE_FRAME, NOTICE_OUT_OF_SIGHT}));
    EXPECT_EQ(toldBy("{Enter}{Home}"), (KINDS{NOTICE_OVERFLOW, NOTICE_OVERFLOW}));

    // The host makes what the mouse has selected bold, and indents its paragraph.
    const auto select = [&] {
        told.clear();
        editor.OnMouseDown({0, 3000});
        editor.OnMouseUp({6000, 3000});
        return told;
    };
    EXPECT_EQ(select(), (KINDS{NOTICE_OVERFLOW, NOTICE_LAST_RUN}));
    EXPECT_EQ(editor.GetFormat().format.GetFont().weight, 400);
    // From now on the answer takes over both the letters and the paragraph of the notice.
    answer = ANSWER_LETTERS | ANSWER_PARAGRAPH;
    select();
    const SELECTEDFORMAT selected = editor.GetFormat();
    EXPECT_EQ(selected.format.GetFont().weight, 700);
    EXPECT_EQ(selected.format.paragraph.leftIndent, 500);
    // At the end of the line the weight is 400 again, since only the selected letters became bold.
    // The indent stays, as it belongs to the whole paragraph.
    Press(editor, "{End}");
    EXPECT_EQ(editor.GetFormat().format.GetFont().weight, 400);
    EXPECT_EQ(editor.GetFormat().format.paragraph.leftIndent, 500);

    CHARFORMATREC high;
    high.font = *first->GetFontRecord();
    high.font->height = 40000;
    told.clear();
    // A letter 40000 high has no room in a frame of 5000. The call fails, and the host hears of
    // the refusal and of nothing else.
    EXPECT_FALSE(editor.ApplyCharFormat(high, CHARFIELD_FONT));
    EXPECT_EQ(told, KINDS{NOTICE_FONT_REFUSED});
}

TEST_F(TextEditing, GoesOnWhenAHostChangesTheTextThatItIsToldAbout)
{
    for (const uint32_t kind : {NOTICE_FORMAT, NOTICE_OVERFLOW, NOTICE_LAST_RUN, NOTICE_FRAME}) {
        const TextRef first = MakeText("one two"), second = MakeText("");
        first->SetFrame(*new CRectShape({0, 0, 20000, 5000}));
        second->SetFrame(*new CRectShape({30000, 0, 50000, 5000}));
        ASSERT_TRUE(first->FlowInto(*second));
        CTextEditor editor(*first);
        bool isTold = false;
        editor.notify = [&](const EDITNOTICE& notice) -> uint32_t {
            // The text is replaced in the middle of the edit that caused the notice, so each
            // position the editor held before may be gone. The answer then even asks it to apply a
            // format to that text.
            if (notice.kind == kind) first->SetText("new");
            isTold |= notice.kind == kind;
            return ANSWER_LETTERS | ANSWER_PARAGRAPH;
        };
        Press(editor, "{End}{Enter}x{Enter}");
        editor.OnMouseDown({0, 3000});
        editor.OnMouseUp({6000, 3000});
        EXPECT_TRUE(isTold) << kind;
        EXPECT_EQ(first->GetText().substr(0, 3), "new") << kind;
    }
}

TEST_F(TextEditing, GoesOnWhenAHostRemovesTheFrameThatRefusesAFont)
{
    const TextRef first = MakeText("one two"), second = MakeText("");
    first->SetFrame(*new CRectShape({0, 0, 20000, 5000}));
    second->SetFrame(*new CRectShape({30000, 0, 50000, 5000}));
    ASSERT_TRUE(first->FlowInto(*second));
    CRefHandle<CTextSymbol> symbol = MakeRef<CTextSymbol>(first.Get());
    CTextEditor editor(*first);
    editor.SelectParagraph(0, false);
    // The frame is taken away while ApplyCharFormat is still at work on it. The call has to return
    // its refusal, and the words have to turn up in the frame that is left.
    editor.notify = [&](const EDITNOTICE&) -> uint32_t {
        symbol = {};
        return 0;
    };
    CHARFORMATREC high;
    high.font = *first->GetFontRecord();
    high.font->height = 40000;
    EXPECT_FALSE(editor.ApplyCharFormat(high, CHARFIELD_ALL));
    EXPECT_EQ(second->GetText(), "one two");
}

TEST_F(TextEditing, GoesOnWhenAHostChangesTheTextThatItPaints)
{
    std::vector<TextRef> frames;
    for (int32_t i = 0; i < 5; ++i) {
        frames.push_back(MakeText(i == 0 ? "one" : ""));
        frames.back()->SetFrame(*new CRectShape({i * 30000, 0, i * 30000 + 20000, 5000}));
        if (i > 0) frames[size_t(i) - 1]->FlowInto(*frames.back());
    }
    CTextEditor editor(*frames[0]);
    // Each painted frame gets new runs from within the callback, so the chain flows anew while the
    // editor is still going through its frames. The last of the five has to show what was set.
    editor.repaint = [&](CDrawingText& member, const RECT&) {
        const TEXTRUN runs[] = {{"more\rthan\rwas\rtold\rbefore", member.format}};
        member.SetRuns(runs);
    };
    Press(editor, "{Enter}");
    EXPECT_EQ(frames[4]->GetText().substr(0, 5), "more\x12");
}

TEST_F(TextEditing, FormatsWhatIsSelected)
{
    const TextRef text = MakeText("one two\rthree");
    CTextEditor editor(*text);
    // Weight and height both differ from the text's, but just the weight is named in the first
    // mask. The height must therefore stay at 4000. The paragraph format tests the same with
    // firstLines.
    FONTREC bold = *text->GetFontRecord();
    bold.weight = 700;
    bold.height = 9999;
    PARAFORMATREC indented;
    indented.leftIndent = 500;
    indented.firstLines = 2;
    // Selects a part of one paragraph and returns its weight with the mask of fields that are not
    // the same throughout. For "one two" with the second word bold, that is 400 together with
    // FONTFIELD_WEIGHT.
    const auto weightsAt = [&](int32_t paragraph, int32_t from, int32_t to) {
        editor.SetSelectionPosition({paragraph, from, paragraph, to});
        const SELECTEDFORMAT selected = editor.GetFormat();
        return std::pair(int(selected.format.GetFont().weight), selected.fontFields);
    };
    EXPECT_TRUE(editor.SetSelectionPosition({0, 4, 0, 7}));
    EXPECT_TRUE(editor.ApplyFont(bold, FONTFIELD_WEIGHT));
    EXPECT_EQ(weightsAt(0, 0, 4), (std::pair{400, 0u}));
    EXPECT_EQ(weightsAt(0, 4, 7), (std::pair{700, 0u}));
    EXPECT_EQ(weightsAt(0, 0, 7), (std::pair{400, uint32_t{FONTFIELD_WEIGHT}}));
    EXPECT_EQ(text->GetFontRecord()->weight, 700); // of what others add
    EXPECT_EQ(text->GetFontRecord()->height, 4000);

    // Paragraphs change as a whole, wherever the caret stands.
    EXPECT_TRUE(editor.SetSelectionPosition({0, 1, 0, 1}));
    EXPECT_TRUE(editor.ApplyParaFormat(indented, PARAFIELD_LEFT_INDENT));
    PARAFORMATREC found;
    // 1 and 2 are the two paragraphs, and 3 is past the end and fails. 0 and -1 find the first one
    // too, where the caret stands.
    for (const int32_t number : {0, -1, 1}) {
        found = {};
        EXPECT_TRUE(editor.GetParaFormatAt(found, number));
        EXPECT_EQ(found.leftIndent, 500);
        EXPECT_EQ(found.firstLines, 0u);
    }
    EXPECT_TRUE(editor.GetParaFormatAt(found, 2));
    EXPECT_EQ(found.leftIndent, 0);
    EXPECT_FALSE(editor.GetParaFormatAt(found, 3));
    EXPECT_EQ(weightsAt(0, 4, 7).first, 700);

    // Letters typed next: until the caret moves.
    editor.SetSelectionPosition({1, 5, 1, 5});
    CHARFORMATREC raised;
    raised.flags = CHAR_SUPERSCRIPT;
    // Two changes at the same caret add up: the letters typed next are both bold and raised, while
    // the one before them keeps its weight.
    EXPECT_TRUE(editor.ApplyFont(bold, FONTFIELD_WEIGHT));
    EXPECT_TRUE(editor.ApplyCharFormat(raised, CHARFIELD_FLAGS));
    Press(editor, "xy");
    EXPECT_EQ(Show(*text, editor), "one two/threexy|");
    EXPECT_EQ(weightsAt(1, 4, 5).first, 400);
    EXPECT_EQ(weightsAt(1, 5, 7), (std::pair{700, 0u}));
    EXPECT_EQ(editor.GetFormat().format.character.flags, CHAR_SUPERSCRIPT);
    Press(editor, "{End}{Enter}");
    EXPECT_TRUE(editor.ApplyFont(bold, FONTFIELD_HEIGHT)); // of an empty paragraph
    // The height was given to the empty paragraph itself, so moving away and back does not lose
    // it, unlike a format that waits at the caret.
    Press(editor, "{Left}{Right}z");
    EXPECT_EQ(editor.GetFormat().format.GetFont().height, 9999);

    // A free text has one alignment, and none that fills lines.
    const RECT before = BoundsOf(*text);
    // The mode that fills lines is refused, and the text stays left-aligned. Right alignment is
    // accepted and turns the text about its anchor, so its right edge comes to where its left edge
    // was.
    indented.alignment = 3;
    editor.ApplyParaFormat(indented, PARAFIELD_ALIGNMENT);
    EXPECT_EQ(text->GetAlignment(), TEXTALIGN_LEFT);
    indented.alignment = TEXTALIGN_RIGHT;
    editor.ApplyParaFormat(indented, PARAFIELD_ALIGNMENT);
    EXPECT_NEAR(BoundsOf(*text).right, before.left, 300);

    // A large first letter has to find room.
    text->SetFrame(*new CRectShape({0, 0, 30000, 30000}));
    raised.font = bold;
    editor.SetSelectionPosition({0, 2, 0, 3});
    EXPECT_TRUE(editor.ApplyCharFormat(raised, CHARFIELD_FONT));
    EXPECT_EQ(editor.GetFormat().format.character.flags, 0);
    raised.font->height = 40000;
    EXPECT_FALSE(editor.ApplyCharFormat(raised, CHARFIELD_FONT));
    EXPECT_FALSE(editor.GetFormat().format.character.font);
}

TEST_F(TextEditing, TypesLettersThatLookLikeThoseTheyReplace)
{
    // "two" is made bold first. Letters take the look of the first one they replace, so a
    // selection from the blank on gives 400. With nothing selected they follow the letter before
    // the caret, and when overwriting, those they take the place of.
    const struct {
        TEXTSELECTION selected;
        const char *keys, *text;
        uint16_t weight;
    } cases[] = {
        {{0, 4, 0, 7}, "xy", "one xy|/three", 700},
        {{1, 2, 0, 4}, "xy", "one xy|ree", 700}, // backwards, and over the end of the paragraph
        {{0, 3, 0, 5}, "xy", "onexy|wo/three", 400},
        {{0, 4, 0, 4}, "xy", "one xy|two/three", 400},
        {{0, 4, 0, 4}, "{Insert}xy", "one xy|o/three", 700},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.text);
        const TextRef text = MakeText("one two\rthree");
        CTextEditor editor(*text);
        FONTREC bold;
        bold.weight = 700;
        editor.SetSelectionPosition({0, 4, 0, 7});
        editor.ApplyFont(bold, FONTFIELD_WEIGHT);
        editor.SetSelectionPosition(test.selected);
        Press(editor, test.keys);
        EXPECT_EQ(Show(*text, editor), test.text);
        EXPECT_EQ(editor.GetFormat().format.GetFont().weight, test.weight);
    }
}

TEST_F(TextEditing, JoinsParagraphsInTheFormatOfTheFirstWords)
{
    // The second of three paragraphs is indented, and the first is empty. A joined paragraph takes
    // the format of the first one that still has words. If all of "item" is replaced along with
    // the start of "plain", what is left is "ain", and the indent is 0.
    const struct {
        TEXTSELECTION selected;
        const char *keys, *text;
        int32_t leftIndent;
    } cases[] = {
        {{0, 0, 0, 0}, "{Delete}", "|item/plain", 500},
        {{1, 0, 1, 0}, "{Back}", "|item/plain", 500},
        {{0, 0, 1, 2}, "x", "x|em/plain", 500},
        {{1, 0, 2, 2}, "x", "/x|ain", 0},
        {{2, 0, 2, 0}, "{Back}", "/item|plain", 500},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.text);
        const TextRef text = MakeText("\ritem\rplain");
        CTextEditor editor(*text);
        PARAFORMATREC format;
        format.leftIndent = 500;
        editor.SetSelectionPosition({1, 0, 1, 0});
        editor.ApplyParaFormat(format, PARAFIELD_LEFT_INDENT);
        editor.SetSelectionPosition(test.selected);
        Press(editor, test.keys);
        EXPECT_EQ(Show(*text, editor), test.text);
        Press(editor, "{Home}{S-End}");
        const SELECTEDFORMAT joined = editor.GetFormat();
        EXPECT_EQ(joined.format.paragraph.leftIndent, test.leftIndent);
        // No field differs within the selection, so the joined line is a single paragraph in one
        // format and not two that look joined.
        EXPECT_EQ(joined.paraFields, 0u);
    }
}

TEST_F(TextEditing, FindsLettersAlongAPath)
{
    const TextRef text = MakeText("upward");
    TEXTPATHREC path;
    path.mode = TEXTPATH_TURNED;
    path.flag = 1;
    path.side = TEXTPATHREC::SIDE_BASELINE;
    // The path runs straight down the page, so later letters have a larger y. The places below can
    // be compared by y alone.
    ASSERT_TRUE(text->SetPath(*new CLineShape({50000, 10000}, {50000, 90000}), path));
    CTextEditor editor(*text);
    const auto placeOf = [&](int32_t position) {
        editor.SetSelectionPosition({0, position, 0, position});
        return GeoRectCentre(editor.GetSelectionBox());
    };
    const POINT second = placeOf(1), fifth = placeOf(4), end = placeOf(6);
    EXPECT_GT(second.y, 11000);
    EXPECT_GT(fifth.y, second.y + 3000);
    editor.OnMouseDown(second);
    EXPECT_EQ(Show(*text, editor), "u|pward");
    editor.OnMouseMove(end);
    EXPECT_EQ(Show(*text, editor), "u[pward|");
    editor.OnMouseUp(fifth);
    // The selection ends where the button is let go, not where the mouse was last moved. Its box
    // then reaches from the second to the fifth position, which is the distance of the two carets.
    EXPECT_EQ(Show(*text, editor), "u[pwa|rd");
    const RECT box = editor.GetSelectionBox();
    EXPECT_NEAR(box.bottom - box.top, fifth.y - second.y, 20);
    // Enter replaces "pwa" with a paragraph end, and Back removes that end again. Had Enter not
    // divided the text, Back would have taken the u.
    Press(editor, "{Enter}{Back}");
    EXPECT_EQ(Show(*text, editor), "u|rd");
    editor.SelectParagraph(0, false);
    Press(editor, "{Back}");
    EXPECT_NEAR(placeOf(0).y, 10000, 100); // where the path begins
}

} // namespace
