// The bounds of a list's symbols, sorted so that near ones stand together, under a few levels of
// boxes around blocks of them.
#include "model/lists/place_index.h"

#include "geometry/points/rectangles.h"
#include "model/lists/change_log.h"
#include "model/lists/sort_by_key.h"
#include "model/symbols/group_symbol.h"

#include <algorithm>
#include <bit>

namespace
{

constexpr size_t kBlock = 64;
constexpr int kAxisBits = 11; // of the code, for x and for y
// The top bit of a slot tells `unplaced` from `entries`; the other bits are the position there.
// Node::kNoSlot must not lie below it, for Take reads smaller slots as places in `entries`.
constexpr uint32_t kUnplaced = 1u << 31;

// The bits of a number with a gap behind each.
constexpr uint32_t SpreadBits(uint32_t value)
{
    // Each step halves the groups of bits and doubles the gaps, until bit i stands at 2i: 5
    // (binary 101) becomes 17 (10001). Values need to fit in 16 bits.
    value = (value | value << 8) & 0x00FF00FF;
    value = (value | value << 4) & 0x0F0F0F0F;
    value = (value | value << 2) & 0x33333333;
    return (value | value << 1) & 0x55555555;
}

} // namespace

CPlaceIndex::CPlaceIndex(Node* head) : seen(CChangeLog::GetCount())
{
    for (Node* node = head; node; node = node->next) {
        // Slots from an earlier index would point into arrays that are gone.
        node->slot = Node::kNoSlot;
        if (!node->symbol) continue;
        const ENTRY entry = Measure(*node);
        if (GeoRectIsEmpty(entry.box)) {
            node->slot = kUnplaced | uint32_t(unplaced.size());
            unplaced.push_back(node);
        } else {
            entries.push_back(entry);
        }
    }
    // Sorting moves the entries, so their slots can be given only afterwards.
    Sort();
    for (; used < entries.size(); ++used)
        entries[used].node->slot = used;
    // Room for newcomers, rounded down to whole blocks: 1000 entries ask for 126 more, and 1126
    // becomes 17 blocks or 1088 entries. At least one stays free, and an empty list gets one
    // block.
    const size_t free = kBlock + entries.size() / 16;
    entries.resize((entries.size() + free) / kBlock * kBlock);
    AddLevels();
}

CPlaceIndex::ENTRY CPlaceIndex::Measure(Node& node)
{
    CSymbol& symbol = *node.symbol;
    ENTRY entry{.box = symbol.GetBounds(),
                .isVisible = symbol.IsVisible(),
                .tipReach = symbol.GetTipReach(),
                .node = &node};
    // Stays set when such a symbol leaves, until a new index is made.
    holdsAnnotations |= SymHoldsAnnotations(symbol);
    symbol.NoteIndexed();
    return entry;
}

// By the middles of the boxes, on a grid over all of them.
void CPlaceIndex::Sort()
{
    RECT around = kEmptyRect;
    for (const ENTRY& entry : entries)
        GeoUnionRect(around, entry.box, around);
    // Subtracted as unsigned numbers, since the distance between far corners can exceed what a
    // signed one holds.
    const uint32_t width = uint32_t(around.right) - uint32_t(around.left);
    const uint32_t height = uint32_t(around.bottom) - uint32_t(around.top);
    // One shift for both axes keeps the cells square. With a longer side of 5000, which takes 13
    // bits, it is 2, and the largest coordinate becomes 1250, below the 2048 that 11 bits allow.
    const int shift = std::max(int(std::bit_width(width | height)) - kAxisBits, 0);
    for (ENTRY& entry : entries) {
        const POINT centre = GeoRectCentre(entry.box);
        const uint32_t x = (uint32_t(centre.x) - uint32_t(around.left)) >> shift;
        const uint32_t y = (uint32_t(centre.y) - uint32_t(around.top)) >> shift;
        // The bits of x and y alternate, so entries with the same leading bits share a square of
        // the grid.
        entry.code = SpreadBits(x) | SpreadBits(y) << 1;
    }
    SortByKey(entries, 2 * kAxisBits, [](const ENTRY& entry) { return entry.code; });
}

// ---- the boxes above the entries ----

void CPlaceIndex::AddLevels()
{
    // 1088 entries give 17 boxes, and these give one. The loop runs at least once, so GetTotal has
    // a top box to read.
    size_t below = entries.size();
    do {
        const size_t level = levels.size(), blocks = (below + kBlock - 1) / kBlock;
        levels.emplace_back(blocks);
        for (size_t block = 0; block < blocks; ++block)
            levels[level][block] = Unite(level, block);
        below = blocks;
    } while (below > 1);
}

CPlaceIndex::BOXES CPlaceIndex::Unite(size_t level, size_t block) const
{
    BOXES around;
    const auto add = [&](const RECT& all, const RECT& visible, int32_t tipReach) {
        GeoUnionRect(around.all, all, around.all);
        GeoUnionRect(around.visible, visible, around.visible);
        around.tipReach = std::max(around.tipReach, tipReach);
    };
    // Level 0 unites entries, higher ones the boxes of the level below. All is computed afresh,
    // because a box can't shrink by adding to it.
    const size_t size = level == 0 ? entries.size() : levels[level - 1].size();
    for (size_t i = block * kBlock; i < std::min((block + 1) * kBlock, size); ++i) {
        if (level == 0) {
            const ENTRY& entry = entries[i];
            add(entry.box, entry.isVisible ? entry.box : kEmptyRect, entry.tipReach);
        } else {
            const BOXES& below = levels[level - 1][i];
            add(below.all, below.visible, below.tipReach);
        }
    }
    return around;
}

void CPlaceIndex::Store(uint32_t slot, const ENTRY& entry)
{
    entries[slot] = entry;
    // Only the boxes above this slot are renewed: slot 130 lies in block 2 of level 0, which lies
    // in block 0 of level 1.
    size_t block = slot;
    for (size_t level = 0; level < levels.size(); ++level) {
        block /= kBlock;
        levels[level][block] = Unite(level, block);
    }
}

const RECT& CPlaceIndex::GetTotal(bool withHidden) const
{
    const BOXES& total = levels.back().front();
    return withHidden ? total.all : total.visible;
}

// ---- changes ----

bool CPlaceIndex::Take(Node& node)
{
    const ENTRY entry = Measure(node);
    const bool isPlaced = node.slot < kUnplaced;
    if (isPlaced && !GeoRectIsEmpty(entry.box)) {
        Store(node.slot, entry);
        // The entry keeps its slot however far the symbol went, so boxes may grow and overlap.
        // After an eighth of the entries a new sort is due.
        return ++moved < entries.size() / 8;
    }
    // Does nothing for a node without a slot; one that gained or lost its bounds gives up its old
    // place first.
    Leave(node);
    if (GeoRectIsEmpty(entry.box)) {
        unplaced.push_back(&node);
        node.slot = kUnplaced | uint32_t(unplaced.size() - 1);
        return true;
    }
    // The node has no slot now, so the caller has to drop this index.
    if (used == entries.size()) return false;
    node.slot = used++;
    Store(node.slot, entry);
    return true;
}

void CPlaceIndex::Leave(Node& node)
{
    const uint32_t slot = std::exchange(node.slot, Node::kNoSlot);
    if (slot == Node::kNoSlot) return;
    // The emptied entry isn't given out again, since `used` only grows.
    if (slot < kUnplaced) return Store(slot, {});
    // The last node fills the gap and takes over the slot. If it is the leaving node itself, it
    // must not get its slot back.
    Node* const last = unplaced.back();
    unplaced.pop_back();
    if (last == &node) return;
    unplaced[slot - kUnplaced] = last;
    last->slot = slot;
}

// ---- looking for places ----

bool CPlaceIndex::FindIn(size_t level, size_t block, FunctionRef<bool(const RECT&)> test,
                         std::vector<const Node*>& found) const
{
    // Here level 0 means the entries, and level n the boxes in levels[n - 1]; that is why Find
    // starts at levels.size().
    const size_t size = level == 0 ? entries.size() : levels[level - 1].size();
    for (size_t i = block * kBlock; i < std::min((block + 1) * kBlock, size); ++i) {
        const RECT& box = level == 0 ? entries[i].box : levels[level - 1][i].all;
        const int32_t reach = level == 0 ? entries[i].tipReach : levels[level - 1][i].tipReach;
        if (GeoRectIsEmpty(box) || !test(GeoWidenRect(box, reach))) continue;
        if (level == 0) {
            found.push_back(entries[i].node);
        } else if (!FindIn(level - 1, i, test, found)) {
            return false;
        }
    }
    // Counts the nodes without bounds too, as Find put them in first. With 1088 entries, 272 nodes
    // are accepted; on false `found` is incomplete.
    return found.size() <= entries.size() / 4;
}

bool CPlaceIndex::Find(FunctionRef<bool(const RECT&)> test, std::vector<const Node*>& found) const
{
    found.assign(unplaced.begin(), unplaced.end());
    if (!FindIn(levels.size(), 0, test, found)) return false;
    struct FOUND {
        uint32_t order;
        const Node* node;
    };
    std::vector<FOUND> sorted;
    sorted.reserve(found.size());
    for (const Node* const node : found)
        sorted.push_back({node->order, node});
    // The entries lie by place, not by drawing order. The numbers in the nodes have to be current,
    // which CSymbolIndexes::GetPlaces sees to.
    SortByKey(sorted, 32, [](const FOUND& item) { return item.order; });
    for (size_t i = 0; i < found.size(); ++i)
        found[i] = sorted[i].node;
    return true;
}
