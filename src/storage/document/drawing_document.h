// The drawing that a host holds: its properties and contents, its way out of a file and back into
// it. What a drawing file holds, in this order:
//
//   record file                                  chunk file
//   code 35, record with the properties          chunk "prop" with the properties
//   code of the kind, record; for each content   list of the kind's type; for each content
#pragma once

#include "storage/document/content_object.h"
#include "storage/document/file_replacement.h"
#include "storage/document/load_filter.h"
#include "storage/document/property_set.h"
#include "storage/stream/record_file_owner.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <utility>

class CChunkStream;
class CRecordStream;
struct STREAMOPTIONS;

enum : uint32_t { // of Save, beside the flags of the streams
    SAVE_CONTENT_MASK = 0xF0,
    SAVE_WITHOUT_THUMBNAILS = 0x10 // and without two other kinds
};

class CDrawingDoc final : public CRecordFileOwner
{
public:
    CDrawingDoc() = default;
    CDrawingDoc(const CDrawingDoc&) = delete;
    CDrawingDoc& operator=(const CDrawingDoc&) = delete;

    // Reads the drawing at its path, in any of its forms. Without a filter all contents are read.
    // It reads `thumbnailCount` thumbnails from a page on, or all. After a failure the drawing is
    // good for nothing.
    bool Load(std::span<LOADFILTER> filter = {}, const uint32_t* thumbnailStart = nullptr,
              uint32_t thumbnailCount = 0);
    // Never writes a drawing of which something was left out that no class can hold. What is left
    // of a damaged one is written to any file but its own. Writes the form that the version asks
    // for. Null: at its own path. What was there before stays whole until the new file is. With
    // `sameAsLoad` a storage that the host gave is written into.
    bool Save(uint32_t flags, const char* otherPath = nullptr, bool sameAsLoad = false);

    // The storage that the document was given, in place of a file.
    bool ReadFromRootStorage();
    bool WriteToRootStorage();

    uint16_t GetFormatVersion() const;
    void SetPath(const char* newPath) { SetPath(AbsolutePath(newPath)); }
    void SetPath(std::string&& absolute) noexcept { path = std::move(absolute); }
    const std::string& GetPath() const { return path; }
    void SetModified(bool modified) { isModified = modified; }
    bool IsModified() const { return isModified; }
    void SetDamaged() { damagedFile = path; } // or it holds what an importer had to leave out
    bool IsDamaged() const { return !damagedFile.empty(); }
    bool IsWhole() const { return !isIncomplete && !IsDamaged(); } // and may replace its file

    // For the record stream, and for whoever closes the files of a drawing that stays in memory.
    IStorage* GetRootStorage() override { return rootStorage.get(); }
    void SetRootStorage(IStorage* storage) override { rootStorage.reset(storage); }
    void PrepareWorkingCopy(std::string& file) override;
    void ReleaseWorkingCopy() override;

    CPropertySet properties;
    CContentList contents;

private:
    enum class Reading { Foreign, Failed, Done }; // Foreign: no file of this form
    struct ReleaseStorage {
        void operator()(IStorage* storage) const { storage->Release(); }
    };
    using StorageHandle = std::unique_ptr<IStorage, ReleaseStorage>;

    // drawing_load.cpp
    Reading ReadRecordFile(std::string file, std::span<LOADFILTER> filter,
                           const STREAMOPTIONS& options);
    bool ReadRecords(CRecordStream& stream, std::span<LOADFILTER> filter);
    bool ReadChunkFile(const std::string& file, std::span<LOADFILTER> filter,
                       const STREAMOPTIONS& options);
    bool ReadChunks(CChunkStream& stream, std::span<LOADFILTER> filter);

    // drawing_save.cpp
    struct CNewFile;
    bool WriteRecordFile(uint32_t flags, const std::string& target, bool sameAsLoad);
    bool WriteWorkingCopy(CNewFile& file, CRecordStream& stream, uint32_t flags,
                          CFileReplacement& replacement);
    bool KeepOtherMembers(CNewFile& file);
    bool WriteRecordsTo(const std::string& file, CRecordStream& stream, uint32_t flags);
    bool WriteRecords(CRecordStream& stream, uint32_t flags);
    bool WriteChunkFile(uint32_t flags, const std::string& target);
    bool WriteChunks(CChunkStream& stream);

    std::string path;
    StorageHandle rootStorage;
    CTemporaryPath workingCopy; // of the file that was loaded or saved
    std::string compoundFile;   // the storage's, also where that couldn't stay open
    CFileLock lock;
    bool isModified = false;
    bool isIncomplete = false; // something was left out, or no class could hold it
    std::string damagedFile;   // still holds what could not be read of it
};
