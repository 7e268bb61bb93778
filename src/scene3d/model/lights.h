// What lights a scene. All lights but the directional one stand somewhere.
#pragma once

#include "colour/colour_value.h"
#include "scene3d/model/node_kinds.h"
#include "scene3d/model/scene_node.h"

#include "scene3d/geometry/vectors.h"

#include <vector>

// From the direction of its vector.
class CS3dDirectionalLight : public CS3dNode
{
public:
    CS3dDirectionalLight() { SetVector({1, 1, 1}); }

    CObjectRef Clone() override { return MakeRef<CS3dDirectionalLight>(*this); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_DIRECTIONAL_LIGHT; }

    // Puts the unit vector from the point to the light there. 0.0001 and less is no light.
    virtual double Illuminate(const VEC3F& point, VEC3F& toLight) const;

    const VEC3F& GetColour() const { return colour; } // 0 to 1
    void SetColour(const COLORVALUE::RGBPARTS& parts);
    void SetVector(const VEC3F& other)
    {
        vector = unit = other;
        S3dVecNormalize(unit);
    }

protected:
    VEC3F vector; // of lights that stand somewhere, their place

private:
    VEC3F unit; // the vector with a length of 1
    COLORVALUE::RGBPARTS colourBytes{255, 255, 255, 0};
    VEC3F colour{1, 1, 1};
};

using S3DLIGHTS = std::vector<CRefHandle<CS3dDirectionalLight>>;

class CS3dPositionalLight : public CS3dDirectionalLight
{
public:
    CObjectRef Clone() override { return MakeRef<CS3dPositionalLight>(*this); }
    uint32_t GetTypeId() const override { return S3DKIND_POSITIONAL_LIGHT; }
    double Illuminate(const VEC3F& point, VEC3F& toLight) const override;
};

// Ends where its range ends.
class CS3dPointLight : public CS3dPositionalLight
{
public:
    CObjectRef Clone() override { return MakeRef<CS3dPointLight>(*this); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_POINT_LIGHT; }
    double Illuminate(const VEC3F& point, VEC3F& toLight) const override;

    void SetRange(double range) { inverseRange = 1 / range; }

private:
    double inverseRange = 0.01;
};

// Lights what lies in its cone.
class CS3dSpotLight final : public CS3dPointLight
{
public:
    CObjectRef Clone() override { return MakeRef<CS3dSpotLight>(*this); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_SPOT_LIGHT; }
    double Illuminate(const VEC3F& point, VEC3F& toLight) const override;

    void SetDirection(const VEC3F& other) { direction = other; }
    void SetConeAngle(double radians); // between the middle of the cone and its border

private:
    VEC3F direction;                       // 0: no cone
    double coneValue = 0.7071067811865476; // the cosine of that angle
};

// One of the lights that a drawing places around its scene.
class CS3dSceneLight final : public CS3dPositionalLight
{
public:
    CS3dSceneLight() { Update(); }

    CObjectRef Clone() override { return MakeRef<CS3dSceneLight>(*this); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_SCENE_LIGHT; }

    void SetLight(const COLORVALUE& color, uint8_t percent);
    // Its place as so many percent of eight times the scene's extent.
    void SetPlace(int32_t x, int32_t y, int32_t z);
    void PlaceAround(int32_t extent);

private:
    void Update();

    int32_t carried = 1; // kept for files
    COLORVALUE lightColor = GreWhite;
    uint8_t intensity = 100; // percent
    int32_t place[3] = {0, 0, 50};
};
