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
// The same where its look or its words change, and before it goes. Files may give several symbols
// one text, and texts flow on in linked frames: all that show some of it, or of what its members
// show, are measured again, with the groups around.
void ApiLookChanges(HDRAWING drawing, const CSymbol& symbol);

// Where a symbol is painted on the page. The context has the transforms and styles of what is
// around it, and the flags tell which of these styles it wears.
RECT ApiGetPlaceOnPage(CRenderContext& context, CSymbol& symbol, uint32_t drawFlags);
// The same for a symbol that is drawn alone: groups move it, and only its own styles count. An
// empty one is a point.
RECT ApiGetPlaceAlone(DRAWINGVIEW& view, CSymbol& symbol);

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
