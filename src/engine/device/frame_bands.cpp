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
#include <vector>

namespace
{

// Scales an image to its place one row at a time, so that memory is needed for one row of colours
// and one band rather than for the whole result. BandBufDrawFrame works out the source column of
// each target pixel once, reads a source row when it changes, and passes the colours to CBand.
// CBand converts them to the device's format and sends them off whenever kRowsOfBand rows are
// full. The last band is usually not full, so Flush has to be called once more after the last row.
constexpr int32_t kRowsOfBand = 10;
constexpr int32_t kRowsBetweenQuestions = 81;

DITHERMODE FindMode(const DEVICEINFO& info)
{
    const bool isConverting = info.kind != DEVKIND_DISPLAY && GreSettings.useGdiForBltPrinting;
    return isConverting ? DITHER_BY_DEVICE : DITHER_ORDERED;
}

// Rows that go to the device together.
class CBand
{
public:
    CBand(CDCState& state, const CRaster& frame, const PIXELBOX& piece)
        : state(state), dither(state.GetInfo(), state.GetDC(), frame, FindMode(state.GetInfo())),
          left(piece.left), top(piece.top),
          band(RasterMake(piece.right - piece.left + 1, kRowsOfBand, dither.GetBitsPerPixel(),
                          DibGetDefaultColors(dither.GetBitsPerPixel()))),
          head(band)
    {
    }

    void AddRow(std::span<const BGR> colors)
    {
        // The row's place on the device goes along, not its place in the band, so that the
        // conversion knows where it is when a new band starts.
        dither.Convert(colors, {left, top + rows}, band.Row(rows));
        if (++rows == kRowsOfBand) Flush();
    }

    void Flush()
    {
        if (rows == 0) return;
        // Only the filled rows are sent: a piece of 23 rows leaves as bands of 10, 10 and 3, the
        // last with bottom = 2.
        const int32_t right = band.width - 1, bottom = rows - 1;
        GreStretchDib(
            {state, {left, top, left + right, top + bottom}, {0, 0, right, bottom}, SRCCOPY}, head,
            band.pixels.data());
        top += rows;
        rows = 0;
    }

private:
    CDCState& state;
    // Must stay declared before band, and band before head: members are initialised in this order,
    // and each needs the one before.
    CRowDither dither;
    const int32_t left;
    int32_t top, rows = 0;
    CRaster band;
    const DIBHEAD head;
};

} // namespace

bool BandBufDrawFrame(const IMAGEPLACE& place, const PIXELBOX& piece, const CRaster& image)
{
    if (!image.HasPixels()) return true;
    const SAMPLING across{place.box.left, place.box.right, place.part.left, place.part.right};
    const SAMPLING down{place.box.top, place.box.bottom, place.part.top, place.part.bottom};
    std::vector<int32_t> sources;
    for (int32_t x = piece.left; x <= piece.right; ++x)
        sources.push_back(across.SourceOf(x));
    const CPixelReader reader(image);
    std::vector<BGR> colors(sources.size());
    CBand band(place.state, image, piece);
    int32_t sampled = -1;
    bool goesOn = true;
    for (int32_t row = piece.top; row <= piece.bottom && goesOn; ++row) {
        const int32_t wanted = down.SourceOf(row);
        // When the image is enlarged, several target rows share a source row and its colours are
        // kept. AddRow still runs for each, because the conversion gets a different position.
        if (wanted != sampled) {
            const uint8_t* const from = image.Row(wanted);
            std::ranges::transform(sources, colors.begin(),
                                   [&](int32_t x) { return reader.Read(from, x); });
            sampled = wanted;
        }
        band.AddRow(colors);
        if (place.context && (row - piece.top + 1) % kRowsBetweenQuestions == 0) {
            goesOn = place.context->ContinueDrawing();
            place.state.RenewClipRegion(); // whoever was asked may have drawn
        }
    }
    // Also runs after a stop: at the first question 81 rows are done, of which 80 have been sent
    // and one still waits in the band.
    band.Flush();
    return goesOn;
}
