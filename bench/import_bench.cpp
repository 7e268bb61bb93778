// What other programs and older versions drew, on its way into a drawing: the clip art of an office
// program as symbols, and as SVG by libwmf; 100,000 objects out of an older drawing, and out of the
// record file that it becomes when it is saved.
#include "engine/engine_start.h"
#include "import/foreign_metafiles.h"
#include "import/metafile/metafile_converter.h"
#include "import/older_writer.h"
#include "import/record_importer.h"
#include "model/creators.h"
#include "platform/temporary_folder.h"
#include "storage/document/drawing_document.h"
#include "storage/services/hook_registry.h"
#include "storage/stream/record_stream.h"
#include "styles/style_kinds.h"
#include "text/object/drawing_text.h"

#include <benchmark/benchmark.h>
#include <libwmf/api.h>
#include <libwmf/svg.h>

#include <malloc.h>
#include <random>

namespace
{

// Static objects start the engine and register creators, styles, texts and importers before a
// benchmark runs; they are built in the order written, so the engine comes first. The metafile
// pair shares the pictures that ClipArt reads once, and opens each picture anew within the timed
// loop. LoadDrawing writes an older drawing to a temporary folder, has CDrawingDoc read it and
// save it as records, and then times loading one of the two files.
const CGreStartCounter engine;
const bool isReady = [] {
    SymRegisterCreators(*HookCreateContext());
    StyleRegisterKinds();
    TxtRegisterTexts();
    ImpRegister();
    return true;
}();

// ---- metafiles ----

const std::vector<std::string>& ClipArt()
{
    // Read on the first call, which both benchmarks make ahead of their loops, so the reading
    // isn't timed.
    static const std::vector<std::string> pictures = ReadClipArt();
    return pictures;
}

void MetafilesToSymbols(benchmark::State& state)
{
    const std::vector<std::string>& pictures = ClipArt();
    for (auto _ : state) {
        for (const std::string& bytes : pictures) {
            const CForeignMetafile picture(bytes);
            if (!ImpConvertMetafile(picture.metafile, picture.extents, picture.extents, true)) {
                state.SkipWithError("a picture can't be read");
            }
        }
    }
}

void MetafilesToSvgByLibwmf(benchmark::State& state)
{
    const std::vector<std::string>& pictures = ClipArt();
    for (auto _ : state) {
        // A copy, because libwmf takes a pointer to writable bytes and the pictures are shared.
        for (std::string bytes : pictures) {
            wmfAPI* player = nullptr;
            wmfAPI_Options options{};
            options.function = wmf_svg_function;
            wmf_api_create(&player, WMF_OPT_FUNCTION, &options);
            wmf_mem_open(player, reinterpret_cast<uint8_t*>(bytes.data()), long(bytes.size()));
            wmfD_Rect box;
            // The scan finds the bounding box, which the SVG data needs before wmf_play draws.
            wmf_scan(player, 0, &box);
            wmf_svg_t& picture = *WMF_SVG_GetData(player);
            picture.out = wmf_stream_create(player, nullptr);
            picture.bbox = box;
            picture.width = picture.height = 600;
            if (wmf_play(player, 0, &box) != wmf_E_None) {
                state.SkipWithError("a picture can't be read");
            }
            // Frees the player with what was allocated through it, the output stream included.
            wmf_api_destroy(player);
        }
    }
}

// ---- drawings ----

std::string MakeOlderDrawing()
{
    constexpr int kObjects = 100'000, kWidth = 4000, kHeight = 5000;
    const SIZE size{100, 80};
    OlderDrawing drawing;
    drawing.Add(27, OlderBytes().Word(kWidth).Word(kHeight).Word(0).Word(0).Word(0).Word(0));
    std::minstd_rand random(1);
    for (int i = 0; i < kObjects; ++i) {
        // Corners stay below 3900 and 4920, so a box of 100 by 80 ends inside 4000 by 5000.
        const POINT corner{int32_t(random() % (kWidth - size.cx)),
                           int32_t(random() % (kHeight - size.cy))};
        const RECT box{corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
        const COLORREF color = random() & 0xFFFFFF;
        // The kinds take turns, 25,000 of each.
        switch (i % 4) {
        case 0: // a box with a wide line
            drawing.Add(7, OlderFigure(10, box, color).Word(60, 5));
            break;
        case 1: // an ellipse with a fine one
            drawing.Add(7, OlderFigure(3, box, color));
            break;
        case 2: // a polyline
            // The points keep within the 100 by 80 of the box and are not moved by its corner.
            drawing.AddPoints(OlderObject(8, box).Word(60, 8),
                              {{0, 0}, {40, 80}, {60, 10}, {100, 70}});
            break;
        case 3: // a closed path of curves
            // Seven points are a start and two curves of three points each, and the last meets the
            // first.
            drawing.AddPoints(OlderObject(24, box).Byte(34, 0x40).Long(35, color),
                              {{0, 0}, {40, 80}, {60, 10}, {100, 70}, {90, 0}, {20, 10}, {0, 0}});
            break;
        }
    }
    return drawing.bytes;
}

enum FORM { OLDER, RAW_RECORDS, PACKED_RECORDS };

void LoadDrawing(benchmark::State& state)
{
    // What one load frees stays for the next. Otherwise the system's way of clearing memory would
    // be measured, and not for every form.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    const TemporaryFolder folder;
    const std::string older = folder.Path("older"), records = folder.Path("records");
    WriteWholeFile(older, MakeOlderDrawing());
    {
        // In a scope of its own, so this drawing is gone before the timing.
        CDrawingDoc drawing;
        drawing.SetPath(older.c_str());
        drawing.Load();
        // For OLDER a packed file is written too, but the loop then reads the older one.
        drawing.Save(state.range(0) == RAW_RECORDS ? RECORD_RAW_BODY : RECORD_PACKED_BODY,
                     records.c_str());
    }
    for (auto _ : state) {
        // Held by pointer so that reset can free it while the clock is paused and the loading
        // alone counts.
        auto drawing = std::make_unique<CDrawingDoc>();
        drawing->SetPath((state.range(0) == OLDER ? older : records).c_str());
        if (!drawing->Load()) state.SkipWithError("the drawing can't be read");
        state.PauseTiming();
        drawing.reset();
        state.ResumeTiming();
    }
}

BENCHMARK(MetafilesToSymbols)->Unit(benchmark::kMillisecond);
BENCHMARK(MetafilesToSvgByLibwmf)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadDrawing)->DenseRange(OLDER, PACKED_RECORDS)->Unit(benchmark::kMillisecond);

} // namespace
