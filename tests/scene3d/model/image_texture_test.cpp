// Images as nodes.
#include "scene3d/model/image_texture.h"

#include "scene3d/model/node_archive.h"
#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

namespace
{

// Fills a small image with telling bytes, hands it to a texture, and compares what comes back from
// an archive, once with one byte for each pixel and once with three.
TEST(ImageTexture, IsStoredPixelByPixel)
{
    for (const uint32_t bits : {8u, 24u}) {
        CRaster image = RasterMake(3, 2, bits); // its rows are longer than the texture's
        for (int32_t y = 0; y < image.height; ++y) {
            for (uint32_t i = 0; i < 3 * bits / 8; ++i)
                image.Row(y)[i] = uint8_t(10 * y + int32_t(i));
        }
        image.palette.clear(); // greys
        const CRefHandle<CS3dImageTexture> texture(new CS3dImageTexture);
        ASSERT_TRUE(texture->SetImage(image));
        const ChunkMemory memory([&](CChunkStream& stream) {
            CS3dArchive archive(stream);
            return S3dWriteNode(archive, *texture);
        });
        CRefHandle<CS3dImageTexture> read;
        EXPECT_TRUE(memory.ReadBack([&](CChunkStream& stream) {
            CS3dArchive archive(stream);
            return S3dReadNodeAs(archive, S3DCAT_TEXTURE, read);
        }));
        ASSERT_TRUE(read);
        // Compared with the texture's own image, because the rows of the first one have another
        // length.
        EXPECT_EQ(read->GetImage().pixels, texture->GetImage().pixels);
        // Byte 1 of row 1 was filled with 10 * 1 + 1 = 11.
        EXPECT_EQ(read->GetImage().Row(1)[1], 11);
        EXPECT_EQ(read->GetImage().width, 3);
    }
}

} // namespace
