#include "storage/document/temporary_file.h"

#include "platform/platform.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <dirent.h>
#include <fcntl.h>
#include <functional>
#include <memory>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace
{

// A lock is an empty file with such a name. What belongs to it goes on with the second part.
constexpr char kLockName[] = "qvx-working-XXXXXX", kOfLock[] = ".tmp";
constexpr size_t kLockLength = sizeof kLockName - 1, kPrefixLength = kLockLength - 6;

std::array<std::string, 8> sweptFolders; // the last ones

struct CloseFolder {
    void operator()(DIR* folder) const { closedir(folder); }
};

// A lock tells more than the number of a process: containers that share a folder have their own
// numbers. It is there before the files that belong to it, and as long as they are. The file goes
// while the lock is held here: another process may have made it and be about to take it.
void DeleteIfLeft(const std::string& path, const std::string& lockPath)
{
    const Descriptor lock(lockPath, O_RDWR | O_NONBLOCK | O_NOFOLLOW);
    struct stat info;
    const bool isLeft = lock && fstat(lock.Number(), &info) == 0 && S_ISREG(info.st_mode) &&
                        info.st_size == 0 && info.st_uid == geteuid() &&
                        flock(lock.Number(), LOCK_EX | LOCK_NB) == 0;
    if (isLeft) unlink(path.c_str());
}

// Users have files that are called nearly so.
bool MayBeOurs(std::string_view name)
{
    if (!name.starts_with({kLockName, kPrefixLength})) return false;
    const size_t end = std::min(name.find('.'), name.size());
    return end == kLockLength && (end == name.size() || name.substr(end).starts_with(kOfLock));
}

// Sweeps a folder once in a process: there may be very many files of others. The iterators of the
// standard library would end the process when memory does.
void SweepFolder(const std::string& folder)
{
    static size_t next = 0;
    if (std::ranges::find(sweptFolders, folder) != sweptFolders.end()) return;
    sweptFolders[next++ % sweptFolders.size()] = folder;
    const std::unique_ptr<DIR, CloseFolder> entries(opendir(folder.c_str()));
    std::vector<std::string> names;
    while (const dirent* const entry = entries ? readdir(entries.get()) : nullptr) {
        if (MayBeOurs(entry->d_name)) names.emplace_back(entry->d_name);
    }
    std::ranges::sort(names, std::greater()); // a lock goes after what belongs to it
    for (const std::string& name : names)
        DeleteIfLeft(folder + name, folder + name.substr(0, kLockLength));
}

std::string GetTemporaryFolder()
{
    char folder[PATH_MAX];
    return GetTempPathA(sizeof folder, folder) ? AbsolutePath(folder) : "/tmp/";
}

} // namespace

std::string FolderOf(const std::string& file)
{
    return file.substr(0, file.rfind('/') + 1);
}

std::string GetRoomyFolder()
{
    constexpr char kFolder[] = "/var/tmp/";
    return access(kFolder, W_OK | X_OK) == 0 ? kFolder : GetTemporaryFolder();
}

// ---- paths ----

CTemporaryPath& CTemporaryPath::operator=(CTemporaryPath&& other) noexcept
{
    Delete();
    path = std::exchange(other.path, {});
    lockPath = std::exchange(other.lockPath, {});
    lock = std::move(other.lock);
    return *this;
}

bool CTemporaryPath::Create()
{
    return CreateIn(GetTemporaryFolder());
}

bool CTemporaryPath::CreateIn(const std::string& folder)
{
    return ReserveIn(folder) &&
           (Descriptor(path, O_WRONLY | O_CREAT | O_EXCL, Descriptor::kUserAlone) ||
            FailWithErrno(path));
}

bool CTemporaryPath::ReserveIn(const std::string& folder)
{
    Delete();
    SweepFolder(folder);
    std::string name = folder + kLockName;
    lock = Descriptor(mkostemp(name.data(), O_CLOEXEC));
    if (!lock) return FailWithErrno(name);
    lockPath = std::move(name);
    struct stat info;
    const bool isHeld = lock.Lock(LOCK_EX) && fstat(lock.Number(), &info) == 0 && info.st_nlink > 0;
    if (!isHeld) return ReserveIn(folder); // another process has just swept it away
    path = lockPath + kOfLock;
    return true;
}

void CTemporaryPath::Delete()
{
    if (!path.empty()) unlink(path.c_str());
    lock = Descriptor(); // some network folders never let go of a file that is deleted while open
    if (!lockPath.empty()) unlink(lockPath.c_str());
    path.clear();
    lockPath.clear();
}

// ---- files ----

bool CTemporaryFile::CreateIn(const std::string& folder, mode_t mode)
{
    name.Delete();
    file = Descriptor(folder, O_TMPFILE | O_RDWR, mode);
    path = "/proc/self/fd/" + std::to_string(file.Number());
    if (file && access(path.c_str(), F_OK) == 0) return true;
    if (!name.ReserveIn(folder)) return false;
    path = name.Get();
    file = Descriptor(path, O_RDWR | O_CREAT | O_EXCL, mode);
    return file || FailWithErrno();
}

bool CTemporaryFile::CreateBeside(const std::string& target, mode_t mode)
{
    return CreateIn(FolderOf(target), mode);
}

bool CTemporaryFile::CreateElsewhere()
{
    return CreateIn(GetRoomyFolder(), Descriptor::kUserAlone);
}

bool CTemporaryFile::TakeName(const std::string& folder)
{
    if (!name.Get().empty()) return true;
    if (!name.ReserveIn(folder) ||
        linkat(AT_FDCWD, path.c_str(), AT_FDCWD, name.Get().c_str(), AT_SYMLINK_FOLLOW) != 0) {
        return false;
    }
    path = name.Get();
    return true;
}

// Not all file systems can refuse to replace a file that is new there. NFS refuses to link to it.
bool CTemporaryFile::PutInPlaceOf(const std::string& target, bool isThere)
{
    const char *const from = name.Get().c_str(), *const to = target.c_str();
    const auto move = [&](uint32_t how) {
        return renameat2(AT_FDCWD, from, AT_FDCWD, to, how) == 0;
    };
    bool isPlaced = move(isThere ? 0 : RENAME_NOREPLACE);
    if (!isPlaced && !isThere && errno != EEXIST)
        isPlaced = link(from, to) == 0 || (errno != EEXIST && move(0));
    if (isPlaced) name.Delete();
    return isPlaced;
}
