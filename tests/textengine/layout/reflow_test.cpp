/*
 * Lays out paragraphs in chains of linked blocks and compares the lines, their baselines and the
 * reported damage with what is expected. A CFlowingText holds the paragraphs as nodes, the blocks
 * they flow through and the host with its plain style; the tests change nodes and runs directly,
 * start a layout and read the result back. In the line strings '|' ends a line and '/' goes on to
 * the next block. The random test edits one text again and again and holds it against another laid
 * out from scratch, so that anything stale from earlier layouts shows up as a difference.
 */
#include "textengine/layout/reflow.h"

#include "textengine/arithmetic.h"
#include "textengine/layout/damage_list.h"
#include "textengine/layout/flowing_text.h"
#include "textengine/region/region_picture.h"

#include <gtest/gtest.h>

#include <random>

using BASELINES = std::vector<int32_t>;

namespace
{

// Frames of all kinds that a text may flow through.
void AddBlocks(CFlowingText& text, int kind)
{
    const auto add = [&](int32_t width, int32_t height, int32_t fitMode = 0) -> TEBLOCK& {
        TEBLOCK& block = text.AddBlock(width, height);
        block.fitMode = fitMode;
        return block;
    };
    const auto addRegion = [&](const PICTURE& picture) {
        // A picture row is 4 units high, so this factor and the one given to RegionOf have to
        // agree: 6000 rows make a block 24000 high.
        TEBLOCK& block = text.AddBlock(int32_t(picture[0].size()), int32_t(picture.size()) * 4);
        block.frameKind = TE_FRAME_REGION;
        block.region = std::make_shared<TEREGION>(RegionOf(picture, 4));
    };
    switch (kind) {
    case 0:
        // The widths differ along the chain, so a line that moves across the end of a block may
        // have to be broken anew.
        add(20, 10000);
        add(12, 20000);
        add(20, 99999);
        break;
    case 1:
        add(16, 9000, TE_FIT_BOTTOM);
        add(16, 9000, TE_FIT_SPREAD);
        add(16, 9000, TE_FIT_CENTRE);
        break;
    case 2:
        text.AddBlock(14, 1, TE_FRAME_AUTO_HEIGHT);
        break;
    case 3:
        text.AddBlock(1, 1, TE_FRAME_AUTO_HEIGHT | TE_FRAME_AUTO_WIDTH);
        break;
    case 4:
        addRegion(PICTURE(6000, "..####################.....##############"));
        addRegion(PICTURE(9000, "############"));
        break;
    }
}

// Gives one rectangle around the damage of this block, and a default one if it has none. It is
// coarser than the list: what lies between two damaged pieces counts as covered too.
TERECT Sum(const TEDAMAGES& damages, const TEBLOCK& block)
{
    TERECT sum;
    for (const TEDAMAGE& damage : damages) {
        if (damage.block == &block) sum = TeRectUnion(sum, damage.damageRect);
    }
    return sum;
}

} // namespace

TEST(Reflow, FlowsParagraphsThroughLinkedBlocks)
{
    // The first line of a block needs 1000 units and the next one 1200 more. So a height of 2200
    // holds two lines, 2199 sends the second one on, and 999 holds none. Text that finds no room
    // in the last block is missing from the result.
    const struct {
        std::vector<std::string> paragraphs;
        std::vector<SIZE> blocks;
        const char* lines;
    } cases[] = {
        {{"one two three", "", "four"}, {{8, 9999}}, "one two |three||four|"},
        {{"one two three", "four"}, {{8, 2200}, {5, 9999}}, "one two |three|/four|"},
        {{"one two three", "four"}, {{8, 2199}, {5, 9999}}, "one two |/three|four|"},
        {{"one two three", "four"}, {{8, 2200}}, "one two |three|"},
        {{"one two three", "four"}, {{8, 999}, {5, 1000}}, "/one |"}, // too low for any line
        {{"one\vtwo", "three"}, {{8, 9999}, {8, 9999}}, "one\v|/two|three|"},
        {{"one\v"}, {{8, 9999}}, "one\v|"},
    };
    for (const auto& test : cases) {
        CFlowingText text(test.paragraphs);
        for (const SIZE& size : test.blocks)
            text.AddBlock(size.cx, size.cy);
        EXPECT_EQ(text.Layout(), test.lines);
    }
}

TEST(Reflow, SetsBaselinesByLineHeightsAndGaps)
{
    CFlowingText text({"aa bb cc", "dd ee"});
    UNITSTYLE tall, spaced;
    tall.format.fontSize = 3000;
    tall.format.lineHeight = 3600;
    spaced.format.gapBefore = 5000;
    spaced.format.gapAfter = 700;
    // Three units hold one word of two letters, the blank behind it taking no room, so the two
    // paragraphs make five lines.
    TEBLOCK& block = text.AddBlock(3, 99999);
    text.Layout();
    EXPECT_EQ(text.Baselines(block), (BASELINES{1000, 2200, 3400, 4600, 5800}));

    // A line is as high as its tallest style, but the first one of a block stays at its top.
    text.nodes[0]->runs = {{0, &text.host.plain}, {1, &tall}, {2, &text.host.plain}, {4, &tall}};
    // The runs were replaced directly in the node, so the flag has to ask for new measures before
    // the next layout.
    text.nodes[0]->flags |= TE_NODE_MEASURE;
    text.Layout();
    EXPECT_EQ(text.Baselines(block), (BASELINES{1000, 4600, 8200, 9400, 10600}));

    text.nodes[0]->runs = {{0, &spaced}};
    text.nodes[0]->flags |= TE_NODE_MEASURE;
    text.nodes[1]->runs = {{0, &spaced}};
    text.nodes[1]->flags |= TE_NODE_MEASURE;
    text.Layout();
    // From 3400 to 9100 it is 5700, the gap of 700 after the first paragraph and the 5000 before
    // the second; the line height of 1200 is not added to them. The gap before the first paragraph
    // does not move its baseline.
    EXPECT_EQ(text.Baselines(block), (BASELINES{1000, 2200, 3400, 9100, 10300}));
}

// Whatever was edited: the text stands as if it had been laid out at once, and what looks different
// is in the damage.
TEST(Reflow, LaysOutChangesAsIfEverythingWereNew)
{
    std::mt19937 random(3);
    const auto makeText = [&] {
        std::string text;
        for (size_t words = random() % 12; words > 0; --words)
            text += std::string(1 + random() % 9, char('a' + random() % 26)) + ' ';
        return text;
    };
    for (int round = 0; round < 60; ++round) {
        const int kind = round % 5;
        std::vector<std::string> paragraphs(1 + random() % 12);
        for (std::string& paragraph : paragraphs)
            paragraph = makeText();
        CFlowingText text(paragraphs);
        // Copied before the alignment is drawn, so this style keeps the default one.
        UNITSTYLE tall = text.host.plain;
        tall.format.fontSize = 2000;
        tall.format.lineHeight = 2500;
        text.host.plain.format.alignment = uint16_t(random() % 4);
        AddBlocks(text, kind);
        text.Layout();

        for (int edit = 0; edit < 20; ++edit) {
            // Has to be read before the edit, as the layout changes the lines of these same
            // blocks.
            std::vector<std::vector<SHOWNLINE>> before;
            for (const TEBLOCK* block : text.blocks)
                before.push_back(text.ShownLines(*block));
            const size_t changed = random() % paragraphs.size();
            paragraphs[changed] = makeText();
            text.SetText(changed, paragraphs[changed]);
            text.nodes[changed]->runs = {{0, &text.host.plain}};
            // The paragraph may be shorter than 5 letters or empty, so runs that start behind the
            // end of the text occur too.
            if (random() % 4 == 0) text.nodes[changed]->runs.push_back({5, &tall});
            text.te.damage.clear();
            // Both ways must lead to the same lines: laying out the whole chain again, or starting
            // from the one node that changed.
            if (edit % 2) {
                TeLayoutChain(text.te, *text.blocks[0]);
            } else {
                TeReflow(text.te, *text.blocks[0], text.nodes[changed], text.nodes[changed]);
            }

            CFlowingText fresh(paragraphs);
            fresh.host.plain = text.host.plain;
            for (size_t i = 0; i < paragraphs.size(); ++i) {
                fresh.nodes[i]->runs = text.nodes[i]->runs;
                // The copied runs still point to the plain style of the other text's host; the
                // first is led to the fresh one. The tall style is shared and outlives both texts.
                fresh.nodes[i]->runs[0].value = &fresh.host.plain;
            }
            AddBlocks(fresh, kind);
            fresh.Layout();
            ASSERT_EQ(text.Lines(), fresh.Lines()) << round << ' ' << edit;
            for (size_t i = 0; i < text.blocks.size(); ++i) {
                const auto now = text.ShownLines(*text.blocks[i]);
                ASSERT_EQ(now, text.ShownLines(*fresh.blocks[i])) << round << ' ' << edit;
                ASSERT_EQ(text.blocks[i]->width, fresh.blocks[i]->width);
                ASSERT_EQ(text.blocks[i]->height, fresh.blocks[i]->height);
                ASSERT_EQ(TeTextBounds(*text.blocks[i]), TeTextBounds(*fresh.blocks[i]));
                const TERECT damage = Sum(text.te.damage, *text.blocks[i]);
                // Compared in both directions: a line that is new must be in the damage to be
                // drawn, and one that has gone must be there to be wiped out.
                for (const auto& [lines, others] : {std::pair(now, before[i]), {before[i], now}}) {
                    for (const SHOWNLINE& line : lines) {
                        if (line.rect.width == 0) continue;
                        if (std::ranges::find(others, line) != others.end()) continue;
                        // The union stays the same just when the line's rectangle lies within the
                        // damage.
                        ASSERT_EQ(TeRectUnion(damage, line.rect), damage)
                            << round << ' ' << edit << line.text;
                    }
                }
            }
        }
    }
}
