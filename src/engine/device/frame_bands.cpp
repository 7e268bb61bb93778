// Each axis is cut to the clip on its own; then row after row is sampled, converted and collected.
#include "engine/device/frame_bands.h"

#include "engine/device/dc_state.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "raster/image_frame.h"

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

// Pixels of any form as blue, green and red.
void ConvertToColors(const CImageFrame& frame, std::span<const uint8_t> pixels, uint8_t* colors)
{
    switch (frame.GetBytesPerPixel()) {
    case 3:
        std::memcpy(colors, pixels.data(), pixels.size());
        break;
    case 4:
        for (size_t i = 0; i < pixels.size(); i += 4, colors += 3) {
            const auto without = [&](uint8_t ink) {
                const int light = 255 - ink;
                return uint8_t(light - (light * pixels[i + 3] >> 8));
            };
            colors[0] = without(pixels[i + 2]);
            colors[1] = without(pixels[i + 1]);
            colors[2] = without(pixels[i]);
        }
        break;
    default:
        const std::span<const RGBQUAD> map = frame.GetColorMap();
        for (const uint8_t pixel : pixels) {
            const RGBQUAD color = map.empty()          ? RGBQUAD{pixel, pixel, pixel, 0}
                                  : pixel < map.size() ? map[pixel]
                                                       : RGBQUAD{0, 0, 0, 0};
            *colors++ = color.rgbBlue;
            *colors++ = color.rgbGreen;
            *colors++ = color.rgbRed;
        }
    }
}

// Rows that go to the device together.
class CBand
{
public:
    CBand(HDC dc, const AXIS& columns, int32_t top)
        : dc(dc), left(columns.first), width(columns.last - columns.first + 1), top(top),
          rowSize((size_t(width) * 3 + 3) / 4 * 4), pixels(rowSize * kRowsOfBand)
    {
    }

    void AddRow(const std::vector<uint8_t>& colors)
    {
        std::memcpy(&pixels[rowSize * size_t(rows)], colors.data(), colors.size());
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

bool BandBufDrawFrame(const IMAGEPLACE& place, const CImageFrame& frame)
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
    if (columns.IsEmpty() || rows.IsEmpty()) return true;
    columns.LimitLength();
    rows.LimitLength();

    const size_t width = size_t(columns.last - columns.first) + 1;
    std::vector<uint8_t> pixels(width * frame.GetBytesPerPixel()), colors(width * 3);
    CBand band(place.state.GetDC(), columns, rows.first);
    const double step = rows.GetStep();
    double position = step / 2;
    int32_t sampled = -1;
    bool goesOn = true;
    for (int32_t row = rows.first; row <= rows.last && goesOn; ++row, position += step) {
        const int32_t wanted = rows.partFirst + int32_t(position);
        if (wanted != sampled) { // a row that can't be had leaves the one before
            if (frame.SampleRow({columns.partFirst, wanted}, columns.GetStep(), pixels))
                ConvertToColors(frame, pixels, colors.data());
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
