// How nodes are stored in the chunk form of drawings: each in a frame that names its kind, one that
// several owners share only once, and its fields in blocks. The sizes in the heads of the blocks
// are written as they always were, right or wrong, and never relied upon.
#pragma once

#include "scene3d/geometry/matrix.h"
#include "scene3d/model/node_kinds.h"
#include "scene3d/model/scene_node.h"
#include "storage/stream/chunk_stream.h"

#include <vector>

class CS3dArchive
{
public:
    explicit CS3dArchive(CChunkStream& stream) : stream(stream) {}

    // The head of a block; its fields go through the stream.
    bool WriteBegin(uint32_t tag, uint32_t size);
    bool ReadBegin(uint32_t& tag, uint32_t& size);
    bool ReadBegin()
    {
        uint32_t tag, size;
        return ReadBegin(tag, size);
    }

    bool SkipBeginTag(uint32_t kind); // false: another tag is next, and stays in the stream
    bool CheckEndTag(uint32_t kind);

    CChunkStream& stream;
};

bool S3dWriteNode(CS3dArchive& archive, CS3dNode& node);
// False also for a node of another category, which stays in the stream.
bool S3dReadNode(CS3dArchive& archive, S3DCATEGORY category, CRefHandle<CS3dNode>& node);
template <class Node>
bool S3dReadNodeAs(CS3dArchive& archive, S3DCATEGORY category, CRefHandle<Node>& node)
{
    CRefHandle<CS3dNode> read;
    if (!S3dReadNode(archive, category, read)) return false;
    auto* const expected = dynamic_cast<Node*>(read.Get());
    if (expected) node.Assign(expected);
    return expected;
}

bool S3dReadVectorChunk(CS3dArchive& archive, VEC3F& vector);
bool S3dWriteVectorChunk(CS3dArchive& archive, const VEC3F& vector);
bool S3dReadPointArrayChunk(CS3dArchive& archive, std::vector<VEC3F>& points);
bool S3dWritePointArrayChunk(CS3dArchive& archive, std::span<const VEC3F> points);
bool S3dReadMatrixChunk(CS3dArchive& archive, MATRIX4X3D& matrix);
bool S3dWriteMatrixChunk(CS3dArchive& archive, const MATRIX4X3D& matrix);
