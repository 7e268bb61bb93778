// Files that come and go with a document: the copy on which it works while its own file stays
// closed to other writers, and the new file that takes the old one's place when it is whole.
#pragma once

#include "platform/platform.h"

#include <string>

// A file that is deleted with its owner.
class CTemporaryFile
{
public:
    CTemporaryFile() = default;
    CTemporaryFile(CTemporaryFile&& other) noexcept;
    CTemporaryFile& operator=(CTemporaryFile&& other) noexcept;
    ~CTemporaryFile() { Delete(); }

    bool Create(); // in the temporary folder, empty, for the user alone
    bool CreateBeside(const std::string& target);
    void Delete();
    bool MoveTo(const std::string& target);

    const std::string& GetPath() const { return path; } // empty: there is none

private:
    std::string path;
};

// Others may read the file, but not write it.
class CFileLock
{
public:
    CFileLock() = default;
    CFileLock(const CFileLock&) = delete;
    CFileLock& operator=(const CFileLock&) = delete;
    ~CFileLock() { Release(); }

    void Lock(const std::string& path); // without effect where the file can't be written
    void Release();
    bool IsHeld() const { return file != INVALID_HANDLE_VALUE; }

private:
    HANDLE file = INVALID_HANDLE_VALUE;
};

// Writes a new file beside the target and then renames it, so that the target is the old file or
// the new one at any moment. Links are followed, and the file keeps its permissions.
class CFileReplacement
{
public:
    bool Begin(const std::string& newTarget); // false: the target can't be written
    const std::string& GetPath() const { return written.GetPath(); }
    bool Commit(); // after the written file was closed

private:
    std::string target;
    CTemporaryFile written;
    bool isBeside = false; // false: the folder takes no new files, the target is written over
};
