// An outline drawn out into depth: its front lies at z = 0, its back may be smaller and aside.
#pragma once

#include "scene3d/geometry/outline_geometry.h"

class CS3dExtrudedOutline final : public CS3dOutlineGeometry
{
public:
    CS3dExtrudedOutline() = default;
    CS3dExtrudedOutline(SHAPELIST outline, int32_t detail, const VEC3F& offset, double scaleX,
                        double scaleY)
        : CS3dOutlineGeometry(std::move(outline), detail), offset(offset), scaleX(scaleX),
          scaleY(scaleY)
    {
    }

    CObjectRef Clone() override { return MakeRef<CS3dExtrudedOutline>(*this); }
    uint32_t GetTypeId() const override { return S3DKIND_EXTRUSION; }

    bool GetBounds(S3DBOUNDS& bounds) const override;
    bool EstimateSize(S3DRENDERSTATE& state) override;

private:
    void Tessellate(const S3DRENDERSTATE& state) override;
    void AddSides(std::span<const VEC3F> outline, const std::vector<bool>& areCorners);

    VEC3F offset; // of the back
    double scaleX = 1, scaleY = 1;
};
