// What stands in a scene: it has a place, and perhaps a material and a line of its own, which what
// lies inside it takes over.
#pragma once

#include "scene3d/geometry/bounds.h"
#include "scene3d/model/line_attribute.h"
#include "scene3d/model/materials.h"
#include "scene3d/render/render_state.h"

class CS3dShapeBase : public CS3dNode
{
public:
    // With this node already in the state's place.
    bool Draw(S3DRENDERSTATE& state);
    // In the shape's own space; false: it has none.
    virtual bool GetLocalBounds(S3DBOUNDS& bounds, S3DBUDGET& budget) = 0;
    virtual bool SetDetail(int32_t /*detail*/) { return false; }

    CS3dMaterial* GetMaterial() const { return material.Get(); } // null: inherited
    void SetMaterial(CS3dMaterial* other) { material.Assign(other); }
    CS3dLineAttribute* GetLineAttribute() const { return lineAttribute.Get(); } // likewise
    void SetLineAttribute(CS3dLineAttribute* other) { lineAttribute.Assign(other); }

    const S3DESTIMATE& GetEstimate() const { return estimate; } // after S3DMODE_ESTIMATE

    bool Read(CS3dArchive& archive) override; // the part that all shapes have
    bool Write(CS3dArchive& archive) override;

    MATRIX4X3D matrix; // into the space of what holds the shape

protected:
    CS3dShapeBase() = default;
    CS3dShapeBase(const CS3dShapeBase&) = default; // shares material and line

    virtual bool Render(S3DRENDERSTATE& state) = 0;

private:
    CRefHandle<CS3dMaterial> material;
    CRefHandle<CS3dLineAttribute> lineAttribute;
    uint16_t carried = 0; // kept for files
    S3DESTIMATE estimate;
};
