#include "storage/document/working_copy.h"

#include "platform/platform.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <random>
#include <span>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

// Named temporary files: the prefix, the process, a dash, a random number, the ending.
constexpr std::string_view kPrefix = "qvx", kEnding = ".tmp", kKeptEnding = ".qvx";

// A file that is being written over begins with this and the name of its whole copy, up to a NUL.
constexpr std::string_view kHalfWritten = "Half written. The whole drawing is in ";
constexpr size_t kHeadSize = 4096;

constexpr mode_t kUserAlone = 0600;

std::string MakeName(std::string_view ending)
{
    char name[48];
    std::snprintf(name, sizeof name, "%s%d-%08x%s", kPrefix.data(), int(getpid()),
                  unsigned(std::random_device()()), ending.data());
    return name;
}

// What killed processes have left. A process that is alive elsewhere still holds its storage.
void SweepFolder(const std::string& folder)
{
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(folder, error)) {
        const std::string name = entry.path().filename().string();
        int process = 0, length = 0; // others use the prefix too
        std::sscanf(name.c_str(), "qvx%d-%*8x.tmp%n", &process, &length);
        const bool isOurs = process > 0 && size_t(length) == name.size();
        if (!isOurs || kill(process, 0) == 0 || errno != ESRCH) continue;
        const Descriptor file(entry.path().string(), O_RDONLY | O_NONBLOCK | O_NOFOLLOW);
        struct stat info;
        if (file && fstat(file.Number(), &info) == 0 && info.st_uid == geteuid() &&
            file.Lock(LOCK_EX)) {
            unlink(entry.path().c_str());
        }
    }
}

std::string FolderOf(const std::string& file)
{
    return file.substr(0, file.rfind('/') + 1);
}

std::string GetTemporaryFolder()
{
    char folder[260];
    return GetTempPathA(sizeof folder, folder) ? folder : "";
}

// The file itself, also where the last name is a link to one that isn't there yet.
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

bool WriteHead(const Descriptor& file, std::span<const char> head)
{
    return pwrite(file.Number(), head.data(), head.size(), 0) == ssize_t(head.size()) &&
           fsync(file.Number()) == 0;
}

} // namespace

// ---- temporary files ----

CTemporaryFile::CTemporaryFile(CTemporaryFile&& other) noexcept
{
    *this = std::move(other);
}

CTemporaryFile& CTemporaryFile::operator=(CTemporaryFile&& other) noexcept
{
    Delete();
    file = std::move(other.file);
    folder = std::exchange(other.folder, {});
    path = std::exchange(other.path, {});
    hasName = std::exchange(other.hasName, false);
    return *this;
}

bool CTemporaryFile::CreateIn(const std::string& newFolder, mode_t mode)
{
    Delete();
    folder = newFolder;
    file = Descriptor(folder.empty() ? "." : folder, O_TMPFILE | O_RDWR, mode);
    if (!file) return CreateNamedIn(newFolder, mode);
    path = "/proc/self/fd/" + std::to_string(file.Number());
    return access(path.c_str(), F_OK) == 0 || CreateNamedIn(newFolder, mode);
}

bool CTemporaryFile::CreateNamedIn(const std::string& newFolder, mode_t mode)
{
    Delete();
    folder = newFolder;
    SweepFolder(folder.empty() ? "." : folder);
    std::string name;
    do {
        name = folder + MakeName(kEnding);
        file = Descriptor(name, O_RDWR | O_CREAT | O_EXCL, mode);
    } while (!file && errno == EEXIST);
    if (!file) return FailWithErrno(name);
    path = name;
    return hasName = true;
}

bool CTemporaryFile::Create()
{
    return CreateIn(GetTemporaryFolder(), kUserAlone);
}

bool CTemporaryFile::CreateNamed()
{
    return CreateNamedIn(GetTemporaryFolder(), kUserAlone);
}

bool CTemporaryFile::CreateBeside(const std::string& target)
{
    return CreateIn(FolderOf(target), Descriptor::kUsualMode);
}

void CTemporaryFile::Delete()
{
    if (hasName) unlink(path.c_str());
    file = Descriptor();
    path.clear();
    hasName = false;
}

// False, with the reason in errno, also where there is a file of that name.
bool CTemporaryFile::Link(const std::string& name)
{
    return linkat(AT_FDCWD, path.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0;
}

std::string CTemporaryFile::Keep()
{
    const std::string name = folder + MakeName(kKeptEnding);
    return Link(name) ? name : "";
}

// A file without a name gets one for the moment in which it takes the other's place.
Descriptor CTemporaryFile::PutInPlaceOf(const std::string& target)
{
    if (!hasName) {
        SweepFolder(folder.empty() ? "." : folder);
        const std::string name = folder + MakeName(kEnding);
        if (!Link(name)) {
            FailWithErrno(name);
            return {};
        }
        path = name;
        hasName = true;
    }
    if (rename(path.c_str(), target.c_str()) != 0) {
        FailWithErrno(target);
        return {};
    }
    hasName = false;
    return std::move(file);
}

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
    if (newTarget.empty()) return false;
    target = FollowLinks(newTarget);
    old = Descriptor(target, O_RDWR | O_NONBLOCK);
    if (!old) return errno == ENOENT ? CreateBeside() : FailWithErrno(target);
    if (!lock.Holds(old) && !old.Lock(LOCK_EX)) {
        SetLastError(ERROR_SHARING_VIOLATION);
        return false;
    }
    return CreateBeside() || written.Create();
}

// With all that the old file has beside its bytes. False: only its own place will do.
bool CFileReplacement::CreateBeside()
{
    struct stat info;
    if (!old) return isBeside = written.CreateBeside(target);
    if (fstat(old.Number(), &info) != 0 || !S_ISREG(info.st_mode) || info.st_nlink > 1)
        return false;
    if (!written.CreateBeside(target)) return false;
    const int file = written.GetFile().Number();
    struct stat own;
    const bool isOwned =
        fstat(file, &own) == 0 && ((own.st_uid == info.st_uid && own.st_gid == info.st_gid) ||
                                   fchown(file, info.st_uid, info.st_gid) == 0);
    return isBeside = isOwned && fchmod(file, info.st_mode & 07777) == 0;
}

// From here on the lock is on the new file: nobody writes it before the document lets go.
bool CFileReplacement::Commit()
{
    const Descriptor& file = written.GetFile();
    if (fsync(file.Number()) != 0) return FailWithErrno(target);
    const std::string earlierCopy = FindWholeFile(target);
    if (isBeside) {
        file.Lock(LOCK_EX);
        Descriptor placed = written.PutInPlaceOf(target);
        if (!placed) return false;
        lock.Take(std::move(placed));
    } else if (!WriteOver()) {
        return false;
    }
    if (earlierCopy != target) unlink(earlierCopy.c_str());
    return true;
}

// The room is there before a byte changes. The head comes last; until then the name of a copy of
// the new file stands in its place.
bool CFileReplacement::WriteOver()
{
    struct stat info, newInfo;
    const Descriptor& source = written.GetFile();
    if (fstat(old.Number(), &info) != 0 || fstat(source.Number(), &newInfo) != 0)
        return FailWithErrno(target);
    if (!S_ISREG(info.st_mode)) return source.CopyTo(old); // a device takes what it gets

    CTemporaryFile backup;
    const std::string copy = written.Keep();
    if (copy.empty() || !backup.Create() || !old.CopyTo(backup.GetFile())) {
        unlink(copy.c_str());
        return false;
    }
    const off_t room = std::max<off_t>(newInfo.st_size, kHeadSize);
    const int error = posix_fallocate(old.Number(), 0, room);
    bool isWritten = false;
    if (error == 0) {
        std::array<char, kHeadSize> head{};
        std::ranges::copy(std::string(kHalfWritten) + copy, head.begin());
        isWritten = WriteHead(old, head) && source.CopyTo(old, kHeadSize);
        const ssize_t size = pread(source.Number(), head.data(), head.size(), 0);
        isWritten = isWritten && size >= 0 && WriteHead(old, std::span(head).first(size_t(size)));
        if (!isWritten) backup.GetFile().CopyTo(old);
    } else if (ftruncate(old.Number(), info.st_size) == 0) {
        errno = error;
    }
    if (!isWritten) FailWithErrno(target);
    unlink(copy.c_str());
    if (isWritten && !lock.Holds(old)) lock.Take(std::move(old));
    return isWritten;
}

std::string FindWholeFile(const std::string& path)
{
    const Descriptor file(NativePath(path.c_str()), O_RDONLY | O_NONBLOCK);
    std::array<char, kHeadSize> head{};
    if (!file || pread(file.Number(), head.data(), head.size() - 1, 0) < 0) return path;
    const std::string_view text = head.data();
    if (!text.starts_with(kHalfWritten)) return path;
    // Only what this user's saves leave: a file may name any other.
    const std::string copy(text.substr(kHalfWritten.size()));
    const std::string name = copy.substr(copy.rfind('/') + 1);
    struct stat info;
    const bool isOwn = name.starts_with(kPrefix) && name.ends_with(kKeptEnding) &&
                       lstat(copy.c_str(), &info) == 0 && S_ISREG(info.st_mode) &&
                       info.st_uid == geteuid();
    return isOwn ? copy : path;
}
