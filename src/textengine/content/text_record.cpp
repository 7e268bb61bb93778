/*
 * Turns a chain of nodes into one string of bytes with runs over it, and such a text back into
 * nodes. TeChainText walks the cells and lets Append open a run wherever the value changes. The
 * other way, one CTextReader serves the whole text: it keeps its place in bytes and runs, so that
 * each ReadParagraph goes on where the last one stopped. TeBuildChain makes new nodes for the
 * paragraphs; TeRefillChain first uses those it is given.
 */
#include "textengine/content/text_record.h"

#include "textengine/content/character_codes.h"
#include "textengine/content/content_node.h"
#include "textengine/content/run_array.h"
#include "textengine/engine_instance.h"

#include <algorithm>

namespace
{

void Append(TETEXTREC& text, uint8_t byte, TESTYLE* value)
{
    if (text.runs.empty() || text.runs.back().value != value) {
        text.runs.push_back({int32_t(text.bytes.size()), value});
    }
    text.bytes += char(byte);
}

class CTextReader
{
public:
    CTextReader(TEINSTANCE& te, const TETEXTREC& text) : te(te), text(text) {}

    // Fills an empty node. False when the text ended and not a paragraph.
    bool ReadParagraph(TENODE& node)
    {
        node.runs.clear();
        node.flags |= TE_NODE_MEASURE | TE_NODE_CHANGED;
        const size_t end = text.bytes.find(char(TE_CH_PARAGRAPH), position);
        node.cells.reserve(std::min(end, text.bytes.size()) - position + 1);
        bool endsParagraph = false;
        // Asked before the loop too, for a text that has already ended: the empty node still gets
        // a value.
        TESTYLE* value = Value();
        while (position < text.bytes.size() && !endsParagraph) {
            value = Value();
            uint16_t code = NextByte();
            if (code == TE_CH_PARAGRAPH) {
                endsParagraph = true;
            } else if (code == TE_CH_SOFTHYPHEN) {
                // The mark becomes a flag of the character before it, the last but one cell
                // because of the closing cell. At a paragraph's start there is none, and the mark
                // is dropped.
                if (node.Length() > 0) node.cells.end()[-2].flags |= TE_CELL_SOFTHYPHEN;
            } else if (code != 0) {
                // The second byte goes into the high half: 0x81, 0x40 becomes 0x4081, which
                // TeChainText writes as 0x81, 0x40 again.
                if (IsLeadByte(code, value)) code |= uint16_t(NextByte() << 8);
                if (node.runs.empty() || node.runs.back().value != value) {
                    node.runs.push_back({node.Length(), value});
                }
                // The closing cell takes the character, and a new one behind it keeps Length()
                // right.
                node.cells.back().code = code;
                node.cells.emplace_back();
            }
        }
        if (node.runs.empty()) node.runs.push_back({0, value}); // that of the paragraph's end
        return endsParagraph;
    }

private:
    TESTYLE* Value() // of the next byte; at the end, of what would follow
    {
        while (run + 1 < text.runs.size() && text.runs[run + 1].position <= int64_t(position))
            ++run;
        return text.runs.empty() ? nullptr : text.runs[run].value;
    }

    uint8_t NextByte() { return uint8_t(text.bytes[position++]); }

    bool IsLeadByte(uint16_t code, TESTYLE* value) const
    {
        return position < text.bytes.size() && IsDBCSLeadByte(uint8_t(code)) && value &&
               te.host.IsDoubleByte(value);
    }

    TEINSTANCE& te;
    const TETEXTREC& text;
    size_t position = 0;
    size_t run = 0;
};

} // namespace

TETEXTREC TeChainText(const TENODE* chain)
{
    TETEXTREC text;
    for (; chain; chain = chain->next) {
        size_t run = 0;
        for (int32_t i = 0; i < chain->Length(); ++i) {
            while (run + 1 < chain->runs.size() && chain->runs[run + 1].position <= i)
                ++run;
            const uint16_t code = chain->cells[size_t(i)].code;
            Append(text, uint8_t(code), chain->runs[run].value);
            if (code >= 256) Append(text, uint8_t(code >> 8), chain->runs[run].value);
        }
        Append(text, TE_CH_PARAGRAPH, TeNodeLastRunValue(*chain));
    }
    return text;
}

TENODE& TeBuildChain(TEINSTANCE& te, const TETEXTREC& text)
{
    CTextReader reader(te, text);
    TENODE& first = TeNewNode(te, nullptr, nullptr, 0);
    TENODE* node = &first;
    // A paragraph end calls for another node: "a", 18, "b" gives two nodes, and so does "a", 18,
    // the second one empty.
    while (reader.ReadParagraph(*node))
        node = &TeNewNode(te, nullptr, node, node->nodeNumber + 1);
    return first;
}

TENODE& TeRefillChain(TEINSTANCE& te, TENODE* chain, const TETEXTREC& text)
{
    CTextReader reader(te, text);
    TENODE& first = chain ? *chain : TeNewNode(te, te.insertStyle, nullptr, 0);
    TENODE* node = &first;
    for (;;) {
        // ReadParagraph clears the runs but appends to the cells, so the old characters must go
        // first.
        node->cells.assign(1, {});
        if (!reader.ReadParagraph(*node)) break;
        node = node->next ? node->next : &TeNewNode(te, te.insertStyle, node, node->nodeNumber + 1);
    }
    // node is the last one filled; unlinking its successor brings the next one left over to
    // node->next.
    while (node->next) {
        TENODE& left = *node->next;
        TeUnlinkNode(te, left);
        TeFreeNode(te, left);
    }
    return first;
}
