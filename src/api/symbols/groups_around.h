// Members of groups. A symbol doesn't know the group that holds it, but a host gets members from
// their group only: so the view remembers it, and members are found, moved and measured in the
// same pixels as all other symbols.
#pragma once

#include "api/drawing_lookup.h"
#include "model/symbols/group_symbol.h"

#include <vector>

void ApiRememberMember(DRAWINGVIEW& view, CSymbol& member, CGroupSymbol& group);
// From the inside out.
std::vector<CGroupSymbol*> ApiGroupsAround(const DRAWINGVIEW& view, const CSymbol& symbol);
// After a change of the symbol: their bounds are those of their members.
void ApiGroupsChanged(const DRAWINGVIEW& view, const CSymbol& symbol);
// The same where its look or its words change. Files may give several symbols one text, and texts
// flow on in linked frames: all that show some of it are measured again, with the groups around.
void ApiLookChanges(HDRAWING drawing, const CSymbol& symbol);

// Where a symbol is painted on the page. The map has the transforms of the groups around it.
RECT ApiGetPlaceOnPage(const COORDMAP& map, CSymbol& symbol);

// The transforms of the groups around a symbol, until the end of the scope.
class GroupLevels
{
public:
    GroupLevels(COORDMAP& map, const DRAWINGVIEW& view, const CSymbol& symbol);
    ~GroupLevels();
    GroupLevels(const GroupLevels&) = delete;
    GroupLevels& operator=(const GroupLevels&) = delete;

private:
    COORDMAP& map;
    size_t count = 0;
};
