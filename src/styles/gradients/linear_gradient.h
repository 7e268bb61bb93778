// Parallel bands across the shapes, at an angle.
#pragma once

#include "styles/gradients/gradient_painter.h"

#include <vector>

class CLinearGradientRenderer final : public CGradientRenderer
{
public:
    // Without a clip, the angle on the device is a multiple of 900.
    CLinearGradientRenderer(CRenderContext& context, const GRADIENTDEF& definition,
                            const GRADIENTAREA& area);
    bool Render() override;

private:
    void DivideIntoBands(const GRADIENTDEF& definition, int32_t startPercent);
    int32_t GetTop(size_t band) const;
    size_t FindBand(int32_t row) const;
    std::vector<POINT> FindLines() const;
    POLYLIST GetBands(size_t fromEdge, size_t toEdge) const override;
    void PaintBands(CBandImage& image) const override;
    bool PaintRect(const PIXELBOX& box) override;
    bool PaintColumns(const PIXELBOX& box);

    ANGLE10 angle; // of the bands on the device, 0 to 3599
    RECT level;    // the bounds where the bands are rows
    int64_t bandHeight = 1;
    size_t higherBands = 0;         // the first ones, which have a row more
    std::vector<COLORVALUE> colors; // one for each band
    std::vector<POINT> lines;       // around them under a clip, two points for each

    // Without a clip, bands that are columns are painted as rows of polygons that lie on their
    // side.
    bool isOnItsSide = false;
    std::vector<POINTLIST> laidDown;
};
