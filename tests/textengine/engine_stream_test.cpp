/*
 * Writes blocks with their text to the host's byte stream and reads them back, first whole, then
 * cut short, with altered links and with random damage. The host keeps the stream in memory with a
 * read position, so a test can change single bytes between writing and reading. Reading from the
 * start again means setting the position to 0. Damaged input may cost blocks or text, but what is
 * returned has to be fit for use.
 */
#include "textengine/engine_instance.h"
#include "textengine/stored_text.h"

#include <algorithm>
#include <cstdlib>
#include <random>

TEST(EngineStream, GivesBackWhatWasWritten)
{
    CUnitHost host;
    UNITSTYLE other;
    StoreText(host, other);
    const std::vector<uint8_t> stored = host.stream;
    const TEINSTANCEPTR te = TeCreate(host);
    const std::vector<TEBLOCK*> blocks = ReadText(*te, 2);
    ASSERT_EQ(blocks.size(), 2u);
    // The reader has to stop exactly at the end, neither short of it nor with bytes left over.
    EXPECT_EQ(host.readPosition, stored.size());
    EXPECT_EQ(blocks[0]->next, blocks[1]);
    // Linked blocks share one chain of text, so it is the same pointer and not an equal copy.
    EXPECT_EQ(blocks[1]->content, blocks[0]->content);
    EXPECT_EQ(blocks[1]->fitMode, TE_FIT_BOTTOM);
    EXPECT_EQ(blocks[0]->defaultStyle, &host.plain);
    EXPECT_TRUE(TeRegionEqual(*blocks[0]->region, *RegionWithHole()));
    EXPECT_EQ(TeNodeLastRunValue(*TeListLast(blocks[0]->content)), &other);

    // The same bytes again, but for the references of the styles.
    host.stream.clear();
    EXPECT_EQ(TeBeginWrite(*te), TE_OK);
    // The order is begin, then prepare for both blocks, then write for both.
    for (TEBLOCK* block : blocks)
        EXPECT_EQ(TePrepareWrite(*te, block), TE_OK);
    for (TEBLOCK* block : blocks)
        EXPECT_EQ(TeWriteBlock(*te, block), TE_OK);
    ASSERT_EQ(host.stream.size(), stored.size());
}

TEST(EngineStream, TakesTheBytesOfItsForm)
{
    CUnitHost host;
    const TEINSTANCEPTR te = TeCreate(host);
    TeSetInsertStyle(*te, &host.plain);
    TEBLOCK* block;
    TEDAMAGES damage;
    ASSERT_EQ(TeCreateBlock(*te, nullptr, block, 10, 10), TE_OK);
    // Empties the stream first, so that each size counts one complete object.
    const auto write = [&] {
        host.stream.clear();
        EXPECT_EQ(TeWriteObject(*te, block), TE_OK);
        return host.stream.size();
    };
    EXPECT_EQ(write(), 132u + 30);
    EXPECT_EQ(TeAppendContent(*te, block, {"", {{0, &host.plain}}}, damage), TE_OK);
    // Appending empty text still takes 74 + 8 bytes, from 162 to 244. The next append adds 98
    // more, which makes 342.
    EXPECT_EQ(write(), 132u + 74 + 8 + 30);
    EXPECT_EQ(TeAppendContent(*te, block, {"ab\x17", {{0, &host.plain}}}, damage), TE_OK);
    EXPECT_EQ(write(), 132u + 74 + 8 + 74 + 2 * 4 + 8 + 8 + 30);
    // Head of the block: magic, kind, version, size, number.
    const std::vector<uint8_t> head(host.stream.begin(), host.stream.begin() + 12);
    // Numbers are stored with the high byte first: 0, 136 means 136. The block's own number ends
    // in byte 11, which the test of links overwrites.
    EXPECT_EQ(head, (std::vector<uint8_t>{0xEE, 0xDA, 0xDA, 0xEE, 0, 3, 0, 1, 0, 136, 0, 1}));
}

TEST(EngineStream, KeepsWhatStandsBeforeDamage)
{
    CUnitHost host;
    UNITSTYLE other;
    StoreText(host, other);
    const std::vector<uint8_t> stored = host.stream;
    const TEINSTANCEPTR whole = TeCreate(host);
    const std::string text = ChainText(ReadText(*whole, 2).at(0)->content);
    size_t most = 0;
    // Cuts the stream after 0, 7, 14 and so on bytes, each time for a new instance.
    for (size_t size = 0; size < stored.size(); size += 7) {
        host.stream.assign(stored.begin(), stored.begin() + ptrdiff_t(size));
        host.readPosition = 0;
        const TEINSTANCEPTR te = TeCreate(host);
        const std::vector<TEBLOCK*> blocks = ReadText(*te, 2);
        // A block that could not be read must not stay behind in the instance.
        EXPECT_EQ(te->blocks.Count(), blocks.size()) << size;
        const std::string read = blocks.empty() ? "" : ChainText(blocks[0]->content);
        EXPECT_EQ(read, text.substr(0, read.size())) << size;
        // More bytes may never give less text.
        EXPECT_GE(read.size(), most) << size;
        most = read.size();
    }
    // The loop ends 1 to 7 bytes before the full size, so the text must be complete even without
    // the last few bytes.
    EXPECT_EQ(most, text.size());
}

// A ring of blocks, two of one number, a text that is shared: all numbers come from the file.
TEST(EngineStream, LinksOnlyBlocksThatNameEachOther)
{
    const struct {
        uint8_t numbers[3][3]; // of each block: its own, the next one's, the previous one's
        // Digits are the blocks' places in reading order, and '|' parts chains that are not
        // linked.
        const char* chains;
    } cases[] = {
        {{{1, 2, 0}, {2, 3, 1}, {3, 0, 2}}, "012"},
        {{{1, 2, 3}, {2, 3, 1}, {3, 1, 2}}, "012"}, // a ring is left open
        {{{1, 1, 1}, {2, 0, 0}, {3, 0, 0}}, "0|1|2"},
        {{{1, 2, 0}, {2, 0, 1}, {2, 0, 1}}, "01|2"}, // of one number the second stays alone
        {{{1, 2, 0}, {2, 0, 0}, {3, 0, 1}}, "0|1|2"},
    };
    for (const auto& test : cases) {
        CUnitHost host;
        const TEINSTANCEPTR te = TeCreate(host);
        TeSetInsertStyle(*te, &host.plain);
        for (const auto& numbers : test.numbers) {
            TEBLOCK* block;
            TEDAMAGES damage;
            ASSERT_EQ(TeCreateBlock(*te, nullptr, block, 10, 5000), TE_OK);
            const char letter = char('a' + (&numbers - test.numbers));
            ASSERT_EQ(TeAppendContent(*te, block, {{letter}, {{0, &host.plain}}}, damage), TE_OK);
            // Objects pile up in one stream, so the bytes to change are counted from where this
            // one begins.
            const size_t start = host.stream.size();
            ASSERT_EQ(TeWriteObject(*te, block), TE_OK);
            host.stream[start + 11] = numbers[0];
            host.stream[start + 21] = numbers[1];
            host.stream[start + 25] = numbers[2];
        }
        const std::vector<TEBLOCK*> blocks = ReadText(*te, 3);
        ASSERT_EQ(blocks.size(), 3u);
        std::string chains;
        for (const TEBLOCK* first : blocks) {
            // Starts at the head of each chain, so no block is listed twice. A ring left closed
            // would have no head and be missing from the result.
            if (first->prev) continue;
            chains += chains.empty() ? "" : "|";
            std::string text;
            for (const TEBLOCK* block = first; block; block = block->next) {
                const auto index = std::find(blocks.begin(), blocks.end(), block) - blocks.begin();
                chains += char('0' + index);
                text += text.empty() ? "" : "/";
                // Each block was written with a letter of its own; once linked, the blocks share
                // one text with these letters as paragraphs in chain order.
                text += char('a' + index);
                EXPECT_EQ(block->content, first->content);
            }
            EXPECT_EQ(ChainText(first->content), text);
        }
        EXPECT_EQ(chains, test.chains);
    }
}

// Reads damaged texts, lays them out, draws, edits and writes what is left. Set QVX_FUZZ_ROUNDS to
// a large number to look for new faults.
TEST(EngineStream, LivesWithDamage)
{
    CUnitHost host;
    UNITSTYLE other;
    other.tabs = {{10, 1, '.'}};
    other.format.alignment = TE_ALIGN_JUSTIFY;
    StoreText(host, other);
    const std::vector<uint8_t> stored = host.stream;
    const char* const wanted = std::getenv("QVX_FUZZ_ROUNDS");
    // A value that is not a number gives 0 rounds, and then the last check fails, because 0 is not
    // greater than 0.
    const long rounds = wanted ? std::atol(wanted) : 1000;
    // The standard fixes the sequence of this generator, so a seed gives the same damage with any
    // library.
    std::minstd_rand random(1);
    int readable = 0;
    for (long round = 0; round < rounds; ++round) {
        host.stream = stored;
        host.readPosition = 0;
        for (uint32_t times = 1 + random() % 3; times > 0; --times) {
            // Half of the damage goes into the records of the blocks and the region.
            const size_t at = random() % (random() % 2 ? host.stream.size() : 700);
            // Besides a random byte, these are likely trouble for counts and sizes: zero, the
            // largest values with and without the top bit, and the old value with its lowest bit
            // flipped.
            const uint8_t values[] = {uint8_t(random()), 0, 0xFF, 0x7F,
                                      uint8_t(host.stream[at] ^ 1)};
            host.stream[at] = values[random() % std::size(values)];
        }
        const TEINSTANCEPTR te = TeCreate(host);
        for (TEBLOCK* block : ReadText(*te, 2)) {
            ++readable;
            TERECT bounds;
            TESELECTION* selection;
            TEDAMAGES damage;
            host.drawn.clear();
            EXPECT_EQ(TeDrawBlock(*te, block), TE_OK);
            EXPECT_EQ(TeGetTextBounds(*te, block, bounds), TE_OK);
            // The selection has no value until the call succeeds, so the result is tested before
            // the pointer.
            if (TeSelectAtPoint(*te, block, {20, 3000}, TE_SELECT_WORD, selection) == TE_OK &&
                selection) {
                std::vector<TEEDITCMD> commands(3);
                commands[0].code = 'x';
                commands[1].code = 4;
                commands[2].code = 5;
                EXPECT_EQ(TeApplyEdit(*te, selection, commands, damage), TE_OK);
            }
            // Reading was over before the loop began, so the stream is free for writing; the next
            // round takes a new copy of the stored bytes.
            host.stream.clear();
            TeWriteObject(*te, block);
        }
    }
    // Counts blocks, up to two a round. With 1000 rounds more than 250 must be readable, or the
    // damage would hardly ever get as far as drawing and editing.
    EXPECT_GT(readable, rounds / 4);
}
