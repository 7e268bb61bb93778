// The native drawing file: a header of 16 bytes, then nested records. Each record is a length and
// its body; the whole is stored as it is, run-length encoded or deflated. It lies in a stream of a
// compound file, in a plain file or in a block of memory.
#pragma once

#include "platform/platform.h"
#include "storage/stream/document_stream.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

class CRecordFileOwner;
class CRecordMedium;
struct z_stream_s;

enum : uint32_t { // how a record stream is made
    RECORD_COMPOUND_FILE = 0,
    RECORD_PLAIN_FILE = 1,
    RECORD_MEMORY = 2,
    RECORD_COUNTING = 3, // nothing is kept, but positions count
    RECORD_MEDIUM_MASK = 0xF,
    RECORD_FIRST_PAGE_ONLY = 1u << 24,
    RECORD_RAW_BODY = 1u << 28, // any other value of these four bits: the body is packed
    RECORD_BODY_MASK = 0xFu << 28
};

class CRecordStream final : public CDocStream
{
public:
    // Without an owner there are no compound files. A file that is read brings its own version.
    explicit CRecordStream(uint32_t flags, const STREAMOPTIONS& options = {}, uint16_t version = 0,
                           CRecordFileOwner* owner = nullptr);
    ~CRecordStream() override; // writes nothing: what wasn't closed is lost

    // Both answer 0 when the stream is ready. The path may change to that of a working copy.
    // Open: 1, no record file is there; other values, why the medium can't be opened. A block is
    // the stream's from then on, until Close hands it back.
    int32_t Open(std::string& path, HGLOBAL block = nullptr);
    // Create: 1, the header can't be written; below 0, why the medium can't be made.
    int32_t Create(std::string& path);
    // Without commit nothing that was written replaces the document's file. A block of memory is
    // handed to the caller, or freed when nobody asks for it.
    bool Close(bool commit, HGLOBAL* block = nullptr);

    bool Read(void* data, uint32_t size) override;
    bool Write(const void* data, uint32_t size) override;
    bool ReadVarUInt(uint32_t& value, uint32_t* size = nullptr) override;
    bool WriteVarUInt(uint32_t value, uint32_t* size = nullptr) override; // the low 30 bits
    // Records nest, and whoever reads one gives the framing flags that it was written with.
    bool BeginWriteRecord(uint32_t& record, uint32_t framing) override;
    bool EndWriteRecord(uint32_t record) override;
    bool BeginReadRecord(uint32_t& record, uint32_t framing, uint32_t* length = nullptr) override;
    bool EndReadRecord(uint32_t record) override; // passes over what wasn't read
    bool GetPosition(uint32_t* position = nullptr) override;
    bool Skip(uint32_t size) override;

    // Never true for a record that has no length. `remaining` only ever becomes 0.
    bool IsAtRecordEnd(uint32_t* remaining = nullptr) const;
    uint8_t GetMajorVersion() const { return majorVersion; } // of the file's header
    bool WritesFirstPageOnly() const { return firstPageOnly; }

private:
    uint8_t majorVersion = 0;
    bool firstPageOnly;
};
