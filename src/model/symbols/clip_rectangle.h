// The rectangle through which clipped groups and shapes show, in the symbol's own coordinates. An
// empty one clips nothing.
#pragma once

#include "engine/recorded_path.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_record.h"
#include "model/records/typed_value.h"

inline void SymClipBounds(const CRenderContext& context, const RECT& clip, RECT& bounds)
{
    if (GeoRectIsEmpty(clip)) return;
    RECT shown = clip;
    if (context.HasMeshes()) { // which bend its sides
        AFFINEMATRIX fromPage;
        SHAPEREC outline = ShapeInitBox(SHAPE_RECT, clip);
        CoordMapShapeToDevice(context, outline, &fromPage);
        shown = kEmptyRect;
        ShapeGetBounds(outline, shown);
    } else {
        CoordMapModelToPageRect(context, shown);
    }
    GeoIntersectRect(bounds, shown, bounds);
}

inline bool SymWriteClipChunk(CChunkStream& stream, const RECT& clip)
{
    return GeoRectIsEmpty(clip) || RecWriteTypedValue(stream, clip);
}

// The context clips to the rectangle as long as the guard lives. A path that is being recorded has
// nothing to clip: it takes whole outlines.
class ClipLevel
{
public:
    ClipLevel(CRenderContext& context, const RECT& clip)
        : context(context), isClipping(!GeoRectIsEmpty(clip) && !context.IsRecordingPath())
    {
        if (!isClipping) return;
        context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
        context.DrawRect(clip);
        context.EndPath(false);
    }
    ~ClipLevel()
    {
        if (isClipping) context.EndClip();
    }
    ClipLevel(const ClipLevel&) = delete;
    ClipLevel& operator=(const ClipLevel&) = delete;

private:
    CRenderContext& context;
    const bool isClipping;
};
