// Each value is stored in the form of its own room; here it gets its tag and its length.
#include "model/records/typed_value.h"

#include "geometry/points/point_buffer.h"
#include "geometry/transforms/transform_stack.h"
#include "model/records/chunk_items.h"

// Stores single values behind a tag and a length. Readers expect that the tag has been taken, and
// leave the length to ChunkReadSized without looking at it themselves. Writers work out the size
// first, because it is passed along with the tag, and give the writing of the value as a callback.
// Where one of these and the template of the same name both fit equally well, the language prefers
// the plain function.
bool RecReadTypedValue(CChunkStream& stream, RECT& value)
{
    return ChunkReadSized(stream, [&](uint32_t) { return stream.ReadValue(value); });
}

bool RecWriteTypedValue(CChunkStream& stream, const RECT& value)
{
    return ChunkWriteSized(stream, RECVALUE_RECT, sizeof value,
                           [&] { return stream.WriteValue(value); });
}

bool RecReadTypedValue(CChunkStream& stream, POINTLIST& value)
{
    return ChunkReadSized(stream, [&](uint32_t) { return GeoPointListRead(value, stream); });
}

bool RecWriteTypedValue(CChunkStream& stream, const POINTLIST& value)
{
    // The size is worked out apart from the writing, so GeoPointListStreamSize and
    // GeoPointListWrite have to change together.
    return ChunkWriteSized(stream, RECVALUE_POINTS, GeoPointListStreamSize(value),
                           [&] { return GeoPointListWrite(value, stream); });
}

bool RecReadTypedValue(CChunkStream& stream, XFORMENTRY& value)
{
    return ChunkReadSized(stream, [&](uint32_t) { return XformEntryRead(value, stream); });
}

bool RecWriteTypedValue(CChunkStream& stream, const XFORMENTRY& value)
{
    return ChunkWriteSized(stream, RECVALUE_TRANSFORM, XformEntryStreamSize(value),
                           [&] { return XformEntryWrite(value, stream); });
}

bool RecReadTypedValue(CChunkStream& stream, COLORVALUE& value)
{
    return ChunkReadSized(stream, [&](uint32_t) { return ColorRead(value, stream); });
}

bool RecWriteTypedValue(CChunkStream& stream, const COLORVALUE& value)
{
    return ChunkWriteSized(stream, RECVALUE_COLOR, ColorGetStreamSize(value),
                           [&] { return ColorWrite(value, stream); });
}

// Frames are longer than they say.
bool RecReadTypedValue(CChunkStream& stream, CRaster& value)
{
    // The length isn't used by the callback, so RasterRead alone decides where the image ends.
    return ChunkReadSized(stream, [&](uint32_t) { return RasterRead(value, stream); });
}

bool RecWriteTypedValue(CChunkStream& stream, const CRaster& value)
{
    return ChunkWriteSized(stream, RECVALUE_IMAGE, RasterGetStreamSize(value),
                           [&] { return RasterWrite(value, stream); });
}
