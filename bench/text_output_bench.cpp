// A line of 80 characters drawn ten thousand times over a screen's worth of pixels, beside cairo's
// glyphs with antialiasing off. Run with --benchmark_repetitions=5 and compare the medians.
#include "platform/platform.h"

#include <benchmark/benchmark.h>
#include <cairo.h>

namespace
{

constexpr int kWidth = 1024, kHeight = 768, kLines = 10'000;
constexpr char kLine[] =
    "Drawings hold labels, dimensions and notes: 42 letters here, 38 more after them.";
// sizeof counts the terminating zero too, so one is taken off; the assert stops the build if an
// edit of the text changes its 80 characters.
constexpr int kLength = sizeof kLine - 1;
static_assert(kLength == 80);

POINT PlaceOf(int line)
{
    return {line % 97, line * 7 % (kHeight - 60)};
}

void DrawWithOurs(benchmark::State& state)
{
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(kWidth, kHeight, 1, 32, nullptr);
    // A negative height asks for the em size rather than the height of the cell, which makes the
    // argument mean the same as in cairo_set_font_size.
    const HFONT font = CreateFontA(-int(state.range(0)), 0, 0, 0, FW_NORMAL, 0, 0, 0, ANSI_CHARSET,
                                   0, 0, 0, 0, "Liberation Sans");
    SelectObject(dc, bitmap);
    SelectObject(dc, font);
    SetBkMode(dc, TRANSPARENT);
    for (auto _ : state) {
        for (int i = 0; i < kLines; ++i) {
            const POINT place = PlaceOf(i);
            ExtTextOutA(dc, place.x, place.y, 0, nullptr, kLine, kLength, nullptr);
        }
    }
    // The context goes first, so that neither the font nor the bitmap is still selected when it is
    // deleted.
    DeleteDC(dc);
    DeleteObject(font);
    DeleteObject(bitmap);
}

void DrawWithCairo(benchmark::State& state)
{
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight);
    cairo_t* cairo = cairo_create(surface);
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_NONE);
    cairo_set_font_options(cairo, options);
    cairo_select_font_face(cairo, "Liberation Sans", CAIRO_FONT_SLANT_NORMAL,
                           CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo, double(state.range(0)));
    cairo_glyph_t* glyphs = nullptr;
    int count = 0;
    // The glyphs are worked out once, before the clock runs, so the loop measures drawing alone.
    // Their baseline lies one em below the origin, because cairo places text by its baseline and
    // ExtTextOutA by its top. As glyphs is null, cairo allocates the array, which cairo_glyph_free
    // releases.
    cairo_scaled_font_text_to_glyphs(cairo_get_scaled_font(cairo), 0, double(state.range(0)), kLine,
                                     kLength, &glyphs, &count, nullptr, nullptr, nullptr);
    for (auto _ : state) {
        for (int i = 0; i < kLines; ++i) {
            const POINT place = PlaceOf(i);
            // cairo_translate adds to the matrix in force; without this reset each line would be
            // moved by the sum of all places before it.
            cairo_identity_matrix(cairo);
            cairo_translate(cairo, place.x, place.y);
            cairo_show_glyphs(cairo, glyphs, count);
        }
        cairo_surface_flush(surface);
    }
    cairo_glyph_free(glyphs);
    cairo_font_options_destroy(options);
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
}

BENCHMARK(DrawWithOurs)->ArgName("em")->Arg(13)->Arg(40)->Unit(benchmark::kMillisecond);
BENCHMARK(DrawWithCairo)->ArgName("em")->Arg(13)->Arg(40)->Unit(benchmark::kMillisecond);

} // namespace
