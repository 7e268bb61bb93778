// Which symbols of a list can show in a part of the page: their bounds tell, which were measured
// without the groups around. Where one of these turns or stretches its members, pens, arrowheads
// and letters keep their sizes on the page, and dimension lines and callouts even go other ways.
#pragma once

#include "engine/render_context.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/lists/symbol_list.h"

#include <algorithm>

class CShownPart
{
public:
    // The context has the transforms and styles of what lies around the list. A symbol that keeps
    // its size may reach as many times that size out of its place.
    CShownPart(CSymbolList& list, const CRenderContext& context, const RECT& part,
               uint32_t drawFlags, int64_t sizesOfReach);

    bool GoesByBounds() const { return !mayShowAll; }

    // What shows within a box shows within every box around it.
    bool MayShow(RECT box) const
    {
        if (mayShowAll || GeoRectIsEmpty(box)) return true; // without bounds nobody knows
        const int64_t reach = isAsMeasured ? 0 : sizesOfReach * GetKeptSize(box);
        if (context.HasMeshes() && IsNear(Bend(box), reach)) return true;
        if (!isInPage) XformTransformRect(toPage, box); // envelopes don't bend embedded objects
        return IsNear(box, reach);
    }

    bool MayShow(CSymbol& symbol) const
    {
        const RECT& box = symbol.GetBounds();
        if (MayShow(box)) return true;
        const int32_t reach = symbol.GetTipReach();
        return reach > 0 && MayShow(GeoWidenRect(box, reach));
    }

private:
    // Whether groups around make symbols larger than they are by themselves.
    static bool WearsOtherStyles(const CRenderContext& context, uint32_t drawFlags)
    {
        return drawFlags & DRAW_NO_FONT || (drawFlags & DRAW_NO_LINE && context.line->IsWide()) ||
               (drawFlags & DRAW_NO_LINE_END && !context.lineEnd->IsNone()) ||
               (drawFlags & DRAW_NO_EFFECT && !context.effect->IsNone());
    }

    // Envelopes bend letters, and pens are no larger than the smaller side.
    int32_t GetKeptSize(const RECT& box) const
    {
        const SIZE size = GeoRectExtent(box);
        return context.HasMeshes() ? std::min(size.cx, size.cy) : std::max(size.cx, size.cy);
    }
    bool IsNear(const RECT& box, int64_t reach) const
    {
        return box.right + reach >= part.left && box.left - reach <= part.right &&
               box.bottom + reach >= part.top && box.top - reach <= part.bottom;
    }
    RECT Bend(const RECT& box) const; // around all that envelopes make of it

    const int64_t sizesOfReach;
    const RECT part;
    const CRenderContext& context;
    const AFFINEMATRIX toPage;
    const bool isInPage, isOnlyMoved;
    const bool isAsMeasured; // without fills, blends and embedded objects show other outlines
    const bool mayShowAll;
    LINEARMATRIX spread; // by envelopes
};
