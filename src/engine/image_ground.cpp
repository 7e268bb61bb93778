// Bands of rows, in the columns that pieces cover on all of them. Low ones lie on high ones, which
// show where a page is played smaller still.
#include "engine/image_ground.h"

#include "engine/clipper/pixel_row.h"
#include "engine/device/device_clipper.h"
#include "engine/device/output_device.h"
#include "engine/render_context.h"
#include "raster/pixel_reader.h"
#include "raster/raster_sampling.h"

#include <algorithm>

namespace
{

constexpr int32_t kSteps[] = {64, 8};  // from band to band, and from colour to colour
constexpr int32_t kBlocksPerColor = 4; // at least, of enlarged images

// The columns that pieces will cover, row by row, and the height of the lowest piece.
std::vector<PIXELROW> FindCovered(const CRenderContext& context, const CTurnedPlace& place,
                                  const CRaster& image, const PIXELBOX& visible,
                                  FunctionRef<bool(ImagePieceSink draw)> cut, int32_t& lowest)
{
    std::vector<PIXELROW> rows(size_t(visible.bottom - visible.top + 1));
    const auto cover = [&](const PIXELBOX& shown) {
        for (int32_t y = shown.top; y <= shown.bottom; ++y)
            RowCover(rows[size_t(y - visible.top)], shown.left, shown.right + 1);
        return true;
    };
    CDeviceClipper* const clipper = context.GetClipper();
    const auto add = [&](const PIXELBOX& piece) {
        return clipper ? clipper->Blit(piece, cover) : cover(piece);
    };
    if (image.IsMask()) {
        lowest = INT32_MAX;
        cut([&](const auto&, const auto&, const auto&, const PIXELBOX& piece) {
            if (piece.top > visible.top && piece.bottom < visible.bottom) // it is whole
                lowest = std::min(lowest, piece.bottom - piece.top + 1);
            return add(piece);
        });
        return rows;
    }
    lowest = 1;
    TURNEDROW row; // without holes they are known already
    for (int32_t y = visible.top; y <= visible.bottom && place.FindRow(y, row); ++y) {
        const int32_t left = std::max(row.left, visible.left);
        const int32_t right = std::min(row.right, visible.right);
        if (left <= right) add({left, y, right, y});
    }
    return rows;
}

// One row of the image, stretched to the band's height.
void DrawBand(COutputDevice& device, const PIXELBOX& band, const CPixelReader& reader,
              const TURNEDROW& row, int32_t step)
{
    const int32_t last = (band.right - band.left) / step;
    const SAMPLING columns{0, last, band.left, band.right};
    CRaster colors = RasterMake(last + 1, 1, 24);
    for (int32_t i = 0; i <= last; ++i) {
        const BGR color = reader.Read(row.SourceOf(columns.SourceOf(i)));
        std::memcpy(colors.Row(0) + size_t(i) * sizeof color, &color, sizeof color);
    }
    device.StretchRaster(band, SRCCOPY, colors, {0, 0, last, 0}, band);
}

} // namespace

void GreDrawImageGround(const CRenderContext& context, const CTurnedPlace& place,
                        const CRaster& image, const PIXELBOX& visible,
                        FunctionRef<bool(ImagePieceSink draw)> cut)
{
    int32_t lowest;
    const std::vector<PIXELROW> rows = FindCovered(context, place, image, visible, cut, lowest);
    const auto count = int32_t(rows.size());
    const CPixelReader reader(image);
    PIXELROW shared, before;
    TURNEDROW row;
    for (const int32_t step : kSteps) {
        if (step <= lowest) continue; // enlarged pixels show for as long
        const int32_t colorStep = std::max(step, kBlocksPerColor * place.GetBlockSize());
        for (int32_t first = 0; first < count; first += step) {
            // Over half of the next band, too: side by side they would leave gaps like the pieces.
            const int32_t end = std::min(first + 2 * step, count);
            shared = rows[size_t(first)];
            for (int32_t i = first + 1; i < end; ++i) {
                before.swap(shared);
                shared.clear();
                RowAppendCombined(shared, before, rows[size_t(i)], CLIP_INTERSECTION);
            }
            const int32_t middle = std::min(first + step / 2, end - 1);
            if (!place.FindRow(visible.top + middle, row)) continue;
            for (size_t i = 0; i < shared.size(); i += 2) {
                const PIXELBOX band{shared[i], visible.top + first, shared[i + 1] - 1,
                                    visible.top + end - 1};
                DrawBand(*context.GetDevice(), band, reader, row, colorStep);
            }
        }
    }
}
