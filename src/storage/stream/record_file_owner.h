// What a record stream needs of the document that it reads or writes: the compound file that stays
// open with the document, and the working copy from which it is read.
#pragma once

#include "platform/platform.h"

#include <string>

class CRecordFileOwner
{
public:
    virtual IStorage* GetRootStorage() = 0; // borrowed; null: none
    // Takes over the caller's reference, lets go of the storage before; null: none.
    virtual void SetRootStorage(IStorage* storage) = 0;

    virtual void PrepareWorkingCopy(std::string& path) = 0; // which then names it, or stays
    virtual void ReleaseWorkingCopy() = 0;

protected:
    ~CRecordFileOwner() = default;
};
