// Record files: the bytes of records, all ways of storing them, and what comes back.
#include "platform/temporary_folder.h"
#include "storage/services/hook_registry.h"
#include "storage/stream/record_file_owner.h"
#include "storage/stream/record_stream.h"
#include "storage/stream/run_length_body.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <functional>
#include <random>

namespace
{

using Bytes = std::vector<uint8_t>;

Bytes BytesOfBlock(HGLOBAL block)
{
    const auto* bytes = static_cast<const uint8_t*>(GlobalLock(block));
    Bytes copy(bytes, bytes + GlobalSize(block));
    GlobalUnlock(block);
    return copy;
}

// Whoever gets this block must see to its release. A memory stream takes it over when Open
// succeeds, which is why the tests below free it where Open fails.
HGLOBAL BlockOfBytes(const Bytes& bytes)
{
    HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, bytes.size());
    std::copy(bytes.begin(), bytes.end(), static_cast<uint8_t*>(GlobalLock(block)));
    GlobalUnlock(block);
    return block;
}

Bytes BytesOfFile(const std::string& path)
{
    const std::string bytes = ReadWholeFile(path);
    return {bytes.begin(), bytes.end()};
}

// The whole file that `write` makes.
Bytes Written(uint32_t body, uint16_t version, const std::function<void(CRecordStream&)>& write)
{
    CRecordStream stream(RECORD_MEMORY | body, {}, version);
    std::string path;
    EXPECT_EQ(stream.Create(path), 0);
    write(stream);
    HGLOBAL block = nullptr;
    EXPECT_TRUE(stream.Close(true, &block));
    const Bytes bytes = BytesOfBlock(block);
    GlobalFree(block);
    return bytes;
}

// The ASSERT macros return from the function they stand in, so this helper has to be void, and a
// failure here ends the helper but not the calling test.
void WriteRecord(CRecordStream& stream, const Bytes& body, uint32_t framing = 4)
{
    uint32_t record;
    ASSERT_TRUE(stream.BeginWriteRecord(record, framing));
    ASSERT_TRUE(stream.Write(body.data(), uint32_t(body.size())));
    ASSERT_TRUE(stream.EndWriteRecord(record));
}

// The length stands before the body, high byte first, and its top bits tell its size: 0 for one
// byte, 10 for two, 11 for four. So 1000, which is 0x3E8, becomes 0x83 0xE8. Two bytes could hold
// up to 16383, yet a body of 1025 already takes four.
TEST(RecordStream, LengthsTakeOneTwoOrFourBytes)
{
    const struct {
        size_t size;
        Bytes length;
    } cases[] = {
        {0, {0}},
        {100, {100}},
        {127, {127}},
        {128, {0x80, 0x80}},
        {1000, {0x83, 0xE8}},
        {1024, {0x84, 0x00}},
        {1025, {0xC0, 0x00, 0x04, 0x01}},
        {2000, {0xC0, 0x00, 0x07, 0xD0}},
        {9000, {0xC0, 0x00, 0x23, 0x28}},
    };
    for (const auto& [size, length] : cases) {
        const Bytes body(size, 'x');
        const Bytes file =
            Written(RECORD_RAW_BODY, 0x300, [&](CRecordStream& s) { WriteRecord(s, body); });
        // Sixteen bytes come before the first record. Byte 13 is the major number, 5 for version
        // 0x300, byte 14 the minor number and byte 15 the encoding, 0 for raw.
        Bytes expected{'T', 'A', 'V', 'O', 'L', 'I', 'N', 'E', 'D', 'O', 'C', 0, 0, 5, 0, 0};
        expected.insert(expected.end(), length.begin(), length.end());
        expected.insert(expected.end(), body.begin(), body.end());
        EXPECT_EQ(file, expected) << size;
    }
}

// Here two bytes serve up to 16383, unlike the lengths of records. Four bytes keep 30 bits, as two
// go to the size mark: 0x40000000 comes back as 0 and 0xFFFFFFFF as 0x3FFFFFFF, while WriteVarUInt
// returns true for both.
TEST(RecordStream, NumbersTakeOneTwoOrFourBytes)
{
    const struct {
        uint32_t value, size, readBack;
    } cases[] = {{127, 1, 127},
                 {128, 2, 128},
                 {16383, 2, 16383},
                 {16384, 4, 16384},
                 {0x3FFFFFFF, 4, 0x3FFFFFFF},
                 {0x40000000, 4, 0},
                 {0xFFFFFFFF, 4, 0x3FFFFFFF}};
    const Bytes file = Written(RECORD_RAW_BODY, 0x500, [&](CRecordStream& stream) {
        for (const auto& number : cases) {
            uint32_t size = 0;
            EXPECT_TRUE(stream.WriteVarUInt(number.value, &size));
            EXPECT_EQ(size, number.size);
        }
    });
    CRecordStream stream(RECORD_MEMORY);
    std::string path;
    ASSERT_EQ(stream.Open(path, BlockOfBytes(file)), 0);
    for (const auto& number : cases) {
        uint32_t value = 1, size = 0;
        EXPECT_TRUE(stream.ReadVarUInt(value, &size));
        EXPECT_EQ(size, number.size);
        EXPECT_EQ(value, number.readBack);
    }
    uint32_t value;
    EXPECT_FALSE(stream.ReadVarUInt(value));
    EXPECT_EQ(stream.GetStatusCode(), DOCSTATUS_READ_FAILED);
}

TEST(RecordStream, NewerVersionsLeaveOutLengths)
{
    // The framing number decides from which version on a record has no length. With 1 it is there
    // in 0x400 and gone in 0x500, with 8 it is there in 0x500 and gone in 0x510, and 4 still has
    // it in 0x510.
    const struct {
        uint16_t version;
        uint32_t framing;
        bool hasLength;
    } cases[] = {{0x400, 1, true}, {0x500, 1, false},     {0x500, 8, true},    {0x510, 8, false},
                 {0x510, 4, true}, {0x510, 0x100, false}, {0x510, 0x200, true}};
    for (const auto& [version, framing, hasLength] : cases) {
        const Bytes file =
            Written(RECORD_RAW_BODY, version, [framing = framing](CRecordStream& stream) {
                WriteRecord(stream, {1, 2, 3}, framing);
            });
        // The header takes 16 bytes, the body 3 and the length, if any, 1. The record itself
        // doesn't show which it is, so the reader must pass the writer's framing.
        EXPECT_EQ(file.size(), hasLength ? 20 : 19) << version << " " << framing;

        CRecordStream stream(RECORD_MEMORY);
        std::string path;
        ASSERT_EQ(stream.Open(path, BlockOfBytes(file)), 0);
        EXPECT_EQ(stream.GetFormatVersion(), version);
        uint32_t record, length;
        uint8_t bytes[3];
        ASSERT_TRUE(stream.BeginReadRecord(record, framing, &length));
        // Without a length the reader gets 0, which means unknown and not empty, and IsAtRecordEnd
        // stays false even behind the last body byte. The caller must know how much to read.
        EXPECT_EQ(length, hasLength ? 3 : 0);
        EXPECT_TRUE(stream.Read(bytes, 3));
        EXPECT_EQ(stream.IsAtRecordEnd(), hasLength);
        EXPECT_TRUE(stream.EndReadRecord(record));
    }
}

// The first bytes of a length may be on the medium while the last ones still wait for it.
TEST(RecordStream, ALengthIsSettledWhereverItsBytesLie)
{
    for (const uint32_t encoding : {RECORD_RAW_BODY, RECORD_PACKED_BODY}) {
        // These starts move the four-byte length across offset 1024 of the unpacked bytes: from
        // 1020 it ends right before it, from 1021 to 1023 it lies on both sides, and from 1024 on
        // it lies behind.
        for (uint32_t before = 1018; before < 1026; ++before) {
            const Bytes file = Written(encoding, 0x300, [&](CRecordStream& stream) {
                uint32_t record;
                const Bytes piece(100, 'x');
                for (uint32_t i = 0; i < before; ++i)
                    stream.Write("y", 1);
                ASSERT_TRUE(stream.BeginWriteRecord(record, 4));
                for (int i = 0; i < 74; ++i)
                    stream.Write(piece.data(), uint32_t(piece.size()));
                ASSERT_TRUE(stream.EndWriteRecord(record));
                stream.Write("z", 1);
            });
            CRecordStream stream(RECORD_MEMORY);
            std::string path;
            ASSERT_EQ(stream.Open(path, BlockOfBytes(file)), 0);
            uint32_t record, length = 0;
            char last = 0;
            EXPECT_TRUE(stream.Skip(before));
            EXPECT_TRUE(stream.BeginReadRecord(record, 4, &length));
            EXPECT_EQ(length, 7400) << before;
            // No byte of the body has been read. EndReadRecord has to pass over all 7400, and the
            // 'z' read next proves that it stops exactly behind the record.
            EXPECT_TRUE(stream.EndReadRecord(record));
            EXPECT_TRUE(stream.Read(&last, 1));
            EXPECT_EQ(last, 'z');
        }
    }
}

// A tree of records with bytes between them. All of it follows from the seed, so the reader needs
// nothing but the seed to know what must come.
class RecordTree
{
public:
    explicit RecordTree(uint32_t seed) : random(seed) {}

    // Each part is some bytes and then a nested record, filled by the same method one level
    // deeper. Depth 3 has bytes alone, which ends the recursion. Below(6) may give 0, so empty
    // records occur as well.
    void Write(CRecordStream& stream, int depth = 0)
    {
        for (uint32_t parts = Below(6); parts > 0; --parts) {
            const Bytes bytes = NextBytes();
            ASSERT_TRUE(stream.Write(bytes.data(), uint32_t(bytes.size())));
            if (depth == 3) continue;
            uint32_t record;
            ASSERT_TRUE(stream.BeginWriteRecord(record, 4));
            // A failed ASSERT in the inner call returns from that call alone. Without this wrapper
            // the outer levels would go on writing to a stream that has failed.
            ASSERT_NO_FATAL_FAILURE(Write(stream, depth + 1));
            ASSERT_TRUE(stream.EndWriteRecord(record));
        }
    }

    // Has to draw random numbers in exactly the order of Write: the number of parts, then for each
    // part its bytes and its nested record. As every draw moves the generator on, a tree serves
    // for one pass, and writer and reader each need a fresh one with the same seed.
    void Read(CRecordStream& stream, int depth = 0)
    {
        for (uint32_t parts = Below(6); parts > 0; --parts) {
            const Bytes expected = NextBytes();
            Bytes bytes(expected.size());
            ASSERT_TRUE(stream.Read(bytes.data(), uint32_t(bytes.size())));
            ASSERT_EQ(bytes, expected);
            if (depth == 3) continue;
            uint32_t record, length, start, end;
            ASSERT_TRUE(stream.BeginReadRecord(record, 4, &length));
            stream.GetPosition(&start);
            ASSERT_NO_FATAL_FAILURE(Read(stream, depth + 1));
            stream.GetPosition(&end);
            // Positions count bytes as the caller sees them, not as they are stored, so this holds
            // for packed bodies too. The length doesn't count its own bytes.
            ASSERT_EQ(length, end - start);
            ASSERT_TRUE(stream.IsAtRecordEnd());
            ASSERT_TRUE(stream.EndReadRecord(record));
        }
    }

private:
    uint32_t Below(uint32_t limit) { return random() % limit; }

    // Short ones mostly, runs and noise, and some that don't fit any buffer.
    Bytes NextBytes()
    {
        // These are limits and not sizes: picking 200 gives 0 to 199 bytes. Pieces can be empty,
        // so Read and Write must also succeed for no bytes.
        static constexpr uint32_t kSizes[] = {3, 3, 20, 200, 1100, 3000, 9000, 70000};
        Bytes bytes(Below(kSizes[Below(std::size(kSizes))]));
        const uint32_t letters = 1 + Below(4);
        for (uint8_t& byte : bytes)
            byte = uint8_t(random() % letters);
        return bytes;
    }

    std::minstd_rand random;
};

TEST(RecordStream, EveryEncodingGivesTheSameRecordsBack)
{
    const struct {
        uint32_t flags;
        uint16_t version;
        uint8_t encoding;
    } cases[] = {{RECORD_PLAIN_FILE | RECORD_RAW_BODY, 0x300, 0},
                 {RECORD_PLAIN_FILE, 0x400, 1},
                 {RECORD_PLAIN_FILE, 0x500, 2},
                 {RECORD_COMPOUND_FILE, 0x510, 2}};
    const TemporaryFolder folder;
    std::string path = folder.Path("records.qvx");
    for (const auto& [flags, version, encoding] : cases) {
        for (uint32_t seed = 0; seed < 12; ++seed) {
            SCOPED_TRACE(testing::Message() << "version " << version << ", seed " << seed);
            CRecordStream writer(flags, {}, version);
            ASSERT_EQ(writer.Create(path), 0);
            ASSERT_NO_FATAL_FAILURE(RecordTree(seed).Write(writer));
            ASSERT_TRUE(writer.Close(true));
            ASSERT_EQ(BytesOfFile(path)[15], encoding);

            // Flags of 0 tell the reader nothing. Open has to find out from the file whether it is
            // plain or compound and how its body is encoded.
            CRecordStream reader(0);
            ASSERT_EQ(reader.Open(path), 0);
            ASSERT_NO_FATAL_FAILURE(RecordTree(seed).Read(reader));
            uint8_t byte;
            // At the end of the file Read returns false but leaves the status at 0. A number
            // missing in ReadVarUInt sets DOCSTATUS_READ_FAILED instead.
            ASSERT_FALSE(reader.Read(&byte, 1));
            ASSERT_EQ(reader.GetStatus(), 0u);
            ASSERT_TRUE(reader.Close(false));
        }
    }
}

// A run is 0x80 plus its count and then the byte; literals are their count and then the bytes. Two
// equal bytes stay among the literals. A count ends at 127, so 300 equal bytes become 127, 127 and
// 46, and 0x80 + 46 is 0xAE.
TEST(RunLengthEncoder, WritesRunsOfThreeAndLiterals)
{
    const struct {
        Bytes decoded, encoded;
    } cases[] = {
        {{0x41, 0x41, 0x41, 0x42}, {0x83, 0x41, 0x01, 0x42}},
        {{0x41, 0x42, 0x43}, {0x03, 0x41, 0x42, 0x43}},
        {{0x41, 0x42, 0x42}, {0x03, 0x41, 0x42, 0x42}},
        {{0x41, 0x42, 0x42, 0x42}, {0x01, 0x41, 0x83, 0x42}},
        {Bytes(300, 0x5A), {0xFF, 0x5A, 0xFF, 0x5A, 0xAE, 0x5A}},
    };
    const auto encode = [](const Bytes& decoded) {
        CRunLengthEncoder encoder;
        Bytes out;
        encoder.Encode(decoded.data(), decoded.size(), out);
        encoder.Flush(out);
        return out;
    };
    for (const auto& [decoded, encoded] : cases)
        EXPECT_EQ(encode(decoded), encoded);

    Bytes mixed(200); // one block of 127 bytes and one of 73
    for (size_t i = 0; i < mixed.size(); ++i)
        mixed[i] = uint8_t(i);
    Bytes expected = mixed;
    // The later count goes in first. With 127 already at the front everything would have moved up
    // by one, and the 73 would land one byte too early.
    expected.insert(expected.begin() + 127, 73);
    expected.insert(expected.begin(), 127);
    EXPECT_EQ(encode(mixed), expected);
}

TEST(RecordStream, OpensOnlyWhatItCanRead)
{
    const Bytes good =
        Written(RECORD_RAW_BODY, 0x400, [](CRecordStream& s) { WriteRecord(s, {1, 2, 3}); });
    const struct {
        const char* what;
        size_t at;
        uint8_t value;
        int32_t result;
        uint32_t status;
        uint16_t version;
    } cases[] = {
        {"as written", 13, 7, 0, DOCSTATUS_OK, 0x400},
        {"major 5", 13, 5, 0, DOCSTATUS_OK, 0x300},
        {"major 6 has no version of its own", 13, 6, 0, DOCSTATUS_OK, 0x123},
        {"major 8", 13, 8, 0, DOCSTATUS_OK, 0x500},
        {"major 9", 13, 9, 1, DOCSTATUS_NEWER_VERSION, 0x123},
        {"minor 1", 14, 1, 1, DOCSTATUS_MINOR_VERSION, 0x123},
        {"minor 16 of an old major", 14, 16, 0, DOCSTATUS_OK, 0x400},
        {"a letter too many", 11, 'X', 1, DOCSTATUS_OK, 0x123},
        {"an unknown encoding is raw", 15, 7, 0, DOCSTATUS_OK, 0x400},
        {"deflated without a trailer", 15, 2, 1, DOCSTATUS_OK, 0x400},
    };
    for (const auto& damage : cases) {
        SCOPED_TRACE(damage.what);
        Bytes file = good;
        file[damage.at] = damage.value;
        HGLOBAL block = BlockOfBytes(file);
        {
            // No row's file stands for version 0x123, so finding it again shows that Open set
            // none. In the deflated row the version is already set when Open gives up. A refusal
            // can leave the status at DOCSTATUS_OK, so the result has to be checked too.
            CRecordStream stream(RECORD_MEMORY, {}, 0x123);
            std::string path;
            EXPECT_EQ(stream.Open(path, block), damage.result);
            EXPECT_EQ(stream.GetStatusCode(), damage.status);
            EXPECT_EQ(stream.GetFormatVersion(), damage.version);
        }
        // GlobalFree returns null when it has freed the block. That must work after a failed Open;
        // after a successful one the stream's destructor has freed it at the end of the inner
        // scope.
        EXPECT_EQ(GlobalFree(block) == nullptr, damage.result != 0); // else it's still ours
    }

    const TemporaryFolder folder;
    std::string path = folder.Path("short.qvx");
    WriteWholeFile(path, "TAVOLINEDOC");
    // Open returns 0 when it worked, 1 when the stream itself refuses, as for these 11 bytes that
    // are too few for a header, and the system's error code when the file isn't there.
    EXPECT_EQ(CRecordStream(0).Open(path), 1);
    path = folder.Path("missing.qvx");
    EXPECT_EQ(CRecordStream(0).Open(path), int32_t(ERROR_FILE_NOT_FOUND));
}

// The trailer of a deflated file leads to the lengths of its records.
TEST(RecordStream, RefusesDamagedTrailers)
{
    const TemporaryFolder folder;
    std::string path = folder.Path("deflated.qvx");
    CRecordStream writer(RECORD_PLAIN_FILE, {}, 0x500);
    ASSERT_EQ(writer.Create(path), 0);
    for (int i = 0; i < 3; ++i)
        WriteRecord(writer, Bytes(100, 'x'));
    ASSERT_TRUE(writer.Close(true));
    const Bytes good = BytesOfFile(path);
    // The file ends in two numbers of four bytes each: an offset and then the count of records,
    // which is 3 here.
    const size_t offsetAt = good.size() - 8, countAt = good.size() - 4;

    // Puts one number into a fresh copy of the good file, in the machine's own byte order. After a
    // failure the block is still ours and must be freed here.
    const auto opens = [&](size_t at, uint32_t value) {
        Bytes file = good;
        std::memcpy(&file[at], &value, sizeof value);
        std::string noPath;
        HGLOBAL block = BlockOfBytes(file);
        const int32_t result = CRecordStream(RECORD_MEMORY).Open(noPath, block);
        if (result != 0) GlobalFree(block);
        return result == 0;
    };
    EXPECT_TRUE(opens(countAt, 3));
    EXPECT_FALSE(opens(countAt, 4));
    EXPECT_FALSE(opens(countAt, 0xFFFFFFFF));
    EXPECT_FALSE(opens(offsetAt, 15));
    EXPECT_FALSE(opens(offsetAt, uint32_t(good.size() - 20)));
    EXPECT_FALSE(opens(offsetAt, 0xFFFFFFFF));

    Bytes cut(good.begin(), good.end() - 1);
    std::string noPath;
    HGLOBAL block = BlockOfBytes(cut);
    EXPECT_EQ(CRecordStream(RECORD_MEMORY).Open(noPath, block), 1);
    GlobalFree(block);
}

std::vector<uint32_t> hookNumbers;
int cancelAfter;

TEST(RecordStream, TheHostHearsOfEach1024BytesAndMayStop)
{
    HookCreateContext();
    HookRegister<NumberHook>(HOOK_LOAD_PROGRESS, [](uint32_t n) { hookNumbers.push_back(n); });
    // Answers 1 when the counter stands at 0 and counts down on every question. Starting at -1 it
    // moves away from 0 and lets the load go on; starting at 4 it says no four times and stops at
    // the fifth question.
    HookRegister<CancelHook>(HOOK_LOAD_CANCEL, []() { return uint16_t(cancelAfter-- == 0); });
    const Bytes body(9000, 'x');
    const Bytes file =
        Written(RECORD_RAW_BODY, 0x300, [&](CRecordStream& s) { s.Write(body.data(), 9000); });
    Bytes out(9000);
    std::string path;

    hookNumbers.clear();
    cancelAfter = -1;
    CRecordStream whole(RECORD_MEMORY);
    ASSERT_EQ(whole.Open(path, BlockOfBytes(file)), 0);
    EXPECT_TRUE(whole.Read(out.data(), 9000));
    EXPECT_EQ(hookNumbers,
              (std::vector<uint32_t>{1024, 1024, 1024, 1024, 1024, 1024, 1024, 1024, 824}));

    cancelAfter = 4;
    CRecordStream stopped(RECORD_MEMORY);
    ASSERT_EQ(stopped.Open(path, BlockOfBytes(file)), 0);
    EXPECT_FALSE(stopped.Read(out.data(), 9000));
    EXPECT_EQ(stopped.GetStatus(), DOCSEVERITY_STOP);
    EXPECT_FALSE(stopped.Read(out.data(), 1));
    EXPECT_EQ(cancelAfter, -1) << "asked again after it had said stop";

    // Open asks the host as well, so a stop at the first question makes Open itself fail, and the
    // block stays with the test.
    cancelAfter = 0;
    CRecordStream atOnce(RECORD_MEMORY);
    HGLOBAL block = BlockOfBytes(file);
    EXPECT_EQ(atOnce.Open(path, block), 1);
    EXPECT_EQ(atOnce.GetStatusCode(), DOCSTATUS_CANCELLED);
    GlobalFree(block);
    HookDestroyContext();
}

// A document as the stream sees it: the storage that stays open.
class Owner final : public CRecordFileOwner
{
public:
    ~Owner() { SetRootStorage(nullptr); }

    IStorage* GetRootStorage() override { return root; }
    // Takes over the caller's reference: it calls no AddRef, and it releases the storage held
    // before. Null just lets go, which the destructor uses.
    void SetRootStorage(IStorage* storage) override
    {
        if (root) root->Release();
        root = storage;
    }
    void PrepareWorkingCopy(std::string&) override {}
    void ReleaseWorkingCopy() override {}

private:
    IStorage* root = nullptr;
};

TEST(RecordStream, ACompoundFileChangesOnlyWhenItIsCommitted)
{
    const TemporaryFolder folder;
    std::string file = folder.Path("compound.qvx");
    const auto save = [&](const Bytes& body, bool commit) {
        // The owner stands before the stream so that it is destroyed after it, as the stream was
        // given its address. Its destructor then releases the storage before the next save or
        // load.
        Owner owner;
        CRecordStream stream(RECORD_COMPOUND_FILE | RECORD_RAW_BODY, {}, 0x300, &owner);
        ASSERT_EQ(stream.Create(file), 0);
        WriteRecord(stream, body);
        EXPECT_TRUE(stream.Close(commit));
    };
    const auto load = [&] {
        Owner owner;
        CRecordStream stream(0, {}, 0, &owner);
        EXPECT_EQ(stream.Open(file), 0);
        EXPECT_NE(owner.GetRootStorage(), nullptr);
        uint32_t record, length = 0;
        EXPECT_TRUE(stream.BeginReadRecord(record, 4, &length));
        Bytes body(length);
        EXPECT_TRUE(stream.Read(body.data(), length));
        EXPECT_TRUE(stream.Close(false));
        return body;
    };
    const Bytes first(100000, 'a'), second(50, 'b');
    save(first, true);
    EXPECT_EQ(StgIsStorageFile(file.c_str()), STG_OK);
    EXPECT_EQ(load(), first);
    save(second, false);
    EXPECT_EQ(load(), first);
    save(second, true);
    EXPECT_EQ(load(), second);
}

TEST(RecordStream, AFullDiskIsAFailureOfItsOwn)
{
    // On Linux this device can be opened, but writing to it fails as if the disk were full. Create
    // and Write still succeed because the bytes wait in a buffer, so the error shows at Close,
    // whose result must be checked.
    std::string path = "/dev/full";
    CRecordStream stream(RECORD_PLAIN_FILE | RECORD_RAW_BODY, {}, 0x300);
    ASSERT_EQ(stream.Create(path), 0);
    EXPECT_TRUE(stream.Write("x", 1));
    EXPECT_FALSE(stream.Close(true));
    EXPECT_EQ(stream.GetStatusCode(), DOCSTATUS_DISK_ERROR);
}

} // namespace
