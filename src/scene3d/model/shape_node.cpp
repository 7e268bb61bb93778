// Stored behind the part of all shapes as a block 0x103E (u32 whether there is a geometry, u32
// detail) and the geometry.
#include "scene3d/model/shape_node.h"

#include "scene3d/model/node_archive.h"

bool CS3dShapeNode::GetLocalBounds(S3DBOUNDS& bounds, S3DBUDGET&)
{
    return geometry && geometry->GetBounds(bounds);
}

bool CS3dShapeNode::SetDetail(int32_t other)
{
    if (other < 1) return false;
    detail = uint32_t(other);
    // Copies of a scene are drawn in sizes of their own.
    if (geometry && !geometry->HasDetail(other)) geometry.MakeUnique()->SetDetail(other);
    return true;
}

bool CS3dShapeNode::Render(S3DRENDERSTATE& state)
{
    const bool isVisible = state.place.material || state.place.line || state.mode < S3DMODE_BOXES;
    return geometry && isVisible && geometry->Render(state);
}

bool CS3dShapeNode::Read(CS3dArchive& archive)
{
    uint32_t hasGeometry = 0;
    return CS3dShapeBase::Read(archive) && archive.ReadBegin() &&
           archive.stream.ReadValue(hasGeometry) && archive.stream.ReadValue(detail) &&
           (!(hasGeometry & 1) || S3dReadNodeAs(archive, S3DCAT_GEOMETRY, geometry));
}

bool CS3dShapeNode::Write(CS3dArchive& archive)
{
    return CS3dShapeBase::Write(archive) &&
           archive.WriteBegin(S3DKIND_SHAPE, 2 * sizeof(uint32_t)) &&
           archive.stream.WriteValue(uint32_t(bool(geometry))) &&
           archive.stream.WriteValue(detail) && (!geometry || S3dWriteNode(archive, *geometry));
}
