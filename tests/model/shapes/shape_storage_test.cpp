// Geometries in both file forms: their bytes, what comes back, and what damaged files do.
#include "engine/engine_start.h"
#include "model/extension/extension_shape.h"
#include "model/paths/compound_shape.h"
#include "model/records/symbol_chunk.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/point_list_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/shape_symbol.h"
#include "storage/chunk_memory.h"
#include "stored_shapes.h"

#include <functional>

namespace
{
// Stands at namespace scope so that it is built before the first test runs and lives until the
// last has finished.
const CGreStartCounter engine;

constexpr POINT kPath[] = {{0, 0}, {10, 0}, {20, 5}, {30, 0}, {40, 40}};
constexpr uint32_t kBehind = 0xA5A5A5A5; // a reader that takes too much or too little misses it
// Bytes in front of the first record; the byte comparison must skip them to reach the shape.
constexpr size_t kFileHeader = 16;

// Builds a path of two symbols. The first is moved after it is made, so its displacement has to
// survive storage along with its geometry. It stays in a reference here because it is needed again
// after the move.
CShapeRef MakeCompound()
{
    const auto compound = MakeRef<CCompoundShape>(false);
    const CSymbolRef moved(new CShapeSymbol(new CRectShape({0, 0, 40, 20})));
    moved->MoveBy({100, 50});
    compound->members.AddTail(moved.Get());
    compound->members.AddTail(new CShapeSymbol(new CLineShape({1, 2}, {3, 4})));
    return compound;
}

// One geometry with its expected bytes as hex text, two digits to a byte. make builds a fresh
// shape whenever it is called. A null record or chunk skips the byte comparison, while the round
// trip is still checked.
struct SAMPLE {
    const char* name;
    std::function<CShapeRef()> make;
    const char* record; // behind its length and the id 0
    const char* chunk;  // between the kind's tags
};
const SAMPLE kSamples[] = {
    {"rectangle", [] { return CShapeRef(new CRectShape({1, 2, 99, 50}, 10)); },
     "010a00000001000000020000006300000032000000",
     "75000000140000000a00000001000000020000006300000032000000"},
    {"ellipse", [] { return CShapeRef(new CEllipseShape({0, 0, 101, 50})); },
     "02003200000000000000320000000000000000000000000000006500000032000000",
     "700000002200000000003200000000000000320000000000000000000000000000006500000032000000"},
    {"pie", [] { return CShapeRef(new CEllipseShape({0, 0, 16, 16}, {16, 8}, {8, 0}, ARC_PIE)); },
     "02041000000008000000080000000000000000000000000000001000000010000000",
     "700000002200000004001000000008000000080000000000000000000000000000001000000010000000"},
    {"star", [] { return CShapeRef(new CPolygonShape({0, 0}, {1000, 0}, 40, 5, 0)); },
     "0300280005000000000000000000e803000000000000",
     "72000000160000000000280005000000000000000000e803000000000000"},
    {"polygon around a circle",
     [] { return CShapeRef(new CPolygonShape({1, 2}, {100, 2}, 0, 6, 1)); },
     "030100000600010000000200000064000000"
     "02000000",
     "7200000016000000010000000600010000000200000064000000"
     "02000000"},
    {"line", [] { return CShapeRef(new CLineShape({-1, 2}, {3, -4})); },
     "04ffffffff0200000003000000fcffffff", "7100000010000000ffffffff0200000003000000fcffffff"},
    {"path",
     [] { return CShapeRef(new CPolyCurveShape(CURVE_BEZIER, std::span(kPath).first(4), false)); },
     "050401101000"
     "04"
     "00000000000000000a000000000000001400000005000000"
     "1e00000000000000",
     "d4000000220000000400"
     "00000000000000000a000000000000001400000005000000"
     "1e00000000000000"
     "740000000400000001101000"},
    {"compound path", MakeCompound, nullptr, nullptr},
};

// Reads one shape and then the marker behind it, so a reader that stops at the wrong place fails
// even if its shape looks right. A failed expectation does not end the test, and the reference may
// come back empty: callers that use the shape further should assert it first.
template <class Shape, class Stream, class Read> CShapeRef ReadShape(const Stream& file, Read read)
{
    CShapeRef shape;
    EXPECT_TRUE(file.ReadBack([&](auto& stream) {
        uint32_t behind = 0;
        return read(stream, shape) && stream.ReadValue(behind) && behind == kBehind;
    }));
    return shape;
}

CShapeRef ReadRecordShape(const RecordMemory& file)
{
    return ReadShape<CShape>(file, SymCreateShapeFromRecord);
}

// Takes the opening tag itself, since SymReadShapeChunk expects the stream to stand behind it.
bool ReadBlock(CChunkStream& stream, CShapeRef& shape)
{
    uint32_t tag = 0;
    return stream.ReadValue(tag) && tag == SYMCHUNK_SHAPE && SymReadShapeChunk(stream, shape);
}

// Writes the shape with the marker that ReadShape looks for; the two must be used together.
RecordMemory WriteRecordShape(uint16_t version, CShape& shape)
{
    return {version, [&](CRecordStream& stream) {
                return shape.WriteRecord(stream) && stream.WriteValue(kBehind);
            }};
}

// Words and bytes of a chunk.
template <class... Values> bool WriteAll(CChunkStream& stream, Values... values)
{
    // The fold writes from left to right and stops at the first failure. Each value takes the size
    // of its own type, so plain words must be passed as 32-bit values, while a RECT puts down all
    // four sides at once.
    return (stream.WriteValue(values) && ...);
}
} // namespace

TEST(ShapeStorage, EveryKindComesBackFromEveryForm)
{
    for (const SAMPLE& sample : kSamples) {
        const CShapeRef shape = sample.make();
        for (const uint16_t version : {0x300, 0x400, 0x500, 0x510}) {
            SCOPED_TRACE(std::string(sample.name) + ", version " + std::to_string(version));
            const RecordMemory file = WriteRecordShape(version, *shape);
            const CShapeRef read = ReadRecordShape(file);
            ASSERT_TRUE(read);
            // The text shows that the shape came back, and the second writing shows that nothing
            // stored was lost or changed on the way. Both are needed: the text alone says nothing
            // about the bytes.
            EXPECT_EQ(ShapeText(*read), ShapeText(*shape));
            EXPECT_EQ(WriteRecordShape(version, *read).bytes, file.bytes);
            // The expected bytes hold for version 0x400 only; the other versions are checked by
            // the round trip alone.
            if (version != 0x400 || !sample.record) continue;
            // In front of the sample lie 16 bytes of file header, one byte of record length and
            // four of id, 21 in all; the 4 bytes of the marker are cut off at the end.
            const size_t head = kFileHeader + 1 + sizeof(int32_t), tail = sizeof kBehind;
            EXPECT_EQ(
                ByteText(std::span(file.bytes).subspan(head, file.bytes.size() - head - tail)),
                sample.record);
        }

        SCOPED_TRACE(std::string(sample.name) + ", chunk");
        const ChunkMemory file([&](CChunkStream& stream) {
            return shape->WriteChunk(stream) && stream.WriteValue(kBehind);
        });
        const CShapeRef read = ReadShape<CShape>(file, ReadBlock);
        ASSERT_TRUE(read);
        EXPECT_EQ(ShapeText(*read), ShapeText(*shape));
        if (!sample.chunk) continue;
        file.ReadBack([&](CChunkStream& stream) {
            // Three words precede the sample: the block's tag, its number and the kind's opening
            // tag. Half the length of the hex text is the number of bytes to compare.
            uint32_t head[3], size = uint32_t(strlen(sample.chunk)) / 2;
            std::vector<uint8_t> body(size);
            EXPECT_TRUE(stream.ReadValue(head) && stream.Read(body.data(), size));
            EXPECT_EQ(ByteText(body), sample.chunk);
            return true;
        });
    }
}

TEST(ShapeStorage, OlderFilesGetTheOutlineOfAFigure)
{
    constexpr POINT pattern[] = {{100, 0}, {60, 20}};
    const CShapeRef figure(new CPointListShape(pattern, {0, 0}, 7, true));
    const CShapeRef outline(figure->ToPolyCurve());
    ASSERT_TRUE(outline);
    // Version 0x300 gives back the outline as an ordinary path, while 0x400 keeps the figure
    // itself. Chunks, below, behave like 0x300.
    EXPECT_EQ(ShapeText(*ReadRecordShape(WriteRecordShape(0x300, *figure))), ShapeText(*outline));
    EXPECT_EQ(ShapeText(*ReadRecordShape(WriteRecordShape(0x400, *figure))), ShapeText(*figure));
    const ChunkMemory file([&](CChunkStream& stream) {
        return figure->WriteChunk(stream) && stream.WriteValue(kBehind);
    });
    EXPECT_EQ(ShapeText(*ReadShape<CShape>(file, ReadBlock)), ShapeText(*outline));

    // Neither of these figures has an outline: one is an open figure of 2 repeats, the other would
    // need 1000 times 65535 points, over 65 million. Both are still written without failure and
    // come back as an empty path, with the marker in its place.
    CPointListShape without(pattern, {0, 0}, 2, false);
    CPointListShape tooMany(std::vector<POINT>(1000, POINT{5, 5}), {0, 0}, 65535, false);
    const CPolyCurveShape nothing;
    for (CPointListShape* shape : {&without, &tooMany}) {
        EXPECT_FALSE(shape->ToPolyCurve());
        EXPECT_EQ(ShapeText(*ReadRecordShape(WriteRecordShape(0x300, *shape))), ShapeText(nothing));
        const ChunkMemory chunks([&](CChunkStream& stream) {
            return shape->WriteChunk(stream) && stream.WriteValue(kBehind);
        });
        EXPECT_EQ(ShapeText(*ReadShape<CShape>(chunks, ReadBlock)), ShapeText(nothing));
    }
}

TEST(ShapeStorage, SharedShapesAreStoredOnce)
{
    // Both references hold the same rectangle, so the second writing has to refer to the first
    // instead of storing a copy.
    const CShapeRef first(new CRectShape({1, 2, 3, 4})), second(first);
    CShapeRef a, b;
    const auto write = [&](auto& stream) {
        return first->WriteRecord(stream) && second->WriteRecord(stream);
    };
    for (const uint16_t version : {0x400, 0x510}) {
        EXPECT_TRUE(RecordMemory(version, write).ReadBack([&](CRecordStream& stream) {
            return SymCreateShapeFromRecord(stream, a) && SymCreateShapeFromRecord(stream, b);
        }));
        // Equal geometry would not be enough here: the pointers must match, because a change to a
        // shared shape has to show through both references.
        EXPECT_TRUE(a && a.Get() == b.Get());
    }
    const ChunkMemory file([&](CChunkStream& stream) {
        return first->WriteChunk(stream) && second->WriteChunk(stream);
    });
    EXPECT_TRUE(file.ReadBack(
        [&](CChunkStream& stream) { return ReadBlock(stream, a) && ReadBlock(stream, b); }));
    EXPECT_TRUE(a && a.Get() == b.Get());
}

TEST(ShapeStorage, RefusesDamagedRecords)
{
    // Wraps a body in a record of correct length and puts 64 zero bytes behind it. A reader that
    // overruns the record therefore finds data instead of the end of the file, and only a check
    // against the record's own length can stop it.
    const auto write = [](CRecordStream& stream, std::span<const uint8_t> body) {
        uint32_t record = 0;
        return stream.BeginWriteRecord(record, 0x40) &&
               stream.Write(body.data(), uint32_t(body.size())) && stream.EndWriteRecord(record) &&
               stream.Write(std::vector<uint8_t>(64).data(), 64); // what must not be taken
    };
    // Each body starts with a four-byte id and then a byte for the kind; the first two cases end
    // before one of these is complete. The counts in the last two promise far more than the record
    // holds, so they have to be refused by comparing them with what is left.
    const struct {
        const char* name;
        uint16_t version;
        std::vector<uint8_t> body;
        uint32_t status;
    } cases[] = {
        {"no room for an id", 0x400, {0, 0}, 0},
        {"no kind", 0x400, {0, 0, 0, 0}, 0},
        {"rectangle that goes on behind its record", 0x400, {0, 0, 0, 0, 1, 9, 9}, 0},
        {"unknown kind without a length", 0x510, {0, 0, 0, 0, 99, 1, 2, 3}, DOCSTATUS_NO_MEMORY},
        {"a billion flags", 0x400, {0, 0, 0, 0, 5, 0xFF, 0xFF, 0xFF, 0xFF, 1}, 0},
        {"a billion points", 0x400, {0, 0, 0, 0, 5, 0, 0xFF, 0xFF, 0xFF, 0xFF}, 0},
    };
    for (const auto& test : cases) {
        // Starts with a real rectangle, so the expectation below proves that a failed read empties
        // the reference and does not merely leave it as it was.
        CShapeRef shape(new CRectShape);
        uint32_t status = 0;
        const RecordMemory file(test.version,
                                [&](CRecordStream& stream) { return write(stream, test.body); });
        EXPECT_FALSE(file.ReadBack(
            [&](CRecordStream& stream) { return SymCreateShapeFromRecord(stream, shape); },
            &status))
            << test.name;
        EXPECT_FALSE(shape) << test.name;
        EXPECT_EQ(status, test.status) << test.name;
    }
}

TEST(ShapeStorage, FlagsOfAPathAlwaysMatchItsPoints)
{
    // The path has five points, so these counts stand for no flags, too few and too many.
    for (const uint8_t flagCount : {0, 1, 9}) {
        const RecordMemory file(0x400, [&](CRecordStream& stream) {
            uint32_t record = 0;
            const std::vector<uint8_t> flags(flagCount, POINT_BEZIER);
            // Written by hand, because a shape in memory could not supply counts that disagree.
            // The order is id, kind, flag count, flags, point count, points.
            return stream.BeginWriteRecord(record, 0x40) && stream.WriteValue(int32_t{0}) &&
                   stream.WriteValue(uint8_t(SHAPETYPE_POLYCURVE)) &&
                   stream.WriteVarUInt(flagCount) && stream.Write(flags.data(), flagCount) &&
                   stream.WriteVarUInt(5) && stream.WriteValue(kPath) &&
                   stream.EndWriteRecord(record) && stream.WriteValue(kBehind);
        });
        const CShapeRef shape = ReadRecordShape(file);
        ASSERT_TRUE(shape);
        EXPECT_EQ(shape->AsPolyCurve()->GetPointCount(), 5u);
        const std::string flags = FlagText(*shape->AsPolyCurve());
        // Missing flags are filled up with 0 and surplus ones dropped: one flag leaves four zeros
        // behind it, and of nine only five remain.
        EXPECT_EQ(flags, flagCount == 0   ? "0 0 0 0 0"
                         : flagCount == 1 ? "16 0 0 0 0"
                                          : "16 16 16 16 16");
        SHAPELIST outline;
        EXPECT_TRUE(shape->AppendToShapeList(outline, true, 1)); // within its points
    }
}

TEST(ShapeStorage, ChunksMayHoldMoreOrLess)
{
    // A block is closed by its opening tag plus one, hence rect + 1 and shape + 1 below.
    constexpr uint32_t rect = CHUNKKIND_RECT, shape = SYMCHUNK_SHAPE;
    constexpr RECT box{1, 2, 3, 4};
    const struct {
        const char* name;
        std::function<bool(CChunkStream&)> writeBody;
        RECT expected;
    } cases[] = {
        {"longer value, unknown tag",
         [&](CChunkStream& s) {
             // The value is 24 bytes long: 4 for the corner, 16 for the box and 4 that a rectangle
             // does not know. Tag 300 with its 4 bytes must be skipped by its length. In the next
             // case only 8 bytes come, and the rectangle keeps its initial zeros instead of taking
             // part of a box.
             return WriteAll(s, rect, 117u, 24u, 0u, box, 7u, 300u, 4u, 8u, rect + 1);
         },
         box},
        {"short value stays as made",
         [&](CChunkStream& s) { return WriteAll(s, rect, 117u, 8u, 5u, 6u, rect + 1); },
         {0, 0, 0, 0}},
        {"second body is passed over",
         [&](CChunkStream& s) {
             // The nines of the second body must not replace the box already read.
             return WriteAll(s, rect, 117u, 20u, 0u, box, rect + 1, rect, 117u, 20u, 9u,
                             RECT{9, 9, 9, 9}, rect + 1);
         },
         box},
    };
    for (const auto& test : cases) {
        const ChunkMemory file([&](CChunkStream& stream) {
            return WriteAll(stream, shape, 0u) && test.writeBody(stream) &&
                   WriteAll(stream, shape + 1, kBehind);
        });
        const CShapeRef read = ReadShape<CShape>(file, ReadBlock);
        ASSERT_TRUE(read) << test.name;
        // The cast is unchecked, so every case has to write a rectangle.
        EXPECT_EQ(static_cast<CRectShape&>(*read).rect, test.expected) << test.name;
    }
}

TEST(ShapeStorage, APathIsNeverItsOwnMember)
{
    const ChunkMemory file([](CChunkStream& s) {
        // The outer path gets the number 5, and the shape inside its own member refers back to it
        // with -5 while it is still being read. Accepting that would make the path contain itself,
        // and any walk through its members would never end.
        return WriteAll(s, uint32_t(SYMCHUNK_SHAPE), 5u, uint32_t(CHUNKKIND_COMPOUND),
                        uint32_t(SYMCHUNK_LIST), uint32_t(SYMCHUNK_SYMBOL), 0u,
                        uint32_t(CHUNKKIND_SHAPE), uint32_t(SYMCHUNK_SHAPE), -5,
                        uint32_t(CHUNKKIND_COMPOUND), CHUNKKIND_COMPOUND + 1u, SYMCHUNK_SHAPE + 1u,
                        CHUNKKIND_SHAPE + 1u, SYMCHUNK_SYMBOL + 1u, SYMCHUNK_LIST + 1u,
                        CHUNKKIND_COMPOUND + 1u, SYMCHUNK_SHAPE + 1u, kBehind);
    });
    const CShapeRef path = ReadShape<CShape>(file, ReadBlock);
    ASSERT_TRUE(path && path->AsCompound());
    const auto* const member = path->AsCompound()->members.GetHead();
    // Dropping the member, its symbol or only its shape are all accepted; what matters is that the
    // circle is not closed.
    EXPECT_TRUE(!member || !member->symbol || !member->symbol->GetShape());
}

TEST(ShapeStorage, LongPathsAreNotCutInChunks)
{
    CPolyCurveShape path(CURVE_PLAIN, std::vector<POINT>(65536, POINT{1, 2}), false);
    // 65536 points are one more than 16 bits can count. The writer must fail instead of storing a
    // shortened count, and after one point is removed the remaining 65535 fit.
    CChunkStream stream(CHUNK_MEMORY | CHUNK_PLAIN_BLOCKS);
    bool isList = false;
    FOURCC id = MakeFourCC('t', 'e', 's', 't');
    // The shape is written inside an open chunk, so the stream has to be created and entered
    // first.
    ASSERT_TRUE(stream.Create() && stream.Descend(isList, id) == CHUNK_ENTERED);
    EXPECT_FALSE(path.WriteChunk(stream));
    path.RemovePoints(0, 1);
    EXPECT_TRUE(path.WriteChunk(stream));
}
