// Shapes as a clip, as long as the guard lives: fills that paint more than the shapes do it inside.
#pragma once

#include "engine/render_context.h"

class ShapeClip
{
public:
    ShapeClip(CRenderContext& context, const SHAPELIST& shapes,
              uint32_t mode = PATH_FILLED | PATH_OWN_FIGURES)
        : context(context)
    {
        context.BeginPath(mode | PATH_CLIPS_FILL, true);
        context.DrawShapes(shapes);
        isSet = context.EndPath(false);
    }
    ShapeClip(const ShapeClip&) = delete;
    ShapeClip& operator=(const ShapeClip&) = delete;
    ~ShapeClip()
    {
        if (isSet) context.EndClip();
    }

    bool IsSet() const { return isSet; }

private:
    CRenderContext& context;
    bool isSet;
};
