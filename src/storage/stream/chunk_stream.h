// The older drawing file and the blocks of memory in which symbols are exchanged: a RIFF file of
// the form "QVX ". What classes write into a chunk is cut into blocks, each with its own encoding:
// chunk_blocks.cpp. Their data are tags, which a reader that doesn't know them can pass over:
// chunk_tags.cpp.
#pragma once

#include "platform/platform.h"
#include "storage/stream/document_stream.h"

#include <bit>
#include <memory>
#include <vector>

enum : uint32_t { // how a chunk stream is made
    CHUNK_MEMORY = 2,
    CHUNK_PLAIN_BLOCKS = 1u << 28,
    CHUNK_RUN_LENGTH_BLOCKS = 2u << 28
};

enum CHUNKRESULT { CHUNK_FAILED = 0, CHUNK_ENTERED = 1, CHUNK_MISSING = 2 };

// The form of a tag: what follows it.
enum : uint32_t {
    TAG_MARKER = 0x80000000,      // nothing; without this bit: a u32 length and so many bytes
    TAG_MARKER_ID = 0x40000000,   // a marker that brings a u32
    TAG_MARKER_CODE = 0x08000000, // the same
    TAG_MARKER_END = 1,           // closes the marker without this bit
    TAG_NESTED_CHUNK = 0x20000000 // no marker: the data go on in the chunk after the next
};

// Whether a begin marker brings a u32. Styles of other makers name their creator in one, and styles
// of text their number, though their bits don't say so.
constexpr bool TagHasValue(uint32_t marker)
{
    constexpr uint32_t extensionStyle = 0x800000C2;
    constexpr uint32_t textStyle = 0x8000008A;
    return marker & (TAG_MARKER_ID | TAG_MARKER_CODE) || marker == extensionStyle ||
           marker == textStyle;
}

// Whether a wrong bit has made this of the marker: none of those that tell tags from each other.
constexpr bool ChunkIsMarkerLike(uint32_t tag, uint32_t marker)
{
    constexpr uint32_t used =
        TAG_MARKER | TAG_MARKER_ID | TAG_MARKER_CODE | TAG_NESTED_CHUNK | 0xFF;
    const uint32_t wrong = tag ^ marker;
    return std::has_single_bit(wrong) && !(wrong & used);
}

class CChunkStream final : public CDocStream
{
public:
    explicit CChunkStream(uint32_t flags, const STREAMOPTIONS& options = {}, uint16_t version = 0);
    ~CChunkStream() override; // keeps nothing of what was written and not closed

    // Memory streams have no path. The block that is read stays the caller's and must outlive the
    // stream. An open stream stands in the version chunk, a created one behind it.
    bool Open(const char* path, HGLOBAL block = nullptr);
    bool Create(const char* path = nullptr);
    // Hands a written block of memory to the caller; it is freed when nobody asks for it.
    bool Close(bool keep, HGLOBAL* block = nullptr);

    // Reading: enters the next chunk of any kind, or with `isList` the next list of that type, and
    // tells what it found. Writing: makes one. A list's id is its type. Whatever the answer, the
    // caller leaves what it entered.
    CHUNKRESULT Descend(bool& isList, FOURCC& id);
    // Leaves chunks until `depth` are left above the outermost; below 0: so many less than now.
    bool Ascend(int depth, bool quiet = false);
    bool GetChunkExtent(uint32_t& offset, uint32_t& size) const; // reading: of the chunk's data
    // Reading: when the data of the chunk just entered begin with this number, which is no block's
    // header, this file stores all data as they are.
    void AcceptBareData(uint32_t first);

    bool Read(void* data, uint32_t size) override;
    bool Write(const void* data, uint32_t size) override;
    bool Skip(uint32_t size) override;
    const uint8_t* Peek(uint32_t size) override;
    const uint8_t* ReadInPlace(uint32_t size) override;      // the low 16 bits of the size count
    bool GetPosition(uint32_t* position = nullptr) override; // bytes read since Descend

    bool SkipTag(uint32_t tag); // what belongs to a tag just read, up to its end marker
    // How far a value goes on behind the length that has just been read: some always did.
    uint32_t PeekOverhang(uint32_t tag, uint32_t length);
    // A u32 length, then so many bytes: the first `size` are read, or none where there are fewer.
    bool ReadSizedBlock(void* data, uint32_t size, bool skipRest);

    HMMIO GetFile() const { return file; } // for data that are stored without blocks

    uint32_t copyFlag = 0; // of the writer of linked texts

private:
    static constexpr uint32_t kBlockRoom = 8192;   // data in a written block
    static constexpr uint32_t kBufferRoom = 16384; // two blocks, so that Peek sees over a border

    enum class State : uint8_t { Closed, Reading, Writing };

    bool OpenFile(const char* path, HGLOBAL given);
    bool CreateFile(const char* path);
    bool ReadVersion();
    bool WriteVersion();
    bool IsCut(const MMCKINFO& chunk);
    bool LeaveChunks(size_t kept, bool quiet);

    bool SkipValue(uint32_t tag);
    template <class Value> Value PeekAt(uint32_t offset);
    bool PeekFill(uint32_t tag, uint32_t& offset);

    // chunk_blocks.cpp: the data of the current chunk
    bool ReadOn(uint8_t* out, uint32_t size); // null: past so many bytes
    bool ReadBlock();
    bool ReadStored(void* data, uint32_t size);
    bool WriteBlock();

    const uint32_t flags;
    State state = State::Closed;
    HMMIO file = nullptr;
    HGLOBAL block = nullptr;      // locked while the file is open over it
    std::vector<MMCKINFO> chunks; // the entered ones, outermost first

    // Decoded data that wait to be read, or written ones that wait to become a block.
    std::unique_ptr<uint8_t[]> buffer;
    std::unique_ptr<uint8_t[]> encoded; // a block's payload when it isn't plain
    uint32_t next = 0, end = 0;
    uint32_t position = 0;  // since Descend
    uint32_t chunkLeft = 0; // stored bytes of the current chunk that nobody has read
    bool hasEnded = true;   // no more blocks, or none that can be read
    bool isBare = false;    // the data aren't cut into blocks
    bool isCancelled = false;
    uint32_t readCalls = 0;
};

// A later version may have values of its own. Any other tag that nobody knows is a known one with a
// wrong bit, or zeros where a disk lost a block.
inline bool ChunkSkipUnknown(CChunkStream& stream, uint32_t tag)
{
    constexpr uint32_t mostValues = 0xFF;
    if (tag == 0 || tag > mostValues) stream.SetDamaged();
    return stream.SkipTag(tag);
}
