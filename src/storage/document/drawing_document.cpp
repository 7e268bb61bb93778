// What loading and saving share: the version, and the files on which an open drawing works.
//
// A drawing that was read from a file works on a copy of it and keeps others from writing the file.
// A save writes a new copy, which then replaces the file.
#include "storage/document/drawing_document.h"
#include "storage/stream/format_versions.h"
#include "storage/stream/record_stream.h"

#include <fcntl.h>

uint16_t CDrawingDoc::GetFormatVersion() const
{
    uint16_t version = FORMAT_RECORDS_5;
    properties.GetWord(PROPID_FORMAT_VERSION, version);
    return version;
}

bool CDrawingDoc::PrepareWorkingCopy(std::string& file, bool forWriting)
{
    if (!forWriting) {
        ReleaseWorkingCopy();
        if (!CRecordStream::IsRecordFile(file.c_str())) return false; // a copy may take long
        lock.Lock(path);
        if (!workingCopy.Create() || !CopyFileA(file.c_str(), workingCopy.Get().c_str(), false)) {
            ReleaseWorkingCopy(); // the file itself is read
            return false;
        }
        file = workingCopy.Get();
        return true;
    }

    saveTarget.clear();
    const bool hasCopy = !workingCopy.Get().empty();
    if (rootStorage && !hasCopy) return true; // a storage that was given: its owner keeps it
    if (!CFileReplacement(lock).Begin(file)) return false;
    if (!hasCopy && !workingCopy.Create()) {
        SetLastError(ERROR_DISK_FULL); // whatever the reason: Save knows another place
        return false;
    }
    saveTarget = file;
    file = workingCopy.Get();
    return true;
}

bool CDrawingDoc::CommitWorkingCopy()
{
    if (saveTarget.empty()) return true;
    CFileReplacement replacement(lock);
    return replacement.Begin(saveTarget) &&
           Descriptor(workingCopy.Get(), O_RDONLY).CopyTo(replacement.GetFile()) &&
           replacement.Commit();
}

void CDrawingDoc::ReleaseWorkingCopy()
{
    lock.Release();
    workingCopy.Delete();
}
