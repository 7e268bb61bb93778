// What loading and saving share: the version, and the files on which an open drawing works.
//
// A drawing that was read from a file works on a copy of it and keeps others from writing the file.
// A save writes a new copy, which then replaces the file.
#include "storage/document/drawing_document.h"

uint16_t CDrawingDoc::GetFormatVersion() const
{
    uint16_t version = 0x500;
    properties.GetWord(PROPID_FORMAT_VERSION, version);
    return version;
}

bool CDrawingDoc::PrepareWorkingCopy(std::string& file, bool forWriting)
{
    if (!forWriting) {
        ReleaseWorkingCopy();
        lock.Lock(file);
        if (!workingCopy.Create() ||
            !CopyFileA(file.c_str(), workingCopy.GetPath().c_str(), false)) {
            ReleaseWorkingCopy(); // the file itself is read
            return false;
        }
        file = workingCopy.GetPath();
        return true;
    }

    saveTarget.clear();
    const bool hasCopy = !workingCopy.GetPath().empty();
    if (rootStorage && !hasCopy) return true; // a storage that was given: its owner keeps it
    lock.Release();                           // or it would refuse the drawing's own save
    const bool isWritable = CFileReplacement().Begin(file) && (hasCopy || workingCopy.Create());
    const uint32_t error = GetLastError();
    lock.Lock(file);
    SetLastError(error);
    if (!isWritable) return false;
    saveTarget = file;
    file = workingCopy.GetPath();
    return true;
}

bool CDrawingDoc::CommitWorkingCopy()
{
    if (saveTarget.empty()) return true;
    lock.Release();
    CFileReplacement replacement;
    const bool isReplaced =
        replacement.Begin(saveTarget) &&
        CopyFileA(workingCopy.GetPath().c_str(), replacement.GetPath().c_str(), false) &&
        replacement.Commit();
    const uint32_t error = GetLastError();
    lock.Lock(saveTarget);
    SetLastError(error);
    return isReplaced;
}

void CDrawingDoc::ReleaseWorkingCopy()
{
    lock.Release();
    workingCopy.Delete();
}
