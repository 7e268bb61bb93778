// The clipper of a render context whose device can't clip. The visible pieces go to that device.
#pragma once

#include "engine/clipper/poly_clipper.h"

struct CRaster;
class COutputDevice;
struct COLORVALUE;

class CDeviceClipper final : public CPolyClipper
{
public:
    CDeviceClipper(COutputDevice& device, bool frontToBack);

    // What is drawn from now on shows only within these, and within the clips before.
    void PushClip(POLYVIEW polygons, bool winding, SCANAREA area);
    bool PopClip(); // false: there was none
    bool HasClips() const { return !outerClips.empty(); }

    // The operations of the device, with the same rectangles.
    bool BitBlt(const RECT& box, uint32_t rop, COutputDevice* source, const POINT* origin);
    bool StretchBlt(const PIXELBOX& box, uint32_t rop, COutputDevice* source, const PIXELBOX& part);
    bool StretchRaster(const PIXELBOX& box, uint32_t rop, const CRaster& image,
                       const PIXELBOX& part, const PIXELBOX& piece);
    bool PatBlt(const PIXELBOX& box, uint32_t rop);
    void SetPixel(POINT point, const COLORVALUE& color);

private:
    void OutPolyline(std::span<const POINT> points, bool closed) override;
    void OutFillRect(const PIXELBOX& box) override;
    bool KnowsDashes(const CLineStyle& line) const override;
    void SetOutFill(CFillStyle* fill) override;
    void SetOutLine(CLineStyle* line) override;
    PIXELBOX GetDeviceBox() const override;
    void CountWork(size_t columns) override;

    void DrawLengthened(std::span<const POINT> points);

    COutputDevice& device;
    SHAPELIST rectangle; // the piece of a fill
    std::vector<POINT> lengthened;
    std::vector<int32_t> outerClips;
};
