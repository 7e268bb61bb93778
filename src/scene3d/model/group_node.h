// Shapes that move together, and share the material and the line of their group.
#pragma once

#include "scene3d/model/shape_base.h"

#include <vector>

class CS3dGroupNode final : public CS3dShapeBase
{
public:
    CObjectRef Clone() override { return MakeRef<CS3dGroupNode>(*this); } // shares the children
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_GROUP; }
    uint32_t GetDrawWeight() const override { return nodeCount; }

    const std::vector<CRefHandle<CS3dShapeBase>>& GetChildren() const { return children; }
    void AddChild(CS3dShapeBase* child);
    bool GetLocalBounds(S3DBOUNDS& bounds, S3DBUDGET& budget) override;

private:
    bool Render(S3DRENDERSTATE& state) override;

    std::vector<CRefHandle<CS3dShapeBase>> children; // in drawing order
    uint32_t nodeCount = 1;                          // with itself
};
