// An object's styles in the record form: items of a code and a style record; bit 7 of the code
// marks the last one. Files older than 0x500 put the list into a record and write an empty one as
// nothing.
#include "model/records/style_list_record.h"

#include "engine/styles/stroked_line.h"
#include "engine/styles/style_factory.h"
#include "model/arrowheads/custom_arrowheads.h"
#include "model/records/symbol_record.h"
#include "model/tiles/tiled_fill.h"
#include "storage/stream/document_stream.h"
#include "storage/stream/format_versions.h"
#include "styles/gradients/gradient_fill.h"

namespace
{

enum STYLECODE : uint8_t {
    CODE_LINE = 0,
    CODE_LINE_END = 1,
    CODE_FILL = 2,
    CODE_EFFECT = 3,
    CODE_FONT = 4,
    CODE_NOTHING = 99,
    CODE_TILED_FILL = 101,
    CODE_ARROWHEADS = 102,
    CODE_TILED_LINE_FILL = 103,
    CODE_IS_LAST = 0x80
};

constexpr uint32_t kNoRecord = UINT32_MAX; // in place of the list's length

enum class Item { Read, Failed, Unknown };

// ---- reading ----

template <class Style> Item ReadStyle(CDocStream& stream,
                                      bool (*read)(CDocStream&, std::unique_ptr<Style>&),
                                      bool isWanted, std::unique_ptr<Style>& slot)
{
    std::unique_ptr<Style> style;
    if (!read(stream, style)) return Item::Failed;
    if (isWanted) slot = std::move(style);
    return Item::Read;
}

// A style that holds symbols has a frame of its own around its kind and the rest.
template <class Class, class Style>
Item ReadSymbolStyle(CDocStream& stream, bool isWanted, std::unique_ptr<Style>& slot)
{
    auto style = std::make_unique<Class>();
    const bool isRead = stream.ReadFramed(RECORDFRAME_PART, [&] {
        uint8_t kind = 0;
        return stream.ReadValue(kind) && style->ReadRecord(stream);
    });
    if (!isRead) return Item::Failed;
    if (isWanted) slot = std::move(style);
    return Item::Read;
}

// Belongs to the stroked line before it; behind any other line it paints nothing.
Item ReadLineFill(CDocStream& stream, CLineStyle* line)
{
    std::unique_ptr<CFillStyle> fill;
    const Item item = ReadSymbolStyle<CTiledFill>(stream, true, fill);
    if (fill && line && line->kind == LINE_STROKED) {
        static_cast<CStrokedLine*>(line)->fill = std::move(fill);
    }
    return item;
}

// A known item is read to its end, wanted or not: behind it comes the next code.
Item ReadItem(CDocStream& stream, uint8_t code, uint32_t mask, STYLESET& styles)
{
    switch (code) {
    case CODE_LINE:
        return ReadStyle(stream, StyleReadLineRecord, mask & STYLE_LINE, styles.line);
    case CODE_LINE_END:
        return ReadStyle(stream, StyleReadLineEndRecord, mask & STYLE_LINE_END, styles.lineEnd);
    case CODE_FILL:
        return ReadStyle(stream, StyleReadFillRecord, mask & STYLE_FILL, styles.fill);
    case CODE_EFFECT:
        return ReadStyle(stream, StyleReadEffectRecord, mask & STYLE_EFFECT, styles.effect);
    case CODE_FONT:
        return ReadStyle(stream, FontReadRecord, mask & STYLE_FONT, styles.font);
    case CODE_NOTHING:
        return Item::Read;
    case CODE_TILED_FILL:
        return ReadSymbolStyle<CTiledFill>(stream, mask & STYLE_FILL, styles.fill);
    case CODE_TILED_LINE_FILL:
        return ReadLineFill(stream, mask & STYLE_LINE ? styles.line.get() : nullptr);
    case CODE_ARROWHEADS:
        return ReadSymbolStyle<CCustomArrowheads>(stream, mask & STYLE_LINE_END, styles.lineEnd);
    default:
        return Item::Unknown;
    }
}

// The end of the list's record ends the list too, and so does a code that nobody knows. Without a
// record, nothing tells where such an item ends.
bool ReadItems(CDocStream& stream, uint32_t length, uint32_t mask, STYLESET& styles)
{
    uint32_t start = 0, position = 0;
    uint8_t code = 0;
    stream.GetPosition(&start);
    while (!(code & CODE_IS_LAST) && stream.GetPosition(&position) && position - start < length) {
        if (!stream.ReadValue(code)) return false;
        const Item item = ReadItem(stream, code & ~CODE_IS_LAST, mask, styles);
        if (item == Item::Failed) return false;
        if (item == Item::Unknown) return length != kNoRecord;
    }
    return true;
}

// ---- writing ----

// The plain record of a stroked line leaves out a fill that holds symbols: it has an item of its
// own.
const CFillStyle* GetTiledLineFill(const CLineStyle* line)
{
    if (!line || line->kind != LINE_STROKED) return nullptr;
    const CFillStyle* const fill = static_cast<const CStrokedLine*>(line)->fill.get();
    return fill && fill->kind == FILL_TILED ? fill : nullptr;
}

bool WriteItems(CDocStream& stream, const CLineStyle* line, const CLineEndStyle* lineEnd,
                const CFillStyle* fill, const CEffectStyle* effect, const FONTREC* font)
{
    const CFillStyle* const lineFill = GetTiledLineFill(line);
    int left = bool(line) + bool(lineFill) + bool(lineEnd) + bool(fill) + bool(effect) + bool(font);
    const auto begin = [&](uint8_t code) {
        return stream.WriteValue(uint8_t(--left > 0 ? code : code | CODE_IS_LAST));
    };
    const bool hasSymbolHeads = lineEnd && lineEnd->kind == LINEEND_SYMBOLS;
    const uint8_t lineEndCode = hasSymbolHeads ? CODE_ARROWHEADS : CODE_LINE_END;
    const uint8_t fillCode = fill && fill->kind == FILL_TILED ? CODE_TILED_FILL : CODE_FILL;
    return (!line || (begin(CODE_LINE) && line->WriteRecord(stream))) &&
           (!lineFill || (begin(CODE_TILED_LINE_FILL) && lineFill->WriteRecord(stream))) &&
           (!lineEnd || (begin(lineEndCode) && lineEnd->WriteRecord(stream))) &&
           (!fill || (begin(fillCode) && fill->WriteRecord(stream))) &&
           (!effect || (begin(CODE_EFFECT) && effect->WriteRecord(stream))) &&
           (!font || (begin(CODE_FONT) && FontWriteRecord(*font, stream)));
}

} // namespace

bool SymReadStylesRecord(CDocStream& stream, uint32_t mask, STYLESET& styles)
{
    if (stream.GetFormatVersion() >= FORMAT_RECORDS_5) {
        return ReadItems(stream, kNoRecord, mask, styles);
    }
    uint32_t record = 0, length = 0;
    return stream.BeginReadRecord(record, RECORDFRAME_STYLES, &length) &&
           ReadItems(stream, length, mask, styles) && stream.EndReadRecord(record);
}

bool SymWriteStylesRecord(CDocStream& stream, const CLineStyle* line, const CLineEndStyle* lineEnd,
                          const CFillStyle* fill, const CEffectStyle* effect, const FONTREC* font)
{
    if (stream.GetFormatVersion() < FORMAT_RECORDS_5) {
        uint32_t record = 0;
        const std::unique_ptr<CFillStyle> replaced = StyleReplaceConicalFill(fill);
        return stream.BeginWriteRecord(record, RECORDFRAME_STYLES) &&
               WriteItems(stream, line, lineEnd, replaced ? replaced.get() : fill, effect, font) &&
               stream.EndWriteRecord(record);
    }
    if (!line && !lineEnd && !fill && !effect && !font) {
        return stream.WriteValue(uint8_t(CODE_NOTHING | CODE_IS_LAST));
    }
    return WriteItems(stream, line, lineEnd, fill, effect, font);
}
