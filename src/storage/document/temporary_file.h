// Files that are gone with their owner. What a killed process leaves of them, the next one that
// uses the folder sweeps away.
#pragma once

#include "platform/system/descriptor.h"

#include <string>
#include <sys/types.h>
#include <utility>

// The path of a file that others make and replace. A lock beside it tells other processes that it
// is in use.
class CTemporaryPath
{
public:
    CTemporaryPath() = default;
    CTemporaryPath(CTemporaryPath&& other) noexcept { *this = std::move(other); }
    CTemporaryPath& operator=(CTemporaryPath&& other) noexcept;
    ~CTemporaryPath() { Delete(); }

    // Make an empty file for the user alone, in the temporary folder or in this one, whose name
    // ends with a slash.
    bool Create();
    bool CreateIn(const std::string& folder);
    bool ReserveIn(const std::string& folder); // makes no file
    void Delete();

    const std::string& Get() const { return path; } // empty: there is none

private:
    std::string path, lockPath;
    Descriptor lock;
};

// A file without a name, where the system can do that.
class CTemporaryFile
{
public:
    bool CreateBeside(const std::string& target, mode_t mode);
    bool CreateElsewhere(); // for the user alone
    // For the moment in which it takes another's place. False: the system may let this program
    // write files, but not link them.
    bool TakeName(const std::string& folder);
    bool Close() { return file.Close(); } // it stays at its path
    // Becomes the target's new file. It has a name, and both lie on one disk. Where no target is
    // there, one that another process makes in the meantime stays. After a failure errno tells why.
    bool PutInPlaceOf(const std::string& target, bool isThere);

    const std::string& GetPath() const { return path; } // within this process
    const Descriptor& GetFile() const { return file; }

private:
    bool CreateIn(const std::string& folder, mode_t mode);

    CTemporaryPath name; // as long as the file needs one
    Descriptor file;
    std::string path;
};

std::string FolderOf(const std::string& file); // with the slash at its end
std::string GetRoomyFolder();                  // the temporary one may lie in memory
