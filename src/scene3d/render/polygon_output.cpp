// Faces as plain polygons and lines: drawn one over the other, or handed to a caller.
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_record.h"
#include "scene3d/render/face_list.h"
#include "scene3d/render/scene_colour.h"

#include <algorithm>
#include <cmath>

namespace
{

void RoundPoints(std::span<const POINT2F> screen, std::vector<POINT>& points)
{
    points.resize(screen.size());
    for (size_t i = 0; i < screen.size(); ++i)
        points[i] = {GeoRound(screen[i].x), GeoRound(screen[i].y)};
}

// Calls `use` with the points of each contour, until it answers false.
template <class Use> bool ForEachContour(const S3DPOLYGONS& list, const S3DPOLYGON& polygon,
                                         std::span<const POINT> points, Use use)
{
    if (polygon.contourCount < 2) return use(points);
    size_t begin = 0;
    for (uint32_t i = 0; i < polygon.contourCount; ++i) {
        const size_t end = list.contourEnds[polygon.firstContour + i] + 1;
        if (!use(points.subspan(begin, end - begin))) return false;
        begin = end;
    }
    return true;
}

// Calls `use` with the sides of a piece, those where its face was cut or the others, in lines that
// are as long as possible, until it answers false.
template <class Use> bool ForEachSide(const S3DPOLYGONS& list, const S3DPOLYGON& piece,
                                      std::span<const POINT> points, bool areCut, Use use)
{
    return ForEachContour(list, piece, points, [&](std::span<const POINT> contour) {
        const size_t first = piece.firstPoint + size_t(contour.data() - points.data());
        const size_t count = contour.size();
        const auto isWanted = [&](size_t i) { return list.IsCutSide(first + i % count) == areCut; };
        size_t start = 0;
        while (start < count && isWanted(start))
            ++start;
        if (start == count) return use(contour, true);
        std::vector<POINT> line;
        for (size_t i = start; i <= start + count; ++i) {
            if (isWanted(i)) {
                line.push_back(contour[i % count]);
            } else if (!line.empty()) {
                line.push_back(contour[i % count]);
                if (!use(line, false)) return false;
                line.clear();
            }
        }
        return true;
    });
}

// Other programs smooth the sides of each face by itself, so that the ground shines through where
// two meet. In metafiles faces therefore reach under each other, by half a pixel of a usual screen:
// less in small pictures, which may be shown larger.
double GetOverlap(const CRenderContext& context, const S3DPOLYGONS& list)
{
    constexpr int32_t kHalfPixel = 130; // document units
    constexpr float kMostOfPicture = 1.0f / 64;
    const COutputDevice* const device = context.GetDevice();
    if (!device || device->info.kind != DEVKIND_METAFILE) return 0;
    POINT way{kHalfPixel, 0};
    CoordMapPageToModelVectors(context, {&way, 1});
    float farthest = 0; // from the middle
    for (const POINT2F& point : list.screenPoints)
        farthest = std::max({farthest, std::fabs(point.x), std::fabs(point.y)});
    return std::min(std::hypot(double(way.x), double(way.y)), double(farthest * kMostOfPicture));
}

bool TurnsRight(std::span<const POINT> contour) // with y up
{
    double area = 0;
    DPOINT before{0, 0};
    for (const POINT& point : contour) {
        const DPOINT way{double(point.x) - contour[0].x, double(point.y) - contour[0].y};
        area += before.x * way.y - before.y * way.x;
        before = way;
    }
    return area < 0;
}

// Holes go round the other way than the contours around them, of which the first one is.
void MoveSidesOutward(const S3DPOLYGONS& list, const S3DPOLYGON& polygon, double distance,
                      std::vector<POINT>& points)
{
    constexpr double kLeast = 0.5; // so that the tips of corners below 60 degrees get blunt
    std::vector<POINT> moved;
    ForEachContour(list, polygon, points, [&](std::span<const POINT> contour) {
        if (moved.empty() && TurnsRight(contour)) distance = -distance;
        const auto getNormal = [&](size_t i) {
            const POINT &from = contour[i], &to = contour[(i + 1) % contour.size()];
            const double dx = double(to.x) - from.x, dy = double(to.y) - from.y;
            const double length = std::max(std::hypot(dx, dy), 1.0);
            return DPOINT{dy / length, -dx / length};
        };
        DPOINT before = getNormal(contour.size() - 1);
        for (size_t i = 0; i < contour.size(); ++i) {
            const DPOINT next = getNormal(i);
            const double way =
                distance / std::max(1 + before.x * next.x + before.y * next.y, kLeast);
            moved.push_back({GeoRound(contour[i].x + (before.x + next.x) * way),
                             GeoRound(contour[i].y + (before.y + next.y) * way)});
            before = next;
        }
        return true;
    });
    points = std::move(moved);
}

bool HasCutSides(const S3DPOLYGON& polygon)
{
    return polygon.whole != S3DPOLYGON::kUncut && !(polygon.flags & S3DPOLY_SEGMENT);
}

// Sorted faces have their points anywhere in memory: while one is drawn, those of another are
// fetched.
void FetchAhead(const S3DPOLYGONS& list, size_t drawn)
{
    constexpr size_t kFetchedAhead = 4;
    if (drawn + kFetchedAhead >= list.polygons.size()) return;
    __builtin_prefetch(list.GetScreen(list.polygons[drawn + kFetchedAhead]).data());
}

// Between the pieces of a cut face, what lies behind would show. So all of it comes in place of its
// first piece: what hides a part comes later, and before the piece that hides this again.
template <class Use> bool ForEachPolygon(const S3DPOLYGONS& list, bool backward, Use use)
{
    std::vector<bool> isShown(list.wholes.size());
    const auto useWhole = [&](const S3DPOLYGON& polygon) {
        FetchAhead(list, size_t(&polygon - list.polygons.data()));
        if (polygon.whole == S3DPOLYGON::kUncut || isShown[polygon.whole]) return use(polygon);
        isShown[polygon.whole] = true;
        return use(list.wholes[polygon.whole]);
    };
    if (backward) return std::all_of(list.polygons.rbegin(), list.polygons.rend(), useWhole);
    return std::all_of(list.polygons.begin(), list.polygons.end(), useWhole);
}

bool DrawFigure(CRenderContext& context, const S3DPOLYGONS& list, const S3DPOLYGON& polygon,
                std::span<const POINT> points)
{
    const bool isSegment = polygon.flags & S3DPOLY_SEGMENT;
    if (polygon.contourCount < 2) return context.DrawPolyline(points, !isSegment);
    context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, false);
    const bool isComplete =
        ForEachContour(list, polygon, points, [&](std::span<const POINT> contour) {
            return context.DrawPolyline(contour, true);
        });
    return context.EndPath(false) && isComplete;
}

// Its cut sides in a line of the face's colour: rounding leaves gaps between it and the next piece.
bool DrawPiece(CRenderContext& context, const S3DPOLYGONS& list, const S3DPOLYGON& piece,
               std::span<const POINT> points, CLineStyle* seam)
{
    {
        const StyleGuard withoutLine(context.line, GreNoLine);
        if (!DrawFigure(context, list, piece, points)) return false;
    }
    const StyleGuard withoutFill(context.fill, GreNoFill);
    const auto draw = [&](bool areCut, CLineStyle* line) {
        const StyleGuard stroked(context.line, line);
        return line->IsNone() || ForEachSide(list, piece, points, areCut,
                                             [&](std::span<const POINT> side, bool isClosed) {
                                                 return context.DrawPolyline(side, isClosed);
                                             });
    };
    return draw(true, seam) && draw(false, context.line.Get());
}

} // namespace

bool CS3dPolygonRenderer::Draw(const S3DRENDERSTATE& state, uint32_t flags) const
{
    const uint32_t order = flags & S3DDRAW_ORDER;
    if (order > S3DDRAW_BACKWARD) return false;
    CRenderContext& context = state.context;
    CSolidFill fill;
    CSolidLine line;
    std::vector<POINT> points;

    S3DBUDGET budget = state.budget; // what nobody could wait for is left out of the picture
    RECT clip = GeoRectOf(state.clip);
    CoordMapDeviceToModelRect(context, clip);
    const double pixelsOfUnit = S3dGetPixelsOfUnit(context), rowsOfUnit = std::sqrt(pixelsOfUnit);
    const double overlap = GetOverlap(context, list);
    const auto findLine = [&](const S3DPOLYGON& polygon) {
        if (polygon.line == S3DPOLYGON::kSceneLine || flags & S3DDRAW_ALL_ALIKE)
            return context.line.Get();
        const CRefHandle<CS3dLineAttribute>& own = list.lines[polygon.line];
        return own && own->GetStyle() ? own->GetStyle() : GreNoLine;
    };

    return ForEachPolygon(list, order == S3DDRAW_BACKWARD, [&](const S3DPOLYGON& polygon) {
        RoundPoints(list.GetScreen(polygon), points);
        const bool hasContextStyles = polygon.flags & S3DPOLY_CONTEXT_STYLES;
        fill.color = line.color =
            S3dToColorValue(hasContextStyles ? state.contextColour : polygon.colour);
        CLineStyle* stroke = findLine(polygon);
        const bool isSegment = polygon.flags & S3DPOLY_SEGMENT;
        if (isSegment && (!hasContextStyles || stroke->IsNone())) stroke = &line;
        const bool isWidened = !isSegment && overlap > 0 && stroke->IsNone();
        if (isWidened) MoveSidesOutward(list, polygon, overlap, points);
        // Who plays thin polygons as lines would leave gaps: those of this rule are areas.
        fill.rule = isWidened && polygon.contourCount < 2 ? FILLRULE_WINDING : FILLRULE_ALTERNATE;
        const bool isHidden = flags & S3DDRAW_SHADOWS;
        const StyleGuard lit(context.fill, isHidden           ? GreNoFill
                                           : hasContextStyles ? context.fill.Get()
                                                              : &fill);
        const StyleGuard stroked(context.line, isHidden ? GreNoLine : stroke);
        const double covered =
            S3dCountPixels(points.size(), clip, [&](size_t i) { return points[i]; });
        const double rows = rowsOfUnit * std::sqrt(covered);
        const double work = S3dWeighFill(context, *context.fill, pixelsOfUnit * covered, rows) +
                            S3dWeighLine(context, state.clip, points);
        if (!budget.TakeWork(work)) return true;
        const bool isDrawn =
            HasCutSides(polygon) && !isHidden
                ? DrawPiece(context, list, polygon, points, hasContextStyles ? GreNoLine : &line)
                : DrawFigure(context, list, polygon, points);
        return isDrawn && context.ContinueDrawing();
    });
}

bool CS3dPolygonRenderer::HandOver(bool backward, S3dPolygonCallback callback) const
{
    std::vector<POINT> points;
    return ForEachPolygon(list, backward, [&](const S3DPOLYGON& polygon) {
        RoundPoints(list.GetScreen(polygon), points);
        SHAPELIST outlines;
        const auto add = [&](std::span<const POINT> outline, bool isClosed) {
            outlines.shapes.push_back(ShapeInitPoints(SHAPE_POLYLINE, outline, isClosed));
            return true;
        };
        ForEachContour(list, polygon, points, [&](std::span<const POINT> contour) {
            return add(contour, !(polygon.flags & S3DPOLY_SEGMENT));
        });
        if (outlines.shapes.size() > 1) outlines.shapes[0].groupStart = 1;
        if (!HasCutSides(polygon)) return callback(outlines, polygon.colour, S3DPART_ALL);
        if (!callback(outlines, polygon.colour, S3DPART_INSIDE)) return false;
        outlines.shapes.clear();
        ForEachSide(list, polygon, points, false, add);
        return outlines.shapes.empty() || callback(outlines, polygon.colour, S3DPART_SIDES);
    });
}
