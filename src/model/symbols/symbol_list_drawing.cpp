// Lists draw what shows: all symbols one by one, or only those that an index finds.
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/symbols/change_log.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/kept_styles.h"
#include "model/symbols/symbol_list.h"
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

// Whether groups around make symbols larger than they are by themselves.
bool WearsOtherStyles(const CRenderContext& context, uint32_t drawFlags)
{
    return (drawFlags & DRAW_NO_LINE && context.line->IsWide()) ||
           (drawFlags & DRAW_NO_LINE_END && !context.lineEnd->IsNone()) ||
           (drawFlags & DRAW_NO_EFFECT && !context.effect->IsNone());
}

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
          isAsMeasured(isOnlyMoved && !(drawFlags & DRAW_NO_FILL)),
          drawsAll(context.IsRecordingPath() || context.HasMeshes() ||
                   WearsOtherStyles(context, drawFlags) || (!isOnlyMoved && HoldsAnnotations(list)))
    {
    }

    bool GoesByBounds() const { return !drawsAll; }
    bool IsHostAsked() const { return askHost || context.abortCallback; }

    // What shows within a box shows within every box around it.
    bool MayShow(RECT box) const
    {
        if (GeoRectIsEmpty(box)) return true; // without bounds nobody knows
        const int64_t reach = isAsMeasured ? 0 : GetReach(box);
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
    bool GoesOn() const
    {
        const bool isStopped = askHost && askHost() == 0;
        if (isStopped) context.wasStopped = true;
        return !isStopped && context.ContinueDrawing();
    }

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
    const bool isAsMeasured; // without fills, blends and embedded objects show other outlines
    const bool drawsAll;     // paths take all, and envelopes go anywhere
};

// Symbols lie anywhere in memory: while one is drawn, those after it are fetched.
constexpr size_t kFetchedAhead = 3;
void FetchAhead(const CSymbol* symbol)
{
    constexpr size_t kFetched = 256, kCacheLine = 64;
    for (size_t i = 0; symbol && i < kFetched; i += kCacheLine)
        __builtin_prefetch(reinterpret_cast<const char*>(symbol) + i);
}

bool DrawFrom(CSymbolList::Position node, const CDrawStep& step)
{
    const auto after = [&](CSymbolList::Position place) {
        return step.isReversed ? place->previous : place->next;
    };
    CSymbolList::Position ahead = node;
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
bool DrawFound(const CSymbolList& list, std::vector<CSymbolList::Position> found,
               const CDrawStep& step)
{
    found.insert(found.end(), kFetchedAhead + 1, nullptr);
    const uint32_t editsBefore = list.GetEditCount();
    const uint64_t changesBefore = CChangeLog::GetCount();
    const bool isHostAsked = step.IsHostAsked();
    const CSymbolList::Position* next = found.data();
    for (CSymbolList::Position node = isHostAsked ? list.GetHead() : *next; node;
         node = isHostAsked ? node->next : *next) {
        if (node == *next) {
            const CSymbolList::Position ahead = next[kFetchedAhead];
            FetchAhead(ahead ? ahead->symbol.Get() : nullptr);
            ++next;
            if (!step.Draw(*node->symbol)) return false;
        }
        if (!step.GoesOn()) return false;
        if (list.GetEditCount() != editsBefore || CChangeLog::GetCount() != changesBefore) {
            return DrawFrom(node->next, step);
        }
    }
    return true;
}

} // namespace

bool CSymbolList::Draw(CRenderContext& context, uint32_t drawFlags)
{
    const KeepNodes nodes(*this); // the host may remove what it likes
    const KeptStyles styles(context);
    const CDrawStep step(*this, context, drawFlags);
    const auto mayShow = [&](const RECT& box) { return step.MayShow(box); };
    std::vector<Position> found;
    const bool isFound = !step.isReversed && step.GoesByBounds() && FindPlaces(mayShow, found);
    return isFound ? DrawFound(*this, std::move(found), step)
                   : DrawFrom(step.isReversed ? GetTail() : GetHead(), step);
}
