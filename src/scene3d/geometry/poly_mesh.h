// A surface of flat faces: what every solid is taken apart into before it is drawn. A face may have
// several outlines, which are holes in one another.
#pragma once

#include "scene3d/geometry/geometry_base.h"
#include "scene3d/model/node_kinds.h"

#include <span>
#include <vector>

enum S3DNORMALRULE {       // which way a face looks
    S3DNORMAL_FIRST_THREE, // by its first three points that aren't on one line
    S3DNORMAL_SUM          // by all its corners: for outlines that aren't quite flat
};

class CS3dPolyMesh : public CS3dGeometry
{
public:
    explicit CS3dPolyMesh(bool isClosed = true) : CS3dGeometry(isClosed) {}

    CObjectRef Clone() override { return MakeRef<CS3dPolyMesh>(*this); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_POLY_MESH; }

    bool GetBounds(S3DBOUNDS& bounds) const override;
    bool Render(S3DRENDERSTATE& state) override;
    bool EstimateSize(S3DRENDERSTATE& state) override;

    // A negative index ends an outline at the vertex -index.
    void AddFace(std::span<const int32_t> indices, S3DNORMALRULE rule = S3DNORMAL_FIRST_THREE);
    size_t GetFaceCount() const { return faces.size(); }
    std::span<const int32_t> GetFace(size_t face) const
    {
        return std::span(indices).subspan(faces[face].first, faces[face].count);
    }

    std::vector<VEC3F> vertices;
    std::vector<VEC3F> faceNormals; // of any length

private:
    struct FACE {
        uint32_t first, count; // in the list of indices
    };

    bool ReadFaces(CS3dArchive& archive);
    const std::vector<VEC3F>& GetVertexNormals();

    // mesh_drawing.cpp
    bool DrawWireframe(S3DRENDERSTATE& state) const;
    bool DrawFlat(S3DRENDERSTATE& state) const;
    bool DrawRaster(S3DRENDERSTATE& state);

    std::vector<int32_t> indices;
    std::vector<FACE> faces;
    std::vector<VEC3F> vertexNormals; // of length 1; empty until they are needed
    std::vector<VEC3F> carried;       // kept for files
};
