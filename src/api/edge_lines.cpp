/*
 * Finds out whether content that is fitted into a target needs one more column of pixels at the
 * right or one more row at the bottom. Symbols are added with their transforms and styles applied,
 * their figures are recorded as paths instead of being drawn, and the stretches that lie just
 * outside an edge are collected as runs. The first pass collects runs of lines; if GoOnToFills
 * then answers true, the same symbols have to be added again, and isAtFills makes that pass
 * collect fills without a line. GetNeededPixels weighs both kinds against each other, so it comes
 * last.
 */
#include "api/edge_lines.h"

#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/styles/stroked_line.h"
#include "engine/value_guard.h"
#include "geometry/points/line_walker.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/annotations/labeled_annotation.h"
#include "model/lists/shown_part.h"
#include "model/shapes/shape.h"
#include "model/symbols/picture_symbol.h"
#include "model/symbols/shape_list_symbol.h"

#include <algorithm>

namespace
{

// How many pixels a line has to the right of its middle one, and below. Pens without a height are
// round.
int32_t GetReach(const CLineStyle& line)
{
    // Widths of 0 and 1 reach 0 pixels, 3 and 4 reach 1, and 5 reaches 2. Of a pen 5 wide and 3
    // high the smaller side counts, which gives 1.
    if (line.kind != LINE_STROKED) return 0;
    const auto [width, height] = static_cast<const CStrokedLine&>(line).penSize;
    return std::max((height > 0 ? std::min(width, height) : width) - 1, 0) / 2;
}

} // namespace

// The right and bottom of a RECT are exclusive, so they are already the first column and row
// outside: with a right of 100, the last column inside is 99.
CEdgeLines::CEdgeLines(CRenderContext& context, const RECT& target)
    : context(context), target{target.left, target.top, target.right, target.bottom},
      isScreen(context.GetDevice()->info.kind == DEVKIND_DISPLAY), right{true, target.right},
      bottom{false, target.bottom}
{
}

// The pixels on both sides of an edge, on the page.
RECT CEdgeLines::GetPlace(const EDGE& edge) const
{
    // Only one side is moved, so the strip keeps the full length of its edge. It is widened while
    // still in pixels, for on the page one pixel has no fixed size.
    RECT place = GeoBoundsOf(target);
    (edge.isUpright ? place.left : place.top) = edge.outside;
    place = GeoWidenRect(place, 1);
    XformInverseTransformRect(context.GetPageToDevice(), place);
    return place;
}

// Two narrow strips are tested, since one rectangle around both edges would take in the whole
// target and exclude hardly anything.
void CEdgeLines::Add(CSymbolList& list, uint32_t drawFlags, bool withHidden)
{
    const CShownPart atRight(list, context, GetPlace(right), drawFlags, 0);
    const CShownPart atBottom(list, context, GetPlace(bottom), drawFlags, 0);
    const auto reachesEdge = [&](const RECT& box) {
        return atRight.MayShow(box) || atBottom.MayShow(box);
    };
    for (CSymbol* const symbol : list.FindSymbols(reachesEdge)) {
        if (withHidden || symbol->IsVisible()) Add(*symbol, drawFlags);
    }
}

// The transform and the styles last until this call returns, so nested calls for members work on
// top of them. Members get the draw mask that results here, not the flags that came in.
void CEdgeLines::Add(CSymbol& symbol, uint32_t drawFlags)
{
    const TransformLevel level(context, symbol.GetTransform());
    const AppliedStyles styles(symbol, context, drawFlags);
    const uint32_t drawMask = styles.GetDrawMask();
    const auto addShape = [&](CShape* shape) {
        if (shape) AddDrawn([&] { shape->Render(context, drawMask); });
    };
    if (symbol.GetType() == SYMTYPE_GROUP || symbol.GetType() == SYMTYPE_BLEND) {
        Add(static_cast<CGroupSymbol&>(symbol).children, drawMask, true);
    } else if (symbol.GetType() == SYMTYPE_ANNOTATION) {
        // Only the geometry is to count at the edges, not the label.
        const ValueGuard withoutLabel(static_cast<CLabeledAnnotation&>(symbol).isLabelShown, false);
        AddDrawn([&] { symbol.DrawGeometry(context, drawMask); });
    } else if (symbol.GetType() == SYMTYPE_PICTURE && isScreen) {
        // It has the pixels that a line around it has.
        const StyleGuard<CLineStyle> hairline(context.line, GreBlackHairline);
        const RECT box = static_cast<CPictureSymbol&>(symbol).GetBoundaryBounds();
        AddDrawn([&] { context.DrawRect(box); });
    } else if (symbol.IsShapeList()) {
        auto& list = static_cast<CShapeListSymbol&>(symbol);
        const StyleGuard<CLineStyle> hairline(context.line, GreBlackHairline);
        // Members that are added as symbols bring their own transforms and styles. With
        // outlinesOnly their shapes are taken directly, in the hairline that is set above.
        if (!list.outlinesOnly) return Add(list.children, 0, true);
        for (const CSymbol& member : list.children)
            addShape(member.GetShape());
    } else {
        addShape(symbol.GetShape());
    }
}

// Figures in the styles that are current, as the device shows them.
void CEdgeLines::AddDrawn(FunctionRef<void()> draw)
{
    // A null means that the current line needs no fitting and is used as it is.
    const std::unique_ptr<CLineStyle> fitted = context.line->FitToDevice(context, nullptr);
    const CLineStyle& line = fitted ? *fitted : *context.line;
    const bool isBareFill = line.IsNone() && !context.fill->IsNone();
    // This has to be noted before the returns below: the first pass skips bare fills, but
    // GoOnToFills must know that there were some.
    hasBareFills |= isBareFill;
    if (isAtFills ? !isBareFill : line.IsNone()) return;
    if (line.IsWide() && !isScreen) return;
    SHAPELIST figures;
    const PathRecording recording(context, PATH_OWN_FIGURES, true);
    draw();
    context.PathToOutlines(figures);
    const int32_t reach = GetReach(line);
    for (const SHAPEREC& figure : figures.shapes) {
        AddRuns(figure, reach, right);
        AddRuns(figure, reach, bottom);
    }
}

// Lines that merely end at an edge have one pixel there.
void CEdgeLines::AddRuns(const SHAPEREC& figure, int32_t reach, EDGE& edge) const
{
    const auto across = edge.isUpright ? &POINT::x : &POINT::y;
    // The place of a line's middle from which its outermost pixels just reach the outside. With
    // outside at 100 and a reach of 2, that is 98. In 64 bits the subtraction can't overflow.
    const int64_t place = int64_t{edge.outside} - reach;
    std::vector<RUN>& runs = isAtFills ? edge.fills : edge.lines;
    const auto addRun = [&](int32_t from, int32_t to, int32_t fixed, bool isUpright) {
        if (isUpright == edge.isUpright && fixed == place && (figure.closed || from != to)) {
            // Runs are half open and go upwards whatever the direction of the line: from 7 to 3
            // gives 3 to 7. A closed figure's run from 7 to 7 becomes 7 to 8, so that it counts as
            // one pixel.
            const auto [first, last] = std::minmax<int64_t>({from, to});
            runs.push_back({first, std::max(last, first + 1)});
        }
        return true;
    };
    for (size_t i = 1; i < figure.points.size(); ++i) {
        const POINT from = figure.points[i - 1], to = figure.points[i];
        // A segment with both ends before the place can't touch it, which spares walking most
        // figures.
        if (std::max(from.*across, to.*across) >= place)
            GeoWalkLineIn(target, from, to, addRun, [](int64_t) {});
    }
}

// Lines along most of an edge are longer than any fills.
bool CEdgeLines::GoOnToFills()
{
    // An edge without lines needs no pixel, whatever the fills. On an edge of 100 pixels, 50
    // pixels of lines call for the second pass and 51 don't.
    const auto mayBeShorter = [](EDGE& edge, int64_t length) {
        return !edge.lines.empty() && 2 * CountPixels(edge.lines) <= length;
    };
    isAtFills = hasBareFills && (mayBeShorter(right, int64_t{target.bottom} - target.top) ||
                                 mayBeShorter(bottom, int64_t{target.right} - target.left));
    return isAtFills;
}

// Counts pixels under several runs once, which needs them sorted by their start. The runs 0 to 10,
// 5 to 12 and 20 to 25 give 10 + 2 + 5 = 17; one that lies within an earlier run adds 0.
int64_t CEdgeLines::CountPixels(std::vector<RUN>& runs)
{
    std::ranges::sort(runs, {}, &RUN::first);
    int64_t count = 0, end = INT64_MIN;
    for (const RUN& run : runs) {
        const int64_t first = std::max(run.first, end);
        end = std::max(end, run.end);
        count += end - first;
    }
    return count;
}

// Without a free pixel the lines are lost, and with one there is a gap beside the fills: the longer
// ones count.
bool CEdgeLines::EDGE::IsNeeded()
{
    // Fills count only where no line lies. With 30 pixels of lines, 29 more of fills still leave
    // the pixel needed (60 > 59), but 30 more don't (60 > 60 fails).
    const int64_t ofLines = CountPixels(lines);
    std::vector<RUN> all = lines;
    all.insert(all.end(), fills.begin(), fills.end());
    return 2 * ofLines > CountPixels(all);
}

SIZE CEdgeLines::GetNeededPixels()
{
    return {right.IsNeeded(), bottom.IsNeeded()};
}
