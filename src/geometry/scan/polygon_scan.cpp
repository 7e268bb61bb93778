// Spans to rectangles, and rectangles to region outlines.
#include "geometry/scan/polygon_scan.h"

#include "geometry/scan/rect_collector.h"
#include "geometry/scan/span_region_collector.h"
#include "geometry/scan/span_renderer.h"

namespace
{

// Turns polygons into rectangles, and on request those rectangles into outlines. The renderer base
// emits the spans of a row, the collector base joins them over rows, and finished rectangles go to
// the callback. For outlines, that callback feeds a second collector, which builds regions. A
// false answer from the caller's callback travels back through all these stages and ends the scan.
class RectScan final : public CSpanRenderer, public CRectCollector
{
public:
    RectScan(RectCallback callback, bool winding, bool halfOpen)
        : CSpanRenderer(winding, halfOpen), callback(callback)
    {
    }

private:
    bool EmitSpan(int32_t x1, int32_t x2, int32_t y) override { return AddSpan(x1, x2, y); }
    bool PaintRect(const PIXELBOX& box) override { return callback(box); }

    RectCallback callback;
};

class OutlineCollector final : public CSpanRegionCollector
{
public:
    // False because the rectangles come from a scan by rows, so the axes stay as they are.
    explicit OutlineCollector(OutlineCallback callback)
        : CSpanRegionCollector(false), callback(callback)
    {
    }

private:
    bool EmitOutline(std::span<const POINT> outline) override { return callback(outline); }

    OutlineCallback callback;
};

} // namespace

bool GeoPolyListScanRects(POLYVIEW polygons, RectCallback callback, bool winding, bool halfOpen,
                          int32_t firstRow, int32_t lastRow)
{
    RectScan scan(callback, winding, halfOpen);
    // The last rectangles are still pending when the rows end, so the flush is needed. After a
    // stop it is skipped, and they are dropped.
    return scan.ScanPolygons(polygons, firstRow, lastRow) && scan.FlushRects();
}

bool GeoPolyListScanOutlines(POLYVIEW polygons, OutlineCallback callback, bool winding,
                             bool halfOpen)
{
    OutlineCollector collector(callback);
    // The bottom row passed as last scan line matters only once the collector has no room for
    // another region.
    const auto add = [&](const PIXELBOX& box) { return collector.AddSpan(box, box.bottom); };
    return GeoPolyListScanRects(polygons, add, winding, halfOpen) && collector.FlushAll();
}
