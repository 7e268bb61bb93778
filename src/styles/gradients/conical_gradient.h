// Colours that run around a centre, on both sides from the start colour to the end colour opposite.
#pragma once

#include "styles/gradients/gradient_painter.h"

#include <vector>

class CConicalGradientRenderer final : public CGradientRenderer
{
public:
    CConicalGradientRenderer(CRenderContext& context, const GRADIENTDEF& definition,
                             const GRADIENTAREA& area);
    bool Render() override;

private:
    bool PaintRect(const RECT&) override { return true; }

    POINT centre;
    int32_t startAngle; // tenths of a degree, clockwise from the right
    std::vector<COLORVALUE> colors;
};
