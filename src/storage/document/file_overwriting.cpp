#include "storage/document/file_overwriting.h"

#include "platform/platform.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <fcntl.h>
#include <linux/magic.h>
#include <optional>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <thread>
#include <unistd.h>

namespace
{

// A file that is being written over begins with this, and has its whole new drawing behind it.
constexpr char kHalfWritten[] = "Half written. The whole drawing has %lld bytes, from %lld on.";
constexpr off_t kBlockSize = 4096;
using Block = std::array<char, kBlockSize>;

struct PART {
    off_t start, size;
};

// Another machine may have changed the file just now: the system asks for the size only here.
off_t GetSize(const Descriptor& file)
{
    return lseek(file.Number(), 0, SEEK_END);
}

// Others who read or write a file on a share are done in a moment.
bool WaitForLock(const Descriptor& file, int how)
{
    constexpr int kMostTries = 600;
    constexpr std::chrono::milliseconds kPause(50);
    if (!IsOnShare(file)) return true;
    for (int tries = 0; flock(file.Number(), how | LOCK_NB) != 0; ++tries) {
        if (errno != EACCES && errno != EWOULDBLOCK) break; // there are no locks
        // When another process of this machine is just letting go, the system may refuse the lock
        // and keep it all the same: then nobody would get one any more.
        flock(file.Number(), LOCK_UN);
        if (tries == kMostTries) {
            SetLastError(ERROR_SHARING_VIOLATION);
            return false;
        }
        std::this_thread::sleep_for(kPause);
    }
    return true;
}

// Null for a file that is whole, or only says that it isn't. Holes could be larger than any disk.
std::optional<PART> FindWholePart(const Descriptor& file)
{
    std::array<char, 128> head{};
    long long size = 0, start = 0;
    const bool isHalfWritten = pread(file.Number(), head.data(), head.size() - 1, 0) > 0 &&
                               std::sscanf(head.data(), kHalfWritten, &size, &start) == 2;
    if (!isHalfWritten || size <= 0 || start <= 0 || start > GetSize(file) - size)
        return std::nullopt;
    const off_t hole = lseek(file.Number(), start, SEEK_HOLE); // negative: there are none here
    return hole < 0 || hole >= start + size ? std::optional(PART{start, size}) : std::nullopt;
}

bool CopyPart(const Descriptor& from, PART part, const Descriptor& to, off_t target)
{
    std::array<char, 65536> buffer;
    while (part.size > 0) {
        const auto wanted = size_t(std::min<off_t>(part.size, buffer.size()));
        const ssize_t got = pread(from.Number(), buffer.data(), wanted, part.start);
        const ssize_t put = got > 0 ? pwrite(to.Number(), buffer.data(), size_t(got), target) : got;
        if (put == 0 || (put < 0 && errno != EINTR)) return FailWithErrno();
        const off_t moved = std::max<ssize_t>(put, 0);
        part = {part.start + moved, part.size - moved};
        target += moved;
    }
    return true;
}

bool WriteBlock(const Descriptor& file, const Block& block, off_t at)
{
    return pwrite(file.Number(), block.data(), block.size(), at) == kBlockSize || FailWithErrno();
}

bool Flush(const Descriptor& file)
{
    return fsync(file.Number()) == 0 || FailWithErrno();
}

bool Cut(const Descriptor& file, off_t size)
{
    return ftruncate(file.Number(), size) == 0 || FailWithErrno();
}

// Puts the whole drawing behind the old one, which is still there after a failure.
bool WriteBehind(const Descriptor& file, const Descriptor& source, PART whole)
{
    errno = posix_fallocate(file.Number(), 0, whole.start + whole.size);
    return (errno == 0 || FailWithErrno()) &&
           CopyPart(source, {0, whole.size}, file, whole.start) && Flush(file);
}

// Copies the drawing to its place, the first block last. Until then that says where the whole one
// is. The zeros end the drawing for who reads it before the rest is cut off.
bool MoveToStart(const Descriptor& file, PART whole)
{
    const PART rest{whole.start + kBlockSize, whole.size - kBlockSize};
    const Block zeros{};
    Block first{};
    std::snprintf(first.data(), first.size(), kHalfWritten, static_cast<long long>(whole.size),
                  static_cast<long long>(whole.start));
    if (!WriteBlock(file, first, 0) || !Flush(file) || !CopyPart(file, rest, file, kBlockSize) ||
        !WriteBlock(file, zeros, std::max(whole.size, kBlockSize)) || !Flush(file)) {
        return false;
    }
    first = zeros;
    const auto size = size_t(std::min(whole.size, kBlockSize));
    return (pread(file.Number(), first.data(), size, whole.start) == ssize_t(size) ||
            FailWithErrno()) &&
           WriteBlock(file, first, 0) && Flush(file) && Cut(file, whole.size);
}

} // namespace

bool IsOnShare(const Descriptor& file)
{
    struct statfs system;
    if (fstatfs(file.Number(), &system) != 0) return false;
    const auto kind = uint32_t(system.f_type);
    return kind == SMB2_SUPER_MAGIC || kind == CIFS_SUPER_MAGIC;
}

// The zeros between the old drawing and the new one end that for other readers.
bool WriteOverFile(const Descriptor& file, const Descriptor& source)
{
    struct stat info;
    if (fstat(file.Number(), &info) != 0) return FailWithErrno();
    if (!S_ISREG(info.st_mode)) return source.CopyTo(file); // a device takes what it gets
    if (!WaitForLock(file, LOCK_EX)) return false;

    const off_t oldSize = GetSize(file), size = GetSize(source);
    if (oldSize < 0 || size < 0) return FailWithErrno();
    const PART whole{std::max(oldSize, size) + 2 * kBlockSize, size};
    if (WriteBehind(file, source, whole)) return MoveToStart(file, whole);
    Cut(file, oldSize);
    return false;
}

// The system lends one handle of a share to all in a process who open a file alike, and the lock
// ends when the first of them closes it. No one else asks for O_DSYNC.
CWholeFile::CWholeFile(const std::string& path)
    : file(NativePath(path.c_str()), O_RDONLY | O_NONBLOCK | O_DSYNC), path(path)
{
    const std::optional<PART> whole =
        file && WaitForLock(file, LOCK_SH) ? FindWholePart(file) : std::nullopt;
    const auto isCopied = [&](bool isCreated) {
        return isCreated && CopyPart(file, *whole, Descriptor(copy.Get(), O_WRONLY), 0);
    };
    if (whole && (isCopied(copy.Create()) || isCopied(copy.CreateIn(GetRoomyFolder()))))
        this->path = copy.Get();
    if (!IsOnShare(file)) file = Descriptor();
}
