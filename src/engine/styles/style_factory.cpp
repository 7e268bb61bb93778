// Both file forms of a style begin with its kind. Each family has a table of creators by kind; the
// empty places are for classes of upper rooms.
#include "engine/styles/style_factory.h"

#include "engine/styles/none_styles.h"
#include "engine/styles/old_kinds.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/format_versions.h"

#include <array>

namespace
{

template <class Style> using Creator = std::unique_ptr<Style> (*)();

template <class Style, class Class> std::unique_ptr<Style> Make()
{
    return std::make_unique<Class>();
}

constinit std::array<Creator<CFillStyle>, FILL_NONE + 1> fillCreators{
    nullptr, nullptr, Make<CFillStyle, CSolidFill>, nullptr,
    nullptr, nullptr, Make<CFillStyle, CNoFill>};
constinit std::array<Creator<CLineStyle>, LINE_NONE + 1> lineCreators{
    nullptr,
    nullptr,
    Make<CLineStyle, CSolidLine>,
    nullptr,
    Make<CLineStyle, CStrokedLine>,
    Make<CLineStyle, CNoLine>};
constinit std::array<Creator<CLineEndStyle>, LINEEND_ARROWHEADS + 1> lineEndCreators{
    nullptr, Make<CLineEndStyle, CNoLineEnd>, nullptr};
constinit std::array<Creator<CEffectStyle>, EFFECT_NONE + 1> effectCreators{
    nullptr, nullptr, nullptr, nullptr, Make<CEffectStyle, CNoEffect>};

// A style that no class can hold is left out, and the stream remembers it.
template <class Style, size_t N> std::unique_ptr<Style>
Create(const std::array<Creator<Style>, N>& creators, uint32_t kind, CDocStream& stream)
{
    if (kind < N && creators[kind]) return creators[kind]();
    stream.SetIncomplete();
    return nullptr;
}

template <class Style, size_t N> bool ReadStyleRecord(CDocStream& stream,
                                                      std::unique_ptr<Style>& style,
                                                      const std::array<Creator<Style>, N>& creators)
{
    style.reset();
    uint32_t record;
    uint8_t kind;
    if (!stream.BeginReadRecord(record, kStyleFraming)) return false;
    bool isRead = stream.ReadValue(kind);
    if (isRead) {
        style = Create(creators, kind, stream);
        // Without a length, nothing tells where a style of an unknown kind ends.
        isRead = style ? style->ReadRecord(stream) : stream.GetFormatVersion() < FORMAT_RECORDS_5;
    }
    return stream.EndReadRecord(record) && isRead;
}

template <class Style, size_t N>
bool ReadStyleChunk(CChunkStream& stream, std::unique_ptr<Style>& style,
                    const std::array<Creator<Style>, N>& creators, uint16_t kind)
{
    style = Create(creators, kind, stream);
    return !style || style->ReadChunk(stream);
}

} // namespace

bool StyleReadFillRecord(CDocStream& stream, std::unique_ptr<CFillStyle>& style)
{
    return ReadStyleRecord(stream, style, fillCreators);
}

bool StyleReadLineRecord(CDocStream& stream, std::unique_ptr<CLineStyle>& style)
{
    return ReadStyleRecord(stream, style, lineCreators);
}

bool StyleReadLineEndRecord(CDocStream& stream, std::unique_ptr<CLineEndStyle>& style)
{
    return ReadStyleRecord(stream, style, lineEndCreators);
}

bool StyleReadEffectRecord(CDocStream& stream, std::unique_ptr<CEffectStyle>& style)
{
    return ReadStyleRecord(stream, style, effectCreators);
}

// ---- chunk files: they also hold kinds that are no longer written ----

bool StyleReadFillChunk(CChunkStream& stream, std::unique_ptr<CFillStyle>& style)
{
    style.reset();
    uint16_t kind;
    if (!stream.ReadValue(kind)) return false;
    if (kind != kOldNoneKind) return ReadStyleChunk(stream, style, fillCreators, kind);
    style = std::make_unique<CNoFill>();
    return style->CFillStyle::ReadChunk(stream);
}

bool StyleReadLineChunk(CChunkStream& stream, std::unique_ptr<CLineStyle>& style)
{
    style.reset();
    uint16_t kind;
    if (!stream.ReadValue(kind)) return false;
    if (kind == kOldStrokedKind) {
        auto line = std::make_unique<CStrokedLine>();
        const bool isRead = line->ReadChunkBody(stream, true);
        style = std::move(line);
        return isRead;
    }
    if (kind != kOldNoneKind) return ReadStyleChunk(stream, style, lineCreators, kind);
    style = std::make_unique<CNoLine>();
    return true;
}

bool StyleReadLineEndChunk(CChunkStream& stream, std::unique_ptr<CLineEndStyle>& style)
{
    style.reset();
    uint16_t kind;
    return stream.ReadValue(kind) && ReadStyleChunk(stream, style, lineEndCreators, kind);
}

bool StyleReadEffectChunk(CChunkStream& stream, std::unique_ptr<CEffectStyle>& style)
{
    style.reset();
    uint16_t kind;
    if (!stream.ReadValue(kind)) return false;
    if (kind != kOldNoneKind) return ReadStyleChunk(stream, style, effectCreators, kind);
    style = std::make_unique<CNoEffect>();
    return true;
}

void StyleRegisterFill(uint32_t kind, std::unique_ptr<CFillStyle> (*create)())
{
    fillCreators[kind] = create;
}

void StyleRegisterLineEnd(uint32_t kind, std::unique_ptr<CLineEndStyle> (*create)())
{
    lineEndCreators[kind] = create;
}

void StyleRegisterEffect(uint32_t kind, std::unique_ptr<CEffectStyle> (*create)())
{
    effectCreators[kind] = create;
}
