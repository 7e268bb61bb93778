// Symbols in their order: what is drawn, when the drawing stops, and how one changes its place.
#include "model/lists/symbol_list.h"
#include "model/symbols/box_symbol.h"
#include "storage/services/hook_registry.h"

#include <gtest/gtest.h>

namespace
{

// Counts how often a drawing asks whether to go on, and says no at the call numbered lastCall; as
// counting starts at 1, a lastCall of 0 never stops it. Boxes registers this as a hook and fills a
// list whose symbols write letters, so that each test can read the order, the gaps and the end of
// a drawing from one string.
int calls = 0, lastCall = 0;
int CountCalls()
{
    return ++calls != lastCall;
}

// Boxes a, b, c ... side by side, each 100 wide, that write their letters when they are drawn.
struct Boxes : Screen {
    explicit Boxes(int count)
    {
        // The counters outlive a test, so each set of boxes starts them again.
        calls = lastCall = 0;
        HookCreateContext();
        HookRegister<DrawStatusHook>(HOOK_DRAW_STATUS, CountCalls);
        for (int i = 0; i < count; ++i) {
            auto* box = new CBoxSymbol({i * 200, 0, i * 200 + 100, 100});
            // The boxes write into this object, so it must stay where it is while they can be
            // drawn.
            box->onDraw = [this, letter = char('a' + i)](CRenderContext&, uint32_t) {
                drawn += letter;
                return true;
            };
            nodes.push_back(list.AddTail(box));
        }
    }

    ~Boxes() { HookDestroyContext(); }

    std::string Draw(uint32_t drawFlags = 0)
    {
        drawn.clear();
        // An exclamation mark stands for a drawing that was broken off.
        if (!list.Draw(context, drawFlags)) drawn += '!';
        return drawn;
    }

    CSymbolList list;
    std::vector<CSymbolList::Position> nodes;
    CRenderContext context{RC_DC}; // on which they are drawn
    std::string drawn;
};

TEST(SymbolList, SymbolsChangeTheirPlaceWhileOthersStay)
{
    Boxes boxes(5);
    auto& [a, b, c, d, e] = reinterpret_cast<CSymbolList::Position(&)[5]>(boxes.nodes[0]);
    CSymbolList& list = boxes.list;
    EXPECT_EQ(boxes.Draw(), "abcde");
    EXPECT_EQ(boxes.Draw(DRAW_REVERSE), "edcba");
    list.MoveBefore(d, b);
    EXPECT_EQ(boxes.Draw(), "adbce");
    // Null means the end for MoveAfter and the front for MoveBefore; a move next to itself changes
    // nothing.
    list.MoveAfter(a, nullptr);
    EXPECT_EQ(boxes.Draw(), "dbcea");
    list.MoveBefore(a, nullptr);
    list.MoveAfter(a, a);
    EXPECT_EQ(boxes.Draw(), "adbce");
    {
        // While this lives, a removed node stays readable, without its symbol.
        const CSymbolList::KeepNodes kept(list);
        list.Remove(b);
        EXPECT_EQ(b->symbol.Get(), nullptr);
    }
    EXPECT_EQ(boxes.Draw(), "adce");
    list.InsertBefore(nullptr, e->symbol.Get());
    list.InsertAfter(c, a->symbol.Get());
    EXPECT_EQ(boxes.Draw(), "eadcae");
    EXPECT_EQ(boxes.Draw(DRAW_REVERSE), "eacdae");
    EXPECT_EQ(list.GetCount(), 6u);

    const CSymbolRef twice = e->symbol;
    CSymbolList copy(list);
    // One reference here, two in the list, which holds e twice, and two in the copy: copies share
    // their symbols.
    EXPECT_EQ(twice->GetRefCount(), 5u);
    copy.RemoveAll();
    list.RemoveAll();
    EXPECT_EQ(twice->GetRefCount(), 1u);
    EXPECT_EQ(list.Find(twice.Get()), nullptr);
    EXPECT_EQ(boxes.Draw(), "");
}

TEST(SymbolList, DrawsWhatTheClipShows)
{
    Boxes boxes(5);
    boxes.context.SetClipRect({300, 0, 600, 100}); // b touches it with its edge
    EXPECT_EQ(boxes.Draw(), "bcd");
    // The hook is asked about skipped symbols too.
    EXPECT_EQ(calls, 5);
    {
        const TransformLevel moved(boxes.context, AFFINEMATRIX(1, 0, 0, 1, 400, 0));
        EXPECT_EQ(boxes.Draw(), "ab");
    }
    // While a path is being built, the clip leaves nothing out.
    boxes.context.BeginPath(3, true);
    EXPECT_EQ(boxes.Draw(), "abcde");
    boxes.context.EndPath(true);
}

TEST(SymbolList, StopsWhenItIsToldTo)
{
    Boxes boxes(4);
    lastCall = 2;
    // The question comes after each symbol: b is drawn, then the second call stops.
    EXPECT_EQ(boxes.Draw(), "ab!");
    lastCall = 0;
    boxes.context.abortCallback = [](CRenderContext&) { return false; };
    EXPECT_EQ(boxes.Draw(), "a!");
}

} // namespace
