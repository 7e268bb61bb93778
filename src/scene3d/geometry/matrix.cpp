/*
 * Does the arithmetic of 4x3 transforms, whose left-out fourth column counts as 0, 0, 0, 1. The
 * inverse is put together from the determinant and the adjugate, and the turn about a free axis
 * from moves and turns about z and y. The turns change a matrix in place, translation row
 * included, so they act on a point in the order of the calls.
 */
#include "scene3d/geometry/matrix.h"

namespace
{

struct TURN {
    double cosine, sine;
};

// Results below 1e-15 become 0, because a rounded angle just misses the quarter turn: the cosine
// of pi / 2 comes out near 6e-17.
TURN GetTurn(double angle)
{
    constexpr double noise = 1e-15f;
    const auto settle = [](double value) { return std::fabs(value) < noise ? 0.0 : value; };
    return {settle(std::cos(angle)), settle(std::sin(angle))};
}

void Move(MATRIX4X3D& matrix, const VEC3F& point, double sign)
{
    matrix.m[9] += sign * point.x;
    matrix.m[10] += sign * point.y;
    matrix.m[11] += sign * point.z;
}

} // namespace

void S3dXformPoints(std::span<const VEC3F> points, const MATRIX4X3D& matrix, VEC3F* out)
{
    for (const VEC3F& point : points)
        *out++ = S3dXformPoint(point, matrix);
}

MATRIX4X3D S3dMatMultiply(const MATRIX4X3D& first, const MATRIX4X3D& then)
{
    MATRIX4X3D product;
    for (int row = 0; row < 4; ++row) {
        const double* const a = first.m + row * 3;
        for (int column = 0; column < 3; ++column) {
            const double* const b = then.m + column;
            // Row 3 is a point and takes on the second translation; the other rows are directions.
            // A move by 1 along x, then a doubling of x, gives 1 * 2 + 0 = 2.
            const double moved = row == 3 ? b[9] : 0;
            product.m[row * 3 + column] = a[0] * b[0] + a[1] * b[3] + a[2] * b[6] + moved;
        }
    }
    return product;
}

double S3dMatDeterminant(const MATRIX4X3D& matrix)
{
    const double* const m = matrix.m;
    return m[0] * (m[4] * m[8] - m[5] * m[7]) - m[1] * (m[3] * m[8] - m[5] * m[6]) +
           m[2] * (m[3] * m[7] - m[4] * m[6]);
}

MATRIX4X3D S3dMatAdjugate(const MATRIX4X3D& matrix)
{
    const double* const m = matrix.m;
    MATRIX4X3D out{{m[4] * m[8] - m[5] * m[7], m[2] * m[7] - m[1] * m[8], m[1] * m[5] - m[2] * m[4],
                    m[5] * m[6] - m[3] * m[8], m[0] * m[8] - m[2] * m[6], m[2] * m[3] - m[0] * m[5],
                    m[3] * m[7] - m[4] * m[6], m[1] * m[6] - m[0] * m[7],
                    m[0] * m[4] - m[1] * m[3]}};
    // The translation is undone through the adjugate too, so dividing all twelve elements by the
    // determinant is enough for the inverse.
    for (int column = 0; column < 3; ++column) {
        out.m[9 + column] =
            -(m[9] * out.m[column] + m[10] * out.m[3 + column] + m[11] * out.m[6 + column]);
    }
    return out;
}

bool S3dMatInvert(MATRIX4X3D& matrix)
{
    const double determinant = S3dMatDeterminant(matrix);
    // Put this way round, the test turns away NaN as well as 0.
    if (!(std::fabs(determinant) > 0)) return false;
    matrix = S3dMatAdjugate(matrix);
    for (double& element : matrix.m)
        element /= determinant;
    return true;
}

MATRIX4X3D S3dMatFromColumns(const VEC3F& a, const VEC3F& b, const VEC3F& c)
{
    return {{a.x, b.x, c.x, a.y, b.y, c.y, a.z, b.z, c.z, 0, 0, 0}};
}

void S3dMatScale(MATRIX4X3D& matrix, double sx, double sy, double sz, bool before)
{
    const double scale[3] = {sx, sy, sz};
    // Element 3, in row 1 and column 0, is multiplied by sy before the matrix but by sx after it.
    for (int i = 0; i < (before ? 9 : 12); ++i)
        matrix.m[i] *= scale[before ? i / 3 : i % 3];
}

void S3dMatRotateY(MATRIX4X3D& matrix, double angle)
{
    const auto [c, s] = GetTurn(angle);
    for (double* row = matrix.m; row != matrix.m + 12; row += 3) {
        const double x = row[0], z = row[2];
        row[0] = x * c + z * s;
        row[2] = z * c - x * s;
    }
}

void S3dMatRotateZ(MATRIX4X3D& matrix, double angle)
{
    const auto [c, s] = GetTurn(angle);
    for (double* row = matrix.m; row != matrix.m + 12; row += 3) {
        const double x = row[0], y = row[1];
        row[0] = x * c - y * s;
        row[1] = x * s + y * c;
    }
}

// The axis is laid along z for the turn.
void S3dMatRotateAboutAxis(MATRIX4X3D& matrix, const VEC3F& point, const VEC3F& axis, double angle)
{
    const double around = std::atan2(double(axis.y), double(axis.x));
    const double down = std::atan2(std::hypot(double(axis.x), double(axis.y)), double(axis.z));
    // The turn about z brings the axis into the xz plane and the one about y lays it on z; the
    // last two undo them in reverse order. For the axis (1, 0, 0), `around` is 0 and `down` is pi
    // / 2. The length of the axis doesn't matter.
    Move(matrix, point, -1);
    S3dMatRotateZ(matrix, -around);
    S3dMatRotateY(matrix, -down);
    S3dMatRotateZ(matrix, angle);
    S3dMatRotateY(matrix, down);
    S3dMatRotateZ(matrix, around);
    Move(matrix, point, 1);
}
