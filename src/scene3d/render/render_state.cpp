#include "scene3d/render/render_state.h"

#include "engine/render_context.h"
#include "scene3d/render/scene_colour.h"

S3DRENDERSTATE::S3DRENDERSTATE(const S3DPLACE& root, const CS3dSceneRoot& camera,
                               const S3DLIGHTS& lights, CRenderContext& context,
                               const S3DVIEWPORT& viewport, S3DRENDERMODE mode)
    : place(root), camera(camera), lights(lights), context(context), viewport(viewport), mode(mode),
      clip(context.GetVisiblePixels()),
      contextColour(S3dFromColorValue(context.fill ? context.fill->GetColor1() : GreWhite))
{
}
