// Files that come and go with a document: the copy on which it works while its own file stays
// closed to other writers, and the new file that takes the old one's place when it is whole.
#pragma once

#include "platform/system/descriptor.h"

#include <string>

// A file that is gone with its owner. It has no name where the system can do without, so that a
// killed process leaves nothing; names that one leaves are swept away by the next use.
class CTemporaryFile
{
public:
    CTemporaryFile() = default;
    CTemporaryFile(CTemporaryFile&& other) noexcept;
    CTemporaryFile& operator=(CTemporaryFile&& other) noexcept;
    ~CTemporaryFile() { Delete(); }

    bool Create();        // in the temporary folder, empty, for the user alone
    bool CreateNamed();   // there, for a compound file, whose saves put new files in its place
    bool CreateLasting(); // the same, in a folder that a restart leaves alone
    bool CreateBeside(const std::string& target);
    void Delete();
    // Becomes the target's new file, which the answer keeps open; false: that stays as it was.
    Descriptor PutInPlaceOf(const std::string& target);

    const std::string& GetPath() const { return path; } // within this process; empty: no file
    const Descriptor& GetFile() const { return file; }

private:
    bool CreateIn(const std::string& newFolder, mode_t mode);
    bool CreateNamedIn(const std::string& newFolder, mode_t mode);
    bool Link(const std::string& name);

    Descriptor file;
    std::string folder, path;
    bool hasName = false;
};

// Others may read the file, but not write it.
class CFileLock
{
public:
    void Lock(const std::string& path); // without effect where the file can't be written
    void Take(Descriptor&& locked) { file = Descriptor(std::move(locked)); }
    void Release() { file = Descriptor(); }
    bool Holds(const Descriptor& other) const; // the same file

private:
    Descriptor file;
};

// Writes a new file beside the target and then renames it, so that the target is the old file or
// the new one at any moment. Links are followed, and the file keeps its owner and permissions.
//
// Where that can't be, because the folder takes no new files, the owner would change or the file
// has other names, the target is written over. A whole copy stays elsewhere until the target is
// whole itself, and the next load finds it.
class CFileReplacement
{
public:
    // The lock is the document's, on its file. A successful Commit puts it on the target.
    explicit CFileReplacement(CFileLock& lock) : lock(lock) {}

    bool Begin(const std::string& newTarget); // false: the target can't be written
    const std::string& GetPath() const { return written.GetPath(); }
    const Descriptor& GetFile() const { return written.GetFile(); }
    bool Commit(); // after whoever wrote the new file has closed it

private:
    bool CreateBeside();
    bool WriteOver();
    bool CopyOver(const Descriptor& source, const std::string& copy);

    CFileLock& lock;
    std::string target;
    Descriptor old; // the target as it was
    CTemporaryFile written;
    bool isBeside = false;
};

// The file to read in place of one that a killed save has left half written.
std::string FindWholeFile(const std::string& path);
