// Where arrowheads stand and how large they are, and how far their line draws back for them.
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/stroked_line.h"
#include "engine/value_guard.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/line_ends.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/arrowheads/arrowhead_drawing.h"
#include "model/arrowheads/custom_arrowheads.h"
#include "model/symbols/silent_drawing.h"
#include "styles/arrowheads/arrowhead_places.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

// Sizes, places and draws the two heads of a line, and works out how far the line stops short of
// them. GetShortening and Draw both measure with HeadLine's copy of the line, whose pen is in page
// units, and both do nothing without directions or with a size factor of 0. For a shortened line
// Draw repeats that reckoning, so that the gap it fills fits the line. CHeadPainter then builds
// one matrix per head and draws with it.
bool HasDirections(const LINEENDS& ends)
{
    return ends.startDirection != LINEENDS::kNone && ends.endDirection != -1;
}

const CStrokedLine* AsStroked(const CLineStyle& line)
{
    return line.kind == LINE_STROKED ? static_cast<const CStrokedLine*>(&line) : nullptr;
}

// The line as heads are drawn with it: without dashes, and with a pen that is measured on the page.
std::unique_ptr<CLineStyle> HeadLine(const CLineStyle& line, const CRenderContext& context)
{
    std::unique_ptr<CLineStyle> copy = line.Clone();
    copy->RemoveDashes();
    if (line.kind != LINE_STROKED) return copy;
    auto& stroked = static_cast<CStrokedLine&>(*copy);
    if (!stroked.ScalesWithObject()) return copy;

    // The page's turn is taken out before the pen is mapped, so that width and height keep their
    // axes: under a quarter turn a pen of 10 by 40 would otherwise come out as 40 by 10.
    LINEARMATRIX toPage = context.GetStackComposite();
    ANGLE10 turn = 0;
    XformIsOrthogonal(toPage, turn);
    XformLinearRotate(toPage, -GeoAngleToRadians(turn));
    POINT pen{stroked.penSize.cx, stroked.penSize.cy};
    XformTransformVectors(toPage, std::span(&pen, 1));
    const auto size = [](int32_t side) { return GeoSaturate(std::abs(int64_t{side})); };
    stroked.penSize = {size(pen.x), size(pen.y)}; // a mirrored page turns them round
    // The size is the page's now; with the flag left on, GetLineWidth would map it a second time.
    stroked.options &= uint8_t(~CStrokedLine::kScalesWithObject);
    return copy;
}

// How far an arrow's outline reaches over its tip.
double GetExtension(uint32_t type, double width, const CLineStyle& line)
{
    const CStrokedLine* const stroked = AsStroked(line);
    if (!stroked || !ArrowheadIsArrow(type)) return 0;
    return width + (stroked->GetCap() != CAP_FLAT ? width / 2 : 0);
}

// A symbol in the line's colours, as a copy that shares what the symbol holds.
OwnedGroup Dress(const OwnedGroup& symbol, const CLineStyle& line)
{
    OwnedGroup dressed = symbol;
    const CStrokedLine* const stroked = AsStroked(line);
    std::unique_ptr<CFillStyle> fill;
    if (line.kind == LINE_SOLID) {
        fill = std::make_unique<CSolidFill>(line.GetColor1());
    } else if (line.kind == LINE_NONE) {
        fill = GreNoFill->Clone();
    } else {
        fill = (stroked && stroked->fill ? *stroked->fill : *GreBlackFill).Clone();
    }
    dressed->SetLineStyle(&line, STYLEMASK_LINE & STYLEMASK_PASSED_ON);
    dressed->SetFillStyle(fill.get(), STYLEMASK_FILL & STYLEMASK_PASSED_ON);
    return dressed;
}

// Pens don't shrink and grow with the symbol: it is measured where it stands.
void DrawSymbol(CRenderContext& context, const OwnedGroup& symbol)
{
    if (context.outputFlags & OUTPUT_BOUNDS) {
        // The bounds gathered so far are set aside while the symbol is measured with the same
        // context, and joined with its box afterwards.
        const RECT others = std::exchange(context.bounds, kEmptyRect);
        RECT box = kEmptyRect;
        symbol->ComputeBounds(context, box, DRAW_NO_LINE_END);
        GeoUnionRect(others, box, context.bounds);
    }
    if (context.outputFlags & OUTPUT_ON) symbol->Draw(context, DRAW_NO_LINE_END);
}

struct PLACE : ARROWPLACE {
    bool isStart;
    int32_t pulledBack; // the line, for this head
};

// Holds what both heads of a line have in common. Context and line are references and have to
// outlive it. Draw divides by the head's length and width percentages, so it needs heads for which
// IsThere is true.
class CHeadPainter
{
public:
    CHeadPainter(CRenderContext& context, const CLineStyle& line, double width,
                 const ARROWSIZING& sizing, bool isShortened)
        : context(context), line(line), stroked(AsStroked(line)), width(width),
          isFixed(sizing.sizeFactor == ARROWSIZING::kFixedSizing),
          baseSize(sizing.GetHeadSize(width)), isShortened(isShortened)
    {
    }

    void Draw(const ARROWHEADEND& head, const PLACE& place)
    {
        RECT box = kArrowheadBox;
        if (head.symbol) {
            head.symbol->InvalidateBounds();
            box = head.symbol->GetBounds();
        }
        // A symbol without extent in one direction counts as 1 there, which keeps the divisions
        // below from zero.
        const double boxWidth = std::max(double(box.right) - box.left, 1.0);
        const double boxHeight = std::max(double(box.bottom) - box.top, 1.0);
        // The smaller ratio fits the whole box into the head's size: a box of 200 by 100 and a
        // size of 400 give min(2, 4) = 2.
        const double scale = std::min(baseSize / boxWidth, baseSize / boxHeight);
        // Unmirrored, the start's head is flipped across the line and the end's is not; the value
        // 1 in `mirror` swaps that, and 2 turns the head back to front.
        const double across = place.isStart == bool(head.mirror & 1) ? 1 : -1;
        const double along = head.mirror & 2 ? -1 : 1;

        AFFINEMATRIX sized(along, 0, 0, across, 0, 0);
        XformScaleAbout(sized, {0, 0}, head.lengthPercent * scale * 0.01,
                        head.widthPercent * scale * 0.01);
        std::array corners{POINT{box.left, box.top}, POINT{box.right, box.bottom}};
        XformTransformPoints(sized, corners);
        const double headWidth = double(corners[1].x) - corners[0].x;
        const double headHeight = double(corners[1].y) - corners[0].y;

        const bool isArrow = !head.symbol && ArrowheadIsArrow(head.type);
        const int64_t pen =
            stroked && head.usesLineStyle && isArrow && isShortened ? stroked->penSize.cx : 0;
        // About how far a pointed tip reaches beyond its outline. An arrow is 200 long and 100 to
        // each side, so half a pen grows to length * pen / width: 100 percent long, 50 wide and a
        // pen of 30 give 60.
        const auto back = double(head.lengthPercent * pen / head.widthPercent);
        const double over = isFixed && !head.symbol ? GetExtension(head.type, width, line) : 0;

        // The gap is filled first, so that the head lies over it. FillGap divides by the scale,
        // which therefore has to be above 0.
        if (isArrow && isShortened && stroked && scale > 0) {
            FillGap(head, place, sized, scale, std::trunc(place.point.x - back + over));
        }
        AFFINEMATRIX placed = sized;
        // A mirrored box has negative extents, which `along` and `across` cancel, so an offset
        // moves the head the same way with or without mirroring. A head 200 long with an offset of
        // 10 moves by 20.
        placed.tx += headWidth * head.offsetX * along * 0.01 - back + place.point.x + over;
        placed.ty +=
            headHeight * head.offsetY * across * (place.isStart ? 0.01 : -0.01) + place.point.y;
        const bool keepsDirection =
            head.symbol && head.symbol->GetContentFlags() & CONTENTFLAG_KEEPS_DIRECTION;
        if (!keepsDirection) Turn(placed, place, head.angle);

        const TransformLevel level(context, placed);
        const ValueGuard input(context.outputFlags, context.outputFlags & ~OUTPUT_DEVICE_SPACE);
        if (head.symbol) {
            DrawSymbol(context, head.usesLineStyle ? Dress(head.symbol, line) : head.symbol);
        } else {
            ArrowheadDraw(context, head.type, line, head.usesLineStyle);
        }
    }

private:
    static void Turn(AFFINEMATRIX& matrix, const PLACE& place, uint16_t angle)
    {
        // The order counts: the first turn carries tx and ty round the line's end, and the second
        // turns about where they have arrived, so the head's own angle leaves its origin in place.
        XformRotateAbout(matrix, {double(place.point.x), double(place.point.y)},
                         GeoAngleToRadians(place.direction));
        XformRotateAbout(matrix, {matrix.tx, matrix.ty}, GeoAngleToRadians(ANGLE10(angle)));
    }

    // Between the end of a wide line, which was pulled back, and the back of its arrow.
    void FillGap(const ARROWHEADEND& head, const PLACE& place, AFFINEMATRIX matrix, double scale,
                 double x)
    {
        const bool isNotched = head.type == 1 || head.type == 4;
        if (!isNotched && head.type != 3 && head.type != 6) return;
        // Where the line stops, in the figure's units: 300 at a scale of 2 and a length of 100
        // percent give -150. A notched arrow's back edge is 50 from the axis there (-150 + 100),
        // an open arrow's side 75 (-151 / 2). The sign of `half` doesn't matter, as the outline
        // uses both.
        const int64_t way =
            int64_t{GeoTruncate(-(place.pulledBack / scale))} * 100 / head.lengthPercent;
        const int32_t from = GeoSaturate(way - 1);
        const int32_t half = isNotched ? GeoSaturate(way + 100) : from / 2;
        const int32_t inner = GeoSaturate(way + 1);
        // Overlaps the line by one unit and runs on to the notch at -100, or to the tip of an open
        // arrow. Draw has set an empty line style, so the patch is fill alone.
        const POINT outline[] = {
            {from, half}, {from, -half}, {inner, -half}, {isNotched ? -100 : 0, 0}, {inner, half}};
        matrix.tx += x;
        matrix.ty += place.point.y;
        Turn(matrix, place, head.angle);
        const std::unique_ptr<CFillStyle> fill =
            (stroked->fill ? *stroked->fill : *GreBlackFill).Clone();
        const StyleGuard filled(context.fill, fill.get());
        const TransformLevel level(context, matrix);
        ArrowheadDrawOutline(context, outline, true);
    }

    CRenderContext& context;
    const CLineStyle& line;
    const CStrokedLine* const stroked; // null: a thin line
    const double width;
    const bool isFixed;
    const double baseSize;
    const bool isShortened;
};

} // namespace

double CCustomArrowheads::GetLineWidth(const CLineStyle& line, const CRenderContext& context) const
{
    // The width at which the factor just reaches the smallest head: a minimum of 600 and a factor
    // of 3 give 200, and a pen of 50 then counts as 200. Callers return earlier when the factor is
    // 0.
    const double least = sizeFactor == kFixedSizing ? 0 : double(minSize) / sizeFactor;
    if (line.kind == LINE_SOLID) return least;
    const CStrokedLine* const stroked = AsStroked(line);
    if (!stroked) return 0;
    RECT pen{0, 0, stroked->penSize.cx, stroked->penSize.cy};
    if (stroked->ScalesWithObject()) CoordMapModelToPageVectorRect(context, pen);
    const double width = std::abs(double(pen.bottom) - pen.top);
    return minSize == kWithoutMinimum ? width : std::max(width, least);
}

int32_t CCustomArrowheads::GetPullBack(const ARROWHEADEND& head, const CLineStyle& line,
                                       double width) const
{
    constexpr uint32_t kLeastPercent = 25;
    const CStrokedLine* const stroked = AsStroked(line);
    if (!stroked || head.symbol || !head.IsThere() || !ArrowheadIsArrow(head.type)) return 0;
    // One of the figure's 200 units, for a head of 2 * width + kFixedSize. With a unit of 2, a pen
    // of 20 units and 100 percent both ways, a notched arrow gives 100 * 20 / 200 + 100 = 110
    // units, or 220, as its line stops behind the notch; the others give 20 units, or 40.
    const double unit = (2 * width + kFixedSize) * 0.005;
    const int64_t pen = GeoTruncate(std::abs(double(stroked->penSize.cy)) / unit);
    const int64_t length = head.lengthPercent;
    const int64_t twice = 2 * int64_t{std::max(head.widthPercent, kLeastPercent)};
    const bool isNotched = head.type == 1 || head.type == 4;
    return GeoTruncate(
        unit * double(isNotched ? length * pen / twice + length : 2 * length * pen / twice));
}

bool CCustomArrowheads::GetShortening(CRenderContext& context, const LINEENDS& ends,
                                      const CLineStyle& line, int32_t& atStart, int32_t& atEnd)
{
    atStart = atEnd = 0;
    if (!HasDirections(ends) || line.kind != LINE_STROKED || sizeFactor == 0) return true;
    const std::unique_ptr<CLineStyle> headLine = HeadLine(line, context);
    const double width = GetLineWidth(*headLine, context);
    atStart = GetPullBack(start, *headLine, width);
    atEnd = GetPullBack(end, *headLine, width);
    return true;
}

bool CCustomArrowheads::Draw(CRenderContext& context, const LINEENDS& ends, const CLineStyle& line,
                             bool shortened)
{
    if (!HasDirections(ends) || sizeFactor == 0) return true;
    int32_t atStart = 0, atEnd = 0;
    if (shortened) GetShortening(context, ends, line, atStart, atEnd);

    const SilentDrawing silent;
    const std::unique_ptr<CLineStyle> headLine = HeadLine(line, context);
    const double width = GetLineWidth(*headLine, context);
    // Places are found with the stack as the caller left it, so this has to come before the
    // exchange below.
    const auto place = [&](const ARROWHEADEND& head, POINT point, uint16_t direction) {
        return ArrowheadFindPlace(context, point, ANGLE10(direction),
                                  GetHeadSize(width) * head.lengthPercent * 0.01);
    };
    const ARROWPLACE first = place(start, ends.first, ends.startDirection);
    const ARROWPLACE last = place(end, ends.last, uint16_t(ends.endDirection));
    const StyleGuard noLine(context.line, GreNoLine);
    const StyleGuard noLineEnd(context.lineEnd, GreNoLineEnd);
    const StyleGuard noFill(context.fill, GreNoFill);
    const StyleGuard noEffect(context.effect, GreNoEffect);
    const ExchangedStack page(context);
    CHeadPainter painter(context, *headLine, width, *this, shortened);
    if (start.IsThere()) {
        painter.Draw(start, {first, true, atStart});
    }
    if (end.IsThere()) painter.Draw(end, {last, false, atEnd});
    return true;
}

// ---- lines that end at a tip ----

bool CCustomArrowheads::GetJoinAdjust(const CLineStyle& line, const CRenderContext& context,
                                      int32_t& atStart, int32_t& atEnd) const
{
    atStart = atEnd = 0;
    const CStrokedLine* const stroked = AsStroked(line);
    if (!stroked || sizeFactor == 0) return false;
    const double width = GetLineWidth(line, context);
    const auto adjust = [&](const ARROWHEADEND& head) {
        if (head.symbol || !head.IsThere() || !ArrowheadIsArrow(head.type) || !head.usesLineStyle) {
            return 0;
        }
        switch (stroked->GetJoin()) {
        // Half the width over the sine of half the tip's angle. At 100 percent both ways that
        // angle comes from (200, 100), its sine is about 0.447, and a width of 40 gives 44; a
        // round join gives 20 and a bevelled one 10.
        case JOIN_MITER: {
            const ANGLE10 half = GeoVectorAngle(GeoSaturate(2 * int64_t{head.lengthPercent}),
                                                GeoSaturate(head.widthPercent));
            const int32_t sine = GeoSin(half);
            return sine == 0 ? 0 : GeoTruncate(width * (kFixedOne / 2) / sine);
        }
        case JOIN_ROUND:
            return GeoTruncate(width * 0.5);
        case JOIN_BEVEL:
            return GeoTruncate(width * 0.25);
        default:
            return 0;
        }
    };
    atStart = adjust(start);
    atEnd = adjust(end);
    return atStart != 0 || atEnd != 0;
}

void SymShortenSegment(POINT& a, int32_t fromA, POINT& b, int32_t fromB)
{
    const auto pullBack = [](POINT& end, POINT other, int32_t way) {
        const ANGLE10 outward = GeoDirection(other, end);
        end.x = GeoSaturate(end.x - int64_t{GeoCos(outward)} * way / kFixedOne);
        end.y = GeoSaturate(end.y - int64_t{GeoSin(outward)} * way / kFixedOne);
    };
    // `a` moves first, so the direction for `b` is taken from where `a` was. (0, 0) and (100, 0)
    // with 10 and 20 become (10, 0) and (80, 0); a negative way lengthens the segment.
    const POINT earlier = a;
    pullBack(a, b, fromA);
    pullBack(b, earlier, fromB);
}
