// The styles of runs, and how both file forms keep them:
//
//   record  u8 flags (bit 0 object, bit 1 background), u32 id, paragraph, character format, styles,
//           background, object
//   chunk   0x8000008A, u32 id; paragraph; character format; object; styles; background, which is a
//           block of styles with nothing but a fill
#include "text/format/run_style.h"

#include "engine/engine_start.h"
#include "geometry/points/rectangles.h"
#include "model/records/chunk_items.h"
#include "model/records/style_list_record.h"
#include "model/records/styles_chunk.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "text/streams/text_styles.h"

#include <algorithm>

namespace
{

enum RECORDFLAG : uint8_t { RECORD_HAS_OBJECT = 1, RECORD_HAS_BACKGROUND = 2 };

} // namespace

// The reference points into this format while styles.font is set, so it ends when that font is
// replaced; copy the record before changing it.
const FONTREC& TEXTFORMAT::GetFont() const
{
    return styles.font ? *styles.font : GreSystemFontRec;
}

uint32_t TEXTFORMAT::GetDrawWeight() const
{
    return styles.GetDrawWeight() + background.GetDrawWeight() +
           (paragraph.object ? paragraph.object->GetDrawWeight() : 0);
}

// ---- the object of a paragraph ----

int32_t CTextStyle::GetObjectAdvance() const
{
    // Needs an object: null isn't checked here. The gap counts on both sides, so a width of 300
    // with a gap of 20 gives 340.
    const int64_t width = GeoRectExtent(format.paragraph.object->GetBounds()).cx;
    return GeoSaturate(width + int64_t{format.paragraph.objectGap} * 2);
}

POINT CTextStyle::PlaceObject(POINT line, int32_t height) const
{
    const SIZE extent = GeoRectExtent(format.paragraph.object->GetBounds());
    // A place of 0 means the centre and the middle; TxtCopyFields() leaves 0 where it clears an
    // object.
    const uint32_t place = format.paragraph.objectPlace != 0
                               ? format.paragraph.objectPlace
                               : PARAFORMATREC::OBJECT_CENTRE | PARAFORMATREC::OBJECT_MIDDLE;
    int64_t x = 0, y = 0;
    // Each axis is read under its own mask. With no bit or several bits set in it, the coordinate
    // stays 0 and doesn't follow the line.
    switch (place & PARAFORMATREC::OBJECT_COLUMNS) {
    case PARAFORMATREC::OBJECT_LEFT:
        x = std::min<int64_t>(int64_t{line.x} - extent.cx, line.x);
        break;
    case PARAFORMATREC::OBJECT_CENTRE:
        x = std::min(int64_t{line.x} - extent.cx / 2, int64_t{line.x} - extent.cx);
        break;
    case PARAFORMATREC::OBJECT_RIGHT:
        x = int64_t{line.x} - extent.cx;
        break;
    default:
        break;
    }
    switch (place & PARAFORMATREC::OBJECT_ROWS) {
    case PARAFORMATREC::OBJECT_TOP:
        y = line.y;
        break;
    case PARAFORMATREC::OBJECT_MIDDLE:
        // Halves are taken separately: a line at 1000 that is 200 high and an object of 80 give
        // 1000 + 100 - 40 = 1060.
        y = int64_t{line.y} + height / 2 - extent.cy / 2;
        break;
    case PARAFORMATREC::OBJECT_BOTTOM:
        y = int64_t{line.y} + height;
        break;
    default:
        break;
    }
    // The gap moves the box along x only.
    return {GeoSaturate(x + format.paragraph.objectGap), GeoSaturate(y)};
}

// ---- chunk form ----

bool CTextStyle::ReadChunk(CChunkStream& stream, uint32_t& id, const TEXTFORMAT& ofText)
{
    // Tells which records came, as those that didn't are taken from ofText at the end.
    bool hasParagraph = false, hasCharacter = false;
    const auto readItem = [&](uint32_t tag) {
        CSymbolRef symbol;
        switch (tag) {
        case PARAFORMATREC::kBeginTag:
            hasParagraph = true;
            return format.paragraph.ReadChunk(stream);
        case CHARFORMATREC::kBeginTag:
            hasCharacter = true;
            return format.character.ReadChunk(stream);
        case kStylesTag:
            // Gets the whole format, not one style set, since the same tag serves the styles and
            // the background.
            return TxtReadStylesChunk(stream, format);
        case SYMCHUNK_SYMBOL:
            if (!SymReadSymbolChunk(stream, symbol)) return false;
            format.paragraph.object = RefAs<CGroupSymbol>(symbol);
            return true;
        default:
            return ChunkSkipUnknown(stream, tag);
        }
    };
    if (!stream.ReadValue(id) || !ChunkReadGroup(stream, kChunkTag, readItem)) return false;
    if (!hasCharacter) format.character = ofText.character;
    if (hasParagraph) return true;
    // An object may come without a paragraph record. It is kept aside here, as the assignment of
    // the text's paragraph would replace it; with none read, the text's own object stays.
    const CRefHandle<CGroupSymbol> object = format.paragraph.object;
    format.paragraph = ofText.paragraph;
    if (object) format.paragraph.object = object;
    // The copied tab stops are reported to the stream, whose answer decides whether the read
    // succeeds.
    return stream.CountRepeated(format.paragraph.tabs.size());
}

bool CTextStyle::WriteChunk(CChunkStream& stream, uint32_t id) const
{
    // The first step that fails skips the rest. The background goes to its writer even without a
    // fill, where the record form leaves it out.
    return ChunkWriteGroup(stream, kChunkTag, [&] {
        return stream.WriteValue(id) && format.paragraph.WriteChunk(stream) &&
               format.character.WriteChunk(stream) &&
               (!HasObject() || format.paragraph.CopyObject()->WriteChunk(stream)) &&
               SymWriteStylesChunk(stream, format.styles) &&
               SymWriteStylesChunk(stream, format.background);
    });
}

// ---- record form ----

bool CTextStyle::ReadRecord(CDocStream& stream, uint32_t& id)
{
    uint8_t flags = 0;
    // No tags part the items, so this order must stay that of WriteRecord(). A failure leaves the
    // format partly filled.
    if (!stream.ReadValue(flags) || !stream.ReadValue(id) || !format.paragraph.ReadRecord(stream) ||
        !format.character.ReadRecord(stream) ||
        !SymReadStylesRecord(stream, STYLE_ALL & ~STYLE_LINE_END, format.styles) ||
        (flags & RECORD_HAS_BACKGROUND &&
         !SymReadStylesRecord(stream, STYLE_FILL, format.background))) {
        return false;
    }
    if (!(flags & RECORD_HAS_OBJECT)) return true;
    CSymbolRef symbol;
    if (!SymCreateFromRecord(stream, symbol)) return false;
    format.paragraph.object = RefAs<CGroupSymbol>(symbol);
    return true;
}

bool CTextStyle::WriteRecord(CDocStream& stream, uint32_t id) const
{
    // An object and a fill together give 3. The same two conditions must guard the writes below,
    // or a reader would take the wrong bytes for the next item.
    const auto flags = uint8_t((HasObject() ? RECORD_HAS_OBJECT : 0) |
                               (format.background.fill ? RECORD_HAS_BACKGROUND : 0));
    return stream.WriteValue(flags) && stream.WriteValue(id) &&
           format.paragraph.WriteRecord(stream) && format.character.WriteRecord(stream) &&
           SymWriteStylesRecord(stream, format.styles) &&
           (!format.background.fill || SymWriteStylesRecord(stream, format.background)) &&
           (!HasObject() || format.paragraph.CopyObject()->WriteRecord(stream));
}
