/*
 * Turns a stream of bytes into a chain of nodes in one style, one for each paragraph, and the text
 * of a node back into bytes.
 */
#include "textengine/content/plain_text.h"

#include "textengine/content/character_classes.h"
#include "textengine/content/character_codes.h"
#include "textengine/content/content_node.h"
#include "textengine/engine_instance.h"

namespace
{

// Fills an empty node. False when the text ended and not a paragraph.
bool ReadParagraph(TENODE& node, bool isDoubleByte, const TEBYTESOURCE& source)
{
    uint8_t byte;
    while (source(byte)) {
        if (byte == TE_CH_PARAGRAPH) return true;
        uint16_t code = byte;
        uint8_t second;
        // The lead byte is the low one: 0x81, 0x41 becomes 0x4181. TePlainText writes them in the
        // same order.
        if (isDoubleByte && IsDBCSLeadByte(byte) && source(second)) code |= uint16_t(second << 8);
        const bool isNothing = code < 256 && TeCharClass(code) == 0;
        // The last cell is an empty end mark, so the last character is at -2. Of "a---b" only
        // "a-b" remains.
        const bool repeatsHyphen =
            code == TE_CH_MINUS && node.Length() > 0 && node.cells.end()[-2].code == TE_CH_MINUS;
        if (isNothing || repeatsHyphen) continue;
        // The character takes the place of the end mark, and a new one follows.
        node.cells.back().code = code;
        node.cells.emplace_back();
    }
    return false;
}

} // namespace

TENODE& TeReadPlainText(TEINSTANCE& te, TESTYLE* style, const TEBYTESOURCE& source)
{
    const bool isDoubleByte = style && te.host.IsDoubleByte(style);
    TENODE& first = TeNewNode(te, style, nullptr, 0);
    TENODE* node = &first;
    // A paragraph code at the very end leaves an empty last node; an empty source gives one empty
    // node.
    while (ReadParagraph(*node, isDoubleByte, source)) {
        node = &TeNewNode(te, style, node, node->nodeNumber + 1);
    }
    return first;
}

std::string TePlainText(const TENODE& node)
{
    std::string text;
    for (int32_t i = 0; i < node.Length(); ++i) {
        const uint16_t code = node.cells[size_t(i)].code;
        if (code < 32 && code != TE_CH_TAB && code != TE_CH_LINEBREAK) continue;
        text += char(code);
        if (code >= 256) text += char(code >> 8);
    }
    return text;
}
