// What lies below the pieces of a recorded image. Whoever plays a metafile on fewer pixels leaves
// out pieces that are lower than one of them, or shows them pale: there the ground shows.
#pragma once

#include "engine/image_pieces.h"

class CRenderContext;

// `cut` hands on the pieces that will cover it. It lies under nothing else.
void GreDrawImageGround(const CRenderContext& context, const CTurnedPlace& place,
                        const CRaster& image, const PIXELBOX& visible,
                        FunctionRef<bool(ImagePieceSink draw)> cut);
