// Colours that run around a centre, on both sides from the start colour to the end colour opposite.
#pragma once

#include "styles/gradients/gradient_painter.h"

#include <vector>

// Writes the pixels themselves where the context shows a window of the screen. False: it can't.
bool ConicalPaintOnScreen(const GRADIENTDEF& definition, const CRenderContext& context,
                          const GRADIENTAREA& area);

// A fan of wedges, under a clip.
class CConicalGradientRenderer final : public CGradientRenderer
{
public:
    CConicalGradientRenderer(CRenderContext& context, const GRADIENTDEF& definition,
                             const GRADIENTAREA& area);
    bool Render() override;

private:
    size_t GetColor(size_t wedge) const;
    POLYLIST GetBands(size_t fromEdge, size_t toEdge) const override;
    void PaintBands(CBandImage& image) const override;
    bool PaintRect(const PIXELBOX&) override { return true; }

    const POINT centre;
    const int32_t startAngle; // tenths of a degree, clockwise from the right
    const std::vector<COLORVALUE> colors;
    std::vector<POINT> corners; // between the wedges, with the clock
};
