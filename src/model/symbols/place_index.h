// Where the symbols of a long list lie: a view or a hit test finds those that matter without
// looking at the others. An index holds until any symbol that some index knows, or any list that
// has one, changes: one number for the process tells, so that symbols need no links to their lists.
#pragma once

#include "geometry/points/function_ref.h"
#include "model/symbols/symbol_list.h"

#include <vector>

class CPlaceIndex
{
public:
    enum MEASURED { MEASURED_KNOWN, MEASURED_VISIBLE, MEASURED_ALL };

    // Measures the visible symbols or all of them, or takes only the bounds that are known.
    CPlaceIndex(const CSymbolList& list, MEASURED measured);

    bool Holds() const { return changeNumber == GetChangeNumber(); }
    bool IsComplete() const { return isComplete; } // the bounds of all symbols were known
    const RECT& GetTotal(bool withHidden) const { return withHidden ? total : visibleTotal; }

    // In drawing order: the symbols whose bounds pass the test, and those without bounds. A box
    // around one that passes has to pass too.
    struct FOUND {
        uint32_t place;
        CSymbol* symbol;
    };
    std::vector<FOUND> Find(FunctionRef<bool(const RECT&)> test);
    uint32_t GetCount() const { return uint32_t(places.size()); }
    CSymbolList::Position GetNode(uint32_t place) const { return places[place].node; }

    static uint64_t GetChangeNumber();
    static void Outdate(); // all that there are

private:
    struct PLACE {
        CSymbolList::Position node;
        CSymbol* symbol; // at hand: nodes lie anywhere in memory
    };
    struct ENTRY {
        RECT box;
        uint32_t place;
        uint32_t code; // near entries have near codes
    };
    void Sort();
    void AddLevels();
    template <class Found>
    void FindIn(size_t level, size_t block, FunctionRef<bool(const RECT&)> test, Found found) const;

    const uint64_t changeNumber;
    bool isComplete = true;
    RECT total = kEmptyRect, visibleTotal = kEmptyRect;
    std::vector<PLACE> places;
    std::vector<uint32_t> unplaced;        // without bounds, or with unknown ones
    std::vector<ENTRY> entries;            // all others, near ones together once they are sorted
    std::vector<std::vector<RECT>> levels; // around blocks of entries, of these boxes, and so on
};
