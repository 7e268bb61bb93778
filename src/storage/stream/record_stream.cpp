// Opening, making and closing a record file. Its first 16 bytes:
//   0  "TAVOLINEDOC" and a zero byte
//  12  0, major version (5, 7 or 8), minor version (0, or 16 with major 8), encoding of the body
#include "storage/stream/record_stream.h"

#include "storage/stream/deflated_body.h"
#include "storage/stream/format_versions.h"
#include "storage/stream/record_file_owner.h"
#include "storage/stream/record_medium.h"
#include "storage/stream/run_length_body.h"

#include <cstdlib>
#include <cstring>
#include <new>

namespace
{

constexpr const char* kStreamName = "TavolineDoc"; // in a compound file
constexpr uint8_t kNewestMajor = 8;

struct RECORDHEADER {
    char magic[12];
    uint8_t reserved, majorVersion, minorVersion, encoding;
};
// The header is copied to and from the file as it lies in memory, so padding would change the
// format.
static_assert(sizeof(RECORDHEADER) == 16);

struct VERSIONBYTES {
    uint16_t version;
    uint8_t major, minor;
};
// Read in both directions: WriteHeader looks up the bytes for a version, ReadHeader the version
// for the bytes. A new format needs its entry here, and a higher major needs kNewestMajor raised
// too.
constexpr VERSIONBYTES kVersions[] = {{FORMAT_RECORDS_3, 5, 0},
                                      {FORMAT_RECORDS_4, 7, 0},
                                      {FORMAT_RECORDS_5, 8, 0},
                                      {FORMAT_PAGES, 8, 16}};

// The number is cast to Encoding and later stored as the header's last byte: 0 raw, 1 run-length,
// 2 deflate. FORMAT_RECORDS_5 in a file gets 2, but in memory 1, as does any version below it.
uint32_t EncodingFor(uint32_t flags, uint16_t version)
{
    if ((flags & RECORD_BODY_MASK) == RECORD_RAW_BODY) return 0;
    return version < FORMAT_RECORDS_5 || (flags & RECORD_MEDIUM_MASK) == RECORD_MEMORY ? 1 : 2;
}

// Callers take 0 for success, so a failure that left no error code needs another number.
int32_t LastErrorOr(int32_t otherwise)
{
    const auto error = int32_t(GetLastError());
    return error != 0 ? error : otherwise;
}

} // namespace

// The encoding chosen here matters for writing; ReadHeader replaces it with the one the file
// names.
CRecordStream::CRecordStream(uint32_t flags, const STREAMOPTIONS& options, uint16_t version,
                             CRecordFileOwner* owner)
    : CDocStream(options), mediumKind(flags & RECORD_MEDIUM_MASK),
      encoding(Encoding(EncodingFor(flags, version))),
      firstPageOnly(flags & RECORD_FIRST_PAGE_ONLY), owner(owner)
{
    formatVersion = version;
    // Values of the mask that stand for no medium are treated as a compound file.
    if (mediumKind > RECORD_COUNTING) mediumKind = RECORD_COMPOUND_FILE;
}

CRecordStream::~CRecordStream() = default;

bool CRecordStream::IsRecordFile(const char* path)
{
    // Any compound file passes, whether or not it holds a stream named kStreamName; only a plain
    // file has its first bytes compared.
    if (StgIsStorageFile(path) == STG_OK) return true;
    const std::unique_ptr<CRecordMedium> medium = RecordMediumInFile(path, false);
    // The span points into the medium's buffer, so medium has to outlive head. A file that can't
    // be opened gives an empty span and fails the size test.
    const auto head = medium ? medium->Peek() : std::span<const uint8_t>();
    return head.size() >= sizeof kMagic && std::memcmp(head.data(), kMagic, sizeof kMagic) == 0;
}

// Answers 0 for success, 1 when the stream or its header is unusable or memory ran out, and
// otherwise the error of the file or storage.
int32_t CRecordStream::Open(std::string& path, HGLOBAL block)
try {
    // Set before anything is opened, because AbandonMedium learns from the state whether it is
    // undoing a read or a write.
    state = State::Reading;
    const int32_t result = OpenMedium(path, block);
    if (result != 0) {
        state = State::Closed;
        return result;
    }
    if (ReadHeader()) return 0;
    AbandonMedium();
    return 1;
} catch (const std::bad_alloc&) {
    SetNoMemory();
    AbandonMedium();
    return 1;
}

int32_t CRecordStream::OpenMedium(std::string& path, HGLOBAL block)
{
    if (mediumKind == RECORD_MEMORY) {
        medium = RecordMediumInMemory(block);
        return 0;
    }
    // A root the owner already holds is used again, without preparing a working copy or opening
    // the file anew.
    IStorage* root = owner ? owner->GetRootStorage() : nullptr;
    const bool isNewRoot = !root;
    if (!root) {
        if (owner) owner->PrepareWorkingCopy(path);
        // Without an owner there is nobody to hold a root storage, so the path is then read as a
        // plain file. mediumKind is corrected to what was really found, since closing and
        // abandoning depend on it.
        if (!owner || StgIsStorageFile(path.c_str()) != STG_OK) {
            mediumKind = RECORD_PLAIN_FILE;
            medium = RecordMediumInFile(path.c_str(), false);
            if (medium) return 0;
            // Fetched before ReleaseWorkingCopy, whose own calls could change the last error.
            const int32_t error = LastErrorOr(-1);
            if (owner) owner->ReleaseWorkingCopy();
            return error;
        }
        const int32_t result = StgOpenStorage(path.c_str(), STGM_TRANSACTED | STGM_READ, &root);
        if (result != STG_OK) return result;
        owner->SetRootStorage(root);
    }
    mediumKind = RECORD_COMPOUND_FILE;
    IStream* stream;
    if (root->OpenStream(kStreamName, STGM_READWRITE | STGM_SHARE_EXCLUSIVE, &stream) != STG_OK) {
        // Only a root opened by this call is let go of; one that the owner had before stays with
        // it. A new root implies an owner, as the branch above has returned without one.
        if (isNewRoot) owner->SetRootStorage(nullptr);
        return 1;
    }
    medium = RecordMediumInStream(stream);
    return 0;
}

// A short file or a wrong magic fails without setting a status here; an unsupported version sets
// one that says why.
bool CRecordStream::ReadHeader()
{
    const std::span<const uint8_t> bytes = TakeRaw(sizeof(RECORDHEADER));
    RECORDHEADER header;
    if (bytes.size() != sizeof header) return false;
    std::memcpy(&header, bytes.data(), sizeof header);
    if (std::memcmp(header.magic, kMagic, sizeof header.magic) != 0) return false;
    if (header.majorVersion > kNewestMajor) {
        SetStatus(DOCSTATUS_NEWER_VERSION);
        return false;
    }
    if (header.minorVersion != 0 && header.minorVersion != 16) {
        SetStatus(DOCSTATUS_MINOR_VERSION);
        return false;
    }

    majorVersion = header.majorVersion;
    for (const VERSIONBYTES& known : kVersions) { // the minor version tells the newest two apart
        // Below major 8 the minor byte is ignored, so 7 with 16 is still FORMAT_RECORDS_4. With
        // major 8 it must match: 0 gives FORMAT_RECORDS_5 and 16 gives FORMAT_PAGES.
        if (known.major == majorVersion &&
            (known.minor == header.minorVersion || majorVersion < kNewestMajor)) {
            formatVersion = known.version;
        }
    }
    // Any byte other than 1 and 2 is read as raw.
    encoding = header.encoding == 1   ? Encoding::RunLength
               : header.encoding == 2 ? Encoding::Deflate
                                      : Encoding::Raw;
    body = std::make_unique_for_overwrite<uint8_t[]>(kBodyRoom);
    bodyStart = sizeof(RECORDHEADER);
    return encoding != Encoding::Deflate || OpenDeflatedBody();
}

int32_t CRecordStream::Create(const std::string& path)
try {
    state = State::Writing;
    int32_t result = CreateMedium(path);
    if (result != 0) {
        state = State::Closed;
    } else if (!WriteHeader()) {
        AbandonMedium();
        result = 1;
    }
    // The 1 of a failed header is no storage result, so it ends as DOCSTATUS_WRITE_FAILED.
    if (result != 0) SetStatusFromScode(result, DOCSTATUS_WRITE_FAILED);
    return result;
} catch (const std::bad_alloc&) {
    SetNoMemory();
    AbandonMedium();
    return 1;
}

int32_t CRecordStream::CreateMedium(const std::string& path)
{
    if (mediumKind == RECORD_MEMORY || mediumKind == RECORD_COUNTING) {
        medium =
            mediumKind == RECORD_MEMORY ? RecordMediumInMemory(nullptr) : RecordMediumNowhere();
        return 0;
    }
    // FORMAT_PAGES is written as a plain file whatever the flags ask for, and so is everything
    // without an owner. A compound file being written therefore has an owner, which CloseMedium
    // relies on.
    if (mediumKind == RECORD_PLAIN_FILE || formatVersion == FORMAT_PAGES || !owner) {
        mediumKind = RECORD_PLAIN_FILE;
        medium = RecordMediumInFile(path.c_str(), true);
        // Made negative so that it can't be mistaken for the 1 of a failed header: error 5 becomes
        // -5, and a missing code becomes -1.
        return medium ? 0 : -std::abs(LastErrorOr(1));
    }

    IStorage* root = owner->GetRootStorage();
    if (!root) {
        // Transacted, so what is written below this root takes effect only with the Commit in
        // CloseMedium.
        const int32_t result = StgCreateDocfile(
            path.c_str(), STGM_TRANSACTED | STGM_CREATE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE,
            &root);
        if (result != STG_OK) return result;
        owner->SetRootStorage(root);
    }
    IStream* stream;
    if (root->CreateStream(kStreamName, STGM_CREATE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE,
                           &stream) != STG_OK) {
        owner->SetRootStorage(nullptr);
        return STG_FAILED;
    }
    medium = RecordMediumInStream(stream);
    return 0;
}

bool CRecordStream::WriteHeader()
{
    // The fallback must be settled before the header is filled in, because the header names the
    // encoding that the body really uses.
    if (encoding == Encoding::Deflate && !StartDeflating()) encoding = Encoding::RunLength;
    if (encoding == Encoding::RunLength) runLength = std::make_unique<CRunLengthEncoder>();
    body = std::make_unique_for_overwrite<uint8_t[]>(kBodyRoom);
    // Counting covers the body alone, without the 16 bytes of the header. The body buffer and the
    // encoder are set up all the same.
    if (mediumKind == RECORD_COUNTING) return true;

    RECORDHEADER header{};
    std::memcpy(header.magic, kMagic, sizeof header.magic);
    header.majorVersion = kNewestMajor;
    for (const VERSIONBYTES& known : kVersions) {
        if (known.version != formatVersion) continue;
        header.majorVersion = known.major;
        header.minorVersion = known.minor;
    }
    majorVersion = header.majorVersion;
    header.encoding = uint8_t(encoding);
    bodyStart = sizeof header;
    return WriteRaw(&header, sizeof header);
}

// After a failure to open or create: what this stream did not open itself is let go of as well, so
// that the next reader starts from the document's own path.
void CRecordStream::AbandonMedium()
{
    // Must be read before LetGo, which sets the state to Closed.
    const bool wasReading = state == State::Reading;
    // Without this, destroying the medium would free the block given to Open. A block made for
    // writing is not detached and goes with the medium.
    if (medium && wasReading) medium->DetachBlock(); // still the caller's
    LetGo();
    if (!owner || mediumKind == RECORD_MEMORY || mediumKind == RECORD_COUNTING) return;
    if (mediumKind == RECORD_PLAIN_FILE && wasReading) owner->ReleaseWorkingCopy();
    if (mediumKind == RECORD_COMPOUND_FILE || wasReading) owner->SetRootStorage(nullptr);
}

// Answers whether everything asked for succeeded. Discarding a written stream can therefore answer
// true, while closing one that is already closed answers false.
bool CRecordStream::Close(bool commit, HGLOBAL* block)
{
    ClearObjects();
    if (state == State::Closed) return false;
    const bool isKept = commit && state == State::Writing;
    // A discarded stream doesn't finish its body, since its contents are not wanted.
    bool isWhole = !isKept || FinishBody();
    if (mediumKind == RECORD_MEMORY) {
        // The block is handed over even when finishing failed or commit is false, so the result
        // has to be checked as well. Without a place to put it, LetGo destroys the medium and
        // frees the block, even one that was given to Open.
        if (block) *block = medium->DetachBlock();
    } else if (!CloseMedium(isKept && isWhole)) {
        isWhole = false;
    }
    LetGo();
    return isWhole;
}

void CRecordStream::LetGo()
{
    medium.reset();
    body.reset();
    runLength.reset();
    deflated.reset();
    state = State::Closed;
}

bool CRecordStream::FinishBody()
{
    // The encoders are finished only after the waiting part of the body has gone through them, as
    // their closing bytes must come last.
    if (!SpillBody(bodyEnd - bodyNext)) return false;
    switch (encoding) {
    case Encoding::RunLength:
        return RleFlush();
    case Encoding::Deflate:
        return FinishDeflatedBody();
    default:
        return true;
    }
}

// Half a drawing never replaces a whole one: a compound file changes only when everything before
// has succeeded.
bool CRecordStream::CloseMedium(bool isKept)
{
    const bool isWritten = state == State::Writing;
    const bool isWhole = medium->Close();
    if (!isWhole) {
        // The reason lies in the medium, so it is fetched before the reset below.
        SetStatusFromScode(medium->GetFailure(),
                           isWritten ? DOCSTATUS_WRITE_FAILED : DOCSTATUS_READ_FAILED);
    }
    // Releases the stream before its root storage is committed or reverted.
    medium.reset();
    if (!isWritten || mediumKind != RECORD_COMPOUND_FILE) return isWhole;

    // A failed FinishBody arrives here as isKept false, a failed last write as isWhole false;
    // either one leads to Revert.
    isKept = isKept && isWhole;
    IStorage* root = owner->GetRootStorage();
    const int32_t result = !root ? STG_FAILED : isKept ? root->Commit(0) : root->Revert();
    if (result != STG_OK) {
        SetStatusFromScode(result, DOCSTATUS_OLE_ERROR);
        return false;
    }
    return isWhole;
}

// Disk and memory troubles get a status of their own whatever the caller was doing; for anything
// else the caller's status is used.
void CRecordStream::SetStatusFromScode(int32_t scode, uint32_t otherwise)
{
    switch (scode) {
    case STG_DISK_FULL:
    case STG_READ_ONLY_DISK:
    case STG_NOT_READY:
        SetStatus(DOCSTATUS_DISK_ERROR);
        break;
    case MEDIUM_NO_MEMORY:
        SetNoMemory();
        break;
    default:
        SetStatus(otherwise);
    }
}
