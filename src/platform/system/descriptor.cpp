// Both the layer's handles and the drawings' own files end here.
#include "platform/system/descriptor.h"

#include "platform/platform.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <linux/fs.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

struct ErrorPair {
    int system;
    uint32_t error;
};
// FailWithErrno takes the first pair that fits errno. A number without a pair, such as EACCES,
// ends as ERROR_ACCESS_DENIED.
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

// Holes stay holes in a new file. False: there are no data behind `at`.
bool FindData(int source, off_t& at)
{
    // SEEK_DATA also moves the source's position, so CopyTo has to set it again before it reads.
    // After an error other than ENXIO `at` stays as it was, and the copy goes on from there.
    const off_t data = lseek(source, at, SEEK_DATA);
    if (data < 0) return errno != ENXIO; // ENXIO: nothing but a hole; else all of it is read
    at = data;
    return true;
}

int Open(const std::string& path, int flags, mode_t mode)
{
    for (;;) {
        const int file = open(path.c_str(), flags | O_CLOEXEC, mode);
        if (file >= 0 || errno != EINTR) return file;
    }
}

} // namespace

// Services close the standard streams. A file with one of their numbers would get what the host
// prints.
Descriptor::Descriptor(int opened) : number(opened)
{
    if (opened < 0 || opened > STDERR_FILENO) return;
    // Gives the lowest free number from 3 on. If that fails, number is -1 and the object holds no
    // file; the first number is closed either way.
    number = fcntl(opened, F_DUPFD_CLOEXEC, STDERR_FILENO + 1);
    close(opened);
}

Descriptor::Descriptor(const std::string& path, int flags, mode_t mode)
    : Descriptor(Open(path, flags, mode))
{
}

bool Descriptor::Close()
{
    // Given up before the close, so that the destructor or a second Close cannot hit another file
    // that has got the same number since.
    const int closed = std::exchange(number, -1);
    return closed < 0 || close(closed) == 0 || errno == EINTR;
}

bool Descriptor::Lock(int how)
{
    const auto lock = [&] { return flock(number, how | LOCK_NB) == 0; };
    if (lock()) return true;
    if (errno == EBADF) { // NFS
        // An exclusive lock there needs a file open for writing. The move swaps the two, so the
        // old descriptor is closed with `writable` at the end of this block.
        Descriptor writable("/proc/self/fd/" + std::to_string(number), O_RDWR | O_NONBLOCK);
        if (writable) *this = std::move(writable);
        if (lock()) return true;
    }
    return errno != EWOULDBLOCK;
}

bool Descriptor::CopyTo(const Descriptor& other) const
{
    struct stat info, otherInfo;
    if (fstat(number, &info) != 0 || fstat(other.number, &otherInfo) != 0) return FailWithErrno();
    // Holes may be skipped just in an empty file, where bytes never written read as zero; in a
    // longer one the old bytes would show through.
    const bool isFile = S_ISREG(otherInfo.st_mode), isNew = isFile && otherInfo.st_size == 0;
    if (isNew && ioctl(other.number, FICLONE, number) == 0) return true; // shares the blocks

    std::array<uint8_t, 65536> buffer;
    off_t at = 0;
    for (;;) {
        if (isNew && !FindData(number, at)) break;
        const bool isPlaced = lseek(number, at, SEEK_SET) == at &&
                              (!isFile || lseek(other.number, at, SEEK_SET) == at);
        if (!isPlaced) return FailWithErrno();
        size_t got = 0, put = 0;
        if (!MoveAll(read, number, buffer.data(), buffer.size(), got)) return false;
        if (got == 0) break;
        if (!MoveAll(write, other.number, buffer.data(), got, put) || put < got) return false;
        at += off_t(got);
    }
    // Adds a hole at the end, or cuts what a longer target had. If a source of 1048576 bytes has
    // data in its first 65536 alone, the loop ends after one round and this sets the full length.
    return !isFile || ftruncate(other.number, std::max(at, info.st_size)) == 0 || FailWithErrno();
}

std::string NativePath(const char* path)
{
    std::string native = path ? path : "";
    for (char* at = native.data(); *at; at = CharNextA(at)) {
        if (*at == '\\') *at = '/';
    }
    return native;
}

std::string AbsolutePath(const char* path)
{
    const std::string native = NativePath(path);
    std::error_code error;
    const std::filesystem::path absolute = std::filesystem::absolute(native, error);
    return error ? native : absolute.string();
}

std::string RealPath(const char* path)
{
    const std::string native = NativePath(path);
    char real[PATH_MAX];
    // realpath fails for a name that does not exist yet; such a name is used as it stands.
    return realpath(native.c_str(), real) ? real : native;
}

bool FailWithErrno()
{
    const auto pair = std::find_if(std::begin(kErrors), std::end(kErrors),
                                   [](const ErrorPair& pair) { return pair.system == errno; });
    SetLastError(pair != std::end(kErrors) ? pair->error : uint32_t{ERROR_ACCESS_DENIED});
    return false;
}

bool FailWithErrno(const std::string& path)
{
    const size_t slash = path.rfind('/');
    // ENOENT is the one error that leaves open what is missing. A slash at 0 means a file right in
    // the root, whose folder need not be looked for. errno is tested first because access may
    // change it.
    if (errno != ENOENT || slash == std::string::npos || slash == 0) return FailWithErrno();
    const bool hasFolder = access(path.substr(0, slash).c_str(), F_OK) == 0;
    SetLastError(hasFolder ? ERROR_FILE_NOT_FOUND : ERROR_PATH_NOT_FOUND);
    return false;
}
