// Files: who may open what beside whom, errors, searching, copying and temporary names.
#include "platform/platform.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <set>
#include <string>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

// Each test gets a new folder of its own, which is deleted with all its contents when the test
// ends, so names can be reused between tests.
class Files : public ::testing::Test
{
protected:
    Files()
    {
        // mkdtemp writes the final name over the X's, so it needs a string that may be changed.
        std::string name = ::testing::TempDir() + "qvx_files_XXXXXX";
        folder = mkdtemp(name.data());
    }
    ~Files() override { std::filesystem::remove_all(folder); }

    std::string Path(const std::string& name) const { return folder + '/' + name; }
    // The stream is a temporary that closes at the end of its statement, so the text is in the
    // file before the path is returned.
    std::string Make(const std::string& name, const std::string& text) const
    {
        std::ofstream(Path(name), std::ios::binary) << text;
        return Path(name);
    }
    static std::string TextOf(const std::string& path)
    {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    static HANDLE Open(const std::string& path, uint32_t access, uint32_t share,
                       uint32_t disposition = OPEN_EXISTING)
    {
        return CreateFileA(path.c_str(), access, share, nullptr, disposition, 0, nullptr);
    }
    // Returns 0 if the file could be opened, and closes it again at once so that it can't block a
    // later open. Otherwise it returns the error.
    static uint32_t OpenError(const std::string& path, uint32_t access, uint32_t share,
                              uint32_t disposition = OPEN_EXISTING)
    {
        const HANDLE file = Open(path, access, share, disposition);
        if (file == INVALID_HANDLE_VALUE) return GetLastError();
        EXPECT_NE(CloseHandle(file), 0);
        return 0;
    }

    std::string folder;
};

} // namespace

TEST_F(Files, ReadAndWriteAtAnyPlace)
{
    const HANDLE file = Open(Path("a"), GENERIC_READ | GENERIC_WRITE, 0, CREATE_NEW);
    uint32_t done = 0;
    EXPECT_NE(WriteFile(file, "0123456789", 10, &done, nullptr), 0);
    EXPECT_EQ(done, 10u);
    // Four bytes back from the end at 10 is position 6, and the new position is the result.
    EXPECT_EQ(SetFilePointer(file, -4, FILE_END), 6);
    char text[20] = {};
    // Twenty bytes are asked for and four are left. The array was zeroed, so the text is
    // terminated for the comparison below.
    EXPECT_NE(ReadFile(file, text, 20, &done, nullptr), 0);
    EXPECT_EQ(done, 4u);
    EXPECT_STREQ(text, "6789");
    // Reading at the end is no failure: it succeeds with 0 bytes.
    EXPECT_NE(ReadFile(file, text, 20, &done, nullptr), 0);
    EXPECT_EQ(done, 0u);
    // From 10, going back 11 would end below 0. The call fails and leaves the position alone, so
    // the next one gets from 10 to 7.
    EXPECT_EQ(SetFilePointer(file, -11, FILE_CURRENT), -1);
    EXPECT_EQ(SetFilePointer(file, -3, FILE_CURRENT), 7);
    // Five gigabytes don't fit into 32 bits, so a position or size that is cut on the way shows up
    // here.
    const int64_t farAway = int64_t{5} << 30;
    EXPECT_EQ(SetFilePointer(file, farAway, FILE_BEGIN), farAway);
    EXPECT_NE(WriteFile(file, "x", 1, nullptr, nullptr), 0);
    EXPECT_EQ(GetFileSize(file), farAway + 1);
    EXPECT_NE(FlushFileBuffers(file), 0);
    EXPECT_NE(CloseHandle(file), 0);
    // A handle is good for one close; the second attempt must report failure, and so must reading
    // from it.
    EXPECT_EQ(CloseHandle(file), 0);
    EXPECT_EQ(ReadFile(file, text, 1, &done, nullptr), 0);
    EXPECT_EQ(GetFileSize(INVALID_HANDLE_VALUE), -1);
}

TEST_F(Files, OpeningTellsWhatIsWrong)
{
    const std::string old = Make("old", "text");
    EXPECT_EQ(OpenError(Path("none"), GENERIC_READ, 0), ERROR_FILE_NOT_FOUND);
    // The error tells a missing file from a missing folder. A file used as a folder, as two lines
    // below, counts as a missing folder as well.
    EXPECT_EQ(OpenError(Path("none/none"), GENERIC_READ, 0), ERROR_PATH_NOT_FOUND);
    EXPECT_EQ(OpenError(Path("none/none"), GENERIC_WRITE, 0, CREATE_ALWAYS), ERROR_PATH_NOT_FOUND);
    EXPECT_EQ(OpenError(old + "/none", GENERIC_READ, 0), ERROR_PATH_NOT_FOUND);
    EXPECT_EQ(OpenError(old, GENERIC_WRITE, 0, CREATE_NEW), ERROR_FILE_EXISTS);
    EXPECT_EQ(OpenError(folder, GENERIC_READ, 0), ERROR_ACCESS_DENIED);
    // OPEN_ALWAYS keeps what an existing file holds, while CREATE_ALWAYS below empties it. The
    // backslash there works as a separator too.
    EXPECT_EQ(OpenError(old, GENERIC_WRITE, 0, OPEN_ALWAYS), 0u);
    EXPECT_EQ(TextOf(old), "text");
    EXPECT_EQ(OpenError(folder + "\\old", GENERIC_WRITE, 0, CREATE_ALWAYS), 0u);
    EXPECT_EQ(TextOf(old), "");

    // Linux fails every write to this device as if the disk were full, so the error can be tested
    // without filling one.
    const HANDLE full = Open("/dev/full", GENERIC_WRITE, 3);
    EXPECT_EQ(WriteFile(full, "x", 1, nullptr, nullptr), 0);
    EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
    CloseHandle(full);
}

TEST_F(Files, OpenFilesKeepOthersOut)
{
    constexpr uint32_t kRead = GENERIC_READ, kWrite = GENERIC_WRITE, kAll = 3;
    // Each row is a first opener, who keeps the file open, and a second one, with the expected
    // outcome. Two readers who share reading get along, but a writer doesn't fit with someone who
    // shares only reading. In the fifth row a reader who shares everything gets in although the
    // writer shares nothing.
    const struct {
        uint32_t firstAccess, firstShare, secondAccess, secondShare;
        bool isOpened;
    } cases[] = {
        {kRead, FILE_SHARE_READ, kRead, FILE_SHARE_READ, true},
        {kRead, FILE_SHARE_READ, kWrite, FILE_SHARE_READ, false},
        {kWrite, FILE_SHARE_READ, kRead, FILE_SHARE_READ, false},
        {kWrite, 0, kRead | kWrite, 0, false},
        {kWrite, 0, kRead, kAll, true},
        {kWrite, kAll, kWrite, 0, true},
    };
    const std::string path = Make("shared", "text");
    for (const auto& test : cases) {
        const HANDLE first = Open(path, test.firstAccess, test.firstShare);
        ASSERT_NE(first, INVALID_HANDLE_VALUE);
        // The distance from the start of the array is printed as the number of the failing case.
        EXPECT_EQ(OpenError(path, test.secondAccess, test.secondShare),
                  test.isOpened ? 0 : uint32_t(ERROR_SHARING_VIOLATION))
            << &test - cases;
        CloseHandle(first);
    }
    // A file that somebody holds is not emptied on the way to the refusal.
    const HANDLE reader = Open(path, kRead, FILE_SHARE_READ);
    EXPECT_EQ(OpenError(path, kWrite, 0, CREATE_ALWAYS), ERROR_SHARING_VIOLATION);
    CloseHandle(reader);
    EXPECT_EQ(TextOf(path), "text");
}

TEST_F(Files, SearchingFitsPatterns)
{
    // Each file contains its own name, so its size can be checked against the length of the name
    // that the search returns.
    for (const char* name : {"Qvxsptc1.dll", "QVXSPTCP.DLL", "qvxsptc.txt", "long name.text"}) {
        Make(name, name);
    }
    std::filesystem::create_directory(Path("sub.dll"));
    // Case doesn't matter in a pattern. A question mark needs exactly one character, so
    // qvxsptc.txt doesn't fit qvxsptc?.*, while a star may stand for nothing, as in sub.dll*. The
    // order of the results isn't fixed, hence the sets.
    const struct {
        const char* pattern;
        std::set<std::string> names;
    } cases[] = {
        {"QVXSPTC*.DLL", {"Qvxsptc1.dll", "QVXSPTCP.DLL"}},
        {"*.dll", {"Qvxsptc1.dll", "QVXSPTCP.DLL", "sub.dll"}},
        {"qvxsptc?.*", {"Qvxsptc1.dll", "QVXSPTCP.DLL"}},
        {"*t*t", {"qvxsptc.txt", "long name.text"}},
        {"sub.dll", {"sub.dll"}},
        {"sub.dll*", {"sub.dll"}},
        {"*.dl", {}},
        {"?", {}},
        {"none", {}},
    };
    for (const auto& test : cases) {
        std::set<std::string> names;
        WIN32_FIND_DATAA found;
        const HANDLE search = FindFirstFileA((folder + '\\' + test.pattern).c_str(), &found);
        if (search == INVALID_HANDLE_VALUE) {
            EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND) << test.pattern;
        } else {
            // FindFirstFileA has already delivered the first entry, so it is used before the next
            // one is asked for.
            do {
                names.insert(found.cFileName);
                const bool isFolder = found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY;
                EXPECT_EQ(isFolder, found.cFileName == std::string("sub.dll"));
                EXPECT_EQ(size_t(found.nFileSize), isFolder ? 0 : strlen(found.cFileName));
            } while (FindNextFileA(search, &found));
            EXPECT_EQ(GetLastError(), ERROR_NO_MORE_FILES);
            EXPECT_NE(FindClose(search), 0);
            EXPECT_EQ(FindClose(search), 0);
        }
        EXPECT_EQ(names, test.names) << test.pattern;
    }
    WIN32_FIND_DATAA found;
    // A missing folder is told apart from a folder in which nothing fits.
    EXPECT_EQ(FindFirstFileA(Path("none/*").c_str(), &found), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_PATH_NOT_FOUND);
    FindClose(FindFirstFileA(Path("Qvxsptc1.dll").c_str(), &found));
    // A name that already fits into eight and three characters is only put into capitals. The
    // longer one below keeps its first six characters and gets ~1.
    EXPECT_STREQ(found.cAlternateFileName, "QVXSPTC1.DLL");
    FindClose(FindFirstFileA(Path("long name.text").c_str(), &found));
    EXPECT_STREQ(found.cAlternateFileName, "LONG N~1");
}

TEST_F(Files, CopiesReplaceTheBytesOnly)
{
    const std::string text(200'000, 'a');
    // The target is longer than the source, so old bytes left behind after the copy would be
    // noticed.
    const std::string from = Make("from", text), to = Make("to", std::string(300'000, 'b'));
    chmod(to.c_str(), 0640);
    // With 1 as the last argument, an existing target is a reason to refuse.
    EXPECT_EQ(CopyFileA(from.c_str(), to.c_str(), 1), 0);
    EXPECT_EQ(GetLastError(), ERROR_FILE_EXISTS);

    const HANDLE reader = Open(to, GENERIC_READ, FILE_SHARE_READ);
    EXPECT_EQ(CopyFileA(from.c_str(), to.c_str(), 0), 0);
    EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
    // The refused copy must not have shortened the file that the reader still holds.
    EXPECT_EQ(GetFileSize(reader), 300'000);
    CloseHandle(reader);

    std::filesystem::create_symlink("to", Path("link"));
    // Copying to a link writes into the file behind it. The link stays a link, and the file keeps
    // its own permissions.
    EXPECT_NE(CopyFileA(from.c_str(), Path("link").c_str(), 0), 0);
    EXPECT_TRUE(std::filesystem::is_symlink(Path("link")));
    EXPECT_TRUE(TextOf(to) == text);
    struct stat info;
    stat(to.c_str(), &info);
    EXPECT_EQ(info.st_mode & 0777, 0640u);

    // The link leads back to the source. Emptying the target first would destroy the text, so the
    // copy is refused and the text is compared again.
    EXPECT_EQ(CopyFileA(to.c_str(), Path("link").c_str(), 0), 0); // onto itself
    EXPECT_TRUE(TextOf(to) == text);
    EXPECT_EQ(CopyFileA(from.c_str(), "/dev/full", 0), 0);
    EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
    EXPECT_EQ(CopyFileA(Path("none").c_str(), Path("new").c_str(), 0), 0);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
    // A source that can't be opened must not leave an empty target behind.
    EXPECT_FALSE(std::filesystem::exists(Path("new")));
    // Such files have bytes but no size, and can only be read.
    EXPECT_NE(CopyFileA("/proc/self/status", Path("new").c_str(), 1), 0);
    EXPECT_GT(std::filesystem::file_size(Path("new")), 0u);
}

TEST_F(Files, MovingReplacesAndDeletingRemoves)
{
    const std::string from = Make("from", "new"), to = Make("to", "old");
    // An existing target is replaced without asking.
    EXPECT_NE(MoveFileA(from.c_str(), to.c_str()), 0);
    EXPECT_EQ(TextOf(to), "new");
    EXPECT_EQ(MoveFileA(from.c_str(), to.c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(MoveFileA(to.c_str(), Path("none/to").c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_PATH_NOT_FOUND);

    chmod(to.c_str(), 0444);
    // Making the file normal again gives its owner the right to write: 0444 becomes 0644.
    EXPECT_NE(SetFileAttributesA(to.c_str(), FILE_ATTRIBUTE_NORMAL), 0);
    struct stat info;
    stat(to.c_str(), &info);
    EXPECT_EQ(info.st_mode & 0777, 0644u);
    EXPECT_NE(DeleteFileA(to.c_str()), 0);
    EXPECT_EQ(DeleteFileA(to.c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST_F(Files, TemporaryFilesBelongToTheUser)
{
    setenv("TMPDIR", folder.c_str(), 1);
    char temporary[260], path[260], other[260];
    // The length leaves out the final zero but includes the slash that is added to the folder.
    EXPECT_EQ(GetTempPathA(sizeof temporary, temporary), folder.size() + 1);
    EXPECT_EQ(temporary, folder + '/');
    // A buffer that is too small gives 0 and not the length needed.
    EXPECT_EQ(GetTempPathA(5, path), 0u);
    unsetenv("TMPDIR");
    GetTempPathA(sizeof path, path);
    EXPECT_STREQ(path, "/tmp/");

    // This folder ends with a slash and the next one doesn't. Both must give names with exactly
    // one, which the length check below confirms.
    EXPECT_NE(GetTempFileNameA(temporary, "qvx", 0, path), 0u);
    EXPECT_NE(GetTempFileNameA(folder.c_str(), "qvx", 0, other), 0u);
    EXPECT_STRNE(path, other);
    for (const std::string name : {path, other}) {
        EXPECT_EQ(name.size(), folder.size() + strlen("/qvx123456.tmp"));
        EXPECT_TRUE(name.starts_with(folder + "/qvx") && name.ends_with(".tmp")) << name;
        struct stat info;
        ASSERT_EQ(stat(name.c_str(), &info), 0);
        EXPECT_EQ(info.st_mode & 0777, 0600u);
        EXPECT_EQ(info.st_size, 0);
    }
    // The folder's path comes to 251 characters. With 14 more for the file it would exceed the 260
    // of the buffer, so the call fails and must leave no file there.
    const std::string deep = Path(std::string(250 - folder.size(), 'd'));
    std::filesystem::create_directory(deep);
    EXPECT_EQ(GetTempFileNameA(deep.c_str(), "qvx", 0, path), 0u);
    EXPECT_TRUE(std::filesystem::is_empty(deep));
    EXPECT_EQ(GetTempFileNameA(Path("none").c_str(), "qvx", 0, path), 0u);
    EXPECT_EQ(GetLastError(), ERROR_PATH_NOT_FOUND);
}

TEST_F(Files, NamesOfTwoByteCharactersStayWhole)
{
    SetCodePage(932);
    // In code page 932 these two bytes are one character, whose second byte has the value of a
    // backslash. It must not be taken for a separator.
    EXPECT_EQ(OpenError(folder + "\\\x83\x5C", GENERIC_WRITE, 0, CREATE_NEW), 0u);
    // The code page outlives the test, so it is put back. The name on the disk must consist of the
    // same two bytes.
    SetCodePage(1252);
    EXPECT_TRUE(std::filesystem::exists(Path("\x83\x5C")));
}
