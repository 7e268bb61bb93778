// The records that geometry is made of: points, matrices, meshes, shapes and their lists. They
// are plain values; the operations on them are free functions beside their subject.
#pragma once

#include "platform/platform.h"

#include <cstdint>
#include <span>
#include <vector>

inline constexpr uint32_t kUnitsPerInch = 25400; // document units: a thousand to the millimetre
inline constexpr int32_t kScreenResolution = 96; // dots per inch
using ANGLE10 = int16_t; // tenths of a degree, counter-clockwise on the page, 0 along +x

struct DPOINT {
    double x = 0, y = 0;
};
struct DRECT {
    double left = 0, top = 0, right = 0, bottom = 0;
};

// Whole pixels, or parts of an image: the last column and row belong to it. A RECT of pixels ends
// before its right and bottom, as in the layer; one of points goes from edge to edge.
struct PIXELBOX {
    int32_t left, top, right, bottom;

    bool operator==(const PIXELBOX&) const = default;
};

// Neutral start of every bounds computation: a union with it yields the other operand.
inline constexpr RECT kEmptyRect{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
inline constexpr RECT kInfiniteRect{INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX};
inline constexpr PIXELBOX kInfinitePixels{INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX};

constexpr bool operator==(const POINT& a, const POINT& b)
{
    return a.x == b.x && a.y == b.y;
}
constexpr bool operator==(const RECT& a, const RECT& b)
{
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}

// ---- matrices: points are row vectors, x' = a x + c y + tx, y' = b x + d y + ty ----
struct LINEARMATRIX {
    double a = 1, b = 0, c = 0, d = 1;

    LINEARMATRIX() = default;
    LINEARMATRIX(double a, double b, double c, double d) : a(a), b(b), c(c), d(d) {}
    bool operator==(const LINEARMATRIX&) const = default;
};
struct AFFINEMATRIX : LINEARMATRIX {
    double tx = 0, ty = 0;

    AFFINEMATRIX() = default;
    AFFINEMATRIX(double a, double b, double c, double d, double tx, double ty)
        : LINEARMATRIX(a, b, c, d), tx(tx), ty(ty)
    {
    }
    bool operator==(const AFFINEMATRIX&) const = default;
};

// ---- point containers ----
struct POINTLIST { // one finished polygon or polyline
    std::vector<POINT> points;
};
struct POINTBUF : POINTLIST { // a polyline that outline builders append to
};
struct POLYLIST {
    std::vector<POINTLIST> polygons;
};
// Polygons to read without a copy: a whole POLYLIST, or one POINTLIST (or SHAPEREC) alone.
using POLYVIEW = std::span<const POINTLIST>;

// ---- envelope meshes ----
struct MESHWARP {
    std::vector<POINT> grid; // columns x rows points, row by row; empty: the mesh does nothing
    uint32_t cellsX = 0, cellsY = 0;
    bool curved = false;   // cells of 4 x 4 shared control points instead of 2 x 2 corners
    uint32_t reserved = 0; // carried along
    int32_t width = 0, height = 0;
    int32_t left = 0, top = 0;
    uint32_t columns = 0, rows = 0;
    AFFINEMATRIX after; // in the last mesh of an entry: moves and turns what all have bent
};
struct MESHLIST { // applied one after the other
    std::vector<MESHWARP> meshes;
};

// ---- transforms of nested drawing: the top (last) entry acts first ----
struct XFORMENTRY : AFFINEMATRIX { // the matrix first, then the meshes
    MESHLIST meshes;

    XFORMENTRY() = default;
    XFORMENTRY(const AFFINEMATRIX& matrix) : AFFINEMATRIX(matrix) {}
};
struct XFORMSTACK {
    std::vector<XFORMENTRY> entries;
    uint32_t meshEntries = 0; // entries whose mesh list is not empty
};

// ---- the engine's geometric primitive ----
enum SHAPEKIND : uint32_t {
    SHAPE_ARC = 0,
    SHAPE_BEZIER = 1,
    SHAPE_CURVE = 2, // points are the control polygon of a uniform cubic B-spline
    SHAPE_ELLIPSE = 3,
    SHAPE_POLYLINE = 4, // a polygon when closed
    SHAPE_BSPLINE = 5,  // the curve passes through every point
    SHAPE_RECT = 6,
    SHAPE_ROUNDRECT = 7
};
struct ARCREC { // part of the ellipse in a box
    RECT box;
    POINT start, end;       // the arc begins and ends on the rays from the centre through these
    bool closed = false;    // back to its start
    bool clockwise = false; // from start to end, as seen on the page
    bool pie = false;       // on to the centre; goes before closed
};
struct SHAPEREC : POINTBUF {
    uint32_t kind = SHAPE_ARC; // a SHAPEKIND; higher values come from files and are ignored
    bool closed = false;
    uint32_t splineMode = 0; // which ends the curve reaches: 0 both, 1 first, 2 last, 3 neither
    uint32_t degree = 0;     // of Bezier segments
    uint32_t splineParameter = 0;
    bool pie = false;        // an arc with its centre; goes before closed
    bool clockwise = false;  // direction of an arc from start to end, as seen on the page
    uint32_t groupStart = 0; // marks the first contour of a glyph; not stored
    RECT box{0, 0, 0, 0};    // right and bottom inclusive
    POINT corner{0, 0};      // width and height of a rounded rectangle's corner ellipse
    POINT arcStart{0, 0}, arcEnd{0, 0}; // the arc begins and ends on the rays through these
};
struct SHAPELIST {
    std::vector<SHAPEREC> shapes;
};

// Where an open shape begins and ends, and in which direction its line leaves there.
struct LINEENDS {
    static constexpr uint16_t kNone = 0xFFFF;
    uint16_t startDirection = kNone; // ANGLE10, outward
    int16_t endDirection = -1;
    POINT first{0, 0}, last{0, 0};
};
