// Finds the cell of a point, its place in the cell, and interpolates the cell's grid points there.
#include "geometry/transforms/mesh_warp.h"

#include "geometry/curves/bezier_flattening.h"
#include "geometry/curves/box_outlines.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/point_buffer.h"
#include "geometry/points/rounding.h"
#include "geometry/shapes/shape_conversion.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "storage/stream/document_stream.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

namespace
{

// Warps points and shapes through a grid of displaced points, and builds, grows, compares and
// stores such grids. The rectangle of a mesh says where points come from, the grid where they go:
// the grid points around a place are mixed by weight. Neighbouring cells share their border lines,
// so a curved cell spans four lines but adds three. The grid lies row by row, and its size follows
// from the cell counts, which must be set before it is made or read. Without a grid only the
// matrix acts. The warp leaves a mesh's `after` to the callers.
constexpr uint32_t GridSize(uint32_t cells, bool curved)
{
    return cells == 0 ? 0 : (curved ? 3 * cells : cells) + 1;
}

// Where an undistorted grid line lies. A size below 0 comes from damaged files only.
int64_t LatticePosition(int32_t origin, int32_t size, uint32_t index, uint32_t lines)
{
    // Multiplying before dividing lets the last line end exactly at origin + size: origin 100,
    // size 10 and four lines give 100, 103, 106 and 110. The product needs 64 bits.
    return origin + std::max<int64_t>(size, 0) * index / (lines - 1);
}

POINT LatticePoint(const MESHWARP& mesh, uint32_t column, uint32_t row)
{
    return {GeoSaturate(LatticePosition(mesh.left, mesh.width, column, mesh.columns)),
            GeoSaturate(LatticePosition(mesh.top, mesh.height, row, mesh.rows))};
}

// A place along one axis: the first grid line of its cell, and which part of the cell lies before
// it. Whole 1024ths of a wide cell would show as teeth.
struct CellPosition {
    uint32_t line;
    double part;
};

CellPosition LocateInMesh(int32_t value, int32_t origin, int32_t size, uint32_t cells,
                          uint32_t lines)
{
    const int64_t length = std::max<int64_t>(size, 0);
    // A point outside the rectangle is treated as if it lay on the edge.
    const int64_t offset = std::clamp<int64_t>(int64_t(value) - origin, 0, length);
    const uint32_t linesPerCell = (lines - 1) / cells;
    // The + 1 keeps the far edge in the last cell: length 100, four cells and offset 100 give 400
    // / 101 = 3. Offset 25 gives cell 0 and then the part 25 / 25 = 1, which is the same grid line
    // as the start of cell 1.
    const uint32_t line = linesPerCell * uint32_t(offset * cells / (length + 1));

    const int64_t cellLength = length / cells;
    // A rectangle with fewer units than cells has cells of length 0, which can't be divided by.
    if (cellLength == 0) return {line, 0};
    const int64_t inCell =
        std::clamp<int64_t>(value - LatticePosition(origin, size, line, lines), 0, cellLength);
    return {line, double(inCell) / double(cellLength)};
}

// How much each of the cell's grid lines counts there.
std::array<double, 4> GetWeights(double part, bool curved)
{
    // The last two weights stay 0. Straight or curved, the weights add up to one, so moving all
    // grid points moves the result by as much.
    if (!curved) return {1 - part, part};
    const auto [b0, b1, b2, b3] = GeoBernsteinCubic(part);
    return {b0, b1, b2, b3};
}

// How many more cells reach a place that lies so far beyond the edge, as long as they are few.
uint32_t CountCellsTo(int64_t distance, int64_t size, uint32_t cells)
{
    // With 4 cells, one side may get up to 96 more. Each side is counted by itself.
    constexpr int64_t kMostCells = 100;
    const int64_t cellLength = std::max<int64_t>(size / cells, 1);
    // Rounds up: cells of 100 and a distance of 250 give 349 / 100 = 3. A distance below 0, for a
    // box that ends before the edge, comes out as 0.
    const int64_t missing = (distance + cellLength - 1) / cellLength;
    return uint32_t(std::clamp<int64_t>(missing, 0, std::max<int64_t>(kMostCells - cells, 0)));
}

// How far apart the points lie that would follow one at an edge from `first` to `last`, whose
// neighbours are `inward`. Lines that would meet go on side by side, so that nothing turns over.
POINT GetStepBeyond(const MESHWARP& mesh, size_t point, size_t first, size_t last, int64_t inward)
{
    // The step that leads outward to this point from its inner neighbour.
    const auto stepAt = [&](size_t at) {
        return GeoPointDifference(mesh.grid[at], mesh.grid[size_t(int64_t(at) + inward)]);
    };
    const POINT one = stepAt(first), other = stepAt(last);
    const DPOINT edge = GeoToDouble(GeoPointDifference(mesh.grid[last], mesh.grid[first]));
    const DPOINT growth = GeoToDouble(GeoPointDifference(other, one));
    // A negative product means that the steps at both ends lean towards each other. For an edge
    // from (0, 0) to (100, 0) with steps (10, -30) and (-10, -30) it is 100 * -20, and every point
    // of the edge goes on by (0, -30).
    return edge.x * growth.x + edge.y * growth.y < 0 ? GeoMiddle(one, other) : stepAt(point);
}

// A grid point, or one that would follow the last ones.
POINT ContinueGrid(const MESHWARP& mesh, int64_t column, int64_t row)
{
    const int64_t columns = mesh.columns, rows = mesh.rows;
    const int64_t x = std::clamp<int64_t>(column, 0, columns - 1);
    const int64_t y = std::clamp<int64_t>(row, 0, rows - 1);
    // Inside the grid both counts are 0 and the old point comes back unchanged. Beyond a corner
    // both steps add up.
    const int64_t across = std::abs(column - x), down = std::abs(row - y);
    const auto at = size_t(y * columns + x);
    const POINT beside =
        GetStepBeyond(mesh, at, size_t(x), size_t((rows - 1) * columns + x), x == 0 ? 1 : -1);
    const POINT below = GetStepBeyond(mesh, at, size_t(y * columns), size_t((y + 1) * columns - 1),
                                      y == 0 ? columns : -columns);
    return {GeoSaturate(mesh.grid[at].x + across * beside.x + down * below.x),
            GeoSaturate(mesh.grid[at].y + across * beside.y + down * below.y)};
}

// The stored form, with fixed widths and no padding. Its 16-bit cell counts are the reason why
// MeshWrite can refuse a mesh.
struct MESHHEADER {
    uint16_t cellsX, cellsY, curved, reserved;
    int32_t width, height, left, top;
};
static_assert(sizeof(MESHHEADER) == 24);

} // namespace

// Resizing may leave old points in the grid, but MeshSetRect then overwrites them all. `after`
// isn't touched, so it survives MeshGrow.
bool MeshInit(MESHWARP& mesh, const RECT& box, uint32_t cellsX, uint32_t cellsY, bool curved)
{
    if (cellsX != 0 && cellsY != 0) {
        mesh.curved = curved;
        mesh.cellsX = cellsX;
        mesh.cellsY = cellsY;
        mesh.columns = GridSize(cellsX, curved);
        mesh.rows = GridSize(cellsY, curved);
        mesh.grid.resize(size_t(mesh.columns) * mesh.rows);
    }
    MeshSetRect(mesh, box);
    return !mesh.grid.empty();
}

void MeshResetGrid(MESHWARP& mesh)
{
    for (size_t i = 0; i < mesh.grid.size(); ++i)
        mesh.grid[i] = LatticePoint(mesh, uint32_t(i % mesh.columns), uint32_t(i / mesh.columns));
}

// Any distortion is lost, since the grid is laid out anew. The extents are taken in 64 bits,
// because a box across the whole range has one that doesn't fit in 32.
void MeshSetRect(MESHWARP& mesh, const RECT& box)
{
    mesh.left = box.left;
    mesh.top = box.top;
    mesh.width = GeoSaturate(int64_t(box.right) - box.left);
    mesh.height = GeoSaturate(int64_t(box.bottom) - box.top);
    MeshResetGrid(mesh);
}

void MeshGrow(MESHWARP& mesh, const RECT& box)
{
    // MeshInit overwrites the grid that ContinueGrid still has to read.
    const MESHWARP old = mesh;
    const int64_t width = old.width, height = old.height;
    const int64_t right = old.left + width, bottom = old.top + height;
    const uint32_t before = CountCellsTo(int64_t{old.left} - box.left, width, old.cellsX);
    const uint32_t after = CountCellsTo(box.right - right, width, old.cellsX);
    const uint32_t above = CountCellsTo(int64_t{old.top} - box.top, height, old.cellsY);
    const uint32_t below = CountCellsTo(box.bottom - bottom, height, old.cellsY);
    if (before + after + above + below == 0) return;
    // Whole cells of the old size are added: with left 0, width 400, four cells and a box from
    // -250, three cells come before and the new left is -300.
    MeshInit(mesh,
             {GeoSaturate(old.left - width * before / old.cellsX),
              GeoSaturate(old.top - height * above / old.cellsY),
              GeoSaturate(right + width * after / old.cellsX),
              GeoSaturate(bottom + height * below / old.cellsY)},
             before + old.cellsX + after, above + old.cellsY + below, old.curved);
    const uint32_t linesPerCell = old.curved ? 3 : 1;
    for (size_t i = 0; i < mesh.grid.size(); ++i) {
        // Counts from the old first line: behind three new curved cells, new column 9 is old
        // column 0.
        mesh.grid[i] = ContinueGrid(old, int64_t(i % mesh.columns) - before * linesPerCell,
                                    int64_t(i / mesh.columns) - above * linesPerCell);
    }
}

void MeshMirror(MESHWARP& mesh, bool flipX, bool flipY)
{
    // Twice the centre of the rectangle, not of the grid points: left 10 and width 100 give 120,
    // so 10 and 110 change places. The rectangle itself stays.
    const int64_t sumX = 2 * (int64_t(mesh.left) + mesh.width / 2);
    const int64_t sumY = 2 * (int64_t(mesh.top) + mesh.height / 2);
    for (POINT& point : mesh.grid) {
        if (flipX) point.x = GeoSaturate(sumX - point.x);
        if (flipY) point.y = GeoSaturate(sumY - point.y);
    }
}

bool MeshIsEqual(const MESHWARP& a, const MESHWARP& b)
{
    // Without grids neither mesh bends anything, so the other fields don't count.
    if (a.grid.empty() && b.grid.empty()) return true;
    return a.curved == b.curved && a.cellsX == b.cellsX && a.cellsY == b.cellsY &&
           a.width == b.width && a.height == b.height && a.left == b.left && a.top == b.top &&
           a.grid == b.grid && a.after == b.after;
}

// The tolerance holds for each axis and is itself still allowed. Without a grid the answer is
// true.
bool MeshIsLattice(const MESHWARP& mesh, int32_t tolerance)
{
    for (size_t i = 0; i < mesh.grid.size(); ++i) {
        const POINT place =
            LatticePoint(mesh, uint32_t(i % mesh.columns), uint32_t(i / mesh.columns));
        if (std::abs(int64_t(mesh.grid[i].x) - place.x) > tolerance) return false;
        if (std::abs(int64_t(mesh.grid[i].y) - place.y) > tolerance) return false;
    }
    return true;
}

// Changes where points go, not where they are taken from. As the weights add up to one, this
// equals the warp followed by the matrix, but for rounding.
void MeshTransformGrid(MESHWARP& mesh, const AFFINEMATRIX& matrix)
{
    XformTransformPoints(matrix, mesh.grid);
}

// Rectangle and grid move together, so a drawing moved by the same offset is bent in the same way.
void MeshMoveBy(MESHWARP& mesh, POINT offset)
{
    mesh.left = GeoSaturate(int64_t{mesh.left} + offset.x);
    mesh.top = GeoSaturate(int64_t{mesh.top} + offset.y);
    for (POINT& point : mesh.grid)
        point = GeoPointSum(point, offset);
}

void MeshWarpPoints(const MESHWARP& mesh, std::span<POINT> points, const AFFINEMATRIX& matrix)
{
    if (mesh.grid.empty()) {
        XformTransformPoints(matrix, points);
        return;
    }
    const bool mapped = !XformIsIdentity(matrix);
    const uint32_t side = mesh.curved ? 4 : 2;
    POINT line[4];
    for (POINT& point : points) {
        const auto [column, right] =
            LocateInMesh(point.x, mesh.left, mesh.width, mesh.cellsX, mesh.columns);
        const auto [row, down] =
            LocateInMesh(point.y, mesh.top, mesh.height, mesh.cellsY, mesh.rows);
        const auto across = GetWeights(right, mesh.curved), along = GetWeights(down, mesh.curved);
        DPOINT sum{0, 0};
        for (uint32_t y = 0; y < side; ++y) {
            // Copies one row of the cell, so that the matrix can act on it while the mesh stays as
            // it is. The located line is the first of its cell, which keeps all `side` lines
            // within the grid.
            std::copy_n(&mesh.grid[size_t(row + y) * mesh.columns + column], side, line);
            if (mapped) XformTransformPoints(matrix, {line, side});
            for (uint32_t x = 0; x < side; ++x) {
                sum.x += across[x] * along[y] * line[x].x;
                sum.y += across[x] * along[y] * line[x].y;
            }
        }
        point = {GeoRound(sum.x), GeoRound(sum.y)};
    }
}

void MeshWarpShape(const MESHWARP& mesh, SHAPEREC& shape, const AFFINEMATRIX& matrix, bool refit)
{
    if (mesh.grid.empty()) {
        ShapeTransform(shape, matrix);
        return;
    }
    if (!mesh.curved) {
        ShapeNormalize(shape);
    } else if (refit) {
        // Works on a copy: when the conversion fails, the untouched shape is still there for
        // ShapeNormalize.
        SHAPEREC fine = shape;
        const bool isCurve = ShapeToBezier(fine);
        if (isCurve && fine.closed) GeoBezierClose(fine); // that side bends like the others
        if (isCurve && ShapeFlatten(fine, true, true)) {
            GeoRemoveDuplicatePoints(fine.points);
            shape = std::move(fine);
        } else {
            ShapeNormalize(shape);
        }
    }
    // A curved mesh without `refit` comes here directly and moves just the points that the shape
    // has.
    MeshWarpPoints(mesh, shape.points, matrix);
}

// The cell counts and `curved` must be set already. Zero cells in one direction make the number of
// points 0.
bool MeshReadGrid(MESHWARP& mesh, CDocStream& stream)
{
    mesh.columns = GridSize(mesh.cellsX, mesh.curved);
    mesh.rows = GridSize(mesh.cellsY, mesh.curved);
    return GeoReadPoints(mesh.grid, uint64_t(mesh.columns) * mesh.rows, stream);
}

uint32_t MeshStreamSize(const MESHWARP& mesh)
{
    // Has to agree with the bytes that MeshWrite puts out.
    return uint32_t(sizeof(MESHHEADER) + mesh.grid.size() * sizeof(POINT));
}

bool MeshRead(MESHWARP& mesh, CDocStream& stream)
{
    MESHHEADER header;
    // Emptied first, so that a failed header leaves no old grid behind.
    mesh.grid.clear();
    if (!stream.ReadValue(header)) return false;
    mesh.cellsX = header.cellsX;
    mesh.cellsY = header.cellsY;
    mesh.curved = header.curved != 0;
    mesh.width = header.width;
    mesh.height = header.height;
    mesh.left = header.left;
    mesh.top = header.top;
    return MeshReadGrid(mesh, stream);
}

// A mesh without a grid has no cells in one direction, and may say anything of the other.
bool MeshWrite(const MESHWARP& mesh, CDocStream& stream)
{
    // In 16 bits 70000 would turn into 4464. Without a grid both counts are written as 0 instead,
    // and reading finds no grid either.
    const bool fits = mesh.cellsX <= UINT16_MAX && mesh.cellsY <= UINT16_MAX;
    if (!fits && !mesh.grid.empty()) return false;
    const MESHHEADER header{uint16_t(fits ? mesh.cellsX : 0),
                            uint16_t(fits ? mesh.cellsY : 0),
                            mesh.curved,
                            uint16_t(mesh.reserved),
                            mesh.width,
                            mesh.height,
                            mesh.left,
                            mesh.top};
    return stream.WriteValue(header) && GeoWritePoints(mesh.grid, stream);
}
