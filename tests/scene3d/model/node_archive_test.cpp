// The frame around each node: kinds, names, and nodes that several owners share.
#include "scene3d/model/node_archive.h"

#include "scene3d/render/camera.h"
#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

namespace
{

using NodeHandle = CRefHandle<CS3dNode>;

// One call of write gets one archive. Nodes are recognised as shared within an archive, so
// whatever should be stored once has to be written in the same call.
template <class Write> ChunkMemory Store(Write write)
{
    return ChunkMemory([&](CChunkStream& stream) {
        CS3dArchive archive(stream);
        return write(archive);
    });
}

TEST(NodeArchive, StoresASharedNodeOnce)
{
    const NodeHandle node(new CS3dSceneRoot), otherOwner(node);
    const ChunkMemory memory = Store([&](CS3dArchive& archive) {
        return S3dWriteNode(archive, *node) && S3dWriteNode(archive, *node);
    });
    uint32_t size = 0;
    memory.ReadBack(
        [](CChunkStream& stream) {
            CS3dArchive archive(stream);
            NodeHandle first, second;
            EXPECT_TRUE(S3dReadNode(archive, S3DCAT_SCENE, first));
            EXPECT_TRUE(S3dReadNode(archive, S3DCAT_SCENE, second));
            EXPECT_EQ(first.Get(), second.Get());
            return true;
        },
        &size);
    // A frame is three words of four bytes: begin, reference and end. The second mention of the
    // node adds only such a frame, so the whole takes 12 + 106 + 12 = 130 bytes.
    constexpr uint32_t frame = 12, body = 60 + 8 + 38;
    EXPECT_EQ(size, frame + body + frame);
}

TEST(NodeArchive, LeavesNodesOfOtherCategoriesInTheStream)
{
    CS3dSceneRoot node;
    const ChunkMemory memory =
        Store([&](CS3dArchive& archive) { return S3dWriteNode(archive, node); });
    memory.ReadBack([](CChunkStream& stream) {
        CS3dArchive archive(stream);
        NodeHandle read;
        // The failed read must not move the stream, or the next line would start in the middle of
        // the node.
        EXPECT_FALSE(S3dReadNode(archive, S3DCAT_LIGHT, read));
        EXPECT_TRUE(S3dReadNode(archive, S3DCAT_SCENE, read));
        return true;
    });
}

TEST(NodeArchive, RefusesWhatNoNodeWouldWrite)
{
    constexpr uint32_t begin = 0xC0001000, end = 0xC0001001;
    const struct {
        const char* what;
        std::vector<uint32_t> words;
    } cases[] = {{"an unknown kind", {0xC0007777, 0, 0xC0007778}},
                 {"a reference to nothing", {begin, uint32_t(-5), end}},
                 {"a name without end", {begin, 0, 0x107E, 8, 0x7FFFFFFF, 1, 2, 3}},
                 {"a body that breaks off", {begin, 0, 0x1028, 12, 1}}};
    for (const auto& c : cases) {
        const ChunkMemory memory([&](CChunkStream& stream) {
            // The words go straight to the stream, past the archive, since no node would produce
            // them.
            return stream.Write(c.words.data(), uint32_t(c.words.size() * sizeof(uint32_t)));
        });
        // Input that is cut short or makes no sense has to end in false, without trusting the
        // lengths it names: the third case claims 0x7FFFFFFF and has only three words after it.
        EXPECT_FALSE(memory.ReadBack([](CChunkStream& stream) {
            CS3dArchive archive(stream);
            NodeHandle read;
            return S3dReadNode(archive, S3DCAT_SCENE, read);
        })) << c.what;
    }
}

TEST(NodeArchive, StoresPointsWithTheSizeThatItAlwaysTold)
{
    const std::vector<VEC3F> points{{1, 2, 3}, {4, 5, 6}, {7, 8, 9}};
    const ChunkMemory memory =
        Store([&](CS3dArchive& archive) { return S3dWritePointArrayChunk(archive, points); });
    uint32_t size = 0;
    memory.ReadBack(
        [&](CChunkStream& stream) {
            // Peek leaves the stream where it is, so the read below still starts at the beginning.
            // The length told here is 40, while 46 bytes are taken in all: 36 for three points and
            // 10 around them. Both figures are held fixed, as neither follows from the other.
            EXPECT_EQ(stream.Peek(8)[4], 40);
            CS3dArchive archive(stream);
            std::vector<VEC3F> read;
            EXPECT_TRUE(S3dReadPointArrayChunk(archive, read));
            EXPECT_EQ(read, points);
            return true;
        },
        &size);
    EXPECT_EQ(size, 46u);
}

} // namespace
