// The engine's geometric primitive: made, measured, transformed, stored. A shape is a value; copy,
// assign and move it as it stands. Kinds that only a file can name are ignored by every operation.
#pragma once

#include "geometry/geometry_types.h"

class CDocStream;

SHAPEREC ShapeInitArc(const ARCREC& arc);
SHAPEREC ShapeInitPoints(SHAPEKIND kind, std::span<const POINT> points, bool closed,
                         uint32_t degree = 0, uint32_t splineMode = 0);
SHAPEREC ShapeInitBox(SHAPEKIND kind, const RECT& box);
SHAPEREC ShapeInitSpline(SHAPEKIND kind, std::span<const POINT> points, bool closed,
                         uint32_t splineParameter, uint32_t splineMode);
SHAPEREC ShapeInitRoundRect(const RECT& box, POINT corner); // a plain one for a corner without size

// A shape becomes another figure; fields that the figure has no use for stay. The points may be the
// shape's own.
void ShapeSetArc(SHAPEREC& shape, const ARCREC& arc);
void ShapeSetBezier(SHAPEREC& shape, std::span<const POINT> points, bool closed, uint32_t degree);
void ShapeSetCurve(SHAPEREC& shape, std::span<const POINT> points, bool closed,
                   uint32_t splineMode);
void ShapeSetEllipse(SHAPEREC& shape, const RECT& box);
void ShapeSetPolyline(SHAPEREC& shape, std::span<const POINT> points, bool closed);
void ShapeSetSpline(SHAPEREC& shape, std::span<const POINT> points, bool closed,
                    uint32_t splineParameter, uint32_t splineMode);
void ShapeSetRect(SHAPEREC& shape, const RECT& box);
void ShapeSetRoundRect(SHAPEREC& shape, const RECT& box, POINT corner);
bool ShapeSetRotatedPoints(SHAPEREC& shape, std::span<const POINT> pattern, POINT centre,
                           uint32_t copies, bool smooth); // false: the figure has no points
void ShapeSetRegularPolygon(SHAPEREC& shape, POINT centre, POINT corner, uint32_t corners,
                            bool around);
void ShapeSetStar(SHAPEREC& shape, POINT centre, POINT corner, uint32_t corners,
                  int32_t innerRadius);

// Widen the rectangle, which starts as kEmptyRect: exactly, or by the box or the control points.
void ShapeGetBounds(const SHAPEREC& shape, RECT& bounds);
void ShapeGetCoarseBounds(const SHAPEREC& shape, RECT& bounds);
LINEENDS ShapeGetLineEnds(const SHAPEREC& shape); // none for a closed shape

void ShapeTransform(SHAPEREC& shape, const AFFINEMATRIX& matrix);
// By the matrix, then by the meshes; `refit` lets curved meshes bend straight lines.
void ShapeTransformByEntry(SHAPEREC& shape, const XFORMENTRY& entry, bool refit);

uint32_t ShapeStreamSize(const SHAPEREC& shape);
bool ShapeRead(SHAPEREC& shape, CDocStream& stream); // without points after a failure
bool ShapeWrite(const SHAPEREC& shape, CDocStream& stream);
