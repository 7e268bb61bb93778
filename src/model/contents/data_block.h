// Contents of embedded objects that nobody here knows: they draw nothing, and a save gives back
// what the load found.
#pragma once

#include "model/contents/object_content.h"
#include "model/extension/tagged_pair_list.h"
#include "storage/services/hook_codes.h"

#include <vector>

class CUnknownContent : public CObjectContent
{
public:
    explicit CUnknownContent(HOOKCODE code) : code(code) {}

    void GetBounds(CRenderContext&, RECT& out, int, uint32_t) override { out = kEmptyRect; }
    bool Draw(CRenderContext&, uint32_t) override { return true; }
    uint32_t GetContentFlags() const override { return CONTENTFLAGS_DATA; }

protected:
    CUnknownContent(const CUnknownContent&) = default;

    uint8_t GetRecordKind() const { return uint8_t(code >> 16); }
    HOOKCODE GetChunkCode() const; // under which a chunk file names the creator

    const HOOKCODE code; // under which somebody looked for a creator
};

// Bytes. Those of a chunk file are all that its chunk holds, with the blocks that the stream cuts
// data into, so they are copied past the stream.
class CDataBlock final : public CUnknownContent
{
public:
    using CUnknownContent::CUnknownContent;

    CObjectRef Clone() override { return MakeRef<CDataBlock>(*this); }
    void SetExtent(uint32_t offset, uint32_t size) // in the chunk file, for ReadChunk
    {
        fileOffset = offset;
        fileSize = size;
    }
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream) override;
    bool WriteRecord(CDocStream& stream) override;

private:
    uint32_t fileOffset = 0, fileSize = 0;
    std::vector<uint8_t> bytes;
};

// Tags and what belongs to them.
class CTaggedDataBlock final : public CUnknownContent
{
public:
    explicit CTaggedDataBlock(HOOKCODE code) : CUnknownContent(code), data(0) {}

    CObjectRef Clone() override { return MakeRef<CTaggedDataBlock>(*this); }
    bool IsTagged() const override { return true; }
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream) override;
    bool WriteRecord(CDocStream& stream) override;

private:
    CTaggedPairList data;
};
