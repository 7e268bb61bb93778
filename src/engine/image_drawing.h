// Images, metafiles and single pixels on a render context. Boxes are in model units; those of
// stretched images cover the pixels under their edges, too.
#pragma once

#include "colour/colour_value.h"
#include "geometry/geometry_types.h"
#include "geometry/points/function_ref.h"

#include <array>

class CRenderContext;
struct CRaster;

bool GreDrawImage(CRenderContext& context, const PIXELBOX& box, uint32_t rop, const CRaster& image,
                  const PIXELBOX* part);
// Whether the image is shown smaller there and its pixels are mixed, so that none is left out. That
// takes many colours, and where some are clear, a device that tells what lies below.
bool GreMergesPixels(const CRenderContext& context, uint32_t rop, const CRaster& image,
                     const PIXELBOX& part, SIZE place);
// Metafiles that set no window of their own draw in pixels, in dots of this resolution, or in units
// of which so many fill the box.
bool GreDrawMetafile(CRenderContext& context, HMETAFILE metafile, const RECT& box,
                     uint32_t resolution);
bool GreDrawMetafile(CRenderContext& context, HMETAFILE metafile, const RECT& box, SIZE extents);

// Into a parallelogram, which envelopes bend: top left, bottom left, bottom right and top right
// corner.
bool GreDrawImageTransformed(CRenderContext& context, const std::array<POINT, 4>& corners,
                             uint32_t rop, const CRaster& image, const PIXELBOX* part);
// The pixels of the box under which such an image lies, until the visitor answers false. False:
// there are none.
bool GreWalkTransformedImage(const CRenderContext& context, const std::array<POINT, 4>& corners,
                             const CRaster& image, const PIXELBOX* part, const PIXELBOX& box,
                             FunctionRef<bool(POINT source, POINT pixel)> visit);
// False where the image is clear or doesn't lie.
bool GreGetTransformedImagePixel(const CRenderContext& context, const std::array<POINT, 4>& corners,
                                 const CRaster& image, const PIXELBOX* part, POINT pixel,
                                 COLORVALUE& color);

// From what another context draws on.
bool GreBlitFromContext(CRenderContext& context, const RECT& box, uint32_t rop,
                        const CRenderContext* source, const POINT* origin);
bool GreStretchBlitFromContext(CRenderContext& context, const PIXELBOX& box, uint32_t rop,
                               const CRenderContext& source, const PIXELBOX& part);

bool GrePatBlt(CRenderContext& context, const PIXELBOX& box, uint32_t rop);
bool GreFillPixel(CRenderContext& context, POINT point, const COLORVALUE& color);
COLORVALUE GreGetPixel(const CRenderContext& context, POINT point); // white without a device
