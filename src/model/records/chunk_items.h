// What the chunk forms of all classes consist of: sized values, and groups of tags that end with
// the number after their begin tag.
#pragma once

#include "storage/stream/chunk_stream.h"

#include <cstring>

// The next value, which stays in the stream.
template <class Value> bool ChunkPeek(CChunkStream& stream, Value& value)
{
    const uint8_t* const next = stream.Peek(sizeof value);
    if (next) std::memcpy(&value, next, sizeof value);
    return next != nullptr;
}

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

// A length with a wrong bit would hide what follows: no later version adds so much to a value.
inline void ChunkCheckLength(CChunkStream& stream, uint32_t& length, uint32_t size)
{
    constexpr uint32_t kMostAdded = 0xFF;
    if (length <= size || length - size <= kMostAdded) return;
    stream.SetDamaged();
    length = size;
}

// Reads an item whose value has so many bytes. A shorter one is of a form that nobody knows, and is
// passed over.
template <class Body> bool ChunkReadFixed(CChunkStream& stream, uint32_t size, Body readBody)
{
    return ChunkReadSized(stream, [&](uint32_t& length) {
        ChunkCheckLength(stream, length, size);
        return length < size || readBody();
    });
}

template <class Body>
bool ChunkWriteSized(CChunkStream& stream, uint32_t tag, uint32_t length, Body writeBody)
{
    return stream.WriteValue(tag) && stream.WriteValue(length) && writeBody();
}

// The tags of a group whose begin tag has been read. `readItem` reads what belongs to one of them,
// or passes over it with ChunkSkipUnknown. An end tag of 0 stands for the number after the begin
// tag.
template <class Item>
bool ChunkReadGroup(CChunkStream& stream, uint32_t beginTag, Item readItem, uint32_t endTag = 0)
{
    if (endTag == 0) endTag = beginTag | TAG_MARKER_END;
    for (;;) {
        uint32_t tag = 0;
        if (!stream.ReadValue(tag)) return false;
        if (tag == endTag) return true;
        if (ChunkIsMarkerLike(tag, endTag)) {
            stream.SetDamaged();
            return true;
        }
        if (!readItem(tag)) return false;
    }
}

template <class Body>
bool ChunkWriteGroup(CChunkStream& stream, uint32_t beginTag, Body writeBody, uint32_t endTag = 0)
{
    return stream.WriteValue(beginTag) && writeBody() &&
           stream.WriteValue(endTag != 0 ? endTag : beginTag | TAG_MARKER_END);
}
