// Draws into an image.
#pragma once

#include "engine/device/output_device.h"
#include "engine/render_context.h"
#include "raster/raster.h"

#include <utility>

class CRasterDevice final : public COutputDevice
{
public:
    // Pixels per inch; where they are 0 a frame has its own, and other images are an inch wide and
    // high.
    explicit CRasterDevice(CRaster image, SIZE resolution = {0, 0});
    // The image holds a band of rows of a higher one, from `top` on.
    CRasterDevice(CRaster band, int32_t top, int32_t totalHeight, SIZE resolution = {0, 0});

    uint32_t CanDrawNatively(const CFillStyle* fill, const CLineStyle* line,
                             bool combined) override;
    bool DrawShapes(const SHAPELIST& shapes) override;
    void FillRect(const PIXELBOX& box) override;
    bool PatBlt(const PIXELBOX& box, uint32_t rop) override; // to white or black only
    COLORVALUE GetPixel(POINT point) override;
    void SetPixel(POINT point, const COLORVALUE& color) override;
    bool BitBlt(const RECT& box, uint32_t rop, COutputDevice* source, const POINT* origin) override;
    bool StretchBlt(const PIXELBOX& box, uint32_t rop, COutputDevice* source,
                    const PIXELBOX& part) override;
    bool StretchRaster(const PIXELBOX& box, uint32_t rop, const CRaster& source,
                       const PIXELBOX& part, const PIXELBOX& piece) override;
    PIXELBOX GetClipBox() override;

    CRaster image;

private:
    void FillWith(const PIXELBOX& box, const COLORVALUE& color);

    const int32_t top;
};

class CRasterRenderContext final : public CRenderContext
{
public:
    explicit CRasterRenderContext(CRaster image, SIZE resolution = {0, 0});
    CRasterRenderContext(CRaster band, int32_t top, int32_t totalHeight, SIZE resolution = {0, 0});

    const CRaster& GetImage() const { return raster->image; }
    CRaster DetachImage() { return std::exchange(raster->image, {}); }
    void SetSilhouette(bool isOn) { raster->silhouette = isOn; } // everything becomes white

private:
    explicit CRasterRenderContext(CRasterDevice* made);

    CRasterDevice* const raster; // held by the base
};
