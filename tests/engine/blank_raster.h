// An image without pixels, for tests that only ask where images go.
#pragma once

#include "engine/engine_start.h"
#include "raster/raster.h"

#include <cstdlib>

// Only the size, the plane count, the 24 bits and the white of every pixel are real here; writes
// are dropped and two rasters compare equal whatever their sizes. The conversions abort, so a test
// that comes to need pixels ends there instead of going on with made-up ones. Clones ignore their
// flag and keep the size.
struct BlankRaster : CRaster {
    BlankRaster(int32_t wide, int32_t high) : CRaster(RASTER_DIB)
    {
        width = wide;
        height = high;
    }
    std::unique_ptr<CRaster> Clone(bool) override { return std::make_unique<BlankRaster>(*this); }
    uint8_t GetPlanes() const override { return 1; }
    uint8_t GetBitsPerPixel() const override { return 24; }
    bool IsMonochrome() const override { return false; }
    void Assign(const CRaster&) override {}
    bool Equals(const CRaster&) const override { return true; }
    COLORVALUE GetPixel(POINT) const override { return GreWhite; }
    bool IsMaskPixel(POINT) const override { return false; }
    void SetPixel(POINT, const COLORVALUE&) override {}
    void FillRect(const RECT&, const COLORVALUE&) override {}
    void InvertRect(const RECT&) override {}
    std::unique_ptr<CBitmapRaster> ToBitmap() const override { std::abort(); }
    std::unique_ptr<CDibRaster> ToDib() const override { std::abort(); }
    std::unique_ptr<CMaskRaster> ToMask() const override { std::abort(); }
    std::unique_ptr<CFrameRaster> ToFrame() const override { std::abort(); }
};
