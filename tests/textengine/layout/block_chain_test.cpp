/*
 * Checks what becomes of a text when the blocks that show it are destroyed, unlinked, split,
 * joined, copied or turned. Each test starts from three linked blocks, filled completely by six
 * short lines, and compares two kinds of strings after its calls: the stored paragraphs from
 * TextOf and the shown lines from Lines or BlockText. In the latter '|' closes a line and '/'
 * parts the blocks, so text that is kept but finds no room appears only in the former. The
 * fixture's vector of blocks doesn't follow the engine, so a test that takes a block out of the
 * chain or puts one in changes the vector itself before it asks for Lines.
 */
#include "textengine/layout/block_chain.h"

#include "textengine/layout/flowing_text.h"
#include "textengine/region/region_picture.h"
#include "textengine/text_engine.h"

#include <gtest/gtest.h>

namespace
{

// The paragraphs of a block's chain, each closed by '|'.
std::string TextOf(const TEBLOCK& block)
{
    std::string text;
    // The content is the first paragraph of the whole chain, whichever of its blocks is asked.
    for (const TENODE* node = block.content; node; node = node->next) {
        // Length() leaves out the empty cell that ends a paragraph, so no byte 0 gets into the
        // string.
        for (int32_t i = 0; i < node->Length(); ++i)
            text += char(node->cells[size_t(i)].code);
        text += '|';
    }
    return text;
}

// Three blocks, each with room for two short lines.
struct CHAIN : CFlowingText {
    TEDAMAGES damage;

    CHAIN() : CFlowingText({"aa", "bb cc dd", "ee", "ff"})
    {
        // The first baseline lies at 1000 and the next 1200 lower, at 2200, which is just the
        // height; a third line would need 3400.
        for (int i = 0; i < 3; ++i)
            AddBlock(3, 2200);
        Layout();
        EXPECT_EQ(Lines(), "aa|bb |/cc |dd|/ee|ff|");
    }
};

} // namespace

TEST(BlockChain, LosesTheTextThatADestroyedBlockShows)
{
    // A paragraph that crosses the border of the destroyed block loses only the lines shown there:
    // without block 1, "bb cc dd" becomes "bb ".
    const struct {
        size_t destroyed;
        const char *text, *lines;
    } cases[] = {
        {0, "cc dd|ee|ff|", "cc |dd|/ee|ff|"},
        {1, "aa|bb |ee|ff|", "aa|bb |/ee|ff|"},
        {2, "aa|bb cc dd|", "aa|bb |/cc |dd|"},
    };
    for (const auto& test : cases) {
        CHAIN chain;
        EXPECT_EQ(TeDestroyBlock(chain.te, chain.blocks[test.destroyed], chain.damage), TE_OK);
        // Lines walks this vector, so the destroyed block has to leave it first.
        chain.blocks.erase(chain.blocks.begin() + ptrdiff_t(test.destroyed));
        EXPECT_EQ(TextOf(*chain.blocks[0]), test.text);
        EXPECT_EQ(chain.Lines(), test.lines);
        // The blocks that stay are numbered anew and still share one first paragraph, even when
        // the old first one went with block 0.
        EXPECT_EQ(chain.blocks[1]->chainIndex, 1);
        EXPECT_EQ(chain.blocks[1]->content, chain.blocks[0]->content);
    }
}

TEST(BlockChain, KeepsTheTextOfBlocksThatLeaveIt)
{
    for (const bool isRemoved : {false, true}) {
        CHAIN chain;
        TEBLOCK& left = *chain.blocks[0];
        const auto leave = isRemoved ? TeRemoveBlock : TeUnlinkBlock;
        EXPECT_EQ(leave(chain.te, &left, chain.damage), TE_OK);
        // Only an unlinked block is looked at afterwards: it still exists, but without text.
        if (!isRemoved) {
            EXPECT_EQ(left.content, nullptr);
            EXPECT_EQ(BlockText(left), "");
        }
        chain.blocks.erase(chain.blocks.begin());
        // Two blocks have room for four lines, so "ee" and "ff" are no longer shown, yet they stay
        // in the text.
        EXPECT_EQ(TextOf(*chain.blocks[0]), "aa|bb cc dd|ee|ff|");
        EXPECT_EQ(chain.Lines(), "aa|bb |/cc |dd|");
    }

    CFlowingText alone({"aa"});
    TEDAMAGES damage;
    TEBLOCK& block = alone.AddBlock(3, 2200);
    // With no other block to take over the text, the removal is refused and the block stays;
    // destroying it takes the paragraphs along.
    EXPECT_EQ(TeRemoveBlock(alone.te, &block, damage), TE_ERR_LINK);
    EXPECT_EQ(TeDestroyBlock(alone.te, &block, damage), TE_OK);
    EXPECT_EQ(alone.te.nodes.Count(), 0u);
    EXPECT_EQ(TeDestroyBlock(alone.te, &block, damage), TE_ERR_KIND);
}

TEST(BlockChain, SplitsWhereTheSecondBlockBegins)
{
    CHAIN chain;
    TEBLOCK &first = *chain.blocks[0], &second = *chain.blocks[1];
    // The order counts: the block at which the chain is cut must come behind the other.
    EXPECT_EQ(TeSplitBlockChain(chain.te, &second, &first, chain.damage), TE_ERR_LINK);
    // The cut falls inside a paragraph, so "cc dd" becomes one of its own at the head of the
    // second chain, where nodes and blocks count from 0 again.
    EXPECT_EQ(TeSplitBlockChain(chain.te, &first, &second, chain.damage), TE_OK);
    EXPECT_EQ(TextOf(first), "aa|bb |");
    EXPECT_EQ(TextOf(second), "cc dd|ee|ff|");
    EXPECT_EQ(chain.Lines(), "aa|bb |/cc |dd|/ee|ff|");
    EXPECT_EQ(second.content->nodeNumber, 0);
    EXPECT_EQ(chain.blocks[2]->chainIndex, 1);

    // And joined again, first as paragraphs of their own.
    EXPECT_EQ(TeLinkBlocks(chain.te, &first, chain.blocks[2], chain.damage), TE_ERR_LINK);
    EXPECT_EQ(TeLinkBlocks(chain.te, &first, &second, chain.damage), TE_OK);
    EXPECT_EQ(TextOf(first), "aa|bb |cc dd|ee|ff|");
    EXPECT_EQ(chain.Lines(), "aa|bb |/cc |dd|/ee|ff|");
    // Both are in one chain by now, so they can't be linked again.
    EXPECT_EQ(TeLinkBlocks(chain.te, &first, &second, chain.damage), TE_ERR_LINK);
    EXPECT_EQ(TeSplitBlockChain(chain.te, &first, &second, chain.damage), TE_OK);
    // This form merges the paragraphs that meet at the seam, "bb " and "cc dd", and so gives back
    // the text from before the first split.
    EXPECT_EQ(TeLinkBlocksJoin(chain.te, &first, &second, chain.damage), TE_OK);
    EXPECT_EQ(TextOf(first), "aa|bb cc dd|ee|ff|");
    EXPECT_EQ(chain.Lines(), "aa|bb |/cc |dd|/ee|ff|");
}

TEST(BlockChain, TakesBlocksInBetween)
{
    CHAIN chain;
    CFlowingText& text = chain;
    TEBLOCK* added;
    ASSERT_EQ(TeCreateBlock(text.te, nullptr, added, 3, 2200), TE_OK);
    TENODE& node = text.te.nodes.Make();
    node.runs = {{0, &text.host.plain}};
    // The letters are put in front of the cells that the node has. They bring a 1 as their third
    // number, where SetText writes 0 and asks for measuring.
    node.cells.insert(node.cells.begin(), 2, TECELL{'x', 0, 1});
    ASSERT_EQ(TeAppendContentChain(text.te, added, &node, chain.damage), TE_OK);
    EXPECT_EQ(BlockText(*added), "xx|");
    // The block goes in right behind the first, but its text goes to the end of the chain. So it
    // now shows "cc dd", and "xx" moves on to the last block.
    EXPECT_EQ(TeLinkBlocks(text.te, text.blocks[0], added, chain.damage), TE_OK);
    text.blocks.insert(text.blocks.begin() + 1, added);
    EXPECT_EQ(text.Lines(), "aa|bb |/cc |dd|/ee|ff|/xx|");
    EXPECT_EQ(chain.damage.size(), 3u); // all but the first
}

TEST(BlockChain, CopiesWhatABlockShows)
{
    CHAIN chain;
    TEBLOCK& source = *chain.blocks[1];
    // Each picture row is 2200 high and each '#' one wide. That makes 4 by 4400, with room for
    // baselines at 1000, 2200 and 3400, one line more than before.
    const auto region = std::make_shared<TEREGION>(RegionOf({"####", "####"}, 2200, 1));
    TeSetBlockRegion(chain.te, &source, region, chain.damage);
    EXPECT_EQ(BlockText(source), "cc |dd|ee|");

    TEBLOCK *copy, *clone;
    // A copy takes only the text that its source shows, as paragraphs of its own, and stands in a
    // plain frame; a cloned frame shares the region and has no text.
    ASSERT_EQ(TeCopyBlock(chain.te, &source, nullptr, copy), TE_OK);
    EXPECT_EQ(TextOf(*copy), "cc dd|ee|");
    EXPECT_EQ(copy->frameKind, uint32_t(TE_FRAME_FIXED));
    EXPECT_EQ(copy->region, nullptr);
    ASSERT_EQ(TeCloneBlockFrame(chain.te, &source, nullptr, clone), TE_OK);
    EXPECT_EQ(clone->content, nullptr);
    EXPECT_EQ(clone->region, region);
    TEBLOCK* whole;
    // This one takes the text of the whole chain and lays it out from the start, so it shows other
    // lines than its source.
    ASSERT_EQ(TeCopyBlockWithContent(chain.te, &source, nullptr, whole, chain.damage), TE_OK);
    EXPECT_EQ(TextOf(*whole), "aa|bb cc dd|ee|ff|");
    EXPECT_EQ(BlockText(*whole), "aa|bb |");
    EXPECT_EQ(chain.damage.size(), 1u);

    ASSERT_EQ(TeLayoutBlock(chain.te, copy, chain.damage), TE_OK);
    EXPECT_EQ(BlockText(*copy), "cc |dd|");
    // Without the region only two lines fit, and rebuilding cuts the text down to them, so "ee"
    // goes.
    EXPECT_EQ(TeRebuildBlock(chain.te, copy, chain.damage), TE_OK);
    EXPECT_EQ(TextOf(*copy), "cc dd|"); // of which it showed no more
}

TEST(BlockChain, GivesItsTextAway)
{
    CHAIN chain;
    TENODE* content;
    EXPECT_EQ(TeGetBlockContent(chain.te, chain.blocks[2], content), TE_OK);
    // Only the first paragraph stands for the whole text. Block 2 answers with that one too,
    // though it shows "ee" and "ff".
    EXPECT_EQ(TeDetachContent(chain.te, content->next, chain.damage), TE_ERR_LINK);
    EXPECT_EQ(TeDetachContent(chain.te, content, chain.damage), TE_OK);
    EXPECT_EQ(chain.damage.size(), 3u);
    EXPECT_EQ(chain.Lines(), "//");
    // Once detached, the paragraphs live on without a block, so there is nothing left to detach
    // them from.
    EXPECT_EQ(TeDetachContent(chain.te, content, chain.damage), TE_ERR_LINK);

    EXPECT_EQ(TeAppendContentChain(chain.te, chain.blocks[0], content, chain.damage), TE_OK);
    EXPECT_EQ(chain.Lines(), "aa|bb |/cc |dd|/ee|ff|");
    EXPECT_EQ(TeDeleteContent(chain.te, content, chain.damage), TE_OK);
    EXPECT_EQ(chain.te.nodes.Count(), 0u);
    EXPECT_EQ(chain.Lines(), "//");
}

TEST(BlockChain, TurnsAllItsBlocks)
{
    CHAIN chain;
    TEMODE mode;
    EXPECT_EQ(TeSetBlockMode(chain.te, chain.blocks[1], {1, 3}), TE_ERR_ARG);
    // The mode belongs to the chain: it is set through the middle block and read from the last.
    EXPECT_EQ(TeSetBlockMode(chain.te, chain.blocks[1], TE_VERTICAL), TE_OK);
    EXPECT_EQ(TeGetBlockMode(chain.te, chain.blocks[2], mode), TE_OK);
    EXPECT_EQ(mode, TE_VERTICAL);
    EXPECT_EQ(chain.Lines(), "//"); // 3 wide is too narrow for a line on its side
    // On their side, lines are up to 3 letters long and stand side by side; 3400 holds three of
    // them, as 1000 + 2 * 1200. The other two blocks are still 3 wide and stay empty.
    TeSetBlockSize(chain.te, chain.blocks[0], chain.damage, 3400, 3);
    EXPECT_EQ(chain.Lines(), "aa|bb |cc |//");
    EXPECT_EQ(chain.blocks[0]->firstLine->x, 2400); // the first line stands at the right

    TEBLOCK *copy, *whole;
    EXPECT_EQ(TeCopyBlock(chain.te, chain.blocks[0], nullptr, copy), TE_OK);
    // The copy has to keep the mode through rebuilding and reflow; read as level text, a height of
    // 3 would hold no line.
    EXPECT_EQ(TeRebuildBlock(chain.te, copy, chain.damage), TE_OK);
    EXPECT_EQ(TeReflowBlock(chain.te, copy, chain.damage), TE_OK);
    EXPECT_EQ(BlockText(*copy), "aa|bb |cc |");
    EXPECT_EQ(TeCopyBlockWithContent(chain.te, chain.blocks[0], nullptr, whole, chain.damage),
              TE_OK);
    EXPECT_EQ(BlockText(*whole), "aa|bb |cc |");
}
