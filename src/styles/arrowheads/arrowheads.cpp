// One matrix places each figure: mirrored, sized, moved, and turned about the line's end.
#include "styles/arrowheads/arrowheads.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/stroked_line.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "storage/stream/chunk_stream.h"
#include "styles/arrowheads/arrowhead_figures.h"
#include "styles/arrowheads/arrowhead_places.h"

#include <algorithm>
#include <array>

namespace
{

// Solid lines have no pen to measure and take the minimum as it is. Lines that are neither solid
// nor stroked are sized as for a width of 0. Only stroked lines go on to have their pen measured.
double GetHeadSize(const CLineStyle& line, const ARROWSIZING& sizing)
{
    if (line.kind == LINE_SOLID) return sizing.minSize;
    if (line.kind != LINE_STROKED) return sizing.GetHeadSize(0);
    const auto& stroked = static_cast<const CStrokedLine&>(line);
    const int64_t width = stroked.penSize.cx, height = stroked.penSize.cy;
    // A pen as wide as high counts as round, so its angle is dropped: 100 by 100 gives 100 at
    // every angle, where the sum below would give about 141 at 45 degrees.
    const ANGLE10 angle = width == height ? 0 : stroked.penAngle;
    // How far the tilted pen reaches across: 40 wide and 100 high gives 100 at angle 0 and 40
    // after a quarter turn. The 64-bit sides keep the products with the fixed-point sines from
    // overflowing.
    const int64_t size =
        std::abs(GeoCos(angle)) * height / kFixedOne + std::abs(GeoSin(angle)) * width / kFixedOne;
    const double head = sizing.GetHeadSize(double(size));
    const bool hasMinimum = sizing.minSize != ARROWSIZING::kWithoutMinimum &&
                            sizing.sizeFactor != ARROWSIZING::kFixedSizing;
    return hasMinimum ? std::max(head, double(sizing.minSize)) : head;
}

// The figure is placed, not the context: so its pen stays as wide as the line's. It is too small
// for dashes.
void DrawFigure(CRenderContext& context, const ARROWEND& end, const CLineStyle& line,
                const AFFINEMATRIX& placed)
{
    // A type beyond the table draws nothing, and Draw still reports success.
    if (end.type >= std::size(kArrowheadFigures)) return;
    const ARROWHEADFIGURE& figure = kArrowheadFigures[end.type];
    // A clone, because RemoveDashes would otherwise change the line that is being drawn, or the
    // hairline that others share.
    const std::unique_ptr<CLineStyle> pen = (end.usesLineStyle ? line : *GreBlackHairline).Clone();
    pen->RemoveDashes();
    const std::unique_ptr<CFillStyle> fill =
        ArrowheadMakeFill(figure, end.usesLineStyle ? &line : nullptr);
    // The guards get bare pointers, so they have to stand after the pen and the fill: they are
    // then destroyed first, while both still exist.
    const StyleGuard stroked(context.line, pen.get());
    const StyleGuard filled(context.fill, fill.get());
    // The points come by value, so the table of figures keeps its own.
    const auto place = [&](std::vector<POINT> points) {
        XformTransformPoints(placed, points);
        return points;
    };
    // Circle, outline and bar don't exclude each other. A figure may have several, and later ones
    // are drawn over earlier ones.
    if (figure.isCircle) {
        SHAPELIST ellipse = ShapeListInitSingle(ShapeInitBox(SHAPE_ELLIPSE, kArrowheadBox));
        ShapeListTransform(ellipse, placed);
        context.DrawShapes(ellipse);
    }
    if (!figure.outline.empty()) {
        context.DrawPolyline(place({figure.outline.begin(), figure.outline.end()}),
                             figure.isClosed);
    }
    if (figure.hasBar) context.DrawPolyline(place({{0, -100}, {0, 100}}), false);
}

// From the figure to where it stands.
AFFINEMATRIX Place(const ARROWEND& head, const ARROWPLACE& place, double size, double side)
{
    // Figures are drawn at 200 units to one head size: with a size of 400 the scale is 2, and the
    // bar from -100 to 100 becomes 400 long at 100 percent.
    const double scale = size / 200;
    // Bit 2 mirrors along the line, bit 1 across it. Without bit 1 the figure's y axis is turned
    // over.
    const double along = head.mirror & 2 ? -1 : 1, across = head.mirror & 1 ? 1 : -1;
    AFFINEMATRIX placed(along, 0, 0, across, 0, 0);
    XformScaleAbout(placed, {0, 0}, head.lengthPercent * scale / 100,
                    head.widthPercent * scale / 100);
    std::array corners{POINT{kArrowheadBox.left, kArrowheadBox.top},
                       POINT{kArrowheadBox.right, kArrowheadBox.bottom}};
    // The box is measured after scaling but before any rotation, while its sides still lie along
    // the axes.
    XformTransformPoints(placed, corners);
    const double width = double(corners[1].x) - corners[0].x;
    const double height = double(corners[1].y) - corners[0].y;
    const POINT at = place.point;
    // The measured sides carry the sign of the mirroring, and the second factor takes it out
    // again. So a mirrored head is offset the same way as a plain one.
    placed.tx += at.x + width * along * head.offsetX / 100;
    // Directions point outward, so those at the two ends of a straight line are opposite. The
    // side, 1 at the start and -1 at the end, makes equal offsets go to the same side of the line.
    placed.ty += at.y + side * height * across * head.offsetY / 100;
    // The order matters: the first rotation swings the offset round with the line, the second
    // turns the figure about its own origin, which has moved by then, and leaves the offset alone.
    XformRotateAbout(placed, {double(at.x), double(at.y)}, GeoAngleToRadians(place.direction));
    XformRotateAbout(placed, {placed.tx, placed.ty}, GeoAngleToRadians(ANGLE10(head.angle)));
    return placed;
}

// A pen that grows with the line does so evenly here, as the figure.
std::unique_ptr<CLineStyle> MakePageLine(const CLineStyle& line, double scale)
{
    std::unique_ptr<CLineStyle> copy = line.Clone();
    if (line.kind != LINE_STROKED) return copy;
    auto& stroked = static_cast<CStrokedLine&>(*copy);
    if (!stroked.ScalesWithObject()) return copy;
    SIZE& pen = stroked.penSize;
    // A pen of 40 by 20 at a scale of 1.5 becomes 60 by 30. The flag then has to go, since the
    // size already contains the scale.
    pen = {GeoRound(pen.cx * scale), GeoRound(pen.cy * scale)};
    stroked.options &= uint8_t(~CStrokedLine::kScalesWithObject);
    return copy;
}

// Whether circles would become ovals on the page, and should not.
bool Distorts(const CRenderContext& context)
{
    // Meshes count before the flag, so heads in a bent shadow are placed on the page even if it is
    // slanted. Without meshes, CTransformEffect's flag lets the heads lean with their shape.
    if (context.HasMeshes()) return true;
    if (context.outputFlags & OUTPUT_SLANTED_SHADOW) return false;
    constexpr double kSlight = 1e-4;
    const LINEARMATRIX& toPage = context.GetStackComposite();
    const double area = std::abs(XformGetDeterminant(toPage));
    const double squares =
        toPage.a * toPage.a + toPage.b * toPage.b + toPage.c * toPage.c + toPage.d * toPage.d;
    // The left side is the squared difference between the largest and the smallest stretch, so
    // rotation, mirroring and even scaling give 0. Stretches of 2 and 1 give 5 - 4 = 1, far above
    // 0.0005. Measured against the squares, the limit is a difference of about 1.4 percent at any
    // size.
    return squares - 2 * area > kSlight * squares;
}

} // namespace

// The caller owns the result, a clone or a new fill, so the shared fills are never handed out. No
// line means the head doesn't follow its line's style and is filled black.
std::unique_ptr<CFillStyle> ArrowheadMakeFill(const ARROWHEADFIGURE& figure, const CLineStyle* line)
{
    if (figure.isHollow) return GreNoFill->Clone();
    if (!line) return GreBlackFill->Clone();
    if (line->kind == LINE_SOLID) return std::make_unique<CSolidFill>(line->GetColor1());
    if (line->kind != LINE_STROKED) return GreNoFill->Clone();
    const auto& fill = static_cast<const CStrokedLine*>(line)->fill;
    return (fill ? *fill : *GreBlackFill).Clone();
}

CArrowheads::CArrowheads(uint32_t startType, uint32_t endType) : CLineEndStyle(LINEEND_ARROWHEADS)
{
    start.type = startType;
    end.type = endType;
}

std::unique_ptr<CLineEndStyle> CArrowheads::Clone() const
{
    return std::make_unique<CArrowheads>(*this);
}

bool CArrowheads::IsEqual(const CLineEndStyle& other) const
{
    // The base compares the kinds, and only that makes the cast below valid.
    if (!CLineEndStyle::IsEqual(other)) return false;
    const auto& heads = static_cast<const CArrowheads&>(other);
    return start == heads.start && end == heads.end;
}

bool CArrowheads::Draw(CRenderContext& context, const LINEENDS& ends, const CLineStyle& line, bool)
{
    if (sizing.sizeFactor == 0) return true;
    // Outlines and bars are open lines themselves. With the line end still set, drawing them could
    // ask for heads again.
    const StyleGuard noLineEnd(context.lineEnd, GreNoLineEnd);
    const double size = GetHeadSize(line, sizing);
    const auto draw = [&](const ARROWEND& head, POINT at, ANGLE10 direction, double side) {
        if (!Distorts(context)) {
            DrawFigure(context, head, line, Place(head, {at, direction}, size, side));
            return;
        }
        // From here on sizes are in page units. The direction is measured over the head's real
        // length, with its percentage, so that on a bent line the head follows the piece it
        // covers.
        const double scale = ArrowheadGetScale(context, direction), shown = size * scale;
        const ARROWPLACE place =
            ArrowheadFindPlace(context, at, direction, shown * head.lengthPercent / 100);
        const std::unique_ptr<CLineStyle> pageLine = MakePageLine(line, scale);
        ARROWEND onPage = head;
        // Once the stack is exchanged, its mirroring no longer reaches the figure and has to go
        // into the head. The offset needs its own change of sign because Place takes the mirror
        // bit out of it.
        if (XformGetDeterminant(context.GetStackComposite()) < 0) {
            onPage.mirror ^= 1;
            onPage.offsetY = -head.offsetY;
            // An angle of 300 becomes 3300. The remainder comes first, so that angles above a full
            // turn don't make the difference negative: 3900 also gives 3300.
            onPage.angle = uint16_t(3600 - head.angle % 3600);
        }
        // The scale, the place, the pen and the mirroring all come from the model's stack, so they
        // must be worked out before this exchange.
        const ExchangedStack page(context);
        DrawFigure(context, onPage, *pageLine, Place(onPage, place, shown, side));
    };
    // Type 0 is an end without a head. An end without a direction is skipped too, as nothing tells
    // where its head would point.
    if (start.type != 0 && ends.startDirection != LINEENDS::kNone) {
        draw(start, ends.first, ANGLE10(ends.startDirection), 1);
    }
    if (end.type != 0 && ends.endDirection != -1) draw(end, ends.last, ends.endDirection, -1);
    return true;
}

// ---- file forms ----

bool CArrowheads::ReadChunk(CChunkStream& stream)
{
    return ArrowEndsRead(stream, start, end, sizing);
}

bool CArrowheads::WriteChunk(CChunkStream& stream) const
{
    return CLineEndStyle::WriteChunk(stream) && ArrowEndsWrite(stream, start, end, sizing);
}

bool CArrowheads::ReadRecord(CDocStream& stream)
{
    // The flags are not kept: WriteRecordBody passes 0 in their place.
    uint8_t flags = 0;
    return ArrowEndsReadRecord(stream, flags, start, end, sizing);
}

bool CArrowheads::WriteRecordBody(CDocStream& stream) const
{
    return ArrowEndsWriteRecord(stream, 0, start, end, sizing);
}
