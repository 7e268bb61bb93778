/*
 * Draws faces and lines with the hidden parts left out, keeping the depths of one row of cells at
 * a time rather than of the whole picture. AddFace turns each face into vertices and edges,
 * counted in cells from the corner of the area. Scan then goes down the rows, lets the faces that
 * reach a row fill their spans into a CRow, draws the lines over them and hands finished runs to
 * the output. Faces use up their edges on the way down, so rows must come in rising order, and the
 * faces serve for one scan.
 */
#include "scene3d/render/depth_buffer.h"

#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "scene3d/render/scene_colour.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

namespace
{

// No face can write this depth, as it has to be less than what the cell holds. A cell that still
// has it is empty.
constexpr int32_t kNoDepth = INT32_MAX;

// Cells are counted from a corner of the area, so that this is no farther than numbers reach.
PIXELBOX CutToReach(const PIXELBOX& area)
{
    constexpr int32_t kFarthest = 1 << 29;
    PIXELBOX box;
    GeoIntersectRect(area, {-kFarthest, -kFarthest, kFarthest, kFarthest}, box);
    return box;
}

int32_t GetCellSize(int32_t pixelsPerInch)
{
    // The finer the device, the more pixels share a cell: 300 per inch gives cells of 2 pixels,
    // 1200 gives cells of 5. The number of cells to fill falls with the square.
    return pixelsPerInch < 150    ? 1
           : pixelsPerInch < 301  ? 2
           : pixelsPerInch < 601  ? 3
           : pixelsPerInch < 1201 ? 5
                                  : 7;
}

// Colours are counted in 65536ths of a byte while they change.
constexpr int kByteShift = 16;
int32_t ToFixed(double component)
{
    return std::clamp(GeoTruncate(component * (255 << kByteShift)), 0, 255 << kByteShift);
}

} // namespace

// ---- one row ----

class CS3dRasterRenderer::CRow
{
public:
    // Outside S3DMODE_PIXELS unlit stays empty, which makes LightCells do nothing.
    CRow(const S3DRENDERSTATE& state, int32_t firstColumn, int32_t columns)
        : state(state), firstColumn(firstColumn), cells(size_t(columns)),
          unlit(state.mode == S3DMODE_PIXELS ? cells.size() : 0), image(RasterMake(columns, 1, 24))
    {
    }

    // Only the cells are reset: old colours and unlit entries stay, and the depth tells that they
    // don't count.
    void Clear() { std::ranges::fill(cells, CELL{kNoDepth, 0}); }
    int32_t Clamp(int32_t column) const // to the row, or just beside it
    {
        // A line that passes the row by ends up on the column beside it, where DrawPixel drops it,
        // so long lines cost no long loops.
        return std::clamp(column, firstColumn - 1, firstColumn + int32_t(cells.size()));
    }

    // The cells between two places, without that of the right one.
    std::pair<int32_t, int32_t> GetSpan(double left, double right) const
    {
        // Both ends are rounded up, so 2.3 to 5 takes 3 and 4, and a face that begins at 5 takes 5
        // itself. The result counts from the first column and is cut to the row.
        const auto toCell = [this](double column) {
            return int32_t(std::clamp<int64_t>(
                int64_t{GeoTruncate(std::ceil(column))} - firstColumn, 0, int64_t(cells.size())));
        };
        return {toCell(left), toCell(right)};
    }

    void FillSpan(const FACE& face, const SAMPLE& left, const SAMPLE& right)
    {
        const auto [begin, end] = GetSpan(left.x, right.x);
        SAMPLE step, sample;
        // FillFace has made sure that the span holds a cell, so the width isn't 0. The start
        // carries the sample from the edge to the first cell shown, also where the row cuts the
        // span.
        const double width = right.x - left.x, start = begin + firstColumn - left.x;
        for (size_t i = 0; i < std::size(step.parts); ++i) {
            step.parts[i] = (right.parts[i] - left.parts[i]) / width;
            sample.parts[i] = left.parts[i] + step.parts[i] * start;
        }
        // Normals need the unlit cells, so a mode other than S3DMODE_GOURAUD has to be
        // S3DMODE_PIXELS.
        if (state.mode == S3DMODE_GOURAUD) {
            FillColours(face, begin, end, sample, step);
        } else {
            FillNormals(face, begin, end, sample, step);
        }
    }

    // Lines lie over faces of the same depth, and show through those of their own object.
    void DrawPixel(const FACE& line, int32_t column, const SAMPLE& sample)
    {
        if (column < firstColumn || column >= firstColumn + int32_t(cells.size())) return;
        column -= firstColumn;
        CELL& cell = cells[size_t(column)];
        const int32_t depth = GeoRound(sample.parts[0]);
        // Over a cell of depth 100 and tag 7, a line at 100 shows whatever its tag, and one at 120
        // only with tag 7. A cell with tag 0 lets no deeper line through.
        if (depth > cell.depth && (cell.objectTag == 0 || cell.objectTag != line.objectTag)) return;
        cell = {depth, line.objectTag};
        if (state.mode == S3DMODE_GOURAUD) {
            SetColour(column, GetValue(sample));
        } else {
            LightLater(column, line, sample);
        }
    }

    // Each run of cells that something was drawn in.
    bool Output(RunOutput output, POINT origin, SIZE cell)
    {
        LightCells();
        const auto isDrawn = [](const CELL& c) { return c.depth != kNoDepth; };
        for (auto begin = cells.begin(), end = begin;; begin = end) {
            begin = std::find_if(begin, cells.end(), isDrawn);
            if (begin == cells.end()) return true;
            end = std::find_if_not(begin, cells.end(), isDrawn);
            const auto first = int32_t(begin - cells.begin()), count = int32_t(end - begin);
            // Cells become pixels here, and both boxes include their last one: with cells of 3
            // pixels and no offset, cells 4 to 6 cover pixels 12 to 20.
            const int32_t left = (first + firstColumn) * cell.cx + origin.x;
            const PIXELBOX box{left, origin.y, left + count * cell.cx - 1, origin.y + cell.cy - 1};
            if (!output(box, image, {first, 0, first + count - 1, 0})) return false;
        }
    }

private:
    struct UNLIT {
        // Not owned: the faces and lines of the renderer hold the material while Scan runs.
        const CS3dMaterial* material; // null: the context's colour
        VEC3F point, normal;          // in the world
    };

    // The parts are depth, then the value (a colour in S3DMODE_GOURAUD, otherwise a normal), then
    // the place in the world, in the order that Sample gives them.
    static VEC3F GetValue(const SAMPLE& s) { return S3dVecSet(s.parts[1], s.parts[2], s.parts[3]); }

    // Light is dear: only what no later face hides gets some.
    void LightLater(int32_t column, const FACE& face, const SAMPLE& s)
    {
        unlit[size_t(column)] = {face.material.Get(), S3dVecSet(s.parts[4], s.parts[5], s.parts[6]),
                                 GetValue(s)};
    }
    void LightCells()
    {
        const VEC3F& eye = state.camera.GetEye();
        for (size_t i = 0; i < unlit.size(); ++i) {
            if (cells[i].depth == kNoDepth) continue;
            const auto& [material, point, normal] = unlit[i];
            SetColour(int32_t(i),
                      material
                          ? S3dVecMin(material->Shade(point, normal, eye, state.lights), kS3dOne)
                          : state.contextColour);
        }
    }

    void SetColour(int32_t column, const VEC3F& colour)
    {
        uint8_t* const pixel = &image.pixels[size_t(column) * 3];
        pixel[0] = S3dToByte(colour.z);
        pixel[1] = S3dToByte(colour.y);
        pixel[2] = S3dToByte(colour.x);
    }

    void FillColours(const FACE& face, int32_t begin, int32_t end, const SAMPLE& from,
                     const SAMPLE& step)
    {
        int64_t depth = GeoRound(from.parts[0]);
        int32_t colour[3], change[3];
        const int32_t deeper = GeoTruncate(step.parts[0]);
        for (int i = 0; i < 3; ++i) {
            // The last cell's colour is clamped like the first one's, so everything between stays
            // within a byte and needs no check. From 0 to 1 over 5 cells the change is 4177920,
            // which gives 0, 63, 127, 191 and 255. A single cell has no steps to divide by.
            const int32_t last = ToFixed(from.parts[1 + i] + step.parts[1 + i] * (end - begin - 1));
            colour[i] = ToFixed(from.parts[1 + i]);
            change[i] = end - begin > 1 ? (last - colour[i]) / (end - begin - 1) : 0;
        }
        uint8_t* pixel = &image.pixels[size_t(begin) * 3];
        for (int32_t column = begin; column < end; ++column, pixel += 3) {
            CELL& cell = cells[size_t(column)];
            // At equal depth the face that was filled first stays.
            if (depth < cell.depth) {
                cell = {GeoSaturate(depth), face.objectTag};
                pixel[0] = uint8_t(colour[2] >> kByteShift);
                pixel[1] = uint8_t(colour[1] >> kByteShift);
                pixel[2] = uint8_t(colour[0] >> kByteShift);
            }
            depth += deeper;
            for (int i = 0; i < 3; ++i)
                colour[i] += change[i];
        }
    }

    void FillNormals(const FACE& face, int32_t begin, int32_t end, SAMPLE sample,
                     const SAMPLE& step)
    {
        for (int32_t column = begin; column < end; ++column) {
            CELL& cell = cells[size_t(column)];
            const int32_t depth = GeoRound(sample.parts[0]);
            if (depth < cell.depth) {
                cell = {depth, face.objectTag};
                LightLater(column, face, sample);
            }
            for (size_t i = 0; i < std::size(step.parts); ++i)
                sample.parts[i] += step.parts[i];
        }
    }

    const S3DRENDERSTATE& state;
    const int32_t firstColumn;
    std::vector<CELL> cells;
    std::vector<UNLIT> unlit; // S3DMODE_PIXELS: what shows in each cell
    CRaster image;
};

// ---- faces ----

CS3dRasterRenderer::CS3dRasterRenderer(const PIXELBOX& area, SIZE resolution)
    : area(CutToReach(area)), cell{GetCellSize(resolution.cx), GetCellSize(resolution.cy)}
{
}

void CS3dRasterRenderer::AddFace(S3DRENDERSTATE& state, const S3DMESHPOINTS& points,
                                 std::span<const int32_t> indices, std::span<const VEC3F> values)
{
    constexpr double kColouredCell = 1, kNormalCell = 2.5; // nanoseconds
    const double pixels = S3dCountPixels(indices.size(), GeoRectOf(state.clip), [&](size_t i) {
        return points.device[size_t(std::abs(indices[i]))];
    });
    const double work = state.mode == S3DMODE_PIXELS ? kNormalCell : kColouredCell;
    // A face that the budget has no room for is left out, and the caller isn't told. Larger cells
    // make it cheaper, as one cell stands for cx * cy pixels.
    if (!state.budget.TakeWork(pixels / (double(cell.cx) * cell.cy) * work)) return;
    const bool isLine = indices.size() == 2;
    const auto firstVertex = uint32_t(vertices.size()), firstEdge = uint32_t(edges.size());
    const auto addEdge = [&](uint32_t a, uint32_t b) {
        const int32_t rowA = vertices[a].place.y, rowB = vertices[b].place.y;
        // A level edge would divide by zero in FillFace, and the faces don't need it; a line needs
        // its one edge even so.
        if (rowA != rowB || isLine) edges.push_back(rowA <= rowB ? EDGE{a, b} : EDGE{b, a});
    };
    const CRefHandle material(state.place.HasOwnColour() ? state.place.material : nullptr);
    FACE face{firstEdge, firstEdge, 0, INT32_MAX, INT32_MIN, state.objectTag, material};
    uint32_t start = firstVertex; // of the contour
    bool isWide = isLine;
    // A negative index closes a contour, and so does the last one: 0, 1, -2, 3, 4, 5 makes two
    // triangles. The edge back to the start is added there.
    for (const int32_t index : indices) {
        const auto i = size_t(std::abs(index));
        const auto vertex = uint32_t(vertices.size());
        const S3DDEVICEPOINT& device = points.device[i];
        const S3DDEVICEPOINT place{GeoSaturate((int64_t(device.x) - area.left) / cell.cx),
                                   GeoSaturate((int64_t(device.y) - area.top) / cell.cy),
                                   device.depth};
        vertices.push_back({place, points.world[i], values[i]});
        isWide = isWide || place.x != vertices[firstVertex].place.x;
        face.firstRow = std::min(face.firstRow, place.y);
        face.endRow = std::max(face.endRow, place.y);
        if (vertex > start) addEdge(vertex - 1, vertex);
        const bool isLast = vertex - firstVertex + 1 == indices.size();
        if (!isLine && (index < 0 || isLast)) {
            addEdge(vertex, start);
            start = vertex + 1;
        }
    }
    if (!isLine && (!isWide || face.firstRow == face.endRow)) { // it lies between the cells
        vertices.resize(firstVertex);
        edges.resize(firstEdge);
        return;
    }
    face.endEdge = uint32_t(edges.size());
    // FillFace takes edges up in this order and stops at the first that begins below the row.
    std::ranges::sort(edges.begin() + firstEdge, edges.end(), {}, [this](const EDGE& edge) {
        const S3DDEVICEPOINT& place = vertices[edge.upper].place;
        return std::pair(place.y, place.x);
    });
    // The end row of a face is left to what lies below it, but a line is drawn in its last row
    // too.
    if (isLine) face.endRow = GeoSaturate(int64_t{face.endRow} + 1);
    (isLine ? lines : faces).push_back(std::move(face));
}

CS3dRasterRenderer::SAMPLE CS3dRasterRenderer::Sample(const EDGE& edge, double way) const
{
    const VERTEX &a = vertices[edge.upper], &b = vertices[edge.lower];
    const auto between = [way](double from, double to) { return from + (to - from) * way; };
    return {between(a.place.x, b.place.x),
            {between(a.place.depth, b.place.depth), between(a.value.x, b.value.x),
             between(a.value.y, b.value.y), between(a.value.z, b.value.z),
             between(a.world.x, b.world.x), between(a.world.y, b.world.y),
             between(a.world.z, b.world.z)}};
}

// Whether the face passes between two cells of the row, for sure: so do most faces of a fine mesh,
// and a look at two columns costs less than finding out exactly.
inline bool CS3dRasterRenderer::FACE::MissesCells(int32_t y) const
{
    if (y >= steadyEnd) return false;
    // Adding 2^33 makes the columns positive, so the cast rounds down. 4.2 and 4.8 both give 4,
    // and no cell lies between; 3.9 and 4.1 give 3 and 4 and are left to FillFace. The small
    // widening sends doubtful cases there too.
    constexpr double kInexact = 1e-4, kAboveZero = 0x1p33; // so that numbers are cut downwards
    const double rows = double(y) - steadyRow;
    const double a = columns[0] + steps[0] * rows, b = columns[1] + steps[1] * rows;
    return int64_t(std::min(a, b) - kInexact + kAboveZero) ==
           int64_t(std::max(a, b) + kInexact + kAboveZero);
}

// Faces that meet share the pixels along their border: each owns its left and upper edges. Of a
// face with many edges only those are looked at that may reach the row.
void CS3dRasterRenderer::FillFace(FACE& face, int32_t y, CRow& row)
{
    const auto getRow = [this](uint32_t vertex) { return vertices[vertex].place.y; };
    while (face.nextEdge < face.endEdge && getRow(edges[face.nextEdge].upper) <= y)
        ++face.nextEdge;
    crossings.clear();
    for (uint32_t i = face.firstEdge; i < face.nextEdge; ++i) {
        const EDGE& edge = edges[i];
        const double upper = getRow(edge.upper), lower = getRow(edge.lower);
        // The upper end counts and the lower one doesn't: where an edge from row 2 to 5 meets one
        // from 5 to 9, row 5 is crossed once.
        if (y < lower) {
            const double way = (y - upper) / (lower - upper);
            const double x = vertices[edge.upper].place.x;
            crossings.push_back({x + (vertices[edge.lower].place.x - x) * way, way, edge});
        } else {
            // A finished edge moves in front of firstEdge and isn't looked at again; the one that
            // comes to i has been dealt with already. This upsets the order of the edges, but the
            // crossings are sorted by x below.
            std::swap(edges[i], edges[face.firstEdge++]);
        }
    }
    if (y >= face.steadyEnd && crossings.size() == 2) FindSteadyRows(face, y);
    if (!std::ranges::is_sorted(crossings, {}, &CROSSING::x))
        std::ranges::sort(crossings, {}, &CROSSING::x);
    for (size_t i = 1; i < crossings.size(); i += 2) {
        const CROSSING &left = crossings[i - 1], &right = crossings[i];
        const auto [begin, end] = row.GetSpan(left.x, right.x);
        if (begin >= end) continue;
        row.FillSpan(face, Sample(left.edge, left.way), Sample(right.edge, right.way));
    }
}

void CS3dRasterRenderer::FindSteadyRows(FACE& face, int32_t y) const
{
    face.steadyRow = y;
    // The same two edges bound the face until one of them ends or the next edge begins: ends at 25
    // and 40 and a beginning at 30 give 25. The two may still change sides, so MissesCells takes
    // the smaller and the larger column itself.
    face.steadyEnd = face.endRow;
    if (face.nextEdge < face.endEdge) {
        face.steadyEnd = vertices[edges[face.nextEdge].upper].place.y;
    }
    for (size_t i = 0; i < 2; ++i) {
        const S3DDEVICEPOINT &a = vertices[crossings[i].edge.upper].place,
                             &b = vertices[crossings[i].edge.lower].place;
        face.steadyEnd = std::min(face.steadyEnd, b.y);
        face.columns[i] = crossings[i].x;
        face.steps[i] = (double(b.x) - a.x) / (double(b.y) - a.y);
    }
}

// One pixel for each step along the longer side.
void CS3dRasterRenderer::DrawLine(const FACE& line, int32_t y, CRow& row)
{
    const EDGE& edge = edges[line.firstEdge];
    const S3DDEVICEPOINT &a = vertices[edge.upper].place, &b = vertices[edge.lower].place;
    const double dx = double(b.x) - a.x, dy = double(b.y) - a.y;
    const double rows = double(y) - a.y; // below the upper end
    if (std::fabs(dx) <= dy) {
        const SAMPLE sample = Sample(edge, dy > 0 ? rows / dy : 0);
        return row.DrawPixel(line, GeoRound(sample.x), sample);
    }
    const auto getColumn = [&](double at) {
        return dy > 0 ? a.x + dx / dy * std::clamp(at, 0.0, dy) : at < 0 ? a.x : b.x;
    };
    // A flat line covers what it passes from half a row above to half a row below: from (0, 0) to
    // (8, 2), row 1 goes from column 2 to 6. A level one gets its full length in its only row.
    const double ends[] = {getColumn(rows - 0.5), getColumn(rows + 0.5)};
    const int32_t first = GeoTruncate(std::ceil(std::min(ends[0], ends[1])));
    const int32_t last = GeoTruncate(std::floor(std::max(ends[0], ends[1])));
    for (int32_t x = row.Clamp(first); x <= row.Clamp(last); ++x)
        row.DrawPixel(line, x, Sample(edge, (double(x) - a.x) / dx));
}

bool CS3dRasterRenderer::Scan(const S3DRENDERSTATE& state, RunOutput output)
{
    PIXELBOX seen;
    if (!GeoIntersectRect(area, state.clip, seen)) return true;
    const int32_t firstRow = (seen.top - area.top) / cell.cy;
    const int32_t endRow = (seen.bottom - area.top) / cell.cy + 1;
    const int32_t firstColumn = (seen.left - area.left) / cell.cx;
    CRow row(state, firstColumn, (seen.right - area.left) / cell.cx + 1 - firstColumn);

    // Both as they come into the picture; among the active ones, in the order of their coming.
    std::vector<uint32_t> waiting(faces.size()), active;
    std::iota(waiting.begin(), waiting.end(), 0u);
    std::ranges::stable_sort(waiting, {}, [&](uint32_t i) { return faces[i].firstRow; });
    auto next = waiting.begin();
    for (int32_t y = firstRow; y < endRow; ++y) {
        std::erase_if(active, [&](uint32_t i) { return faces[i].endRow <= y; });
        const auto old = ptrdiff_t(active.size());
        for (; next != waiting.end() && faces[*next].firstRow <= y; ++next) {
            // Faces that end above the first visible row are passed over here.
            if (faces[*next].endRow > y) active.push_back(*next);
        }
        // Keeps the indices rising, so that at equal depth the same face wins in every row. The
        // old ones are in order already, so only the new ones are sorted before the merge.
        std::sort(active.begin() + old, active.end());
        std::inplace_merge(active.begin(), active.begin() + old, active.end());
        if (active.empty() && lines.empty()) continue;

        row.Clear();
        for (const uint32_t i : active) {
            if (!faces[i].MissesCells(y)) FillFace(faces[i], y, row);
        }
        // After all faces, because DrawPixel compares with what they left in the cells.
        for (const FACE& line : lines) {
            if (line.firstRow <= y && y < line.endRow) DrawLine(line, y, row);
        }
        const POINT origin{area.left, area.top + y * cell.cy};
        if (!row.Output(output, origin, cell) || !state.context.ContinueDrawing()) return false;
    }
    return true;
}
