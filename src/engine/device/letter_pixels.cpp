// Small letters that are drawn as outlines, as boxes of the pixels that show them best. Finding
// these takes longer than drawing them, and texts have the same letters over and over.
#include "engine/device/output_device.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rectangles.h"
#include "geometry/scan/rect_collector.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_record.h"
#include "platform/drawing/thread_memory.h"

#include <bit>
#include <string>
#include <unordered_map>
#include <vector>

namespace
{

using LETTERBOXES = std::vector<PIXELBOX>;
using KNOWNLETTERS = std::unordered_map<std::string, LETTERBOXES>; // by their outlines

class CBoxList final : public CRectCollector
{
public:
    void AddRow(int32_t y, uint64_t pixels) // the leftmost one is the highest bit
    {
        // Each turn drops the zeros in front and counts the ones after them. A row that begins
        // with 0110 and is empty after that gives gap 1 and count 2, so x becomes 3 and the span
        // runs from 1 to 2, both ends included.
        for (int32_t x = 0; pixels != 0;) {
            const int gap = std::countl_zero(pixels);
            pixels <<= gap;
            const int count = std::countl_one(pixels);
            // A row of 64 ones would need a shift by 64, which is undefined for a 64-bit value, so
            // a full row ends the loop with zero.
            pixels = count < LETTER_SIDE ? pixels << count : 0;
            x += gap + count;
            AddSpan(x - count, x - 1, y);
        }
    }

    LETTERBOXES boxes;

private:
    bool PaintRect(const PIXELBOX& box) override
    {
        boxes.push_back(box);
        return true;
    }
};

std::string DescribeOutline(const SHAPELIST& letter)
{
    // The key is raw bytes, zeros included. The count in front of the points keeps two contours of
    // two points apart from one of four.
    std::string outline;
    for (const SHAPEREC& contour : letter.shapes) {
        const size_t header[] = {contour.kind, contour.points.size()};
        outline.append(reinterpret_cast<const char*>(header), sizeof header);
        outline.append(reinterpret_cast<const char*>(contour.points.data()),
                       contour.points.size() * sizeof(POINT));
    }
    return outline;
}

// None where the letter covers no pixel.
LETTERBOXES FindBoxes(const SHAPELIST& letter, int32_t height)
{
    // A quarter of a pixel, in the units of the points.
    constexpr uint32_t kTolerance = LETTER_FRACTION / 4;
    POINTBUF polygons;
    std::vector<int> counts;
    for (const SHAPEREC& contour : letter.shapes) {
        const size_t before = polygons.points.size();
        if (!ShapeAppendFlattened(contour, polygons, kTolerance)) return {};
        counts.push_back(int(polygons.points.size() - before));
    }
    uint64_t rows[LETTER_SIDE];
    if (!GetLetterPixels(polygons.points.data(), counts.data(), int(counts.size()), rows, height))
        return {};
    CBoxList list;
    for (int32_t y = 0; y < height; ++y)
        list.AddRow(y, rows[y]);
    list.FlushRects();
    return std::move(list.boxes);
}

// The pointer leads into the map and holds until a later call clears it; adding letters doesn't
// move the entries. The height needs no place in the key, since TraceLetter derives it from the
// same shifted points.
const LETTERBOXES* GetBoxes(const SHAPELIST& letter, int32_t height)
{
    constexpr size_t kMostKnown = 3000; // some megabytes
    KNOWNLETTERS& known = ThreadMemory<KNOWNLETTERS>();
    std::string outline = DescribeOutline(letter);
    if (const auto found = known.find(outline); found != known.end()) return &found->second;
    LETTERBOXES boxes = FindBoxes(letter, height);
    // An empty result isn't kept, so such a letter is worked out again each time.
    if (boxes.empty()) return nullptr; // or memory was short
    // Clearing has to come before the new letter goes in, or the returned pointer would dangle.
    if (known.size() >= kMostKnown) known.clear();
    return &known.emplace(std::move(outline), std::move(boxes)).first->second;
}

} // namespace

// Plotters have no pixels.
bool COutputDevice::TraceLetter(SHAPELIST letter, bool isUpright, SHAPELIST& traced) const
{
    if (!KnowsPixels() || info.kind == DEVKIND_PLOTTER) return false;
    RECT bounds = kEmptyRect;
    for (const SHAPEREC& contour : letter.shapes)
        GeoBoundsAddPoints(bounds, contour.points);
    const auto toPixel = [](int64_t part) {
        // The shift rounds down for negative parts too: -1 lies in pixel -1, where a division
        // would give 0.
        return int32_t(part >> std::countr_zero(unsigned(LETTER_FRACTION)));
    };
    POINT corner{toPixel(bounds.left), toPixel(bounds.top)};
    POINT start{corner.x * LETTER_FRACTION, corner.y * LETTER_FRACTION};
    if (isUpright) { // stems that begin with a pixel, or behind its middle, are equally wide
        // Rounds the left edge to the nearest half pixel. In 64ths, 100 gives half 3, corner 1 and
        // start 68, so the letter begins at 32, the middle of its pixel; 70 gives half 2, corner 1
        // and start 70, so it begins at 0.
        const int32_t half = toPixel(2 * int64_t{bounds.left} + LETTER_FRACTION / 2);
        corner.x = half >> 1;
        start.x = bounds.left - (half & 1 ? LETTER_FRACTION / 2 : 0);
    }
    const int32_t width = toPixel(int64_t{bounds.right} - start.x) + 1;
    const int32_t height = toPixel(int64_t{bounds.bottom} - start.y) + 1;
    if (width > LETTER_SIDE || height > LETTER_SIDE) return false;

    // Relative to the start, a letter has the same points at whichever whole pixel it stands, so
    // GetBoxes finds it again. The corner puts the boxes back in place below.
    for (SHAPEREC& contour : letter.shapes) {
        for (POINT& point : contour.points)
            point = GeoPointDifference(point, start);
    }
    const LETTERBOXES* const boxes = GetBoxes(letter, height);
    if (!boxes) return false;
    traced.shapes.clear();
    for (const PIXELBOX& pixels : *boxes) {
        RECT box = GeoRectOf(pixels);
        GeoMoveRect(box, corner);
        const POINT corners[] = {{box.left, box.top},
                                 {box.left, box.bottom},
                                 {box.right, box.bottom},
                                 {box.right, box.top}};
        traced.shapes.push_back(ShapeInitPoints(SHAPE_POLYLINE, corners, true));
    }
    return true;
}
