// Tiled fills as a value, and in both file forms.
//
//   record  u8 101, u8 flags (bit 0 in model space, 1 background, 2 the colour of the line is
//           there), u8 recolouring, layout, turning, flips and mirror, the placing, both colours,
//           the tile, the colour of the line
//   chunk   0x800000C2, u32 code of the creator, item 197 with the settings (flags: bit 0
//           background, 1 on the page), 0x800000C4 around both colours, the tile
#include "model/tiles/tiled_fill.h"

#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "model/records/styles_chunk.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "model/records/typed_value.h"
#include "storage/services/hook_codes.h"
#include "storage/stream/format_versions.h"

namespace
{

// WriteRecord puts this number first inside the frame. ReadRecord starts behind it, with the
// flags, so it must already be consumed when the fill is asked to read itself.
constexpr uint8_t kRecordKind = 101;
enum RECORDFLAG : uint8_t { RECORD_MODEL_SPACE = 1, RECORD_BACKGROUND = 2, RECORD_LINE_COLOR = 4 };

constexpr uint32_t kSettingsTag = 197, kColorsTag = 0x800000C4;
// The record marks model space and the chunk marks its opposite, though both stand for
// isInModelSpace. A new reader or writer must turn the bit round between the two forms.
enum CHUNKFLAG : uint16_t { CHUNK_BACKGROUND = 1, CHUNK_ON_PAGE = 2 };

// Goes to and from the stream as raw bytes, so the order and width of the fields are the file
// format: 6 bytes, then 16 of placing, then 6. The assertion notices a changed size, but not two
// swapped fields.
struct CHUNKSETTINGS {
    uint16_t recolor, flags, layout;
    TILEPLACING placing;
    uint16_t rotatesEach, flip, mirror;
};
static_assert(sizeof(CHUNKSETTINGS) == 28);

} // namespace

void CTiledFill::SetTile(const CSymbolRef& symbol)
{
    tile = {};
    // Both values were worked out for the old tile, so they have to go with it, also when the new
    // symbol is null.
    tileBounds = {};
    reach = {};
    if (!symbol) return;
    // The move below and later recolouring change the tile, so they work on a clone and leave the
    // caller's symbol as it was.
    const CSymbolRef copy(symbol->CloneSymbol());
    tile = OwnedGroup::From(copy);
    if (!tile) { // files hold groups only
        tile = MakeRef<CGroupSymbol>();
        tile->children.AddTail(copy.Get());
    }
    // Puts the middle of the tile on the origin: bounds from (100, 40) to (300, 80) have their
    // centre at (200, 60), so the group moves by (-200, -60). Negating in 64 bits matters because
    // the lowest 32-bit number has no positive counterpart.
    const POINT centre = GeoRectCentre(symbol->GetBounds());
    tile->MoveBy({GeoSaturate(-int64_t{centre.x}), GeoSaturate(-int64_t{centre.y})});
}

std::unique_ptr<CFillStyle> CTiledFill::Clone() const
{
    return std::make_unique<CTiledFill>(*this);
}

bool CTiledFill::IsEqual(const CFillStyle& other) const
{
    // Has to come before the cast, which is valid only if the other style is a tiled fill too.
    if (!CFillStyle::IsEqual(other)) return false;
    const auto& tiles = static_cast<const CTiledFill&>(other);
    // The reference to the base picks the comparison of TILESETTINGS, which covers the settings
    // alone. Colours and tile follow by hand; tileBounds and reach stay out, being derived values.
    const TILESETTINGS& settings = *this;
    return settings == tiles && ColorIsEqual(fillColor, tiles.fillColor) &&
           ColorIsEqual(backColor, tiles.backColor) && ColorIsEqual(lineColor, tiles.lineColor) &&
           (tile && tiles.tile ? tile->IsEqual(*tiles.tile) : !tile && !tiles.tile);
}

bool CTiledFill::SetColor1(const COLORVALUE& value)
{
    // The colour is kept even if the result is false, so it is still there for GetColor1 and for
    // writing.
    fillColor = value;
    return recolor & TILE_RECOLOR_FILL; // else the tile keeps its colours
}

bool CTiledFill::SetColor2(const COLORVALUE& value)
{
    backColor = value;
    return true;
}

// The fill recolours its tile, which a file may share with others.
void CTiledFill::TakeTile(const CSymbolRef& read)
{
    // A symbol that yields no group leaves the present tile alone. SetTile would wrap it in a new
    // group instead.
    if (const OwnedGroup shared = OwnedGroup::From(read)) tile = shared;
}

// Older files have one colour for line and fill. There the tile itself has the line's.
bool CTiledFill::HasOtherLineColor() const
{
    // Without the line bit lineColor has no effect, so a difference does not count: recolor 3 with
    // a red line and a black fill gives true, recolor 2 with the same colours gives false.
    return recolor & TILE_RECOLOR_LINE && !ColorIsEqual(lineColor, fillColor);
}

CTiledFill CTiledFill::WithPaintedLine() const
{
    // Works on a copy because the const writers call this. Clearing the line bit, 3 becoming 2,
    // makes HasOtherLineColor false for the copy, which ends the recursion in both writers.
    CTiledFill painted(*this);
    if (painted.tile) painted.RecolorTile();
    painted.recolor &= uint16_t(~TILE_RECOLOR_LINE);
    return painted;
}

// ---- record form ----

bool CTiledFill::ReadRecord(CDocStream& stream)
{
    uint8_t flags = 0, stored[5];
    CSymbolRef symbol;
    // The order is that of WriteRecord. Placing and colours are read straight into the members, so
    // after a failure the fill may be partly changed.
    if (!stream.ReadValue(flags) || !stream.ReadValue(stored) || !stream.ReadValue(placing) ||
        !ColorReadRecord(fillColor, stream) || !ColorReadRecord(backColor, stream) ||
        !SymCreateFromRecord(stream, symbol)) {
        return false;
    }
    recolor = stored[0];
    layout = stored[1];
    rotatesEach = stored[2];
    flip = stored[3];
    mirror = stored[4];
    isInModelSpace = flags & RECORD_MODEL_SPACE;
    hasBackground = flags & RECORD_BACKGROUND;
    TakeTile(symbol);
    // Stands in for a record without its own line colour; with the flag set, the next read
    // replaces it.
    lineColor = fillColor;
    return !(flags & RECORD_LINE_COLOR) || ColorReadRecord(lineColor, stream);
}

bool CTiledFill::WriteRecord(CDocStream& stream) const
{
    const bool hasLineColor = stream.GetFormatVersion() >= FORMAT_RECORDS_5;
    if (!hasLineColor && HasOtherLineColor()) return WithPaintedLine().WriteRecord(stream);
    const auto flags =
        uint8_t((isInModelSpace ? RECORD_MODEL_SPACE : 0) |
                (hasBackground ? RECORD_BACKGROUND : 0) | (hasLineColor ? RECORD_LINE_COLOR : 0));
    // One byte each here, while the chunk form keeps the same settings in 16 bits.
    const uint8_t stored[] = {uint8_t(recolor), uint8_t(layout), uint8_t(rotatesEach),
                              uint8_t(flip), uint8_t(mirror)};
    // ReadRecord expects a symbol in every record, so a fill without a tile writes an empty group.
    // The line colour comes last, and only if its flag was set above.
    return stream.WriteFramed(RECORDFRAME_PART, [&] {
        return stream.WriteValue(kRecordKind) && stream.WriteValue(flags) &&
               stream.WriteValue(stored) && stream.WriteValue(placing) &&
               ColorWriteRecord(fillColor, stream) && ColorWriteRecord(backColor, stream) &&
               (tile ? tile->WriteRecord(stream) : CGroupSymbol().WriteRecord(stream)) &&
               (!hasLineColor || ColorWriteRecord(lineColor, stream));
    });
}

// ---- chunk form ----

bool CTiledFill::ReadChunk(CChunkStream& stream)
{
    const auto readSettings = [&] {
        CHUNKSETTINGS stored;
        if (!stream.ReadValue(stored)) return false;
        recolor = stored.recolor;
        layout = stored.layout;
        placing = stored.placing;
        rotatesEach = stored.rotatesEach;
        flip = stored.flip;
        mirror = stored.mirror;
        hasBackground = stored.flags & CHUNK_BACKGROUND;
        isInModelSpace = !(stored.flags & CHUNK_ON_PAGE);
        return true;
    };
    const auto readColors = [&] {
        int number = 0;
        return ChunkReadGroup(stream, kColorsTag, [&](uint32_t tag) {
            // The two colours are told apart by order alone: number 0 is the fill, number 1 the
            // background, and from 2 on further ones are skipped.
            if (tag != RECVALUE_COLOR || number > 1) return ChunkSkipUnknown(stream, tag);
            if (number++ == 1) return RecReadTypedValue(stream, backColor);
            if (!RecReadTypedValue(stream, fillColor)) return false;
            // This form has no place for a line colour, which is why WriteChunk paints it into the
            // tile first.
            lineColor = fillColor;
            return true;
        });
    };
    const auto readTile = [&] {
        CSymbolRef symbol;
        if (!SymReadSymbolChunk(stream, symbol)) return false;
        TakeTile(symbol);
        return true;
    };
    // Items are recognised by tag, not by position, and an absent one leaves its members as they
    // were.
    return ChunkReadGroup(stream, kCreatedStyleTag, [&](uint32_t tag) {
        switch (tag) {
        case kSettingsTag:
            return ChunkReadFixed(stream, sizeof(CHUNKSETTINGS), readSettings);
        case kColorsTag:
            return readColors();
        case SYMCHUNK_SYMBOL:
            return readTile();
        default:
            return ChunkSkipUnknown(stream, tag);
        }
    });
}

bool CTiledFill::WriteChunk(CChunkStream& stream) const
{
    if (HasOtherLineColor()) return WithPaintedLine().WriteChunk(stream);
    const auto flags =
        uint16_t((hasBackground ? CHUNK_BACKGROUND : 0) | (isInModelSpace ? 0 : CHUNK_ON_PAGE));
    const CHUNKSETTINGS stored{recolor, flags, layout, placing, rotatesEach, flip, mirror};
    const auto writeColors = [&] {
        return RecWriteTypedValue(stream, fillColor) && RecWriteTypedValue(stream, backColor);
    };
    return ChunkWriteGroup(stream, kCreatedStyleTag, [&] {
        // ReadChunk begins behind this code. A missing tile is simply left out here, unlike in the
        // record.
        return stream.WriteValue(uint32_t{HOOK_TILEDFILL_CREATE}) &&
               ChunkWriteSized(stream, kSettingsTag, sizeof stored,
                               [&] { return stream.WriteValue(stored); }) &&
               ChunkWriteGroup(stream, kColorsTag, writeColors) &&
               (!tile || tile->WriteChunk(stream));
    });
}
