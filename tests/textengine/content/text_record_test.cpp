/*
 * Turns flat records, bytes with one list of style runs, into chains of paragraphs and back, and
 * checks that nothing is lost on the way. It also covers filling a chain that exists already,
 * double-byte fonts and plain text without styles.
 */
#include "textengine/content/plain_text.h"
#include "textengine/content/text_chain.h"

#include <gtest/gtest.h>

TEST(TextRecord, HoldsTextsAndTheirStyles)
{
    CUnitHost host;
    TEINSTANCE te(host);
    UNITSTYLE bold;
    const TETEXTREC text{"ab\x12"
                         "cde\x12",
                         {{0, &host.plain}, {1, &bold}, {4, &host.plain}}};
    TENODE& chain = TeBuildChain(te, text);
    EXPECT_EQ(ChainText(&chain), "ab/cde/"); // the last mark begins a paragraph, too
    // Runs count from the start of their own paragraph. "cde" begins at byte 3, so bold from 1 and
    // plain from 4 become bold from 0 and plain from 1.
    EXPECT_EQ(chain.next->runs, (TERUNARRAY{{0, &bold}, {1, &host.plain}}));

    // Writing puts a mark behind each paragraph, the last one included. The empty third one would
    // add a mark that the record does not have.
    chain.next->next = nullptr;
    const TETEXTREC copy = TeChainText(&chain);
    EXPECT_EQ(copy.bytes, text.bytes);
    EXPECT_EQ(copy.runs, text.runs);

    EXPECT_EQ(ChainText(&TeBuildChain(te, {})), "");
    const TETEXTREC emptyFirst{"\x12"
                               "a",
                               {{0, &bold}, {1, &host.plain}}};
    const TENODE& empty = TeBuildChain(te, emptyFirst);
    EXPECT_EQ(TeNodeFirstRunValue(empty), &bold); // what will be typed there
}

TEST(TextRecord, FillsParagraphsThatAreThere)
{
    CUnitHost host;
    TEINSTANCE te(host);
    TENODE& chain = MakeChain(te, "a/b/c/d/e", &host.plain);
    EXPECT_EQ(&TeRefillChain(te, &chain, {"xy\x12z", {}}), &chain);
    EXPECT_EQ(ChainText(&chain), "xy/z");
    // Both paragraphs are reused, and the three left over are given back to the instance.
    EXPECT_EQ(te.nodes.Count(), 2u);
    TeRefillChain(te, &chain,
                  {"1\x12"
                   "2\x12"
                   "3",
                   {}});
    EXPECT_EQ(ChainText(&chain), "1/2/3");
}

TEST(TextRecord, JoinsDoubleBytesInTheirFonts)
{
    class CJapaneseHost : public CUnitHost
    {
    public:
        CJapaneseHost() { SetCodePage(932); }
        // Code page 932 lasts only as long as this host, so the tests that follow find 1252.
        ~CJapaneseHost() override { SetCodePage(1252); }
        bool IsDoubleByte(TESTYLE* style) override { return style != &plain; }
    };
    CJapaneseHost host;
    TEINSTANCE te(host);
    UNITSTYLE gothic;
    const TETEXTREC text{"\x82\xA0\x82\xA0\x82", {{0, &host.plain}, {2, &gothic}}};
    const TENODE& node = TeBuildChain(te, text); // a lead byte at the end stands alone
    // The plain style makes two cells of 0x82 and 0xA0, gothic joins the same pair into one, and
    // the last byte is the fourth.
    ASSERT_EQ(node.Length(), 4);
    EXPECT_EQ(node.cells[0].code, 0x82);
    EXPECT_EQ(node.cells[2].code, 0xA082);
    EXPECT_EQ(TeChainText(&node).bytes, std::string(text.bytes) + '\x12');
}

TEST(TextRecord, ReadsAndWritesPlainText)
{
    CUnitHost host;
    TEINSTANCE te(host);
    const std::string text = "a---b\x01\t\xFF\x12"
                             "c";
    size_t position = 0;
    // The reader asks for one byte at a time until it gets false.
    TENODE& chain = TeReadPlainText(te, &host.plain, [&](uint8_t& byte) {
        if (position == text.size()) return false;
        byte = uint8_t(text[position++]);
        return true;
    });
    // Three hyphens come out as one and the control code 1 is gone, but the tab and 0xFF survive.
    EXPECT_EQ(TePlainText(chain), "a-b\t\xFF");
    EXPECT_EQ(TePlainText(*chain.next), "c");
}
