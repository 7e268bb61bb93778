// What gives the faces of a shape their colour.
#pragma once

#include "scene3d/model/lights.h"
#include "scene3d/render/scene_colour.h"

struct S3DRENDERSTATE;

using S3DCOLOUR = COLORVALUE::RGBPARTS; // as materials and lights store it

class CS3dMaterial : public CS3dNode
{
public:
    // The colour of a point in world space. Its components may be above 1.
    virtual VEC3F Shade(const VEC3F& point, const VEC3F& normal, const VEC3F& eye,
                        const S3DLIGHTS& lights) const = 0;
    // Faces of such a material have no colour of their own: they take the render context's styles.
    virtual bool TakesContextStyles() const { return false; }

    // What it is made of. Nobody gives a material its second colour or its offset.
    virtual bool HasSpecular() const { return false; }
    virtual bool HasFilter() const { return false; }
    bool HasSecondColour() const { return false; }
    virtual VEC3F GetBaseColour() const { return kS3dZero; }
    virtual VEC3F GetDiffuseColour() const { return kS3dZero; }
    virtual VEC3F GetSpecularColour() const { return kS3dZero; }
    VEC3F GetSecondColour() const { return kS3dZero; }
    virtual VEC3F GetFilterColour() const { return kS3dZero; }
    virtual VEC3F GetInverseFilterColour() const { return kS3dZero; }
    virtual VEC3F GetComplementColour() const { return kS3dOne; } // of both colours before it
    virtual double GetFactor() const { return 1; }
    void GetOffset(VEC3F& offset) const { offset = kS3dZero; }

    // What is drawn from now on is filled with that colour, and has no outline.
    void ApplyToRenderContext(const VEC3F& colour, S3DRENDERSTATE& state) const;
};

class CS3dDefaultMaterial final : public CS3dMaterial
{
public:
    CObjectRef Clone() override { return MakeRef<CS3dDefaultMaterial>(*this); }
    bool Read(CS3dArchive&) override { return true; }
    bool Write(CS3dArchive&) override { return true; }
    uint32_t GetTypeId() const override { return S3DKIND_DEFAULT_MATERIAL; }
    VEC3F Shade(const VEC3F&, const VEC3F&, const VEC3F&, const S3DLIGHTS&) const override
    {
        return {};
    }
    bool TakesContextStyles() const override { return true; }
};

// A material that has the same colour whatever the light.
class CS3dColorMaterial : public CS3dMaterial
{
public:
    CObjectRef Clone() override { return MakeNameless(MakeRef<CS3dColorMaterial>(*this)); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_COLOR_MATERIAL; }
    VEC3F Shade(const VEC3F&, const VEC3F&, const VEC3F&, const S3DLIGHTS&) const override;

    bool HasFilter() const override { return GetFilterColour() != kS3dOne; }
    VEC3F GetBaseColour() const override { return S3dFromBytes(base); }
    VEC3F GetFilterColour() const override { return S3dFromBytes(filter); }
    VEC3F GetInverseFilterColour() const override
    {
        return S3dVecSubtract(kS3dOne, GetFilterColour());
    }
    VEC3F GetComplementColour() const override { return GetFilterColour(); }
    double GetFactor() const override { return factor; }

    S3DCOLOUR base{64, 64, 64, 0};
    S3DCOLOUR filter{255, 255, 255, 0}; // this and the factor are kept for files

protected:
    static CObjectRef MakeNameless(CRefHandle<CS3dNode> copy)
    {
        copy->name.clear();
        return copy;
    }

private:
    double factor = 1;
};

// Lit by the lights, with highlights.
class CS3dPhongMaterial final : public CS3dColorMaterial
{
public:
    CObjectRef Clone() override { return MakeNameless(MakeRef<CS3dPhongMaterial>(*this)); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_PHONG_MATERIAL; }
    VEC3F Shade(const VEC3F& point, const VEC3F& normal, const VEC3F& eye,
                const S3DLIGHTS& lights) const override;

    bool HasSpecular() const override { return GetSpecularColour() != kS3dZero; }
    VEC3F GetDiffuseColour() const override { return S3dFromBytes(diffuse); }
    VEC3F GetSpecularColour() const override { return S3dFromBytes(specular); }

    S3DCOLOUR diffuse{200, 200, 200, 0};
    S3DCOLOUR specular{255, 255, 255, 0};
    double gloss = 0.5; // the smaller, the sharper the highlights
};
