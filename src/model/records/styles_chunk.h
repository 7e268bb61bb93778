// An object's styles in the chunk form, between the tags 0x800000C0 and 0x800000C1.
#pragma once

#include "model/symbols/style_set.h"

class CChunkStream;

inline constexpr uint32_t kStylesTag = 0x800000C0;
inline constexpr uint32_t kCreatedStyleTag = 0x800000C2; // of a style that holds symbols

// After kStylesTag. Takes the styles of the mask's STYLESLOT bits and passes over others; a style
// that isn't in the block stays as it was.
bool SymReadStylesChunk(CChunkStream& stream, uint32_t mask, STYLESET& styles);
bool SymWriteStylesChunk(CChunkStream& stream, const CLineStyle* line, const CLineEndStyle* lineEnd,
                         const CFillStyle* fill, const CEffectStyle* effect, const FONTREC* font);

// A set without styles leaves no trace.
inline bool SymWriteStylesChunk(CChunkStream& stream, const STYLESET& styles)
{
    return styles.IsEmpty() ||
           SymWriteStylesChunk(stream, styles.line.get(), styles.lineEnd.get(), styles.fill.get(),
                               styles.effect.get(), styles.font.get());
}
