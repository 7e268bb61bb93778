// Drawings of 100 MB in record files, beside what zlib and memcpy take for the same bytes.
#include "outline_bytes.h"
#include "platform/platform.h"
#include "storage/stream/record_stream.h"

#include <benchmark/benchmark.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <vector>
#include <zlib.h>

namespace
{

using Bytes = std::vector<uint8_t>;

// Times saving and loading one large drawing through CRecordStream, deflated and raw, and sets
// beside each the bare zlib call or memcpy that handles the same bytes. WriteDrawing and
// ReadDrawing split the drawing into the same records and must stay mirror images. Load gets its
// input from StoredDrawing, which writes a file and reads it back before the timing starts. Rates
// count the bytes of the drawing before compression, so they compare directly; the benchmark of
// small records counts records instead.
constexpr size_t kRecordSize = 1 << 20;
// Has to divide kRecordSize, which here takes 1048576 / 65536 = 16 reads.
constexpr uint32_t kStep = 65536; // contents that nobody understands are read so much at a time

// Made on the first call and kept until the program ends, so all benchmarks work on the same
// bytes.
const Bytes& Drawing()
{
    static const Bytes drawing = MakeOutlineBytes();
    return drawing;
}

void WriteDrawing(CRecordStream& stream)
{
    // Each pass takes a whole record from the drawing, so kDrawingSize must be a multiple of
    // kRecordSize; a remainder would make the last Write read past the end.
    for (size_t at = 0; at < kDrawingSize; at += kRecordSize) {
        uint32_t record;
        stream.BeginWriteRecord(record, 4);
        stream.Write(&Drawing()[at], kRecordSize);
        stream.EndWriteRecord(record);
    }
}

// Reads straight into out, which must already hold kDrawingSize bytes. It stops at the first call
// that fails and leaves the rest of out as it was.
bool ReadDrawing(CRecordStream& stream, Bytes& out)
{
    for (size_t at = 0; at < kDrawingSize; at += kRecordSize) {
        uint32_t record;
        if (!stream.BeginReadRecord(record, 4)) return false;
        for (size_t step = 0; step < kRecordSize; step += kStep) {
            if (!stream.Read(&out[at + step], kStep)) return false;
        }
        if (!stream.EndReadRecord(record)) return false;
    }
    return true;
}

// A memory file never deflates what it writes, so the deflated one is made in a file system that
// lies in memory.
std::string FileInMemory()
{
    // Without /dev/shm the file lands in the working directory, and SaveDeflated then times that
    // file system too.
    return std::filesystem::exists("/dev/shm") ? "/dev/shm/record_stream_bench.qvx"
                                               : "record_stream_bench.qvx";
}

Bytes StoredDrawing(uint32_t body)
{
    std::string path = FileInMemory();
    CRecordStream stream(RECORD_PLAIN_FILE | body, {}, 0x500);
    stream.Create(path);
    WriteDrawing(stream);
    // Closed before the file is read back, so that the bytes are those of a finished file.
    stream.Close(true);
    std::ifstream file(path, std::ios::binary);
    Bytes bytes{std::istreambuf_iterator<char>(file), {}};
    std::filesystem::remove(path);
    return bytes;
}

void Load(benchmark::State& state, uint32_t body)
{
    const Bytes stored = StoredDrawing(body);
    HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, stored.size());
    std::memcpy(GlobalLock(block), stored.data(), stored.size());
    GlobalUnlock(block);
    Bytes out(kDrawingSize);
    for (auto _ : state) {
        CRecordStream stream(RECORD_MEMORY);
        std::string path;
        // ReadDrawing runs only if Open returned 0. SkipWithError marks the run as failed but
        // doesn't leave the body, so the stream is still closed below.
        if (stream.Open(path, block) != 0 || !ReadDrawing(stream, out)) {
            state.SkipWithError("the drawing can't be read");
        }
        // Takes the block back from the stream, for the next iteration to open again and for
        // GlobalFree after the loop.
        stream.Close(false, &block);
    }
    // Compared once, outside the timing, with what the last iteration read.
    if (out != Drawing()) state.SkipWithError("another drawing came back");
    GlobalFree(block);
    state.SetBytesProcessed(int64_t(state.iterations() * kDrawingSize));
}

void Inflate(benchmark::State& state)
{
    Bytes deflated(compressBound(kDrawingSize));
    // Goes in as the room in the buffer and comes out as the compressed length, which uncompress
    // needs below.
    uLongf size = deflated.size();
    compress(deflated.data(), &size, Drawing().data(), kDrawingSize);
    Bytes out(kDrawingSize);
    for (auto _ : state) {
        // uncompress overwrites this with the length it produced, so it's set to the full room
        // again each time.
        uLongf outSize = out.size();
        uncompress(out.data(), &outSize, deflated.data(), size);
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(int64_t(state.iterations() * kDrawingSize));
}

void SaveDeflated(benchmark::State& state)
{
    std::string path = FileInMemory();
    for (auto _ : state) {
        // Opening, writing and closing are all timed. The file is removed only after the loop, so
        // from the second iteration on Create finds the one before it.
        CRecordStream stream(RECORD_PLAIN_FILE | RECORD_PACKED_BODY, {}, 0x500);
        stream.Create(path);
        WriteDrawing(stream);
        if (!stream.Close(true)) state.SkipWithError("the drawing can't be written");
    }
    std::filesystem::remove(path);
    state.SetBytesProcessed(int64_t(state.iterations() * kDrawingSize));
}

void Deflate(benchmark::State& state)
{
    Bytes deflated(compressBound(kDrawingSize));
    for (auto _ : state) {
        uLongf size = deflated.size();
        compress(deflated.data(), &size, Drawing().data(), kDrawingSize);
    }
    state.SetBytesProcessed(int64_t(state.iterations() * kDrawingSize));
}

void SaveRaw(benchmark::State& state)
{
    for (auto _ : state) {
        CRecordStream stream(RECORD_MEMORY | RECORD_RAW_BODY, {}, 0x300);
        std::string path;
        stream.Create(path);
        WriteDrawing(stream);
        // Close puts the finished block here, and it's ours to free in each iteration.
        HGLOBAL block = nullptr;
        if (!stream.Close(true, &block)) state.SkipWithError("the drawing can't be written");
        GlobalFree(block);
    }
    state.SetBytesProcessed(int64_t(state.iterations() * kDrawingSize));
}

void CopyToNewBlock(benchmark::State& state)
{
    // The yardstick for SaveRaw: allocating and freeing stay inside the loop, because a saved
    // drawing needs a new block each time as well.
    for (auto _ : state) {
        HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, kDrawingSize);
        std::memcpy(GlobalLock(block), Drawing().data(), kDrawingSize);
        GlobalFree(block);
    }
    state.SetBytesProcessed(int64_t(state.iterations() * kDrawingSize));
}

void Copy(benchmark::State& state)
{
    // Allocated and zeroed before the loop, so unlike CopyToNewBlock this times copying into
    // memory already in use, as Load does with its own out.
    Bytes out(kDrawingSize);
    for (auto _ : state) {
        std::memcpy(out.data(), Drawing().data(), kDrawingSize);
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(int64_t(state.iterations() * kDrawingSize));
}

// Small records and numbers, as symbols write them.
void SaveAndLoadSmallRecords(benchmark::State& state)
{
    constexpr uint32_t kCount = 1000000;
    for (auto _ : state) {
        CRecordStream writer(RECORD_MEMORY | RECORD_RAW_BODY, {}, 0x300);
        std::string path;
        writer.Create(path);
        uint32_t record;
        for (uint32_t i = 0; i < kCount; ++i) {
            writer.BeginWriteRecord(record, 4);
            writer.WriteVarUInt(i);
            // Each record starts one byte further into the drawing; the last, 999,999, ends at
            // byte 1,000,039, which the drawing must reach.
            writer.Write(&Drawing()[i], 40);
            writer.EndWriteRecord(record);
        }
        HGLOBAL block = nullptr;
        writer.Close(true, &block);

        CRecordStream reader(RECORD_MEMORY);
        reader.Open(path, block);
        uint32_t number;
        uint8_t bytes[40];
        for (uint32_t i = 0; i < kCount; ++i) {
            // Has to read in the order of writing: first the number, then the 40 bytes.
            if (!reader.BeginReadRecord(record, 4) || !reader.ReadVarUInt(number) ||
                !reader.Read(bytes, sizeof bytes) || !reader.EndReadRecord(record)) {
                state.SkipWithError("a record can't be read");
            }
        }
        reader.Close(false);
    }
    // An item is one record both saved and loaded.
    state.SetItemsProcessed(int64_t(state.iterations() * kCount));
}

} // namespace

// Each benchmark of the stream is followed by its yardstick: Load of deflated by Inflate,
// SaveDeflated by Deflate, Load of raw by Copy, SaveRaw by CopyToNewBlock.
BENCHMARK_CAPTURE(Load, deflated, RECORD_PACKED_BODY)->Unit(benchmark::kMillisecond);
BENCHMARK(Inflate)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveDeflated)->Unit(benchmark::kMillisecond);
BENCHMARK(Deflate)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Load, raw, RECORD_RAW_BODY)->Unit(benchmark::kMillisecond);
BENCHMARK(Copy)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveRaw)->Unit(benchmark::kMillisecond);
BENCHMARK(CopyToNewBlock)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveAndLoadSmallRecords)->Unit(benchmark::kMillisecond);
