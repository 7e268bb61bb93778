// A small picture of a scene: the eye looks along z at the middle, one unit for each pixel, x to
// the right and y up.
#pragma once

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "platform/canvas.h"
#include "scene3d/geometry/geometry_base.h"
#include "scene3d/model/materials.h"
#include "scene3d/render/camera.h"
#include "scene3d/render/face_emission.h"
#include "scene3d/render/face_list.h"

#include <array>

// Gives tests a canvas, a context, a camera and lights that fit together, with materials and faces
// simple enough to predict the picture. Being inline, the counter is one object for the whole
// program, however many test files include it. A test changes the stage's members first and then
// asks for a state, to which it adds its own renderer and material.
inline const CGreStartCounter sceneEngine; // runs for all tests of scenes

// One colour wherever the light comes from.
class CPaint : public CS3dMaterial
{
public:
    explicit CPaint(const VEC3F& colour) : colour(colour) {}
    CObjectRef Clone() override { return MakeRef<CPaint>(*this); }
    bool Read(CS3dArchive&) override { return false; }
    bool Write(CS3dArchive&) override { return false; }
    uint32_t GetTypeId() const override { return S3DKIND_COLOR_MATERIAL; }
    VEC3F Shade(const VEC3F&, const VEC3F&, const VEC3F&, const S3DLIGHTS&) const override
    {
        return colour;
    }

private:
    const VEC3F colour;
};

// A face of given corners.
class CPanel final : public CS3dGeometry
{
public:
    explicit CPanel(const std::array<VEC3F, 4>& corners) : CS3dGeometry(false), corners(corners) {}
    CObjectRef Clone() override { return MakeRef<CPanel>(*this); }
    bool Read(CS3dArchive&) override { return false; }
    bool Write(CS3dArchive&) override { return false; }
    uint32_t GetTypeId() const override { return 0; }
    // The box comes from the same corners that Render emits, so the two can't disagree.
    bool GetBounds(S3DBOUNDS& bounds) const override
    {
        S3dBoundsFromPoints(bounds, corners);
        return true;
    }
    bool Render(S3DRENDERSTATE& state) override
    {
        return S3dEmitPrimitive(state, {corners, {0, 0, 1}, true});
    }
    bool EstimateSize(S3DRENDERSTATE&) override { return true; }

private:
    const std::array<VEC3F, 4> corners;
};

class Stage
{
public:
    Stage(int width, int height) : canvas(width, height), context(canvas.dc)
    {
        context.SetWorldMatrix({1, 0, 0, 1, width / 2.0, height / 2.0});
        context.SetLineStyle(GreNoLine, false);
        camera.SetEye({0, 0, 1000});
        camera.SetProjection(S3DPROJ_PARALLEL);
        // The view is as wide as the canvas, which makes a unit one pixel.
        camera.SetViewWidth(width);
        camera.SetDepthRange({{-100, -100, -100}, {}, {100, 100, 100}});
    }

    S3DRENDERSTATE MakeState(S3DRENDERMODE mode)
    {
        // The half width serves both axes, so that units are square on a canvas of any height. It
        // is negative for y because rows count downwards.
        return {{}, camera, lights, context, {canvas.width / 2, -canvas.width / 2}, mode};
    }

    // The canvas has to stay before the context, which is constructed from its device context and
    // must be destroyed first.
    Canvas canvas;
    CDCRenderContext context;
    CS3dSceneRoot camera;
    S3DLIGHTS lights;
};
