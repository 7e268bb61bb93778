// The camera of a scene: from the world to the eye, and from there to the screen. In camera space x
// goes right, y up, and what the eye sees has a negative z.
#pragma once

#include "scene3d/geometry/bounds.h"
#include "scene3d/model/node_kinds.h"
#include "scene3d/model/scene_node.h"

#include <algorithm>
#include <span>

enum S3DPROJECTION : uint32_t { S3DPROJ_PARALLEL = 0, S3DPROJ_PERSPECTIVE = 1 };

// Half of what the screen shows, in document units. The middle is at 0; a negative height turns y
// over.
struct S3DVIEWPORT {
    int32_t halfWidth = INT32_MAX, halfHeight = INT32_MAX;
};

class CS3dSceneRoot final : public CS3dNode
{
public:
    CS3dSceneRoot() = default;

    CObjectRef Clone() override { return MakeRef<CS3dSceneRoot>(*this); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_SCENE_ROOT; }

    const VEC3F& GetEye() const { return eye; }
    void SetEye(const VEC3F& point) { Change(eye, point); }
    void SetTarget(const VEC3F& point) { Change(target, point); }
    void SetUp(const VEC3F& direction) { Change(up, direction); }
    void SetViewWidth(double width) { Change(viewWidth, width); } // at the target, world units
    void SetProjection(uint32_t kind) { Change(projection, kind); }
    void SetStoredFlag(bool isSet) { storedFlag = isSet; }
    void SetDepthRange(const S3DBOUNDS& scene); // in the world
    double GetDepthRange() const { return farDistance - nearDistance; }

    const MATRIX4X3D& GetViewMatrix() const { return GetDerived().view; } // world to camera
    const VEC3F& GetBackward() const { return GetDerived().w; }           // from target to eye
    // Whether the eye sees the side of a face that its normal rises from. Both in the world.
    bool SeesFront(const VEC3F& point, const VEC3F& normal) const;
    // Both of these in camera space. The eye of a perspective is at its origin, any other one is
    // infinitely far up the z axis.
    bool SeesSide(const VEC3F& point, const VEC3F& normal) const
    {
        return projection == S3DPROJ_PERSPECTIVE ? S3dVecDot(point, normal) < 0 : normal.z > 0;
    }
    // What lies behind the eye of a perspective has no place on the screen.
    bool IsAhead(const VEC3F& point) const
    {
        return projection != S3DPROJ_PERSPECTIVE || point.z < 0;
    }
    // What reaches behind the eye shows as far as this z: nothing can be projected right before it.
    float GetCutDepth() const { return float(std::max(farDistance, 1.0) * -0.001); }

    // From camera space to the screen and its depth, 0 near and 1 far, in place. Points that aren't
    // ahead stay as they are.
    void Project(std::span<VEC3F> points, const S3DVIEWPORT& viewport) const;
    // Back again: x and y of the screen, z of camera space.
    void Unproject(std::span<VEC3F> points, const S3DVIEWPORT& viewport) const;

private:
    struct DERIVED {
        VEC3F w;
        MATRIX4X3D view;
        double scale;
        double depthStart, depthScale;
    };

    template <class Value> void Change(Value& field, const Value& value)
    {
        field = value;
        isStale = true;
    }
    const DERIVED& GetDerived() const
    {
        if (isStale) Update();
        return derived;
    }
    double GetAspect() const { return aspect != 0 ? aspect : 1; }
    void Update() const;

    VEC3F eye{150, 150, 150};
    VEC3F target;
    VEC3F up{0, 1, 0};
    double viewWidth = 150;
    double nearDistance = 0;
    double farDistance = -1;
    double aspect = 1;
    uint32_t projection = S3DPROJ_PERSPECTIVE;
    bool storedFlag = true; // carried along
    mutable bool isStale = true;
    mutable DERIVED derived;
};
