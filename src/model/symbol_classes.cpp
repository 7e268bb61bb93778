// One line for each class of symbols, and for each class of outlines.
#include "model/symbol_classes.h"

#include "model/annotations/callout_symbol.h"
#include "model/annotations/dimension_symbol.h"
#include "model/blends/blend_symbol.h"
#include "model/extension/extension_shape.h"
#include "model/paths/compound_shape.h"
#include "model/paths/poly_curve_shape.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/point_list_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/embedded_symbol.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/opaque_symbols.h"
#include "model/symbols/picture_symbol.h"
#include "model/symbols/shape_list_symbol.h"
#include "model/symbols/shape_symbol.h"
#include "model/symbols/text_symbol.h"

#include <algorithm>

namespace
{

template <class Class> CSymbolRef Make()
{
    return MakeRef<Class>();
}

// Texts and what has one for a label.
template <class Class> CSymbolRef MakeWithText()
{
    return SymHasTexts() ? MakeRef<Class>() : nullptr;
}

template <uint32_t Kind> CSymbolRef MakeDimension()
{
    return SymHasTexts() ? MakeRef<CDimensionSymbol>(Kind) : nullptr;
}

CSymbolRef MakeExtension()
{
    return MakeRef<CExtDataSymbol>(RECORDCLASS_EXTENSION);
}

template <class Class> CShapeRef MakeShape()
{
    return MakeRef<Class>();
}

CShapeRef MakeExtensionShape()
{
    return MakeRef<CExtDataShape>(kExtensionByte);
}

constexpr SYMBOLCLASS kSymbols[] = {
    {RECORDCLASS_SHAPE, CHUNKKIND_SHAPE, Make<CShapeSymbol>},
    {RECORDCLASS_TEXT, CHUNKKIND_TEXT, MakeWithText<CTextSymbol>},
    {RECORDCLASS_PICTURE, CHUNKKIND_PICTURE, Make<CPictureSymbol>},
    {RECORDCLASS_EMBEDDED, CHUNKKIND_EMBEDDED, Make<CEmbeddedSymbol>},
    {RECORDCLASS_GROUP, CHUNKKIND_GROUP, Make<CGroupSymbol>},
    {RECORDCLASS_BLEND, 0, Make<CBlendSymbol>},
    {RECORDCLASS_CLIP_GROUP, CHUNKKIND_CLIP_GROUP, Make<CClipGroupSymbol>},
    {RECORDCLASS_CLIP_SHAPE, CHUNKKIND_CLIP_SHAPE, Make<CClipShapeSymbol>},
    {RECORDCLASS_TEXT_G, CHUNKKIND_TEXT_G, MakeWithText<CTextSymbolG>},
    {RECORDCLASS_DIMENSION_1, CHUNKKIND_DIMENSION_1, MakeDimension<ANNOTATION_HORIZONTAL>},
    {RECORDCLASS_DIMENSION_2, CHUNKKIND_DIMENSION_2, MakeDimension<ANNOTATION_VERTICAL>},
    {RECORDCLASS_DIMENSION_3, CHUNKKIND_DIMENSION_3, MakeDimension<ANNOTATION_ALIGNED>},
    {RECORDCLASS_EXTENSION, 0, MakeExtension},
    {RECORDCLASS_SHAPE_LIST, 0, Make<CShapeListSymbol>},
    {RECORDCLASS_CALLOUT, 0, MakeWithText<CCalloutSymbol>},
};

constexpr SHAPECLASS kShapes[] = {
    {SHAPETYPE_RECT, CHUNKKIND_RECT, MakeShape<CRectShape>},
    {SHAPETYPE_ELLIPSE, CHUNKKIND_ELLIPSE, MakeShape<CEllipseShape>},
    {SHAPETYPE_POLYGON, CHUNKKIND_POLYGON, MakeShape<CPolygonShape>},
    {SHAPETYPE_LINE, CHUNKKIND_LINE, MakeShape<CLineShape>},
    {SHAPETYPE_POLYCURVE, CHUNKKIND_POLYCURVE, MakeShape<CPolyCurveShape>},
    {SHAPETYPE_COMPOUND, CHUNKKIND_COMPOUND, MakeShape<CCompoundShape>},
    {SHAPETYPE_POINTLIST, 0, MakeShape<CPointListShape>},
    {kExtensionByte, 0, MakeExtensionShape},
};

template <class Class, size_t N, class Key>
const Class* Find(const Class (&classes)[N], Key Class::* field, Key key)
{
    const auto* const found = std::ranges::find(classes, key, field);
    return key != 0 && found != std::end(classes) ? found : nullptr;
}

} // namespace

const SYMBOLCLASS* SymFindRecordClass(uint8_t recordByte)
{
    return Find(kSymbols, &SYMBOLCLASS::recordByte, recordByte);
}

const SYMBOLCLASS* SymFindChunkClass(uint32_t chunkKind)
{
    return Find(kSymbols, &SYMBOLCLASS::chunkKind, chunkKind);
}

const SHAPECLASS* SymFindRecordShape(uint8_t recordByte)
{
    return Find(kShapes, &SHAPECLASS::recordByte, recordByte);
}

const SHAPECLASS* SymFindChunkShape(uint32_t chunkKind)
{
    return Find(kShapes, &SHAPECLASS::chunkKind, chunkKind);
}
