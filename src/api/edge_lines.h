// Lines along the right and the lower edge of what is fitted into a target: they would lie on the
// first pixels outside of it.
#pragma once

#include "engine/render_context.h"
#include "model/symbols/group_symbol.h"

#include <vector>

class CEdgeLines
{
public:
    // The context has the view that fits everything into the target.
    CEdgeLines(CRenderContext& context, const RECT& target);

    // Looks only at what reaches the edges. Members of groups count, hidden ones too, for they do
    // in the bounds of their group.
    void Add(CSymbolList& list, uint32_t drawFlags, bool withHidden);
    void Add(CSymbol& symbol, uint32_t drawFlags);

    // At first only lines are looked at. True: all is to be added again, for the fills beside them.
    bool GoOnToFills();

    SIZE GetNeededPixels(); // 0 or 1 at each edge

private:
    struct RUN {
        int64_t first, end;
    };
    struct EDGE {
        bool IsNeeded();

        bool isUpright;
        int32_t outside; // the column or row beside it
        std::vector<RUN> lines = {};
        std::vector<RUN> fills = {}; // without a line: they have to reach the last pixels
    };
    RECT GetPlace(const EDGE& edge) const;
    void AddDrawn(FunctionRef<void()> draw);
    void AddRuns(const SHAPEREC& figure, int32_t reach, EDGE& edge) const;
    static int64_t CountPixels(std::vector<RUN>& runs);

    CRenderContext& context;
    const PIXELBOX target; // with the pixels beside its edges
    const bool isScreen;   // on paper, one dot of a wide line or a picture doesn't show
    EDGE right, bottom;
    bool isAtFills = false, hasBareFills = false;
};
