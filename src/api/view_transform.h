// From the drawing's content to the host's rectangle: the one rule for all drawing, and what it
// needs of the host's device context.
#pragma once

#include "api/drawing_lookup.h"
#include "api/edge_lines.h"
#include "engine/dc_render_context.h"
#include "geometry/points/rounding.h"

// A render context on the host's device context, which gets its state back at the end. Empty when
// that can't be kept.
class HostContext
{
public:
    explicit HostContext(HDC dc);
    ~HostContext();
    HostContext(const HostContext&) = delete;
    HostContext& operator=(const HostContext&) = delete;

    explicit operator bool() const { return context && context->GetDevice(); }
    CRenderContext& operator*() { return *context; }
    CRenderContext* operator->() { return &*context; }

private:
    HostContext(HDC dc, int savedLevel) : dc(dc), savedLevel(savedLevel) {}

    const HDC dc;
    const int savedLevel; // 0: nothing to restore
    std::optional<CDCRenderContext> context;
};

// The bounds of everything on the visible layers of the page and of the page behind it, which may
// be null.
RECT ApiUnionSymbolBounds(const CPage& page, const CPage* background, bool includeHidden);

// Extents of document rectangles. The empty rectangle has the extent 1.
constexpr int32_t ApiWidth(const RECT& box)
{
    return box == kEmptyRect ? 1 : GeoSaturate(int64_t(box.right) - box.left);
}
constexpr int32_t ApiHeight(const RECT& box)
{
    return box == kEmptyRect ? 1 : GeoSaturate(int64_t(box.bottom) - box.top);
}

// The world matrix that shows `bounds` in `target` (pixels), by the VIEW_ flags. Stores scale and
// offset in the drawing's view unless the flags say to keep it.
AFFINEMATRIX ApiComputeViewMatrix(DRAWINGVIEW& view, const CRenderContext& context,
                                  const RECT& bounds, const RECT& target, POINT offset,
                                  uint32_t viewFlags, uint32_t percentage);

// Draws what follows through that matrix. Hosts scroll by whole pixels, which are no whole units:
// on screens pages stand on sixteenths of a pixel, or else single edges would jump.
void ApiShowView(CRenderContext& context, AFFINEMATRIX world);

// The part of the target that `bounds` may fill: without its last pixels where a thin line would
// lie beside them. The content is what has these bounds.
RECT ApiLeaveRoomForLines(DRAWINGVIEW& view, CRenderContext& context, const RECT& bounds,
                          const RECT& target, FunctionRef<void(CEdgeLines& lines)> addContent);

// What is hidden shows until the end of the scope.
template <class Item> class ShownItem
{
public:
    explicit ShownItem(Item& item) : item(item), wasVisible(item.IsVisible())
    {
        if (!wasVisible) item.SetVisible(true);
    }
    ~ShownItem()
    {
        if (!wasVisible) item.SetVisible(false);
    }
    ShownItem(const ShownItem&) = delete;
    ShownItem& operator=(const ShownItem&) = delete;

private:
    Item& item;
    const bool wasVisible;
};
