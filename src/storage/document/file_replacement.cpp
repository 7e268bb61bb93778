#include "storage/document/file_replacement.h"

#include "platform/platform.h"
#include "storage/document/file_overwriting.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <linux/limits.h>
#include <linux/magic.h>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <vector>

namespace
{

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

// Desktops show folders of other machines in this way. Each file that is open there may take one of
// very few connections, and who finds none waits for ever.
bool IsInNetworkPlace(const Descriptor& file)
{
    struct stat info;
    if (fstat(file.Number(), &info) != 0) return false;
    const std::string device =
        ' ' + std::to_string(major(info.st_dev)) + ':' + std::to_string(minor(info.st_dev)) + ' ';
    const Descriptor mounts("/proc/self/mountinfo", O_RDONLY);
    std::string lines;
    for (size_t size = 0; size == lines.size();) { // there may be very many
        lines.resize(size + 65536);
        if (!mounts || !MoveAll(read, mounts.Number(), lines.data(), lines.size(), size))
            return false;
    }
    const size_t at = std::min(lines.find(device), lines.size());
    return lines.substr(at, lines.find('\n', at) - at).find(" fuse.gvfsd-fuse ") != lines.npos;
}

// Some network folders take a file's bytes only once, from the first to the last. In those of
// desktops opening a file again would even end that.
bool CanBeChanged(const CTemporaryFile& file)
{
    if (IsInNetworkPlace(file.GetFile())) return false;
    const Descriptor again(file.GetPath(), O_WRONLY);
    return pwrite(again.Number(), "", 1, 0) == 1 && ftruncate(again.Number(), 0) == 0;
}

constexpr char kAccessList[] = "system.posix_acl_access";

// Copies the owner, permissions, access lists and other attributes. False: they can't be kept. Some
// folders say that they keep them, and don't.
bool CopyPermissions(const Descriptor& from, const Descriptor& to)
{
    struct stat info, own;
    const auto isOwned = [&] {
        return fstat(to.Number(), &own) == 0 && own.st_uid == info.st_uid &&
               own.st_gid == info.st_gid;
    };
    if (fstat(from.Number(), &info) != 0) return false;
    if (!isOwned() && fchown(to.Number(), info.st_uid, info.st_gid) != 0) return false;
    fremovexattr(to.Number(), kAccessList); // which came from the folder
    const bool isAllowed = fchmod(to.Number(), info.st_mode & 07777) == 0
                               ? isOwned() && own.st_mode == info.st_mode
                               : errno == EOPNOTSUPP;
    if (!isAllowed) return false;

    constexpr std::string_view kAccessLists = "system."; // network file systems have their own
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

// Where the system knows no such lists, those of another machine may count all the same.
bool HasNoAccessList(const Descriptor& file)
{
    return fgetxattr(file.Number(), kAccessList, nullptr, 0) < 0 && errno == ENODATA;
}

// For a new owner: the group and all others may do what they could. Where the group is another one,
// too, they may do what both could. An access list would give the permissions another meaning.
void CopyRightsOfOthers(const Descriptor& from, const Descriptor& to)
{
    struct stat info, own;
    mode_t rights = 0;
    fremovexattr(to.Number(), kAccessList); // which came from the folder
    if (fstat(from.Number(), &info) == 0 && HasNoAccessList(from) && HasNoAccessList(to)) {
        const bool isOfGroup = fchown(to.Number(), uid_t(-1), info.st_gid) == 0 &&
                               fstat(to.Number(), &own) == 0 && own.st_gid == info.st_gid;
        const mode_t ofBoth = info.st_mode >> 3 & info.st_mode & 07;
        rights = isOfGroup ? info.st_mode & 0777 : (info.st_mode & 0700) | ofBoth << 3 | ofBoth;
    }
    fchmod(to.Number(), Descriptor::kUserAlone | rights);
}

// Opens a file that this program may write, for reading: whoever has a file open for writing counts
// as having changed it.
Descriptor OpenWritable(const std::string& path)
{
    Descriptor file(path, O_RDONLY | O_NONBLOCK);
    const bool isWritable = file && faccessat(AT_FDCWD, path.c_str(), W_OK, AT_EACCESS) == 0;
    return isWritable ? std::move(file) : Descriptor();
}

// The system's number for the kind of disk.
long GetDiskKind(const Descriptor& file)
{
    struct statfs system;
    return fstatfs(file.Number(), &system) == 0 ? system.f_type : 0;
}

// On such disks the name of a file tells where its bytes lie, and those of a replaced one are lost
// as soon as nobody has them open.
bool IsOnStick(const Descriptor& file)
{
    const long kind = GetDiskKind(file);
    return kind == MSDOS_SUPER_MAGIC || kind == EXFAT_SUPER_MAGIC;
}

// Not all file systems can do that with folders, and those of other machines need not. The kernel's
// own driver for NTFS writes names only with all else that waits for the disk.
bool FlushName(const Descriptor& file)
{
    constexpr long kNtfs = 0x7366746E;
    const bool isFlushed =
        (GetDiskKind(file) != kNtfs || syncfs(file.Number()) == 0) && fsync(file.Number()) == 0;
    return isFlushed || errno != EIO || FailWithErrno();
}

// False: another one has locked the file. On a share nobody does so for long.
bool LockAlone(Descriptor& file)
{
    return IsOnShare(file) || file.Lock(LOCK_EX);
}

bool FailToPlace(const std::string& target)
{
    if (errno == EEXIST) errno = EBUSY; // another process has just put its file there
    return FailWithErrno(target);
}

} // namespace

// ---- the lock ----

void CFileLock::Lock(const std::string& path)
{
    Descriptor wanted = OpenWritable(NativePath(path.c_str()));
    const bool isHeld = wanted && !IsInNetworkPlace(wanted) && LockAlone(wanted);
    Take(isHeld ? std::move(wanted) : Descriptor());
}

void CFileLock::Take(Descriptor&& locked)
{
    file = IsOnShare(locked) ? Descriptor() : Descriptor(std::move(locked));
}

Descriptor CFileLock::OpenAgain() const
{
    return Descriptor("/proc/self/fd/" + std::to_string(file.Number()), O_RDONLY | O_NONBLOCK);
}

bool CFileLock::Holds(const Descriptor& other) const
{
    struct stat held, info;
    return file && fstat(file.Number(), &held) == 0 && fstat(other.Number(), &info) == 0 &&
           IsSameFile(held, info);
}

// ---- the new file ----

bool CFileReplacement::Begin(const std::string& newTarget, bool isOwn)
{
    constexpr int kMostTries = 8;
    target = newTarget.empty() ? newTarget : FollowLinks(newTarget);
    for (int tries = 0; tries < kMostTries && !target.empty(); ++tries) {
        old = OpenWritable(NativePath(newTarget.c_str()));
        if (!old) {
            if (errno != ENOENT) return FailWithErrno(target);
            if (isOwn) old = lock.OpenAgain(); // it was deleted or moved away
            return Create();
        }
        const bool isHeld = lock.Holds(old) || LockAlone(old);
        if (!HasName(old, target)) continue; // another process may just have replaced it
        if (isHeld) return Create();
        SetLastError(ERROR_SHARING_VIOLATION);
        return false;
    }
    SetLastError(ERROR_FILE_NOT_FOUND);
    return false;
}

std::string CFileReplacement::GetFolder() const
{
    return isBeside ? FolderOf(target) : GetRoomyFolder();
}

bool CFileReplacement::Create()
{
    isBeside = CreateBeside();
    if (!isBeside) return old && written.CreateElsewhere(); // a new file can't be anywhere else
    if (CanBeChanged(written)) return true;
    isBeside = false;
    copy = std::move(written);
    isReplaced = bool(old);
    old = Descriptor(); // such folders have few files open at once
    return written.CreateElsewhere();
}

// With all that the old file has beside its bytes. False: only its own place will do.
bool CFileReplacement::CreateBeside()
{
    if (!old) return written.CreateBeside(target, Descriptor::kUsualMode);
    struct stat info;
    if (fstat(old.Number(), &info) != 0 || !S_ISREG(info.st_mode) || info.st_nlink > 1 ||
        IsMountedAlone(old) || IsOnShare(old)) {
        return false;
    }
    return written.CreateBeside(target, Descriptor::kUserAlone) &&
           CopyPermissions(old, written.GetFile());
}

// The lock is on the old file already, or on none where it would keep readers out.
bool CFileReplacement::WriteOver()
{
    const int ifMissing = IsOnShare(old) ? O_CREAT : 0;
    Descriptor file(target, O_RDWR | O_NONBLOCK | ifMissing);
    if (!file) return FailWithErrno(target);
    if (!WriteOverFile(file, Descriptor(written.GetPath(), O_RDONLY))) return false;
    if (!file.Close()) return FailWithErrno(target);
    if (!lock.Holds(old)) lock.Take(std::move(old));
    return true;
}

// A new file stays only when all of it is there, or another process has saved to it before it was
// locked. One that was moved away leaves it its permissions.
bool CFileReplacement::WriteNew()
{
    const Descriptor folder(FolderOf(target), O_RDONLY), moved = std::move(old);
    old = Descriptor(target, O_RDWR | O_CREAT | O_EXCL,
                     moved ? Descriptor::kUserAlone : Descriptor::kUsualMode);
    if (!old) return FailToPlace(target);
    if (moved && !CopyPermissions(moved, old)) CopyRightsOfOthers(moved, old);
    if (!old.Lock(LOCK_EX)) return FailToPlace(target);
    const bool isWritten = written.GetFile().CopyTo(old) &&
                           (fsync(old.Number()) == 0 || FailWithErrno()) && FlushName(folder);
    if (!isWritten && HasName(old, target)) unlink(target.c_str());
    if (isWritten) lock.Take(std::move(old));
    return isWritten;
}

// The new file is closed first: where a cloud has it, that sends it there. From then on it is
// locked, and nobody writes it before the document lets go. It is saved when its name is on the
// disk, too.
bool CFileReplacement::Replace()
{
    const bool isOnShare = IsOnShare(written.GetFile()), isOnStick = IsOnStick(written.GetFile());
    if (!written.Close()) return FailWithErrno(target);
    CFileLock placed;
    placed.Lock(written.GetPath());
    const Descriptor folder(FolderOf(target), O_RDONLY);
    const bool isThere = isReplaced || HasName(old, target);
    const bool wasHeld = isThere && lock.Holds(old);
    if (!isOnStick) old = Descriptor();
    if (wasHeld) lock.Release(); // not all folders can replace a file that is open
    if (!written.PutInPlaceOf(target, isThere)) {
        if (isOnShare && errno == EEXIST) return WriteOver();
        FailToPlace(target);
        if (wasHeld) lock.Lock(target);
        return false;
    }
    const bool isOnDisk = (!isOnStick || FlushName(placed.GetFile())) && FlushName(folder);
    if (isOnDisk || wasHeld) lock = std::move(placed);
    return isOnDisk;
}

bool CFileReplacement::Commit()
{
    if (copy.GetFile()) {
        if (!written.GetFile().CopyTo(copy.GetFile())) return false;
        written = std::move(copy);
        isBeside = true;
    }
    // Disks without a journal don't write later that a flushed file got a name.
    const bool isNamed = isBeside && written.TakeName(FolderOf(target));
    if (fsync(written.GetFile().Number()) != 0) return FailWithErrno(target);
    if (isNamed) return Replace();
    return HasName(old, target) || IsOnShare(old) ? WriteOver() : WriteNew();
}
