// Windows lend their device context; a region narrows what is painted.
#include "engine/window_render_context.h"

#include "engine/device/gdi_device.h"

#include <utility>

namespace
{

UNIQUEREGION MakeRegion()
{
    return UNIQUEREGION(CreateRectRgn(0, 0, 0, 0));
}

UNIQUEREGION CopyRegion(const UNIQUEREGION& region)
{
    if (!region) return nullptr;
    UNIQUEREGION copy = MakeRegion();
    CombineRgn(copy.get(), region.get(), nullptr, RGN_COPY);
    return copy;
}

void ClipDevice(const CDCRenderContext& context, const UNIQUEREGION& region)
{
    if (context.GetDC()) static_cast<CGdiDevice*>(context.GetDevice())->SetClipRegion(region.get());
}

} // namespace

CWindowRenderContext::CWindowRenderContext(HWND window, AREA area) : area(area)
{
    if (window) AttachWindow(window);
}

CWindowRenderContext::CWindowRenderContext(const CWindowRenderContext& other)
    : CDCRenderContext(other), area(other.area), window(other.window),
      clipRegion(CopyRegion(other.clipRegion))
{
    ClipDevice(*this, clipRegion);
}

CWindowRenderContext::~CWindowRenderContext()
{
    DetachDevice(); // it uses the clip region
}

bool CWindowRenderContext::AttachWindow(HWND other)
{
    ReleaseWindow();
    LENTDC lent(area == CLIENT ? ::GetDC(other) : GetWindowDC(other), {other});
    if (!lent || !AttachDC(lent.get())) return false;
    lentDC = std::move(lent);
    window = other;
    return true;
}

void CWindowRenderContext::ReleaseWindow()
{
    if (!lentDC) return;
    DetachDevice();
    lentDC.reset();
    window = nullptr;
    dc = nullptr;
}

// Without a region of its own, a context shows what its device context does.
UNIQUEREGION CWindowRenderContext::GetVisibleRegion() const
{
    if (clipRegion) return CopyRegion(clipRegion);
    RECT box{0, 0, 0, 0};
    if (dc) GetClipBox(dc, &box);
    return UNIQUEREGION(CreateRectRgn(box.left, box.top, box.right, box.bottom));
}

bool CWindowRenderContext::IntersectClipRegion(const CWindowRenderContext& other)
{
    return CombineClipRegion(GetVisibleRegion(), other, RGN_AND);
}

bool CWindowRenderContext::UnionClipRegion(const CWindowRenderContext& other)
{
    return CombineClipRegion(clipRegion ? CopyRegion(clipRegion) : MakeRegion(), other, RGN_OR);
}

bool CWindowRenderContext::CombineClipRegion(UNIQUEREGION own, const CWindowRenderContext& other,
                                             int how)
{
    if (!CombineRgn(own.get(), own.get(), other.GetVisibleRegion().get(), how)) return false;
    ClipDevice(*this, own);
    clipRegion = std::move(own);
    return true;
}

RECT CWindowRenderContext::GetClientRect() const
{
    RECT box = kEmptyRect;
    if (window) ::GetClientRect(window, &box);
    return box;
}

RECT CWindowRenderContext::GetWindowRect() const
{
    RECT box = kEmptyRect;
    if (window) ::GetWindowRect(window, &box);
    return box;
}

// ---- repainting ----

CPaintRenderContext::CPaintRenderContext(HWND window, bool withoutDC, HRGN within)
    : window(window), updateRegion(MakeRegion())
{
    int kind = GetUpdateRgn(window, updateRegion.get(), true);
    if (within) kind = CombineRgn(updateRegion.get(), updateRegion.get(), within, RGN_AND);
    if (kind != NULLREGION) {
        PAINTSTRUCT paint;
        BeginPaint(window, &paint);
        EndPaint(window, &paint);
        erases = paint.fErase;
        GetRgnBox(updateRegion.get(), &updateBox);
    }
    SetDeviceClipRect(updateBox);
    if (withoutDC) return;
    LENTDC lent(::GetDC(window), {window});
    if (!AttachDC(lent.get())) return;
    lentDC = std::move(lent);
    ClipDevice(*this, updateRegion);
}

CPaintRenderContext::CPaintRenderContext(const CPaintRenderContext& other)
    : CDCRenderContext(other), window(other.window), updateRegion(CopyRegion(other.updateRegion)),
      erases(other.erases), updateBox(other.updateBox)
{
    ClipDevice(*this, updateRegion);
}

CPaintRenderContext::~CPaintRenderContext()
{
    DetachDevice(); // it uses the region
}

void CPaintRenderContext::PaintUpdateRegion(const COLORVALUE& color)
{
    if (dc) static_cast<CGdiDevice*>(GetDevice())->FillRegion(color, updateRegion.get());
}
