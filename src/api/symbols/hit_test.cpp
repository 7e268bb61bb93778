// Hit tests run in two steps: the bounds first, then the outline as it would be drawn.
#include "api/symbols/groups_around.h"
#include "api/symbols/symbol_copy.h"
#include "api/symbols/symbol_walk.h"
#include "api/view_transform.h"
#include "engine/styles/stroked_line.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_hit_test.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "model/shapes/shape.h"

#include <algorithm>
#include <array>

namespace
{

constexpr uint32_t kHitFlatness = 200; // document units

bool IsNearBox(const CRenderContext& context, POINT point, const RECT& box)
{
    if (GeoRectIsEmpty(box)) return false;
    std::array corners{POINT{box.left, box.top}, POINT{box.left, box.bottom},
                       POINT{box.right, box.bottom}, POINT{box.right, box.top}};
    CoordMapModelToDevice(context, corners);
    return GeoRectsTouch(GeoPointsBounds(corners), GeoRectAround(point, 1));
}

// In drawing order. Envelopes take boxes anywhere.
std::vector<CSymbol*> FindNear(const CRenderContext& context, POINT point, CSymbolList& list)
{
    return list.FindSymbols(
        [&](const RECT& box) { return context.HasMeshes() || IsNearBox(context, point, box); });
}

// Whether a ray from the point along +x meets the polygon's edges an odd number of times. The
// polygon is not closed here.
bool ApiCrossingParity(std::span<const POINT> points, POINT from)
{
    bool isOdd = false;
    for (size_t i = 1; i < points.size(); ++i) {
        const POINT &a = points[i - 1], &b = points[i];
        if ((a.y < from.y) == (b.y < from.y)) continue;
        const double down = double(from.y) - a.y; // as far as the ray lies below the first end
        const double x = a.x + down * (double(b.x) - a.x) / (double(b.y) - a.y);
        isOdd ^= (a.x >= from.x && b.x >= from.x) || x > from.x;
    }
    return isOdd;
}

bool ApiPointInShape(const CRenderContext& context, POINT point, const CSymbol& symbol,
                     const CShape& shape)
{
    const CFillStyle* fill = symbol.GetFillStyle();
    const bool isWinding = fill && fill->rule == FILLRULE_WINDING;
    CoordMapDeviceToModel(context, {&point, 1});
    SHAPELIST outline;
    shape.AppendToShapeList(outline, false, kHitFlatness);
    ShapeListFlatten(outline);
    bool isOdd = false;
    for (const SHAPEREC& polygon : outline.shapes) {
        const bool isInside = ApiCrossingParity(polygon.points, point);
        if (isWinding && isInside) return true;
        isOdd ^= isInside;
    }
    return !isWinding && isOdd;
}

// Half the width of a wide line on the device, and a pixel more.
uint32_t LineTolerance(const CRenderContext& context)
{
    if (context.line->kind != LINE_STROKED) return 1;
    const auto& line = static_cast<const CStrokedLine&>(*context.line);
    RECT pen{0, 0, line.penSize.cx, line.penSize.cy};
    if (line.ScalesWithObject()) {
        CoordMapModelToDeviceVectorRect(context, pen);
    } else {
        XformTransformRectLinear(context.GetPageToDevice(), pen);
    }
    return uint32_t(std::max({ApiWidth(pen), ApiHeight(pen), 0})) / 2 + 1;
}

bool HitsOutline(const CRenderContext& context, POINT point, const CSymbol& symbol,
                 const CShape& shape)
{
    const CFillStyle* fill = symbol.GetFillStyle();
    const bool isArea = shape.IsClosed() && context.fill->kind != FILL_NONE;
    SHAPELIST outline;
    shape.AppendToShapeList(outline, true, 1);
    CoordMapShapeListToDevice(context, outline);
    return ShapeListHitTest(outline, point, isArea ? SHAPEHIT_AREA : SHAPEHIT_OUTLINE,
                            isArea && fill && fill->rule == FILLRULE_WINDING,
                            LineTolerance(context));
}

bool HitsShape(const CRenderContext& context, POINT point, const CSymbol& symbol,
               const CShape& shape, bool skipInside)
{
    const bool hasInside = shape.IsClosed() && MeshListIsEmpty(symbol.GetTransform().meshes) &&
                           !skipInside && context.fill->kind != FILL_NONE;
    if (hasInside) {
        if (ApiPointInShape(context, point, symbol, shape)) return true;
        if (context.line->kind != LINE_STROKED) return false;
    }
    return HitsOutline(context, point, symbol, shape);
}

bool ApiHitTestSymbol(CRenderContext& context, POINT point, CSymbol& symbol, uint32_t drawFlags,
                      bool skipInside)
{
    if (!IsNearBox(context, point, symbol.GetBounds())) return false;
    const CShape* shape = symbol.GetShape();
    CGroupSymbol* group = ApiGroupOf(&symbol);
    if (!shape && !group) return true;

    const TransformLevel level(context, symbol.GetTransform());
    const AppliedStyles applied(symbol, context, drawFlags);
    if (shape) return HitsShape(context, point, symbol, *shape, skipInside);
    skipInside |= !MeshListIsEmpty(symbol.GetTransform().meshes);
    return std::ranges::any_of(FindNear(context, point, group->children), [&](CSymbol* child) {
        return ApiHitTestSymbol(context, point, *child, applied.GetDrawMask(), skipInside);
    });
}

// Symbols from the top down, past one that was found before.
struct HITSEARCH {
    CRenderContext& context;
    POINT point;
    bool withHidden = false;
    const CSymbol* after = nullptr; // look below this one first, then from the top
    uint32_t drawFlags = 0;
    CSymbol* firstHit = nullptr;
    bool isPast = false;

    bool Visit(CSymbol& symbol)
    {
        if (!withHidden && !symbol.IsVisible()) return false;
        const bool mayEnd = !after || isPast;
        if (mayEnd || !firstHit) {
            const bool isHit = ApiHitTestSymbol(context, point, symbol, drawFlags, false);
            if (mayEnd && isHit) return true;
            if (isHit) firstHit = &symbol;
        }
        isPast |= &symbol == after;
        return false;
    }

    CSymbol* FindIn(CSymbolList& list)
    {
        const std::vector<CSymbol*> near = FindNear(context, point, list);
        if (!after || std::ranges::find(near, after) != near.end()) {
            const auto found = std::find_if(near.rbegin(), near.rend(),
                                            [&](CSymbol* symbol) { return Visit(*symbol); });
            return found != near.rend() ? *found : nullptr;
        }
        return ApiWalkSymbolList(
            list, [this](CSymbol& symbol) { return Visit(symbol); },
            WALK_REVERSE | WALK_HIDDEN_SYMBOLS);
    }
};

// Looks at the members of the first group, under the transforms and styles of all.
CSymbol* FindMember(std::span<CGroupSymbol* const> groups, HITSEARCH& search)
{
    CGroupSymbol& outermost = *groups.back();
    const TransformLevel level(search.context, outermost.GetTransform());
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
        HITSEARCH search{view->context, *point, (asked & HIT_HIDDEN_SYMBOLS) != 0,
                         ApiSymbolFromHandle(after)};
        const auto findOn = [&](CLayer& layer) -> CSymbol* {
            if (!layer.IsVisible()) return nullptr;
            CSymbol* found = search.FindIn(layer.symbols);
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
        DRAWINGVIEW* view = ApiLookupView(drawing);
        CGroupSymbol* group = ApiGroupOf(ApiSymbolOf(drawing, handle));
        if (!view || !group || !point) return nullptr;
        std::vector<CGroupSymbol*> groups = ApiGroupsAround(*view, *group);
        groups.insert(groups.begin(), group);
        ApiSeparateMembers(*view, *group);
        HITSEARCH search{view->context, *point};
        CSymbol* found = FindMember(groups, search);
        if (found) ApiRememberMember(*view, *found, *group);
        return ApiHandle(found);
    });
}
