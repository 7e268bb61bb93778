// RIFF files on disk and in memory: the same bytes from both, and damaged ones read as far as
// they are sound.
#include "platform/platform.h"
#include "platform/temporary_folder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>

using namespace std::string_literals;

namespace
{

// Builds and reads one small RIFF file of 60 bytes through the mmio calls, on disk and in a
// caller's buffer, and compares the bytes. WriteSmallFile gives each chunk a wrong size that is
// corrected when the chunk is left, and kSmallFile holds the bytes that must come out. The reading
// tests start from that text or from damaged bytes. A handle keeps a current position, so the
// order of descending, reading and ascending decides what the next call sees.
constexpr FOURCC kForm = MakeFourCC('D', 'R', 'A', 'W');
constexpr FOURCC kVersion = MakeFourCC('v', 'e', 'r', ' ');
constexpr FOURCC kName = MakeFourCC('n', 'a', 'm', 'e');
constexpr FOURCC kPages = MakeFourCC('p', 'a', 'g', 'e');
// Stands as the size of each new chunk, so the right sizes in the finished file can only come from
// mmioAscend.
constexpr uint32_t kGuess = 0x12345678;

// A RIFF form with a version, a list that holds a name of odd length, and a second name.
const std::string kSmallFile = "RIFF\x34\0\0\0DRAW"
                               "ver \x04\0\0\0\0\x02\0\x80"
                               "LIST\x10\0\0\0page"
                               "name\x03\0\0\0one\0"
                               "name\x04\0\0\0four"s;

// Writes the small file the way callers do: the version is corrected after the chunks behind it.
void WriteSmallFile(HMMIO file)
{
    MMCKINFO form = {0, kGuess, kForm, 0, 0}, list = {0, kGuess, kPages, 0, 0};
    MMCKINFO version = {kVersion, kGuess, 0, 0, 0}, name = {kName, kGuess, 0, 0, 0};
    ASSERT_EQ(mmioCreateChunk(file, &form, MMIO_CREATERIFF), 0u);
    ASSERT_EQ(mmioCreateChunk(file, &version, 0), 0u);
    ASSERT_EQ(mmioWrite(file, "????", 4), 4);
    ASSERT_EQ(mmioAscend(file, &version, 0), 0u);
    ASSERT_EQ(mmioCreateChunk(file, &list, MMIO_CREATELIST), 0u);
    ASSERT_EQ(mmioCreateChunk(file, &name, 0), 0u);
    ASSERT_EQ(mmioWrite(file, "one", 3), 3);
    // Three bytes are an odd length, so leaving the chunk also writes a zero byte: data at 44 to
    // 46, padding at 47, the next chunk at 48. The stored size stays 3.
    ASSERT_EQ(mmioAscend(file, &name, 0), 0u);
    ASSERT_EQ(mmioAscend(file, &list, 0), 0u);
    // The form's header and type take 12 bytes and the version's header 8 more, so its data starts
    // at 20.
    ASSERT_EQ(mmioSeek(file, version.dwDataOffset, FILE_BEGIN), 20);
    ASSERT_EQ(mmioWrite(file, "\0\x02\0\x80", 4), 4);
    // The end is that of the bytes written so far, also in memory, where the buffer already has
    // room for 60.
    ASSERT_EQ(mmioSeek(file, 0, FILE_END), 48);
    ASSERT_EQ(mmioCreateChunk(file, &name, 0), 0u);
    ASSERT_EQ(mmioWrite(file, "four", 4), 4);
    ASSERT_EQ(mmioAscend(file, &name, 0), 0u);
    // The form is left last because its size covers all chunks within it: 60 bytes less its own
    // header of 8 give 52, or 0x34.
    ASSERT_EQ(mmioAscend(file, &form, 0), 0u);
    ASSERT_EQ(mmioFlush(file, 0), 0u);
}

// The handle works on the string's own storage, so the string must outlive it and keep its size
// meanwhile. The empty last member gives no step for growth, which makes the buffer fixed.
HMMIO OpenMemory(std::string& bytes, uint32_t flags = MMIO_READ)
{
    MMIOINFO info = {
        FOURCC_MEM, reinterpret_cast<uint8_t*>(bytes.data()), int64_t(bytes.size()), {}};
    return mmioOpenA(nullptr, &info, flags);
}

std::string ReadText(HMMIO file, int32_t size)
{
    std::string text(size_t(size), '\0');
    // A failed read answers -1 and becomes an empty text; a short one cuts the text to what came.
    text.resize(size_t(std::max(mmioRead(file, text.data(), size), 0)));
    return text;
}

// Enters every chunk and leaves it again; answers how many there are.
int WalkChunks(HMMIO file, const MMCKINFO* parent, int64_t fileSize, int depth)
{
    int count = 0;
    int64_t last = mmioSeek(file, 0, FILE_CURRENT);
    MMCKINFO chunk = {};
    while (mmioDescend(file, &chunk, parent, 0) == 0) {
        const int64_t end = int64_t{chunk.dwDataOffset} + chunk.cksize;
        // A header takes 8 bytes, so each chunk found moves the position on, and the loop ends
        // whatever sizes the bytes claim.
        EXPECT_GE(chunk.dwDataOffset, last + 8);
        EXPECT_LE(end, parent ? int64_t{parent->dwDataOffset} + parent->cksize : fileSize);
        // Plain chunks have no type and are not entered. A list nested deeper than the limit is
        // still counted, but its contents are not.
        if (chunk.fccType && depth < 8) count += WalkChunks(file, &chunk, fileSize, depth + 1);
        EXPECT_EQ(mmioAscend(file, &chunk, 0), 0u);
        last = mmioSeek(file, 0, FILE_CURRENT);
        ++count;
    }
    return count;
}

} // namespace

TEST(RiffIo, WritesTheSameBytesOnDiskAndInMemory)
{
    TemporaryFolder folder;
    const std::string path = folder.Path("small.riff");
    HMMIO file = mmioOpenA(path.c_str(), nullptr, MMIO_CREATE | MMIO_WRITE);
    ASSERT_NE(file, nullptr);
    WriteSmallFile(file);
    EXPECT_EQ(mmioClose(file, 0), 0u);
    EXPECT_EQ(ReadWholeFile(path), kSmallFile);

    // Filled with question marks, so that a byte left unwritten, such as the padding, shows in the
    // comparison.
    std::string memory(kSmallFile.size(), '?');
    file = OpenMemory(memory, MMIO_CREATE | MMIO_READWRITE);
    WriteSmallFile(file);
    EXPECT_EQ(mmioWrite(file, "!", 1), -1) << "a fixed buffer is full";
    EXPECT_EQ(mmioClose(file, 0), 0u);
    EXPECT_EQ(memory, kSmallFile);
    EXPECT_EQ(mmioClose(file, 0), MMIOERR_CANNOTWRITE) << "closed twice";

    EXPECT_NE(mmioOpenA(path.c_str(), nullptr, MMIO_DELETE), nullptr);
    EXPECT_EQ(mmioOpenA(path.c_str(), nullptr, MMIO_READ), nullptr);
}

TEST(RiffIo, FindsChunksAndPassesOthers)
{
    TemporaryFolder folder;
    const std::string path = folder.Path("small.riff");
    WriteWholeFile(path, kSmallFile);
    HMMIO file = mmioOpenA(path.c_str(), nullptr, MMIO_READ | MMIO_DENYWRITE);
    ASSERT_NE(file, nullptr);

    MMCKINFO form = {0, 0, kForm, 0, 0}, list = {0, 0, kPages, 0, 0}, name = {kName, 0, 0, 0, 0};
    ASSERT_EQ(mmioDescend(file, &form, nullptr, MMIO_FINDRIFF), 0u);
    // The data offset points at the form type, while the position is already behind it, at the
    // first inner chunk.
    EXPECT_EQ(form.dwDataOffset, 8u);
    EXPECT_EQ(mmioSeek(file, 0, FILE_CURRENT), 12);
    ASSERT_EQ(mmioDescend(file, &list, &form, MMIO_FINDLIST), 0u);
    // 4 bytes of type, 8 of header, 3 of name and 1 of padding.
    EXPECT_EQ(list.cksize, 16u);
    ASSERT_EQ(mmioDescend(file, &name, &list, 0), 0u);
    EXPECT_EQ(ReadText(file, 3), "one");
    ASSERT_EQ(mmioAscend(file, &name, 0), 0u);

    // Past the list's end there is nothing, and leaving what was not found goes nowhere.
    EXPECT_EQ(mmioDescend(file, &name, &list, 0), MMIOERR_CHUNKNOTFOUND);
    EXPECT_EQ(mmioAscend(file, &name, 0), 0u);
    EXPECT_EQ(mmioSeek(file, 0, FILE_CURRENT), 48);

    ASSERT_EQ(mmioAscend(file, &list, 0), 0u);
    // The search goes by name.ckid and starts at 48, behind the list, so it meets the second name
    // and not the first again.
    ASSERT_EQ(mmioDescend(file, &name, &form, MMIO_FINDCHUNK), 0u);
    EXPECT_EQ(ReadText(file, 100), "four");
    EXPECT_EQ(mmioSeek(file, 1000, FILE_BEGIN), 1000);
    EXPECT_EQ(ReadText(file, 4), "");
    EXPECT_EQ(mmioSeek(file, -1, FILE_BEGIN), -1);
    EXPECT_EQ(mmioClose(file, 0), 0u);
}

TEST(RiffIo, CutsAndRefusesWhatDoesNotFit)
{
    struct Case {
        const char* what;
        std::string bytes;
        uint32_t result, size;
    };
    // A size is cut to the bytes that are there: the first chunk claims 0xFFFFFFFF and gets 3. In
    // the third case the list is too short for a type and is passed with its padding, so the name
    // at 12 is found.
    const Case cases[] = {
        {"passes the end of the file", "name\xFF\xFF\xFF\xFF"s + "abc", 0, 3},
        {"no room for a header", "name\x01\0\0"s, MMIOERR_CHUNKNOTFOUND, 0},
        {"behind a list without its type", "LIST\x03\0\0\0pag name\x02\0\0\0on"s, 0, 2},
        {"a list cut within its type", "LIST\x40\0\0\0pa"s, MMIOERR_CHUNKNOTFOUND, 0},
        {"an empty chunk", "name\0\0\0\0"s, 0, 0},
    };
    for (const Case& damaged : cases) {
        std::string bytes = damaged.bytes;
        HMMIO file = OpenMemory(bytes);
        MMCKINFO chunk = {};
        EXPECT_EQ(mmioDescend(file, &chunk, nullptr, 0), damaged.result) << damaged.what;
        EXPECT_EQ(chunk.cksize, damaged.size) << damaged.what;
        mmioClose(file, 0);
    }

    // The inner chunk claims more than its list holds.
    std::string bytes = "LIST\x10\0\0\0pagename\x40\0\0\0oneXname\x04\0\0\0four"s;
    HMMIO file = OpenMemory(bytes);
    MMCKINFO list = {}, name = {};
    ASSERT_EQ(mmioDescend(file, &list, nullptr, 0), 0u);
    ASSERT_EQ(mmioDescend(file, &name, &list, 0), 0u);
    // The list's data runs from 8 to 24 and the inner data starts at 20, which leaves 4 of the 64
    // bytes claimed.
    EXPECT_EQ(name.cksize, 4u);
    mmioClose(file, 0);
}

TEST(RiffIo, GrowsItsLockedBlockByWholeSteps)
{
    constexpr int64_t kStart = 64, kStep = 48;
    HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, kStart);
    MMIOINFO info = {FOURCC_MEM, static_cast<uint8_t*>(GlobalLock(block)), kStart, {kStep, 0, 0}};
    HMMIO file = mmioOpenA(nullptr, &info, MMIO_CREATE | MMIO_READWRITE);
    std::string expected;
    std::mt19937 random(5);
    for (int i = 0; i < 400; ++i) { // up to 2 MB, so that large blocks grow too
        const std::string part(random() % 10000, char('a' + i % 26));
        ASSERT_EQ(mmioWrite(file, part.data(), int32_t(part.size())), int32_t(part.size()));
        expected += part;
    }
    // A position behind the end is allowed, and the next write fills the gap with zero bytes.
    EXPECT_EQ(mmioSeek(file, 100, FILE_CURRENT), int64_t(expected.size()) + 100);
    EXPECT_EQ(mmioWrite(file, "end", 3), 3);
    expected += std::string(100, '\0') + "end";

    // Growing can move the block, so the address is asked for again before the bytes are compared.
    ASSERT_EQ(mmioGetInfo(file, &info, 0), 0u);
    EXPECT_EQ(GlobalHandle(info.pchBuffer), block);
    EXPECT_EQ(int64_t(GlobalSize(block)), info.cchBuffer);
    EXPECT_EQ((info.cchBuffer - kStart) % kStep, 0);
    EXPECT_EQ(GlobalFlags(block) & 0xFF, 1u) << "the owner's lock stays the only one";
    EXPECT_EQ(std::string(reinterpret_cast<char*>(info.pchBuffer), expected.size()), expected);
    EXPECT_EQ(mmioClose(file, 0), 0u);
    GlobalUnlock(block);
    EXPECT_EQ(GlobalFree(block), nullptr);
}

TEST(RiffIo, WalksAnyDamagedFileToItsEnd)
{
    std::mt19937 random(1);
    int readable = 0;
    for (int round = 0; round < 20000; ++round) {
        std::string bytes = kSmallFile;
        for (uint32_t change = random() % 4; change > 0; --change)
            bytes[random() % bytes.size()] = char(random() % 3 == 0 ? 0xFF : random());
        if (random() % 4 == 0) bytes.resize(random() % bytes.size());
        HMMIO file = OpenMemory(bytes);
        // An undamaged file has five chunks: the form, the version, the list and two names.
        readable += WalkChunks(file, nullptr, int64_t(bytes.size()), 0) == 5;
        mmioClose(file, 0);
    }
    // About 20000 * 1/4 * 3/4 = 3750 files keep all their bytes, so more than 5000 are reached
    // only if many changed ones can still be walked whole.
    EXPECT_GT(readable, 5000);
}
