// What each class of symbols adds to the base part of its record.
//
//   group                styles, children
//   clipped group        styles, clip rectangle, children
//   shape                styles, u8 flags (bit 0: an outline follows), outline
//   clipped shape        styles, u8 flags, clip rectangle, outline
//   kept block           no base part; the tags and values of the block
//   record nobody knows  no base part; its bytes
#include "geometry/transforms/value_records.h"
#include "model/records/counted_bytes.h"
#include "model/records/style_list_record.h"
#include "model/records/symbol_record.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/opaque_symbols.h"
#include "model/symbols/shape_symbol.h"
#include "storage/stream/document_stream.h"

namespace
{

constexpr uint8_t kHasShape = 1;

} // namespace

// ---- groups ----

bool CGroupSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    return CSymbol::ReadRecord(stream, remaining) &&
           SymReadStylesRecord(stream, STYLE_ALL, styles) && children.ReadRecord(stream);
}

bool CGroupSymbol::WriteRecord(CDocStream& stream)
{
    return SymWriteSymbolRecord(stream, *this, RECORDCLASS_GROUP, [&] {
        return CSymbol::WriteRecord(stream) && SymWriteStylesRecord(stream, styles) &&
               children.WriteRecord(stream);
    });
}

bool CClipGroupSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    return CSymbol::ReadRecord(stream, remaining) &&
           SymReadStylesRecord(stream, STYLE_ALL, styles) && GeoRectRead(clip, stream) &&
           children.ReadRecord(stream);
}

bool CClipGroupSymbol::WriteRecord(CDocStream& stream)
{
    return SymWriteSymbolRecord(stream, *this, RECORDCLASS_CLIP_GROUP, [&] {
        return CSymbol::WriteRecord(stream) && SymWriteStylesRecord(stream, styles) &&
               GeoRectWrite(clip, stream) && children.WriteRecord(stream);
    });
}

// ---- shapes; an outline that is read doesn't change the symbol: its bounds stay valid ----

bool CShapeSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    uint8_t flags = 0;
    return CSymbol::ReadRecord(stream, remaining) &&
           SymReadStylesRecord(stream, STYLE_ALL, styles) && stream.ReadValue(flags) &&
           (!(flags & kHasShape) || SymCreateShapeFromRecord(stream, shape));
}

bool CShapeSymbol::WriteRecord(CDocStream& stream)
{
    return SymWriteSymbolRecord(stream, *this, RECORDCLASS_SHAPE, [&] {
        return CSymbol::WriteRecord(stream) && SymWriteStylesRecord(stream, styles) &&
               stream.WriteValue(uint8_t(shape ? kHasShape : 0)) &&
               (!shape || shape->WriteRecord(stream));
    });
}

bool CClipShapeSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    uint8_t flags = 0;
    return CSymbol::ReadRecord(stream, remaining) &&
           SymReadStylesRecord(stream, STYLE_ALL, styles) && stream.ReadValue(flags) &&
           GeoRectRead(clip, stream) &&
           (!(flags & kHasShape) || SymCreateShapeFromRecord(stream, shape));
}

bool CClipShapeSymbol::WriteRecord(CDocStream& stream)
{
    return SymWriteSymbolRecord(stream, *this, RECORDCLASS_CLIP_SHAPE, [&] {
        return CSymbol::WriteRecord(stream) && SymWriteStylesRecord(stream, styles) &&
               stream.WriteValue(uint8_t(shape ? kHasShape : 0)) && GeoRectWrite(clip, stream) &&
               (!shape || shape->WriteRecord(stream));
    });
}

// ---- symbols that are only kept ----

bool CExtDataSymbol::ReadRecord(CDocStream& stream, uint32_t)
{
    return data.ReadRecord(stream);
}

bool CExtDataSymbol::WriteRecord(CDocStream& stream)
{
    return SymWriteSymbolRecord(stream, *this, RECORDCLASS_EXTENSION,
                                [&] { return data.WriteRecord(stream); });
}

bool CRawRecordSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    return SymReadBytes(stream, remaining, bytes);
}

bool CRawRecordSymbol::WriteRecord(CDocStream& stream)
{
    if (stream.GetFormatVersion() == kUnframedSymbols) return false; // nobody could read on
    return SymWriteSymbolRecord(stream, *this, classByte,
                                [&] { return stream.Write(bytes.data(), uint32_t(bytes.size())); });
}
