// A chunk file in memory that holds what a test writes into its only chunk.
#pragma once

#include "storage/stream/chunk_stream.h"

#include <gtest/gtest.h>

#include <span>

// Runs a write callback inside one 'test' chunk of a new memory stream and keeps the finished file
// as a global memory block, which the destructor frees. ReadBack opens that block again, steps
// past the version chunk, enters the next one and runs a read callback there. ChangeBytes can
// alter the stored bytes between the two, headers included.
class ChunkMemory
{
public:
    template <class Write> explicit ChunkMemory(Write write, uint16_t version = 0x400)
    {
        CChunkStream stream(CHUNK_MEMORY | CHUNK_PLAIN_BLOCKS, {}, version);
        bool isList = false;
        FOURCC id = MakeFourCC('t', 'e', 's', 't');
        EXPECT_TRUE(stream.Create());
        EXPECT_EQ(stream.Descend(isList, id), CHUNK_ENTERED);
        EXPECT_TRUE(write(stream));
        EXPECT_TRUE(stream.Ascend(0));
        EXPECT_TRUE(stream.Close(true, &block));
    }
    // A copy would free the same block a second time.
    ChunkMemory(const ChunkMemory&) = delete;
    ChunkMemory& operator=(const ChunkMemory&) = delete;
    ~ChunkMemory() { GlobalFree(block); }

    template <class Change> void ChangeBytes(Change change)
    {
        auto* const bytes = static_cast<uint8_t*>(GlobalLock(block));
        // The span covers the whole allocation, which can be longer than the file in it.
        change(std::span(bytes, GlobalSize(block)));
        GlobalUnlock(block);
    }

    // Answers what `read` answers, and how many bytes it took.
    template <class Read> bool ReadBack(Read read, uint32_t* size = nullptr) const
    {
        CChunkStream stream(CHUNK_MEMORY);
        bool isList = false;
        FOURCC id;
        EXPECT_TRUE(stream.Open(nullptr, block));
        EXPECT_TRUE(stream.Ascend(0));
        EXPECT_EQ(stream.Descend(isList, id), CHUNK_ENTERED);
        const bool isRead = read(stream);
        if (size) stream.GetPosition(size);
        return isRead;
    }

private:
    HGLOBAL block = nullptr;
};
