#include "model/lists/symbol_indexes.h"

#include "model/lists/change_log.h"
#include "model/lists/key_index.h"
#include "model/lists/place_index.h"

#include <algorithm>
#include <map>
#include <new>
#include <unordered_map>

namespace
{

constexpr uint32_t kLongList = 100; // from here on an index pays
constexpr uint32_t kPlainWalks = 3; // before somebody seems to ask again and again

} // namespace

struct CSymbolIndexes::INDEXES {
    // A list that holds a symbol twice does without, until something leaves it; so does one for
    // which memory has ended, for its symbols are there already.
    bool MakeNodes(const SYMBOLCHAIN& chain)
    {
        if (nodes.empty() && !isPartial) {
            nodes.reserve(chain.count);
            for (Node* node = chain.head; node; node = node->next)
                AddNode(node);
        }
        return !isPartial;
    }
    void AddNode(Node* node)
    try {
        if (node->symbol && !isPartial) isPartial = !nodes.emplace(node->symbol.Get(), node).second;
    } catch (const std::bad_alloc&) {
        isPartial = true;
    }
    void RemoveNode(const Node& node)
    {
        isPartial ? nodes.clear() : void(nodes.erase(node.symbol.Get()));
        isPartial = false;
    }
    Node* GetNode(const CSymbol* symbol) const
    {
        const auto found = nodes.find(symbol);
        return found != nodes.end() ? found->second : nullptr;
    }

    // Takes over what has changed. False: it is time for a new index.
    template <class Index> bool Follow(const SYMBOLCHAIN& chain, Index& index)
    {
        return CChangeLog::Follow(index.seen, [&](const CSymbol* symbol) {
            if (!MakeNodes(chain)) return false;
            Node* const node = GetNode(symbol);
            return !node || index.Take(*node);
        });
    }

    // Hosts may ask for symbols that are gone: nobody looks into these.
    std::unordered_map<const CSymbol*, Node*> nodes;
    bool isPartial = false;
    std::unique_ptr<CPlaceIndex> places;
    std::map<KeyOf, CKeyIndex> keys;
    // How often somebody had to walk the whole list, for want of the nodes or of the places.
    uint32_t nodeWalks = 0, placeWalks = 0;
};

CSymbolIndexes::CSymbolIndexes() = default;
CSymbolIndexes::~CSymbolIndexes() = default;

// ---- what the list tells ----

// Between those of its neighbours.
void CSymbolIndexes::Number(Node& node)
{
    const Node *const previous = node.previous, *const next = node.next;
    constexpr int64_t kRoom = 2048, kMiddle = int64_t{1} << 31, kEnd = int64_t{1} << 32;
    const int64_t before = previous ? previous->order
                           : next   ? std::max(next->order - kRoom, int64_t{-1})
                                    : kMiddle - kRoom;
    const int64_t after = next ? next->order : std::min(before + kRoom, kEnd);
    isNumbered &= after - before >= 2;
    node.order = uint32_t((before + after) / 2);
}

// With room between them, and more at both ends.
void CSymbolIndexes::NumberAll(const SYMBOLCHAIN& chain)
{
    if (isNumbered) return;
    const uint32_t step = (1u << 31) / (chain.count + 1);
    uint32_t order = 1u << 30;
    for (Node* node = chain.head; node; node = node->next)
        node->order = order += step;
    isNumbered = true;
}

void CSymbolIndexes::Enter(Node& node)
{
    if (made && !made->nodes.empty()) made->AddNode(&node);
    NoteChange(node);
}

void CSymbolIndexes::NoteChange(const Node& node)
{
    if (made && (made->places || !made->keys.empty())) CChangeLog::Add(node.symbol.Get());
}

void CSymbolIndexes::Leave(Node& node)
{
    if (!made || !node.symbol) return;
    if (made->places) made->places->Leave(node);
    made->RemoveNode(node);
}

void CSymbolIndexes::Clear()
{
    made.reset();
}

// ---- what they know ----

CSymbolIndexes::INDEXES* CSymbolIndexes::Get(const SYMBOLCHAIN& chain)
{
    if (chain.count < kLongList) return nullptr;
    if (!made) made = std::make_unique<INDEXES>();
    return made.get();
}

std::optional<SYMBOLNODE*> CSymbolIndexes::Find(const SYMBOLCHAIN& chain, const CSymbol* symbol)
{
    INDEXES* const known = Get(chain);
    if (!known) return std::nullopt;
    const bool isAskedOften = !known->nodes.empty() || known->nodeWalks++ >= kPlainWalks;
    if (!isAskedOften || !known->MakeNodes(chain)) return std::nullopt;
    return known->GetNode(symbol);
}

std::optional<CSymbol*> CSymbolIndexes::FindByKey(const SYMBOLCHAIN& chain, KeyOf keyOf,
                                                  uint32_t key,
                                                  FunctionRef<bool(const CSymbol&)> isWanted)
{
    INDEXES* const known = Get(chain);
    if (!known || !known->MakeNodes(chain)) return std::nullopt;
    auto index = known->keys.try_emplace(keyOf, chain.head, keyOf).first;
    if (!known->Follow(chain, index->second)) {
        known->keys.erase(index);
        index = known->keys.try_emplace(keyOf, chain.head, keyOf).first;
    }
    NumberAll(chain);
    const auto nodeOf = [&](const CSymbol* symbol) { return known->GetNode(symbol); };
    const Node* const found = index->second.Find(key, nodeOf, isWanted);
    return found ? found->symbol.Get() : nullptr;
}

const CPlaceIndex* CSymbolIndexes::GetPlaces(const SYMBOLCHAIN& chain)
{
    INDEXES* const known = Get(chain);
    if (!known) return nullptr;
    if (known->places && !known->Follow(chain, *known->places)) {
        known->places.reset();
        known->placeWalks = 0;
    }
    if (!known->places) {
        if (known->placeWalks++ < kPlainWalks) return nullptr;
        known->places = std::make_unique<CPlaceIndex>(chain.head);
    }
    NumberAll(chain);
    return known->places.get();
}
