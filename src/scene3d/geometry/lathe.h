// An outline turned about the y axis.
#pragma once

#include "scene3d/geometry/outline_geometry.h"

class CS3dLatheGeometry final : public CS3dOutlineGeometry
{
public:
    CS3dLatheGeometry() = default;
    // The sweep is in radians; the outline is moved away from the axis by the offset.
    CS3dLatheGeometry(SHAPELIST outline, int32_t detail, double sweep, double axisOffset)
        : CS3dOutlineGeometry(std::move(outline), detail), sweep(sweep), axisOffset(axisOffset)
    {
    }

    CObjectRef Clone() override { return MakeRef<CS3dLatheGeometry>(*this); }
    uint32_t GetTypeId() const override { return S3DKIND_LATHE; }

    bool GetBounds(S3DBOUNDS& bounds) const override;
    bool EstimateSize(S3DRENDERSTATE& state) override;

private:
    void Tessellate(const S3DRENDERSTATE& state) override;
    uint32_t CountSegments(const S3DRENDERSTATE& state) const;
    void AddSurface(std::vector<VEC3F> profile, bool isProfileClosed);
    void AddSmoothSurfaces(std::span<const VEC3F> profile, bool isProfileClosed);

    double sweep = 0;
    double axisOffset = 0;
    uint32_t segments = 0; // that the meshes were made with
    bool isSmooth = false; // they end at sharp corners of the profile
};
