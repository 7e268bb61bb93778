// Painter's order: what lies farther away is drawn first.
#pragma once

#include "scene3d/render/face_list.h"

enum S3DSORTRESULT {
    S3DSORT_DONE,
    S3DSORT_PARTLY, // as far as faces could be cut
    S3DSORT_STOPPED // by the context's callback
};

// Sorts projected polygons. CS3dPolygonRenderer::Sort tells what the two options mean.
S3DSORTRESULT S3dSortByDepth(S3DPOLYGONS& list, const S3DRENDERSTATE& state, bool exact,
                             bool contours);
