// Images that several picture symbols share.
#include "model/contents/picture_handle.h"

#include "storage/chunk_memory.h"

// Writes a handle as a chunk, once with a raster of 3 by 2 pixels and once with an empty one, then
// takes the tag off, reads the rest into a fresh handle and compares the pixels.
TEST(PictureHandle, ComesBackWithAndWithoutAnImage)
{
    for (const CRaster& image : {RasterMake(3, 2, 24), CRaster{}}) {
        const ChunkMemory chunk([&](CChunkStream& stream) {
            return CPictureHandleRef(new CPictureHandle(image))->WriteChunk(stream);
        });
        const CPictureHandleRef read(new CPictureHandle);
        EXPECT_TRUE(chunk.ReadBack([&](CChunkStream& stream) {
            uint32_t tag = 0;
            return stream.ReadValue(tag) && read->ReadChunk(stream);
        }));
        EXPECT_EQ(read->image.pixels, image.pixels);
    }
}
