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
#include <span>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <vector>

namespace
{

// A file that is being written over begins with this. Behind it stands the name of its whole copy,
// for people alone: a file may name any other.
constexpr std::string_view kHalfWritten = "Half written. The whole drawing is in ";
constexpr size_t kHeadSize = 4096;

// Where the whole copy of a file stays while that is written over. The name follows from the file
// itself, whichever of its names leads to it. Empty: it can't be told.
std::string NameOfCopy(const Descriptor& file)
{
    struct stat info;
    struct statvfs system;
    if (fstat(file.Number(), &info) != 0 || fstatvfs(file.Number(), &system) != 0) return "";
    char name[80];
    std::snprintf(name, sizeof name, "qvx-%x-%lx-%lx.qvx", unsigned(geteuid()), system.f_fsid,
                  static_cast<unsigned long>(info.st_ino));
    return GetLastingFolder() + name;
}

bool IsHalfWritten(const Descriptor& file)
{
    std::array<char, kHalfWritten.size()> head;
    return pread(file.Number(), head.data(), head.size(), 0) == ssize_t(head.size()) &&
           std::ranges::equal(head, kHalfWritten);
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
    constexpr std::string_view accessLists = "system.";   // network file systems have their own
    fremovexattr(to.Number(), "system.posix_acl_access"); // which came from the folder
    std::vector<char> names(XATTR_LIST_MAX), value(XATTR_SIZE_MAX);
    const ssize_t length = flistxattr(from.Number(), names.data(), names.size());
    for (ssize_t at = 0; at < length; at += ssize_t(std::strlen(&names[at]) + 1)) {
        const char* const name = &names[at];
        const ssize_t size = fgetxattr(from.Number(), name, value.data(), value.size());
        const bool isSet =
            size >= 0 && fsetxattr(to.Number(), name, value.data(), size_t(size), 0) == 0;
        if (!isSet && std::string_view(name).starts_with(accessLists)) return false;
    }
    return true;
}

bool WriteHead(const Descriptor& file, std::span<const char> head)
{
    return pwrite(file.Number(), head.data(), head.size(), 0) == ssize_t(head.size()) &&
           fsync(file.Number()) == 0;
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
    return CreateBeside() || written.CreateLasting();
}

std::string CFileReplacement::FindFolder(const std::string& newTarget)
{
    if (!Begin(newTarget)) return "";
    return isBeside ? FolderOf(target) : GetLastingFolder();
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
    const std::string earlierCopy = old ? NameOfCopy(old) : ""; // that a killed save has left
    file.Lock(LOCK_EX);
    Descriptor placed = written.PutInPlaceOf(target);
    if (!placed) return false;
    lock.Take(std::move(placed));
    unlink(earlierCopy.c_str());
    return true;
}

// The room is there before a byte changes. Where the disk fails then, the old bytes come back, and
// where even they can't, the copy stays for the next load.
bool CFileReplacement::WriteOver()
{
    struct stat info, newInfo;
    const Descriptor& source = written.GetFile();
    if (fstat(old.Number(), &info) != 0 || fstat(source.Number(), &newInfo) != 0)
        return FailWithErrno(target);
    if (!S_ISREG(info.st_mode)) return source.CopyTo(old); // a device takes what it gets

    CTemporaryFile backup;
    if (!backup.CreateLasting() || !old.CopyTo(backup.GetFile())) return false;
    const std::string copy = NameOfCopy(old);
    const Descriptor whole = copy.empty() ? Descriptor() : written.PutInPlaceOf(copy);
    if (!whole) return false;
    fsync(Descriptor(FolderOf(copy), O_RDONLY).Number()); // the name too outlives a restart

    const off_t room = std::max<off_t>(newInfo.st_size, kHeadSize);
    const int error = posix_fallocate(old.Number(), 0, room);
    const bool isWritten = error == 0 && CopyOver(whole, copy);
    const bool isWhole = isWritten || (error != 0 ? ftruncate(old.Number(), info.st_size) == 0
                                                  : CopyOver(backup.GetFile(), copy));
    if (error != 0) errno = error;
    if (!isWritten) FailWithErrno(target);
    // What was half written before is so again.
    if (isWhole && !IsHalfWritten(old)) unlink(copy.c_str());
    if (isWritten && !lock.Holds(old)) lock.Take(std::move(old));
    return isWritten;
}

// The head comes last; until then the name of the copy stands in its place.
bool CFileReplacement::CopyOver(const Descriptor& source, const std::string& copy)
{
    std::array<char, kHeadSize> head{};
    std::ranges::copy(std::string(kHalfWritten) + copy, head.begin());
    if (!WriteHead(old, head) || !source.CopyTo(old, kHeadSize)) return false;
    const ssize_t size = pread(source.Number(), head.data(), head.size(), 0);
    return size >= 0 && WriteHead(old, std::span(head).first(size_t(size))) &&
           (size == ssize_t{kHeadSize} || ftruncate(old.Number(), size) == 0);
}

std::string FindWholeFile(const std::string& path)
{
    const Descriptor file(NativePath(path.c_str()), O_RDONLY | O_NONBLOCK);
    if (!file || !IsHalfWritten(file)) return path;
    const std::string copy = NameOfCopy(file);
    struct stat info; // others could have put something there
    const bool isOwn =
        lstat(copy.c_str(), &info) == 0 && S_ISREG(info.st_mode) && info.st_uid == geteuid();
    return isOwn ? copy : path;
}
