// The wide line: a pen, its caps, joins and dashes, and the fill that paints the outline.
#include "engine/styles/stroked_line.h"

#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/strokes/dash_patterns.h"
#include "engine/styles/strokes/wide_line_stroker.h"
#include "engine/styles/style_factory.h"
#include "engine/value_guard.h"
#include "geometry/curves/box_outlines.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "storage/stream/chunk_stream.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

bool IsStraight(const SHAPEREC& shape)
{
    return shape.kind == SHAPE_POLYLINE || shape.kind == SHAPE_RECT;
}

bool IsHatchWithoutGround(const CFillStyle& fill)
{
    return fill.kind == FILL_HATCH && !fill.GetDeviceHatch().opaque;
}

// Through which one would see a pen that lies under the outline.
bool HasGaps(const CFillStyle& fill)
{
    return fill.IsNone() || fill.kind == FILL_TILED || IsHatchWithoutGround(fill);
}

// The colour of a line that is too fine to show more than one. Hatches are mostly background.
const COLORVALUE& MainColor(const CFillStyle& fill)
{
    return fill.kind == FILL_HATCH ? fill.GetColor2() : fill.GetColor1();
}

// Of a screen, in the units of the metafile.
double GetPixelSize(const COutputDevice& metafile)
{
    return double(metafile.info.logPixelsX) / GreScreenInfo.logPixelsX;
}

// Whether it lies under a fill, so that only a rim of it shows.
bool IsHalfCovered(const CRenderContext& context, const CStrokedLine& line, const SHAPELIST& shapes)
{
    return line.LiesUnderFill() && !context.fill->IsNone() &&
           !IsHatchWithoutGround(*context.fill) && ShapeListIsFillable(shapes);
}

// An outline may fall between the pixels where a metafile is played, but a pen always shows. So a
// line is recorded with a pen too: under its outline, or, where the line shows whole, is round, has
// one colour and is hardly wider than a pixel, in its place, since both together would be wider at
// some places than at others.
struct RECORDEDPEN {
    RECORDEDPEN(const CRenderContext& context, const CStrokedLine& wide, const SHAPELIST& shapes)
        : line(0, wide.fill ? MainColor(*wide.fill) : GreBlack),
          width(std::max(wide.penSize.cx, wide.penSize.cy))
    {
        const COutputDevice* const device = context.GetDevice();
        isUsed = context.outputFlags & OUTPUT_ON && device &&
                 device->info.kind == DEVKIND_METAFILE && (!wide.fill || !HasGaps(*wide.fill));
        isPlain = !wide.fill || wide.fill->IsPlain();
        isAlone = isUsed && isPlain && CStrokePen(wide.penSize, wide.penAngle, false).IsRound() &&
                  width < 2 * GetPixelSize(*device) && !IsHalfCovered(context, wide, shapes);
        if (isAlone) line.recordedWidth = width;
    }

    CSolidLine line;
    const int32_t width;
    bool isUsed, isPlain, isAlone;
};

POINT RoundPoint(DPOINT point)
{
    return {GeoRound(point.x), GeoRound(point.y)};
}

// Without the little that the outlines of curves reach beyond their ends.
std::span<const DPOINT> CutOverlap(std::span<const DPOINT> line)
{
    const auto isTiny = [](DPOINT from, DPOINT to) {
        return std::hypot(to.x - from.x, to.y - from.y) < 1;
    };
    if (line.size() > 2 && isTiny(line[0], line[1])) line = line.subspan(1);
    if (line.size() > 2 && isTiny(line[line.size() - 2], line.back()))
        line = line.first(line.size() - 1);
    return line;
}

// Moves the end of a segment toward its other end, and at most onto it. Ways below 0 lead away.
DPOINT PullBack(DPOINT end, DPOINT toward, double way)
{
    const double dx = toward.x - end.x, dy = toward.y - end.y, length = std::hypot(dx, dy);
    const double share = length > std::max(way, 0.0) ? way / length : 1;
    return {end.x + dx * share, end.y + dy * share};
}

std::vector<POINT> PullBackEnds(std::span<const DPOINT> line, double startInset, double endInset)
{
    std::vector<DPOINT> points(line.begin(), line.end());
    if (points.size() > 1) {
        points[0] = PullBack(points[0], points[1], startInset);
        points.back() = PullBack(points.back(), points[points.size() - 2], endInset);
    }
    std::vector<POINT> rounded;
    for (const DPOINT& point : points)
        rounded.push_back(RoundPoint(point));
    return rounded;
}

// Who asks for the bounds of pixels gets those of the very outline. Between dashes the edge of a
// fill may show: there all that the pen can reach counts.
bool NeedsOutline(const CRenderContext& context, const CStrokedLine& line)
{
    return context.outputFlags & OUTPUT_ON ||
           (context.outputFlags & OUTPUT_PIXEL_BOUNDS && DashGetWideRuns(line.dashPattern).empty());
}

// Pieces of a line look like the whole one where the device has a brush for them. All other fills
// would begin anew in each piece.
bool MayBeCut(const CRenderContext& context, const CStrokedLine& line)
{
    COutputDevice* const device = context.GetDevice();
    const CFillStyle* const fill = line.fill ? line.fill.get() : GreBlackFill;
    return device && device->CanDrawNatively(fill, GreNoLine, false) & NATIVE_FILL;
}

// Others draw what metafiles hold. Frames that lie under their fill keep the width asked for, too:
// what is seen of them must be the same on all sides.
bool FitsPixels(const CRenderContext& context, const CStrokedLine& line, const SHAPELIST& shapes)
{
    const COutputDevice* const device = context.GetDevice();
    return (!device || device->KnowsPixels()) && !IsHalfCovered(context, line, shapes) &&
           NeedsOutline(context, line);
}

// On screens wide lines have even widths: those that lie on others, as roads do on maps, then keep
// a rim on both sides. Where lines are narrow, a pixel more shows. Metafiles may be shown smaller:
// there half of a line must cover a pixel, or whole sides of a fill lack it. Flat pens stay thin.
SIZE GetPen(const CRenderContext& context, const CStrokedLine& line, const SHAPELIST& shapes)
{
    constexpr int32_t kNarrow = 8;
    constexpr double kLeastCovered = 2.25; // pixels of a screen
    const COutputDevice* const device = context.GetDevice();
    const bool isScreen = !device || device->info.kind == DEVKIND_DISPLAY;
    const auto [width, height] = line.penSize;
    if (device && device->info.kind == DEVKIND_METAFILE && IsHalfCovered(context, line, shapes) &&
        CStrokePen(line.penSize, line.penAngle, false).IsRound()) {
        const int32_t least = GeoRound(kLeastCovered * GetPixelSize(*device));
        return {std::max(width, least), std::max(width, least)};
    }
    if (!isScreen || std::max(width, height) <= kNarrow) return line.penSize;
    return {GeoSaturate(int64_t{width} + width % 2), GeoSaturate(int64_t{height} + height % 2)};
}

// So that the middle of a round figure may lie between pixels, and its halves are alike. Answers
// how many units a pixel has then.
int32_t Enlarge(SHAPEREC& shape)
{
    constexpr int32_t kUnits = 1024, kFarthest = INT32_MAX / kUnits;
    RECT box = kEmptyRect;
    ShapeGetCoarseBounds(shape, box);
    if (box.left < -kFarthest || box.top < -kFarthest || box.right > kFarthest ||
        box.bottom > kFarthest) {
        return 1;
    }
    ShapeTransform(shape, AFFINEMATRIX(kUnits, 0, 0, kUnits, 0, 0));
    return kUnits;
}

// The sides of a slice meet in the middle of a pixel, as those of its fill do. A pixel has so many
// units, a power of two.
void PlaceTip(SHAPEREC& slice, int32_t units)
{
    const std::span<POINT> points = slice.points;
    const auto place = [units](int32_t at) { return (at + units / 2) & -units; };
    const auto tip = std::ranges::find(points, GeoRectCentre(slice.box));
    if (tip == points.end()) return;
    *tip = {place(tip->x), place(tip->y)};
    if (tip - points.begin() >= 3) GeoStraightenSegment(&tip[-3]);
    if (points.end() - tip > 3) GeoStraightenSegment(&*tip);
}

// Arcs come without a bend where they are short, and a little off elsewhere. Here their flat ends
// point to the middle, so that no gap opens between those that make up a ring.
void BendArc(SHAPEREC& arc)
{
    const DPOINT middle{(double(arc.box.left) + arc.box.right) / 2,
                        (double(arc.box.top) + arc.box.bottom) / 2};
    const double width = arc.box.right - middle.x, height = arc.box.bottom - middle.y;
    if (width == 0 || height == 0) return;
    const auto toCircle = [&](POINT at) {
        return DPOINT{(at.x - middle.x) / width, (at.y - middle.y) / height};
    };
    for (size_t i = 0; i + 3 < arc.points.size(); i += 3) {
        POINT* const piece = &arc.points[i];
        const DPOINT from = toCircle(piece[0]), to = toCircle(piece[3]);
        const double turn =
            std::atan2(from.x * to.y - from.y * to.x, from.x * to.x + from.y * to.y);
        const double reach = 4.0 / 3 * std::tan(turn / 4);
        piece[1] =
            RoundPoint({piece[0].x - reach * from.y * width, piece[0].y + reach * from.x * height});
        piece[2] =
            RoundPoint({piece[3].x + reach * to.y * width, piece[3].y - reach * to.x * height});
    }
}

// Draws the outlines in the context, or only measures them where nothing is to be drawn.
class COutlinePainter final : public CWideLineStroker
{
public:
    COutlinePainter(CRenderContext& context, const CStrokedLine& line, const SHAPELIST& shapes)
        : CWideLineStroker(GetPen(context, line, shapes), line.penAngle, line.GetCap(),
                           line.GetJoin(), line.dashPattern, NeedsOutline(context, line),
                           FitsPixels(context, line, shapes)),
          context(context), recorded(context, line, shapes),
          isDashed(!DashGetWideRuns(line.dashPattern).empty()),
          usesFineLines(IsOnPixels() ||
                        (IsMeasuring() && HasRoundPen() && !IsHalfCovered(context, line, shapes)))
    {
        if (!MayBeCut(context, line)) return;
        FitIntoRecords();
        const bool isScreen = context.GetDevice()->info.kind == DEVKIND_DISPLAY;
        if (isScreen && context.outputFlags & OUTPUT_ON) ShowOnly(context.GetVisiblePixels());
    }

    // A shape without extent is a dot, one without points nothing. False: the drawing ends here.
    bool StrokeShape(const SHAPEREC& shape, std::span<const POINT> fineLine)
    {
        centre = shape;
        // Metafiles may be enlarged, and the fill of a spline may leave but a rim of its line.
        const bool hasFractions = IsOnPixels() || recorded.isUsed || shape.kind == SHAPE_BSPLINE;
        int32_t units = 1;
        if (usesFineLines && !fineLine.empty()) {
            centre.points.assign(fineLine.begin(), fineLine.end());
            units = kFineUnits;
        } else if (hasFractions && !IsStraight(shape)) {
            units = Enlarge(centre);
        }
        // Flat ones have become curves.
        const bool isArc = centre.kind == SHAPE_ARC && !centre.closed && !centre.pie;
        const bool hasOutline = IsStraight(shape) ? ShapeFlatten(centre) : ShapeToBezier(centre);
        if (!hasOutline || centre.points.empty()) return true;
        if (centre.pie && units > 1) PlaceTip(centre, units);
        if (isArc) BendArc(centre);
        isAroundFill = recorded.isAlone && shape.closed && !isDashed;
        if (isAroundFill) DrawAroundFill(shape);
        if (shape.closed) GeoCloseOutline(centre.points);
        const auto place = [units](POINT end) {
            return RoundPoint({double(end.x) / units, double(end.y) / units});
        };
        ends = {place(centre.points.front()), place(centre.points.back())};
        const bool isCurved = !IsStraight(shape) && centre.points.size() > 1;
        const bool isStroked = Stroke(centre.points, shape.closed, isCurved, units);
        DrawShortDashes();
        if (!(context.outputFlags & OUTPUT_ON)) context.AddMeasured(GetBounds());
        return isStroked;
    }

private:
    // Through the same points as the edge of the fill, so that no ground shows between them.
    void DrawAroundFill(SHAPEREC shape)
    {
        ShapeFlatten(shape, true);
        GeoCloseOutline(shape.points);
        DrawWithPen(shape.points, false);
    }

    bool EmitPolygon(std::span<const POINT> outline) override
    {
        const bool isDrawn = recorded.isAlone || context.DrawPolyline(outline, true);
        return isDrawn && context.ContinueDrawing();
    }

    // Pens have round ends, which reach over flat ones. Shown small, they are hairlines and have no
    // such ends: a short dash would begin and end in one pixel, and not show.
    void FollowCentre(std::span<const DPOINT> line, uint8_t startCap, uint8_t endCap) override
    {
        if (!recorded.isUsed || isAroundFill) return;
        line = CutOverlap(line);
        const double reach = recorded.width / 2.0;
        const double startInset = startCap == CAP_FLAT ? reach : 0;
        const double endInset = endCap == CAP_FLAT ? reach : 0;
        std::vector<POINT> points = PullBackEnds(line, startInset, endInset);
        const POINT start = points.front(), end = points.back();
        // Widths are even, and the next dash begins two of them behind the end. Where that is too
        // close, some dashes have to vanish, or else they would look like a whole line.
        constexpr double kClosest = 1.5; // pixels of a screen
        const double pixel = GetPixelSize(*context.GetDevice());
        const double length = std::hypot(double(end.x) - start.x, double(end.y) - start.y);
        const double step = length + 2 * (double(recorded.width) + recorded.width % 2);
        const bool mayVanish = isDashed && step < kClosest * pixel;
        DrawWithPen(points, line.size() == 1 && !mayVanish);
        DrawToEnd(start, RoundPoint(line.front()));
        DrawToEnd(end, RoundPoint(line.back()));
        if (recorded.isAlone && isDashed && line.size() > 1 && length < pixel && !mayVanish) {
            const double beyond = std::min(reach, (pixel - length) / 2);
            shortDashes.push_back(PullBackEnds(line, startInset - beyond, endInset - beyond));
        }
    }

    // All at once, for a metafile also holds each change of the pen.
    void DrawShortDashes()
    {
        const ValueGuard hairline(recorded.line.recordedWidth, 0);
        for (std::vector<POINT>& dash : shortDashes)
            DrawWithPen(dash, false);
        shortDashes.clear();
    }

    // Shown small, lines that meet would come apart where their pens stand back from a flat end: a
    // hairline leads on to it. Dashes keep their gaps. At the right and the bottom the last pixel
    // is left out, as in figures.
    void DrawToEnd(POINT from, POINT end)
    {
        const bool isLineEnd = end == ends[0] || end == ends[1];
        if (from == end || !isLineEnd || !recorded.isPlain) return;
        const ValueGuard hairline(recorded.line.recordedWidth, 0);
        std::vector<POINT> points{from, end};
        DrawWithPen(points, end.x < from.x || end.y < from.y);
    }

    // Pens round corners off, which shows where these are sharper than about a right angle.
    void FollowTip(DPOINT corner, DPOINT before, DPOINT tip, DPOINT after) override
    {
        constexpr double kSharp = 1.5;                      // times as far as the edges
        const double edge = std::hypot(before.x, before.y); // a whole number, unlike half the pen
        if (!recorded.isAlone || std::hypot(tip.x, tip.y) < kSharp * edge) return;
        const auto place = [corner, scale = recorded.width / (2 * edge)](DPOINT offset) {
            return RoundPoint({corner.x + offset.x * scale, corner.y + offset.y * scale});
        };
        const StyleGuard<CLineStyle> withoutPen(context.line, GreNoLine);
        context.DrawPolyline(std::array{place({}), place(before), place(tip), place(after)}, true);
    }

    // A dot reaches to the next pixel both ways, so that not all dots of an upright line vanish
    // together, and by way of the corner, so that it doesn't slant.
    void DrawWithPen(std::vector<POINT>& points, bool closed)
    {
        const POINT at = points[0];
        if (std::ranges::all_of(points, [at](POINT point) { return point == at; })) {
            const POINT next{GeoSaturate(int64_t{at.x} + 1), GeoSaturate(int64_t{at.y} + 1)};
            points = {at, {next.x, at.y}, next};
        }
        const StyleGuard<CLineStyle> withPen(context.line, &recorded.line);
        context.DrawPolyline(points, closed);
    }

    CRenderContext& context;
    RECORDEDPEN recorded;
    const bool isDashed;
    const bool usesFineLines; // for bounds too, or the tips of dashed lines would reach out of them
    bool isAroundFill = false;
    SHAPEREC centre;           // the line of one shape after the other
    std::array<POINT, 2> ends; // of that line
    std::vector<std::vector<POINT>> shortDashes;
};

struct PENFORM {
    SIZE size;
    ANGLE10 angle;
};

// The view makes another ellipse of the pen. Its axes lie between the images of the old ones, each
// next to its own.
PENFORM MapPen(const PENFORM& pen, const LINEARMATRIX& view)
{
    const double turn = GeoAngleToRadians(pen.angle), c = std::cos(turn), s = std::sin(turn);
    const double width = pen.size.cx, height = pen.size.cy;
    std::array<DPOINT, 2> images{{{width * c, -width * s}, {height * s, height * c}}};
    XformTransformDVectors(view, images);
    const auto& [u, v] = images;
    const double slant = u.x * v.x + u.y * v.y;
    const double excess = u.x * u.x + u.y * u.y - v.x * v.x - v.y * v.y;
    const double between = slant == 0 ? 0 : std::atan(2 * slant / excess) / 2;
    const double near = std::cos(between), far = std::sin(between);
    const DPOINT across{u.x * near + v.x * far, u.y * near + v.y * far};
    const DPOINT down{v.x * near - u.x * far, v.y * near - u.y * far};
    return {{GeoRound(std::hypot(across.x, across.y)), GeoRound(std::hypot(down.x, down.y))},
            ANGLE10(GeoRound(std::atan2(-across.y, across.x) * 1800 / M_PI))};
}

} // namespace

CStrokedLine::CStrokedLine(const CStrokedLine& other)
    : CLineStyle(other), fill(other.fill ? other.fill->Clone() : nullptr), penSize(other.penSize),
      penAngle(other.penAngle), dashPattern(other.dashPattern), options(other.options)
{
}

std::unique_ptr<CLineStyle> CStrokedLine::Clone() const
{
    return std::make_unique<CStrokedLine>(*this);
}

// A line without a fill equals none, not even itself.
bool CStrokedLine::IsEqual(const CLineStyle& other) const
{
    if (!CLineStyle::IsEqual(other)) return false;
    const auto& line = static_cast<const CStrokedLine&>(other);
    return penSize.cx == line.penSize.cx && penSize.cy == line.penSize.cy &&
           penAngle == line.penAngle && dashPattern == line.dashPattern &&
           options == line.options && fill && fill->IsEqual(line.fill ? *line.fill : *GreBlackFill);
}

// The shapes, and the pen's size, are in device pixels.
bool CStrokedLine::StrokeShapes(CRenderContext& context, const SHAPELIST& shapes,
                                const FINELINES& fineLines)
{
    COutlinePainter painter(context, *this, shapes);
    const StyleGuard lineGuard(context.line, GreNoLine);
    const StyleGuard lineEndGuard(context.lineEnd, GreNoLineEnd);
    const StyleGuard effectGuard(context.effect, GreNoEffect);
    CFillStyle* const paint = fill ? fill.get() : GreBlackWindingFill;
    const StyleGuard fillGuard(context.fill, paint);
    const ValueGuard ruleGuard(paint->rule, uint32_t(FILLRULE_WINDING));
    const ValueGuard flagGuard(context.outputFlags, context.outputFlags | OUTPUT_DEVICE_SPACE);

    for (size_t i = 0; i < shapes.shapes.size(); ++i) {
        const std::span fineLine = i < fineLines.size() ? fineLines[i] : std::span<const POINT>();
        if (!painter.StrokeShape(shapes.shapes[i], fineLine)) return false;
    }
    return true;
}

// More than five times the pen, which can grow by half on the way to whole pixels.
int32_t CStrokedLine::GetTipReach() const
{
    constexpr int64_t kLongest = 9;
    const int32_t pen = std::max({penSize.cx, penSize.cy, 0});
    return GetJoin() == JOIN_MITER ? GeoSaturate(kLongest * pen) : 0;
}

const COLORVALUE& CStrokedLine::GetColor1() const
{
    return fill ? fill->GetColor1() : GreBlack;
}

const COLORVALUE& CStrokedLine::GetColor2() const
{
    return fill ? fill->GetColor2() : GreBlack;
}

bool CStrokedLine::SetColor1(const COLORVALUE& value)
{
    if (!fill) fill = GreBlackFill->Clone();
    return fill->SetColor1(value);
}

bool CStrokedLine::SetColor2(const COLORVALUE& value)
{
    if (!fill) fill = GreBlackFill->Clone();
    return fill->SetColor2(value);
}

// ---- stored forms: a tiled fill can't be stored within a line ----

bool CStrokedLine::HasStoredFill() const
{
    return fill && fill->kind != FILL_TILED;
}

uint32_t CStrokedLine::GetChunkSize() const
{
    constexpr uint32_t kOwnSize = 17; // with the kind
    return kOwnSize + (HasStoredFill() ? fill->GetChunkSize() : 0);
}

bool CStrokedLine::ReadChunk(CChunkStream& stream)
{
    uint16_t hasNoFill;
    return stream.ReadValue(hasNoFill) && ReadChunkBody(stream, hasNoFill == 0);
}

bool CStrokedLine::ReadChunkBody(CChunkStream& stream, bool hasFill)
{
    fill.reset();
    // Nobody knows where a fill ends that no class can hold.
    if (hasFill && (!StyleReadFillChunk(stream, fill) || !fill)) return false;
    uint16_t pattern;
    if (!stream.ReadValue(penSize) || !stream.ReadValue(penAngle) || !stream.ReadValue(pattern)) {
        return false;
    }
    dashPattern = pattern;
    return stream.ReadValue(options);
}

bool CStrokedLine::WriteChunk(CChunkStream& stream) const
{
    const bool hasFill = HasStoredFill();
    return CLineStyle::WriteChunk(stream) && stream.WriteValue(uint16_t(!hasFill)) &&
           (!hasFill || fill->WriteChunk(stream)) && stream.WriteValue(penSize) &&
           stream.WriteValue(penAngle) && stream.WriteValue(uint16_t(dashPattern)) &&
           stream.WriteValue(options);
}

bool CStrokedLine::ReadRecord(CDocStream& stream)
{
    uint8_t hasFill, pattern;
    if (!stream.ReadValue(options) || !stream.ReadValue(hasFill) || !stream.ReadValue(pattern) ||
        !stream.ReadValue(penAngle) || !stream.ReadValue(penSize)) {
        return false;
    }
    dashPattern = pattern;
    fill.reset();
    return !hasFill || StyleReadFillRecord(stream, fill);
}

bool CStrokedLine::WriteRecordBody(CDocStream& stream) const
{
    const bool hasFill = HasStoredFill();
    return stream.WriteValue(options) && stream.WriteValue(uint8_t(hasFill)) &&
           stream.WriteValue(DashGetStoredIndex(dashPattern)) && stream.WriteValue(penAngle) &&
           stream.WriteValue(penSize) && (!hasFill || fill->WriteRecord(stream));
}

std::unique_ptr<CLineStyle> CStrokedLine::FitToDevice(const COORDMAP& map,
                                                      const COutputDevice* metafile) const
{
    PENFORM pen = MapPen({penSize, penAngle},
                         ScalesWithObject() ? map.GetModelToDevice() : map.GetPageToDevice());
    const int32_t width = std::max(pen.size.cx, pen.size.cy);
    const bool hasDashes = !DashGetWideRuns(dashPattern).empty();
    const bool growsWithItsDashes = metafile && width > 0 && hasDashes;
    const bool isImage = fill && fill->kind == FILL_TILED; // has no colour of its own
    if (width < 2 && !growsWithItsDashes && !isImage) {
        if (fill && fill->IsNone()) return GreNoLine->Clone();
        auto hairline =
            std::make_unique<CSolidLine>(dashPattern, fill ? fill->GetColor1() : GreBlack);
        if (metafile) hairline->recordedWidth = width;
        return hairline;
    }
    if (penSize.cy != 0) pen.size.cy = std::max(pen.size.cy, 1); // without a height it is round
    constexpr double kLeastWide = 1.5; // pixels: thinner lines are hairlines on screens, and on top
    const bool isOnTop =
        LiesUnderFill() && metafile && width < kLeastWide * GetPixelSize(*metafile);
    if (pen.size.cx == penSize.cx && pen.size.cy == penSize.cy && pen.angle == penAngle && !isOnTop)
        return nullptr;
    auto fitted = std::make_unique<CStrokedLine>(*this);
    fitted->penSize = pen.size;
    fitted->penAngle = pen.angle;
    if (isOnTop) fitted->options &= uint8_t(~kLiesUnderFill);
    return fitted;
}
