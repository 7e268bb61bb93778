// Both file forms of a style begin with its kind, by which its maker is found.
#include "engine/styles/style_factory.h"

#include "engine/styles/none_styles.h"
#include "engine/styles/old_kinds.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "engine/styles/style_makers.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/format_versions.h"

// Uses the kind read from the stream as an index into one of four tables of makers, then lets the
// new object read its own data. The record functions share ReadStyleRecord, which also opens and
// closes the frame. The chunk functions read the kind themselves, so that three of them can catch
// old kinds before ReadStyleChunk turns to the table. For example, kind 2 in `fills` makes a
// CSolidFill, while kind 1 counts as unknown as long as its entry is null.
constinit STYLEMAKERS StyleMakers{
    .fills = {nullptr, nullptr, StyleMake<CFillStyle, CSolidFill>, nullptr, nullptr, nullptr,
              StyleMake<CFillStyle, CNoFill>},
    .lines = {nullptr, nullptr, StyleMake<CLineStyle, CSolidLine>, nullptr,
              StyleMake<CLineStyle, CStrokedLine>, StyleMake<CLineStyle, CNoLine>},
    .lineEnds = {nullptr, StyleMake<CLineEndStyle, CNoLineEnd>, nullptr},
    .effects = {nullptr, nullptr, nullptr, nullptr, StyleMake<CEffectStyle, CNoEffect>}};

namespace
{

// A style that no class can hold is left out, and the stream remembers it.
template <class Style, size_t N> std::unique_ptr<Style>
Create(const std::array<STYLEMAKER<Style>, N>& makers, uint32_t kind, CDocStream& stream)
{
    // The bound is tested first, since a kind from the file may be any number and could index past
    // the table.
    if (kind < N && makers[kind]) return makers[kind]();
    stream.SetIncomplete();
    return nullptr;
}

template <class Style, size_t N>
bool ReadStyleRecord(CDocStream& stream, std::unique_ptr<Style>& style,
                     const std::array<STYLEMAKER<Style>, N>& makers)
{
    style.reset();
    uint32_t record;
    uint8_t kind;
    if (!stream.BeginReadRecord(record, RECORDFRAME_VALUE)) return false;
    bool isRead = stream.ReadValue(kind);
    if (isRead) {
        style = Create(makers, kind, stream);
        // Without a length, nothing tells where a style of an unknown kind ends.
        isRead = style ? style->ReadRecord(stream) : stream.GetFormatVersion() < FORMAT_RECORDS_5;
    }
    // EndReadRecord stands first, so that it is called even when reading the style has failed.
    return stream.EndReadRecord(record) && isRead;
}

template <class Style, size_t N>
bool ReadStyleChunk(CChunkStream& stream, std::unique_ptr<Style>& style,
                    const std::array<STYLEMAKER<Style>, N>& makers, uint16_t kind)
{
    style = Create(makers, kind, stream);
    // The data of an unknown kind is left unread here, and the answer is still true.
    return !style || style->ReadChunk(stream);
}

} // namespace

bool StyleReadFillRecord(CDocStream& stream, std::unique_ptr<CFillStyle>& style)
{
    return ReadStyleRecord(stream, style, StyleMakers.fills);
}

bool StyleReadLineRecord(CDocStream& stream, std::unique_ptr<CLineStyle>& style)
{
    return ReadStyleRecord(stream, style, StyleMakers.lines);
}

bool StyleReadLineEndRecord(CDocStream& stream, std::unique_ptr<CLineEndStyle>& style)
{
    return ReadStyleRecord(stream, style, StyleMakers.lineEnds);
}

bool StyleReadEffectRecord(CDocStream& stream, std::unique_ptr<CEffectStyle>& style)
{
    return ReadStyleRecord(stream, style, StyleMakers.effects);
}

// ---- chunk files: they also hold kinds that are no longer written ----

bool StyleReadFillChunk(CChunkStream& stream, std::unique_ptr<CFillStyle>& style)
{
    style.reset();
    uint16_t kind;
    if (!stream.ReadValue(kind)) return false;
    if (kind != kOldNoneKind) return ReadStyleChunk(stream, style, StyleMakers.fills, kind);
    style = std::make_unique<CNoFill>();
    // The qualified name skips virtual dispatch: after the old kind, only what CFillStyle itself
    // reads is taken, whatever CNoFill may override.
    return style->CFillStyle::ReadChunk(stream);
}

bool StyleReadLineChunk(CChunkStream& stream, std::unique_ptr<CLineStyle>& style)
{
    style.reset();
    uint16_t kind;
    if (!stream.ReadValue(kind)) return false;
    if (kind == kOldStrokedKind) {
        auto line = std::make_unique<CStrokedLine>();
        // Reading comes before the move, which leaves `line` null. A line that failed to read is
        // still handed over, so callers must go by the answer, not by the pointer.
        const bool isRead = line->ReadChunkBody(stream, true);
        style = std::move(line);
        return isRead;
    }
    if (kind != kOldNoneKind) return ReadStyleChunk(stream, style, StyleMakers.lines, kind);
    // Unlike with the old empty fill, nothing is read after the kind.
    style = std::make_unique<CNoLine>();
    return true;
}

bool StyleReadLineEndChunk(CChunkStream& stream, std::unique_ptr<CLineEndStyle>& style)
{
    style.reset();
    uint16_t kind;
    // No old kinds are mapped here; the table decides on each one that could be read.
    return stream.ReadValue(kind) && ReadStyleChunk(stream, style, StyleMakers.lineEnds, kind);
}

bool StyleReadEffectChunk(CChunkStream& stream, std::unique_ptr<CEffectStyle>& style)
{
    style.reset();
    uint16_t kind;
    if (!stream.ReadValue(kind)) return false;
    if (kind != kOldNoneKind) return ReadStyleChunk(stream, style, StyleMakers.effects, kind);
    // As with lines, the old kind is all that is read.
    style = std::make_unique<CNoEffect>();
    return true;
}
