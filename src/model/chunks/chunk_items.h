// What the chunk forms of all classes consist of: sized values, and groups of tags that end with
// the number after their begin tag.
#pragma once

#include "storage/stream/chunk_stream.h"

// A value whose tag has been read. `readBody` gets its length, may correct it, and reads as much as
// it knows; a later version may have stored more behind that.
template <class Body> bool ChunkReadSized(CChunkStream& stream, Body readBody)
{
    uint32_t length = 0, start = 0, end = 0;
    if (!stream.ReadValue(length)) return false;
    stream.GetPosition(&start);
    if (!readBody(length)) return false;
    stream.GetPosition(&end);
    return end - start >= length || stream.Skip(length - (end - start));
}

template <class Body>
bool ChunkWriteSized(CChunkStream& stream, uint32_t tag, uint32_t length, Body writeBody)
{
    return stream.WriteValue(tag) && stream.WriteValue(length) && writeBody();
}

// The tags of a group whose begin tag has been read. `readItem` reads what belongs to one of them,
// or passes over it with SkipTag.
template <class Item> bool ChunkReadGroup(CChunkStream& stream, uint32_t beginTag, Item readItem)
{
    for (;;) {
        uint32_t tag = 0;
        if (!stream.ReadValue(tag)) return false;
        if (tag == (beginTag | TAG_MARKER_END)) return true;
        if (!readItem(tag)) return false;
    }
}

template <class Body> bool ChunkWriteGroup(CChunkStream& stream, uint32_t beginTag, Body writeBody)
{
    return stream.WriteValue(beginTag) && writeBody() &&
           stream.WriteValue(beginTag | TAG_MARKER_END);
}
