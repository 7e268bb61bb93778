// A list of symbols, each in a node of its own, so that one can change its place without the others
// noticing. Every walk passes over null: a blend keeps the place of an end that it has lost.
#include "model/symbols/symbol_list.h"

#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/kept_styles.h"
#include "model/symbols/place_index.h"
#include "storage/services/hook_registry.h"

#include <algorithm>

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
          toPage(context.GetStackComposite()),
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
        XformTransformRect(toPage, box);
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
    const bool isOnlyMoved;
    const bool drawsAll; // paths take all, envelopes go anywhere, lines of groups around are wide
};

namespace
{

constexpr uint32_t kLongList = 100; // from here on an index pays

std::shared_ptr<CPlaceIndex> UpdateIndex(std::shared_ptr<CPlaceIndex>& index,
                                         const CSymbolList& list, CPlaceIndex::MEASURED measured)
{
    if (!index || !index->Holds() || !index->IsComplete()) {
        index = std::make_shared<CPlaceIndex>(list, measured);
    }
    return index;
}

// Symbols lie anywhere in memory: while one is drawn, those after it are fetched.
constexpr size_t kFetchedAhead = 3;
void FetchAhead(const CSymbol* symbol)
{
    constexpr size_t kFetched = 256, kCacheLine = 64;
    for (size_t i = 0; symbol && i < kFetched; i += kCacheLine)
        __builtin_prefetch(reinterpret_cast<const char*>(symbol) + i);
}

} // namespace

CSymbolList::CSymbolList() = default;

CSymbolList::CSymbolList(const CSymbolList& other)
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
    Node* node = head;
    while (node && node->symbol.Get() != symbol)
        node = node->next;
    return node;
}

// Whatever changes the list goes through here.
void CSymbolList::OutdateIndex()
{
    if (index) CPlaceIndex::Outdate();
}

void CSymbolList::Link(Node* node, Node* previous, Node* next)
{
    OutdateIndex();
    node->previous = previous;
    node->next = next;
    (previous ? previous->next : head) = node;
    (next ? next->previous : tail) = node;
    ++count;
}

void CSymbolList::Unlink(Node* node)
{
    OutdateIndex();
    (node->previous ? node->previous->next : head) = node->next;
    (node->next ? node->next->previous : tail) = node->previous;
    --count;
}

CSymbolList::Position CSymbolList::InsertBefore(Position position, CSymbol* symbol)
{
    Node* const next = position ? Own(position) : head;
    Node* const node = new Node{CSymbolRef(symbol)};
    Link(node, next ? next->previous : nullptr, next);
    return node;
}

CSymbolList::Position CSymbolList::InsertAfter(Position position, CSymbol* symbol)
{
    Node* const previous = position ? Own(position) : tail;
    Node* const node = new Node{CSymbolRef(symbol)};
    Link(node, previous, previous ? previous->next : nullptr);
    return node;
}

void CSymbolList::Replace(Position position, CSymbol* symbol)
{
    OutdateIndex();
    if (keepers > 0) removed.push_back({nullptr, position->symbol});
    Own(position)->symbol.Assign(symbol);
}

CSymbol* CSymbolList::MakeUnique(Position position)
{
    OutdateIndex();
    return Own(position)->symbol.MakeUnique();
}

void CSymbolList::Remove(Position position)
{
    std::unique_ptr<Node> node(Own(position));
    Unlink(node.get());
    CSymbolRef symbol = std::move(node->symbol);
    if (keepers > 0) removed.push_back({std::move(node), std::move(symbol)});
}

void CSymbolList::RemoveAll()
{
    while (head)
        Remove(head);
}

void CSymbolList::MoveBefore(Position moved, Position position)
{
    Node *const node = Own(moved), *const next = position ? Own(position) : head;
    if (node == next) return;
    Unlink(node);
    Link(node, next->previous, next);
}

void CSymbolList::MoveAfter(Position moved, Position position)
{
    Node *const node = Own(moved), *const previous = position ? Own(position) : tail;
    if (node == previous) return;
    Unlink(node);
    Link(node, previous, previous->next);
}

// ---- the symbols together ----

bool CSymbolList::Draw(CRenderContext& context, uint32_t drawFlags)
{
    const KeepNodes nodes(*this); // the host may remove what it likes
    const KeptStyles styles(context);
    const CDrawStep step(*this, context, drawFlags);
    const bool isIndexed = count >= kLongList && !step.isReversed && step.GoesByBounds();
    return isIndexed ? DrawPlaces(step) : DrawFrom(step.isReversed ? tail : head, step);
}

bool CSymbolList::DrawFrom(Position node, const CDrawStep& step)
{
    for (; node; node = step.isReversed ? node->previous : node->next) {
        if (!node->symbol) continue;
        const Position next = step.isReversed ? node->previous : node->next;
        FetchAhead(next ? next->symbol.Get() : nullptr);
        if (!step.Draw(*node->symbol) || !step.GoesOn()) return false;
    }
    return true;
}

// What changes on the way ends the walk along the index, not the drawing.
bool CSymbolList::DrawPlaces(const CDrawStep& step)
{
    const auto held = UpdateIndex(index, *this, CPlaceIndex::MEASURED_KNOWN);
    auto showing = held->Find([&](const RECT& box) { return step.MayShow(box); });
    const uint32_t end = held->GetCount();
    showing.insert(showing.end(), kFetchedAhead, {end, nullptr});
    const CPlaceIndex::FOUND* next = showing.data();
    const bool isHostAsked = step.IsHostAsked();
    for (uint32_t place = isHostAsked ? 0 : next->place; place < end;
         place = isHostAsked ? place + 1 : next->place) {
        if (place == next->place) {
            FetchAhead(next[kFetchedAhead].symbol);
            if (!step.Draw(*(next++)->symbol)) return false;
        }
        if (!step.GoesOn()) return false;
        if (!held->Holds()) return DrawFrom(held->GetNode(place)->next, step);
    }
    return true;
}

RECT CSymbolList::UniteBounds(bool withHidden)
{
    if (count >= kLongList) {
        const auto measured =
            withHidden ? CPlaceIndex::MEASURED_ALL : CPlaceIndex::MEASURED_VISIBLE;
        return UpdateIndex(index, *this, measured)->GetTotal(withHidden);
    }
    RECT bounds = kEmptyRect;
    for (CSymbol& symbol : *this) {
        if (withHidden || symbol.IsVisible()) GeoUnionRect(bounds, symbol.GetBounds(), bounds);
    }
    return bounds;
}

std::vector<CSymbol*> CSymbolList::FindSymbols(FunctionRef<bool(const RECT&)> test)
{
    std::vector<CSymbol*> found;
    if (count < kLongList) {
        for (CSymbol& symbol : *this)
            found.push_back(&symbol);
        return found;
    }
    const auto held = UpdateIndex(index, *this, CPlaceIndex::MEASURED_KNOWN);
    for (const CPlaceIndex::FOUND& place : held->Find(test))
        found.push_back(place.symbol);
    return found;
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
