// Stored behind the part of all shapes as a block 0x101E (u16 number of children) and the children.
#include "scene3d/model/group_node.h"

#include "scene3d/model/node_archive.h"

#include <algorithm>

// The weight is taken once, so a child must have its own children before it is added. Children of
// weight 1 and 4 make 1 + 1 + 4 = 6. The sum is made in 64 bits and stops at INT32_MAX instead of
// wrapping.
void CS3dGroupNode::AddChild(CS3dShapeBase* child)
{
    children.emplace_back(child);
    nodeCount =
        uint32_t(std::min<uint64_t>(uint64_t(nodeCount) + child->GetDrawWeight(), INT32_MAX));
}

// Answers for the last child.
bool CS3dGroupNode::Render(S3DRENDERSTATE& state)
{
    bool isDrawn = true;
    for (const CRefHandle<CS3dShapeBase>& child : children) {
        // Taken for each visit: a child that appears twice costs twice.
        if (!state.budget.TakeNode()) return false;
        const S3dNestedPlace place(state, *child);
        // A child that fails doesn't keep the next ones from being drawn.
        isDrawn = child->Draw(state);
    }
    return isDrawn;
}

bool CS3dGroupNode::GetLocalBounds(S3DBOUNDS& bounds, S3DBUDGET& budget)
{
    bool isAny = false;
    bounds = {};
    for (const CRefHandle<CS3dShapeBase>& child : children) {
        S3DBOUNDS box;
        // The bounds hold only some of the children here and mustn't be used.
        if (!budget.TakeNode()) return false;
        if (!child->GetLocalBounds(box, budget)) continue;
        // From the child's space into that of the group; the group's own matrix is left to the
        // caller.
        S3dBoundsTransform(box, child->matrix);
        S3dBoundsUnion(bounds, box);
        isAny = true;
    }
    return isAny;
}

bool CS3dGroupNode::Read(CS3dArchive& archive)
{
    uint16_t count = 0;
    if (!CS3dShapeBase::Read(archive) || !archive.ReadBegin() || !archive.stream.ReadValue(count))
        return false;
    for (uint32_t i = 0; i < count; ++i) {
        CRefHandle<CS3dShapeBase> child;
        if (!S3dReadNodeAs(archive, S3DCAT_SHAPE, child)) return false;
        // Added only when read whole, so that its weight is final.
        AddChild(child.Get());
    }
    return true;
}

bool CS3dGroupNode::Write(CS3dArchive& archive)
{
    constexpr uint32_t toldSize = 4; // of 2 bytes
    return children.size() <= UINT16_MAX && CS3dShapeBase::Write(archive) &&
           archive.WriteBegin(S3DKIND_GROUP, toldSize) &&
           archive.stream.WriteValue(uint16_t(children.size())) &&
           std::ranges::all_of(children, [&](const CRefHandle<CS3dShapeBase>& child) {
               return S3dWriteNode(archive, *child);
           });
}
