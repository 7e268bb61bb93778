// A node in a file:
//
//   u32 0xC0000000 + kind
//   i32 id     0 not shared, above 0 the first one, below 0 one that was read before
//   name       0x107E, when the node has one, and like the body for an id of 0 or above only
//   body
//   u32 0xC0000001 + kind
#include "scene3d/model/node_archive.h"

#include <cstring>

namespace
{

// Kinds are even numbers, so the lowest bit is free to tell the end of a frame from its beginning:
// a group, 0x101E, lies between 0xC000101E and 0xC000101F.
enum : uint32_t {
    FRAME_BEGIN = 0xC0000000,
    FRAME_END = 0xC0000001,
    CHUNK_NAME = 0x107E, // u32 length, so many bytes
    CHUNK_VECTOR = 0x1028,
    CHUNK_POINTS = 0x1020, // i16 count, so many points
    CHUNK_MATRIX = 0x1014
};
constexpr uint32_t kLongestName = 65535;
// The count is stored in 16 bits with a sign, which leaves 32767 as the highest.
constexpr size_t kMostPoints = INT16_MAX;

struct FRAMEHEAD {
    uint32_t tag;
    int32_t id;
};

// A name is optional, so its tag is only peeked at: any other tag belongs to the body or the end
// of the frame and has to stay in the stream for whoever reads next.
bool ReadName(CS3dArchive& archive, CS3dNode& node)
{
    const uint8_t* const next = archive.stream.Peek(8);
    uint32_t tag = 0, length = 0;
    if (!next) return false;
    std::memcpy(&tag, next, sizeof tag);
    if (tag != CHUNK_NAME) return true;
    // The length is checked before the string grows, so a damaged file can't ask for more than
    // 65535 bytes.
    if (!archive.ReadBegin() || !archive.stream.ReadValue(length) || length > kLongestName)
        return false;
    node.name.resize(length);
    return length == 0 || archive.stream.Read(node.name.data(), length);
}

// An empty name writes no block at all, which ReadName accepts. A longer one than 65535 bytes is
// cut there; a name of 5 bytes gets a block size of 4 + 5 = 9.
bool WriteName(CS3dArchive& archive, const CS3dNode& node)
{
    const auto length = uint32_t(std::min<size_t>(node.name.size(), kLongestName));
    return length == 0 ||
           (archive.WriteBegin(CHUNK_NAME, length + uint32_t(sizeof length)) &&
            archive.stream.WriteValue(length) && archive.stream.Write(node.name.data(), length));
}

// One that was read before, and completely: nothing lies inside itself.
bool FindKnown(CS3dArchive& archive, const FRAMEHEAD& head, CRefHandle<CS3dNode>& node)
{
    CDocStream& stream = archive.stream;
    node.Assign(stream.GetObjectAs<CS3dNode>(head.id));
    // The exclusive or gives the kind only if both top bits of the tag were set, and the kind must
    // be that of the node found: an id can't turn a light into a material.
    return node && !stream.IsBeingRead(node.Get()) &&
           (head.tag ^ FRAME_BEGIN) == node->GetTypeId() && stream.CountRepeated(*node);
}

} // namespace

bool CS3dArchive::WriteBegin(uint32_t tag, uint32_t size)
{
    return stream.WriteValue(tag) && stream.WriteValue(size);
}

bool CS3dArchive::ReadBegin(uint32_t& tag, uint32_t& size)
{
    return stream.ReadValue(tag) && stream.ReadValue(size);
}

// Takes the tag alone, so the id that follows it in a frame is still to be read. With too little
// left to peek at, the tag stays 0, which matches no frame.
bool CS3dArchive::SkipBeginTag(uint32_t kind)
{
    const uint8_t* const next = stream.Peek(sizeof(uint32_t));
    uint32_t tag = 0;
    if (next) std::memcpy(&tag, next, sizeof tag);
    return tag == (kind | FRAME_BEGIN) && stream.ReadValue(tag);
}

bool CS3dArchive::CheckEndTag(uint32_t kind)
{
    uint32_t tag = 0;
    return stream.ReadValue(tag) && tag == (kind | FRAME_END);
}

// Checks kind and category on a peeked head and takes it from the stream only when a factory fits,
// so a caller may try another category after false. Later failures leave the stream somewhere
// inside the frame.
bool S3dReadNode(CS3dArchive& archive, S3DCATEGORY category, CRefHandle<CS3dNode>& node)
{
    CChunkStream& stream = archive.stream;
    FRAMEHEAD head;
    const uint8_t* const next = stream.Peek(sizeof head);
    if (!next) return false;
    std::memcpy(&head, next, sizeof head);
    const S3DFACTORY factory = S3dFindFactory(head.tag, category);
    CRefHandle<CS3dNode> found;
    if (!factory || !stream.ReadValue(head)) return false;
    if (head.id < 0) {
        if (!FindKnown(archive, head, found)) return false;
    } else {
        found = factory();
        // Open for as long as the name and body are read: this bounds how deep nodes may nest, and
        // lets FindKnown refuse a node that refers to itself from within.
        const OpenObject level(stream, found.Get());
        if (level.IsTooDeep() || !ReadName(archive, *found) || !found->Read(archive)) return false;
        // Entered after the body, so that a node whose reading failed is never registered under
        // its id.
        if (head.id > 0) stream.AddObject(head.id, found.Get());
    }
    if (!archive.CheckEndTag(head.tag)) return false;
    // The caller's handle changes only here, once the end tag has matched; on failure it keeps
    // what it held.
    node = std::move(found);
    return true;
}

bool S3dWriteNode(CS3dArchive& archive, CS3dNode& node)
{
    CChunkStream& stream = archive.stream;
    // A negative id means that the node is in the stream already. Then only the two tags and the
    // id are written, and no level of nesting is opened.
    const int32_t id = stream.GetIdToWrite(&node);
    const OpenObject level(stream, id < 0 ? nullptr : &node);
    return !level.IsTooDeep() && stream.WriteValue(node.GetTypeId() | FRAME_BEGIN) &&
           stream.WriteValue(id) && (id < 0 || (WriteName(archive, node) && node.Write(archive))) &&
           stream.WriteValue(node.GetTypeId() | FRAME_END);
}

// ---- blocks that several kinds have ----

bool S3dReadVectorChunk(CS3dArchive& archive, VEC3F& vector)
{
    // The tag in the head is not compared, so blocks must be read in the order in which they were
    // written.
    return archive.ReadBegin() && archive.stream.ReadValue(vector);
}

bool S3dWriteVectorChunk(CS3dArchive& archive, const VEC3F& vector)
{
    return archive.WriteBegin(CHUNK_VECTOR, sizeof vector) && archive.stream.WriteValue(vector);
}

bool S3dReadPointArrayChunk(CS3dArchive& archive, std::vector<VEC3F>& points)
{
    uint16_t count = 0;
    points.clear();
    // Read without a sign, a negative count shows up as 32768 or more and is refused.
    if (!archive.ReadBegin() || !archive.stream.ReadValue(count) || count > kMostPoints)
        return false;
    points.resize(count);
    if (count == 0 || archive.stream.Read(points.data(), uint32_t(count * sizeof(VEC3F))))
        return true;
    // The array was already resized, so it is emptied again: after a failure the caller finds no
    // points rather than unread ones.
    points.clear();
    return false;
}

bool S3dWritePointArrayChunk(CS3dArchive& archive, std::span<const VEC3F> points)
{
    const auto size = uint32_t(points.size_bytes());
    // Too many points are refused before anything is written. The size in the head allows four
    // bytes for the count, of which two are used; another sum would change the files.
    return points.size() <= kMostPoints &&
           archive.WriteBegin(CHUNK_POINTS, size + uint32_t(sizeof(uint32_t))) &&
           archive.stream.WriteValue(uint16_t(points.size())) &&
           (size == 0 || archive.stream.Write(points.data(), size));
}

bool S3dReadMatrixChunk(CS3dArchive& archive, MATRIX4X3D& matrix)
{
    return archive.ReadBegin() && archive.stream.ReadValue(matrix);
}

bool S3dWriteMatrixChunk(CS3dArchive& archive, const MATRIX4X3D& matrix)
{
    return archive.WriteBegin(CHUNK_MATRIX, sizeof matrix) && archive.stream.WriteValue(matrix);
}
