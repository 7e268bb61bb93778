// Small letters that are drawn as outlines, as boxes of the pixels that show them best.
#include "platform/text/letter_pixels.h"
#include "engine/device/output_device.h"
#include "geometry/points/rectangles.h"
#include "geometry/scan/rect_collector.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_record.h"

#include <bit>
#include <vector>

namespace
{

class CLetterBoxes final : public CRectCollector
{
public:
    CLetterBoxes(POINT corner, SHAPELIST& boxes) : corner(corner), boxes(boxes) {}

    void AddRow(int32_t y, uint64_t pixels) // the leftmost one is the highest bit
    {
        for (int32_t x = 0; pixels != 0;) {
            const int gap = std::countl_zero(pixels);
            pixels <<= gap;
            const int count = std::countl_one(pixels);
            pixels = count < LETTER_SIDE ? pixels << count : 0;
            x += gap + count;
            AddSpan(x - count, x - 1, y);
        }
    }

private:
    bool PaintRect(const PIXELBOX& pixels) override
    {
        RECT box = GeoRectOf(pixels);
        GeoMoveRect(box, corner);
        const POINT corners[] = {{box.left, box.top},
                                 {box.left, box.bottom},
                                 {box.right, box.bottom},
                                 {box.right, box.top}};
        boxes.shapes.push_back(ShapeInitPoints(SHAPE_POLYLINE, corners, true));
        return true;
    }

    const POINT corner;
    SHAPELIST& boxes;
};

} // namespace

// Whoever plays a metafile has other pixels, plotters have none, and printers with paths know the
// letters themselves.
bool COutputDevice::TraceLetter(SHAPELIST letter, bool isUpright, SHAPELIST& traced) const
{
    constexpr uint32_t kTolerance = LETTER_FRACTION / 4;
    if (info.kind == DEVKIND_METAFILE || info.kind == DEVKIND_PLOTTER ||
        info.caps & DEVCAPS_CLIP_TO_PATH)
        return false;
    RECT bounds = kEmptyRect;
    for (const SHAPEREC& contour : letter.shapes)
        GeoBoundsAddPoints(bounds, contour.points);
    const auto toPixel = [](int64_t part) {
        return int32_t(part >> std::countr_zero(unsigned(LETTER_FRACTION)));
    };
    POINT corner{toPixel(bounds.left), toPixel(bounds.top)};
    POINT start{corner.x * LETTER_FRACTION, corner.y * LETTER_FRACTION};
    if (isUpright) { // stems that begin with a pixel, or behind its middle, are equally wide
        const int32_t half = toPixel(2 * int64_t{bounds.left} + LETTER_FRACTION / 2);
        corner.x = half >> 1;
        start.x = bounds.left - (half & 1 ? LETTER_FRACTION / 2 : 0);
    }
    const int32_t width = toPixel(int64_t{bounds.right} - start.x) + 1;
    const int32_t height = toPixel(int64_t{bounds.bottom} - start.y) + 1;
    if (width > LETTER_SIDE || height > LETTER_SIDE) return false;

    POINTBUF polygons;
    std::vector<int> counts;
    for (SHAPEREC& contour : letter.shapes) {
        for (POINT& point : contour.points)
            point = GeoPointDifference(point, start);
        const size_t before = polygons.points.size();
        if (!ShapeAppendFlattened(contour, polygons, kTolerance)) return false;
        counts.push_back(int(polygons.points.size() - before));
    }
    uint64_t rows[LETTER_SIDE];
    if (!GetLetterPixels(polygons.points.data(), counts.data(), int(counts.size()), rows, height))
        return false;
    traced.shapes.clear();
    CLetterBoxes boxes(corner, traced);
    for (int32_t y = 0; y < height; ++y)
        boxes.AddRow(y, rows[y]);
    boxes.FlushRects();
    return true;
}
