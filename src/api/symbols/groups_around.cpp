// The chain of groups from a member to the page.
#include "api/symbols/groups_around.h"

#include "api/symbols/symbol_walk.h"
#include "engine/measuring_context.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/symbols/text_object.h"

#include <unordered_set>

namespace
{

using STORIES = std::unordered_set<const void*>; // of CTextObject

// Those that several symbols show, with those of members.
void CollectSharedStories(const CSymbol& symbol, STORIES& stories)
{
    const CTextObject* const text = symbol.GetTextObject();
    if (text && (text->IsShared() || text->IsLinked())) stories.insert(text->GetStory());
    if (symbol.GetType() != SYMTYPE_GROUP) return;
    for (const CSymbol& member : static_cast<const CGroupSymbol&>(symbol).children)
        CollectSharedStories(member, stories);
}

// Whether it or a member of it shows some of the stories.
bool MeasureAgain(CSymbol& symbol, const STORIES& changed)
{
    const CTextObject* const text = symbol.GetTextObject();
    bool isShown = text && changed.contains(text->GetStory());
    if (const CGroupSymbol* const group = ApiGroupOf(&symbol)) {
        for (CSymbol& member : group->children)
            isShown |= MeasureAgain(member, changed);
    }
    if (isShown) symbol.Changed();
    return isShown;
}

// Whether styles of what is around it may make it larger or smaller. Its fill matters only where it
// may hold a blend, which hides its steps without one.
bool WearsOtherStyles(const CSymbol& symbol, uint32_t drawFlags)
{
    const uint32_t type = symbol.GetType();
    const bool showsSteps =
        type == SYMTYPE_GROUP || type == SYMTYPE_BLEND || type == SYMTYPE_OBJECT;
    const uint32_t styles = DRAW_NO_LINE | DRAW_NO_LINE_END | DRAW_NO_EFFECT | DRAW_NO_FONT |
                            (showsSteps ? DRAW_NO_FILL : 0u);
    return drawFlags & styles;
}

} // namespace

void ApiRememberMember(DRAWINGVIEW& view, CSymbol& member, CGroupSymbol& group)
{
    view.members.insert_or_assign(&member, GROUPMEMBER{CWeakRef(&member), CWeakRef(&group)});
}

// A group that is gone left its member to others: the chain ends there. It also does where another
// symbol has the place of a member that is gone.
std::vector<CGroupSymbol*> ApiGroupsAround(const DRAWINGVIEW& view, const CSymbol& symbol)
{
    std::vector<CGroupSymbol*> groups;
    auto found = view.members.find(&symbol);
    while (found != view.members.end() && found->second.member.Get()) {
        auto* const group = static_cast<CGroupSymbol*>(found->second.group.Get());
        if (!group) break;
        groups.push_back(group);
        found = view.members.find(group);
    }
    return groups;
}

void ApiGroupsChanged(const DRAWINGVIEW& view, const CSymbol& symbol)
{
    for (CGroupSymbol* group : ApiGroupsAround(view, symbol))
        group->Changed();
}

void ApiLookChanges(HDRAWING drawing, const CSymbol& symbol)
{
    if (const DRAWINGVIEW* view = ApiLookupView(drawing)) ApiGroupsChanged(*view, symbol);
    STORIES stories;
    CollectSharedStories(symbol, stories);
    if (stories.empty()) return;
    ApiWalkDrawing(
        drawing,
        [&](CSymbol& shown) {
            MeasureAgain(shown, stories);
            return false;
        },
        WALK_ALL_PAGES | WALK_HIDDEN_LAYERS | WALK_HIDDEN_SYMBOLS);
}

// In groups that turn, stretch or bend their members the symbol is measured anew: pens, arrowheads
// and dimension lines keep their sizes on the page.
RECT ApiGetPlaceOnPage(CRenderContext& context, CSymbol& symbol, uint32_t drawFlags)
{
    RECT box = symbol.GetBounds();
    if (GeoRectIsEmpty(box)) return box;
    if (WearsOtherStyles(symbol, drawFlags)) {
        symbol.ComputeBounds(context, box, drawFlags);
        return box;
    }
    const bool onPixels = context.outputFlags & OUTPUT_PIXEL_BOUNDS && symbol.GetTipReach() > 0;
    if (!onPixels && !context.HasMeshes() &&
        XformClassify(context.GetStackComposite()) <= XFORM_TRANSLATION) {
        CoordMapModelToPageRect(context, box);
        return box;
    }
    CDrawingApp& app = *CDrawingApp::Get();
    const XFORMSTACK& groups = context.GetStack();
    if (onPixels) {
        return app.placesOnPixels.Get(symbol, groups, context.GetPageToDevice(), [&] {
            symbol.ComputeBounds(context, box, 0);
            return box;
        });
    }
    return app.placesOnPage.Get(symbol, groups, {}, [&] {
        GreMeasure([&](CRenderContext& measuring) {
            const ExchangedStack levels(measuring, groups);
            symbol.ComputeBounds(measuring, box, 0);
        });
        return box;
    });
}

RECT ApiGetPlaceAlone(DRAWINGVIEW& view, CSymbol& symbol)
{
    const GroupLevels levels(view.context, view, symbol);
    const RECT box = ApiGetPlaceOnPage(view.context, symbol, 0);
    return GeoRectIsEmpty(box) ? RECT{0, 0, 0, 0} : box;
}

GroupLevels::GroupLevels(COORDMAP& map, const DRAWINGVIEW& view, const CSymbol& symbol) : map(map)
{
    const auto groups = ApiGroupsAround(view, symbol);
    for (auto group = groups.rbegin(); group != groups.rend(); ++group, ++count)
        map.PushTransform((*group)->GetTransform());
}

GroupLevels::~GroupLevels()
{
    for (; count > 0; --count)
        map.PopTransform();
}
