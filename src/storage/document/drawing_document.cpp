// What loading and saving share: the version, and the files on which an open drawing works.
//
// A drawing that was read from a file works on a copy of it and keeps others from writing the file.
// A save writes a new copy, which then replaces the file.
#include "storage/document/drawing_document.h"
#include "storage/stream/format_versions.h"
#include "storage/stream/record_stream.h"

uint16_t CDrawingDoc::GetFormatVersion() const
{
    uint16_t version = FORMAT_RECORDS_5;
    properties.GetWord(PROPID_FORMAT_VERSION, version);
    return version;
}

void CDrawingDoc::PrepareWorkingCopy(std::string& file)
{
    ReleaseWorkingCopy();
    // A copy may take long. No save will need the file of a drawing that is read in part.
    if (isIncomplete || !CRecordStream::IsRecordFile(file.c_str())) return;
    lock.Lock(path);
    if (workingCopy.Create() && CopyFileA(file.c_str(), workingCopy.Get().c_str(), false)) {
        file = workingCopy.Get();
    } else {
        ReleaseWorkingCopy(); // the file itself is read
    }
}

void CDrawingDoc::ReleaseWorkingCopy()
{
    lock.Release();
    workingCopy.Delete();
}
