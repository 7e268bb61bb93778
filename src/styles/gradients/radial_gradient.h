// Rings around a centre. They are circles on paper: where pixels aren't square, they are higher or
// wider in pixels.
#pragma once

#include "styles/gradients/gradient_painter.h"

#include <vector>

class CRadialGradientRenderer final : public CGradientRenderer
{
public:
    CRadialGradientRenderer(CRenderContext& context, const GRADIENTDEF& definition,
                            const GRADIENTAREA& area);
    bool Render() override;

private:
    int32_t GetDistance(POINT point) const; // from the centre, in columns
    size_t FindRing(int64_t distance) const;
    size_t FindOutermostRing(const PIXELBOX& box) const;
    RECT GetBox(size_t ring) const;
    int64_t GetHalfWidth(size_t ring, int32_t row) const;

    size_t FindWholeRings();
    bool DrawRings(size_t first);
    POLYLIST GetBands(size_t fromEdge, size_t toEdge) const override;
    bool PaintRect(const PIXELBOX& box) override;
    bool PaintDisc(const PIXELBOX& box, size_t ring);
    void PaintBands(CBandImage& image) const override;

    const bool drawsEllipses; // the device does, and well
    const bool takesImages;
    const POINT centre;
    int64_t reach = 0;              // in columns, to the farthest point
    std::vector<COLORVALUE> colors; // of the rings, from the outermost to the disc in the centre
    std::vector<int32_t> radii;     // likewise, in rows
    // The way to the centre in equal steps. Neighbours of one colour are one ring, so that large
    // gradients have no more rings than small ones.
    std::vector<size_t> ringOfStep;
    size_t wholeRings; // from this one on, the device draws them as ellipses
};
