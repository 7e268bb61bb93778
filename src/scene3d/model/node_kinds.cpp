#include "scene3d/model/node_kinds.h"

#include "scene3d/render/camera.h"

namespace
{

constexpr uint32_t kTagBits = 0xC0000000;

struct ENTRY {
    uint32_t kind;
    S3DCATEGORY category;
    S3DFACTORY factory;
};

template <class Node> CRefHandle<CS3dNode> Make()
{
    return new Node;
}

constexpr ENTRY kKinds[] = {
    {S3DKIND_SCENE_ROOT, S3DCAT_SCENE, Make<CS3dSceneRoot>},
};

} // namespace

S3DFACTORY S3dFindFactory(uint32_t kind, S3DCATEGORY category)
{
    for (const ENTRY& entry : kKinds) {
        if (entry.kind == (kind & ~kTagBits))
            return entry.category == category ? entry.factory : nullptr;
    }
    return nullptr;
}
