// Angles turn counter-clockwise on a page whose y grows downward, and every function agrees on it.
#include "geometry/points/fixed_angles.h"

#include "geometry/point_text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

// Checks the fixed-point angle functions against hand-worked values, then against each other and
// against floating point. Angles are tenths of a degree and sines are scaled so that 16384 stands
// for one. An angle of 900 points to negative y, and the vector, rotation and product checks all
// build on that direction.
TEST(FixedAngles, SinesComeFromTheTableAndFollowThePage)
{
    struct {
        ANGLE10 angle;
        int32_t cosine, sine;
    } const cases[] = {
        {0, 16384, 0},     {300, 14189, -8192},  {900, 0, -16384},
        {1800, -16384, 0}, {2700, 0, 16384},     {3600, 16384, 0},
        {-900, 0, 16384},  {475, 11069, -12080}, {1325, -11069, -12080},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(GeoCos(c.angle), c.cosine) << c.angle;
        EXPECT_EQ(GeoSin(c.angle), c.sine) << c.angle;
    }
}

TEST(FixedAngles, NormalizeAddAndFold)
{
    EXPECT_EQ(GeoAngleNormalize(3600), 3600);
    EXPECT_EQ(GeoAngleNormalize(-1), 3599);
    EXPECT_EQ(GeoAngleAdd(3000, 900), 300);
    EXPECT_EQ(GeoAngleAdd(-1000, 100), 2700);
    // Past half a turn the result is negative: 2700 comes out as -900 tenths, about -1.57 radians.
    EXPECT_DOUBLE_EQ(GeoAngleToRadians(2700), -900 / 572.9577951);
    uint32_t quadrant;
    // Folding gives the distance to the horizontal axis, here 3600 - 2701 = 899, and the quadrant
    // counted from 1.
    EXPECT_EQ(GeoAngleFold(2701, &quadrant), 899);
    EXPECT_EQ(quadrant, 4u);
}

TEST(FixedAngles, VectorAnglesMatchTheSines)
{
    // The zero vector has angle 0, yet a direction just short of a full turn rounds to 3600, not
    // to 0. INT32_MIN has no positive counterpart in 32 bits, so taking its absolute value there
    // would overflow.
    struct {
        int32_t dx, dy;
        int angle;
    } const cases[] = {{100, 0, 0},       {0, -100, 900},    {-100, 0, 1800},
                       {0, 100, 2700},    {0, 0, 0},         {100, -100, 450},
                       {100000, 1, 3600}, {-100, 100, 2250}, {INT32_MIN, INT32_MIN, 1350}};
    for (const auto& c : cases)
        EXPECT_EQ(GeoVectorAngle(c.dx, c.dy), c.angle) << c.dx << ',' << c.dy;
    EXPECT_EQ(GeoVectorAngle(5, -5, 1, 0), 0);
    EXPECT_EQ(GeoVectorAngle(5, -5, 0, 1), 900);

    for (int angle = 0; angle < 3600; angle += 7) {
        const POINT far{GeoMulCos(ANGLE10(angle), 100000), GeoMulSin(ANGLE10(angle), 100000)};
        EXPECT_NEAR(GeoVectorAngle(far.x, far.y), angle, 1);
    }
}

TEST(FixedAngles, PointsTurnAboutTheirCentre)
{
    EXPECT_EQ(GeoRotatePointAbout({20, 10}, {10, 10}, 900, 1, 1), (POINT{10, 0}));
    EXPECT_EQ(GeoRotatePointAbout({20, 10}, {10, 10}, -900, 1, 1), (POINT{10, 20}));
    EXPECT_EQ(GeoRotatePointAbout({7, 8}, {10, 10}, 7200, 1, 1), (POINT{7, 8}));
    // Pixels twice as wide as high: ten across are twenty down.
    EXPECT_EQ(GeoRotatePointAbout({20, 10}, {10, 10}, 2700, 2, 1), (POINT{10, 30}));
    // Turned straight up, the point would lie about 3.04e9 above the centre, so y stops at the
    // limit.
    EXPECT_EQ(GeoRotatePointAbout({INT32_MAX, INT32_MIN}, {0, 0}, 450, 1, 1).y, INT32_MIN);
}

TEST(FixedAngles, ProductsAndDistancesRoundAndSaturate)
{
    EXPECT_EQ(GeoMulDivRound(3, 5, 2), 8);
    // Halves go up, not away from zero: -7.5 becomes -7, as 7.5 becomes 8.
    EXPECT_EQ(GeoMulDivRound(-3, 5, 2), -7);
    EXPECT_EQ(GeoMulDivRound(INT32_MAX, -4, 2), INT32_MIN);
    EXPECT_EQ(GeoDistance(0, 0, 1, 2), 2);
    EXPECT_EQ(GeoDistance(INT32_MIN, 0, INT32_MAX, 0), INT32_MAX);
    // The root has 16 fraction bits and is cut off: 1.41421 * 65536 = 92681.9 gives 92681.
    EXPECT_EQ(GeoSqrtFixed(2), 0x16A09u);
    EXPECT_EQ(GeoSqrtFixed(65536), 0x1000000u);

    std::mt19937 random(1);
    for (int i = 0; i < 1000; ++i) {
        const int32_t dx = int32_t(random() % 2000000), dy = int32_t(random() % 2000000);
        // The root of a whole number is never exactly a half, so the two ways of rounding cannot
        // differ over ties.
        EXPECT_EQ(GeoDistance(-dx, 5, 0, 5 - dy), int32_t(std::lround(std::hypot(dx, dy))));
    }
}

TEST(FixedAngles, QuadraticRootsIn1024ths)
{
    int32_t t1, t2;
    GeoQuadraticRoots(1, -1, 0.25, t1, t2); // a double root is none
    EXPECT_EQ(t1, 0);
    EXPECT_EQ(t2, 0);
    // The roots 0.75 and 0.25 come back times 1024, the larger one first.
    GeoQuadraticRoots(8, -8, 1.5, t1, t2);
    EXPECT_EQ(t1, 768);
    EXPECT_EQ(t2, 256);
    GeoQuadraticRoots(0, 4, -1, t1, t2);
    EXPECT_EQ(t1, 256);
    GeoQuadraticRoots(1e-300, 4, 1, t1, t2); // far outside 32 bits
    EXPECT_EQ(t2, INT32_MIN);
}
