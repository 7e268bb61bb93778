// An envelope: a grid of points over a rectangle, whose displaced points carry along whatever lies
// inside. Positions within a cell are whole 1024ths.
#pragma once

#include "geometry/geometry_types.h"

class CDocStream;

// Without cells only the rectangle is set; true when the mesh has a grid.
bool MeshInit(MESHWARP& mesh, const RECT& box, uint32_t cellsX, uint32_t cellsY, bool curved);
void MeshResetGrid(MESHWARP& mesh); // every grid point back to its place in the lattice
void MeshSetRect(MESHWARP& mesh, const RECT& box);
// More cells around the others, which stay as they are and go on straight there, though never to a
// point, until the box lies inside.
void MeshGrow(MESHWARP& mesh, const RECT& box);
void MeshMirror(MESHWARP& mesh, bool flipX, bool flipY);
bool MeshIsEqual(const MESHWARP& a, const MESHWARP& b);
bool MeshIsLattice(const MESHWARP& mesh, int32_t tolerance);
void MeshTransformGrid(MESHWARP& mesh, const AFFINEMATRIX& matrix);
void MeshMoveBy(MESHWARP& mesh, POINT offset); // with its rectangle

// The warp, then the matrix. A curved mesh with `refit` turns the shape into a fine polyline
// first, so that straight parts can bend.
void MeshWarpPoints(const MESHWARP& mesh, std::span<POINT> points, const AFFINEMATRIX& matrix);
void MeshWarpShape(const MESHWARP& mesh, SHAPEREC& shape, const AFFINEMATRIX& matrix, bool refit);

// The grid alone, for the cells that the mesh has.
bool MeshReadGrid(MESHWARP& mesh, CDocStream& stream);

uint32_t MeshStreamSize(const MESHWARP& mesh);
bool MeshRead(MESHWARP& mesh, CDocStream& stream);
bool MeshWrite(const MESHWARP& mesh, CDocStream& stream);
