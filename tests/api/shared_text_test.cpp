// Symbols that show one text, or words that flow from frame to frame.
#include "api/drawing_fixture.h"
#include "api/drawing_lookup.h"
#include "engine/styles/stroked_line.h"
#include "model/symbols/text_symbol.h"
#include "text/object/drawing_text.h"

#include <functional>

namespace
{

using SymbolsWithSharedTexts = HostDrawing;

// As some files have them: on the page, and within groups that the host never opened.
TEST_F(SymbolsWithSharedTexts, ShowChangesOfTheTextThatTheyShare)
{
    // One text object serves three symbols. A change made through the first of them has to reach
    // the other two, in what they show and in how far they and the groups around them extend.
    const auto text = MakeRef<CDrawingText>();
    text->SetText("shared");
    HSYMBOL handles[3];
    int32_t widths[3];
    const auto measure = [&](HSYMBOL symbol) {
        RECT box;
        EXPECT_EQ(GetSymbolRectLogical(drawing, symbol, &box), 1);
        return GeoRectExtent(box).cx;
    };
    // Symbol 0 stands on the page itself, symbol 1 in a group and symbol 2 in a group within a
    // group. The handle kept is that of the outermost one, so the later measuring also tests the
    // bounds of the groups.
    for (int i = 0; i < 3; ++i) {
        CSymbol* symbol = new CTextSymbol(text.Get());
        for (int level = 0; level < i; ++level) {
            auto* const group = new CGroupSymbol;
            group->children.AddTail(symbol);
            symbol = group;
        }
        handles[i] = reinterpret_cast<HSYMBOL>(symbol);
        ASSERT_EQ(AppendSymbol(drawing, 1, 1, handles[i]), 1);
        // Measured while the text is still short, which gives the later widths something to be
        // compared with.
        widths[i] = measure(handles[i]);
    }
    EXPECT_EQ(SetSolidSymbolFill(drawing, handles[0], kBlue, 1), 1);
    EXPECT_EQ(SetSymbolText(drawing, handles[0], "shared by all of them"), 1);
    for (int i = 0; i < 3; ++i) {
        SCOPED_TRACE(i);
        // The text grows from 6 to 21 characters. Twice the width is a bound that holds although
        // letters differ in width.
        EXPECT_GT(measure(handles[i]), 2 * widths[i]);
        CSymbol* shown = reinterpret_cast<CSymbol*>(handles[i]);
        // Each group here has a single member, so going to the first child ends at the text
        // symbol.
        while (shown->GetType() == SYMTYPE_GROUP)
            shown = static_cast<CGroupSymbol*>(shown)->children.GetHead()->symbol.Get();
        EXPECT_EQ(shown->GetTextObject()->GetText(), "shared by all of them");
        EXPECT_EQ(ColorToColorRef(shown->GetFillStyle()->GetColor1()), kBlue);
    }
}

TEST_F(SymbolsWithSharedTexts, KeepLinkedTextsInCopiesOfTheirGroup)
{
    constexpr int kFrames = 4; // of a line each
    CDrawingText* frames[kFrames];
    auto* const inner = new CGroupSymbol;
    auto* const group = new CGroupSymbol;
    // No drawing owns this group, so the reference has to hold it until the test ends.
    const CSymbolRef held(group);
    group->children.AddTail(inner);
    for (int i = 0; i < kFrames; ++i) {
        // The inner group is the first member, so frame 1 comes before frame 0 in the order of
        // members, although the words flow from 0 to 1 and back out to 2. A copy made member by
        // member meets the links out of order and still has to join them.
        frames[i] = new CDrawingText;
        (i == 1 ? inner : group)->children.AddTail(new CTextSymbol(frames[i]));
        frames[i]->SetFrame(*NewSquare(i, 0));
        if (i > 0) frames[i - 1]->FlowInto(*frames[i]);
    }
    TEXTFORMAT format(frames[0]->format);
    FONTREC font;
    // At three quarters of an inch, two lines don't fit into a frame, so the words have to run on
    // through the chain.
    font.height = kInch * 3 / 4;
    format.styles.font = StyleCopy(&font);
    // The literals are split because a hex escape takes in all hex digits after it: without the
    // break, "\x12b" would be read as one character.
    for (const char* words : {"a\x12"
                              "b c d e f",
                              "a\x12\x12"
                              "b\x12"
                              "c",
                              "\x12\x12"
                              "a\x12"}) {
        const TEXTRUN run[] = {{words, format}};
        frames[0]->SetRuns(run);
        const CSymbolRef copy(
            reinterpret_cast<CSymbol*>(CopySymbol(reinterpret_cast<HSYMBOL>(group))));
        const auto& copied = static_cast<CGroupSymbol&>(*copy);
        const CTextObject& last = *copied.children.GetTail()->symbol->GetTextObject();
        EXPECT_TRUE(last.IsLinked());
        // The last frame of the copy tells the words of the whole chain, not just its own part.
        // That only works if the copied frames are linked to each other.
        EXPECT_EQ(last.GetText(), words);
        EXPECT_EQ(frames[0]->GetText(), words);
    }
}

// Drops the bounds that a symbol remembers and works them out again. Members go first, since a
// group measured before them could still use their old bounds. Their results aren't needed here,
// only the fresh state that they leave behind.
RECT MeasureAnew(CSymbol& symbol)
{
    if (symbol.GetType() == SYMTYPE_GROUP) {
        for (CSymbol& member : static_cast<CGroupSymbol&>(symbol).children)
            MeasureAnew(member);
    }
    symbol.Changed();
    return symbol.GetBounds();
}

// Letters with wide outlines stand out of their frames, and other lines do so elsewhere.
TEST_F(SymbolsWithSharedTexts, AreMeasuredAgainWhenFramesThatAreLinkedToThemGo)
{
    constexpr int kFrames = 4;
    // Each change is handed the group with the second of four linked frames, so there are frames
    // before and after the one that goes, is copied or gets a member of its own.
    const std::function<void(HSYMBOL)> changes[] = {
        [&](HSYMBOL frame) { RemoveSymbol(drawing, 1, 1, frame); },
        [&](HSYMBOL frame) { ReplaceSymbol(drawing, 1, 1, frame, CopySymbol(Find("red")), 0); },
        [&](HSYMBOL frame) { AppendSymbol(drawing, 1, 1, CopySymbol(frame)); },
        [&](HSYMBOL frame) { // a group that shares its member gets its own
            const auto* const group = reinterpret_cast<CGroupSymbol*>(frame);
            AppendSymbol(drawing, 1, 1,
                         reinterpret_cast<HSYMBOL>(new CGroupSymbol(group->children)));
            EnumGroupedSymbol(drawing, frame, [](HSYMBOL, uintptr_t) { return 0; }, 0, 0);
        }};
    CStrokedLine outline;
    outline.penSize = {kInch / 4, kInch / 4};
    FONTREC font;
    font.height = kInch * 3 / 8;
    for (const auto& change : changes) {
        SCOPED_TRACE(&change - changes);
        CSymbolRef groups[kFrames];
        CDrawingText* frames[kFrames];
        for (int i = 0; i < kFrames; ++i) {
            frames[i] = new CDrawingText;
            frames[i]->SetFrame(*NewSquare(i, 0));
            if (i > 0) frames[i - 1]->FlowInto(*frames[i]);
            auto* const group = new CGroupSymbol;
            group->children.AddTail(new CTextSymbol(frames[i]));
            groups[i] = CSymbolRef(group);
            AppendSymbol(drawing, 1, 1, reinterpret_cast<HSYMBOL>(group));
        }
        TEXTFORMAT format(frames[0]->format);
        format.styles.font = StyleCopy(&font);
        format.styles.line = outline.Clone();
        format.paragraph.firstLinesIndent = kInch / 3;
        format.paragraph.firstLines = 1;
        const TEXTRUN run[] = {{"Wiii WWWW iii ii W WWi iiii WW iWi ii", format}};
        frames[0]->SetRuns(run);
        // Everything is measured once before the change, so that bounds which are remembered too
        // long show up afterwards.
        for (const CSymbolRef& group : groups)
            MeasureAnew(*group);

        const auto second = reinterpret_cast<HSYMBOL>(groups[1].Get());
        // The handle is taken first and the reference then given up, so that the test itself no
        // longer keeps the second group alive when it leaves the page.
        groups[1].Release();
        change(second);
        for (CSymbol& symbol : ApiGetCurrentLayer(drawing)->symbols) {
            // The order matters: this asks for the bounds as the symbol has them now, and
            // measuring anew first would cover up any that are stale.
            const RECT box = symbol.GetBounds();
            EXPECT_EQ(box, MeasureAnew(symbol));
        }
    }
}

} // namespace
