// Stored as a matrix, a block 0x1044 (u32 flags: 1 has a material, 2 has a line; u16 carried along)
// and these two nodes.
#include "scene3d/model/shape_base.h"

#include "engine/value_guard.h"
#include "scene3d/model/node_archive.h"

namespace
{

constexpr uint32_t kShapeBlock = 0x1044;
constexpr uint32_t kToldSize = 8; // of 6 bytes
enum : uint32_t { HAS_MATERIAL = 1, HAS_LINE = 2 };

} // namespace

// Goes from the holder's place to that of the shape. The shape's matrix is combined with the one
// so far, while a material or line that is null leaves the inherited one in force.
void S3DPLACE::Enter(const CS3dShapeBase& shape)
{
    matrix = S3dMatMultiply(shape.matrix, matrix);
    if (shape.GetMaterial()) material = shape.GetMaterial();
    if (shape.GetLineAttribute()) line = shape.GetLineAttribute();
}

bool CS3dShapeBase::Draw(S3DRENDERSTATE& state)
{
    if (state.mode != S3DMODE_ESTIMATE) return Render(state);
    S3DESTIMATE own;
    // While the shape renders, the state records into its own estimate, so what it counts stays
    // apart from its holder's. The result is kept and its faces added to the total even if Render
    // fails.
    const ValueGuard record(state.estimate, &own);
    const bool isDone = Render(state);
    estimate = own;
    state.askedFaces += own.faces;
    return isDone;
}

// The flags say which nodes follow, material before line: 3 means both, 2 a line alone. Without
// its bit a member keeps its value, which is null in a new node.
bool CS3dShapeBase::Read(CS3dArchive& archive)
{
    uint32_t flags = 0;
    return S3dReadMatrixChunk(archive, matrix) && archive.ReadBegin() &&
           archive.stream.ReadValue(flags) && archive.stream.ReadValue(carried) &&
           (!(flags & HAS_MATERIAL) || S3dReadNodeAs(archive, S3DCAT_MATERIAL, material)) &&
           (!(flags & HAS_LINE) || S3dReadNodeAs(archive, S3DCAT_LINE, lineAttribute));
}

bool CS3dShapeBase::Write(CS3dArchive& archive)
{
    const uint32_t flags = (material ? HAS_MATERIAL : 0u) | (lineAttribute ? HAS_LINE : 0u);
    return S3dWriteMatrixChunk(archive, matrix) && archive.WriteBegin(kShapeBlock, kToldSize) &&
           archive.stream.WriteValue(flags) && archive.stream.WriteValue(carried) &&
           (!material || S3dWriteNode(archive, *material)) &&
           (!lineAttribute || S3dWriteNode(archive, *lineAttribute));
}
