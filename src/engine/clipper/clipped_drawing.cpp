// Every primitive becomes runs of pixels, scan line by scan line. What the clip and the things
// drawn before leave of them goes out in pieces.
#include "engine/clipper/poly_clipper.h"

#include "engine/engine_settings.h"
#include "engine/engine_start.h"
#include "engine/value_guard.h"
#include "geometry/points/polyline_simplification.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/scan/span_region_collector.h"
#include "styles/basic/solid_fill.h"
#include "styles/basic/solid_line.h"

#include <algorithm>

namespace
{

constexpr uint32_t kAllModes = 0x7F;

int32_t GetHeight(const RECT& box)
{
    return box.bottom - box.top;
}

int32_t GetWidth(const RECT& box)
{
    return box.right - box.left;
}

bool IsDashed(const CLineStyle& line)
{
    // The kind is tested first, because only a solid line may be cast to CSolidLine.
    return line.kind == LINE_SOLID && static_cast<const CSolidLine&>(line).dashPattern != 0;
}

// Where the chain goes on beyond its last pixel.
void Lengthen(std::span<POINT> chain)
{
    // Needs at least two points. Only the last step gives the direction: from (2,0) to (9,0) the
    // end moves to (10,0), and a single pixel at (5,3), given as two equal points, grows to the
    // right, to (6,3).
    POINT& last = chain.back();
    const POINT before = chain[chain.size() - 2];
    const int32_t dx = last.x - before.x, dy = last.y - before.y;
    last.x += dx == 0 && dy == 0 ? 1 : (dx > 0) - (dx < 0);
    last.y += (dy > 0) - (dy < 0);
}

} // namespace

// Turns the spans of a fill into outlines and hands each back to the clipper that gathered them.
class CPolyClipper::CRegionOutput final : public CSpanRegionCollector
{
public:
    CRegionOutput(CPolyClipper& clipper, bool swapped)
        : CSpanRegionCollector(swapped), clipper(clipper)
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

// Leaves no style behind, rather than the one before, so scopes must not be nested. Segments have
// to be flushed while the scope lasts, or they would go out without their style.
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

// ---- the clip ----

CPolyClipper::CPolyClipper(const DEVICEINFO& info) : deviceKind(info.kind)
{
    // A device that is neither display nor plotter gets areas and edge by edge, a plotter only the
    // latter; SetModes then adds front first to both, and paths to a display.
    uint32_t value = deviceKind == DEVKIND_DISPLAY ? CLIPPER_DISPLAY : CLIPPER_EDGE_BY_EDGE;
    if (deviceKind != DEVKIND_PLOTTER) value |= CLIPPER_AREAS;
    SetModes(value);
}

void CPolyClipper::SetModes(uint32_t value)
{
    modes = value & kAllModes;
    // One of the two modes is needed; the default is filled in only when the caller names neither.
    if (modes & (CLIPPER_PATHS | CLIPPER_FRONT_FIRST)) return;
    modes |= modes & CLIPPER_DISPLAY ? CLIPPER_PATHS : CLIPPER_FRONT_FIRST;
}

int32_t CPolyClipper::AddClipPolygons(POLYVIEW polygons, bool winding)
{
    return clip.AddLeaf(polygons, winding);
}

int32_t CPolyClipper::CombineClip(int32_t first, int32_t second, CLIPOPERATION operation)
{
    return clip.Combine(first, second, operation);
}

int32_t CPolyClipper::SetCurrentClip(int32_t node)
{
    return clip.SetCurrent(node);
}

// ---- primitives ----

// False when none of the box can show.
bool CPolyClipper::BeginDrawing(const RECT& box)
{
    const bool frontFirst = modes & CLIPPER_FRONT_FIRST;
    // The area is what the box and the clip have in common, edges included, and all later loops
    // run over it.
    if (!GeoIntersectRect(box, clip.GetBox(), area)) return false;
    // Fewer, longer lines: an area from 0 to 10 across and 0 to 200 down takes 11 columns instead
    // of 201 rows. Not when drawing front first, since painted pixels are kept by line from one
    // primitive to the next, and a line must go on meaning a row.
    byColumns = GreSettings.allowVerticalScans && !frontFirst && GetHeight(area) > GetWidth(area);
    paintsOnce = frontFirst;
    segments.Clear();
    return true;
}

// The fill leaves the pixels of the outline to the line. Without one, or between its dashes, it
// covers them too.
void CPolyClipper::DrawPolyPolygon(POLYVIEW polygons, CFillStyle& fill, CLineStyle& line,
                                   bool toMetafile)
{
    RECT box = kEmptyRect;
    for (const POINTLIST& polygon : polygons)
        GeoBoundsAddPoints(box, polygon.points);
    if (!BeginDrawing(box)) return;

    const bool hasLine = line.kind != LINE_NONE, isDashed = IsDashed(line);
    const bool followsEdges = !(modes & CLIPPER_AREAS) || modes & CLIPPER_EDGE_BY_EDGE || isDashed;
    // The subject serves the fill and also the sweep of the boundary, so it is needed without a
    // fill unless the line follows the edges.
    if (fill.kind != FILL_NONE || !followsEdges)
        subject.Start(polygons, fill.rule != FILLRULE_ALTERNATE, byColumns);
    if (fill.kind != FILL_NONE) {
        // Back to front, a dashed line simply goes over the full fill. Front first the fill would
        // claim the outline's pixels before the line is drawn, so it has to leave them out.
        const bool sparesLine = hasLine && (!isDashed || modes & CLIPPER_FRONT_FIRST);
        FillSubject(fill, sparesLine ? SWEEP_INTERIOR : SWEEP_ALL, toMetafile);
    }
    if (!hasLine) return;
    const StyleScope styles(*this, GreNoFill, &line);
    if (followsEdges) {
        StrokeEdges(polygons);
    } else {
        SweepSubject(PIECES::LINES, SWEEP_BOUNDARY);
    }
}

void CPolyClipper::FillSubject(CFillStyle& fill, uint32_t parts, bool toMetafile)
{
    // A device without areas gets a solid fill as lines of the fill's own colour, one for each
    // run. Other fills still go out as rectangles.
    if (!(modes & CLIPPER_AREAS) && fill.kind == FILL_SOLID) {
        CSolidLine line(0, fill.GetColor1());
        const StyleScope styles(*this, GreNoFill, &line);
        return SweepSubject(PIECES::FILL_LINES, parts);
    }
    const StyleScope styles(*this, &fill, GreNoLine);
    if (!toMetafile) return SweepSubject(PIECES::RECTS, parts);
    CRegionOutput output(*this, byColumns);
    // The collector is known to FlushRect only during this sweep. FlushAll sends the outlines that
    // are still held back, and must come while the fill is set.
    const ValueGuard<CSpanRegionCollector*> collected(regions, &output);
    SweepSubject(PIECES::OUTLINES, parts);
    output.FlushAll();
}

// Where edges meet or cross, the first one paints.
void CPolyClipper::StrokeEdges(POLYVIEW polygons)
{
    const ValueGuard once(paintsOnce, true);
    // Back to front, only the edges of this call may hide one another. Front first, the record of
    // earlier primitives has to stay.
    if (!(modes & CLIPPER_FRONT_FIRST)) painted.Clear();
    pieces = PIECES::LINES;
    for (const POINTLIST& polygon : polygons) {
        const std::vector<POINT>& points = polygon.points;
        for (size_t i = 0; i < points.size(); ++i)
            StrokeEdge(points[i], points[i + 1 < points.size() ? i + 1 : 0], true);
    }
    FlushSegments();
}

// Like the lines that displays draw themselves, those on displays end before their last point.
void CPolyClipper::DrawPolyline(std::span<const POINT> points, CLineStyle& line)
{
    if (line.kind == LINE_NONE) return;
    // Equal points at the end would take the place of the last edge. On a display (0,0), (5,0),
    // (5,0) would then show pixel 5, which has to be left out.
    while (points.size() > 1 && points.back() == points[points.size() - 2])
        points = points.first(points.size() - 1);
    if (points.size() < 2 || !BeginDrawing(GeoPointsBounds(points))) return;
    const StyleScope styles(*this, GreNoFill, &line);
    pieces = PIECES::LINES;
    for (size_t i = 1; i < points.size(); ++i)
        StrokeEdge(points[i - 1], points[i],
                   i + 1 < points.size() || deviceKind != DEVKIND_DISPLAY);
    FlushSegments();
}

void CPolyClipper::Blit(const RECT& box, POINT source, uint32_t rop, bool stretched)
{
    if (box.right <= box.left || box.bottom <= box.top) return;
    // The box ends before its right and bottom sides, while areas include theirs.
    if (!BeginDrawing({box.left, box.top, box.right - 1, box.bottom - 1})) return;
    blitRop = rop;
    // One offset serves every piece: with the box at 100 and the source at 10 it is -90, so a
    // piece that starts at 130 reads from 40.
    blitOffset = {GeoSaturate(int64_t(source.x) - box.left),
                  GeoSaturate(int64_t(source.y) - box.top)};
    pieces = stretched ? PIECES::STRETCHED_BLITS : PIECES::BLITS;
    const SPAN across = byColumns ? SPAN{area.top, area.bottom} : SPAN{area.left, area.right};
    const int32_t last = byColumns ? area.right : area.bottom;
    for (int32_t line = byColumns ? area.left : area.top; line <= last; ++line)
        ShowLine(line, {&across, 1}, true);
    FlushSegments();
}

// ---- scan lines ----

// Back and forth, so that runs lie next to those before them.
void CPolyClipper::SweepSubject(PIECES kind, uint32_t parts)
{
    pieces = kind;
    const int32_t last = byColumns ? area.right : area.bottom;
    bool forward = true;
    for (int32_t line = byColumns ? area.left : area.top; line <= last; ++line, forward = !forward)
        ShowLine(line, subject.CoverLine(line, parts), forward);
    FlushSegments();
}

// Pixels leave in the order in which the line goes from one point to the other.
void CPolyClipper::StrokeEdge(POINT from, POINT to, bool withEnd)
{
    // Edges are traced by rows, whichever way the area is scanned, and ShowLine looks at this
    // flag.
    const ValueGuard rows(byColumns, false);
    CEdgeTrace edge(from, to);
    const int32_t first = std::max(edge.GetFirstLine(), area.top);
    const int32_t last = std::min(edge.GetLastLine(), area.bottom);
    if (first > last) return;
    const bool down = from.y < to.y, right = from.x < to.x;
    for (int32_t left = last - first; left >= 0; --left) {
        // Both directions use the same countdown. For rows 3 to 7 it starts with 3 when going down
        // and with 7 when going up.
        const int32_t line = down ? last - left : first + left;
        edge.Enter(line);
        SPAN run = edge.GetRun();
        // The row of the last point is the last one to be reached. If its run is a single pixel
        // nothing is left to draw; else the run loses the pixel at the far end.
        if (!withEnd && line == to.y) {
            if (run.first == run.last) return;
            (right ? run.last : run.first) -= right ? 1 : -1;
        }
        ShowLine(line, {&run, 1}, right);
    }
}

void CPolyClipper::ShowLine(int32_t line, std::span<const SPAN> covered, bool forward)
{
    if (covered.empty()) return;
    // Taking the extent from the first and last span requires them to be in ascending order.
    const SPAN extent{covered.front().first, covered.back().last};
    const std::span<const SPAN> shown = clip.GetVisible(line, byColumns, extent);
    if (shown.empty()) return;
    ClipCombineSpans(covered, shown, CLIP_INTERSECTION, visible);
    if (paintsOnce && !visible.empty()) {
        // Only pixels that are new are drawn and then recorded. Covered 0 to 9, shown 3 to 20 and
        // painted 5 to 6 leave 3 to 4 and 7 to 9. The result goes to a second list, as the first
        // is still being read.
        ClipCombineSpans(visible, painted.GetLine(line), CLIP_DIFFERENCE, spare);
        std::swap(visible, spare);
        painted.Add(line, visible);
    }
    // Turning the order of the spans and, below, the ends of each makes the whole line run
    // backwards.
    if (!forward) std::reverse(visible.begin(), visible.end());
    for (const SPAN& span : visible) {
        const int32_t from = forward ? span.first : span.last;
        const int32_t to = forward ? span.last : span.first;
        // A full store is emptied in the middle of a sweep, so the kind of pieces and the styles
        // must be set before the first line is shown.
        if (segments.IsFull()) FlushSegments();
        if (byColumns) {
            segments.Add({line, from}, {line, to}, IsChain());
        } else {
            segments.Add({from, line}, {to, line}, IsChain());
        }
    }
}

// ---- pieces ----

void CPolyClipper::FlushSegments()
{
    if (IsChain()) {
        segments.ForEachChain([this](std::span<POINT> chain) { FlushChain(chain); });
    } else {
        segments.ForEachRect([this](const RECT& box) { FlushRect(box); });
    }
    segments.Clear();
}

void CPolyClipper::FlushRect(const RECT& box)
{
    // Segments include their last pixel, and the device calls below take a box that ends one
    // beyond it. The collector gets the box as it is, with its last row or column as the line.
    const RECT piece{box.left, box.top, box.right + 1, box.bottom + 1};
    if (pieces == PIECES::OUTLINES) {
        regions->AddSpan(box, byColumns ? box.right : box.bottom);
    } else if (pieces == PIECES::RECTS) {
        OutFillRect(piece);
    } else if (pieces == PIECES::STRETCHED_BLITS) {
        OutStretchBlit(piece, blitRop);
    } else {
        OutBlit(piece,
                {GeoSaturate(int64_t(box.left) + blitOffset.x),
                 GeoSaturate(int64_t(box.top) + blitOffset.y)},
                blitRop);
    }
}

// Displays leave out the last pixel of a line. Plotters would draw every step of a staircase.
void CPolyClipper::FlushChain(std::span<POINT> chain)
{
    if (deviceKind == DEVKIND_DISPLAY) {
        // One step more makes up for the pixel that the display leaves out.
        Lengthen(chain);
    } else if (deviceKind == DEVKIND_PLOTTER && pieces == PIECES::LINES) {
        // Each pass shortens the chain in place and answers how many points remain, so the second
        // works on what the first left. Lines that make up a fill are not simplified.
        chain = chain.first(GeoSimplifyPolyline(chain, true, 1));
        chain = chain.first(GeoSimplifyPolyline(chain, false, 1));
    }
    OutPolyline(chain, false);
}
