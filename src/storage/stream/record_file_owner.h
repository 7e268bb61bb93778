// What a record stream needs of the document that it reads or writes: the compound file that stays
// open with the document, and the working copy that stands between the document and its file.
#pragma once

#include "platform/platform.h"

#include <string>

class CRecordFileOwner
{
public:
    virtual IStorage* GetRootStorage() = 0; // borrowed; null: none
    // Takes over the caller's reference, lets go of the storage before; null: none.
    virtual void SetRootStorage(IStorage* storage) = 0;

    // On success the path names the working copy, else it stays.
    virtual bool PrepareWorkingCopy(std::string& path, bool forWriting) = 0;
    virtual bool CommitWorkingCopy() = 0; // over the document's file; GetLastError tells why not
    virtual void ReleaseWorkingCopy() = 0;

protected:
    ~CRecordFileOwner() = default;
};
