// An image as a node of a scene.
#pragma once

#include "raster/raster.h"
#include "scene3d/model/node_kinds.h"
#include "scene3d/model/scene_node.h"

class CS3dImageTexture final : public CS3dNode
{
public:
    CObjectRef Clone() override { return MakeRef<CS3dImageTexture>(*this); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override; // false without an image
    uint32_t GetTypeId() const override { return S3DKIND_IMAGE_TEXTURE; }

    // Takes an image of 8 bits and no palette, or of 24 bits. False: it has another form, and the
    // old one stays.
    bool SetImage(const CRaster& other);
    const CRaster& GetImage() const { return image; }

private:
    CRaster image; // a frame whose rows are as long as its pixels
};
