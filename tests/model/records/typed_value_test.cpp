// Typed values: each has its own tag, takes the bytes that it tells, and comes back.
#include "model/records/typed_value.h"
#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

namespace
{

// Writes a value, reads it, and writes what was read.
template <class Value> void ExpectToComeBack(const Value& value, uint32_t tag)
{
    // EXPECT failures inside the shared helper would all point at the same lines; the trace adds
    // the tag, which tells the types apart.
    SCOPED_TRACE(tag);
    const auto write = [](const Value& written) {
        return ChunkMemory(
            [&](CChunkStream& stream) { return RecWriteTypedValue(stream, written); });
    };
    std::vector<uint8_t> bytes[2];
    const auto read = [&](const ChunkMemory& chunk, std::vector<uint8_t>& stored) {
        // The first two words are the tag and the count of bytes behind them, so the whole stored
        // value is 8 bytes plus head[1].
        uint32_t head[2]{}, size = 0;
        chunk.ReadBack([&](CChunkStream& stream) { return stream.ReadValue(head); });
        stored.resize(sizeof head + head[1]);
        chunk.ReadBack(
            [&](CChunkStream& stream) { return stream.Read(stored.data(), stored.size()); });
        Value back{};
        EXPECT_TRUE(chunk.ReadBack(
            [&](CChunkStream& stream) {
                // The tag is taken and checked here because RecReadTypedValue starts at the length
                // behind it.
                uint32_t type = 0;
                return stream.ReadValue(type) && type == tag && RecReadTypedValue(stream, back);
            },
            &size));
        // The reader must use up exactly what the length announces, neither stopping early nor
        // running on.
        EXPECT_EQ(size, stored.size());
        return back;
    };
    const Value back = read(write(value), bytes[0]);
    read(write(back), bytes[1]);
    // Comparing bytes means that Value needs no equality operator; a stored field lost in reading
    // shows up as a difference in the second writing.
    EXPECT_EQ(bytes[0], bytes[1]);
}

} // namespace

TEST(TypedValue, ComesBackInItsOwnForm)
{
    // INT32_MIN checks that the lowest coordinate survives as well.
    const std::vector<POINT> points{{1, 2}, {-3, 4}, {5, INT32_MIN}};
    const AFFINEMATRIX matrix(1, 2, 3, 4, 5, 6);
    XFORMENTRY transform;
    transform.tx = 7;
    ExpectToComeBack(POINT{1, -2}, 208);
    ExpectToComeBack(RECT{1, -2, 3, 4}, 210);
    ExpectToComeBack(BYTES32{9, 8}, 211);
    ExpectToComeBack(POINTLIST{points}, 212);
    ExpectToComeBack(POLYLIST{{{points}, {points}}}, 213);
    ExpectToComeBack(uint16_t{0xABCD}, 214);
    ExpectToComeBack(LINEARMATRIX(matrix), 215);
    ExpectToComeBack(matrix, 216);
    ExpectToComeBack(transform, 219);
    ExpectToComeBack(BYTES20{7, 6}, 220);
    ExpectToComeBack(ShapeInitPoints(SHAPE_POLYLINE, points, true), 221);
    ExpectToComeBack(GreRed, 222);
    ExpectToComeBack(FONTREC{.height = 12, .face = "Arial"}, 227);
    ExpectToComeBack(GRADIENTSTOP{GreBlue, 40}, 228);
    ExpectToComeBack(GRADIENTDEF{.start = GreRed, .end = GreBlue, .stops = {{GreGreen, 50}}}, 229);
}

TEST(TypedValue, PassesOverWhatALaterVersionAdds)
{
    // The length says 12 bytes, but a POINT takes only 8: it gets 1 and 2, the 3 is skipped as
    // surplus, and 4 is the first word behind the value.
    const ChunkMemory chunk([](CChunkStream& stream) {
        return stream.WriteValue(std::array<uint32_t, 5>{12, 1, 2, 3, 4});
    });
    POINT point{};
    uint32_t next = 0;
    EXPECT_TRUE(chunk.ReadBack([&](CChunkStream& stream) {
        return RecReadTypedValue(stream, point) && stream.ReadValue(next);
    }));
    EXPECT_EQ(point, (POINT{1, 2}));
    EXPECT_EQ(next, 4u);
}
