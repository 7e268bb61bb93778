#include "platform/system/temporary_file.h"

#include "platform/platform.h"

#include <algorithm>
#include <sys/stat.h>
#include <unistd.h>

TemporaryFile::TemporaryFile(const std::string& other)
{
    constexpr size_t kPathSize = 260, kMostOfName = 32, kAdded = 10;
    constexpr size_t kLongest = kPathSize - 1 - kAdded;
    const size_t start = other.rfind('/') + 1, room = kLongest - std::min(start, kLongest);
    const std::string folder = other.substr(0, start),
                      prefix = other.substr(start, std::min(kMostOfName, room));
    char name[kPathSize];
    path.reserve(kPathSize); // memory must not end when the file is there
    if (GetTempFileNameA(folder.c_str(), prefix.c_str(), 0, name)) path = name;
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
        chmod(path.c_str(), old.st_mode & 07777);
    }
    if (!MoveFileA(path.c_str(), target.c_str())) return false;
    path.clear();
    return true;
}
