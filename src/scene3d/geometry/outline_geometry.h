// Solids made from flat outlines. They are never stored: whoever made one makes it again.
#pragma once

#include "geometry/geometry_types.h"
#include "scene3d/geometry/poly_mesh.h"

class CS3dOutlineGeometry : public CS3dGeometry
{
public:
    bool Read(CS3dArchive&) override { return true; }
    bool Write(CS3dArchive&) override { return true; }

    bool HasDetail(int32_t other) const override { return other == detail; }
    void SetDetail(int32_t other) override; // how far a chord may be from its curve
    bool Render(S3DRENDERSTATE& state) override;

protected:
    CS3dOutlineGeometry() : CS3dGeometry(true) {}
    CS3dOutlineGeometry(SHAPELIST outline, int32_t detail);
    CS3dOutlineGeometry(const CS3dOutlineGeometry&) = default; // shares the meshes

    // Makes the meshes, unless those that are there will do.
    virtual void Tessellate(const S3DRENDERSTATE& state) = 0;
    bool HasOutline() const { return !outline.shapes.empty(); }
    size_t CountPoints(); // of the flattened outline

    SHAPELIST outline; // with y up
    RECT box{0, 0, 0, 0};
    int32_t detail = 1;
    std::vector<CRefHandle<CS3dPolyMesh>> meshes;

private:
    size_t pointCount = 0; // 0: nobody has counted them yet
};
