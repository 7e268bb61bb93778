// A GDI device stands between the context and its device context.
#include "engine/dc_render_context.h"

#include "engine/device/gdi_device.h"

#include <new>
#include <utility>

// Binds render contexts to a device context through a CGdiDevice. AttachDC does the binding for
// all constructors but the copying one, and AttachOwnDC adds ownership. The memory context builds
// on this: it attaches a compatible device context, then selects a bitmap that it must take out
// again before deleting it.
CDCRenderContext::CDCRenderContext(HDC dc) : CRenderContext(RC_DC)
{
    AttachDC(dc);
}

CDCRenderContext::CDCRenderContext(const char* driver, const char* device, const char* output,
                                   const void* mode)
    : CRenderContext(RC_DC)
{
    if (!AttachOwnDC(UNIQUEDC(CreateDCA(driver, device, output, mode)))) throw std::bad_alloc();
}

CDCRenderContext::CDCRenderContext(const CDCRenderContext& other)
    : CRenderContext(other), dc(other.dc)
{
}

CDCRenderContext::~CDCRenderContext()
{
    // Has to happen here: `ownDC` is destroyed after this body, and the device still needs the
    // context.
    DetachDevice(); // puts back what it selected
}

bool CDCRenderContext::AttachDC(HDC other)
{
    auto gdi = std::make_unique<CGdiDevice>();
    dc = other && gdi->AttachDC(other) ? other : nullptr;
    return dc && AttachDevice(gdi.release());
}

bool CDCRenderContext::AttachOwnDC(UNIQUEDC made)
{
    // Ownership passes on only after success; otherwise `made` keeps the context until it goes
    // itself.
    if (!AttachDC(made.get())) return false;
    ownDC = std::move(made);
    return true;
}

bool CDCRenderContext::Scroll(HWND window, POINT offset, const RECT* area, const RECT* clip,
                              HRGN bare, RECT& bareBox)
{
    return dc &&
           static_cast<CGdiDevice*>(GetDevice())->Scroll(window, offset, area, clip, bare, bareBox);
}

// ---- a bitmap in memory ----

CMemoryRenderContext::CMemoryRenderContext(const CRenderContext& like, uint32_t width,
                                           uint32_t height)
    : width(width), height(height)
{
    // Each early return leaves `bitmap` null, which HasBitmap reports.
    if (!like.GetDevice()) return;
    const auto* gdi = dynamic_cast<const CGdiDevice*>(like.GetDevice());
    UNIQUEDC made(gdi ? CreateCompatibleDC(gdi->GetDC()) : nullptr);
    if (!made) made.reset(CreateCompatibleDC(nullptr));
    if (!AttachOwnDC(std::move(made))) return;
    // The depth comes from the device, as a new memory context holds just a monochrome bitmap of
    // one pixel.
    const DEVICEINFO& info = GetDevice()->info;
    SelectNewBitmap(uint32_t(info.planes), uint32_t(info.bitsPixel));
}

CMemoryRenderContext::~CMemoryRenderContext()
{
    if (const HBITMAP own = DetachBitmap(false)) DeleteObject(own);
}

void CMemoryRenderContext::SelectNewBitmap(uint32_t planes, uint32_t bitsPixel)
{
    bitmap = CreateBitmap(int(width), int(height), planes, bitsPixel, nullptr);
    if (bitmap) previous = static_cast<HBITMAP>(SelectObject(dc, bitmap));
}

HBITMAP CMemoryRenderContext::DetachBitmap(bool replace)
{
    if (!bitmap) return nullptr;
    // GDI lets a bitmap be in one context at a time, so the old one returns before the caller gets
    // ours.
    SelectObject(dc, previous);
    const HBITMAP detached = std::exchange(bitmap, nullptr);
    BITMAP form;
    if (replace && GetObjectA(detached, sizeof form, &form))
        SelectNewBitmap(form.bmPlanes, form.bmBitsPixel);
    return detached;
}
