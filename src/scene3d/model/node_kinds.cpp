#include "scene3d/model/node_kinds.h"

#include "scene3d/model/group_node.h"
#include "scene3d/model/shape_node.h"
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
    {S3DKIND_GROUP, S3DCAT_SHAPE, Make<CS3dGroupNode>},
    {S3DKIND_SHAPE, S3DCAT_SHAPE, Make<CS3dShapeNode>},
    {S3DKIND_COLOR_MATERIAL, S3DCAT_MATERIAL, Make<CS3dColorMaterial>},
    {S3DKIND_PHONG_MATERIAL, S3DCAT_MATERIAL, Make<CS3dPhongMaterial>},
    {S3DKIND_DEFAULT_MATERIAL, S3DCAT_MATERIAL, Make<CS3dDefaultMaterial>},
    {S3DKIND_DIRECTIONAL_LIGHT, S3DCAT_LIGHT, Make<CS3dDirectionalLight>},
    {S3DKIND_POSITIONAL_LIGHT, S3DCAT_LIGHT, Make<CS3dPositionalLight>},
    {S3DKIND_POINT_LIGHT, S3DCAT_LIGHT, Make<CS3dPointLight>},
    {S3DKIND_SPOT_LIGHT, S3DCAT_LIGHT, Make<CS3dSpotLight>},
    {S3DKIND_SCENE_LIGHT, S3DCAT_LIGHT, Make<CS3dSceneLight>},
    {S3DKIND_LINE_ATTRIBUTE, S3DCAT_LINE, Make<CS3dLineAttribute>},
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
