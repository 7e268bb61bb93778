// Saving, in the form that the drawing's version asks for. Whatever happens, the drawing's file is
// the old one or the new one: it is replaced when the new one is whole.
#include "storage/document/drawing_document.h"
#include "storage/document/file_overwriting.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/format_versions.h"
#include "storage/stream/record_medium.h"
#include "storage/stream/record_stream.h"

#include <algorithm>
#include <fcntl.h>
#include <filesystem>
#include <new>
#include <optional>
#include <utility>

namespace
{

constexpr FOURCC kPropertiesChunk = MakeFourCC('p', 'r', 'o', 'p');

constexpr uint32_t kLeftOutOfChunks[] = {CONTENT_THUMBNAILS, 28, 40, 41, 42};
constexpr uint32_t kLeftOutOnRequest[] = {CONTENT_THUMBNAILS, 28, 42};

bool IsWrittenToRecords(uint32_t kind, uint16_t version, uint32_t flags)
{
    if (version == FORMAT_PAGES) return kind == CONTENT_PAGES;
    return (flags & SAVE_CONTENT_MASK) != SAVE_WITHOUT_THUMBNAILS ||
           std::ranges::find(kLeftOutOnRequest, kind) == std::end(kLeftOutOnRequest);
}

bool IsPlainFile(uint32_t flags, uint16_t version)
{
    return (flags & RECORD_MEDIUM_MASK) == RECORD_PLAIN_FILE || version == FORMAT_PAGES;
}

// Closing a file that failed must not hide why. Where the system has no reason, a content had none
// to be written: the form can't hold it.
template <class Stream, class Write> bool WriteAndClose(Stream& stream, Write write)
{
    SetLastError(0);
    bool isWritten = false;
    try {
        isWritten = write();
    } catch (const std::bad_alloc&) {
        stream.SetNoMemory();
    }
    // Without memory a shared object may have been written as another one.
    if (isWritten && stream.GetStatusCode() != DOCSTATUS_NO_MEMORY) return stream.Close(true);
    const uint32_t error = GetLastError();
    stream.Close(false);
    SetLastError(error ? error : uint32_t{ERROR_NOT_SUPPORTED});
    return false;
}

// Whatever links lead to them.
bool IsSameFile(const std::string& a, const std::string& b)
{
    std::error_code error;
    return std::filesystem::equivalent(NativePath(a.c_str()), NativePath(b.c_str()), error);
}

} // namespace

bool CDrawingDoc::Save(uint32_t flags, const char* otherPath, bool sameAsLoad)
{
    const std::string target = otherPath ? AbsolutePath(otherPath) : path;
    if (isIncomplete || IsSameFile(target, damagedFile)) {
        SetLastError(ERROR_INVALID_DATA);
        return false;
    }
    const uint16_t version = GetFormatVersion();
    const bool isRecordFile = version >= FORMAT_RECORDS_3;

    const bool isWritten =
        isRecordFile ? WriteRecordFile(flags, target, sameAsLoad) : WriteChunkFile(flags, target);
    if (isWritten && isRecordFile && version != FORMAT_PAGES) isModified = false;
    return isWritten;
}

bool CDrawingDoc::WriteToRootStorage()
{
    if (!rootStorage || isIncomplete) return false;
    return WriteRecordFile(RECORD_PACKED_BODY, path, true);
}

// ---- record files ----

// The compound file of a save. It becomes what the document works on when it is the target's.
struct CDrawingDoc::CNewFile final : CRecordFileOwner {
    explicit CNewFile(const std::string& target) : target(target) {}
    IStorage* GetRootStorage() override { return storage.get(); }
    void SetRootStorage(IStorage* newStorage) override { storage.reset(newStorage); }
    void PrepareWorkingCopy(std::string&) override {} // these two are for readers
    void ReleaseWorkingCopy() override {}

    std::string target;
    CTemporaryPath copy;
    StorageHandle storage;
};

// A storage that the host gave is no file: nothing is replaced.
bool CDrawingDoc::WriteRecordFile(uint32_t flags, const std::string& target, bool sameAsLoad)
{
    const uint16_t version = GetFormatVersion();
    const bool isPlain = IsPlainFile(flags, version);
    flags = (flags & ~RECORD_MEDIUM_MASK) | (isPlain ? RECORD_PLAIN_FILE : RECORD_COMPOUND_FILE);
    if (!isPlain && sameAsLoad && rootStorage && workingCopy.Get().empty()) {
        CRecordStream stream(flags, {}, version, this);
        return WriteRecordsTo(target, stream, flags);
    }

    CNewFile file(target);
    CRecordStream stream(flags, {}, version, &file);
    CFileReplacement replacement(lock);
    const bool isWritten = replacement.Begin(target, target == path) &&
                           (isPlain ? WriteRecordsTo(replacement.GetPath(), stream, flags)
                                    : WriteWorkingCopy(file, stream, flags, replacement)) &&
                           replacement.Commit();
    if (!isWritten) {
        stream.SetStatusFromScode(RecordMediumLastError(), DOCSTATUS_WRITE_FAILED);
    } else if (!isPlain) {
        rootStorage = std::move(file.storage);
        workingCopy = std::move(file.copy);
        compoundFile = std::move(file.target);
    }
    return isWritten;
}

// The document keeps the compound file, in the temporary folder, and the new file gets its bytes.
// Where that folder has no room, it lies beside the new file and no longer than the save takes.
bool CDrawingDoc::WriteWorkingCopy(CNewFile& file, CRecordStream& stream, uint32_t flags,
                                   CFileReplacement& replacement)
{
    const auto write = [&](CRecordStream& to) {
        return to.Create(file.copy.Get()) == 0 &&
               WriteAndClose(to, [&] { return KeepOtherMembers(file) && WriteRecords(to, flags); });
    };
    bool isWritten = file.copy.Create() && write(stream);
    const bool isBeside =
        !isWritten && (file.copy.Get().empty() || GetLastError() == ERROR_DISK_FULL);
    if (isBeside) {
        file.storage.reset();
        CRecordStream again(flags, {}, GetFormatVersion(), &file);
        isWritten = file.copy.CreateIn(replacement.GetFolder()) && write(again);
    }
    isWritten = isWritten && Descriptor(file.copy.Get(), O_RDONLY).CopyTo(replacement.GetFile());
    if (isBeside) {
        file.storage.reset();
        file.copy.Delete();
    }
    return isWritten;
}

// Other programs keep the data of embedded objects beside the drawing. What can't be read stays
// behind, and so must the file that has it.
bool CDrawingDoc::KeepOtherMembers(CNewFile& file)
{
    std::optional<CWholeFile> whole;
    StorageHandle opened;
    IStorage* earlier = rootStorage.get();
    int32_t result = STG_OK;
    if (!earlier) { // there was no room for a working copy, or no compound file
        const char* const from = whole.emplace(compoundFile).GetPath().c_str();
        result = StgIsStorageFile(from);
        if (result == STG_OK) result = StgOpenStorage(from, STGM_TRANSACTED | STGM_READ, &earlier);
        opened.reset(earlier);
    }
    if (earlier) result = earlier->CopyTo(file.storage.get());
    if (result != STG_OK && result != STG_MISSING && result != STG_NOT_A_STORAGE) {
        if (IsSameFile(file.target, compoundFile)) {
            SetLastError(ERROR_INVALID_DATA);
            return false;
        }
        damagedFile = compoundFile;
    }
    SetLastError(0); // nothing of this is why a drawing can't be written
    return true;
}

bool CDrawingDoc::WriteRecordsTo(const std::string& file, CRecordStream& stream, uint32_t flags)
{
    return stream.Create(file) == 0 &&
           WriteAndClose(stream, [&] { return WriteRecords(stream, flags); });
}

bool CDrawingDoc::WriteRecords(CRecordStream& stream, uint32_t flags)
{
    uint32_t record;
    if (!stream.WriteValue(uint8_t{CONTENT_PROPERTIES}) ||
        !stream.BeginWriteRecord(record, RECORDFRAME_CONTENT) || !properties.WriteRecord(stream) ||
        !stream.EndWriteRecord(record)) {
        return false;
    }
    for (const auto& object : contents) {
        if (!IsWrittenToRecords(object->GetKind(), stream.GetFormatVersion(), flags)) continue;
        stream.ClearObjects();
        if (!object->WriteRecord(stream)) return false;
    }
    return !stream.IsOvergrown();
}

// ---- chunk files ----

bool CDrawingDoc::WriteChunkFile(uint32_t flags, const std::string& target)
{
    CChunkStream stream(flags & ~CHUNK_MEMORY, {}, GetFormatVersion());
    CFileReplacement replacement(lock);
    const bool isWritten =
        replacement.Begin(target, target == path) && stream.Create(replacement.GetPath().c_str()) &&
        WriteAndClose(stream, [&] { return WriteChunks(stream); }) && replacement.Commit();
    if (!isWritten) stream.SetStatus(DOCSTATUS_WRITE_FAILED);
    return isWritten;
}

bool CDrawingDoc::WriteChunks(CChunkStream& stream)
{
    bool isList = false;
    FOURCC id = kPropertiesChunk;
    if (stream.Descend(isList, id) != CHUNK_ENTERED || !properties.WriteChunk(stream) ||
        !stream.Ascend(0)) {
        return false;
    }
    for (const auto& object : contents) {
        const uint32_t kind = object->GetKind();
        if (std::ranges::find(kLeftOutOfChunks, kind) != std::end(kLeftOutOfChunks)) continue;
        stream.ClearObjects();
        if (!object->WriteChunk(stream) || !stream.Ascend(0)) return false;
    }
    return !stream.IsOvergrown();
}
