// How finely round things are divided.
#pragma once

#include <cstdint>

// So many pieces of the angle, always even, that no chord lies farther from the arc than the
// tolerance. The radius is that of the largest circle as it is drawn.
uint32_t S3dSegmentCount(double radius, double tolerance, double angle, uint32_t most);
