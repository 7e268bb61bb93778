// Caps, joins, and the lines that are made of them. An outline is a chain of boxes, one along each
// piece of the centre line, with wedges on the outer sides of the corners. All of them go round the
// same way, so that nothing cancels out where they overlap.
#include "engine/styles/strokes/wide_line_stroker.h"

#include "engine/styles/strokes/centre_line.h"
#include "engine/styles/strokes/dash_patterns.h"

#include <cmath>

namespace
{

constexpr int32_t kArcStep = 150; // tenths of a degree between the points of round caps and joins
constexpr int32_t kFlattestMiter = 100, kSharpestMiter = 1690; // turns that get a tip
constexpr double kLongestTip = 14; // times as far as the pen, and a little more
constexpr int kMostCurveSteps = 32;

// Where the edges of two pieces meet, on the outer side of their corner and seen from there. They
// run through `before` and `after`, the rim points. False: they are parallel.
bool GetMiterTip(const STROKEDIRECTION& in, DPOINT before, const STROKEDIRECTION& out, DPOINT after,
                 DPOINT& tip)
{
    const double cross = in.vector.x * out.vector.y - in.vector.y * out.vector.x;
    if (cross == 0) return false;
    const double dx = after.x - before.x, dy = after.y - before.y;
    const double along = (dx * out.vector.y - dy * out.vector.x) / cross;
    tip = {before.x + in.vector.x * along, before.y + in.vector.y * along};
    return true;
}

constexpr int32_t kStray = 10; // tenths of a degree that whole pixels may turn an edge

// Where a drawing is shown, its corners lie on whole pixels, which turns their edges a little. A
// sharp tip then grows by this factor at most: bounds hold it at every scale.
double GetTipReach(int32_t sharpness)
{
    constexpr int32_t kSharp = 1200;
    if (sharpness < kSharp) return 1;
    const double half = (1800 - sharpness) * M_PI / 3600, stray = kStray * M_PI / 3600;
    return std::sin(half) / std::sin(half - stray);
}

// The way from one point of a curve to the next: a direction as long as 1, and how far. Where the
// pen is no circle, also where its rim runs that way on the right: looking for that takes long.
struct STEP {
    double x, y, length;
    DPOINT rim;
};

STEP GetStep(const CStrokePen& pen, DPOINT from, DPOINT to)
{
    const double dx = to.x - from.x, dy = to.y - from.y;
    const double length = std::sqrt(dx * dx + dy * dy), inverse = 1 / length;
    const DPOINT along{dx * inverse, dy * inverse};
    return {along.x, along.y, length, pen.IsRound() ? DPOINT{} : pen.FindRightRim(along)};
}

// The rim point on the right that serves two steps together: the shorter one tells more of where
// the curve goes between them. False: it turns more tightly than the pen can follow. Most points of
// a drawing come by here, with a round pen: no angles then.
bool FindCurveRim(const CStrokePen& pen, const STEP& in, const STEP& out, DPOINT& rim)
{
    const double mean = (in.length + out.length) / 2;
    const DPOINT between{in.x * out.length + out.x * in.length,
                         in.y * out.length + out.y * in.length};
    if (pen.IsRound()) {
        const double radius = pen.GetRadius(), sine = in.x * out.y - in.y * out.x;
        const double scale = radius / std::sqrt(between.x * between.x + between.y * between.y);
        rim = {-between.y * scale, between.x * scale};
        return radius * std::abs(sine) <= mean;
    }
    rim = pen.FindRightRim(between);
    return std::hypot(out.rim.x - in.rim.x, out.rim.y - in.rim.y) <= mean;
}

// x or y of a cubic segment as a polynomial.
struct CUBIC {
    CUBIC(double p0, double p1, double p2, double p3)
        : a(p3 - p0 + 3 * (p1 - p2)), b(3 * (p0 - 2 * p1 + p2)), c(3 * (p1 - p0)), d(p0)
    {
    }
    double At(double t) const { return ((a * t + b) * t + c) * t + d; }

    double a, b, c, d;
};

// Both edges of the line stay within a small part of a pixel of the curve's with so many steps:
// they stray with the square of a step, the more the curve bends and the wider the pen is. Where
// the outline has whole pixels only, long steps between them would show as corners.
int GetCurveSteps(DPOINT p0, DPOINT p1, DPOINT p2, DPOINT p3, double radius, bool hasFractions)
{
    const auto bend = [](DPOINT a, DPOINT b, DPOINT c) {
        return std::abs(a.x - 2 * b.x + c.x) + std::abs(a.y - 2 * b.y + c.y);
    };
    const int least = hasFractions ? 8 : 4, perBend = hasFractions ? 6 : 20;
    const double square =
        std::max(perBend * std::max(bend(p0, p1, p2), bend(p1, p2, p3)), 2 * radius);
    int steps = kMostCurveSteps;
    while (steps > least && steps / 2 * (steps / 2) >= square)
        steps /= 2;
    return steps;
}

// The places between pixels count: rounded steps of a small curve would point anywhere. A segment
// of two points is a line, one of three a quadratic. Without length nothing is left.
void FlattenSegment(std::span<const DPOINT> segment, double radius, bool hasFractions,
                    std::vector<DPOINT>& out)
{
    out.clear();
    const DPOINT p0 = segment.front(), p3 = segment.back();
    DPOINT p1 = segment[1], p2 = segment[segment.size() - 2];
    if (segment.size() == 2 || (StrokeIsSame(p1, p0) && StrokeIsSame(p2, p3))) {
        if (!StrokeIsSame(p0, p3)) out = {p0, p3};
        return;
    }
    if (segment.size() == 3) {
        const DPOINT control = p1;
        p1 = {control.x + (p0.x - control.x) / 3, control.y + (p0.y - control.y) / 3};
        p2 = {control.x + (p3.x - control.x) / 3, control.y + (p3.y - control.y) / 3};
    }
    const CUBIC x(p0.x, p1.x, p2.x, p3.x), y(p0.y, p1.y, p2.y, p3.y);
    const int steps = GetCurveSteps(p0, p1, p2, p3, radius, hasFractions);
    out.push_back(p0);
    for (int step = 1; step <= steps; ++step) {
        const double t = double(step) / steps;
        StrokeAddPoint(out, step == steps ? p3 : DPOINT{x.At(t), y.At(t)});
    }
    if (out.size() == 1) out.clear();
}

// Where a segment goes from its start, and where it comes from when it reaches its end.
DPOINT GetFirstControl(std::span<const DPOINT> segment, const std::vector<DPOINT>& flattened)
{
    return StrokeIsSame(segment[1], segment.front()) ? flattened[1] : segment[1];
}
DPOINT GetLastControl(std::span<const DPOINT> segment, const std::vector<DPOINT>& flattened)
{
    const DPOINT control = segment[segment.size() - 2];
    return StrokeIsSame(control, segment.back()) ? flattened[flattened.size() - 2] : control;
}

// Whether the way from one point by way of another to a third hardly turns.
bool GoesStraightOn(DPOINT from, DPOINT by, DPOINT to)
{
    constexpr double kSlightTurn = 0.02;
    const DPOINT in{by.x - from.x, by.y - from.y}, out{to.x - by.x, to.y - by.y};
    return std::abs(in.x * out.y - in.y * out.x) < kSlightTurn * (in.x * out.x + in.y * out.y);
}

// A little beyond the end of a line or curve, in its true direction. There a flat end meets that of
// another one that goes on, without a gap, though points, steps and angles are rounded.
DPOINT ReachOn(DPOINT lastControl, DPOINT end, bool hasFractions)
{
    const double overlap = hasFractions ? 1.0 / 8 : 0.5;
    const double dx = end.x - lastControl.x, dy = end.y - lastControl.y;
    const double scale = overlap / std::hypot(dx, dy);
    return {end.x + dx * scale, end.y + dy * scale};
}

// Where the control point lies hardly beside the end, a curve turns there more tightly than the pen
// can follow, and a flat end would be a claw: it follows the last step instead.
DPOINT ReachOnCurve(DPOINT lastControl, DPOINT lastStep, DPOINT end, double radius,
                    bool hasFractions)
{
    const DPOINT way{end.x - lastControl.x, end.y - lastControl.y};
    const DPOINT step{end.x - lastStep.x, end.y - lastStep.y};
    const double length = std::hypot(way.x, way.y), square = step.x * step.x + step.y * step.y;
    const double turn = std::abs(way.x * step.y - way.y * step.x);
    const bool goesOn = way.x * step.x + way.y * step.y > 0;
    const bool follows = goesOn && 2 * radius * turn <= length * square;
    return ReachOn(follows ? lastControl : lastStep, end, hasFractions);
}

// Coordinates have room for them.
bool MayHaveFractions(const RECT& box)
{
    constexpr int32_t kFarthest = 1 << 20;
    return box.left >= -kFarthest && box.top >= -kFarthest && box.right <= kFarthest &&
           box.bottom <= kFarthest;
}

} // namespace

CWideLineStroker::CWideLineStroker(SIZE penSize, ANGLE10 penAngle, uint8_t cap, uint8_t join,
                                   uint32_t dashPattern, bool collect, bool onPixels)
    : CStrokeOutline(collect), pen(penSize, penAngle, onPixels),
      cap(cap > CAP_SQUARE ? uint8_t(CAP_ROUND) : cap),
      join(join > JOIN_MITER ? uint8_t(JOIN_ROUND) : join), runs(DashGetWideRuns(dashPattern)),
      onPixels(onPixels && pen.IsRound())
{
}

bool CWideLineStroker::Stroke(std::span<const POINT> points, bool closed, bool bezier,
                              int32_t units)
{
    const bool isCurve = bezier && points.size() > 2;
    const RECT bounds = GeoPointsBounds(points);
    const RECT box{bounds.left / units, bounds.top / units, bounds.right / units,
                   bounds.bottom / units};
    line.resize(points.size());
    std::ranges::transform(points, line.begin(), [units](POINT point) {
        return DPOINT{double(point.x) / units, double(point.y) / units};
    });
    const int32_t reach = GeoTruncate(GetJoinReach() + 1);
    const bool hasFractions = onPixels && MayHaveFractions(GeoWidenRect(box, reach));
    Begin(hasFractions, hasFractions ? pen.GetMiddle() : 0);
    if (points.empty()) return true;
    BeginRuns();
    isStraight = hasFractions && !isCurve;
    isFine = isStraight && !bezier && units > 1;
    isWhole = IsMeasuring() || ShowsWhole(box, reach);
    if (isCurve) {
        StrokeCurve(closed);
    } else {
        StrokePolyline(closed);
    }
    return !IsStopped();
}

// ---- pieces of outlines ----

double CWideLineStroker::GetJoinReach() const
{
    return join == JOIN_MITER ? kLongestTip * GetReach() : GetReach();
}

STROKEEDGES CWideLineStroker::GetEdges(const STROKEDIRECTION& along) const
{
    if (!isStraight || isFine)
        return {pen.GetRimPoint(pen.GetLeftRim(along)), pen.GetRimPoint(pen.GetRightRim(along))};
    return pen.FindEdges(along);
}

void CWideLineStroker::DrawCap(DPOINT at, const STROKEDIRECTION& along, bool isStart, uint8_t style)
{
    const STROKEEDGES edges = GetEdges(along);
    MakeRoom();
    if (style == CAP_ROUND) {
        const int32_t left = pen.GetLeftRim(along), right = pen.GetRightRim(along);
        return isStart ? DrawArc(SIDE::Right, at, left, right, edges.left, edges.right)
                       : DrawArc(SIDE::Right, at, right, left, edges.right, edges.left);
    }
    if (style == CAP_SQUARE) {
        const int32_t from = isStart ? pen.GetLeftRim(along) : pen.GetRightRim(along);
        const DPOINT outward = pen.GetRimPoint(from + 900);
        at = {at.x + outward.x, at.y + outward.y};
    } else if (along.length == 0 && !isStart) {
        at.x += 1; // a point shows as a box of one unit
    } else if (HasFractions()) {
        at = pen.GetPixelEdge(at, along);
        if (isStraight && along.angle % 450 != 0) { // the directions of others are exact
            const double back = isStart ? 1 : -1;
            at = ReachOn({at.x + back * along.vector.x, at.y + back * along.vector.y}, at, true);
        }
    }
    Add(SIDE::Left, at, edges.left);
    Add(SIDE::Right, at, edges.right);
}

// Counter-clockwise on the right side, clockwise on the left one, from one edge to the other.
void CWideLineStroker::DrawArc(SIDE side, DPOINT at, int32_t from, int32_t to, DPOINT fromEdge,
                               DPOINT toEdge)
{
    const bool isSmall = HasFractions() && pen.GetWidth() < 6; // covers the same pixels then
    const int32_t step = isSmall ? 2 * kArcStep : kArcStep;
    Add(side, at, fromEdge);
    if (side == SIDE::Right) {
        if (to < from) to += 3600;
        for (int32_t angle = from + kArcStep; angle < to; angle += step)
            Add(side, at, pen.GetRimPoint(angle));
    } else {
        if (from < to) from += 3600;
        for (int32_t angle = from - kArcStep; angle > to; angle -= step)
            Add(side, at, pen.GetRimPoint(angle));
    }
    Add(side, at, toEdge);
}

void CWideLineStroker::DrawJoin(DPOINT at, const STROKEDIRECTION& in, const STROKEDIRECTION& out,
                                uint8_t style)
{
    if (in.angle == out.angle) return;
    const int32_t turn = (out.angle - in.angle + 3600) % 3600;
    const bool turnsLeft = turn < 1800;
    const SIDE outer = turnsLeft ? SIDE::Right : SIDE::Left;
    const SIDE inner = turnsLeft ? SIDE::Left : SIDE::Right;
    const STROKEEDGES inEdges = GetEdges(in), outEdges = GetEdges(out);
    const DPOINT before = turnsLeft ? inEdges.right : inEdges.left;
    const DPOINT after = turnsLeft ? outEdges.right : outEdges.left;

    MakeRoom();
    Add(inner, at, turnsLeft ? inEdges.left : inEdges.right);
    Add(inner, at, {}); // short pieces would turn the corner inside out
    Add(inner, at, turnsLeft ? outEdges.left : outEdges.right);
    if (style == JOIN_ROUND) {
        const int32_t inRim = turnsLeft ? pen.GetRightRim(in) : pen.GetLeftRim(in);
        const int32_t outRim = turnsLeft ? pen.GetRightRim(out) : pen.GetLeftRim(out);
        return DrawArc(outer, at, inRim, outRim, before, after);
    }
    const int32_t sharpness = turnsLeft ? turn : 3600 - turn;
    const int32_t sharpest = kSharpestMiter + (IsMeasuring() ? kStray : 0);
    DPOINT tip;
    const bool hasTip = style == JOIN_MITER && sharpness >= kFlattestMiter &&
                        sharpness <= sharpest && GetMiterTip(in, before, out, after, tip);
    if (!hasTip || isStraight) Add(outer, at, before); // a tip alone, rounded, would turn the edges
    if (hasTip) {
        FollowTip(at, before, tip, after);
        const double reach = IsMeasuring() ? GetTipReach(sharpness) : 1;
        Add(outer, at, {tip.x * reach, tip.y * reach});
    }
    if (!hasTip || isStraight) Add(outer, at, after);
}

// Answers the direction in which the part ends.
STROKEDIRECTION CWideLineStroker::DrawPart(uint8_t endCap, bool smooth)
{
    const size_t last = part.size() - 1, step = std::min<size_t>(last, 1); // it may be a point
    if (last == 0 && HasFractions()) // dots look alike where they lie on whole pixels
        part[0] = {std::floor(part[0].x + 0.5), std::floor(part[0].y + 0.5)};
    if (isDashed && !isWhole && !MayShow(part, GetJoinReach()))
        return pen.Look(part[last - step], part.back());
    FollowCentre(part, partCap, endCap);
    if (partCap != kNoCap) DrawCap(part.front(), pen.Look(part.front(), part[step]), true, partCap);
    if (IsMeasuring()) {
        MeasureVertices(smooth);
        if (!runs.empty()) MeasureDashes(endCap);
    } else if (isWhole) {
        DrawVertices(1, last, smooth);
    } else {
        DrawSeenVertices(smooth);
    }
    const STROKEDIRECTION end = pen.Look(part[last - step], part.back());
    if (endCap != kNoCap) DrawCap(part.back(), end, false, endCap);
    return end;
}

// Once those that lie farthest out are measured, most others can't widen the bounds: the whole pen
// lies inside there. Only tips reach out of it, and curves have none.
void CWideLineStroker::MeasureVertices(bool smooth)
{
    const auto [left, right] = std::ranges::minmax_element(part, {}, &DPOINT::x);
    const auto [top, bottom] = std::ranges::minmax_element(part, {}, &DPOINT::y);
    const size_t last = part.size() - 1;
    for (const auto farthest : {left, right, top, bottom}) {
        const size_t i = size_t(farthest - part.begin());
        if (i > 0 && i < last) DrawVertices(i, i + 1, smooth);
    }
    const double tipReach = GetJoinReach();
    const bool hasTips = join == JOIN_MITER && !smooth;
    const DPOINT reach = hasTips ? DPOINT{tipReach, tipReach} : pen.GetExtent();
    for (size_t i = 1; i < last; ++i) {
        if (MayWiden(part[i], reach)) DrawVertices(i, i + 1, smooth);
    }
}

// Out of sight the line goes on without a width. Only corners have points in the outline, so that
// the edges of what shows lead on to the next corner on either side, and into the next part.
void CWideLineStroker::DrawSeenVertices(bool smooth)
{
    const double reach = GetJoinReach(); // curves have corners at their ends
    const size_t last = part.size() - 1;
    const auto isSeen = [&](size_t i) {
        return i == 1 || i + 1 == last || MayShow({&part[i - 1], 3}, reach);
    };
    const auto isCorner = [&](size_t i) {
        return pen.Look(part[i - 1], part[i]).angle != pen.Look(part[i], part[i + 1]).angle;
    };
    for (size_t next = 1, seen = 1; seen < last && !IsStopped();) {
        size_t end = seen;
        while (end < last && isSeen(end))
            ++end;
        while (end < last && !isCorner(end - 1))
            ++end;
        DrawVertices(next, end, smooth);
        for (seen = end; seen < last && !isSeen(seen);)
            ++seen;
        size_t start = seen;
        while (start > end && start < last && !isCorner(start))
            --start;
        for (next = end; next < start; ++next) {
            MakeRoom();
            Add(SIDE::Right, part[next], {});
            Add(SIDE::Left, part[next], {});
        }
    }
}

// Those from `first` on, and before `end`.
void CWideLineStroker::DrawVertices(size_t first, size_t end, bool smooth)
{
    if (first >= end) return;
    if (smooth) return DrawCurveVertices(first, end);
    STROKEDIRECTION in = pen.Look(part[first - 1], part[first]);
    for (size_t i = first; i < end && !IsStopped(); ++i) {
        const STROKEDIRECTION out = pen.Look(part[i], part[i + 1]);
        DrawJoin(part[i], in, out, join);
        in = out;
    }
}

// Within a curve one point on each side is enough, unless it turns more tightly than the pen can
// follow.
void CWideLineStroker::DrawCurveVertices(size_t first, size_t end)
{
    const uint8_t corner = isFine ? join : uint8_t(JOIN_ROUND);
    FindCurveRims(first, end);
    for (size_t i = first; i < end && !IsStopped(); ++i) {
        const CURVERIM& rim = rims[i - first];
        if (rim.isShared) {
            MakeRoom();
            AddBoth(part[i], rim.right);
        } else {
            DrawJoin(part[i], pen.Look(part[i - 1], part[i]), pen.Look(part[i], part[i + 1]),
                     rim.isSharp ? corner : uint8_t(JOIN_BEVEL));
        }
    }
}

// In a loop of its own: the roots and quotients of several points are then under way at once.
void CWideLineStroker::FindCurveRims(size_t first, size_t end)
{
    constexpr double kCosArcStep = 0.9659258262890683;
    if (rims.size() < end - first) rims.resize(end - first);
    STEP in = GetStep(pen, part[first - 1], part[first]);
    for (size_t i = first; i < end; ++i) {
        const STEP out = GetStep(pen, part[i], part[i + 1]);
        CURVERIM& rim = rims[i - first];
        rim.isSharp = in.x * out.x + in.y * out.y < kCosArcStep;
        rim.isShared = !rim.isSharp && FindCurveRim(pen, in, out, rim.right);
        in = out;
    }
}

// ---- whole lines ----

void CWideLineStroker::StrokePolyline(bool closed)
{
    vertices.clear();
    vertices.reserve(line.size());
    std::ranges::unique_copy(line, std::back_inserter(vertices), StrokeIsSame);
    const bool hasLength = vertices.size() > 1;
    const bool isRing = closed && hasLength && !isDashed;
    if (isRing) partCap = GetSeamCap();
    Follow(isFine);
    if (isRing) {
        const size_t last = part.size() - 1;
        const auto drawSeam = [&](size_t before, size_t at, size_t after) {
            DrawJoin(part[at], pen.Look(part[before], part[at]), pen.Look(part[at], part[after]),
                     join);
        };
        drawSeam(std::max<size_t>(last - 1, 1), 0, 1);
        DrawPart(GetSeamCap(), isFine);
        if (last == 1) drawSeam(0, 1, 0); // two points: the line turns back at both
        return FinishRing();
    }
    if (part.size() > 1 || !hasLength) DrawPart(cap, isFine);
    FinishOpen();
}

// Where the curve has a corner, the line's join leads from one segment to the next. It goes by the
// true direction at the end of the first, from which the last step strays a little.
void CWideLineStroker::StrokeCurve(bool closed)
{
    const std::span<const DPOINT> points = line;
    const bool reachesOn = !closed && cap != CAP_ROUND && !IsMeasuring();
    bool hasLength = false;
    STROKEDIRECTION departure{};
    DPOINT lastControl{};
    const auto drawCorner = [&](DPOINT at, const STROKEDIRECTION& out, uint8_t endCap) {
        const STROKEDIRECTION arrival = pen.Look(lastControl, at);
        DrawJoin(at, DrawPart(endCap, true), arrival, JOIN_BEVEL);
        DrawJoin(at, arrival, out, join);
    };
    for (size_t i = 0; i + 1 < points.size() && !IsStopped(); i += 3) {
        const auto segment = points.subspan(i, std::min<size_t>(4, points.size() - i));
        // Out of sight, and between two others that are, it may as well be straight.
        const bool isHidden = !isWhole && !isDashed && i >= 3 && i + 7 <= points.size() &&
                              !MayShow(points.subspan(i - 3, 10), GetJoinReach() + 1);
        const DPOINT ends[] = {segment.front(), segment.back()};
        FlattenSegment(isHidden ? ends : segment, pen.GetRadius(), HasFractions(), vertices);
        if (vertices.empty()) continue;
        const DPOINT start = vertices[0];
        if (!hasLength) {
            departure = pen.Look(start, vertices[1]);
            if (closed && !isDashed) partCap = GetSeamCap();
            if (reachesOn)
                part.insert(part.begin(),
                            ReachOnCurve(GetFirstControl(segment, vertices), vertices[1], start,
                                         pen.GetRadius(), HasFractions()));
        } else if (part.size() > 1 && !isHidden &&
                   !GoesStraightOn(lastControl, start, GetFirstControl(segment, vertices))) {
            drawCorner(start, pen.Look(start, vertices[1]), kNoCap);
            part.assign(1, start);
            partCap = kNoCap;
        }
        Follow(true);
        lastControl = GetLastControl(segment, vertices);
        hasLength = true;
    }
    if (closed && hasLength && !isDashed) {
        drawCorner(part.back(), departure, GetSeamCap());
        return FinishRing();
    }
    if (reachesOn && part.size() > 1)
        part.push_back(ReachOnCurve(lastControl, part[part.size() - 2], part.back(),
                                    pen.GetRadius(), HasFractions()));
    if (part.size() > 1 || !hasLength) DrawPart(cap, true);
    FinishOpen();
}
