// Cuts turned, shrunk and partly clear images into upright pieces, which every device can draw.
#pragma once

#include "engine/turned_place.h"
#include "geometry/points/function_ref.h"

struct CRaster;

// Draws a piece of the box that a part of an image fills. False ends the cutting.
using ImagePieceSink = FunctionRef<bool(const PIXELBOX& box, const CRaster& image,
                                        const PIXELBOX& part, const PIXELBOX& piece)>;
// What a box shows already, in 24 bits.
using PixelSource = FunctionRef<CRaster(const PIXELBOX& box)>;

// Pieces may keep the clear pixels of their row in a mask, or lie between them.
bool GreCutTurnedImage(const CTurnedPlace& place, const CRaster& image, const PIXELBOX& visible,
                       bool keepsMask, ImagePieceSink draw);
// The stretches between clear pixels, each as it lies in the whole image.
bool GreCutUprightImage(const PIXELBOX& box, const CRaster& image, const PIXELBOX& part,
                        const PIXELBOX& visible, ImagePieceSink draw);
// Of images that are shown smaller: no row or column of them is lost. Where some are clear, what
// lies below is mixed in.
bool GreCutShrunkTurnedImage(const std::array<POINT, 4>& corners, const CRaster& image,
                             const PIXELBOX& part, const PIXELBOX& visible, PixelSource below,
                             ImagePieceSink draw);
bool GreCutShrunkUprightImage(const PIXELBOX& box, const CRaster& image, const PIXELBOX& part,
                              const PIXELBOX& visible, PixelSource below, ImagePieceSink draw);
