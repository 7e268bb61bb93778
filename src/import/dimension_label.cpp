/*
 * Makes the text of a line's measured length and a box with the same bounds, and puts both in one
 * group at the line's middle, turned along it. ImpMakeDimensionLabel works in the coordinates of
 * the line's shape and applies the line's transform last, so the line needs its transform before
 * the call. ImpAttachLabel then ties group and line together and relies on the order of the
 * group's children.
 */
#include "import/dimension_label.h"

#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/annotations/measurement_text.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/shape_symbol.h"
#include "model/symbols/text_symbol.h"

namespace
{

constexpr uint16_t kLabelText = 201; // the property that has the length as text

std::string FormatLength(int32_t length, const IMPNODE& node, const OLDERTABLES& tables)
{
    std::string text;
    DimLoadFormat(text, length, node.dimensionFactor, int8_t(node.dimensionFormat), tables.scale,
                  tables.isMetric);
    return text;
}

// Neither part takes a line, a line end or an effect from what it lies in.
constexpr uint32_t kOwnAllButFill =
    (STYLEMASK_LINE | STYLEMASK_LINE_END | STYLEMASK_EFFECT) & STYLEMASK_OVERRIDES;
constexpr uint32_t kOwnAll = kOwnAllButFill | (STYLEMASK_FILL & STYLEMASK_OVERRIDES);

void SetStyles(CSymbol& symbol, COLORREF color, uint32_t mask)
{
    const CSolidFill fill(ImpToColor(color));
    symbol.SetFillStyle(&fill, mask);
    symbol.SetLineStyle(GreNoLine, mask);
    symbol.SetLineEndStyle(nullptr, mask);
    symbol.SetEffectStyle(nullptr, mask);
    symbol.ChangeProperties().SetNumber(PROPID_FLAG1, 1);
}

CSymbolRef MakeText(const std::string& characters, COLORREF color)
{
    FONTREC font;
    font.height = 4000;
    std::strcpy(font.face, "Arial");
    const CTextObjectRef text = SymNewText();
    if (!text) return {};
    text->SetText(characters);
    text->SetFontRecord(&font);
    text->SetFitMode(TEXTFIT_MIDDLE);
    text->SetAlignment(TEXTALIGN_CENTRE);
    CSymbolRef symbol = MakeRef<CTextSymbol>(text.Get());
    SetStyles(*symbol, color, kOwnAll);
    return symbol;
}

// Along the line, but never upside down once it is turned with that.
double GetAngle(POINT from, POINT to, uint16_t rotation)
{
    // In tenths of a degree. An angle of 1700 without rotation lies between the quarters and
    // becomes 3500; with a rotation of 1800 it is tested as 3500 and stays 1700. The rotation only
    // decides about the half turn and is not in the result, since the caller applies the line's
    // transform later.
    constexpr ANGLE10 kQuarter = 900, kHalf = 1800, kFull = 3600;
    ANGLE10 angle = GeoVectorAngle(from.x - to.x, from.y - to.y);
    const int turned = (angle + rotation) % kFull;
    if (turned > kQuarter && turned <= kHalf + kQuarter) angle += kHalf;
    return SymTenthsToRadians(angle);
}

} // namespace

CRefHandle<CGroupSymbol> ImpMakeDimensionLabel(const CSymbol& line, const IMPNODE& node,
                                               const OLDERTABLES& tables)
{
    if (node.type != NODE_LINE || node.dimensionFormat == 0) return {};
    const CLineShape* const shape = line.GetShape()->AsLine();
    const POINT from = shape->GetStart(), to = shape->GetEnd();
    // Both end units count: from 0 to 99 the distance is 99 and the length 100.
    const int32_t length = GeoPointDistance(from, to) + 1;
    const std::string characters = FormatLength(length, node, tables);
    if (characters.empty()) return {};
    const CSymbolRef text = MakeText(characters, node.lineColor);
    if (!text || GeoRectExtent(text->GetBounds()).cx >= length) return {};

    const CSymbolRef box = MakeRef<CShapeSymbol>(MakeRef<CRectShape>(text->GetBounds()).Get());
    SetStyles(*box, node.secondColor, kOwnAllButFill);
    auto label = MakeRef<CGroupSymbol>();
    // The text must come last: ImpAttachLabel takes the tail for it.
    label->children.AddTail(box.Get());
    label->children.AddTail(text.Get());
    label->ChangeProperties().SetText(kLabelText, characters.c_str());
    XFORMENTRY placed;
    // The turn about 0, 0 comes first, and then the shift is set: ends at 100 and 300 put the
    // group at 200.
    XformRotateAbout(placed, {0, 0}, GetAngle(from, to, node.rotation));
    placed.tx = GeoMiddle(from.x, to.x);
    placed.ty = GeoMiddle(from.y, to.y);
    label->SetTransform(placed);
    label->Transform(line.GetTransform());
    return label;
}

void ImpAttachLabel(CSymbol& line, CGroupSymbol& label)
{
    label.children.GetTail()->symbol->AddAttached(&line);
    label.AddAttached(&line);
    line.AddAttached(&label);
}
