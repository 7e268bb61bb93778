#include "storage/document/working_copy.h"

#include "platform/platform.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <linux/limits.h>
#include <optional>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <vector>

namespace
{

// A file that is being written over begins with this, and has its whole new drawing behind it.
constexpr char kHalfWritten[] = "Half written. The whole drawing has %lld bytes, from %lld on.";
constexpr off_t kBlockSize = 4096;
using Block = std::array<char, kBlockSize>;

struct PART {
    off_t start, size;
};

// Null for a file that is whole, or only says that it isn't. Holes could be larger than any disk.
std::optional<PART> FindWholePart(const Descriptor& file)
{
    std::array<char, 128> head{};
    long long size = 0, start = 0;
    struct stat info;
    const bool isHalfWritten = pread(file.Number(), head.data(), head.size() - 1, 0) > 0 &&
                               std::sscanf(head.data(), kHalfWritten, &size, &start) == 2;
    if (!isHalfWritten || fstat(file.Number(), &info) != 0 || size <= 0 || start <= 0 ||
        start > info.st_size - size) {
        return std::nullopt;
    }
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
    return pread(file.Number(), first.data(), size, whole.start) == ssize_t(size) &&
           WriteBlock(file, first, 0) && Flush(file) && Cut(file, whole.size);
}

// Finds the file itself, also where the last name is a link to one that isn't there yet.
std::string FollowLinks(const std::string& path)
{
    constexpr int kMostLinks = 40; // a ring of links is no file
    std::filesystem::path file = NativePath(path.c_str());
    std::error_code error;
    for (int i = 0; i < kMostLinks && std::filesystem::is_symlink(file, error); ++i)
        file = file.parent_path() / std::filesystem::read_symlink(file, error);
    return file.string();
}

bool IsSameFile(const struct stat& a, const struct stat& b)
{
    return a.st_dev == b.st_dev && a.st_ino == b.st_ino;
}

// False for a file that has lost its name, or never had one: only links of the system lead to it.
bool HasName(const Descriptor& file, const std::string& name)
{
    struct stat info, named;
    return fstat(file.Number(), &info) == 0 && stat(name.c_str(), &named) == 0 &&
           IsSameFile(info, named);
}

// Containers see single files of their host in this way. No other file can take the place.
bool IsMountedAlone(const Descriptor& file)
{
    struct statx info;
    return statx(file.Number(), "", AT_EMPTY_PATH, 0, &info) == 0 &&
           info.stx_attributes & STATX_ATTR_MOUNT_ROOT;
}

// Copies access lists and other attributes. False: a list can't be kept.
bool CopyAttributes(const Descriptor& from, const Descriptor& to)
{
    constexpr std::string_view kAccessLists = "system.";  // network file systems have their own
    fremovexattr(to.Number(), "system.posix_acl_access"); // which came from the folder
    std::vector<char> names(XATTR_LIST_MAX), value(XATTR_SIZE_MAX);
    const ssize_t length = flistxattr(from.Number(), names.data(), names.size());
    for (ssize_t at = 0; at < length; at += ssize_t(std::strlen(&names[at]) + 1)) {
        const char* const name = &names[at];
        const ssize_t size = fgetxattr(from.Number(), name, value.data(), value.size());
        const bool isSet =
            size >= 0 && fsetxattr(to.Number(), name, value.data(), size_t(size), 0) == 0;
        if (!isSet && std::string_view(name).starts_with(kAccessLists)) return false;
    }
    return true;
}

} // namespace

// ---- the lock ----

void CFileLock::Lock(const std::string& path)
{
    Descriptor wanted(NativePath(path.c_str()), O_RDWR | O_NONBLOCK);
    Take(wanted && wanted.Lock(LOCK_EX) ? std::move(wanted) : Descriptor());
}

bool CFileLock::Holds(const Descriptor& other) const
{
    struct stat held, info;
    return file && fstat(file.Number(), &held) == 0 && fstat(other.Number(), &info) == 0 &&
           IsSameFile(held, info);
}

// ---- the new file ----

bool CFileReplacement::Begin(const std::string& newTarget)
{
    if (newTarget.empty()) {
        SetLastError(ERROR_FILE_NOT_FOUND);
        return false;
    }
    target = FollowLinks(newTarget);
    old = Descriptor(NativePath(newTarget.c_str()), O_RDWR | O_NONBLOCK);
    if (!old) return errno == ENOENT ? CreateBeside() : FailWithErrno(target);
    if (!HasName(old, target)) {
        SetLastError(ERROR_FILE_NOT_FOUND);
        return false;
    }
    if (!lock.Holds(old) && !old.Lock(LOCK_EX)) {
        SetLastError(ERROR_SHARING_VIOLATION);
        return false;
    }
    return CreateBeside() || written.CreateElsewhere();
}

std::string CFileReplacement::FindFolder(const std::string& newTarget)
{
    if (!Begin(newTarget)) return "";
    return isBeside ? FolderOf(target) : GetRoomyFolder();
}

// With all that the old file has beside its bytes. False: only its own place will do.
bool CFileReplacement::CreateBeside()
{
    struct stat info;
    if (!old) return isBeside = written.CreateBeside(target);
    if (fstat(old.Number(), &info) != 0 || !S_ISREG(info.st_mode) || info.st_nlink > 1 ||
        IsMountedAlone(old)) {
        return false;
    }
    if (!written.CreateBeside(target)) return false;
    const Descriptor& file = written.GetFile();
    struct stat own;
    const bool isOwned = fstat(file.Number(), &own) == 0 &&
                         ((own.st_uid == info.st_uid && own.st_gid == info.st_gid) ||
                          fchown(file.Number(), info.st_uid, info.st_gid) == 0);
    return isBeside = isOwned && fchmod(file.Number(), info.st_mode & 07777) == 0 &&
                      CopyAttributes(old, file);
}

// From here on the lock is on the new file: nobody writes it before the document lets go.
bool CFileReplacement::Commit()
{
    const Descriptor& file = written.GetFile();
    if (fsync(file.Number()) != 0) return FailWithErrno(target);
    if (!isBeside) return WriteOver();
    file.Lock(LOCK_EX);
    Descriptor placed = written.PutInPlaceOf(target);
    if (!placed) return false;
    lock.Take(std::move(placed));
    return true;
}

// The zeros between the old drawing and the new one end that for other readers.
bool CFileReplacement::WriteOver()
{
    struct stat info, newInfo;
    const Descriptor& source = written.GetFile();
    if (fstat(old.Number(), &info) != 0 || fstat(source.Number(), &newInfo) != 0)
        return FailWithErrno(target);
    if (!S_ISREG(info.st_mode)) return source.CopyTo(old); // a device takes what it gets

    const off_t size = newInfo.st_size;
    const PART whole{std::max(info.st_size, size) + 2 * kBlockSize, size};
    if (!WriteBehind(old, source, whole)) {
        Cut(old, info.st_size);
        return false;
    }
    const bool isWritten = MoveToStart(old, whole);
    if (isWritten && !lock.Holds(old)) lock.Take(std::move(old));
    return isWritten;
}

std::string FindWholeFile(const std::string& path, CTemporaryPath& copy)
{
    const Descriptor file(NativePath(path.c_str()), O_RDONLY | O_NONBLOCK);
    const std::optional<PART> whole = file ? FindWholePart(file) : std::nullopt;
    const auto isCopied = [&](bool isCreated) {
        return isCreated && CopyPart(file, *whole, Descriptor(copy.Get(), O_WRONLY), 0);
    };
    return whole && (isCopied(copy.Create()) || isCopied(copy.CreateIn(GetRoomyFolder())))
               ? copy.Get()
               : path;
}
