// A shape that draws one geometry. Each kind of solid has a class of its own, which makes it.
#pragma once

#include "scene3d/geometry/geometry_base.h"
#include "scene3d/model/shape_base.h"

class CS3dShapeNode : public CS3dShapeBase
{
public:
    CS3dShapeNode() = default;

    // Shares the geometry.
    CObjectRef Clone() override { return CObjectRef(new CS3dShapeNode(*this)); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_SHAPE; }

    bool GetLocalBounds(S3DBOUNDS& bounds, S3DBUDGET& budget) override;
    bool SetDetail(int32_t other) override; // false: below 1
    int32_t GetDetail() const { return int32_t(detail); }

    CS3dGeometry* GetGeometry() const { return geometry.Get(); } // may be null
    void SetGeometry(CS3dGeometry* other) { geometry.Assign(other); }

protected:
    explicit CS3dShapeNode(int32_t detail) : detail(uint32_t(detail)) {}
    CS3dShapeNode(const CS3dShapeNode&) = default;

    bool Render(S3DRENDERSTATE& state) override;

private:
    CRefHandle<CS3dGeometry> geometry;
    uint32_t detail = 0; // as the geometry understands it; 0: unset
};

// A shape of a kind that differs from the plain one only in what made its geometry.
template <uint32_t kind> class CS3dMadeShape final : public CS3dShapeNode
{
public:
    CS3dMadeShape() : CS3dShapeNode(1) {}
    CObjectRef Clone() override { return CObjectRef(new CS3dMadeShape(*this)); }
    uint32_t GetTypeId() const override { return kind; }
};
using CS3dExtrudedShape = CS3dMadeShape<S3DKIND_EXTRUSION_SHAPE>;
using CS3dLatheShape = CS3dMadeShape<S3DKIND_LATHE_SHAPE>;
