// Chunk files: their bytes, every encoding of a block, the tags that a reader passes over, and
// damaged files.
#include "platform/temporary_folder.h"
#include "storage/services/hook_registry.h"
#include "storage/stream/chunk_stream.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <map>
#include <random>

namespace
{

using Bytes = std::vector<uint8_t>;

// The type of the chunks that these tests write and that Enter asks for by default.
constexpr FOURCC kTest = MakeFourCC('t', 'e', 's', 't');

// Copies the words as they lie in memory, so on a little-endian machine 0x80000200 becomes the
// bytes 00 02 00 80.
Bytes Words(std::initializer_list<uint32_t> words)
{
    Bytes bytes(words.size() * 4);
    std::copy_n(reinterpret_cast<const uint8_t*>(words.begin()), bytes.size(), bytes.begin());
    return bytes;
}

Bytes Join(std::initializer_list<Bytes> parts)
{
    Bytes all;
    for (const Bytes& part : parts)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

// A block of a chunk's data as it is stored.
Bytes Block(uint32_t encoding, const Bytes& payload)
{
    // The header word keeps the encoding in its top 4 bits and the stored length, not the unpacked
    // one, in the 28 bits below. Nine bytes in encoding 2 get the header 0x20000009.
    return Join({Words({encoding << 28 | uint32_t(payload.size())}), payload});
}

// Takes both arguments by value, so anything that Descend stores in them is lost to the caller;
// only the result comes back.
CHUNKRESULT Enter(CChunkStream& stream, FOURCC id = kTest, bool isList = false)
{
    return stream.Descend(isList, id);
}

// A memory file whose chunks `write` makes.
HGLOBAL MakeFile(uint32_t flags, const std::function<void(CChunkStream&)>& write,
                 uint16_t version = 0x200)
{
    CChunkStream stream(CHUNK_MEMORY | flags, {}, version);
    HGLOBAL block = nullptr;
    EXPECT_TRUE(stream.Create());
    write(stream);
    // Callbacks may leave their chunk open: WritesBlocksOf8192Bytes does so and still expects the
    // final sizes and the last, shorter block in the file. The block that comes out belongs to the
    // caller, who frees it or hands it to OPENFILE.
    EXPECT_TRUE(stream.Close(true, &block));
    return block;
}

// A file with one chunk that holds these stored bytes.
HGLOBAL MakeStoredFile(const Bytes& stored)
{
    return MakeFile(0, [&](CChunkStream& stream) {
        Enter(stream);
        // Writes to the file beneath the stream, because stream.Write would pack the bytes into
        // blocks of its own and no test could choose the block headers.
        mmioWrite(stream.GetFile(), stored.data(), int32_t(stored.size()));
    });
}

// Opened in the first chunk behind the version.
struct OPENFILE {
    // Takes over the block: the destructor frees it, so a caller must not free it as well.
    explicit OPENFILE(HGLOBAL block) : block(block)
    {
        EXPECT_TRUE(stream.Open(nullptr, block));
        EXPECT_TRUE(stream.Ascend(0));
        EXPECT_EQ(Enter(stream), CHUNK_ENTERED);
    }
    ~OPENFILE()
    {
        // The stream has to let go of the memory before it is freed. GlobalFree answers null when
        // it succeeds.
        EXPECT_TRUE(stream.Close(true));
        EXPECT_EQ(GlobalFree(block), nullptr);
    }
    HGLOBAL block;
    CChunkStream stream{CHUNK_MEMORY};
};

// Reads byte by byte from the current position until a read fails. The end of the data, a bad
// block and a cancelling host all look the same here, so tests that care ask for the status code
// afterwards.
Bytes ReadAll(CChunkStream& stream)
{
    Bytes bytes;
    for (uint8_t byte; stream.ReadValue(byte);)
        bytes.push_back(byte);
    return bytes;
}

// Codes of the longest strings met before, most significant bit first, and a code for the end.
Bytes PackLzw(const Bytes& data, uint32_t codeBits)
{
    std::map<Bytes, uint32_t> codes;
    for (uint32_t byte = 0; byte < 256; ++byte)
        codes[{uint8_t(byte)}] = byte;
    const uint32_t endCode = (1u << codeBits) - 1;
    std::vector<uint32_t> out;
    Bytes string;
    for (const uint8_t byte : data) {
        Bytes longer = string;
        longer.push_back(byte);
        if (!codes.contains(longer)) {
            // The string is never empty here, because every single byte is in the table from the
            // start and a first byte is therefore always found.
            out.push_back(codes[string]);
            // The size of the table is the next free code, as codes are given without gaps from 0.
            // At endCode entries the table stays as it is, so that no string gets the code for the
            // end.
            if (codes.size() < endCode) codes.emplace(longer, uint32_t(codes.size()));
            longer = {byte};
        }
        string = longer;
    }
    out.push_back(codes[string]);
    out.push_back(endCode);

    Bytes packed;
    uint64_t bits = 0;
    uint32_t count = 0;
    for (const uint32_t code : out) {
        // Fewer than 8 bits wait between two codes. With 12 bits, 0x061 gives the byte 06 and
        // leaves 4 bits; 0x100 then makes 16, which give 11 and 00. Older bits stay above the
        // counted ones and are cut off by the cast to a byte.
        bits = bits << codeBits | code;
        for (count += codeBits; count >= 8; count -= 8)
            packed.push_back(uint8_t(bits >> (count - 8)));
    }
    // Moves the remaining bits to the top of a last byte and fills the rest with zeros.
    if (count > 0) packed.push_back(uint8_t(bits << (8 - count)));
    return packed;
}

// Two writes of 100 and 19900 bytes must leave no trace of where they met: the file holds blocks
// of 8192, 8192 and 3616 bytes.
TEST(ChunkStream, WritesBlocksOf8192Bytes)
{
    Bytes data(20000);
    for (size_t i = 0; i < data.size(); ++i)
        data[i] = uint8_t(i * i >> 3);
    HGLOBAL block = MakeFile(CHUNK_PLAIN_BLOCKS, [&](CChunkStream& stream) {
        EXPECT_EQ(Enter(stream), CHUNK_ENTERED);
        EXPECT_TRUE(stream.Write(data.data(), 100));
        EXPECT_TRUE(stream.Write(&data[100], uint32_t(data.size() - 100)));
    });
    const Bytes first(data.begin(), data.begin() + 8192);
    const Bytes second(data.begin() + 8192, data.begin() + 16384);
    const Bytes third(data.begin() + 16384, data.end());
    // The chunk has 20000 bytes of data and three headers of 4 bytes, which makes 20012. The RIFF
    // size adds its 8-byte chunk header, 12 bytes for the version chunk and 4 for the form type,
    // which makes 20036. Version 0x200 is stored with the top bit set.
    const Bytes expected =
        Join({Words({FOURCC_RIFF, 20036, MakeFourCC('Q', 'V', 'X', ' '),
                     MakeFourCC('i', 't', 'p', 'd'), 4, 0x80000200, kTest, 20012}),
              Block(1, first), Block(1, second), Block(1, third)});
    const auto* stored = static_cast<const uint8_t*>(GlobalLock(block));
    EXPECT_EQ(Bytes(stored, stored + expected.size()), expected);
    // The allocation may be larger than the file, so only the expected length is compared above.
    EXPECT_GE(GlobalSize(block), expected.size());
    OPENFILE file(block);
    EXPECT_EQ(ReadAll(file.stream), data);
}

TEST(ChunkStream, ReadsEveryEncoding)
{
    Bytes noise(8192), runs(8192, 'r'), marks(8192);
    std::minstd_rand random(1);
    for (uint8_t& byte : noise)
        byte = uint8_t(random() % 5 * 60);
    // Each 0xFE takes three bytes as a run of one and each 'x' takes one, so 8192 bytes grow to
    // 16384.
    for (size_t i = 0; i < marks.size(); ++i)
        marks[i] = i % 2 ? 'x' : 0xFE; // as long as run-length blocks get
    for (const Bytes& data : {noise, runs, marks, Bytes{'a'}}) {
        // The same data in three encodings within one chunk: 12-bit codes, 11-bit codes and plain.
        // The reader has to switch at each block and begin each block of codes with a new table.
        const Bytes stored =
            Join({Block(0, PackLzw(data, 12)), Block(3, PackLzw(data, 11)), Block(1, data)});
        OPENFILE file(MakeStoredFile(stored));
        EXPECT_EQ(ReadAll(file.stream), Join({data, data, data}));

        OPENFILE packed(MakeFile(CHUNK_RUN_LENGTH_BLOCKS, [&](CChunkStream& stream) {
            Enter(stream);
            EXPECT_TRUE(stream.Write(data.data(), uint32_t(data.size())));
        }));
        EXPECT_EQ(ReadAll(packed.stream), data);
        EXPECT_EQ(packed.stream.GetStatusCode(), 0u);
    }

    const Bytes data{0x41, 0x41, 0x42, 0xFE, 0x43, 0x43, 0x43};
    HGLOBAL block = MakeFile(CHUNK_RUN_LENGTH_BLOCKS, [&](CChunkStream& stream) {
        Enter(stream);
        stream.Write(data.data(), uint32_t(data.size()));
    });
    // A run is stored as 0xFE, a count and the value. The two 0x41 stay as they are, three 0x43
    // become a run, and a single 0xFE must be a run of one, or it would be taken for the start of
    // another.
    const Bytes expected = Block(2, {0x41, 0x41, 0x42, 0xFE, 1, 0xFE, 0xFE, 3, 0x43});
    // The chunk's data start at 32: 12 bytes of RIFF header, 12 of version chunk and 8 of chunk
    // header.
    const auto* stored = static_cast<const uint8_t*>(GlobalLock(block)) + 32;
    EXPECT_EQ(Bytes(stored, stored + expected.size()), expected);
    GlobalFree(block);
}

TEST(ChunkStream, BadBlocksEndTheData)
{
    // The header 0x10000100 promises 256 plain bytes where 4 follow. The bytes 10 00 00 begin with
    // the 12-bit code 256, which no table has at its start. The bytes 04 11 01 are the codes 0x041
    // and 0x101, but after one code the next string to be made is 256, not 257.
    const struct {
        const char* what;
        Bytes stored;
        uint32_t status;
    } cases[] = {
        {"unknown encoding", Block(4, {1, 2}), DOCSTATUS_BAD_BLOCK},
        {"more than the chunk holds", Words({0x10000100, 0}), DOCSTATUS_BAD_BLOCK},
        {"plain data too long", Block(1, Bytes(16385)), DOCSTATUS_BAD_BLOCK},
        {"payload too long", Block(2, Bytes(16385)), DOCSTATUS_BAD_BLOCK},
        {"runs too long", Block(2, Join({Bytes(16384 - 2), {0xFE, 3}})), DOCSTATUS_BAD_BLOCK},
        {"half a run", Block(2, {'x', 0xFE, 9}), DOCSTATUS_BAD_BLOCK},
        {"first code is a string", Block(0, {0x10, 0x00, 0x00}), DOCSTATUS_BAD_BLOCK},
        {"code of the future", Block(0, {0x04, 0x11, 0x01}), DOCSTATUS_BAD_BLOCK},
        {"half a header", {1, 2}, 0},
    };
    for (const auto& [what, stored, status] : cases) {
        SCOPED_TRACE(what);
        // A good block comes first, to show that what was read before the damage still reaches the
        // caller.
        OPENFILE file(MakeStoredFile(Join({Block(1, {'o', 'k'}), stored})));
        EXPECT_EQ(ReadAll(file.stream), (Bytes{'o', 'k'}));
        // Two bytes are too few for a block header and count as the plain end of the data, so that
        // case alone leaves the status at 0.
        EXPECT_EQ(file.stream.GetStatusCode(), status);
        EXPECT_FALSE(file.stream.Skip(1));
    }
}

// Values repeat after 251 bytes, which does not divide 8192, so a read that is off by one block
// gives other values: data[0] is 0 and data[8192] is 160.
TEST(ChunkStream, PeekSeesOverTheBorderOfABlock)
{
    Bytes data(20000);
    for (size_t i = 0; i < data.size(); ++i)
        data[i] = uint8_t(i % 251);
    OPENFILE file(MakeFile(0, [&](CChunkStream& stream) {
        Enter(stream);
        stream.Write(data.data(), uint32_t(data.size()));
    }));
    CChunkStream& stream = file.stream;
    uint32_t position;
    // Refused although the chunk holds that many bytes, and without moving: the next Peek still
    // sees the first byte.
    EXPECT_EQ(stream.Peek(20000), nullptr);
    EXPECT_EQ(*stream.Peek(4), 0);
    EXPECT_TRUE(stream.Skip(8190));
    // From 8190, twelve bytes reach to 8201 and so lie on both sides of the border at 8192, yet
    // must come back in one piece.
    EXPECT_EQ(stream.Peek(12)[11], data[8201]);
    // Only the low 16 bits of the size count, so 0x10004 reads the bytes 8190 to 8193 and leaves
    // the position at 8194.
    EXPECT_EQ(stream.ReadInPlace(0x10004)[3], data[8193]); // 4 bytes
    stream.GetPosition(&position);
    EXPECT_EQ(position, 8194u);
    EXPECT_TRUE(stream.Skip(20000 - 8194 - 3));
    // A read that asks for 4 of the last 3 bytes takes none of them, as the next line proves.
    EXPECT_EQ(stream.ReadInPlace(4), nullptr);
    EXPECT_EQ(ReadAll(stream), Bytes(data.end() - 3, data.end()));
}

TEST(ChunkStream, SkipsTagsWithAllThatBelongsToThem)
{
    const Bytes end = Words({0x11111111});
    // A frame of 4 bytes with one colour, which tells a length of 24.
    const Bytes frame = Join({{3, 0, 4, 0, 0, 0}, Bytes(18), {1, 0}, Bytes(7 + 3 + 4)});
    // In the group case, the first 0x80000021 is the 4-byte content of value 0x30 and must not end
    // anything. The second stands inside the inner group that 0x80000024 opened and is passed
    // over; 0x80000025 closes that group, and only the last 0x80000021 closes the outer one. Tag
    // 193 shows that a length is not always the whole story: after 36 come 38 bytes, after 4
    // exactly 4.
    const struct {
        const char* what;
        Bytes data; // the first tag is skipped, and only `end` is left
    } cases[] = {
        {"a value", Words({0x20, 8, 1, 2})},
        {"a stray end", Words({0x80000021})},
        {"a group with a value, a group and a stray end",
         Words({0x80000020, 0x30, 4, 0x80000021, 0x80000024, 0x80000021, 0x80000025, 0x80000021})},
        {"markers that bring a number",
         Words({0xC0000050, 0x80000051, 0x88000090, 0x80000091, 0x88000091, 0xC0000051})},
        {"an extension style", Words({0x800000C0, 0x800000C2, 0x170008, 0x800000C3, 0x800000C1})},
        {"a style of text", Words({0x8000008A, 0x01A3F2C8, 0x8000008B})},
        {"arrowheads", Join({Words({193, 36}), Bytes(2 + 36)})},
        {"another line end", Words({193, 4, 1})},
        {"a frame", Join({Words({226, 24}), frame})},
        {"a frame that is a pattern", Join({Words({194, 32, 4, 0}), frame})},
        {"a wide line with that pattern",
         Join({Words({192, 17 + 32}), {4, 0, 0, 0}, Words({4, 0}), frame, Bytes(13)})},
        {"an old wide line with it",
         Join({Words({192, 15 + 32}), {3, 0}, Words({4, 0}), frame, Bytes(13)})},
        {"a wide line without a fill", Join({Words({192, 17}), {4, 0, 1, 0}, Bytes(13)})},
        {"an effect with it", Join({Words({196, 21 + 32 + 2}),
                                    {2, 0, 2, 0, 0x30},
                                    Bytes(16),
                                    Words({4, 0}),
                                    frame,
                                    {1, 0}})},
        {"an image that is no frame", Words({226, 8, 2, 0})},
        {"a measuring form with two texts", Words({176, 4, 0x6D6D2032, 4, 0x2074757F, 0})},
        {"an end for older and newer forms",
         Words({0x800000BA, 0x800000B8, 0x800000B7, 0x800000B7})},
    };
    for (const auto& [what, data] : cases) {
        SCOPED_TRACE(what);
        OPENFILE file(MakeStoredFile(Block(1, Join({data, end}))));
        uint32_t tag, left = 0;
        EXPECT_TRUE(file.stream.ReadValue(tag));
        EXPECT_TRUE(file.stream.SkipTag(tag));
        EXPECT_TRUE(file.stream.ReadValue(left));
        // Finding the end word whole proves the length: one byte skipped too many or too few would
        // give another value.
        EXPECT_EQ(left, 0x11111111u);
        EXPECT_EQ(file.stream.GetStatusCode(), DOCSTATUS_SKIPPED);
        EXPECT_EQ(ReadAll(file.stream), Bytes());
    }

    // The data of a symbol go on behind its nested object.
    OPENFILE file(MakeFile(0, [&](CChunkStream& stream) {
        for (const Bytes& data : {Words({0xC0000050, 1, 0x20000052}), Words({1, 2, 3}),
                                  Words({0xC0000051, 0x22222222})}) {
            Enter(stream);
            stream.Write(data.data(), uint32_t(data.size()));
            // Goes up one level only, so the three chunks lie next to each other.
            stream.Ascend(-1);
        }
    }));
    uint32_t tag, left = 0;
    // SkipTag has to leave the first chunk, pass over the second and go on in the third, where
    // 0xC0000051 ends what 0xC0000050 began.
    EXPECT_TRUE(file.stream.ReadValue(tag) && file.stream.SkipTag(tag) &&
                file.stream.ReadValue(left));
    EXPECT_EQ(left, 0x22222222u);
}

TEST(ChunkStream, SizedBlocksAreReadWholeOrNotAtAll)
{
    OPENFILE file(MakeStoredFile(Block(1, Words({2, 0xBBBBAAAA, 6, 0xDDDDCCCC, 0xFFFFEEEE, 5}))));
    uint16_t half;
    uint32_t word = 7;
    CChunkStream& stream = file.stream;
    // The stored size of 2 is less than the 4 wanted, so the block is passed over and the variable
    // keeps its 7.
    EXPECT_TRUE(stream.ReadSizedBlock(&word, 4, true)); // two bytes are no word
    EXPECT_EQ(word, 7u);
    // Takes the 0xBBBB left of the second word, so that the next read starts at the size 6.
    EXPECT_TRUE(stream.ReadValue(half));
    // Of the 6 stored bytes the first 4 are delivered and the other 2 passed over; 0xFFFF is then
    // next.
    EXPECT_TRUE(stream.ReadSizedBlock(&word, 4, true));
    EXPECT_EQ(word, 0xDDDDCCCCu);
    EXPECT_TRUE(stream.ReadValue(half));
    // The size 5 has no data behind it, which is a failure and not merely a block of the wrong
    // size.
    EXPECT_FALSE(stream.ReadSizedBlock(&word, 4, true));
}

TEST(ChunkStream, VersionsDecideWhoReads)
{
    const struct {
        uint16_t version;
        bool opens;
        uint32_t status;
    } cases[] = {{0x200, true, 0},
                 {0x101, true, DOCSTATUS_MINOR_VERSION},
                 {0x601, false, DOCSTATUS_NEWER_VERSION}};
    for (const auto& [version, opens, status] : cases) {
        // Declared before the streams and therefore destroyed after them, when neither has the
        // file open any more.
        const TemporaryFolder folder;
        const std::string path = folder.Path("versions");
        CChunkStream writer(0, {}, version);
        ASSERT_TRUE(writer.Create(path.c_str()));
        ASSERT_TRUE(writer.Close(true));
        CChunkStream reader(0);
        EXPECT_EQ(reader.Open(path.c_str()), opens);
        // The version can be asked for even when Open has refused the file.
        EXPECT_EQ(reader.GetFormatVersion(), version);
        EXPECT_EQ(reader.GetStatusCode(), status);
    }
    CChunkStream missing(0);
    EXPECT_FALSE(missing.Open("/nowhere/at all"));
    EXPECT_EQ(missing.GetStatusCode(), DOCSTATUS_READ_FAILED);
}

TEST(ChunkStream, TheHostIsAskedAtEvery1024thRead)
{
    // Static because the hook is a plain function pointer, made by the + before the lambda, and
    // cannot capture a local variable. It outlives the test, so each run sets it back to 0.
    static int questions;
    questions = 0;
    HookCreateContext();
    HookRegister<CancelHook>(HOOK_LOAD_CANCEL, +[]() -> uint16_t { return ++questions == 2; });
    {
        // The scope around this ends the stream before the hook context is destroyed.
        OPENFILE file(MakeStoredFile(Block(1, Bytes(2000))));
        // The second question cancels after 1024 reads of one byte and leaves 976 of the 2000
        // bytes unread.
        EXPECT_EQ(ReadAll(file.stream).size(), 1024u);
        EXPECT_EQ(questions, 2);
        // Cancelling lasts: later reads fail at once and the host is not asked again.
        EXPECT_EQ(ReadAll(file.stream).size(), 0u);
        EXPECT_EQ(questions, 2);
    }
    HookDestroyContext();
}

// ---- damage ----

void ReadAnything(CChunkStream& stream, std::minstd_rand& random)
{
    uint8_t bytes[10000];
    uint32_t tag;
    for (int i = 0; i < 40; ++i) {
        switch (random() % 8) {
        case 0:
            Enter(stream, kTest, random() % 8 == 0);
            break;
        case 1:
            stream.Ascend(random() % 4 ? -1 : 0);
            break;
        case 2:
            // Asks for at most 9999 bytes, which fit the buffer.
            stream.Read(bytes, random() % sizeof bytes);
            break;
        case 3:
            stream.Skip(random() % 20000);
            break;
        case 4: {
            const uint32_t size = random() % 12000;
            const uint8_t* const seen = random() % 2 ? stream.Peek(size) : stream.ReadInPlace(size);
            // Reads all the bytes that the returned pointer promises, so that a pointer to too
            // little memory shows up, most clearly under a memory checker.
            if (seen) std::copy_n(seen, size & 0xFFFF, std::vector<uint8_t>(size).begin());
            break;
        }
        case 5:
            stream.ReadSizedBlock(bytes, 100, true);
            break;
        default:
            if (stream.ReadValue(tag)) stream.SkipTag(tag);
        }
    }
}

// The seed is fixed; set QVX_FUZZ_ROUNDS to a large number to look for new faults.
TEST(ChunkStream, DamagedFilesAreRefused)
{
    std::minstd_rand random(1);
    Bytes noise(8192);
    // Only the values 0 to 2 occur. Strings therefore repeat often for the packer, and with no
    // 0xFE among them the same bytes also serve unchanged as a run-length block below.
    for (uint8_t& byte : noise)
        byte = uint8_t(random() % 3);
    // The group and the symbol opened here have no end tag, so skipping them runs into the end of
    // the chunk.
    const Bytes tags = Words({0x80000020, 0x30, 4, 1, 0xC0000050, 2, 0x20000052});
    HGLOBAL whole = MakeFile(CHUNK_RUN_LENGTH_BLOCKS, [&](CChunkStream& stream) {
        // Each list holds one chunk with ready-made blocks in all four encodings and one that the
        // stream packs itself. Ascend(0) leaves the list too, so the next one starts beside it.
        for (int list = 0; list < 3; ++list) {
            Enter(stream, kTest, true);
            Enter(stream);
            for (const Bytes& block : {Block(0, PackLzw(noise, 12)), Block(3, PackLzw(noise, 11)),
                                       Block(2, noise), Block(1, tags)})
                mmioWrite(stream.GetFile(), block.data(), int32_t(block.size()));
            stream.Ascend(-1);
            Enter(stream);
            stream.Write(tags.data(), uint32_t(tags.size()));
            stream.Ascend(0);
        }
    });
    const auto* bytes = static_cast<const uint8_t*>(GlobalLock(whole));
    // The RIFF size leaves out the 8 bytes of its own id and size field. The length comes from
    // there because the allocation may be larger, and the copy is made before the block is freed.
    const Bytes file(bytes, bytes + reinterpret_cast<const uint32_t*>(bytes)[1] + 8);
    GlobalFree(whole);

    const char* const wanted = std::getenv("QVX_FUZZ_ROUNDS");
    // Text that is no number gives 0 rounds, and the test then passes without trying a file.
    const long rounds = wanted ? std::atol(wanted) : 2000;
    for (long round = 0; round < rounds; ++round) {
        // Each round starts from the whole file, so damage does not add up. With 0 to 5 changes,
        // some rounds read it undamaged.
        Bytes damaged = file;
        for (uint32_t times = random() % 6; times > 0; --times) {
            // Chunk headers, block headers and the first codes are where numbers steer the reader.
            const size_t at = random() % 2 ? random() % 60 : random() % file.size();
            // Either a new random byte or one flipped bit; the shift binds tighter than the ^.
            damaged[at] =
                random() % 2 ? uint8_t(random()) : uint8_t(damaged[at] ^ 1 << random() % 8);
        }
        // A quarter of the files are cut to between 1 byte and full length, never to nothing.
        if (random() % 4 == 0) damaged.resize(1 + random() % file.size());
        // Allocated at the length after cutting, so sizes in the headers can promise more than the
        // memory holds.
        HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, damaged.size());
        std::copy(damaged.begin(), damaged.end(), static_cast<uint8_t*>(GlobalLock(block)));
        GlobalUnlock(block);
        CChunkStream stream(CHUNK_MEMORY);
        // Refusing the file and opening it are both right answers here, so neither is an
        // expectation.
        if (stream.Open(nullptr, block)) {
            stream.Ascend(0);
            ReadAnything(stream, random);
            stream.Close(true);
        }
        EXPECT_EQ(GlobalFree(block), nullptr);
    }
}

} // namespace
