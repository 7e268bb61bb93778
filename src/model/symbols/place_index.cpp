// The bounds of a list's symbols, sorted so that near ones stand together, under a few levels of
// boxes around blocks of them. Sorting waits until somebody looks for places: after an edit a host
// often asks for the total alone.
#include "model/symbols/place_index.h"

#include "geometry/points/rectangles.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <numeric>

namespace
{

// Each level has a 64th of the boxes below it, rounded up: 10,000 entries need 157, then 3, then
// 1.
constexpr size_t kBlock = 64;
// Two axes make a code of 22 bits, which Sort handles in two passes of 11. SpreadBits has room for
// up to 16 bits per axis.
constexpr int kAxisBits = 11; // of the code, for x and for y

// Relaxed access is enough, as the number is only compared and doesn't announce other data.
std::atomic<uint64_t> changeNumber{1};

// The bits of a number with a gap behind each.
constexpr uint32_t SpreadBits(uint32_t value)
{
    // Each step halves the groups of bits and moves them apart, until single bits are left: 11
    // (binary 1011) becomes 69 (binary 1000101).
    value = (value | value << 8) & 0x00FF00FF;
    value = (value | value << 4) & 0x0F0F0F0F;
    value = (value | value << 2) & 0x33333333;
    return (value | value << 1) & 0x55555555;
}

} // namespace

uint64_t CPlaceIndex::GetChangeNumber()
{
    return ::changeNumber.load(std::memory_order_relaxed);
}

void CPlaceIndex::Outdate()
{
    ::changeNumber.fetch_add(1, std::memory_order_relaxed);
}

// The change number is taken before anything is measured, so a change that comes in between leaves
// an index that doesn't hold. Places count the nodes that have a symbol, in list order; empty
// nodes get no number.
CPlaceIndex::CPlaceIndex(const CSymbolList& list, MEASURED measured)
    : changeNumber(GetChangeNumber())
{
    places.reserve(list.GetCount());
    entries.reserve(list.GetCount());
    for (auto* node = list.GetHead(); node; node = node->next) {
        if (!node->symbol) continue;
        CSymbol& symbol = *node->symbol;
        const auto place = uint32_t(places.size());
        places.push_back({node, &symbol});
        const bool isVisible = symbol.IsVisible();
        const bool isKnown = symbol.IsMeasured() || measured == MEASURED_ALL ||
                             (measured == MEASURED_VISIBLE && isVisible);
        const RECT box = isKnown ? symbol.GetBounds() : kEmptyRect;
        symbol.NotePlace();
        isComplete &= isKnown;
        GeoUnionRect(total, box, total);
        if (isVisible) GeoUnionRect(visibleTotal, box, visibleTotal);
        // No test on a box could find these, so Find reports them every time and leaves the
        // decision to its caller. Symbols whose bounds aren't known land here too, with the empty
        // box from above.
        if (GeoRectIsEmpty(box)) {
            unplaced.push_back(place);
        } else {
            entries.push_back({box, place, 0});
        }
    }
}

// By the middles of the boxes, on a grid over all of them.
void CPlaceIndex::Sort()
{
    RECT around = kEmptyRect;
    for (const ENTRY& entry : entries)
        GeoUnionRect(around, entry.box, around);
    // Unsigned, since the difference may not fit an int: from -2,000,000,000 to 2,000,000,000 it
    // is 4,000,000,000.
    const uint32_t width = uint32_t(around.right) - uint32_t(around.left);
    const uint32_t height = uint32_t(around.bottom) - uint32_t(around.top);
    // Brings the longer side down to 11 bits. With 5000 by 300 the OR has 13 bits, so the shift is
    // 2 and x ends at 1250, below 2048. One shift for both axes keeps the cells square.
    const int shift = std::max(int(std::bit_width(width | height)) - kAxisBits, 0);
    for (ENTRY& entry : entries) {
        const POINT centre = GeoRectCentre(entry.box);
        const uint32_t x = (uint32_t(centre.x) - uint32_t(around.left)) >> shift;
        const uint32_t y = (uint32_t(centre.y) - uint32_t(around.top)) >> shift;
        // x takes the even bits and y the odd ones: x 3 and y 1 give binary 111.
        entry.code = SpreadBits(x) | SpreadBits(y) << 1;
    }

    std::vector<ENTRY> sorted(entries.size());
    // The second pass must not disturb the order of the first among entries with equal upper
    // halves, so both fill their slots from front to back.
    for (const int digit : {0, kAxisBits}) { // the lower half of the code first
        const auto digitOf = [&](const ENTRY& entry) {
            return entry.code >> digit & ((1u << kAxisBits) - 1);
        };
        // Counts are kept one slot further on, so that the sums give where each digit starts: for
        // digits 2, 0, 2 the 0 goes to slot 0 and the 2s to slots 1 and 2.
        std::array<uint32_t, (1u << kAxisBits) + 1> starts{};
        for (const ENTRY& entry : entries)
            ++starts[digitOf(entry) + 1];
        std::partial_sum(starts.begin(), starts.end(), starts.begin());
        for (const ENTRY& entry : entries)
            sorted[starts[digitOf(entry)]++] = entry;
        entries.swap(sorted);
    }
}

void CPlaceIndex::AddLevels()
{
    const auto addLevel = [&](const auto& below, auto boxOf) {
        std::vector<RECT> boxes((below.size() + kBlock - 1) / kBlock, kEmptyRect);
        for (size_t i = 0; i < below.size(); ++i)
            GeoUnionRect(boxes[i / kBlock], boxOf(below[i]), boxes[i / kBlock]);
        levels.push_back(std::move(boxes));
    };
    // levels[0] lies around the entries, and the last level is a single box. Boxes are tight only
    // if the entries were sorted before.
    addLevel(entries, [](const ENTRY& entry) { return entry.box; });
    while (levels.back().size() > 1) {
        const std::vector<RECT> below = levels.back();
        addLevel(below, [](const RECT& box) { return box; });
    }
}

// Level 0 means the entries, level n the boxes in levels[n - 1]. A box that fails the test rules
// out everything below it, which is why the test must accept any box around one it accepts.
template <class Found> void CPlaceIndex::FindIn(size_t level, size_t block,
                                                FunctionRef<bool(const RECT&)> test,
                                                Found found) const
{
    const size_t size = level == 0 ? entries.size() : levels[level - 1].size();
    const size_t end = std::min((block + 1) * kBlock, size);
    for (size_t i = block * kBlock; i < end; ++i) {
        if (level == 0) {
            if (test(entries[i].box)) found(entries[i].place);
        } else if (test(levels[level - 1][i])) {
            FindIn(level - 1, i, test, found);
        }
    }
}

std::vector<CPlaceIndex::FOUND> CPlaceIndex::Find(FunctionRef<bool(const RECT&)> test)
{
    // Done once, at the first search; later ones use the same levels.
    if (levels.empty() && !entries.empty()) {
        Sort();
        AddLevels();
    }
    // One bit for each place. The tree finds places in the order of their codes, and reading the
    // bits from low to high brings back drawing order without a sort.
    std::vector<uint64_t> marks((places.size() + 63) / 64);
    size_t count = 0;
    const auto mark = [&](uint32_t place) {
        marks[place / 64] |= uint64_t{1} << place % 64;
        ++count;
    };
    std::ranges::for_each(unplaced, mark);
    // Starts above the top level, so that its one box is tested as well.
    if (!levels.empty()) FindIn(levels.size(), 0, test, mark);

    std::vector<FOUND> found;
    found.reserve(count);
    for (size_t i = 0; i < marks.size(); ++i) {
        // Takes the lowest bit that is set and clears it: binary 1010 in the second word gives
        // places 65 and 67.
        for (uint64_t bits = marks[i]; bits != 0; bits &= bits - 1) {
            const size_t place = i * 64 + size_t(std::countr_zero(bits));
            found.push_back({uint32_t(place), places[place].symbol});
        }
    }
    return found;
}
