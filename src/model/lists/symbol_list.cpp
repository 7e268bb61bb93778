// A list of symbols, each in a node of its own, so that one can change its place without the others
// noticing. Every walk passes over null: a blend keeps the place of an end that it has lost.
#include "model/lists/symbol_list.h"

#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "model/lists/place_index.h"
#include "model/symbols/group_symbol.h"

#include <algorithm>

CSymbolList::CSymbolList() = default;

// With the first constructor done, the nodes go again where memory ends between them.
CSymbolList::CSymbolList(const CSymbolList& other) : CSymbolList()
{
    // Nodes without a symbol are copied as well, so positions match one for one.
    for (const Node* node = other.chain.head; node; node = node->next)
        AddTail(node->symbol.Get());
}

CSymbolList::~CSymbolList()
{
    RemoveAll();
}

CSymbolList::Position CSymbolList::Find(const CSymbol* symbol) const
{
    if (!symbol) return nullptr; // places that hold none are many
    // A null inside the answer means that the symbol isn't in the list. Only an empty answer leads
    // to the walk.
    if (const auto known = indexes.Find(chain, symbol)) return *known;
    Node* node = chain.head;
    while (node && node->symbol.Get() != symbol)
        node = node->next;
    return node;
}

CSymbol* CSymbolList::Walk::GetNext()
{
    while (visited < noted.size()) {
        const auto& [place, symbol] = noted[visited++];
        // Remove takes the symbol out of its node and Replace puts in another, so such places no
        // longer match and are passed over. Reading them needs the node to exist still, which
        // Remove ensures while there are keepers.
        if (place->symbol.Get() == symbol) return place->symbol.Get();
    }
    while (next) {
        CSymbol* const symbol = next->symbol.Get();
        // Goes on before the symbol is handed out. If `next` still stood here, an edit by the
        // caller would note this place again and the walk would visit it twice.
        Advance();
        if (symbol) return symbol;
    }
    return nullptr;
}

// Has to run before the chain changes. Each open walk writes down the rest of its way and then has
// no `next`, so further edits cost it nothing. It visits what stood there before the edit, but no
// symbols added later.
void CSymbolList::BeginEdit()
{
    ++edits;
    for (Walk* walk = walks; walk; walk = walk->outer) {
        for (; walk->next; walk->Advance()) {
            if (walk->next->symbol) walk->noted.push_back({walk->next, walk->next->symbol.Get()});
        }
    }
}

// Holds the symbol first: a new one goes again where memory ends.
CSymbolList::Node* CSymbolList::MakeNode(CSymbol* symbol)
{
    CSymbolRef held(symbol);
    BeginEdit();
    return new Node{std::move(held)};
}

void CSymbolList::Link(Node* node, Node* previous, Node* next)
{
    node->previous = previous;
    node->next = next;
    (previous ? previous->next : chain.head) = node;
    (next ? next->previous : chain.tail) = node;
    // `count` includes places that hold null, `symbols` doesn't.
    ++chain.count;
    chain.symbols += bool(node->symbol);
    // Needs the links above, because the number is taken from between those of the neighbours.
    indexes.Number(*node);
}

// The node's own links stay as they were, so it has to be linked anew or deleted.
void CSymbolList::Unlink(Node* node)
{
    (node->previous ? node->previous->next : chain.head) = node->next;
    (node->next ? node->next->previous : chain.tail) = node->previous;
    --chain.count;
    chain.symbols -= bool(node->symbol);
}

CSymbolList::Position CSymbolList::InsertBefore(Position position, CSymbol* symbol)
{
    // No position means the very front here, and the very end in InsertAfter. In an empty list
    // both neighbours are null.
    Node* const next = position ? Own(position) : chain.head;
    Node* const node = MakeNode(symbol);
    Link(node, next ? next->previous : nullptr, next);
    indexes.Enter(*node);
    return node;
}

CSymbolList::Position CSymbolList::InsertAfter(Position position, CSymbol* symbol)
{
    Node* const previous = position ? Own(position) : chain.tail;
    Node* const node = MakeNode(symbol);
    Link(node, previous, previous ? previous->next : nullptr);
    indexes.Enter(*node);
    return node;
}

void CSymbolList::Replace(Position position, CSymbol* symbol)
{
    BeginEdit();
    Node* const node = Own(position);
    // Keeps the old symbol alive for those who may still use it; the assignment below gives up the
    // node's hold on it.
    if (keepers > 0) removed.push_back({nullptr, node->symbol});
    // The indexes look the node up by its symbol, so they have to hear of it before the symbol
    // changes, and again once the new one is in.
    indexes.Leave(*node);
    chain.symbols -= bool(node->symbol);
    node->symbol.Assign(symbol);
    chain.symbols += bool(node->symbol);
    indexes.Enter(*node);
}

CSymbol* CSymbolList::MakeUnique(Position position)
{
    CSymbol* const symbol = position->symbol.Get();
    if (symbol && symbol->GetRefCount() > 1) {
        // Without a clone the symbol stays shared and is returned as it is. Replace changes the
        // node, so the symbol has to be read again below.
        if (const CObjectRef own = symbol->Clone())
            Replace(position, static_cast<CSymbol*>(own.Get()));
    }
    return position->symbol.Get();
}

void CSymbolList::Remove(Position position)
{
    BeginEdit();
    // Owns the node from here on. Without keepers, node and symbol are destroyed only at the end,
    // when the chain is whole again.
    std::unique_ptr<Node> node(Own(position));
    indexes.Leave(*node);
    Unlink(node.get());
    // The node must be left without its symbol, even when it is kept: that tells open walks to
    // pass over it.
    CSymbolRef symbol = std::move(node->symbol);
    if (keepers > 0) removed.push_back({std::move(node), std::move(symbol)});
}

void CSymbolList::RemoveAll(bool forgetAttached)
{
    // First, so that each Remove below finds no index to update.
    indexes.Clear();
    while (chain.head) {
        if (forgetAttached && chain.head->symbol) chain.head->symbol->ForgetAllAttached();
        Remove(chain.head);
    }
}

void CSymbolList::MoveBefore(Position moved, Position position)
{
    Node *const node = Own(moved), *const next = position ? Own(position) : chain.head;
    // Also covers a node that is the head already when no position is given. Past this line `next`
    // is another node and never null.
    if (node == next) return;
    BeginEdit();
    // Has to come before `next->previous` is read. To move B before C in A B C, unlinking makes A
    // the one before C; read earlier, it would be B, which would then be linked to itself.
    Unlink(node);
    Link(node, next->previous, next);
    indexes.NoteChange(*node);
}

void CSymbolList::MoveAfter(Position moved, Position position)
{
    Node *const node = Own(moved), *const previous = position ? Own(position) : chain.tail;
    if (node == previous) return;
    BeginEdit();
    Unlink(node);
    Link(node, previous, previous->next);
    // The symbol is the same but its number is new. The note makes a key index compare it by that
    // number instead of trusting its old place among equal keys.
    indexes.NoteChange(*node);
}

CSymbol* CSymbolList::FindByKey(KeyOf keyOf, uint32_t key,
                                FunctionRef<bool(const CSymbol&)> isWanted)
{
    // As in Find, a null within the answer is final: no wanted symbol has this key.
    if (const auto known = indexes.FindByKey(chain, keyOf, key, isWanted)) return *known;
    const auto isFound = [&](const CSymbol& symbol) {
        return keyOf(symbol) == key && isWanted(symbol);
    };
    const Iterator found = std::find_if(begin(), end(), isFound);
    return found != end() ? &*found : nullptr;
}

RECT CSymbolList::UniteBounds(bool withHidden)
{
    if (const CPlaceIndex* const places = indexes.GetPlaces(chain))
        return places->GetTotal(withHidden);
    RECT bounds = kEmptyRect;
    for (CSymbol& symbol : *this) {
        if (withHidden || symbol.IsVisible()) GeoUnionRect(bounds, symbol.GetBounds(), bounds);
    }
    return bounds;
}

bool CSymbolList::HoldsAnnotations()
{
    const CPlaceIndex* const places = indexes.GetPlaces(chain);
    // An index may still answer true after the last such symbol has left, while the walk tells the
    // present state. Callers can rely on false, but true means only that there may be some.
    return places ? places->HoldsAnnotations() : std::ranges::any_of(*this, SymHoldsAnnotations);
}

int32_t CSymbolList::GetTipReach()
{
    int32_t reach = 0;
    for (CSymbol& symbol : *this)
        reach = std::max(reach, symbol.GetTipReach());
    return reach;
}

bool CSymbolList::FindPlaces(FunctionRef<bool(const RECT&)> test, std::vector<Position>& found)
{
    const CPlaceIndex* const places = indexes.GetPlaces(chain);
    // False asks the caller to walk the list instead; `found` may then hold a part of the nodes
    // and must not be used.
    return places && places->Find(test, found);
}

std::vector<CSymbol*> CSymbolList::FindSymbols(FunctionRef<bool(const RECT&)> test)
{
    std::vector<CSymbol*> symbols;
    std::vector<Position> found;
    if (FindPlaces(test, found)) {
        for (const Position place : found)
            symbols.push_back(place->symbol.Get());
    } else {
        for (CSymbol& symbol : *this) {
            const RECT& box = symbol.GetBounds();
            // Symbols without bounds are taken untested, as the index does too.
            if (GeoRectIsEmpty(box) || test(box)) symbols.push_back(&symbol);
        }
    }
    return symbols;
}

void CSymbolList::ForgetAllAttached()
{
    for (CSymbol& symbol : *this)
        symbol.ForgetAllAttached();
}

void CSymbolList::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawFlags)
{
    out = kEmptyRect;
    for (CSymbol& symbol : *this) {
        // Starts empty for each symbol, so that one which sets no box adds nothing rather than the
        // box of the symbol before.
        RECT box = kEmptyRect;
        symbol.CalcStyledBounds(context, box, mode, drawFlags);
        if (!GeoRectIsEmpty(box)) GeoUnionRect(out, box, out);
    }
}

uint32_t CSymbolList::GetContentFlags() const
{
    uint32_t flags = 0;
    for (const CSymbol& symbol : *this)
        flags |= symbol.GetContentFlags();
    return flags;
}

uint32_t CSymbolList::GetDrawWeight() const
{
    // Two weights of 3000000000 would wrap to 1705032704 in 32 bits and make a heavy list look
    // light. So the sum has 64 bits and is narrowed once, at the end.
    int64_t weight = 0;
    for (const CSymbol& symbol : *this)
        weight += symbol.GetDrawWeight();
    return uint32_t(GeoSaturate(weight));
}
