/*
 * Splits a text into its lines and works out the corners of cells that turn with it.
 * CTextLineWalk::Next sets the line, and moves the pen and the advances past the one before only
 * when another is asked for. Cells turn either about their own corner or, with the whole text,
 * about a common centre.
 */
#include "engine/text/text_lines.h"

#include "engine/render_context.h"
#include "engine/text/text_measure.h"
#include "engine/text/text_output.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"

#include <numeric>

LINEARMATRIX GreGetTextTurn(uint16_t escapement)
{
    LINEARMATRIX turn;
    // Full turns are taken off first: 4500 becomes 900, a quarter turn. Without an escapement the
    // matrix stays as constructed.
    if (escapement) XformLinearRotate(turn, GeoAngleToRadians(ANGLE10(escapement % 3600)));
    return turn;
}

int32_t GreSumAdvances(std::span<const int32_t> advances)
{
    return GeoSaturate(std::accumulate(advances.begin(), advances.end(), int64_t(0)));
}

TEXTCELL GreGetTextCell(POINT corner, SIZE size, const LINEARMATRIX& turn)
{
    std::array<POINT, 2> sides{{{size.cx, 0}, {0, size.cy}}};
    // The sides are turned and then added to the corner, so opposite sides stay exactly equal
    // after rounding.
    XformTransformVectors(turn, sides);
    const POINT end = GeoPointSum(corner, sides[0]);
    return {corner, end, GeoPointSum(end, sides[1]), GeoPointSum(corner, sides[1])};
}

AFFINEMATRIX GreGetTextTurn(uint16_t escapement, POINT centre)
{
    AFFINEMATRIX turn;
    if (escapement) {
        XformRotateAbout(turn, GeoToDouble(centre), GeoAngleToRadians(ANGLE10(escapement % 3600)));
    }
    return turn;
}

TEXTCELL GreGetTextCell(const RECT& part, const AFFINEMATRIX& turn)
{
    TEXTCELL cell{{{part.left, part.top},
                   {part.right, part.top},
                   {part.right, part.bottom},
                   {part.left, part.bottom}}};
    XformTransformPoints(turn, cell);
    return cell;
}

CTextLineWalk::CTextLineWalk(CRenderContext& context, POINT position, std::span<const char> text,
                             const int32_t* advances)
    : pen(position), advances(advances), context(context), rest(text),
      doubleByte(TxtIsDbcsCharset(context.requestedFont.charSet))
{
}

bool CTextLineWalk::Next()
{
    while (!rest.empty()) {
        // Nothing has been read before the first line, so the pen stays. Empty lines move it too,
        // as the loop comes by here again.
        if (next > 0) MoveDown();
        size_t length;
        GreNextTextLine(rest, doubleByte, length, next);
        line = rest.first(length);
        rest = rest.subspan(next);
        if (length > 0) return true;
    }
    return false;
}

void CTextLineWalk::MoveDown()
{
    if (lineHeight < 0) {
        GRETEXTMETRIC metrics;
        GreGetTextMetrics(context, metrics, false);
        lineHeight = int64_t(metrics.height) + metrics.externalLeading;
    }
    pen.y = GeoSaturate(pen.y + lineHeight);
    // There is an advance for each byte, line ends included: after "abc" with CR LF it moves by 5.
    if (advances) advances += next;
}
