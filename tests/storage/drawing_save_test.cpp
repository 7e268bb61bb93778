// The files of an open drawing, and saves that don't end well: they never cost the file that was
// there.
#include "storage/services/hook_registry.h"
#include "storage/stream/chunk_stream.h"
#include "storage/test_drawings.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdarg>
#include <fcntl.h>
#include <functional>
#include <grp.h>
#include <linux/magic.h>
#include <sched.h>
#include <sys/file.h>
#include <sys/inotify.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <thread>
#include <unistd.h>
#include <utility>

// The system keeps a link for every open descriptor, and its text is the path of the file. Once
// the file has lost that name, the text ends in " (deleted)". A number that isn't open gives an
// empty string, since the error goes into a variable instead of an exception.
static std::string NameOf(int file)
{
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file), error);
}

// After so many calls the disk takes no more bytes.
static int syncsLeft = 0;
static std::function<void()> beforeSync; // what another process does just then
static std::vector<std::string> synced;  // since a file was renamed
static bool isPulled = false;            // the disk

// This definition takes the place of the C library's, so the code under test calls it without
// knowing, and the same holds for the other system functions below. They go on with syscall,
// because the library's name would lead straight back here.
extern "C" int fsync(int file)
{
    // This is asked before the hook runs. A hook that pulls the disk therefore lets its own sync
    // succeed, and the next one is the first to fail.
    if (isPulled) {
        errno = EIO;
        return -1;
    }
    synced.push_back(NameOf(file));
    // The hook is taken out before it runs, so that a whole save inside it can sync without
    // starting it again. It may also put itself back for the next sync, since what runs is a
    // separate object.
    if (const auto run = std::exchange(beforeSync, nullptr)) run();
    // Zero means no limit. With 2, the first call passes, the second one lowers the limit and
    // still syncs, and then the count rests at zero.
    if (syncsLeft > 0 && --syncsLeft == 0) {
        // A limit of zero bytes makes later writes to files fail with EFBIG, but only where
        // SIGXFSZ is ignored, as that signal would otherwise end the process. The limit holds for
        // the whole process, so tests count syncs in a child.
        const rlimit nothing{0, RLIM_INFINITY};
        setrlimit(RLIMIT_FSIZE, &nothing);
    }
    return int(syscall(SYS_fsync, file));
}

// The sync is noted and not done: a test wants to know that it was asked for, and syncing the real
// disk would only take time.
extern "C" int syncfs(int) noexcept
{
    synced.push_back("the disk");
    return 0;
}

// A folder on a disk that takes no more bytes.
static std::string fullFolder;

extern "C" ssize_t write(int file, const void* bytes, size_t size)
{
    // The name is looked up from the descriptor, as a write knows no path. The test for an empty
    // folder has to come first, because every name starts with an empty string and no write would
    // then succeed.
    if (fullFolder.empty() || !NameOf(file).starts_with(fullFolder))
        return syscall(SYS_write, file, bytes, size);
    errno = ENOSPC;
    return -1;
}

static bool takesAccessLists = true;

// Only names that begin with "system." are refused, which are those of the access lists here. A
// "user." attribute still gets through, so a save can meet a disk that takes one kind and not the
// other.
extern "C" int fsetxattr(int file, const char* name, const void* value, size_t size,
                         int flags) noexcept
{
    if (!takesAccessLists && std::string_view(name).starts_with("system.")) {
        errno = EOPNOTSUPP;
        return -1;
    }
    return int(syscall(SYS_fsetxattr, file, name, value, size, flags));
}

static bool mayLink = true;

// EPERM is what a program gets that may not make links, and a save has to find another way to give
// its file a name.
extern "C" int linkat(int from, const char* old, int to, const char* name, int flags) noexcept
{
    if (mayLink) return int(syscall(SYS_linkat, from, old, to, name, flags));
    errno = EPERM;
    return -1;
}

// A folder whose files get their bytes only once, when they are made, and have no permissions.
static std::string placeFolder;
static std::string mounts; // in place of the system's list

extern "C" int open(const char* path, int flags, ...)
{
    va_list rest;
    va_start(rest, flags);
    // The mode is an argument only when the call may make a file. Reading it in other cases would
    // fetch something that nobody passed.
    const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(rest, mode_t) : 0;
    va_end(rest);
    // A test writes its own list of mounts and puts the path of that file here, so whoever reads
    // the system's list reads the test's.
    if (!mounts.empty() && std::string_view(path) == "/proc/self/mountinfo") path = mounts.c_str();
    const bool isInPlace = !placeFolder.empty() && std::string_view(path).starts_with(placeFolder);
    // In the place folder an open for writing fails unless it asks with O_EXCL for a file that
    // isn't there yet. Reading is free, for O_RDONLY leaves the bits of O_ACCMODE at zero.
    if (!isInPlace || !(flags & O_ACCMODE) || flags & O_EXCL)
        return int(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
    errno = EOPNOTSUPP;
    return -1;
}

static bool ignoresModes = false; // and says nothing

// There are two ways not to set a mode. One claims success and changes nothing, which a caller
// notices only by looking at the file afterwards. The other fails openly, and it does so for files
// in any folder as long as a place folder is set.
extern "C" int fchmod(int file, mode_t mode) noexcept
{
    if (ignoresModes) return 0;
    if (placeFolder.empty()) return int(syscall(SYS_fchmod, file, mode));
    errno = EOPNOTSUPP;
    return -1;
}

static std::function<void()> beforeLock; // runs once, and again while it sets itself

// The hook runs before the lock is asked for, so it can take the same lock first and let the
// caller find it taken.
extern "C" int flock(int file, int how) noexcept
{
    if (const auto run = std::exchange(beforeLock, nullptr)) run();
    return int(syscall(SYS_flock, file, how));
}

// As on an SMB share, where a file that is open is lost when another shall take its place.
static bool isOnShare = false;
static bool isOnStick = false;
static bool isOnNtfs = false;

extern "C" int fstatfs(int file, struct statfs* info) noexcept
{
    // The real call fills in everything else, and only the type is changed afterwards. That is
    // enough for a save that chooses its way by the kind of disk.
    const int result = int(syscall(SYS_fstatfs, file, info));
    if (isOnShare) info->f_type = SMB2_SUPER_MAGIC;
    if (isOnStick) info->f_type = MSDOS_SUPER_MAGIC;
    if (isOnNtfs) info->f_type = 0x7366746E;
    return result;
}

// Counts the descriptors of this process whose link text is exactly that name, and so the same
// file opened twice counts as two. To find files that have been replaced but are still held,
// callers add " (deleted)" to the name.
static auto CountOpen(const std::string& name)
{
    return std::ranges::count_if(
        std::filesystem::directory_iterator("/proc/self/fd"),
        [&](const auto& file) { return NameOf(std::stoi(file.path().filename())) == name; });
}

static bool losesOpenFiles = false; // and doesn't say that it is a share

// The list of syncs starts anew here, even when the rename fails. What a test finds in it at the
// end came after the last rename.
extern "C" int renameat2(int from, const char* old, int to, const char* name, uint32_t how) noexcept
{
    synced.clear();
    // Only a plain rename, without flags, can lose a file. On a share it always does; with
    // losesOpenFiles it does so while this process still has the target open.
    const bool isLost = how == 0 && (isOnShare || (losesOpenFiles && CountOpen(name) > 0));
    if (!isLost) return int(syscall(SYS_renameat2, from, old, to, name, how));
    // The old file goes and the new one doesn't come, which is the worst that can happen to a
    // save. A save passes on such a disk only if it lets go of the target first, or doesn't rename
    // at all.
    unlink(name);
    errno = EACCES;
    return -1;
}

namespace
{

// ---- the files of an open drawing ----

TEST_F(DrawingFiles, AnOpenDrawingKeepsOthersFromWritingItsFile)
{
    WriteRecordFile(path, {{40, "first"}});
    const std::string other = folder.Path("other.qvx");
    CDrawingDoc drawing, reader;
    drawing.SetPath(path.c_str());
    reader.SetPath(path.c_str());
    ASSERT_TRUE(drawing.Load());
    // The first drawing holds the lock from its load on, so the reader may load the file but not
    // save to it, and the first text stays.
    EXPECT_EQ(temporary.CountFiles(), 2u); // its working copy with a lock
    ASSERT_TRUE(reader.Load());
    EXPECT_FALSE(reader.Save(RECORD_RAW_BODY));
    EXPECT_NE(ReadWholeFile(path).find("first"), std::string::npos);
    EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
    EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY)); // its own lock is no hindrance, and no copy is left
    EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY, nullptr, true));
    EXPECT_FALSE(reader.Save(RECORD_RAW_BODY));
    // The new path alone doesn't free the old file. The save that follows it takes the lock on the
    // other file and lets go of this one.
    drawing.SetPath(other.c_str());
    EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
    EXPECT_TRUE(reader.Save(RECORD_RAW_BODY)); // the file is free now
    // Two open drawings have two files each, a copy and its lock. The folder itself holds just the
    // two drawings, so no save has left anything beside them.
    EXPECT_EQ(temporary.CountFiles(), 4u);
    EXPECT_EQ(folder.CountFiles(), 2u);
    for (const auto& copy : std::filesystem::directory_iterator(temporary.Path("")))
        EXPECT_EQ(copy.status().permissions(), std::filesystem::perms(0600)); // the user's alone

    CDrawingDoc saved;
    saved.SetPath(other.c_str());
    EXPECT_TRUE(saved.Load());
    EXPECT_EQ(ContentsOf(saved), (Contents{{CONTENT_RAW, "first"}}));
}

// Programs that watch a folder load a file again whenever somebody has written it, and clouds send
// it away only then.
TEST_F(DrawingFiles, OnlyASaveWritesAFileAndItEndsWithIt)
{
    for (const uint16_t version : {0x200, 0x300, 0x510}) {
        SCOPED_TRACE(version);
        WriteRecordFile(path, {{40, "bytes"}});
        auto saved = std::make_unique<CDrawingDoc>();
        saved->SetPath(path.c_str());
        ASSERT_TRUE(saved->Load());
        saved->properties.SetNumber(PROPID_FORMAT_VERSION, version);
        ASSERT_TRUE(saved->Save(RECORD_RAW_BODY));
        // The watch begins after the save and before the drawing goes. If the drawing still had
        // the file open for writing, closing it now would raise an event.
        const Descriptor watch(inotify_init1(IN_NONBLOCK | IN_CLOEXEC));
        ASSERT_GE(inotify_add_watch(watch.Number(), folder.Path("").c_str(), IN_CLOSE_WRITE), 0);
        saved.reset();
        // An empty span loads everything, and a span of one filter loads a part. The two take
        // different ways through the file, and neither may open it for writing.
        for (const bool isWhole : {true, false}) {
            LOADFILTER others[] = {{CONTENT_THUMBNAILS, LOAD_ONCE}};
            CDrawingDoc drawing;
            drawing.SetPath(path.c_str());
            EXPECT_TRUE(drawing.Load(std::span(others, isWhole ? 0 : 1)));
        }
        std::array<char, 4096> events;
        // The descriptor doesn't block, so with no event waiting the read gives -1 at once. A
        // single event would give its size instead.
        EXPECT_EQ(read(watch.Number(), events.data(), events.size()), -1);
    }
}

// Takes one version for each form of file. Both drawings come from the same file and save to a new
// one; whoever saves there first keeps it, although neither was loaded from it.
TEST_F(DrawingFiles, FilesOfAllFormsBelongToTheDrawingThatSavedThem)
{
    const std::string fresh = folder.Path("fresh.qvx");
    for (const uint16_t version : {0x200, 0x300, 0x510}) {
        SCOPED_TRACE(version);
        WriteRecordFile(path, {{40, "bytes"}});
        CDrawingDoc drawings[2], reader;
        for (CDrawingDoc& drawing : drawings) {
            drawing.SetPath(path.c_str());
            ASSERT_TRUE(drawing.Load());
            drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
        }
        EXPECT_TRUE(drawings[0].Save(RECORD_RAW_BODY, fresh.c_str()));
        EXPECT_FALSE(drawings[1].Save(RECORD_RAW_BODY, fresh.c_str()));
        reader.SetPath(fresh.c_str());
        EXPECT_TRUE(reader.Load());
        EXPECT_FALSE(reader.Save(RECORD_RAW_BODY));
        // A save that fails changes nothing about that.
        EXPECT_FALSE(drawings[0].Save(RECORD_RAW_BODY, folder.Path("no folder/file").c_str()));
        EXPECT_FALSE(reader.Save(RECORD_RAW_BODY));
        // The owner can still save there, so the failed save to a missing folder has neither given
        // up the lock nor left it where it hinders its own drawing.
        EXPECT_TRUE(drawings[0].Save(RECORD_RAW_BODY, fresh.c_str()));
        std::filesystem::remove(fresh);
    }
}

// Locks keep two drawings of one process from each other as they do those of two.
TEST_F(DrawingFiles, OfTwoSavesToANewPathTheFirstOneHolds)
{
    namespace fs = std::filesystem;
    const std::string fresh = folder.Path("fresh.qvx"), link = folder.Path("link.qvx");
    // The link points to nothing while the file is missing. A save through it has to make and lock
    // the file it names, and must not replace the link.
    fs::create_symlink("fresh.qvx", link);
    for (const uint16_t version : {0x200, 0x300, 0x510}) {
        for (const bool wasThere : {false, true}) { // until the first one came
            SCOPED_TRACE(testing::Message() << std::hex << version << wasThere);
            if (wasThere) WriteRecordFile(fresh, kUnknown);
            const auto save = [&](CDrawingDoc& drawing, const char* text) {
                drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
                drawing.properties.SetText(PROPID_DOCTEXT, text);
                return drawing.Save(RECORD_RAW_BODY, link.c_str());
            };
            CDrawingDoc second;
            {
                CDrawingDoc first;
                // This runs at the first sync of the second drawing, when its save is under way
                // but not finished. The first drawing then does a whole save to the same path, and
                // the second one has to notice that the path has been taken since it began.
                beforeSync = [&] {
                    fs::remove(fresh);
                    EXPECT_TRUE(save(first, "first"));
                };
                EXPECT_FALSE(save(second, "second"));
                EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
                EXPECT_NE(ReadWholeFile(fresh).find("first"), std::string::npos);
                // The file and the link are all there is. The save that lost has cleared away its
                // own new file.
                EXPECT_EQ(folder.CountFiles(), 2u);
            }
            // The first drawing has just been destroyed, and its lock went with it. The hook is
            // used up too, so this save runs undisturbed.
            EXPECT_TRUE(save(second, "second"));
            fs::remove(fresh);
        }
    }
}

TEST_F(DrawingFiles, OnSharesAllSavesHoldAndWaitForEachOther)
{
    using namespace std::chrono_literals;
    const std::string fresh = folder.Path("fresh.qvx");
    isOnShare = true;
    for (const uint16_t version : {0x200, 0x300, 0x510}) {
        SCOPED_TRACE(version);
        WriteRecordFile(path, {{40, "bytes"}});
        CDrawingDoc drawings[2];
        for (CDrawingDoc& drawing : drawings) {
            drawing.SetPath(path.c_str());
            ASSERT_TRUE(drawing.Load());
            drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
        }
        drawings[0].properties.SetText(PROPID_DOCTEXT, "first");
        drawings[1].properties.SetText(PROPID_DOCTEXT, "second");
        Descriptor other(path, O_RDWR);
        // Both drawings are open now, and a stranger still gets an exclusive lock at once. On a
        // share a drawing locks its file for the length of a save or load and not in between.
        ASSERT_EQ(flock(other.Number(), LOCK_EX | LOCK_NB), 0) << "nobody keeps it locked";
        // The lock goes after 100 ms, while the save below is waiting for it. A save that gave up
        // at a taken lock would return false here.
        std::thread ending([&] {
            std::this_thread::sleep_for(100ms);
            other.Close();
        });
        EXPECT_TRUE(drawings[0].Save(RECORD_RAW_BODY));
        ending.join();
        EXPECT_NE(ReadWholeFile(path).find("first"), std::string::npos);
        EXPECT_TRUE(drawings[1].Save(RECORD_RAW_BODY));
        EXPECT_NE(ReadWholeFile(path).find("second"), std::string::npos);

        // The other drawing saves to the new file in the middle of this save. Both succeed, and
        // the one that ends last is in the file: waiting replaces the refusal that a local disk
        // gives.
        beforeSync = [&] { EXPECT_TRUE(drawings[0].Save(RECORD_RAW_BODY, fresh.c_str())); };
        EXPECT_TRUE(drawings[1].Save(RECORD_RAW_BODY, fresh.c_str()));
        EXPECT_NE(ReadWholeFile(fresh).find("second"), std::string::npos);
        EXPECT_EQ(folder.CountFiles(), 2u);
        std::filesystem::remove(fresh);
    }
    // The switches are static and outlive the test, so the next one would find itself on a share.
    isOnShare = false;
}

// Looks at the lock from inside a load. The progress hook opens the file once more and asks for an
// exclusive lock without waiting; a refusal shows that the load holds one.
TEST_F(DrawingFiles, OnSharesSavesWaitForWhoeverReadsTheFile)
{
    // The hook has no captures, so what it needs and what it counts lives in static variables.
    static std::string file;
    static int lockedReads, otherReads;
    HookCreateContext();
    HookRegister<NumberHook>(HOOK_LOAD_PROGRESS, [](uint32_t) {
        const Descriptor saved(file, O_RDWR);
        // If the lock is granted, it goes again when the descriptor closes at the end of the hook.
        // Locks of two separate opens hinder each other even within one process, so the load can't
        // slip through as its own owner.
        ++(flock(saved.Number(), LOCK_EX | LOCK_NB) == 0 ? otherReads : lockedReads);
    });
    file = path;
    isOnShare = true;
    WriteRecordFile(path, {{40, "bytes"}});
    for (const char* const form : {"records", "chunks"}) {
        SCOPED_TRACE(form);
        lockedReads = otherReads = 0;
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        EXPECT_TRUE(drawing.Load());
        EXPECT_GT(lockedReads, 0);
        EXPECT_EQ(otherReads, 0);
        // The first round reads the file of records that the test wrote. This save turns it into
        // the other form, which the second round then reads.
        drawing.properties.SetNumber(PROPID_FORMAT_VERSION, 0x200);
        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
    }
    isOnShare = false;
    HookDestroyContext();
}

// Where another file system shows a share, nothing tells that it is one.
TEST_F(DrawingFiles, ADrawingLetsGoOfItsFileBeforeANewOneTakesItsPlace)
{
    losesOpenFiles = true;
    for (const uint16_t version : {0x200, 0x300, 0x510}) {
        SCOPED_TRACE(version);
        WriteRecordFile(path, {{40, "bytes"}});
        CDrawingDoc drawing, reader;
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
        drawing.properties.SetText(PROPID_DOCTEXT, "changed");
        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
        // The second save matters as much as the first: by now the drawing holds the file it has
        // just made, and has to let go of that one as well.
        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
        EXPECT_NE(ReadWholeFile(path).find("changed"), std::string::npos);
        reader.SetPath(path.c_str());
        ASSERT_TRUE(reader.Load());
        // Letting go was for the moment of the rename only. Afterwards the drawing has locked the
        // new file again.
        EXPECT_FALSE(reader.Save(RECORD_RAW_BODY)) << "the new file is locked";
    }
    losesOpenFiles = false;
}

// People pull a stick as soon as a program has saved. Its disk may give the blocks of a replaced
// file away before it knows where the new ones are.
TEST_F(DrawingFiles, ASaveEndsWhenTheNewFileIsOnTheDisk)
{
    const std::string fresh = folder.Path("fresh.qvx");
    // The path of the folder ends in a slash, but the link text of its descriptor doesn't. The
    // parent of the path with the slash is the same folder without it.
    const std::string inFolder = std::filesystem::path(folder.Path("")).parent_path();
    for (const uint16_t version : {0x200, 0x300, 0x510}) {
        for (const std::string& target : {path, fresh}) {
            SCOPED_TRACE(testing::Message() << std::hex << version << target);
            WriteRecordFile(path, {{40, "bytes"}});
            CDrawingDoc drawing;
            drawing.SetPath(path.c_str());
            ASSERT_TRUE(drawing.Load());
            drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
            // At the first sync the folder holds the loaded drawing, the new file under a name for
            // the time being, and its lock. That the file has a name before it is complete is what
            // lets others find and sweep it after a crash.
            beforeSync = [&] { EXPECT_EQ(folder.CountFiles(), 3u) << "it has a name and a lock"; };
            EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY, target.c_str()));
            // The bytes of the file were synced before the rename, which emptied the list. What is
            // left to do is the folder, because the new name stands there.
            EXPECT_EQ(synced, std::vector{inFolder});

            isOnNtfs = true;
            EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY, target.c_str()));
            EXPECT_EQ(synced, (std::vector<std::string>{"the disk", inFolder}));
            isOnNtfs = false;

            isOnStick = true;
            bool isOldKept = false;
            // Puts itself back at each sync, so the value that remains is the one from the last
            // sync of the save. The old file must still be open then, as its blocks stay taken for
            // as long as somebody holds it.
            const std::function<void()> look = [&] {
                isOldKept = CountOpen(target + " (deleted)") > 0;
                beforeSync = look;
            };
            look();
            EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY, target.c_str()));
            // On a stick the file is synced once more under its final name, and then the folder.
            EXPECT_EQ(synced, (std::vector{target, inFolder}));
            EXPECT_TRUE(isOldKept);
            // Once the save has ended, the old file is let go, or each save would keep the room of
            // one more.
            EXPECT_EQ(CountOpen(target + " (deleted)"), 0);
            isOnStick = false;

            // The first sync of the save still works and a later one fails. The save has to report
            // that, even if the new file is already in its place. This also takes out the hook
            // above, which refers to variables that end with this round.
            beforeSync = [] { isPulled = true; };
            EXPECT_FALSE(drawing.Save(RECORD_RAW_BODY, target.c_str()));
            EXPECT_EQ(GetLastError(), ERROR_NOT_READY);
            isPulled = false;
            std::filesystem::remove(fresh);
        }
    }
}

TEST_F(DrawingFiles, FilesThatCanOnlyBeReplacedAreSaved)
{
    const std::string fresh = folder.Path("fresh.qvx");
    for (const uint16_t version : {0x200, 0x300, 0x510}) {
        SCOPED_TRACE(version);
        WriteRecordFile(path, {{40, "bytes"}});
        {
            CDrawingDoc drawing;
            drawing.SetPath(path.c_str());
            ASSERT_TRUE(drawing.Load());
            drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
            drawing.properties.SetText(PROPID_DOCTEXT, "changed");
            // Set after the load. From here on a file in the folder can be made new and renamed,
            // but not opened again for writing, and no mode can be set on it.
            placeFolder = folder.Path("");
            EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
            EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY, fresh.c_str()));
            // The first save to this path makes the file, and the second has to replace one that
            // exists.
            EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY, fresh.c_str()));
            placeFolder.clear();
        }
        EXPECT_NE(ReadWholeFile(path).find("changed"), std::string::npos);
        // The same drawing in the same form takes the same number of bytes, so equal sizes show
        // that the new file is complete.
        EXPECT_EQ(ReadWholeFile(fresh).size(), ReadWholeFile(path).size());
        EXPECT_EQ(folder.CountFiles(), 2u);
        std::filesystem::remove(fresh);
    }
}

// Each file that stays open there takes one of few connections.
TEST_F(DrawingFiles, InNetworkPlacesOfDesktopsNoFileStaysOpen)
{
    WriteRecordFile(path, {{40, "bytes"}});
    struct stat info;
    ASSERT_EQ(stat(path.c_str(), &info), 0);
    // The list names a file system by the two numbers of its device. With those of the test folder
    // in it, a line about another place is taken for the one this file is on.
    const std::string device =
        std::to_string(major(info.st_dev)) + ':' + std::to_string(minor(info.st_dev));
    std::string list;
    // The line that counts comes after 5000 others of 46 bytes, about 230,000 bytes in all.
    // Whoever reads just the beginning of the list doesn't find it.
    for (int i = 0; i < 5000; ++i)
        list += "25 30 0:0 / /mnt rw,relatime - tmpfs tmpfs rw\n";
    list += "26 30 " + device + " / /run/user/1/gvfs rw - fuse.gvfsd-fuse gvfsd-fuse rw\n";
    WriteWholeFile(folder.Path("mounts"), list);
    mounts = folder.Path("mounts");
    CDrawingDoc drawing;
    drawing.SetPath(path.c_str());
    EXPECT_TRUE(drawing.Load());
    // Without an open file there is no lock either. In such places a drawing gives up its hold on
    // the file to save the connection.
    EXPECT_EQ(CountOpen(path), 0);
    EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
    EXPECT_EQ(CountOpen(path), 0);
    mounts.clear();
}

// A hole, as large as no disk: neither it nor very many contents without bytes fill the memory.
TEST_F(DrawingFiles, FilledUpFilesAreReadAsFarAsTheyHoldSomething)
{
    {
        // The content without bytes comes last on purpose: the end of the drawing has to be told
        // from the zeros that follow it.
        WriteRecordFile(path, {{40, "bytes"}, {41, ""}});
        std::filesystem::resize_file(path, uint64_t(1) << 40);
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        EXPECT_TRUE(drawing.Load());
        EXPECT_EQ(ContentsOf(drawing), (Contents{{CONTENT_RAW, "bytes"}, {CONTENT_RAW, ""}}));
    }
    for (const size_t count : {1000u, 100000u}) { // which deflate to nearly nothing
        Contents contents(count, {41, ""});
        // Sixteen megabytes of zeros pack so well that the file stays under 256 KB. Its size says
        // nothing about how much memory the contents would take.
        contents.push_back({0, std::string(1 << 24, '\0')});
        WriteRecordFile(path, contents, 0x500, RECORD_PACKED_BODY);
        EXPECT_LT(std::filesystem::file_size(path), 1u << 18);
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        // A thousand empty contents are fine, a hundred thousand are refused. The load has to stop
        // before it has made them all, which the count below shows.
        EXPECT_EQ(drawing.Load(), count == 1000);
        EXPECT_LT(drawing.contents.GetCount(), 100000u);
    }
    // The file cuts the content short: its length reaches into the hole.
    WriteRecordFile(path, {{40, std::string(20000, 'x')}}, 0x400);
    std::string file = ReadWholeFile(path).substr(0, 200);
    // The length 20000 is 0x4E20 and stands in the file with its high byte first, after 0xC0 and a
    // zero. The size of the string has to be given, because the zero would end it after one byte.
    const size_t length = file.find(std::string("\xC0\0\x4E\x20", 4));
    ASSERT_NE(length, file.npos);
    file.replace(length, 4, "\xFF\xFF\xFF\xFF");
    WriteWholeFile(path, file);
    std::filesystem::resize_file(path, uint64_t(1) << 40);
    CDrawingDoc drawing;
    drawing.SetPath(path.c_str());
    EXPECT_FALSE(drawing.Load());
}

TEST_F(DrawingFiles, NoDrawingNeedsRoomInTheTemporaryFolder)
{
    const Contents contents = {{CONTENT_RAW, Noise(3000000)}};
    WriteRecordFile(path, contents);
    // From a plain file, then from the compound one that was saved.
    for (const char* state : {"missing", "missing", "full", "full", "usual"}) {
        SCOPED_TRACE(state);
        // The first letter chooses the state: with m the folder doesn't exist, with f it exists
        // but every write into it fails, and otherwise it works. Most states come twice, so that a
        // load meets the file that the save before it made.
        const std::string place = *state == 'm' ? folder.Path("missing") : temporary.Path("");
        setenv("TMPDIR", place.c_str(), 1);
        if (*state == 'f') fullFolder = place;
        {
            CDrawingDoc drawing;
            drawing.SetPath(path.c_str());
            EXPECT_TRUE(drawing.Load());
            EXPECT_EQ(ContentsOf(drawing), contents);
            EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
            EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
            // The folder of the drawing is no way out for the copy: nothing but the drawing may be
            // left there, even while it is open.
            EXPECT_EQ(folder.CountFiles(), 1u);
            CDrawingDoc reader;
            reader.SetPath(path.c_str());
            EXPECT_TRUE(reader.Load());
            // The reader loads while the other drawing is still open and holds its lock, and finds
            // all three million bytes in the saved file.
            EXPECT_EQ(ContentsOf(reader), contents);
        }
        fullFolder.clear();
    }
}

TEST_F(DrawingFiles, PathsMayBeAsLongAsTheSystemTakesThem)
{
    const Contents contents = {{CONTENT_RAW, Noise(3000000)}};
    const std::string name(120, 'd');
    for (const TemporaryFolder* const place : {&temporary, &folder}) {
        const std::string deep = place->Path(name + '/' + name + '/' + name);
        // The name has 240 characters of the 255 that Linux commonly allows, so there is room for
        // 15 more at most. The three folders bring the path above 600. Names for copies and new
        // files can't be made by adding a long ending, nor paths kept in a short buffer.
        const std::string file = deep + '/' + name + name;
        std::filesystem::create_directories(deep);
        WriteRecordFile(file, contents);
        setenv("TMPDIR", deep.c_str(), 1);
        CDrawingDoc drawing;
        drawing.SetPath(file.c_str());
        EXPECT_TRUE(drawing.Load());
        EXPECT_EQ(ContentsOf(drawing), contents);
        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
        std::filesystem::remove_all(place->Path(name));
    }
}

TEST_F(DrawingFiles, AFileThatIsReadInPartIsNotCopied)
{
    WriteRecordFile(path, {{40, "bytes"}});
    LOADFILTER others[] = {{CONTENT_THUMBNAILS, LOAD_ONCE}};
    CDrawingDoc drawing;
    drawing.SetPath(path.c_str());
    EXPECT_TRUE(drawing.Load(others));
    // A load with filters takes what it wants and is done with the file, so neither a copy nor its
    // lock is made.
    EXPECT_EQ(temporary.CountFiles(), 0u);
}

TEST_F(DrawingFiles, ADrawingStaysAtItsPathWhenTheHostChangesItsFolder)
{
    namespace fs = std::filesystem;
    WriteRecordFile(path, {{40, "bytes"}});
    const std::string before = ReadWholeFile(path), there = fs::current_path();
    fs::current_path(temporary.Path(""));
    setenv("TMPDIR", ".", 1);
    CDrawingDoc drawing;
    // The path is relative to a folder that is left again before the save, and so is the temporary
    // folder. Both have to be made absolute by the end of the load, or the save would look for
    // them in the wrong place.
    drawing.SetPath(fs::relative(path).c_str());
    EXPECT_TRUE(drawing.Load());
    fs::current_path(there);
    EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
    EXPECT_NE(ReadWholeFile(path), before);
}

TEST_F(DrawingFiles, ASaveKeepsLinksAndPermissions)
{
    namespace fs = std::filesystem;
    constexpr fs::perms mode =
        fs::perms::owner_read | fs::perms::owner_write | fs::perms::group_read;
    const std::string link = folder.Path("link.qvx"), fresh = folder.Path("fresh.qvx");
    for (const uint16_t version : {0x200, 0x300, 0x510}) {
        WriteRecordFile(path, {{40, "bytes"}});
        fs::permissions(path, mode);
        constexpr uid_t kNobody = 65534;
        // Only root can give a file away. Another user keeps his own file, and the comparison of
        // owners below is still true for him.
        EXPECT_TRUE(geteuid() != 0 || chown(path.c_str(), kNobody, kNobody) == 0);
        struct stat owned, after;
        stat(path.c_str(), &owned);
        // The link is made anew in each round, with a name relative to its own folder.
        fs::remove(link);
        fs::create_symlink("drawing.qvx", link);
        CDrawingDoc drawing;
        drawing.SetPath(link.c_str());
        ASSERT_TRUE(drawing.Load());
        drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
        const std::string before = ReadWholeFile(path);
        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
        EXPECT_TRUE(fs::is_symlink(link));
        EXPECT_EQ(fs::status(path).permissions(), mode);
        EXPECT_NE(ReadWholeFile(path), before);
        stat(path.c_str(), &after);
        EXPECT_EQ(after.st_uid, owned.st_uid);
        EXPECT_EQ(after.st_gid, owned.st_gid);

        // The call that sets the mode now claims success and does nothing. The result still has to
        // be right, so a save can't rely on what the call returns.
        ignoresModes = true;
        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
        EXPECT_EQ(fs::status(path).permissions(), mode);
        ignoresModes = false;

        // A file with two names keeps both.
        const std::string twin = folder.Path("twin.qvx");
        fs::create_hard_link(path, twin);
        drawing.properties.SetText(PROPID_DOCTEXT, "changed");
        // Replacing the file would leave the second name with the old bytes. The save therefore
        // writes over the file itself, and the change shows under both names.
        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
        EXPECT_EQ(fs::hard_link_count(path), 2u);
        EXPECT_NE(ReadWholeFile(twin).find("changed"), std::string::npos);
        fs::remove(twin);

        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY, fresh.c_str()));
        // A new file has no old one to take its permissions from. It gets what any program's new
        // file gets here, and a file made by the test shows what that is.
        WriteWholeFile(folder.Path("usual"), "");
        EXPECT_EQ(fs::status(fresh).permissions(), fs::status(folder.Path("usual")).permissions());
        // The first path has no folder, and the second is a folder itself. Both saves fail, and
        // the count stays at the drawing, the link, the new file and the one for comparison.
        drawing.SetPath(folder.Path("no folder/file").c_str());
        EXPECT_FALSE(drawing.Save(RECORD_RAW_BODY));
        drawing.SetPath(folder.Path("").c_str());
        EXPECT_FALSE(drawing.Save(RECORD_RAW_BODY));
        EXPECT_EQ(folder.CountFiles(), 4u);
        fs::remove(fresh);
    }
}

TEST_F(DrawingFiles, AFileThatIsGoneComesBackWithItsPermissions)
{
    namespace fs = std::filesystem;
    constexpr auto kPrivate = fs::perms(0600);
    for (const uint16_t version : {0x200, 0x300, 0x510}) {
        SCOPED_TRACE(version);
        WriteRecordFile(path, {{40, "bytes"}});
        fs::permissions(path, kPrivate);
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
        for (const bool isMoved : {true, false}) {
            // After the move nothing is left to remove, so the next line does nothing in that
            // round. In the other one it takes away the file that the save has just brought back.
            if (isMoved) fs::rename(path, folder.Path("moved.qvx"));
            fs::remove(path);
            EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
            // The mode can't come from the file, which is gone. The drawing has to remember it
            // from the load or from its last save.
            EXPECT_EQ(fs::status(path).permissions(), kPrivate);
        }
        CDrawingDoc reader;
        reader.SetPath(path.c_str());
        ASSERT_TRUE(reader.Load());
        EXPECT_FALSE(reader.Save(RECORD_RAW_BODY)) << "the new file is locked";
        EXPECT_EQ(folder.CountFiles(), 2u);
    }
}

// An entry of a list: whom it is about, what he may do, and his number.
struct ACCESSENTRY {
    uint16_t who, rights;
    uint32_t id;
};

// Puts the version and five entries together as the system stores them: 4 + 5 * 8 = 44 bytes,
// whatever the rights are. The rights are bits as in a file mode, so 6 is to read and write and 4
// is to read. Entries that mean no single user have no number.
std::string MakeAccessList(uint16_t rightsOfOther)
{
    constexpr uint32_t kVersion = 2, kNobody = 65534, kNoId = ~0u;
    const ACCESSENTRY entries[] = {{0x01, 6, kNoId},
                                   {0x02, rightsOfOther, kNobody},
                                   {0x04, 0, kNoId},
                                   {0x10, 6, kNoId},
                                   {0x20, 0, kNoId}};
    std::string list(reinterpret_cast<const char*>(&kVersion), sizeof kVersion);
    return list.append(reinterpret_cast<const char*>(entries), sizeof entries);
}

// Gives "none" when the attribute can't be read, so that a missing one can be compared like a
// value. The room of 200 bytes is plenty for the 44 of an access list.
std::string GetAttribute(const std::string& file, const char* name)
{
    std::array<char, 200> value;
    const ssize_t size = getxattr(file.c_str(), name, value.data(), value.size());
    return size < 0 ? "none" : std::string(value.data(), size_t(size));
}

TEST_F(DrawingFiles, ASaveKeepsAccessListsAndOtherAttributes)
{
    constexpr char kOfFile[] = "system.posix_acl_access", kOfFolder[] = "system.posix_acl_default";
    constexpr char kNote[] = "user.note";
    const std::string list = MakeAccessList(6), listOfFolder = MakeAccessList(4);
    // The folder gives this list to every file made in it. A new file that a save makes starts
    // with rights of its own, and the save has to set or remove them to match the old file. Both
    // lists have the same length, so one size serves for either.
    if (setxattr(folder.Path("").c_str(), kOfFolder, listOfFolder.data(), list.size(), 0) != 0)
        GTEST_SKIP() << "no access lists here";
    for (const bool hasList : {true, false}) {
        for (const bool isWrittenOver : {false, true}) {
            SCOPED_TRACE(testing::Message() << hasList << isWrittenOver);
            std::filesystem::remove(path);
            WriteRecordFile(path, {{40, "bytes"}});
            const std::string before = ReadWholeFile(path);
            if (hasList) {
                EXPECT_EQ(setxattr(path.c_str(), kOfFile, list.data(), list.size(), 0), 0);
            } else {
                // A file without a list has to be made so, since it got one from the folder when
                // it was written.
                EXPECT_EQ(removexattr(path.c_str(), kOfFile), 0);
            }
            setxattr(path.c_str(), kNote, "a note", 6, 0); // not everywhere
            const std::string note = GetAttribute(path, kNote);
            struct stat info, after;
            stat(path.c_str(), &info);

            CDrawingDoc drawing;
            drawing.SetPath(path.c_str());
            EXPECT_TRUE(drawing.Load());
            // The disk now refuses to put a list on the new file. Replacing the old one would lose
            // the list, and the save has to write over it instead.
            takesAccessLists = !isWrittenOver;
            EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
            takesAccessLists = true;
            stat(path.c_str(), &after);
            EXPECT_NE(ReadWholeFile(path), before);
            EXPECT_EQ(GetAttribute(path, kOfFile), hasList ? list : "none");
            EXPECT_EQ(GetAttribute(path, kNote), note);
            EXPECT_EQ(after.st_mode, info.st_mode);
            // The same inode means that the file was written over. That is needed only when there
            // is a list and it can't be carried to another file; in the other three cases a new
            // file takes the place.
            EXPECT_EQ(after.st_ino == info.st_ino, hasList && isWrittenOver);
        }
    }
}

TEST_F(DrawingFiles, NothingIsSavedToAFileWithoutAName)
{
    WriteRecordFile(path, {{40, "bytes"}});
    CDrawingDoc drawing;
    drawing.SetPath(path.c_str());
    ASSERT_TRUE(drawing.Load());
    const Descriptor file(folder.Path("gone"), O_RDWR | O_CREAT);
    std::filesystem::remove(folder.Path("gone"));
    SetLastError(0);
    // The link leads to an open file that has no name any more, and its text ends in " (deleted)".
    // A save that followed the text would make a file of that name, which the count below would
    // show.
    const std::string link = "/dev/fd/" + std::to_string(file.Number());
    EXPECT_FALSE(drawing.Save(RECORD_RAW_BODY, link.c_str()));
    EXPECT_NE(GetLastError(), 0u);
    EXPECT_EQ(folder.CountFiles(), 1u);
}

TEST_F(DrawingFiles, AStorageOfTheHostServesAsAFile)
{
    WriteRecordFile(path, kUnknown);
    IStorage* storage;
    ASSERT_EQ(
        StgCreateDocfile(nullptr, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, &storage),
        STG_OK);
    // The storage is handed to two drawings one after the other, and the second reference keeps it
    // alive when the first drawing goes.
    storage->AddRef();
    {
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        // Without a root storage there is nothing to write to, and the call says so instead of
        // making one.
        EXPECT_FALSE(drawing.WriteToRootStorage());
        drawing.ReleaseWorkingCopy();
        drawing.SetRootStorage(storage);
        EXPECT_TRUE(drawing.WriteToRootStorage());
    }
    CDrawingDoc drawing;
    EXPECT_FALSE(drawing.ReadFromRootStorage());
    drawing.SetRootStorage(storage);
    EXPECT_TRUE(drawing.ReadFromRootStorage());
    EXPECT_EQ(ContentsOf(drawing), AsRaw(kUnknown));
}

// ---- saves that don't end well ----

// Runs in a process of its own, which a test may limit or kill.
template <class Run> pid_t StartProcess(Run run)
{
    const pid_t child = fork();
    if (child == 0) {
        run();
        _exit(0);
    }
    return child;
}

// Gives the exit code, by which a child tells the step that failed; zero is for a run that came to
// its end. A child that a signal ended gives -1.
int WaitFor(pid_t child)
{
    int state = 0;
    waitpid(child, &state, 0);
    return WIFEXITED(state) ? WEXITSTATUS(state) : -1;
}

constexpr uint16_t kVersions[] = {0x200, 0x300, 0x500, 0x510};

// Services close their standard streams. Whatever they print then must not end up in a drawing.
TEST_F(DrawingFiles, NoFileTakesTheNumberOfAStandardStream)
{
    WriteRecordFile(path, {{40, "bytes"}});
    const pid_t child = StartProcess([&] {
        for (const int stream : {0, 1, 2})
            close(stream);
        // A new file gets the lowest free number, so the first one opened now would be 0. Nothing
        // may hold 0, 1 or 2 after the load or after the save.
        const auto areFree = [] {
            return std::ranges::all_of(std::array{0, 1, 2},
                                       [](int stream) { return fcntl(stream, F_GETFD) < 0; });
        };
        bool isFine = false;
        {
            CDrawingDoc drawing;
            drawing.SetPath(path.c_str());
            isFine = drawing.Load() && areFree() && drawing.Save(RECORD_RAW_BODY) && areFree();
        }
        _exit(isFine ? 0 : 1);
    });
    EXPECT_EQ(WaitFor(child), 0);
}

TEST_F(DrawingFiles, AFullDiskLeavesTheOldFile)
{
    for (const uint16_t version : kVersions) {
        // The limits stop the save at different points: at the first byte, early on, and further
        // into the file. A million bytes of noise are more than the largest of them, so none of
        // the saves can succeed.
        for (const rlim_t limit : {0, 100, 70000, 310000}) {
            SCOPED_TRACE(testing::Message() << std::hex << version << " at " << std::dec << limit);
            WriteRecordFile(path, {{40, "old"}});
            const std::string twin = folder.Path("twin.qvx");
            std::filesystem::remove(twin);
            if (limit > 70000) std::filesystem::create_hard_link(path, twin); // written over
            const std::string before = ReadWholeFile(path);
            const int result = WaitFor(StartProcess([&] {
                CDrawingDoc drawing;
                drawing.SetPath(path.c_str());
                if (!drawing.Load()) _exit(1);
                class CLargePages final : public CContentObject
                {
                public:
                    CLargePages() : CContentObject(CONTENT_PAGES) {}
                    // A drawing is written as records or as chunks, depending on its version. Both
                    // ways lead to the same bytes, so the limits work for every form.
                    bool WriteRecord(CRecordStream& stream) override { return WriteNoise(stream); }
                    bool WriteChunk(CChunkStream& stream) override
                    {
                        bool isList = false;
                        FOURCC id = 1;
                        return stream.Descend(isList, id) && WriteNoise(stream);
                    }
                    bool WriteNoise(CDocStream& stream)
                    {
                        const std::string bytes = Noise(1000000);
                        return stream.Write(bytes.data(), uint32_t(bytes.size()));
                    }
                };
                drawing.contents.Insert(std::make_unique<CLargePages>());
                drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
                // A write beyond the limit sends this signal, which would end the process.
                // Ignored, it leaves the write to fail as on a full disk. The drawing is loaded
                // before, so that the limit meets the save alone.
                signal(SIGXFSZ, SIG_IGN);
                const rlimit most{limit, limit};
                setrlimit(RLIMIT_FSIZE, &most);
                const bool isSaved = drawing.Save(RECORD_PACKED_BODY);
                drawing.ReleaseWorkingCopy();
                drawing.SetRootStorage(nullptr);
                // The exit codes count a save that succeeds as the failure here. The working copy
                // is released before, because _exit would leave it behind and the count below
                // would find it.
                if (isSaved) _exit(2);
            }));
            EXPECT_EQ(result, 0);
            EXPECT_EQ(ReadWholeFile(path), before);
            // One name for the plain case and two with the twin. Anything more would be left over
            // from the failed save.
            EXPECT_EQ(folder.CountFiles(), std::filesystem::hard_link_count(path));
            EXPECT_EQ(temporary.CountFiles(), 0u);
        }
    }
}

// This is how a file begins while it is being written over. The whole drawing then stands further
// back in the same file, and a load finds it there.
bool IsHalfWritten(const std::string& path)
{
    return ReadWholeFile(path).starts_with("Half written");
}

// Contents of which a test tells the old drawing from the new one.
const Contents kOldAndNew[] = {{{CONTENT_RAW, Noise(400000)}}, {{CONTENT_RAW, Noise(400001)}}};

TEST_F(DrawingFiles, ADiskThatFailsWhileAFileIsWrittenOverLeavesAWholeDrawing)
{
    const std::string other = folder.Path("other.qvx"), twin = folder.Path("twin.qvx");
    WriteRecordFile(other, kOldAndNew[1]);
    size_t halfWritten = 0;
    // The disk fills up after the first sync, then after the second, and so on. At the first four
    // there is still something to write and the save fails. After the fifth nothing is left, so
    // the same full disk does no harm.
    for (int syncs = 1; syncs <= 5; ++syncs) { // the last one ends the save
        SCOPED_TRACE(syncs);
        std::filesystem::remove(path);
        std::filesystem::remove(twin);
        WriteRecordFile(path, kOldAndNew[0]);
        std::filesystem::create_hard_link(path, twin);
        const int result = WaitFor(StartProcess([&] {
            CDrawingDoc drawing;
            drawing.SetPath(other.c_str());
            if (!drawing.Load()) _exit(1);
            signal(SIGXFSZ, SIG_IGN);
            syncsLeft = syncs;
            drawing.properties.SetNumber(PROPID_FORMAT_VERSION, 0x200);
            const bool isSaved = drawing.Save(RECORD_RAW_BODY, path.c_str());
            drawing.ReleaseWorkingCopy();
            if (isSaved) _exit(2);
        }));
        EXPECT_EQ(result == 2, syncs == 5) << result;
        halfWritten += IsHalfWritten(path);
        CDrawingDoc drawing;
        // Loads by the second name, which has the same bytes as the first. Whatever the sync it
        // broke off at, the file must give the old drawing or the new one as a whole.
        drawing.SetPath(twin.c_str());
        ASSERT_TRUE(drawing.Load());
        const Contents found = ContentsOf(drawing);
        EXPECT_TRUE(found == kOldAndNew[0] || found == kOldAndNew[1]);
        // The next save also puts a half written file in order, and it no longer begins with the
        // mark.
        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
        EXPECT_FALSE(IsHalfWritten(path));
    }
    // Without this the test could pass although no break ever fell into the time when the mark is
    // in the file.
    EXPECT_GT(halfWritten, 0u);
}

TEST_F(DrawingFiles, AFileThatOnlySaysThatItIsHalfWrittenIsNoDrawing)
{
    // Each claim is wrong in its own way: no bytes at all, a drawing that starts on top of the
    // mark, one a byte longer than the space before it, a sum that overflows 64 bits, and a
    // negative size. The last one, of 2^40 bytes, lies within the file but in a hole.
    for (const char* claim : {"0 bytes, from 4096", "5000 bytes, from 0", "5001 bytes, from 5000",
                              "9223372036854775807 bytes, from 9223372036854775807",
                              "-1 bytes, from 100", "1099511627776 bytes, from 8192"}) {
        SCOPED_TRACE(claim);
        std::string bytes = std::string("Half written. The whole drawing has ") + claim + " on.";
        bytes.resize(10000);
        WriteWholeFile(path, bytes);
        std::filesystem::resize_file(path, uint64_t(1) << 41); // as large as no disk
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        EXPECT_FALSE(drawing.Load());
    }
}

TEST_F(DrawingFiles, AFolderThatTakesNoNewFilesHasItsFilesWrittenInPlace)
{
    namespace fs = std::filesystem;
    for (const uint16_t version : kVersions) {
        WriteRecordFile(path, {{40, "old"}});
        const std::string before = ReadWholeFile(path);
        fs::permissions(path, fs::perms(0666));
        // Nobody can make a file in the folder now, not even for a moment, but the drawing itself
        // can be written by everyone. The working copy still has a place, as the temporary folder
        // is open to all.
        fs::permissions(folder.Path(""), fs::perms(0555));
        fs::permissions(temporary.Path(""), fs::perms(0777));
        const int result = WaitFor(StartProcess([&] {
            constexpr uid_t kNobody = 65534; // the system's owner may write everywhere
            if (getuid() == 0 && setuid(kNobody) != 0) _exit(1);
            CDrawingDoc drawing;
            drawing.SetPath(path.c_str());
            if (!drawing.Load()) _exit(2);
            drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
            if (!drawing.Save(RECORD_RAW_BODY)) _exit(3);
            // The second save has no room for a copy in either folder and must still manage with
            // the file alone.
            setenv("TMPDIR", folder.Path("missing").c_str(), 1);
            if (!drawing.Save(RECORD_RAW_BODY)) _exit(5);
            // There is no file to write over here and none can be made, so this save has to fail.
            drawing.SetPath(folder.Path("new.qvx").c_str());
            if (drawing.Save(RECORD_RAW_BODY)) _exit(4);
            drawing.ReleaseWorkingCopy();
        }));
        // The test needs to write to the folder again.
        fs::permissions(folder.Path(""), fs::perms(0700));
        EXPECT_EQ(result, 0);
        EXPECT_NE(ReadWholeFile(path), before);
        CDrawingDoc saved;
        saved.SetPath(path.c_str());
        EXPECT_TRUE(saved.Load());
    }
}

// Services act in the names of their users.
TEST_F(DrawingFiles, ASaveMayDoWhatTheUserMayInWhoseNameItActs)
{
    namespace fs = std::filesystem;
    if (geteuid() != 0) GTEST_SKIP() << "only the system's owner can take other names";
    constexpr uid_t kNobody = 65534;
    const struct {
        uid_t real, acting;
        fs::perms mode;
        bool isSaved;
    } cases[] = {{0, kNobody, fs::perms(0444), false},
                 {0, kNobody, fs::perms(0644), true},
                 {kNobody, 0, fs::perms(0644), true}};
    fs::permissions(folder.Path(""), fs::perms(0777));
    fs::permissions(temporary.Path(""), fs::perms(0777));
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        WriteRecordFile(path, {{40, "old"}});
        const std::string before = ReadWholeFile(path);
        fs::permissions(path, expected.mode);
        ASSERT_EQ(chown(path.c_str(), expected.acting, gid_t(-1)), 0);
        const int result = WaitFor(StartProcess([&] {
            CDrawingDoc drawing;
            drawing.SetPath(path.c_str());
            if (setresuid(expected.real, expected.acting, 0) != 0 || !drawing.Load()) _exit(1);
            if (drawing.Save(RECORD_RAW_BODY) != expected.isSaved) _exit(2);
            drawing.ReleaseWorkingCopy();
        }));
        EXPECT_EQ(result, 0);
        EXPECT_EQ(ReadWholeFile(path) != before, expected.isSaved);
        fs::remove(path);
    }
}

// Only the system's owner could give it back to the colleague.
TEST_F(DrawingFiles, AColleaguesDrawingThatIsGoneComesBackForAllWhoHadIt)
{
    namespace fs = std::filesystem;
    constexpr char kOfFile[] = "system.posix_acl_access", kOfFolder[] = "system.posix_acl_default";
    constexpr uid_t kColleague = 65533, kUser = 65534;
    constexpr gid_t kTeam = 65532;
    const std::string list = MakeAccessList(6);
    if (geteuid() != 0) GTEST_SKIP() << "only the system's owner can take other names";
    if (setxattr(folder.Path("").c_str(), kOfFolder, list.data(), list.size(), 0) != 0)
        GTEST_SKIP() << "no access lists here";
    fs::permissions(folder.Path(""), fs::perms(0777));
    fs::permissions(temporary.Path(""), fs::perms(0777));
    const struct {
        mode_t mode;
        bool isInTeam, hasList;
        mode_t expected;
    } cases[] = {{0664, true, false, 0664}, {0660, true, false, 0660},  {06775, true, false, 0775},
                 {0664, true, true, 0600},  {0666, false, false, 0666}, {0646, false, false, 0644},
                 {0607, false, false, 0600}};
    for (const auto& [mode, isInTeam, hasList, expected] : cases) {
        SCOPED_TRACE(testing::Message() << std::oct << mode << isInTeam << hasList);
        WriteRecordFile(path, {{40, "old"}});
        ASSERT_TRUE(hasList || removexattr(path.c_str(), kOfFile) == 0);
        // The owner comes before the mode, because a change of owner clears the set-id bits that
        // one of the cases needs.
        ASSERT_EQ(chown(path.c_str(), kColleague, kTeam), 0);
        ASSERT_EQ(chmod(path.c_str(), mode), 0);
        const int result = WaitFor(StartProcess([&] {
            // The groups and the group go first: once the user has changed, the process may no
            // longer change them. As a number, isInTeam is the length of the list of groups, one
            // or none.
            if (setgroups(isInTeam, &kTeam) != 0 || setresgid(kUser, kUser, kUser) != 0 ||
                setresuid(kUser, kUser, kUser) != 0) {
                _exit(1);
            }
            CDrawingDoc drawing;
            drawing.SetPath(path.c_str());
            if (!drawing.Load() || !fs::remove(path)) _exit(2);
            if (!drawing.Save(RECORD_RAW_BODY)) _exit(3);
            drawing.ReleaseWorkingCopy();
        }));
        ASSERT_EQ(result, 0);
        struct stat info;
        ASSERT_EQ(stat(path.c_str(), &info), 0);
        EXPECT_EQ(info.st_mode & 07777, expected);
        // In the team the file goes back to the team, otherwise to the user's own group. With 0600
        // the group has no rights and doesn't matter.
        EXPECT_TRUE(expected == 0600 || info.st_gid == (isInTeam ? kTeam : kUser));
        EXPECT_TRUE(hasList || GetAttribute(path, kOfFile) == "none");
        fs::remove(path);
    }
}

// Confined programs may write files, but not link them.
TEST_F(DrawingFiles, AProgramThatLinksNoFilesWritesThemInPlace)
{
    const std::string fresh = folder.Path("fresh.qvx");
    for (const uint16_t version : kVersions) {
        WriteRecordFile(path, {{40, "old"}});
        // Saves in a child where links are forbidden. It gives 0 for a saved file, 2 for a save
        // that failed and 1 if the load did. A sync count of zero leaves the disk without a limit.
        const auto save = [&](const std::string& target, int syncs = 0) {
            return WaitFor(StartProcess([&] {
                CDrawingDoc drawing;
                drawing.SetPath(path.c_str());
                if (!drawing.Load()) _exit(1);
                drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
                signal(SIGXFSZ, SIG_IGN);
                mayLink = false;
                syncsLeft = syncs;
                const bool isSaved = drawing.Save(RECORD_RAW_BODY, target.c_str());
                drawing.ReleaseWorkingCopy();
                if (!isSaved) _exit(2);
            }));
        };
        for (const std::string& target : {path, fresh}) {
            EXPECT_EQ(save(target), 0);
            CDrawingDoc saved;
            saved.SetPath(target.c_str());
            EXPECT_TRUE(saved.Load());
        }
        std::filesystem::remove(fresh);
        // The new file is written under its own name here, as it can't be linked there when done.
        // If the disk fills up on the way, the save has to remove it again, and the count shows
        // that it does.
        EXPECT_EQ(save(fresh, 1), 2) << "the disk is full then";
        EXPECT_EQ(folder.CountFiles(), 1u);

        // Another process saves to the new file before this one can lock it, and goes on with it.
        Descriptor other;
        // Runs at each lock of the child until the new file exists. Then it takes the lock before
        // the save can, and writes its own text. Until the file is there, it sets itself again.
        const std::function<void()> saveFirst = [&] {
            other = Descriptor(fresh, O_RDWR);
            if (!other) {
                beforeLock = saveFirst;
            } else if (other.Lock(LOCK_EX)) {
                WriteWholeFile(fresh, "of another process");
            }
        };
        beforeLock = saveFirst;
        EXPECT_EQ(save(fresh), 2);
        // The child used up its own copy of the hook. The one in this process is still set and
        // would run at the next lock here.
        beforeLock = nullptr;
        EXPECT_EQ(ReadWholeFile(fresh), "of another process");
        std::filesystem::remove(fresh);

        constexpr char kList[] = "system.posix_acl_access";
        constexpr auto kPrivate = std::filesystem::perms(0600);
        std::filesystem::permissions(path, kPrivate);
        const std::string wanted = MakeAccessList(6);
        if (version != kVersions[0]) // not everywhere
            setxattr(path.c_str(), kList, wanted.data(), wanted.size(), 0);
        const std::string list = GetAttribute(path, kList);
        constexpr gid_t kNobody = 65534;
        EXPECT_TRUE(geteuid() != 0 || chown(path.c_str(), uid_t(-1), kNobody) == 0);
        struct stat info, after;
        stat(path.c_str(), &info);
        // The file disappears from its path in the middle of the save. What is made in its place
        // has to get the mode, group and list of the old one, although that is now elsewhere. The
        // count of two is the new file and the one moved away.
        beforeSync = [&] { std::filesystem::rename(path, fresh); };
        EXPECT_EQ(save(path), 0) << "another process has moved the old file away";
        beforeSync = nullptr;
        stat(path.c_str(), &after);
        EXPECT_EQ(after.st_mode, info.st_mode);
        EXPECT_EQ(after.st_gid, info.st_gid);
        EXPECT_EQ(GetAttribute(path, kList), list);
        EXPECT_EQ(folder.CountFiles(), 2u);
        std::filesystem::remove(fresh);
    }
}

TEST_F(DrawingFiles, AFileThatAContainerHasFromItsHostIsWrittenInPlace)
{
    const std::string ofHost = folder.Path("host.qvx");
    WriteRecordFile(path, {{40, "old"}});
    WriteRecordFile(ofHost, {{40, "of the host"}});
    const std::string before = ReadWholeFile(ofHost);
    constexpr int kNotAllowed = 77;
    const int result = WaitFor(StartProcess([&] {
        // The child gets its own view of the mounts, made private so that nothing reaches the
        // system's. In it the host's file lies over the drawing. A file that is a mount point
        // can't be replaced by a rename, so the save must write into it. The mount ends with the
        // child.
        if (unshare(CLONE_NEWNS) != 0 ||
            mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
            mount(ofHost.c_str(), path.c_str(), nullptr, MS_BIND, nullptr) != 0) {
            _exit(kNotAllowed);
        }
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        if (!drawing.Load() || !drawing.Save(RECORD_RAW_BODY)) _exit(1);
        drawing.ReleaseWorkingCopy();
    }));
    // Not every user may mount, and the child says so with a code of its own that no failed save
    // gives.
    if (result == kNotAllowed) GTEST_SKIP() << "no mounts here";
    EXPECT_EQ(result, 0);
    EXPECT_NE(ReadWholeFile(ofHost), before);
}

TEST_F(DrawingFiles, AKilledSaveLeavesTheOldFileOrTheNewOne)
{
    for (int round = 0; round < 24; ++round) {
        std::filesystem::remove(path);
        WriteRecordFile(path, kOldAndNew[0]);
        const std::string other = folder.Path("other.qvx"), twin = folder.Path("twin.qvx");
        std::filesystem::remove(twin);
        if (round % 2) std::filesystem::create_hard_link(path, twin); // so it is written over
        WriteRecordFile(other, kOldAndNew[1]);
        int started[2];
        ASSERT_EQ(pipe(started), 0);
        const pid_t child = StartProcess([&] {
            CDrawingDoc drawings[2];
            for (int i = 0; i < 2; ++i) {
                drawings[i].SetPath((i == 0 ? path : other).c_str());
                if (!drawings[i].Load()) _exit(1);
                // The drawings save to the same path in turn. Each has to let go of the file
                // before the other can have it, here and after each save below.
                drawings[i].ReleaseWorkingCopy();
                drawings[i].SetPath(path.c_str());
                drawings[i].properties.SetNumber(PROPID_FORMAT_VERSION, round % 3 == 0   ? 0x200
                                                                        : round % 3 == 1 ? 0x300
                                                                                         : 0x500);
            }
            if (write(started[1], "", 1) != 1) _exit(1);
            // Saves without end, so that the kill falls into some save or between two. The child
            // leaves this loop by itself only if a save fails.
            for (int i = 1;; i = 1 - i) {
                if (!drawings[i].Save(RECORD_RAW_BODY)) _exit(2);
                drawings[i].ReleaseWorkingCopy();
            }
        });
        char byte;
        EXPECT_EQ(read(started[0], &byte, 1), 1);
        // The delay grows by 0.7 ms a round, from none to 16.1 ms, and so the kills hit different
        // moments.
        std::this_thread::sleep_for(std::chrono::microseconds(round * 700));
        kill(child, SIGKILL);
        // -1 says that the signal ended the child. An exit code would mean that a load or save had
        // failed before.
        EXPECT_EQ(WaitFor(child), -1);
        close(started[0]);
        close(started[1]);

        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        const Contents found = ContentsOf(drawing);
        EXPECT_TRUE(found == kOldAndNew[0] || found == kOldAndNew[1]);
        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
        EXPECT_FALSE(IsHalfWritten(path));
        // The larger drawing has 400001 bytes of content. A second one left behind it after
        // writing over would bring the file well above this limit.
        EXPECT_LT(std::filesystem::file_size(path), 500000u); // nothing stays behind the drawing
    }
    // The next process sweeps the folders. This one does so again under other names.
    std::filesystem::remove(folder.Path("twin.qvx"));
    const std::string left = folder.Path("./drawing.qvx");
    setenv("TMPDIR", temporary.Path(".").c_str(), 1);
    CDrawingDoc next;
    next.SetPath(left.c_str());
    EXPECT_TRUE(next.Load());
    EXPECT_TRUE(next.Save(RECORD_RAW_BODY));
    // The copy and the lock of this drawing are all that is left, whatever the 24 killed children
    // had there. The folder likewise holds only the drawing and the other file that the rounds
    // loaded from.
    EXPECT_EQ(temporary.CountFiles(), 2u);
    EXPECT_EQ(folder.CountFiles(), 2u);
}

TEST_F(DrawingFiles, OnlyCopiesThatNobodyUsesAreSweptAway)
{
    WriteRecordFile(path, {{40, "bytes"}});
    const std::string ofUser = temporary.Path("qvx-working-");
    // These begin like the names of working copies but go on in ways that a sweep must leave
    // alone. The last one is empty.
    const std::pair<const char*, const char*> kOfUser[] = {
        {"copy.qvx", "bytes"}, {"poster", "bytes"}, {"report.tmp", "bytes"}, {"a1.qvx", ""}};
    for (const auto& [name, bytes] : kOfUser)
        WriteWholeFile(ofUser + name, bytes);
    constexpr size_t kCount = std::size(kOfUser);
    int started[2];
    ASSERT_EQ(pipe(started), 0);
    const pid_t child = StartProcess([&] {
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        if (!drawing.Load() || write(started[1], "", 1) != 1) _exit(1);
        pause();
    });
    char byte;
    // Waits until the child has loaded its drawing and so has its copy and lock in the folder.
    EXPECT_EQ(read(started[0], &byte, 1), 1);
    // Loads with another spelling of the same folder, so that it is swept once more. The files are
    // counted while the drawing is still open, and two of them are its own.
    const auto countAfterLoad = [&](const char* name) {
        setenv("TMPDIR", temporary.Path(name).c_str(), 1);
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        EXPECT_TRUE(drawing.Load());
        return temporary.CountFiles();
    };
    // The four files of the user, two of the waiting child and two of this drawing make 8. The
    // child's are in use and stay.
    EXPECT_EQ(countAfterLoad("."), kCount + 4);
    kill(child, SIGKILL);
    WaitFor(child);
    // With the child dead, its two files go at the next load, and 6 are left: the user's four and
    // this drawing's two.
    EXPECT_EQ(countAfterLoad("./."), kCount + 2);
    for (const auto& [name, bytes] : kOfUser)
        EXPECT_TRUE(std::filesystem::remove(ofUser + name)) << name;
    close(started[0]);
    close(started[1]);
}

} // namespace
