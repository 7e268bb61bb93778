// Where faces stand to each other in space, and cutting one by the plane of another.
#pragma once

#include "scene3d/render/face_list.h"

struct S3DPLANE {
    VEC3F normal;
    double offset; // points of the plane have normal . point = offset

    double GetDistance(const VEC3F& point) const { return S3dVecDot(normal, point) - offset; }
};
// Its normal rises toward the eye.
S3DPLANE S3dPolygonPlane(const S3DPOLYGONS& list, S3DPOLYGON& polygon, const CS3dSceneRoot& camera);

// Whether some of the points lie on that side of the plane which the eye is on, or on the other;
// by more than the tolerance.
bool S3dAnyInFrontOfPlane(std::span<const VEC3F> points, const S3DPLANE& plane, double tolerance);
bool S3dAnyBehindPlane(std::span<const VEC3F> points, const S3DPLANE& plane, double tolerance);

// Appends the points of both pieces and projects them. False: the plane doesn't cut the polygon in
// two. A segment is always cut, in its middle where the plane doesn't cross it.
bool S3dSplitPolygon(S3DPOLYGONS& list, const S3DRENDERSTATE& state, const S3DPOLYGON& polygon,
                     const S3DPLANE& plane, double tolerance, S3DPOLYGON (&pieces)[2]);
