// The rectangle through which clipped groups and shapes show, in the symbol's own coordinates. An
// empty one clips nothing.
#pragma once

#include "engine/recorded_path.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "model/records/typed_value.h"

inline void SymClipBounds(const CRenderContext& context, RECT clip, RECT& bounds)
{
    if (GeoRectIsEmpty(clip)) return;
    CoordMapModelToPageRect(context, clip);
    GeoIntersectRect(bounds, clip, bounds);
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
