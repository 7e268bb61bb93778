/*
 * Draws the bar or the dashed line that a font asks for along a stretch of letters, or collects
 * its outline. TxtDrawUnderline places an upright bar by the metrics of the font and turns it with
 * the matrix of the drawing. The result goes to AddOutline when outlines are wanted, else to
 * GreDrawTextBar or, for dashes, to the context as a polyline.
 */
#include "text/draw/underline.h"

#include "engine/render_context.h"
#include "engine/styles/solid_line.h"
#include "engine/text/text_bar.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_record.h"
#include "model/symbols/text_object.h"
#include "text/host/engine_host.h"
#include "text/host/font_metrics_cache.h"

namespace
{

constexpr int32_t kBoldWeight = 550;

void AddOutline(TEXTDRAWING& drawing, SHAPEREC shape)
{
    shape.groupStart = 1;
    ShapeToBezier(shape);
    CoordMapModelToPage(drawing.context, shape.points);
    drawing.outlines->contours.shapes.push_back(std::move(shape));
}

} // namespace

bool TxtDrawUnderline(TEXTDRAWING& drawing, const FONTREC& font, POINT pen, int32_t length,
                      bool isVertical)
{
    // The two bits become a number from 0 to 3: 0x20 gives 2. Anything but 0 takes precedence over
    // the underline flag.
    const uint32_t dashes = (font.flags & TXT_LINE_CODE) >> 4;
    if (!(font.flags & FONT_UNDERLINE) && dashes == 0) return false;
    const GRETEXTMETRIC metrics = TxtGetFontMetrics(font);
    // A font 1000 high gets a bar of 50, or of 80 from weight 550 on.
    const auto thickness = int32_t(metrics.height * (metrics.weight < kBoldWeight ? 0.05 : 0.08));
    RECT bar;
    if (isVertical) {
        bar.left = GeoSaturate(int64_t{pen.x} + metrics.ascent - int32_t(metrics.height * 0.04));
        bar.top = pen.y;
        bar.right = GeoSaturate(int64_t{bar.left} + thickness);
        bar.bottom = GeoSaturate(int64_t{pen.y} + length);
    } else {
        bar.left = pen.x;
        // From the baseline up to the top of the cell, then down 92% of its height: with height
        // 1000 and ascent 800 the bar starts 120 below the baseline.
        bar.top = GeoSaturate(int64_t{pen.y} - metrics.ascent + int32_t(metrics.height * 0.92));
        bar.right = GeoSaturate(int64_t{pen.x} + length);
        bar.bottom = GeoSaturate(int64_t{bar.top} + thickness);
    }
    TEXTCELL cell = GreGetTextCell(bar, drawing.turn);
    if (isVertical) std::swap(cell[1], cell[3]); // the first side runs along the letters
    const auto ends = std::span(cell).first(2);
    if (drawing.outlines) {
        AddOutline(drawing, dashes == 0 ? GreGetCellFigure(cell)
                                        : ShapeInitPoints(SHAPE_POLYLINE, ends, false));
    } else if (dashes == 0) {
        GreDrawTextBar(drawing.context, cell, drawing.parts);
    } else if (drawing.parts & TEXT_LETTERS) {
        CSolidLine thin(dashes);
        const StyleGuard<CLineStyle> line(drawing.context.line, &thin);
        drawing.context.DrawPolyline(ends, false);
    }
    return true;
}
