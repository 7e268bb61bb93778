// Styles in the chunk form. Plain ones are sized values; those that hold symbols bring tags of
// their own behind kCreatedStyleTag and the code of their creator.
#include "model/records/styles_chunk.h"

#include "engine/engine_start.h"
#include "engine/styles/none_styles.h"
#include "engine/styles/stroked_line.h"
#include "engine/styles/style_factory.h"
#include "model/records/chunk_items.h"
#include "model/records/symbol_chunk.h"
#include "storage/services/hook_registry.h"
#include "styles/gradients/gradient_fill.h"

namespace
{

// Reads and writes an object's styles as one tagged group. Reading loops over the tags: the mask
// decides which slots of the STYLESET may be filled, and an unwanted style is still passed over to
// its end so that the next tag is found. Plain styles go through ReadStyle and WriteStyle with a
// length in front, while styles that hold symbols bring their own tags and are made by a creator
// that is looked up by its code. The tiled fill of a stroked line has to follow that line
// directly, because the reader looks for it only there.
enum STYLETAG : uint32_t {
    TAG_LINE = 0xC0,
    TAG_LINE_END = 0xC1,
    TAG_FILL = 0xC2,
    TAG_FONT = 0xC3,
    TAG_EFFECT = 0xC4,
    TAG_CARRYING_NO_LINE = 0xC7, // these three: styles that draw nothing but carry a word
    TAG_CARRYING_NO_FILL = 0xC8,
    TAG_CARRYING_NO_EFFECT = 0xC9,
    TAG_START_HEAD = 0x800000C6, // these two: around the symbol of an arrowhead
    TAG_END_HEAD = 0x800000C8,
    TAG_LINE_FILL = 0x800000CA // around the fill of the line before it
};

// ---- reading ----

// A style that can't be read is left out; the next one is sure to be behind it.
template <class Style> bool ReadStyle(CChunkStream& stream, uint32_t tag,
                                      bool (*read)(CChunkStream&, std::unique_ptr<Style>&),
                                      bool isWanted, std::unique_ptr<Style>& slot)
{
    // The lambda may leave bytes unread, since ChunkReadSized skips the rest: an unwanted style of
    // 20 bytes is skipped whole, and if a reader takes 12 of them, 8 are skipped.
    return ChunkReadSized(stream, [&](uint32_t& length) {
        // Has to come before the read: ChunkReadSized passes its length by reference and measures
        // the skip by the corrected number.
        length += stream.PeekOverhang(tag, length);
        if (isWanted && !read(stream, slot)) {
            // This also drops a style that the slot held before. Success is returned all the same,
            // so the group goes on with the next tag.
            slot.reset();
            stream.SetDamaged();
        }
        return true;
    });
}

bool ReadFont(CChunkStream& stream, std::unique_ptr<FONTREC>& font)
{
    // Starts as a copy of the system font, so the record is filled before FontReadChunk sets
    // anything. If that fails, ReadStyle empties the slot again.
    font = std::make_unique<FONTREC>(GreSystemFontRec);
    return FontReadChunk(*font, stream);
}

// Reads over a style that holds symbols. Others may refer to them.
bool PassCreatedStyle(CChunkStream& stream)
{
    return ChunkReadGroup(stream, kCreatedStyleTag, [&](uint32_t item) {
        CSymbolRef symbol;
        if (item == SYMCHUNK_SYMBOL) return SymReadSymbolChunk(stream, symbol);
        const uint32_t beginTag = item & ~TAG_MARKER_END;
        // Markers of an arrowhead's group are stepped over one at a time, which brings the symbol
        // between them into this same loop. The end marker 0x800000C7 without its end bit is
        // 0x800000C6, TAG_START_HEAD.
        return beginTag == TAG_START_HEAD || beginTag == TAG_END_HEAD || stream.SkipTag(item);
    });
}

// Behind kCreatedStyleTag.
bool ReadCreatedStyle(CChunkStream& stream, uint32_t mask, STYLESET& styles)
{
    uint32_t code = 0;
    if (!stream.ReadValue(code)) return false;
    const auto createLineEnd = HookLookupCreator<LineEndCreator>(code);
    const auto createFill = HookLookupCreator<FillCreator>(code);
    // The creator takes over right behind the code and has to read through the group's end tag,
    // because the caller's loop expects the next tag there.
    if (createLineEnd && mask & STYLE_LINE_END) {
        styles.lineEnd = createLineEnd(stream);
        return true;
    }
    if (createFill && mask & STYLE_FILL) {
        styles.fill = createFill(stream);
        return true;
    }
    // Only a code without a creator marks the stream incomplete; a known style that the mask
    // leaves out doesn't.
    if (!createLineEnd && !createFill) stream.SetIncomplete();
    return PassCreatedStyle(stream);
}

// A stroked line may be followed by the fill that paints it.
bool ReadLineFill(CChunkStream& stream, CLineStyle* line)
{
    uint32_t tag = 0;
    // Only peeks, because the next tag may belong to another style or end the group, and then the
    // loop in SymReadStylesChunk needs it. If the line is missing or not stroked, a fill group is
    // left to that loop too.
    if (!line || line->kind != LINE_STROKED || !ChunkPeek(stream, tag) || tag != TAG_LINE_FILL) {
        return true;
    }
    stream.ReadValue(tag);
    return ChunkReadGroup(stream, TAG_LINE_FILL, [&](uint32_t item) {
        if (item != kCreatedStyleTag) return ChunkSkipUnknown(stream, item);
        // A set of its own, so that the fill goes to the line and never into the object's own fill
        // slot.
        STYLESET painting;
        if (!ReadCreatedStyle(stream, STYLE_FILL, painting)) return false;
        if (painting.fill) static_cast<CStrokedLine*>(line)->SetFill(*painting.fill);
        return true;
    });
}

// ---- writing ----

template <class Style> bool WriteStyle(CChunkStream& stream, uint32_t tag, const Style& style)
{
    // The length goes out before the value, so GetChunkSize has to agree with what WriteChunk
    // writes: the reader finds the next tag by it.
    return ChunkWriteSized(stream, tag, style.GetChunkSize(),
                           [&] { return style.WriteChunk(stream); });
}

bool WriteLine(CChunkStream& stream, const CLineStyle& line)
{
    // The kind is tested first, as the cast holds only for LINE_NONE. With a word of 0 the line
    // gets the ordinary TAG_LINE.
    const bool isCarrying =
        line.kind == LINE_NONE && static_cast<const CNoLine&>(line).carriedWord != 0;
    if (!WriteStyle(stream, isCarrying ? TAG_CARRYING_NO_LINE : TAG_LINE, line)) return false;
    if (line.kind != LINE_STROKED) return true;
    const CFillStyle* const fill = static_cast<const CStrokedLine&>(line).fill.get();
    // Nothing may be written between the line and this group, or ReadLineFill wouldn't find it.
    return !fill || fill->kind != FILL_TILED ||
           ChunkWriteGroup(stream, TAG_LINE_FILL, [&] { return fill->WriteChunk(stream); });
}

bool WriteLineEnd(CChunkStream& stream, const CLineEndStyle& lineEnd)
{
    // Arrowheads made of symbols write their own tags, so they get no tag and length from
    // WriteStyle.
    return lineEnd.kind == LINEEND_SYMBOLS ? lineEnd.WriteChunk(stream)
                                           : WriteStyle(stream, TAG_LINE_END, lineEnd);
}

bool WriteFill(CChunkStream& stream, const CFillStyle& fill)
{
    if (fill.kind == FILL_TILED) return fill.WriteChunk(stream);
    // The replacement takes the same path as any other fill and so gets its tag by its own kind.
    // It lives until the inner call is done.
    if (const auto replaced = StyleReplaceConicalFill(&fill)) return WriteFill(stream, *replaced);
    const bool isCarrying =
        fill.kind == FILL_NONE && static_cast<const CNoFill&>(fill).carriedWord != 0;
    return WriteStyle(stream, isCarrying ? TAG_CARRYING_NO_FILL : TAG_FILL, fill);
}

bool WriteEffect(CChunkStream& stream, const CEffectStyle& effect)
{
    const bool isCarrying =
        effect.kind == EFFECT_NONE && static_cast<const CNoEffect&>(effect).carriedWord != 0;
    return WriteStyle(stream, isCarrying ? TAG_CARRYING_NO_EFFECT : TAG_EFFECT, effect);
}

} // namespace

bool SymReadStylesChunk(CChunkStream& stream, uint32_t mask, STYLESET& styles)
{
    return ChunkReadGroup(stream, kStylesTag, [&](uint32_t tag) {
        switch (tag) {
        case TAG_LINE:
        case TAG_CARRYING_NO_LINE:
            // The line has to be read first, as the fill is put into it. Null for an unwanted line
            // keeps the fill away from a line that the set had before.
            return ReadStyle(stream, tag, StyleReadLineChunk, mask & STYLE_LINE, styles.line) &&
                   ReadLineFill(stream, mask & STYLE_LINE ? styles.line.get() : nullptr);
        case TAG_LINE_END:
            return ReadStyle(stream, tag, StyleReadLineEndChunk, mask & STYLE_LINE_END,
                             styles.lineEnd);
        case TAG_FILL:
        case TAG_CARRYING_NO_FILL:
            return ReadStyle(stream, tag, StyleReadFillChunk, mask & STYLE_FILL, styles.fill);
        case TAG_FONT:
            return ReadStyle(stream, tag, ReadFont, mask & STYLE_FONT, styles.font);
        case TAG_EFFECT:
        case TAG_CARRYING_NO_EFFECT:
            return ReadStyle(stream, tag, StyleReadEffectChunk, mask & STYLE_EFFECT, styles.effect);
        case kCreatedStyleTag:
            return ReadCreatedStyle(stream, mask, styles);
        default:
            return ChunkSkipUnknown(stream, tag);
        }
    });
}

bool SymWriteStylesChunk(CChunkStream& stream, const CLineStyle* line, const CLineEndStyle* lineEnd,
                         const CFillStyle* fill, const CEffectStyle* effect, const FONTREC* font)
{
    return ChunkWriteGroup(stream, kStylesTag, [&] {
        // A null pointer leaves its style out. If all are null, the group's two tags are still
        // written.
        return (!line || WriteLine(stream, *line)) &&
               (!lineEnd || WriteLineEnd(stream, *lineEnd)) &&
               (!fill || WriteFill(stream, *fill)) && (!effect || WriteEffect(stream, *effect)) &&
               (!font || ChunkWriteSized(stream, TAG_FONT, FontGetChunkSize(),
                                         [&] { return FontWriteChunk(*font, stream); }));
    });
}
