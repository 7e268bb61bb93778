/*
 * Turns radius and tolerance into the angle of one piece, and divides the arc by it.
 */
#include "scene3d/geometry/segment_count.h"

#include <algorithm>
#include <cmath>

uint32_t S3dSegmentCount(double radius, double tolerance, double angle, uint32_t most)
{
    constexpr uint32_t fewest = 8;
    const double chord = std::max(tolerance, 1.0), reach = 4 * radius;
    if (!(reach > chord)) return fewest;
    // Radius 100, tolerance 1 and a full turn give 44.4, so 44; 45 would become 46.
    const double exact = angle / (2 * std::acos(1 - chord / reach));
    const auto count = uint32_t(std::min(exact, double(most)));
    return std::clamp(count + count % 2, fewest, most);
}
