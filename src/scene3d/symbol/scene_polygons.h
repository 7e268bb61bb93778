// The faces of a scene as symbols of their own.
#pragma once

#include "model/symbols/symbol.h"
#include "scene3d/render/face_list.h"

// What all faces of a scene have in common.
struct SCENESTYLES {
    const CLineStyle* line;
    const CFillStyle* fill; // null: each face has its own colour
    const XFORMENTRY& transform;
};

// One path for the outlines of a face, which are holes in one another; a line gets a hairline of
// its colour.
CSymbolRef S3dPolygonsToSymbol(const SHAPELIST& outlines, const VEC3F& colour, S3DPART part,
                               const SCENESTYLES& styles);
