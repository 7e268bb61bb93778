// Wide lines through so many points that these, on whole pixels, would turn their short pieces
// anywhere: they are stroked between the pixels. So are all that an envelope has bent.
#pragma once

#include "geometry/geometry_types.h"

class COORDMAP;
struct GREPATH;

inline constexpr int32_t kFineUnits = 256;         // of a pixel
using FINELINES = std::vector<std::vector<POINT>>; // of each shape; without points it needs none

// Takes the shapes to the device, as CoordMapShapeListToDevice does.
FINELINES GreMapWideLines(const COORDMAP& map, SHAPELIST& shapes);
// Of the shapes that the path becomes. Its own still know the way to the device.
FINELINES GreFindFineLines(const COORDMAP& map, const GREPATH& path);
