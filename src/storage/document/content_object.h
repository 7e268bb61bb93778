// What a drawing consists of at the top level: its pages, its thumbnails, and contents that the
// library doesn't understand. The base class keeps the last ones as bytes, so that a drawing passes
// through a load and a save without losing them.
#pragma once

#include "storage/document/content_kinds.h"
#include "storage/document/property_set.h"

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>
#include <vector>

class CChunkStream;
class CRecordStream;

class CContentObject
{
public:
    explicit CContentObject(uint32_t kind);
    CContentObject(const CContentObject& other);
    CContentObject& operator=(const CContentObject&) = delete;
    virtual ~CContentObject() = default;

    // The whole object in both file forms. Read: the reader has entered the list of type `tag`, or
    // has read the record's code, which stands for `tag`. Written: with the list or the code.
    // Whoever called leaves the list.
    virtual bool ReadChunk(CChunkStream& stream, FOURCC tag);
    virtual bool WriteChunk(CChunkStream& stream);
    virtual bool ReadRecord(CRecordStream& stream, FOURCC tag);
    virtual bool WriteRecord(CRecordStream& stream);
    virtual std::unique_ptr<CContentObject> Clone() const;
    // Lets another object read the bytes that are kept here: a wrong bit in the name of a content
    // makes it one that nobody knows. False: the bytes make no sense to it.
    bool ReadAgain(CContentObject& reader);

    uint32_t GetKind() const { return kind; }
    std::span<const uint8_t> GetData() const { return {data.get(), size}; }

    // The properties as a part of the derived classes' own forms.
    bool ReadPropertiesChunk(CChunkStream& stream); // after the begin tag 0x80000000
    bool WritePropertiesChunk(CChunkStream& stream) const;
    bool ReadPropertiesRecord(CRecordStream& stream);
    bool WritePropertiesRecord(CRecordStream& stream) const;

    CPropertySet properties;

private:
    struct Free {
        void operator()(uint8_t* memory) const { std::free(memory); }
    };
    template <class Read> bool FillData(uint32_t wanted, Read read);

    const uint32_t kind;
    FOURCC tag = 0;                      // under which it was read
    uint16_t recordForm = 0;             // of the bytes that were read, as the record stream has it
    std::unique_ptr<uint8_t, Free> data; // what isn't understood; it grows in its place
    uint32_t size = 0;
};

// The contents of a drawing, in the order of its file.
class CContentList
{
public:
    using Objects = std::vector<std::unique_ptr<CContentObject>>;

    CContentObject& Insert(std::unique_ptr<CContentObject> object); // at the end
    std::unique_ptr<CContentObject> RemoveTail();                   // null: the list is empty

    size_t GetCount() const { return objects.size(); }
    CContentObject* GetHeadObject() const { return objects.empty() ? nullptr : objects[0].get(); }
    Objects::const_iterator begin() const { return objects.begin(); }
    Objects::const_iterator end() const { return objects.end(); }

private:
    Objects objects;
};
