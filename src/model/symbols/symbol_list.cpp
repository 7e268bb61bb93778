// A list of symbols, each in a node of its own, so that one can change its place without the others
// noticing. Every walk passes over null: a blend keeps the place of an end that it has lost.
#include "model/symbols/symbol_list.h"

#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"
#include "storage/services/hook_registry.h"

#include <array>

namespace
{

// Says of each symbol whether it can show: its bounds against what the context clips to.
class CCulling
{
public:
    explicit CCulling(const CRenderContext& context)
        : context(context), isOff(context.IsRecordingPath()), isLineWide(context.line->IsWide()),
          clip(context.GetClipRect()), toPage(context.GetStackComposite()),
          isInPage(XformIsIdentity(toPage))
    {
    }

    bool MayShow(CSymbol& symbol, uint32_t drawFlags) const
    {
        const bool wearsOtherLine = (drawFlags & DRAW_NO_LINE) == DRAW_NO_LINE;
        if (isOff || (wearsOtherLine && isLineWide)) return true;
        RECT box = symbol.GetBounds();
        if (GeoRectIsEmpty(box)) return true; // without bounds nobody knows
        if (context.HasMeshes()) {
            std::array corners{POINT{box.left, box.top}, POINT{box.left, box.bottom},
                               POINT{box.right, box.bottom}, POINT{box.right, box.top}};
            CoordMapModelToPage(context, corners);
            box = GeoPointsBounds(corners);
        } else if (!isInPage) {
            XformTransformRect(toPage, box);
        }
        return box.right >= clip.left && box.left <= clip.right && box.bottom >= clip.top &&
               box.top <= clip.bottom;
    }

private:
    const CRenderContext& context;
    const bool isOff;      // a path takes all that is drawn
    const bool isLineWide; // of the group around, which may pass it on
    const RECT clip;
    const AFFINEMATRIX toPage;
    const bool isInPage;
};

// Symbols lie anywhere in memory: while one is drawn, the next one is fetched.
void FetchAhead(const CSymbolList::Node* node)
{
    constexpr size_t kFetched = 256, kCacheLine = 64;
    if (!node || !node->symbol) return;
    const auto* const symbol = reinterpret_cast<const char*>(node->symbol.Get());
    for (size_t i = 0; i < kFetched; i += kCacheLine)
        __builtin_prefetch(symbol + i);
}

} // namespace

CSymbolList::CSymbolList(const CSymbolList& other)
{
    for (const Node* node = other.head; node; node = node->next)
        AddTail(node->symbol.Get());
}

// ---- nodes ----

CSymbolList::Position CSymbolList::Find(const CSymbol* symbol) const
{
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
}

void CSymbolList::Unlink(Node* node)
{
    (node->previous ? node->previous->next : head) = node->next;
    (node->next ? node->next->previous : tail) = node->previous;
    --count;
}

CSymbolList::Position CSymbolList::InsertBefore(Position position, CSymbol* symbol)
{
    if (!position) position = head;
    Node* const node = new Node{symbol};
    Link(node, position ? position->previous : nullptr, position);
    return node;
}

CSymbolList::Position CSymbolList::InsertAfter(Position position, CSymbol* symbol)
{
    if (!position) position = tail;
    Node* const node = new Node{symbol};
    Link(node, position, position ? position->next : nullptr);
    return node;
}

void CSymbolList::Remove(Position position)
{
    std::unique_ptr<Node> node(position);
    Unlink(position);
    node->symbol.Release();
    if (keepers > 0) removed.push_back(std::move(node));
}

void CSymbolList::RemoveAll()
{
    while (head)
        Remove(head);
}

void CSymbolList::MoveBefore(Position moved, Position position)
{
    if (!position) position = head;
    if (moved == position) return;
    Unlink(moved);
    Link(moved, position->previous, position);
}

void CSymbolList::MoveAfter(Position moved, Position position)
{
    if (!position) position = tail;
    if (moved == position) return;
    Unlink(moved);
    Link(moved, position, position->next);
}

// ---- the symbols together ----

// The host is asked after each symbol, also after one that lies outside the clip.
bool CSymbolList::Draw(CRenderContext& context, uint32_t drawFlags)
{
    const auto askHost = HookLookup<DrawStatusHook>(HOOK_DRAW_STATUS);
    const CCulling culling(context);
    const bool isReversed = drawFlags & DRAW_REVERSE;
    for (Node* node = isReversed ? tail : head; node;
         node = isReversed ? node->previous : node->next) {
        CSymbol* const symbol = node->symbol.Get();
        if (!symbol) continue;
        if (culling.MayShow(*symbol, drawFlags)) {
            FetchAhead(isReversed ? node->previous : node->next);
            if (!symbol->Draw(context, drawFlags)) return false;
        }
        if (askHost && askHost() == 0) return false;
        if (!context.ContinueDrawing()) return false;
    }
    return true;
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
