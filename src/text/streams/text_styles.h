// The styles of a text in the chunk form, where two blocks of styles follow each other: one with
// nothing but a fill holds what is behind the letters.
#pragma once

#include "model/records/styles_chunk.h"
#include "text/format/run_style.h"

inline bool TxtReadStylesChunk(CChunkStream& stream, TEXTFORMAT& format) // behind kStylesTag
{
    STYLESET read;
    if (!SymReadStylesChunk(stream, STYLE_ALL & ~STYLE_LINE_END, read)) return false;
    const bool isBackground = read.fill && !read.line && !read.effect && !read.font;
    (isBackground ? format.background : format.styles) = std::move(read);
    return true;
}
