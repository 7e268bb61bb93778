// Files behind handles, opened with advisory locks; whole files copied, renamed and deleted; and
// temporary files.
#include "platform/system/descriptor.h"

#include "platform/system/handle_table.h"
#include "platform/system/temporary_file.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <linux/fs.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace
{

// Answers false, so that a call can set its error and return in one expression.
bool Fail(uint32_t error)
{
    SetLastError(error);
    return false;
}

class File final : public HandleObject
{
public:
    static constexpr HandleKind kKind = HandleKind::File;
    explicit File(Descriptor descriptor) : HandleObject(kKind), descriptor(std::move(descriptor)) {}

    // Holes have no end: a file that is small on disk could fill the memory. False: more of them
    // has been read than anybody needs.
    bool CountHole(size_t size)
    {
        // 64 MiB, added up over all reads through this handle. With reads of 65536 bytes from
        // holes, 1024 pass and the next one fails.
        constexpr uint64_t kMostRead = 1 << 26;
        const int file = descriptor.Number();
        // Expects the position right behind the `size` bytes just read. If the first data from
        // their start lie at `end` or later, or there are none (ENXIO), the whole read came from a
        // hole; a read that is partly data does not count.
        const off_t end = lseek(file, 0, SEEK_CUR),
                    data = lseek(file, end - off_t(size), SEEK_DATA);
        if (data >= end || (data < 0 && errno == ENXIO)) readFromHoles += size;
        // The search for data moved the position; without this the next read would start in the
        // wrong place.
        return lseek(file, end, SEEK_SET) == end && readFromHoles <= kMostRead;
    }

    Descriptor descriptor;

private:
    uint64_t readFromHoles = 0;
};

// The system's file behind a handle, -1 for anything else.
int NumberOf(HANDLE handle)
{
    const File* file = HandleFindAs<File>(handle);
    return file ? file->descriptor.Number() : -1;
}

} // namespace

HANDLE CreateFileA(const char* path, uint32_t access, uint32_t share, void*, uint32_t disposition,
                   uint32_t, HANDLE)
{
    // Emptying needs a file open for writing, even when the caller asked for reading alone;
    // GENERIC_READ with CREATE_ALWAYS thus gives O_RDWR. O_TRUNC is not among the flags because it
    // would empty the file before the lock is held.
    const bool isEmptied = disposition == CREATE_ALWAYS;
    const bool writes = access & GENERIC_WRITE || isEmptied;
    int flags = !writes ? O_RDONLY : access & GENERIC_READ ? O_RDWR : O_WRONLY;
    if (disposition != OPEN_EXISTING) flags |= O_CREAT;
    if (disposition == CREATE_NEW) flags |= O_EXCL;

    const std::string native = NativePath(path);
    Descriptor file(native, flags | O_NONBLOCK); // a pipe would wait for its other end
    struct stat info;
    if (!file || fstat(file.Number(), &info) != 0) {
        FailWithErrno(native);
        return INVALID_HANDLE_VALUE;
    }
    // Whoever reads goes to and fro in the file.
    if (S_ISDIR(info.st_mode) || (!writes && !S_ISREG(info.st_mode))) {
        SetLastError(ERROR_ACCESS_DENIED);
        return INVALID_HANDLE_VALUE;
    }
    // Readers share the lock and a writer has it alone. A caller that allows FILE_SHARE_WRITE
    // takes no lock and is not stopped by one.
    if (!(share & FILE_SHARE_WRITE) && !file.Lock(writes ? LOCK_EX : LOCK_SH)) {
        SetLastError(ERROR_SHARING_VIOLATION);
        return INVALID_HANDLE_VALUE;
    }
    // Only now, when nobody else holds the file.
    if (isEmptied && info.st_size > 0 && ftruncate(file.Number(), 0) != 0) {
        FailWithErrno();
        return INVALID_HANDLE_VALUE;
    }
    const HANDLE handle = HandleMake(std::make_unique<File>(std::move(file)));
    return handle ? handle : INVALID_HANDLE_VALUE;
}

int ReadFile(HANDLE handle, void* data, uint32_t size, uint32_t* done, void*)
{
    if (done) *done = 0;
    constexpr size_t kSmall = 4096; // no file is made of smaller holes
    File* const file = HandleFindAs<File>(handle);
    if (!file || (!data && size > 0)) return 0;
    size_t moved = 0;
    const bool isRead =
        MoveAll(read, file->descriptor.Number(), static_cast<uint8_t*>(data), size, moved);
    if (done) *done = uint32_t(moved);
    // The end of the file is no failure: the call succeeds with fewer bytes, or 0, in `done`.
    // Short reads skip the hole count and its three seeks. When the count fails, `done` still
    // tells what was read.
    return isRead && (moved < kSmall || file->CountHole(moved) || Fail(ERROR_NOT_READY));
}

int WriteFile(HANDLE handle, const void* data, uint32_t size, uint32_t* done, void*)
{
    if (done) *done = 0;
    const int file = NumberOf(handle);
    if (file < 0 || (!data && size > 0)) return 0;
    size_t moved = 0;
    const bool isWritten = MoveAll(write, file, static_cast<const uint8_t*>(data), size, moved);
    if (done) *done = uint32_t(moved);
    // MoveAll also answers true when write moves nothing, so the count has to be compared as well.
    return isWritten && moved == size;
}

int64_t SetFilePointer(HANDLE handle, int64_t offset, uint32_t origin)
{
    // Lets `origin` go to lseek unchanged. The test against FILE_END keeps out Linux's further
    // origins, such as SEEK_DATA.
    static_assert(FILE_BEGIN == SEEK_SET && FILE_CURRENT == SEEK_CUR && FILE_END == SEEK_END);
    const int file = NumberOf(handle);
    if (file < 0 || origin > FILE_END) return -1;
    const off_t position = lseek(file, offset, int(origin));
    if (position < 0) FailWithErrno();
    return position;
}

int64_t GetFileSize(HANDLE handle)
{
    struct stat info;
    const int file = NumberOf(handle);
    return file >= 0 && fstat(file, &info) == 0 ? info.st_size : -1;
}

int FlushFileBuffers(HANDLE handle)
{
    const int file = NumberOf(handle);
    return file >= 0 && (fsync(file) == 0 || FailWithErrno());
}

int CloseHandle(HANDLE handle)
{
    // Leaves handles of another kind in the table, and makes the cast below valid.
    if (NumberOf(handle) < 0) return 0;
    const std::unique_ptr<HandleObject> file = HandleTake(handle);
    // Closed here and not by the destructor, which would lose the news that the last data were not
    // written. The destructor then finds -1 and does nothing.
    return file && (static_cast<File&>(*file).descriptor.Close() || FailWithErrno());
}

int CopyFileA(const char* from, const char* to, int failIfExists)
{
    const std::string sourcePath = NativePath(from), targetPath = NativePath(to);
    const Descriptor source(sourcePath, O_RDONLY);
    struct stat sourceInfo, targetInfo;
    if (!source || fstat(source.Number(), &sourceInfo) != 0) return FailWithErrno(sourcePath);
    if (S_ISDIR(sourceInfo.st_mode)) return Fail(ERROR_ACCESS_DENIED);

    // O_EXCL tells whether this call made the file, and so whether a failed copy may delete it. An
    // existing target is opened in a second step, unless failIfExists lets EEXIST become
    // ERROR_FILE_EXISTS.
    Descriptor target(targetPath, O_WRONLY | O_CREAT | O_EXCL);
    const bool isNew = bool(target);
    if (!isNew && errno == EEXIST && !failIfExists) {
        target = Descriptor(targetPath, O_WRONLY | O_CREAT);
    }
    if (!target || fstat(target.Number(), &targetInfo) != 0) return FailWithErrno(targetPath);
    // The same device and inode mean one file, perhaps under two names or through a link. This has
    // to be known before the target is emptied, or the source would be lost.
    const bool isSource =
        sourceInfo.st_dev == targetInfo.st_dev && sourceInfo.st_ino == targetInfo.st_ino;
    if (isSource || !target.Lock(LOCK_EX)) return Fail(ERROR_SHARING_VIOLATION);

    // Emptied under the lock and before CopyTo, which then finds a length of 0 and can share
    // blocks or keep holes.
    bool isCopied =
        (targetInfo.st_size == 0 || ftruncate(target.Number(), 0) == 0 || FailWithErrno()) &&
        source.CopyTo(target);
    // An error of the copy itself is kept; the close sets one just when everything before it went
    // well.
    if (!target.Close() && isCopied) isCopied = FailWithErrno();
    if (!isCopied && isNew) unlink(targetPath.c_str());
    return isCopied;
}

int MoveFileA(const char* from, const char* to)
{
    const std::string source = NativePath(from), target = NativePath(to);
    if (rename(source.c_str(), target.c_str()) == 0) return 1;
    // access may change errno, so it is put back for FailWithErrno. If the source exists, a
    // missing name must be on the target's side, and the target's folder is the one to look for.
    const int error = errno;
    const bool hasSource = access(source.c_str(), F_OK) == 0;
    errno = error;
    return FailWithErrno(hasSource ? target : source);
}

int DeleteFileA(const char* path)
{
    const std::string native = NativePath(path);
    return unlink(native.c_str()) == 0 || FailWithErrno(native);
}

int SetFileAttributesA(const char* path, uint32_t attributes)
{
    const std::string native = NativePath(path);
    struct stat info;
    if (stat(native.c_str(), &info) != 0) return FailWithErrno(native);
    // The one change made is to give the user back the right to write. Other attributes are
    // accepted without effect.
    if (!(attributes & FILE_ATTRIBUTE_NORMAL) || info.st_mode & S_IWUSR) return 1;
    // The mask takes off the bits of the file's type: 0100444 becomes 0644.
    return chmod(native.c_str(), (info.st_mode | S_IWUSR) & 07777) == 0 || FailWithErrno();
}

uint32_t GetTempPathA(uint32_t size, char* path)
{
    const char* const chosen = std::getenv("TMPDIR");
    std::string folder = chosen && *chosen ? chosen : "/tmp";
    if (folder.back() != '/') folder += '/';
    // The NUL needs a byte too: "/tmp/" has 5 letters and needs a size of 6. The answer is the
    // length without it.
    if (!path || folder.size() >= size) return 0;
    std::memcpy(path, folder.c_str(), folder.size() + 1);
    return uint32_t(folder.size());
}

uint32_t GetTempFileNameA(const char* folder, const char* prefix, uint32_t, char* path)
{
    // The caller's buffer must hold 260 bytes, as no size is passed. Folder and prefix together
    // may have at most 249, since 249 + 10 is still below 260.
    constexpr size_t kLongestPath = 260, kAdded = 10; // with the NUL
    if (!folder || !path) return 0;
    std::string name = NativePath(folder);
    if (!name.empty() && name.back() != '/') name += '/';
    name += prefix ? prefix : "";
    if (name.size() + kAdded >= kLongestPath) return Fail(ERROR_PATH_NOT_FOUND);
    name = MakeTemporaryFile(name);
    // An empty name stands for failure; its NUL is still copied, so `path` is then an empty
    // string.
    std::memcpy(path, name.c_str(), name.size() + 1);
    return !name.empty();
}
