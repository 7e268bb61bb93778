// Styles out of both file forms. A factory reads the kind, makes the object and lets it read the
// rest.
#pragma once

#include "engine/styles/effect_style.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/line_end_style.h"
#include "engine/styles/line_style.h"

// Answers true with no style for a kind that nobody knows; `style` is always replaced.
bool StyleReadFillRecord(CDocStream& stream, std::unique_ptr<CFillStyle>& style);
bool StyleReadLineRecord(CDocStream& stream, std::unique_ptr<CLineStyle>& style);
bool StyleReadLineEndRecord(CDocStream& stream, std::unique_ptr<CLineEndStyle>& style);
bool StyleReadEffectRecord(CDocStream& stream, std::unique_ptr<CEffectStyle>& style);

bool StyleReadFillChunk(CChunkStream& stream, std::unique_ptr<CFillStyle>& style);
bool StyleReadLineChunk(CChunkStream& stream, std::unique_ptr<CLineStyle>& style);
bool StyleReadLineEndChunk(CChunkStream& stream, std::unique_ptr<CLineEndStyle>& style);
bool StyleReadEffectChunk(CChunkStream& stream, std::unique_ptr<CEffectStyle>& style);
