// Five solids of one unit around the origin: cone, pyramid, cylinder, sphere and cube. Round ones
// are divided as finely as the size asks for in which they are drawn. Each solid has a shape that
// makes it.
#pragma once

#include "scene3d/geometry/poly_mesh.h"
#include "scene3d/model/shape_node.h"

struct S3DSOLID; // what makes one solid differ from the others

class CS3dSolidGeometry final : public CS3dGeometry
{
public:
    explicit CS3dSolidGeometry(uint32_t kind); // S3DKIND_CONE and so on

    CObjectRef Clone() override { return MakeRef<CS3dSolidGeometry>(*this); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override;

    bool GetBounds(S3DBOUNDS& bounds) const override;
    // For round solids the detail is how far the surface may be from a perfect one, for a pyramid
    // the number of its sides.
    bool HasDetail(int32_t detail) const override;
    void SetDetail(int32_t detail) override;
    bool Render(S3DRENDERSTATE& state) override;
    bool EstimateSize(S3DRENDERSTATE& state) override;

private:
    uint32_t CountSegments(const S3DRENDERSTATE& state) const;

    const S3DSOLID& solid;
    int32_t parameter;
    uint32_t segments = 0;                        // that the meshes were made with
    std::vector<CRefHandle<CS3dPolyMesh>> meshes; // none until they are drawn
};

class CS3dSolidShape final : public CS3dShapeNode
{
public:
    explicit CS3dSolidShape(uint32_t kind); // S3DKIND_CONE_SHAPE and so on

    CObjectRef Clone() override { return MakeRef<CS3dSolidShape>(*this); }
    uint32_t GetTypeId() const override { return kind; }
    bool SetDetail(int32_t detail) override; // false: pyramids and cubes stay as they are

private:
    const uint32_t kind;
};
