// Each axis is cut to the clip on its own; then row after row is sampled, converted and collected.
#include "engine/device/frame_bands.h"

#include "engine/device/dc_state.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "raster/raster.h"

#include <array>
#include <cstdlib>
#include <cstring>
#include <vector>

namespace
{

constexpr int32_t kLongestSide = 16383; // from the first pixel to the last
constexpr int32_t kRowsOfBand = 10;
constexpr int32_t kRowsBetweenQuestions = 81;

// One axis of the place and of the part of the image that belongs there. Last pixels belong to
// both.
struct AXIS {
    int32_t first, last;
    int32_t partFirst, partLast;

    bool IsEmpty() const { return first > last || partFirst > partLast; }
    double GetStep() const
    {
        return (double(partLast) - partFirst + 1) / (double(last) - first + 1);
    }

    // Takes as much from the part, in proportion.
    void CutTo(int32_t lowest, int32_t highest)
    {
        if (last <= first) return;
        const double scale = (double(partLast) - partFirst) / (double(last) - first);
        if (first < lowest) {
            partFirst += int32_t((double(lowest) - first) * scale);
            first = lowest;
        }
        if (last > highest) {
            partLast -= int32_t((double(last) - highest) * scale);
            last = highest;
        }
    }

    // The end that is nearer to the origin stays.
    void LimitLength()
    {
        if (int64_t(last) - first <= kLongestSide) return;
        if (std::abs(int64_t(first)) <= std::abs(int64_t(last))) {
            CutTo(first, first + kLongestSide);
        } else {
            CutTo(last - kLongestSide, last);
        }
    }
};

struct BGR {
    uint8_t b, g, r;
};

// Rows of an image as colours.
class CSampler
{
public:
    explicit CSampler(const CRaster& image) : image(image)
    {
        for (uint32_t place = 0; image.bitsPerPixel <= 8 && place < map.size(); ++place) {
            const auto grey = uint8_t(place);
            const COLORREF color = image.palette.empty() ? RGB(grey, grey, grey)
                                   : place < image.palette.size()
                                       ? ColorToColorRef(image.palette[place])
                                       : RGB(0, 0, 0);
            map[place] = {uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)};
        }
    }

    // So many pixels, one every `step` columns.
    void SampleRow(POINT from, double step, std::span<BGR> colors) const
    {
        const uint8_t* const row = image.Row(from.y);
        double position = from.x + step / 2;
        for (BGR& color : colors) {
            const auto column = size_t(position);
            position += step;
            if (image.bitsPerPixel == 8) {
                color = map[row[column]];
            } else if (image.bitsPerPixel == 24) {
                std::memcpy(&color, row + 3 * column, sizeof color);
            } else {
                const COLORREF value =
                    ColorToColorRef(RasterGetPixel(image, {int32_t(column), from.y}));
                color = {uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value)};
            }
        }
    }

private:
    const CRaster& image;
    std::array<BGR, 256> map;
};

// Rows that go to the device together.
class CBand
{
public:
    CBand(HDC dc, const AXIS& columns, int32_t top)
        : dc(dc), left(columns.first), width(columns.last - columns.first + 1), top(top),
          rowSize((size_t(width) * 3 + 3) / 4 * 4), pixels(rowSize * kRowsOfBand)
    {
    }

    void AddRow(const std::vector<BGR>& colors)
    {
        std::memcpy(&pixels[rowSize * size_t(rows)], colors.data(), colors.size() * sizeof(BGR));
        if (++rows == kRowsOfBand) Flush();
    }

    void Flush()
    {
        if (rows == 0) return;
        const int32_t topRowFirst = -rows;
        const BITMAPINFO info{
            {sizeof(BITMAPINFOHEADER), width, topRowFirst, 1, 24, BI_RGB, 0, 0, 0, 0, 0}, {}};
        StretchDIBits(dc, left, top, width, rows, 0, 0, width, rows, pixels.data(), &info,
                      DIB_RGB_COLORS, SRCCOPY);
        top += rows;
        rows = 0;
    }

private:
    const HDC dc;
    const int32_t left, width;
    int32_t top, rows = 0;
    const size_t rowSize;
    std::vector<uint8_t> pixels;
};

} // namespace

bool BandBufDrawFrame(const IMAGEPLACE& place, const CRaster& image)
{
    AXIS columns{place.box.left, place.box.right, place.part.left, place.part.right};
    AXIS rows{place.box.top, place.box.bottom, place.part.top, place.part.bottom};
    if (place.context) {
        const RECT clip = place.context->GetDeviceClipRect();
        RECT visible;
        if (!GeoIntersectRect(place.box, clip, visible)) return true;
        columns.CutTo(clip.left, clip.right);
        rows.CutTo(clip.top, clip.bottom);
    }
    if (columns.IsEmpty() || rows.IsEmpty() || !image.HasPixels()) return true;
    columns.LimitLength();
    rows.LimitLength();

    const size_t width = size_t(columns.last - columns.first) + 1;
    const CSampler sampler(image);
    std::vector<BGR> colors(width);
    CBand band(place.state.GetDC(), columns, rows.first);
    const double step = rows.GetStep();
    double position = step / 2;
    int32_t sampled = -1;
    bool goesOn = true;
    for (int32_t row = rows.first; row <= rows.last && goesOn; ++row, position += step) {
        const int32_t wanted = rows.partFirst + int32_t(position);
        if (wanted != sampled) {
            sampler.SampleRow({columns.partFirst, wanted}, columns.GetStep(), colors);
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
