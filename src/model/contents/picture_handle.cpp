// Shared images are stored once.
#include "model/contents/picture_handle.h"

#include "model/records/typed_value.h"

// Stores an image with its object id, so that symbols sharing it can refer to the id, and a
// negative id goes out without the image.
bool CPictureHandle::ReadChunk(CChunkStream& stream)
{
    int32_t id = 0;
    if (!stream.ReadValue(id)) return false;
    if (id > 0) stream.AddObject(id, this);
    return ChunkReadGroup(stream, kBeginTag, [&](uint32_t tag) {
        return tag == RECVALUE_IMAGE ? RecReadTypedValue(stream, image)
                                     : ChunkSkipUnknown(stream, tag);
    });
}

// Even a negative id is followed by the end marker, because ReadChunk reads a group behind
// whatever id it finds.
bool CPictureHandle::WriteChunk(CChunkStream& stream)
{
    const int32_t id = stream.GetIdToWrite(this);
    // An image that is none is left out: older readers refuse it.
    return stream.WriteValue(kBeginTag) && stream.WriteValue(id) &&
           (id < 0 || !image || RecWriteTypedValue(stream, image)) &&
           stream.WriteValue(kBeginTag | TAG_MARKER_END);
}

bool CPictureHandle::WriteRecord(CDocStream& stream)
{
    // Unlike in WriteFront, no kind is written.
    const int32_t id = stream.GetIdToWrite(this);
    return stream.WriteFramed(RECORDFRAME_PART, [&] {
        return stream.WriteValue(id) && (id < 0 || RasterWriteRecord(image, stream));
    });
}
