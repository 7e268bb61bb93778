// Loading: a record file is tried first, then a chunk file, then whatever the import filter knows.
#include "storage/document/drawing_document.h"
#include "storage/document/file_overwriting.h"
#include "storage/services/hook_registry.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/record_stream.h"

#include <new>

namespace
{

// Null when nobody makes such contents.
std::unique_ptr<CContentObject> CreateContent(CDocStream& stream, uint32_t kind, FOURCC tag,
                                              HOOKOPERATION operation)
{
    const auto create = HookLookup<ContentCreator>(MakeHookCode(kind, operation));
    return create ? create(stream, tag) : nullptr;
}

constexpr size_t kMostContents = 1 << 16; // a few bytes each could fill the memory
constexpr int kMostFilled = 4095;         // zeros at the end: less than a disk's block

bool HasFailed(const CDocStream& stream)
{
    return stream.GetStatus() > DOCSEVERITY_WARNING;
}

} // namespace

bool CDrawingDoc::Load(std::span<LOADFILTER> filter, const uint32_t* thumbnailStart,
                       uint32_t thumbnailCount)
{
    const STREAMOPTIONS options{thumbnailStart, thumbnailCount};
    if (!filter.empty()) isIncomplete = true;
    const CWholeFile file(path);
    const Reading reading = ReadRecordFile(file.GetPath(), filter, options);
    const bool isRead =
        reading == Reading::Done ||
        (reading == Reading::Foreign && ReadChunkFile(file.GetPath(), filter, options));
    if (rootStorage) compoundFile = path;
    // Without a working copy the storage is the file itself, which no save could replace then.
    if (workingCopy.Get().empty()) rootStorage.reset();
    isModified = false;
    return isRead;
}

bool CDrawingDoc::ReadFromRootStorage()
{
    return rootStorage && ReadRecordFile(path, {}, {}) == Reading::Done;
}

// ---- record files ----

CDrawingDoc::Reading CDrawingDoc::ReadRecordFile(std::string file, std::span<LOADFILTER> filter,
                                                 const STREAMOPTIONS& options)
{
    CRecordStream stream(RECORD_COMPOUND_FILE, options, 0, this);
    const int32_t result = stream.Open(file);
    if (result == 1 && stream.GetStatusCode() != DOCSTATUS_CANCELLED) {
        stream.SetStatus(DOCSTATUS_NOT_RECORD_FILE);
        ReleaseWorkingCopy();
        return Reading::Foreign;
    }
    if (result != 0) return Reading::Failed;

    bool isRead = ReadRecords(stream, filter);
    // Whatever the properties said: a save in a version that there isn't could never be read again.
    properties.SetNumber(PROPID_FORMAT_VERSION, stream.GetFormatVersion());
    if (!isRead) stream.SetStatus(DOCSTATUS_READ_FAILED);
    if (stream.IsIncomplete()) isIncomplete = true;
    if (stream.IsDamaged()) SetDamaged();
    FilterRestore(filter);
    isRead = stream.Close(false) && isRead;
    return isRead ? Reading::Done : Reading::Failed;
}

bool CDrawingDoc::ReadRecords(CRecordStream& stream, std::span<LOADFILTER> filter)
try {
    uint8_t code;
    uint32_t record;
    if (!stream.ReadValue(code) || code != CONTENT_PROPERTIES ||
        !stream.BeginReadRecord(record, RECORDFRAME_CONTENT) || !properties.ReadRecord(stream) ||
        !stream.EndReadRecord(record)) {
        return false;
    }
    for (bool isDone = false; !isDone && !HasFailed(stream) && stream.ReadValue(code);) {
        if (code == 0) { // no kind: something has filled up the file, unless more lies behind
            for (int left = kMostFilled; left > 0 && code == 0 && stream.ReadValue(code); --left) {
            }
            if (code != 0) stream.SetDamaged();
            break;
        }
        stream.ClearObjects(); // their ids hold for one content
        if (!filter.empty() && FilterSkips(filter, code, nullptr, isDone)) {
            if (!stream.BeginReadRecord(record, RECORDFRAME_CONTENT) ||
                !stream.EndReadRecord(record))
                return false;
            continue;
        }
        const FOURCC tag = ContentTagOfKind(code);
        auto object = CreateContent(stream, code, tag, HOOKOP_CREATE_RECORD);
        if (!object) object = std::make_unique<CContentObject>(CONTENT_RAW);
        if (!object->ReadRecord(stream, tag) || contents.GetCount() == kMostContents) return false;
        contents.Insert(std::move(object));
    }
    return !HasFailed(stream); // the last code may be missing because the host cancelled
} catch (const std::bad_alloc&) {
    stream.SetNoMemory();
    return false;
}

// ---- chunk files ----

bool CDrawingDoc::ReadChunkFile(const std::string& file, std::span<LOADFILTER> filter,
                                const STREAMOPTIONS& options)
{
    CChunkStream stream(CHUNK_PLAIN_BLOCKS, options);
    if (!stream.Open(file.c_str())) {
        const auto import = HookLookup<ImportFilterHook>(HOOK_IMPORT_FILTER);
        if (!filter.empty() || !import) return false;
        stream.SetStatus(DOCSTATUS_IMPORTED);
        if (!import(*this, path.c_str(), 0, 0, 0)) return false;
        lock.Lock(path);
        return true;
    }
    const bool isRead = ReadChunks(stream, filter);
    properties.SetNumber(PROPID_FORMAT_VERSION, stream.GetFormatVersion());
    if (stream.IsIncomplete()) isIncomplete = true;
    if (stream.IsDamaged()) SetDamaged();
    FilterRestore(filter);
    lock.Lock(path);
    return stream.Close(true) && isRead;
}

bool CDrawingDoc::ReadChunks(CChunkStream& stream, std::span<LOADFILTER> filter)
try {
    bool isList = false;
    FOURCC id = 0;
    if (!stream.Ascend(0)) return false;
    CHUNKRESULT result = stream.Descend(isList, id);
    if (result == CHUNK_ENTERED) {
        uint32_t tag;
        if (stream.ReadValue(tag) && tag == PROPSET_BEGIN) properties.ReadChunk(stream);
    }
    for (bool isDone = false; result == CHUNK_ENTERED && !isDone;) {
        if (HasFailed(stream) || !stream.Ascend(0)) return false;
        stream.ClearObjects();
        isList = false;
        result = stream.Descend(isList, id);
        if (result == CHUNK_ENTERED && !isList) stream.SetDamaged(); // all contents are lists
        if (result != CHUNK_ENTERED || !isList) continue;
        const uint32_t kind = ContentKindOfTag(id);
        if (!filter.empty() && FilterSkips(filter, kind, &stream, isDone)) continue;

        // One kind of creator makes an object that still has to read itself. An object that can't
        // is left out, and the drawing goes on.
        auto object = CreateContent(stream, kind, id, HOOKOP_CREATE_CHUNK);
        bool isRead = !object && (object = CreateContent(stream, kind, id, HOOKOP_READ_CHUNK));
        if (!object) object = std::make_unique<CContentObject>(CONTENT_RAW);
        isRead = isRead || object->ReadChunk(stream, id);
        if (isRead) {
            contents.Insert(std::move(object));
        } else {
            stream.SetDamaged();
        }
    }
    return result != CHUNK_FAILED && !HasFailed(stream);
} catch (const std::bad_alloc&) {
    stream.SetNoMemory();
    return false;
}
