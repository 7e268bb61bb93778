// Angles in tenths of a degree, sines and cosines in 2.14 fixed point, and the roots and distances
// that curves need. Arcs, rotated glyphs and line ends come out alike on every machine.
#pragma once

#include "geometry/geometry_types.h"

inline constexpr int32_t kFixedOne = 16384; // 1.0 in 2.14 fixed point

ANGLE10 GeoAngleNormalize(ANGLE10 angle);                          // 0..3600: 3600 itself stays
ANGLE10 GeoAngleAdd(ANGLE10 a, ANGLE10 b);                         // 0..3599
ANGLE10 GeoAngleFold(ANGLE10 angle, uint32_t* quadrant = nullptr); // 0..900, quadrant 1..4
double GeoAngleToRadians(ANGLE10 angle);                           // above -pi, up to pi

int32_t GeoSinTenths(int32_t folded); // 0..900
int32_t GeoCos(ANGLE10 angle);
// The y component of the unit vector on the page, where y grows downward: negative for 900.
int32_t GeoSin(ANGLE10 angle);

int32_t GeoMulDivRound(int32_t a, int32_t b, int32_t c); // floor(a b / c + 0.5), saturated
int32_t GeoMulCos(ANGLE10 angle, int32_t value);
int32_t GeoMulSin(ANGLE10 angle, int32_t value);

// Direction of a vector, 0..3600; with radii, the parameter angle on that ellipse.
ANGLE10 GeoVectorAngle(int32_t dx, int32_t dy, int32_t rx = 1, int32_t ry = 1);
ANGLE10 GeoDirection(POINT from, POINT to, int32_t rx = 1, int32_t ry = 1);

uint32_t GeoSqrtFixed(uint32_t value); // 16.16 fixed point
int32_t GeoDistance(int32_t x1, int32_t y1, int32_t x2, int32_t y2);
int32_t GeoPointDistance(POINT a, POINT b);

// Roots of a t^2 + b t + c in 1/1024; a double root and none at all answer 0 and 0.
void GeoQuadraticRoots(double a, double b, double c, int32_t& t1, int32_t& t2);

// Turns points about a centre on a device whose pixels are aspectX by aspectY.
void GeoRotatePointsAbout(std::span<POINT> points, POINT centre, ANGLE10 angle, int32_t aspectX,
                          int32_t aspectY);
POINT GeoRotatePointAbout(POINT point, POINT centre, ANGLE10 angle, int32_t aspectX,
                          int32_t aspectY);
