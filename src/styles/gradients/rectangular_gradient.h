// Concentric rectangles around a centre.
#pragma once

#include "styles/gradients/gradient_painter.h"

#include <array>
#include <vector>

class CRectGradientRenderer final : public CGradientRenderer
{
public:
    CRectGradientRenderer(CRenderContext& context, const GRADIENTDEF& definition,
                          const GRADIENTAREA& area);
    bool Render() override;

private:
    using RING = std::array<POINT, 4>; // from the left top corner down, as it lies before its turn

    bool DrawRings();
    POLYLIST GetBands(size_t fromEdge, size_t toEdge) const override;
    void PaintBands(CBandImage& image) const override;
    bool PaintRect(const PIXELBOX& box) override;
    bool PaintRings(PIXELBOX piece);
    size_t FindRing(POINT pixel) const;
    bool CutToRing(PIXELBOX& piece, const RING& ring) const;

    ANGLE10 angle; // of the rings on the device, 0 to 899
    POINT centre;  // on the device
    int64_t stepX, stepY;
    std::vector<COLORVALUE> colors; // from the centre outward
    std::vector<RING> rings;        // likewise, and one more around them
};
