// A text that flows through blocks, in an engine whose letters are one unit wide.
#pragma once

#include "textengine/engine_instance.h"
#include "textengine/layout/reflow.h"
#include "textengine/layout/text_block.h"
#include "textengine/line/line_record.h"
#include "textengine/linked_objects.h"
#include "textengine/unit_host.h"

#include <string>
#include <vector>

struct SHOWNLINE { // all that is seen of a line
    std::string text;
    TERECT rect;
    int32_t x, y, width, letterSpacing;

    // All members are compared, so lines with equal text still differ when one has moved or is
    // spaced otherwise.
    bool operator==(const SHOWNLINE&) const = default;
};

class CFlowingText
{
public:
    // The host has to stand before the engine, which is initialised with it: members are built in
    // this order and destroyed in reverse.
    CUnitHost host;
    TEINSTANCE te{host};
    // The vectors only point to objects made in the engine, and nothing here takes out those that
    // it destroys.
    std::vector<TEBLOCK*> blocks;
    std::vector<TENODE*> nodes;

    explicit CFlowingText(const std::vector<std::string>& paragraphs)
    {
        for (const std::string& text : paragraphs) {
            TENODE& node = te.nodes.Make();
            if (!nodes.empty()) TeInsertListAfter(*nodes.back(), node);
            // The number is taken before the node joins the vector, so the first paragraph gets 0.
            node.nodeNumber = int32_t(nodes.size());
            node.runs = {{0, &host.plain}};
            nodes.push_back(&node);
            SetText(nodes.size() - 1, text);
        }
    }

    void SetText(size_t node, const std::string& text)
    {
        std::vector<TECELL>& cells = nodes[node]->cells;
        cells.clear();
        for (const char character : text)
            cells.push_back({uint8_t(character), 0, 0});
        // An empty cell closes each paragraph, so even one without letters has a cell.
        cells.push_back({});
        // The cells come in without widths; the flag has the next layout measure them. The runs
        // stay as they were.
        nodes[node]->flags |= TE_NODE_MEASURE;
    }

    // The next block of the chain.
    TEBLOCK& AddBlock(int32_t width, int32_t height, uint32_t frameKind = TE_FRAME_FIXED)
    {
        TEBLOCK& block = TeNewBlock(te, nullptr, width, height);
        block.frameKind = frameKind;
        // Each block points to the first paragraph of the whole text, not to the one it begins
        // with.
        block.content = nodes.empty() ? nullptr : nodes[0];
        block.chainIndex = int32_t(blocks.size());
        if (!blocks.empty()) TeInsertListAfter(*blocks.back(), block);
        blocks.push_back(&block);
        return block;
    }

    // Lays out what changed. Answers the lines of all blocks, which a '/' parts.
    std::string Layout()
    {
        // Damage of earlier calls would mix with that of this layout. At least one block must have
        // been added.
        te.damage.clear();
        TeLayoutChain(te, *blocks[0]);
        return Lines();
    }
    std::string Lines() const
    {
        std::string text;
        for (const TEBLOCK* block : blocks)
            text += (block == blocks[0] ? "" : "/") + BlockText(*block);
        return text;
    }

    static std::vector<SHOWNLINE> ShownLines(const TEBLOCK& block)
    {
        std::vector<SHOWNLINE> lines;
        for (const TELINE* line = block.firstLine; line; line = line->next) {
            // Here y includes the line's shift, which Baselines leaves out.
            lines.push_back({LineText(*line), TeLineRect(*line), line->x, line->y + line->shift,
                             line->lineWidth, line->letterSpacing});
        }
        return lines;
    }
    static std::vector<int32_t> Baselines(const TEBLOCK& block)
    {
        std::vector<int32_t> baselines;
        for (const TELINE* line = block.firstLine; line; line = line->next)
            baselines.push_back(line->y);
        return baselines;
    }
};
