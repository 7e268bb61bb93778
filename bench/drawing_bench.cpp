// Whole drawings of 100 MB, out of their files and back, beside plain copies of the same file: a
// load makes one such copy to work on, a save of records writes three (the stream, the working copy
// and the file itself). `extraMB` is the memory that a load or save took at its peak beyond the
// drawing's own content.
#include "outline_bytes.h"
#include "storage/document/drawing_document.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/record_stream.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

namespace
{

constexpr double kMegabyte = 1 << 20;

struct FORM {
    uint16_t version;
    uint32_t flags;
};
constexpr FORM kForms[] = {
    {0x300, RECORD_RAW_BODY}, {0x500, RECORD_PACKED_BODY}, {0x200, CHUNK_PLAIN_BLOCKS}};

std::string PathOf(const char* name)
{
    return (std::filesystem::temp_directory_path() / name).string();
}

// The largest amount of memory since ForgetPeak, and the present one.
double MemoryLine(const char* name)
{
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
        if (line.starts_with(name)) return std::stod(line.substr(std::strlen(name))) / 1024;
    }
    return 0;
}

void ForgetPeak()
{
    std::ofstream("/proc/self/clear_refs") << 5;
}

// One content that nobody understands, in the form that is measured.
const std::string& FileOf(const FORM& form)
{
    static std::string path;
    static uint16_t version = 0;
    if (version == form.version) return path;
    version = form.version;
    path = PathOf("drawing_bench.qvx");
    {
        const std::vector<uint8_t> outlines = MakeOutlineBytes();
        CRecordStream stream(RECORD_PLAIN_FILE | RECORD_RAW_BODY, {}, 0x300);
        uint32_t record;
        stream.Create(path);
        stream.WriteValue(uint8_t{35});
        stream.BeginWriteRecord(record, 4);
        CPropertySet().WriteRecord(stream);
        stream.EndWriteRecord(record);
        stream.WriteValue(uint8_t{40});
        stream.BeginWriteRecord(record, 4);
        stream.Write(outlines.data(), uint32_t(outlines.size()));
        stream.EndWriteRecord(record);
        stream.Close(true);
    }
    CDrawingDoc drawing;
    drawing.SetPath(path.c_str());
    drawing.Load();
    drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
    drawing.Save(form.flags);
    return path;
}

void Load(benchmark::State& state)
{
    const std::string& path = FileOf(kForms[state.range(0)]);
    double extra = 0;
    for (auto _ : state) {
        ForgetPeak();
        const double before = MemoryLine("VmRSS:");
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        if (!drawing.Load()) state.SkipWithError("the drawing can't be read");
        extra = std::max(extra, MemoryLine("VmHWM:") - before - kDrawingSize / kMegabyte);
    }
    state.counters["extraMB"] = extra;
    state.SetBytesProcessed(int64_t(state.iterations() * kDrawingSize));
}

void Save(benchmark::State& state)
{
    const FORM& form = kForms[state.range(0)];
    const std::string target = PathOf("drawing_bench_saved.qvx");
    CDrawingDoc drawing;
    drawing.SetPath(FileOf(form).c_str());
    drawing.Load();
    drawing.SetPath(target.c_str());
    double extra = 0;
    for (auto _ : state) {
        ForgetPeak();
        const double before = MemoryLine("VmRSS:");
        if (!drawing.Save(form.flags)) state.SkipWithError("the drawing can't be written");
        extra = std::max(extra, MemoryLine("VmHWM:") - before);
    }
    std::filesystem::remove(target);
    state.counters["extraMB"] = extra;
    state.SetBytesProcessed(int64_t(state.iterations() * kDrawingSize));
}

void CopyOfTheFile(benchmark::State& state)
{
    const std::string& path = FileOf(kForms[state.range(0)]);
    const std::string copy = PathOf("drawing_bench_copy.qvx");
    for (auto _ : state)
        CopyFileA(path.c_str(), copy.c_str(), false);
    std::filesystem::remove(copy);
}

} // namespace

// By form: raw records, deflated ones, chunks.
#define FOR_EACH_FORM(function) BENCHMARK(function)->DenseRange(0, 2)->Unit(benchmark::kMillisecond)
FOR_EACH_FORM(Load);
FOR_EACH_FORM(Save);
FOR_EACH_FORM(CopyOfTheFile);
