// What a material asks of a light.
#pragma once

#include "scene3d/geometry/vectors.h"
#include "scene3d/model/scene_node.h"

#include <vector>

class CS3dLight : public CS3dNode
{
public:
    // Puts the unit vector from the point to the light there. 0.0001 and less is no light.
    virtual double Illuminate(const VEC3F& point, VEC3F& toLight) const = 0;

    const VEC3F& GetColour() const { return colour; } // 0 to 1

protected:
    VEC3F colour = kS3dOne;
};

using S3DLIGHTS = std::vector<CRefHandle<CS3dLight>>;
