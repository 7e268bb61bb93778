// What gives the faces of a shape their colour.
#pragma once

#include "scene3d/model/light.h"
#include "scene3d/model/node_kinds.h"

class CS3dMaterial : public CS3dNode
{
public:
    // The colour of a point in world space. Its components may be above 1.
    virtual VEC3F Shade(const VEC3F& point, const VEC3F& normal, const VEC3F& eye,
                        const S3DLIGHTS& lights) const = 0;

    // Faces of such a material have no colour of their own: they take the render context's styles.
    bool TakesContextStyles() const { return GetTypeId() == S3DKIND_DEFAULT_MATERIAL; }
};
