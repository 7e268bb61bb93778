// Each coordinate is a polynomial about the middle of the segment's ends, evaluated in doubles.
#include "geometry/curves/uniform_stepping.h"

#include "geometry/points/point_buffer.h"
#include "geometry/points/rounding.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace
{

constexpr size_t kMostSteps = 32;

// The parameters for a number of steps. They come from repeated addition, not from a product: 32
// steps therefore have one more, just below the end.
struct PARAMETERS {
    size_t count = 0;
    std::array<double, kMostSteps + 2> t{};
};
constexpr PARAMETERS MakeParameters(size_t steps)
{
    PARAMETERS parameters;
    for (double t = 0; t < 1; t += 1.0 / double(steps + 1))
        parameters.t[parameters.count++] = t;
    return parameters;
}
constexpr std::array<PARAMETERS, 5> kParameters{MakeParameters(2), MakeParameters(4),
                                                MakeParameters(8), MakeParameters(16),
                                                MakeParameters(kMostSteps)};
static_assert(kParameters.back().count == 34);

// By the longer of the control polygon's two extents: the first step count that isn't below it.
const PARAMETERS& ChooseParameters(const POINT segment[4])
{
    int64_t width = 0, height = 0;
    for (int i = 1; i < 4; ++i) {
        width += std::abs(int64_t(segment[i].x) - segment[i - 1].x);
        height += std::abs(int64_t(segment[i].y) - segment[i - 1].y);
    }
    const int64_t length = std::max(width, height);
    size_t choice = 0;
    while (choice < 4 && int64_t(2) << choice < length)
        ++choice;
    return kParameters[choice];
}

struct POLYNOMIAL {
    double a, b, c, d;

    POLYNOMIAL(int32_t p0, int32_t p1, int32_t p2, int32_t p3)
    {
        const int64_t centre = (int64_t(p0) + p3) / 2;
        const double q0 = p0 - centre, q1 = p1 - centre, q2 = p2 - centre, q3 = p3 - centre;
        a = 3 * q1 - q0 - 3 * q2 + q3;
        b = 3 * q0 - 6 * q1 + 3 * q2;
        c = 3 * q1 - 3 * q0;
        d = q0 + centre;
    }
    int32_t At(double t) const { return GeoRound(((a * t + b) * t + c) * t + d); }
};

} // namespace

void GeoFlattenUniform(POINTBUF& out, const POINT segment[4], bool raw)
{
    const PARAMETERS& parameters = ChooseParameters(segment);
    const POLYNOMIAL x(segment[0].x, segment[1].x, segment[2].x, segment[3].x);
    const POLYNOMIAL y(segment[0].y, segment[1].y, segment[2].y, segment[3].y);
    POINT points[kMostSteps + 3];
    for (size_t i = 0; i < parameters.count; ++i)
        points[i] = {x.At(parameters.t[i]), y.At(parameters.t[i])};
    points[parameters.count] = segment[3];

    const std::span<const POINT> appended(points, parameters.count + 1);
    if (raw)
        GeoPointBufAppend(out, appended);
    else
        GeoPointBufAppendMerged(out, appended);
}
