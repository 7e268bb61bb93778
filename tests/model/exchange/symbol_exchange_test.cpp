// Lists of symbols in blocks of memory.
#include "model/exchange/symbol_exchange.h"

#include "model/pages/whole_drawing.h"
#include "storage/damage.h"
#include "storage/memory_block.h"
#include "storage/stream/chunk_stream.h"

#include <cstring>

namespace
{

// The RIFF header takes 12 bytes, the version chunk 12, and the name and length of the list chunk
// 8. The list's length is thus at 28, four bytes before its data.
constexpr size_t kListData = 32; // where they begin in a block

class ExchangedSymbols : public WholeDrawings
{
protected:
    // Puts the symbols on a fresh page of fixed size, so that two lists can be compared by how
    // they look. The list that is passed keeps its own places.
    static std::vector<uint32_t> PictureOfList(const CSymbolList& list)
    {
        CPage page;
        CLayer& layer = page.AddLayer();
        page.setup.size = {5000, 4000};
        for (CSymbol& symbol : list)
            layer.symbols.AddTail(&symbol);
        return PictureOf(page);
    }
};

uint32_t NumberAt(const std::string& bytes, size_t at)
{
    uint32_t number = 0;
    std::memcpy(&number, &bytes.at(at), sizeof number);
    return number;
}

// As some programs write them: without the headers of the blocks.
std::string WithBareData(const std::string& bytes)
{
    const size_t end = kListData + NumberAt(bytes, kListData - 4);
    std::string data;
    for (size_t at = kListData; at < end;) {
        // The lower 28 bits of a block's header are its length. An empty list has one block with
        // the header 0x10000008: 8 bytes are copied, and 4 + 8 leads from 32 to the end at 44.
        const uint32_t size = NumberAt(bytes, at) & 0xFFFFFFF;
        data += bytes.substr(at + 4, size);
        at += 4 + size;
    }
    const auto size = uint32_t(data.size());
    std::string bare = bytes.substr(0, kListData) + data;
    // The headers are gone from the data, so the length at 28 has to shrink with them: from 12 to
    // 8 for an empty list.
    std::memcpy(&bare[kListData - 4], &size, sizeof size);
    return bare;
}

TEST_F(ExchangedSymbols, LookTheSame)
{
    const std::unique_ptr<CPageContainer> pages = MakePages();
    CSymbolList &list = pages->pages[0]->layers[0]->symbols, read;
    const MemoryBlock memory(SymListToGlobal(list, CHUNK_RUN_LENGTH_BLOCKS, 0));
    ASSERT_TRUE(SymListFromGlobal(read, memory.block));
    EXPECT_EQ(read.GetCount(), list.GetCount());
    EXPECT_TRUE(PictureOfList(read) == PictureOfList(list));
    ASSERT_TRUE(SymListFromGlobal(read, memory.block));
    EXPECT_EQ(read.GetCount(), 2 * list.GetCount()) << "they join those that are there";
}

TEST_F(ExchangedSymbols, ComeWithAndWithoutBlocksInTheirChunk)
{
    CSymbolList list, read;
    for (int i = 0; i < 3; ++i)
        AddEveryOutline(list);
    const std::string bytes = MemoryBlock(SymListToGlobal(list, 0, 0)).GetBytes();
    EXPECT_GT(NumberAt(bytes, kListData - 4), 8192u) << "more than one";
    ASSERT_TRUE(SymListFromGlobal(read, MemoryBlock(WithBareData(bytes)).block));
    EXPECT_TRUE(PictureOfList(read) == PictureOfList(list));
}

TEST_F(ExchangedSymbols, StandInAFileOfTheirOwn)
{
    CSymbolList list;
    const MemoryBlock memory(SymListToGlobal(list, 0, SYMLIST_OPT_LIMIT_SIZE));
    const std::string bytes = memory.GetBytes();
    // The length is given because the text holds zero bytes, at the first of which it would
    // otherwise end.
    const std::string expected("RIFF\x24\0\0\0QVX itpd\4\0\0\0\0\0\0\x80"
                               "drwl\x0C\0\0\0\x08\0\0\x10\x46\0\0\x80\x47\0\0\x80",
                               44);
    EXPECT_EQ(bytes.substr(0, expected.size()), expected);
    EXPECT_TRUE(SymListFromGlobal(list, memory.block));

    // The version at 20 is 0x80000000: 0x80000001 is still read, 0x80000600 is not. The list's
    // opening and closing tags, 0x80000046 and 0x80000047, begin at 36 and 40.
    const struct {
        const char* what;
        size_t at;
        char value;
        bool isRead;
    } cases[] = {{"a version of the same kind", 20, 1, true},
                 {"a newer version", 21, 6, false},
                 {"another chunk", 24, 'x', false},
                 {"no list", 36, 0x48, false},
                 {"no end", 40, 0, false}};
    for (const auto& c : cases) {
        std::string changed = bytes;
        changed[c.at] = c.value;
        EXPECT_EQ(SymListFromGlobal(list, MemoryBlock(changed).block), c.isRead) << c.what;
    }
}

TEST_F(ExchangedSymbols, MayBeLimited)
{
    // Static, so the hook can set it without capturing anything.
    static uint32_t told;
    CSymbolList list;
    for (int i = 0; i < 20; ++i)
        AddEveryOutline(list);
    HookRegister<NumberHook>(HOOK_STREAM_ERROR, [](uint32_t status) { told = status; });
    const struct {
        uint32_t options, status;
    } cases[] = {{0, 0},
                 {SYMLIST_OPT_LIMIT_SIZE, 0},
                 {SYMLIST_OPT_LIMIT_SIZE | SYMLIST_OPT_REPORT_LIMIT, DOCSTATUS_BLOCK_TOO_LARGE}};
    for (const auto& c : cases) {
        told = 0;
        const MemoryBlock memory(SymListToGlobal(list, 0, c.options));
        EXPECT_EQ(memory.block != nullptr, c.options == 0);
        EXPECT_EQ(told, c.status);
    }
}

TEST_F(ExchangedSymbols, DoNoHarmWhenDamaged)
{
    const std::unique_ptr<CPageContainer> pages = MakePages();
    CSymbolList outlines;
    AddEveryOutline(outlines);
    const auto getBytes = [](CSymbolList& list) {
        const std::string bytes = MemoryBlock(SymListToGlobal(list, 0, 0)).GetBytes();
        // A memory block can be larger than was asked for. Cutting it to the RIFF length, plus the
        // 8 bytes that this length leaves out, keeps the damage within what was written.
        return bytes.substr(0, NumberAt(bytes, 4) + 8);
    };
    const std::string blocks[] = {getBytes(pages->pages[0]->layers[0]->symbols),
                                  WithBareData(getBytes(outlines))};
    std::minstd_rand random(3);
    int readable = 0;
    for (int round = 0; round < 60; ++round) {
        std::string damaged = blocks[round % 2];
        Damage(damaged, random);
        CSymbolList read;
        readable += SymListFromGlobal(read, MemoryBlock(damaged).block);
        // Whatever was read before a failure must still be drawable, so the list is drawn whether
        // or not reading succeeded.
        PictureOfList(read);
    }
    // Were nearly everything refused, the drawing above would test little.
    EXPECT_GT(readable, 15);
}

} // namespace
