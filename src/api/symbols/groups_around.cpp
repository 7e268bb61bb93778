// The chain of groups from a member to the page.
#include "api/symbols/groups_around.h"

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
