// The one stream through which every persistent class reads and writes itself. CRecordStream and
// CChunkStream implement it; an operation that a stream does not have answers failure.
#pragma once

#include "storage/stream/document_status.h"
#include "storage/stream/record_frames.h"
#include "storage/stream/ref_object.h"
#include "storage/stream/shared_objects.h"

#include <cstdint>
#include <functional>
#include <type_traits>
#include <utility>
#include <vector>

// What a reader or writer hands to its stream, for the content objects that ask.
struct STREAMOPTIONS {
    const uint32_t* thumbnailStart = nullptr; // first page whose thumbnail is wanted; null: all
    uint32_t thumbnailCount = 0;
};

class CDocStream
{
public:
    explicit CDocStream(const STREAMOPTIONS& options); // fetches the three hooks
    CDocStream(const CDocStream&) = delete;
    CDocStream& operator=(const CDocStream&) = delete;
    virtual ~CDocStream();

    virtual bool Read(void* data, uint32_t size) = 0; // all of it, or failure
    virtual bool Write(const void* data, uint32_t size) = 0;
    // Reads as many bytes as a file says. Memory grows only with those that arrive.
    bool ReadBytes(uint32_t size, std::vector<uint8_t>& bytes);

    // Record streams only. Lengths and numbers are most significant byte first; `size` answers
    // how many bytes the number takes.
    virtual bool ReadVarUInt(uint32_t& /*value*/, uint32_t* /*size*/ = nullptr) { return false; }
    virtual bool WriteVarUInt(uint32_t /*value*/, uint32_t* /*size*/ = nullptr) { return false; }
    virtual bool BeginWriteRecord(uint32_t& /*record*/, uint32_t /*framing*/) { return false; }
    virtual bool EndWriteRecord(uint32_t /*record*/) { return false; }
    virtual bool BeginReadRecord(uint32_t& /*record*/, uint32_t /*framing*/,
                                 uint32_t* /*length*/ = nullptr)
    {
        return false;
    }
    virtual bool EndReadRecord(uint32_t /*record*/) { return false; }
    virtual bool GetPosition(uint32_t* /*position*/ = nullptr) { return false; }
    virtual bool Skip(uint32_t /*size*/) { return false; }

    // A record around what `body` reads or writes.
    template <class Body> bool ReadFramed(uint32_t framing, Body body)
    {
        uint32_t record = 0;
        return BeginReadRecord(record, framing) && body() && EndReadRecord(record);
    }
    template <class Body> bool WriteFramed(uint32_t framing, Body body)
    {
        uint32_t record = 0;
        return BeginWriteRecord(record, framing) && body() && EndWriteRecord(record);
    }

    // Chunk streams only: the next bytes, left in the stream or taken from it.
    virtual const uint8_t* Peek(uint32_t /*size*/) { return nullptr; }
    virtual const uint8_t* ReadInPlace(uint32_t /*size*/) { return nullptr; }

    // Fixed-size numbers and plain records, little-endian as in memory.
    template <class T> bool ReadValue(T& value)
    {
        static_assert(std::is_trivially_copyable_v<T>);
        return Read(&value, sizeof value);
    }
    template <class T> bool WriteValue(const T& value)
    {
        static_assert(std::is_trivially_copyable_v<T>);
        return Write(&value, sizeof value);
    }

    // Shared objects are written once under a positive id and then named by the negative one.
    int32_t AddObject(int32_t id, CRefObject* object, bool raw = false);
    int32_t FindOrAddObject(CRefObject* object, bool raw = false);
    // Below 0: the stream has it. 0: nobody shares it, or it has to be written again in full, since
    // it differs there, or readers refuse a drawing that repeats too much.
    int32_t GetIdToWrite(CRefObject* object);
    CRefObject* GetObject(int32_t id) const { return objects.Get(id); }
    // Null also when the object is of another class: an id from a file proves nothing.
    template <class T> T* GetObjectAs(int32_t id) const { return dynamic_cast<T*>(GetObject(id)); }
    // An object that could not be read after all.
    void RemoveObject(const CRefObject* object) { objects.Remove(object); }
    // Between contents, when nothing is being read: also does what waited for that.
    void ClearObjects();
    void AtClear(std::function<void()> action) { atClear.push_back(std::move(action)); }
    bool IsBeingRead(const CRefObject* object) const; // by a guard OpenObject
    // What is being read or written around the next object, from the outside in.
    template <class Visit> void VisitOpenObjects(Visit visit) const
    {
        for (const OpenLevel& level : openLevels) {
            if (level.object) visit(*level.object);
        }
    }

    void SetStatus(uint32_t status);           // keeps and reports only a rise in severity
    void SetNoMemory();                        // GetLastError tells it, too
    void ForgetErrors(uint32_t earlierStatus); // but not that memory or the host has stopped it
    uint32_t GetStatus() const { return status & 0xFFFF0000; }
    uint32_t GetStatusCode() const { return status; }

    // A reference repeats what stands in the file once, perhaps a group that repeats others itself.
    // False: a few lines would grow into more than anybody can draw, or nest too deep. Writers and
    // readers count alike.
    bool CountRepeated(const CRefObject& object);
    bool CountRepeated(uint64_t drawWeight);
    bool CanRepeat(uint64_t drawWeight) const // always what costs nothing, such as images
    {
        return drawWeight == 0 || repeated + drawWeight <= kMostNamed;
    }
    bool IsOvergrown() const { return isOvergrown; } // or nested too deep: all reading fails

    // Something was read over that no class can hold: what was read must not replace the file
    // that it came from.
    void SetIncomplete() { isIncomplete = true; }
    bool IsIncomplete() const { return isIncomplete; }
    // Something was lost on the way: what was read may be kept elsewhere, but not in place of the
    // file that it came from.
    void SetDamaged() { isDamaged = true; }
    bool IsDamaged() const { return isDamaged; }

    uint16_t GetFormatVersion() const { return formatVersion; }
    const uint32_t* GetThumbnailStart() const { return options.thumbnailStart; }
    uint32_t GetThumbnailCount() const { return options.thumbnailCount; }

protected:
    bool AskCancelled();                // asks the host; once true, always true
    void ReportProgress(uint32_t size); // bytes just read

    uint16_t formatVersion = 0;

private:
    static constexpr uint64_t kMostRepeated = 1 << 22;             // symbols: seconds of drawing
    static constexpr uint64_t kMostNamed = kMostRepeated / 8 * 7;  // some weigh more when read
    static constexpr uint64_t kMostRewritten = kMostRepeated * 16; // gigabytes
    static constexpr uint32_t kMostLevels = 256;

    friend class OpenObject;
    using CancelHook = uint16_t (*)();
    using NumberHook = void (*)(uint32_t);
    struct OpenLevel {
        const CRefObject* object;
        uint32_t height; // levels inside
    };
    void EnterObject(const CRefObject* object);
    void LeaveObject();
    void CountLevels(uint32_t height); // so many inside the innermost one

    STREAMOPTIONS options;
    uint32_t status = 0;
    uint16_t cancelled = 0;
    CancelHook cancelHook;
    NumberHook errorHook;
    NumberHook progressHook;
    CSharedObjects objects;
    std::vector<std::function<void()>> atClear;
    std::vector<OpenLevel> openLevels; // outermost first
    uint64_t repeated = 0;
    uint64_t rewritten = 0;
    bool isOvergrown = false;
    bool isIncomplete = false;
    bool isDamaged = false;
};

// An object that is being read or written, as long as its guard lives. Objects hold objects: a
// damaged file may nest them without end, or put one into itself. And what nests too deep to be
// read again isn't written.
class OpenObject
{
public:
    // Null for one that is only named by its id.
    OpenObject(CDocStream& stream, const CRefObject* object) : stream(stream)
    {
        stream.EnterObject(object);
    }
    ~OpenObject() { stream.LeaveObject(); }
    OpenObject(const OpenObject&) = delete;
    OpenObject& operator=(const OpenObject&) = delete;

    bool IsTooDeep() const { return stream.isOvergrown; } // then all reading or writing fails

private:
    CDocStream& stream;
};
