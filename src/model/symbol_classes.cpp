// One line for each class of symbols.
#include "model/symbol_classes.h"

#include "model/annotations/callout_symbol.h"
#include "model/annotations/dimension_symbol.h"
#include "model/blends/blend_symbol.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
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

template <class Class> CSymbol* Make()
{
    return new Class;
}

// Texts and what has one for a label.
template <class Class> CSymbol* MakeWithText()
{
    return SymHasTexts() ? new Class : nullptr;
}

template <uint32_t Kind> CSymbol* MakeDimension()
{
    return SymHasTexts() ? new CDimensionSymbol(Kind) : nullptr;
}

CSymbol* MakeExtension()
{
    return new CExtDataSymbol(RECORDCLASS_EXTENSION);
}

constexpr SYMBOLCLASS kClasses[] = {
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

template <class Key> const SYMBOLCLASS* Find(Key SYMBOLCLASS::*field, Key key)
{
    const auto* const found = std::ranges::find(kClasses, key, field);
    return key != 0 && found != std::end(kClasses) ? found : nullptr;
}

} // namespace

const SYMBOLCLASS* SymFindRecordClass(uint8_t recordByte)
{
    return Find(&SYMBOLCLASS::recordByte, recordByte);
}

const SYMBOLCLASS* SymFindChunkClass(uint32_t chunkKind)
{
    return Find(&SYMBOLCLASS::chunkKind, chunkKind);
}
