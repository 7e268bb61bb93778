// Shapes that were recorded in place of being drawn, to be filled and stroked as one figure set or
// to clip what follows.
#pragma once

#include "geometry/geometry_types.h"

#include <optional>

class COutputDevice;

enum PATHMODE : uint32_t {
    PATH_FILLED = 0x1,      // drawn with the fill too; its first figure is closed
    PATH_OWN_FIGURES = 0x2, // every closed shape becomes a figure of its own
    PATH_DEVICE_CLIP = 0x4, // clips only on devices that can clip
    PATH_CLIPS_FILL = 0x8   // clips to what a fill without an outline covers
};

struct PATHSHAPE {
    SHAPEREC shape;
    std::optional<AFFINEMATRIX> toDevice; // none: it is in device pixels already
};
struct PATHFIGURE {
    uint32_t enclosing = 0; // the figure that goes on when this one ends, and its nesting
    uint32_t enclosingNesting = 0;
    std::vector<PATHSHAPE> shapes;
};
struct GREPATH {
    uint32_t mode = 0; // PATHMODE
    bool asClip = false;
    uint32_t depth = 0;   // open Begin calls
    uint32_t nesting = 0; // of these, within the current figure
    uint32_t current = 0; // the figure that receives shapes
    std::vector<PATHFIGURE> figures;
    LINEENDS ends; // of its open figure, in the units of the place where recording began
};

GREPATH PathInit(uint32_t mode, bool asClip);    // with its first figure open
void PathBeginFigure(GREPATH& path, bool force); // without `force` the current one goes on
uint32_t PathEndFigure(GREPATH& path);           // the new depth
void PathAddShapes(GREPATH& path, const SHAPELIST& shapes, const AFFINEMATRIX* toDevice);
void PathBakeTransforms(GREPATH& path);

// Appends one shape for each figure: cubic Beziers, or polylines flat to within the tolerance.
// `bake` takes recorded shapes to device pixels on the way. False: a figure can't be converted;
// those before it are in the list.
bool PathToShapes(const GREPATH& path, SHAPELIST& out, bool asBeziers, bool bake,
                  uint32_t tolerance);
// The polylines that the device would draw, and fill where they have no line.
bool PathToOutlines(const GREPATH& path, SHAPELIST& out, const COutputDevice& device, bool hasLine);
