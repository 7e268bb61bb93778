// The clipper of a render context whose device can't clip: the pieces go to that device.
#pragma once

#include "engine/clipper/poly_clipper.h"
#include "engine/colour/colour_value.h"

class CImageHolder;
class COutputDevice;

// What the pieces of a blit are copied from; without any of the three, the device's fill.
struct BLITSOURCE {
    const CImageHolder* image = nullptr;
    COutputDevice* device = nullptr;
    const COLORVALUE* color = nullptr;
    RECT target{0, 0, 0, 0}; // of a stretched blit: right and bottom excluded
    RECT part{0, 0, 0, 0};   // of the source, right and bottom included
};

class CDeviceClipper final : public CPolyClipper
{
public:
    explicit CDeviceClipper(COutputDevice& device);

    void PushClipNode(int32_t node) { outerNodes.push_back(node); }
    int32_t PopClipNode(); // 0 when there is none

    uint32_t nesting = 0; // clips in force
    BLITSOURCE source;

private:
    void OutPolyline(std::span<const POINT> points, bool closed) override;
    void OutFillRect(const RECT& box) override;
    void OutBlit(const RECT& box, POINT from, uint32_t rop) override;
    void OutStretchBlit(const RECT& box, uint32_t rop) override;
    void SetOutFill(CFillStyle* fill) override;
    void SetOutLine(CLineStyle* line) override;

    COutputDevice& device;
    std::vector<int32_t> outerNodes;
    SHAPELIST rect; // of one shape, used again for each piece
};
