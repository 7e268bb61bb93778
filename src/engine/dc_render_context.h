// Render contexts bound to a device context, and to a bitmap in memory.
#pragma once

#include "colour/device_guards.h"
#include "engine/render_context.h"

class CDCRenderContext : public CRenderContext
{
public:
    explicit CDCRenderContext(HDC dc); // the caller's; it must outlive the context
    // Of the display, which is always there: without a device nothing could be drawn or measured.
    CDCRenderContext(const char* driver, const char* device, const char* output, const void* mode);
    CDCRenderContext(const CDCRenderContext& other); // borrows the same device context
    virtual ~CDCRenderContext();

    virtual bool IsPaintContext() const { return false; }
    bool AttachDC(HDC other);
    bool Scroll(HWND window, POINT offset, const RECT* area, const RECT* clip, HRGN bare,
                RECT& bareBox);
    HDC GetDC() const { return dc; }

protected:
    CDCRenderContext() : CRenderContext(RC_DC) {}

    bool AttachOwnDC(UNIQUEDC made);

    HDC dc = nullptr;
    UNIQUEDC ownDC; // null: the context is borrowed
};

class CMemoryRenderContext final : public CDCRenderContext
{
public:
    CMemoryRenderContext(const CRenderContext& like, uint32_t width, uint32_t height);
    CMemoryRenderContext(const CMemoryRenderContext&) = delete;
    ~CMemoryRenderContext() override;

    bool HasBitmap() const { return bitmap != nullptr; } // false: there wasn't enough memory
    // Hands the bitmap to the caller; with `replace` a new one of the same size takes its place.
    HBITMAP DetachBitmap(bool replace);

private:
    void SelectNewBitmap(uint32_t planes, uint32_t bitsPixel);

    HBITMAP bitmap = nullptr;
    HBITMAP previous = nullptr;
    uint32_t width, height;
};
