// Order, classes, rounding and the stored form of matrices.
#include "geometry/transforms/affine_matrix.h"

#include "geometry/memory_stream.h"
#include "geometry/point_text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

namespace
{

const AFFINEMATRIX kMoved(1, 0, 0, 1, 10, 0);
const AFFINEMATRIX kDoubled(2, 0, 0, 2, 0, 0);

std::string Map(const AFFINEMATRIX& matrix, std::vector<POINT> points)
{
    XformTransformPoints(matrix, points);
    return PointText(points);
}

std::string MapRect(const AFFINEMATRIX& matrix, RECT box)
{
    XformTransformRect(matrix, box);
    return RectText(box);
}

} // namespace

TEST(AffineMatrix, TheFirstFactorActsFirst)
{
    // 0 is moved to 10 and doubled to 20; the other way round it stays 0 and then moves to 10.
    EXPECT_EQ(Map(XformMultiply(kMoved, kDoubled), {{0, 0}}), "20,0");
    EXPECT_EQ(Map(XformMultiply(kDoubled, kMoved), {{0, 0}}), "10,0");
}

TEST(AffineMatrix, OperationsLeaveTheirCentreInPlace)
{
    AFFINEMATRIX turned;
    XformRotateAbout(turned, {10, 10}, std::acos(-1.0) / 2); // +x toward the top of the page
    EXPECT_EQ(Map(turned, {{10, 10}, {20, 10}}), "10,10 10,0");
    // The scaling comes after what the matrix already does: 1,10 is first moved to 11,10 and then
    // lies one unit from the centre, which becomes three.
    AFFINEMATRIX scaled = kMoved;
    XformScaleAbout(scaled, {10, 10}, 3, 1);
    EXPECT_EQ(Map(scaled, {{0, 10}, {1, 10}}), "10,10 13,10");
    AFFINEMATRIX sheared;
    // Here x changes by -2 for each unit below the centre; with false it is y that grows by 2 per
    // unit to the right.
    XformShearAbout(sheared, {0, 10}, 2, true);
    EXPECT_EQ(Map(sheared, {{0, 10}, {0, 11}}), "0,10 -2,11");
    AFFINEMATRIX upright;
    XformShearAbout(upright, {10, 0}, 2, false);
    EXPECT_EQ(Map(upright, {{10, 0}, {11, 0}}), "10,0 11,2");
}

TEST(AffineMatrix, Classes)
{
    // The expected angles are not negative, so -1 shows that a class without an angle has left the
    // variable untouched.
    constexpr int kUnset = -1;
    struct {
        AFFINEMATRIX matrix;
        // The same matrix is classified in three ways. The plain way forgives 1e-17 but sees 4e-7,
        // the fine one forgives that too and sees 1e-6, and the third differs from the fine one
        // for the half turn.
        uint32_t plain, fine, mirrorFirst;
        int angle; // of the fine class
    } const cases[] = {
        {{}, 0, 0, 0, kUnset},
        {kMoved, 1, 1, 1, kUnset},
        {{1, 1e-17, 0, 1, 0, 0}, 0, 0, 0, kUnset},
        {{1, 4e-7, 0, 1, 0, 0}, 4, 0, 0, kUnset},
        {{1, 1e-6, 0, 1, 0, 0}, 4, 4, 4, 0},
        {{2, 0, 0, 3, 0, 1}, 3, 3, 3, kUnset},
        {{-1, 0, 0, -1, 0, 0}, 2, 4, 5, 1800},
        {{-1, 0, 0, 1, 5, 0}, 3, 5, 5, 1800},
        {{0, -1, 1, 0, 7, 7}, 4, 4, 4, 900},
        {{0, -2, 1, 0, 0, 0}, 4, 4, 4, 900}, // axes may stretch
        {{0, 1, 1, 0, 0, 0}, 4, 6, 6, 2700},
        {{1, 0, 0.5, 1, 0, 0}, 4, 6, 6, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.matrix.a << ' ' << c.matrix.b << ' ' << c.matrix.c);
        ANGLE10 angle = kUnset, mirrorAngle = kUnset;
        EXPECT_EQ(XformClassify(c.matrix), c.plain);
        EXPECT_EQ(XformClassifyEx(c.matrix, angle), c.fine);
        EXPECT_EQ(angle, c.angle);
        EXPECT_EQ(XformClassifyMirror(c.matrix, mirrorAngle), c.mirrorFirst);
    }
}

TEST(AffineMatrix, PointsRoundAwayFromZeroAndSaturate)
{
    EXPECT_EQ(Map({0.5, 0, 0, 0.5, 0, 0}, {{3, -3}}), "2,-2");
    EXPECT_EQ(Map(kDoubled, {{2000000000, -2000000000}}), "2147483647,-2147483648");
    EXPECT_EQ(Map({1, 0, 0, 1, 100, -100}, {{INT32_MAX, INT32_MIN}}), "2147483647,-2147483648");
    const double none = std::numeric_limits<double>::quiet_NaN();
    EXPECT_EQ(Map({none, 0, 0, 1, 0, 0}, {{1, 1}}), "-2147483648,1");
    // The movement becomes a whole number before it is added: none turns into -2147483648, and 5
    // on top of that makes -2147483643, while the huge y stays at the upper limit.
    EXPECT_EQ(Map({1, 0, 0, 1, none, 1e300}, {{5, 5}}), "-2147483643,2147483647");
}

TEST(AffineMatrix, EveryClassMapsRectanglesLikeTheirCorners)
{
    // The identity too puts the edges in order, unlike XformTransformRectLinear below.
    EXPECT_EQ(MapRect({}, {10, 10, 0, 0}), "0,0 10,10");
    EXPECT_EQ(MapRect({-1, 0, 0, 2, 3, 0}, {0, 0, 10, 10}), "-7,0 3,20");
    EXPECT_EQ(MapRect({0, -1, 1, 0, 0, 0}, {0, 0, 10, 20}), "0,-10 20,0");
    RECT box{10, 10, 0, 0};
    XformTransformRectLinear({}, box);
    EXPECT_EQ(RectText(box), "10,10 0,0"); // stays as it is
}

TEST(AffineMatrix, InverseTakesPointsBack)
{
    std::mt19937 random(7);
    std::uniform_real_distribution<double> term(-3, 3);
    for (int i = 0; i < 200; ++i) {
        const AFFINEMATRIX m(term(random), term(random), term(random), term(random),
                             term(random) * 100, term(random) * 100);
        // Near a zero determinant the inverse would magnify rounding errors beyond the 1e-9
        // allowed.
        if (std::abs(m.a * m.d - m.b * m.c) < 0.1) continue;
        DPOINT point[] = {{12, -7}};
        XformTransformDPoints(m, point);
        XformInverseTransformDPoints(m, point);
        EXPECT_NEAR(point[0].x, 12, 1e-9);
        EXPECT_NEAR(point[0].y, -7, 1e-9);
    }
    // Although the determinant is zero, the movement is still turned round through the kept linear
    // part: -(2 * 5) is -10, and the terms for y, being zero, give 0.
    const AFFINEMATRIX flat = XformInvert({2, 0, 0, 0, 5, 5}); // the linear part stays
    EXPECT_EQ(flat.a, 2);
    EXPECT_EQ(flat.d, 0);
    EXPECT_EQ(flat.tx, -10);
    EXPECT_EQ(flat.ty, 0);
}

TEST(AffineMatrix, StoresOnlyWhatDiffersFromTheIdentity)
{
    MemoryStream stream;
    EXPECT_TRUE(XformWrite({1, -0.0, 0, 1, 5, 0}, stream));
    // The first byte has a bit for each stored term, here the fifth, tx, and the eight bytes of
    // 5.0 follow. The -0.0 counts as 0 and is left out.
    EXPECT_EQ(stream.bytes, (std::vector<uint8_t>{0x10, 0, 0, 0, 0, 0, 0, 0x14, 0x40}));

    const AFFINEMATRIX all(2, 3, 4, 5, 6, 7);
    MemoryStream full;
    EXPECT_TRUE(XformWrite(all, full));
    // One leading byte and six terms of eight bytes.
    EXPECT_EQ(full.bytes.size(), 49u);
    EXPECT_EQ(XformStreamSize(all), 49u);
    AFFINEMATRIX back = kMoved;
    EXPECT_TRUE(XformRead(back, full));
    EXPECT_EQ(Map(back, {{1, 10}}), Map(all, {{1, 10}}));

    full.position = 0;
    full.bytes.resize(17); // a and b
    EXPECT_FALSE(XformRead(back, full));
    // 1,0 maps to 2,3 without the old movement of 6,7, so a reading that breaks off leaves the
    // terms that arrived on top of an identity, not of the former matrix.
    EXPECT_EQ(Map(back, {{1, 0}}), "2,3");
}

TEST(AffineMatrix, LinearPartsMapWithoutMovement)
{
    const AFFINEMATRIX matrix(3, 1, -1, 2, 500, 700);
    const LINEARMATRIX& linear = matrix;
    DPOINT vectors[] = {{10, 20}, {-5, 0.5}};
    XformTransformDVectors(linear, vectors);
    EXPECT_TRUE(vectors[0].x == 10 && vectors[0].y == 50);
    XformInverseTransformDVectors(linear, vectors);
    EXPECT_NEAR(vectors[0].x, 10, 1e-9);
    EXPECT_NEAR(vectors[1].y, 0.5, 1e-9);

    DRECT moved{0, 0, 10, 20}, still = moved; // the same box, but for the movement
    XformTransformDRect(matrix, moved);
    XformTransformDRectLinear(linear, still);
    EXPECT_TRUE(moved.left == still.left + 500 && moved.bottom == still.bottom + 700);
    // The assignment inside the call gives both inverses the same box to start from.
    XformInverseTransformDRect(AFFINEMATRIX(3, 1, -1, 2, 0, 0), moved = still);
    XformInverseTransformDRectLinear(linear, still);
    EXPECT_TRUE(moved.left == still.left && moved.bottom == still.bottom);

    LINEARMATRIX made;
    // Started from the identity, scale and shear must give exactly the linear terms of the affine
    // versions about the origin.
    XformLinearScale(made, 2, 3);
    XformLinearShear(made, 0.5, true);
    AFFINEMATRIX whole;
    XformScaleAbout(whole, {0, 0}, 2, 3);
    XformShearAbout(whole, {0, 0}, 0.5, true);
    EXPECT_TRUE(made.a == whole.a && made.b == whole.b && made.c == whole.c && made.d == whole.d);
    EXPECT_FALSE(XformLinearIsIdentity(made));
    XformLinearSetIdentity(made);
    XformSetIdentity(whole);
    EXPECT_TRUE(XformLinearIsIdentity(made) && XformIsIdentity(whole));
}
