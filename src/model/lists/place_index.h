// Where the symbols of a long list lie: a view or a hit test finds those that matter without
// looking at the others. Symbols that change keep their place among the sorted boxes, only the
// boxes around them grow or shrink; so the index serves best while most of them stay.
#pragma once

#include "geometry/points/function_ref.h"
#include "model/lists/symbol_node.h"

#include <vector>

class CPlaceIndex
{
public:
    using Node = SYMBOLNODE;

    explicit CPlaceIndex(Node* head); // measures all symbols

    bool Take(Node& node); // one that is new or has changed. False: time for a new index
    void Leave(Node& node);

    const RECT& GetTotal(bool withHidden) const;
    bool HoldsAnnotations() const { return holdsAnnotations; } // or did once
    // In drawing order: the nodes whose bounds, widened by the reach of their tips, pass the test,
    // and those without bounds. A box around one that passes has to pass too. False: so many that a
    // walk along the list is as quick.
    bool Find(FunctionRef<bool(const RECT&)> test, std::vector<const Node*>& found) const;

    uint64_t seen; // changes of CChangeLog

private:
    struct ENTRY {
        RECT box = kEmptyRect;
        uint32_t code : 31 = 0; // near entries have near codes
        uint32_t isVisible : 1 = 0;
        int32_t tipReach = 0;
        Node* node = nullptr;
    };
    struct BOXES {
        RECT all = kEmptyRect, visible = kEmptyRect;
        int32_t tipReach = 0; // the farthest
    };
    ENTRY Measure(Node& node);
    void Sort();
    void AddLevels();
    BOXES Unite(size_t level, size_t block) const;
    void Store(uint32_t slot, const ENTRY& entry);
    bool FindIn(size_t level, size_t block, FunctionRef<bool(const RECT&)> test,
                std::vector<const Node*>& found) const;

    std::vector<Node*> unplaced;            // without bounds
    std::vector<ENTRY> entries;             // all others, near ones together, then free ones
    std::vector<std::vector<BOXES>> levels; // around blocks of entries, of these boxes, and so on
    uint32_t used = 0;                      // entries, also those whose symbols have left
    uint32_t moved = 0;                     // since all were sorted
    bool holdsAnnotations = false;
};
