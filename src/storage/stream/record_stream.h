// The native drawing file: a header of 16 bytes, then nested records. Each record is a length and
// its body; the whole is stored as it is, run-length encoded or deflated. It lies in a stream of a
// compound file, in a plain file or in a block of memory.
#pragma once

#include "platform/platform.h"
#include "storage/stream/document_stream.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

class CRecordFileOwner;
class CRecordMedium;
class CRunLengthEncoder;
struct DEFLATESTATE;

enum : uint32_t { // how a record stream is made
    RECORD_COMPOUND_FILE = 0,
    RECORD_PLAIN_FILE = 1,
    RECORD_MEMORY = 2,
    RECORD_COUNTING = 3, // nothing is kept, but positions count
    RECORD_MEDIUM_MASK = 0xF,
    RECORD_FIRST_PAGE_ONLY = 1u << 24,
    RECORD_RAW_BODY = 1u << 28,
    RECORD_PACKED_BODY = 3u << 28, // run-length encoded or deflated, as the version has it
    RECORD_BODY_MASK = 0xFu << 28
};

class CRecordStream final : public CDocStream
{
public:
    // Without an owner there are no compound files. A file that is read brings its own version.
    explicit CRecordStream(uint32_t flags, const STREAMOPTIONS& options = {}, uint16_t version = 0,
                           CRecordFileOwner* owner = nullptr);
    ~CRecordStream() override; // writes nothing: what wasn't closed is lost

    static bool IsRecordFile(const char* path); // by its head

    // Both answer 0 when the stream is ready.
    // Open: 1, no record file is there; other values, why the medium can't be opened. The path may
    // change to that of a working copy. A block is the stream's from then on, until Close hands it
    // back.
    int32_t Open(std::string& path, HGLOBAL block = nullptr);
    // Create: 1, the header can't be written; below 0, why the medium can't be made.
    int32_t Create(const std::string& path);
    // Without commit a compound file stays as it was. A block of memory is handed to the caller, or
    // freed when nobody asks for it.
    bool Close(bool commit, HGLOBAL* block = nullptr);

    bool Read(void* data, uint32_t size) override; // never beyond the innermost record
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
    // Stored records can be moved as bytes between files of one form. 0: to no other file, because
    // the lengths of records inside them lie elsewhere.
    uint16_t GetRecordForm() const { return encoding == Encoding::Deflate ? 0 : formatVersion; }
    void SetStatusFromScode(int32_t scode, uint32_t otherwise); // of a medium or storage
    bool WritesFirstPageOnly() const { return firstPageOnly; }

private:
    static constexpr char kMagic[12] = "TAVOLINEDOC"; // of the header and of a deflated file's end
    static constexpr uint32_t kBodyRoom = 32768;
    static constexpr uint32_t kLengthSize = 4; // kept free before a record's body
    static constexpr uint32_t kPiece = 1024;   // so much at a time goes to the encoder and comes
                                               // from the medium

    enum class State : uint8_t { Closed, Reading, Writing };
    enum class Encoding : uint8_t { Raw = 0, RunLength = 1, Deflate = 2 }; // as in the header

    struct Record {
        bool hasLength;
        bool mayHoldSymbols = false;
        uint32_t slot = 0;     // of a deflated body's index, from 1
        uint64_t position = 0; // writing: of the length
        uint64_t end = 0;      // reading: of the body, and never beyond the record around it
        uint64_t placedAt = 0; // on the medium: the run-length encoder has the length already
    };

    // record_stream.cpp
    int32_t OpenMedium(std::string& path, HGLOBAL block);
    int32_t CreateMedium(const std::string& path);
    bool ReadHeader();
    bool WriteHeader();
    void AbandonMedium();
    void LetGo(); // of the medium and all that was read or written through it
    bool FinishBody();
    bool CloseMedium(bool isKept);

    // record_framing.cpp: records, numbers and the two ways through the body buffer
    uint64_t GetBodyPosition() const;
    uint64_t GetReadEnd() const; // of the innermost record
    bool ReadLongVarUInt(uint32_t& value, uint32_t* size);
    bool IsLengthSuppressed(uint32_t framing) const;
    bool OverwriteLength(const Record& record, uint32_t length);
    void LimitReading(); // after each change to the buffer or the open records
    bool ReadOn(uint8_t* out, uint32_t size);
    bool WriteOn(const uint8_t* bytes, uint32_t size);
    bool Refill();
    bool SkipBytes(uint64_t size);
    bool SpillBody(uint32_t size);
    uint32_t Decode(uint8_t* out, uint32_t size);
    bool Encode(const uint8_t* bytes, uint32_t size);
    std::span<const uint8_t> TakeRaw(size_t wanted);
    bool WriteRaw(const void* bytes, size_t size);

    // run_length_body.cpp
    uint32_t RleDecode(uint8_t* out, uint32_t size);
    bool RleEncode(uint32_t& size); // of the first waiting bytes; may take some more
    bool RleFlush();

    // deflated_body.cpp
    bool OpenDeflatedBody();
    bool StartInflating(uint64_t from, uint64_t to);
    uint32_t InflateRead(uint8_t* out, uint32_t size);
    bool StartDeflating();
    bool DeflateWrite(const void* bytes, uint32_t size, bool isLast);
    bool FinishDeflatedBody();

    uint32_t mediumKind;
    Encoding encoding;
    State state = State::Closed;
    uint8_t majorVersion = 0;
    bool firstPageOnly;
    CRecordFileOwner* const owner;
    std::unique_ptr<CRecordMedium> medium;

    // Decoded bytes that wait to be read, or written ones that wait for the encoder.
    std::unique_ptr<uint8_t[]> body;
    uint32_t bodyNext = 0, bodyEnd = 0; // those that wait
    uint32_t readEnd = 0;               // of those that the innermost record may still read
    uint64_t bodyStart = 0;             // position of the buffer's first byte

    size_t rawSeen = 0;    // bytes of the medium that the host was told of, but nobody took
    uint64_t rawLimit = 0; // where the body ends on the medium; 0: at the medium's end
    bool isBroken = false; // the medium or the host ended the reading
    std::span<const uint8_t> encoded; // taken, not yet decoded

    std::vector<Record> records; // the open ones, outermost first
    std::vector<uint32_t> index; // lengths of a deflated body's records
    std::unique_ptr<CRunLengthEncoder> runLength;
    std::vector<uint8_t> runLengthOut;
    std::unique_ptr<DEFLATESTATE> deflated;
};
