// Every kind of node, by the number that files know it by, and what it may be used for.
#pragma once

#include "storage/stream/ref_object.h"

#include <cstdint>

class CS3dNode;

enum S3DKIND : uint32_t {
    S3DKIND_SCENE_ROOT = 0x1000,
    S3DKIND_CONE = 0x1002, // a geometry; the shape that draws it has the next even number
    S3DKIND_CONE_SHAPE = 0x1004,
    S3DKIND_CYLINDER = 0x1006,
    S3DKIND_CYLINDER_SHAPE = 0x1008,
    S3DKIND_LINE_ATTRIBUTE = 0x100A,
    S3DKIND_SPHERE = 0x100C,
    S3DKIND_SPHERE_SHAPE = 0x100E,
    S3DKIND_POINT_LIGHT = 0x1010,
    S3DKIND_DIRECTIONAL_LIGHT = 0x1012,
    S3DKIND_POLY_MESH = 0x1016,
    S3DKIND_SEGMENTS = 0x1018,
    S3DKIND_LINE_SHAPE = 0x101A,
    S3DKIND_COLOR_MATERIAL = 0x101C,
    S3DKIND_GROUP = 0x101E,
    S3DKIND_POSITIONAL_LIGHT = 0x1026,
    S3DKIND_CUBE = 0x102A,
    S3DKIND_CUBE_SHAPE = 0x102C,
    S3DKIND_EXTRUSION = 0x1030,
    S3DKIND_EXTRUSION_SHAPE = 0x1032,
    S3DKIND_LATHE = 0x1034,
    S3DKIND_LATHE_SHAPE = 0x1036,
    S3DKIND_PYRAMID = 0x1038,
    S3DKIND_PYRAMID_SHAPE = 0x103A,
    S3DKIND_SHAPE = 0x103E,
    S3DKIND_PHONG_MATERIAL = 0x1040,
    S3DKIND_SPOT_LIGHT = 0x1042,
    S3DKIND_DEFAULT_MATERIAL = 0x1050,
    S3DKIND_LINE = 0x1070,
    S3DKIND_SCENE_LIGHT = 0x1110,
    S3DKIND_SYMBOL_EXTRUSION = 0x1120,
    S3DKIND_SYMBOL_REVOLUTION = 0x1130,
    S3DKIND_IMAGE_TEXTURE = 0x1310
};

enum S3DCATEGORY : uint32_t {
    S3DCAT_SCENE = 0,
    S3DCAT_SHAPE = 1,
    S3DCAT_GEOMETRY = 2,
    S3DCAT_MATERIAL = 3,
    S3DCAT_LIGHT = 4,
    S3DCAT_LINE = 5,
    S3DCAT_TEXTURE = 6
};

// Finds what makes nodes of a kind, or of a tag that names one with its two top bits set. Null when
// no such kind is of that category.
using S3DFACTORY = CRefHandle<CS3dNode> (*)();
S3DFACTORY S3dFindFactory(uint32_t kind, S3DCATEGORY category);
