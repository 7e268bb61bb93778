// Areas and edges are scanned row by row, and leave as rectangles, outlines or lines.
#include "engine/clipper/poly_clipper.h"

#include "colour/engine_settings.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/value_guard.h"
#include "geometry/points/polygon_list.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/scan/rect_collector.h"
#include "geometry/scan/span_region_collector.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{

constexpr PIXELBOX kAllPixels{kLowestCoordinate, kLowestCoordinate, kHighestCoordinate,
                              kHighestCoordinate};

constexpr PIXELBOX SwapAxes(const PIXELBOX& box)
{
    return {box.top, box.left, box.bottom, box.right};
}

bool IsTall(const PIXELBOX& box)
{
    return int64_t(box.bottom) - box.top > int64_t(box.right) - box.left;
}

PIXELBOX GetBounds(POLYVIEW polygons)
{
    RECT box = kEmptyRect;
    GeoPolyListBounds(polygons, box);
    return GeoPixelsUnder(box);
}

// The stretches of a row from left to right, or back.
template <class Add>
void ForEachRun(int32_t row, PIXELROWVIEW columns, bool isForward, const Add& add)
{
    for (size_t i = 0; i < columns.size(); i += 2) {
        const size_t at = isForward ? i : columns.size() - 2 - i;
        const POINT left{columns[at], row}, right{columns[at + 1] - 1, row};
        add(isForward ? left : right, isForward ? right : left);
    }
}

// The first and the last row on which an edge may pass the box, from side to side. A long one can
// be beside it nearly everywhere.
std::pair<int32_t, int32_t> FindRowsIn(const PIXELBOX& box, const SCANEDGE& edge)
{
    const int32_t first = std::max(edge.top.y, box.top), last = std::min(edge.bottom.y, box.bottom);
    const double width = double(edge.bottom.x) - edge.top.x;
    if (width == 0) return {first, last};
    // An edge from (0, 0) to (100, 50) has 0.5 rows for each column. A box with columns 40 to 60
    // meets it between rows 20 and 30, and the margin of 2.5 widens that to about 17 to 33.
    const double rowsOfColumn = (double(edge.bottom.y) - edge.top.y) / width;
    const double margin = 2 + std::abs(rowsOfColumn); // pixels lie up to a column beside their edge
    const auto rowAt = [&](int32_t column) {
        return edge.top.y + (double(column) - edge.top.x) * rowsOfColumn;
    };
    // The braces choose the form of minmax that returns values. With two plain arguments it would
    // return references to temporaries that are gone by the next line.
    const auto [enters, leaves] = std::minmax({rowAt(box.left), rowAt(box.right)});
    return {std::max(first, GeoTruncate(enters - margin)),
            std::min(last, GeoTruncate(leaves + margin))};
}

} // namespace

// Styles for the pieces, and none afterwards.
class CPolyClipper::StyleScope
{
public:
    StyleScope(CPolyClipper& clipper, CFillStyle* fill, CLineStyle* line) : clipper(clipper)
    {
        clipper.SetOutFill(fill);
        clipper.SetOutLine(line);
    }
    StyleScope(const StyleScope&) = delete;
    StyleScope& operator=(const StyleScope&) = delete;
    ~StyleScope()
    {
        clipper.SetOutFill(GreNoFill);
        clipper.SetOutLine(GreNoLine);
    }

private:
    CPolyClipper& clipper;
};

class CPolyClipper::CRectOutput final : public CRectCollector
{
public:
    CRectOutput(RectCallback draw, bool byColumns) : draw(draw), byColumns(byColumns) {}

private:
    bool PaintRect(const PIXELBOX& box) override
    {
        draw(byColumns ? SwapAxes(box) : box);
        return true;
    }

    const RectCallback draw;
    const bool byColumns;
};

class CPolyClipper::COutlineOutput final : public CSpanRegionCollector
{
public:
    COutlineOutput(CPolyClipper& clipper, bool byColumns)
        : CSpanRegionCollector(byColumns), clipper(clipper)
    {
    }

private:
    bool EmitOutline(std::span<const POINT> outline) override
    {
        clipper.OutPolyline(outline, true);
        return true;
    }

    CPolyClipper& clipper;
};

CPolyClipper::CPolyClipper(const DEVICEINFO& info, bool frontToBack)
    : deviceKind(info.kind), isMetafile(info.caps & DEVCAPS_METAFILE),
      playedToScale(info.playedToScale), pixelsPerInch(info.logPixelsX), frontToBack(frontToBack),
      paintsOnce(frontToBack)
{
    if (frontToBack) {
        // One row for each coordinate, kept from one primitive to the next: what an early one
        // covers hides the later ones. firstPaintedRow stays at the lowest coordinate, as
        // BeginStroke returns before it would move it.
        painted.resize(kHighestCoordinate - kLowestCoordinate + 1);
    } else if (GreSettings.allowVerticalScans) {
        // Not with frontToBack, because `painted` is kept by rows and a scan by columns would look
        // up the wrong ones.
        clipsByColumns.emplace(true);
    }
}

// ---- clips ----

int32_t CPolyClipper::AddClipPolygons(POLYVIEW polygons, bool winding, SCANAREA area)
{
    // Both trees get the same calls in the same order, so that one number means the same clip in
    // both. Only the number from the rows is answered.
    if (clipsByColumns) clipsByColumns->AddPolygons(polygons, winding, area);
    return clips.AddPolygons(polygons, winding, area);
}

int32_t CPolyClipper::CombineClip(int32_t first, int32_t second, CLIPOPERATION operation)
{
    if (clipsByColumns) clipsByColumns->Combine(first, second, operation);
    return clips.Combine(first, second, operation);
}

int32_t CPolyClipper::SetCurrentClip(int32_t clip)
{
    return std::exchange(currentClip, clip);
}

void CPolyClipper::ForgetClipsAfter(int32_t clip)
{
    if (clipsByColumns) clipsByColumns->ForgetAfter(clip);
    clips.ForgetAfter(clip);
}

bool CPolyClipper::ShowsWhole(const PIXELBOX& box, int32_t margin)
{
    // Something painted before may hide part of the box, and the clip does not tell.
    if (frontToBack) return false;
    if (currentClip == kNoClip) return true;
    PIXELBOX clip;
    if (!GeoIntersectRect(clips.GetBox(currentClip), kAllPixels, clip)) return false;
    const int64_t left = int64_t{box.left} - margin, right = int64_t{box.right} + margin;
    const int64_t top = int64_t{box.top} - margin, bottom = int64_t{box.bottom} + margin;
    if (left < clip.left || right > clip.right || top < clip.top || bottom > clip.bottom)
        return false;
    for (int64_t row = top; row <= bottom; ++row) {
        const PIXELROWVIEW columns = clips.GetRow(currentClip, int32_t(row));
        const auto end = std::ranges::upper_bound(columns, left); // of the stretch around it
        // An odd index means that `left` lies in a stretch, which must end beyond `right`: {2, 9}
        // shows columns 2 to 8 whole, but not 2 to 9. The parity is tested first: behind the last
        // boundary the index is even, and *end must not be read there.
        if ((end - columns.begin()) % 2 == 0 || *end <= right) return false;
    }
    return true;
}

bool CPolyClipper::ShowsAny(const PIXELBOX& box)
{
    // Only the clip and the device are asked. Without a clip the answer is true at once, and with
    // frontToBack a box that is painted over still counts.
    if (currentClip == kNoClip) return true;
    PIXELBOX shared = box;
    if (!CutToShown(shared)) return false;
    const auto isSeenIn = [&](int32_t row) {
        const PIXELROWVIEW columns = clips.GetRow(currentClip, row);
        const auto next = std::ranges::upper_bound(columns, shared.left);
        const bool isInside = (next - columns.begin()) % 2 != 0; // of a stretch
        return isInside || (next != columns.end() && *next <= shared.right);
    };
    int32_t row = shared.top;
    while (row <= shared.bottom && !isSeenIn(row))
        ++row;
    if (isMetafile) CountWork(size_t(row - shared.top)); // a look takes as long as a column
    return row <= shared.bottom;
}

// False when nothing of the box shows.
bool CPolyClipper::CutToVisible(PIXELBOX& box, bool byColumns) const
{
    // The cut to the drawing range lets a row serve as an index into `painted`. With byColumns the
    // box must have its axes swapped already, like the box of the clip.
    if (GeoRectIsEmpty(box) || !GeoIntersectRect(box, kAllPixels, box)) return false;
    if (currentClip == kNoClip) return true;
    return GeoIntersectRect(box, (byColumns ? *clipsByColumns : clips).GetBox(currentClip), box);
}

bool CPolyClipper::CutToShown(PIXELBOX& box) const
{
    return CutToDevice(box) && CutToVisible(box, false);
}

// Leaves a pixel around the device: lines on some devices leave out their last one.
bool CPolyClipper::CutToDevice(PIXELBOX& box) const
{
    return !GeoRectIsEmpty(box) && GeoIntersectRect(box, GeoWidenRect(GetDeviceBox(), 1), box);
}

// Whoever asks for pixels paints them.
PIXELROWVIEW CPolyClipper::TakeVisible(int32_t row, PIXELROWVIEW wanted, bool byColumns)
{
    // The answer may be the caller's own columns, `unclipped` or `visible`, so it holds only until
    // the next call.
    if (currentClip != kNoClip) {
        CClipTree& tree = byColumns ? *clipsByColumns : clips;
        const PIXELROWVIEW clip = tree.GetRow(currentClip, row);
        unclipped.clear();
        RowAppendCombined(unclipped, wanted, clip, CLIP_INTERSECTION);
        if (isMetafile) CountWork(wanted.size() + clip.size());
        wanted = unclipped;
    }
    if (!paintsOnce) return wanted;
    PIXELROW& done = painted[size_t(row - firstPaintedRow)];
    visible.clear();
    // With {2, 6} done, wanting {4, 9} gives {6, 9} and leaves {2, 9} done. The result needs a
    // list of its own, since `done` changes while it is read.
    RowAppendCombined(visible, wanted, done, CLIP_DIFFERENCE);
    for (size_t i = 0; i < visible.size(); i += 2)
        RowCover(done, visible[i], visible[i + 1]);
    return visible;
}

// ---- areas ----

// The fill leaves the pixels of the outline to the line. Without one, and between dashes, it covers
// what it would cover in one piece.
void CPolyClipper::DrawPolyPolygon(POLYVIEW polygons, CFillStyle& fill, CLineStyle& line)
{
    const bool hasLine = line.kind != LINE_NONE;
    const bool sparesOutline = hasLine && !LineIsDashed(line);
    // The line lies on top of the fill: front to back it must come first, to hide the fill under
    // it, otherwise last.
    if (hasLine && frontToBack) StrokePolygons(polygons, line);
    if (fill.kind != FILL_NONE)
        FillPolygons(polygons, fill, sparesOutline ? SCANAREA::Interior : SCANAREA::Bare);
    if (hasLine && !frontToBack) StrokePolygons(polygons, line);
}

// Two points are a line.
void CPolyClipper::DrawPolygon(std::span<const POINT> points, CFillStyle& fill, CLineStyle& line)
{
    if (points.size() < 3) return DrawPolyline(points, line);
    const POINTLIST polygon{{points.begin(), points.end()}};
    DrawPolyPolygon({&polygon, 1}, fill, line);
}

void CPolyClipper::DrawRect(const PIXELBOX& box, CFillStyle& fill, CLineStyle& line)
{
    const POINT corners[] = {
        {box.left, box.top}, {box.left, box.bottom}, {box.right, box.bottom}, {box.right, box.top}};
    DrawPolygon(corners, fill, line);
}

void CPolyClipper::FillPolygons(POLYVIEW polygons, CFillStyle& fill, SCANAREA area)
{
    PIXELBOX box = GetBounds(polygons);
    // The shape of the whole area decides, not that of its visible part; a square goes by rows.
    // The cut to the device needs the box before the swap, the cut to the clip after it.
    const bool byColumns = clipsByColumns && IsTall(box);
    if (!CutToDevice(box)) return;
    if (byColumns) box = SwapAxes(box);
    if (!CutToVisible(box, byColumns)) return;
    subject.Assign(polygons, fill.rule != FILLRULE_ALTERNATE, byColumns);
    sweep.Start(subject, area, box.top, box.bottom);
    if (frontToBack && fill.kind == FILL_SOLID) {
        CSolidLine line(0, fill.GetColor1());
        const StyleScope styles(*this, GreNoFill, &line);
        return ScanAsLines(box);
    }
    const auto scanRow = [this] { return sweep.ScanRow(); };
    const StyleScope styles(*this, &fill, GreNoLine);
    if (isMetafile) { // a few outlines in place of many rectangles
        COutlineOutput outlines(*this, byColumns);
        ScanAsRects(box, byColumns, scanRow, [&](const PIXELBOX& piece) {
            // Pieces arrive with x and y back in place, so the scan line that a piece reaches is
            // its right side in a scan by columns and its bottom otherwise.
            outlines.AddSpan(piece, byColumns ? piece.right : piece.bottom);
        });
        outlines.FlushAll();
    } else {
        ScanAsRects(box, byColumns, scanRow, [this](const PIXELBOX& piece) { OutFillRect(piece); });
    }
}

bool CPolyClipper::Blit(const PIXELBOX& target, FunctionRef<bool(const PIXELBOX& piece)> copy)
{
    constexpr size_t kColumns = 256; // of a row that takes about as long, whether it shows or not
    if (isMetafile) CountWork(kColumns);
    PIXELBOX box = target;
    if (!CutToShown(box)) return true;
    const int32_t columns[] = {box.left, box.right + 1};
    bool copied = true;
    ScanAsRects(
        box, false, [&] { return PIXELROWVIEW(columns); },
        [&](const PIXELBOX& piece) { copied &= copy(piece); });
    return copied;
}

void CPolyClipper::ScanAsRects(const PIXELBOX& box, bool byColumns,
                               FunctionRef<PIXELROWVIEW()> scanRow, RectCallback draw)
{
    CRectOutput output(draw, byColumns);
    for (int32_t row = box.top; row <= box.bottom; ++row) {
        // A sweep is not told the row but moves on by itself, so scanRow has to be called once for
        // each row, from box.top down, even where nothing shows.
        const PIXELROWVIEW shown = TakeVisible(row, scanRow(), byColumns);
        for (size_t i = 0; i < shown.size(); i += 2)
            output.AddSpan(shown[i], shown[i + 1] - 1, row);
    }
    output.FlushRects();
}

// Back and forth, so that a pen goes on from row to row.
void CPolyClipper::ScanAsLines(const PIXELBOX& box)
{
    for (int32_t row = box.top; row <= box.bottom; ++row) {
        // A block of 10 by 2 pixels becomes one chain: (0, 0), (9, 0), (9, 1), (0, 1). If both
        // rows went right, the second would begin too far from the end of the first and need a
        // chain of its own.
        ForEachRun(row, TakeVisible(row, sweep.ScanRow(), false), (row - box.top) % 2 == 0,
                   [this](POINT from, POINT to) { AddRun(from, to, false); });
    }
    FinishChain(false);
}

// ---- lines ----

// Like those that displays draw themselves, dashed lines on displays end before their last point.
void CPolyClipper::DrawPolyline(std::span<const POINT> points, CLineStyle& line)
{
    if (line.kind == LINE_NONE) return;
    // The last edge must have a length, because it is the one whose end may stay free. Points that
    // are all the same draw nothing.
    while (points.size() > 1 && points.back() == points[points.size() - 2])
        points = points.first(points.size() - 1);
    if (points.size() < 2) return;
    const bool reachesEnd = deviceKind != DEVKIND_DISPLAY || !LineIsDashed(line);
    StrokeEdges(GeoPixelsUnder(GeoPointsBounds(points)), line, points.size() > 2, [&] {
        for (size_t i = 1; i < points.size(); ++i) {
            const bool isLast = i + 1 == points.size();
            StrokeEdge(points[i - 1], points[i], reachesEnd || !isLast);
        }
    });
}

void CPolyClipper::StrokePolygons(POLYVIEW polygons, CLineStyle& line)
{
    PIXELBOX box = GetBounds(polygons);
    // Here the outline is scanned like an area, all edges together, row by row. Other devices and
    // dashes need the order of the edges, so these are followed one after another.
    if (deviceKind == DEVKIND_DISPLAY && !LineIsDashed(line)) { // pixels may come in any order
        if (!CutToShown(box)) return;
        subject.Assign(polygons, false, false);
        sweep.Start(subject, SCANAREA::Outline, box.top, box.bottom);
        const StyleScope styles(*this, GreNoFill, &line);
        return ScanAsLines(box);
    }
    StrokeEdges(box, line, true, [&] {
        for (const auto& [points] : polygons) {
            for (size_t i = 0; i < points.size(); ++i)
                StrokeEdge(points[i], points[i + 1 < points.size() ? i + 1 : 0], true);
        }
    });
}

// Where edges meet or cross, the first one paints. Dashes leave as solid lines.
void CPolyClipper::StrokeEdges(const PIXELBOX& box, CLineStyle& line, bool edgesMeet,
                               FunctionRef<void()> strokeEach)
{
    if (!BeginStroke(box, edgesMeet)) return;
    BeginDashes(line);
    CSolidLine dash(0, line.GetColor1());
    // BeginDashes has to come first, as it decides this. Where the ruler cuts the dashes, the
    // pieces get a plain line of the same colour, so that they are not dashed a second time.
    const StyleScope styles(*this, GreNoFill, dashes.IsSolid() ? &line : &dash);
    const ValueGuard once(paintsOnce, frontToBack || edgesMeet);
    strokeEach();
    // The last chain has to leave while the styles are still set.
    FinishChain(true);
}

// The straight lines of a pen depend on where a line begins. They are the same in each band of a
// page.
bool CPolyClipper::BeginStroke(const PIXELBOX& box, bool edgesMeet)
{
    strokeBox = box;
    if (deviceKind != DEVKIND_PLOTTER && !CutToDevice(strokeBox)) return false;
    if (!CutToVisible(strokeBox, false)) return false;
    if (frontToBack || !edgesMeet) return true;
    // painted[0] now stands for the top row of strokeBox: with rows 100 to 139, row 105 is at
    // index 5. Only these 40 are cleared; those behind them may keep old stretches until a stroke
    // needs them.
    firstPaintedRow = strokeBox.top;
    const size_t rows = size_t(strokeBox.bottom - strokeBox.top) + 1;
    if (painted.size() < rows) painted.resize(rows);
    for (size_t i = 0; i < rows; ++i)
        painted[i].clear();
    return true;
}

// Players of metafiles dash whole lines by their own pixels. Where nobody knows how large these
// are, they dash the clipped ones too, so that all look alike.
void CPolyClipper::BeginDashes(const CLineStyle& line)
{
    const bool isDashed = LineIsDashed(line), isKnown = isDashed && KnowsDashes(line);
    const bool isLeftToPlayer = isKnown && isMetafile && !playedToScale;
    // A style without dashes, and one that is left to the player, get pattern 0 and go out
    // undivided in their own style. Other dashed ones are cut by the ruler. The cast needs a
    // dashed style to be a CSolidLine.
    const uint32_t pattern =
        isDashed && !isLeftToPlayer ? static_cast<const CSolidLine&>(line).dashPattern : 0;
    dashes.Begin(pattern, pixelsPerInch, isKnown);
    straightens = deviceKind == DEVKIND_PLOTTER || (isMetafile && isDashed);
}

// Runs leave in the order in which the line goes from one point to the other.
void CPolyClipper::StrokeEdge(POINT from, POINT to, bool withEnd)
{
    const bool isDashed = !dashes.IsSolid();
    // This comes before the early returns, since edges beside the box use up their part of the
    // pattern too. Otherwise the dashes would shift with the clip.
    if (isDashed) dashes.GoToEdge(from, to);
    const bool goesDown = from.y <= to.y;
    const SCANEDGE edge{goesDown ? from : to, goesDown ? to : from, 0};
    if (std::max(from.x, to.x) < strokeBox.left || std::min(from.x, to.x) > strokeBox.right) return;
    const auto [first, last] = FindRowsIn(strokeBox, edge);
    if (first > last) return;

    runs.clear(); // from the top down
    CEdgeTrace trace(edge, first);
    const int32_t openRow = withEnd ? INT32_MIN : to.y; // its last pixel stays free
    for (int32_t row = first; row <= last; ++row, trace.GoToNextRow()) {
        int32_t left = std::max(trace.first, strokeBox.left);
        int32_t right = std::min(trace.last, strokeBox.right);
        if (row == openRow) {
            // Only the pixel at `to` drops out: columns 4 to 9 with to.x = 9 become 4 to 8. A row
            // of just that pixel ends up with left > right and is skipped.
            left += to.x == left;
            right -= to.x == right;
        }
        if (left > right) continue;
        const int32_t columns[] = {left, right + 1};
        PIXELROWVIEW wanted = columns;
        // Dashes are cut before TakeVisible notes what is painted, so gaps stay unmarked and
        // another edge that crosses there can still paint them.
        if (isDashed) wanted = dashes.CutRow(row, columns[0], columns[1]);
        ForEachRun(row, TakeVisible(row, wanted, false), trace.direction > 0,
                   [this](POINT begin, POINT end) { runs.push_back({begin, end}); });
    }
    if (goesDown) {
        for (const auto& [begin, end] : runs)
            AddRun(begin, end, true);
    } else {
        // The runs were found from the top down. For a line that goes up they leave last one
        // first, each turned round, so that the chain runs from `from` to `to`.
        for (size_t i = runs.size(); i-- > 0;)
            AddRun(runs[i].end, runs[i].begin, true);
    }
}

void CPolyClipper::AddRun(POINT from, POINT to, bool isStroke)
{
    // A gap left by the clip or between dashes, or an edge that starts elsewhere, ends the chain.
    // Before the first run there is none, and FinishChain returns at once.
    if (!chain.GoesOnTo(from)) FinishChain(isStroke);
    chain.AddRun(from, to);
}

void CPolyClipper::FinishChain(bool isStroke)
{
    if (chain.IsEmpty()) return;
    // Runs of a scan are never straightened, since their rows have to cover exact pixels. The
    // points belong to the chain and hold until its next Finish.
    OutPolyline(chain.Finish(isStroke && straightens), false);
}
