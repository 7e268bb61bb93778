// What editors of other programs ask the engine, and drawings don't.
#include "textengine/content/character_classes.h"
#include "textengine/edited_text.h"

#include <gtest/gtest.h>

#include <utility>

// Texts go out with two bytes 13 behind each paragraph, and come in with a byte 18.
TEST(TextEntries, TakePlainTextInAndOut)
{
    CEditedText text("ab/cd");
    std::string bytes;
    // The memory export puts the pair only between paragraphs, six bytes here, while the stream
    // export closes the last paragraph too and gives eight.
    EXPECT_EQ(TeExportTextToMemory(*text.te, text.block, bytes), TE_OK);
    EXPECT_EQ(bytes, "ab\r\rcd");
    EXPECT_EQ(TeExportText(*text.te, text.block->content), TE_OK);
    EXPECT_EQ(std::string(text.host.stream.begin(), text.host.stream.end()), "ab\r\rcd\r\r");

    TENODE *fromMemory = nullptr, *fromStream = nullptr;
    // The hex escape ends before the g, which is no hex digit, so a single byte 18 parts the
    // paragraphs; the stream below spells the same byte as a number.
    ASSERT_EQ(TeImportTextFromMemory(*text.te, "ef\x12gh", fromMemory), TE_OK);
    EXPECT_EQ(ChainText(fromMemory), "ef/gh");
    text.host.stream = {'i', 'j', 18, 'k'};
    ASSERT_EQ(TeImportChain(*text.te, fromStream), TE_OK);
    EXPECT_EQ(ChainText(fromStream), "ij/k");
    // Both calls hand out a chain that belongs to the caller, who has to destroy it.
    for (TENODE* chain : {fromMemory, fromStream})
        EXPECT_EQ(TeDestroyObject(*text.te, chain), TE_OK);

    // Going back to the start lets the same four bytes be read a second time, now into the block,
    // where "ij" and "k" go behind the two paragraphs it has.
    text.host.readPosition = 0;
    EXPECT_EQ(TeImportText(*text.te, text.block, &text.host.plain, text.damage), TE_OK);
    EXPECT_EQ(text.Lines(), "ab|cd|ij|k|");
}

TEST(TextEntries, TellAndReplaceWhatIsSelected)
{
    CEditedText text("one/two/six");
    UNITSTYLE wide;
    wide.charWidth = 2;
    // Letters 0 to 3 of paragraph 1 are "two", so the new style covers a whole word and the
    // paragraphs around it stay plain.
    text.Select(1, 0, 1, 3);
    ASSERT_EQ(TeSetSelectionValue(*text.te, text.selection, &wide, text.damage), TE_OK);
    TENODE *copy = nullptr, *content = nullptr;
    ASSERT_EQ(TeCopySelection(*text.te, text.selection, copy), TE_OK);
    EXPECT_EQ(TeGetSelectionContent(*text.te, text.selection, content), TE_OK);
    // This is the block's own chain and no copy, so only the copy is destroyed at the end.
    EXPECT_EQ(content, text.block->content);

    std::vector<TESTYLE*> styles, blockStyles;
    std::vector<TESTYLECHANGE> changes;
    EXPECT_EQ(TeGetStyleSet(*text.te, copy, styles), TE_OK);
    EXPECT_EQ(styles, (std::vector<TESTYLE*>{&wide}));
    EXPECT_EQ(TeGetBlockStyleSet(*text.te, text.block, blockStyles), TE_OK);
    // The copy has one style, but the block still has plain text around the changed word, which
    // makes two.
    EXPECT_EQ(blockStyles.size(), 2u);
    EXPECT_EQ(TeGetChainStyleChanges(*text.te, content, changes), TE_OK);
    EXPECT_EQ(changes.size(), 6u) << "each paragraph has a style and an end";

    text.Select(2, 0, 2, 3);
    EXPECT_EQ(TeReplaceSelection(*text.te, text.selection, copy, &text.host.plain, text.damage),
              TE_OK);
    EXPECT_EQ(text.Text(), "one/two/two");
    EXPECT_EQ(ChainText(copy), "two") << "the caller's own";
    EXPECT_EQ(TeDestroyObject(*text.te, copy), TE_OK);
}

TEST(TextEntries, TellTheSizeOfTexts)
{
    CEditedText text("abcd/ef");
    // Whether its width follows the text, and whether its height does.
    const auto follows = [&] {
        // Starting at 9 makes a getter that writes nothing answer true, which the checks for false
        // would catch.
        uint32_t width = 9, height = 9;
        EXPECT_EQ(TeGetWidthFollowsText(*text.te, text.block, width), TE_OK);
        EXPECT_EQ(TeGetHeightFollowsText(*text.te, text.block, height), TE_OK);
        return std::pair(width != 0, height != 0);
    };
    EXPECT_EQ(follows(), std::pair(false, false));
    EXPECT_EQ(TeSetWidthFollowsText(*text.te, text.block, text.damage), TE_OK);
    EXPECT_EQ(TeSetHeightFollowsText(*text.te, text.block, text.damage), TE_OK);
    EXPECT_EQ(follows(), std::pair(true, true));
    EXPECT_EQ(TeClearWidthFollowsText(*text.te, text.block, text.damage), TE_OK);
    EXPECT_EQ(TeClearHeightFollowsText(*text.te, text.block, text.damage), TE_OK);
    EXPECT_EQ(follows(), std::pair(false, false));

    TERECT extent;
    double distance = 0;
    EXPECT_EQ(TeGetContentExtent(*text.te, text.block, extent), TE_OK);
    // The widest paragraph is "abcd", with four letters of one unit each.
    EXPECT_EQ(extent.width, 4);
    EXPECT_EQ(TeHitTestDistance(*text.te, text.block, {1, 100}, distance), TE_OK);
    EXPECT_LT(distance, 1e38);

    // The list is emptied so that it holds just what the next call draws, and its size is asserted
    // before the first entry is read.
    text.host.drawn.clear();
    EXPECT_EQ(TeDrawBlockRect(*text.te, text.block, {0, 0, 10, 1000}), TE_OK);
    ASSERT_EQ(text.host.drawn.size(), 1u) << "the second line lies below";
    EXPECT_EQ(text.host.drawn[0].text, "abcd");
}

TEST(TextEntries, SplitAndKeepTexts)
{
    CEditedText text("one/two/six");
    TENODE* copy = nullptr;
    // The split works on a copy, so the block keeps its three paragraphs for the checks further
    // down.
    ASSERT_EQ(TeCopyContent(*text.te, text.block->content, copy), TE_OK);
    // The second paragraph is fetched before the split, which cuts the link that leads to it.
    TENODE* const rest = copy->next;
    EXPECT_EQ(TeSplitContent(*text.te, copy, rest), TE_OK);
    EXPECT_EQ(ChainText(copy), "one");
    EXPECT_EQ(ChainText(rest), "two/six");

    // The chain is prepared between the begin and the writing. On the way back its references are
    // resolved once it has been read and before the reading ends.
    ASSERT_EQ(TeBeginWrite(*text.te), TE_OK);
    ASSERT_EQ(TePrepareWrite(*text.te, rest), TE_OK);
    ASSERT_EQ(TeWriteChain(*text.te, rest), TE_OK);
    TENODE* read = nullptr;
    ASSERT_EQ(TeBeginRead(*text.te), TE_OK);
    ASSERT_EQ(TeReadChain(*text.te, read), TE_OK);
    ASSERT_EQ(TeResolveReferences(*text.te, read), TE_OK);
    ASSERT_EQ(TeEndRead(*text.te, text.damage), TE_OK);
    EXPECT_EQ(ChainText(read), "two/six");
    for (TENODE* chain : {copy, rest, read})
        EXPECT_EQ(TeDestroyObject(*text.te, chain), TE_OK);

    // The bytes of the chain are dropped and reading starts over, since the block goes through the
    // same stream.
    text.host.stream.clear();
    text.host.readPosition = 0;
    uint64_t size = 0;
    EXPECT_EQ(TeGetBlockStreamSize(*text.te, text.block, size), TE_OK);
    ASSERT_EQ(TeBeginWrite(*text.te), TE_OK);
    ASSERT_EQ(TePrepareWrite(*text.te, text.block), TE_OK);
    ASSERT_EQ(TeWriteBlock(*text.te, text.block), TE_OK);
    // The size told beforehand is an upper bound: fewer bytes may be written, but not more.
    EXPECT_LE(text.host.stream.size(), size);
    TEBLOCK* alone = nullptr;
    ASSERT_EQ(TeReadBlockAlone(*text.te, alone), TE_OK);
    EXPECT_EQ(ChainText(alone->content), "one/two/six");

    TeSetHostFlags(*text.te, 0x12);
    EXPECT_EQ(TeGetHostFlags(*text.te), 0x12);
    EXPECT_EQ(TeCompactMemory(*text.te), TE_OK);
    EXPECT_EQ(text.Text(), "one/two/six");
    EXPECT_TRUE(TeIsCharLower('a') && !TeIsCharLower('A') && !TeIsCharLower('1'));
}
