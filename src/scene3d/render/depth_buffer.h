// The faces of a scene in the modes where every pixel finds out by its depth which face is before
// the others. The picture is made row by row, and one row is all that is kept of it. On devices
// with many pixels to the inch some of them share a cell of the picture.
#pragma once

#include "geometry/points/function_ref.h"
#include "raster/raster.h"
#include "scene3d/render/face_emission.h"

#include <vector>

class CS3dRasterRenderer
{
public:
    // The place of the scene on the device, which has so many pixels to the inch.
    CS3dRasterRenderer(const PIXELBOX& area, SIZE resolution);

    // Does what S3dAddRasterFace says; two indices make a line.
    void AddFace(S3DRENDERSTATE& state, const S3DMESHPOINTS& points,
                 std::span<const int32_t> indices, std::span<const VEC3F> values);

    // The device pixels that neighbouring cells cover, and these as a part of a row of pixels.
    using RunOutput =
        FunctionRef<bool(const PIXELBOX& box, const CRaster& row, const PIXELBOX& part)>;
    // False when the output or the context's callback stopped it.
    bool Scan(const S3DRENDERSTATE& state, RunOutput output);

private:
    struct VERTEX {
        S3DDEVICEPOINT place; // in cells
        VEC3F world;
        VEC3F value; // colour or normal
    };
    struct EDGE { // never level, but for lines
        uint32_t upper, lower;
    };
    struct FACE {
        uint32_t firstEdge, nextEdge, endEdge; // those before the next have begun
        int32_t firstRow, endRow;
        uint32_t objectTag;
        CRefHandle<CS3dMaterial> material; // null: the context's colour
        // The columns of two edges in a row, and how they change up to the row where others come.
        int32_t steadyRow = 0, steadyEnd = INT32_MIN;
        double columns[2] = {0, 0}, steps[2] = {0, 0};

        bool MissesCells(int32_t y) const;
    };
    struct CELL {
        int32_t depth;
        uint32_t objectTag;
    };
    // What changes from pixel to pixel: depth, then the value, then the place in the world.
    struct SAMPLE {
        double x;
        double parts[7];
    };
    struct CROSSING { // of an edge with a row
        double x;
        double way; // along the edge
        EDGE edge;
    };
    class CRow;

    SAMPLE Sample(const EDGE& edge, double way) const; // 0 at its upper end, 1 at the lower one
    void FillFace(FACE& face, int32_t y, CRow& row);
    void FindSteadyRows(FACE& face, int32_t y) const;
    void DrawLine(const FACE& line, int32_t y, CRow& row);

    const PIXELBOX area;
    const SIZE cell; // device pixels
    std::vector<VERTEX> vertices;
    std::vector<EDGE> edges;
    std::vector<FACE> faces, lines;
    std::vector<CROSSING> crossings; // of one face with one row
};
