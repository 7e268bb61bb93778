// The algebra of matrices and the mapping of points and rectangles. Each mapping asks once for the
// class of its matrix and then runs a loop without the terms that are zero or one.
#pragma once

#include "geometry/geometry_types.h"

class CDocStream;

enum XFORMCLASS : uint32_t {
    XFORM_IDENTITY = 0,
    XFORM_TRANSLATION = 1,
    XFORM_SCALE = 2,
    XFORM_SCALE_TRANSLATION = 3,
    XFORM_GENERAL = 4
};
// The finer classes of XformClassifyEx and XformClassifyMirror go on from XFORM_SCALE_TRANSLATION.
enum XFORMCLASSEX : uint32_t { XFORMEX_ROTATION = 4, XFORMEX_MIRROR = 5, XFORMEX_SHEAR = 6 };

// Terms that differ from the identity, exactly.
enum XFORMFLAG : uint32_t {
    XFORMFLAG_A = 0x01,
    XFORMFLAG_B = 0x02,
    XFORMFLAG_C = 0x04,
    XFORMFLAG_D = 0x08,
    XFORMFLAG_TX = 0x10,
    XFORMFLAG_TY = 0x20
};

// ---- the linear part ----
void XformLinearSetIdentity(LINEARMATRIX& matrix);
LINEARMATRIX XformLinearMultiply(const LINEARMATRIX& first, const LINEARMATRIX& second);
void XformLinearConcat(LINEARMATRIX& matrix, const LINEARMATRIX& next);
uint32_t XformLinearFlags(const LINEARMATRIX& matrix);
bool XformLinearIsIdentity(const LINEARMATRIX& matrix);
uint32_t XformLinearClassify(const LINEARMATRIX& matrix); // 0, 2 or 4
// The angle is the direction of the mapped x axis. XformLinearClassifyEx leaves it alone where the
// axes stay where they are.
uint32_t XformLinearClassifyEx(const LINEARMATRIX& matrix, ANGLE10& angle);
uint32_t XformLinearClassifyMirror(const LINEARMATRIX& matrix, ANGLE10& angle); // half turn: mirror
bool XformIsOrthogonal(const LINEARMATRIX& matrix, ANGLE10& angle);
bool XformIsOrthogonalLoose(const LINEARMATRIX& matrix, ANGLE10& angle);
double XformGetDeterminant(const LINEARMATRIX& matrix); // areas grow by so much; below 0: mirrored
bool XformIsSingular(const LINEARMATRIX& matrix);       // nothing leads back
LINEARMATRIX XformLinearInvert(const LINEARMATRIX& matrix); // a singular one comes back unchanged
void XformLinearRotate(LINEARMATRIX& matrix, double radians);
void XformLinearScale(LINEARMATRIX& matrix, double sx, double sy);
void XformLinearShear(LINEARMATRIX& matrix, double factor, bool horizontal);

void XformTransformVectors(const LINEARMATRIX& matrix, std::span<POINT> vectors);
void XformTransformDVectors(const LINEARMATRIX& matrix, std::span<DPOINT> vectors);
void XformTransformRectLinear(const LINEARMATRIX& matrix, RECT& box);
void XformTransformDRectLinear(const LINEARMATRIX& matrix, DRECT& box);
void XformInverseTransformVectors(const LINEARMATRIX& matrix, std::span<POINT> vectors);
void XformInverseTransformDVectors(const LINEARMATRIX& matrix, std::span<DPOINT> vectors);
void XformInverseTransformRectLinear(const LINEARMATRIX& matrix, RECT& box);
void XformInverseTransformDRectLinear(const LINEARMATRIX& matrix, DRECT& box);

// ---- the whole matrix ----
void XformSetIdentity(AFFINEMATRIX& matrix);
AFFINEMATRIX XformMultiply(const AFFINEMATRIX& first, const AFFINEMATRIX& second);
void XformConcat(AFFINEMATRIX& matrix, const AFFINEMATRIX& next);
uint32_t XformFlags(const AFFINEMATRIX& matrix);
bool XformIsIdentity(const AFFINEMATRIX& matrix);
bool XformHasTranslation(const AFFINEMATRIX& matrix);
uint32_t XformClassify(const AFFINEMATRIX& matrix); // an XFORMCLASS
uint32_t XformClassifyEx(const AFFINEMATRIX& matrix, ANGLE10& angle);
uint32_t XformClassifyMirror(const AFFINEMATRIX& matrix, ANGLE10& angle);
AFFINEMATRIX XformInvert(const AFFINEMATRIX& matrix);
void XformRotateAbout(AFFINEMATRIX& matrix, DPOINT centre, double radians);
void XformScaleAbout(AFFINEMATRIX& matrix, DPOINT centre, double sx, double sy);
void XformShearAbout(AFFINEMATRIX& matrix, DPOINT centre, double factor, bool horizontal);

// Rounded half away from zero and saturated.
void XformTransformPoints(const AFFINEMATRIX& matrix, std::span<POINT> points);
void XformTransformDPoints(const AFFINEMATRIX& matrix, std::span<DPOINT> points);
// The bounds of the mapped rectangle, left to right and top to bottom.
void XformTransformRect(const AFFINEMATRIX& matrix, RECT& box);
void XformTransformDRect(const AFFINEMATRIX& matrix, DRECT& box);
void XformInverseTransformPoints(const AFFINEMATRIX& matrix, std::span<POINT> points);
void XformInverseTransformDPoints(const AFFINEMATRIX& matrix, std::span<DPOINT> points);
void XformInverseTransformRect(const AFFINEMATRIX& matrix, RECT& box);
void XformInverseTransformDRect(const AFFINEMATRIX& matrix, DRECT& box);

// ---- stored form: a byte of XFORMFLAGs, then a double for each ----
uint32_t XformLinearStreamSize(const LINEARMATRIX& matrix);
bool XformLinearRead(LINEARMATRIX& matrix, CDocStream& stream);
bool XformLinearWrite(const LINEARMATRIX& matrix, CDocStream& stream);
uint32_t XformStreamSize(const AFFINEMATRIX& matrix);
bool XformRead(AFFINEMATRIX& matrix, CDocStream& stream);
bool XformWrite(const AFFINEMATRIX& matrix, CDocStream& stream);
