// A list of symbols, each in a node of its own, so that one can change its place without the others
// noticing. Every walk passes over null: a blend keeps the place of an end that it has lost.
#include "model/symbols/symbol_list.h"

#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/symbols/change_log.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/kept_styles.h"
#include "model/symbols/key_index.h"
#include "model/symbols/place_index.h"
#include "storage/services/hook_registry.h"

#include <algorithm>
#include <map>
#include <unordered_map>

namespace
{

bool HoldsAnnotations(const CSymbolList& list)
{
    return std::ranges::any_of(list, [](const CSymbol& symbol) {
        return symbol.GetType() == SYMTYPE_GROUP
                   ? HoldsAnnotations(static_cast<const CGroupSymbol&>(symbol).children)
                   : symbol.GetType() == SYMTYPE_ANNOTATION;
    });
}

} // namespace

// Draws symbols one by one, if they can show: their bounds against what the context clips to. Those
// were measured without the groups around. Where one of these turns or stretches its members, pens,
// arrowheads and letters keep their sizes on the page, and dimension lines and callouts even go
// other ways.
class CDrawStep
{
public:
    CDrawStep(const CSymbolList& list, CRenderContext& context, uint32_t drawFlags)
        : isReversed(drawFlags & DRAW_REVERSE), context(context), drawFlags(drawFlags),
          askHost(HookLookup<DrawStatusHook>(HOOK_DRAW_STATUS)), clip(context.GetClipRect()),
          toPage(context.GetStackComposite()), isInPage(XformIsIdentity(toPage)),
          isOnlyMoved(XformClassify(toPage) <= XFORM_TRANSLATION),
          drawsAll(context.IsRecordingPath() || context.HasMeshes() ||
                   ((drawFlags & DRAW_NO_LINE) == DRAW_NO_LINE && context.line->IsWide()) ||
                   (!isOnlyMoved && HoldsAnnotations(list)))
    {
    }

    bool GoesByBounds() const { return !drawsAll; }
    bool IsHostAsked() const { return askHost || context.abortCallback; }

    // What shows within a box shows within every box around it.
    bool MayShow(RECT box) const
    {
        if (GeoRectIsEmpty(box)) return true; // without bounds nobody knows
        const int64_t reach = isOnlyMoved ? 0 : GetReach(box);
        if (!isInPage) XformTransformRect(toPage, box);
        return box.right + reach >= clip.left && box.left - reach <= clip.right &&
               box.bottom + reach >= clip.top && box.top - reach <= clip.bottom;
    }

    bool Draw(CSymbol& symbol) const
    {
        const bool mayShow = drawsAll || MayShow(symbol.GetBounds());
        return !mayShow || symbol.Draw(context, drawFlags);
    }
    // The host is asked after each symbol, also after one that lies outside the clip.
    bool GoesOn() const { return !(askHost && askHost() == 0) && context.ContinueDrawing(); }

    const bool isReversed;

private:
    // How far a symbol that keeps its size may reach: the longest tip of a line is as long as six
    // pens are wide.
    static int64_t GetReach(const RECT& box)
    {
        constexpr int64_t kLongestTip = 6;
        const SIZE extent = GeoRectExtent(box);
        return kLongestTip * std::max(extent.cx, extent.cy);
    }

    CRenderContext& context;
    const uint32_t drawFlags;
    DrawStatusHook* const askHost;
    const RECT clip;
    const AFFINEMATRIX toPage;
    const bool isInPage, isOnlyMoved;
    const bool drawsAll; // paths take all, envelopes go anywhere, lines of groups around are wide
};

namespace
{

// Holds the symbol first: a new one goes again where memory ends.
CSymbolList::Node* MakeNode(CSymbol* symbol)
{
    CSymbolRef held(symbol);
    return new CSymbolList::Node{std::move(held)};
}

constexpr uint32_t kLongList = 100; // from here on an index pays
constexpr uint32_t kPlainWalks = 2; // before somebody seems to ask again and again

// Symbols lie anywhere in memory: while one is drawn, those after it are fetched.
constexpr size_t kFetchedAhead = 3;
void FetchAhead(const CSymbol* symbol)
{
    constexpr size_t kFetched = 256, kCacheLine = 64;
    for (size_t i = 0; symbol && i < kFetched; i += kCacheLine)
        __builtin_prefetch(reinterpret_cast<const char*>(symbol) + i);
}

} // namespace

struct CSymbolList::INDEXES {
    // A list that holds a symbol twice does without, until something leaves it; so does one for
    // which memory has ended, for its symbols are there already.
    bool MakeNodes(Node* head, uint32_t count)
    {
        if (nodes.empty() && !isPartial) {
            nodes.reserve(count);
            for (Node* node = head; node; node = node->next)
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
    void RemoveNode(const Node* node)
    {
        isPartial ? nodes.clear() : void(nodes.erase(node->symbol.Get()));
        isPartial = false;
    }
    Node* GetNode(const CSymbol* symbol) const
    {
        const auto found = nodes.find(symbol);
        return found != nodes.end() ? found->second : nullptr;
    }

    // Hosts may ask for symbols that are gone: nobody looks into these.
    std::unordered_map<const CSymbol*, Node*> nodes;
    bool isPartial = false;
    std::unique_ptr<CPlaceIndex> places;
    std::map<KeyOf, CKeyIndex> keys;
    // How often somebody had to walk the whole list, for want of the nodes or of the places.
    uint32_t nodeWalks = 0, placeWalks = 0;
};

CSymbolList::CSymbolList() = default;

// With the first constructor done, the nodes go again where memory ends between them.
CSymbolList::CSymbolList(const CSymbolList& other) : CSymbolList()
{
    for (const Node* node = other.head; node; node = node->next)
        AddTail(node->symbol.Get());
}

CSymbolList::~CSymbolList()
{
    RemoveAll();
}

// ---- nodes ----

CSymbolList::Position CSymbolList::Find(const CSymbol* symbol) const
{
    if (!symbol) return nullptr; // places that hold none are many
    if (INDEXES* const known = GetIndexes()) {
        const bool isAskedOften = !known->nodes.empty() || known->nodeWalks++ >= kPlainWalks;
        if (isAskedOften && known->MakeNodes(head, count)) return known->GetNode(symbol);
    }
    Node* node = head;
    while (node && node->symbol.Get() != symbol)
        node = node->next;
    return node;
}

void CSymbolList::Link(Node* node, Node* previous, Node* next)
{
    node->previous = previous;
    node->next = next;
    (previous ? previous->next : head) = node;
    (next ? next->previous : tail) = node;
    ++count;
    ++edits;

    // A number between those of its neighbours.
    constexpr int64_t kRoom = 2048, kMiddle = int64_t{1} << 31, kEnd = int64_t{1} << 32;
    const int64_t before = previous ? previous->order
                           : next   ? std::max(next->order - kRoom, int64_t{-1})
                                    : kMiddle - kRoom;
    const int64_t after = next ? next->order : std::min(before + kRoom, kEnd);
    isNumbered &= after - before >= 2;
    node->order = uint32_t((before + after) / 2);
}

void CSymbolList::Unlink(Node* node)
{
    (node->previous ? node->previous->next : head) = node->next;
    (node->next ? node->next->previous : tail) = node->previous;
    --count;
    ++edits;
}

// With room between them, and more at both ends.
void CSymbolList::NumberNodes()
{
    if (isNumbered) return;
    const uint32_t step = (1u << 31) / (count + 1);
    uint32_t order = 1u << 30;
    for (Node* node = head; node; node = node->next)
        node->order = order += step;
    isNumbered = true;
}

void CSymbolList::Enter(Node* node)
{
    if (indexes && !indexes->nodes.empty()) indexes->AddNode(node);
    TellIndexes(node);
}

void CSymbolList::TellIndexes(Node* node)
{
    ++edits;
    if (indexes && (indexes->places || !indexes->keys.empty())) {
        CChangeLog::Add(node->symbol.Get());
    }
}

void CSymbolList::Leave(Node* node)
{
    if (!indexes || !node->symbol) return;
    if (indexes->places) indexes->places->Leave(*node);
    indexes->RemoveNode(node);
}

CSymbolList::Position CSymbolList::InsertBefore(Position position, CSymbol* symbol)
{
    Node* const next = position ? Own(position) : head;
    Node* const node = MakeNode(symbol);
    Link(node, next ? next->previous : nullptr, next);
    Enter(node);
    return node;
}

CSymbolList::Position CSymbolList::InsertAfter(Position position, CSymbol* symbol)
{
    Node* const previous = position ? Own(position) : tail;
    Node* const node = MakeNode(symbol);
    Link(node, previous, previous ? previous->next : nullptr);
    Enter(node);
    return node;
}

void CSymbolList::Replace(Position position, CSymbol* symbol)
{
    Node* const node = Own(position);
    if (keepers > 0) removed.push_back({nullptr, node->symbol});
    Leave(node);
    node->symbol.Assign(symbol);
    Enter(node);
}

CSymbol* CSymbolList::MakeUnique(Position position)
{
    CSymbol* const symbol = position->symbol.Get();
    if (symbol && symbol->GetRefCount() > 1) {
        if (const CObjectRef own = symbol->Clone())
            Replace(position, static_cast<CSymbol*>(own.Get()));
    }
    return position->symbol.Get();
}

void CSymbolList::Remove(Position position)
{
    std::unique_ptr<Node> node(Own(position));
    Leave(node.get());
    Unlink(node.get());
    CSymbolRef symbol = std::move(node->symbol);
    if (keepers > 0) removed.push_back({std::move(node), std::move(symbol)});
}

void CSymbolList::RemoveAll(bool forgetAttached)
{
    indexes.reset();
    while (head) {
        if (forgetAttached && head->symbol) head->symbol->ForgetAllAttached();
        Remove(head);
    }
}

void CSymbolList::MoveBefore(Position moved, Position position)
{
    Node *const node = Own(moved), *const next = position ? Own(position) : head;
    if (node == next) return;
    Unlink(node);
    Link(node, next->previous, next);
    TellIndexes(node);
}

void CSymbolList::MoveAfter(Position moved, Position position)
{
    Node *const node = Own(moved), *const previous = position ? Own(position) : tail;
    if (node == previous) return;
    Unlink(node);
    Link(node, previous, previous->next);
    TellIndexes(node);
}

// ---- indexes ----

CSymbolList::INDEXES* CSymbolList::GetIndexes() const
{
    if (count < kLongList) return nullptr;
    if (!indexes) indexes = std::make_unique<INDEXES>();
    return indexes.get();
}

// Takes over what has changed. False: it is time for a new index.
template <class Index> bool CSymbolList::Follow(Index& index)
{
    return CChangeLog::Follow(index.seen, [&](const CSymbol* symbol) {
        if (!indexes->MakeNodes(head, count)) return false;
        Node* const node = indexes->GetNode(symbol);
        return !node || index.Take(*node);
    });
}

CPlaceIndex* CSymbolList::GetPlaces()
{
    INDEXES* const known = GetIndexes();
    if (!known) return nullptr;
    if (known->places && !Follow(*known->places)) {
        known->places.reset();
        known->placeWalks = 0;
    }
    if (!known->places) {
        if (known->placeWalks++ < kPlainWalks) return nullptr;
        known->places = std::make_unique<CPlaceIndex>(head);
    }
    NumberNodes();
    return known->places.get();
}

CSymbol* CSymbolList::FindByKey(KeyOf keyOf, uint32_t key,
                                FunctionRef<bool(const CSymbol&)> isWanted)
{
    INDEXES* const known = GetIndexes();
    if (!known || !known->MakeNodes(head, count)) {
        const auto isFound = [&](const CSymbol& symbol) {
            return keyOf(symbol) == key && isWanted(symbol);
        };
        const Iterator found = std::find_if(begin(), end(), isFound);
        return found != end() ? &*found : nullptr;
    }
    auto index = known->keys.try_emplace(keyOf, head, keyOf).first;
    if (!Follow(index->second)) {
        known->keys.erase(index);
        index = known->keys.try_emplace(keyOf, head, keyOf).first;
    }
    NumberNodes();
    const Node* const found = index->second.Find(
        key, [&](const CSymbol* symbol) { return known->GetNode(symbol); }, isWanted);
    return found ? found->symbol.Get() : nullptr;
}

// ---- the symbols together ----

bool CSymbolList::Draw(CRenderContext& context, uint32_t drawFlags)
{
    const KeepNodes nodes(*this); // the host may remove what it likes
    const KeptStyles styles(context);
    const CDrawStep step(*this, context, drawFlags);
    const CPlaceIndex* const places =
        !step.isReversed && step.GoesByBounds() ? GetPlaces() : nullptr;
    std::vector<Node*> found;
    const auto mayShow = [&](const RECT& box) { return step.MayShow(box); };
    return places && places->Find(mayShow, found) ? DrawFound(std::move(found), step)
                                                  : DrawFrom(step.isReversed ? tail : head, step);
}

bool CSymbolList::DrawFrom(Position node, const CDrawStep& step)
{
    const auto after = [&](Position place) {
        return step.isReversed ? place->previous : place->next;
    };
    Position ahead = node;
    for (size_t i = 0; ahead && i < kFetchedAhead; ++i)
        ahead = after(ahead);
    for (; node; node = after(node)) {
        if (ahead) {
            FetchAhead(ahead->symbol.Get());
            ahead = after(ahead);
            __builtin_prefetch(ahead);
        }
        if (!node->symbol) continue;
        if (!step.Draw(*node->symbol) || !step.GoesOn()) return false;
    }
    return true;
}

// What changes on the way ends the walk along the index, not the drawing.
bool CSymbolList::DrawFound(std::vector<Node*> found, const CDrawStep& step)
{
    found.insert(found.end(), kFetchedAhead + 1, nullptr);
    const uint32_t editsBefore = edits;
    const uint64_t changesBefore = CChangeLog::GetCount();
    const bool isHostAsked = step.IsHostAsked();
    Node* const* next = found.data();
    for (Position node = isHostAsked ? head : *next; node;
         node = isHostAsked ? node->next : *next) {
        if (node == *next) {
            const Position ahead = next[kFetchedAhead];
            FetchAhead(ahead ? ahead->symbol.Get() : nullptr);
            ++next;
            if (!step.Draw(*node->symbol)) return false;
        }
        if (!step.GoesOn()) return false;
        if (edits != editsBefore || CChangeLog::GetCount() != changesBefore) {
            return DrawFrom(node->next, step);
        }
    }
    return true;
}

RECT CSymbolList::UniteBounds(bool withHidden)
{
    if (const CPlaceIndex* const places = GetPlaces()) return places->GetTotal(withHidden);
    RECT bounds = kEmptyRect;
    for (CSymbol& symbol : *this) {
        if (withHidden || symbol.IsVisible()) GeoUnionRect(bounds, symbol.GetBounds(), bounds);
    }
    return bounds;
}

std::vector<CSymbol*> CSymbolList::FindSymbols(FunctionRef<bool(const RECT&)> test)
{
    std::vector<CSymbol*> symbols;
    std::vector<Node*> found;
    const CPlaceIndex* const places = GetPlaces();
    if (places && places->Find(test, found)) {
        for (const Node* const node : found)
            symbols.push_back(node->symbol.Get());
    } else {
        for (CSymbol& symbol : *this)
            symbols.push_back(&symbol);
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

uint32_t CSymbolList::GetElementCount() const
{
    int64_t elements = 0;
    for (const CSymbol& symbol : *this)
        elements += symbol.GetElementCount();
    return uint32_t(GeoSaturate(elements));
}
