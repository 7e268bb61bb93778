// Angles in tenths of a degree, 2.14 sines from a table of whole degrees, roots and distances.
#include "geometry/points/fixed_angles.h"

#include "geometry/points/point_algebra.h"
#include "geometry/points/rounding.h"

#include <array>
#include <cmath>
#include <cstdlib>

namespace
{

// 16384 sin(i degrees). Entry 47 is one too high, and stored drawings look that way.
constexpr int32_t kSines[91] = {
    0,     286,   572,   857,   1143,  1428,  1713,  1997,  2280,  2563,  2845,  3126,  3406,
    3686,  3964,  4240,  4516,  4790,  5063,  5334,  5604,  5872,  6138,  6402,  6664,  6924,
    7182,  7438,  7692,  7943,  8192,  8438,  8682,  8923,  9162,  9397,  9630,  9860,  10087,
    10311, 10531, 10749, 10963, 11174, 11381, 11585, 11786, 11983, 12176, 12365, 12551, 12733,
    12911, 13085, 13255, 13421, 13583, 13741, 13894, 14044, 14189, 14330, 14466, 14598, 14726,
    14849, 14968, 15082, 15191, 15296, 15396, 15491, 15582, 15668, 15749, 15826, 15897, 15964,
    16026, 16083, 16135, 16182, 16225, 16262, 16294, 16322, 16344, 16362, 16374, 16382, 16384};

// For every tenth of a degree, on a straight line from one whole degree to the next.
constexpr auto kSinesOfTenths = [] {
    // Entries are whole sines of at most 16384, so int16_t holds them. The loop stops before 900
    // because its upper neighbour would lie beyond kSines; the last entry is set by hand.
    std::array<int16_t, 901> sines{};
    for (int i = 0; i < 900; ++i) {
        const int sine = kSines[i / 10], next = kSines[i / 10 + 1], tenths = i % 10;
        // The sines never fall between 0 and 90 degrees, so adding 5 before the division rounds to
        // nearest. For i = 5, between 0 and 286, this is (286 * 5 + 5) / 10 = 143.
        sines[i] = int16_t(sine + ((next - sine) * tenths + 5) / 10);
    }
    sines[900] = kFixedOne;
    return sines;
}();

// Answers what GeoMulDivRound by kFixedOne does, without its doubles.
int32_t MulFixed(int32_t factor, int32_t value)
{
    constexpr int kFractionBits = 14;
    static_assert(1 << kFractionBits == kFixedOne);
    // The shift rounds down, so after half a unit is added, halves go up for either sign: a
    // product of 8192 gives 1, one of -8192 gives 0.
    return GeoSaturate((int64_t{factor} * value + kFixedOne / 2) >> kFractionBits);
}

using Wide = __int128;

// sum / 16384 / aspect, in halves first and rounded each time, halves away from zero: a turn and
// its reverse then move a point equally far.
int32_t DivideTurned(Wide sum, int32_t aspect)
{
    // The sign is set aside and the rest works on magnitudes, which makes halves go away from
    // zero. With sum = 3 * 16384 and aspect = 2, halves is 6 and the quotient (6 + 2) / 4 = 2, for
    // 1.5; the negative sum gives -2.
    const bool negative = (sum < 0) != (aspect < 0);
    const int64_t pixel = std::abs(int64_t(aspect));
    const Wide halves = (2 * (sum < 0 ? -sum : sum) + kFixedOne / 2) / kFixedOne;
    const Wide rounded = halves + pixel; // nearly always in reach of the fast division
    const Wide quotient =
        rounded <= INT64_MAX ? int64_t(rounded) / (2 * pixel) : rounded / (2 * pixel);
    if (quotient > INT32_MAX) return negative ? INT32_MIN : INT32_MAX;
    return int32_t(negative ? -quotient : quotient);
}

} // namespace

ANGLE10 GeoAngleNormalize(ANGLE10 angle)
{
    int normal = angle;
    // Both loops spare the ends of the range: 7200 becomes 3600, while -3600 becomes 0.
    while (normal < 0)
        normal += 3600;
    while (normal > 3600)
        normal -= 3600;
    return ANGLE10(normal);
}

ANGLE10 GeoAngleAdd(ANGLE10 a, ANGLE10 b)
{
    // The remainder keeps the sign of the sum, hence the correction: -300 becomes 3300. A sum of
    // 3600 gives 0 here, unlike in GeoAngleNormalize.
    const int sum = (a + b) % 3600;
    return ANGLE10(sum < 0 ? sum + 3600 : sum);
}

ANGLE10 GeoAngleFold(ANGLE10 angle, uint32_t* quadrant)
{
    int folded = GeoAngleNormalize(angle);
    uint32_t part = 1;
    // First the lower half turn is taken off, then what lies beyond 900 is mirrored. 2100 folds to
    // 300 in quadrant 3, and 1200 to 600 in quadrant 2. The borders 900 and 2700 stay in quadrants
    // 1 and 3, and 3600 ends as 0 in quadrant 4.
    if (folded >= 1800) {
        folded -= 1800;
        part = 3;
    }
    if (folded > 900) {
        folded = 1800 - folded;
        ++part;
    }
    if (quadrant) *quadrant = part;
    return ANGLE10(folded);
}

double GeoAngleToRadians(ANGLE10 angle)
{
    const int normal = GeoAngleNormalize(angle);
    // Only angles above 1800 turn negative, so half a turn stays at +pi and 3600 gives 0.
    return (normal > 1800 ? normal - 3600 : normal) / 572.9577951;
}

int32_t GeoSinTenths(int32_t folded)
{
    // The index is not checked, so the angle must have been folded to 0..900 before.
    return kSinesOfTenths[folded];
}

int32_t GeoCos(ANGLE10 angle)
{
    uint32_t quadrant;
    // The cosine is the sine of what is left to 900. For 1200 the fold gives 600 in quadrant 2,
    // the table gives 8192 for 300, and the answer is -8192.
    const int32_t cosine = GeoSinTenths(900 - GeoAngleFold(angle, &quadrant));
    return quadrant == 2 || quadrant == 3 ? -cosine : cosine;
}

int32_t GeoSin(ANGLE10 angle)
{
    uint32_t quadrant;
    const int32_t sine = GeoSinTenths(GeoAngleFold(angle, &quadrant));
    // The upper half of the page is negative: 300 gives -8192, and 2100, which folds to 300 in
    // quadrant 3, gives 8192.
    return quadrant <= 2 ? -sine : sine;
}

int32_t GeoMulDivRound(int32_t a, int32_t b, int32_t c)
{
    // The floor sends halves upward for either sign: 1/2 gives 1, -1/2 gives 0. MulFixed has to
    // round the same way.
    return GeoTruncate(std::floor(double(b) * a / c + 0.5));
}

int32_t GeoMulCos(ANGLE10 angle, int32_t value)
{
    return MulFixed(GeoCos(angle), value);
}

int32_t GeoMulSin(ANGLE10 angle, int32_t value)
{
    return MulFixed(GeoSin(angle), value);
}

// The angle is measured in the upper half of the page and turned half round for the lower one.
ANGLE10 GeoVectorAngle(int32_t dx, int32_t dy, int32_t rx, int32_t ry)
{
    if (dx == 0 && dy == 0) return 0;
    const bool upper = dx > 0 ? dy <= 0 : dy < 0;
    int angle = ry == 0 ? 0 : 900;
    if (rx != 0 && ry != 0) {
        const double across = upper ? double(dx) : double(-int64_t(dx));
        const double up = std::abs(double(dy));
        angle = GeoRound(std::atan2(rx * up, ry * across) * 572.9578);
    }
    return ANGLE10(upper ? angle : angle + 1800);
}

ANGLE10 GeoDirection(POINT from, POINT to, int32_t rx, int32_t ry)
{
    // Equal points answer 0. The difference saturates in each coordinate by itself, so the angle
    // may bend for points farther apart than 32 bits can tell.
    const POINT way = GeoPointDifference(to, from);
    return GeoVectorAngle(way.x, way.y, rx, ry);
}

uint32_t GeoSqrtFixed(uint32_t value)
{
    const double root = std::sqrt(double(value));
    const uint32_t whole = uint32_t(root);
    // The root of a 32-bit value stays below 65536, so its whole part fits the upper 16 bits. The
    // fraction is cut, not rounded: 2 gives 1 and 27145/65536.
    const uint32_t fraction = uint32_t((root - whole) * 4294967295.0);
    return whole << 16 | fraction >> 16;
}

int32_t GeoDistance(int32_t x1, int32_t y1, int32_t x2, int32_t y2)
{
    const uint64_t dx = uint64_t(std::abs(int64_t(x2) - x1));
    const uint64_t dy = uint64_t(std::abs(int64_t(y2) - y1));
    // A side this long already makes the distance saturate, and without it the sum of the squares
    // stays below 2^63.
    if (dx > INT32_MAX || dy > INT32_MAX) return INT32_MAX;
    const uint64_t square = dx * dx + dy * dy;
    uint64_t root = uint64_t(std::sqrt(double(square))); // off by one at most
    // The root of a double may miss the whole root, so both loops settle it in integers:
    // afterwards root is the largest number whose square does not exceed `square`.
    while (root * root > square)
        --root;
    while ((root + 1) * (root + 1) <= square)
        ++root;
    // For a way of 2 and 2 the square is 8 and the root 2; the rest of 4 exceeds 2, so the answer
    // is 3, for 2.83.
    if (square - root * root > root) ++root; // beyond (root + 1/2) squared
    return GeoSaturate(int64_t(root));
}

int32_t GeoPointDistance(POINT a, POINT b)
{
    return GeoDistance(a.x, a.y, b.x, b.y);
}

void GeoQuadraticRoots(double a, double b, double c, int32_t& t1, int32_t& t2)
{
    t1 = t2 = 0;
    if (a != 0) {
        const double discriminant = b * b - 4 * a * c;
        // Written as a negation so that a discriminant that is not a number also leaves both
        // answers at 0.
        if (!(discriminant > 0)) return;
        const double root = std::sqrt(discriminant);
        // Adding a before dividing by 2a adds half of 1/1024. For t^2 - 3t + 2 this gives 2048 and
        // 1024. The larger root comes first when a is positive, the smaller one when it is
        // negative.
        t1 = GeoTruncate(((-b + root) * 1024 + a) / (2 * a));
        t2 = GeoTruncate(((-b - root) * 1024 + a) / (2 * a));
    } else if (b != 0) {
        // Without a square term there is one root, which both answers receive: 2t - 1 gives 512.
        // If b is 0 too, both stay 0.
        t1 = t2 = GeoTruncate((-1024 * c + b / 2) / b);
    }
}

POINT GeoRotatePointAbout(POINT point, POINT centre, ANGLE10 angle, int32_t aspectX,
                          int32_t aspectY)
{
    GeoRotatePointsAbout({&point, 1}, centre, angle, aspectX, aspectY);
    return point;
}

void GeoRotatePointsAbout(std::span<POINT> points, POINT centre, ANGLE10 angle, int32_t aspectX,
                          int32_t aspectY)
{
    // Full turns leave the points exactly as they are.
    if (angle % 3600 == 0) return;
    const int32_t sine = GeoSin(angle), cosine = GeoCos(angle);
    for (POINT& point : points) {
        // Distances are scaled by the size of a pixel before the turn and divided by it
        // afterwards, so that circles stay round on pixels that are not square. With aspects 1 and
        // 2, a point 10 to the right of the centre lands 5 above it after 900. The products can
        // pass 64 bits, hence Wide.
        const Wide dx = (Wide(point.x) - centre.x) * aspectX;
        const Wide dy = (Wide(point.y) - centre.y) * aspectY;
        point = GeoPointSum(centre, {DivideTurned(dx * cosine - dy * sine, aspectX),
                                     DivideTurned(dy * cosine + dx * sine, aspectY)});
    }
}
