/*
 * Turns the number of a kind into a function that makes a new node of it, provided the kind is of
 * the category that the caller wants. A constant table holds one row for each kind, and the lookup
 * walks through it; nothing here changes at run time. S3dReadNode asks with the whole tag of a
 * frame before it takes the head from the stream, and then lets the new node read its own body.
 * Writing doesn't use the table, so a kind without a row could be stored but not read back.
 */
#include "scene3d/model/node_kinds.h"

#include "scene3d/geometry/extruded_outline.h"
#include "scene3d/geometry/lathe.h"
#include "scene3d/geometry/line_geometry.h"
#include "scene3d/geometry/primitive_solids.h"
#include "scene3d/model/group_node.h"
#include "scene3d/model/image_texture.h"
#include "scene3d/model/shape_node.h"
#include "scene3d/model/symbol_solids.h"
#include "scene3d/render/camera.h"

namespace
{

// Masked off before comparing, so 0xC000101E and plain 0x101E both find the group.
constexpr uint32_t kTagBits = 0xC0000000;

struct ENTRY {
    uint32_t kind;
    S3DCATEGORY category;
    S3DFACTORY factory;
};

template <class Node> CRefHandle<CS3dNode> Make()
{
    return MakeRef<Node>();
}

// Several solids share one class and differ by the number given to the constructor. As a template
// argument it leaves the function without parameters, as S3DFACTORY requires.
template <class Node, uint32_t kind> CRefHandle<CS3dNode> MakeSolid()
{
    return MakeRef<Node>(kind);
}

// Each kind stands here once, so the order of the rows has no effect. Rows with MakeSolid name the
// kind twice, and both must agree, or a node would be written back as another kind.
constexpr ENTRY kKinds[] = {
    {S3DKIND_SCENE_ROOT, S3DCAT_SCENE, Make<CS3dSceneRoot>},
    {S3DKIND_GROUP, S3DCAT_SHAPE, Make<CS3dGroupNode>},
    {S3DKIND_SHAPE, S3DCAT_SHAPE, Make<CS3dShapeNode>},
    {S3DKIND_CONE, S3DCAT_GEOMETRY, MakeSolid<CS3dSolidGeometry, S3DKIND_CONE>},
    {S3DKIND_CONE_SHAPE, S3DCAT_SHAPE, MakeSolid<CS3dSolidShape, S3DKIND_CONE_SHAPE>},
    {S3DKIND_PYRAMID, S3DCAT_GEOMETRY, MakeSolid<CS3dSolidGeometry, S3DKIND_PYRAMID>},
    {S3DKIND_PYRAMID_SHAPE, S3DCAT_SHAPE, MakeSolid<CS3dSolidShape, S3DKIND_PYRAMID_SHAPE>},
    {S3DKIND_CYLINDER, S3DCAT_GEOMETRY, MakeSolid<CS3dSolidGeometry, S3DKIND_CYLINDER>},
    {S3DKIND_CYLINDER_SHAPE, S3DCAT_SHAPE, MakeSolid<CS3dSolidShape, S3DKIND_CYLINDER_SHAPE>},
    {S3DKIND_SPHERE, S3DCAT_GEOMETRY, MakeSolid<CS3dSolidGeometry, S3DKIND_SPHERE>},
    {S3DKIND_SPHERE_SHAPE, S3DCAT_SHAPE, MakeSolid<CS3dSolidShape, S3DKIND_SPHERE_SHAPE>},
    {S3DKIND_CUBE, S3DCAT_GEOMETRY, MakeSolid<CS3dSolidGeometry, S3DKIND_CUBE>},
    {S3DKIND_CUBE_SHAPE, S3DCAT_SHAPE, MakeSolid<CS3dSolidShape, S3DKIND_CUBE_SHAPE>},
    {S3DKIND_POLY_MESH, S3DCAT_GEOMETRY, Make<CS3dPolyMesh>},
    {S3DKIND_EXTRUSION, S3DCAT_GEOMETRY, Make<CS3dExtrudedOutline>},
    {S3DKIND_EXTRUSION_SHAPE, S3DCAT_SHAPE, Make<CS3dExtrudedShape>},
    {S3DKIND_SYMBOL_EXTRUSION, S3DCAT_SHAPE, Make<CS3dSymbolExtrusion>},
    {S3DKIND_LATHE, S3DCAT_GEOMETRY, Make<CS3dLatheGeometry>},
    {S3DKIND_LATHE_SHAPE, S3DCAT_SHAPE, Make<CS3dLatheShape>},
    {S3DKIND_SYMBOL_REVOLUTION, S3DCAT_SHAPE, Make<CS3dSymbolRevolution>},
    {S3DKIND_LINE, S3DCAT_GEOMETRY, Make<CS3dLineGeometry>},
    {S3DKIND_SEGMENTS, S3DCAT_GEOMETRY, Make<CS3dSegmentsGeometry>},
    {S3DKIND_LINE_SHAPE, S3DCAT_SHAPE, Make<CS3dLineShape>},
    {S3DKIND_COLOR_MATERIAL, S3DCAT_MATERIAL, Make<CS3dColorMaterial>},
    {S3DKIND_PHONG_MATERIAL, S3DCAT_MATERIAL, Make<CS3dPhongMaterial>},
    {S3DKIND_DEFAULT_MATERIAL, S3DCAT_MATERIAL, Make<CS3dDefaultMaterial>},
    {S3DKIND_DIRECTIONAL_LIGHT, S3DCAT_LIGHT, Make<CS3dDirectionalLight>},
    {S3DKIND_POSITIONAL_LIGHT, S3DCAT_LIGHT, Make<CS3dPositionalLight>},
    {S3DKIND_POINT_LIGHT, S3DCAT_LIGHT, Make<CS3dPointLight>},
    {S3DKIND_SPOT_LIGHT, S3DCAT_LIGHT, Make<CS3dSpotLight>},
    {S3DKIND_SCENE_LIGHT, S3DCAT_LIGHT, Make<CS3dSceneLight>},
    {S3DKIND_LINE_ATTRIBUTE, S3DCAT_LINE, Make<CS3dLineAttribute>},
    {S3DKIND_IMAGE_TEXTURE, S3DCAT_TEXTURE, Make<CS3dImageTexture>},
};

} // namespace

S3DFACTORY S3dFindFactory(uint32_t kind, S3DCATEGORY category)
{
    for (const ENTRY& entry : kKinds) {
        // The first row of that kind decides, even when its category is wrong: a cone geometry
        // asked for as a shape gives null at once. A second row for the same kind would never be
        // reached.
        if (entry.kind == (kind & ~kTagBits))
            return entry.category == category ? entry.factory : nullptr;
    }
    return nullptr;
}
