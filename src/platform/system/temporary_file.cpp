/*
 * Creates an empty file under a unique name, then moves it over the target; path names it until
 * that move succeeds, and the destructor deletes what path still names.
 */
#include "platform/system/temporary_file.h"

#include "platform/platform.h"
#include "platform/system/descriptor.h"

#include <cstdlib>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

std::string MakeTemporaryFile(const std::string& start)
{
    constexpr char kExtension[] = ".tmp";
    std::string name = start + "XXXXXX" + kExtension;
    const Descriptor file(mkostemps(name.data(), sizeof kExtension - 1, O_CLOEXEC));
    if (file) return name;
    FailWithErrno(name);
    return {};
}

TemporaryFile::TemporaryFile(const std::string& other)
{
    constexpr size_t kMostOfName = 32; // a long one has no room for more
    // Without a slash, rfind gives npos, which wraps to 0 here, so the first 32 characters remain.
    path = MakeTemporaryFile(other.substr(0, other.rfind('/') + 1 + kMostOfName));
}

TemporaryFile::~TemporaryFile()
{
    if (!path.empty()) unlink(path.c_str()); // needs no memory
}

bool TemporaryFile::PutInPlaceOf(const std::string& target)
{
    struct stat old;
    if (stat(target.c_str(), &old) == 0) {
        // Only the administrator can give files away.
        [[maybe_unused]] const int given = chown(path.c_str(), old.st_uid, old.st_gid);
        // After chown, which can clear the set-user-ID bits.
        chmod(path.c_str(), old.st_mode & 07777);
    }
    if (!MoveFileA(path.c_str(), target.c_str())) return false;
    path.clear();
    return true;
}
