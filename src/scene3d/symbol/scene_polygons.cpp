/*
 * Makes one path symbol from the outlines of a face and gives it the fill and line that its part
 * of the scene asks for. CSceneContent::ToSymbolList calls it from its drawing callback and
 * collects the results. There must be at least one outline.
 */
#include "scene3d/symbol/scene_polygons.h"

#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "model/paths/compound_shape.h"
#include "model/paths/poly_curve_shape.h"
#include "model/symbols/shape_symbol.h"
#include "scene3d/render/scene_colour.h"

CSymbolRef S3dPolygonsToSymbol(const SHAPELIST& outlines, const VEC3F& colour, S3DPART part,
                               const SCENESTYLES& styles)
{
    const auto makePath = [](const SHAPEREC& outline) {
        return MakeRef<CPolyCurveShape>(CURVE_PLAIN, outline.points, outline.closed);
    };
    CShapeRef shape;
    if (outlines.shapes.size() == 1) {
        shape = makePath(outlines.shapes[0]);
    } else {
        const auto compound = MakeRef<CCompoundShape>();
        shape = compound;
        for (const SHAPEREC& outline : outlines.shapes)
            compound->members.AddTail(new CShapeSymbol(makePath(outline).Get()));
    }
    const auto symbol = MakeRef<CShapeSymbol>(shape.Get());
    const CSolidFill solid(S3dToColorValue(colour));
    const CSolidLine hairline(0, solid.color);
    // Just an open first outline of a face that comes as S3DPART_ALL counts as a line; a closed
    // one, or another part, never gets the hairline.
    const bool isLine = !outlines.shapes[0].closed && part == S3DPART_ALL;
    symbol->SetTransform(styles.transform);
    symbol->SetFillStyle(part == S3DPART_SIDES ? GreNoFill : styles.fill ? styles.fill : &solid, 0);
    symbol->SetLineStyle(part == S3DPART_INSIDE ? GreNoLine : isLine ? &hairline : styles.line, 0);
    return symbol;
}
