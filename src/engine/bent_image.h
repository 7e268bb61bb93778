// Images in envelopes, in parts that are straight to a pixel.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/function_ref.h"

#include <array>

class COORDMAP;

// Top left, bottom left, bottom right and top right corner of a part on the device. Neighbours have
// the same pixels along their common side. False ends the drawing.
using ImagePartSink = FunctionRef<bool(const std::array<POINT, 4>& corners, const PIXELBOX& part)>;

bool GreBendImage(const COORDMAP& map, const std::array<POINT, 4>& corners, const PIXELBOX& part,
                  ImagePartSink draw);
RECT GreMeasureBentImage(const COORDMAP& map, std::span<const POINT> corners); // on the page
