// Property sets: what they answer, and their bytes in both file forms.
#include "storage/chunk_memory.h"
#include "storage/document/property_names.h"
#include "storage/document/property_set.h"
#include "storage/stream/record_stream.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{

using Bytes = std::vector<uint8_t>;

// FromRecord builds the same sixteen bytes: eleven letters, two zeros, the major version at index
// 13 and two more zeros.
constexpr uint32_t kBodyStart = 16; // of a record file

// The block is left unlocked and belongs to whoever receives it; nothing here frees it.
HGLOBAL MakeBlock(const Bytes& bytes)
{
    HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, bytes.size());
    std::copy(bytes.begin(), bytes.end(), static_cast<uint8_t*>(GlobalLock(block)));
    GlobalUnlock(block);
    return block;
}

// Writes the set as the whole body of a record file in memory and returns what follows the header.
// Close hands the block over, so it is freed here, after the body has been copied out.
Bytes ToRecord(const CPropertySet& set, uint16_t version)
{
    CRecordStream stream(RECORD_MEMORY | RECORD_RAW_BODY, {}, version);
    std::string path;
    HGLOBAL block = nullptr;
    EXPECT_EQ(stream.Create(path), 0);
    EXPECT_TRUE(set.WriteRecord(stream));
    EXPECT_TRUE(stream.Close(true, &block));
    const auto* file = static_cast<const uint8_t*>(GlobalLock(block));
    const Bytes body(file + kBodyStart, file + GlobalSize(block));
    GlobalFree(block);
    return body;
}

// Puts a file header before the body, so that the stream picks the form by majorVersion: the tests
// read the form written for 0x500 with 8, and the one written for 0x300 with 5.
bool FromRecord(CPropertySet& set, const Bytes& body, uint8_t majorVersion)
{
    Bytes file{'T', 'A', 'V', 'O', 'L', 'I', 'N', 'E', 'D', 'O', 'C', 0, 0, majorVersion, 0, 0};
    file.insert(file.end(), body.begin(), body.end());
    CRecordStream stream(RECORD_MEMORY);
    std::string path;
    EXPECT_EQ(stream.Open(path, MakeBlock(file)), 0);
    return set.ReadRecord(stream);
}

Bytes ToChunk(const CPropertySet& set)
{
    Bytes data;
    ChunkMemory([&](CChunkStream& stream) {
        return set.WriteChunk(stream);
    }).ReadBack([&](CChunkStream& stream) {
        // The failing read at the end of the data ends the loop, so the result has every byte that
        // WriteChunk wrote, markers included.
        for (uint8_t byte; stream.ReadValue(byte);)
            data.push_back(byte);
        return true;
    });
    return data;
}

bool FromChunk(CPropertySet& set, const Bytes& data)
{
    return ChunkMemory([&](CChunkStream& stream) {
               return stream.Write(data.data(), uint32_t(data.size()));
           })
        .ReadBack([&](CChunkStream& stream) {
            // ReadChunk expects the opening marker to be consumed already, so its four bytes are
            // read here. Empty data fails at this point.
            uint32_t begin;
            return stream.ReadValue(begin) && set.ReadChunk(stream);
        });
}

std::string TextOf(const CPropertySet& set, uint32_t id)
{
    std::string text = "(none)";
    set.GetTextRaw(id, text);
    return text;
}

// Gives -1 where the set has no number to answer with, which no 16-bit value can be mistaken for.
int WordOf(const CPropertySet& set, uint16_t id)
{
    uint16_t word;
    return set.GetWord(id, word) ? word : -1;
}

TEST(PropertySet, FlagsNumbersAndTexts)
{
    CPropertySet set;
    uint32_t next;
    // Nothing is stored yet: both answers are defaults, 0 for the one flag and 1 for the other,
    // and the raw text shows that there is no entry.
    EXPECT_EQ(WordOf(set, PROPID_FLAG1), 0);
    EXPECT_EQ(WordOf(set, PROPID_VISIBLE), 1);
    EXPECT_EQ(TextOf(set, PROPID_VISIBLE), "(none)");
    // Only the lowest bit of a number counts for a flag: 6 turns it off, 7 turns it on.
    set.SetNumber(PROPID_VISIBLE, 6);
    EXPECT_EQ(WordOf(set, PROPID_VISIBLE), 0);
    set.SetNumber(PROPID_VISIBLE, 7);
    EXPECT_EQ(WordOf(set, PROPID_VISIBLE), 1);
    // Setting the flag back to its default removed the entry, and a first id of 0 means an empty
    // set.
    EXPECT_EQ(set.GetFirstId(next), 0u);

    set.SetNumber(201, 74565);
    EXPECT_EQ(TextOf(set, 201), "74565");
    // A word is the low half of the number: 74565 is 0x12345, and 0x2345 is 9029.
    EXPECT_EQ(WordOf(set, 201), 9029);
    set.SetNumber(201, -1);
    EXPECT_EQ(TextOf(set, 201), "-1");

    // Copies are independent in both directions: changing the copy leaves the set at -1, and
    // emptying the copy after the assignment leaves the set its text.
    CPropertySet copy = set;
    copy.SetText(201, "copy");
    EXPECT_EQ(WordOf(copy, 201), -1);
    EXPECT_EQ(TextOf(set, 201), "-1");
    set = copy;
    copy.SetText(201, nullptr);
    copy.SetText(PROPID_NAME, nullptr);
    EXPECT_EQ(copy.GetFirstId(next), 0u);
    EXPECT_EQ(next, 0u);
    EXPECT_EQ(TextOf(set, 201), "copy");
}

TEST(PropertySet, NamesHaveOneIdEach)
{
    CPropertySet set;
    std::string text;
    EXPECT_FALSE(set.GetTextByName("Colour", text));
    EXPECT_TRUE(set.SetTextByName("Colour", "red"));
    // Names differ by case, so this makes a second entry, while the next line replaces the value
    // of the first.
    EXPECT_TRUE(set.SetTextByName("colour", "blue"));
    EXPECT_TRUE(set.SetTextByName("Colour", "green"));
    EXPECT_TRUE(set.GetTextByName("Colour", text));
    EXPECT_EQ(text, "green");

    uint32_t next;
    // The order matters: GetFirstId leaves in next what GetNextId goes on from. That next is 0
    // afterwards proves that there are exactly two entries.
    const uint32_t first = set.GetFirstId(next), second = set.GetNextId(next);
    EXPECT_TRUE(next == 0 && second != 0 && first >= PROPID_FIRST_NAMED);

    EXPECT_EQ(*PropDictGetName(first), "Colour");
    EXPECT_EQ(PropDictGetName(PROPID_NAME), nullptr);
    EXPECT_FALSE(set.GetTextByName("never set", text));
    // Removing a value under an unknown name succeeds, but must not enter the name in the
    // dictionary.
    EXPECT_TRUE(set.SetTextByName("never set", nullptr));
    EXPECT_EQ(PropDictFindId("never set", false), 0u);
}

TEST(PropertySet, NamesEndWithTheLastValueUnderThem)
{
    // The dictionary is shared by all sets, and looking up with false doesn't add the name, so the
    // check can't change what it checks.
    const auto isKnown = [](const char* name) { return PropDictFindId(name, false) != 0; };
    CPropertySet copy;
    {
        CPropertySet set;
        set.SetTextByName("first", "1");
        set.SetNumberByName("second", 2);
        set.SetTextByName("third", "3");
        // From here on the copy holds its own share in all three names. They outlive the removal
        // of "third" from the set and the end of the set itself.
        copy = set;
        set.SetTextByName("third", nullptr);
    }
    EXPECT_TRUE(isKnown("first") && isKnown("second") && isKnown("third"));
    copy.SetTextByName("first", nullptr);
    EXPECT_FALSE(isKnown("first"));
    uint32_t next;
    const uint32_t second = copy.GetFirstId(next);
    // Assigning an empty set gives up the remaining values, and with them the last hold on their
    // names.
    copy = CPropertySet();
    EXPECT_FALSE(isKnown("second") || isKnown("third"));
    EXPECT_FALSE(copy.SetNumberRaw(second, 2)); // nobody knows under which name
}

TEST(PropertySet, RecordsAreStoredByteForByte)
{
    const struct {
        const char* what;
        void (*change)(CPropertySet&);
        // The top bit of an entry's first byte marks the last entry, so a lone flag entry is 0x81
        // and not 1. An empty set is the single byte 0xC0.
        Bytes newer; // from version 0x500 on
    } cases[] = {
        {"nothing", [](CPropertySet&) {}, {0xC0}},
        {"hidden", [](CPropertySet& s) { s.SetNumber(2, 0); }, {0x81, 2}},
        {"flag and word",
         [](CPropertySet& s) {
             // A flag entry has just its kind and id, because being stored already means that it
             // differs from the default. A word entry has kind 5, then id and value in two bytes
             // each, low byte first.
             s.SetNumber(1, 1);
             s.SetNumber(113, 3);
         },
         {1, 1, 0x85, 113, 0, 3, 0}},
        {"70000",
         [](CPropertySet& s) { s.SetNumber(113, 70000); },
         {0x87, 113, 0, 0x70, 0x11, 1, 0}},
        {"texts before names",
         [](CPropertySet& s) {
             // The names are set in the order b, a, c but stored as a, b, c. 70000 is 0x11170 and
             // needs the four-byte kind 6, while 7 fits the two-byte kind 3.
             s.SetNumberByName("b", 70000);
             s.SetNumberByName("a", 7);
             s.SetTextByName("c", "xy");
             s.SetText(5, "n");
         },
         {4,   5,    0,    1, 'n', 3,    1, 'a', 7, 0,   6,  1,
          'b', 0x70, 0x11, 1, 0,   0x82, 1, 'c', 2, 'x', 'y'}},
    };
    for (const auto& [what, change, newer] : cases) {
        SCOPED_TRACE(what);
        CPropertySet set, read;
        change(set);
        EXPECT_EQ(ToRecord(set, 0x500), newer);
        Bytes older = newer; // has a length instead of an entry for nothing
        if (newer[0] == 0xC0) older.clear();
        // The hidden case {0x81, 2} becomes {2, 0x81, 2}, and the empty set becomes {0}. One byte
        // is enough for the length, as the longest case has 23 bytes.
        older.insert(older.begin(), uint8_t(older.size()));
        EXPECT_EQ(ToRecord(set, 0x300), older);
        EXPECT_TRUE(FromRecord(read, newer, 8));
        EXPECT_EQ(ToRecord(read, 0x500), newer);
        // The set still holds the entries of the first reading, so this also shows that reading
        // them again doubles nothing.
        EXPECT_TRUE(FromRecord(read, older, 5));
        EXPECT_EQ(ToRecord(read, 0x500), newer);
    }
}

TEST(PropertySet, ChunksAreStoredByteForByte)
{
    CPropertySet set, read;
    // An empty set writes no markers either, so FromChunk could not read its result back.
    EXPECT_EQ(ToChunk(set), Bytes());
    set.SetNumber(PROPID_VISIBLE, 0);
    EXPECT_EQ(ToChunk(set),
              (Bytes{0x10, 0, 0, 0x80, 0x10, 0, 0, 0, 2, 0, 0, 0, 0, 0, 0x11, 0, 0, 0x80}));

    set.SetNumber(113, 70000);
    set.SetText(PROPID_NAME, "name");
    set.SetTextByName("author", "someone");
    set.SetNumberByName("age", 41);
    EXPECT_TRUE(FromChunk(read, ToChunk(set)));
    EXPECT_EQ(WordOf(read, PROPID_VISIBLE), 0);
    EXPECT_EQ(TextOf(read, 113), "4464"); // 16 bits
    // Chunks keep 16 bits of a number, and 70000 - 65536 is 4464. With that value in the original
    // too, the two sets must write the same bytes.
    set.SetNumber(113, 4464);
    EXPECT_EQ(ToChunk(read), ToChunk(set));
}

TEST(PropertySet, ReadersPassOverWhatTheyDoNotKnowAndRefuseTheRest)
{
    // Spells each number as four bytes, low byte first, as the chunk stream stores its ids and
    // lengths.
    const auto words = [](std::initializer_list<uint32_t> list) {
        Bytes bytes;
        for (const uint32_t word : list)
            for (int shift = 0; shift < 32; shift += 8)
                bytes.push_back(uint8_t(word >> shift));
        return bytes;
    };
    CPropertySet set;
    // An unknown value, an unknown group and a stray end between the entries and inside of one; an
    // entry without a key.
    EXPECT_TRUE(FromChunk(
        set,
        words({0x80000010, 0x77, 4, 1,   0xC0000050, 9,         0x60, 0, 0xC0000051, 0x80000019,
               0x80000018, 0x11, 4, 201, 0x77,       0,         0x12, 4, 42,         0x80000019,
               0x80000012, 0x12, 4, 42,  0x80000013, 0x80000011})));
    EXPECT_EQ(WordOf(set, 201), 42);
    uint32_t next;
    // 201 is the only id: the second 42 came without a key and left no entry behind.
    EXPECT_EQ(set.GetFirstId(next), 201u);
    EXPECT_EQ(next, 0u);
    // The length claims 0xFFFFFFFF bytes where four follow. The next case announces two bytes and
    // has none.
    EXPECT_FALSE(FromChunk(set, words({0x80000010, 0x80000016, 0x12, 0xFFFFFFFF, 0x41414141})));
    EXPECT_FALSE(FromChunk(set, words({0x80000010, 0x10, 2})));

    EXPECT_FALSE(FromRecord(set, {0x88, 1, 2, 3, 4}, 8));               // a kind that isn't there
    // The length is 0xC0, 1, 0, 0, the four-byte form of 0x10000 with the high byte first, one
    // more than the longest text allowed.
    EXPECT_FALSE(FromRecord(set, {0x84, 5, 0, 0xC0, 1, 0, 0, 'x'}, 8)); // a text of 65536 bytes
    // The first byte 0x05 lacks the top bit, so the reader looks for another entry and meets the
    // end of the body.
    EXPECT_FALSE(FromRecord(set, {0x05, 201, 0, 1, 0}, 8));             // no last entry
}

TEST(PropertySet, LongTextsAreCut)
{
    CPropertySet set, fromRecord, fromChunk;
    // One byte more than a 16-bit length can tell. As the record reader refuses such a text, it
    // has to be cut before it is written.
    set.SetText(PROPID_NAME, std::string(65536, 'x').c_str());
    EXPECT_TRUE(FromRecord(fromRecord, ToRecord(set, 0x500), 8));
    EXPECT_EQ(TextOf(fromRecord, PROPID_NAME), std::string(65535, 'x'));
    EXPECT_TRUE(FromChunk(fromChunk, ToChunk(set)));
    EXPECT_EQ(TextOf(fromChunk, PROPID_NAME), std::string(65535, 'x'));
}

} // namespace
