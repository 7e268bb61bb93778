// Matrix algebra, classes, mapping and the stored form.
#include "geometry/transforms/affine_matrix.h"

#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/rounding.h"
#include "storage/stream/document_stream.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace
{

// This is the gap between 1 and the next larger double, so hardly more than an exact 1 or 0
// passes.
constexpr double kTiny = 2.220446049250313e-16; // what counts as nothing when a path is chosen
// With b at 1e-7 a matrix takes the general path, yet is still named as if its axes were aligned.
constexpr double kSlight = 5e-7;                // and when the kind of a transform is named

uint32_t FlagIf(bool differs, XFORMFLAG flag)
{
    return differs ? uint32_t(flag) : 0;
}

bool IsZero(double value, double tolerance)
{
    // Both limits belong to the range. NaN fails the comparisons and so counts as different from
    // zero.
    return value >= -tolerance && value <= tolerance;
}

uint32_t WithTranslation(const AFFINEMATRIX& matrix, uint32_t linearClass)
{
    // Relies on the order of the class values: each translated class directly follows its plain
    // one. Classes above XFORM_SCALE are returned as they are, so for them a translation does not
    // show in the result.
    const bool moves = linearClass <= XFORM_SCALE && XformHasTranslation(matrix);
    return moves ? linearClass + 1 : linearClass;
}

bool IsOrthogonal(const LINEARMATRIX& matrix, ANGLE10& angle, int tolerance)
{
    // The vectors are long because they are mapped to whole numbers: half a unit in 100000 turns
    // them by far less than a tenth of a degree.
    POINT axes[] = {{100000, 0}, {0, 100000}};
    XformTransformVectors(matrix, axes);
    // Set whatever the answer is, so callers also find the direction of the first axis here after
    // false.
    angle = GeoVectorAngle(axes[0].x, axes[0].y);
    int between = GeoVectorAngle(axes[1].x, axes[1].y) - angle;
    // Angles are tenths of a degree; this brings the difference into 0 to 3599.
    if (between < 0) between += 3600;
    // A turn keeps the second axis 270 degrees on from the first. Mirroring makes that 90 degrees,
    // or 900, and fails. Lengths are not compared, so unequal scales pass as long as the axes stay
    // perpendicular.
    return std::abs(between - 2700) <= tolerance;
}

bool IsAxisAligned(const LINEARMATRIX& matrix)
{
    return IsZero(matrix.b, kSlight) && IsZero(matrix.c, kSlight);
}

// Does an operation about a centre: the centre becomes the origin while `next` is appended.
void ConcatAbout(AFFINEMATRIX& matrix, DPOINT centre, const LINEARMATRIX& next)
{
    // The centre is given in the coordinates that the matrix maps to. Scaling the identity by 2
    // about (10, 0) takes tx from -10 to -20 and back up to -10, so x = 10 maps to 20 - 10 = 10
    // and stays in place.
    matrix.tx -= centre.x;
    matrix.ty -= centre.y;
    XformConcat(matrix, {next.a, next.b, next.c, next.d, 0, 0});
    matrix.tx += centre.x;
    matrix.ty += centre.y;
}

LINEARMATRIX Rotation(double radians)
{
    const double sine = std::sin(radians), cosine = std::cos(radians);
    // A quarter turn takes (1, 0) to (0, -1), which is counter-clockwise where y grows downwards.
    return {cosine, -sine, sine, cosine};
}

LINEARMATRIX Shear(double factor, bool horizontal)
{
    // With a factor of 0.5 the horizontal shear takes (0, 10) to (-5, 10), and the vertical one
    // takes (10, 0) to (10, 5). The signs differ.
    return horizontal ? LINEARMATRIX{1, 0, -factor, 1} : LINEARMATRIX{1, factor, 0, 1};
}

// The bounds of the four mapped corners.
template <class Point, class Rect, class Map> void MapCorners(Rect& box, const Map& map)
{
    // All four are needed, as a turn or a shear can make any of them the outermost.
    Point corners[] = {
        {box.left, box.top}, {box.right, box.top}, {box.left, box.bottom}, {box.right, box.bottom}};
    map(std::span<Point>(corners));
    // Starts from a mapped corner, not from zero, which would pull the origin into the box. The
    // result has left <= right and top <= bottom, even if the matrix mirrors.
    box = {corners[0].x, corners[0].y, corners[0].x, corners[0].y};
    for (const Point& corner : corners) {
        box.left = std::min(box.left, corner.x);
        box.top = std::min(box.top, corner.y);
        box.right = std::max(box.right, corner.x);
        box.bottom = std::max(box.bottom, corner.y);
    }
}

// The terms in their stored order, which is that of their flags.
bool ReadTerms(std::span<double* const> terms, CDocStream& stream)
{
    uint8_t flags;
    if (!stream.ReadValue(flags)) return false;
    for (size_t i = 0; i < terms.size(); ++i) {
        // Bit i stands for terms[i]. A term without its bit keeps the value it had, so callers set
        // the matrix to the identity first.
        if ((flags >> i & 1) && !stream.ReadValue(*terms[i])) return false;
    }
    return true;
}

bool WriteTerms(std::span<const double> terms, uint32_t flags, CDocStream& stream)
{
    if (!stream.WriteValue(uint8_t(flags))) return false;
    for (size_t i = 0; i < terms.size(); ++i) {
        // The same order and the same bits as in ReadTerms; a term that is left out takes no
        // space.
        if ((flags >> i & 1) && !stream.WriteValue(terms[i])) return false;
    }
    return true;
}

uint32_t TermsSize(uint32_t flags)
{
    // One byte of flags and 8 for each term: 1 for the identity, 17 for a scale in both
    // directions, 49 when all six terms are stored.
    return 1 + uint32_t(sizeof(double)) * uint32_t(std::popcount(flags));
}

} // namespace

// ---- the linear part ----

void XformLinearSetIdentity(LINEARMATRIX& matrix)
{
    // The default values of the members are those of the identity. The read functions below rely
    // on that too.
    matrix = {};
}

LINEARMATRIX XformLinearMultiply(const LINEARMATRIX& first, const LINEARMATRIX& second)
{
    // Vectors are rows, so `first` acts before `second`; swapping them gives another transform in
    // general.
    return {first.a * second.a + first.b * second.c, first.a * second.b + first.b * second.d,
            first.c * second.a + first.d * second.c, first.c * second.b + first.d * second.d};
}

void XformLinearConcat(LINEARMATRIX& matrix, const LINEARMATRIX& next)
{
    // The product is complete before it is assigned, so `next` may be `matrix` itself.
    matrix = XformLinearMultiply(matrix, next);
}

uint32_t XformLinearFlags(const LINEARMATRIX& matrix)
{
    // Compared exactly, unlike in the classifications: the stored form leaves out the unflagged
    // terms, and even a slight difference has to survive it.
    return FlagIf(matrix.a != 1, XFORMFLAG_A) | FlagIf(matrix.b != 0, XFORMFLAG_B) |
           FlagIf(matrix.c != 0, XFORMFLAG_C) | FlagIf(matrix.d != 1, XFORMFLAG_D);
}

bool XformLinearIsIdentity(const LINEARMATRIX& matrix)
{
    return XformLinearFlags(matrix) == 0;
}

uint32_t XformLinearClassify(const LINEARMATRIX& matrix)
{
    // Any cross term calls for the full formula, also in a plain quarter turn. Negative factors
    // without cross terms count as a scale here.
    if (!IsZero(matrix.c, kTiny) || !IsZero(matrix.b, kTiny)) return XFORM_GENERAL;
    const bool scales = !IsZero(matrix.a - 1, kTiny) || !IsZero(matrix.d - 1, kTiny);
    return scales ? XFORM_SCALE : XFORM_IDENTITY;
}

uint32_t XformLinearClassifyEx(const LINEARMATRIX& matrix, ANGLE10& angle)
{
    const bool aligned = IsAxisAligned(matrix);
    // Negative factors go on to the test below: a half turn, with a = d = -1, is named a rotation,
    // while a = -1 with d = 1 fails there and is named a mirror. On this early way out `angle` is
    // not written.
    if (aligned && matrix.a >= 0 && matrix.d >= 0) {
        const bool scales = !IsZero(matrix.a - 1, kSlight) || !IsZero(matrix.d - 1, kSlight);
        return scales ? XFORM_SCALE : XFORM_IDENTITY;
    }
    if (XformIsOrthogonalLoose(matrix, angle)) return XFORMEX_ROTATION;
    return aligned ? XFORMEX_MIRROR : XFORMEX_SHEAR;
}

uint32_t XformLinearClassifyMirror(const LINEARMATRIX& matrix, ANGLE10& angle)
{
    // XformLinearClassifyEx leaves the angle alone for scales and the identity, so it needs a
    // value beforehand.
    angle = 0;
    // Asked before the rotation test, so that here a half turn counts as a mirror, with angle 0.
    if (IsAxisAligned(matrix) && (matrix.a < 0 || matrix.d < 0)) return XFORMEX_MIRROR;
    return XformLinearClassifyEx(matrix, angle);
}

bool XformIsOrthogonal(const LINEARMATRIX& matrix, ANGLE10& angle)
{
    // Off by a tenth of a degree at most; the loose test below allows two tenths.
    return IsOrthogonal(matrix, angle, 1);
}

bool XformIsOrthogonalLoose(const LINEARMATRIX& matrix, ANGLE10& angle)
{
    return IsOrthogonal(matrix, angle, 2);
}

double XformGetDeterminant(const LINEARMATRIX& matrix)
{
    // Negative for a matrix that mirrors, 0 for one that flattens the plane to a line or a point.
    return matrix.a * matrix.d - matrix.b * matrix.c;
}

bool XformIsSingular(const LINEARMATRIX& matrix)
{
    // The limit is absolute, not relative to the terms: a uniform scale by 1e-8 has the
    // determinant 1e-16 and counts as singular.
    return IsZero(XformGetDeterminant(matrix), kTiny);
}

LINEARMATRIX XformLinearInvert(const LINEARMATRIX& matrix)
{
    const double determinant = XformGetDeterminant(matrix);
    // A singular matrix comes back unchanged, so the inverse mappings below then map forwards.
    // Where that matters, ask XformIsSingular first.
    if (IsZero(determinant, kTiny)) return matrix;
    const double scale = 1 / determinant;
    return {matrix.d * scale, -matrix.b * scale, -matrix.c * scale, matrix.a * scale};
}

void XformLinearRotate(LINEARMATRIX& matrix, double radians)
{
    // The turn is appended: it acts after what the matrix already does. Scaling and shearing below
    // work the same way.
    XformLinearConcat(matrix, Rotation(radians));
}

void XformLinearScale(LINEARMATRIX& matrix, double sx, double sy)
{
    XformLinearConcat(matrix, {sx, 0, 0, sy});
}

void XformLinearShear(LINEARMATRIX& matrix, double factor, bool horizontal)
{
    XformLinearConcat(matrix, Shear(factor, horizontal));
}

void XformTransformVectors(const LINEARMATRIX& matrix, std::span<POINT> vectors)
{
    const auto [a, b, c, d] = matrix;
    // The class picks the cheapest formula. For the identity neither branch runs, and the vectors
    // stay untouched.
    const uint32_t kind = XformLinearClassify(matrix);
    if (kind == XFORM_SCALE) {
        for (POINT& v : vectors)
            v = {GeoRound(v.x * a), GeoRound(v.y * d)};
    } else if (kind == XFORM_GENERAL) {
        // Both results are computed before `v` is assigned, so the second still sees the old x.
        for (POINT& v : vectors)
            v = {GeoRound(v.y * c + v.x * a), GeoRound(v.y * d + v.x * b)};
    }
}

void XformTransformDVectors(const LINEARMATRIX& matrix, std::span<DPOINT> vectors)
{
    const auto [a, b, c, d] = matrix;
    const uint32_t kind = XformLinearClassify(matrix);
    if (kind == XFORM_SCALE) {
        for (DPOINT& v : vectors)
            v = {v.x * a, v.y * d};
    } else if (kind == XFORM_GENERAL) {
        for (DPOINT& v : vectors)
            v = {v.y * c + v.x * a, v.y * d + v.x * b};
    }
}

void XformTransformRectLinear(const LINEARMATRIX& matrix, RECT& box)
{
    // The box comes back exactly as given, so one with swapped edges is not put in order here, as
    // it is by any other matrix.
    if (XformLinearClassify(matrix) == XFORM_IDENTITY) return;
    MapCorners<POINT>(box, [&](auto corners) { XformTransformVectors(matrix, corners); });
}

void XformTransformDRectLinear(const LINEARMATRIX& matrix, DRECT& box)
{
    if (XformLinearClassify(matrix) == XFORM_IDENTITY) return;
    MapCorners<DPOINT>(box, [&](auto corners) { XformTransformDVectors(matrix, corners); });
}

void XformInverseTransformVectors(const LINEARMATRIX& matrix, std::span<POINT> vectors)
{
    // The matrix is inverted on every call, so it pays to pass many vectors at once.
    XformTransformVectors(XformLinearInvert(matrix), vectors);
}

void XformInverseTransformDVectors(const LINEARMATRIX& matrix, std::span<DPOINT> vectors)
{
    XformTransformDVectors(XformLinearInvert(matrix), vectors);
}

void XformInverseTransformRectLinear(const LINEARMATRIX& matrix, RECT& box)
{
    XformTransformRectLinear(XformLinearInvert(matrix), box);
}

void XformInverseTransformDRectLinear(const LINEARMATRIX& matrix, DRECT& box)
{
    XformTransformDRectLinear(XformLinearInvert(matrix), box);
}

// ---- the whole matrix ----

void XformSetIdentity(AFFINEMATRIX& matrix)
{
    matrix = {};
}

AFFINEMATRIX XformMultiply(const AFFINEMATRIX& first, const AFFINEMATRIX& second)
{
    // The translation of `first` still goes through `second`: moving by (10, 0) and then scaling
    // by 2 gives tx = 20.
    const LINEARMATRIX linear = XformLinearMultiply(first, second);
    return {linear.a,
            linear.b,
            linear.c,
            linear.d,
            first.tx * second.a + first.ty * second.c + second.tx,
            first.tx * second.b + first.ty * second.d + second.ty};
}

void XformConcat(AFFINEMATRIX& matrix, const AFFINEMATRIX& next)
{
    matrix = XformMultiply(matrix, next);
}

uint32_t XformFlags(const AFFINEMATRIX& matrix)
{
    return XformLinearFlags(matrix) | FlagIf(matrix.tx != 0, XFORMFLAG_TX) |
           FlagIf(matrix.ty != 0, XFORMFLAG_TY);
}

bool XformIsIdentity(const AFFINEMATRIX& matrix)
{
    // Exact, so a matrix can fail this and still be classified as XFORM_IDENTITY.
    return XformFlags(matrix) == 0;
}

bool XformHasTranslation(const AFFINEMATRIX& matrix)
{
    return matrix.tx != 0 || matrix.ty != 0;
}

uint32_t XformClassify(const AFFINEMATRIX& matrix)
{
    // A general matrix stays XFORM_GENERAL with or without a translation.
    return WithTranslation(matrix, XformLinearClassify(matrix));
}

uint32_t XformClassifyEx(const AFFINEMATRIX& matrix, ANGLE10& angle)
{
    return WithTranslation(matrix, XformLinearClassifyEx(matrix, angle));
}

uint32_t XformClassifyMirror(const AFFINEMATRIX& matrix, ANGLE10& angle)
{
    return WithTranslation(matrix, XformLinearClassifyMirror(matrix, angle));
}

AFFINEMATRIX XformInvert(const AFFINEMATRIX& matrix)
{
    const auto [a, b, c, d] = XformLinearInvert(matrix);
    // The translation is undone in the inverse's own scale. For a scale by 2 with tx = 10 the
    // inverse has a = 0.5 and tx = -5, so 3 maps to 16, and 16 back to 8 - 5 = 3.
    return {a, b, c, d, -(matrix.tx * a + matrix.ty * c), -(matrix.tx * b + matrix.ty * d)};
}

void XformRotateAbout(AFFINEMATRIX& matrix, DPOINT centre, double radians)
{
    ConcatAbout(matrix, centre, Rotation(radians));
}

void XformScaleAbout(AFFINEMATRIX& matrix, DPOINT centre, double sx, double sy)
{
    ConcatAbout(matrix, centre, {sx, 0, 0, sy});
}

void XformShearAbout(AFFINEMATRIX& matrix, DPOINT centre, double factor, bool horizontal)
{
    ConcatAbout(matrix, centre, Shear(factor, horizontal));
}

void XformTransformPoints(const AFFINEMATRIX& matrix, std::span<POINT> points)
{
    const double a = matrix.a, b = matrix.b, c = matrix.c, d = matrix.d;
    const double tx = matrix.tx, ty = matrix.ty;
    switch (XformClassify(matrix)) {
    case XFORM_TRANSLATION:
        // The offset is rounded once for all points, so they keep their exact distances from each
        // other.
        GeoOffsetPoints(points, GeoRound(tx), GeoRound(ty));
        break;
    case XFORM_SCALE:
        for (POINT& p : points)
            p = {GeoRound(p.x * a), GeoRound(p.y * d)};
        break;
    case XFORM_SCALE_TRANSLATION:
        // The translation is added before rounding, so there is one rounding error and not two.
        for (POINT& p : points)
            p = {GeoRound(p.x * a + tx), GeoRound(p.y * d + ty)};
        break;
    case XFORM_GENERAL:
        for (POINT& p : points)
            p = {GeoRound(p.y * c + p.x * a + tx), GeoRound(p.y * d + p.x * b + ty)};
        break;
    }
}

void XformTransformDPoints(const AFFINEMATRIX& matrix, std::span<DPOINT> points)
{
    // Does the linear part without rounding; the translation, which vectors do not have, follows
    // separately.
    XformTransformDVectors(matrix, points);
    if (!XformHasTranslation(matrix)) return;
    for (DPOINT& p : points)
        p = {p.x + matrix.tx, p.y + matrix.ty};
}

void XformTransformRect(const AFFINEMATRIX& matrix, RECT& box)
{
    // There is no way out for the identity here, so the edges are put in order by every matrix.
    MapCorners<POINT>(box, [&](auto corners) { XformTransformPoints(matrix, corners); });
}

void XformTransformDRect(const AFFINEMATRIX& matrix, DRECT& box)
{
    MapCorners<DPOINT>(box, [&](auto corners) { XformTransformDPoints(matrix, corners); });
}

void XformInverseTransformPoints(const AFFINEMATRIX& matrix, std::span<POINT> points)
{
    XformTransformPoints(XformInvert(matrix), points);
}

void XformInverseTransformDPoints(const AFFINEMATRIX& matrix, std::span<DPOINT> points)
{
    XformTransformDPoints(XformInvert(matrix), points);
}

void XformInverseTransformRect(const AFFINEMATRIX& matrix, RECT& box)
{
    XformTransformRect(XformInvert(matrix), box);
}

void XformInverseTransformDRect(const AFFINEMATRIX& matrix, DRECT& box)
{
    XformTransformDRect(XformInvert(matrix), box);
}

// ---- stored form ----

uint32_t XformLinearStreamSize(const LINEARMATRIX& matrix)
{
    // Uses the same flags as the writer, so size and output agree.
    return TermsSize(XformLinearFlags(matrix));
}

bool XformLinearRead(LINEARMATRIX& matrix, CDocStream& stream)
{
    // Terms without a flag are not in the stream and have to be those of the identity. After a
    // failure the matrix holds the terms read so far.
    matrix = {};
    double* const terms[] = {&matrix.a, &matrix.b, &matrix.c, &matrix.d};
    return ReadTerms(terms, stream);
}

bool XformLinearWrite(const LINEARMATRIX& matrix, CDocStream& stream)
{
    const double terms[] = {matrix.a, matrix.b, matrix.c, matrix.d};
    return WriteTerms(terms, XformLinearFlags(matrix), stream);
}

uint32_t XformStreamSize(const AFFINEMATRIX& matrix)
{
    return TermsSize(XformFlags(matrix));
}

bool XformRead(AFFINEMATRIX& matrix, CDocStream& stream)
{
    matrix = {};
    // The first four are in the order of the linear form, and tx and ty take the next two flags.
    // XformWrite has to list them in the same order.
    double* const terms[] = {&matrix.a, &matrix.b, &matrix.c, &matrix.d, &matrix.tx, &matrix.ty};
    return ReadTerms(terms, stream);
}

bool XformWrite(const AFFINEMATRIX& matrix, CDocStream& stream)
{
    const double terms[] = {matrix.a, matrix.b, matrix.c, matrix.d, matrix.tx, matrix.ty};
    return WriteTerms(terms, XformFlags(matrix), stream);
}
