// The new file of a document, which takes the old one's place when it is whole.
#pragma once

#include "storage/document/temporary_file.h"

#include <string>

// Others may read the file, but not write it. On SMB shares and in the network places of desktops
// they may do both.
class CFileLock
{
public:
    void Lock(const std::string& path); // without effect where the file can't be written
    void Take(Descriptor&& locked);
    void Release() { file = Descriptor(); }
    bool Holds(const Descriptor& other) const; // the same file
    const Descriptor& GetFile() const { return file; }
    Descriptor OpenAgain() const; // also when its name is gone

private:
    Descriptor file;
};

// Writes a new file beside the target and then renames it, so that the target is the old file or
// the new one at any moment. Links are followed, and the file keeps its owner, permissions and
// attributes.
//
// Where that can't be, because the folder takes no new files, the owner would change, the file has
// other names, is a mount of its own or on an SMB share, or the system lets this program link no
// files, the target is written over (file_overwriting.h).
class CFileReplacement
{
public:
    // The lock is the document's, on its file. A successful Commit puts it on the target.
    explicit CFileReplacement(CFileLock& lock) : lock(lock) {}

    // False: the target can't be written. The document's own file comes back as it was when others
    // have deleted it or moved it away.
    bool Begin(const std::string& newTarget, bool isOwn);
    std::string GetFolder() const; // in which the new file begins
    const std::string& GetPath() const { return written.GetPath(); }
    const Descriptor& GetFile() const { return written.GetFile(); }
    bool Commit(); // after whoever wrote the new file has closed it

private:
    bool Create();
    bool CreateBeside();
    bool WriteOver();
    bool WriteNew();
    bool Replace();

    CFileLock& lock;
    std::string target;
    Descriptor old; // the target as it was
    CTemporaryFile written;
    bool isBeside = false;
    // Beside the target, where files take their bytes only once: the new one is written elsewhere.
    CTemporaryFile copy;
    bool isReplaced = false; // by the copy
};
