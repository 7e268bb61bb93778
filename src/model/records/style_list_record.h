// An object's styles in the record form: a list of those that it has, each behind a code.
#pragma once

#include "model/symbols/style_set.h"

class CDocStream;

// Takes the styles of the mask's STYLESLOT bits and drops others; a style that isn't in the list
// stays as it was.
bool SymReadStylesRecord(CDocStream& stream, uint32_t mask, STYLESET& styles);
bool SymWriteStylesRecord(CDocStream& stream, const CLineStyle* line, const CLineEndStyle* lineEnd,
                          const CFillStyle* fill, const CEffectStyle* effect, const FONTREC* font);

inline bool SymWriteStylesRecord(CDocStream& stream, const STYLESET& styles)
{
    return SymWriteStylesRecord(stream, styles.line.get(), styles.lineEnd.get(), styles.fill.get(),
                                styles.effect.get(), styles.font.get());
}
