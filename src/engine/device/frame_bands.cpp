// What shows is sampled row after row, converted and collected.
#include "engine/device/frame_bands.h"

#include "colour/engine_settings.h"
#include "engine/device/dc_state.h"
#include "engine/device/row_dithers.h"
#include "engine/render_context.h"
#include "raster/dithering.h"
#include "raster/packed_dib.h"
#include "raster/raster_sampling.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace
{

constexpr int32_t kLongestSide = 16383; // from the first pixel to the last
constexpr int32_t kRowsOfBand = 10;
constexpr int32_t kRowsBetweenQuestions = 81;

struct STRETCH { // of columns or rows on the device; the last one belongs to it
    int32_t first, last;

    void CutTo(int32_t lowest, int32_t highest)
    {
        first = std::max(first, lowest);
        last = std::min(last, highest);
    }

    // The end that is nearer to the origin stays.
    void LimitLength()
    {
        if (int64_t(last) - first <= kLongestSide) return;
        if (std::abs(int64_t(first)) <= std::abs(int64_t(last))) {
            last = first + kLongestSide;
        } else {
            first = last - kLongestSide;
        }
    }
};

DITHERMODE FindMode(const DEVICEINFO& info)
{
    const bool isConverting = info.kind != DEVKIND_DISPLAY && GreSettings.useGdiForBltPrinting;
    return isConverting ? DITHER_BY_DEVICE : DITHER_ORDERED;
}

// Rows that go to the device together.
class CBand
{
public:
    CBand(CDCState& state, const CRaster& frame, const STRETCH& columns, int32_t top)
        : state(state), dither(state.GetInfo(), state.GetDC(), frame, FindMode(state.GetInfo())),
          left(columns.first), top(top),
          band(RasterMake(columns.last - columns.first + 1, kRowsOfBand, dither.GetBitsPerPixel(),
                          DibGetDefaultColors(dither.GetBitsPerPixel()))),
          head(band)
    {
    }

    void AddRow(std::span<const BGR> colors)
    {
        dither.Convert(colors, {left, top + rows}, band.Row(rows));
        if (++rows == kRowsOfBand) Flush();
    }

    void Flush()
    {
        if (rows == 0) return;
        const int32_t right = band.width - 1, bottom = rows - 1;
        GreStretchDib(
            {state, {left, top, left + right, top + bottom}, {0, 0, right, bottom}, SRCCOPY}, head,
            band.pixels.data());
        top += rows;
        rows = 0;
    }

private:
    CDCState& state;
    CRowDither dither;
    const int32_t left;
    int32_t top, rows = 0;
    CRaster band;
    const DIBHEAD head;
};

} // namespace

bool BandBufDrawFrame(const IMAGEPLACE& place, const PIXELBOX& piece, const CRaster& image)
{
    STRETCH columns{piece.left, piece.right}, rows{piece.top, piece.bottom};
    if (place.context) {
        const PIXELBOX clip = place.context->GetDeviceClipRect();
        columns.CutTo(clip.left, clip.right);
        rows.CutTo(clip.top, clip.bottom);
    }
    if (columns.first > columns.last || rows.first > rows.last || !image.HasPixels()) return true;
    columns.LimitLength();
    rows.LimitLength();

    const SAMPLING across{place.box.left, place.box.right, place.part.left, place.part.right};
    const SAMPLING down{place.box.top, place.box.bottom, place.part.top, place.part.bottom};
    std::vector<int32_t> sources;
    for (int32_t x = columns.first; x <= columns.last; ++x)
        sources.push_back(across.SourceOf(x));
    const CPixelReader reader(image);
    std::vector<BGR> colors(sources.size());
    CBand band(place.state, image, columns, rows.first);
    int32_t sampled = -1;
    bool goesOn = true;
    for (int32_t row = rows.first; row <= rows.last && goesOn; ++row) {
        const int32_t wanted = down.SourceOf(row);
        if (wanted != sampled) {
            const uint8_t* const from = image.Row(wanted);
            std::ranges::transform(sources, colors.begin(),
                                   [&](int32_t x) { return reader.Read(from, x); });
            sampled = wanted;
        }
        band.AddRow(colors);
        if (place.context && (row - rows.first + 1) % kRowsBetweenQuestions == 0) {
            goesOn = place.context->ContinueDrawing();
            place.state.RenewClipRegion(); // whoever was asked may have drawn
        }
    }
    band.Flush();
    return goesOn;
}
