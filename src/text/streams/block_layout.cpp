// How a text is laid out, in both file forms. The alignment here is that of free text; in frames
// the paragraphs have their own.
//
//   record  u8 flags, u8 path side, u8 alignment, u8 fit mode, i16 lift, u16 path mode, i16 path
//           distance, u32 start vertex, start of the path, anchor point, path transform, and
//           with a frame shape its transform and the shape
//   chunk   0x80000088, items below; a frame shape and, behind it, its transform
//
//   134  i16 value, path side, lift, path mode, alignment, fit mode, kind; anchor point
//   138  u32 start vertex, u16 path flag     140  u16 anchor mode
//   141  start of the path                   142  i16 path distance
//   139  path transform: six doubles, 6 bytes of 0
#include "geometry/transforms/value_records.h"
#include "model/records/symbol_chunk.h"
#include "model/records/typed_value.h"
#include "storage/stream/format_versions.h"
#include "text/object/drawing_text.h"

#include <array>

namespace
{

constexpr uint32_t kLayoutTag = 0x80000088;
enum ITEM : uint32_t {
    ITEM_LAYOUT = 134,
    ITEM_PATH_VALUES = 138,
    ITEM_PATH_TRANSFORM = 139,
    ITEM_ANCHOR_MODE = 140,
    ITEM_PATH_START = 141,
    ITEM_PATH_DISTANCE = 142
};
// On reading, only the path and the free kind have an effect; a frame is known by its shape, which
// has an item of its own.
enum LAYOUTKIND : int16_t { LAYOUT_FREE = 1, LAYOUT_IN_FRAME = 2, LAYOUT_ON_PATH = 3 };
// Value, anchor mode and path flag keep one bit each here, so the record form tells only whether
// they are 0: a 2 comes back as 1. The chunk form stores the numbers.
enum RECORDFLAG : uint8_t {
    RECORD_HAS_VALUE = 0x01,
    RECORD_HAS_ANCHOR_MODE = 0x02,
    RECORD_HAS_PATH_FLAG = 0x04,
    RECORD_HAS_SHAPE = 0x08,
    RECORD_ON_PATH = 0x10,
    RECORD_IS_FREE = 0x20
};

// Read and written as one block, so the order and the width of the fields are the file format.
// Seven fields of 2 bytes leave no padding.
struct CHUNKLAYOUT { // of item 134, up to the anchor point
    int16_t value, pathSide, lift;
    uint16_t pathMode;
    int16_t alignment, fitMode, kind;
};
// A sum, since one struct for both parts could get padding before the point.
constexpr uint32_t kLayoutSize = sizeof(CHUNKLAYOUT) + sizeof(POINT);
// The start vertex takes 4 bytes and the flag 2; a struct of the two would be rounded up to 8.
constexpr uint32_t kPathValuesSize = 6;
using CHUNKMATRIX = std::array<double, 6>;
using CHUNKZEROS = std::array<uint16_t, 3>;
// 48 bytes of doubles and 6 of zeros, 54 in all.
constexpr uint32_t kTransformSize = sizeof(CHUNKMATRIX) + sizeof(CHUNKZEROS);

// The type of the value sets the size expected in the file, which is why callers read into an
// int16_t first where the item has 2 bytes.
template <class Value> bool ReadItem(CChunkStream& stream, Value& value)
{
    return ChunkReadFixed(stream, sizeof value, [&] { return stream.ReadValue(value); });
}

// Here, too, the type decides the size, so the casts at the calls are part of the format.
template <class Value> bool WriteItem(CChunkStream& stream, uint32_t tag, const Value& value)
{
    return ChunkWriteSized(stream, tag, sizeof value, [&] { return stream.WriteValue(value); });
}

} // namespace

// ---- chunk form ----

bool CDrawingText::ReadLayoutChunk(CChunkStream& stream)
{
    const bool isRead = ChunkReadGroup(stream, kLayoutTag,
                                       [&](uint32_t item) { return ReadLayoutItem(stream, item); });
    // Waits for the whole group: the conversion needs side, distance and flag, which come from
    // different items, and the frame shape for the direction of the path, which is written last.
    if (IsOnPath() && stream.GetFormatVersion() == FORMAT_CHUNKS_1) TakeOldestPath();
    return isRead;
}

bool CDrawingText::ReadLayoutItem(CChunkStream& stream, uint32_t tag)
{
    TEXTPATHREC& path = frame->path;
    switch (tag) {
    case ITEM_LAYOUT:
        return ChunkReadFixed(stream, kLayoutSize, [&] {
            CHUNKLAYOUT stored;
            if (!stream.ReadValue(stored) || !stream.ReadValue(anchor)) return false;
            frame->value = uint16_t(stored.value);
            // A side outside 0 to 3 counts as 0.
            path.side = stored.pathSide >= 0 && stored.pathSide <= 3 ? stored.pathSide : 0;
            // The lift is only a first value. Item 142 comes later and replaces it with the
            // distance itself; the oldest files lack that item, and there TakeOldestPath splits
            // the lift: 130 becomes a distance of 30 above the path.
            path.distance = stored.lift;
            path.mode = stored.pathMode;
            path.isOnPath = stored.kind == LAYOUT_ON_PATH;
            if (stored.kind == LAYOUT_FREE) format.paragraph.alignment = stored.alignment;
            fitMode = uint16_t(stored.fitMode);
            return true;
        });
    case ITEM_PATH_VALUES:
        return ChunkReadFixed(stream, kPathValuesSize, [&] {
            uint16_t flag = 0;
            if (!stream.ReadValue(path.startVertex) || !stream.ReadValue(flag)) return false;
            path.flag = flag;
            return true;
        });
    case ITEM_PATH_TRANSFORM:
        // The size covers the zeros as well, though only the doubles are read.
        return ChunkReadFixed(stream, kTransformSize, [&] {
            CHUNKMATRIX m;
            if (!stream.ReadValue(m)) return false;
            path.transform = AFFINEMATRIX(m[0], m[1], m[2], m[3], m[4], m[5]);
            return true;
        });
    case ITEM_ANCHOR_MODE: {
        // A local of 2 bytes matches the item, and the member changes only after a successful
        // read.
        auto stored = int16_t(anchorMode);
        if (!ReadItem(stream, stored)) return false;
        anchorMode = stored;
        return true;
    }
    case ITEM_PATH_START:
        return ReadItem(stream, path.start);
    case ITEM_PATH_DISTANCE: {
        auto stored = int16_t(path.distance);
        if (!ReadItem(stream, stored)) return false;
        path.distance = stored;
        return true;
    }
    // This transform belongs to the frame shape and is separate from that of the path in item 139.
    case RECVALUE_TRANSFORM:
        return RecReadTypedValue(stream, frameTransform);
    case SYMCHUNK_SHAPE:
        return SymReadShapeChunk(stream, frameShape);
    default:
        return ChunkSkipUnknown(stream, tag);
    }
}

bool CDrawingText::WriteLayoutChunk(CChunkStream& stream)
{
    const bool isOldest = stream.GetFormatVersion() == FORMAT_CHUNKS_1;
    const bool isOldestPath = isOldest && IsOnPath();
    // A copy, so that the side, distance and flag of the oldest form go to the file without
    // changing the text itself.
    const TEXTPATHREC path = isOldestPath ? GetOldestPath() : TEXTPATHREC(frame->path);
    // The path is asked first, because a text on a path has a frame shape too: SetPath stores the
    // path's shape there.
    const LAYOUTKIND kind = path.isOnPath ? LAYOUT_ON_PATH
                            : frameShape  ? LAYOUT_IN_FRAME
                                          : LAYOUT_FREE;
    // GetOldestPath has already folded the lift into the distance. Otherwise GetLift does so here:
    // a distance of 30 above the path gives 130, below it -30.
    const CHUNKLAYOUT layout{int16_t(frame->value),
                             int16_t(path.side),
                             int16_t(isOldestPath ? path.distance : path.GetLift()),
                             uint16_t(path.mode),
                             int16_t(GetAlignment()),
                             int16_t(fitMode),
                             kind};
    const AFFINEMATRIX& m = path.transform;
    const auto writeLayout = [&] { return stream.WriteValue(layout) && stream.WriteValue(anchor); };
    const auto writePathValues = [&] {
        return stream.WriteValue(path.startVertex) && stream.WriteValue(uint16_t(path.flag));
    };
    // The zeros fill the item up to kTransformSize, and the two must agree.
    const auto writeTransform = [&] {
        return stream.WriteValue(CHUNKMATRIX{m.a, m.b, m.c, m.d, m.tx, m.ty}) &&
               stream.WriteValue(CHUNKZEROS{});
    };
    return ChunkWriteGroup(stream, kLayoutTag, [&] {
        // The layout has to precede the path distance: read the other way round, the lift would
        // overwrite it, and 30 would come back as 130. The oldest form goes without transform and
        // distance. The first write that fails ends the chain.
        return ChunkWriteSized(stream, ITEM_LAYOUT, kLayoutSize, writeLayout) &&
               ChunkWriteSized(stream, ITEM_PATH_VALUES, kPathValuesSize, writePathValues) &&
               WriteItem(stream, ITEM_PATH_START, path.start) &&
               WriteItem(stream, ITEM_ANCHOR_MODE, int16_t(anchorMode)) &&
               (isOldest ||
                (ChunkWriteSized(stream, ITEM_PATH_TRANSFORM, kTransformSize, writeTransform) &&
                 WriteItem(stream, ITEM_PATH_DISTANCE, int16_t(path.distance)))) &&
               (!frameShape ||
                (frameShape->WriteChunk(stream) && RecWriteTypedValue(stream, frameTransform)));
    });
}

// ---- record form ----

bool CDrawingText::ReadLayoutRecord(CDocStream& stream)
{
    return stream.ReadFramed(RECORDFRAME_TEXT, [&] {
        TEXTPATHREC& path = frame->path;
        // These locals have the widths of the file. They reach the members only after the whole
        // fixed part has been read, while start vertex, points and transform are read straight
        // into theirs.
        uint8_t flags = 0, side = 0, kind = 0, fit = 0;
        int16_t lift = 0, distance = 0;
        uint16_t pathMode = 0;
        // The fields have no tags, so a change of order or width would shift everything behind it.
        // The lift is read just to get past it, since side and distance tell the same.
        if (!(stream.ReadValue(flags) && stream.ReadValue(side) && stream.ReadValue(kind) &&
              stream.ReadValue(fit) && stream.ReadValue(lift) && stream.ReadValue(pathMode) &&
              stream.ReadValue(distance) && stream.ReadValue(path.startVertex) &&
              stream.ReadValue(path.start) && stream.ReadValue(anchor) &&
              XformEntryReadRecord(path.transform, stream))) {
            return false;
        }
        frame->value = (flags & RECORD_HAS_VALUE) != 0;
        anchorMode = (flags & RECORD_HAS_ANCHOR_MODE) != 0;
        path.flag = (flags & RECORD_HAS_PATH_FLAG) != 0;
        path.isOnPath = flags & RECORD_ON_PATH;
        path.side = side;
        path.distance = distance;
        path.mode = pathMode;
        // The record always holds an alignment, but only that of free text is taken over.
        if (flags & RECORD_IS_FREE) format.paragraph.alignment = kind;
        fitMode = fit;
        // Without the flag the record ends here. With it the transform comes before the shape, the
        // reverse of the chunk form.
        return !(flags & RECORD_HAS_SHAPE) || (XformEntryReadRecord(frameTransform, stream) &&
                                               SymCreateShapeFromRecord(stream, frameShape));
    });
}

bool CDrawingText::WriteLayoutRecord(CDocStream& stream)
{
    const TEXTPATHREC& path = frame->path;
    // Path and shape have separate bits, and free means just that there is no shape. A text on a
    // path with a frame shape gets 0x18, or 0x1C if its path flag is set; a plain free text gets
    // 0x20.
    const auto flags =
        uint8_t((frame->value != 0 ? RECORD_HAS_VALUE : 0) |
                (anchorMode != 0 ? RECORD_HAS_ANCHOR_MODE : 0) |
                (path.flag != 0 ? RECORD_HAS_PATH_FLAG : 0) | (frameShape ? RECORD_HAS_SHAPE : 0) |
                (path.isOnPath ? RECORD_ON_PATH : 0) | (frameShape ? 0 : RECORD_IS_FREE));
    return stream.WriteFramed(RECORDFRAME_TEXT, [&] {
        // Must match ReadLayoutRecord field by field; the casts fix the width of each number. The
        // shape goes last, and only if the flags have announced it.
        return stream.WriteValue(flags) && stream.WriteValue(uint8_t(path.side)) &&
               stream.WriteValue(uint8_t(GetAlignment())) && stream.WriteValue(uint8_t(fitMode)) &&
               stream.WriteValue(int16_t(path.GetLift())) &&
               stream.WriteValue(uint16_t(path.mode)) &&
               stream.WriteValue(int16_t(path.distance)) && stream.WriteValue(path.startVertex) &&
               stream.WriteValue(path.start) && stream.WriteValue(anchor) &&
               XformEntryWriteRecord(path.transform, stream) &&
               (!frameShape ||
                (XformEntryWriteRecord(frameTransform, stream) && frameShape->WriteRecord(stream)));
    });
}
