// A line of 80 characters drawn ten thousand times: by the layer, through a render context as
// device text and as outlines, and beside them by cairo as glyphs and as glyph paths. Run with
// --benchmark_repetitions=5 and compare the medians.
#include "cairo_page.h"
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/text/text_output.h"

#include <benchmark/benchmark.h>
#include <cstring>

namespace
{

// Times the drawing of one fixed line of text at many places, by three routes and in two forms.
// PlaceOf gives all of them the same places, in pixels, and each loop iteration draws 10,000
// lines. Fonts, bitmaps and cairo's glyphs are prepared before the loop, so it counts placing and
// drawing. StartAndStop stands apart and times the engine itself.
constexpr int kWidth = 1024, kHeight = 768, kLines = 10'000;
constexpr double kUnits = 25400 / 96.0; // of the document, for each pixel
constexpr char kLine[] =
    "Drawings hold labels, dimensions and notes: 42 letters here, 38 more after them.";
// Without the closing zero. The assertion below keeps a changed text at the 80 characters that the
// results are stated for.
constexpr int kLength = sizeof kLine - 1;
static_assert(kLength == 80);

POINT PlaceOf(int line)
{
    return {line % 97, line * 7 % (kHeight - 60)};
}

void DrawWithLayer(benchmark::State& state)
{
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(kWidth, kHeight, 1, 32, nullptr);
    // A negative height asks for the size of the em, not of the whole cell, as cairo's font size
    // does.
    const HFONT font = CreateFontA(-int(state.range(0)), 0, 0, 0, FW_NORMAL, 0, 0, 0, ANSI_CHARSET,
                                   0, 0, 0, 0, "Liberation Sans");
    SelectObject(dc, bitmap);
    SelectObject(dc, font);
    // Only the letters are painted, without a box behind them.
    SetBkMode(dc, TRANSPARENT);
    for (auto _ : state) {
        for (int i = 0; i < kLines; ++i) {
            const POINT place = PlaceOf(i);
            ExtTextOutA(dc, place.x, place.y, 0, nullptr, kLine, kLength, nullptr);
        }
    }
    // Goes first, since font and bitmap can't be deleted while they are selected in it.
    DeleteDC(dc);
    DeleteObject(font);
    DeleteObject(bitmap);
}

enum FORM { DEVICE_TEXT, OUTLINES };

void DrawWithContext(benchmark::State& state, FORM form)
{
    const CGreStartCounter engine;
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, kWidth, kHeight);
    context.SetResolution(25400);
    CSolidFill red(GreRed);
    context.SetFillStyle(&red, false);
    context.SetLineStyle(GreNoLine, false);
    FONTREC font;
    // The size comes in pixels and the context wants document units: 13 pixels are 3,439.
    font.height = int(double(state.range(0)) * kUnits);
    std::strcpy(font.face, "Liberation Sans");
    context.SetFontRecord(font);
    // A transform that slants a little needs outlines.
    const TransformLevel level(context, AFFINEMATRIX{1, 0, form == OUTLINES ? -0.02 : 0, 1, 0, 0});
    for (auto _ : state) {
        for (int i = 0; i < kLines; ++i) {
            // The place is in pixels, too, and is scaled in the call below.
            const POINT place = PlaceOf(i);
            GreDrawText(context, {int(place.x * kUnits), int(place.y * kUnits)}, {kLine, kLength},
                        nullptr, nullptr, false);
        }
    }
}

void DrawWithCairo(benchmark::State& state, FORM form)
{
    const CCairoPage cairo(kWidth, kHeight);
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_NONE);
    cairo_set_font_options(cairo, options);
    cairo_select_font_face(cairo, "Liberation Sans", CAIRO_FONT_SLANT_NORMAL,
                           CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo, double(state.range(0)));
    cairo_glyph_t* glyphs = nullptr;
    int count = 0;
    // Needs the font and size set above. As glyphs is null, cairo allocates the array, which is
    // freed at the end. The glyphs start one font size below the origin because cairo places them
    // by their baseline, so a place means roughly the top of the line, not its foot.
    cairo_scaled_font_text_to_glyphs(cairo_get_scaled_font(cairo), 0, double(state.range(0)), kLine,
                                     kLength, &glyphs, &count, nullptr, nullptr, nullptr);
    for (auto _ : state) {
        for (int i = 0; i < kLines; ++i) {
            const POINT place = PlaceOf(i);
            // Translations add up, so each line starts again from no transform.
            cairo_identity_matrix(cairo);
            cairo_translate(cairo, place.x, place.y);
            if (form == DEVICE_TEXT) {
                cairo_show_glyphs(cairo, glyphs, count);
            } else {
                // Makes the outlines into a path and fills that, where cairo_show_glyphs may use
                // glyph images it has kept.
                cairo_glyph_path(cairo, glyphs, count);
                cairo_fill(cairo);
            }
        }
        cairo.Finish();
    }
    cairo_glyph_free(glyphs);
    cairo_font_options_destroy(options);
}

// The font list included; the first start of a process also reads the installed fonts.
void StartAndStop(benchmark::State& state)
{
    // Each iteration makes a counter and destroys it again, so both the start and the stop are
    // timed.
    for (auto _ : state)
        const CGreStartCounter engine;
}

BENCHMARK(DrawWithLayer)->ArgName("em")->Arg(13)->Arg(40)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawWithContext, text, DEVICE_TEXT)
    ->ArgName("em")
    ->Arg(13)
    ->Arg(40)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawWithCairo, text, DEVICE_TEXT)
    ->ArgName("em")
    ->Arg(13)
    ->Arg(40)
    ->Unit(benchmark::kMillisecond);
// Outlines are timed at 40 pixels only, device text at 13 as well.
BENCHMARK_CAPTURE(DrawWithContext, outlines, OUTLINES)
    ->ArgName("em")
    ->Arg(40)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawWithCairo, outlines, OUTLINES)
    ->ArgName("em")
    ->Arg(40)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(StartAndStop)->Unit(benchmark::kMillisecond);

} // namespace
