/*
 * Answers lookups by key from two arrays: `sorted`, built once by the constructor, and `changed`,
 * which Take keeps for whatever was altered since. Find searches the first by key, passes over
 * symbols that the second also holds, then looks through the second. Changes have to go through
 * Take before Find is asked, or a symbol is missed under its new key.
 */
#include "model/lists/key_index.h"

#include "model/lists/change_log.h"
#include "model/lists/sort_by_key.h"

#include <algorithm>
#include <functional>

namespace
{

constexpr size_t kMostChanged = 4000;

} // namespace

CKeyIndex::CKeyIndex(const Node* head, CSymbolIndexes::KeyOf keyOf)
    : seen(CChangeLog::GetCount()), keyOf(keyOf)
{
    for (const Node* node = head; node; node = node->next) {
        if (!node->symbol) continue;
        node->symbol->NoteIndexed();
        if (const auto key = keyOf(*node->symbol)) sorted.push_back({*key, node->symbol.Get()});
    }
    SortByKey(sorted, 32, [](const ENTRY& entry) { return entry.key; });
}

bool CKeyIndex::Take(const Node& node)
{
    CSymbol* const symbol = node.symbol.Get();
    symbol->NoteIndexed();
    // A symbol that has lost its key still needs an entry here, to hide its old one in `sorted`.
    // The 0 finds nothing by itself: lookAt asks keyOf again, and none is unequal to 0.
    const ENTRY entry{keyOf(*symbol).value_or(0), symbol};
    const auto place = std::ranges::lower_bound(changed, symbol, std::less<>(), &ENTRY::symbol);
    if (place != changed.end() && place->symbol == symbol) {
        *place = entry;
    } else {
        changed.insert(place, entry);
    }
    return changed.size() < kMostChanged;
}

const CKeyIndex::Node* CKeyIndex::Find(uint32_t key,
                                       FunctionRef<const Node*(const CSymbol*)> nodeOf,
                                       FunctionRef<bool(const CSymbol&)> isWanted) const
{
    const auto lookAt = [&](const ENTRY& entry) {
        const Node* const node = nodeOf(entry.symbol);
        return node && keyOf(*node->symbol) == key && isWanted(*node->symbol) ? node : nullptr;
    };
    const Node* first = nullptr;
    auto entry = std::ranges::lower_bound(sorted, key, std::less<>(), &ENTRY::key);
    for (; !first && entry != sorted.end() && entry->key == key; ++entry) {
        if (std::ranges::binary_search(changed, entry->symbol, std::less<>(), &ENTRY::symbol)) {
            continue;
        }
        first = lookAt(*entry);
    }
    // These stand by address, so the drawing order has to be compared for each match.
    for (const ENTRY& other : changed) {
        const Node* const node = other.key == key ? lookAt(other) : nullptr;
        if (node && (!first || node->order < first->order)) first = node;
    }
    return first;
}
