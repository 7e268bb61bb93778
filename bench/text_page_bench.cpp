// What a host waits for with a page of 10,000 labels, and with one text of a million characters in
// a hundred linked frames: loading, drawing it first and again, setting texts, saving. Beside it
// Pango lays out the same words in the same font, and cairo draws them with antialiasing off.
// Loading and drawing first together are what Pango does. 2,000 texts around circles follow, whose
// letters cairo only turns and draws.
#include "cairo_page.h"
#include "engine/engine_start.h"
#include "engine/styles/none_styles.h"
#include "engine/styles/solid_fill.h"
#include "model/pages/page.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/text_symbol.h"
#include "pango_text.h"
#include "qvxrdr32.h"
#include "storage/document/drawing_document.h"
#include "storage/stream/record_stream.h"
#include "text/object/drawing_text.h"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstring>
#include <numbers>
#include <unistd.h>

namespace
{

constexpr int32_t kUnits = 254; // of the document, for each pixel
enum CONTENT { LABELS, LINKED_FRAMES, CIRCLES };

// One entry of kPages describes the page of one CONTENT, which serves as the index, so both must
// keep the same order. The second page just holds its frames: ten columns of 470 + 10 pixels make
// 4800, ten rows of 480 + 10 make 4900.
struct PAGE {
    int width, height; // pixels
    int fontSize;
};
constexpr PAGE kPages[] = {{1024, 768, 12}, {4800, 4900, 6}, {1024, 768, 12}};

constexpr int kLabels = 10'000, kLabelLength = 20;
constexpr int kFrames = 100, kFramesInRow = 10, kFrameWidth = 470, kFrameHeight = 480;
constexpr int kParagraphs = 1000, kParagraphLength = 1000;

constexpr int kCircles = 2000, kRadius = 43;
constexpr char kAround[] = "Letters along a circle, forty of them...";

struct LABEL {
    std::string words;
    int x, y; // pixels
};

// The seed is fixed, so each call returns the same labels, and Pango gets the words and places
// that were saved in the drawing file. Words, x and y are drawn from one generator in turn;
// another order would change all labels after the first value.
std::vector<LABEL> MakeLabels()
{
    std::minstd_rand random(1);
    std::vector<LABEL> labels(kLabels);
    for (LABEL& label : labels) {
        label.words = RandomWords(random, kLabelLength);
        label.x = int(random() % 900);
        label.y = int(random() % 750);
    }
    return labels;
}

// Also repeatable through its fixed seed. A paragraph is asked for with 999 letters, because
// AddLinkedFrames ends each with a '\r': 1000 times 1000 make the million characters.
std::vector<std::string> MakeParagraphs()
{
    std::minstd_rand random(1);
    std::vector<std::string> paragraphs(kParagraphs);
    for (std::string& paragraph : paragraphs)
        paragraph = RandomWords(random, kParagraphLength - 1);
    return paragraphs;
}

// Frames fill the page row by row with gaps of 10 pixels: number 23 stands in column 3 of row 2,
// at {1440, 980}. Numbers from 100 on would lie below the page.
POINT CornerOfFrame(int number)
{
    return {number % kFramesInRow * (kFrameWidth + 10),
            number / kFramesInRow * (kFrameHeight + 10)};
}

// Spreads the middles over x from 60 to 959 and y from 60 to 699: number 25 lies at {85, 335}.
// With a radius of 43 at least 17 pixels stay free outside each circle at the left and the top,
// room for letters of 12 pixels.
POINT MiddleOfCircle(int number)
{
    return {60 + number * 37 % 900, 60 + number * 11 % 640};
}

// Appends a text without words, filled black and with no outline. The new text is handed to its
// symbol and the symbol to the list; the reference returned is for the caller to place the text
// and give it its words. The font height is turned from pixels into units here, so 12 becomes
// 3048.
CDrawingText& AddText(CSymbolList& list, int fontSize)
{
    FONTREC font;
    font.height = fontSize * kUnits;
    std::strcpy(font.face, kTextFace);
    auto* const text = new CDrawingText;
    text->SetFontRecord(&font);
    text->SetFillStyle(GreBlackFill);
    text->SetLineStyle(GreNoLine);
    list.AddTail(new CTextSymbol(text));
    return *text;
}

void AddLabels(CSymbolList& list, int fontSize)
{
    for (const LABEL& label : MakeLabels()) {
        CDrawingText& text = AddText(list, fontSize);
        text.anchor = {label.x * kUnits, label.y * kUnits};
        text.SetText(label.words);
    }
}

// Only the first frame is given words, all million characters of them. Every later frame gets its
// shape and is then linked behind the one before it, so the text runs on through the chain in the
// order of the numbers.
void AddLinkedFrames(CSymbolList& list, int fontSize)
{
    std::string words;
    for (const std::string& paragraph : MakeParagraphs())
        words += paragraph + '\r';
    CDrawingText* last = nullptr;
    for (int i = 0; i < kFrames; ++i) {
        CDrawingText& text = AddText(list, fontSize);
        const POINT corner = CornerOfFrame(i);
        text.SetFrame(*new CRectShape({corner.x * kUnits, corner.y * kUnits,
                                       (corner.x + kFrameWidth) * kUnits,
                                       (corner.y + kFrameHeight) * kUnits}));
        if (last) {
            last->FlowInto(text);
        } else {
            text.SetText(words);
        }
        last = &text;
    }
}

// One path record serves all circles, while each text gets an ellipse of its own, built from the
// square around its middle.
void AddCircles(CSymbolList& list, int fontSize)
{
    TEXTPATHREC path;
    path.mode = TEXTPATH_FROM_START | TEXTPATH_TURNED;
    path.flag = 1;
    for (int i = 0; i < kCircles; ++i) {
        const POINT middle = MiddleOfCircle(i);
        CDrawingText& text = AddText(list, fontSize);
        text.SetPath(*new CEllipseShape(
                         GeoRectAround({middle.x * kUnits, middle.y * kUnits}, kRadius * kUnits)),
                     path);
        text.SetText(kAround);
    }
}

// A drawing file, which lasts as long as this object.
struct DrawingFile {
    // The name differs between processes, so two runs at once don't overwrite each other's file.
    // Within one process it is the same for every content, so only one object may exist at a time:
    // a second would replace the file, and the first to go would remove it.
    explicit DrawingFile(CONTENT content)
        : path("/tmp/text_page_bench_" + std::to_string(getpid()) + ".qvx")
    {
        // Declared before the drawing and therefore destroyed after it, so the engine is up for as
        // long as any object of the drawing lives.
        const CGreStartCounter engine;
        CDrawingDoc drawing;
        auto pages = std::make_unique<CPageContainer>();
        CPage& page = pages->AddPage();
        CSymbolList& list = page.AddLayer().symbols;
        pages->currentPage = page.currentLayer = 0;
        // Indexed by CONTENT like kPages, so a new kind of content needs its entry in the same
        // position in both.
        constexpr void (*fill[])(CSymbolList&, int) = {AddLabels, AddLinkedFrames, AddCircles};
        fill[content](list, kPages[content].fontSize);
        // The page is filled before this, since the container belongs to the drawing from here on
        // and the local pointer is empty.
        drawing.contents.Insert(std::move(pages));
        drawing.properties.SetNumber(PROPID_FORMAT_VERSION, 0x300);
        drawing.SetPath(path.c_str());
        drawing.Save(RECORD_RAW_BODY);
    }
    ~DrawingFile() { std::remove(path.c_str()); }

    std::string path;
};

// A bitmap of the page's size, selected into a memory context of its own. It keeps a reference to
// the PAGE, which must outlive it, as the entries of kPages do. The context is deleted before the
// bitmap, which is then no longer selected.
struct Surface {
    explicit Surface(const PAGE& page)
        : page(page), bitmap(CreateBitmap(page.width, page.height, 1, 32, nullptr))
    {
        SelectObject(dc, bitmap);
    }
    ~Surface()
    {
        DeleteDC(dc);
        DeleteObject(bitmap);
    }

    // Clears to white before drawing, so that a round doesn't paint over the result of the last.
    // The clearing is part of the measured time, as ClearPage is in the cairo benchmarks.
    void Draw(HDRAWING drawing, benchmark::State& state)
    {
        const RECT target{0, 0, page.width, page.height};
        PatBlt(dc, 0, 0, page.width, page.height, WHITENESS);
        if (!DrawPage(drawing, dc, &target, nullptr, nullptr, DRAWOPTION_OWN_STYLES, VIEW_FIT, 0))
            state.SkipWithError("the page can't be drawn");
    }

    const PAGE& page;
    HDC dc = CreateCompatibleDC(nullptr);
    HBITMAP bitmap;
};

// Freeing is kept out of the time, but its result is used as the check: a handle that can't be
// freed counts as a failed load.
void Load(benchmark::State& state, CONTENT content)
{
    const DrawingFile file(content);
    for (auto _ : state) {
        const HDRAWING drawing = LoadDrawing(file.path.c_str());
        state.PauseTiming();
        if (!FreeDrawing(drawing)) state.SkipWithError("the drawing can't be loaded");
        state.ResumeTiming();
    }
}

// A drawing can be drawn for the first time only once, so each round loads a fresh one while the
// clock stands still, and frees it the same way.
void DrawFirst(benchmark::State& state, CONTENT content)
{
    const DrawingFile file(content);
    Surface surface(kPages[content]);
    for (auto _ : state) {
        state.PauseTiming();
        const HDRAWING drawing = LoadDrawing(file.path.c_str());
        state.ResumeTiming();
        surface.Draw(drawing, state);
        state.PauseTiming();
        FreeDrawing(drawing);
        state.ResumeTiming();
    }
}

void DrawAgain(benchmark::State& state, CONTENT content)
{
    const DrawingFile file(content);
    Surface surface(kPages[content]);
    const HDRAWING drawing = LoadDrawing(file.path.c_str());
    // This untimed drawing takes the cost of the first one, which DrawFirst measures, out of the
    // rounds below.
    surface.Draw(drawing, state);
    for (auto _ : state)
        surface.Draw(drawing, state);
    FreeDrawing(drawing);
}

// The callback captures nothing, so that it can be passed as a plain function; the address of the
// vector travels through the integer argument and is cast back inside.
std::vector<HSYMBOL> SymbolsOf(HDRAWING drawing)
{
    std::vector<HSYMBOL> symbols;
    EnumSymbols(
        drawing,
        [](HSYMBOL symbol, uintptr_t list) {
            reinterpret_cast<std::vector<HSYMBOL>*>(list)->push_back(symbol);
            return 0;
        },
        reinterpret_cast<uintptr_t>(&symbols), WALK_ALL_PAGES);
    return symbols;
}

// All labels, or one frame, which leaves the others.
void SetTexts(benchmark::State& state, CONTENT content)
{
    const DrawingFile file(content);
    // Made before the loop, so that the generator isn't timed. All labels get the words of the
    // first one; a frame gets a single paragraph of the thousand.
    const std::string words = content == LABELS ? MakeLabels()[0].words : MakeParagraphs()[0];
    for (auto _ : state) {
        state.PauseTiming();
        const HDRAWING drawing = LoadDrawing(file.path.c_str());
        std::vector<HSYMBOL> symbols = SymbolsOf(drawing);
        if (content == LINKED_FRAMES) symbols.resize(1);
        state.ResumeTiming();
        for (const HSYMBOL symbol : symbols) {
            if (!SetSymbolText(drawing, symbol, words.c_str())) state.SkipWithError("not set");
        }
        state.PauseTiming();
        FreeDrawing(drawing);
        state.ResumeTiming();
    }
}

// Writes the same loaded drawing again and again over the file it came from; loading and freeing
// lie outside the loop.
void Save(benchmark::State& state, CONTENT content)
{
    const DrawingFile file(content);
    const HDRAWING drawing = LoadDrawing(file.path.c_str());
    for (auto _ : state) {
        if (!SaveDrawing(drawing, file.path.c_str(), 0)) state.SkipWithError("not saved");
    }
    FreeDrawing(drawing);
}

// ---- Pango and cairo ----

void StartPage(const CCairoPage& cairo)
{
    // cairo copies the options into the context, so they can be destroyed at once. Setting them
    // before any text is laid out or drawn gives all of it the same rendering without
    // antialiasing.
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_NONE);
    cairo_set_font_options(cairo, options);
    cairo_font_options_destroy(options);
}

// The context holds one source at a time: white for the paint, then black, which the text drawn
// next picks up.
void ClearPage(const CCairoPage& cairo)
{
    cairo_set_source_rgb(cairo, 1, 1, 1);
    cairo_paint(cairo);
    cairo_set_source_rgb(cairo, 0, 0, 0);
}

void DrawLabelsWithPango(benchmark::State& state)
{
    const PAGE& page = kPages[LABELS];
    const std::vector<LABEL> labels = MakeLabels();
    const CCairoPage cairo(page.width, page.height);
    StartPage(cairo);
    // A width of -1 is Pango's value for no wrapping, so each label stays on one line.
    CPangoText pango(cairo, page.fontSize, -1);
    for (auto _ : state) {
        ClearPage(cairo);
        for (const LABEL& label : labels) {
            // One layout is used for all labels, so each must be shown before the next is laid
            // out. Laying out is timed here in every round, unlike in DrawAgain.
            pango.LayOut(label.words);
            cairo_move_to(cairo, label.x, label.y);
            pango_cairo_show_layout(cairo, pango);
        }
        cairo.Finish();
    }
}

// Pango has no linked frames, so the lines are dealt out by hand. below is the baseline's distance
// from the frame's top and runs on across paragraphs. At 6 pixels a line takes 6.9, so 69 lines
// reach 476.1; the 70th would reach 483, past 480, and becomes the first line of the next frame.
void DrawFramesWithPango(benchmark::State& state)
{
    const PAGE& page = kPages[LINKED_FRAMES];
    const std::vector<std::string> paragraphs = MakeParagraphs();
    const CCairoPage cairo(page.width, page.height);
    StartPage(cairo);
    CPangoText pango(cairo, page.fontSize, kFrameWidth);
    const double lineHeight = page.fontSize * 1.15;
    for (auto _ : state) {
        ClearPage(cairo);
        int frame = 0;
        double below = 0; // the top of the frame
        for (const std::string& paragraph : paragraphs) {
            pango.LayOut(paragraph);
            for (GSList* line = pango_layout_get_lines_readonly(pango); line; line = line->next) {
                below += lineHeight;
                if (below > kFrameHeight) {
                    ++frame;
                    below = lineHeight;
                }
                const POINT corner = CornerOfFrame(frame);
                // Showing a single line starts at its baseline, whereas a whole layout, as in
                // DrawLabelsWithPango, starts at its top left corner.
                cairo_move_to(cairo, corner.x, corner.y + below);
                pango_cairo_show_layout_line(cairo, static_cast<PangoLayoutLine*>(line->data));
            }
        }
        cairo.Finish();
        // The number of frames used, to hold against the 100 frames of the drawing.
        state.counters["frames"] = frame + 1;
    }
}

void DrawCirclesWithCairo(benchmark::State& state)
{
    const PAGE& page = kPages[CIRCLES];
    const CCairoPage cairo(page.width, page.height);
    StartPage(cairo);
    cairo_select_font_face(cairo, kTextFace, CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo, page.fontSize);
    for (auto _ : state) {
        ClearPage(cairo);
        for (int i = 0; i < kCircles; ++i) {
            const POINT middle = MiddleOfCircle(i);
            // A letter is drawn at the top of the circle and turned with the page, so a quarter
            // turn back starts the text at the leftmost point, from where it runs clockwise over
            // the top.
            double angle = -std::numbers::pi / 2;
            for (const char letter : std::string_view(kAround)) {
                const char words[] = {letter, 0};
                cairo_text_extents_t extents;
                // The matrix is rebuilt for each letter. The translation has to come before the
                // rotation, so that the page turns around the circle's middle and not around its
                // own corner.
                cairo_identity_matrix(cairo);
                cairo_translate(cairo, middle.x, middle.y);
                cairo_rotate(cairo, angle);
                cairo_move_to(cairo, 0, -kRadius);
                cairo_show_text(cairo, words);
                cairo_text_extents(cairo, words, &extents);
                // An arc's length divided by the radius is its angle in radians: an advance of 8.6
                // pixels turns the next letter by 8.6 / 43 = 0.2.
                angle += extents.x_advance / kRadius;
            }
        }
        cairo.Finish();
    }
}

BENCHMARK_CAPTURE(Load, labels, LABELS)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawFirst, labels, LABELS)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawAgain, labels, LABELS)->Unit(benchmark::kMillisecond);
BENCHMARK(DrawLabelsWithPango)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SetTexts, labels, LABELS)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Save, labels, LABELS)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Load, frames, LINKED_FRAMES)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawFirst, frames, LINKED_FRAMES)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawAgain, frames, LINKED_FRAMES)->Unit(benchmark::kMillisecond);
BENCHMARK(DrawFramesWithPango)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SetTexts, frames, LINKED_FRAMES)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Save, frames, LINKED_FRAMES)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawFirst, circles, CIRCLES)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawAgain, circles, CIRCLES)->Unit(benchmark::kMillisecond);
BENCHMARK(DrawCirclesWithCairo)->Unit(benchmark::kMillisecond);

} // namespace
