// An area of 10,000 cells, filled with a tile of some figures; by cairo, which paints an image of
// the same tile into each cell. The argument tells whether there is a background.
#include "cairo_page.h"
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/shape_symbol.h"
#include "model/tiles/tiled_fill.h"

#include <benchmark/benchmark.h>

#include <malloc.h>

namespace
{

// Built before main runs and destroyed after it, so the engine is started for all benchmarks of
// the program.
const CGreStartCounter engine;

// A hundred cells of 16 pixels make a page 1600 pixels wide and high, thus 10,000 cells.
constexpr int kCells = 100, kSide = 16, kPage = kCells * kSide; // pixels
constexpr int kUnits = 100;                                     // of a pixel

CSymbol* NewFigure(CShape* shape, const COLORVALUE& color)
{
    auto* const figure = new CShapeSymbol(shape);
    const CSolidFill fill(color);
    figure->SetFillStyle(&fill, 0);
    figure->SetLineStyle(GreNoLine, 0);
    return figure;
}

// The figures share the middle of the cell at 800 units: a blue circle as wide as the cell's 1600,
// a red square of 800 and a white circle of 400. They are added from the largest to the smallest,
// so that the later ones lie on top.
CTiledFill MakeFill(bool hasBackground)
{
    constexpr int32_t kEnd = kSide * kUnits;
    const auto tile = MakeRef<CGroupSymbol>();
    tile->children.AddTail(NewFigure(new CEllipseShape({0, 0, kEnd, kEnd}), GreBlue));
    tile->children.AddTail(NewFigure(new CRectShape({400, 400, 1200, 1200}), GreRed));
    tile->children.AddTail(NewFigure(new CEllipseShape({600, 600, 1000, 1000}), GreWhite));
    CTiledFill fill;
    fill.SetTile(tile);
    fill.recolor = 0;
    fill.layout = TILE_ROWS;
    fill.hasBackground = hasBackground;
    return fill;
}

void BM_FillWithTiles(benchmark::State& state)
{
    // What one round frees serves the next: else the system's fresh pages are what is measured.
    mallopt(M_TRIM_THRESHOLD, INT32_MAX);
    mallopt(M_MMAP_THRESHOLD, INT32_MAX / 2);
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, kPage, kPage);
    // Scales 100 units to one pixel, so the rectangle of 160,000 units filled below covers exactly
    // the 1600 pixels of the context.
    context.SetDeviceMatrix(AFFINEMATRIX(1.0 / kUnits, 0, 0, 1.0 / kUnits, 0, 0));
    CTiledFill fill = MakeFill(state.range(0) != 0);
    for (auto _ : state)
        context.FillRect({0, 0, kPage * kUnits, kPage * kUnits}, &fill);
}

void BM_PaintImagesWithCairo(benchmark::State& state)
{
    const CCairoPage page(kPage, kPage);
    // A new image with alpha is fully transparent, so the corners around the circle let the page
    // show through.
    cairo_surface_t* const image = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, kSide, kSide);
    cairo_t* const tile = cairo_create(image);
    cairo_set_source_rgb(tile, 0, 0, 1);
    // The end angle of 7 lies past a full turn of about 6.28, so the circle closes without a gap;
    // the overlap is filled just once.
    cairo_arc(tile, kSide / 2, kSide / 2, kSide / 2, 0, 7);
    cairo_fill(tile);
    cairo_destroy(tile);
    for (auto _ : state) {
        if (state.range(0) != 0) {
            cairo_set_source_rgb(page, 1, 1, 1);
            cairo_paint(page);
        }
        for (int y = 0; y < kPage; y += kSide) {
            for (int x = 0; x < kPage; x += kSide) {
                // The offset puts the image's corner on the cell's corner, so the source must be
                // set anew for each cell; the rectangle then limits the painting to that cell.
                cairo_set_source_surface(page, image, x, y);
                cairo_rectangle(page, x, y, kSide, kSide);
                cairo_fill(page);
            }
        }
        page.Finish();
    }
    cairo_surface_destroy(image);
}

BENCHMARK(BM_FillWithTiles)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_PaintImagesWithCairo)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

} // namespace
