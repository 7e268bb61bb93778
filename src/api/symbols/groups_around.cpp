// The chain of groups from a member to the page.
#include "api/symbols/groups_around.h"

void ApiRememberMember(DRAWINGVIEW& view, const CSymbol& member, CGroupSymbol& group)
{
    view.groups.insert_or_assign(&member, CWeakRef(&group));
}

// A group that is gone left its member to others: the chain ends there.
std::vector<CGroupSymbol*> ApiGroupsAround(const DRAWINGVIEW& view, const CSymbol& symbol)
{
    std::vector<CGroupSymbol*> groups;
    const CSymbol* inner = &symbol;
    for (;;) {
        const auto found = view.groups.find(inner);
        auto* const group =
            found == view.groups.end() ? nullptr : static_cast<CGroupSymbol*>(found->second.Get());
        if (!group) return groups;
        groups.push_back(group);
        inner = group;
    }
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
