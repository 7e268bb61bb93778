// Symbols that share one outline, as copies do, blend by their transforms alone, and so do their
// steps. All others are matched point by point, and each point goes straight from one to the other.
#include "model/blends/blend_engine.h"

#include "geometry/transforms/mesh_list.h"
#include "model/blends/blend_styles.h"
#include "model/blends/path_matching.h"
#include "model/symbols/shape_symbol.h"

#include <algorithm>

namespace
{

// Makes the steps between two symbols and appends them to a list, in order from start to end.
// BlendRun joins the paths of each symbol, applies the route's reversal and starting points, and
// picks one of two ways: a shared outline gets blended matrices, and other outlines are matched
// and then blended point by point. Both ways add their steps through AddStep, which blends line
// and fill and chooses the line end.
class CBlendRun
{
public:
    CBlendRun(const CSymbol& start, const CSymbol& end, uint32_t steps, CSymbolList& list)
        : start(start), end(end), steps(steps), list(list)
    {
    }

    void BlendTransforms() const
    {
        // Begins as the end's entry, so what it holds beside the matrix comes from there; each
        // round replaces the matrix alone.
        XFORMENTRY entry = end.GetTransform();
        for (uint32_t i = 1; i <= steps; ++i) {
            // Three steps stand at 1/4, 2/4 and 3/4, so neither symbol is repeated.
            const BLENDSTEP step{i, steps + 1};
            CSymbol& added = AddStep(end.GetShape(), step);
            static_cast<AFFINEMATRIX&>(entry) =
                BlendMatrix(start.GetTransform(), end.GetTransform(), step);
            added.SetTransform(entry);
        }
    }

    bool BlendOutlines(const CPathJoiner& from, const CPathJoiner& to) const
    {
        for (uint32_t i = 1; i <= steps; ++i) {
            const BLENDSTEP step{i, steps + 1};
            // A fresh copy for each step, as `from` is needed unchanged for the next; points
            // without a partner keep their place in it.
            CPathJoiner between = from;
            for (uint32_t k = 0; k < std::min(from.GetCount(), to.GetCount()); ++k)
                BlendPath(*from.GetPath(k), *to.GetPath(k), step, *between.GetPrivatePath(k));
            const CShapeRef outline = between.GetResult();
            // Steps added before a failure stay in the list.
            if (!outline) return false;
            AddStep(outline.Get(), step);
        }
        return true;
    }

private:
    static void BlendPath(const CPolyCurveShape& from, const CPolyCurveShape& to, BLENDSTEP step,
                          CPolyCurveShape& between)
    {
        const uint32_t count = std::min(from.GetPointCount(), to.GetPointCount());
        for (uint32_t i = 0; i < count; ++i)
            between.SetPoint(i, BlendPoint(from.GetPoint(i), to.GetPoint(i), step));
    }

    CSymbol& AddStep(CShape* outline, BLENDSTEP step) const
    {
        auto* const added = new CShapeSymbol(outline);
        list.AddTail(added);
        added->SetLineStyle(BlendLine(start.GetLineStyle(), end.GetLineStyle(), step).get(), 0);
        added->SetFillStyle(BlendFill(start.GetFillStyle(), end.GetFillStyle(), step).get(), 0);
        added->SetLineEndStyle(BlendLineEnd(start.GetLineEndStyle(), end.GetLineEndStyle()).get(),
                               0);
        return *added;
    }

    const CSymbol &start, &end;
    const uint32_t steps;
    CSymbolList& list;
};

void Reverse(CPathJoiner& outline)
{
    for (uint32_t i = 0; i < outline.GetCount(); ++i) {
        if (CPolyCurveShape* const path = outline.GetPrivatePath(i)) path->Reverse();
    }
}

// A closed path is turned round to its point `first`; its last point repeats that one.
CPolyCurveRef TurnRound(const CPolyCurveShape& path, uint32_t first)
{
    const auto turned = MakeRef<CPolyCurveShape>(path);
    const uint32_t count = path.GetPointCount() - 1;
    for (uint32_t i = 0; i <= count; ++i) {
        // With five points, the last repeating the first, and `first` at 2, the order becomes 2,
        // 3, 0, 1, 2.
        const uint32_t from = (first + i) % count;
        turned->SetPoint(i, path.GetPoint(from));
        turned->SetPointFlags(i, path.GetPointFlags(from));
    }
    // The path now closes at another point, so the last one gets the flags of the new first and
    // the closing flag.
    turned->SetPointFlags(count, turned->GetPointFlags(0) | POINT_CLOSING);
    return turned;
}

// Whether that changed the outline.
bool BeginAt(CPathJoiner& outline, uint32_t number)
{
    if (number == 0) return false;
    // Numbers run from 1 through all paths: a closed path offers every point but the repeated
    // last, an open one its two ends. Behind a closed path of five points, number 6 leaves an
    // offset of 1, which reverses an open second path.
    uint32_t offset = number - 1;
    for (uint32_t i = 0; i < outline.GetCount(); ++i) {
        const CPolyCurveShape* const path = outline.GetPath(i);
        if (!path) return false;
        const uint32_t choices = path->IsClosed() ? path->GetPointCount() - 1 : 2;
        if (offset >= choices) {
            offset -= choices;
            continue;
        }
        if (offset == 0) return false;
        if (path->IsClosed()) {
            outline.SetShape(i, TurnRound(*path, offset).Get());
        } else {
            outline.GetPrivatePath(i)->Reverse();
        }
        return true;
    }
    return false;
}

bool HasEnvelope(const CSymbol& symbol)
{
    return !MeshListIsEmpty(symbol.GetTransform().meshes);
}

} // namespace

bool BlendRun(const CSymbol& start, const CSymbol& end, const BLENDROUTE& route, uint32_t steps,
              CSymbolList& list)
{
    CPathJoiner from, to;
    if (!from.Build(start, true) || !to.Build(end, true)) return false;
    // Comes before BeginAt, so the end's number counts points in the reversed order.
    if (route.isReversed) Reverse(to);
    const bool isFromTurned = BeginAt(from, route.startPoint);
    const bool isToTurned = BeginAt(to, route.endPoint);
    const CBlendRun run(start, end, steps, list);
    // Once an outline is reversed or turned, its points pair up differently, which matrices alone
    // can't show.
    if (!route.isReversed && !isFromTurned && !isToTurned && start.GetShape() == end.GetShape() &&
        !HasEnvelope(start) && !HasEnvelope(end)) {
        run.BlendTransforms();
        return true;
    }
    return BlendEqualiseSubpaths(from, to) && BlendMatchSubpaths(from, to) &&
           run.BlendOutlines(from, to);
}
