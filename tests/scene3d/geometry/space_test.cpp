// Matrices, boxes and flat polygons: what everything in a scene is placed and measured with.
#include "scene3d/geometry/bounds.h"
#include "scene3d/geometry/flat_polygons.h"

#include <gtest/gtest.h>

#include <numbers>
#include <vector>

namespace
{

// Checks the matrix, box and polygon functions against results that can be worked out by hand.
// Points are rows multiplied from the left, which decides the order of factors and puts the shift
// into the last three of the twelve numbers. Whole results are compared exactly, and those that go
// through roots, sines or a division within a small tolerance.
constexpr double kQuarter = std::numbers::pi / 2;

MATRIX4X3D Shift(double x, double y, double z)
{
    return {{1, 0, 0, 0, 1, 0, 0, 0, 1, x, y, z}};
}

TEST(SpaceMatrix, TurnsByQuartersExactly)
{
    MATRIX4X3D aroundY, aroundZ;
    S3dMatRotateY(aroundY, kQuarter);
    S3dMatRotateZ(aroundZ, kQuarter);
    EXPECT_EQ(S3dXformPoint({1, 2, 3}, aroundY), (VEC3F{3, 2, -1}));
    EXPECT_EQ(S3dXformPoint({1, 2, 3}, aroundZ), (VEC3F{-2, 1, 3}));
}

TEST(SpaceMatrix, AppliesTheFirstFactorFirst)
{
    MATRIX4X3D turn;
    S3dMatRotateZ(turn, kQuarter);
    EXPECT_EQ(S3dXformPoint({}, S3dMatMultiply(Shift(1, 2, 3), turn)), (VEC3F{-2, 1, 3}));
    EXPECT_EQ(S3dXformPoint({}, S3dMatMultiply(turn, Shift(1, 2, 3))), (VEC3F{1, 2, 3}));

    // With true the scale comes before the shift already there, so x is 1 * 2 + 1 = 3; with false
    // it comes after, and x is (1 + 1) * 2 = 4.
    MATRIX4X3D before = Shift(1, 2, 3), after = Shift(1, 2, 3);
    S3dMatScale(before, 2, 3, 4, true);
    S3dMatScale(after, 2, 3, 4, false);
    EXPECT_EQ(S3dXformPoint({1, 1, 1}, before), (VEC3F{3, 5, 7}));
    EXPECT_EQ(S3dXformPoint({1, 1, 1}, after), (VEC3F{4, 9, 16}));
}

TEST(SpaceMatrix, GoesBackThroughItsInverse)
{
    MATRIX4X3D matrix{{2, 1, 0, -1, 3, 0.5, 0, 1, -2, 10, -20, 30}};
    // This gives (10, -10, 25). It is taken before the next step, which overwrites the matrix with
    // its inverse.
    const VEC3F there = S3dXformPoint({1, 2, 3}, matrix);
    ASSERT_TRUE(S3dMatInvert(matrix));
    const VEC3F back = S3dXformPoint(there, matrix);
    EXPECT_NEAR(back.x, 1, 1e-5);
    EXPECT_NEAR(back.y, 2, 1e-5);
    EXPECT_NEAR(back.z, 3, 1e-5);

    // The third row is zero, so depth is lost and nothing can bring it back. The refusal must
    // leave the matrix as it was.
    MATRIX4X3D flat{{1, 0, 0, 0, 1, 0, 0, 0, 0, 5, 6, 7}};
    EXPECT_FALSE(S3dMatInvert(flat));
    EXPECT_EQ(flat.m[9], 5);
}

TEST(SpaceMatrix, TurnsAboutAnyAxis)
{
    // A third of a turn about the diagonal through (1, 0, 0) exchanges the axes.
    MATRIX4X3D matrix;
    // The axis need not have unit length. Seen from (1, 0, 0), the point is (1, 0, 0), which turns
    // into (0, 1, 0) and so ends at (1, 1, 0).
    S3dMatRotateAboutAxis(matrix, {1, 0, 0}, {1, 1, 1}, 2 * std::numbers::pi / 3);
    const VEC3F turned = S3dXformPoint({2, 0, 0}, matrix);
    EXPECT_NEAR(turned.x, 1, 1e-6);
    EXPECT_NEAR(turned.y, 1, 1e-6);
    EXPECT_NEAR(turned.z, 0, 1e-6);
}

TEST(SpaceMatrix, KeepsNormalsUprightUnderUnevenScales)
{
    MATRIX4X3D matrix;
    S3dMatScale(matrix, 1, 4, 1, true);
    S3dMatRotateZ(matrix, 0.3);
    const VEC3F edge = S3dVecSubtract(S3dXformPoint({1, -1, 0}, matrix), S3dXformPoint({}, matrix));
    // Normals are carried by the inverse, so the edge has to be taken first. Under the scale alone
    // the edge becomes (1, -4, 0); the normal (1, 4, 0) would give -15, while (1, 0.25, 0) gives
    // 0.
    S3dMatInvert(matrix);
    EXPECT_NEAR(S3dVecDot(edge, S3dXformNormal({1, 1, 0}, matrix)), 0, 1e-6);
}

TEST(SpaceBounds, HoldWhatWasPutIn)
{
    S3DBOUNDS box;
    S3dBoundsAddPoint(box, {1, 2, 3}); // both its least and its largest point
    EXPECT_EQ(box, (S3DBOUNDS{{1, 2, 3}, {}, {1, 2, 3}}));
    S3dBoundsUnion(box, {{-1, 5, 0}, {}, {0, 6, 1}});
    EXPECT_EQ(box, (S3DBOUNDS{{-1, 2, 0}, {}, {1, 6, 3}}));
}

TEST(SpaceBounds, FollowAMatrix)
{
    S3DBOUNDS box{{-1, -1, -1}, {9, 9, 9}, {1, 1, 1}};
    S3dBoundsTransform(box, {{2, 0, 0, 0, 1, 0, 0, 0, 1, 5, 0, 0}});
    EXPECT_EQ(box, (S3DBOUNDS{{3, -1, -1}, {}, {7, 1, 1}}));

    MATRIX4X3D turn;
    S3dMatRotateZ(turn, kQuarter);
    S3dBoundsTransform(box, turn);
    EXPECT_EQ(box, (S3DBOUNDS{{-1, 3, -1}, {}, {1, 7, 1}}));
}

TEST(FlatPolygons, TellTheirDirectionAndWhatLiesInside)
{
    const std::vector<VEC3F> square{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    EXPECT_EQ(S3dSignedArea(square), 1);
    EXPECT_EQ(S3dSignedArea(std::vector(square.rbegin(), square.rend())), -1);

    const std::span<const VEC3F> polygon = square;
    EXPECT_TRUE(S3dPointInPolygon(polygon, {0.25, 0.5}));
    // The edge at x = 1 is 0.75 to the right; the one to the left, only 0.25 away, must not count.
    EXPECT_EQ(S3dNearestCrossing(polygon, {0.25, 0.5}), 0.75);
    for (const DPOINT outside : {DPOINT{2, 0.5}, {-1, 0.5}, {0.5, 2}, {0.5, -0.1}}) {
        EXPECT_FALSE(S3dPointInPolygon(polygon, outside)) << outside.x << ", " << outside.y;
    }
}

} // namespace
