// One paragraph that is broken into lines of one width, without a block around it.
#pragma once

#include "textengine/content/character_codes.h"
#include "textengine/engine_instance.h"
#include "textengine/line/glyph_metrics.h"
#include "textengine/line/line_breaker.h"
#include "textengine/unit_host.h"

#include <string>
#include <vector>

// Builds one node of cells from plain text and measures it afresh for every call of Break, so a
// test may change styles, runs or cells between two calls. LayOut goes one step further and stores
// what Break found as line records in the block.
class CParagraph
{
public:
    // Must stay declared before te, which is built from it.
    CUnitHost host;
    TEINSTANCE te{host};
    TEBLOCK block;
    TENODE node;

    explicit CParagraph(const std::string& text, TESTYLE* style = nullptr)
    {
        node.runs = {{0, style ? style : &host.plain}};
        for (const char character : text) {
            if (character == TE_CH_SOFTHYPHEN) {
                // The last cell closes the paragraph and letters are inserted before it, so
                // end()[-2] is the letter typed last. The soft hyphen becomes a flag on that
                // letter and takes no cell, which means that a letter has to come before it.
                node.cells.end()[-2].flags |= TE_CELL_SOFTHYPHEN;
            } else {
                node.cells.insert(node.cells.end() - 1, TECELL{uint8_t(character), 0, 0});
            }
        }
    }

    struct LINE {
        std::string text;
        TELINESLOT slot;
        TELINERESULT result;
    };
    std::vector<LINE> Break(int32_t width)
    {
        Measure();
        std::vector<LINE> lines;
        TEPARAGRAPHFLOW flow;
        // The count is only a stop for a flow that never reports TE_BREAK_END.
        while (flow.lastKind != TE_BREAK_END && lines.size() < 100000) {
            LINE line;
            line.slot.y = int32_t(lines.size() + 1) * 1000;
            line.slot.width = width;
            line.slot.frameKind = block.frameKind;
            line.result = TeBreakLine(te, node, block, flow, line.slot);
            for (int32_t i = 0; i < line.result.count; ++i) {
                line.text += char(node.cells[size_t(flow.firstCell + i)].code);
            }
            // The breaker reads where and after what kind of break it goes on from the flow, so
            // these three must be moved on before the next call.
            flow.firstCell += line.result.count;
            flow.lastKind = line.result.kind;
            ++flow.lineNumber;
            lines.push_back(line);
        }
        return lines;
    }
    std::string Lines(int32_t width) // each closed by '|', with a '~' where a hyphen is shown
    {
        std::string text;
        for (const LINE& line : Break(width)) {
            text += line.text + (line.result.kind == TE_BREAK_HYPHENATE ? "~|" : "|");
        }
        return text;
    }
    TELINE& LayOut(int32_t width) // into the block; answers the first line
    {
        TeDropBlockLines(te, block, false);
        int32_t firstCell = 0;
        for (LINE& line : Break(width)) {
            TELINE& record = TeNewLineAfter(node, block, block.lastLine);
            // The new record is already in the list, hence Count() - 1 as its index.
            TeCheckLine(record, line.slot, line.result, firstCell,
                        int32_t(block.lines.Count()) - 1);
            firstCell = record.endCell;
        }
        node.firstLine = block.firstLine;
        return *block.firstLine;
    }

private:
    void Measure()
    {
        TeForgetStyle(te, te.measuring.style); // tests change styles in place
        size_t run = 0;
        for (size_t i = 0; i + 1 < node.cells.size(); ++i) {
            // Goes on to the last run that begins at or before this cell: with runs at 0 and 3,
            // cell 2 is measured in the first and cell 3 in the second.
            while (run + 1 < node.runs.size() && node.runs[run + 1].position <= int32_t(i))
                ++run;
            TeSetMeasuringStyle(te, node.runs[run].value);
            const uint16_t code = node.cells[i].code;
            // Cells with these two codes keep the width they have. The closing cell is not reached
            // by the loop.
            if (code != 23 && code != 24) node.cells[i].width = TeCharWidth(te, code);
        }
    }
};
