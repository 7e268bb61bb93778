// Damaged record files end in a refusal, whatever the damage. The seed is fixed; set
// QVX_FUZZ_ROUNDS to a large number to look for new faults.
#include "platform/platform.h"
#include "platform/temporary_folder.h"
#include "storage/stream/record_stream.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>

namespace
{

using Bytes = std::vector<uint8_t>;

// Records in records, with bytes of all kinds between them.
void WriteNested(CRecordStream& stream, std::minstd_rand& random, int depth)
{
    for (int i = 0; i < 4; ++i) {
        // Up to 299 bytes with values from 0 to 2 only, so the content repeats a lot when the body
        // is packed.
        Bytes bytes(random() % 300);
        for (uint8_t& byte : bytes)
            byte = uint8_t(random() % 3);
        stream.Write(bytes.data(), uint32_t(bytes.size()));
        stream.WriteVarUInt(uint32_t(random()));
        // The innermost level has bytes but no records. Starting at depth 3, a file gets 4 + 16 +
        // 64 = 84 records.
        if (depth == 0) continue;
        uint32_t record;
        stream.BeginWriteRecord(record, 4);
        WriteNested(stream, random, depth - 1);
        // The inner call has ended its own records by now, so records close in the reverse order
        // of their opening.
        stream.EndWriteRecord(record);
    }
}

Bytes StoredFile(uint32_t flags, uint16_t version)
{
    // Declared before the stream, so the folder goes last, and the file is still there for
    // ReadWholeFile.
    const TemporaryFolder folder;
    std::string path = folder.Path("fuzz.qvx");
    CRecordStream stream(flags, {}, version);
    // Seeding with the version gives the same file on every run.
    std::minstd_rand random(version);
    EXPECT_EQ(stream.Create(path), 0);
    WriteNested(stream, random, 3);
    EXPECT_TRUE(stream.Close(true));
    const std::string bytes = ReadWholeFile(path);
    return {bytes.begin(), bytes.end()};
}

void Damage(Bytes& file, std::minstd_rand& random)
{
    // One to four injuries. The loop stops at an empty file, where the remainders below would
    // divide by zero.
    for (uint32_t times = 1 + random() % 4; times > 0 && !file.empty(); --times) {
        // Half of the damage goes where the format's own numbers are.
        const size_t reach = random() % 2 ? file.size() : std::min<size_t>(file.size(), 64);
        // One time in four the place is counted from the end, so a reach of 64 means the first or
        // the last 64 bytes.
        const size_t at = random() % 4 ? random() % reach : file.size() - 1 - random() % reach;
        switch (random() % 4) {
        case 0:
            file[at] = uint8_t(random());
            break;
        case 1:
            // Flips a single bit: the shift binds tighter than the exclusive or.
            file[at] = uint8_t(file[at] ^ 1 << random() % 8);
            break;
        case 2:
            file[at] = random() % 2 ? 0xFF : 0;
            break;
        default:
            // Cuts the file off here; at 0 nothing is left.
            file.resize(at);
            break;
        }
    }
}

// Walks as a reader of symbols would, guided by what it finds.
void ReadAnything(CRecordStream& stream, std::minstd_rand& random, int depth)
{
    uint32_t record, length, number;
    // Reads ask for at most 5999 bytes, so they stay inside the buffer. Every level of the
    // recursion has its own.
    uint8_t bytes[6000];
    for (int i = 0; i < 8; ++i) {
        switch (random() % 5) {
        case 0:
            // Results are ignored here and below: a refused read is a proper answer, and the walk
            // goes on after it.
            stream.Read(bytes, uint32_t(random() % sizeof bytes));
            break;
        case 1:
            stream.ReadVarUInt(number);
            break;
        case 2:
            stream.Skip(uint32_t(random() % 2000));
            break;
        case 3:
            stream.IsAtRecordEnd();
            break;
        default:
            // The files were written with 4, so a 1 makes the reader take the wrong bytes for a
            // length. Only a record that was really begun is ended below.
            if (depth == 0 || !stream.BeginReadRecord(record, random() % 2 ? 4 : 1, &length)) break;
            ReadAnything(stream, random, depth - 1);
            stream.EndReadRecord(record);
        }
    }
}

TEST(RecordFuzz, DamagedFilesAreRefused)
{
    const Bytes files[] = {StoredFile(RECORD_PLAIN_FILE | RECORD_RAW_BODY, 0x300),
                           StoredFile(RECORD_PLAIN_FILE | RECORD_PACKED_BODY, 0x400),
                           StoredFile(RECORD_PLAIN_FILE | RECORD_PACKED_BODY, 0x500)};
    const char* const wanted = std::getenv("QVX_FUZZ_ROUNDS");
    const long rounds = wanted ? std::atol(wanted) : 3000;
    // One generator serves all rounds, so the damage in a round depends on the rounds before it.
    // To repeat a failure, run from the start.
    std::minstd_rand random(1);
    for (long round = 0; round < rounds; ++round) {
        Bytes file = files[round % std::size(files)];
        Damage(file, random);
        HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, file.size());
        std::copy(file.begin(), file.end(), static_cast<uint8_t*>(GlobalLock(block)));
        GlobalUnlock(block);

        CRecordStream stream(RECORD_MEMORY);
        std::string path;
        if (stream.Open(path, block) != 0) {
            // A refused file leaves the block with the caller, and GlobalFree returns null when it
            // succeeds. After a successful Open the stream has the block, and the test doesn't
            // free it.
            EXPECT_EQ(GlobalFree(block), nullptr);
            continue;
        }
        // Six levels are more than the three that were written, as damaged lengths can make bytes
        // look like further records.
        ReadAnything(stream, random, 6);
        // Closing has to succeed even after refused reads.
        EXPECT_TRUE(stream.Close(false));
    }
}

} // namespace
