// What a host waits for with a page of 100,000 mixed shapes: loading, drawing it fitted and at
// 400 %, asking for the symbol at a point, saving. Cairo draws the same shapes with antialiasing
// off. The argument is how many pixels a shape measures when the page is fitted. Then the first
// draw of clip art, one picture or fifty, and a map of a million shapes, of which the window shows
// the middle: beside it the shapes in there alone. At last what each edit of the page costs.
#include "api/drawing_lookup.h"
#include "cairo_page.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/stroked_line.h"
#include "model/pages/page.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/shape_symbol.h"
#include "qvxrdr32.h"
#include "storage/document/drawing_document.h"
#include "storage/stream/record_stream.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>
#include <numbers>
#include <random>
#include <string>
#include <unistd.h>
#include <vector>

namespace
{

// Writes drawings of generated shapes to a file, loads them through the host's calls and times
// further calls on them. Figures come from a fixed seed, so AddFigures and DrawWithCairo show the
// same shapes at the same places. DrawingFile keeps the file, Surface the bitmap drawn on, and
// EditedPage joins both with a loaded drawing and the handles of its symbols. Files are written
// off the clock, and several benchmarks also draw or search once beforehand, so that what a first
// call prepares isn't counted in later ones.
constexpr int kCount = 100000, kWidth = 1024, kHeight = 768;
constexpr int32_t kUnits = 254; // of the document, for each pixel of the fitted page
constexpr RECT kTarget{0, 0, kWidth, kHeight};

// MixedFigures deals out the first five by i % 5; PLAIN_BOX must stay behind them, as it is set by
// PlainBoxes alone.
enum KIND { RECTANGLE, ELLIPSE, HEXAGON, STAR, LINE, PLAIN_BOX };

struct FIGURE {
    KIND kind;
    int x, y; // of the middle, in pixels
    COLORREF color;
};

// Over as many windows each way, of which the middle one is at (0, 0).
std::vector<FIGURE> MixedFigures(int count = kCount, int windows = 1)
{
    std::mt19937 random(1);
    std::vector<FIGURE> figures(count);
    // With 15 windows and a size of 1024 the number runs from 0 to 15,359, less 7 * 1024: -7168 to
    // 8191, with the window at 0 to 1023 in the middle. A single window is not shifted.
    const auto place = [&](int size) {
        return int(random() % uint32_t(size * windows)) - size * (windows / 2);
    };
    for (int i = 0; i < count; ++i) {
        const int x = place(kWidth), y = place(kHeight);
        figures[i] = {KIND(i % 5), x, y, COLORREF(random() & 0xFFFFFF)};
    }
    return figures;
}

// Without a line, in as many colours as a map or a chart has.
std::vector<FIGURE> PlainBoxes()
{
    std::vector<FIGURE> figures = MixedFigures();
    for (FIGURE& figure : figures) {
        figure.kind = PLAIN_BOX;
        // Keeps the two upper bits of each channel: four levels, so at most 64 colours.
        figure.color &= 0xC0C0C0;
    }
    return figures;
}

std::vector<FIGURE> MapFigures()
{
    // A million over 15 * 15 = 225 windows leaves about 4,400 middles in the one shown.
    return MixedFigures(1'000'000, 15);
}
std::vector<FIGURE> ShownMapFigures()
{
    std::vector<FIGURE> figures = MapFigures();
    // Judged by the middle alone, so a shape that reaches in from outside is left out. The order
    // of the rest stays, and with it what covers what.
    std::erase_if(figures, [](const FIGURE& figure) {
        return figure.x < 0 || figure.x >= kWidth || figure.y < 0 || figure.y >= kHeight;
    });
    return figures;
}

CShape* NewShape(const FIGURE& figure, int size)
{
    // Pixels become document units here: the largest place on the map, 8191, gives 2,080,514, well
    // within 32 bits.
    const POINT centre{figure.x * kUnits, figure.y * kUnits};
    const int32_t radius = size * kUnits / 2;
    const RECT box{centre.x - radius, centre.y - radius, centre.x + radius, centre.y + radius};
    const POINT top{centre.x, box.top};
    switch (figure.kind) {
    case RECTANGLE:
    case PLAIN_BOX:
        return new CRectShape(box);
    case ELLIPSE:
        return new CEllipseShape(box);
    case HEXAGON:
        return new CPolygonShape(centre, top, 0, 6, 0);
    case STAR:
        // Ten tips with the inner corners at half the radius, as DrawWithCairo draws its 20
        // corners.
        return new CPolygonShape(centre, top, 50, 10, 0);
    case LINE:
        return new CLineShape({box.left, box.top}, {box.right, box.bottom});
    }
    return nullptr;
}

void AddFigures(CSymbolList& symbols, int size, const std::vector<FIGURE>& figures)
{
    for (const FIGURE& figure : figures) {
        auto* symbol = new CShapeSymbol(NewShape(figure, size));
        // COLORREF holds red in its lowest byte, then green and blue: 0x0000FF is red.
        const CSolidFill fill(ColorRGB(uint8_t(figure.color), uint8_t(figure.color >> 8),
                                       uint8_t(figure.color >> 16)));
        symbol->SetLineStyle(figure.kind == PLAIN_BOX ? GreNoLine : GreBlackHairline, 0);
        symbol->SetFillStyle(&fill, 0);
        symbols.AddTail(symbol);
    }
}

// A smooth outline of twelve curves.
CShape* NewOutline(POINT centre, SIZE radius)
{
    constexpr int kPoints = 36;
    std::vector<POINT> points;
    // Runs to 36 inclusive, so the last of the 37 points falls on the first again and closes the
    // outline: a start and twelve curves of three points.
    for (int i = 0; i <= kPoints; ++i) {
        // Every third point is a node. Its neighbours, the controls, lie 10 degrees to either side
        // at full radius, and the middle between them is at cos 10° = 0.985 of it. Putting the
        // node there makes the three lie in a line, so the curves join without a corner.
        const double step = 2 * std::numbers::pi / kPoints, reach = i % 3 ? 1 : std::cos(step);
        points.push_back({centre.x + int32_t(reach * radius.cx * std::cos(i * step)),
                          centre.y + int32_t(reach * radius.cy * std::sin(i * step))});
    }
    return new CPolyCurveShape(CURVE_BEZIER, points, true);
}

// Pictures side by side, each of 36 groups of 36 pieces with wide lines.
void AddClipArt(CSymbolList& symbols, int pictures)
{
    constexpr int kGroups = 36, kPieces = 36;
    // Fifty pictures give 8 columns, as the root is 7.07, and each cell measures 32,512 by 24,384
    // units.
    const int columns = int(std::ceil(std::sqrt(pictures)));
    const int32_t width = kWidth * kUnits / columns, height = kHeight * kUnits / columns;
    std::mt19937 random(1);
    const auto pick = [&](int32_t range) { return int32_t(random() % uint32_t(range)); };
    for (int i = 0; i < pictures * kGroups; ++i) {
        const int picture = i / kGroups;
        auto* group = new CGroupSymbol;
        for (int k = 0; k < kPieces; ++k) {
            // With 8 columns, picture 9 lies in column 1 and row 1; the middle of the piece falls
            // anywhere within that cell.
            const POINT centre{picture % columns * width + pick(width),
                               picture / columns * height + pick(height)};
            // A single picture is 260,096 units wide, so its radii run from 2627 to 15,630.
            const SIZE radius{width / 99 + pick(width / 20), width / 99 + pick(width / 20)};
            auto* piece = new CShapeSymbol(NewOutline(centre, radius));
            const CSolidFill fill(ColorRGB(uint8_t(random()), uint8_t(random()), 0));
            CStrokedLine line;
            // In proportion to the picture: 1300 units, about 5 pixels, for one picture, and 162,
            // less than a pixel, for fifty.
            line.penSize = {width / 200, width / 200};
            piece->SetLineStyle(&line, 0);
            piece->SetFillStyle(&fill, 0);
            group->children.AddTail(piece);
        }
        symbols.AddTail(group);
    }
}

// A drawing file, which lasts as long as this object.
struct DrawingFile {
    // The lambda holds references to the arguments; they last long enough, since the other
    // constructor calls it before it returns.
    explicit DrawingFile(int size, const std::vector<FIGURE>& figures = MixedFigures())
        : DrawingFile([&](CSymbolList& symbols) { AddFigures(symbols, size, figures); })
    {
    }
    // The process number keeps runs at the same time apart. Within one process the name is the
    // same, so no two of these objects may live at once.
    explicit DrawingFile(const std::function<void(CSymbolList&)>& addSymbols)
        : path("/tmp/page_bench_" + std::to_string(getpid()) + ".qvx")
    {
        // Needed while the drawing is built and saved; declared first, so it outlives the drawing.
        const CGreStartCounter engine;
        CDrawingDoc drawing;
        auto pages = std::make_unique<CPageContainer>();
        CPage& page = pages->AddPage();
        CLayer& layer = page.AddLayer();
        // Chooses the one page and layer as current; EditedPage later collects its symbols from
        // the current layer.
        pages->currentPage = page.currentLayer = 0;
        addSymbols(layer.symbols);
        drawing.contents.Insert(std::move(pages));
        // Save is given just the flags, so version and path have to be set beforehand.
        drawing.properties.SetNumber(PROPID_FORMAT_VERSION, 0x300);
        drawing.SetPath(path.c_str());
        drawing.Save(RECORD_RAW_BODY);
    }
    ~DrawingFile() { std::remove(path.c_str()); }

    std::string path;
};

struct Surface {
    explicit Surface(uint32_t bits = 32) : bitmap(CreateBitmap(kWidth, kHeight, 1, bits, nullptr))
    {
        SelectObject(dc, bitmap);
    }
    ~Surface()
    {
        // The context goes first, as GDI does not delete a bitmap still selected.
        DeleteDC(dc);
        DeleteObject(bitmap);
    }

    // A percentage of 0 asks for the fitted page. The clearing belongs to the measured time, as
    // cairo's white paint does.
    bool Draw(HDRAWING drawing, uint32_t percentage)
    {
        PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
        return DrawPage(drawing, dc, &kTarget, nullptr, nullptr, DRAWOPTION_OWN_STYLES,
                        (percentage ? VIEW_PERCENTAGE : VIEW_FIT) | VIEW_CENTRE, percentage) != 0;
    }

    HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap;
};

void BM_Load(benchmark::State& state)
{
    const DrawingFile file(int(state.range(0)));
    for (auto _ : state) {
        const HDRAWING drawing = LoadDrawing(file.path.c_str());
        // Freeing is not timed. Its result is also the test of the load.
        state.PauseTiming();
        if (!FreeDrawing(drawing)) state.SkipWithError("the drawing can't be loaded");
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * kCount);
}
BENCHMARK(BM_Load)->Arg(12)->Unit(benchmark::kMillisecond);

// The first draw also measures the symbols.
void FirstDraw(benchmark::State& state, const DrawingFile& file)
{
    Surface surface;
    for (auto _ : state) {
        // Each round loads a new drawing, off the clock, because one drawn before would have its
        // symbols measured already.
        state.PauseTiming();
        const HDRAWING drawing = LoadDrawing(file.path.c_str());
        state.ResumeTiming();
        if (!surface.Draw(drawing, 0)) state.SkipWithError("the page can't be drawn");
        state.PauseTiming();
        FreeDrawing(drawing);
        state.ResumeTiming();
    }
}
void BM_FirstDraw(benchmark::State& state)
{
    // The temporary object lasts until FirstDraw has returned, so the file is there for each load.
    FirstDraw(state, DrawingFile(int(state.range(0))));
}
void BM_FirstDrawOfClipArt(benchmark::State& state)
{
    const int pictures = int(state.range(0));
    FirstDraw(state, DrawingFile([=](CSymbolList& symbols) { AddClipArt(symbols, pictures); }));
}
BENCHMARK(BM_FirstDraw)->Arg(12)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_FirstDrawOfClipArt)->Arg(1)->Arg(50)->Unit(benchmark::kMillisecond);

void DrawAgain(benchmark::State& state, uint32_t percentage,
               const std::vector<FIGURE>& figures = MixedFigures(), uint32_t bits = 32)
{
    const DrawingFile file(int(state.range(0)), figures);
    Surface surface(bits);
    const HDRAWING drawing = LoadDrawing(file.path.c_str());
    // Two draws off the clock take the work of a first draw out of the measurement.
    for (int i = 0; i < 2; ++i)
        surface.Draw(drawing, percentage);
    for (auto _ : state) {
        if (!surface.Draw(drawing, percentage)) state.SkipWithError("the page can't be drawn");
    }
    FreeDrawing(drawing);
}

// Cairo draws what lies inside the same view.
void DrawWithCairo(benchmark::State& state, double scale,
                   const std::vector<FIGURE>& figures = MixedFigures())
{
    const double radius = double(state.range(0)) / 2 * scale;
    const CCairoPage cairo(kWidth, kHeight);
    cairo_set_line_width(cairo, 1);
    for (auto _ : state) {
        cairo_set_source_rgb(cairo, 1, 1, 1);
        cairo_paint(cairo);
        for (const FIGURE& figure : figures) {
            // Scales about the middle of the window: at 4 a place of 0 goes to (0 - 512) * 4 + 512
            // = -1536, while 512 stays.
            const double x = (figure.x - kWidth / 2) * scale + kWidth / 2;
            const double y = (figure.y - kHeight / 2) * scale + kHeight / 2;
            if (x + radius < 0 || x - radius > kWidth || y + radius < 0 || y - radius > kHeight)
                continue;
            const int corners = figure.kind == HEXAGON ? 6 : 20;
            switch (figure.kind) {
            case RECTANGLE:
            case PLAIN_BOX:
                cairo_rectangle(cairo, x - radius, y - radius, 2 * radius, 2 * radius);
                break;
            case ELLIPSE:
                cairo_arc(cairo, x, y, radius, 0, 2 * std::numbers::pi);
                break;
            case HEXAGON:
            case STAR:
                for (int i = 0; i < corners; ++i) {
                    const double angle = i * 2 * std::numbers::pi / corners;
                    // Corners start at the top and go clockwise; in a star the odd ones lie at
                    // half the radius.
                    const double reach = figure.kind == STAR && i % 2 ? radius / 2 : radius;
                    cairo_line_to(cairo, x + reach * std::sin(angle), y - reach * std::cos(angle));
                }
                cairo_close_path(cairo);
                break;
            case LINE:
                cairo_move_to(cairo, x - radius, y - radius);
                cairo_line_to(cairo, x + radius, y + radius);
                break;
            }
            if (figure.kind != LINE) {
                cairo_set_source_rgb(cairo, (figure.color & 0xFF) / 255.0,
                                     (figure.color >> 8 & 0xFF) / 255.0,
                                     (figure.color >> 16) / 255.0);
                cairo_fill_preserve(cairo);
            }
            if (figure.kind == PLAIN_BOX) {
                // The fill kept the path for a stroke that a plain box doesn't get. Left there, it
                // would be filled again with the next figure.
                cairo_new_path(cairo);
                continue;
            }
            cairo_set_source_rgb(cairo, 0, 0, 0);
            cairo_stroke(cairo);
        }
        cairo.Finish();
    }
}

void BM_DrawFitted(benchmark::State& state)
{
    DrawAgain(state, 0);
}
void BM_CairoFitted(benchmark::State& state)
{
    // A fitted page has one pixel for kUnits, so cairo draws the places unscaled.
    DrawWithCairo(state, 1);
}
BENCHMARK(BM_DrawFitted)->Arg(2)->Arg(12)->Arg(30)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_CairoFitted)->Arg(2)->Arg(12)->Arg(30)->Unit(benchmark::kMillisecond);

void BM_DrawIn24Bits(benchmark::State& state)
{
    DrawAgain(state, 0, MixedFigures(), 24);
}
void BM_DrawPlainBoxes(benchmark::State& state)
{
    DrawAgain(state, 0, PlainBoxes());
}
void BM_CairoPlainBoxes(benchmark::State& state)
{
    DrawWithCairo(state, 1, PlainBoxes());
}
BENCHMARK(BM_DrawIn24Bits)->Arg(2)->Arg(12)->Arg(30)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_DrawPlainBoxes)->Arg(2)->Arg(12)->Arg(30)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_CairoPlainBoxes)->Arg(2)->Arg(12)->Arg(30)->Unit(benchmark::kMillisecond);

void BM_DrawAt400(benchmark::State& state)
{
    DrawAgain(state, 400);
}
void BM_CairoAt400(benchmark::State& state)
{
    DrawWithCairo(state, 4);
}
BENCHMARK(BM_DrawAt400)->Arg(12)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_CairoAt400)->Arg(12)->Unit(benchmark::kMillisecond);

void BM_DrawPartOfMap(benchmark::State& state)
{
    DrawAgain(state, 100, MapFigures());
}
void BM_DrawPartAlone(benchmark::State& state)
{
    DrawAgain(state, 100, ShownMapFigures());
}
void BM_CairoPartAlone(benchmark::State& state)
{
    DrawWithCairo(state, 1, ShownMapFigures());
}
BENCHMARK(BM_DrawPartOfMap)->Arg(12)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_DrawPartAlone)->Arg(12)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_CairoPartAlone)->Arg(12)->Unit(benchmark::kMillisecond);

// Every save makes one for each page.
void BM_Thumbnail(benchmark::State& state)
{
    const DrawingFile file(int(state.range(0)));
    const HDRAWING drawing = LoadDrawing(file.path.c_str());
    CThumbnailSet thumbnails;
    thumbnails.Attach(*ApiGetPageContainer(drawing), nullptr);
    for (auto _ : state) {
        if (!thumbnails.RenderPage(0, CThumbnailSet::kWholePage)) state.SkipWithError("no image");
    }
    FreeDrawing(drawing);
}
void BM_DrawAsThumbnail(benchmark::State& state)
{
    const DrawingFile file(int(state.range(0)));
    Surface surface;
    const HDRAWING drawing = LoadDrawing(file.path.c_str());
    const RECT target{0, 0, CThumbnailSet::kSize.cx, CThumbnailSet::kSize.cy};
    for (auto _ : state) {
        if (!DrawPage(drawing, surface.dc, &target, nullptr, nullptr, DRAWOPTION_OWN_STYLES,
                      VIEW_FIT | VIEW_CENTRE, 0)) {
            state.SkipWithError("the page can't be drawn");
        }
    }
    FreeDrawing(drawing);
}
BENCHMARK(BM_Thumbnail)->Arg(12)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_DrawAsThumbnail)->Arg(12)->Unit(benchmark::kMillisecond);

void FindSymbols(benchmark::State& state, uint32_t percentage, const std::vector<FIGURE>& figures)
{
    const DrawingFile file(int(state.range(0)), figures);
    Surface surface;
    const HDRAWING drawing = LoadDrawing(file.path.c_str());
    // The points are in window pixels and the search is told no view, so the page is drawn at this
    // percentage first.
    surface.Draw(drawing, percentage);
    // Another seed than the figures have: with 1 the first point would fall on the middle of the
    // first figure of a one-window page.
    std::mt19937 random(2);
    int hits = 0;
    for (auto _ : state) {
        const POINT point{int32_t(random() % kWidth), int32_t(random() % kHeight)};
        hits += SymbolFromPoint(drawing, &point, nullptr, nullptr) != nullptr;
    }
    // A share from 0 to 1: 600 finds in 1000 searches show as 0.6.
    state.counters["hits"] = double(hits) / double(state.iterations());
    FreeDrawing(drawing);
}
void BM_SymbolFromPoint(benchmark::State& state)
{
    FindSymbols(state, 0, MixedFigures());
}
void BM_SymbolFromMap(benchmark::State& state)
{
    FindSymbols(state, 100, MapFigures());
}
BENCHMARK(BM_SymbolFromPoint)->Arg(2)->Arg(12)->Unit(benchmark::kMicrosecond);
BENCHMARK(BM_SymbolFromMap)->Arg(12)->Unit(benchmark::kMicrosecond);

void BM_Save(benchmark::State& state)
{
    const DrawingFile file(int(state.range(0)));
    const HDRAWING drawing = LoadDrawing(file.path.c_str());
    for (auto _ : state) {
        if (!SaveDrawing(drawing, file.path.c_str(), 0)) state.SkipWithError("not saved");
    }
    state.SetItemsProcessed(state.iterations() * kCount);
    FreeDrawing(drawing);
}
BENCHMARK(BM_Save)->Arg(12)->Unit(benchmark::kMillisecond);

// A page that was drawn, and its symbols in any order.
struct EditedPage {
    EditedPage() : drawing(LoadDrawing(file.path.c_str()))
    {
        // The list travels as a number and is turned back into a pointer here. Answering 0 goes on
        // with the walk; BM_EmptyPage answers 1 to stop at the first.
        const auto collect = [](HSYMBOL symbol, uintptr_t list) -> int32_t {
            reinterpret_cast<std::vector<HSYMBOL>*>(list)->push_back(symbol);
            return 0;
        };
        EnumSymbols(drawing, collect, uintptr_t(&symbols), WALK_CURRENT_LAYER);
        // Out of the drawing order, so that edits one after another don't work through neighbours
        // in the layer.
        std::shuffle(symbols.begin(), symbols.end(), random);
        surface.Draw(drawing, 0);
        surface.Draw(drawing, 0);
    }
    ~EditedPage() { FreeDrawing(drawing); }

    HSYMBOL Any() { return symbols[random() % symbols.size()]; }
    RECT MoveAny() // answers where it was and is
    {
        const HSYMBOL symbol = Any();
        const POINT offset{random() % 2 ? 5 : -5, 3};
        RECT before, after;
        GetSymbolRect(drawing, symbol, &before);
        MoveSymbol(drawing, symbol, &offset);
        GetSymbolRect(drawing, symbol, &after);
        // The smallest box around both places, so one paint covers the place left and the one
        // taken: {10, 10, 22, 22} and {15, 13, 27, 25} give {10, 10, 27, 25}.
        return {std::min(before.left, after.left), std::min(before.top, after.top),
                std::max(before.right, after.right), std::max(before.bottom, after.bottom)};
    }
    // The same view as Surface::Draw has, but limited to the clip and without clearing first.
    bool Paint(const RECT& clip, uint32_t percentage = 0)
    {
        return DrawPage(drawing, surface.dc, &kTarget, &clip, nullptr, DRAWOPTION_OWN_STYLES,
                        (percentage ? VIEW_PERCENTAGE : VIEW_FIT) | VIEW_CENTRE, percentage) != 0;
    }

    // Members are made in this order: the file has to be written before the constructor loads it,
    // and it is removed after the destructor body has freed the drawing.
    const DrawingFile file{12};
    const HDRAWING drawing;
    std::vector<HSYMBOL> symbols;
    std::mt19937 random{3};
    Surface surface;
};

void BM_MoveAndFind(benchmark::State& state)
{
    EditedPage page;
    for (auto _ : state) {
        const RECT place = page.MoveAny();
        const POINT middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
        benchmark::DoNotOptimize(SymbolFromPoint(page.drawing, &middle, nullptr, nullptr));
    }
}
void BM_MoveAndPaint(benchmark::State& state)
{
    EditedPage page;
    for (auto _ : state) {
        if (!page.Paint(page.MoveAny())) state.SkipWithError("the page can't be drawn");
    }
}
void BM_PaintEmptyPlace(benchmark::State& state)
{
    EditedPage page;
    constexpr RECT kCorner{2, 2, 20, 20}; // the page fills the middle half of the window
    // Takes the change from the fitted page to 50 % off the clock.
    page.Paint(kCorner, 50);
    for (auto _ : state) {
        if (!page.Paint(kCorner, 50)) state.SkipWithError("the page can't be drawn");
    }
}
BENCHMARK(BM_MoveAndFind)->Unit(benchmark::kMicrosecond);
BENCHMARK(BM_MoveAndPaint)->Unit(benchmark::kMicrosecond);
BENCHMARK(BM_PaintEmptyPlace)->Unit(benchmark::kMicrosecond);

// Each call has a symbol of its own, and a copy to put beside it or in its place.
void Edit(benchmark::State& state, int32_t (*edit)(HDRAWING drawing, HSYMBOL symbol, HSYMBOL copy))
{
    EditedPage page;
    // The number of rounds is known before the loop, so the copies are made off the clock. Each
    // round takes the next of the shuffled symbols, so there may not be more rounds than symbols:
    // 5000 against 100,000.
    const auto count = size_t(state.max_iterations);
    std::vector<HSYMBOL> copies;
    for (size_t i = 0; i < count; ++i)
        copies.push_back(CopySymbol(page.Any()));
    size_t next = 0;
    for (auto _ : state) {
        if (!edit(page.drawing, page.symbols[next], copies[next])) state.SkipWithError("no edit");
        ++next;
    }
}
constexpr int kEdits = 5000;
// The comma drops copy, which some of the calls don't use, and returns what the call answers; 0
// makes Edit report an error.
#define EDIT(name, call)                                                                           \
    BENCHMARK_CAPTURE(                                                                             \
        Edit, name,                                                                                \
        [](HDRAWING drawing, HSYMBOL symbol, HSYMBOL copy) { return (void)copy, call; })           \
        ->Iterations(kEdits)                                                                       \
        ->Unit(benchmark::kMicrosecond)
EDIT(Remove, RemoveSymbol(drawing, 1, 1, symbol));
EDIT(Insert, InsertSymbol(drawing, 1, 1, copy, symbol));
EDIT(Replace, ReplaceSymbol(drawing, 1, 1, symbol, copy, 0));
EDIT(ToTop, MoveSymbolToTop(drawing, symbol));
EDIT(ToBottom, MoveSymbolToBottom(drawing, symbol));
EDIT(StepUp, StepSymbolUp(drawing, symbol));
EDIT(IsValid, IsValidSymbol(drawing, symbol));
#undef EDIT

// As hosts do that always take the first one.
void BM_EmptyPage(benchmark::State& state)
{
    // Stops at the first symbol, which EnumSymbols then answers; the loop below ends when it
    // answers null.
    const auto stop = [](HSYMBOL, uintptr_t) -> int32_t { return 1; };
    for (auto _ : state) {
        state.PauseTiming();
        const auto page = std::make_unique<EditedPage>();
        state.ResumeTiming();
        // Two calls for each of 100,000 symbols: if finding or removing the first took time in
        // proportion to those left, the whole would grow with the square of their number.
        while (const HSYMBOL first = EnumSymbols(page->drawing, stop, 0, WALK_CURRENT_LAYER))
            RemoveSymbol(page->drawing, 1, 1, first);
    }
}
BENCHMARK(BM_EmptyPage)->Iterations(3)->Unit(benchmark::kMillisecond);

// Every second search follows a change of another symbol's name or number.
void BM_SymbolFromID(benchmark::State& state)
{
    EditedPage page;
    // The number is the index into the shuffled list, so a search can be checked against
    // symbols[id].
    for (size_t i = 0; i < page.symbols.size(); ++i)
        SetSymbolID(page.drawing, page.symbols[i], uint32_t(i));
    // One search off the clock, so that what a first one may build up is not counted.
    SymbolFromID(page.drawing, 0);
    for (auto _ : state) {
        const uint32_t id = uint32_t(page.random() % page.symbols.size());
        if (SymbolFromID(page.drawing, id) != page.symbols[id]) state.SkipWithError("not found");
        // Sets the number that the symbol already has, so the check above stays true in later
        // rounds.
        if (id % 2) SetSymbolID(page.drawing, page.symbols[id], id);
    }
}
void BM_SymbolFromName(benchmark::State& state)
{
    EditedPage page;
    for (size_t i = 0; i < page.symbols.size(); ++i)
        SetSymbolName(page.drawing, page.symbols[i], std::to_string(i).c_str());
    SymbolFromName(page.drawing, "0");
    for (auto _ : state) {
        const size_t i = page.random() % page.symbols.size();
        const std::string name = std::to_string(i);
        if (SymbolFromName(page.drawing, name.c_str()) != page.symbols[i]) {
            state.SkipWithError("not found");
        }
        // The name stays what it was, as the number does in BM_SymbolFromID.
        if (i % 2) SetSymbolName(page.drawing, page.symbols[i], name.c_str());
    }
}
BENCHMARK(BM_SymbolFromID)->Unit(benchmark::kMicrosecond);
BENCHMARK(BM_SymbolFromName)->Unit(benchmark::kMicrosecond);

void BM_FreeAfterEdits(benchmark::State& state)
{
    for (auto _ : state) {
        state.PauseTiming();
        {
            EditedPage page;
            for (int i = 0; i < 100; ++i)
                page.Paint(page.MoveAny());
            state.ResumeTiming();
            FreeDrawing(page.drawing);
            state.PauseTiming();
        }
        state.ResumeTiming();
    }
}
BENCHMARK(BM_FreeAfterEdits)->Iterations(10)->Unit(benchmark::kMillisecond);

} // namespace
