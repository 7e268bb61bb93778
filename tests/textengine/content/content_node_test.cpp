/*
 * Checks the list work on chains of paragraphs, and the way from a paragraph to its laid-out lines
 * and back. The first test needs just an instance and a chain; the second lays text out in a
 * narrow frame and then drops lines by hand.
 */
#include "textengine/content/node_lines.h"
#include "textengine/edited_text.h"
#include "textengine/engine_instance.h"
#include "textengine/line/line_record.h"

TEST(ContentNode, ChainsAreCutAndJoined)
{
    CUnitHost host;
    TEINSTANCE te(host);
    TENODE& first = MakeChain(te, "ab//cd/ef", &host.plain);
    TENODE& third = *TeListNth(&first, 2);
    EXPECT_EQ(TeListNth(&first, -1), nullptr);
    EXPECT_EQ(TeListNth(&first, 4), nullptr);
    EXPECT_EQ(TeEarlierNode(&third, &first), &first);
    EXPECT_EQ(TeEarlierNode(&third, nullptr), &third);
    EXPECT_EQ(TeChainTextLength(&first), 6);

    // The node to cut at must come after the head that is given. Here first does not follow third,
    // so nothing is found.
    EXPECT_EQ(TeSplitChain(te, third, first), TE_ERR_NOTFOUND);
    EXPECT_EQ(TeSplitChain(te, first, third), TE_OK);
    EXPECT_EQ(ChainText(&first), "ab/");
    EXPECT_EQ(third.nodeNumber, 0);
    EXPECT_EQ(third.next->nodeNumber, 1);
    TeAppendChain(first, third);
    // The empty second node goes although the call names third, and the head of the chain comes
    // back. The nodes behind the gap are renumbered.
    EXPECT_EQ(TeRemoveEmptyNodes(te, third), &first);
    EXPECT_EQ(ChainText(&first), "ab/cd/ef");
    EXPECT_EQ(third.nodeNumber, 1);

    const TENODE* copy = TeCopyChain(te, &first);
    EXPECT_EQ(ChainText(copy), "ab/cd/ef");
    EXPECT_NE(copy->nodeId, first.nodeId);
}

TEST(ContentNode, KnowsItsLines)
{
    CEditedText text("one two/three four", 5);
    ASSERT_EQ(text.Lines(), "one |two|three |four|");
    TENODE& first = *text.block->content;
    TENODE& last = *first.next;
    TELINE* const lastLine = text.block->lastLine;
    EXPECT_EQ(TeNodeEndLine(first), first.firstLine->next);
    EXPECT_EQ(TeLineAtPosition(last, 7), lastLine);
    EXPECT_EQ(TeChainLastLine(&first), lastLine);
    EXPECT_TRUE(TeLineUsesStyle(*lastLine, &text.host.plain));
    EXPECT_EQ(TeLineStartStyle(*lastLine), &text.host.plain);
    // Dropping starts behind the line that is given, so "three " stays. With a null line, as
    // below, all lines of the node go.
    TeDropNodeLines(*text.te, last, last.firstLine, nullptr);
    EXPECT_EQ(text.Lines(), "one |two|three |");
    TeDropNodeLines(*text.te, first, nullptr, nullptr);
    EXPECT_EQ(first.firstLine, nullptr);
    EXPECT_EQ(text.Lines(), "three |");
}
