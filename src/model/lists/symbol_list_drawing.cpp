// Lists draw what shows: all symbols one by one, or only those that an index finds.
#include "engine/render_context.h"
#include "model/lists/change_log.h"
#include "model/lists/shown_part.h"
#include "model/symbols/kept_styles.h"
#include "storage/services/hook_registry.h"

namespace
{

constexpr int64_t kLongestTip = 6; // of a line, in widths of its pen

// Draws symbols one by one, if they can show in what the context clips to. Paths take all.
class CDrawStep
{
public:
    CDrawStep(CSymbolList& list, CRenderContext& context, uint32_t drawFlags)
        : isReversed(drawFlags & DRAW_REVERSE), context(context), drawFlags(drawFlags),
          askHost(HookLookup<DrawStatusHook>(HOOK_DRAW_STATUS)),
          part(list, context, context.GetClipRect(), drawFlags, kLongestTip),
          drawsAll(context.IsRecordingPath() || !part.GoesByBounds())
    {
    }

    bool GoesByBounds() const { return !drawsAll; }
    bool MayShow(const RECT& box) const { return part.MayShow(box); }
    bool IsHostAsked() const { return askHost || context.abortCallback; }

    bool Draw(CSymbol& symbol) const
    {
        const bool mayShow = drawsAll || part.MayShow(symbol);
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
    CRenderContext& context;
    const uint32_t drawFlags;
    DrawStatusHook* const askHost;
    const CShownPart part;
    const bool drawsAll;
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
