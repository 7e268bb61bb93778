// What stands in a scene: it has a place, and perhaps a material and a line of its own, which what
// lies inside it takes over.
#pragma once

#include "scene3d/geometry/bounds.h"
#include "scene3d/model/material.h"

class CS3dLineAttribute;
struct S3DBUDGET;
struct S3DRENDERSTATE;

class CS3dShapeBase : public CS3dNode
{
public:
    // Whoever walks the scene calls Draw, with this node already in the state.
    bool Draw(S3DRENDERSTATE& state);
    // In the shape's own space; false: it has none.
    virtual bool GetLocalBounds(S3DBOUNDS& bounds, S3DBUDGET& budget) = 0;
    virtual bool SetDetail(int32_t /*detail*/) { return false; }

    CS3dMaterial* GetMaterial() const { return material.Get(); } // null: inherited
    void SetMaterial(CS3dMaterial* other) { material.Assign(other); }
    CS3dLineAttribute* GetLineAttribute() const { return lineAttribute.Get(); } // likewise
    void SetLineAttribute(CS3dLineAttribute* other);

    bool Read(CS3dArchive& archive) override; // the part that all shapes have
    bool Write(CS3dArchive& archive) override;

    MATRIX4X3D matrix; // into the space of what holds the shape

protected:
    CS3dShapeBase();
    CS3dShapeBase(const CS3dShapeBase& other); // shares material and line
    ~CS3dShapeBase() override;

    virtual bool Render(S3DRENDERSTATE& state) = 0;

private:
    CRefHandle<CS3dMaterial> material;
    CRefHandle<CS3dLineAttribute> lineAttribute;
    uint16_t reserved = 0; // carried along
};
