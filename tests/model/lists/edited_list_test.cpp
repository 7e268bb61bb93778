// Long lists answer from indexes that follow each change. Whatever is done to a list, in whichever
// order, its answers are those of a walk along all its symbols.
#include "model/lists/symbol_list.h"
#include "model/symbols/box_symbol.h"
#include "storage/services/hook_registry.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace
{

// Names differ in length alone, and there are 40 lengths for often more than a hundred symbols, so
// many are equal and the first in the list has to win.
constexpr int kWidth = 10000, kNames = 40;

int GoOn()
{
    return 1;
}

// The key for FindByKey: the length of the name, or nullopt for a symbol without one, which then
// matches no number.
std::optional<uint32_t> NameOf(const CSymbol& symbol)
{
    std::string name;
    if (!symbol.GetProperties().GetText(PROPID_NAME, name)) return std::nullopt;
    return uint32_t(name.size());
}

// Keeps one random generator behind all edits, so that a seed fixes the whole course of a test,
// including the changes made while drawing.
class EditedList : public testing::Test, protected Screen
{
protected:
    EditedList()
    {
        HookCreateContext();
        for (int i = 0; i < 200; ++i)
            list.AddTail(NewBox().Get());
    }
    ~EditedList() override { HookDestroyContext(); }

    // From 0 to end - 1; end must be above 0, and so Any needs a list with at least one place.
    int Random(int end) { return int(random() % uint32_t(end)); }
    CSymbolRef NewBox()
    {
        const int left = Random(kWidth), top = Random(kWidth);
        const RECT box{left, top, left + Random(500), top + Random(500)};
        const auto made = MakeRef<CBoxSymbol>(Random(50) ? box : kEmptyRect);
        // The number identifies the box in drawn, also when it is drawn from a copy of the list or
        // made anew from the same seed. The count is at least 1 here, so an editAfter of 0 starts
        // no edit.
        made->onDraw = [this, number = random()](CRenderContext&, uint32_t) {
            drawn.push_back(number);
            if (int(drawn.size()) == editAfter) editNow();
            return true;
        };
        return made;
    }
    CSymbolList::Position Any(const CSymbolList& from)
    {
        auto position = from.GetHead();
        for (int i = Random(int(from.GetCount())); i > 0; --i)
            position = position->next;
        return position;
    }
    void Restack(CSymbolList& edited)
    {
        // Null in one case of five, to cover a move without a neighbour; the moved place may also
        // be its own neighbour.
        const auto place = Random(5) ? Any(edited) : nullptr;
        Random(2) ? edited.MoveBefore(Any(edited), place) : edited.MoveAfter(Any(edited), place);
    }
    void Insert(CSymbolList& edited, CSymbol* symbol)
    {
        const auto place = Random(5) ? Any(edited) : nullptr;
        Random(2) ? edited.InsertBefore(place, symbol) : edited.InsertAfter(place, symbol);
    }
    void Remove(CSymbolList& edited)
    {
        const auto place = Any(edited);
        // The reference keeps the symbol alive for Restore. It can be null, as Replace leaves some
        // places without a symbol.
        removed.push_back(place->symbol);
        edited.Remove(place);
    }
    void Restore(CSymbolList& edited)
    {
        if (removed.empty()) return;
        Insert(edited, removed.back().Get());
        if (Random(50)) removed.pop_back(); // else the next one will be there twice
    }

    void ChangeList(CSymbolList& edited)
    {
        switch (Random(6)) {
        case 0:
            return Insert(edited, NewBox().Get());
        case 1:
            return Remove(edited);
        case 2:
            return Restore(edited);
        case 3:
            return edited.Replace(Any(edited), Random(4) ? NewBox().Get() : nullptr);
        case 4:
            return void(edited.MakeUnique(Any(edited)));
        case 5:
            return Restack(edited);
        }
    }
    // Changes a symbol behind the list's back: no method of the list is called, so its indexes
    // must learn of it from the symbol.
    void ChangeSymbol(CSymbol& symbol)
    {
        const POINT offset{Random(2000) - 1000, Random(2000) - 1000};
        switch (Random(7)) {
        case 0:
            return symbol.MoveBy(offset);
        case 1:
            return symbol.Scale({0, 0}, 0.9, 1.1);
        case 2:
            return symbol.SetVisible(Random(2));
        case 3: // equal ones of equal lengths
            return void(symbol.ChangeProperties().SetText(
                PROPID_NAME, std::string(size_t(Random(kNames)), 'n').c_str()));
        case 4:
            return void(symbol.ChangeProperties().SetText(PROPID_NAME, nullptr));
        case 5:
            return symbol.AddAttached(NewBox().Get());
        case 6:
            // The field is set directly, past the symbol's own methods, so Changed has to be
            // called by hand. The cast holds because the fixture makes no other kind of symbol.
            static_cast<CBoxSymbol&>(symbol).box = Random(3) ? RECT{0, 0, 50, 50} : kEmptyRect;
            return symbol.Changed();
        }
    }
    void Edit()
    {
        if (Random(500) == 0) {
            for (int i = 0; i < 5000; ++i) // more than anybody follows
                Restack(list);
        } else if (const auto place = Any(list); Random(2) && place->symbol) {
            ChangeSymbol(*place->symbol);
        } else {
            ChangeList(list);
        }
        // Decided before removing, so that a list beyond 300 drops all the way to 80 and can grow
        // again, passing between short and long.
        const bool isTooLong = list.GetCount() > 300;
        while (isTooLong && list.GetCount() > 80) // short lists do without indexes
            Remove(list);
    }

    std::vector<uint32_t> Draw(CSymbolList& shown, const RECT& clip, uint32_t seed)
    {
        // The same seed gives the same edits, and new boxes with the same numbers, so two calls
        // can be compared by what they drew.
        random.seed(seed);
        drawn.clear();
        editNow = [&] { ChangeList(shown); };
        context.SetClipRect(clip);
        EXPECT_TRUE(shown.Draw(context, 0));
        return drawn;
    }

    std::mt19937 random{7};
    CSymbolList list;
    std::vector<CSymbolRef> removed;
    std::vector<uint32_t> drawn; // the numbers that they were made with
    int editAfter = 0;           // so many symbols were drawn; 0: never
    std::function<void()> editNow;
};

TEST_F(EditedList, AnswersAsIfEverySymbolWereAsked)
{
    for (int round = 0; round < 2000 && !HasFailure(); ++round) {
        SCOPED_TRACE(round);
        for (int edits = Random(3); edits >= 0; --edits)
            Edit();

        const int left = Random(kWidth), top = Random(kWidth), size = Random(2) ? 900 : kWidth;
        const RECT part{left, top, left + size, top + size};
        const uint32_t name = uint32_t(Random(kNames));
        const auto isVisible = [](const CSymbol& symbol) { return symbol.IsVisible(); };
        RECT all = kEmptyRect, visible = kEmptyRect;
        std::vector<CSymbol*> inside;
        CSymbol* named = nullptr;
        for (CSymbol& symbol : list) {
            const RECT box = symbol.GetBounds();
            GeoUnionRect(all, box, all);
            if (symbol.IsVisible()) GeoUnionRect(visible, box, visible);
            // A symbol with empty bounds is expected whatever the part is, since its bounds can't
            // rule it out.
            if (GeoRectIsEmpty(box) || GeoRectsTouch(box, part)) inside.push_back(&symbol);
            if (!named && symbol.IsVisible() && NameOf(symbol) == name) named = &symbol;
        }
        EXPECT_EQ(list.GetSymbolCount(), std::distance(list.begin(), list.end()));
        EXPECT_EQ(list.UniteBounds(true), all);
        EXPECT_EQ(list.UniteBounds(false), visible);
        EXPECT_EQ(list.FindByKey(NameOf, name, isVisible), named);
        EXPECT_EQ(list.FindSymbols([&](const RECT& box) { return GeoRectsTouch(box, part); }),
                  inside);
        const CSymbol* const wanted = Any(list)->symbol.Get();
        // A symbol can stand in the list more than once, and Find has to give its first place. For
        // a place without a symbol, wanted is null and so is the answer.
        auto place = list.GetHead();
        while (place->symbol.Get() != wanted)
            place = place->next;
        EXPECT_EQ(list.Find(wanted), wanted ? place : nullptr);

        // A copy that nobody has asked yet has no index. Both change in the same way on the way.
        const bool isHostAsked = Random(2);
        HookRegister<DrawStatusHook>(HOOK_DRAW_STATUS, isHostAsked ? GoOn : nullptr);
        editAfter = Random(4) ? 0 : Random(20);
        const uint32_t seed = uint32_t(random());
        CSymbolList copy(list);
        removed.resize(std::min(removed.size(), size_t{50}));
        // The edits made while drawing take from removed and add to it. Put back before the second
        // draw, it gives both lists the same start.
        const std::vector<CSymbolRef> removedBefore = removed;
        const auto drawnPlainly = Draw(copy, part, seed);
        removed = removedBefore;
        EXPECT_EQ(Draw(list, part, seed), drawnPlainly);
        HookRegister<DrawStatusHook>(HOOK_DRAW_STATUS, nullptr);
    }
}

// Hosts change the list between two symbols, and begin other walks.
TEST_F(EditedList, WalksAnswerWhatWasThereAndHasNotLeft)
{
    const std::function<void(int)> walkAlong = [&](int level) {
        std::vector<std::pair<CSymbolList::Position, const CSymbol*>> before;
        for (auto place = list.GetHead(); place; place = place->next)
            before.push_back({place, place->symbol.Get()});
        const bool isReversed = Random(2);
        if (isReversed) std::ranges::reverse(before);
        CSymbolList::Walk walk(list, isReversed);
        for (const auto& [place, symbol] : before) {
            // Expected are the places of the beginning, in their old order even if restacked, as
            // long as they still hold the same symbol. What was inserted or replaced meanwhile is
            // not.
            if (!symbol || place->symbol.Get() != symbol) continue;
            ASSERT_EQ(walk.GetNext(), symbol);
            if (Random(9) == 0) ChangeList(list);
            // Walks up to three deep share the list, and the inner ones change it under the outer
            // ones.
            if (Random(99) == 0 && level < 2) walkAlong(level + 1);
            while (list.GetCount() > 200)
                Remove(list);
        }
        EXPECT_EQ(walk.GetNext(), nullptr);
    };
    for (int round = 0; round < 100 && !HasFailure(); ++round)
        walkAlong(0);
}

// Nothing but the list holds a symbol, and so it ends with its place.
TEST_F(EditedList, KeepsNothingThatHasLeft)
{
    const CSymbolRef removedOne = Any(list)->symbol;
    // Asked this often, the list may have built its indexes; these must not hold on to symbols
    // either.
    for (int i = 0; i < 10; ++i) {
        list.UniteBounds(true);
        list.Find(nullptr);
        list.FindByKey(NameOf, 3, [](const CSymbol&) { return true; });
    }
    list.Remove(list.Find(removedOne.Get()));
    // The one reference left is the test's own.
    EXPECT_EQ(removedOne->GetRefCount(), 1u);
    const CSymbolRef replaced = Any(list)->symbol;
    list.Replace(list.Find(replaced.Get()), NewBox().Get());
    EXPECT_EQ(replaced->GetRefCount(), 1u);
}

} // namespace
