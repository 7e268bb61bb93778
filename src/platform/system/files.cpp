// Files behind handles, opened with advisory locks; whole files copied, renamed and deleted; and
// temporary files.
#include "platform/system/files.h"

#include "platform/system/handle_table.h"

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

constexpr mode_t kUsualMode = 0666;  // less what the user's mask takes away
constexpr size_t kLongestPath = 260; // of the callers' buffers, with the NUL

struct ErrorPair {
    int system;
    uint32_t error;
};
constexpr ErrorPair kErrors[] = {
    {ENOENT, ERROR_FILE_NOT_FOUND},
    {ENOTDIR, ERROR_PATH_NOT_FOUND},
    {ENAMETOOLONG, ERROR_PATH_NOT_FOUND},
    {ELOOP, ERROR_PATH_NOT_FOUND},
    {ENOMEM, ERROR_NOT_ENOUGH_MEMORY},
    {EROFS, ERROR_WRITE_PROTECT},
    {EIO, ERROR_NOT_READY},
    {ENXIO, ERROR_NOT_READY},
    {ENODEV, ERROR_NOT_READY},
    {ENOMEDIUM, ERROR_NOT_READY},
    {ESTALE, ERROR_NOT_READY},
    {EWOULDBLOCK, ERROR_SHARING_VIOLATION},
    {EBUSY, ERROR_SHARING_VIOLATION},
    {ETXTBSY, ERROR_SHARING_VIOLATION},
    {EEXIST, ERROR_FILE_EXISTS},
    {ENOSPC, ERROR_DISK_FULL},
    {EDQUOT, ERROR_DISK_FULL},
    {EFBIG, ERROR_DISK_FULL},
};

bool Fail(uint32_t error)
{
    SetLastError(error);
    return false;
}

// Turns errno into the thread's last error.
bool FailWithErrno()
{
    const auto pair = std::find_if(std::begin(kErrors), std::end(kErrors),
                                   [](const ErrorPair& pair) { return pair.system == errno; });
    return Fail(pair != std::end(kErrors) ? pair->error : ERROR_ACCESS_DENIED);
}

// An open file of the system.
class Descriptor
{
public:
    Descriptor() = default;
    Descriptor(const std::string& path, int flags)
    {
        do {
            number = open(path.c_str(), flags | O_CLOEXEC, kUsualMode);
        } while (number < 0 && errno == EINTR);
    }
    Descriptor(Descriptor&& other) noexcept : number(std::exchange(other.number, -1)) {}
    Descriptor& operator=(Descriptor&& other) noexcept
    {
        std::swap(number, other.number);
        return *this;
    }
    ~Descriptor() { Close(); }

    explicit operator bool() const { return number >= 0; }
    int Number() const { return number; }

    // False when the last data could not be written. An interrupted close has closed.
    bool Close()
    {
        const int closed = std::exchange(number, -1);
        return closed < 0 || close(closed) == 0 || errno == EINTR;
    }

private:
    int number = -1;
};

class File final : public HandleObject
{
public:
    static constexpr HandleKind kKind = HandleKind::File;
    explicit File(Descriptor descriptor) : HandleObject(kKind), descriptor(std::move(descriptor)) {}

    Descriptor descriptor;
};

// The system's file behind a handle, -1 for anything else.
int NumberOf(HANDLE handle)
{
    const File* file = HandleFindAs<File>(handle);
    return file ? file->descriptor.Number() : -1;
}

// Keeps others out until the file is closed. A file system without locks is used without them.
bool LockFile(const Descriptor& file, int how)
{
    return flock(file.Number(), how | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

// `move` is read or write; it is called until all bytes are moved or it answers 0.
template <class Move, class Bytes>
bool MoveAll(Move move, int file, Bytes* data, size_t size, size_t& done)
{
    while (done < size) {
        const ssize_t moved = move(file, data + done, size - done);
        if (moved == 0) break;
        if (moved > 0) {
            done += size_t(moved);
        } else if (errno != EINTR) {
            return FailWithErrno();
        }
    }
    return true;
}

bool CopyBytes(const Descriptor& from, const Descriptor& to)
{
    const int source = from.Number(), target = to.Number();
    if (ioctl(target, FICLONE, source) == 0) return true; // shares the blocks
    ssize_t copied;
    do {
        copied = copy_file_range(source, nullptr, target, nullptr, 1 << 30, 0);
    } while (copied > 0);
    // What is left when the file systems can't do that among themselves; else nothing.
    std::array<uint8_t, 65536> buffer;
    for (;;) {
        size_t got = 0, put = 0;
        if (!MoveAll(read, source, buffer.data(), buffer.size(), got)) return false;
        if (got == 0) return true;
        if (!MoveAll(write, target, buffer.data(), got, put) || put < got) return false;
    }
}

} // namespace

std::string NativePath(const char* path)
{
    std::string native = path ? path : "";
    for (char* at = native.data(); *at; at = CharNextA(at)) {
        if (*at == '\\') *at = '/';
    }
    return native;
}

bool FailWithErrno(const std::string& path)
{
    const size_t slash = path.rfind('/');
    if (errno != ENOENT || slash == std::string::npos || slash == 0) return FailWithErrno();
    const bool hasFolder = access(path.substr(0, slash).c_str(), F_OK) == 0;
    return Fail(hasFolder ? ERROR_FILE_NOT_FOUND : ERROR_PATH_NOT_FOUND);
}

HANDLE CreateFileA(const char* path, uint32_t access, uint32_t share, void*, uint32_t disposition,
                   uint32_t, HANDLE)
{
    const bool isEmptied = disposition == CREATE_ALWAYS;
    const bool writes = access & GENERIC_WRITE || isEmptied;
    int flags = !writes ? O_RDONLY : access & GENERIC_READ ? O_RDWR : O_WRONLY;
    if (disposition != OPEN_EXISTING) flags |= O_CREAT;
    if (disposition == CREATE_NEW) flags |= O_EXCL;

    const std::string native = NativePath(path);
    Descriptor file(native, flags);
    struct stat info;
    if (!file || fstat(file.Number(), &info) != 0) {
        FailWithErrno(native);
        return INVALID_HANDLE_VALUE;
    }
    if (S_ISDIR(info.st_mode)) {
        SetLastError(ERROR_ACCESS_DENIED);
        return INVALID_HANDLE_VALUE;
    }
    if (!(share & FILE_SHARE_WRITE) && !LockFile(file, writes ? LOCK_EX : LOCK_SH)) {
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
    const int file = NumberOf(handle);
    if (file < 0 || (!data && size > 0)) return 0;
    size_t moved = 0;
    const bool isRead = MoveAll(read, file, static_cast<uint8_t*>(data), size, moved);
    if (done) *done = uint32_t(moved);
    return isRead;
}

int WriteFile(HANDLE handle, const void* data, uint32_t size, uint32_t* done, void*)
{
    if (done) *done = 0;
    const int file = NumberOf(handle);
    if (file < 0 || (!data && size > 0)) return 0;
    size_t moved = 0;
    const bool isWritten = MoveAll(write, file, static_cast<const uint8_t*>(data), size, moved);
    if (done) *done = uint32_t(moved);
    return isWritten && moved == size;
}

int64_t SetFilePointer(HANDLE handle, int64_t offset, uint32_t origin)
{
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
    if (NumberOf(handle) < 0) return 0;
    const std::unique_ptr<HandleObject> file = HandleTake(handle);
    return file && (static_cast<File&>(*file).descriptor.Close() || FailWithErrno());
}

int CopyFileA(const char* from, const char* to, int failIfExists)
{
    const std::string sourcePath = NativePath(from), targetPath = NativePath(to);
    const Descriptor source(sourcePath, O_RDONLY);
    struct stat sourceInfo, targetInfo;
    if (!source || fstat(source.Number(), &sourceInfo) != 0) return FailWithErrno(sourcePath);
    if (S_ISDIR(sourceInfo.st_mode)) return Fail(ERROR_ACCESS_DENIED);

    Descriptor target(targetPath, O_WRONLY | O_CREAT | O_EXCL);
    const bool isNew = bool(target);
    if (!isNew && errno == EEXIST && !failIfExists) {
        target = Descriptor(targetPath, O_WRONLY | O_CREAT);
    }
    if (!target || fstat(target.Number(), &targetInfo) != 0) return FailWithErrno(targetPath);
    const bool isSource =
        sourceInfo.st_dev == targetInfo.st_dev && sourceInfo.st_ino == targetInfo.st_ino;
    if (isSource || !LockFile(target, LOCK_EX)) return Fail(ERROR_SHARING_VIOLATION);

    bool isCopied =
        (targetInfo.st_size == 0 || ftruncate(target.Number(), 0) == 0 || FailWithErrno()) &&
        CopyBytes(source, target);
    if (!target.Close() && isCopied) isCopied = FailWithErrno();
    if (!isCopied && isNew) unlink(targetPath.c_str());
    return isCopied;
}

int MoveFileA(const char* from, const char* to)
{
    const std::string source = NativePath(from), target = NativePath(to);
    if (rename(source.c_str(), target.c_str()) == 0) return 1;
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
    if (!(attributes & FILE_ATTRIBUTE_NORMAL) || info.st_mode & S_IWUSR) return 1;
    return chmod(native.c_str(), (info.st_mode | S_IWUSR) & 07777) == 0 || FailWithErrno();
}

uint32_t GetTempPathA(uint32_t size, char* path)
{
    const char* const chosen = std::getenv("TMPDIR");
    std::string folder = chosen && *chosen ? chosen : "/tmp";
    if (folder.back() != '/') folder += '/';
    if (!path || folder.size() >= size) return 0;
    std::memcpy(path, folder.c_str(), folder.size() + 1);
    return uint32_t(folder.size());
}

uint32_t GetTempFileNameA(const char* folder, const char* prefix, uint32_t, char* path)
{
    constexpr char kExtension[] = ".tmp";
    if (!folder || !path) return 0;
    std::string name = NativePath(folder);
    if (!name.empty() && name.back() != '/') name += '/';
    name += prefix ? prefix : "";
    name += std::string("XXXXXX") + kExtension;
    if (name.size() >= kLongestPath) return Fail(ERROR_PATH_NOT_FOUND);
    const int file = mkostemps(name.data(), sizeof kExtension - 1, O_CLOEXEC); // only the user's
    if (file < 0) return FailWithErrno(name);
    close(file);
    std::memcpy(path, name.c_str(), name.size() + 1);
    return 1;
}
