// Hit tests look at bounds first, then at the outline as it is drawn: what is painted is hit.
#include "api/symbols/groups_around.h"
#include "api/symbols/symbol_copy.h"
#include "api/symbols/symbol_walk.h"
#include "engine/styles/stroked_line.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_hit_test.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/lists/shown_part.h"
#include "model/shapes/shape.h"
#include "model/symbols/shape_symbol.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace
{

bool IsNearBox(const CRenderContext& context, POINT point, RECT boxOnPage)
{
    if (GeoRectIsEmpty(boxOnPage)) return false;
    XformTransformRect(context.GetPageToDevice(), boxOnPage);
    return GeoRectsTouch(boxOnPage, GeoRectAround(point, 1));
}

// In drawing order: those that may paint pixels beside the point. A line that keeps its width
// reaches half of that out of its place.
std::vector<CSymbol*> FindNear(const CRenderContext& context, POINT point, CSymbolList& list,
                               uint32_t drawFlags)
{
    constexpr int32_t kMargin = 2; // pixels, with those that rounding takes
    constexpr int64_t kSizesOfReach = 1;
    RECT around = GeoRectAround(point, kMargin);
    XformInverseTransformRect(context.GetPageToDevice(), around);
    const CShownPart part(list, context, around, drawFlags & ~DRAW_NO_FONT, kSizesOfReach);
    return list.FindSymbols([&](const RECT& box) { return part.MayShow(box); });
}

// Half the width of a wide line on the device, and a pixel more.
uint32_t GetLineReach(const CRenderContext& context)
{
    const std::unique_ptr<CLineStyle> fitted = context.line->FitToDevice(context, nullptr);
    const CLineStyle& line = fitted ? *fitted : *context.line;
    if (line.kind != LINE_STROKED) return 1;
    const SIZE pen = static_cast<const CStrokedLine&>(line).penSize;
    return uint32_t(std::max({pen.cx, pen.cy, 0})) / 2 + 1;
}

// As it is drawn, in pixels of the device.
SHAPELIST GetDrawnOutline(CRenderContext& context, CShape& shape, uint32_t drawFlags)
{
    SHAPELIST outline;
    const uint32_t mode = PATH_OWN_FIGURES | (shape.IsClosed() ? PATH_FILLED : 0u);
    const PathRecording recording(context, mode, false);
    shape.Render(context, drawFlags);
    context.PathToPolygons(outline, false, 1);
    return outline;
}

bool HitsShape(CRenderContext& context, POINT point, CShape& shape, uint32_t drawFlags)
{
    const bool isArea = shape.IsClosed() && context.fill->kind != FILL_NONE;
    // A filled shape with a hairline ends there.
    const uint32_t reach = isArea && context.line->kind != LINE_STROKED ? 0 : GetLineReach(context);
    SHAPELIST outline = GetDrawnOutline(context, shape, drawFlags);
    return ShapeListHitTest(outline, point, isArea ? SHAPEHIT_AREA : SHAPEHIT_OUTLINE,
                            context.fill->rule == FILLRULE_WINDING, reach);
}

RECT GetClip(const CSymbol& symbol) // empty: nothing is cut off
{
    if (const auto* const group = dynamic_cast<const CClipGroupSymbol*>(&symbol)) {
        return group->clip;
    }
    const auto* const shape = dynamic_cast<const CClipShapeSymbol*>(&symbol);
    return shape ? shape->clip : kEmptyRect;
}

// Whether the symbol, whose transform is on the context, shows there what it holds.
bool IsInClip(const CRenderContext& context, POINT point, const CSymbol& symbol)
{
    const RECT clip = GetClip(symbol);
    if (GeoRectIsEmpty(clip)) return true;
    SHAPELIST frame = ShapeListInitSingle(ShapeInitBox(SHAPE_RECT, clip));
    CoordMapShapeListToDevice(context, frame);
    return ShapeListHitTest(frame, point, SHAPEHIT_AREA, false, 1);
}

bool HitsSymbol(CRenderContext& context, POINT point, CSymbol& symbol, uint32_t drawFlags)
{
    if (!symbol.IsVisible() && !(drawFlags & DRAW_HIDDEN)) return false;
    CShape* const shape = symbol.GetShape();
    CGroupSymbol* const group = ApiGroupOf(&symbol);
    if (!shape && !group) // in its own styles: that box is known
        return IsNearBox(context, point, ApiGetPlaceOnPage(context, symbol, 0));

    const TransformLevel level(context, symbol.GetTransform());
    if (!IsInClip(context, point, symbol)) return false;
    const AppliedStyles applied(symbol, context, drawFlags);
    const uint32_t drawMask = applied.GetDrawMask();
    if (shape) return HitsShape(context, point, *shape, drawMask);
    return std::ranges::any_of(
        FindNear(context, point, group->children, drawMask),
        [&](CSymbol* member) { return HitsSymbol(context, point, *member, drawMask); });
}

// Symbols from the top down, past one that was found before.
struct HITSEARCH {
    CRenderContext& context;
    POINT point;
    uint32_t drawFlags = 0;
    const CSymbol* after = nullptr; // look below this one first, then from the top
    CSymbol* firstHit = nullptr;
    bool isPast = false;

    bool Visit(CSymbol& symbol)
    {
        const bool mayEnd = !after || isPast;
        if (mayEnd || !firstHit) {
            const bool isHit = HitsSymbol(context, point, symbol, drawFlags);
            if (mayEnd && isHit) return true;
            if (isHit) firstHit = &symbol;
        }
        isPast |= &symbol == after;
        return false;
    }

    CSymbol* FindIn(CSymbolList& list)
    {
        std::vector<CSymbol*> near = FindNear(context, point, list, drawFlags);
        if (after && std::ranges::find(near, after) == near.end()) InsertAfter(near, list);
        const auto found = std::find_if(near.rbegin(), near.rend(),
                                        [&](CSymbol* symbol) { return Visit(*symbol); });
        return found != near.rend() ? *found : nullptr;
    }

    // Where it stands among those that were found.
    void InsertAfter(std::vector<CSymbol*>& near, CSymbolList& list) const
    {
        auto next = near.begin();
        for (CSymbol& symbol : list) {
            if (&symbol == after) {
                near.insert(next, &symbol);
                return;
            }
            if (next != near.end() && *next == &symbol) ++next;
        }
    }
};

// Looks at what lies on a layer, under the styles that it and its page have for it.
CSymbol* FindOnLayer(const CPage& page, const CLayer& layer, HITSEARCH& search,
                     FunctionRef<CSymbol*()> find)
{
    const AppliedStyles ofPage(page, search.context, search.drawFlags);
    const AppliedStyles ofLayer(layer, search.context, ofPage.GetDrawMask());
    const ValueGuard within(search.drawFlags, ofLayer.GetDrawMask());
    return find();
}

// Looks at the members of the first group, under the transforms and styles of all.
CSymbol* FindMember(std::span<CGroupSymbol* const> groups, HITSEARCH& search)
{
    CGroupSymbol& outermost = *groups.back();
    const TransformLevel level(search.context, outermost.GetTransform());
    if (!IsInClip(search.context, search.point, outermost)) return nullptr;
    const AppliedStyles applied(outermost, search.context, search.drawFlags);
    search.drawFlags = applied.GetDrawMask();
    return groups.size() > 1 ? FindMember(groups.first(groups.size() - 1), search)
                             : search.FindIn(outermost.children);
}

} // namespace

HSYMBOL SymbolFromPoint(HDRAWING drawing, const POINT* point, uint32_t* flags, HSYMBOL after)
{
    return ApiCall(HSYMBOL{}, [&]() -> HSYMBOL {
        const CPage* page = ApiGetCurrentPage(drawing);
        DRAWINGVIEW* view = ApiLookupView(drawing);
        if (!page || !view || !point) return nullptr;
        const uint32_t asked = flags ? *flags : 0;
        HITSEARCH search{view->context, *point,
                         asked & HIT_HIDDEN_SYMBOLS ? uint32_t{DRAW_HIDDEN} : 0,
                         ApiSymbolFromHandle(after)};
        const auto findOn = [&](CLayer& layer) -> CSymbol* {
            if (!layer.IsVisible()) return nullptr;
            CSymbol* found =
                FindOnLayer(*page, layer, search, [&] { return search.FindIn(layer.symbols); });
            return found ? found : search.firstHit; // round again
        };
        if (!(asked & HIT_ALL_LAYERS)) {
            CLayer* layer = page->GetCurrentLayer();
            return layer ? ApiHandle(findOn(*layer)) : nullptr;
        }
        for (size_t number = page->layers.size(); number > 0; --number) {
            CSymbol* found = findOn(*page->layers[number - 1]);
            if (!found) continue;
            *flags = uint32_t(number);
            return ApiHandle(found);
        }
        return nullptr;
    });
}

HSYMBOL ChildSymbolFromPoint(HDRAWING drawing, HSYMBOL handle, const POINT* point, uint32_t*)
{
    return ApiCall(HSYMBOL{}, [&]() -> HSYMBOL {
        const CPage* page = ApiGetCurrentPage(drawing);
        DRAWINGVIEW* view = ApiLookupView(drawing);
        CGroupSymbol* group = ApiGroupOf(ApiSymbolOf(drawing, handle));
        if (!page || !view || !group || !point) return nullptr;
        std::vector<CGroupSymbol*> groups = ApiGroupsAround(*view, *group);
        groups.insert(groups.begin(), group);
        ApiSeparateMembers(*view, *group);
        HITSEARCH search{view->context, *point};
        const auto findMember = [&] { return FindMember(groups, search); };
        const auto layer = std::ranges::find_if(page->layers, [&](const auto& each) {
            return each->symbols.Find(groups.back()) != nullptr;
        });
        CSymbol* found = layer != page->layers.end()
                             ? FindOnLayer(*page, **layer, search, findMember)
                             : findMember(); // of a group that is on no page yet
        if (found) ApiRememberMember(*view, *found, *group);
        return ApiHandle(found);
    });
}
