// Compound files: other readers open what is written here, files stay whole whatever happens to
// a commit, and damaged ones are refused or read as far as they are sound.
#include "platform/platform.h"
#include "platform/run_command.h"
#include "platform/temporary_folder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <csignal>
#include <cstring>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <sys/resource.h>
#include <sys/stat.h>
#include <vector>

namespace
{

// Transacted mode holds changes back until Commit, and exclusive sharing keeps others from opening
// the file meanwhile.
constexpr uint32_t kWhole = STGM_READWRITE | STGM_SHARE_EXCLUSIVE | STGM_TRANSACTED;

// These objects count their references, so the smart pointers have to call Release instead of
// delete. A unique_ptr does not call its deleter for null.
template <class T> struct Releaser {
    void operator()(T* object) const { object->Release(); }
};
using Storage = std::unique_ptr<IStorage, Releaser<IStorage>>;
using Stream = std::unique_ptr<IStream, Releaser<IStream>>;

Storage CreateStorage(const std::string& path)
{
    IStorage* storage = nullptr;
    // ASSERT_EQ cannot be used in a function that returns a value, so the test goes on after a
    // failure with whatever pointer there is.
    EXPECT_EQ(StgCreateDocfile(path.c_str(), kWhole | STGM_CREATE, &storage), STG_OK);
    return Storage(storage);
}

Storage OpenStorage(const std::string& path, uint32_t mode = kWhole)
{
    IStorage* storage = nullptr;
    EXPECT_EQ(StgOpenStorage(path.c_str(), mode, &storage), STG_OK);
    return Storage(storage);
}

// The result is left unchecked on purpose, because callers take a null stream to mean that there
// is none of that name.
Stream OpenStream(const Storage& storage, const std::string& name)
{
    IStream* stream = nullptr;
    storage->OpenStream(name.c_str(), STGM_READWRITE, &stream);
    return Stream(stream);
}

void WriteStream(const Storage& storage, const std::string& name, const std::string& bytes)
{
    IStream* stream = nullptr;
    ASSERT_EQ(storage->CreateStream(name.c_str(), STGM_CREATE | STGM_READWRITE, &stream), STG_OK);
    uint32_t done = 0;
    EXPECT_EQ(stream->Write(bytes.data(), uint32_t(bytes.size()), &done), STG_OK);
    EXPECT_EQ(done, bytes.size());
    stream->Release();
}

std::string ReadStream(const Storage& storage, const std::string& name, uint32_t step = 1000)
{
    const Stream stream = OpenStream(storage, name);
    if (!stream) return "(missing)";
    std::string bytes, part(step, '\0');
    // A read that gives fewer bytes than asked for marks the end. A stream of 2000 bytes read in
    // steps of 1000 therefore takes three reads, the last one giving 0 bytes.
    for (uint32_t done = step; done == step; bytes.append(part, 0, done)) {
        if (stream->Read(part.data(), step, &done) != STG_OK) return "(damaged)";
    }
    return bytes;
}

std::string MakeBytes(size_t size, uint32_t seed)
{
    std::mt19937 random(seed);
    std::string bytes(size, '\0');
    for (char& byte : bytes)
        byte = char(random());
    return bytes;
}

// A file of another writer: the members of a folder, with a storage within a storage.
std::string MakeForeignFile(const TemporaryFolder& folder)
{
    const std::string path = folder.Path("foreign.cfb");
    // The file is written by the gsf command line tool, which must be installed. The numbers up to
    // 20000 take 108894 bytes and lie beyond the 4096 below which streams are stored as small
    // ones; the other two members lie below it. The last command removes the sources, so the
    // compound file alone remains.
    RunCommand("cd " + folder.Path("") + " && mkdir -p outer/inner && printf short >outer/small" +
               " && seq 20000 >outer/inner/large && printf top >top" +
               " && gsf createole foreign.cfb top outer 2>&1 && rm -r top outer");
    return path;
}

} // namespace

TEST(CompoundStorage, OtherReadersFindTheSameStreams)
{
    TemporaryFolder folder;
    const std::string path = folder.Path("written.cfb");
    // Around the limits of small streams; the last ones need more FAT sectors than the header
    // lists, and a second sector to list those.
    const size_t sizes[] = {0, 1, 64, 65, 4095, 4096, 4097, 70000, 7 << 20, 9 << 20};
    std::map<std::string, std::string> streams;
    const Storage storage = CreateStorage(path);
    // The two largest take 16 MiB, or 32768 sectors of 512 bytes, whose FAT fills 256 sectors. The
    // header lists 109 of these and the first extra sector 127, so at least 20 fall to a second
    // one.
    for (const size_t size : sizes) {
        const std::string name = "Stream" + std::to_string(size);
        streams[name] = MakeBytes(size, uint32_t(size));
        WriteStream(storage, name, streams[name]);
    }
    // 37 and 100 share no factor, so i * 37 % 100 meets each number from 0 to 99 once, out of
    // order. The directory tree has to sort the names by itself.
    for (int i = 0; i < 100; ++i)
        WriteStream(storage, "a" + std::to_string(i * 37 % 100), "member");
    ASSERT_EQ(storage->Commit(1), STG_OK);

    EXPECT_EQ(StgIsStorageFile(path.c_str()), STG_OK);
    const std::string list = RunCommand("gsf list " + path);
    EXPECT_EQ(std::count(list.begin(), list.end(), '\n'), 2 + 100 + std::ssize(sizes)) << list;
    // The same storage must go on working after its commit, so each stream is read both by the
    // other program and through the storage that wrote it.
    for (const auto& [name, bytes] : streams) {
        EXPECT_TRUE(RunCommand("gsf cat " + path + " " + name) == bytes) << name;
        EXPECT_TRUE(ReadStream(storage, name) == bytes) << name << " after the commit";
    }
    std::string all = "gsf cat " + path; // found only when the tree is in order
    for (int i = 0; i < 100; ++i)
        all += " a" + std::to_string(i);
    EXPECT_EQ(RunCommand(all).size(), 100 * strlen("member"));
}

TEST(CompoundStorage, MembersOfOthersStayInTheFile)
{
    TemporaryFolder folder;
    const std::string path = MakeForeignFile(folder);
    const std::string large = RunCommand("seq 20000");
    {
        // The storage lives in this block alone: it has to be released before the file is opened
        // again further down, as it holds the file exclusively.
        const Storage storage = OpenStorage(path);
        ASSERT_TRUE(storage);
        EXPECT_EQ(ReadStream(storage, "TOP"), "top") << "names have no case";
        WriteStream(storage, "Drawing", "drawn");
        IStream* stream = nullptr;
        // Without STGM_CREATE a taken name is refused, even in another case. With it, as in the
        // next call, a name that belongs to a storage is still refused.
        EXPECT_EQ(storage->CreateStream("drawing", 0, &stream), STG_EXISTS);
        EXPECT_EQ(storage->CreateStream("outer", STGM_CREATE, &stream), STG_EXISTS);
        // A name has room for 31 characters and a closing zero, so 32 are too many.
        EXPECT_EQ(storage->CreateStream(std::string(32, 'x').c_str(), 0, &stream), STG_FAILED);
        EXPECT_EQ(storage->OpenStream("nowhere", 0, &stream), STG_MISSING);
        const uint8_t id[16] = {0x78, 0x56, 0x34, 0x12, 0xBC, 0x9A, 0xF0, 0xDE, 1, 2, 3, 4, 5};
        EXPECT_EQ(WriteClassStg(storage.get(), id), STG_OK);
        ASSERT_EQ(storage->Commit(0), STG_OK);
    }
    EXPECT_EQ(RunCommand("gsf cat " + path + " outer/inner/large"), large);
    EXPECT_EQ(RunCommand("gsf cat " + path + " outer/small"), "short");
    EXPECT_EQ(RunCommand("gsf cat " + path + " Drawing"), "drawn");

    // A copy needs its source no more, whose bytes stay where they are.
    IStorage* created = nullptr;
    ASSERT_EQ(StgCreateDocfile(nullptr, kWhole, &created), STG_OK);
    const Storage copy(created);
    ASSERT_EQ(OpenStorage(path)->CopyTo(copy.get()), STG_OK);
    // The storage opened for the copy was released at the end of the statement above. Removing the
    // path then shows that the copy no longer needs the name.
    std::filesystem::remove(path);
    EXPECT_EQ(ReadStream(copy, "top"), "top");
    const std::string copyPath = folder.Path("copy.cfb");
    const Storage written = CreateStorage(copyPath);
    ASSERT_EQ(copy->CopyTo(written.get()), STG_OK);
    ASSERT_EQ(written->Commit(0), STG_OK);
    EXPECT_EQ(RunCommand("gsf cat " + copyPath + " outer/inner/large"), large);
}

// Others also write sectors of 4096 bytes: here the header, the FAT, the directory and a stream in
// two pieces, the later one first.
TEST(CompoundStorage, ReadsLargeSectors)
{
    // The header takes up the first 4096 bytes, so sector n starts at (n + 1) * 4096. The FAT in
    // sector 0 lies at 4096, the directory in sector 1 at 8192, and the last sector, 4, ends the
    // file.
    constexpr size_t kSector = 4096, kFat = kSector, kDirectory = 2 * kSector;
    std::string bytes(6 * kSector, '\0');
    const auto put = [&](size_t at, std::initializer_list<uint32_t> words) {
        memcpy(&bytes[at], words.begin(), words.size() * 4);
    };
    const auto putEntry = [&](size_t at, std::u16string_view name, uint8_t type, uint32_t child) {
        memcpy(&bytes[at], name.data(), name.size() * 2);
        // One word holds the length of the name in bytes, with its closing zero, and the type
        // above it: "Root Entry" gives 11 * 2 = 22. The left and right neighbours follow, where
        // ~0u means none, and then the child.
        put(at + 64, {uint32_t(name.size() + 1) * 2 | uint32_t{type} << 16, ~0u, ~0u, child});
    };
    // The header's list of FAT sectors has 109 places of 4 bytes, 436 in all, and is marked empty
    // here. This must come before the words at 44, the last of which fills the first place.
    memset(&bytes[76], 0xFF, 436);
    put(0, {0xE011CFD0, 0xE11AB1A1});
    // The upper half of the second word is 12, which makes sectors of 1 << 12 = 4096 bytes. The 6
    // makes small sectors of 64.
    put(24, {0x0004003E, 0x000CFFFE, 6});
    put(44, {1, 1, 0, 4096, ~1u, 0, ~1u, 0, 0}); // one FAT sector, at 0; the directory at 1
    memset(&bytes[kFat], 0xFF, kSector);
    // ~2u marks the sector of the FAT itself, ~1u the end of a chain and ~0u a free sector.
    put(kFat, {~2u, ~1u, ~1u, ~0u, 2}); // the stream: 4, then 2
    putEntry(kDirectory, u"Root Entry", 5, 1);
    put(kDirectory + 116, {~1u, 0, 0});
    putEntry(kDirectory + 128, u"Stream", 2, ~0u);
    // The stream starts at sector 4 and is five bytes longer than a sector, so just "later" is
    // read from sector 2.
    put(kDirectory + 128 + 116, {4, kSector + 5, 0});
    bytes.replace(5 * kSector, kSector, kSector, 'a');
    bytes.replace(3 * kSector, 5, "later");

    TemporaryFolder folder;
    WriteWholeFile(folder.Path("large.cfb"), bytes);
    const Storage storage = OpenStorage(folder.Path("large.cfb"), STGM_READ);
    ASSERT_TRUE(storage);
    EXPECT_EQ(ReadStream(storage, "stream"), std::string(kSector, 'a') + "later");
}

// Random work on four streams, beside plain texts that must always hold the same.
TEST(CompoundStorage, StreamsFollowEveryWriteCommitAndRevert)
{
    TemporaryFolder folder;
    const std::string path = folder.Path("worked.cfb");
    for (const bool isTemporary : {false, true}) {
        IStorage* created = nullptr;
        ASSERT_EQ(StgCreateDocfile(isTemporary ? nullptr : path.c_str(), kWhole, &created), STG_OK);
        Storage storage(created);
        // What each stream should hold at present, and what it held at the last commit, to which
        // Revert goes back.
        std::map<std::string, std::string> now, committed;
        std::mt19937 random(7);
        for (int step = 0; step < 3000; ++step) {
            const std::string name(1, char('a' + random() % 4));
            std::string& text = now[name];
            // A stream is missing when its letter comes up for the first time or when a revert has
            // taken it away. It starts out empty, like the text that now[name] has just added.
            if (!OpenStream(storage, name)) WriteStream(storage, name, "");
            Stream stream = OpenStream(storage, name);
            // Mostly around the limits of small streams, now and then past those of memory.
            const uint32_t reach = random() % 50 == 0 ? 1500000 : 9000;
            const size_t at = random() % reach;
            switch (random() % 8) {
            case 0:
                // Growing a stream must fill the new part with zeros, as resize does for the text.
                ASSERT_EQ(stream->SetSize(int64_t(at)), STG_OK);
                text.resize(at);
                break;
            case 1:
                if (random() % 4 > 0) break;
                ASSERT_EQ(storage->Commit(0), STG_OK);
                committed = now;
                if (!isTemporary && random() % 2) {
                    stream.reset(); // it keeps the storage, and that the lock
                    // The old storage must be gone before OpenStorage runs. In the assignment
                    // alone the new one would be opened first and find the file in use.
                    storage.reset();
                    storage = OpenStorage(path);
                }
                break;
            case 2:
                if (random() % 4 > 0) break;
                ASSERT_EQ(storage->Revert(), STG_OK);
                // This can remove the entry that text refers to, so text must not be used
                // afterwards in this step.
                now = committed;
                break;
            default:
                const std::string part = MakeBytes(random() % 3000, uint32_t(step));
                ASSERT_EQ(stream->Seek(int64_t(at), FILE_BEGIN, nullptr), STG_OK);
                ASSERT_EQ(stream->Write(part.data(), uint32_t(part.size()), nullptr), STG_OK);
                // Writing nothing beyond the end must not make the stream longer, so the text
                // keeps its size as well. A real write there leaves zeros in between.
                if (part.empty()) break;
                text.resize(std::max(text.size(), at + part.size()));
                text.replace(at, part.size(), part);
            }
            // Each tenth step compares all streams and not just the one at hand, so damage done to
            // a neighbour is noticed too.
            if (step % 10 > 0) continue;
            for (const auto& [member, bytes] : now)
                ASSERT_TRUE(ReadStream(storage, member, 1 + random() % 100000) == bytes) << step;
        }
    }
}

TEST(CompoundStorage, OnlyACommitTouchesTheFile)
{
    TemporaryFolder folder;
    const std::string path = folder.Path("kept.cfb"), link = folder.Path("link.cfb");
    CreateStorage(path).reset();
    EXPECT_EQ(folder.CountFiles(), 0u) << "a new file without a commit goes again";
    {
        const Storage storage = CreateStorage(path);
        WriteStream(storage, "text", "first");
        ASSERT_EQ(storage->Commit(0), STG_OK);
    }
    chmod(path.c_str(), 0640);
    ASSERT_EQ(symlink("kept.cfb", link.c_str()), 0);
    const std::string first = ReadWholeFile(path);
    {
        // Creating over an existing file must not empty it: without a commit the old bytes stay.
        const Storage storage = CreateStorage(path);
        WriteStream(storage, "text", "thrown away");
    }
    EXPECT_EQ(ReadWholeFile(path), first);
    {
        // The file is opened through the link. The commit must reach the file behind it, leave the
        // link a link and keep the mode 0640.
        const Storage storage = OpenStorage(link);
        WriteStream(storage, "text", "second");
        IStorage* other = nullptr;
        EXPECT_EQ(StgOpenStorage(path.c_str(), kWhole, &other), STG_IN_USE);
        ASSERT_EQ(storage->Commit(1), STG_OK);
        EXPECT_EQ(StgOpenStorage(path.c_str(), kWhole, &other), STG_IN_USE) << "the new file too";
    }
    EXPECT_TRUE(std::filesystem::is_symlink(link));
    // The file and the link: a commit may leave no helper file behind.
    EXPECT_EQ(folder.CountFiles(), 2u);
    struct stat state;
    ASSERT_EQ(stat(path.c_str(), &state), 0);
    EXPECT_EQ(state.st_mode & 07777, 0640u);

    const Storage reading = OpenStorage(path, STGM_READ | STGM_SHARE_EXCLUSIVE);
    EXPECT_EQ(ReadStream(reading, "text"), "second");
    EXPECT_EQ(reading->Commit(0), STG_DENIED);
}

TEST(CompoundStorage, CommitsUnderLongNames)
{
    constexpr size_t kLongestPath = 259;
    TemporaryFolder folder;
    // Pads the name until the whole path has 259 characters, the most that fit into MAX_PATH with
    // the closing zero. A helper file named by adding to this path would be longer still.
    const std::string path =
        folder.Path(std::string(kLongestPath - folder.Path("").size(), 'n').c_str());
    Storage storage = CreateStorage(path);
    WriteStream(storage, "text", "words");
    EXPECT_EQ(storage->Commit(0), STG_OK);
    EXPECT_EQ(folder.CountFiles(), 1u);
}

TEST(CompoundStorage, AFullDiskLeavesTheOldFileWhole)
{
    TemporaryFolder folder;
    const std::string path = folder.Path("full.cfb");
    Storage storage = CreateStorage(path);
    WriteStream(storage, "old", "whole");
    ASSERT_EQ(storage->Commit(0), STG_OK);
    WriteStream(storage, "new", MakeBytes(900000, 1));

    const auto commitOnFullDisk = [&] {
        // By default this signal ends the process when a file grows past the limit. Once it is
        // ignored, the write fails with an error that the commit can report.
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit = {500000, 500000};
        setrlimit(RLIMIT_FSIZE, &limit);
        const int32_t result = storage->Commit(1);
        // The statement runs in a child process, so the limit does not reach the other tests, and
        // the outcome must come back as the exit code. _exit leaves without running destructors.
        _exit(result == STG_DISK_FULL && ReadStream(storage, "old") == "whole" ? 0 : 1);
    };
    EXPECT_EXIT(commitOnFullDisk(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(folder.CountFiles(), 1u);
    storage.reset();
    EXPECT_EQ(ReadStream(OpenStorage(path), "old"), "whole");
}

TEST(CompoundStorage, RefusesCraftedDirectories)
{
    TemporaryFolder folder;
    const std::string path = folder.Path("crafted.cfb"), text = MakeBytes(5000, 1);
    const Storage written = CreateStorage(path);
    WriteStream(written, "text", text);
    ASSERT_EQ(written->Commit(0), STG_OK);
    const std::string sound = ReadWholeFile(path);

    // Sector n starts at (n + 1) * 512: the FAT is sector 0, the directory sector 1, and entries
    // take 128 bytes. The 5000 bytes of the stream fill ten sectors, 2 to 11.
    constexpr size_t kFat = 512, kEntry = 1024 + 128; // the stream has the sectors from 2 on
    // Ending the chain at FAT entry 6 leaves sectors 2 to 6, so 5 * 512 bytes can be read; a wrong
    // link in entry 3 leaves sectors 2 and 3. Wrong neighbours and sizes are refused on opening,
    // while a broken chain shows only when the stream is read.
    const struct {
        const char* what;
        size_t at;
        uint32_t value;
        int32_t opened;
        uint32_t readable;
    } cases[] = {
        {"a member beside itself", kEntry + 68, 1, STG_FAILED, 0},
        {"a member below the root", kEntry + 68, 0, STG_FAILED, 0},
        {"a member outside the directory", kEntry + 72, 1000000, STG_FAILED, 0},
        {"a stream larger than the file", kEntry + 120, uint32_t(sound.size()) + 1, STG_FAILED, 0},
        {"a chain that ends early", kFat + 6 * 4, 0xFFFFFFFE, STG_OK, 5 * 512},
        {"a chain that leaves the file", kFat + 3 * 4, 5000, STG_OK, 2 * 512},
        {"a stream outside the file", kEntry + 116, 5000, STG_OK, 0},
    };
    for (const auto& crafted : cases) {
        std::string bytes = sound;
        memcpy(&bytes[crafted.at], &crafted.value, 4);
        WriteWholeFile(folder.Path("changed.cfb"), bytes);
        IStorage* opened = nullptr;
        const int32_t result = StgOpenStorage(folder.Path("changed.cfb").c_str(), 0, &opened);
        EXPECT_EQ(result, crafted.opened) << crafted.what;
        if (!opened) continue;
        const Storage storage(opened);
        const Stream stream = OpenStream(storage, "text");
        std::string part(5000, '\0');
        // Starts at 1 so that a count left unset would differ from the expected 0.
        uint32_t done = 1;
        EXPECT_EQ(stream->Read(part.data(), 5000, &done), STG_FAILED) << crafted.what;
        EXPECT_EQ(done, crafted.readable) << crafted.what;
        EXPECT_EQ(part.substr(0, done), text.substr(0, done)) << crafted.what;
        EXPECT_EQ(stream->Write("x", 1, &done), STG_FAILED) << "nothing is lost unnoticed";
    }

    // Makes 34 folders one inside the other, which is deeper than the reader accepts.
    std::string deep = "x";
    for (int i = 0; i < 33; ++i)
        deep += "/x";
    RunCommand("cd " + folder.Path("") + " && mkdir -p " + deep + " && touch " + deep +
               "/end && gsf createole deep.cfb x 2>&1");
    IStorage* opened = nullptr;
    EXPECT_EQ(StgOpenStorage(folder.Path("deep.cfb").c_str(), 0, &opened), STG_FAILED);
}

TEST(CompoundStorage, StepsNowhereOutsideItsTables)
{
    TemporaryFolder folder;
    const std::string path = folder.Path("crafted.cfb"), text = MakeBytes(60, 1);
    const Storage written = CreateStorage(path);
    WriteStream(written, "small", text);
    ASSERT_EQ(written->Commit(0), STG_OK);
    const std::string sound = ReadWholeFile(path);
    constexpr size_t kFat = 512, kRoot = 1024;
    const auto write = [&](std::initializer_list<std::pair<size_t, uint32_t>> changes) {
        std::string bytes = sound;
        for (const auto& [at, value] : changes)
            memcpy(&bytes[at], &value, 4);
        WriteWholeFile(path, bytes);
    };

    // The word at 120 of the root entry is the length of the space that holds the small streams.
    // Cut to 20, it leaves 20 of the 60 bytes readable.
    write({{kRoot + 120, 20}}); // all small streams together end before this one does
    const Storage storage = OpenStorage(path, STGM_READ);
    const Stream stream = OpenStream(storage, "small");
    std::vector<char> part(text.size());
    uint32_t done = 0;
    EXPECT_EQ(stream->Read(part.data(), uint32_t(part.size()), &done), STG_FAILED);
    EXPECT_EQ(std::string(part.data(), done), text.substr(0, 20));
    // Position 40 is within the stream's own size but past the 20 bytes that exist, so the read
    // must fail and give nothing.
    ASSERT_EQ(stream->Seek(40, FILE_BEGIN, nullptr), STG_OK);
    EXPECT_EQ(stream->Read(part.data(), uint32_t(part.size()), &done), STG_FAILED);
    EXPECT_EQ(done, 0u);

    write({{kFat + 4, 1}, {kRoot + 76, 100000000}}); // a directory in a circle, a member far along
    IStorage* opened = nullptr;
    EXPECT_EQ(StgOpenStorage(path.c_str(), STGM_READ, &opened), STG_FAILED);
}

TEST(CompoundStorage, RefusesOrReadsDamagedFiles)
{
    TemporaryFolder folder;
    const std::string path = MakeForeignFile(folder);
    const std::string sound = ReadWholeFile(path);
    std::mt19937 random(3);
    int opened = 0, read = 0;
    for (int round = 0; round < 1000; ++round) {
        std::string bytes = sound;
        for (uint32_t change = 1 + random() % 3; change > 0; --change) {
            // The tables of this writer stand at the end, the header in front.
            const size_t at =
                random() % 3 == 0 ? random() % 512 : bytes.size() - 1 - random() % 4096;
            // Half of the values are below 300 and can pass for sector or entry numbers, which
            // leads further into the reader than wild ones do.
            const uint32_t value = random() % 2 ? random() : random() % 300;
            // Rounds down to a whole word, as the tables consist of words, and keeps the four
            // bytes within the file.
            memcpy(&bytes[std::min(at & ~size_t{3}, bytes.size() - 4)], &value, 4);
        }
        if (random() % 8 == 0) bytes.resize(random() % bytes.size());
        WriteWholeFile(path, bytes);
        IStorage* storage = nullptr;
        // Refusing a changed file is a good outcome. One that opens must survive being read and
        // copied.
        if (StgOpenStorage(path.c_str(), STGM_READ, &storage) != STG_OK) continue;
        ++opened;
        const Storage damaged(storage);
        read += ReadStream(damaged, "top") == "top";
        IStorage* copy = nullptr;
        ASSERT_EQ(StgCreateDocfile(nullptr, 0, &copy), STG_OK);
        // The result is ignored because damaged streams may make the copy fail.
        damaged->CopyTo(copy); // reads every stream
        copy->Release();
    }
    // The bounds keep the test meaningful: some files open although "top" can no longer be read,
    // more than 100 still give it, and more than 50 of the 1000 are refused.
    EXPECT_GT(opened, read);
    EXPECT_GT(read, 100);
    EXPECT_LT(opened, 950);
}
