// A hundred thousand rectangles: what each one takes to load, to draw on a context without a
// device, to keep in memory and to restack. Time and memory are to grow with their number only.
#include "engine/engine_start.h"
#include "engine/measuring_context.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "model/lists/symbol_list.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/shape_symbol.h"
#include "storage/services/hook_registry.h"
#include "storage/stream/record_stream.h"

#include <benchmark/benchmark.h>

#include <malloc.h>

namespace
{

// Times loading, drawing and restacking of a list of rectangles that differ only in place. They
// stand in rows of 1,000, 100 units apart, so number 2,345 is at (34,500, 200). Load and draw
// first make a Library, which must outlive the list, while restacking does without. Each benchmark
// fills its list before the timed loop; the drawing ones also draw once beforehand, so that the
// first measuring isn't counted.
void FillWithRectangles(CSymbolList& list, int64_t count)
{
    const CSolidLine line(0, GreBlue);
    const CSolidFill fill(GreRed);
    for (int64_t i = 0; i < count; ++i) {
        auto* const symbol = new CShapeSymbol(new CRectShape);
        symbol->SetLineStyle(&line, 0);
        symbol->SetFillStyle(&fill, 0);
        symbol->MoveTo({int32_t(i % 1000) * 100, int32_t(i / 1000) * 100});
        list.AddTail(symbol);
    }
}

// The engine and the context on which symbols are measured, as the library has them.
struct Library {
    Library()
    {
        HookCreateContext();
        GreLendMeasuringContext(&screen);
    }
    // Takes the measuring context back while it still exists: the members are destroyed after this
    // body, screen first and engine last.
    ~Library()
    {
        GreLendMeasuringContext(nullptr);
        HookDestroyContext();
    }

    const CGreStartCounter engine;
    CRenderContext screen{RC_DC};
};

void BM_Load(benchmark::State& state)
{
    const Library library;
    CSymbolList list;
    FillWithRectangles(list, state.range(0));
    // Has the bounds worked out before the list is written.
    for (auto* node = list.GetHead(); node; node = node->next)
        node->symbol->GetBounds();
    CRecordStream out(RECORD_MEMORY | RECORD_RAW_BODY, {}, 0x300);
    std::string path;
    HGLOBAL block = nullptr;
    out.Create(path);
    list.WriteRecord(out);
    // Closing hands over the memory block with the record. Each round below opens that block and
    // gets it back from Close for the next one, so it is freed only after the loop.
    out.Close(true, &block);
    list.RemoveAll();
    for (auto _ : state) {
        CRecordStream stream(RECORD_MEMORY);
        stream.Open(path, block);
        if (!list.ReadRecord(stream)) state.SkipWithError("the list can't be read");
        stream.Close(false, &block);
        // Each reading needs an empty list, but emptying it isn't part of loading.
        state.PauseTiming();
        list.RemoveAll();
        state.ResumeTiming();
    }
    GlobalFree(block);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_Load)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

void BM_Draw(benchmark::State& state)
{
    const Library library;
    const size_t before = mallinfo2().uordblks;
    CSymbolList list;
    FillWithRectangles(list, state.range(0));
    // What the heap has grown by since before the list was made, for each rectangle. It is taken
    // before the first drawing, so memory that drawing takes isn't in it.
    state.counters["bytes"] = double(mallinfo2().uordblks - before) / double(state.range(0));
    CRenderContext context(RC_DC);
    list.Draw(context, 0); // measures them
    for (auto _ : state)
        list.Draw(context, 0);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_Draw)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

void BM_DrawOutsideTheClip(benchmark::State& state)
{
    const Library library;
    CSymbolList list;
    FillWithRectangles(list, state.range(0));
    CRenderContext context(RC_DC);
    // Lies wholly at negative coordinates, while the rectangles are placed from (0, 0) on.
    context.SetClipRect({-2, -2, -1, -1});
    list.Draw(context, 0);
    for (auto _ : state)
        list.Draw(context, 0);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_DrawOutsideTheClip)->Arg(100000)->Unit(benchmark::kMillisecond);

void BM_Restack(benchmark::State& state)
{
    CSymbolList list;
    FillWithRectangles(list, state.range(0));
    for (auto _ : state)
        list.MoveAfter(list.GetHead(), nullptr);
}
// One move is timed at two lengths a hundred times apart, which shows whether its cost depends on
// the length.
BENCHMARK(BM_Restack)->Arg(1000)->Arg(100000);

} // namespace
