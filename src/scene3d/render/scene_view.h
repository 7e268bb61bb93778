// A scene as one thing: its nodes, its camera and its lights. It keeps the faces of the last flat
// picture, so that drawing it again costs little while nothing changes.
#pragma once

#include "scene3d/model/shape_base.h"
#include "scene3d/render/face_list.h"

#include <array>

class CChunkStream;

enum S3DLEVEL {          // the spaces that a point goes through
    S3DLEVEL_OBJECT = 0, // of the root node
    S3DLEVEL_WORLD = 1,
    S3DLEVEL_CAMERA = 2,
    S3DLEVEL_SCREEN = 3 // document units around the middle
};

class CS3dView
{
public:
    CS3dView() : camera(new CS3dSceneRoot) {}
    CS3dView(const CS3dView& other); // shares the lights, and what the root node holds
    CS3dView& operator=(const CS3dView&) = delete;

    CS3dShapeBase* GetRoot() const { return root.Get(); } // may be null
    const CS3dSceneRoot& GetCamera() const { return *camera; }
    bool HasLights() const { return !lights.empty(); }
    // For those who change what they get.
    CS3dShapeBase* ChangeRoot();
    CS3dSceneRoot& ChangeCamera();
    S3DLIGHTS& ChangeLights(); // copies of the scene share each of them
    void SetRoot(CS3dShapeBase* node);
    void AddLight(CS3dDirectionalLight* light);
    void SetChanged() { isChanged = true; }

    void SetViewport(const RECT& box); // of which only the size counts
    const S3DVIEWPORT& GetViewport() const { return viewport; }

    bool GetBounds(S3DBOUNDS& box, S3DLEVEL level) const; // false: nothing is there
    VEC3F TransformPoint(VEC3F point, S3DLEVEL from, S3DLEVEL to) const;
    // On the screen. False: nothing is there, or it reaches the eye and shows in the frame only.
    bool GetProjectedCorners(std::array<VEC3F, 8>& corners) const;
    // What lies right before the eye would be endlessly large. So a scene that reaches it shows as
    // in a wide picture: all of its far end, and twice as much to each side as it is far away.
    S3DBOUNDS GetFrame() const;

    // Of the context and of all shapes that bring a line along.
    CLineStyle* FindWidestLine(CRenderContext& context);
    bool Draw(CRenderContext& context, uint32_t flags, S3DRENDERMODE mode);
    // The faces of the flat picture. The two modes before it draw their lines, and hand over none.
    bool RenderToCallback(CRenderContext& context, uint32_t flags, S3DRENDERMODE mode,
                          S3dPolygonCallback callback);

    bool Read(CChunkStream& stream);
    bool Write(CChunkStream& stream);

private:
    S3DRENDERSTATE MakeState(CRenderContext& context, S3DRENDERMODE mode);
    void FitFaces(S3DRENDERSTATE& state);
    void CollectFaces(S3DRENDERSTATE& state, CS3dPolygonRenderer& renderer, bool isExact);
    bool DrawRaster(CRenderContext& context, S3DRENDERMODE mode);

    CRefHandle<CS3dShapeBase> root;
    CRefHandle<CS3dSceneRoot> camera; // never null
    S3DLIGHTS lights;
    S3DVIEWPORT viewport;
    bool sortsFaces = true;
    bool sortsExactly = false;  // cuts faces that reach through each other
    bool sortsContours = false; // else faces of contours are drawn last
    bool isChanged = true;
    CS3dPolygonRenderer faces; // of the last flat picture
};
