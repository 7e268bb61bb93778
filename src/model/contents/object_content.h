// What an embedded object shows: a picture of another kind than the model's own, or data that
// nobody here knows. Copies of the symbol share it.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/function_ref.h"
#include "model/symbols/content_flags.h"
#include "storage/stream/document_stream.h"

class CChunkStream;
class CRenderContext;

class CObjectContent : public CRefObject
{
public:
    virtual bool IsTagged() const { return false; } // chunk files announce tags by another tag

    virtual void GetBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) = 0;
    virtual bool Draw(CRenderContext& context, uint32_t drawMask) = 0;
    virtual uint32_t GetContentFlags() const = 0;

    // Chunks: a 'drbb' of its own, with u32 creator code, i32 object id, and the data for an id of
    // 0 or above. Records: u8 kind, i32 object id, and the data likewise. Writing begins in front,
    // reading behind the code, or behind the id of a record.
    virtual bool ReadChunk(CChunkStream& stream) = 0;
    virtual bool WriteChunk(CChunkStream& stream) = 0;
    virtual bool ReadRecord(CDocStream& stream) = 0;
    virtual bool WriteRecord(CDocStream& stream) = 0;

protected:
    bool WriteFront(CDocStream& stream, uint8_t kind, FunctionRef<bool()> data)
    {
        const int32_t id = stream.GetIdToWrite(this);
        return stream.WriteValue(kind) && stream.WriteValue(id) && (id < 0 || data());
    }
};

using CObjectContentRef = CRefHandle<CObjectContent>;
