// Thin lines along the right and the lower edge of what is fitted into a target: they would lie on
// the first pixels outside of it.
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

    SIZE GetNeededPixels(); // 0 or 1 at each edge

private:
    struct RUN {
        int32_t first, last;
    };
    struct EDGE {
        bool IsNeeded();

        bool isUpright;
        int32_t outside; // the column or row beside it
        std::vector<RUN> lines = {};
        std::vector<RUN> fills = {}; // without a line: they have to reach the last pixels
    };
    RECT GetPlace(const EDGE& edge) const;
    void AddOutline(const CShape* outline); // null: nothing
    void AddShapes(SHAPELIST& shapes, bool isFill);
    void AddRuns(std::span<const POINT> points, EDGE& edge, bool isFill);

    CRenderContext& context;
    const PIXELBOX target; // with the pixels beside its edges
    EDGE right, bottom;
};
