// Data of kinds that nobody knows: what was loaded is saved again, through both file forms.
#include "model/extension/tagged_pair_list.h"

#include "engine/engine_start.h"
#include "model/extension/extension_shape.h"
#include "model/records/symbol_chunk.h"
#include "model/records/typed_value.h"
#include "model/shapes/rect_shape.h"
#include "model/shapes/stored_shapes.h"
#include "model/symbols/shape_symbol.h"
#include "storage/chunk_memory.h"
#include "styles/patterns/pattern_fill.h"

namespace
{
// Lives from before main until the program ends, so the tests of this file need not start the
// engine themselves.
const CGreStartCounter engine;

using Words = std::vector<uint32_t>;
using ListRef = CRefHandle<CTaggedPairList>;

// Written straight after the data under test. A reader that takes a word too few or too many
// doesn't find it next, and so the lengths are checked along with the contents.
constexpr uint32_t kBehind = 0xA5A5A5A5;

ChunkMemory WriteWords(const Words& words)
{
    return ChunkMemory([&](CChunkStream& stream) {
        return stream.Write(words.data(), uint32_t(words.size() * sizeof(uint32_t)));
    });
}

// What the list writes, as words.
Words WriteList(CTaggedPairList& list)
{
    Words words;
    const ChunkMemory file([&](CChunkStream& stream) { return list.WriteChunk(stream, nullptr); });
    file.ReadBack([&](CChunkStream& stream) {
        // Reading fails at the end of the memory, which ends the loop; that is the normal case,
        // and so true is returned below.
        for (uint32_t word = 0; stream.ReadValue(word);)
            words.push_back(word);
        return true;
    });
    return words;
}

// The first word is the list's tag. Null when it can't be read, or when too much or too little was.
ListRef ReadList(const ChunkMemory& file, bool isContent)
{
    ListRef list;
    const bool isRead = file.ReadBack([&](CChunkStream& stream) {
        uint32_t tag = 0, behind = 0;
        if (!stream.ReadValue(tag)) return false;
        list = ListRef(new CTaggedPairList(0));
        // The tag is read before the list is, and so has to be set by hand: ReadChunk and
        // ReadContentChunk begin with the word after it.
        list->SetTag(tag);
        return (isContent ? list->ReadContentChunk(stream, nullptr)
                          : list->ReadChunk(stream, nullptr)) &&
               stream.ReadValue(behind) && behind == kBehind;
    });
    return isRead ? list : ListRef();
}

ListRef ThroughRecord(CTaggedPairList& list, uint16_t version)
{
    const ListRef read(new CTaggedPairList(0));
    const RecordMemory file(version, [&](CRecordStream& stream) {
        return list.WriteRecord(stream) && stream.WriteValue(kBehind);
    });
    EXPECT_TRUE(file.ReadBack([&](CRecordStream& stream) {
        uint32_t behind = 0;
        return read->ReadRecord(stream) && stream.ReadValue(behind) && behind == kBehind;
    }));
    return read;
}

// A begin tag plus one is its end tag. Groups (kGroup, kOther) have a word for their name after
// the begin tag, 0 when unnamed; a plain marker such as kMarker has none.
constexpr uint32_t kGroup = 0xC0000200, kOther = 0xC0000300, kMarker = 0x80000400, kFill = 194;
} // namespace

TEST(KeptData, IsSavedAsItWasLoaded)
{
    const uint32_t rect = CHUNKKIND_RECT, shape = SYMCHUNK_SHAPE;
    // A value is a tag, its length in bytes and the data: 0x123, 8, 1, 2 is two words under 0x123.
    // The case called group holds such a value, 0x10 with 4 bytes that say 7, and a marker around
    // an empty 0x11. Saving has to give back the same words.
    const struct {
        const char* name;
        bool isContent;
        Words words;
        // A group that is named 2 is referred to by a group whose name word is -2 and which has no
        // contents.
        bool hasReferences = false;
    } cases[] = {
        {"one value", false, {0x123, 8, 1, 2}},
        {"group", false, {kGroup, 0, 0x10, 4, 7, kMarker, 0x11, 0, kMarker + 1, kGroup + 1}},
        {"plain marker", false, {kMarker, 0x10, 4, 7, kMarker + 1}},
        {"marker with a code",
         false,
         {kGroup, 0, 0x88000010, 0x170008, 0x88000011, 0x800000C2, 0x170008, 0x800000C3,
          kGroup + 1}},
        {"groups and an outline inside",
         false,
         {kGroup, 0,  kOther, 0, 0x10, 4, 7, kOther + 1, shape,     0,         rect,
          117,    20, 0,      1, 2,    3, 4, rect + 1,   shape + 1, kGroup + 1}},
        {"reference to the group before",
         false,
         {kGroup, 0, kOther, 2, 0x10, 4, 7, kOther + 1, kOther, uint32_t(-2), kOther + 1,
          kGroup + 1},
         true},
        {"reference to itself",
         false,
         {kGroup, 2, kOther, uint32_t(-2), kOther + 1, kGroup + 1},
         true},
        {"value of a content", true, {0xC000103C, 0x103C, 4, 9}},
        {"content tags", true, {0xC0001000, 0,          0x80000346, 4,          1,      0x8000008A,
                                77,         0x8000008B, 0xC0000094, 0xC000103C, 0x103C, 4,
                                9,          0xC0000095, 0xC0001F01, 0,          0x10,   4,
                                7,          0xC0001F01, 0xC0001001}},
    };
    for (const auto& test : cases) {
        Words file = test.words;
        file.push_back(kBehind);
        ListRef list = ReadList(WriteWords(file), test.isContent);
        ASSERT_TRUE(list) << test.name;
        EXPECT_EQ(WriteList(*list), test.words) << test.name;
        if (test.hasReferences) continue; // records and copies have no names for groups
        for (const uint16_t version : {0x300, 0x510})
            EXPECT_EQ(WriteList(*ThroughRecord(*list, version)), test.words) << test.name;
        // The copy is made before the assignment lets go of the old list, and is written after it;
        // whatever it shares with the original must therefore be held by the copy as well.
        list = ListRef(new CTaggedPairList(*list)); // the original dies
        EXPECT_EQ(WriteList(*list), test.words) << test.name;
    }
}

// Frames tell less than their length. Saved again and again they stay whole.
TEST(KeptData, MayHoldFrames)
{
    const CRaster frame = RasterToKind(RasterMake(5, 3, 8, std::array{GreRed}), RASTER_FRAME);
    const CPatternFill pattern(frame, 50, true);
    const ChunkMemory file([&](CChunkStream& stream) {
        return stream.WriteValue(kGroup) && stream.WriteValue(0) &&
               RecWriteTypedValue(stream, frame) &&
               ChunkWriteSized(stream, kFill, pattern.GetChunkSize(),
                               [&] { return pattern.WriteChunk(stream); }) &&
               stream.WriteValue(kGroup + 1) && stream.WriteValue(kBehind);
    });
    const ListRef list = ReadList(file, false);
    ASSERT_TRUE(list);
    // The second reading shows that the lengths written by the list agree with the data, for
    // kBehind must follow. The comparison below is between two savings and not with the first
    // file, whose words may differ.
    const ListRef again =
        ReadList(ChunkMemory([&](CChunkStream& stream) {
                     return list->WriteChunk(stream, nullptr) && stream.WriteValue(kBehind);
                 }),
                 false);
    ASSERT_TRUE(again);
    EXPECT_EQ(WriteList(*again), WriteList(*list));
}

TEST(KeptData, ContentsMisstateSomeSizes)
{
    // This tag is followed by 104 bytes with no length before them. Read as pairs, the first two
    // fives would mean tag 5 with 5 bytes and the rest would be out of step, so the reader has to
    // know the size.
    Words fixed{0xC0001150, 0};
    fixed.resize(2 + 104 / 4, 5);
    fixed.push_back(0xC0001151);
    Words file = fixed;
    file.push_back(kBehind);
    const ListRef list = ReadList(WriteWords(file), true);
    ASSERT_TRUE(list);
    EXPECT_EQ(WriteList(*list), fixed);

    // 28 bytes follow though none are announced; elsewhere the tag is like any other.
    Words hidden{kGroup, 0, 0x1070, 0, 1, 2, 3, 4, 5, 6, 7, kGroup + 1, kBehind};
    const ListRef content = ReadList(WriteWords(hidden), true);
    ASSERT_TRUE(content);
    // The seven words come back with their true length of 28 in place of the 0.
    EXPECT_EQ(WriteList(*content), (Words{kGroup, 0, 0x1070, 28, 1, 2, 3, 4, 5, 6, 7, kGroup + 1}));
    EXPECT_TRUE(ReadList(WriteWords({kGroup, 0, 0x1070, 0, kGroup + 1, kBehind}), false));
}

TEST(KeptData, OutlivesTheObjectsItRefersTo)
{
    ListRef list;
    CSymbolRef symbol(new CShapeSymbol(new CRectShape({1, 2, 3, 4})));
    const ChunkMemory file = WriteWords({kGroup, 0, kOther, uint32_t(-9), kOther + 1, kGroup + 1});
    EXPECT_TRUE(file.ReadBack([&](CChunkStream& stream) {
        uint32_t tag = 0;
        // The stream knows the symbol by the number 9, which the name word -9 refers to.
        stream.AddObject(9, symbol.Get());
        list = ListRef(new CTaggedPairList(kGroup));
        return stream.ReadValue(tag) && list->ReadChunk(stream, nullptr);
    }));
    // While the symbol lives, the reference grows into a full symbol chunk, so there are more than
    // the 6 words that were read.
    const Words alive = WriteList(*list);
    ASSERT_GT(alive.size(), 6u);
    EXPECT_EQ(alive[2], uint32_t(SYMCHUNK_SYMBOL)); // the whole symbol in place of its name
    symbol.Release();
    const Words gone = WriteList(*list);
    ASSERT_EQ(gone.size(), 6u);
    EXPECT_LT(int32_t(gone[3]), 0); // still a name, but nobody's
}

TEST(KeptData, RefusesDamagedData)
{
    // Each group is closed again, so it is the depth of 300 that gets this refused.
    Words nested;
    for (int i = 0; i < 300; ++i)
        nested.insert(nested.end(), {kGroup, 0});
    for (int i = 0; i < 300; ++i)
        nested.push_back(kGroup + 1);
    nested.push_back(kBehind);
    // In turn: lengths beyond the bytes that are left, twice; a group without its end tag; a tag
    // without the name word; and the deep nesting.
    const Words cases[] = {{0x10, 0xFFFFFFFF, 1, 2}, // four gigabytes
                           {kGroup, 0, 0x10, 400, 1},
                           {kGroup, 0, 0x10, 4, 1},
                           {kGroup},
                           nested};
    for (const Words& words : cases) {
        EXPECT_FALSE(ReadList(WriteWords(words), false)) << words.size();
        EXPECT_FALSE(ReadList(WriteWords(words), true)) << words.size();
    }

    // Writes a record with one pair whose parts can be made to disagree. The 2 counts a kind and
    // its value separately. A block holds a size of 4 bytes and then the data, here kBehind, so 8
    // and 4 agree.
    const auto readPair = [](uint32_t kind, uint32_t blockSize, uint32_t size) {
        const RecordMemory file(0x400, [&](CRecordStream& stream) {
            uint32_t record = 0;
            return stream.BeginWriteRecord(record, 8) && stream.WriteValue(kGroup) &&
                   stream.WriteVarUInt(2) && stream.WriteVarUInt(kind) &&
                   stream.WriteVarUInt(blockSize) && stream.WriteValue(size) &&
                   stream.WriteValue(kBehind) && stream.EndWriteRecord(record);
        });
        const ListRef list(new CTaggedPairList(0));
        return file.ReadBack([&](CRecordStream& stream) { return list->ReadRecord(stream); });
    };
    EXPECT_TRUE(readPair(5, 8, 4));
    EXPECT_FALSE(readPair(5, 8, 400)); // more than its block
    EXPECT_FALSE(readPair(5, 3, 0));
    EXPECT_FALSE(readPair(11, 8, 4));
}

// Records may hold any pairs; in a chunk they would lead the reader astray.
TEST(KeptData, StaysAwayFromChunksThatItWouldSpoil)
{
    constexpr uint32_t begin = 0, end = 1, id = 2, tag = 4, value = 9;
    const uint32_t shape = SYMCHUNK_SHAPE;
    // The first list is balanced. The others, in turn, leave a marker open, lack the name, have a
    // tag without data, data without a tag, an end too many, another outer tag than the shape's, a
    // lone value, or nothing.
    const struct {
        std::vector<std::pair<uint32_t, uint32_t>> pairs;
        bool isWritten;
    } cases[] = {
        {{{begin, shape}, {id, 0}, {begin, kMarker}, {end, kMarker + 1}, {end, shape + 1}}, true},
        {{{begin, shape}, {id, 0}, {begin, kMarker}, {end, shape + 1}}, false},
        {{{begin, shape}, {end, shape + 1}}, false},
        {{{begin, shape}, {id, 0}, {tag, 70}, {end, shape + 1}}, false},
        {{{begin, shape}, {id, 0}, {value, 7}, {end, shape + 1}}, false},
        {{{begin, shape}, {id, 0}, {end, shape + 1}, {end, shape + 1}}, false},
        {{{begin, kGroup}, {id, 0}, {end, kGroup + 1}}, false},
        {{{value, 7}}, false},
        {{}, false},
    };
    for (const auto& test : cases) {
        CExtDataShape kept(shape);
        const RecordMemory record(0x300, [&](CRecordStream& stream) {
            uint32_t open = 0;
            bool isWritten = stream.BeginWriteRecord(open, 8) && stream.WriteValue(shape) &&
                             stream.WriteVarUInt(uint32_t(test.pairs.size() * 2));
            for (const auto& [kind, number] : test.pairs)
                isWritten = isWritten && stream.WriteVarUInt(kind) && stream.WriteValue(number);
            return isWritten && stream.EndWriteRecord(open);
        });
        EXPECT_TRUE(record.ReadBack([&](CRecordStream& s) { return kept.ReadRecord(s, 0); }));
        uint32_t first = 0;
        // WriteChunk returns true even when it leaves the pairs out, and kBehind is then the first
        // word in the chunk.
        const ChunkMemory chunk([&](CChunkStream& stream) {
            return kept.WriteChunk(stream) && stream.WriteValue(kBehind);
        });
        EXPECT_TRUE(chunk.ReadBack([&](CChunkStream& stream) { return stream.ReadValue(first); }));
        // test refers to the array's element itself, so the difference is the number of the
        // failing case.
        EXPECT_EQ(first, test.isWritten ? shape : kBehind) << &test - cases;
    }
}

TEST(KeptData, OutlinesOfUnknownKindsAreKept)
{
    const Words words{SYMCHUNK_SHAPE, 0, 0x80000900, 0x10, 4, 7, 0x80000901, SYMCHUNK_SHAPE + 1};
    CShapeRef shape;
    EXPECT_TRUE(WriteWords(words).ReadBack([&](CChunkStream& stream) {
        uint32_t tag = 0;
        return stream.ReadValue(tag) && SymReadShapeChunk(stream, shape);
    }));
    ASSERT_TRUE(shape);
    EXPECT_EQ(shape->GetKind(), uint32_t(SHAPETYPE_EXTENSION));
    const RecordMemory record(0x300,
                              [&](CRecordStream& stream) { return shape->WriteRecord(stream); });
    // Replaces the shape with the one read from the record, so the words compared at the end have
    // gone through both forms.
    EXPECT_TRUE(record.ReadBack(
        [&](CRecordStream& stream) { return SymCreateShapeFromRecord(stream, shape); }));
    Words written(words.size());
    ChunkMemory([&](CChunkStream& stream) {
        return shape->WriteChunk(stream);
    }).ReadBack([&](CChunkStream& stream) {
        return stream.Read(written.data(), uint32_t(written.size() * sizeof(uint32_t)));
    });
    EXPECT_EQ(written, words);
}
