// What all gradients share: the shapes as polygons in device pixels, how they clip what is painted,
// and a fill that changes its colour from band to band.
#pragma once

#include "engine/styles/solid_fill.h"
#include "engine/styles/style_slot.h"
#include "engine/value_guard.h"
#include "geometry/points/rounding.h"
#include "geometry/scan/rect_collector.h"
#include "geometry/scan/span_renderer.h"
#include "styles/gradients/band_image.h"

class COutputDevice;
class CRenderContext;
struct GRADIENTDEF;

// Does what CFillStyle::FillShapes says, while the output is on. False: the drawing was stopped.
bool GradientDefFillShapes(const GRADIENTDEF& definition, CRenderContext& context,
                           const SHAPELIST& shapes, const SHAPELIST& covered);

// What a renderer paints. All of it is in device pixels.
struct GRADIENTAREA {
    POLYVIEW outlines;        // of the shapes, which the colours are laid out in
    POLYVIEW polygons;        // what is covered
    bool isWinding;           // the rule that fills them
    bool isClipped;           // nothing shows outside them: whole bands can be painted
    RECT bounds;              // of the outlines
    PIXELBOX clipBox;         // nothing shows outside it either
    ANGLE10 turn;             // of the drawing on the device
    int32_t aspectX, aspectY; // of a pixel, never 0
    int32_t bandWidth;        // that is wanted
    int32_t contrast;         // of the colours, where bands cost room; else 0
    int32_t fewestBands;      // however narrow they get
    bool takesImages;         // the device does, and shows them in the colours of a fill
    COLORVALUE average;       // that stands for all

    // Whether the device takes polygons with such bounds as they are. Their corners may count from
    // the box, when that is composed in memory.
    bool IsWithinReach(const RECT& corners) const;

    // Over this length. The way from the start colour to the end colour is so much of it.
    int64_t CountBands(int64_t length, int32_t percent = 100) const;

    // A length along the other side of pixels, which need not be square.
    int32_t ToRows(int64_t columns) const { return GeoRound(double(columns) * aspectX / aspectY); }
    int32_t ToColumns(int64_t rows) const { return GeoRound(double(rows) * aspectY / aspectX); }
};

class CGradientRenderer : protected CSpanRenderer, protected CRectCollector
{
public:
    CGradientRenderer(const CGradientRenderer&) = delete;
    CGradientRenderer& operator=(const CGradientRenderer&) = delete;

    // May be called again, to paint the same once more. False: the drawing was stopped.
    virtual bool Render() = 0;

protected:
    // The host is asked whether to go on after so many rectangles.
    CGradientRenderer(CRenderContext& context, const GRADIENTAREA& area, uint32_t boxesPerPoll);

    bool ScanPolygons(POLYVIEW polygons, const PIXELBOX& clipBox); // into PaintRect
    void SetColor(const COLORVALUE& color);
    bool FillBox(const PIXELBOX& box);
    // Everything within the box at once, as PaintBands lays it out.
    bool DrawImage(const PIXELBOX& box, std::span<const COLORVALUE> colors);
    std::span<const BANDPATTERN> GetPatterns(std::span<const COLORVALUE> colors); // always the same
    virtual void PaintBands(CBandImage&) const {}
    // Each band over the one before it. The host is asked whether to go on after every eighth.
    bool DrawBands(std::span<const COLORVALUE> colors);
    // What lies between two edges of bands: the first band begins at edge 0 and ends at edge 1.
    virtual POLYLIST GetBands(size_t fromEdge, size_t toEdge) const = 0;

    // The bounds that the outlines have when the turn is taken back, and the way of a point there
    // onto the device.
    RECT GetLevelBounds(ANGLE10 turn) const;
    POINT TurnOntoDevice(POINT level) const;

    CRenderContext& context;
    COutputDevice& device;
    const GRADIENTAREA& area;
    const bool bandsOverlap;      // in metafiles
    size_t wholeBands = SIZE_MAX; // from this one on, they lie within the shapes

private:
    bool EmitSpan(int32_t x1, int32_t x2, int32_t y) final { return AddSpan(x1, x2, y); }
    bool DrawBand(size_t number, const COLORVALUE& color);
    bool DrawCutBands(std::span<const COLORVALUE> colors);
    POLYLIST GetOverlappingBands(size_t first, size_t end, size_t count) const;
    POLYLIST Cut(POLYVIEW shapes, size_t first, size_t end, size_t count);
    bool DrawCut(POLYVIEW shapes, std::span<const COLORVALUE> colors, size_t first, size_t end,
                 size_t together);

    CSolidFill band;
    const StyleGuard<CFillStyle> bandOfContext;
    const ValueGuard<CFillStyle*> bandOfDevice;
    std::vector<BANDPATTERN> patterns; // once there was an image
    const uint32_t boxesPerPoll;
    uint32_t boxes = 0;
};
