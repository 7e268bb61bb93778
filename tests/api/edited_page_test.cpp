// Long lists keep an index of where their symbols lie. Whatever changes a page, it looks, measures
// and answers as it does when it was saved and loaded again.
#include "api/drawing_fixture.h"
#include "api/drawing_lookup.h"
#include "engine/styles/stroked_line.h"
#include "model/symbols/text_symbol.h"
#include "text/editor/text_editor.h"

#include <algorithm>
#include <functional>
#include <map>
#include <vector>

namespace
{

HSYMBOL Handle(CSymbol& symbol)
{
    return reinterpret_cast<HSYMBOL>(&symbol);
}

// A test takes what Look sees of the drawing into last, makes one edit, and hands over to
// ExpectLikeReloaded, which looks again, saves, loads and compares. The loaded copy is built
// afresh from the file, so it stands for the right answer, and whatever the edited page failed to
// bring up to date shows as a difference. Edits pile up on the same drawing, so their order
// counts.
class EditedPages : public HostDrawing
{
protected:
    // Inches from the corner: what lies nearer than 4 shows at actual size.
    static constexpr int kColumns = 14, kShown = 4;

    struct SEEN {
        std::vector<COLORREF> pixels;
        // Right and bottom of the page's extent, first without hidden symbols, then with them.
        std::vector<int32_t> totals;
        std::vector<int> hits; // as numbers in the drawing order

        bool operator==(const SEEN&) const = default;
    };

    EditedPages()
    {
        // Symbol 17 goes to column 3, row 1 and into near; symbol 18, one column on, goes into
        // far. That makes 16 near and 180 far. The colour differs for each i, so two squares that
        // change places change pixels too.
        for (int i = 0; i < kColumns * kColumns; ++i) {
            CShapeSymbol* const square =
                NewSymbol(NewSquare(i % kColumns, i / kColumns), RGB(i, 255 - i, 90), "");
            Append(*square);
            (i % kColumns < kShown && i / kColumns < kShown ? near : far).push_back(square);
        }
    }

    CTextSymbol& AppendText()
    {
        FONTREC font;
        font.height = kInch;
        auto* const text = new CTextSymbol(SymNewText().Get());
        text->SetFontRecord(&font, 0);
        text->SetFillStyle(GreBlackFill, 0);
        text->MoveBy({kInch, 2 * kInch});
        Append(*text);
        return *text;
    }
    void Append(CSymbol& symbol) { EXPECT_EQ(AppendSymbol(drawing, 1, 1, Handle(symbol)), 1); }
    // Takes from the back, so the first far symbol taken is the one at column 13, row 13. Edits
    // that name far.front(), far[0] or near.front() rely on the other end staying untouched.
    static CSymbol& Take(std::vector<CSymbol*>& symbols)
    {
        CSymbol* const taken = symbols.back();
        symbols.pop_back();
        return *taken;
    }
    CSymbolList& Symbols() { return ApiGetCurrentPage(drawing)->layers[0]->symbols; }

    SEEN Look(HDRAWING shown)
    {
        SEEN seen;
        // Handles differ between a drawing and its reloaded copy, so hits are kept as places in
        // the list: 0 for no symbol, 1 for the lowest. A change of order alone therefore alters
        // the hits, even where the pixels stay the same.
        std::map<HSYMBOL, int> numbers{{nullptr, 0}};
        for (CSymbol& symbol : ApiGetCurrentPage(shown)->layers[0]->symbols)
            numbers.try_emplace(Handle(symbol), int(numbers.size()));
        for (const uint32_t view : {VIEW_FIT, VIEW_ACTUAL_SIZE}) {
            // Wiped first, so that nothing from an earlier view or drawing is left to be compared.
            PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
            const POINT offset{0, 0};
            EXPECT_EQ(
                DrawPage(shown, dc, &target, nullptr, &offset, DRAWOPTION_OWN_STYLES, view, 0), 1);
            // Both views end up in one vector, the second behind the first; before is where this
            // view starts.
            const size_t before = seen.pixels.size();
            seen.pixels.resize(before + size_t(kWidth * kHeight));
            GetBitmapBits(bitmap, kWidth * kHeight * 4, &seen.pixels[before]);
            // Steps of 23 pixels put at least four probes each way on a square that is 96 pixels
            // wide at actual size.
            for (POINT point{3, 3}; point.y < kHeight; point.y += 23) {
                for (point.x = 3; point.x < kWidth; point.x += 23)
                    seen.hits.push_back(numbers[SymbolFromPoint(shown, &point, nullptr, nullptr)]);
            }
        }
        // Hiding a symbol may change the first pair and must leave the reloaded drawing with the
        // same two pairs.
        for (const bool withHidden : {false, true}) {
            RECT box;
            EXPECT_EQ(GetSymbolUnionLogical(shown, &box, withHidden), 1);
            seen.totals.insert(seen.totals.end(), {box.right, box.bottom});
        }
        return seen;
    }

    // After an edit that shows.
    void ExpectLikeReloaded(const char* edit)
    {
        SCOPED_TRACE(edit);
        const SEEN seen = Look(drawing);
        // An edit that changed nothing would make the comparison below prove nothing. For the same
        // reason last has to be filled by Look before the first edit.
        EXPECT_FALSE(seen == last);
        const std::string saved = folder.Path("saved.qvx");
        // A failed assertion leaves only this method: the caller goes on with the next edit, and
        // last still holds the state before this one.
        ASSERT_EQ(SaveDrawing(drawing, saved.c_str(), 0), 1);
        const HDRAWING reloaded = LoadDrawing(saved.c_str());
        ASSERT_NE(reloaded, nullptr);
        const SEEN again = Look(reloaded);
        // Compared as a plain truth, so a failure doesn't print every pixel.
        EXPECT_TRUE(seen.pixels == again.pixels);
        EXPECT_EQ(seen.totals, again.totals);
        EXPECT_EQ(seen.hits, again.hits);
        FreeDrawing(reloaded);
        last = seen;
    }

    std::vector<CSymbol*> near, far; // that no edit has taken yet
    SEEN last;
};

TEST_F(EditedPages, LookLikeReloadedOnesWhateverHostsChange)
{
    // The middle of 14 columns and rows, so a turn of about half a circle around it brings a far
    // square near the corner.
    const POINT corner{0, 0}, middle{7 * kPixelsPerInch, 7 * kPixelsPerInch};
    // Neither this symbol nor the group below is in the drawing yet; the edits "append" and
    // "replace" put them there.
    CSymbol& large = *NewSymbol(new CRectShape({0, 0, 3 * kInch, 3 * kInch}), kBlue, "large");
    auto* const group = new CGroupSymbol;
    group->children.AddTail(NewSymbol(NewSquare(1, 1), kRed, "member"));
    group->children.AddTail(NewSymbol(NewSquare(2, 2), kRed, "other"));
    CTextSymbol& text = AppendText();
    // The entries run from top to bottom and build on each other: "show" needs "hide", and large
    // has to be appended before it is reordered and removed. Symbols are taken when an entry runs,
    // not when the table is made.
    const std::pair<const char*, std::function<int32_t()>> edits[] = {
        {"move",
         [&] {
             // Brings the square from column 13, row 13 to column 2, row 1, where it shows at
             // actual size as well.
             const POINT offset{-11 * kPixelsPerInch, -12 * kPixelsPerInch};
             return MoveSymbol(drawing, Handle(Take(far)), &offset);
         }},
        {"turn", [&] { return RotateSymbol(drawing, Handle(Take(far)), 1790, &middle); }},
        {"scale", [&] { return ScaleSymbol(drawing, Handle(Take(far)), &corner, 0.1, 0.2); }},
        {"shear", [&] { return ShearSymbol(drawing, Handle(Take(near)), 200, &corner, 1); }},
        {"transform",
         [&] {
             const AFFINEMATRIX matrix(0.5, 0, 0, 0.5, -400, -420);
             return SetTransform(drawing, Handle(Take(far)), &matrix);
         }},
        {"hide", [&] { return SetSymbolVisibleFlag(drawing, Handle(*far.front()), 0); }},
        {"show", [&] { return SetSymbolVisibleFlag(drawing, Handle(*far.front()), 1); }},
        {"hide all", [&] { return SetAllSymbolVisibleFlags(drawing, 0); }},
        {"show all", [&] { return SetAllSymbolVisibleFlags(drawing, 1); }},
        {"append", [&] { return AppendSymbol(drawing, 1, 1, Handle(large)); }},
        {"to bottom", [&] { return MoveSymbolToBottom(drawing, Handle(large)); }},
        {"up", [&] { return StepSymbolUp(drawing, Handle(*near.front())); }},
        {"to top", [&] { return MoveSymbolToTop(drawing, Handle(large)); }},
        {"remove", [&] { return RemoveSymbol(drawing, 1, 1, Handle(large)); }},
        {"insert",
         [&] { return InsertSymbol(drawing, 1, 1, CopySymbol(Handle(*far[0])), Handle(*far[9])); }},
        {"replace",
         [&] { return ReplaceSymbol(drawing, 1, 1, Handle(Take(near)), Handle(*group), 0); }},
        {"move a member",
         [&] {
             // The member is found by its place when the entry runs, so "replace" must have put
             // the group in the drawing before.
             const POINT inside{190, 290}, offset{70, -150};
             return MoveSymbol(drawing, ChildSymbolFromPoint(drawing, Handle(*group), &inside, 0),
                               &offset);
         }},
        {"write", [&] { return SetSymbolText(drawing, Handle(text), "Words"); }}};
    last = Look(drawing);
    for (const auto& [name, edit] : edits) {
        EXPECT_EQ(edit(), 1) << name;
        ExpectLikeReloaded(name);
    }
}

// What the exported functions don't reach.
TEST_F(EditedPages, LookLikeReloadedOnesWhateverEditorsChange)
{
    CSymbol &moved = Take(far), &wide = Take(near);
    const POINT offset{-11 * kInch, -11 * kInch};
    // Half a unit off, which the whole numbers of a POINT can't hold.
    const DPOINT exact{offset.x + 0.5, offset.y + 0.5};
    CStrokedLine stroke;
    stroke.penSize = {kInch, kInch};
    CTextSymbol& text = AppendText();
    // This second reference keeps the symbol shared, so that "separate" has a reason to put a copy
    // in the list. The move then goes to the symbol MakeUnique returns.
    const CSymbolRef shared(&Take(far));
    // None of these returns a result, so only the check for a visible change tells that they
    // worked. "clear the list" stands last because it leaves nothing for another edit to show.
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"move", [&] { moved.MoveBy(offset); }},
        {"move back", [&] { moved.MoveTo({0, 0}); }},
        {"move exactly", [&] { moved.MoveByExact(exact); }},
        {"back exactly", [&] { moved.MoveToExact({0, 0}); }},
        {"transform", [&] { moved.Transform(AFFINEMATRIX(0.5, 0, 0, 0.5, -5 * kInch, 0)); }},
        {"clear", [&] { moved.ClearTransform(); }},
        {"widen", [&] { wide.SetLineStyle(&stroke, 0); }},
        {"reshape", [&] { static_cast<CShapeSymbol&>(moved).SetShape(NewSquare(2, 2)); }},
        {"separate", [&] { Symbols().MakeUnique(Symbols().Find(shared.Get()))->MoveBy(offset); }},
        {"type",
         [&] { CTextEditor(static_cast<CDrawingText&>(*text.GetTextObject())).TypeText("Words"); }},
        {"clear the list", [&] { Symbols().RemoveAll(); }}};
    last = Look(drawing);
    for (const auto& [name, edit] : edits) {
        edit();
        ExpectLikeReloaded(name);
    }
}

// The host is asked after each symbol, also within groups. On the second page the list is short.
TEST_F(EditedPages, DrawOnWhateverTheHostChangesMeanwhile)
{
    // Static, because the edits and the callback are plain function pointers and can't capture
    // anything.
    static HDRAWING shown;
    static HSYMBOL group, above;
    static int32_t page;
    static int32_t (*edit)();
    shown = drawing;
    constexpr int32_t (*edits[])() = {
        [] { return RemoveSymbol(shown, page, 1, group); },
        [] { return RemoveSymbol(shown, page, 1, above); },
        [] { return ReplaceSymbol(shown, page, 1, group, CopySymbol(above), 0); },
        [] { return SetSymbolVisibleFlag(shown, above, 0); },
        [] { return MoveSymbolToTop(shown, above); },
        [] { return SetSolidSymbolFill(shown, group, kBlue, 1); },
        [] { return SetSymbolLineColor(shown, group, kBlue, 1); },
        [] { return SetPageColor(shown, FILL_KIND_SOLID, kBlue, kBlue); },
        [] {
            // Removing gives 1, so the callback returns 0; a 0 from EnumSymbols in turn becomes
            // the 1 that editOnce passes on. This edit stands last because it empties the layer,
            // and the others on the first page need the long list.
            const auto remove = [](HSYMBOL symbol, uintptr_t) -> int32_t {
                return !RemoveSymbol(shown, page, 1, symbol);
            };
            return int32_t(!EnumSymbols(shown, remove, 0, WALK_CURRENT_LAYER));
        }};
    // The edit is cleared before it is called, so it runs on the first call only, even if it leads
    // to another. Later calls return 1.
    const auto editOnce = [](uintptr_t) -> int32_t {
        return !edit || std::exchange(edit, nullptr)();
    };
    for (page = 1; page <= 2; ++page) {
        // Walking the current layer, as the last edit does, has to reach the same layer that the
        // symbols are appended to.
        EXPECT_EQ(SetCurrentPage(drawing, page), 1);
        EXPECT_EQ(SetCurrentLayer(drawing, 1), 1);
        for (const auto& next : edits) {
            for (const bool isAlone : {false, true}) {
                SCOPED_TRACE(testing::Message() << page << ' ' << &next - edits << ' ' << isAlone);
                // The order becomes group, above, older symbols, copy of above. The group is drawn
                // first, so the edit comes while its members and everything over it are still to
                // be drawn. The copy on top gives MoveSymbolToTop something to pass.
                auto* const made = new CGroupSymbol;
                for (int i = 0; i < 3; ++i)
                    made->children.AddTail(NewSymbol(NewSquare(i, 0), kRed, ""));
                // With a line and a fill of its own, the group has styles that the edits to blue
                // replace during the drawing.
                made->SetLineStyle(GreBlackHairline, 0);
                group = Handle(*made);
                above = Handle(*NewSymbol(NewSquare(0, 1), kRed, ""));
                EXPECT_EQ(AppendSymbol(drawing, page, 1, CopySymbol(above)), 1);
                EXPECT_EQ(AppendSymbol(drawing, page, 1, above), 1);
                EXPECT_EQ(AppendSymbol(drawing, page, 1, group), 1);
                EXPECT_EQ(MoveSymbolToBottom(drawing, above), 1);
                EXPECT_EQ(MoveSymbolToBottom(drawing, group), 1);
                EXPECT_EQ(SetSolidSymbolFill(drawing, group, kGreen, 1), 1);
                edit = next;
                SetDrawStatusCallback(editOnce, 0);
                EXPECT_EQ(isAlone ? DrawSymbol(drawing, group, dc, &target, 1, 0, 1) : Draw(), 1);
                // Still set, it would mean that the callback was never asked and the run tested
                // nothing.
                EXPECT_EQ(edit, nullptr);
                SetDrawStatusCallback(nullptr, 0);
                // Draws what the edit left, without the callback. The handles aren't used again,
                // as their symbols may be gone.
                EXPECT_EQ(Draw(), 1);
            }
        }
    }
}

} // namespace
