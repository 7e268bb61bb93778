#include "model/symbols/envelope_fit.h"

#include "engine/measuring_context.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/text_object.h"

#include <algorithm>
#include <vector>

namespace
{

double GetArea(const RECT& box)
{
    const SIZE extent = GeoRectExtent(box);
    return GeoRectIsEmpty(box) ? 0 : double(extent.cx) * extent.cy;
}

// What the first envelope gets to bend.
RECT MeasureUnbent(CSymbol& symbol)
{
    RECT box = kEmptyRect;
    GreMeasure([&](CRenderContext& context) {
        const AFFINEMATRIX& matrix = symbol.GetTransform();
        const TransformLevel level(context, matrix);
        const AppliedStyles styles(symbol, context, 0);
        symbol.CalcBounds(context, box, BOUNDS_DRAWING, styles.GetDrawMask());
    });
    return box;
}

// An empty text takes the place of one letter. So its envelope still knows how it lay about the
// words that were there.
RECT MeasurePlace(CSymbol& symbol)
{
    const RECT box = MeasureUnbent(symbol);
    if (GetArea(box) > 0 || !symbol.GetTextObject()) return box;
    const CSymbolRef filled = symbol.CloneSymbol();
    filled->GetTextObject()->SetText("x");
    return MeasureUnbent(*filled);
}

// The box of an envelope lies about the new content as it did about the old one. Where that left
// more than half of it free, it only grows.
RECT FitBox(const RECT& box, const RECT& before, const RECT& after)
{
    if (GetArea(after) == 0) return box;
    if (GetArea(before) == 0) return after;
    RECT fitted;
    GeoUnionRect(box, before, fitted);
    if (GetArea(before) < GetArea(fitted) / 2) {
        GeoUnionRect(box, after, fitted);
        return fitted;
    }
    const SIZE from = GeoRectExtent(before), to = GeoRectExtent(after);
    const double sx = double(to.cx) / from.cx, sy = double(to.cy) / from.cy;
    XformTransformRect({sx, 0, 0, sy, after.left - sx * before.left, after.top - sy * before.top},
                       fitted);
    return fitted;
}

void FitEnvelope(CSymbol& symbol, const RECT& before, const RECT& after)
{
    XFORMENTRY transform = symbol.GetTransform();
    MESHWARP& first = *std::ranges::find_if(
        transform.meshes.meshes, [](const MESHWARP& mesh) { return !mesh.grid.empty(); });
    const RECT box = FitBox({first.left, first.top, GeoSaturate(int64_t{first.left} + first.width),
                             GeoSaturate(int64_t{first.top} + first.height)},
                            before, after);
    first.left = box.left;
    first.top = box.top;
    first.width = GeoRectExtent(box).cx;
    first.height = GeoRectExtent(box).cy;
    symbol.SetTransform(transform);
}

// What the envelope of the outermost group gets to bend of a member.
void AddMember(CRenderContext& context, const XFORMENTRY& transform, CSymbol& member,
               std::span<CGroupSymbol* const> groups, uint32_t drawFlags, RECT& box)
{
    const TransformLevel level(context, transform);
    const AppliedStyles styles(*groups.back(), context, drawFlags);
    const auto inner = groups.first(groups.size() - 1);
    if (inner.empty()) {
        member.ComputeBounds(context, box, styles.GetDrawMask());
    } else {
        AddMember(context, inner.back()->GetTransform(), member, inner, styles.GetDrawMask(), box);
    }
}

// Where two letters in place of the text would stand, outside of the groups.
RECT MeasureStart(CSymbol& text, std::span<CGroupSymbol* const> groups)
{
    const CSymbolRef letters = text.CloneSymbol();
    letters->GetTextObject()->SetText("HH");
    RECT box = kEmptyRect;
    GreMeasure([&](CRenderContext& context) {
        if (groups.empty()) {
            letters->ComputeBounds(context, box, 0);
        } else {
            AddMember(context, groups.back()->GetTransform(), *letters, groups, 0, box);
        }
    });
    return box;
}

// Neither beside nor below each other, though lines may touch.
bool LieTogether(const RECT& a, const RECT& b)
{
    RECT common;
    GeoIntersectRect(a, b, common);
    const SIZE one = GeoRectExtent(a), other = GeoRectExtent(b), both = GeoRectExtent(common);
    return both.cx > std::max(one.cx, other.cx) / 8 && both.cy > std::max(one.cy, other.cy) / 4;
}

// Whether the others in a group are copies of the text, such as its shadow, which get new words one
// after the other. So these don't tell.
bool HoldsHeadline(CGroupSymbol& group, CSymbol& text, std::span<CGroupSymbol* const> between)
{
    const CSymbol* const member = between.empty() ? &text : between.back();
    const RECT place = MeasureStart(text, between);
    return std::ranges::all_of(group.children, [&](CSymbol& other) {
        return &other == member ||
               (other.GetTextObject() && LieTogether(place, MeasureStart(other, {})));
    });
}

void GrowEnvelope(CSymbol& member, std::span<CGroupSymbol* const> groups)
{
    XFORMENTRY transform = groups.back()->GetTransform();
    const AFFINEMATRIX& matrix = transform;
    RECT box = kEmptyRect;
    GreMeasure(
        [&](CRenderContext& context) { AddMember(context, matrix, member, groups, 0, box); });
    if (GeoRectIsEmpty(box)) return;
    MeshListGrow(transform.meshes, box);
    groups.back()->SetTransform(transform);
}

// Of the groups from `first` on.
void GrowEnvelopes(CSymbol& member, std::span<CGroupSymbol* const> groups, size_t first)
{
    for (size_t i = first; i < groups.size(); ++i) {
        if (!MeshListIsEmpty(groups[i]->GetTransform().meshes))
            GrowEnvelope(member, groups.first(i + 1));
    }
}

} // namespace

void SymChangeInPlace(std::span<CSymbol* const> symbols, FunctionRef<void()> change)
{
    std::vector<std::pair<CSymbol*, RECT>> bent;
    for (CSymbol* const symbol : symbols) {
        if (MeshListIsEmpty(symbol->GetTransform().meshes)) continue;
        bent.emplace_back(symbol, MeasurePlace(*symbol));
    }
    change();
    for (const auto& [symbol, before] : bent) {
        const RECT after = MeasurePlace(*symbol);
        if (after != before) FitEnvelope(*symbol, before, after);
    }
}

void SymChangeInPlace(CSymbol& text, std::span<CGroupSymbol* const> groups,
                      FunctionRef<void()> change)
{
    std::vector<CSymbol*> headlines = text.GetTextObject()->GetSymbols();
    size_t count = 0;
    while (count < groups.size() && HoldsHeadline(*groups[count], text, groups.first(count)))
        headlines.push_back(groups[count++]);
    SymChangeInPlace(headlines, change);
    GrowEnvelopes(text, groups, count);
}

void SymMakeRoom(CSymbol& member, std::span<CGroupSymbol* const> groups)
{
    GrowEnvelopes(member, groups, 0);
}
