/*
 * Keeps the courses of wide lines in fractions of a pixel, kFineUnits to each, beside shapes in
 * whole pixels. Both entry points send points through AppendFinely and then KeepIfNeeded, and an
 * empty entry in their answer means that there is no fine course. GreMapWideLines also moves the
 * shapes themselves to the device and answers with one entry for each of them. GreFindFineLines
 * only reads a recorded path, and joins the pieces of each figure into one line.
 */
#include "engine/fine_lines.h"

#include "engine/recorded_path.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/polyline_simplification.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/coordinate_map.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{

constexpr size_t kFewest = 16; // points of a line that whole pixels would spoil

// Right between two pixels, a level or upright side would be thinner by one than elsewhere.
int32_t LeaveMiddle(int32_t value)
{
    // What lies within 1/64 pixel of a middle moves to 1/64 beyond it: 10.5 becomes 10.515625. The
    // mask needs kFineUnits to be a power of two.
    constexpr int32_t kAside = kFineUnits / 64;
    const int32_t off = (value & (kFineUnits - 1)) - kFineUnits / 2;
    return std::abs(off) < kAside ? value - off + kAside : value;
}

bool HasShortPieces(std::span<const POINT> line)
{
    constexpr double kShort = 8 * kFineUnits;
    if (line.size() < kFewest) return false;
    double length = 0;
    for (size_t i = 1; i < line.size(); ++i)
        length += std::hypot(double(line[i].x) - line[i - 1].x, double(line[i].y) - line[i - 1].y);
    // True for pieces under eight pixels on average: 16 points must make a line shorter than 128
    // pixels.
    return length < kShort * double(line.size());
}

void AppendFinely(std::vector<POINT>& line, std::span<const POINT> points,
                  const AFFINEMATRIX& toDevice)
{
    const size_t start = line.size();
    line.insert(line.end(), points.begin(), points.end());
    XformTransformPoints(XformMultiply(toDevice, {kFineUnits, 0, 0, kFineUnits, 0, 0}),
                         std::span(line).subspan(start));
}

// Bent sides have more points than show, and each costs a corner.
void Simplify(std::vector<POINT>& line)
{
    constexpr uint32_t kTolerance = kFineUnits / 16;
    line.resize(GeoSimplifyPolyline(line, false, kTolerance));
}

// Drops lines that whole pixels show as well, and those that reach too far for fractions.
void KeepIfNeeded(std::vector<POINT>& line, bool isBent)
{
    constexpr int32_t kFarthest = 1 << 30;
    const RECT box = GeoPointsBounds(line);
    const bool isNear = box.left > -kFarthest && box.top > -kFarthest && box.right < kFarthest &&
                        box.bottom < kFarthest;
    if (!isNear || (!isBent && !HasShortPieces(line))) return line.clear();
    for (POINT& point : line)
        point = {LeaveMiddle(point.x), LeaveMiddle(point.y)};
}

} // namespace

FINELINES GreMapWideLines(const COORDMAP& map, SHAPELIST& shapes)
{
    const bool isBent = CoordMapBendsLines(map);
    FINELINES lines(shapes.shapes.size());
    for (size_t i = 0; i < lines.size(); ++i) {
        SHAPEREC& shape = shapes.shapes[i];
        AFFINEMATRIX toDevice;
        CoordMapShapeToDevice(map, shape, &toDevice);
        if (shape.kind == SHAPE_POLYLINE && (isBent || shape.points.size() >= kFewest)) {
            // Has to come before ShapeTransform below, which leaves only whole pixels in the
            // shape.
            AppendFinely(lines[i], shape.points, toDevice);
            if (isBent) Simplify(lines[i]);
            KeepIfNeeded(lines[i], isBent);
        }
        ShapeTransform(shape, toDevice);
    }
    return lines;
}

FINELINES GreFindFineLines(const COORDMAP& map, const GREPATH& path)
{
    const bool isBent = CoordMapBendsLines(map);
    const auto isStraight = [](const PATHSHAPE& piece) {
        return piece.shape.kind == SHAPE_POLYLINE && piece.toDevice;
    };
    FINELINES lines;
    for (const PATHFIGURE& figure : path.figures) {
        if (figure.shapes.empty()) continue;
        // Added before the test, so a figure that isn't all straight keeps an empty entry and
        // those after it keep their places. Figures without shapes get none.
        std::vector<POINT>& line = lines.emplace_back();
        if (!std::ranges::all_of(figure.shapes, isStraight)) continue;
        for (const PATHSHAPE& piece : figure.shapes)
            AppendFinely(line, piece.shape.points, *piece.toDevice);
        KeepIfNeeded(line, isBent);
    }
    return lines;
}
