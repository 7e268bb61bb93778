// Symbols in the chunk form: what comes back, and what crafted blocks do.
#include "model/records/sample_symbols.h"
#include "model/records/styles_chunk.h"
#include "model/records/symbol_chunk.h"
#include "model/symbols/box_symbol.h"
#include "storage/chunk_memory.h"
#include "storage/services/hook_registry.h"

#include <gtest/gtest.h>

namespace
{

// Writes a list, reads it back and answers how many bytes it took.
uint32_t PassThrough(CSymbolList& list, CSymbolList& read, uint16_t version)
{
    const ChunkMemory block([&](CChunkStream& stream) { return list.WriteChunk(stream); }, version);
    uint32_t size = 0;
    const auto readBack = [&](CChunkStream& stream) {
        uint32_t tag = 0;
        // ReadChunk starts behind the tag of the list. A list that came back with something
        // missing counts as a failure too.
        return stream.ReadValue(tag) && tag == SYMCHUNK_LIST && read.ReadChunk(stream) &&
               !stream.IsIncomplete();
    };
    EXPECT_TRUE(block.ReadBack(readBack, &size));
    return size;
}

TEST(SymbolChunk, GivesBackWhatItTook)
{
    const Screen screen;
    for (const uint16_t version : {0x100, 0x200}) {
        CSymbolList list, read, again;
        FillWithSamples(list);
        const uint32_t size = PassThrough(list, read, version);
        ExpectSamples(read, list);
        // The second passage starts from what was read. The same size shows that nothing was
        // dropped or added on the way, even where ExpectSamples doesn't look.
        EXPECT_EQ(PassThrough(read, again, version), size);
        ExpectSamples(again, list);
    }
}

// An end tag is its start tag plus one, so that a block can be written down as a flat row of words
// with its nesting in plain sight.
constexpr uint32_t kGroup = CHUNKKIND_GROUP, kGroupEnd = kGroup + 1;
constexpr uint32_t kSymbol = SYMCHUNK_SYMBOL, kSymbolEnd = kSymbol + 1;
constexpr uint32_t kList = SYMCHUNK_LIST, kListEnd = kList + 1;
constexpr uint32_t kText = CHUNKKIND_TEXT;
constexpr uint32_t kStylesEnd = kStylesTag + 1;

TEST(SymbolChunk, CraftedBlocks)
{
    // In the place of an id, 0 stands for none and a negative number refers to a symbol that came
    // before: -5 inside the group with id 5 names that group itself, which can't be its own child
    // and is left out. An unknown tag is followed by its length in bytes, so 72, 4, 9 is passed
    // over as one. Stray zeros don't hide the child behind them. The child in the second body
    // isn't taken.
    const struct {
        const char* name;
        std::vector<uint32_t> words; // behind the symbol's tag, whose id is 5
        bool isRead;
        int children; // -1: no symbol
        bool isIncomplete;
        bool isDamaged = false;
    } cases[] = {
        {"empty group", {5, kGroup, kGroupEnd, kSymbolEnd}, true, 0, false},
        {"group inside itself",
         {5, kGroup, kList, kSymbol, uint32_t(-5), kGroup, kGroupEnd, kSymbolEnd, kListEnd,
          kGroupEnd, kSymbolEnd},
         true,
         0,
         false,
         true},
        {"unknown tags around a child",
         {5,          kGroup,   71,        0,         kList,      72,         4,  9,
          kSymbol,    0,        kGroup,    kGroupEnd, kSymbolEnd, 0x80000098, 73, 0,
          0x80000099, kListEnd, kGroupEnd, 74,        0,          kSymbolEnd},
         true,
         1,
         false,
         true},
        {"zeros in place of a child",
         {5, kGroup, kList, 0, 0, 0, 0, kSymbol, 0, kGroup, kGroupEnd, kSymbolEnd, kListEnd,
          kGroupEnd, kSymbolEnd},
         true,
         1,
         false,
         true},
        {"only the first body counts",
         {5, kGroup, kGroupEnd, kGroup, kList, kSymbol, 0, kGroup, kGroupEnd, kSymbolEnd, kListEnd,
          kGroupEnd, kSymbolEnd},
         true,
         0,
         false},
        {"text", {5, kText, kText + 1, kSymbolEnd}, true, -1, true},
        {"text in a group",
         {5, kGroup, kList, kSymbol, 0, kText, kText + 1, kSymbolEnd, kListEnd, kGroupEnd,
          kSymbolEnd},
         true,
         0,
         true},
        {"a child that an arrowhead had before",
         {5,          kGroup,     kStylesTag, 0x800000C2, 0x180007,     0x800000C6,
          kSymbol,    8,          kGroup,     kGroupEnd,  kSymbolEnd,   0x800000C7,
          0x800000C3, kStylesEnd, kList,      kSymbol,    uint32_t(-8), kGroup,
          kGroupEnd,  kSymbolEnd, kListEnd,   kGroupEnd,  kSymbolEnd},
         true,
         1,
         true},
        {"without an end", {5, kGroup, kGroupEnd, kGroup}, false, -1, false},
        {"nobody has this id",
         {uint32_t(-7), kGroup, kGroupEnd, kSymbolEnd},
         true,
         -1,
         false,
         true},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        const ChunkMemory block([&](CChunkStream& stream) {
            // The length is in bytes, four for each word.
            return stream.Write(test.words.data(), uint32_t(4 * test.words.size()));
        });
        block.ReadBack([&](CChunkStream& stream) {
            CSymbolRef symbol;
            EXPECT_EQ(SymReadSymbolChunk(stream, symbol), test.isRead);
            // The count of children also tells whether a symbol is expected: 0 is an empty group,
            // while -1 is no symbol at all.
            EXPECT_EQ(bool(symbol), test.children >= 0);
            // Id 5 has to lead to just what was handed out. If nothing was, nothing may be left
            // under that id either, for instance the group whose end is missing.
            EXPECT_EQ(stream.GetObject(-5), symbol.Get());
            // The two marks are separate: text that can't be turned into a symbol makes the
            // drawing incomplete but not damaged, while a reference to an unknown id does the
            // opposite.
            EXPECT_EQ(stream.IsIncomplete(), test.isIncomplete);
            EXPECT_EQ(stream.IsDamaged(), test.isDamaged);
            if (!symbol) return false;
            const auto& group = static_cast<CGroupSymbol&>(*symbol);
            EXPECT_EQ(int(group.children.GetCount()), test.children);
            return true;
        });
    }
}

TEST(SymbolChunk, FindsTheStylesBehindArrowheads)
{
    // The length says 36, but with the two bytes of the kind 38 bytes follow. A reader that went
    // by the length alone would stop two bytes early and miss the tag 192 of the line.
    const ChunkMemory block([](CChunkStream& stream) { // the length leaves out their kind
        const uint8_t heads[36]{};
        return stream.WriteValue(193u) && stream.WriteValue(uint32_t{sizeof heads}) &&
               stream.WriteValue(uint16_t(LINEEND_ARROWHEADS)) &&
               stream.Write(heads, sizeof heads) && stream.WriteValue(192u) &&
               stream.WriteValue(2u) && stream.WriteValue(uint16_t(1)) &&
               stream.WriteValue(kStylesEnd);
    });
    // The small mask asks for less than the large one. Both have to arrive at the same line,
    // whether or not the arrowheads are wanted.
    for (const uint32_t mask : {0x1u, 0x1Fu}) {
        STYLESET styles;
        EXPECT_TRUE(block.ReadBack(
            [&](CChunkStream& stream) { return SymReadStylesChunk(stream, mask, styles); }));
        EXPECT_TRUE(styles.line);
    }
}

TEST(SymbolChunk, KeepsBlocksThatNobodyKnows)
{
    // In the first block the inner length is right: 8 bytes for the words 1 and 2. In the second
    // it says 400 where one word follows, so the end has to be found by its tag.
    const std::vector<uint32_t> blocks[] = {
        {kSymbol, 0, 0x80000098, 70, 8, 1, 2, 0x8000009A, 73, 0, 0x8000009B, 0x80000099,
         kSymbolEnd},
        // A 3D scene, whose lengths may be wrong.
        {kSymbol, 0, 0x88000090, HOOK_SCENE3D_CREATE_CHUNK, 70, 400, 1, 0x88000091, kSymbolEnd}};
    for (const std::vector<uint32_t>& words : blocks) {
        const auto write = [&](CChunkStream& stream) {
            return stream.Write(words.data(), uint32_t(4 * words.size()));
        };
        CSymbolRef symbol;
        const auto readSymbol = [&](CChunkStream& stream) {
            uint32_t tag = 0;
            return stream.ReadValue(tag) && SymReadSymbolChunk(stream, symbol) &&
                   !stream.IsIncomplete(); // or nobody could save the drawing
        };
        ASSERT_TRUE(ChunkMemory(write).ReadBack(readSymbol));
        ASSERT_TRUE(symbol);
        EXPECT_EQ(symbol->GetType(), SYMTYPE_OTHER);
        const CSymbolRef copy(symbol->CloneSymbol());
        // The first symbol goes before the copy is written, so the copy can't lean on words that
        // the first one owned.
        symbol.Release();
        const ChunkMemory again([&](CChunkStream& stream) { return copy->WriteChunk(stream); });
        std::vector<uint32_t> back(words.size());
        EXPECT_TRUE(again.ReadBack([&](CChunkStream& stream) {
            // Looking one byte further has to fail: the block must come back whole and with
            // nothing behind it.
            return stream.Read(back.data(), uint32_t(4 * back.size())) && !stream.Peek(1);
        }));
        EXPECT_EQ(back, words);
    }
}

} // namespace
