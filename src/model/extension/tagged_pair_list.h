// Data of a kind that nobody here knows, taken apart into its tags, so that a save gives it back.
// The symbols and outlines inside are live objects.
#pragma once

#include <cstdint>

class CChunkStream;
class CDocStream;
class CRefObject;

class CTaggedPairList
{
public:
    explicit CTaggedPairList(uint32_t tag) : tag(tag) {}

    // The owner is the object that holds the list: it stands in the stream under the data's id.
    bool ReadChunk(CChunkStream& stream, CRefObject* owner);
    bool WriteChunk(CChunkStream& stream, CRefObject* owner);
    bool ReadRecord(CDocStream& stream, CRefObject* owner);
    bool WriteRecord(CDocStream& stream, CRefObject* owner);

private:
    uint32_t tag; // that introduced the data
};
