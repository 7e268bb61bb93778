// The styles that draw nothing, and how chunk files hold them: with a carried word of 0 they are
// written in their oldest form, kind 1 without the word.
#include "engine/styles/none_styles.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/old_kinds.h"
#include "storage/stream/chunk_stream.h"

namespace
{

// For lines and effects, where the word directly follows the kind. A line with word 0 becomes the
// single value 1; with word 7 it becomes 5, then 7.
bool WriteKindAndWord(CChunkStream& stream, uint32_t kind, uint16_t carriedWord)
{
    if (carriedWord == 0) return stream.WriteValue(uint16_t(kOldNoneKind));
    return stream.WriteValue(uint16_t(kind)) && stream.WriteValue(carriedWord);
}

// Must agree with the writers: a word of 0 is left out and takes no bytes, any other takes 2.
constexpr uint32_t GetWordSize(uint16_t carriedWord)
{
    return carriedWord == 0 ? 0 : sizeof carriedWord;
}

} // namespace

std::unique_ptr<CFillStyle> CNoFill::Clone() const
{
    return std::make_unique<CNoFill>(*this);
}

// A white box with a cross. The context keeps the white fill and the hairline.
void CNoFill::FillRect(CRenderContext& context, RECT& box, CLineStyle* line)
{
    context.SetFillStyle(GreWhiteFill, false);
    context.SetLineStyle(line ? line : GreBlackHairline, true);
    // The corners of the cross are taken from the box below, so it has to hold model coordinates
    // by then.
    CoordMapDeviceToModelRect(context, box);
    context.DrawRect(box);

    // The frame may have used the caller's line; the cross is drawn with the hairline in any case.
    context.SetLineStyle(GreBlackHairline, false);
    const POINT falling[] = {{box.left, box.top}, {box.right, box.bottom}};
    const POINT rising[] = {{box.right, box.top}, {box.left, box.bottom}};
    context.DrawPolyline(falling, false);
    context.DrawPolyline(rising, false);
}

uint32_t CNoFill::GetChunkSize() const
{
    return CFillStyle::GetChunkSize() + GetWordSize(carriedWord);
}

// Expects a word after the rule, so it fits the newer form alone; a chunk of kind 1 ends with the
// rule.
bool CNoFill::ReadChunk(CChunkStream& stream)
{
    return CFillStyle::ReadChunk(stream) && stream.ReadValue(carriedWord);
}

// The rule is kept in both forms and stands between kind and word, which is why WriteKindAndWord
// doesn't serve here. Rule 2 with word 0 gives 1, 2; with word 7 it gives 6, 2, 7.
bool CNoFill::WriteChunk(CChunkStream& stream) const
{
    if (carriedWord != 0) return CFillStyle::WriteChunk(stream) && stream.WriteValue(carriedWord);
    return stream.WriteValue(uint16_t(kOldNoneKind)) && stream.WriteValue(uint16_t(rule));
}

// The copy takes over the carried word and shares the style around instead of duplicating it.
std::unique_ptr<CLineStyle> CNoLine::Clone() const
{
    return std::make_unique<CNoLine>(*this);
}

uint32_t CNoLine::GetChunkSize() const
{
    return CLineStyle::GetChunkSize() + GetWordSize(carriedWord);
}

bool CNoLine::ReadChunk(CChunkStream& stream)
{
    return stream.ReadValue(carriedWord);
}

bool CNoLine::WriteChunk(CChunkStream& stream) const
{
    return WriteKindAndWord(stream, kind, carriedWord);
}

std::unique_ptr<CLineEndStyle> CNoLineEnd::Clone() const
{
    return std::make_unique<CNoLineEnd>(*this);
}

std::unique_ptr<CEffectStyle> CNoEffect::Clone() const
{
    return std::make_unique<CNoEffect>(*this);
}

uint32_t CNoEffect::GetChunkSize() const
{
    return CEffectStyle::GetChunkSize() + GetWordSize(carriedWord);
}

// Like the line's reader, it needs the form with a word: kind 1 has nothing left to read.
bool CNoEffect::ReadChunk(CChunkStream& stream)
{
    return stream.ReadValue(carriedWord);
}

bool CNoEffect::WriteChunk(CChunkStream& stream) const
{
    return WriteKindAndWord(stream, kind, carriedWord);
}
