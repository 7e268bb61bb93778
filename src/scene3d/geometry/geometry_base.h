// What a shape draws: its surface, in a space of its own.
#pragma once

#include "scene3d/geometry/bounds.h"
#include "scene3d/model/scene_node.h"

struct S3DRENDERSTATE;

class CS3dGeometry : public CS3dNode
{
public:
    virtual bool GetBounds(S3DBOUNDS& bounds) const = 0; // false: nothing is there
    // Whether the surface is as fine as that already, or always the same.
    virtual bool HasDetail(int32_t /*detail*/) const { return true; }
    virtual void SetDetail(int32_t /*detail*/) {}
    virtual bool Render(S3DRENDERSTATE& state) = 0; // as state.mode says
    virtual bool EstimateSize(S3DRENDERSTATE& state) = 0;

protected:
    explicit CS3dGeometry(bool isClosed) : isClosed(isClosed) {}
    CS3dGeometry(const CS3dGeometry&) = default;

    bool isClosed; // all faces look outward, so that those turned away can't be seen
};

// What a geometry tells in S3DMODE_ESTIMATE.
constexpr uint32_t S3dEstimateBytes(size_t faces, size_t verticesPerFace)
{
    return uint32_t((36 * verticesPerFace + 64) * faces);
}
