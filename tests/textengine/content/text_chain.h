// Texts written as strings: one node for each line, one letter for each style.
#pragma once

#include "textengine/content/content_node.h"
#include "textengine/content/run_array.h"
#include "textengine/content/text_record.h"
#include "textengine/engine_instance.h"
#include "textengine/unit_host.h"

#include <string>

// Gives the whole text one style. A '/' becomes the paragraph mark 0x12, so it cannot be part of
// the text itself.
inline TENODE& MakeChain(TEINSTANCE& te, const std::string& text, TESTYLE* style)
{
    TETEXTREC record;
    for (const char character : text)
        record.bytes += character == '/' ? '\x12' : character;
    record.runs = {{0, style}};
    return TeBuildChain(te, record);
}

// Keeps just the low byte of each code, which is enough for single-byte text.
inline std::string NodeText(const TENODE& node)
{
    std::string text;
    for (int32_t i = 0; i < node.Length(); ++i)
        text += char(node.cells[size_t(i)].code);
    return text;
}

// An empty last paragraph shows as a trailing '/', and a null chain gives an empty string.
inline std::string ChainText(const TENODE* node) // paragraphs joined by '/'
{
    std::string text;
    for (; node; node = node->next)
        text += NodeText(*node) + (node->next ? "/" : "");
    return text;
}
